#pragma once

// What the head of a picture file tells, and the codecs of the document.

#include <cstdint>

#include "imagelib/components/component.h"
#include "imagelib/pixels/mbitmap.h"
#include "imagelib/pixels/sampling.h"
#include "platform/result.h"

namespace ProjectEngine {

struct ImageFacts {
    __tag_size size{};  // 0 x 0 for what is no picture
    bool hasAlpha = false;
    uint32_t orientation = 0;  // EXIF; 0 without one
};

// All in one open. kOpenFailed when there is no such file, else the answer of the header's reader.
Result readImageFacts(const char16_t* path, ImageFacts& facts);

// Every output may be null.
Result UtilGetImgInfo(const char* path, uint32_t* format, int32_t* width, int32_t* height, int32_t* bitCount);
// A picture without an orientation answers kOk and 0.
Result UtilGetExifOrientationInfo(const char* path, uint32_t* orientation);
Result UtilGetExifOrientationInfoW(const char16_t* path, uint32_t* orientation);

using FlipMode = int32_t;  // kFlipNone, kFlipHorizontal or kFlipVertical

// What makes a stored picture upright, in degrees clockwise. kFailed, and neither, for an orientation above 8.
Result rotationAndFlipOf(uint32_t orientation, int32_t& rotation, FlipMode& flip);
// A file that cannot be read needs neither.
Result UtilGetExifRotFlipInfo(const char16_t* path, int32_t* rotation, FlipMode* flip);

// A component manager that reads JPEG and PNG, and writes JPEG.
Result UtilZMCMCreate(ZMCMHandle* manager);
void UtilZMCMDestroy(ZMCMHandle manager);

// Owns one. Null when memory is short.
class Codecs {
public:
    Codecs() { UtilZMCMCreate(&m_manager); }
    ~Codecs() { UtilZMCMDestroy(m_manager); }
    Codecs(const Codecs&) = delete;
    Codecs& operator=(const Codecs&) = delete;
    operator ZMCMHandle() const { return m_manager; }

private:
    ZMCMHandle m_manager = nullptr;
};

}  // namespace ProjectEngine
