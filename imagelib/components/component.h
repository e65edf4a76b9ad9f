#pragma once

#include "platform/export.h"
#include "platform/result.h"
#include "platform/types.h"

// Every codec is a component: a record whose first member points to a table of functions. Components are registered
// with a component manager under an id, and created through it (manager.h).

using ZMCMHandle = struct _tagZMCMComponentMgr*;

// The base of every instance: struct MyDecoder : MComponent { ... }.
struct MComponent {
    const void* table;  // MDecoderTable, MEncoderTable or MEditorTable
};
using MComponentHandle = MComponent*;

// Makes an instance. 2 when either argument is null, 4 when there is no memory.
using MComponentCreate = Result (*)(ZMCMHandle manager, MComponentHandle* component);

struct MDecoderTable {
    // A stream handle; the in-memory bitmap decoder takes an MBITMAP. A refused component is destroyed by the caller.
    Result (*Init)(MComponentHandle component, void* source);
    Result (*Destroy)(MComponentHandle component);
    Result (*GetTypeID)(MComponentHandle component, uint32_t* id);
    Result (*GetVersionInfo)(MComponentHandle component, uint32_t* major, uint32_t* minor, uint32_t* build, char* text,
                             uint32_t textBytes);
    Result (*GetProp)(MComponentHandle component, uint32_t id, void* value, int32_t size);
    Result (*SetProp)(MComponentHandle component, uint32_t id, void* value, int32_t size);
    // Always three planes and three pitches; decoders with one plane read the first entries. A decoder that answers
    // property 1 with 4 writes its whole region, however many lines were asked for.
    Result (*DecScanlines)(MComponentHandle component, uint8_t* const* planes, const int32_t* pitches,
                           int32_t* firstLine, int32_t* lineCount);
    // Only kExternalDecoder has these two; they are null elsewhere.
    Result (*Open)(MComponentHandle component, MStreamHandle stream, uint32_t fileFormat);
    Result (*Open2)(MComponentHandle component, MStreamHandle stream, const char* path, uint32_t fileFormat);
};

struct MEncCreateInfo {
    MStreamHandle stream;
    uint32_t width;
    uint32_t height;
    uint32_t colorId;               // the older numbering; MCodec_EncodeCreate writes back what the encoder takes
    uint32_t horizontalResolution;  // pixels per metre
    uint32_t verticalResolution;
};
static_assert(sizeof(MEncCreateInfo) == (sizeof(void*) == 8 ? 32 : 24));

struct MEncoderTable {
    Result (*Init)(MComponentHandle component, MEncCreateInfo* info);
    // Completes the file; a failure to write it is the answer.
    Result (*Destroy)(MComponentHandle component);
    Result (*GetTypeID)(MComponentHandle component, uint32_t* id);
    Result (*GetVersionInfo)(MComponentHandle component, uint32_t* major, uint32_t* minor, uint32_t* build, char* text,
                             uint32_t textBytes);
    Result (*GetProp)(MComponentHandle component, uint32_t id, void* value, int32_t size);
    // Encoders write the pixel format that they want back into the value of kPropBandColor.
    Result (*SetProp)(MComponentHandle component, uint32_t id, void* value, int32_t size);
    Result (*EncScanlines)(MComponentHandle component, const uint8_t* const* planes, const int32_t* pitches,
                           int32_t* lineCount);
};

// --- The lossless JPEG editor

struct MEditorCreateInfo {
    uint32_t kind;  // callers write 1; not read
    MStreamHandle input;
    MStreamHandle output;
};
static_assert(sizeof(MEditorCreateInfo) == (sizeof(void*) == 8 ? 24 : 12));

enum class MEditorDataKind : uint32_t {
    kPixels = 1,        // 24-bit, bytes blue, green, red
    kPlanes = 2,        // Y, Cb, Cr
    kCoefficients = 3,  // blocks as the file has them
};

// A piece of a picture on its way into or out of the editor. Pixels and coefficients use the first entry of each array.
struct MEditorData {
    MEditorDataKind kind;
    int32_t width[3];
    int32_t height[3];
    int32_t pitch[3];  // bytes of a line; of one MCU row for coefficients
    uint8_t* plane[3];
};
static_assert(sizeof(MEditorData) == (sizeof(void*) == 8 ? 64 : 52));

struct MEditorTable {
    Result (*Init)(MComponentHandle component, MEditorCreateInfo* info);
    Result (*Destroy)(MComponentHandle component);
    Result (*GetTypeID)(MComponentHandle component, uint32_t* id);
    Result (*GetVersionInfo)(MComponentHandle component, uint32_t* major, uint32_t* minor, uint32_t* build, char* text,
                             uint32_t textBytes);
    Result (*GetProp)(MComponentHandle component, uint32_t id, void* value, int32_t size);
    Result (*SetProp)(MComponentHandle component, uint32_t id, void* value, int32_t size);
    Result (*Rotate)(MComponentHandle component);  // answers 3
    // Turns coefficients from one record's buffer into the other's.
    Result (*RotateData)(MComponentHandle component, const MEditorData* source, MEditorData* destination);
    Result (*Crop)(MComponentHandle component);  // answers 3
    // Fills the sizes and pitches of the record's kind for a region; null is the whole picture.
    Result (*GetDataInfo)(MComponentHandle component, const __tag_rect* region, MEditorData* data);
    Result (*ReadDataToMemory)(MComponentHandle component, const __tag_rect* region, MEditorData* data);
    Result (*WriteDataFromMemory)(MComponentHandle component, const MEditorData* data);
};

inline const MDecoderTable& decoderTable(MComponentHandle component) {
    return *static_cast<const MDecoderTable*>(component->table);
}
inline const MEncoderTable& encoderTable(MComponentHandle component) {
    return *static_cast<const MEncoderTable*>(component->table);
}
inline const MEditorTable& editorTable(MComponentHandle component) {
    return *static_cast<const MEditorTable*>(component->table);
}

// --- Component ids

inline constexpr uint32_t kPlugInManager = 0x81000010;  // registered in every manager, never available
inline constexpr uint32_t kJpegDecoder = 0x81001202;
inline constexpr uint32_t kJpegEncoder = 0x81002202;
inline constexpr uint32_t kJpegEditor = 0x81001802;
inline constexpr uint32_t kPngDecoder = 0x81001204;
inline constexpr uint32_t kLibpngDecoder = 0x81001004;  // only the codec benchmark registers it
inline constexpr uint32_t kPngEncoder = 0x81002004;
inline constexpr uint32_t kGifDecoder = 0x81001003;
inline constexpr uint32_t kGifEncoder = 0x81002003;
inline constexpr uint32_t kBitmapDecoder = 0x81001008;
inline constexpr uint32_t kExternalDecoder = 0x81001fff;

// --- What a component is registered as. Higher priorities are tried first.

inline constexpr uint32_t kTypeDecoder = 0x1000000;
inline constexpr uint32_t kTypeEncoder = 0x2000000;
inline constexpr uint32_t kTypeEditor = 0x4000000;

inline constexpr uint32_t kSubtypeBmp = 1;
inline constexpr uint32_t kSubtypeJpeg = 2;
inline constexpr uint32_t kSubtypeGif = 3;
inline constexpr uint32_t kSubtypePng = 4;
inline constexpr uint32_t kSubtypeWbmp = 5;
inline constexpr uint32_t kSubtypeTiff = 6;
inline constexpr uint32_t kSubtypeSwf = 7;
inline constexpr uint32_t kSubtypeSvg = 8;
inline constexpr uint32_t kSubtypeIco = 9;
inline constexpr uint32_t kSubtypeBitmap = 10;
inline constexpr uint32_t kSubtypeAny = 0xFFFF;

inline constexpr uint32_t kPriorityBuiltIn = 3;
inline constexpr uint32_t kPriorityExternal = 2;

// --- File formats

inline constexpr uint32_t kFormatUnknown = 0;  // for a codec: look into the header
inline constexpr uint32_t kFormatBmp = 1;
inline constexpr uint32_t kFormatJpeg = 2;
inline constexpr uint32_t kFormatGif = 4;
inline constexpr uint32_t kFormatPng = 8;
inline constexpr uint32_t kFormatWbmp = 32;
inline constexpr uint32_t kFormatSwf = 128;
inline constexpr uint32_t kFormatSvg = 256;
inline constexpr uint32_t kFormatTiff = 1024;
inline constexpr uint32_t kFormatIco = 2048;
inline constexpr uint32_t kFormatBitmap = 4096;     // an MBITMAP in place of a stream
inline constexpr uint32_t kFormatAny = 0xFFFFFFFF;  // no header says it: every decoder is tried

inline constexpr uint32_t kSubFormatOther = 1;  // also: a decoder had to be asked
inline constexpr uint32_t kSubFormatGifSingle = 2;
inline constexpr uint32_t kSubFormatGifAnimated = 3;
inline constexpr uint32_t kSubFormatJpegBaseline = 4;
inline constexpr uint32_t kSubFormatJpegProgressive = 5;

// --- Values that hosts and components share through the manager's store. "Pointer" values are stored and read with
// sizeof(void*), all others are four bytes.

inline constexpr uint32_t kSharedMemContext = 0x80000001;    // pointer: MMemContext for component instances
inline constexpr uint32_t kSharedPlugInPath = 0x80000003;    // text with its terminator
inline constexpr uint32_t kSharedFastMemory = 0x92000001;    // pointer
inline constexpr uint32_t kSharedPools = 0x92000002;         // the pools of reusable handles
inline constexpr uint32_t kSharedPoolsRelease = 0x92000003;  // pointer: SharedPoolsRelease
inline constexpr uint32_t kSharedJpegIndexInterval = 0x92000005;
inline constexpr uint32_t kSharedJpegReadBuffer = 0x92000006;  // bytes
inline constexpr uint32_t kSharedJpegStreamProc = 0x92000007;  // pointer: JpgStreamProc
inline constexpr uint32_t kSharedYuvRange = 0x92000010;
inline constexpr uint32_t kSharedYuvRangeSet = 0x92000011;
inline constexpr uint32_t kSharedHostDecoders = 0x92000f00;  // 32 ids from here on: MHostDecoder
inline constexpr uint32_t kSharedHostDecoderCount = 32;
inline constexpr uint32_t kSharedSavedIndexInterval = 0x90800010;  // from here on: the image editor's
inline constexpr uint32_t kSharedSavedReadBuffer = 0x90800011;
inline constexpr uint32_t kSharedEditorIndexInterval = 0x90800012;
inline constexpr uint32_t kSharedEditorReadBuffer = 0x90800013;
inline constexpr uint32_t kSharedEditorYuvRange = 0x90800021;
inline constexpr uint32_t kSharedEditorYuvRangeSet = 0x90800022;
inline constexpr uint32_t kSharedEditorScopeDepth = 0x90800023;
inline constexpr uint32_t kSharedEditorProgressTime1 = 0x90800031;  // eight bytes
inline constexpr uint32_t kSharedEditorProgressTime2 = 0x90800032;  // eight bytes
inline constexpr uint32_t kSharedEditorProgressLast = 0x90800033;

using SharedPoolsRelease = void (*)(void* pools);

// A decoder that the host brings for formats that this library only recognises. `user` goes back to the functions.
struct MHostDecoder {
    uint32_t (*handles)(uint32_t fileFormat, void* user);
    uint32_t (*supports)(uint32_t option, void* user);
    Result (*open)(MStreamHandle stream, const char* path, uint32_t fileFormat, void* user, void** decoder);
    Result (*close)(void* decoder);
    Result (*getProp)(void* decoder, uint32_t id, void* value, int32_t size);
    Result (*setProp)(void* decoder, uint32_t id, void* value, int32_t size);
    Result (*decodeLines)(void* decoder, uint8_t* const* planes, const int32_t* pitches, int32_t* firstLine,
                          int32_t* lineCount);
    void* user;
};
static_assert(sizeof(MHostDecoder) == 8 * sizeof(void*));

// --- The create functions

extern "C" {

ZEL_EXPORT Result MDecoder_ZJL2Create(ZMCMHandle manager, MComponentHandle* component);
ZEL_EXPORT Result MEncoder_ZJL2Create(ZMCMHandle manager, MComponentHandle* component);
ZEL_EXPORT Result MEditor_ZJL2Create(ZMCMHandle manager, MComponentHandle* component);
ZEL_EXPORT Result MDecoder_PNGCreate2(ZMCMHandle manager, MComponentHandle* component);
ZEL_EXPORT Result MDecoder_PNGCreate(ZMCMHandle manager, MComponentHandle* component);  // over libpng
ZEL_EXPORT Result MEncoder_PNGCreate(ZMCMHandle manager, MComponentHandle* component);  // over libpng
ZEL_EXPORT Result MDecoder_MBitmapCreate(ZMCMHandle manager, MComponentHandle* component);
ZEL_EXPORT Result MDecoder_ExtImgCreate(ZMCMHandle manager, MComponentHandle* component);

}  // extern "C"
