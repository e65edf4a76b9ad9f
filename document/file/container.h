#pragma once

// The outside of a project file: a header, a table of sections, and the sections. Its numbers are big-endian.

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

namespace ProjectEngine {

using Bytes = std::span<const uint8_t>;

enum class SectionTag : uint32_t {
    Layout = 0x6C796F74,  // "lyot"
    Texts = 0x74657874,   // "text"
    Paths = 0x70617468,   // "path"
    Fonts = 0x666F6E74,   // "font"
    Blobs = 0x64617461,   // "data"
};

// A section of a file that is being read. Both are empty when the file has no such section.
struct StoredSection {
    Bytes bytes;  // as many as its head says
    Bytes reach;  // from its head to the end of the file, as far as its offsets may lead
};

// A whole project file in memory.
class CZUIFile {
public:
    // Nothing for what cannot be read, is too large or is no project file. Nor for a file that ends before one of its
    // sections does: a cut book would open without its photos, and be saved so.
    static std::optional<CZUIFile> open(const char16_t* path);

    // Found by the first entry with this tag. It lives as long as this object.
    StoredSection section(SectionTag tag) const { return m_container.section(tag).value_or(StoredSection{}); }
    std::string_view layoutText() const;

    // The same file with other bytes for one section; with none, that section and its entry are left out. All other
    // sections, known or not, keep their bytes. Nothing where they could not, or the file would grow too large.
    std::optional<std::vector<uint8_t>> withSection(SectionTag tag, Bytes section) const;

private:
    struct Container {
        static std::optional<Container> in(Bytes file);
        std::optional<uint32_t> offsetOf(SectionTag tag) const;
        // Nothing when the file is cut.
        std::optional<StoredSection> section(SectionTag tag) const;

        Bytes entries;
        Bytes body;
    };

    std::unique_ptr<uint8_t[]> m_bytes;
    Container m_container;
};

// Makes a file in memory. The sections follow each other in the order of their entries.
class FileMaker {
public:
    // Room for all of it is taken at once.
    FileMaker(size_t sections, size_t bytesInSections);
    static uint64_t fileSize(size_t sections, uint64_t bytesInSections);
    static uint64_t layoutSectionSize(std::string_view text);

    // Enters a section in the table. Its bytes are to be appended to what this answers.
    std::vector<uint8_t>& startSection(SectionTag tag);
    void addLayoutSection(std::string_view text);
    std::vector<uint8_t> finish() { return std::move(m_file); }

private:
    std::vector<uint8_t> m_file;
    size_t m_nextEntry;
    size_t m_bodyStart;
};

// 8-bit text in place.
std::string_view textUpToNul(Bytes bytes);
constexpr uint64_t paddedSize(uint64_t bytes) { return (bytes + 3) / 4 * 4; }
void appendWords(std::vector<uint8_t>& bytes, std::initializer_list<uint64_t> words);

// The file takes the place of an old one as a whole, or not at all.
bool replaceFile(const char16_t* path, Bytes content);

}  // namespace ProjectEngine
