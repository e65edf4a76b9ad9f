// The segments in front of the picture as one block, and the thumbnail among them.

#include "imagelib/exif/record.h"

using namespace exif;

// Walks the segments twice: the first pass adds up the metadata sizes, the second copies those
// segments one after another into a buffer of that size. Without a block pointer it stops after
// the first pass and gives only the size.
Result MeGetExifData(MStreamHandle stream, uint8_t** block, int32_t* size) {
    if (block) *block = nullptr;
    if (!stream || !size) return kBadArgument;
    *size = 0;
    SegmentWalker walker(stream);
    ZEL_TRY(walker.begin());
    // Taken after begin(), so that the second pass starts at the same segment as the first.
    const SegmentWalker start = walker;
    Segment segment;
    uint32_t bytes = 0;
    for (bool first = true; walker.next(segment); first = false) {
        // A file that starts with its quantisation tables gives kOk and size 0, and is not walked
        // any further.
        if (first && segment.marker == kQuantisation) return kOk;
        if (segment.isMetadata()) bytes += segment.size();
    }
    if (walker.result() != kOk) return walker.result();
    *size = static_cast<int32_t>(bytes);
    if (!block || bytes == 0) return kOk;

    Buffer collected;
    Result result = collected.resize(bytes) ? kOk : kNoMemory;
    uint32_t done = 0;
    walker = start;
    while (result == kOk && done < bytes && walker.next(segment)) {
        if (!segment.isMetadata()) continue;
        const bool whole = walker.read(segment.start, collected.data() + done, segment.size()) == segment.size();
        result = whole ? kOk : kReadFailed;
        done += segment.size();
    }
    // A second pass that ends early must not hand out a block with an unfilled end.
    if (result == kOk && done != bytes) result = kReadFailed;
    if (result == kOk)
        *block = collected.release();
    else
        *size = 0;
    return result;
}

void MeFreeExifData(void* block) { MMemFree(nullptr, block); }

// The thumbnail is copied because the TIFF block it lies in is gone on return. No EXIF data or no
// thumbnail entry gives kUnsupported, an entry with an empty range kNotFound.
Result MeGetThumbnailData(MStreamHandle stream, uint8_t** thumbnail, int32_t* size) {
    if (thumbnail) *thumbnail = nullptr;
    if (size) *size = 0;
    if (!stream || !thumbnail || !size) return kBadArgument;
    SegmentWalker walker(stream);
    Buffer bytes;
    if (const Result result = readTiff(walker, bytes)) return result == kNoExif ? kUnsupported : result;
    const TiffBlock tiff(bytes);
    const uint32_t directory = tiff.find(Ifd::Thumbnail);
    if (directory == 0 || !tiff.findEntry(directory, kTagThumbnail)) return kUnsupported;
    const Range place = tiff.thumbnail();
    if (place.size() == 0) return kNotFound;
    Buffer copy;
    if (!copy.assign(bytes.bytes().subspan(place.start, place.size()))) return kNoMemory;
    *size = static_cast<int32_t>(copy.size());
    *thumbnail = copy.release();
    return kOk;
}

void MeFreeThumbnailData(uint8_t* thumbnail) { MMemFree(nullptr, thumbnail); }
