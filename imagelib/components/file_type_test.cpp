/*
 * Runs the image-recognition functions over tiny headers built byte by byte, so that an expected
 * size or bit depth can be traced to the call that made it. The helpers build up from single
 * numbers to whole files. kFiles pairs contents with expected facts and serves two tests: one
 * checks exact answers, the other feeds damaged copies of the same samples. Further tests cover
 * thumbnails, animations, file extensions and the ranking of registered codecs.
 */
#include "imagelib/components/file_type.h"

#include <gtest/gtest.h>

#include <initializer_list>
#include <string>
#include <vector>

#include "imagelib/codec/decode.h"
#include "imagelib/components/manager.h"
#include "testing/mutate.h"
#include "testing/stream.h"

using namespace std::string_literals;

namespace {

// Lowest byte first: little(300, 2) gives 2C 01. Ask for 4 bytes at most, since shifting a 32-bit
// value by 32 or more is undefined.
std::string little(uint32_t value, int bytes) {
    std::string text;
    for (int i = 0; i < bytes; ++i) text += char(value >> 8 * i);
    return text;
}
std::string big(uint32_t value, int bytes) {
    const std::string text = little(value, bytes);
    return {text.rbegin(), text.rend()};
}

// Ends after the 13 bytes of IHDR data, with no checksum or pixels. Colour type 6 at depth 8 means
// four channels, hence the 32 bits expected.
std::string png(uint32_t width, uint32_t height, char depth, char colorType) {
    return "\x89PNG\r\n\x1a\n"s + big(13, 4) + "IHDR" + big(width, 4) + big(height, 4) + depth + colorType + "\0\0\0"s;
}
// The length counts its own 2 bytes, the precision, both sides, the component count and 3 bytes
// per component: 8 + 3 * 3 = 17 for three. Those triples aren't written, so the text ends right
// after the count.
std::string frame(char marker, uint32_t width, uint32_t height, char components) {
    return "\xFF"s + marker + big(8u + 3u * uint32_t(components), 2) + "\x08" + big(height, 2) + big(width, 2) +
           components;
}
// Two obstacles precede the frame: a segment whose two data bytes must be skipped, and an extra FF
// before the marker of a segment of length 2, which has no data at all.
std::string jpeg(char marker, char components) {
    return "\xFF\xD8\xFF\xE0\x00\x04zz\xFF\xFF\xDB\x00\x02"s + frame(marker, 640, 481, components);
}
std::string bmp(uint32_t headerBytes, const std::string& header) {
    return "BM"s + std::string(12, '\0') + little(headerBytes, 4) + header;
}
// These 36 bytes and the 4-byte size field before them make the 40 that callers declare. A
// negative height keeps its bits through the cast.
std::string infoHeader(int32_t width, int32_t height, uint32_t bits) {
    return little(uint32_t(width), 4) + little(uint32_t(height), 4) + little(1, 2) + little(bits, 2) +
           std::string(24, '\0');
}
using Number = std::string (*)(uint32_t, int);
// The three 16-bit depths take 6 bytes, too many for an entry's 4-byte value field, so the field
// holds their offset: 8 for the header, 2 for the count, 4 * 12 for the entries and 4 for the link
// make 62.
std::string tiff(const std::string& order, Number number) {
    // A short value sits at the front of its field in either byte order, hence the padding behind
    // it.
    const auto entry = [&](uint32_t tag, uint32_t type, uint32_t count, const std::string& value) {
        return number(tag, 2) + number(type, 2) + number(count, 4) + value + std::string(4 - value.size(), '\0');
    };
    return order + number(42, 2) + number(8, 4) + number(4, 2) + entry(256, 4, 1, number(70000, 4)) +
           entry(257, 3, 1, number(300, 2)) + entry(258, 3, 3, number(62, 4)) + entry(277, 3, 1, number(3, 2)) +
           number(0, 4) + number(8, 2) + number(8, 2) + number(8, 2);
}
// The main picture is 4000 x 3000 and the thumbnail 160 x 120, so the size found tells which frame
// was read. `thumbnailBytes` is only the declared length; 12 bytes are really there.
std::string exifJpeg(const std::string& before, uint32_t thumbnailBytes) {
    const std::string thumbnail = "\xFF\xD8"s + frame('\xC0', 160, 120, 3);
    // Offsets count from MM. The first directory ends at 8 + 2 + 12 + 4 = 26, where the second
    // begins, and that one ends at 26 + 2 + 24 + 4 = 56, where the thumbnail begins.
    const std::string tiffPart = "MM\0*"s + big(8, 4) + big(1, 2) + std::string(12, 'x') + big(26, 4) + big(2, 2) +
                                 big(513, 2) + big(4, 2) + big(1, 4) + big(56, 4) + big(514, 2) + big(4, 2) +
                                 big(1, 4) + big(thumbnailBytes, 4) + big(0, 4) + thumbnail;
    return "\xFF\xD8"s + before + "\xFF\xE1"s + big(uint32_t(tiffPart.size()) + 8, 2) + "Exif\0\0"s + tiffPart +
           frame('\xC0', 4000, 3000, 3);
}

// Every picture has its own colour table and two data blocks to step over. The looping extension
// is present even for one picture, so it can't serve as the sign of an animation.
std::string animatedGif(int pictures) {
    std::string gif = "GIF89a\4\0\2\0\x91\0\0"s + std::string(12, 'c') + "\x21\xFF\x0BNETSCAPE2.0\3\1\0\0\0"s;
    for (int i = 0; i < pictures; ++i) gif += "\x2C\0\0\0\0\4\0\2\0\x80"s + std::string(6, 'c') + "\2\3abc\2de\0"s;
    return gif + ";";
}

// Facts left out are expected to be zero. The format is expected even for a refused file, if its
// kind was recognized.
struct Facts {
    uint32_t result, format;
    __tag_size size = {};
    uint32_t subFormat = 0;
    int32_t bits = 0;
};

// In the WBMP, 81 48 is one width in groups of 7 bits: 1 * 128 + 72 = 200. The ICO header's height
// of 64 covers picture and mask, hence 32. The SVG root starts at 5 + 249 = 254, so it straddles
// offset 256.
const struct {
    const char* why;
    std::string content;
    Facts expected;
} kFiles[] = {
    {"PNG with alpha", png(300, 200, 8, 6), {kOk, kFormatPng, {300, 200}, 0, 32}},
    {"PNG wider than a signed number", png(0x80000000, 200, 8, 6), {kUnsupported, kFormatPng}},
    {"baseline JPEG", jpeg('\xC0', 3), {kOk, kFormatJpeg, {640, 481}, 4, 24}},
    {"progressive JPEG", jpeg('\xC2', 1), {kOk, kFormatJpeg, {640, 481}, 5, 8}},
    {"extended JPEG in four colours", jpeg('\xC1', 4), {kOk, kFormatJpeg, {640, 481}, 1, 24}},
    {"JPEG marker of length 1", "\xFF\xD8\xFF\xE0\x00\x01"s + jpeg('\xC0', 3), {kBadArgument, kFormatJpeg}},
    {"GIF", "GIF89a\x40\x01\xF0\x00\xA2\0\0"s, {kOk, kFormatGif, {320, 240}, 0, 3}},
    {"BMP from top to bottom", bmp(40, infoHeader(33, -44, 24)), {kOk, kFormatBmp, {33, 44}, 0, 24}},
    {"BMP with no positive height", bmp(40, infoHeader(33, INT32_MIN, 24)), {kUnsupported, kFormatBmp}},
    {"BMP of old",
     bmp(12, little(33, 2) + little(44, 2) + little(1, 2) + little(4, 2)),
     {kOk, kFormatBmp, {33, 44}, 0, 4}},
    {"WBMP", "\0\0\x81\x48\x30"s, {kOk, kFormatWbmp, {200, 48}, 0, 1}},
    {"ICO",
     "\0\0\x01\0\x01\0"s + std::string(12, 'x') + little(22, 4) + little(40, 4) + infoHeader(32, 64, 8),
     {kOk, kFormatIco, {32, 32}, 0, 8}},
    {"TIFF, little-endian", tiff("II", little), {kOk, kFormatTiff, {70000, 300}, 0, 8}},
    {"TIFF, big-endian", tiff("MM", big), {kOk, kFormatTiff, {70000, 300}, 0, 8}},
    {"SVG whose root lies across 256 bytes", "<?xml"s + std::string(249, ' ') + "<svg>", {kOk, kFormatSvg}},
    {"other XML", "<?xml version='1.0'?><html/>", {kUnsupported, kFormatUnknown}},
    {"compressed SVG", "\x1F\x8B\x08zzzzzzzz", {kOk, kFormatSvg}},
    {"SWF has no size here", "FWS\x08zzzzzzzzz", {kUnsupported, kFormatSwf}},
    {"start of an MP4 or HEIC", "\0\0\0\x18"s + "ftypheic", {kUnsupported, kFormatUnknown}},
    {"text", "hello, hello", {kUnsupported, kFormatUnknown}},
};

}  // namespace

TEST(FileType, ReadsHeadersAndLeavesTheStreamAlone) {
    for (const auto& file : kFiles) {
        const TestStream stream(file.content);
        // Not 0, so that restoring the position can be told from rewinding. The shortest sample,
        // the WBMP, has exactly 5 bytes.
        MStreamSeek(stream.handle, kFromStart, 5);
        Facts found = {};
        found.result = MdUtilsGetImgInfoEx(stream.handle, &found.format, &found.size, &found.subFormat, &found.bits);
        EXPECT_EQ(found.result, file.expected.result) << file.why;
        EXPECT_EQ(found.format, file.expected.format) << file.why;
        EXPECT_EQ(found.size, file.expected.size) << file.why << ": " << found.size.cx << " x " << found.size.cy;
        EXPECT_EQ(found.subFormat, file.expected.subFormat) << file.why;
        EXPECT_EQ(found.bits, file.expected.bits) << file.why;
        EXPECT_EQ(MStreamTell(stream.handle), 5u) << file.why;
    }
}

TEST(FileType, FindsTheThumbnail) {
    // Shares its marker with EXIF but holds other text, so the search has to go on past it. The
    // length is 2 + 18 characters.
    const std::string xmp = "\xFF\xE1"s + big(20, 2) + "http://ns.adobe.co";
    const struct {
        const char* why;
        std::string content;
        uint32_t result;
    } kCases[] = {
        {"EXIF first", exifJpeg("", 2000), kOk},
        {"XMP first", exifJpeg(xmp, 2000), kOk},
        {"an empty thumbnail", exifJpeg("", 0), kBadArgument},
        {"no EXIF", jpeg('\xC0', 3), kBadArgument},
        {"no JPEG", png(300, 200, 8, 6), kBadArgument},
    };
    for (const auto& c : kCases) {
        const TestStream stream(c.content);
        __tag_size size = {};
        EXPECT_EQ(MdUtilsGetThumbImgInfoEx(stream.handle, nullptr, &size, nullptr, nullptr), c.result) << c.why;
        // A refusal has to leave the size at zero.
        EXPECT_EQ(size, (c.result == kOk ? __tag_size{160, 120} : __tag_size{})) << c.why;
    }
}

TEST(FileType, SurvivesDamage) {
    ZMCMHandle manager = nullptr;
    ZMCM_Create(nullptr, &manager);
    ZMCM_RegisterEx(manager, kJpegDecoder, kTypeDecoder, kSubtypeJpeg, 3, MDecoder_ZJL2Create);
    ZMCM_RegisterEx(manager, kLibpngDecoder, kTypeDecoder, kSubtypePng, 3, MDecoder_PNGCreate);
    ZMCM_RegisterEx(manager, kExternalDecoder, kTypeDecoder, kSubtypeAny, 2, MDecoder_ExtImgCreate);
    std::vector<std::vector<uint8_t>> samples;
    for (const auto& file : kFiles) samples.emplace_back(file.content.begin(), file.content.end());
    const std::string exif = exifJpeg("", 2000), gif = animatedGif(2);
    samples.emplace_back(exif.begin(), exif.end());
    samples.emplace_back(gif.begin(), gif.end());
    forEachMutation(samples, 2000, [&](std::vector<uint8_t>& bytes) {
        // Passing the length keeps zero bytes, which would end a plain C string.
        const TestStream stream({reinterpret_cast<char*>(bytes.data()), bytes.size()});
        uint32_t format = 0, subFormat = 0;
        __tag_size size = {};
        int32_t bits = 0;
        MdUtilsGetThumbImgInfoEx(stream.handle, &format, &size, &subFormat, &bits);
        // Clears what the thumbnail call may have stored, so the checks below judge only the
        // second call.
        size = {};
        if (MImgGetFileInfo(manager, stream.handle, &format, &size, &subFormat, &bits) == kOk) {
            EXPECT_GE(size.cx, 0);
            EXPECT_GE(size.cy, 0);
        }
        MIDecHandle decoder = nullptr;
        // The decoder goes before its stream and, as the manager demands, before the manager.
        if (MIDec_Create(manager, stream.handle, kFormatUnknown, &decoder) == kOk) MIDec_Destroy(decoder);
    });
    ZMCM_Destroy(manager);
}

TEST(FileType, TellsAnimationsFromPictures) {
    const struct {
        const char* why;
        std::string content;
        uint32_t subFormat;
    } kCases[] = {{"one picture", animatedGif(1), kSubFormatGifSingle},
                  {"several", animatedGif(3), kSubFormatGifAnimated},
                  {"the end is missing", animatedGif(1).substr(0, animatedGif(1).size() - 1), kSubFormatGifSingle}};
    for (const auto& c : kCases) {
        const TestStream stream(c.content);
        uint32_t subFormat = 0;
        // Neither a manager nor the other outputs are needed to count pictures.
        EXPECT_EQ(MImgGetFileInfo(nullptr, stream.handle, nullptr, nullptr, &subFormat, nullptr), kOk) << c.why;
        EXPECT_EQ(subFormat, c.subFormat) << c.why;
    }
}

TEST(FileType, KnowsExtensions) {
    const struct {
        const char* path;
        uint32_t format;
    } kCases[] = {{"photo.JPG", kFormatJpeg},
                  {"a/photo.jpeg", kFormatJpeg},
                  {"photo.jpe", 0},
                  {".png", 0},
                  {"a.png/b", 0},
                  {"x.svgz", kFormatSvg},
                  {"", 0},
                  {nullptr, 0}};
    // Streaming a null char pointer is undefined, hence the substitute text.
    for (const auto& c : kCases) EXPECT_EQ(MdUtilsGetFileType(c.path), c.format) << (c.path ? c.path : "null");
}

TEST(FileType, ListsCodecsBestFirst) {
    ZMCMHandle manager = nullptr;
    ZMCM_Create(nullptr, &manager);
    const struct {
        uint32_t id, type, subtype, priority;
    } kComponents[] = {{10, kTypeDecoder, kSubtypeAny, 2},
                       {11, kTypeDecoder, kSubtypeJpeg, 3},
                       {12, kTypeEncoder, kSubtypeJpeg, 9},
                       {13, kTypeDecoder, kSubtypePng, 9},
                       {14, kTypeDecoder, kSubtypeJpeg, 4}};
    for (const auto& c : kComponents) ZMCM_RegisterEx(manager, c.id, c.type, c.subtype, c.priority, nullptr);
    // Filled with 9 so that the zeros expected in unused places prove that they were written.
    uint32_t ids[5] = {9, 9, 9, 9, 9};
    EXPECT_EQ(MdUtilsFindCodecComponents(manager, kTypeDecoder | kSubtypeJpeg, ids, 5), kOk);
    // The encoder and the PNG decoder stay out despite their priority of 9; the rest follow by
    // priority: 4, 3, 2.
    EXPECT_EQ((std::vector(ids, ids + 5)), (std::vector<uint32_t>{14, 11, 10, 0, 0}));
    EXPECT_EQ(MdUtilsFindCodecComponents(manager, kTypeEditor | kSubtypeJpeg, ids, 5), kNoCodec);
    ZMCM_Destroy(manager);
}
