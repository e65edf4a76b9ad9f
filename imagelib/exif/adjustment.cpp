/*
 * Stores the adjustment values of a photo as an XMP segment in its JPEG file and reads them back.
 * Writing turns the values into a fixed head, one attribute per value and a fixed tail, then
 * replaces the segment that begins with the same head or inserts a new one behind the Exif and XMP
 * segments. Reading finds the packet and takes it apart by comparing it with the same head and
 * names, without parsing XML. Both directions therefore depend on the same constants and on the
 * order of the names.
 */
#include "imagelib/exif/adjustment.h"

#include <charconv>
#include <string_view>

#include "imagelib/exif/exif.h"
#include "imagelib/exif/rewrite.h"
#include "platform/bytes.h"

// 17 numbers in an XMP packet. Only the text that is written here is read again, so nothing of it may change.

using namespace exif;

namespace {

// The length leaves out the zero byte that ends the signature in a segment; makeSegment appends
// that byte itself.
constexpr std::string_view kSignature("http://ns.adobe.com/xap/1.0/", 28);

constexpr std::string_view kHead =
    R"(<?xpacket begin="" id="W5M0MpCehiHzreSzNTczkc9d"?> <x:xmpmeta xmlns:x="adobe:ns:meta/" )"
    R"(x:xmptk="Adobe XMP Core 4.2-c020 1.124078"> <rdf:RDF )"
    R"(xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#"> <rdf:Description rdf:about="" )"
    R"(xmlns:aas="http://ns.apple.com/adjustment-settings/1.0/" )"
    R"(xmlns:exif="http://ns.adobe.com/exif/1.0/" xmlns:tiff="http://ns.adobe.com/tiff/1.0/" )"
    R"(xmlns:crs="http://ns.adobe.com/camera-raw-settings/1.0/" )"
    R"(xmlns:xap="http://ns.adobe.com/xap/1.0/" aas:Curve0x="0.119111" aas:Curve0y="0" )"
    R"(aas:Curve1x="0.41627" aas:Curve1y="0.321927" aas:Curve2x="0.686275" aas:Curve2y="0.643853" )"
    R"(aas:Curve3x="0.839894" aas:Curve3y="0.821927" aas:Curve4x="1" aas:Curve4y="1")";
// The head is also the mark by which isOurs knows a packet. A changed character would make packets
// in existing files count as foreign, and this check notices only a changed length.
static_assert(kHead.size() == 675);

constexpr std::string_view kTail =
    R"( crs:AlreadyApplied="False" xap:Rating="0"> <crs:ToneCurve> <rdf:Seq> <rdf:li>30, 0</rdf:li> )"
    R"(<rdf:li>106, 82</rdf:li> <rdf:li>175, 164</rdf:li> <rdf:li>214, 210</rdf:li> <rdf:li>255, )"
    R"(255</rdf:li> </rdf:Seq> </crs:ToneCurve> </rdf:Description> </rdf:RDF> </x:xmpmeta> <?xpacket )"
    R"(end="w"?>)";
static_assert(kTail.size() == 286);

constexpr std::string_view kNames[] = {
    "RedHue",      "GreenHue",  "BlueHue", "Saturation", "Brightness",          "Contrast",
    "ContrastMin", "Sharpness", "Shadows", "FillLight",  "ColorNoiseReduction", "Zoom",
    "RotDegree",   "Cropleft",  "Croptop", "Cropright",  "Cropbottom",
};
// The values are copied to and from the struct as a plain array, so the names must stand in the
// order of its fields. The check covers their number, not their order.
static_assert(sizeof(VexaltoInfo) == std::size(kNames) * 4);

ByteSpan bytesOf(std::string_view text) { return exif::bytesOf(text.data(), text.size()); }

bool isPacket(const SegmentWalker& walker, const Segment& segment) {
    // The payload must be longer than the signature, which leaves room for at least the zero byte
    // behind it.
    return segment.marker == kApp1 && segment.payloadSize() > kSignature.size() &&
           walker.startsWith(segment, ByteSpan(bytesOf(kSignature)));
}

// The XML text begins 29 bytes into the payload: 28 of signature and the zero byte.
constexpr auto kPacketAt = static_cast<uint32_t>(kSignature.size() + 1);

// Other programs' packets hold ratings, captions and names.
bool isOurs(const SegmentWalker& walker, const Segment& segment) {
    char text[kHead.size()];
    return isPacket(walker, segment) && segment.payloadSize() >= kPacketAt + sizeof text &&
           walker.read(segment.payload() + kPacketAt, text, sizeof text) == sizeof text &&
           std::string_view(text, sizeof text) == kHead;
}

Result makeSegment(const VexaltoInfo& values, Buffer& segment) {
    // At worst the 17 names take 151 characters, the text around them 17 * 8 and the numbers 17 *
    // 11 with their signs. That makes 474, so the buffer holds any values.
    char text[500];
    char* end = text;
    const auto add = [&](std::string_view part) { end = std::copy(part.begin(), part.end(), end); };
    int32_t numbers[std::size(kNames)];
    std::memcpy(numbers, &values, sizeof numbers);
    const int32_t* value = numbers;
    for (const std::string_view name : kNames) {
        add(" crs:");
        add(name);
        add("=\"");
        end = std::to_chars(end, std::end(text), *value++).ptr;
        add("\"");
    }
    const std::string_view attributes(text, static_cast<size_t>(end - text));
    uint8_t header[4] = {0xFF, kApp1};
    // The length field counts itself but not the two marker bytes. With all values 0 the
    // attributes take 304 characters, so it holds 2 + 29 + 675 + 304 + 286 = 1296, and the whole
    // segment has 1298 bytes.
    storeBig16(header + 2, static_cast<uint16_t>(2 + kPacketAt + kHead.size() + attributes.size() + kTail.size()));
    const bool made = segment.append(header) && segment.append(bytesOf(kSignature)) && segment.append(1, 0) &&
                      segment.append(bytesOf(kHead)) && segment.append(bytesOf(attributes)) &&
                      segment.append(bytesOf(kTail));
    return made ? kOk : kNoMemory;
}

// The segment keeps the length of the one whose place it takes.
Result padWithSpaces(Buffer& segment, uint32_t size) {
    // A new segment that is longer than the old one stays as it is. A shorter one gets spaces
    // behind the XML: 1298 bytes in place of 1320 get 22 of them, and the length field becomes
    // 1318.
    if (segment.size() >= size) return kOk;
    if (!segment.append(size - segment.size(), ' ')) return kNoMemory;
    storeBig16(segment.data() + 2, static_cast<uint16_t>(size - 2));
    return kOk;
}

}  // namespace

// Digits add up in unsigned arithmetic, where overflow wraps and the lowest number works too:
// "-2147483648" gives INT32_MIN. A minus sign counts wherever it stands, plus signs and zero bytes
// are passed over, and an empty text gives 0. Without a quotation mark, consumed stays untouched.
std::optional<int32_t> s_GetXmpValue(std::string_view text, size_t* consumed) {
    const size_t end = text.find('"');
    if (end == std::string_view::npos) return std::nullopt;
    *consumed = end + 1;
    uint32_t value = 0;
    bool negative = false;
    for (const char c : text.substr(0, end)) {
        if (c == '-')
            negative = true;
        else if (c != '+' && c != 0)
            value = value * 10 + static_cast<uint32_t>(c - '0');
    }
    return static_cast<int32_t>(negative ? 0 - value : value);
}

Result MeAddVexaltoInfoToJpegFile(MStreamHandle stream, const uint8_t* segment, int32_t size) {
    if (!stream || !segment || size <= 0) return kBadArgument;
    const KeepPosition position(stream);
    const ByteSpan given(segment, static_cast<size_t>(size));
    SegmentWalker walker(given);
    Segment fresh;
    // The given bytes must be exactly one XMP segment. Anything behind it would otherwise be
    // written into the file unseen.
    if (!walker.next(fresh) || !isPacket(walker, fresh) || fresh.size() != given.size()) return kBadArgument;

    SegmentWalker file(stream);
    if (file.begin() == kUnsupported) return kNoExif;
    Header header;
    ZEL_TRY(readHeader(file, header));
    Exchange exchange;
    if (!exchange.fresh.assign(given)) return kNoMemory;
    // This place holds only if the loop finds no better one. Each Exif or XMP segment moves it to
    // its own end, so the new segment lands behind the last of them, unless an older one of ours
    // gives up its place.
    exchange.insertAt = header.start();
    for (const Segment& old : header.segments) {
        if (isOurs(file, old)) {
            exchange.gone = {old};
            exchange.insertAt = old.start;
            ZEL_TRY(padWithSpaces(exchange.fresh, old.size()));
            break;
        }
        // Programs that read a single packet shall find what others have written.
        if (isExif(file, old) || isPacket(file, old)) exchange.insertAt = old.end;
    }
    Splice splice;
    ZEL_TRY(plan(file, header, std::move(exchange), Fill::KeepSize, splice));
    return apply(splice, stream);
}

Result MExif_AddVexaltoInfoToJpegFile(MStreamHandle stream, const VexaltoInfo* values) {
    if (!stream || !values) return kBadArgument;
    Buffer segment;
    ZEL_TRY(makeSegment(*values, segment));
    return MeAddVexaltoInfoToJpegFile(stream, segment.data(), static_cast<int32_t>(segment.size()));
}

Result MeGetVexaltoInfoFromExif(MStreamHandle stream, uint8_t** data, int32_t* size) {
    // The outputs are cleared before any check, so a caller who ignores the result still sees null
    // and 0 after a failure.
    if (data) *data = nullptr;
    if (size) *size = 0;
    if (!stream || !data || !size) return kBadArgument;
    SegmentWalker file(stream);
    ZEL_TRY(file.begin());
    Segment found;
    for (Segment segment; file.next(segment) && segment.marker != kStartOfScan;) {
        if (!isPacket(file, segment)) continue;
        const bool ours = isOurs(file, segment);
        // The first packet is kept as a fallback, and later foreign ones do not replace it. One of
        // ours does, and ends the search.
        if (ours || found.size() == 0) found = segment;
        if (ours) break;
    }
    if (found.size() == 0) return file.result();
    const auto signature = static_cast<uint32_t>(kSignature.size());
    Buffer bytes;
    ZEL_TRY(readBytes(file, found.payload() + signature, found.payloadSize() - signature, bytes));
    *size = static_cast<int32_t>(bytes.size());
    *data = bytes.release();
    return kOk;
}

Result MExif_GetVexaltoInfoFromJpegFile(MStreamHandle stream, VexaltoInfo* values) {
    if (!stream || !values) return kBadArgument;
    uint8_t* data = nullptr;
    int32_t size = 0;
    // The result may be dropped: a failure leaves no bytes, and the size check below answers
    // kNotFound.
    MeGetVexaltoInfoFromExif(stream, &data, &size);
    // Takes over the released block, so that every return below frees it.
    const Buffer packet(data, static_cast<size_t>(size));
    // The shortest packet worth reading has 1 + 675 + 286 = 962 bytes. The tail counts here only
    // by its length; its text is not compared.
    if (packet.size() < 1 + kHead.size() + kTail.size()) return kNotFound;
    std::string_view text(reinterpret_cast<const char*>(data) + 1, packet.size() - 1);
    if (!text.starts_with(kHead)) return kNotFound;
    text.remove_prefix(kHead.size());
    *values = {};
    // Fields are filled one by one. If a later name does not match, the earlier fields keep what
    // was read, the others stay 0 and the answer is kNotFound.
    uint8_t* to = reinterpret_cast<uint8_t*>(values);
    for (const std::string_view name : kNames) {
        for (const std::string_view part : {std::string_view(" crs:"), name, std::string_view("=\"")}) {
            if (!text.starts_with(part)) return kNotFound;
            text.remove_prefix(part.size());
        }
        size_t consumed = 0;
        const auto number = s_GetXmpValue(text, &consumed);
        if (!number) return kNotFound;
        std::memcpy(to, &*number, 4);
        to += 4;
        // Consumed includes the closing quotation mark, so the text now begins at the next
        // attribute.
        text.remove_prefix(consumed);
    }
    return kOk;
}
