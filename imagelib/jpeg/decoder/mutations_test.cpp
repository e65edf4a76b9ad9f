/*
 * Decodes mutated JPEG files through the public calls, and expects each read to succeed once the
 * headers were accepted. The first test takes moderate pictures through scanlines, single MCUs,
 * raw coefficients, an index with one flipped bit and a reduced size. The second starts from
 * headers with huge dimensions and reads only the last MCU and the picture at an eighth. A file or
 * an index may be refused, which ends its part without a failure.
 */
#include <algorithm>
#include <memory>

#include "platform/bytes.h"
#include "testing/fixture.h"
#include "testing/guard.h"
#include "testing/jpeg_photo.h"
#include "testing/mutate.h"

namespace {

// Planes that end where the picture does, so that the smallest step beyond shows.
struct TightPlanes {
    // The size is that of the full picture, so the divisor is applied here, and plane 0 ignores
    // the chroma ratio.
    explicit TightPlanes(const JpegPhoto& photo, int32_t divisor = 1) {
        const auto size = photo.get<JpgSize>(kJpgDecSize);
        const auto ratio = photo.get<JpgSize>(kJpgDecChromaRatio);
        for (int i = 0; i < 3; ++i) {
            // Both counts round up: a width of 17 with a ratio of 2 and a divisor of 2 gives (17 +
            // 3) / 4 = 5 samples.
            const int32_t across = (i ? ratio.width : 1) * divisor, down = (i ? ratio.height : 1) * divisor;
            pitches[i] = (size.width + across - 1) / across;
            const int32_t rows = (size.height + down - 1) / down;
            // The pitch equals the width, so the last sample of the last row is also the last byte
            // of the block.
            blocks[i] = std::make_unique<GuardedBlock>(static_cast<size_t>(pitches[i]) * static_cast<size_t>(rows));
            pointers[i] = blocks[i]->data();
        }
    }
    // The set points into this object and must not outlive it.
    JpgPlaneSet set() { return {pointers, pitches}; }

    std::unique_ptr<GuardedBlock> blocks[3];
    uint8_t* pointers[3];
    int32_t pitches[3];
};

// The scale has to be set before the read, and the planes made for the same divisor. 1 << 16 lines
// are more than a JPEG can have, so one call asks for the whole picture.
void readAll(JpegPhoto& photo, uint32_t divisor) {
    ASSERT_EQ(photo.set(kJpgDecScale, divisor), kJpgOk);
    TightPlanes planes(photo, static_cast<int32_t>(divisor));
    int32_t firstLine = 0, lines = 1 << 16;
    EXPECT_EQ(zjlJpgDecoderScanlines(photo.decoder, planes.pointers, planes.pitches, &firstLine, &lines), kJpgOk);
}

void readMcus(JpegPhoto& photo) {
    const auto mcus = photo.get<JpgSize>(kJpgDecMcuCount);
    ASSERT_EQ(photo.set(kJpgDecScale, uint32_t{1}), kJpgOk);
    TightPlanes planes(photo);
    JpgPlaneSet set = planes.set();
    // Goes from the bottom row up, so that each request lies before the last. With 5 MCUs across
    // it starts at column 2 and takes 3; with one it starts at 0 and takes 1.
    for (const int32_t row : {mcus.height - 1, mcus.height / 2, 0}) {
        JpgMcuRequest request{kJpgMcuSamples, mcus.width - mcus.width / 2, mcus.width / 2, row, {&set}};
        EXPECT_EQ(zjlJpgDecoderReadMCUs(photo.decoder, &request), kJpgOk);
    }
    const size_t values = static_cast<size_t>(mcus.width) * photo.get<uint32_t>(kJpgDecMcuBlocks) * 64;
    GuardedBlock coefficients(values * 2);
    uint8_t* plane = coefficients.data();
    // Only one row of MCUs is asked for, so no step to a next row is needed.
    int32_t pitch = 0;
    JpgPlaneSet whole{&plane, &pitch};
    JpgMcuRequest request{kJpgMcuCoefficients, mcus.width, 0, mcus.height / 3, {&whole}};
    EXPECT_EQ(zjlJpgDecoderReadMCUs(photo.decoder, &request), kJpgOk);
}

// An index that belongs to another photo, or to nothing at all.
void loadIndex(JpegPhoto& photo, std::vector<uint8_t> index) {
    // The decoder gets just a pointer and a size, and the vector, taken by value, lives until the
    // reads are over.
    if (photo.set(kJpgDecIndex, JpgIndexInfo{static_cast<uint32_t>(index.size()), index.data()}) == kJpgOk)
        readMcus(photo);
}

// A header that claims the largest picture there can be.
std::vector<uint8_t> enlarged(std::vector<uint8_t> file) {
    // Begins behind the two bytes that open the file and steps from segment to segment. The length
    // counts its own two bytes but not the marker, hence the 2 added. The file must have a
    // baseline or progressive frame header, as nothing else ends the walk.
    size_t at = 2;
    while (file[at + 1] != 0xC0 && file[at + 1] != 0xC2) at += 2 + loadBig16(&file[at + 2]);
    storeBig16(&file[at + 5], 65535);
    storeBig16(&file[at + 7], 65407);
    return file;
}

// Its data goes on with 1-bits, which are no code: blocks that take nothing from it never end.
std::vector<uint8_t> endless(std::vector<uint8_t> file) {
    const uint8_t scan[] = {0xFF, 0xDA};
    // Keeps 40 bytes from the scan marker on and drops the rest, the end marker included.
    file.erase(std::search(file.begin(), file.end(), scan, scan + 2) + 40, file.end());
    // In entropy-coded data 0xFF followed by 0 stands for a plain 0xFF, so these 2000 bytes give
    // 1000 bytes of 1-bits.
    for (int i = 0; i < 2000; ++i) file.push_back(i % 2 ? 0 : 0xFF);
    return file;
}

// Behind all others.
void readLastMcu(JpegPhoto& photo) {
    const auto mcus = photo.get<JpgSize>(kJpgDecMcuCount);
    // Sampling factors go up to 4, so an MCU is at most 32 samples a side and fits.
    JpegPlanes corner(64, 64);
    JpgPlaneSet set = corner.set();
    JpgMcuRequest last{kJpgMcuSamples, 1, mcus.width - 1, mcus.height - 1, {&set}};
    EXPECT_EQ(zjlJpgDecoderReadMCUs(photo.decoder, &last), kJpgOk);
}

TEST(JpegMutations, DamagedFilesDoNoHarm) {
    std::vector<std::vector<uint8_t>> samples;
    for (const std::string name :
         {"420", "422_17x17", "440_progressive", "411_17x17_progressive", "gray_17x17", "rgb_17x17_progressive",
          "restarts", "progressive_restarts", "scan_per_component", "quality_5", "sampling_22_12_12"})
        samples.push_back(readFixture(name + ".jpg"));
    int opened = 0;
    forEachMutation(samples, 1500, [&](std::vector<uint8_t>& bytes) {
        JpegPhoto photo(bytes, 3);
        if (photo.result != kJpgOk) return;
        const auto size = photo.get<JpgSize>(kJpgDecSize);
        // Planes for such a picture would take much memory, so just its last MCU is read, and it
        // does not count as opened.
        if (size.width > 4096 || size.height > 4096) return readLastMcu(photo);
        ++opened;
        readAll(photo, 1);
        readMcus(photo);
        uint32_t done;
        // The result is not looked at, since a damaged file may fail here. Whether there is an
        // index shows in the next call.
        zjlJpgDecoderGetProp(photo.decoder, kJpgDecBuildIndex, &done, sizeof done);
        JpgIndexInfo index = {};
        if (zjlJpgDecoderGetProp(photo.decoder, kJpgDecIndex, &index, sizeof index) == kJpgOk) {
            const auto* first = static_cast<const uint8_t*>(index.data);
            std::vector<uint8_t> stored(first, first + index.size);
            // The file's size picks the byte, so a run can be repeated: 1000 bytes and an index of
            // 300 change byte 100.
            stored[bytes.size() % stored.size()] ^= 0x10;
            JpegPhoto other(bytes);
            loadIndex(other, std::move(stored));
        }
        JpegPhoto small(bytes);
        // Gives 2, 4 or 8: a file of 1000 bytes has the remainder 1, and 1 << 2 is 4.
        readAll(small, 1u << (bytes.size() % 3 + 1));
    });
    // Without this the test would also pass if no file got as far as the reads.
    EXPECT_GT(opened, 0);
}

TEST(JpegMutations, HeadersThatClaimTooMuchCostLittleTime) {
    std::vector<std::vector<uint8_t>> samples;
    for (const std::string name : {"420", "gray", "444", "restarts", "restarts_every_mcu", "420_progressive",
                                   "progressive_restarts", "scan_per_component_restarts"})
        samples.push_back(enlarged(readFixture(name + ".jpg")));
    for (const std::string name : {"444", "gray", "420_progressive", "restarts"})
        samples.push_back(endless(enlarged(readFixture(name + ".jpg"))));
    // Made once: to get so much memory takes the system longer than the decoder may take.
    constexpr size_t kEighth = size_t{65536 / 8} * (65536 / 8);
    // An eighth of 65535 rounds up to 8192, so a plane of 8192 by 8192 holds whatever size a
    // mutated header claims.
    std::vector<uint8_t> room(3 * kEighth, 1);
    forEachMutation(samples, 24, [&](std::vector<uint8_t>& bytes) {
        JpegPhoto photo(bytes, 1), small(bytes);
        if (photo.result != kJpgOk) return;
        readLastMcu(photo);
        ASSERT_EQ(small.set(kJpgDecScale, uint32_t{8}), kJpgOk);
        uint8_t* planes[3] = {room.data(), room.data() + kEighth, room.data() + 2 * kEighth};
        int32_t pitches[3] = {65536 / 8, 65536 / 8, 65536 / 8}, firstLine = 0, lines = 1 << 16;
        EXPECT_EQ(zjlJpgDecoderScanlines(small.decoder, planes, pitches, &firstLine, &lines), kJpgOk);
    });
}

}  // namespace
