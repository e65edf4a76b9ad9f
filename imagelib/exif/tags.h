#pragma once

#include <span>

#include "platform/types.h"

// The tags that the library knows, in one table: how callers see a value, how a file holds it, and when a new block
// gets it.

namespace exif {

enum class Ifd : uint8_t { Main, Thumbnail, Exif, Gps, Interop };

// What callers exchange.
enum class Form : uint8_t {
    Byte,          // the first byte of whatever the file has
    Short,         // 16 bits
    Long,          // 32 bits; a SHORT in the file
    Offset,        // 32 bits, read-only
    Quad,          // 4 bytes as the file has them
    Pair,          // two 16-bit numbers
    Ratio,         // two 32-bit numbers
    Place,         // three ratios: degrees, minutes, seconds
    Date,          // 20 bytes of text
    Text,          // with its terminator
    PrefixedText,  // a text that has its character code in front of it in the file
    Shorts,        // any number of 16-bit numbers
    Bytes,
};

// When a value goes into a file.
enum class When : uint8_t {
    Never,
    Always,
    NotZero,  // for ratios: the denominator
    Set,      // not zero, or marked as present
    Present,
    HasData,  // even an empty text
    NotEmpty,
};

enum Type : uint16_t {
    kByte = 1,
    kAscii = 2,
    kShort = 3,
    kLong = 4,
    kRational = 5,
    kUndefined = 7,
    kSignedRational = 10,
};

struct Tag {
    uint32_t field;  // as callers name it
    uint16_t number;
    Ifd ifd;
    Form form;
    uint16_t type;  // in the file
    When when;
    bool read = true;
};

// In the order in which new blocks hold them.
std::span<const Tag> allTags();
inline constexpr int kTagCount = 71;
// -1 for a tag outside the table. The first reads a caller's field, the second a file's entry.
int findField(uint32_t field);
int findTag(Ifd ifd, uint16_t number);
// The bytes that callers exchange; 0 for texts and other values of any length.
uint32_t fixedSize(Form form);

inline constexpr uint16_t kTagImageWidth = 0x0100;
inline constexpr uint16_t kTagImageLength = 0x0101;
inline constexpr uint16_t kTagCompression = 0x0103;
inline constexpr uint16_t kTagStrips = 0x0111;
inline constexpr uint16_t kTagOrientation = 0x0112;
inline constexpr uint16_t kTagStripSizes = 0x0117;
inline constexpr uint16_t kTagXResolution = 0x011A;
inline constexpr uint16_t kTagYResolution = 0x011B;
inline constexpr uint16_t kTagResolutionUnit = 0x0128;
inline constexpr uint16_t kTagThumbnail = 0x0201;
inline constexpr uint16_t kTagThumbnailLength = 0x0202;
inline constexpr uint16_t kTagExifIfd = 0x8769;
inline constexpr uint16_t kTagGpsIfd = 0x8825;
inline constexpr uint16_t kTagInteropIfd = 0xA005;
inline constexpr uint16_t kTagMakerNote = 0x927C;
inline constexpr uint16_t kTagPixelWidth = 0xA002;
inline constexpr uint16_t kTagPixelHeight = 0xA003;
inline constexpr uint16_t kTagGpsVersion = 0x0000;

}  // namespace exif
