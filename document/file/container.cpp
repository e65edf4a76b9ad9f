/*
 * Opens, edits and builds project files in memory. Opening reads the whole file into one block and
 * accepts it once each known section is either absent or complete, so later lookups can answer
 * views into that block. Replacing a section moves the offsets behind it, joins the parts into a
 * new file and puts that through the same check. Building from nothing fills a table of fixed size
 * while sections are appended, which is why their number is needed first.
 */
#include "document/file/container.h"

#include <algorithm>
#include <new>

#include "document/file/limits.h"
#include "imagelib/bitmap/streams.h"
#include "platform/bytes.h"
#include "platform/files.h"
#include "platform/new_file.h"
#include "platform/platform.h"
#include "platform/text.h"

namespace ProjectEngine {
namespace {

// The mark, the version 256 (the one little-endian number), the title, and the table's tag.
constexpr char kHeader[] = "ZUI\0\0\1\0\0Zelvora UI file\0TABL";
// Without the NUL that ends the literal this is 28, so the count stands at 28 and the entries
// begin at 32.
constexpr size_t kHeaderSize = sizeof kHeader - 1;
constexpr size_t kVersionAt = 4;
constexpr size_t kTitleAt = 8;
constexpr size_t kEntriesAt = kHeaderSize + 4;
constexpr size_t kEntrySize = 8;
constexpr size_t kLayoutHeadSize = 8;

constexpr SectionTag kKnownSections[] = {SectionTag::Layout, SectionTag::Texts, SectionTag::Paths, SectionTag::Fonts,
                                         SectionTag::Blobs};

struct Entry {
    SectionTag tag;
    uint32_t offset;
};

Entry entryAt(const uint8_t* bytes) { return {SectionTag{loadBig32(bytes)}, loadBig32(bytes + 4)}; }

template <class Visit>
void forEachEntry(Bytes entries, Visit visit) {
    for (size_t at = 0; at < entries.size(); at += kEntrySize) visit(entryAt(&entries[at]));
}

void append(std::vector<uint8_t>& to, Bytes bytes) { to.insert(to.end(), bytes.begin(), bytes.end()); }

// Any version will do.
bool hasHeader(Bytes file) {
    return file.size() >= kEntriesAt && std::equal(kHeader, kHeader + kVersionAt, file.begin()) &&
           std::equal(kHeader + kTitleAt, kHeader + kHeaderSize, file.begin() + kTitleAt);
}

}  // namespace

std::optional<CZUIFile::Container> CZUIFile::Container::in(Bytes file) {
    if (!hasHeader(file)) return std::nullopt;
    // Widened first, as 0x20000000 entries x 8 would be 0 in 32 bits.
    const uint64_t tableSize = uint64_t{loadBig32(&file[kHeaderSize])} * kEntrySize;
    if (tableSize > file.size() - kEntriesAt) return std::nullopt;
    const Container container{file.subspan(kEntriesAt, tableSize), file.subspan(kEntriesAt + tableSize)};
    // An absent section passes, as it answers an empty one; a section that runs past the end does
    // not.
    for (const SectionTag tag : kKnownSections)
        if (!container.section(tag)) return std::nullopt;
    return container;
}

std::optional<uint32_t> CZUIFile::Container::offsetOf(SectionTag tag) const {
    for (size_t at = 0; at < entries.size(); at += kEntrySize)
        if (const Entry entry = entryAt(&entries[at]); entry.tag == tag) return entry.offset;
    return std::nullopt;
}

// Nothing means the file ends too early. An empty section means there is no entry, or its offset
// leads to a head with another tag.
std::optional<StoredSection> CZUIFile::Container::section(SectionTag tag) const {
    const auto offset = offsetOf(tag);
    if (!offset) return StoredSection{};

    // Each head holds the tag and the section's length; all but the layout's have their own size before these.
    ByteReader head(body);
    if (!head.seek(*offset) || !head.skip(tag == SectionTag::Layout ? 0 : 4)) return std::nullopt;
    const auto storedTag = head.u32();
    const auto length = head.u32();
    // Read after the tag, so when the length is there, the tag is too and may be dereferenced.
    if (!length) return std::nullopt;
    if (SectionTag{*storedTag} != tag) return StoredSection{};

    const Bytes reach = body.subspan(*offset);
    if (*length > reach.size()) return std::nullopt;
    return StoredSection{reach.first(*length), reach};
}

std::optional<CZUIFile> CZUIFile::open(const char16_t* path) {
    const OwnedStream stream(path ? MStreamOpenFromFileW(path, kOpenToRead) : nullptr);
    const uint32_t size = stream ? MStreamGetSize(stream) : 0;
    if (size == 0 || size > kMostFileBytes) return std::nullopt;

    CZUIFile file;
    file.m_bytes.reset(new (std::nothrow) uint8_t[size]);
    if (!file.m_bytes || MStreamRead(stream, file.m_bytes.get(), size) != size) return std::nullopt;
    const auto container = Container::in({file.m_bytes.get(), size});
    if (!container) return std::nullopt;
    // These views point into the heap block, not into this object, so they stay valid when it is
    // moved out.
    file.m_container = *container;
    return file;
}

std::string_view CZUIFile::layoutText() const {
    const Bytes layout = section(SectionTag::Layout).bytes;
    // An absent layout has 0 bytes; the min keeps subspan inside it.
    return textUpToNul(layout.subspan(std::min(layout.size(), kLayoutHeadSize)));
}

std::optional<std::vector<uint8_t>> CZUIFile::withSection(SectionTag tag, Bytes section) const {
    const Bytes entries = m_container.entries, body = m_container.body;

    // Sections lie in any order, so the old one ends at the next higher offset. A new one comes last.
    const auto oldOffset = m_container.offsetOf(tag);
    // For a new section start and end both lie at the body's end, so nothing is taken out.
    const size_t start = oldOffset.value_or(body.size());
    size_t end = body.size();
    bool isCut = false;
    forEachEntry(entries, [&](const Entry& entry) {
        // An offset beyond the body counts as cut even for an unknown tag, which Container::in
        // does not check.
        isCut |= entry.offset > body.size();
        if (entry.offset > start) end = std::min<size_t>(end, entry.offset);
    });
    if (isCut) return std::nullopt;

    std::vector<uint8_t> table;
    forEachEntry(entries, [&](const Entry& entry) {
        if (entry.tag == tag && section.empty()) return;
        // With offsets 0, 100 and 160, putting 80 bytes in place of the second moves the third to
        // 160 - 60 + 80 = 180.
        const size_t offset = entry.offset > start ? entry.offset - (end - start) + section.size() : entry.offset;
        appendWords(table, {static_cast<uint32_t>(entry.tag), offset});
    });
    if (!oldOffset && !section.empty()) appendWords(table, {static_cast<uint32_t>(tag), start});

    const size_t count = table.size() / kEntrySize;
    const uint64_t size = FileMaker::fileSize(count, uint64_t{body.size() - (end - start)} + section.size());
    if (size > kMostFileBytes) return std::nullopt;
    std::vector<uint8_t> file;
    file.reserve(size);
    append(file, {m_bytes.get(), kHeaderSize});
    appendWords(file, {count});
    for (const Bytes part : {Bytes(table), body.first(start), section, body.subspan(end)}) append(file, part);

    // In a damaged file another section may have reached into the one that was replaced.
    const auto changed = Container::in(file);
    if (!changed) return std::nullopt;
    for (const SectionTag other : kKnownSections)
        if (other != tag && !std::ranges::equal(changed->section(other)->bytes, this->section(other).bytes))
            return std::nullopt;
    return file;
}

// startSection must be called once for each section counted here, as the body begins right behind
// the table: for 2 sections at 32 + 2 x 8 = 48.
FileMaker::FileMaker(size_t sections, size_t bytesInSections)
    : m_nextEntry(kEntriesAt), m_bodyStart(fileSize(sections, 0)) {
    m_file.reserve(fileSize(sections, bytesInSections));
    m_file.assign(kHeader, kHeader + kHeaderSize);
    appendWords(m_file, {sections});
    m_file.resize(m_bodyStart);
}

uint64_t FileMaker::fileSize(size_t sections, uint64_t bytesInSections) {
    return kEntriesAt + uint64_t{sections} * kEntrySize + bytesInSections;
}

uint64_t FileMaker::layoutSectionSize(std::string_view text) { return kLayoutHeadSize + paddedSize(text.size()); }

// The offset is where the file ends now, so the section before must be complete, padding included.
std::vector<uint8_t>& FileMaker::startSection(SectionTag tag) {
    storeBig32(&m_file[m_nextEntry], static_cast<uint32_t>(tag));
    storeBig32(&m_file[m_nextEntry + 4], static_cast<uint32_t>(m_file.size() - m_bodyStart));
    m_nextEntry += kEntrySize;
    return m_file;
}

void FileMaker::addLayoutSection(std::string_view text) {
    appendWords(startSection(SectionTag::Layout), {static_cast<uint32_t>(SectionTag::Layout), layoutSectionSize(text)});
    append(m_file, {reinterpret_cast<const uint8_t*>(text.data()), text.size()});
    // Pads the whole file, which matches the length in the head as long as the section began at a
    // multiple of 4. A text of 5 bytes gives 8 + 8 = 16.
    m_file.resize(paddedSize(m_file.size()));
}

std::string_view textUpToNul(Bytes bytes) {
    const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    // Without a NUL, find answers npos and all of the bytes are text.
    return text.substr(0, text.find('\0'));
}

// Keeps the low 32 bits of each word, so sizes must fit them before they come here.
void appendWords(std::vector<uint8_t>& bytes, std::initializer_list<uint64_t> words) {
    size_t at = bytes.size();
    bytes.resize(at + 4 * words.size());
    for (const uint64_t word : words) {
        storeBig32(&bytes[at], static_cast<uint32_t>(word));
        at += 4;
    }
}

// Commits after all bytes are written, and syncs the folder after that. The length passes through
// 32 bits, so the content must be below 4 GiB.
bool replaceFile(const char16_t* path, Bytes content) {
    if (!path) return false;
    const std::string target = toUtf8(path);
    NewFile file(target);
    const auto size = static_cast<uint32_t>(content.size());
    if (!file.stream() || MStreamWrite(file.stream(), content.data(), size) != size || !file.commit()) return false;
    syncFolderOf(target);
    return true;
}

}  // namespace ProjectEngine
