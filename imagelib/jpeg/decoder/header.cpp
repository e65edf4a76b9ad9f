/*
 * Reads the marker segments of a JPEG stream into a Photo: frame, tables, restart interval and the
 * list of scans. HeaderReader::read() finds marker after marker, readSegment() sends them to their
 * readers, and Segment watches the length, so that a reader can take bytes first and ask
 * afterwards whether they were there. Order matters: a scan needs the frame and its tables before
 * it, and takes them as they stand at that point, since later segments may redefine them.
 * Entropy-coded data is not decoded here; a scan only notes where its data starts.
 */
#include <algorithm>
#include <string_view>

#include "imagelib/jpeg/decoder/geometry.h"
#include "imagelib/jpeg/decoder/photo.h"
#include "imagelib/jpeg/tables.h"

// JPEG, Annex B.

namespace jpeg {

namespace {

constexpr int kMaxScans = 500;     // a small file could ask for millions
constexpr int kMaxMcuBlocks = 48;  // the standard allows 10; others write more

// The contents of one marker segment. What lies behind its end reads as 0, and `sound` says so.
class Segment {
public:
    // The length field is read through u8() itself, so m_left starts at its two bytes. The length
    // counts them too: 17 leaves 15 bytes of contents, and less than 2 is unsound.
    explicit Segment(Bytes& bytes) : m_bytes(bytes), m_left(2) {
        const int length = u16();
        m_left = length - 2;
        m_sound = m_sound && length >= 2;
    }
    int u8() {
        const int byte = m_left > 0 ? m_bytes.next() : -1;
        // Falls below 0 when a reader asks for too much, so readWhole() refuses segments read too
        // far as well as those with bytes left over.
        --m_left;
        if (byte < 0) m_sound = false;
        return byte < 0 ? 0 : byte;
    }
    int u16() {
        // Two statements, because the operands of | have no fixed order and the high byte must be
        // read first.
        const int high = u8();
        return high << 8 | u8();
    }
    int left() const { return m_left; }
    bool sound() const { return m_sound; }
    bool readWhole() const { return m_sound && m_left == 0; }

private:
    Bytes& m_bytes;
    int m_left;
    bool m_sound = true;
};

// -1 at the end of the stream. Zeros stuffed behind 0xFF are data.
int nextMarker(Bytes& bytes) {
    for (;;) {
        uint32_t count;
        const uint8_t* from = bytes.rest(count);
        if (!count) return -1;
        const auto* ff = static_cast<const uint8_t*>(std::memchr(from, 0xFF, count));
        bytes.skip(ff ? static_cast<uint32_t>(ff - from) + 1 : count);
        if (!ff) continue;
        // Starts as the 0xFF just passed, so that any number of fill bytes is skipped. A 0 sends
        // the search on, and the -1 of a finished stream is returned like a code.
        int code = 0xFF;
        while (code == 0xFF) code = bytes.next();
        if (code) return code;
    }
}

class HeaderReader {
public:
    HeaderReader(Photo& photo, Bytes& bytes, bool fromStart)
        : m_photo(photo), m_frame(photo.frame), m_bytes(bytes), m_hasStart(!fromStart) {}

    JpgResult read();

private:
    JpgResult readSegment(int marker);
    JpgResult readColorHint(int marker);
    JpgResult readFrame(int marker);
    JpgResult setFrameInfo();
    JpgResult readHuffmanTables();
    JpgResult readQuantTables();
    JpgResult readScan();
    JpgResult readScanHeader(Scan& scan);
    JpgResult checkProgression(const Scan& scan) const;
    JpgResult takeTables(Scan& scan);
    const HuffmanTable* builtTable(int id, bool dc);

    Photo& m_photo;
    Frame& m_frame;
    Bytes& m_bytes;
    // Indexed by dc and id. Null until a scan needs the table, and again when the file redefines
    // it.
    const HuffmanTable* m_built[2][4] = {};
    int m_scanCount = 0;
    // Set by the frame: table ids stay below 2 in baseline photos, below 4 in others.
    int m_tableLimit = 0;
    bool m_hasStart;
    bool m_hasFrame = false;
    bool m_isJfif = false, m_isUntransformed = false;
};

JpgResult HeaderReader::read() {
    // Whatever stands before the photo's start is passed over.
    while (!m_hasStart) {
        const int marker = nextMarker(m_bytes);
        if (marker < 0) return kJpgBadData;
        m_hasStart = marker == 0xD8;
    }
    for (;;) {
        const int marker = nextMarker(m_bytes);
        // A photo that breaks off after its first scan still shows something.
        if (marker < 0 || marker == 0xD9) {
            // An end marker before the first scan does not count as the end: the search goes on
            // behind it.
            if (m_photo.scans) return kJpgOk;
            if (marker < 0) return kJpgBadData;
            continue;
        }
        const JpgResult result = readSegment(marker);
        // A segment cut off by the end of the stream does not spoil the scans already read; the
        // same damage before the first scan does.
        if (result == kJpgBadData && m_photo.scans && m_bytes.ended()) return kJpgOk;
        if (result != kJpgOk) return result;
        if (m_photo.scans && m_photo.hasOneScan()) return kJpgOk;
    }
}

JpgResult HeaderReader::readSegment(int marker) {
    switch (marker) {
        case 0x01:  // TEM
        case 0xD0:
        case 0xD1:
        case 0xD2:
        case 0xD3:
        case 0xD4:
        case 0xD5:
        case 0xD6:
        case 0xD7:
            return kJpgOk;
        case 0xC0:
        case 0xC1:
        case 0xC2:
            return readFrame(marker);
        case 0xC4:
            return readHuffmanTables();
        case 0xD8:
            return kJpgBadData;
        case 0xDA:
            return readScan();
        case 0xDB:
            return readQuantTables();
        case 0xDC: {
            Segment segment(m_bytes);
            const int height = segment.u16();
            if (!segment.readWhole()) return kJpgBadData;
            // Callers sized their planes by the frame header: the picture can only turn out lower.
            if (m_photo.scans && height >= 1 && height < m_frame.height) {
                // The rows of MCUs follow the height: 100 lines at vMax 2 make 7 rows of 16. The
                // width and mcusPerRow stay.
                m_frame.height = height;
                m_frame.mcuRows = ceilDivide(height, 8 * m_frame.vMax);
            }
            return kJpgOk;
        }
        case 0xDD: {
            Segment segment(m_bytes);
            m_frame.restartInterval = static_cast<uint32_t>(segment.u16());
            return segment.readWhole() ? kJpgOk : kJpgBadData;
        }
        default:
            break;
    }
    if (marker == 0xE0 || marker == 0xEE) return readColorHint(marker);
    if ((marker >= 0xE1 && marker <= 0xEF) || marker == 0xFE) {
        const int high = m_bytes.next(), low = m_bytes.next();
        if (low < 0) return kJpgBadData;
        const int length = high << 8 | low;
        if (length > 2) m_bytes.seek(m_bytes.offset() + static_cast<uint32_t>(length - 2));
        return kJpgOk;
    }
    // Lossless, hierarchical or arithmetic coding, or reserved.
    return kJpgUnsupported;
}

// Whether the photo is Y, Cb and Cr. JFIF says so always, and Adobe's segment by its last byte, where 0 means "no".
JpgResult HeaderReader::readColorHint(int marker) {
    const uint32_t start = m_bytes.offset();
    Segment segment(m_bytes);
    if (!segment.sound()) return kJpgBadData;
    const int length = segment.left();
    const std::string_view name = marker == 0xE0 ? std::string_view("JFIF\0", 5) : "Adobe";
    // Stops at the first letter that differs, so the segment can be left at any byte; the seek at
    // the end goes by start and length instead.
    const bool isKnown = std::ranges::all_of(name, [&](char letter) { return segment.u8() == letter; });
    if (isKnown && marker == 0xE0) m_isJfif = true;
    if (isKnown && marker == 0xEE && length >= 12) {
        for (int i = 0; i < 6; ++i) segment.u8();
        m_isUntransformed = segment.u8() == 0;
    }
    m_bytes.seek(start + 2 + static_cast<uint32_t>(length));
    return kJpgOk;
}

JpgResult HeaderReader::readFrame(int marker) {
    if (m_hasFrame) return kJpgBadData;
    m_tableLimit = marker == 0xC0 ? 2 : 4;
    if (marker == 0xC2) m_photo.scanType = ScanType::kProgressive;

    Segment segment(m_bytes);
    const int precision = segment.u8();
    m_frame.height = segment.u16();
    m_frame.width = segment.u16();
    m_frame.componentCount = segment.u8();
    if (!segment.sound() || precision != 8 || segment.left() != 3 * m_frame.componentCount) return kJpgBadData;
    if (m_frame.width < 1 || m_frame.height < 1 || m_frame.componentCount < 1 || m_frame.componentCount > 4)
        return kJpgBadData;
    // Four components keep to the format but have no room in Frame, so they are unsupported rather
    // than bad.
    if (m_frame.componentCount > kMaxComponents) return kJpgUnsupported;
    for (int i = 0; i < m_frame.componentCount; ++i) {
        FrameComponent& component = m_frame.components[i];
        component = {};
        component.id = static_cast<uint8_t>(segment.u8());
        const int factors = segment.u8();
        component.h = static_cast<uint8_t>(factors >> 4);
        component.v = static_cast<uint8_t>(factors & 15);
        component.quantTable = static_cast<uint8_t>(segment.u8());
        // setFrameInfo() divides by the factors, so 0 must not get there; quantTable indexes
        // arrays of 4.
        if (component.quantTable > 3 || component.h == 0 || component.v == 0) return kJpgBadData;
    }
    if (!segment.readWhole()) return kJpgBadData;
    m_hasFrame = true;
    return setFrameInfo();
}

JpgSampling samplingOf(const Frame& frame) {
    if (frame.componentCount == 1) return kJpgGrey;
    if (frame.hMax > 2 || frame.vMax > 2) return kJpgOtherSampling;
    // With factors of 2 at most, less than the maximum means half. Component 1 speaks for both
    // chroma planes, as setFrameInfo() has refused any that differ.
    const bool halfWidth = frame.components[1].h < frame.hMax, halfHeight = frame.components[1].v < frame.vMax;
    return halfWidth ? (halfHeight ? kJpg420 : kJpg422) : (halfHeight ? kJpg440 : kJpg444);
}

JpgResult HeaderReader::setFrameInfo() {
    FrameComponent* components = m_frame.components;
    // A lone component is stored block by block whatever its factors say, so an MCU becomes one
    // block.
    if (m_frame.componentCount == 1) components[0].h = components[0].v = 1;
    m_frame.hMax = components[0].h;
    m_frame.vMax = components[0].v;
    m_frame.mcuBlocks = 0;
    for (int i = 0; i < m_frame.componentCount; ++i) {
        // The first component is the finest, and the others are a whole part of it, both alike.
        const FrameComponent& component = components[i];
        // A later component that is finer than the first fails here too: 1 % 2 is 1.
        if (m_frame.hMax % component.h || m_frame.vMax % component.v) return kJpgUnsupported;
        if (i == 2 && (component.h != components[1].h || component.v != components[1].v)) return kJpgUnsupported;
        // For 4:2:0 these are 0, 4 and 5, and mcuBlocks ends at 6.
        components[i].firstBlock = static_cast<uint8_t>(m_frame.mcuBlocks);
        m_frame.mcuBlocks += component.h * component.v;
        if (m_frame.mcuBlocks > kMaxMcuBlocks) return kJpgUnsupported;
    }
    m_frame.sampling = samplingOf(m_frame);
    m_frame.mcusPerRow = ceilDivide(m_frame.width, 8 * m_frame.hMax);
    m_frame.mcuRows = ceilDivide(m_frame.height, 8 * m_frame.vMax);
    // Bit 0x20 makes capitals small, so R and r both count.
    const auto isCalled = [&](int i, char name) { return (components[i].id | 0x20) == name; };
    // The hints are looked at here and not again, so an Adobe or JFIF segment behind the frame
    // header changes nothing.
    m_frame.rgb = m_frame.componentCount == 3 &&
                  ((isCalled(0, 'r') && isCalled(1, 'g') && isCalled(2, 'b')) || (m_isUntransformed && !m_isJfif));
    return kJpgOk;
}

JpgResult HeaderReader::readHuffmanTables() {
    Segment segment(m_bytes);
    // A table takes at least 17 bytes, id and 16 counts; a shorter rest ends the loop and fails
    // readWhole().
    while (segment.left() > 16) {
        const int classAndId = segment.u8();
        const bool dc = !(classAndId & 0x10);
        // Clears the class bit alone: any other high bit stays, as in 0x21, and is refused as an
        // id above 3.
        const int id = classAndId & ~0x10;
        if (id > 3) return kJpgBadData;
        HuffmanSpec spec = {};
        int total = 0;
        for (uint8_t& count : spec.counts) {
            count = static_cast<uint8_t>(segment.u8());
            total += count;
        }
        if (total > 256 || total > segment.left()) return kJpgBadData;
        for (int i = 0; i < total; ++i) spec.symbols[i] = static_cast<uint8_t>(segment.u8());
        if (!segment.sound()) return kJpgBadData;
        if (const JpgResult result = checkHuffmanSpec(spec, dc); result != kJpgOk) return result;
        spec.defined = true;
        (dc ? m_frame.dc : m_frame.ac)[id] = spec;
        // Scans read earlier keep the table they point to; the next one to use this id gets a new
        // one built.
        m_built[dc][id] = nullptr;
    }
    return segment.readWhole() ? kJpgOk : kJpgBadData;
}

JpgResult HeaderReader::readQuantTables() {
    Segment segment(m_bytes);
    while (segment.left() > 0) {
        const int precisionAndId = segment.u8();
        const int id = precisionAndId & 15;
        if (id > 3) return kJpgBadData;
        // The file lists the values in zigzag order. If it runs short, zeros go in and readWhole()
        // refuses the segment afterwards.
        for (int k = 0; k < 64; ++k)
            m_frame.quant[id][kNaturalOrder[k]] =
                static_cast<uint16_t>(precisionAndId >> 4 ? segment.u16() : segment.u8());
        m_frame.quantDefined[id] = true;
    }
    return segment.readWhole() ? kJpgOk : kJpgBadData;
}

JpgResult HeaderReader::readScan() {
    if (!m_hasFrame) return kJpgBadData;
    if (++m_scanCount > kMaxScans) return kJpgUnsupported;
    Scan* scan = m_photo.newScan();
    if (!scan) return kJpgNoMemory;
    // Only a scan whose header and tables are in order is appended, so read() can take a non-null
    // m_photo.scans as proof of something to show.
    const JpgResult result = readScanHeader(*scan);
    if (result == kJpgOk)
        m_photo.append(scan);
    else
        m_photo.discard(scan);
    return result;
}

JpgResult HeaderReader::readScanHeader(Scan& scan) {
    Segment segment(m_bytes);
    const int count = segment.u8();
    if (count < 1 || count > m_frame.componentCount || segment.left() != 2 * count + 3) return kJpgBadData;
    for (int i = 0; i < count; ++i) {
        const int id = segment.u8();
        const int tables = segment.u8();
        int index = 0;
        while (index < m_frame.componentCount && m_frame.components[index].id != id) ++index;
        if (index == m_frame.componentCount) return kJpgBadData;
        for (int k = 0; k < i; ++k)
            if (scan.components[k].index == index) return kJpgBadData;
        if (tables >> 4 >= m_tableLimit || (tables & 15) >= m_tableLimit) return kJpgBadData;
        m_frame.components[index].dcTable = static_cast<uint8_t>(tables >> 4);
        m_frame.components[index].acTable = static_cast<uint8_t>(tables & 15);
        scan.components[i].index = static_cast<uint8_t>(index);
    }
    scan.componentCount = count;
    const int start = segment.u8(), end = segment.u8(), approximation = segment.u8();
    if (!segment.readWhole()) return kJpgBadData;
    // Sequential photos have no use for these, and some hold nonsense there.
    if (m_photo.scanType == ScanType::kProgressive) {
        scan.spectralStart = static_cast<uint8_t>(start);
        scan.spectralEnd = static_cast<uint8_t>(end);
        scan.approximationHigh = static_cast<uint8_t>(approximation >> 4);
        scan.approximationLow = static_cast<uint8_t>(approximation & 15);
        if (const JpgResult result = checkProgression(scan); result != kJpgOk) return result;
    } else if (count < m_frame.componentCount) {
        m_photo.scanType = ScanType::kSeveralScans;
    }
    scan.dataStart = static_cast<uint64_t>(m_bytes.offset()) * 8;
    scan.restartInterval = m_frame.restartInterval;
    return takeTables(scan);
}

// JPEG, G.1.1.1.
JpgResult HeaderReader::checkProgression(const Scan& scan) const {
    const int start = scan.spectralStart, end = scan.spectralEnd;
    const bool band = start == 0 ? end == 0 : start <= end && end <= 63 && scan.componentCount == 1;
    // A refinement adds a single bit: high 1 with low 0 passes, high 2 with low 0 does not.
    const bool bits = scan.approximationLow <= 13 &&
                      (scan.approximationHigh == 0 || scan.approximationHigh == scan.approximationLow + 1);
    return band && bits ? kJpgOk : kJpgBadData;
}

JpgResult HeaderReader::takeTables(Scan& scan) {
    const bool progressive = m_photo.scanType == ScanType::kProgressive;
    // Refining DC takes one plain bit for each block, without a Huffman code, so such a scan may
    // come without tables.
    const bool needsDc = !progressive || (scan.spectralStart == 0 && scan.approximationHigh == 0);
    const bool needsAc = !progressive || scan.spectralStart > 0;
    for (int i = 0; i < scan.componentCount; ++i) {
        const FrameComponent& component = m_frame.components[scan.components[i].index];
        if (!m_frame.quantDefined[component.quantTable]) return kJpgBadData;
        if (needsDc && !m_frame.dc[component.dcTable].defined) return kJpgBadData;
        if (needsAc && !m_frame.ac[component.acTable].defined) return kJpgBadData;
        BlockCoding& coding = scan.components[i].coding;
        // The definitions were checked above, so null can only mean that memory ran out.
        if (needsDc && !(coding.dc = builtTable(component.dcTable, true))) return kJpgNoMemory;
        if (needsAc && !(coding.ac = builtTable(component.acTable, false))) return kJpgNoMemory;
    }
    return kJpgOk;
}

// A file can define tables without end: only those that a scan uses are built.
const HuffmanTable* HeaderReader::builtTable(int id, bool dc) {
    // A reference to the slot, so that the table stored at the end is found by later scans and
    // built once for each definition.
    const HuffmanTable*& built = m_built[dc][id];
    if (built) return built;
    HuffmanTable* table = m_photo.newTable();
    if (!table) return nullptr;
    buildHuffmanTable(*table, (dc ? m_frame.dc : m_frame.ac)[id], dc);
    if (!dc && m_photo.scanType != ScanType::kProgressive) addSkips(*table);
    built = table;
    return built;
}

}  // namespace

JpgResult readHeaders(Photo& photo, Bytes& bytes) { return HeaderReader(photo, bytes, true).read(); }

// With no start to wait for, a start marker is refused. Tables in photo.frame count as they stand,
// but m_built begins empty, so they are built again for the new scans.
JpgResult readFurtherHeaders(Photo& photo, Bytes& bytes) { return HeaderReader(photo, bytes, false).read(); }

}  // namespace jpeg
