/*
 * Turns one glyph of an open TrueType font into a GlyphOutline on the heap. ZMTE_Core_LoadCoords
 * maps the character to a glyph number, and GlyphReader::read finds its metrics and its place in
 * the file, decodes it and copies the points into one block. Composite glyphs recurse through
 * readGlyph, and every level appends to the same Points. These buffers, the kept parts and the
 * stream's position belong to the font, so two reads of one font must not overlap in time.
 */
#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "imagelib/text/truetype/tables.h"
#include "platform/platform.h"

// Reads glyphs: "glyf", "loca" and "hmtx".

namespace truetype {
namespace {

constexpr uint32_t kHeaderSize = 10;

// A file may point from glyph to glyph in a ring, or double its parts at each level.
constexpr int kMostLevels = 16;
constexpr int kMostComponents = 1024;
// The highest point index is thus 32766, which still fits the int16_t arrays of the outline. Every
// contour has at least one point, so their number fits too.
constexpr size_t kMostPoints = 32767;
// Contour ends, instructions and points can't take more.
constexpr uint32_t kLongestGlyph = kHeaderSize + 2 * 32767 + 2 + 65535 + 5 * kMostPoints;

// In bytes, for all kept parts together. A single part can be longer, up to 294916 bytes, and is
// then kept alone until the next new one empties the store.
constexpr size_t kMostKept = 256 * 1024;

// The last two have two meanings: with the short bit set they give the sign of the step, without
// it they say that the coordinate stays the same.
enum PointFlag : uint8_t { kShortX = 2, kShortY = 4, kRepeat = 8, kSameOrPositiveX = 16, kSameOrPositiveY = 32 };

enum ComponentFlag : uint16_t {
    kWordArguments = 0x0001,
    kArgumentsAreOffsets = 0x0002,
    kScale = 0x0008,
    kMoreComponents = 0x0020,
    kTwoScales = 0x0040,
    kMatrix = 0x0080,
};

// Takes a point (x, y) to (a * x + c * y + dx, b * x + d * y + dy); the defaults leave it where it
// is. The order of the fields matters, since place takes them apart by position.
struct Component {
    uint32_t glyph = 0;
    int16_t dx = 0, dy = 0;
    double a = 1, b = 0, c = 0, d = 1;
};

struct Metrics {
    uint16_t advance;
    int16_t leftSideBearing;
};

class GlyphReader {
public:
    explicit GlyphReader(TTFFontFile& font) : m_info(*font.info), m_tables(*font.tables), m_points(m_tables.points) {}

    GlyphOutline* read(uint32_t glyph);

private:
    struct Header {
        int16_t contours, xMin, yMin, xMax, yMax;
    };

    std::optional<Metrics> metricsOf(uint32_t glyph) const;
    std::optional<Extent> extentOf(uint32_t glyph) const;
    std::span<const uint8_t> bytesOf(Extent extent, bool isPart);
    bool readGlyph(Extent extent, int level, Header& header);
    bool readSimple(ByteReader& reader, int contours);
    bool readFlags(ByteReader& reader, size_t count);
    bool readCoordinates(ByteReader& reader, size_t from, uint8_t isShort, uint8_t sameOrPositive,
                         std::vector<int16_t>& coordinates) const;
    bool readComponents(ByteReader& reader, std::vector<Component>& components);
    bool readComposite(ByteReader& reader, int level);
    void place(const Component& component, size_t from);

    const TTFFontInfo& m_info;
    TTFFontTables& m_tables;
    Points& m_points;
    int m_components = 0;
};

// The table begins with numberOfHMetrics pairs of 4 bytes; the glyphs behind them share the last
// advance and have just a bearing of 2 bytes. With 3 pairs, glyph 5 takes its advance from byte 8
// and its bearing from byte 2 * (3 + 5) = 16.
std::optional<Metrics> GlyphReader::metricsOf(uint32_t glyph) const {
    const uint64_t count = m_info.numberOfHMetrics;
    const auto advance = m_tables.metrics.u16(4 * std::min<uint64_t>(glyph, count - 1));
    const auto bearing = m_tables.metrics.u16(glyph < count ? 4 * uint64_t{glyph} + 2 : 2 * (count + glyph));
    if (!advance || !bearing) return std::nullopt;
    return Metrics{*advance, static_cast<int16_t>(*bearing)};
}

// Size 0 is a glyph without an outline.
std::optional<Extent> GlyphReader::extentOf(uint32_t glyph) const {
    if (glyph >= m_info.numGlyphs) return std::nullopt;
    const auto location = [&](uint64_t index) -> std::optional<uint32_t> {
        if (m_info.indexToLocFormat == 1) return m_tables.locations.u32(4 * index);
        // The short format stores half of each offset: an entry of 100 means byte 200.
        const auto half = m_tables.locations.u16(2 * index);
        if (!half) return std::nullopt;
        return 2u * *half;
    };
    const auto start = location(glyph), end = location(glyph + 1);
    if (!start || !end || *start > *end) return std::nullopt;
    if (*start == *end) return Extent{};
    if (*start >= m_tables.glyphs.size) return std::nullopt;
    // The start lies inside the table, so this can't wrap, and an end beyond the table is cut. The
    // result is at least 1, which leaves size 0 to glyphs without an outline.
    const uint32_t size = std::min(*end, m_tables.glyphs.size) - *start;
    return Extent{m_tables.glyphs.offset + *start, std::min(size, kLongestGlyph)};
}

// The same few letters and accents are parts of many glyphs and lie all over the file, so their bytes are kept.
std::span<const uint8_t> GlyphReader::bytesOf(Extent extent, bool isPart) {
    KeptParts& parts = m_tables.parts;
    if (isPart) {
        const auto known = parts.bytes.find(extent.offset);
        if (known != parts.bytes.end()) return known->second;
        // This also frees the bytes of a composite part whose components are being read right now.
        // That does no harm, because readComposite has taken over the whole list before it reads
        // the first of them.
        if (parts.size + extent.size > kMostKept) parts = {};
        parts.size += extent.size;
    }
    std::vector<uint8_t>& bytes = isPart ? parts.bytes[extent.offset] : m_points.source;
    bytes.resize(extent.size);
    if (MStreamSeek(m_info.stream, kFromStart, static_cast<int32_t>(extent.offset)) != 0 ||
        MStreamRead(m_info.stream, bytes.data(), extent.size) != extent.size)
        bytes.clear();
    return bytes;
}

// Adds the glyph's points to those that are there.
bool GlyphReader::readGlyph(Extent extent, int level, Header& header) {
    ByteReader reader(bytesOf(extent, level > 0));
    if (reader.size() < kHeaderSize) return false;
    header = {*reader.i16(), *reader.i16(), *reader.i16(), *reader.i16(), *reader.i16()};
    return header.contours < 0 ? readComposite(reader, level) : readSimple(reader, header.contours);
}

// Contour ends, instructions, flags, all x and then all y follow each other without offsets, so
// the order of the steps is fixed. The last contour end gives the number of points.
bool GlyphReader::readSimple(ByteReader& reader, int contours) {
    if (contours == 0) return true;
    const size_t from = m_points.flags.size();
    int last = -1;
    for (int i = 0; i < contours; ++i) {
        const auto end = reader.i16();
        if (!end || *end <= last) return false;
        last = *end;
        if (from + last >= kMostPoints) return false;
        // The file counts from this glyph's own first point. With 10 points there already, an end
        // of 3 is stored as 13.
        m_points.contourEnds.push_back(static_cast<uint16_t>(from + last));
    }
    const auto instructions = reader.u16();
    if (!instructions || !reader.skip(*instructions)) return false;
    return readFlags(reader, last + size_t{1}) &&
           readCoordinates(reader, from, kShortX, kSameOrPositiveX, m_points.x) &&
           readCoordinates(reader, from, kShortY, kSameOrPositiveY, m_points.y);
}

// A flag with kRepeat is followed by a byte that says how many more points have it: a 2 there
// makes three points in all. A repeat that runs past the last point is refused.
bool GlyphReader::readFlags(ByteReader& reader, size_t count) {
    while (count > 0) {
        const auto flag = reader.u8();
        if (!flag) return false;
        size_t times = 1;
        if (*flag & kRepeat) {
            const auto more = reader.u8();
            if (!more) return false;
            times += *more;
        }
        if (times > count) return false;
        m_points.flags.insert(m_points.flags.end(), times, *flag);
        count -= times;
    }
    return true;
}

// Each coordinate is a step from the one before, and the first starts from 0. After 100, a short
// step of 20 gives 120 with the sameOrPositive bit and 80 without it.
bool GlyphReader::readCoordinates(ByteReader& reader, size_t from, uint8_t isShort, uint8_t sameOrPositive,
                                  std::vector<int16_t>& coordinates) const {
    coordinates.resize(m_points.flags.size());
    int value = 0;
    for (size_t i = from; i < coordinates.size(); ++i) {
        const uint8_t flag = m_points.flags[i];
        if (flag & isShort) {
            const auto step = reader.u8();
            if (!step) return false;
            value += flag & sameOrPositive ? *step : -*step;
        } else if (!(flag & sameOrPositive)) {
            const auto step = reader.i16();
            if (!step) return false;
            value += *step;
        }
        coordinates[i] = static_cast<int16_t>(value);
    }
    return true;
}

bool GlyphReader::readComponents(ByteReader& reader, std::vector<Component>& components) {
    bool good = true;
    const auto word = [&] {
        const auto number = reader.i16();
        good = good && number;
        return number.value_or(0);
    };
    const auto byte = [&] {
        const auto number = reader.u8();
        good = good && number;
        return static_cast<int8_t>(number.value_or(0));
    };
    // Scales are fixed-point numbers with 14 bits of fraction: 8192 is 0.5.
    const auto scale = [&] { return word() / 16384.0; };
    uint16_t flags = kMoreComponents;
    while (flags & kMoreComponents) {
        if (++m_components > kMostComponents) return false;
        Component component;
        flags = static_cast<uint16_t>(word());
        component.glyph = static_cast<uint16_t>(word());
        const int16_t first = flags & kWordArguments ? word() : byte();
        const int16_t second = flags & kWordArguments ? word() : byte();
        if (flags & kArgumentsAreOffsets) {
            component.dx = first;
            component.dy = second;
        }
        if (flags & kScale) {
            component.a = component.d = scale();
        } else if (flags & kTwoScales) {
            component.a = scale();
            component.d = scale();
        } else if (flags & kMatrix) {
            component.a = scale();
            component.b = scale();
            component.c = scale();
            component.d = scale();
        }
        if (!good) return false;
        components.push_back(component);
    }
    return true;
}

bool GlyphReader::readComposite(ByteReader& reader, int level) {
    // The outermost glyph is level 0, so a ring of composites ends when level 16 is reached.
    if (level == kMostLevels) return false;
    // All of them first, because their glyphs are read into the same bytes.
    std::vector<Component> components;
    if (!readComponents(reader, components)) return false;
    for (const Component& component : components) {
        const auto extent = extentOf(component.glyph);
        if (!extent) return false;
        if (extent->size == 0) continue;
        // Everything from here on belongs to this component, with the parts inside it, which are
        // placed already. So the inner change applies first and the outer one on top.
        const size_t from = m_points.flags.size();
        Header header;
        if (!readGlyph(*extent, level + 1, header)) return false;
        place(component, from);
    }
    return true;
}

void GlyphReader::place(const Component& component, size_t from) {
    const auto& [glyph, dx, dy, a, b, c, d] = component;
    for (size_t i = from; i < m_points.flags.size(); ++i) {
        const double x = m_points.x[i], y = m_points.y[i];
        m_points.x[i] = static_cast<int16_t>(toI32(x * a + y * c) + dx);
        m_points.y[i] = static_cast<int16_t>(toI32(x * b + y * d) + dy);
    }
}

// The arrays lie behind the record, in the same block.
GlyphOutline* makeOutline(const Points& points) {
    const size_t contours = points.contourEnds.size(), count = points.flags.size();
    // The int16_t arrays come before the flags, so they stay aligned whatever the counts are. 2
    // contours and 10 points take 4 + 40 + 10 bytes behind the record.
    const size_t size = sizeof(GlyphOutline) + 2 * contours + 4 * count + count;
    void* block = std::malloc(size);
    if (!block) return nullptr;
    auto* outline = new (block) GlyphOutline{};
    outline->numberOfContours = static_cast<int16_t>(contours);
    if (count == 0) return outline;
    outline->endPtsOfContours = reinterpret_cast<int16_t*>(outline + 1);
    outline->xCoordinates = outline->endPtsOfContours + contours;
    outline->yCoordinates = outline->xCoordinates + count;
    outline->flags = reinterpret_cast<uint8_t*>(outline->yCoordinates + count);
    std::copy(points.contourEnds.begin(), points.contourEnds.end(), outline->endPtsOfContours);
    std::copy(points.x.begin(), points.x.end(), outline->xCoordinates);
    std::copy(points.y.begin(), points.y.end(), outline->yCoordinates);
    std::copy(points.flags.begin(), points.flags.end(), outline->flags);
    return outline;
}

GlyphOutline* GlyphReader::read(uint32_t glyph) {
    const auto metrics = metricsOf(glyph);
    const auto extent = extentOf(glyph);
    if (!metrics || !extent) return nullptr;
    // Clearing keeps the memory of earlier glyphs. A failed read leaves its points behind, and
    // they go here.
    m_points.contourEnds.clear();
    m_points.flags.clear();
    m_points.x.clear();
    m_points.y.clear();
    // The box of a glyph without an outline, such as a space: its advance wide and one em high.
    // Any other glyph overwrites it with the box from its own header.
    Header header = {0, 0, 0, static_cast<int16_t>(metrics->advance), static_cast<int16_t>(m_info.unitsPerEm)};
    if (extent->size != 0 && !readGlyph(*extent, 0, header)) return nullptr;
    GlyphOutline* outline = makeOutline(m_points);
    if (!outline) return nullptr;
    outline->xMin = header.xMin;
    outline->yMin = header.yMin;
    outline->xMax = header.xMax;
    outline->yMax = header.yMax;
    outline->advanceWidth = metrics->advance;
    outline->leftSideBearing = metrics->leftSideBearing;
    return outline;
}

}  // namespace
}  // namespace truetype

extern "C" {

// Gives null without a font or when the glyph can't be read. A glyph number out of range becomes
// glyph 0, and *found is 0 just when glyph 0 is used; it doesn't say whether an outline came back.
// The outline has to go back to ZMTE_Core_FreeCoords.
GlyphOutline* ZMTE_Core_LoadCoords(TTFFontFile* font, uint32_t character, uint32_t, uint32_t, uint32_t* found) {
    if (found) *found = 1;
    if (!font) return nullptr;
    uint32_t glyph = font->tables->characters.glyphOf(character);
    if (glyph >= font->info->numGlyphs) glyph = 0;
    if (found && glyph == 0) *found = 0;
    return truetype::GlyphReader(*font).read(glyph);
}

void ZMTE_Core_FreeCoords(GlyphOutline* outline) { std::free(outline); }
}
