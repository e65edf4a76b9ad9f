/*
 * Holds one row for each known tag and finds rows by a caller's field or by a file's directory and
 * number. The row's index ties things together: both lookups return it, and TiffEditor::apply()
 * uses one index for the row in allTags() and for the value in a Record. The table is constant, so
 * the functions need no order of calls. fixedSize() doesn't look at the rows and answers from the
 * form alone.
 */
#include "imagelib/exif/tags.h"

#include <iterator>

#include "imagelib/exif/exif.h"

namespace exif {

namespace {

// The first two columns agree except in the Interop rows: their numbers 1 and 2 are already the
// fields of Gps rows, so callers name them by constants of their own. TiffEditor::apply() passes
// over rows with When::Never, so a change to a pointer such as 0x8769 in a Record isn't written
// from there; the editor sets that one itself when a directory moves.
constexpr Tag kTags[] = {
    {0x0100, 0x0100, Ifd::Main, Form::Short, kShort, When::NotZero},
    {0x0101, 0x0101, Ifd::Main, Form::Short, kShort, When::NotZero},
    {0x010F, 0x010F, Ifd::Main, Form::Text, kAscii, When::NotEmpty},
    {0x0110, 0x0110, Ifd::Main, Form::Text, kAscii, When::NotEmpty},
    {0x0112, 0x0112, Ifd::Main, Form::Short, kShort, When::NotZero},
    {0x011A, 0x011A, Ifd::Main, Form::Ratio, kRational, When::NotZero},
    {0x011B, 0x011B, Ifd::Main, Form::Ratio, kRational, When::NotZero},
    {0x0128, 0x0128, Ifd::Main, Form::Long, kShort, When::NotZero},
    {0x0131, 0x0131, Ifd::Main, Form::Text, kAscii, When::NotEmpty},
    {0x010E, 0x010E, Ifd::Main, Form::Text, kAscii, When::HasData},
    {0x0132, 0x0132, Ifd::Main, Form::Date, kAscii, When::NotZero},
    {0x0213, 0x0213, Ifd::Main, Form::Short, kShort, When::NotZero},
    {0x8298, 0x8298, Ifd::Main, Form::Text, kAscii, When::HasData},
    {0x8769, 0x8769, Ifd::Main, Form::Offset, kLong, When::Never},
    {0x0201, 0x0201, Ifd::Thumbnail, Form::Offset, kLong, When::Never},
    {0x0202, 0x0202, Ifd::Thumbnail, Form::Offset, kLong, When::Never},
    {0x829A, 0x829A, Ifd::Exif, Form::Ratio, kRational, When::NotZero},
    {0x829D, 0x829D, Ifd::Exif, Form::Ratio, kRational, When::NotZero},
    {0x8827, 0x8827, Ifd::Exif, Form::Shorts, kShort, When::HasData},
    {0x9000, 0x9000, Ifd::Exif, Form::Quad, kUndefined, When::NotZero},
    {0x9003, 0x9003, Ifd::Exif, Form::Date, kAscii, When::NotZero},
    {0x9004, 0x9004, Ifd::Exif, Form::Date, kAscii, When::NotZero},
    {0x9101, 0x9101, Ifd::Exif, Form::Quad, kUndefined, When::Always},
    {0x9102, 0x9102, Ifd::Exif, Form::Ratio, kRational, When::NotZero},
    {0x9201, 0x9201, Ifd::Exif, Form::Ratio, kSignedRational, When::NotZero},
    {0x9202, 0x9202, Ifd::Exif, Form::Ratio, kRational, When::NotZero},
    {0x9203, 0x9203, Ifd::Exif, Form::Ratio, kSignedRational, When::NotZero},
    {0x9204, 0x9204, Ifd::Exif, Form::Ratio, kSignedRational, When::NotZero},
    {0x9205, 0x9205, Ifd::Exif, Form::Ratio, kRational, When::NotZero},
    {0x9206, 0x9206, Ifd::Exif, Form::Ratio, kRational, When::NotZero},
    {0xA214, 0xA214, Ifd::Exif, Form::Pair, kShort, When::NotZero},
    {0xA20B, 0xA20B, Ifd::Exif, Form::Ratio, kRational, When::NotZero},
    {0x9207, 0x9207, Ifd::Exif, Form::Long, kShort, When::NotZero},
    {0x9208, 0x9208, Ifd::Exif, Form::Short, kShort, When::Set},
    {0xA300, 0xA300, Ifd::Exif, Form::Byte, kUndefined, When::NotZero},
    {0xA301, 0xA301, Ifd::Exif, Form::Byte, kUndefined, When::NotZero},
    {0x9209, 0x9209, Ifd::Exif, Form::Short, kShort, When::Set},
    {0xA215, 0xA215, Ifd::Exif, Form::Ratio, kRational, When::NotZero},
    {0x920A, 0x920A, Ifd::Exif, Form::Ratio, kRational, When::NotZero},
    {0x927C, 0x927C, Ifd::Exif, Form::Bytes, kUndefined, When::HasData},
    {0x9286, 0x9286, Ifd::Exif, Form::PrefixedText, kUndefined, When::HasData},
    {0xA000, 0xA000, Ifd::Exif, Form::Quad, kUndefined, When::NotZero},
    {0x8822, 0x8822, Ifd::Exif, Form::Short, kShort, When::NotZero},
    {0xA001, 0xA001, Ifd::Exif, Form::Short, kShort, When::NotZero},
    {0xA217, 0xA217, Ifd::Exif, Form::Short, kShort, When::NotZero},
    {0xA002, 0xA002, Ifd::Exif, Form::Short, kShort, When::NotZero},
    {0xA003, 0xA003, Ifd::Exif, Form::Short, kShort, When::NotZero},
    {0xA403, 0xA403, Ifd::Exif, Form::Short, kShort, When::Set},
    {0xA404, 0xA404, Ifd::Exif, Form::Ratio, kRational, When::Set},
    {0xA408, 0xA408, Ifd::Exif, Form::Short, kShort, When::Set},
    {0xA409, 0xA409, Ifd::Exif, Form::Short, kShort, When::Set},
    {0xA40A, 0xA40A, Ifd::Exif, Form::Short, kShort, When::Set},
    {0xA406, 0xA406, Ifd::Exif, Form::Short, kShort, When::Set},
    {0xA402, 0xA402, Ifd::Exif, Form::Short, kShort, When::Set},
    {0xA401, 0xA401, Ifd::Exif, Form::Short, kShort, When::Set},
    {0xA405, 0xA405, Ifd::Exif, Form::Short, kShort, When::Set},
    {0xA407, 0xA407, Ifd::Exif, Form::Short, kShort, When::Set},
    {0xA005, 0xA005, Ifd::Exif, Form::Offset, kLong, When::Never},
    {0x8828, 0x8828, Ifd::Exif, Form::Text, kAscii, When::Never, false},
    {0xA004, 0xA004, Ifd::Exif, Form::Text, kAscii, When::Never, false},
    {0xA20C, 0xA20C, Ifd::Exif, Form::Text, kAscii, When::Never, false},
    {0x0000, 0x0000, Ifd::Gps, Form::Quad, kByte, When::Present},
    {0x0001, 0x0001, Ifd::Gps, Form::Byte, kAscii, When::Present},
    {0x0002, 0x0002, Ifd::Gps, Form::Place, kRational, When::Present},
    {0x0003, 0x0003, Ifd::Gps, Form::Byte, kAscii, When::Present},
    {0x0004, 0x0004, Ifd::Gps, Form::Place, kRational, When::Present},
    {0x0005, 0x0005, Ifd::Gps, Form::Byte, kByte, When::Present},
    {0x0006, 0x0006, Ifd::Gps, Form::Ratio, kRational, When::Present},
    {0x001C, 0x001C, Ifd::Gps, Form::PrefixedText, kUndefined, When::Present},
    {EXIF_FIELD_INTEROP_INDEX, 0x0001, Ifd::Interop, Form::Text, kAscii, When::NotEmpty},
    {EXIF_FIELD_INTEROP_VERSION, 0x0002, Ifd::Interop, Form::Quad, kUndefined, When::Always},
};
// The loops below run to kTagCount, which the header states separately. With a wrong count they
// would read past the table or miss its last rows.
static_assert(std::size(kTags) == kTagCount);

}  // namespace

// The array lives as long as the program, so the span may be kept. A row put in the middle shifts
// the index of all rows behind it, and the values of a Record have to follow.
std::span<const Tag> allTags() { return kTags; }

// Goes from the front because the rows aren't sorted by number: 0x0131 stands before 0x010E. If
// two rows had the same field, the second would never be found.
int findField(uint32_t field) {
    for (int i = 0; i < kTagCount; ++i)
        if (kTags[i].field == field) return i;
    return -1;
}

// Numbers repeat between directories, so the number alone isn't enough: 0x0001 is one row under
// Ifd::Gps and another under Ifd::Interop.
int findTag(Ifd ifd, uint16_t number) {
    for (int i = 0; i < kTagCount; ++i)
        if (kTags[i].ifd == ifd && kTags[i].number == number) return i;
    return -1;
}

// The size in the file may differ: 0x0128 has Form::Long and so 4 bytes here, but its type there
// is kShort with 2.
uint32_t fixedSize(Form form) {
    switch (form) {
        case Form::Byte:
            return 1;
        case Form::Short:
            return 2;
        case Form::Long:
        case Form::Offset:
        case Form::Quad:
        case Form::Pair:
            return 4;
        case Form::Ratio:
            return 8;
        // The 19 characters of YYYY:MM:DD HH:MM:SS and a terminating zero.
        case Form::Date:
            return 20;
        // Three ratios of 8 bytes.
        case Form::Place:
            return 24;
        // Text, PrefixedText, Shorts and Bytes end up here. For them 0 means that the length
        // depends on the value, not that there is nothing to exchange.
        default:
            return 0;
    }
}

}  // namespace exif
