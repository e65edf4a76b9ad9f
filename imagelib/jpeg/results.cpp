/*
 * Translates the JPEG codec's result codes into the library's, and wraps the joining of strips so
 * that its callers get library results.
 */
#include "imagelib/components/file_type.h"
#include "imagelib/jpeg/jpeg.h"

Result MdUtilsConvertResult(uint32_t jpegResult, uint32_t decoding) {
    switch (jpegResult) {
        case 0x8001:
        case 0x8004:
            return kBadArgument;
        case 0x8002:
            return kNoMemory;
        case 0x8008:
            return kUnsupported;
        // The one code that depends on the direction. Attaching a file that is no strip thus ends
        // as kWriteFailed.
        case 0x8010:
            return decoding ? kReadFailed : kWriteFailed;
        case 0x8020:
            return kWriteFailed;
        case 0x8FFF:
            return kFailed;
        // Success passes unchanged, and so does a code without a case, such as kJpgNotReady.
        default:
            return jpegResult;
    }
}

Result MdUtilsDecodeConvertResult(uint32_t jpegResult) { return MdUtilsConvertResult(jpegResult, 1); }

Result MdUtilsEncodeConvertResult(uint32_t jpegResult) { return MdUtilsConvertResult(jpegResult, 0); }

Result MdUtilsJpgEncoderAttachStream(void* first, uint32_t* firstBytes, uint32_t joinable, const void* second,
                                     uint32_t secondBytes, uint32_t capacity) {
    return MdUtilsEncodeConvertResult(
        zjlJpgEncoderAttachStream(first, firstBytes, joinable, second, secondBytes, capacity));
}
