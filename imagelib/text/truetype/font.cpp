/*
 * Opens a font file, gathers the measures and table places that drawing needs, and closes it
 * again. A new font is built aside: its directory comes first, since the tables are found through
 * it, then the fixed starts of tables, then the character map, metrics and locations. The outlines
 * stay in the file, so the stream remains open until the font is closed. A failure on the way
 * discards the half-built font and leaves the caller's slot as it was.
 */
#include <algorithm>
#include <array>
#include <new>

#include "imagelib/text/truetype/tables.h"
#include "platform/platform.h"

// Opens TrueType files (ISO/IEC 14496-22).

namespace truetype {

Result TableBytes::load(MStreamHandle stream, Extent extent) {
    // The new bytes replace the old ones only after a full read, so a failed load keeps the
    // earlier contents. A size that memory can't hold gives kNoMemory instead of an exception.
    std::unique_ptr<uint8_t[]> bytes(new (std::nothrow) uint8_t[extent.size]);
    if (!bytes) return kNoMemory;
    if (MStreamSeek(stream, kFromStart, static_cast<int32_t>(extent.offset)) != 0) return kReadFailed;
    if (MStreamRead(stream, bytes.get(), extent.size) != extent.size) return kReadFailed;
    m_bytes = std::move(bytes);
    m_size = extent.size;
    return kOk;
}

namespace {

// Lets the early returns of OpenTTFFileEx free a font that is only half built.
struct FontCloser {
    void operator()(TTFFontFile* font) const { CloseTTFFileEx(font); }
};

// Packs the first letter highest, as a big-endian read of a record gives it: "cmap" is 0x636D6170.
// The 5 counts the closing zero, so a name of another length doesn't compile.
constexpr uint32_t tagOf(const char (&name)[5]) {
    return uint32_t(name[0]) << 24 | uint32_t(name[1]) << 16 | uint32_t(name[2]) << 8 | uint32_t(name[3]);
}

class Directory {
public:
    Result load(MStreamHandle stream) {
        m_fileSize = MStreamGetSize(stream);
        std::array<uint8_t, 12> header;
        // Read from where the stream stands, so it must be freshly opened. The number of tables is
        // at byte 4, and 16 bytes for each of them follow the header.
        if (MStreamRead(stream, header.data(), header.size()) != header.size()) return kReadFailed;
        const uint32_t size = 16u * loadBig16(&header[4]);
        return m_records.load(stream, {header.size(), size});
    }

    // The first record of that name wins.
    std::optional<Extent> find(uint32_t tag) const {
        for (uint32_t at = 0; at < m_records.size(); at += 16) {
            if (m_records.u32(at) != tag) continue;
            // Both numbers are cut to the file, offset first, so that the subtraction can't wrap.
            // In a file of 1000 bytes, a table at 900 with size 300 gets 100, and one at 1200
            // becomes empty at 1000.
            const uint32_t offset = std::min(*m_records.u32(at + 8), m_fileSize);
            return Extent{offset, std::min(*m_records.u32(at + 12), m_fileSize - offset)};
        }
        return std::nullopt;
    }

private:
    TableBytes m_records;
    uint32_t m_fileSize = 0;
};

// The start of a table, which must have that many bytes.
template <size_t Size>
Result readStart(MStreamHandle stream, Extent table, std::array<uint8_t, Size>& bytes) {
    // The size was already cut to the file by Directory::find, so a table that runs past the end
    // is turned down here if its start is incomplete.
    if (table.size < Size || MStreamSeek(stream, kFromStart, static_cast<int32_t>(table.offset)) != 0)
        return kReadFailed;
    return MStreamRead(stream, bytes.data(), Size) == Size ? kOk : kReadFailed;
}

Result readHead(TTFFontInfo& info, Extent table) {
    std::array<uint8_t, 54> head;
    ZEL_TRY(readStart(info.stream, table, head));
    info.unitsPerEm = loadBig16(&head[18]);
    // The corners of the box may be negative: 0xFFFE must become -2, not 65534.
    info.xMin = static_cast<int16_t>(loadBig16(&head[36]));
    info.yMin = static_cast<int16_t>(loadBig16(&head[38]));
    info.xMax = static_cast<int16_t>(loadBig16(&head[40]));
    info.yMax = static_cast<int16_t>(loadBig16(&head[42]));
    info.indexToLocFormat = static_cast<int16_t>(loadBig16(&head[50]));
    return kOk;
}

Result readMaximumProfile(TTFFontInfo& info, Extent table) {
    // The full 32 bytes of version 1.0 are required. The 6-byte version 0.5 has no component
    // limits and fails.
    std::array<uint8_t, 32> maxp;
    ZEL_TRY(readStart(info.stream, table, maxp));
    info.numGlyphs = loadBig16(&maxp[4]);
    info.maxComponentElements = loadBig16(&maxp[28]);
    return kOk;
}

Result readHorizontalHeader(TTFFontInfo& info, Extent table) {
    std::array<uint8_t, 36> hhea;
    ZEL_TRY(readStart(info.stream, table, hhea));
    info.ascender = static_cast<int16_t>(loadBig16(&hhea[4]));
    info.descender = static_cast<int16_t>(loadBig16(&hhea[6]));
    info.numberOfHMetrics = loadBig16(&hhea[34]);
    // Glyphs beyond this number share the last advance, so there must be at least one.
    return info.numberOfHMetrics == 0 ? kUnsupported : kOk;
}

// These two are no part of every font. Older versions of OS/2 are shorter, but all have PANOSE.
Result readOptionalTables(TTFFontInfo& info, const Directory& directory) {
    if (const auto table = directory.find(tagOf("OS/2"))) {
        std::array<uint8_t, 42> start;
        ZEL_TRY(readStart(info.stream, *table, start));
        // PANOSE fills bytes 32 to 41, hence the 42 bytes asked for above.
        std::copy_n(&start[32], sizeof info.panose, info.panose);
    }
    if (const auto table = directory.find(tagOf("post"))) {
        std::array<uint8_t, 32> start;
        // Only the length matters here: a post table that is present must have its 32 bytes.
        ZEL_TRY(readStart(info.stream, *table, start));
    }
    return kOk;
}

Result readFont(TTFFontFile& font) {
    TTFFontInfo& info = *font.info;
    TTFFontTables& tables = *font.tables;
    Directory directory;
    ZEL_TRY(directory.load(info.stream));
    const auto cmap = directory.find(tagOf("cmap")), glyf = directory.find(tagOf("glyf"));
    const auto loca = directory.find(tagOf("loca")), head = directory.find(tagOf("head"));
    const auto maxp = directory.find(tagOf("maxp")), hhea = directory.find(tagOf("hhea"));
    const auto hmtx = directory.find(tagOf("hmtx"));
    // Checked before any table is read, so a missing one gives kUnsupported and not a read error.
    if (!cmap || !glyf || !loca || !head || !maxp || !hhea || !hmtx) return kUnsupported;
    info.glyfOffset = glyf->offset;
    info.locaOffset = loca->offset;
    info.hmtxOffset = hmtx->offset;
    // Only the place of the outlines is kept, not their bytes.
    tables.glyphs = *glyf;

    ZEL_TRY(readHead(info, *head));
    ZEL_TRY(readMaximumProfile(info, *maxp));
    ZEL_TRY(readOptionalTables(info, directory));
    ZEL_TRY(readHorizontalHeader(info, *hhea));
    ZEL_TRY(tables.characters.load(info.stream, *cmap));
    // Valid only after the load above, which settles the map that is used.
    info.cmapEncoding = tables.characters.encoding();
    // Either may be cut short; then the letters fail whose entries are missing, and the others are good.
    ZEL_TRY(tables.metrics.load(info.stream, *hmtx));
    return tables.locations.load(info.stream, *loca);
}

}  // namespace
}  // namespace truetype

extern "C" {

uint32_t OpenTTFFileEx(TTFFontFile** slot, const char* path) {
    if (!slot || !path) return kBadArgument;
    std::unique_ptr<TTFFontFile, truetype::FontCloser> font(new (std::nothrow) TTFFontFile{});
    if (!font) return kNoMemory;
    // Both pointers start as null, so the closer can run if either allocation fails.
    font->info = new (std::nothrow) TTFFontInfo{};
    font->tables = new (std::nothrow) TTFFontTables;
    if (!font->info || !font->tables) return kNoMemory;
    font->info->stream = MStreamOpenFromFileS(path, kOpenToRead);
    if (!font->info->stream) return kOpenFailed;
    ZEL_TRY(truetype::readFont(*font));
    // The old font goes only when the new one is complete. The slot must therefore hold null or an
    // open font, never an uninitialized pointer.
    CloseTTFFileEx(*slot);
    *slot = font.release();
    return kOk;
}

// Takes null and half-built fonts. It frees the info as well, so CloseTTFFile must not be called
// for the same font before.
void CloseTTFFileEx(TTFFontFile* font) {
    if (!font) return;
    CloseTTFFile(font->info);
    delete font->tables;
    delete font;
}

// Frees the info and its stream alone. The stream is null if the file couldn't be opened.
void CloseTTFFile(TTFFontInfo* info) {
    if (!info) return;
    if (info->stream) MStreamClose(info->stream);
    delete info;
}
}
