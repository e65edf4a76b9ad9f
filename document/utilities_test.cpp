/*
 * Checks the document's small helpers: fitting sizes, bitmap views, text conversion, blanks, and
 * what is read from picture files. The tables carry a reason or file name for each case, which is
 * shown when a check fails. The picture test writes its own photos into a TestFolder first.
 */
#include "document/utilities.h"

#include "platform/text.h"
#include "testing/photo_file.h"

using namespace ProjectEngine;

// For 4000 x 3000 in 600 x 600 the width decides, and (3000 * 600 + 2000) / 4000 gives 450.
TEST(Utilities, FitsASizeIntoABox) {
    constexpr struct {
        const char* why;
        __tag_size source, box, fitted;
    } kCases[] = {
        {"wider than the box", {4000, 3000}, {600, 600}, {600, 450}},
        {"higher than the box", {3000, 4000}, {600, 600}, {450, 600}},
        {"rounded, not cut", {3, 2}, {100, 100}, {100, 67}},
        {"a line stays one pixel wide", {1, 10000}, {600, 600}, {1, 600}},
        {"products beyond 32 bits", {60000, 30000}, {100000, 100000}, {100000, 50000}},
        {"nothing to divide by", {0, 0}, {600, 600}, {1, 1}},
    };
    for (const auto& c : kCases) {
        __tag_size fitted{};
        UtilGetFitinSize(c.source.cx, c.source.cy, c.box.cx, c.box.cy, &fitted.cx, &fitted.cy);
        EXPECT_EQ(fitted, c.fitted) << c.why;
    }
}

TEST(Utilities, AViewShowsThePixelsOfItsSource) {
    Picture picture = noisePicture(10, 8, 1);
    const MBITMAP source = bitmapOf(picture);
    MBITMAP view{};
    ASSERT_EQ(UtilBitmapOffset(&source, 6, 3, 7, 2, &view), kOk);
    // From (7, 2) in a picture of 10 x 8, the 6 columns asked for are cut to 3; the 3 rows fit.
    EXPECT_EQ(sizeOf(view), (__tag_size{3, 3}));
    // Row 2 of the view is row 2 + 2 = 4 of the source, in the same memory.
    EXPECT_EQ(view.plane[0] + 2 * view.pitch[0], picture.at(7, 4));
    EXPECT_EQ(UtilBitmapOffset(&source, 1, 1, 10, 0, &view), kBadArgument);
    // A view wider than the whole source is refused, while one that merely runs over the edge is
    // cut.
    EXPECT_EQ(UtilBitmapOffset(&source, 11, 1, 0, 0, &view), kBadArgument);
}

TEST(Utilities, ConvertsTextsAndFindsBlanks) {
    // The second character is a surrogate pair in UTF-16 and four bytes in UTF-8, so the way there
    // and back tests more than single units.
    char* narrow = UtilStrUnicode2Platform(u"\u00fc\U0001F600");
    char16_t* wide = UtilStrPlatform2Unicode(narrow);
    EXPECT_STREQ(narrow, "\xc3\xbc\xf0\x9f\x98\x80");
    EXPECT_TRUE(ViewOf(wide) == u"\u00fc\U0001F600");
    UtilStrFree(narrow);
    UtilStrFree(wide);
    EXPECT_EQ(UtilStrUnicode2Utf8(nullptr), nullptr);

    EXPECT_TRUE(UtilStrIsAllWhitespace(nullptr));
    EXPECT_TRUE(UtilStrIsAllWhitespace(u" \t\n\f\r"));
    // The vertical tab is not among the blanks.
    EXPECT_FALSE(UtilStrIsAllWhitespace(u"\v"));
    EXPECT_TRUE(ViewOf(UtilStrOffsetToFirstNoneWhiteSpace(u"\r\n a ")) == u"a ");
}

TEST(Utilities, ReadsSizeAndOrientationOfAPicture) {
    constexpr struct {
        const char* name;
        int orientation;
        Result result;
        int32_t rotation;
        FlipMode flip;
    } kCases[] = {
        {"none.jpg", 0, kOk, 0, kFlipNone},      {"3.jpg", 3, kOk, 180, kFlipNone}, {"4.jpg", 4, kOk, 0, kFlipVertical},
        {"5.jpg", 5, kOk, 90, kFlipHorizontal},  {"6.jpg", 6, kOk, 90, kFlipNone},  {"8.jpg", 8, kOk, 270, kFlipNone},
        {"wrong.jpg", 9, kFailed, 0, kFlipNone}, {"a.png", 0, kOk, 0, kFlipNone},
    };
    const TestFolder folder;
    for (const auto& c : kCases) {
        SCOPED_TRACE(c.name);
        const std::string path = folder / c.name;
        writePhoto(path, plainPicture(24, 16, kRed), c.orientation);
        __tag_size size{};
        EXPECT_EQ(UtilGetImgInfo(path.c_str(), nullptr, &size.cx, &size.cy, nullptr), kOk);
        // The size is the stored one: it stays 24 x 16 even where the orientation turns the
        // picture by 90 degrees.
        EXPECT_EQ(size, (__tag_size{24, 16}));
        uint32_t orientation = 99;
        EXPECT_EQ(UtilGetExifOrientationInfo(path.c_str(), &orientation), kOk);
        // The raw value comes back unchecked, so 9 is fine here; just the conversion to rotation
        // and flip below fails for it, and still sets both to neutral values.
        EXPECT_EQ(orientation, static_cast<uint32_t>(c.orientation));
        // These starting values differ from the neutral answer, 0 and kFlipNone, so a call that
        // writes nothing is noticed.
        int32_t rotation = -1;
        FlipMode flip = kFlipVertical;
        EXPECT_EQ(UtilGetExifRotFlipInfo(toUtf16(path).c_str(), &rotation, &flip), c.result);
        EXPECT_EQ(rotation, c.rotation);
        EXPECT_EQ(flip, c.flip);
    }
    // With no outputs asked for, a missing file is still reported.
    EXPECT_EQ(UtilGetImgInfo((folder / "missing.jpg").c_str(), nullptr, nullptr, nullptr, nullptr), kOpenFailed);
}
