/*
 * Opens a decoder on a file held in memory and offers room for what it decodes. JpegPhoto owns
 * bytes, stream and decoder, each resting on the one before; decodeWhole takes an open photo and
 * returns its planes.
 */
#pragma once

#include <gtest/gtest.h>

#include <array>
#include <vector>

#include "imagelib/jpeg/decoder/decoder.h"
#include "platform/platform.h"

// A JPEG file in memory behind an open decoder core.
class JpegPhoto {
public:
    explicit JpegPhoto(std::vector<uint8_t> file, uint32_t indexInterval = 0, uint32_t offset = 0)
        : bytes(std::move(file)) {
        // The stream is opened on `bytes` itself, so the vector must not change while the photo
        // lives.
        stream = MStreamOpenFromMemoryBlock(bytes.data(), static_cast<uint32_t>(bytes.size()));
        // The decoder starts where the stream stands, so `offset` can lead to a JPEG further
        // inside the file.
        MStreamSeek(stream, kFromStart, static_cast<int32_t>(offset));
        param.stream = stream;
        param.indexInterval = indexInterval;
        result = zjlJpgDecoderCreate(&decoder, &param);
    }
    ~JpegPhoto() {
        // The decoder goes first, because it was opened on the stream.
        if (decoder) zjlJpgDecoderDestroy(decoder);
        MStreamClose(stream);
    }
    JpegPhoto(const JpegPhoto&) = delete;

    template <class Value>
    Value get(JpgDecProperty id) const {
        Value value = {};
        EXPECT_EQ(zjlJpgDecoderGetProp(decoder, id, &value, sizeof value), kJpgOk);
        return value;
    }
    template <class Value>
    JpgResult set(JpgDecProperty id, const Value& value) {
        return zjlJpgDecoderSetProp(decoder, id, &value, sizeof value);
    }

    std::vector<uint8_t> bytes;
    MStreamHandle stream = nullptr;
    JpgDecParam param = {};
    JpgDecoderHandle decoder = nullptr;
    JpgResult result = kJpgOk;
};

// Room for the planes of a picture, whole MCUs in every layout. Whatever isn't written stays 1.
struct JpegPlanes {
    JpegPlanes(int32_t width, int32_t height) {
        // Rounds up to 32 and adds 32 more: 33 becomes 96, 32 becomes 64. Chroma planes get the
        // full size too.
        const int32_t pitch = (width + 63) / 32 * 32, rows = (height + 63) / 32 * 32;
        for (int i = 0; i < 3; ++i) {
            samples[i].assign(static_cast<size_t>(pitch) * static_cast<size_t>(rows), 1);
            pointers[i] = samples[i].data();
            pitches[i] = pitch;
        }
    }
    uint8_t at(int plane, int x, int y) const { return samples[plane][static_cast<size_t>(y) * pitches[plane] + x]; }
    JpgPlaneSet set() { return {pointers, pitches}; }
    // Compares the margins as well, so a stray write there makes planes differ.
    friend bool operator==(const JpegPlanes& a, const JpegPlanes& b) { return a.samples == b.samples; }

    std::array<std::vector<uint8_t>, 3> samples;
    // These lead into `samples`; moving the planes keeps them valid, because vectors hand over
    // their buffers.
    uint8_t* pointers[3];
    int32_t pitches[3];
};

// The whole picture at 1 / divisor.
inline JpegPlanes decodeWhole(JpegPhoto& photo, uint32_t divisor = 1) {
    // The scale comes first, since the size read next decides the room and the number of lines.
    EXPECT_EQ(photo.set(kJpgDecScale, divisor), kJpgOk);
    const auto size = photo.get<JpgSize>(kJpgDecSize);
    JpegPlanes planes(size.width, size.height);
    int32_t firstLine = 0, lines = size.height;
    EXPECT_EQ(zjlJpgDecoderScanlines(photo.decoder, planes.pointers, planes.pitches, &firstLine, &lines), kJpgOk);
    EXPECT_EQ(lines, size.height);
    return planes;
}
