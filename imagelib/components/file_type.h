#pragma once

#include "imagelib/components/component.h"

// What kind of picture a file is, and which codecs can handle it. Streams keep their position.

extern "C" {

// By the name's extension only; 0 for none that is known.
ZEL_EXPORT uint32_t MdUtilsGetFileType(const char* path);

// By the stream's header. Every output may be null. The format is set as soon as it is recognised, so it can be valid
// although the size can't be read (SWF).
ZEL_EXPORT Result MdUtilsGetImgInfo(MStreamHandle stream, uint32_t* format, __tag_size* size, int32_t* bitCount);
ZEL_EXPORT Result MdUtilsGetImgInfoEx(MStreamHandle stream, uint32_t* format, __tag_size* size, uint32_t* subFormat,
                                      int32_t* bitCount);
// Size, sub-format and bits of the thumbnail in a JPEG's EXIF data.
ZEL_EXPORT Result MdUtilsGetThumbImgInfoEx(MStreamHandle stream, uint32_t* format, __tag_size* size,
                                           uint32_t* subFormat, int32_t* bitCount);
// Asks a decoder where the header says too little, and counts the pictures of a GIF.
ZEL_EXPORT Result MImgGetFileInfo(ZMCMHandle manager, MStreamHandle stream, uint32_t* format, __tag_size* size,
                                  uint32_t* subFormat, int32_t* bitCount);
ZEL_EXPORT Result MImgGetFileInfoWithFileName(ZMCMHandle manager, MStreamHandle stream, const char* path,
                                              uint32_t* format, __tag_size* size, uint32_t* subFormat,
                                              int32_t* bitCount);

// Ids of the components for a type and subtype (joined with |), best first; unused entries are 0. 0x80000 for none.
ZEL_EXPORT Result MdUtilsFindCodecComponents(ZMCMHandle manager, uint32_t typeAndSubtype, uint32_t* ids,
                                             int32_t capacity);

// Codes of the JPEG codec become codes of this library.
ZEL_EXPORT Result MdUtilsConvertResult(uint32_t jpegResult, uint32_t decoding);
ZEL_EXPORT Result MdUtilsDecodeConvertResult(uint32_t jpegResult);
ZEL_EXPORT Result MdUtilsEncodeConvertResult(uint32_t jpegResult);

// Appends a JPEG band to the one in `first`, which has room for `capacity` bytes. Both were encoded with the
// whole picture's size and kPropJoinableStrips; the outcome can be joined again when `joinable` is 1.
ZEL_EXPORT Result MdUtilsJpgEncoderAttachStream(void* first, uint32_t* firstBytes, uint32_t joinable,
                                                const void* second, uint32_t secondBytes, uint32_t capacity);

// Its name carries the version of the codec framework.
ZEL_EXPORT void Label_zmimgcodec_4_0_42_02162011();

}  // extern "C"

// The subtype that codecs of a file format are registered with; 0 for none.
inline uint32_t GetCodecSubType(uint32_t fileFormat) {
    switch (fileFormat) {
        case kFormatBmp:
            return kSubtypeBmp;
        case kFormatJpeg:
            return kSubtypeJpeg;
        case kFormatGif:
            return kSubtypeGif;
        case kFormatPng:
            return kSubtypePng;
        case kFormatWbmp:
            return kSubtypeWbmp;
        case kFormatTiff:
            return kSubtypeTiff;
        case kFormatSwf:
            return kSubtypeSwf;
        case kFormatSvg:
            return kSubtypeSvg;
        case kFormatIco:
            return kSubtypeIco;
        case kFormatBitmap:
            return kSubtypeBitmap;
        default:
            return 0;
    }
}

// Many files begin like a WBMP. A name with another extension makes kFormatAny of it.
uint32_t formatWithName(uint32_t headerFormat, const char* path);
