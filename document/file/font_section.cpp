/*
 * Turns the stored section of fonts into a CPEFontList and back. Reading accepts two record sizes
 * and keeps what it got before the first incomplete entry; writing uses the wide record alone. The
 * size is computed apart from the bytes and also stored in the head, so fontSectionSize and
 * appendFontSection must agree.
 */
#include "document/file/font_section.h"

#include "document/util/fill_text.h"
#include "document/util/utf16_bytes.h"
#include "platform/text.h"

namespace ProjectEngine {
namespace {

constexpr size_t kHeadSize = 20;
constexpr size_t kIdSize = 4;
// Both sizes leave room for 32 characters after the first 16 bytes: 16 + 32 * 2 = 80 and 16 + 32 =
// 48.
constexpr size_t kWideRecordSize = 80;
constexpr size_t kNarrowRecordSize = 48;  // its name has 8 bits; never written
constexpr size_t kBoldAt = 8, kItalicAt = 9, kAlignmentAt = 12, kFaceAt = 16;

tagPEFont fontOf(Bytes record) {
    tagPEFont font;
    font.height = static_cast<int32_t>(loadBig32(record.data()));
    font.bold = record[kBoldAt];
    font.italic = record[kItalicAt];
    font.align = record[kAlignmentAt];
    const Bytes face = record.subspan(kFaceAt);
    fillText(record.size() == kWideRecordSize ? loadUtf16(face) : toUtf16(textUpToNul(face)), font.face,
             std::size(font.face));
    return font;
}

void appendRecord(std::vector<uint8_t>& bytes, const tagPEFont& font) {
    const size_t start = bytes.size();
    // The new bytes are zero, which fills the gaps between the fields.
    bytes.resize(start + kFaceAt);
    storeBig32(&bytes[start], font.height);
    bytes[start + kBoldAt] = static_cast<uint8_t>(font.bold);
    bytes[start + kItalicAt] = static_cast<uint8_t>(font.italic);
    bytes[start + kAlignmentAt] = static_cast<uint8_t>(font.align);
    appendUtf16(bytes, faceOf(font));
    // Pads the name with zeros to the fixed record length.
    bytes.resize(start + kWideRecordSize);
}

}  // namespace

void readFontSection(const StoredSection& section, CPEFontList& fonts) {
    if (section.bytes.size() < kHeadSize) return;
    const uint32_t recordSize = loadBig32(&section.bytes[12]);
    if (recordSize != kWideRecordSize && recordSize != kNarrowRecordSize) return;

    ByteReader entries(section.bytes);
    // Entries begin where the stored head size says, not at a fixed 20.
    if (!entries.seek(loadBig32(&section.bytes[0]))) return;
    for (uint32_t left = loadBig32(&section.bytes[16]); left > 0; --left) {
        const auto id = entries.i32();
        const auto record = entries.bytes(recordSize);
        if (!id || !record) return;
        fonts.ParseInsertFont(*id, fontOf(*record));
    }
}

uint64_t fontSectionSize(const CPEFontList& fonts) {
    // One font takes 20 + 84 = 104 bytes.
    return fonts.Count() == 0 ? 0 : kHeadSize + uint64_t{fonts.fonts().size()} * (kIdSize + kWideRecordSize);
}

void appendFontSection(std::vector<uint8_t>& bytes, const CPEFontList& fonts) {
    appendWords(bytes, {kHeadSize, static_cast<uint32_t>(SectionTag::Fonts), fontSectionSize(fonts), kWideRecordSize,
                        fonts.fonts().size()});
    for (const auto& [id, font] : fonts.fonts()) {
        appendWords(bytes, {static_cast<uint32_t>(id)});
        appendRecord(bytes, font);
    }
}

}  // namespace ProjectEngine
