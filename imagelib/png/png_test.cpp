#include <gtest/gtest.h>

#include "imagelib/png/test_pictures.h"

namespace {

std::string describe(const PngRecipe& r) {
    return "type " + std::to_string(r.kind.colorType) + " depth " + std::to_string(r.kind.bitDepth) + " size " +
           std::to_string(r.width) + "x" + std::to_string(r.height) + (r.interlaced ? " interlaced" : "") +
           (r.transparency ? " transparency" : "") + " filters " + std::to_string(r.filters) + " seed " +
           std::to_string(r.seed);
}

TEST(PngDecoder, PixelsEqualLibpng) {
    for (const PngKind kind : kPngKinds)
        for (const bool interlaced : {false, true})
            for (const uint32_t width : {1, 2, 3, 4, 5, 6, 7, 8, 9, 257})
                for (const int filter :
                     {PNG_FILTER_NONE, PNG_FILTER_SUB, PNG_FILTER_UP, PNG_FILTER_AVG, PNG_FILTER_PAETH})
                    for (const bool transparency : {false, true}) {
                        // Alpha channels leave no place for it, and 16-bit keys are compared by their high byte.
                        const bool key = kind.colorType == PNG_COLOR_TYPE_GRAY || kind.colorType == PNG_COLOR_TYPE_RGB;
                        if (transparency && (kind.colorType >= 4 || (key && kind.bitDepth == 16))) continue;
                        const PngRecipe recipe = {.kind = kind,
                                                  .width = width,
                                                  .height = 11,
                                                  .interlaced = interlaced,
                                                  .filters = filter,
                                                  .transparency = transparency};
                        const Bytes file = writePng(recipe);
                        PngComponent component(file);
                        ASSERT_EQ(component.decode(kOldBgra32, 4), readWithLibpng(file)) << describe(recipe);
                    }
}

}  // namespace
