/*
 * Changes entries and values of a TIFF block in its buffer and finds room for what grows. apply()
 * removes entries, then adds empty ones, then fills in the values; the thumbnail methods work on
 * the same helpers. Room comes from takeBehind() right behind an item, or from allocate(), which
 * tries m_freed and then the block's end. Bytes count as used only while something in the block
 * points to them, so allocated room has to be written and pointed to before the next allocation,
 * and old room is released after its pointer is gone. A TiffBlock keeps the size it was made with,
 * so steps that may lengthen the block are followed by a new view().
 */
#include "imagelib/exif/tiff_editor.h"

#include "imagelib/exif/new_block.h"

namespace exif {

namespace {

constexpr uint8_t kFree = 0xFF;
// Limits the walk when the count in the file is false; isInUse() and freeEnd() repeat it on every
// call.
constexpr uint32_t kMostStrips = 1024;
constexpr Ifd kDirectories[] = {Ifd::Main, Ifd::Exif, Ifd::Interop, Ifd::Gps, Ifd::Thumbnail};

bool isFill(uint8_t byte) { return byte == kFree || byte == 0; }

// Everything in the block that can be told apart.
template <class Visit>
void forEachItem(const TiffBlock& tiff, Visit visit) {
    // The header, so that it is never given away as free.
    visit(Range{0, 8});
    for (const Ifd ifd : kDirectories) {
        const uint32_t directory = tiff.find(ifd);
        if (directory == 0) continue;
        visit(tiff.directoryRange(directory));
        const uint32_t count = tiff.entryCount(directory);
        for (uint32_t i = 0; i < count; ++i)
            if (const Range place = tiff.place(tiff.entry(directory, i)); place.size() > 0) visit(place);
        // A picture without compression, the other kind of thumbnail.
        const auto strips = tiff.findEntry(directory, kTagStrips), sizes = tiff.findEntry(directory, kTagStripSizes);
        // Limiting the size also keeps the sum within 32 bits.
        for (uint32_t i = 0; strips && sizes && i < strips->count && i < sizes->count && i < kMostStrips; ++i)
            if (const uint32_t at = tiff.number(*strips, i); at != 0 && at < tiff.bytes().size())
                visit(Range{at, at + std::min(tiff.number(*sizes, i), kLongestTiff)});
    }
    if (const Range thumbnail = tiff.thumbnail(); thumbnail.size() > 0) visit(thumbnail);
}

}  // namespace

// Ranges that only touch don't overlap: 8 to 20 leaves 20 to 32 free.
bool TiffEditor::isInUse(Range range) const {
    bool used = false;
    forEachItem(view(), [&](Range item) { used |= item.overlaps(range); });
    return used;
}

// Where the free bytes at the block's end begin.
uint32_t TiffEditor::freeEnd() const {
    // What nobody here knows may end with zeros of its own.
    constexpr uint32_t kMargin = 16;
    uint32_t known = 0;
    forEachItem(view(), [&](Range item) { known = std::max(known, item.end); });
    const auto size = static_cast<uint32_t>(m_bytes.size());
    uint32_t last = size;
    while (last > known && isFill(m_bytes.data()[last - 1])) --last;
    // With known items up to 700 and filling from 800 to 1000, the free part begins at 816. If all
    // bytes from 700 on are filling, it begins at 700 and no margin is needed.
    return last > known ? std::min(last + kMargin, size) : known;
}

// Takes the bytes from `at` to `end` if they are free, and lengthens the block when it ends before.
Result TiffEditor::takeBehind(uint32_t at, uint32_t end) {
    // Nothing more is needed, as when place() gets a value that is no longer than the old one.
    if (at >= end) return kOk;
    const auto size = static_cast<uint32_t>(m_bytes.size());
    // kNotFound tells the caller to look for room elsewhere.
    if (isInUse({at, end})) return kNotFound;
    const bool atEnd = at >= freeEnd();
    const auto isFree = [](uint8_t byte) { return byte == kFree; };
    // Between other things only 0xFF counts as free. Zeros there may be data of a maker's note; at
    // the end of the block freeEnd() has already judged them.
    if (!atEnd && (end > size || !std::all_of(m_bytes.data() + at, m_bytes.data() + end, isFree))) return kNotFound;
    if (end > kLongestTiff) return kBadArgument;
    if (end > size && !m_bytes.append(end - size, kFree)) return kNoMemory;
    // The list must not offer these bytes again. A range is dropped whole, even if only a part of
    // it was taken.
    for (Range& freed : m_freed)
        if (freed.overlaps({at, end})) freed = {};
    return kOk;
}

// Takes the first freed range that is large enough, otherwise the end of the block. The bytes
// aren't cleared, so the caller has to write all of them.
Result TiffEditor::allocate(uint32_t size, uint32_t& at) {
    for (Range& freed : m_freed) {
        // TIFF wants even positions: 101 becomes 102, and 100 stays.
        const uint32_t start = (freed.start + 1) & ~1u;
        if (uint64_t{start} + size > freed.end) continue;
        at = start;
        freed.start = start + size;
        return kOk;
    }
    at = (freeEnd() + 1) & ~1u;
    if (uint64_t{at} + size > kLongestTiff) return kBadArgument;
    const uint32_t end = at + size;
    if (end > m_bytes.size() && !m_bytes.append(end - m_bytes.size(), kFree)) return kNoMemory;
    // Freed bytes at the end of the block are found by freeEnd() too, so they could be given out
    // twice.
    for (Range& freed : m_freed)
        if (freed.overlaps({at, end})) freed = {};
    return kOk;
}

// For what no entry points to any more. Values may share their bytes: then they stay.
void TiffEditor::release(Range range) {
    // This check works only after the pointer to the range has been changed. The range must lie
    // inside the block, since it is overwritten; that's why callers pass an entry's value and not
    // its place().
    if (range.size() == 0 || isInUse(range)) return;
    std::memset(m_bytes.data() + range.start, kFree, range.size());
    m_freed.push_back(range);
}

// Main is reached from the header, the thumbnail's directory from the link behind Main, the others
// from an entry in their parent. Room is needed only if that link or entry doesn't exist yet. A
// directory of 0 creates the pointer, and find() still reports none.
Result TiffEditor::pointTo(Ifd ifd, uint32_t directory) {
    const TiffBlock tiff = view();
    if (ifd == Ifd::Main) {
        put(4, directory);
    } else if (ifd == Ifd::Thumbnail) {
        // The block ends before the link. The moved copy of Main has one.
        if (tiff.linkAt(tiff.find(Ifd::Main)) == 0) ZEL_TRY(moveDirectory(Ifd::Main, 0));
        put(view().linkAt(view().find(Ifd::Main)), directory);
    } else {
        const uint16_t tag = ifd == Ifd::Exif ? kTagExifIfd : ifd == Ifd::Gps ? kTagGpsIfd : kTagInteropIfd;
        return setNumber(ifd == Ifd::Interop ? Ifd::Exif : Ifd::Main, tag, directory);
    }
    return kOk;
}

Result TiffEditor::makeDirectory(Ifd ifd) {
    if (view().find(ifd) != 0) return kOk;
    // The pointer to Interop is an entry of Exif.
    if (ifd == Ifd::Interop) ZEL_TRY(makeDirectory(Ifd::Exif));
    // The pointer's entry first: its directory may have to move, and then takes the room at the end.
    ZEL_TRY(pointTo(ifd, 0));
    uint32_t at = 0;
    // A count of 2 bytes and a link of 4, both zero: a directory without entries.
    ZEL_TRY(allocate(6, at));
    std::memset(m_bytes.data() + at, 0, 6);
    // The pointer exists by now, so this overwrites a number and can't take the room just
    // allocated.
    return pointTo(ifd, at);
}

// Copies the directory and leaves roomFor empty entries behind its link. Ten entries and room for
// one more take 2 + 120 + 4 + 12 = 138 bytes. Entries that the end of the block cuts off are lost,
// and a missing link becomes 0.
Result TiffEditor::moveDirectory(Ifd ifd, uint32_t roomFor) {
    const TiffBlock tiff = view();
    const uint32_t from = tiff.find(ifd), count = tiff.entryCount(from);
    const Range old = tiff.directoryRange(from);
    const uint32_t link = tiff.linkAt(from) != 0 ? tiff.u32(tiff.linkAt(from)) : 0;
    const uint32_t entries = 12 * count;
    uint32_t to = 0;
    ZEL_TRY(allocate(2 + entries + 4 + 12 * roomFor, to));
    std::memmove(m_bytes.data() + to + 2, m_bytes.data() + from + 2, entries);
    put(to, static_cast<uint16_t>(count));
    put(to + 2 + entries, link);
    // Before release(): as long as the pointer leads to the old directory, its bytes count as
    // used.
    ZEL_TRY(pointTo(ifd, to));
    release(old);
    return kOk;
}

// Adds an entry with a count of 0, which setValue() fills later. The directory must exist.
Result TiffEditor::insertEntry(Ifd ifd, uint16_t tag, uint16_t type) {
    uint32_t directory = view().find(ifd);
    const Range range = view().directoryRange(directory);
    const bool whole = view().linkAt(directory) != 0;
    // The new entry pushes the link back by 12 bytes, so these must be free right behind it. A
    // directory without its link can't grow where it stands.
    Result result = whole ? takeBehind(range.end, range.end + 12) : kNotFound;
    if (result == kNotFound) result = moveDirectory(ifd, 1);
    if (result != kOk) return result;

    const TiffBlock tiff = view();
    directory = tiff.find(ifd);
    const uint32_t count = tiff.entryCount(directory);
    // Only where directories lie over each other can the room be gone again.
    if (directory == 0 || tiff.linkAt(directory) == 0 || tiff.linkAt(directory) + 16 > m_bytes.size())
        return kUnsupported;
    // TIFF sorts entries by tag, so the new one goes in front of the first that isn't lower.
    uint32_t index = 0;
    while (index < count && tiff.entry(directory, index).tag < tag) ++index;
    uint8_t* const entry = m_bytes.data() + directory + 2 + 12 * index;
    // The 4 are the link, which moves along. With 5 entries and index 2 that makes 12 * 3 + 4 = 40
    // bytes.
    std::memmove(entry + 12, entry, 12 * (count - index) + 4);
    std::memset(entry, 0, 12);
    const uint32_t at = directory + 2 + 12 * index;
    put(at, tag);
    put(at + 2, type);
    put(directory, static_cast<uint16_t>(count + 1));
    return kOk;
}

// Each round removes the last entry with this tag and reads the directory again.
void TiffEditor::removeEntry(Ifd ifd, uint16_t tag) {
    // Some programs write a tag twice.
    for (int i = 0; i < 16; ++i) {
        const TiffBlock tiff = view();
        const uint32_t directory = tiff.find(ifd);
        const auto entry = directory ? tiff.findEntry(directory, tag) : std::nullopt;
        if (!entry) return;
        const uint32_t end = tiff.directoryRange(directory).end;
        const uint32_t count = tiff.entryCount(directory);
        // Pulls the later entries and the link forward over the removed one, which leaves 12 spare
        // bytes at the end.
        std::memmove(m_bytes.data() + entry->at, m_bytes.data() + entry->at + 12, end - entry->at - 12);
        put(directory, static_cast<uint16_t>(count - 1));
        // The count is already lower, so these bytes no longer belong to the directory. As 0xFF
        // right behind it they serve the next insertEntry().
        release({end - 12, end});
        if (entry->hasOwnPlace()) release(entry->value);
    }
}

// Room for a value that had some already.
Result TiffEditor::place(Range old, uint32_t size, uint32_t& at) {
    // The entry doesn't point there any more, so whoever still uses these bytes shares them.
    if (old.size() > 0 && !isInUse(old)) {
        // First, so that freeEnd() can walk back over these bytes when they end the block.
        std::memset(m_bytes.data() + old.start, kFree, old.size());
        // Only the difference is needed. A value at 100 to 120 that grows to 30 bytes takes 120 to
        // 130; one that shrinks to 10 takes nothing and frees 110 to 120.
        const Result result = takeBehind(old.end, old.start + size);
        if (result == kOk) {
            at = old.start;
            if (old.size() > size) m_freed.push_back({old.start + size, old.end});
            return kOk;
        }
        // After other failures a freed range or the end of the block may still do.
        if (result == kNoMemory) return result;
        m_freed.push_back(old);
    }
    return allocate(size, at);
}

// Needs an existing entry. It is emptied first, then room is found, and the position, count and
// bytes follow. If no room is found, the entry stays behind with a count of 0.
Result TiffEditor::setValue(Ifd ifd, uint16_t tag, const Encoded& value) {
    const uint32_t directory = view().find(ifd);
    const auto entry = view().findEntry(directory, tag);
    if (!entry) return kFailed;
    const Range old = entry->hasOwnPlace() ? entry->value : Range{};
    put(entry->at + 2, value.type);
    // With a count of 0 this entry no longer claims the old bytes, so isInUse() sees just the
    // others that share them.
    put(entry->at + 4, uint32_t{0});
    put(entry->at + 8, uint32_t{0});
    // Where a tag stands twice, other programs may read the first one.
    const auto forEachTwin = [&](auto&& change) {
        for (uint32_t i = view().entryCount(directory); i-- > 0;)
            if (const Entry twin = view().entry(directory, i); twin.tag == tag && twin.at != entry->at) change(twin);
    };
    // The copies let go of their values as well. Bytes that overlap the old value are left to the
    // code below, which reuses or releases them.
    forEachTwin([&](const Entry& twin) {
        std::memset(m_bytes.data() + twin.at + 4, 0, 8);
        if (twin.hasOwnPlace() && !twin.value.overlaps(old)) release(twin.value);
    });
    uint32_t at = entry->at + 8;
    // A shorter value leaves the rest of the field zero: a SHORT fills 2 of the 4 bytes.
    if (value.size() <= 4) {
        release(old);
    } else {
        ZEL_TRY(place(old, value.size(), at));
        put(entry->at + 8, at);
    }
    put(entry->at + 4, value.count);
    value.write(m_bytes.data() + at);
    // The copies get the whole entry and so share one value with it.
    forEachTwin([&](const Entry& twin) { std::memcpy(m_bytes.data() + twin.at, m_bytes.data() + entry->at, 12); });
    return kOk;
}

// An entry that was a SHORT becomes a LONG. If the entry exists, this takes no new room, and
// pointTo() relies on that after an allocation.
Result TiffEditor::setNumber(Ifd ifd, uint16_t tag, uint32_t number) {
    if (!view().findEntry(view().find(ifd), tag)) ZEL_TRY(insertEntry(ifd, tag, kLong));
    Encoded value;
    value.type = kLong;
    value.count = 1;
    value.number(number, 4, order());
    return setValue(ifd, tag, value);
}

Result TiffEditor::apply(const Record& record) {
    // Looks up the entry anew for each value, because earlier changes may have moved the
    // directory. An empty encoded value stands for a deletion.
    const auto forEachChange = [&](auto&& change) {
        for (int i = 0; i < kTagCount; ++i) {
            const Tag& tag = allTags()[i];
            const Value& value = record.values[i];
            if (!value.changed || tag.when == When::Never) continue;
            const uint32_t directory = view().find(tag.ifd);
            const auto entry = directory ? view().findEntry(directory, tag.number) : std::nullopt;
            const auto encoded = encode(tag, value, order(), entry ? entry->type : 0);
            ZEL_TRY(change(tag, entry.has_value(), encoded));
        }
        return kOk;
    };
    // Entries before values: a directory that has to move then takes the room at the end first, and the same room
    // serves the next time.
    Result result = forEachChange([&](const Tag& tag, bool there, const auto& value) -> Result {
        // Goes first because the bytes it frees can then hold the new entries and values.
        if (there && !value) removeEntry(tag.ifd, tag.number);
        return kOk;
    });
    if (result == kOk)
        result = forEachChange([&](const Tag& tag, bool there, const auto& value) -> Result {
            if (there || !value) return kOk;
            ZEL_TRY(makeDirectory(tag.ifd));
            return insertEntry(tag.ifd, tag.number, value->type);
        });
    if (result == kOk)
        result = forEachChange([&](const Tag& tag, bool, const auto& value) -> Result {
            // All entries exist by now, so no directory has to move while values find their
            // places.
            return value ? setValue(tag.ifd, tag.number, *value) : kOk;
        });
    return result;
}

void TiffEditor::removeThumbnail() {
    const TiffBlock tiff = view();
    const uint32_t directory = tiff.find(Ifd::Thumbnail);
    if (directory == 0 || !tiff.findEntry(directory, kTagThumbnail)) return;
    // Collected before the link changes, since find() doesn't lead to this directory afterwards.
    std::vector<Range> ranges = {tiff.thumbnail(), tiff.directoryRange(directory)};
    for (uint32_t i = 0; i < tiff.entryCount(directory); ++i)
        if (const Entry entry = tiff.entry(directory, i); entry.hasOwnPlace()) ranges.push_back(entry.value);
    const uint32_t link = tiff.linkAt(directory);
    // Main now links to whatever followed the thumbnail's directory. Only then does release() see
    // the ranges as unused.
    put(tiff.linkAt(tiff.find(Ifd::Main)), link != 0 ? tiff.u32(link) : 0);
    for (const Range range : ranges) release(range);
}

// With 0 it clears the position instead of the length, and thumbnail() then finds none.
Result TiffEditor::endThumbnail(uint32_t size) {
    return setNumber(Ifd::Thumbnail, size != 0 ? kTagThumbnailLength : kTagThumbnail, size);
}

Result TiffEditor::setThumbnail(ByteSpan jpeg) {
    const TiffBlock tiff = view();
    const uint32_t directory = tiff.find(Ifd::Thumbnail);
    const auto size = static_cast<uint32_t>(jpeg.size());
    uint32_t at = 0;
    if (directory == 0 || !tiff.findEntry(directory, kTagThumbnail)) {
        // A directory without a JPEG becomes the next one.
        ZEL_TRY(pointTo(Ifd::Thumbnail, directory));
        // One piece for both, with the JPEG right behind its directory.
        ZEL_TRY(allocate(kThumbnailDirectory + size, at));
        writeThumbnailDirectory(m_bytes.data(), at, jpeg, directory, order());
        std::memcpy(m_bytes.data() + at + kThumbnailDirectory, jpeg.data(), size);
        return pointTo(Ifd::Thumbnail, at);
    }

    const Range old = tiff.thumbnail();
    if (std::ranges::equal(tiff.bytes().subspan(old.start, old.size()), jpeg)) return kOk;
    // With a position of 0 the old JPEG no longer counts as used, so place() can write over it.
    ZEL_TRY(setNumber(Ifd::Thumbnail, kTagThumbnail, 0));
    // Before place(), because a missing length entry needs room of its own and could be given the
    // bytes meant for the JPEG, which nothing points to yet.
    ZEL_TRY(setNumber(Ifd::Thumbnail, kTagThumbnailLength, size));
    ZEL_TRY(place(old, size, at));
    std::memcpy(m_bytes.data() + at, jpeg.data(), size);
    ZEL_TRY(setNumber(Ifd::Thumbnail, kTagThumbnail, at));
    // If the JPEG's size can't be read, the new thumbnail stays and the width and height in the
    // directory are left as they were.
    FrameSize frame;
    if (readFrameSize(jpeg, frame) != kOk) return kOk;
    // Corrects entries that are there and adds none.
    for (const auto& [tag, number] : {std::pair(kTagImageWidth, frame.width), {kTagImageLength, frame.height}})
        if (view().findEntry(view().find(Ifd::Thumbnail), tag)) ZEL_TRY(setNumber(Ifd::Thumbnail, tag, number));
    return kOk;
}

}  // namespace exif
