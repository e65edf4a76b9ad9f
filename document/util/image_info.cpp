/*
 * Reads size, alpha and EXIF orientation from a picture file, turns an orientation into a rotation
 * and a flip, and sets up the codec manager. The orientation queries go through readImageFacts,
 * which empties its result first, so a failure leaves orientation 0. UtilGetImgInfo reads the
 * header by itself and does not look at EXIF.
 */
#include "document/util/image_info.h"

#include <iterator>

#include "imagelib/bitmap/streams.h"
#include "imagelib/components/file_type.h"
#include "imagelib/components/manager.h"
#include "imagelib/exif/exif.h"
#include "platform/text.h"

namespace ProjectEngine {
namespace {

uint32_t readOrientation(MStreamHandle jpeg) {
    constexpr uint32_t kOrientationTag = 274;
    MeExifInfo* record = nullptr;
    // Stays 0 when no EXIF record can be read.
    uint16_t orientation = 0;
    int32_t bytes = sizeof orientation;
    if (MeGetExifInfo(jpeg, &record, 1) == kOk) MeGetExifFieldData(record, kOrientationTag, &orientation, &bytes);
    MeFreeExifInfo(record);
    return orientation;
}

}  // namespace

Result readImageFacts(const char16_t* path, ImageFacts& facts) {
    facts = {};
    const OwnedStream file(MStreamOpenFromFileW(path, kOpenToRead));
    if (!file) return kOpenFailed;
    uint32_t format = kFormatUnknown;
    __tag_size size{};
    int32_t bitCount = 0;
    ZEL_TRY(MdUtilsGetImgInfo(file, &format, &size, &bitCount));
    // Filled in one step after the header was read, so a failure leaves no half-filled facts. Only
    // 32 bits a pixel count as alpha, and only a JPEG is searched for EXIF.
    facts = {size, bitCount == 32, format == kFormatJpeg ? readOrientation(file) : 0};
    return kOk;
}

Result UtilGetImgInfo(const char* path, uint32_t* format, int32_t* width, int32_t* height, int32_t* bitCount) {
    if (!path) return kBadArgument;
    const OwnedStream file(MStreamOpenFromFileS(path, kOpenToRead));
    if (!file) return kOpenFailed;
    __tag_size size{};
    ZEL_TRY(MdUtilsGetImgInfo(file, format, &size, bitCount));
    if (width) *width = size.cx;
    if (height) *height = size.cy;
    return kOk;
}

Result UtilGetExifOrientationInfo(const char* path, uint32_t* orientation) {
    return path ? UtilGetExifOrientationInfoW(toUtf16(path).c_str(), orientation) : kBadArgument;
}

Result UtilGetExifOrientationInfoW(const char16_t* path, uint32_t* orientation) {
    if (!path || !orientation) return kBadArgument;
    ImageFacts facts;
    // The result is held back so that the caller's orientation is written, as 0, on failure too.
    const Result result = readImageFacts(path, facts);
    *orientation = facts.orientation;
    return result;
}

Result rotationAndFlipOf(uint32_t orientation, int32_t& rotation, FlipMode& flip) {
    // Indexed by orientation, with slot 0 for none. The rotation comes before the flip: for 5, 90
    // degrees clockwise takes pixel (x, y) to (h - 1 - y, x), and the horizontal flip then gives
    // (y, x), the transpose that EXIF means.
    constexpr struct {
        int32_t rotation;
        FlipMode flip;
    } kByOrientation[] = {{0, kFlipNone},   {0, kFlipNone},      {0, kFlipHorizontal},
                          {180, kFlipNone}, {0, kFlipVertical},  {90, kFlipHorizontal},
                          {90, kFlipNone},  {90, kFlipVertical}, {270, kFlipNone}};
    const bool known = orientation < std::size(kByOrientation);
    // A value such as 9 falls back to slot 0, so both outputs are set even when the answer is
    // kFailed.
    rotation = kByOrientation[known ? orientation : 0].rotation;
    flip = kByOrientation[known ? orientation : 0].flip;
    return known ? kOk : kFailed;
}

Result UtilGetExifRotFlipInfo(const char16_t* path, int32_t* rotation, FlipMode* flip) {
    if (!path || !rotation || !flip) return kBadArgument;
    ImageFacts facts;
    // The result is not looked at: an unreadable file leaves orientation 0, which gives no
    // rotation, no flip and kOk.
    readImageFacts(path, facts);
    return rotationAndFlipOf(facts.orientation, *rotation, *flip);
}

Result UtilZMCMCreate(ZMCMHandle* manager) {
    if (!manager) return kBadArgument;
    ZEL_TRY(ZMCM_Create(nullptr, manager));
    ZMCM_RegisterEx(*manager, kJpegDecoder, kTypeDecoder, kSubtypeJpeg, kPriorityBuiltIn, MDecoder_ZJL2Create);
    ZMCM_RegisterEx(*manager, kPngDecoder, kTypeDecoder, kSubtypePng, kPriorityBuiltIn, MDecoder_PNGCreate2);
    ZMCM_RegisterEx(*manager, kJpegEncoder, kTypeEncoder, kSubtypeJpeg, kPriorityBuiltIn, MEncoder_ZJL2Create);
    return kOk;
}

void UtilZMCMDestroy(ZMCMHandle manager) {
    if (manager) ZMCM_Destroy(manager);
}

}  // namespace ProjectEngine
