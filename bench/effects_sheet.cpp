// A sheet of all photo effects, to look at: each sample record's picture in 24 bits, and beside it the one in NV21.
// Exchanged colours and seams show at once.
// bench_effects_sheet [ID...]
// The effects with these hexadecimal ids only. The first pair is the photo itself.

#include <cmath>

#include "bench/sheet.h"
#include "imagelib/effects/test_effects.h"

namespace {

constexpr char kPath[] = ZEL_FIXTURES "/../effects.png";
constexpr int32_t kSide = Sheet::kSide;
constexpr uint32_t kNothing = 0;

// False where the effect doesn't take the layout.
bool change(SampleRecord& record, const MBITMAP& picture) {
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

    OwnedBitmap photo;
    loadSquare(ZEL_FIXTURES "/astronaut.png", photo);
    const auto across = static_cast<int32_t>(std::ceil(std::sqrt(records.size() / 2.0)));
    Sheet sheet(across * 2, (static_cast<int32_t>(records.size()) + across - 1) / across);
    for (size_t i = 0; i < records.size(); ++i) {
        SampleRecord& record = records[i];
        int32_t column = static_cast<int32_t>(i) % across * 2;
        const int32_t row = static_cast<int32_t>(i) / across;
        sheet.write(record.effect, column, row);
        for (const uint32_t color : {kColorBgr24, kColorNv21 | kYuvBt601Full}) {
            OwnedBitmap picture;
            require(picture.allocate(color, kSide, kSide) == kOk, "make a picture");
            require(MdBitmapColorConvert(Components(), &photo, &picture) == kOk, "convert the photo");
            if (record.effect == kNothing || change(record, picture)) sheet.show(picture, column, row);
            ++column;
        }
    }
    sheet.save(kPath);
    std::printf("%s shows %zu records\n", kPath, records.size() - 1);
}
