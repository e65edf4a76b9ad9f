// A sheet of the automatic corrections, to look at: each row is a photo, and what becomes of it.
// bench_corrections_sheet [PHOTO...]
// These photos only. Without them: good ones, one that was spoilt in three ways, a night sky and a title card.

#include <cmath>
#include <string>
#include <vector>

#include "bench/sheet.h"
#include "imagelib/bitmap/corrections/corrections.h"
#include "imagelib/effects/auto/auto.h"
#include "imagelib/effects/auto/light.h"

namespace {

// Draws a grid with one row for each photo: the photo itself in column 0, then the result of each
// entry of kCorrections. A photo is either loaded and spoilt or painted by a function of the
// coordinates. Each correction gets its own BGR copy and changes it in place, so the columns don't
// influence each other. The corrections differ in how they get their record: filter passes a
// zeroed one, while balance and fix first let the library work it out from the picture and then
// apply it through run. Any failure reaches main as a Result and is checked there by require.
constexpr char kPath[] = ZEL_FIXTURES "/../corrections.png", kPhotos[] = "/usr/share/backgrounds/";
constexpr int32_t kSide = Sheet::kSide;

// --- Photos

// In linear light.
struct Spoil {
    // One factor for each channel, in the order of the bytes; 1 leaves it as it is.
    double gain[3] = {1, 1, 1};
    // The share of white mixed in, from 0 to 1. With 0.25, black rises to 0.25 of full light and
    // white stays white.
    double haze = 0;
};

// Works in place on three bytes per pixel, so the index modulo 3 is the channel. The bitmap is
// const, but the pixels it points to are not.
void spoil(const MBITMAP& photo, const Spoil& how) {
    for (int32_t y = 0; y < photo.height; ++y)
        for (int32_t i = 0; i < 3 * photo.width; ++i) {
            uint8_t& value = photo.plane[0][y * photo.pitch[0] + i];
            const double light = effects::linearOf(value / 255.0) * how.gain[i % 3] * (1 - how.haze) + how.haze;
            // The limit of 1 keeps a gain above 1 from overflowing the byte, and 0.5 rounds to the
            // nearest value.
            value = static_cast<uint8_t>(255 * effects::storedOf(std::min(light, 1.0)) + 0.5);
        }
}

// Calls color once for each byte. The result is cast without a check, so it must lie between 0 and
// 255.
template <class Color>
void paint(const MBITMAP& photo, const Color& color) {
    for (int32_t y = 0; y < photo.height; ++y)
        for (int32_t x = 0; x < photo.width; ++x)
            for (int32_t k = 0; k < 3; ++k)
                photo.plane[0][y * photo.pitch[0] + 3 * x + k] = static_cast<uint8_t>(color(x, y, k));
}
int nightAt(int32_t x, int32_t y, int32_t k) {
    // A fixed scatter that is the same in each run. Remainders 1 to 3 of 1499 make stars that add
    // 50, 100 or 150; 0 adds nothing. The channel takes no part, so a star brightens all three
    // alike.
    const auto star = static_cast<uint32_t>(x * x * 7919 + y * y * 10472 + x * y) % 1499;
    return (k == 2 ? 30 : 10) + y / 14 + (star < 4 ? 50 * static_cast<int>(star) : 0);
}
int cardAt(int32_t x, int32_t y, int32_t k) {
    constexpr int kOrange[] = {235, 120, 30};
    const bool isText = y > 96 && y < 102 && x > 70 && x < 130 && x % 5 < 3;
    return isText ? 255 : kOrange[k];
}

// --- Corrections

template <class Record>
Result filter(uint32_t effect, MBITMAP& picture) {
    Record record = {};
    return MdUtilFilter(Components(), &picture, effect, &record, sizeof record, &picture, 10);
}

// Applies one effect in place. If creation fails there is no handle to destroy; the result of
// processing is kept until the handle has been destroyed. Only plane 0 is passed, which is enough
// for the packed 24-bit pictures used here.
Result run(uint32_t effect, void* record, uint32_t size, const MBITMAP& picture) {
    MIPEffect one = {effect, record, size};
    const MIPEffectList list = {&one, 1, 0};
    MIPHandle handle = nullptr;
    if (const Result result = MIPCreate(&picture, &picture, &list, &handle)) return result;
    const MIPPlanes planes = {{picture.plane[0]}, {picture.pitch[0]}};
    const Result result = MIPProcess(handle, &planes, &planes, nullptr);
    MIPDestroy(handle);
    return result;
}

Result balance(MBITMAP& picture) {
    MIPWhiteBalanceParam record = {};
    if (const Result result = MIP_GetWhiteBalancePara(&picture, &record)) return result;
    return run(kEffectWhiteBalance, &record, sizeof record, picture);
}

// Asks for all six parts of the correction, and the record that comes back is what the effect then
// applies.
Result fix(MBITMAP& picture) {
    MIPAutoFixParam request = {};
    MIPAutoFixResult record = {};
    request.levelsFlag = request.balanceFlag = request.saturationFlag = 1;
    request.brightnessFlag = request.contrastFlag = request.sharpnessFlag = 1;
    if (const Result result = MIP_GetAutoFixPara(&picture, &request, &record)) return result;
    return run(kEffectAutoFix, &record, sizeof record, picture);
}

// The order here is the order of the columns. A new entry needs nothing else, as main takes the
// width of the sheet from the size of this table.
constexpr struct {
    uint32_t effect;
    Result (*correct)(MBITMAP&);
} kCorrections[] = {
    {kEffectStretchChannels, [](MBITMAP& p) { return filter<MIPChannelStretchParam>(kEffectStretchChannels, p); }},
    {kEffectStretch, [](MBITMAP& p) { return filter<MIPChannelStretchParam>(kEffectStretch, p); }},
    {kEffectAutoColor, [](MBITMAP& p) { return filter<MIPAutoColorParam>(kEffectAutoColor, p); }},
    {kEffectAutoExposure, [](MBITMAP& p) { return filter<MIPAutoExposureParam>(kEffectAutoExposure, p); }},
    {kEffectWhiteBalance, balance},
    {kEffectAutoFix, fix},
    {kEffectAutoBrightness, [](MBITMAP& p) { return filter<MIPAutoBrightnessParam>(kEffectAutoBrightness, p); }},
};

}  // namespace

int main(int count, char** arguments) {
    struct Row {
        std::string photo;
        Spoil spoil = {};
        // If set, the picture is painted, and the path and the spoiling are ignored.
        int (*color)(int32_t x, int32_t y, int32_t k) = nullptr;
    };
    const std::string lake = kPhotos + std::string("life_by_Aitzol_Berasategi.jpg");
    std::vector<Row> rows = {
        {lake},
        {ZEL_FIXTURES "/astronaut.png"},
        {kPhotos + std::string("sunset_by_Aitzol_Berasategi.jpg")},
        {kPhotos + std::string("aitzgorri_by_Aitzol_Berasategi.jpg")},
        {kPhotos + std::string("Bridge_by_Sander_Klootwijk.jpg")},
        {lake, {{0.15, 0.15, 0.15}}},
        {lake, {{1, 1, 1}, 0.25}},
        {lake, {{1, 0.6, 0.3}}},
        {"", {}, nightAt},
        {"", {}, cardAt},
    };
    // Photos from the command line replace all the rows above and are shown unspoilt.
    if (count > 1) rows.clear();
    for (int i = 1; i < count; ++i) rows.push_back({arguments[i]});

    // One column more than there are corrections, for the photo: 1 + 7 = 8.
    Sheet sheet(1 + static_cast<int32_t>(std::size(kCorrections)), static_cast<int32_t>(rows.size()));
    int32_t line = 0;
    for (const Row& row : rows) {
        OwnedBitmap photo;
        if (row.color) {
            require(photo.allocate(kColorRgb24, kSide, kSide) == kOk, "make a picture");
            paint(photo, row.color);
        } else {
            loadSquare(row.photo.c_str(), photo);
            spoil(photo, row.spoil);
        }
        sheet.show(photo, 0, line);
        int32_t column = 0;
        for (const auto& [effect, correct] : kCorrections) {
            OwnedBitmap picture;
            require(picture.allocate(kColorBgr24, kSide, kSide) == kOk, "make a picture");
            require(MdBitmapColorConvert(Components(), &photo, &picture) == kOk, "convert the photo");
            require(correct(picture) == kOk, "correct a photo");
            // The column is advanced here and used again by the next line, so these two must stay
            // in this order. The first correction lands in column 1.
            sheet.write(effect, ++column, line);
            sheet.show(picture, column, line);
        }
        ++line;
    }
    sheet.save(kPath);
    std::printf("%s shows %zu photos\n", kPath, rows.size());
}
