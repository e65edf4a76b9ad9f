#include "imagelib/exif/exif_block.h"

#include "imagelib/exif/new_block.h"
#include "imagelib/exif/tiff_editor.h"
#include "platform/bytes.h"

namespace exif {

namespace {

constexpr uint32_t kPiece = 65518;

bool isPlace(uint16_t tag) {
    return tag == kTagExifIfd || tag == kTagGpsIfd || tag == kTagInteropIfd || tag == kTagThumbnail;
}

// A photo is often the only copy. In damaged blocks directories can lie over each other, and then a change of one value
// destroys others: such a block is not written.
bool keepsTheRest(const Record& record, const TiffBlock& after) {
    const TiffBlock before(record.tiff);
    for (const Ifd ifd : {Ifd::Main, Ifd::Exif, Ifd::Interop, Ifd::Gps}) {
        const uint32_t from = before.find(ifd), to = after.find(ifd);
        for (uint32_t i = from != 0 ? before.entryCount(from) : 0; i-- > 0;) {
            const uint16_t tag = before.entry(from, i).tag;
            const int index = findTag(ifd, tag);
            if (isPlace(tag) || (index >= 0 && record.values[index].changed)) continue;
            const auto old = before.findEntry(from, tag), kept = to != 0 ? after.findEntry(to, tag) : std::nullopt;
            if (old->value.end == 0) continue;  // nobody could read it
            if (!kept || kept->type != old->type || kept->count != old->count) return false;
            if (old->hasOwnPlace() && kept->value.start != old->value.start) return false;
            if (!std::ranges::equal(before.value(*old), after.value(*kept))) return false;
        }
    }
    return true;
}

Result changeTiff(const Record& record, ThumbnailChange thumbnail, Buffer& tiff) {
    if (!tiff.assign(record.tiff)) return kNoMemory;
    TiffEditor editor(tiff);
    if (thumbnail.kind == ThumbnailChange::Remove) editor.removeThumbnail();
    Result result = editor.apply(record);
    const Range old = TiffBlock(record.tiff).thumbnail();
    if (result == kOk && thumbnail.kind != ThumbnailChange::Remove && TiffBlock(tiff).thumbnail().size() > old.size())
        result = editor.endThumbnail(old.size());
    if (result == kOk && thumbnail.kind == ThumbnailChange::Replace) result = editor.setThumbnail(thumbnail.jpeg);
    if (result != kOk) return result;
    bool kept = keepsTheRest(record, TiffBlock(tiff));
    if (thumbnail.kind == ThumbnailChange::Keep)
        kept &= std::memcmp(tiff.data() + old.start, record.tiff.data() + old.start, old.size()) == 0;
    return kept ? kOk : kUnsupported;
}

Result makeTiff(const Record& record, ThumbnailChange thumbnail, Buffer& tiff) {
    if (!record.isNew()) return changeTiff(record, thumbnail, tiff);
    const Result result = writeNewTiff(record, thumbnail.jpeg, tiff);
    return result == kOk && tiff.size() > kLongestTiff ? kBadArgument : result;
}

}  // namespace

Result appendExif(const Record& record, ThumbnailChange thumbnail, Buffer& block) {
    Buffer tiff;
    Result result = makeTiff(record, thumbnail, tiff);
    if (result == kBadArgument) result = makeTiff(record, {ThumbnailChange::Remove}, tiff);
    if (result != kOk) return result;
    uint8_t header[4 + kExifSignature] = {0xFF, kApp1, 0, 0, 'E', 'x', 'i', 'f'};
    storeBig16(header + 2, static_cast<uint16_t>(tiff.size() + sizeof header - 2));
    return block.append(header) && block.append(tiff) ? kOk : kNoMemory;
}

Result appendStream(ByteSpan stream, Buffer& block) {
    for (uint16_t index = 0; !stream.empty(); ++index) {
        const ByteSpan piece = stream.first(std::min<size_t>(stream.size(), kPiece));
        stream = stream.subspan(piece.size());
        uint8_t header[StreamSegments::kHeader] = {0xFF, kApp2, 0, 0, 'F', 'P', 'X', 'R', 0, 0, 2};
        storeBig16(header + 2, static_cast<uint16_t>(piece.size() + sizeof header - 2));
        storeLittle16(header + 11, index);
        if (!block.append(header) || !block.append(piece)) return kNoMemory;
    }
    return kOk;
}

// Flashpix data of cameras have the same signature and look alike, but begin with a list of contents.
bool StreamSegments::isNext(const SegmentWalker& walker, const Segment& segment) {
    if (segment.marker != kApp2) return false;
    m_foreign = m_foreign || walker.startsWith(segment, bytesOf("FPXR\0\0\1", 7));
    uint8_t header[kHeader];
    if (m_foreign || segment.size() < kHeader || !walker.startsWith(segment, bytesOf("FPXR\0\0\2", 7)) ||
        walker.read(segment.start, header, kHeader) != kHeader)
        return false;
    if (loadLittle16(header + 11) != m_index || loadLittle32(header + 13) != 0) return false;
    ++m_index;
    return true;
}

Result readStream(SegmentWalker& walker, Buffer& stream) {
    StreamSegments own;
    for (Segment segment; walker.next(segment) && segment.marker != kQuantisation;) {
        if (!own.isNext(walker, segment)) continue;
        const uint32_t header = StreamSegments::kHeader;
        ZEL_TRY(readBytes(walker, segment.start + header, segment.size() - header, stream));
    }
    if (walker.result() != kOk) return walker.result();
    return stream.empty() ? kUnsupported : kOk;
}

}  // namespace exif

using namespace exif;

namespace {

Result makeBlock(const MeExifInfo* info, ByteSpan thumbnail, ByteSpan stream, uint8_t** block, int32_t* size) {
    if (block) *block = nullptr;
    if (size) *size = 0;
    const Record* const record = asRecord(info);
    if (!record || !block || !size) return kBadArgument;
    const auto kind = thumbnail.empty() ? ThumbnailChange::Remove : ThumbnailChange::Replace;
    Buffer made;
    ZEL_TRY(appendExif(*record, {kind, thumbnail}, made));
    ZEL_TRY(appendStream(stream, made));
    *size = static_cast<int32_t>(made.size());
    *block = made.release();
    return kOk;
}

}  // namespace

Result MeMakeExifData(const MeExifInfo* record, uint32_t withThumbnail, uint8_t** block, int32_t* size) {
    constexpr uint8_t kPlaceholder[10] = {};
    return makeBlock(record, withThumbnail ? ByteSpan(kPlaceholder) : ByteSpan(), {}, block, size);
}

Result MeMakeExifDataEx(const MeExifInfo* record, const uint8_t* thumbnail, int32_t thumbnailSize, uint8_t** block,
                        int32_t* size) {
    return makeBlock(record, spanOf(thumbnail, thumbnailSize), {}, block, size);
}

Result MeMakeExifDataWithExternStream(const MeExifInfo* record, const uint8_t* thumbnail, int32_t thumbnailSize,
                                      const uint8_t* stream, int32_t streamSize, uint8_t** block, int32_t* size) {
    return makeBlock(record, spanOf(thumbnail, thumbnailSize), spanOf(stream, streamSize), block, size);
}

Result MeGetExternStreamData(MStreamHandle stream, uint8_t** data, int32_t* size) {
    if (data) *data = nullptr;
    if (size) *size = 0;
    if (!stream || !data || !size) return kBadArgument;
    SegmentWalker walker(stream);
    Buffer bytes;
    ZEL_TRY(walker.begin());
    ZEL_TRY(readStream(walker, bytes));
    *size = static_cast<int32_t>(bytes.size());
    *data = bytes.release();
    return kOk;
}

Result MeReplaceThumbnailInExif(uint8_t** block, int32_t* size, const uint8_t* thumbnail, int32_t thumbnailSize) {
    if (!block || !size || thumbnailSize < 0 || (!thumbnail && thumbnailSize > 0)) return kBadArgument;
    const ByteSpan whole = spanOf(*block, *size);
    SegmentWalker walker(whole);
    Segment segment;
    if (const Result result = findExif(walker, segment)) return result == kNoExif ? kOk : kUnsupported;
    const size_t tiffAt = segment.payload() + kExifSignature;
    Buffer tiff;
    if (!tiff.assign(whole.subspan(tiffAt, segment.end - tiffAt))) return kNoMemory;
    const Range old = TiffBlock(tiff).thumbnail();
    if (old.size() == 0) return kOk;
    ZEL_TRY(TiffEditor(tiff).setThumbnail(spanOf(thumbnail, thumbnailSize)));

    // Nothing but fill behind it: the segment ends with its thumbnail.
    const uint32_t end = TiffBlock(tiff).thumbnail().end;
    const auto isFill = [](uint8_t byte) { return byte == 0xFF || byte == 0; };
    if (std::all_of(tiff.data() + end, tiff.data() + tiff.size(), isFill) && !tiff.resize(end)) return kNoMemory;
    Buffer fresh;
    if (!fresh.append(whole.first(tiffAt)) || !fresh.append(tiff) || !fresh.append(whole.subspan(segment.end)))
        return kNoMemory;
    storeBig16(fresh.data() + segment.start + 2, static_cast<uint16_t>(tiffAt + tiff.size() - segment.start - 2));
    MeFreeExifData(*block);
    *size = static_cast<int32_t>(fresh.size());
    *block = fresh.release();
    return kOk;
}
