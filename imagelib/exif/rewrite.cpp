/*
 * Puts a block of metadata segments into a JPEG file by planning a single splice: one range of the
 * file and the bytes that take its place. readHeader() lists the segments in front of the picture,
 * Replaced tells which of them the block supersedes, and plan() turns that exchange into the
 * splice. The entry points at the end then hand it to apply() for the same file or to copyWith()
 * for another one. Places in the file are offsets from its start, with 2 standing right behind
 * SOI.
 */
#include "imagelib/exif/rewrite.h"

#include "imagelib/exif/exif_block.h"
#include "imagelib/exif/previews.h"
#include "platform/bytes.h"

namespace exif {

namespace {

// A file with more segments in front of its picture is no photo.
constexpr size_t kMostSegments = 1 << 16;

bool startsAs(const SegmentWalker& walker, const Segment& segment, uint8_t marker, const char* text, size_t size) {
    return segment.marker == marker && walker.startsWith(segment, bytesOf(text, size));
}

bool isTypedStream(const SegmentWalker& walker, const Segment& segment) {
    return startsAs(walker, segment, kApp2, "FPXR\0\0ZM", 8);
}

bool isPictureIndex(const SegmentWalker& walker, const Segment& segment) {
    return startsAs(walker, segment, kApp2, "MPF", 4);
}

// Segments with the same marker and the same text up to its first zero byte are of one kind.
struct Identifier {
    uint8_t marker;
    ByteSpan text;

    // The text must match in full and end there, at a zero byte or at the end of the payload:
    // "ABC" matches "ABC" and "ABC\0x" but not "ABCD". It is compared in parts of 256 bytes, since
    // an identifier without a zero byte can be as long as a whole payload.
    bool matches(const SegmentWalker& file, const Segment& segment) const {
        if (segment.marker != marker || segment.payloadSize() < text.size()) return false;
        uint8_t part[256];
        for (uint32_t done = 0; done < text.size();) {
            const uint32_t bytes = std::min<uint32_t>(sizeof part, static_cast<uint32_t>(text.size()) - done);
            if (file.read(segment.payload() + done, part, bytes) != bytes) return false;
            if (std::memcmp(part, text.data() + done, bytes) != 0) return false;
            done += bytes;
        }
        uint8_t next = 0;
        return segment.payloadSize() == text.size() ||
               (file.read(segment.payload() + static_cast<uint32_t>(text.size()), &next, 1) == 1 && next == 0);
    }
};

// Data that are too long for one segment go on in a further one, without a TIFF header of their own.
bool isContinuation(const SegmentWalker& file, const Segment& segment) {
    // Ten bytes are compared: the signature's six and the four that open a TIFF header in either
    // byte order. A payload shorter than that counts as a continuation too.
    return isExif(file, segment) && !startsAs(file, segment, kApp1, "Exif\0\0II*\0", 10) &&
           !startsAs(file, segment, kApp1, "Exif\0\0MM\0*", 10);
}

// What a block carries, and so replaces.
class Replaced {
public:
    // The block has no SOI, so the walk starts at its first byte without begin(). Whole segments
    // go into `kept` one behind the other; fill and stray bytes between them are dropped. Anything
    // but APPn segments and comments is refused.
    Result read(ByteSpan block, bool withoutJfif, Buffer& kept) {
        SegmentWalker walker(block);
        StreamSegments stream;
        for (Segment segment; walker.next(segment);) {
            if (!segment.isMetadata()) return kBadArgument;
            // The file's own APP0 segments stay. As these here are not added to the identifiers,
            // has() doesn't match the file's either.
            if (segment.marker == kApp0 && withoutJfif) continue;
            if (isExif(walker, segment)) {
                m_exif = true;
            } else if (isTypedStream(walker, segment)) {
                m_typedStreams = true;
            } else if (stream.isNext(walker, segment)) {
                m_stream = true;
            } else {
                add(segment.marker, block.subspan(segment.payload(), segment.payloadSize()));
            }
            if (!kept.append(block.subspan(segment.start, segment.size()))) return kNoMemory;
        }
        return walker.result() == kOk ? kOk : kBadArgument;
    }

    // Must see the file's segments one by one and in their order, since m_hadExif and m_fileStream
    // remember what came before. That is why isNext() runs first, even for a segment that another
    // test decides.
    bool has(const SegmentWalker& file, const Segment& segment) {
        const bool isStream = m_fileStream.isNext(file, segment);
        // Only the first one is read. A further one is something else, or the continuation of a long one.
        if (isExif(file, segment)) return m_exif && !std::exchange(m_hadExif, true);
        // The stream belongs to the EXIF data, so it goes with them even when the block brings
        // none of its own.
        if (isStream) return m_exif || m_stream;
        if (isTypedStream(file, segment)) return m_typedStreams;
        return std::ranges::any_of(m_others, [&](const Identifier& other) { return other.matches(file, segment); });
    }

    // From here on the file has no place for the stream that the block brings.
    bool isTooLate() const { return m_stream && m_fileStream.hadForeign(); }

private:
    // Without a zero byte the whole payload is the identifier, so two comments with different
    // texts are of different kinds. The text is a view into the block, which must outlive this
    // object.
    void add(uint8_t marker, ByteSpan payload) {
        const auto end = std::ranges::find(payload, uint8_t{0});
        const Identifier identifier = {marker, payload.first(static_cast<size_t>(end - payload.begin()))};
        const auto same = [&](const Identifier& other) {
            return other.marker == marker && std::ranges::equal(other.text, identifier.text);
        };
        if (std::ranges::none_of(m_others, same)) m_others.push_back(identifier);
    }

    bool m_exif = false, m_hadExif = false, m_stream = false, m_typedStreams = false;
    std::vector<Identifier> m_others;
    StreamSegments m_fileStream;
};

// Every place in the data is counted across both segments, so the first one must keep its length.
bool movesContinuation(const SegmentWalker& file, const Header& header, const std::vector<Segment>& gone,
                       ByteSpan fresh) {
    const auto isFirst = [&](const Segment& segment) { return isExif(file, segment); };
    const auto old = std::ranges::find_if(header.segments, isFirst);
    const auto goesOn = [&](const Segment& segment) { return isContinuation(file, segment); };
    // With nothing going on behind the first EXIF segment, its length is free to change.
    if (old == header.segments.end() || std::none_of(old + 1, header.segments.end(), goesOn)) return false;
    SegmentWalker walker(fresh);
    Segment now;
    return std::ranges::any_of(gone, [&](const Segment& segment) { return segment.start == old->start; }) &&
           (findExif(walker, now) != kOk || now.size() != old->size());
}

// The last 0xFF belongs to the next marker.
uint32_t fillBehind(const SegmentWalker& file, uint32_t at, uint32_t end) {
    // FF FF FF E1 gives 2: the third 0xFF is followed by the marker's code and so is the marker's
    // own.
    uint32_t fill = 0;
    uint8_t bytes[2];
    while (at + fill < end && file.read(at + fill, bytes, 2) == 2 && bytes[0] == 0xFF && bytes[1] == 0xFF) ++fill;
    return fill;
}

// Lengthens the EXIF segment, where fill is quiet; what is more than it can hold goes behind all segments.
Result appendFill(Buffer& block, uint32_t fill) {
    SegmentWalker walker{ByteSpan(block)};
    Segment exif;
    if (findExif(walker, exif) == kOk) {
        // A length field counts itself but not the marker, so a segment has at most 0xFFFF + 2 =
        // 65537 bytes. With 65000 bytes and a fill of 1000, 537 go inside and 463 behind the
        // block.
        const uint32_t inside = std::min(fill, 0xFFFF + 2 - exif.size());
        Buffer longer;
        if (!longer.append(ByteSpan(block).first(exif.end)) || !longer.append(inside, 0xFF) ||
            !longer.append(ByteSpan(block).subspan(exif.end)))
            return kNoMemory;
        storeBig16(longer.data() + exif.start + 2, static_cast<uint16_t>(exif.size() + inside - 2));
        block = std::move(longer);
        fill -= inside;
    }
    // Outside a segment, 0xFF bytes are allowed in front of the next marker, and the walker steps
    // over them.
    return block.append(fill, 0xFF) ? kOk : kNoMemory;
}

}  // namespace

// The list ends at the first quantisation table, scan or EOI, but the walk goes on until a frame
// header has given the size, as that one mostly stands behind the tables. A scan or EOI without
// one before it gives kUnsupported.
Result readHeader(SegmentWalker& file, Header& header) {
    ZEL_TRY(file.begin());
    bool inFront = true, hasFrame = false, hasIndex = false;
    for (Segment segment; (inFront || !hasFrame) && file.next(segment);) {
        inFront &= segment.marker != kQuantisation && segment.marker != kStartOfScan && segment.marker != kEndOfImage;
        if (segment.isFrameHeader() && !hasFrame) {
            ZEL_TRY(readFrameSize(file, segment, header.frame));
            hasFrame = true;
        }
        if (!inFront) continue;
        if (header.segments.size() == kMostSegments) return kUnsupported;
        header.segments.push_back(segment);
        header.end = segment.end;
        hasIndex = hasIndex || isPictureIndex(file, segment);
        // Stops growing at the index. With segments at 2 to 1000 and the index from 1000 to 1200
        // it stays 1000; without an index it ends up equal to header.end.
        if (!hasIndex) header.pictureIndex = segment.end;
    }
    if (file.result() != kOk) return file.result();
    return hasFrame ? kOk : kUnsupported;
}

uint32_t Header::start() const {
    uint32_t at = 2;
    for (size_t i = 0; i < segments.size() && segments[i].marker == kApp0; ++i) at = segments[i].end;
    return at;
}

// Expects `gone` in the order of the file. The splice spans from the first change to the last, so
// segments that stay in between are read and written again in their place.
Result plan(const SegmentWalker& file, const Header& header, Exchange exchange, Fill fill, Splice& splice) {
    std::vector<Segment>& gone = exchange.gone;
    Buffer& fresh = exchange.fresh;
    uint32_t room = 0, first = exchange.insertAt;
    for (Segment& segment : gone) {
        // Fill that an earlier exchange left behind a segment counts as its room and can be used
        // again.
        segment.end += fillBehind(file, segment.end, header.end);
        room += segment.size();
        first = std::min(first, segment.start);
    }
    // What finds room behind the index of pictures moves none of them.
    const bool fits = fill == Fill::KeepSize && first > header.pictureIndex && fresh.size() <= room;
    // New segments go no further back than this. When they fit into the room behind the index of
    // pictures, the total there is kept, and the whole header is open to them.
    const uint32_t index = fits ? header.end : header.pictureIndex;
    const uint32_t insertAt = std::min(exchange.insertAt, index);
    uint32_t from = insertAt, to = insertAt, freed = 0;
    for (const Segment& segment : gone) {
        from = std::min(from, segment.start);
        to = std::max(to, segment.end);
        // What goes away behind the index is not counted, because it is turned into fill on the
        // spot further down.
        if (segment.start < index) freed += segment.size();
    }
    if (fill == Fill::KeepSize && freed > fresh.size())
        ZEL_TRY(appendFill(fresh, freed - static_cast<uint32_t>(fresh.size())));

    // Comes after the fill, which may have brought the new EXIF segment back to the old one's
    // length.
    if (movesContinuation(file, header, gone, fresh)) return kUnsupported;

    splice.at = from;
    splice.removed = to - from;
    splice.bytes.clear();
    uint32_t at = from;
    // Copies the file's bytes from `at` up to `end` and moves `at` along. An `end` that lies
    // before `at` copies nothing, as when the place for the new segments falls into fill that has
    // just been taken.
    const auto keepUpTo = [&](uint32_t end) {
        const uint32_t start = std::exchange(at, std::max(at, end));
        return end > start ? readBytes(file, start, end - start, splice.bytes) : kOk;
    };
    bool inserted = false;
    const auto insert = [&] {
        inserted = true;
        const Result result = keepUpTo(insertAt);
        return result != kOk ? result : splice.bytes.append(fresh) ? kOk : kNoMemory;
    };
    // With 100 to 200 and 300 to 400 gone, the place at 100 and 150 new bytes, KeepSize fills
    // these up to 200. The splice then removes 300 bytes at 100 and brings 300: the new 200 and
    // the kept ones from 200 to 300.
    for (const Segment& segment : gone) {
        if (!inserted && segment.start >= insertAt) ZEL_TRY(insert());
        ZEL_TRY(keepUpTo(segment.start));
        // Behind the index the length is kept even with Fill::None, as the distances to the other
        // pictures are counted across it.
        if (segment.start > index && !splice.bytes.append(segment.size(), 0xFF)) return kNoMemory;
        at = segment.end;
    }
    // The place lies behind everything that goes away, or nothing goes away at all.
    if (!inserted) ZEL_TRY(insert());
    return keepPreviews(file, header, splice);
}

Result planSegments(SegmentWalker& file, ByteSpan block, Fill fill, Splice& splice) {
    Header header;
    ZEL_TRY(readHeader(file, header));
    const auto isJfif = [](const Segment& segment) { return segment.marker == kApp0; };
    Replaced replaced;
    Exchange exchange;
    exchange.insertAt = header.start();
    const bool hasJfif = std::ranges::any_of(header.segments, isJfif);
    ZEL_TRY(replaced.read(block, hasJfif, exchange.fresh));
    // The block held nothing but APP0 segments that the file has already. The splice stays as the
    // caller passed it.
    if (exchange.fresh.empty()) return kOk;
    replaceImageSize(exchange.fresh.bytes(), header.frame);

    bool hasExif = false;
    uint32_t latest = header.end;
    for (const Segment& segment : header.segments) {
        const bool old = replaced.has(file, segment);
        // From the first segment that shuts the stream out, the new ones have to stand in front of
        // it.
        if (replaced.isTooLate()) latest = std::min(latest, segment.start);
        if (!hasExif && isExif(file, segment)) {
            // Replaced EXIF data give their place to the new segments; EXIF data that stay are
            // followed by them. Later EXIF segments don't change the place.
            exchange.insertAt = old ? segment.start : segment.end;
            hasExif = true;
        }
        if (old) exchange.gone.push_back(segment);
        // Who brings a new index knows what stands behind it.
        if (old && isPictureIndex(file, segment)) header.pictureIndex = header.end;
    }
    exchange.insertAt = std::min(exchange.insertAt, latest);
    return plan(file, header, std::move(exchange), fill, splice);
}

// Changes entries in place and adds none, so the block keeps its length. Without EXIF data or
// their directory nothing happens.
void replaceImageSize(std::span<uint8_t> block, FrameSize size) {
    SegmentWalker walker{ByteSpan(block)};
    Segment segment;
    if (findExif(walker, segment) != kOk) return;
    const uint32_t tiffAt = segment.payload() + kExifSignature;
    // A view into the block, so that what is stored through it lands there. The places in a TIFF
    // block count from its header, which follows the signature.
    const auto bytes = block.subspan(tiffAt, segment.end - tiffAt);
    const TiffBlock tiff(bytes);
    const uint32_t directory = tiff.find(Ifd::Exif);
    if (directory == 0) return;
    for (const auto& [tag, number] : {std::pair(kTagPixelWidth, size.width), {kTagPixelHeight, size.height}}) {
        const auto entry = tiff.findEntry(directory, tag);
        if (!entry || entry->count != 1) continue;
        // The entry keeps its type and the block's byte order. A size from a frame header has 16
        // bits and fits either type.
        if (entry->type == kShort) storeNumber(&bytes[entry->value.start], static_cast<uint16_t>(number), tiff.order());
        if (entry->type == kLong) storeNumber(&bytes[entry->value.start], number, tiff.order());
    }
}

}  // namespace exif

using namespace exif;

Result MeAddExifToJpegFile(MStreamHandle stream, const uint8_t* block, int32_t size) {
    if (!stream || spanOf(block, size).empty()) return kBadArgument;
    const KeepPosition position(stream);
    SegmentWalker file(stream);
    // Tells a file that is no JPEG apart, as kNoExif. A failed seek or read is left to
    // readHeader(), which begins anew.
    if (file.begin() == kUnsupported) return kNoExif;
    Splice splice;
    ZEL_TRY(planSegments(file, spanOf(block, size), Fill::KeepSize, splice));
    return apply(splice, stream);
}

Result MeAddExifToReservedSpaceInJpegFile(MStreamHandle stream, const uint8_t* block, int32_t size) {
    const ByteSpan bytes = spanOf(block, size);
    if (!stream || bytes.empty()) return kBadArgument;
    const KeepPosition position(stream);
    SegmentWalker walker(bytes);
    Segment fresh;
    // The shortcut is for one EXIF segment that reaches to the block's end. Other blocks take the
    // general way.
    const bool single = walker.next(fresh) && isExif(walker, fresh) && fresh.end == bytes.size();
    if (!single) return MeAddExifToJpegFile(stream, block, size);

    SegmentWalker file(stream);
    Header header;
    Result result = readHeader(file, header);
    if (result != kOk) return result;
    const auto isOld = [&](const Segment& segment) { return isExif(file, segment); };
    const auto old = std::ranges::find_if(header.segments, isOld);
    if (old == header.segments.end()) return kUnsupported;

    Exchange exchange;
    if (!exchange.fresh.assign(bytes)) return kNoMemory;
    replaceImageSize(exchange.fresh.bytes(), header.frame);
    if (bytes.size() <= old->size()) {
        // The segment keeps its length, and what lay behind the new content stays.
        const auto head = static_cast<uint32_t>(bytes.size());
        // With an old segment of 4000 bytes and a new one of 1000, the length field becomes 3998
        // and the last 3000 bytes are read from the file, so the segment again has 4000.
        storeBig16(exchange.fresh.data() + 2, static_cast<uint16_t>(old->size() - 2));
        result = readBytes(file, old->start + head, old->size() - head, exchange.fresh);
    }
    exchange.gone = {*old};
    exchange.insertAt = old->start;
    Splice splice;
    if (result == kOk) result = plan(file, header, std::move(exchange), Fill::KeepSize, splice);
    return result == kOk ? apply(splice, stream) : result;
}

void MeReplaceImageSize(uint8_t* block, int32_t size, uint32_t width, uint32_t height) {
    if (block && size > 0) replaceImageSize({block, static_cast<size_t>(size)}, {width, height});
}

Result MeSetExifInfo(MStreamHandle output, MStreamHandle input, const MeExifInfo* info, const uint8_t* thumbnail,
                     int32_t thumbnailSize) {
    if (!output || !input || !info) return kBadArgument;
    // Removes nothing and inserts nothing behind SOI. For an info that is no Record it stays like
    // this, and the output becomes a plain copy.
    Splice splice = {2, 0, {}};
    Buffer block;
    if (const Record* const record = asRecord(info)) {
        const ByteSpan jpeg = spanOf(thumbnail, thumbnailSize);
        // No thumbnail from the caller means that the new EXIF data have none.
        const auto kind = jpeg.empty() ? ThumbnailChange::Remove : ThumbnailChange::Replace;
        ZEL_TRY(appendExif(*record, {kind, jpeg}, block));
        SegmentWalker file(input);
        ZEL_TRY(planSegments(file, block, Fill::None, splice));
    }
    // copyWith() writes from the output's current position on.
    if (MStreamSeek(output, kFromStart, 0) != 0) return kSeekFailed;
    ZEL_TRY(copyWith(splice, input, output));
    return MStreamFlush(output) ? kOk : kWriteFailed;
}
