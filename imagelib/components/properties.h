#pragma once

#include "imagelib/pixels/mbitmap.h"
#include "imagelib/pixels/sampling.h"
#include "platform/types.h"

// Settings and facts travel as properties: an id, a pointer to the value and the value's size in bytes. One enumeration
// serves decode, encode and codec handles and the components behind them. Who doesn't know an id passes it on
// unchanged.
//
// A comment begins with the value: "u32", "i32" and "u8" are plain numbers, the rest are structs below or in types.h.

enum CodecPropID : uint32_t {
    kPropLevel = 1,             // u32: kLevelRegions and others. Set on the external decoder: its option bits
    kPropImageSize = 2,         // __tag_size
    kPropColor = 3,             // u32: colour id of the lines that go in or out, in the handle's own numbering
    kPropTransparentIndex = 4,  // u8
    kPropYuvRange = 5,          // u32: kYuvBt601Studio and its neighbours (color_id.h)
    kPropBackgroundColor = 6,   // u32: 0x00RRGGBB

    kPropPaletteCount = 0x1000,  // u32: entries, or bytes: that depends on the component. Never more than 256 entries
    kPropPalette = 0x1001,       // entries of four bytes: blue, green, red, alpha
    kPropProgress = 0x1002,      // MProgress
    kPropBitsPerPixel = 0x1005,  // u32
    // __tag_rect. Set in pixels of the full-size picture; read back in reduced pixels, grown to whole MCUs.
    kPropRegion = 0x1006,
    kPropOutputSize = 0x1007,    // __tag_size: what the whole picture is scaled to
    kPropSourceColor = 0x1008,   // u32: the colour id of the file itself
    kPropOutputRegion = 0x100a,  // __tag_rect: the exact part of the output to deliver, in output pixels
    kPropResample = 0x100b,      // i32: kResample...
    kPropRotation = 0x100c,      // i32: 0, 90, 180, 270 degrees clockwise
    kPropFlip = 0x100d,          // i32: kFlip..., but not both
    kPropHasAlpha = 0x100e,      // u32

    kPropWholeImage = 0x1203,  // u32: 1 before the whole picture is decoded at once
    kPropInfoHeader = 0x1204,  // MBitmapInfoHeader

    kPropFrameIndex = 0x1301,  // u32
    kPropGifScreen = 0x1302,   // GIFScreenInfo
    kPropLoopCount = 0x1304,   // i32
    kPropGifFrame = 0x1305,    // GIFFrameInfo of the selected frame
    // Set on a decode handle: an MBITMAP, the canvas that frames are composed on. Read: u32, the count of frames.
    kPropCanvas = 0x1306,
    kPropFrameCount = kPropCanvas,

    kPropPassCount = 0x1401,         // u32: how often the lines of an interlaced picture come
    kPropTransparentColor = 0x1402,  // u32: the file names one colour as transparent, or has alpha

    kPropPlaneSizes = 0x1504,    // MPlaneValues: bytes of each plane that the region needs
    kPropPlanePitches = 0x1505,  // MPlaneValues
    kPropProgressive = 0x1506,   // u32
    kPropRgbJpeg = 0x1507,       // u32
    kPropChromaTableU = 0x1509,  // MChromaTable
    kPropChromaTableV = 0x1510,  // MChromaTable
    kPropNearest565 = 0x1511,    // u32: nearest resampling from YUV to 16-bit RGB
    kPropSmallMcu = 0x1512,      // u32: an MCU holds at most 7 blocks

    kPropIconMaskLine = 0x1602,  // the mask line itself
    kPropStream = 0x1603,        // MStreamHandle: a new one for the same file
    // Read: void*, the address of the decoder's MCU index; into four bytes, 1 when there is one.
    // Set: the value IS the index, its size the length.
    kPropMcuIndex = 0x1604,
    kPropMcuIndexSize = 0x1605,      // u32: bytes
    kPropMcuIndexInterval = 0x1606,  // u32
    kPropMcuIndexMemory = 0x1607,    // u32: bytes that an index may take
    kPropBuildMcuIndex = 0x1608,
    kPropJoinableStrips = 0x1609,  // u32: 1 leaves behind the file what MdUtilsJpgEncoderAttachStream needs

    kPropMatrix = 0x1801,       // MVectorMatrix
    kPropPictureSize = 0x1802,  // MVectorSize
    kPropAlpha = 0x1803,        // u32: 0 to 255, written into pixels that bring no alpha of their own

    kPropBands = 0x1901,  // an array of MBITMAP: horizontal bands of one picture

    kPropEncoderPalette = 0x2001,  // as kPropPalette
    kPropBandColor = 0x2002,       // u32, older numbering: colour id of the lines that will be handed in
    kPropEncodeProgress = 0x2003,  // MProgress
    kPropQuality = 0x2101,         // u32: 0 to 100
    // The value IS the block that goes into the file. It isn't copied and must live until the encoder is destroyed.
    kPropUserHeader = 0x2102,
    kPropEncodeGifFrame = 0x2302,     // GIFFrameInfo
    kPropReconstructScale = 0x2304,   // u32
    kPropReconstructSize = 0x2305,    // __tag_size
    kPropReconstructPlanes = 0x2306,  // MPlaneArrays
    kPropUsePalette = 0x2307,         // u32
    kPropPaletteAlgorithm = 0x2308,   // u32
    kPropIndexPixels = 0x2309,        // one byte a pixel; the size is the frame's height

    // Set on the GIF encoder: delay in 1/100 s. Read from a decode handle: the same of the selected frame.
    kPropFrameDelay = 0x4001,     // u32
    kPropFrameDisposal = 0x4002,  // u32

    kPropMcuSize = 0xff01,  // __tag_size: borders of regions lie on multiples of this
};

// Answers to kPropLevel. A decoder of kLevelRegions delivers any rectangle, in blocks with their own plane sizes.
inline constexpr uint32_t kLevelRegions = 4;

// The lossless JPEG editor reuses the numbers with other meanings.
enum EditorPropID : uint32_t {
    kEditorYuvRange = 5,         // u32
    kEditorUserHeader = 0x1001,  // as kPropUserHeader
    kEditorColor = 0x1002,       // u32, older numbering
    kEditorOutputSize = 0x1003,  // __tag_size
    kEditorMcuSize = 0x1006,     // __tag_size
    kEditorRegion = 0x1010,      // __tag_rect
    kEditorTransform = 0x1011,   // u32: 0 to 7, see MTransform
    kEditorStream = 0x1603,      // MStreamHandle
};

enum MTransform : uint32_t {
    kTransformNone = 0,
    kTransformMirror = 1,  // left to right
    kTransformFlip = 2,    // top to bottom
    kTransformRotate90 = 3,
    kTransformRotate180 = 4,
    kTransformRotate270 = 5,
    kTransformTranspose = 6,
    kTransformTransverse = 7,
};

// --- Values

// 0 to 100 percent; a non-zero answer stops the work.
using MProgressProc = int32_t (*)(int32_t percent, void* user);

struct MProgress {
    MProgressProc function;
    void* user;
};
static_assert(sizeof(MProgress) == 2 * sizeof(void*));

struct MPlaneValues {
    int32_t plane[3];
};

struct MPlaneArrays {
    uint8_t** planes;
    int32_t* pitches;
};

// Offsets for a chroma sample, by the luma value beside it.
struct MChromaTable {
    int32_t offset[256];
};
static_assert(sizeof(MChromaTable) == 1024);

struct MVectorMatrix {
    double row[2][3];
};

struct MVectorSize {
    double width, height;
};

struct MBitmapInfoHeader {
    uint32_t size;  // 40
    int32_t width;
    int32_t height;
    uint16_t planes;
    uint16_t bitsPerPixel;
    uint32_t compression;
    uint32_t imageSize;
    int32_t horizontalResolution;  // pixels per metre
    int32_t verticalResolution;
    uint32_t colorsUsed;
    uint32_t colorsImportant;
};
static_assert(sizeof(MBitmapInfoHeader) == 40);

struct GIFScreenInfo {
    uint16_t width;
    uint16_t height;
    uint32_t reserved1;
    uint32_t hasPalette;
    uint32_t reserved2[2];
};
static_assert(sizeof(GIFScreenInfo) == 20);

// What happens to a frame before the next one is drawn. With any other number it stays.
enum GIFDisposal : uint32_t {
    kGifToBackground = 2,
    kGifToPrevious = 3,
};

struct GIFFrameInfo {
    uint16_t left;
    uint16_t top;
    uint16_t width;
    uint16_t height;
    uint16_t bitsPerIndex;
    uint16_t delay;     // 1/100 s
    uint32_t disposal;  // GIFDisposal
    uint32_t hasPalette;
    uint32_t interlaced;
    uint32_t hasTransparency;
    uint8_t transparentIndex;
    uint8_t reserved[3];
};
static_assert(sizeof(GIFFrameInfo) == 32);
