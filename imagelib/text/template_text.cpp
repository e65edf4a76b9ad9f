/*
 * Reads a bubble template from a stream or a file and returns it as UTF-8. readTemplate picks the
 * source, readUtf8 loads it and detects the encoding, and fromUtf16 converts it where needed and
 * corrects the encoding it declares.
 */
#include "imagelib/text/template_text.h"

#include "imagelib/text/stream_text.h"
#include "platform/bytes.h"
#include "platform/text.h"

namespace {

// The defaults mean UTF-8 without a mark. The order matters only for UTF-16.
struct Encoding {
    bool isUtf16 = false;
    ByteOrder order = ByteOrder::Big;
    size_t markSize = 0;
};

// By the byte-order mark, or else by a first "<?" or "<s".
Encoding encodingOf(std::string_view text) {
    if (text.size() < 4) return {};
    if (text.starts_with("\xEF\xBB\xBF")) return {false, ByteOrder::Big, 3};
    const uint16_t first = loadBig16(text.data()), second = loadBig16(text.data() + 2);
    // A zero second unit is excluded because FF FE 00 00 is the mark of little-endian UTF-32.
    if (first == 0xFEFF && second != 0) return {true, ByteOrder::Big, 2};
    if (first == 0xFFFE && second != 0) return {true, ByteOrder::Little, 2};
    if (first == 0x003C && (second == 0x003F || second == 0x0073)) return {true, ByteOrder::Big, 0};
    if (first == 0x3C00 && (second == 0x3F00 || second == 0x7300)) return {true, ByteOrder::Little, 0};
    return {};
}

// The declaration would be wrong now, and readers refuse the document for it.
void declareUtf8(std::string& text) {
    // Only an "encoding" inside the XML declaration counts, and a text without a declaration stays
    // as it is.
    const size_t end = text.starts_with("<?xml") ? text.find("?>") : std::string::npos;
    const size_t name = text.find("encoding");
    if (end == std::string::npos || name >= end) return;
    const size_t first = text.find_first_of("\"'", name);
    // Searches for the quote that matches the first. When there is none before the declaration's
    // end, the replacement is skipped.
    const size_t last = first < end ? text.find(text[first], first + 1) : end;
    if (last < end) text.replace(first + 1, last - first - 1, "UTF-8");
}

std::string fromUtf16(std::string_view bytes, ByteOrder order) {
    std::u16string units;
    units.reserve(bytes.size() / 2);
    // An odd byte at the end is ignored, and zero units are left out.
    for (size_t i = 0; i + 1 < bytes.size(); i += 2)
        if (const auto unit = loadNumber<uint16_t>(bytes.data() + i, order)) units += static_cast<char16_t>(unit);
    std::string text = toUtf8(units);
    declareUtf8(text);
    return text;
}

// UTF-8 is copied without its mark and otherwise unchanged. UTF-16 that converts to nothing counts
// as unreadable.
std::optional<std::string> readUtf8(MStreamHandle stream) {
    StreamText content;
    if (!stream || content.read(stream) != kOk) return std::nullopt;
    const Encoding encoding = encodingOf(content.text());
    const std::string_view text = content.text().substr(encoding.markSize);
    if (!encoding.isUtf16) return std::string(text);
    const std::string converted = fromUtf16(text, encoding.order);
    return converted.empty() ? std::nullopt : std::optional(converted);
}

}  // namespace

// A stream from the parameters stays open for its owner, while a file opened here is also closed
// here. A failed open passes a null stream, which readUtf8 turns into no result.
std::optional<std::string> readTemplate(const MDVTextParam& parameters) {
    if (parameters.bubbleSourceKind == kBubbleFromStream)
        return readUtf8(static_cast<MStreamHandle>(const_cast<void*>(parameters.bubbleSource)));
    if (parameters.bubbleSourceKind != kBubbleFromPath || !parameters.bubbleSource) return std::nullopt;
    const MStreamHandle stream = MStreamOpenFromFileS(static_cast<const char*>(parameters.bubbleSource), kOpenToRead);
    std::optional<std::string> text = readUtf8(stream);
    if (stream) MStreamClose(stream);
    return text;
}

// Writes one to three bytes without a terminator and returns their count, for codes up to 0xFFFF.
// U+00E9 becomes C3 A9, and U+20AC becomes E2 82 AC. Code 0 writes nothing and returns -1.
extern "C" int32_t MVTEnc_Cy_wctou8(uint8_t* bytes, uint32_t code) {
    if (code == 0) return -1;
    if (code < 0x80) {
        bytes[0] = static_cast<uint8_t>(code);
        return 1;
    }
    int32_t count = 0;
    if (code < 0x800) {
        bytes[count++] = static_cast<uint8_t>(0xC0 | code >> 6);
    } else {
        bytes[count++] = static_cast<uint8_t>(0xE0 | code >> 12);
        bytes[count++] = static_cast<uint8_t>(0x80 | (code >> 6 & 0x3F));
    }
    bytes[count++] = static_cast<uint8_t>(0x80 | (code & 0x3F));
    return count;
}
