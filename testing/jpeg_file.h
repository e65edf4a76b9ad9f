/*
 * Runs the encoder into a stream in the test's hands and gives back the finished bytes. A test
 * checks `result` after construction, sets properties, writes lines and calls finish once; after
 * that there is no encoder to set or write to.
 */
#pragma once

#include <algorithm>

#include "imagelib/jpeg/encoder/encoder.h"
#include "testing/jpeg_photo.h"
#include "testing/stream.h"

// A JPEG file in the making, behind an encoder core.
class JpegFile {
public:
    JpegFile(int32_t width, int32_t height, JpgEncColourFormat format, JpgSampling sampling = kJpg420) {
        JpgEncCreateParam param = {};
        param.stream = stream.handle;
        param.width = width;
        param.height = height;
        param.format = format;
        param.sampling = sampling;
        result = zjlJpgEncoderCreate(&encoder, &param);
        if (encoder) set(kJpgEncQualityMode, 1u);  // as all callers do
    }
    // With the layout and the tables of an open photo.
    explicit JpegFile(const JpegPhoto& photo, uint32_t huffmanMode = kJpgHuffmanStandard)
        : result(zjlJpgEncoderCreateFromDecoder(&encoder, photo.decoder, stream.handle, huffmanMode)) {}
    ~JpegFile() {
        if (encoder) zjlJpgEncoderDestroy(encoder);
    }
    JpegFile(const JpegFile&) = delete;

    template <class Value>
    JpgResult set(JpgEncProperty id, const Value& value) {
        return zjlJpgEncoderSetProp(encoder, id, &value, sizeof value);
    }
    template <class Value>
    Value get(JpgEncProperty id) const {
        Value value = {};
        EXPECT_EQ(zjlJpgEncoderGetProp(encoder, id, &value, sizeof value), kJpgOk);
        return value;
    }
    // The encoder gets the addresses of local copies, so whatever it writes back there doesn't
    // reach the caller.
    JpgResult write(const JpegPlanes& planes, int32_t firstLine, int32_t lines) {
        return zjlJpgEncoderScanlines(encoder, planes.pointers, planes.pitches, &firstLine, &lines);
    }
    std::vector<uint8_t> finish() {
        // The encoder goes before the stream is read; the null left behind keeps the destructor
        // from destroying it twice.
        EXPECT_EQ(zjlJpgEncoderDestroy(std::exchange(encoder, nullptr)), kJpgOk);
        const std::string content = stream.content();
        return {content.begin(), content.end()};
    }

    const TestStream stream;
    // Must stay declared before `result`: the second constructor creates the encoder while it
    // initialises `result`, and a later null here would wipe out the handle.
    JpgEncoderHandle encoder = nullptr;
    JpgResult result;
};
