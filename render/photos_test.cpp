#include "render/test_scene.h"
#include "testing/compare.h"
#include "testing/fixture.h"

namespace DozezUveraEngine {
namespace {

TEST(Photos, OneAtItsOwnSizeIsTheDecodedFile) {
    const Picture expected = readFixturePictures("444.ppm")[0];
    const __tag_rect place = {7, 5, 7 + expected.width, 5 + expected.height};
    Scene scene;
    IPage* const page = scene.page(place.right + 9, place.bottom + 9);
    scene.frame(page, scene.photo(fixturePath("444.jpg"), over(place)), scene.rectangle(over(place)));
    EXPECT_TRUE(areClose({expected}, {draw(page, place)}, {.largest = 3}));
}

}  // namespace
}  // namespace DozezUveraEngine
