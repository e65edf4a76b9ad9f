/*
 * Runs lists of two to four effects through one handle and compares the picture with that of the
 * same effects run one after the other. Chain holds what one run needs: the records, a second
 * picture, a mask and the handle. The function compare builds the expected picture step by step,
 * then lets the whole list copy, change in place and work in bands. The lists are drawn with a
 * fixed seed, so that a failing one comes back in the next run. A last test has lists refused for
 * planar, NV21 and grey pictures.
 */
#include <gtest/gtest.h>

#include "imagelib/effects/test_effects.h"

using namespace effects;

// A list of effects gives what its effects give one after the other.
namespace {

constexpr Size kSize = {61, 150};
constexpr uint32_t kPasteUnderMask = kEffectMergePicture;

// A run of effects, made for a picture that they change in place or copy. The first one may merge a second picture.
class Chain {
public:
    // Needs at least one record, because the first effect decides whether the second picture and
    // the mask are handed over. A refused list is no failure here: it shows in `result`, which
    // callers also use just to ask whether a layout is taken.
    Chain(uint32_t color, std::vector<SampleRecord> records)
        : m_records(std::move(records)),
          m_second(color, kSize.width, kSize.height, 7),
          m_mask(kColorGray8, kSize.width, kSize.height, 8) {
        std::vector<MIPEffect> effects;
        for (SampleRecord& record : m_records) effects.push_back(record.given());
        const MIPEffectList list = {effects.data(), static_cast<uint32_t>(effects.size()), 0};
        const MBITMAP bitmap = {color, kSize.width, kSize.height, {}, {}};
        const bool merges = effects[0].id == kPasteUnderMask;
        handlesMade = 1000;  // as for all others
        result = MIPCreateMerge(&bitmap, &bitmap, merges ? &m_second.bitmap : nullptr,
                                merges ? &m_mask.bitmap : nullptr, &list, &m_handle);
    }
    ~Chain() { MIPDestroy(m_handle); }
    Chain(const Chain&) = delete;
    void operator=(const Chain&) = delete;

    void change(const PaddedBitmap& to, const PaddedBitmap& from) const {
        changeBand(planesAt(to, 0, 0), from, {0, 0, kSize.width, kSize.height});
    }
    // Feeds the picture in bands from top to bottom, and follows which lines come out, since these
    // need not be the lines that went in. With 64 lines the bands are 0 to 64, 64 to 128 and 128
    // to 150.
    void changeInBands(const PaddedBitmap& to, const PaddedBitmap& from, int32_t lines) const {
        int32_t next = 0;
        for (int32_t top = 0; top < kSize.height; top += lines) {
            const int32_t bottom = std::min(top + lines, kSize.height);
            uint32_t most = 0;
            EXPECT_EQ(MIPGetMaxOutLine(m_handle, static_cast<uint32_t>(bottom - top), &most), kOk);
            // Has just the lines that the handle announced for a band of this height, so the
            // announced number must be enough for what MIPMerge writes.
            const PaddedBitmap strip(to.bitmap.colorId, kSize.width, static_cast<int32_t>(most));
            const Rect given = changeBand(planesAt(strip, 0, 0), from, {0, top, kSize.width, bottom});
            EXPECT_LE(given.bottom - given.top, static_cast<int32_t>(most));
            // Output starts at the strip's first line whatever its place in the picture, hence `y
            // - given.top`. One plane is enough, as compare is called with packed colours.
            for (int32_t y = given.top; y < given.bottom; ++y)
                std::memcpy(planesAt(to, 0, y).plane[0], planesAt(strip, 0, y - given.top).plane[0],
                            static_cast<size_t>(to.layout.lineBytes(0, kSize.width)));
            if (given.top == given.bottom) continue;
            // Lines must come out without gaps or repeats: each band goes on where the last one
            // that gave something ended, and after the last band none may be owing.
            EXPECT_EQ(given.top, next);
            next = given.bottom;
        }
        EXPECT_EQ(next, kSize.height);
    }

    Result result;

private:
    Rect changeBand(const MIPPlanes& to, const PaddedBitmap& from, const Rect& band) const {
        // Goes in as the band to read and comes back as the lines that were written. The source,
        // the second picture and the mask all start at the band's top, so that they stay in step.
        MIPMergeRect rect = {band.left, band.top, band.right, band.bottom, 0, 0, 0, 0};
        const MIPPlanes source = planesAt(from, 0, band.top), second = planesAt(m_second, 0, band.top),
                        mask = planesAt(m_mask, 0, band.top);
        EXPECT_EQ(MIPMerge(m_handle, &to, &source, &second, &mask, &rect), kOk);
        return {rect.left, rect.top, rect.right, rect.bottom};
    }

    std::vector<SampleRecord> m_records;
    PaddedBitmap m_second, m_mask;
    MIPHandle m_handle = nullptr;
};

const Effect* effectOf(const SampleRecord& record) { return findEffect(allEffects(), record.effect); }

// `source`, `inPlace` and `expected` start as the same picture. `result` and `banded` start as
// others, so a line that was never written can't pass for a right one.
void compare(uint32_t color, const std::vector<SampleRecord>& records, int32_t lines) {
    const PaddedBitmap source(color, kSize.width, kSize.height), result(color, kSize.width, kSize.height, 2),
        inPlace(color, kSize.width, kSize.height), expected(color, kSize.width, kSize.height);
    // Each round takes the records from `begin` up to `end`. That is one record, but in 16 bits it
    // grows while neighbours are one look-up: of three effects whose first two join, the runs are
    // the first two and then the third.
    for (size_t begin = 0, end; begin < records.size(); begin = end) {
        // Look-ups that became one keep the bits that 16-bit pixels lose between two effects.
        for (end = begin + 1; color == kColorRgb565 && end < records.size() &&
                              areOneLookUp(effectOf(records[end - 1]), effectOf(records[end]));
             ++end) {
        }
        Chain(color, {records.begin() + static_cast<ptrdiff_t>(begin), records.begin() + static_cast<ptrdiff_t>(end)})
            .change(expected, expected);
    }
    // Noise goes on with the next picture, so each run has a handle of its own.
    Chain(color, records).change(result, source);
    EXPECT_TRUE(result == expected);
    Chain(color, records).change(inPlace, inPlace);
    EXPECT_TRUE(inPlace == expected) << "in place";
    // Such effects give another picture when the call covers another band, so there is nothing to
    // compare.
    if (std::ranges::any_of(records, [](const SampleRecord& record) { return effectOf(record)->dependsOnBands; }))
        return;
    const PaddedBitmap banded(color, kSize.width, kSize.height, 3);
    Chain(color, records).changeInBands(banded, source, lines);
    EXPECT_TRUE(banded == expected) << "in bands of " << lines;
}

}  // namespace

TEST(EveryChain, EqualsItsEffectsOneAfterTheOther) {
    const std::vector<SampleRecord> all = sampleRecords(kSize);
    std::mt19937 random(1);
    const auto oneOf = [&](const auto& choices) { return choices[random() % std::size(choices)]; };
    // Tries each sample of the effect alone. The drawing loop below relies on it: an effect
    // without a fitting sample would keep it going forever.
    const auto takes = [&](uint32_t color, uint32_t id) {
        return std::ranges::any_of(all, [&](const SampleRecord& record) {
            return record.effect == id && Chain(color, {record}).result == kOk;
        });
    };
    // These come in every third list: whole pictures in the middle, columns without rows, look-ups between windows.
    const std::vector<std::vector<uint32_t>> special = {
        {kPasteUnderMask, kEffectBlur},
        {kEffectSharpen, kEffectNegative, kEffectPosterize, kEffectBlur},
        {kEffectFocus, kEffectSharpen},
        {kEffectBlur, kEffectFocus},
        {kEffectBlur, kEffectFourColorPoster, kEffectSharpen},
        {kEffectFocus, kEffectKaleidoscope, kEffectBlur}};
    size_t specials = 0;
    for (int i = 0; i < 300; ++i) {
        constexpr uint32_t kColors[] = {kColorRgb565, kColorRgb24, kColorBgra32};
        // Colours change every three lists and special lists every nine, so each special list
        // meets all three colours. List 12, for example, has 12 / 3 % 3 = 1, the 24-bit layout,
        // and 12 / 9 % 6 = 1, the second special list.
        const uint32_t color = kColors[i / 3 % 3];
        std::vector<uint32_t> wanted;
        if (i % 3 == 0) wanted = special[static_cast<size_t>(i) / 9 % special.size()];
        if (!std::ranges::all_of(wanted, [&](uint32_t id) { return takes(color, id); })) wanted.clear();
        specials += !wanted.empty();
        const size_t count = wanted.empty() ? 2 + random() % 3 : wanted.size();
        std::vector<SampleRecord> records;
        std::string names;
        // Draws until the list is full and throws away what doesn't fit. A free list takes a merge
        // only as its first effect, and only the one that Chain has a second picture for; a
        // special list waits for the effect that is next in it.
        while (records.size() < count) {
            const SampleRecord& record = all[random() % all.size()];
            if (wanted.empty() ? effectOf(record)->isMerge && (!records.empty() || record.effect != kPasteUnderMask)
                               : record.effect != wanted[records.size()])
                continue;
            if (Chain(color, {record}).result) continue;
            records.push_back(record);
            // Enough for a space, the eight hex digits of a 32-bit id and the closing zero.
            char name[16];
            std::snprintf(name, sizeof name, " %x", record.effect);
            names += name;
        }
        constexpr int32_t kLines[] = {1, 7, 64, 100};
        SCOPED_TRACE(testing::Message() << "colour " << std::hex << color << ", effects" << names);
        compare(color, records, oneOf(kLines));
    }
    // One list in three may be special, 100 in all, and 66 of these have 24 or 32 bits. More than
    // 70 therefore means that some ran in 16 bits too, and that few fell back to free lists.
    EXPECT_GT(specials, 70u) << "whole pictures need 24 bits";
}

TEST(EveryChain, NeedsPackedColours) {
    // Samples of two effects, so that the list has more than one.
    std::vector<SampleRecord> two;
    for (const SampleRecord& record : sampleRecords(kSize))
        if (record.effect == kEffectSharpen || record.effect == kEffectBlur) two.push_back(record);
    for (const uint32_t color : {kColorYuvPlanar22, kColorNv21, kColorGray8})
        EXPECT_EQ(Chain(color, two).result, kUnsupported);
}
