#pragma once

#include <algorithm>
#include <cstdlib>

#include "imagelib/bitmap/bitmap.h"
#include "imagelib/components/stream_reader.h"
#include "imagelib/exif/exif.h"
#include "platform/platform.h"

// The thumbnail in a JPEG's EXIF data, as a stream of its own.
class Thumbnail {
public:
    explicit Thumbnail(MStreamHandle photo) {
        int32_t size = 0;
        result = MeGetThumbnailData(photo, &m_data, &size);
        if (result != kOk) return;
        if (m_data && size > 0) stream = MStreamOpenFromMemoryBlock(m_data, uint32_t(size));
        if (!stream) result = kNoMemory;
    }
    ~Thumbnail() {
        if (stream) MStreamClose(stream);
        MeFreeThumbnailData(m_data);
    }
    Thumbnail(const Thumbnail&) = delete;
    Thumbnail& operator=(const Thumbnail&) = delete;

    // Whether a bitmap of that size can show it in the photo's place.
    bool covers(ZMCMHandle manager, MStreamHandle photo, const MBITMAP& bitmap, uint32_t* fileFormat) const {
        MImgFileInfo info, whole;
        if (result != kOk || MdGetImgFileInfo(manager, stream, &info) != kOk) return false;
        *fileFormat = info.fileFormat;
        if (bitmap.width < 1 || bitmap.height < 1) return true;  // it comes in its own size
        return int64_t{info.width} >= bitmap.width && int64_t{info.height} >= bitmap.height &&
               MdGetImgFileInfo(manager, photo, &whole) == kOk && haveOneShape(info, whole);
    }

    uint32_t result;
    MStreamHandle stream = nullptr;

private:
    // Cameras put black bars around the thumbnails of wide photos, and some programs leave the old one when they crop
    // or turn a photo. A side may be rounded.
    static bool haveOneShape(const MImgFileInfo& thumbnail, const MImgFileInfo& photo) {
        const int64_t a = int64_t{thumbnail.width} * photo.height, b = int64_t{thumbnail.height} * photo.width;
        return std::abs(a - b) <= std::max(photo.width, photo.height) + a / 32;
    }

    uint8_t* m_data = nullptr;
};

// Calls load(stream, fileFormat, bitmap) with the thumbnail if that has the pixels and the photo's shape; else, or if
// it can't be loaded, with the photo itself.
template <class Load>
Result loadFromThumbnailOr(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, MBITMAP* bitmap,
                           const Load& load) {
    if (!stream || !bitmap) return kBadArgument;
    const KeepPosition keep(stream);
    MStreamSeek(stream, kFromStart, 0);
    {
        const Thumbnail thumbnail(stream);
        uint32_t format = kFormatUnknown;
        if (thumbnail.covers(manager, stream, *bitmap, &format)) {
            // A failed load may clear the record, which the photo itself still needs.
            MBITMAP attempt = *bitmap;
            if (load(thumbnail.stream, format, &attempt) == kOk) {
                *bitmap = attempt;
                return kOk;
            }
        }
    }
    return load(stream, fileFormat, bitmap);
}
