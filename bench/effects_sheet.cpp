// A sheet of all photo effects, to look at: each sample record's picture in 24 bits, and beside it the one in NV21.
// Exchanged colours and seams show at once.
// bench_effects_sheet [ID...]
// The effects with these hexadecimal ids only. The first pair is the photo itself.

#include <cmath>
#include <cstdio>
#include <cstdlib>

#include "imagelib/bitmap/owned.h"
#include "imagelib/components/manager.h"
#include "imagelib/effects/test_effects.h"

namespace {

constexpr char kSheet[] = ZEL_FIXTURES "/../effects.png";
constexpr int32_t kSide = 200, kLabel = 19;
constexpr uint32_t kNothing = 0;
constexpr uint32_t kFullNv21 = kColorNv21 | kYuvBt601Full;  // what effects take NV21 for

void require(bool holds, const char* what) {
    if (holds) return;
    std::fprintf(stderr, "cannot %s\n", what);
    std::exit(1);
}

void convert(const MBITMAP& from, MBITMAP& to) {
    require(MdBitmapColorConvert(MdUtils_CreateZMCM(), &from, &to) == kOk, "convert a picture");
    MdUtils_DestroyZMCM();
}

MBITMAP partOf(const MBITMAP& sheet, int32_t x, int32_t y) {
    MBITMAP part = sheet;
    part.width = part.height = kSide;
    part.plane[0] += y * sheet.pitch[0] + 3 * x;
    return part;
}

// Digits of 3 x 5 dots, from the top left one on.
void write(const MBITMAP& sheet, int32_t x, int32_t y, uint32_t id) {
    constexpr uint32_t kDigits[] = {0x7B6F, 0x2C97, 0x73E7, 0x73CF, 0x5BC9, 0x79CF, 0x79EF, 0x7249,
                                    0x7BEF, 0x7BCF, 0x2BED, 0x6BAE, 0x3923, 0x6B6E, 0x79A7, 0x79A4};
    constexpr int32_t kDot = 3;
    for (int32_t digit = 0; digit < 4; ++digit)
        for (int32_t down = 0; down < 5 * kDot; ++down)
            for (int32_t right = 0; right < 3 * kDot; ++right) {
                const int32_t dot = down / kDot * 3 + right / kDot;
                if (kDigits[id >> (12 - 4 * digit) & 15] >> (14 - dot) & 1)
                    std::memset(sheet.plane[0] + (y + down) * sheet.pitch[0] + 3 * (x + digit * 4 * kDot + right), 0,
                                3);
            }
}

// False where the effect doesn't take the layout.
bool change(SampleRecord& record, MBITMAP picture) {
    if (picture.colorId == kFullNv21) picture.colorId = kColorNv21;
    MIPEffect effect = record.given();
    const MIPEffectList list = {&effect, 1, 0};
    MIPHandle handle = nullptr;
    if (MIPCreate(&picture, &picture, &list, &handle) != kOk) return false;
    const MIPPlanes planes = {{picture.plane[0], picture.plane[1], picture.plane[2]},
                              {picture.pitch[0], picture.pitch[1], picture.pitch[2]}};
    require(MIPProcess(handle, &planes, &planes, nullptr) == kOk, "run an effect");
    MIPDestroy(handle);
    return true;
}

}  // namespace

int main(int count, char** arguments) {
    std::vector<SampleRecord> records = {{kNothing}};
    for (const SampleRecord& record : sampleRecords({kSide, kSide}))
        if (count < 2 || std::any_of(arguments + 1, arguments + count,
                                     [&](const char* id) { return std::strtoul(id, nullptr, 16) == record.effect; }))
            records.push_back(record);

    OwnedBitmap photo, sheet;
    require(photo.allocate(kColorRgb24, kSide, kSide) == kOk &&
                MdBitmapLoadWithFitMode2(MdUtils_CreateZMCM(), ZEL_FIXTURES "/astronaut.png", kFormatUnknown, &photo,
                                         kFitFill, kThumbnailNever) == kOk,
            "load the photo");
    MdUtils_DestroyZMCM();
    const auto across = static_cast<int32_t>(std::ceil(std::sqrt(records.size() / 2.0)));
    const int32_t down = (static_cast<int32_t>(records.size()) + across - 1) / across;
    require(sheet.allocate(kColorRgb24, across * 2 * kSide, down * (kSide + kLabel)) == kOk, "make the sheet");
    std::memset(sheet.plane[0], 230, static_cast<size_t>(sheet.pitch[0]) * static_cast<size_t>(sheet.height));

    for (size_t i = 0; i < records.size(); ++i) {
        SampleRecord& record = records[i];
        const int32_t x = static_cast<int32_t>(i) % across * 2 * kSide,
                      y = static_cast<int32_t>(i) / across * (kSide + kLabel);
        write(sheet, x + 2, y + 2, record.effect);
        OwnedBitmap colors, planes;
        require(colors.allocate(kColorBgr24, kSide, kSide) == kOk && planes.allocate(kFullNv21, kSide, kSide) == kOk,
                "make a picture");
        convert(photo, colors);
        convert(photo, planes);
        MBITMAP left = partOf(sheet, x, y + kLabel), right = partOf(sheet, x + kSide, y + kLabel);
        if (record.effect == kNothing || change(record, colors)) convert(colors, left);
        if (record.effect == kNothing || change(record, planes)) convert(planes, right);
    }
    require(MdBitmapSave2(MdUtils_CreateZMCM(), kSheet, kFormatPng, &sheet) == kOk, "write the sheet");
    MdUtils_DestroyZMCM();
    std::printf("%s shows %zu records\n", kSheet, records.size() - 1);
}
