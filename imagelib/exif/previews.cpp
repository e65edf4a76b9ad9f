#include "imagelib/exif/previews.h"

#include "imagelib/exif/tiff.h"

namespace exif {

namespace {

constexpr uint32_t kNameSize = 8;  // in a directory, what stands in front of a place

struct Preview {
    uint32_t noted;  // where in the TIFF block
    uint32_t at;     // in the file
};

// Makers' notes have many forms, but this mark stands nowhere in a file except where a picture begins.
bool isPicture(const SegmentWalker& file, uint32_t at) {
    // Some cameras spoil the first byte, so that nobody takes the preview for a photo. Within a picture's own data no
    // header's marker follows an 0xFF.
    uint8_t bytes[4];
    return file.read(at, bytes, 4) == 4 && std::memcmp(bytes + 1, "\xD8\xFF", 2) == 0 && bytes[3] >= 0xC0 &&
           (bytes[3] & 0xF8) != 0xD0;
}

Range findNote(const TiffBlock& tiff) {
    const uint32_t directory = tiff.find(Ifd::Exif);
    const auto note = directory != 0 ? tiff.findEntry(directory, kTagMakerNote) : std::nullopt;
    return note && note->hasOwnPlace() ? note->value : Range{};
}

std::vector<Preview> findPreviews(const SegmentWalker& file, uint32_t pictureAt, const TiffBlock& tiff,
                                  uint32_t tiffAt) {
    std::vector<Preview> found;
    const Range note = findNote(tiff);
    for (uint32_t noted = note.start + kNameSize; noted + 4 <= note.end; ++noted) {
        const uint64_t at = uint64_t{tiffAt} + tiff.u32(noted);
        if (at > pictureAt && at < file.size() && isPicture(file, static_cast<uint32_t>(at)))
            found.push_back({noted, static_cast<uint32_t>(at)});
    }
    return found;
}

}  // namespace

Result keepPreviews(const SegmentWalker& file, const Header& header, Splice& splice) {
    const bool moves = splice.bytes.size() != splice.removed;
    const auto old = std::ranges::find_if(header.segments, [&](const Segment& s) { return isExif(file, s); });
    // Data behind the change move along with the picture.
    if (old == header.segments.end() || old->start >= splice.at + splice.removed) return kOk;
    if (!moves && old->start < splice.at) return kOk;
    Buffer before;
    const uint32_t tiffAt = old->payload() + kExifSignature;
    ZEL_TRY(readBytes(file, tiffAt, old->end - tiffAt, before));
    const TiffBlock oldTiff(before);
    // Most changes leave the note as it is. An older copy of it may tell places from before the picture moved.
    if (const Range note = findNote(oldTiff);
        !moves && std::memcmp(splice.bytes.data() + (tiffAt + note.start - splice.at), before.data() + note.start,
                              note.size()) == 0)
        return kOk;
    const std::vector<Preview> previews = findPreviews(file, header.end, oldTiff, tiffAt);
    if (previews.empty()) return kOk;

    if (old->start < splice.at) {
        Buffer longer;
        ZEL_TRY(readBytes(file, old->start, splice.at - old->start, longer));
        if (!longer.append(splice.bytes)) return kNoMemory;
        splice.bytes = std::move(longer);
        splice.removed += splice.at - old->start;
        splice.at = old->start;
    }
    SegmentWalker walker{ByteSpan(splice.bytes)};
    Segment fresh;
    if (findExif(walker, fresh) != kOk) return kOk;
    const uint32_t freshAt = fresh.payload() + kExifSignature;
    const auto tiff = splice.bytes.bytes().subspan(freshAt, fresh.end - freshAt);
    if (TiffBlock(tiff).order() != oldTiff.order()) return kOk;
    const auto moved = static_cast<uint32_t>(splice.bytes.size()) - splice.removed;
    for (const Preview& preview : previews) {
        // Another photo's data have other notes.
        const uint32_t name = preview.noted - kNameSize;
        if (preview.noted + 4 > tiff.size() || std::memcmp(&tiff[name], before.data() + name, kNameSize) != 0) continue;
        storeNumber(&tiff[preview.noted], preview.at + moved - (splice.at + freshAt), oldTiff.order());
    }
    return kOk;
}

}  // namespace exif
