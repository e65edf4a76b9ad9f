/*
 * Damages or rearranges fixture files and checks how the decoder takes it: refused with a certain
 * result, decoded to the same picture, or decoded to one of which a known part survives. find()
 * locates a segment by walking the lengths, insert() and remove() edit the bytes, and decodeFile()
 * gives planes to compare. Offsets added to find() count from the marker's 0xFF, so +4 is the
 * first byte of a segment's contents.
 */
#include <algorithm>
#include <cstring>
#include <functional>

#include "testing/fixture.h"
#include "testing/jpeg_photo.h"

// Files that break the rules, or keep them in unusual ways.

namespace {

using File = std::vector<uint8_t>;

// Where the first, second... segment of a kind begins.
size_t find(const File& file, uint8_t marker, int nth = 0) {
    size_t at = 2;
    // nth only falls on a matching marker, so find(f, 0xDA, 1) names the second scan. The length
    // counts its own two bytes but not the marker, hence the 2; the inner loop then passes over
    // scan data with its stuffed zeros and restart markers.
    while (at + 3 < file.size() && (file[at + 1] != marker || nth-- > 0)) {
        at += 2 + (file[at + 2] << 8 | file[at + 3]);
        while (at + 1 < file.size() && (file[at] != 0xFF || file[at + 1] == 0 || (file[at + 1] & 0xF8) == 0xD0)) ++at;
    }
    EXPECT_LT(at + 3, file.size()) << "no marker " << std::hex << int{marker};
    return at;
}

void insert(File& file, size_t at, std::initializer_list<int> bytes) {
    file.insert(file.begin() + at, bytes.begin(), bytes.end());
}

void remove(File& file, uint8_t marker) {
    const size_t at = find(file, marker);
    file.erase(file.begin() + at, file.begin() + at + 2 + (file[at + 2] << 8 | file[at + 3]));
}

JpegPlanes decodeFile(const File& file) {
    JpegPhoto photo(file);
    EXPECT_EQ(photo.result, kJpgOk);
    return photo.result == kJpgOk ? decodeWhole(photo) : JpegPlanes(0, 0);
}

TEST(JpegFiles, RefusesWhatItCannotRead) {
    const struct {
        const char* why;
        const char* name;
        std::function<void(File&)> spoil;
        JpgResult expected;
    } cases[] = {
        {"no photo", "420", [](File& f) { std::fill(f.begin(), f.end(), 0); }, kJpgBadData},
        {"empty", "420", [](File& f) { f.clear(); }, kJpgBadData},
        {"a second start", "420",
         [](File& f) {
             insert(f, 2, {0xFF, 0xD8});
         },
         kJpgBadData},
        {"a sampling factor of 0", "420", [](File& f) { f[find(f, 0xC0) + 11] = 0x20; }, kJpgBadData},
        {"no width", "420", [](File& f) { f[find(f, 0xC0) + 8] = 0; }, kJpgBadData},
        {"12 bits", "420", [](File& f) { f[find(f, 0xC0) + 4] = 12; }, kJpgBadData},
        {"lossless", "420", [](File& f) { f[find(f, 0xC0) + 1] = 0xC3; }, kJpgUnsupported},
        {"chroma finer than brightness", "420",
         [](File& f) { f[find(f, 0xC0) + 11] = 0x11, f[find(f, 0xC0) + 14] = 0x22; }, kJpgUnsupported},
        {"no quantisation tables", "420", [](File& f) { remove(f, 0xDB), remove(f, 0xDB); }, kJpgBadData},
        {"a quantisation table is missing", "420", [](File& f) { f[find(f, 0xC0) + 12] = 3; }, kJpgBadData},
        {"a quantisation table that is too short", "420", [](File& f) { --f[find(f, 0xDB) + 3]; }, kJpgBadData},
        {"no Huffman tables", "420",
         [](File& f) {
             for (int i = 0; i < 4; ++i) remove(f, 0xC4);
         },
         kJpgBadData},
        {"a code of 1-bits only", "420",
         [](File& f) {
             // Two codes of 1 bit are 0 and 1, so the second is all ones. The contents start at +4
             // with class and id, so +5, +7 and +8 count the codes of 1, 3 and 4 bits. The result
             // is that of checkHuffmanSpec(), which readHuffmanTables() passes on, hence not
             // kJpgBadData.
             f[find(f, 0xC4) + 5] = 2;
             f[find(f, 0xC4) + 7] = 0;
             f[find(f, 0xC4) + 8] = 4;
         },
         kJpgBadArgument},
        {"a table that no baseline file has", "420", [](File& f) { f[find(f, 0xDA) + 6] = 0x22; }, kJpgBadData},
        {"a component twice in one scan", "420", [](File& f) { f[find(f, 0xDA) + 7] = 1; }, kJpgBadData},
        {"an unknown component", "420", [](File& f) { f[find(f, 0xDA) + 7] = 9; }, kJpgBadData},
        {"a scan of 5 components", "420", [](File& f) { f[find(f, 0xDA) + 4] = 5; }, kJpgBadData},
        {"DC and AC in one progressive scan", "420_progressive", [](File& f) { f[find(f, 0xDA) + 12] = 5; },
         kJpgBadData},
    };
    for (const auto& c : cases) {
        File file = readFixture(std::string(c.name) + ".jpg");
        c.spoil(file);
        JpegPhoto photo(file);
        EXPECT_EQ(photo.result, c.expected) << c.why;
        EXPECT_EQ(photo.decoder, nullptr) << c.why;
    }
}

TEST(JpegFiles, HarmlessOdditiesChangeNothing) {
    const struct {
        const char* why;
        const char* name;
        std::function<void(File&)> change;
    } cases[] = {
        {"bytes before the start", "420",
         [](File& f) {
             // The 0xDB in front of the start would be read as a table if the search for 0xD8
             // acted on other markers.
             insert(f, 0, {1, 2, 0xFF, 0xDB, 0xFF, 0, 7});
         }},
        {"a restart marker between segments", "420",
         [](File& f) {
             insert(f, 2, {0xFF, 0xD3});
         }},
        {"an empty comment", "420",
         [](File& f) {
             insert(f, 2, {0xFF, 0xFE, 0, 0});
         }},
        {"fill bytes before a marker", "420",
         [](File& f) {
             insert(f, 2, {0xFF, 0xFF, 0xFF});
         }},
        {"a baseline scan that claims to hold no detail", "420", [](File& f) { f[find(f, 0xDA) + 12] = 0; }},
        {"a baseline scan that claims too much", "420", [](File& f) { f[find(f, 0xDA) + 12] = 255; }},
        {"no end", "420", [](File& f) { f.erase(f.end() - 2, f.end()); }},
        {"no end, several scans", "420_progressive", [](File& f) { f.erase(f.end() - 2, f.end()); }},
        {"rubbish behind the end", "420",
         [](File& f) {
             // 0xC3 is refused where it is met as a header, so this shows that reading ends before
             // it.
             insert(f, f.size(), {0xFF, 0xC3, 0, 0, 1});
         }},
        {"a height that was known already, and less", "scan_per_component",
         [](File& f) {
             // 200 lines are more than the frame header gave, and readSegment() only takes a lower
             // height.
             insert(f, find(f, 0xDA, 1), {0xFF, 0xDC, 0, 4, 0, 200});
         }},
    };
    for (const auto& c : cases) {
        File file = readFixture(std::string(c.name) + ".jpg");
        const JpegPlanes expected = decodeFile(file);
        c.change(file);
        EXPECT_TRUE(decodeFile(file) == expected) << c.why;
    }
}

TEST(JpegFiles, ALineCountBehindTheFirstScanLowersTheHeight) {
    File file = readFixture("scan_per_component.jpg");
    const JpegPlanes whole = decodeFile(file);
    insert(file, find(file, 0xDA, 1), {0xFF, 0xDC, 0, 4, 0, 100});
    JpegPhoto photo(file);
    EXPECT_EQ(photo.get<JpgSize>(kJpgDecSize), (JpgSize{200, 100}));
    const JpegPlanes lower = decodeWhole(photo);
    EXPECT_EQ(std::memcmp(lower.pointers[0], whole.pointers[0], 100 * 200), 0);
    EXPECT_EQ(lower.at(0, 0, 100), 1) << "nothing lands below it";
}

// Scans list components in an order of their own.
TEST(JpegFiles, BlocksFindTheirComponent) {
    for (const std::string name : {"444", "444_progressive"}) {
        File file = readFixture(name + ".jpg");
        const JpegPlanes before = decodeFile(file);
        // Component entries start 10 bytes into the frame segment and take 3 bytes each. Turning
        // them by one entry makes the order 2, 3, 1 while the scans still go by id, so plane i now
        // shows what plane i + 1 did.
        const size_t components = find(file, name == "444" ? 0xC0 : 0xC2) + 10;
        std::rotate(file.begin() + components, file.begin() + components + 3, file.begin() + components + 9);
        const JpegPlanes after = decodeFile(file);
        for (int i = 0; i < 3; ++i) EXPECT_EQ(after.samples[i], before.samples[(i + 1) % 3]) << name;
    }
}

TEST(JpegFiles, AThirdPlaneThatIsMissingIsGrey) {
    File scans = readFixture("scan_per_component.jpg");
    const size_t frame = find(scans, 0xC0);
    // Turns a frame of three components into one of two: the length shrinks by one entry, the
    // count becomes 2 and the third entry, at 10 + 2 * 3 = 16, goes. The file is then cut before
    // the third scan, which would name an unknown component.
    scans[frame + 3] -= 3;
    scans[frame + 9] = 2;
    scans.erase(scans.begin() + frame + 16, scans.begin() + frame + 19);
    scans.resize(find(scans, 0xDA, 2));
    for (const File& file : {readFixture("two_components.jpg"), scans}) {
        const JpegPlanes planes = decodeFile(file);
        EXPECT_NE(planes.at(1, 0, 0), 1);
        // The loops go one past the 100 x 75 chroma samples, to see that grey fills the plane and
        // nothing beyond it.
        for (int y = 0; y < 76; ++y)
            for (int x = 0; x < 101; ++x) ASSERT_EQ(planes.at(2, x, y), x < 100 && y < 75 ? 128 : 1);
    }
}

// 4:2:0, 13 MCUs in a row, 5 in an interval.
TEST(JpegFiles, LostAndDoubledIntervalsCostOnlyThemselves) {
    const File file = readFixture("restarts.jpg");
    const JpegPlanes whole = decodeFile(file);
    std::vector<size_t> markers;
    for (size_t at = find(file, 0xDA) + 14; at + 1 < file.size(); ++at)
        if (file[at] == 0xFF && (file[at + 1] & 0xF8) == 0xD0) markers.push_back(at);
    ASSERT_GT(markers.size(), 12u);

    const auto linesBelow = [&](const JpegPlanes& planes, int top) {
        return std::equal(planes.samples[0].begin() + top * planes.pitches[0], planes.samples[0].end(),
                          whole.samples[0].begin() + top * whole.pitches[0]);
    };
    File lost = file;
    // markers[3] ends the fourth interval, so what goes is the fifth, MCUs 20 to 24. With 13 in a
    // row these are columns 7 to 11 of the second row; lines from 32 on must not change.
    lost.erase(lost.begin() + markers[3], lost.begin() + markers[4]);
    const JpegPlanes withoutOne = decodeFile(lost);
    EXPECT_FALSE(withoutOne == whole);
    EXPECT_EQ(withoutOne.at(0, 16 * (20 - 13), 16), 128) << "the lost interval is grey";
    EXPECT_TRUE(linesBelow(withoutOne, 32));

    File doubled = file;
    // The same marker number and data come twice in a row; the copy has to be recognised and
    // dropped.
    doubled.insert(doubled.begin() + markers[4], file.begin() + markers[3], file.begin() + markers[4]);
    EXPECT_TRUE(decodeFile(doubled) == whole);
}

TEST(JpegFiles, CutOffPhotosStillShowWhatIsThere) {
    for (const std::string name : {"420", "420_progressive", "scan_per_component", "restarts", "gray"}) {
        const File file = readFixture(name + ".jpg");
        const JpegPlanes whole = decodeFile(file);
        for (size_t size = find(file, 0xDA) + 14; size < file.size(); size += 97) {
            const JpegPlanes part = decodeFile(File(file.begin(), file.begin() + size));
            if (name != "420" && name != "gray") continue;
            // The last sample is coded at the very end: with 8 bytes or more missing it is still
            // grey, with fewer it must be right.
            const bool complete = size + 8 > file.size();
            EXPECT_EQ(part.at(0, 199, 149), complete ? whole.at(0, 199, 149) : 128) << name << " of " << size;
        }
    }
}

// One photo that went round holds a second picture, and only the second one's data is good.
TEST(JpegFiles, TheKnownBrokenPhotoIsReadWhereItsDataIs) {
    File good = readFixture("420.jpg");
    const size_t frame = find(good, 0xC0), data = find(good, 0xDA) + 14;
    // Low bytes of height and width: 121 x 47. broken has the same headers, then filling with a
    // start marker inside up to byte 3281, and from there the same 5088 - 3281 = 1807 bytes of
    // data as good.
    good[frame + 6] = 47;
    good[frame + 8] = 121;
    good.resize(data + 5088 - 3281);
    File broken(good.begin(), good.begin() + data);
    broken.resize(3281, 0x55);
    broken[2634] = 0xFF;
    broken[2635] = 0xD8;
    broken.insert(broken.end(), good.begin() + data, good.end());
    ASSERT_EQ(broken.size(), 5088u);
    EXPECT_TRUE(decodeFile(broken) == decodeFile(good));
}

TEST(JpegFiles, TooManyScansAreRefused) {
    File file = readFixture("420_progressive.jpg");
    // checkProgression() accepts this scan: coefficient 0 only, refined from bit 1 to bit 0. So it
    // is the number of scans, 500 on top of those already there, that exceeds kMaxScans.
    const File refinement = {0xFF, 0xDA, 0, 12, 3, 1, 0, 2, 0x10, 3, 0x10, 0, 0, 0x10, 0x55};
    for (int i = 0; i < 500; ++i) file.insert(file.end() - 2, refinement.begin(), refinement.end());
    EXPECT_EQ(JpegPhoto(file).result, kJpgUnsupported);
}

}  // namespace
