#pragma once

#include <gtest/gtest.h>

#include <vector>

#include "imagelib/codec/decode.h"
#include "imagelib/components/properties.h"

// Draws the frames of a GIF over each other, through a decode handle that composes them.
class TestFrames {
public:
    TestFrames(ZMCMHandle manager, MStreamHandle stream) {
        EXPECT_EQ(MIDec_Create(manager, stream, kFormatGif, &m_decoder), kOk);
    }
    ~TestFrames() { MIDec_Destroy(m_decoder); }
    TestFrames(const TestFrames&) = delete;
    TestFrames& operator=(const TestFrames&) = delete;

    int32_t number(uint32_t id) const {
        int32_t value = -99;
        EXPECT_EQ(MIDec_GetProp(m_decoder, id, &value, sizeof(value)), kOk);
        return value;
    }

    // The frame's record, all 0 when there is no such frame. The canvas has 24 bits a pixel.
    GIFFrameInfo draw(uint32_t index, const MBITMAP& canvas) {
        GIFFrameInfo frame = {};
        MIDec_SetProp(m_decoder, kPropFrameIndex, &index, sizeof(index));
        if (MIDec_GetProp(m_decoder, kPropGifFrame, &frame, sizeof(frame)) != kOk) return {};
        MBITMAP window = canvas;
        window.plane[0] += ptrdiff_t{frame.top} * canvas.pitch[0] + 3 * frame.left;
        window.width = frame.width;
        window.height = frame.height;
        EXPECT_EQ(MIDec_SetProp(m_decoder, kPropCanvas, &window, sizeof(window)), kOk);
        std::vector<uint8_t> line(frame.width);
        for (int32_t left = frame.height; left > 0; --left) {
            uint8_t* const planes[3] = {line.data()};
            const int32_t pitches[3] = {};
            int32_t first = 0, lines = 1;
            EXPECT_EQ(MIDec_Scanlines(m_decoder, planes, pitches, &first, &lines), kOk);
        }
        return frame;
    }

private:
    MIDecHandle m_decoder = nullptr;
};
