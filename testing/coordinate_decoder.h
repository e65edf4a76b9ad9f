#pragma once

#include "imagelib/components/component.h"
#include "imagelib/components/properties.h"

// A region decoder without a file: its pixels spell their own coordinates, so that a test sees each one that is lost,
// moved or old. It behaves as the JPEG decoder does: MCUs, reductions by 1, 2, 4 and 8, regions that are set in
// full-size pixels and read back in reduced ones. It also fills up the last MCUs, which is as much as a decoder may
// write.
class CoordinateDecoder : public MComponent {
public:
    // The colour is one of the older numbering: a planar YUV layout, or 8-bit grey.
    CoordinateDecoder(int32_t width, int32_t height, uint32_t oldColorId = 15);

    // What the pixel (x, y) of a plane holds; chroma in samples of its own.
    static uint8_t sampleAt(int plane, int32_t x, int32_t y, int32_t reduction);

    // The colour id of the planes, as JPEG means it.
    static uint32_t colorIdOf(uint32_t oldColorId);

    int32_t horizontal = 1, vertical = 1;  // chroma factors
    int32_t planes = 1;

    // --- What a test sees and decides
    int64_t decodedRows = 0;  // reduced luma rows, of all reads together
    int64_t decodedPixels = 0;
    int32_t reads = 0;
    uint32_t failure = 0;  // the next read stops half way with this, once
    uint32_t progressive = 0;

private:
    static CoordinateDecoder& of(MComponentHandle component) { return *static_cast<CoordinateDecoder*>(component); }
    Result getProp(uint32_t id, void* value, int32_t size);
    Result setProp(uint32_t id, const void* value, int32_t size);
    Result decode(uint8_t* const* planes, const int32_t* pitches);
    __tag_size mcu() const { return {8 * horizontal, 8 * vertical}; }

    MDecoderTable m_table = {};
    uint32_t m_color;
    __tag_size m_image;
    __tag_rect m_wanted;  // full-size pixels, as set
    __tag_rect m_region;  // reduced pixels, whole MCUs
    int32_t m_reduction = 1;
    MProgress m_progress = {};
    void updateRegion();
};
