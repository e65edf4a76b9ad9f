#pragma once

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

    // Whether a bitmap of that size needs no more pixels than there are.
    bool covers(ZMCMHandle manager, const MBITMAP& bitmap, uint32_t* fileFormat) const {
        MImgFileInfo info;
        if (result != kOk || MdGetImgFileInfo(manager, stream, &info) != kOk) return false;
        *fileFormat = info.fileFormat;
        return int64_t{info.width} >= bitmap.width && int64_t{info.height} >= bitmap.height;
    }

    uint32_t result;
    MStreamHandle stream = nullptr;

private:
    uint8_t* m_data = nullptr;
};

// Calls load(stream, fileFormat, bitmap) with the thumbnail if that has all the pixels; else, or if it can't be loaded,
// with the photo itself.
template <class Load>
Result loadFromThumbnailOr(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, MBITMAP* bitmap,
                           const Load& load) {
    if (!stream || !bitmap) return kBadArgument;
    const KeepPosition keep(stream);
    MStreamSeek(stream, kFromStart, 0);
    {
        const Thumbnail thumbnail(stream);
        uint32_t format = kFormatUnknown;
        if (thumbnail.covers(manager, *bitmap, &format)) {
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
