#pragma once

#include <memory>

#include "imagelib/codec/decode.h"
#include "imagelib/components/block.h"
#include "imagelib/convert/convert.h"
#include "imagelib/pixels/color_id.h"
#include "imagelib/pixels/planes.h"

// What stands behind decode and codec handles. Only the files of this folder look into them.

// Decoded pixels that the next call may use again. Whoever decodes regions defines and makes it.
struct KeptPixels;

struct MCodecRecord {
    explicit MCodecRecord(MMemContext context = nullptr)
        : context(context), lines(context), iconMask(context), globalPalette(context), framePalette(context) {}

    ZMCMHandle manager = nullptr;
    MMemContext context;  // of this record and its blocks
    bool decodes = true;
    uint32_t fileFormat = kFormatUnknown;

    MStreamHandle stream = nullptr;        // of a decoder
    MComponentHandle component = nullptr;  // owned
    uint32_t componentId = 0;
    __tag_size imageSize = {};

    // The older numbering: what the caller gets or gives, and what the component does.
    uint32_t outputColor = 0;
    uint32_t componentColor = 0;
    uint32_t nativeColor = 0;        // the component's before anybody asked for another
    MCCHandle conversion = nullptr;  // owned; only where the two differ

    // What zoomed windows and encoders convert into and from; colour id 0 until somebody said it.
    PlaneLayout target, source;

    uint32_t yuvRange = kYuvBt601Full;
    bool yuvRangeSet = false;
    bool alphaSet = false;
    uint32_t alpha = 255;
    int32_t resample = kResampleBilinear;
    bool nearest565 = false;
    std::unique_ptr<MChromaTable> chromaU, chromaV;

    // Exact windows of a zoomed JPEG.
    bool zoomed = false;
    __tag_rect outputRegion = {};
    __tag_size outputSize = {};  // {0, 0} until it is set: the image size
    std::shared_ptr<KeptPixels> kept;

    // Lines as the component gives them, on their way through the conversion.
    Block lines;
    uint8_t* linePlanes[3] = {};
    int32_t linePitches[3] = {};
    Block iconMask;
    bool decodesRegions = false;  // the component delivers whole regions, in blocks with their own plane sizes
    __tag_size band = {};         // what one delivery holds; {0, 0} until somebody asked
    bool linesReady = false;

    // Palettes have 256 entries or don't exist. An animation's frame may bring its own.
    Block globalPalette, framePalette;
    bool paletteGiven = false;  // to the conversion
    uint8_t transparentIndex = 0xFF;
    bool supportsTransparency = true;
    bool frameTransparency = false;
    uint8_t frameTransparentIndex = 0;
    bool transparentColor = false;

    int32_t passes = 0;  // begun so far
    bool interlaced = false;
};

struct MIDecRecord {
    ZMCMHandle manager = nullptr;
    MMemContext context = nullptr;
    uint32_t fileFormat = kFormatUnknown;

    // All formats but JPEG and bitmaps in memory. Nothing below the canvas is used then.
    MCodecHandle wrapped = nullptr;  // owned
    bool hasCanvas = false;
    MBITMAP canvas = {};
    GIFFrameInfo frame = {};

    MComponentHandle component = nullptr;
    bool ownsComponent = false;
    uint32_t componentId = 0;
    bool decodesRegions = false;

    __tag_size imageSize = {};
    uint32_t sourceColor = 0;  // colour ids
    uint32_t outputColor = 0;
    uint8_t transparentIndex = 0xFF;
    uint32_t yuvRange = kYuvBt601Full;
    bool alphaSet = false;
    uint32_t alpha = 255;
    int32_t resample = kResampleBilinear;

    __tag_size outputSize = {};  // after rotation
    __tag_rect outputRegion = {};
    int32_t rotation = 0;
    int32_t flip = kFlipNone;
    std::shared_ptr<KeptPixels> kept;
};

struct DecoderChoice {
    MStreamHandle stream = nullptr;  // or what else the format begins with
    const char* path = nullptr;
    uint32_t fileFormat = kFormatUnknown;
    uint32_t onlyId = 0;  // no other component is tried
    uint32_t options = 0;
    const uint32_t* excludedIds = nullptr;
    int32_t excludedCount = 0;
};
// opener.cpp: the first component, best first, that accepts the stream.
Result openDecoder(ZMCMHandle manager, const DecoderChoice& choice, MComponentHandle* component);

// band.cpp. Lines between component and conversion are as long as before until somebody drops them: a change of region
// or size must.
void dropLines(MCodecRecord& handle);
// Whether the chroma tables are for what the component delivers.
uint32_t bNeedAdjust(MCodecHandle handle);

// decode_lines.cpp: a band of a JPEG or of a bitmap in memory.
Result decodeDirectLines(MIDecRecord& handle, uint8_t* const* planes, const int32_t* pitches, int32_t firstLine,
                         int32_t lineCount);
// zoomed_region.cpp: the output region of a codec handle in zoomed mode.
Result decodeZoomedRegion(MCodecRecord& handle, uint8_t* const* planes, const int32_t* pitches, int32_t* lineCount);
