/*
 * Checks that strips encoded one by one and attached to each other give the same bytes as one
 * encoding of the whole picture, and that a refused attachment leaves the first file as it was.
 * Picture1000 encodes the strips from a decoded photo; the buffer to attach to begins with the
 * first file, whose length goes in through a pointer and comes back as that of the result.
 * joined() calls the wrapper that answers library results, while the tests of refusals and damage
 * call the codec's own function.
 */
#include "imagelib/jpeg/encoder/strips.h"

#include "imagelib/components/file_type.h"
#include "platform/bytes.h"
#include "testing/fixture.h"
#include "testing/jpeg_file.h"
#include "testing/mutate.h"

namespace {

using File = std::vector<uint8_t>;

struct Form {
    const char* name;
    JpgEncColourFormat format;
};
constexpr Form kForms[] = {{"420", kJpgEncPlanar420}, {"444", kJpgEncPlanar444}, {"gray", kJpgEncGrey}};

// The lines of a photo, over and over.
class Picture1000 {
public:
    explicit Picture1000(const Form& form) : m_format(form.format) {
        JpegPhoto photo(readFixture(std::string(form.name) + "_aligned.jpg"));
        m_planes = decodeWhole(photo);
    }

    // A height other than that of the lines is for the first strip, whose header counts for all.
    File encode(int32_t top, int32_t lines, int32_t height, bool joinable) {
        JpegFile file(192, height, m_format);
        file.set(kJpgEncQuality, 95);
        file.set(kJpgEncKeepStripState, uint32_t{joinable});
        for (int32_t y = top; y < top + lines; y += 16)
            EXPECT_EQ(file.write(m_planes, y % 144, std::min(16, top + lines - y)), kJpgOk);
        return file.finish();
    }

private:
    const JpgEncColourFormat m_format;
    JpegPlanes m_planes{0, 0};
};

File joined(const File& first, const File& second, bool joinable) {
    File file = first;
    file.resize(first.size() + second.size());
    auto size = static_cast<uint32_t>(first.size());
    EXPECT_EQ(MdUtilsJpgEncoderAttachStream(file.data(), &size, joinable, second.data(),
                                            static_cast<uint32_t>(second.size()), static_cast<uint32_t>(file.size())),
              kOk);
    // The buffer had room for both files in full; this cuts it to the size that came back.
    file.resize(size);
    return file;
}

// The strips have 336, 336 and 328 lines, 1000 together. The first two end on a multiple of 16,
// thus on a whole MCU row, and the first announces the full height. The last join asks for no
// strip state, to match the file it is compared with.
TEST(JpegStrips, JoinedInAChainTheyAreOneFile) {
    for (const Form& form : kForms) {
        Picture1000 picture(form);
        File file = picture.encode(0, 336, 1000, true);
        file = joined(file, picture.encode(336, 336, 336, true), true);
        file = joined(file, picture.encode(672, 328, 328, true), false);
        EXPECT_TRUE(file == picture.encode(0, 1000, 1000, false)) << form.name;
    }
}

TEST(JpegStrips, AFileTooLargeForItsBufferStaysAsItWas) {
    Picture1000 picture(kForms[0]);
    const File first = picture.encode(0, 96, 192, true), second = picture.encode(96, 96, 96, true);
    const File whole = joined(first, second, true);
    for (const size_t capacity : {first.size(), whole.size() - 1, whole.size()}) {
        File file = first;
        // The buffer is larger than each capacity passed on, so comparing it with its earlier
        // content also shows a write behind that limit.
        file.resize(whole.size() + 100, 0xAA);
        const File before = file;
        auto size = static_cast<uint32_t>(first.size());
        const JpgResult result =
            zjlJpgEncoderAttachStream(file.data(), &size, 1, second.data(), static_cast<uint32_t>(second.size()),
                                      static_cast<uint32_t>(capacity));
        if (capacity == whole.size()) {
            EXPECT_EQ(result, kJpgOk);
            EXPECT_EQ(size, whole.size());
            EXPECT_TRUE(std::equal(whole.begin(), whole.end(), file.begin()));
        } else {
            EXPECT_EQ(result, kJpgNoMemory) << capacity;
            EXPECT_EQ(size, first.size());
            EXPECT_TRUE(file == before);
        }
    }
}

TEST(JpegStrips, OnlyStripsOfOnePictureAreJoined) {
    Picture1000 picture(kForms[0]), other(kForms[1]);
    const File good = picture.encode(0, 96, 96, true);
    const auto spoiled = [&](size_t fromEnd, uint32_t value) {
        File file = good;
        storeLittle32(&file[file.size() - fromEnd], value);
        return file;
    };
    // The length of the state of a 4:2:0 file: 32 bytes of fixed fields, six blocks of 128 bytes
    // and the repeated size, 804 in all. Counted from the end, kState - 24 is thus the field at
    // offset 24, the place behind the first MCU.
    constexpr uint32_t kState = 32 + 6 * 128 + 4;
    const struct {
        const char* why;
        File second;
    } cases[] = {
        {"no strip", picture.encode(0, 96, 96, false)},
        {"another layout", other.encode(0, 96, 96, true)},
        {"cut off", File(good.begin(), good.end() - 1)},
        {"nearly empty", File(5)},
        {"a size beyond the file", spoiled(4, 0xFFFFFFFF)},
        {"another count of blocks", spoiled(kState - 4, 5)},
        {"an unfinished first MCU", spoiled(kState - 8, 1)},
        {"a first MCU behind the end", spoiled(kState - 24, 0x7FFFFFFF)},
        {"an end behind the data", spoiled(kState - 28, 0x7FFFFFFF)},
    };
    for (const auto& c : cases) {
        File file = good;
        file.resize(good.size() * 2);
        auto size = static_cast<uint32_t>(good.size());
        EXPECT_EQ(zjlJpgEncoderAttachStream(file.data(), &size, 1, c.second.data(),
                                            static_cast<uint32_t>(c.second.size()), static_cast<uint32_t>(file.size())),
                  kJpgBadData)
            << c.why;
        EXPECT_EQ(size, good.size());
        EXPECT_TRUE(std::equal(good.begin(), good.end(), file.begin())) << c.why;
    }
}

TEST(JpegStrips, DamagedOnesDoNoHarm) {
    Picture1000 picture(kForms[0]);
    const File good = picture.encode(0, 48, 48, true);
    const auto length = static_cast<uint32_t>(good.size());
    // Each damaged file is attached to the good one, then takes the good one behind itself. The
    // results are ignored, as a mutation may leave a file that still joins; the size must stay
    // within the buffer either way.
    forEachMutation({good}, 500, [&](File& bytes) {
        const auto size = static_cast<uint32_t>(bytes.size());
        File file = good;
        file.resize(2 * good.size() + bytes.size());
        const auto room = static_cast<uint32_t>(file.size());
        uint32_t first = length;
        zjlJpgEncoderAttachStream(file.data(), &first, 1, bytes.data(), size, room);
        EXPECT_LE(first, room);
        bytes.resize(room);
        first = size;
        zjlJpgEncoderAttachStream(bytes.data(), &first, 1, good.data(), length, room);
        EXPECT_LE(first, room);
    });
}

}  // namespace
