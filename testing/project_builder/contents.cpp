/*
 * Turns layout text, strings, fonts and blobs into the bytes of a project file, and reads such
 * bytes back. pack builds the sections that have content, then writes header, section table and
 * bodies; unpack checks the header and walks the same table through one Reader. Writing and
 * reading repeat the same offsets separately, so a change to a section's shape has to be made on
 * both sides. Lengths, ids and offsets are stored high byte first, unlike the UTF-16 units. widen
 * and narrow convert between UTF-8 and UTF-16.
 */
#include "testing/project_builder/contents.h"

#include <algorithm>

namespace builder {
namespace {

using namespace std::string_view_literals;

// The sv suffix keeps the embedded zeros, which gives a length of 28. The section count therefore
// stands at offset 28 and the table begins at 32.
constexpr auto kHeader = "ZUI\0\0\1\0\0Zelvora UI file\0TABL"sv;
// Leaves out the id in front: 4 bytes of size, 4 of zeros, 8 of style and 64 of face make 80, so a
// whole entry takes 84.
constexpr uint32_t kFontRecord = 80;

struct Writer {
    Bytes bytes;

    void raw(std::string_view text) { bytes.insert(bytes.end(), text.begin(), text.end()); }
    void raw(const Bytes& more) { bytes.insert(bytes.end(), more.begin(), more.end()); }
    void word(size_t value) {
        for (int shift = 24; shift >= 0; shift -= 8) bytes.push_back(static_cast<uint8_t>(value >> shift));
    }
    void units(std::u16string_view text) {
        for (const char16_t unit : text) raw(Bytes{static_cast<uint8_t>(unit), static_cast<uint8_t>(unit >> 8)});
    }
    void pad() { bytes.resize((bytes.size() + 3) / 4 * 4); }
};

Bytes layoutSection(const std::string& layout) {
    Writer out;
    out.raw("lyot");
    // The stored length counts the tag, itself and the padding: 5 bytes of layout give 8 + 8 = 16.
    out.word((layout.size() + 3) / 4 * 4 + 8);
    out.raw(layout);
    out.pad();
    return out.bytes;
}

// Head size, tag, total length, the rest of the head, then entries and what they point at.
Bytes resourceSection(std::string_view tag, std::initializer_list<size_t> head, const Writer& entries, Writer area) {
    // The first word lets a reader skip the head. The entry count has to be the last value in
    // head, because Reader::entries looks for it 4 bytes before the first entry. Two values give a
    // head of 20 bytes.
    const size_t headSize = 12 + 4 * head.size();
    area.pad();
    Writer out;
    out.word(headSize);
    out.raw(tag);
    out.word(headSize + entries.bytes.size() + area.bytes.size());
    for (const size_t value : head) out.word(value);
    out.raw(entries.bytes);
    out.raw(area.bytes);
    return out.bytes;
}

Bytes stringSection(std::string_view tag, const std::map<uint32_t, std::u16string>& strings) {
    Writer entries, area;
    for (const auto& [id, text] : strings) {
        entries.word(id);
        // Offsets are in bytes from the start of the area. With its closing zero "ab" fills 6
        // bytes, so the text after it starts 6 further on.
        entries.word(area.bytes.size());
        area.units(text + u'\0');
    }
    return resourceSection(tag, {1, strings.size()}, entries, area);
}

Bytes fontSection(const std::map<uint32_t, Font>& fonts) {
    Writer entries;
    for (auto [id, font] : fonts) {
        entries.word(id);
        entries.word(font.size);
        entries.word(0);
        entries.raw(Bytes{font.bold, font.italic, 0, 0, font.alignment, 0, 0, 0});
        // The loop copies the font so that its face can be stretched here to 32 units. A face of
        // at most 31 units thus ends in a zero and still fills 64 bytes.
        font.face.resize(kLongestFace + 1);
        entries.units(font.face);
    }
    return resourceSection("font", {kFontRecord, fonts.size()}, entries, {});
}

Bytes dataSection(const std::map<uint32_t, Bytes>& blobs) {
    Writer entries, area;
    for (const auto& [id, blob] : blobs) {
        entries.word(id);
        entries.word(area.bytes.size());
        // A blob may hold zeros, so its length is stored instead of an end mark.
        entries.word(blob.size());
        area.raw(blob);
    }
    return resourceSection("data", {blobs.size()}, entries, area);
}

// Whatever lies outside the file reads as zeros, and is remembered.
struct Reader {
    std::span<const uint8_t> file;
    bool failed = false;

    std::string_view raw(uint64_t at, uint64_t size) {
        // size is compared with what remains after at, as at + size could wrap around. The flag
        // stays set, so after one bad read the later ones yield nothing either, which also ends
        // the loop in units.
        failed |= at > file.size() || size > file.size() - at;
        if (failed) return {};
        return {reinterpret_cast<const char*>(file.data()) + at, static_cast<size_t>(size)};
    }
    uint32_t number(uint64_t at, int size) {
        uint32_t value = 0;
        for (const char byte : raw(at, size)) value = value << 8 | static_cast<uint8_t>(byte);
        return value;
    }
    uint8_t byte(uint64_t at) { return static_cast<uint8_t>(number(at, 1)); }
    uint32_t word(uint64_t at) { return number(at, 4); }
    std::u16string units(uint64_t at) {
        std::u16string text;
        for (; number(at, 2) != 0; at += 2) text += static_cast<char16_t>(byte(at) | byte(at + 1) << 8);
        return text;
    }

    // Calls visit(id, entry, area) for the entries of a resource section.
    template <class Visit>
    void entries(uint64_t section, uint64_t entrySize, Visit visit) {
        // The sums are done in 64 bits, so a damaged count cannot wrap, and the loop stops at the
        // first failed read instead of running through billions of entries.
        const uint64_t first = section + word(section);
        const uint64_t area = first + entrySize * word(first - 4);
        for (uint64_t entry = first; entry < area && !failed; entry += entrySize) visit(word(entry), entry, area);
    }
};

void readSection(Reader& in, std::string_view tag, uint64_t at, Contents& contents) {
    if (tag == "lyot") {
        // A length below 8 wraps to a huge 64-bit number, which raw then refuses. The text is cut
        // at its first zero to drop the padding.
        const std::string_view text = in.raw(at + 8, in.word(at + 4) - uint64_t{8});
        contents.layout = text.substr(0, text.find('\0'));
    } else if (tag == "text" || tag == "path") {
        auto& strings = tag == "text" ? contents.texts : contents.paths;
        in.entries(at, 8, [&](uint32_t id, uint64_t entry, uint64_t area) {
            strings[id] = in.units(area + in.word(entry + 4));
        });
    } else if (tag == "font") {
        in.entries(at, 4 + kFontRecord, [&](uint32_t id, uint64_t entry, uint64_t) {
            contents.fonts[id] = {in.units(entry + 20), in.word(entry + 4), in.byte(entry + 12), in.byte(entry + 13),
                                  in.byte(entry + 16)};
        });
    } else if (tag == "data") {
        in.entries(at, 12, [&](uint32_t id, uint64_t entry, uint64_t area) {
            const std::string_view blob = in.raw(area + in.word(entry + 4), in.word(entry + 8));
            contents.blobs[id].assign(blob.begin(), blob.end());
        });
    }
}

}  // namespace

Bytes pack(const Contents& contents) {
    std::vector<std::pair<std::string_view, Bytes>> sections;
    if (!contents.layout.empty()) sections.emplace_back("lyot", layoutSection(contents.layout));
    if (!contents.texts.empty()) sections.emplace_back("text", stringSection("text", contents.texts));
    if (!contents.paths.empty()) sections.emplace_back("path", stringSection("path", contents.paths));
    if (!contents.fonts.empty()) sections.emplace_back("font", fontSection(contents.fonts));
    if (!contents.blobs.empty()) sections.emplace_back("data", dataSection(contents.blobs));

    Writer out, body;
    out.raw(kHeader);
    out.word(sections.size());
    for (const auto& [tag, bytes] : sections) {
        out.raw(tag);
        // Offsets count from the first body, not from the start of the file. With two sections the
        // bodies begin at 32 + 16 = 48.
        out.word(body.bytes.size());
        body.raw(bytes);
    }
    out.raw(body.bytes);
    return out.bytes;
}

std::optional<Contents> unpack(std::span<const uint8_t> file) {
    Reader in{file};
    if (in.raw(0, kHeader.size()) != kHeader) return std::nullopt;
    const uint64_t table = kHeader.size() + 4, end = table + uint64_t{8} * in.word(kHeader.size());
    Contents contents;
    for (uint64_t entry = table; entry < end && !in.failed; entry += 8)
        readSection(in, in.raw(entry, 4), end + in.word(entry + 4), contents);
    // One read outside the file discards the whole result, including what was read before it.
    if (in.failed) return std::nullopt;
    return contents;
}

std::u16string widen(std::string_view text) {
    std::u16string wide;
    for (size_t at = 0; at < text.size();) {
        const uint8_t first = text[at++];
        int more = first >= 0xF0 ? 3 : first >= 0xE0 ? 2 : first >= 0xC0 ? 1 : 0;
        // Shifting 0x3F by the number of following bytes leaves a mask for the lead byte's own
        // bits: 0x1F, 0x0F or 0x07.
        uint32_t point = more ? first & 0x3F >> more : first;
        for (; more > 0 && at < text.size(); --more) point = point << 6 | (text[at++] & 0x3F);
        // 0xD7C0 is 0xD800 less 0x40, which takes off the 0x10000 in the same step: 0x1F600 gives
        // 0xD83D and then 0xDE00.
        if (point > 0xFFFF) wide += static_cast<char16_t>(0xD7C0 + (point >> 10));
        wide += static_cast<char16_t>(point > 0xFFFF ? 0xDC00 | (point & 0x3FF) : point);
    }
    return wide;
}

std::string narrow(std::u16string_view text) {
    std::string bytes;
    for (size_t at = 0; at < text.size(); ++at) {
        uint32_t point = text[at];
        // 0x36 and 0x37 are the top six bits of a high and a low surrogate. A unit outside such a
        // pair is encoded by its own number.
        if (point >> 10 == 0x36 && at + 1 < text.size() && text[at + 1] >> 10 == 0x37)
            point = (point - 0xD7C0) << 10 | (text[++at] & 0x3FF);
        int more = point > 0xFFFF ? 3 : point > 0x7FF ? 2 : point > 0x7F ? 1 : 0;
        // The low byte of 0xFF80 >> more is the mark of the lead byte: 0xC0, 0xE0 or 0xF0.
        bytes += static_cast<char>(more ? 0xFF80 >> more | point >> 6 * more : point);
        while (more-- > 0) bytes += static_cast<char>(0x80 | (point >> 6 * more & 0x3F));
    }
    return bytes;
}

}  // namespace builder
