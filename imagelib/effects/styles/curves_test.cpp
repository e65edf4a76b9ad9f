/*
 * Pins the looks of the styles to fixed colours. Each record is applied to the same four source
 * colours through changedBy, and the results must match exactly, so even a change in rounding that
 * moves a channel by one step fails here.
 */
#include "imagelib/effects/colour/test_pixel.h"

// Colours that meet every part of the looks' curves, and what a second program makes of them that has no line in common
// with ours.
TEST(Styles, FollowTheirCurves) {
    // The order matters, as to[i] in each case belongs to kFrom[i]. The second and fourth colours
    // share the lightness 127, from (165 + 90) >> 1 and (235 + 20) >> 1, which is why vintage
    // black and white turns both into 114 while the deep film keeps them apart.
    constexpr Color kFrom[] = {{20, 30, 90}, {90, 95, 165}, {165, 235, 200}, {235, 165, 20}};
    const auto film = [](uint32_t effect) { return sample(effect, MIPStyleParam{}); };
    const auto toy = [](int32_t look) { return sample(kEffectToyCamera, MIPToyCameraParam{look, 0, 0, 9, 9}); };
    const auto instant = [](int32_t look) { return sample(kEffectInstantPhoto, MIPInstantPhotoParam{look, {}}); };
    // An effect without parameters, such as kEffectSunny, is given by its id alone.
    const struct {
        SampleRecord record;
        Color to[4];
    } cases[] = {
        {film(kEffectNostalgic), {{114, 100, 69}, {188, 173, 136}, {237, 237, 203}, {188, 173, 136}}},
        {film(kEffectVintage), {{9, 11, 84}, {68, 71, 138}, {179, 244, 163}, {245, 181, 33}}},
        {film(kEffectColdBlue), {{2, 21, 141}, {39, 81, 199}, {117, 231, 221}, {220, 153, 59}}},
        {film(kEffectGothic), {{2, 25, 83}, {55, 104, 159}, {123, 255, 182}, {255, 207, 0}}},
        {film(kEffectPurple), {{17, 10, 126}, {85, 58, 190}, {161, 225, 216}, {233, 132, 45}}},
        {film(kEffectDeepBlackAndWhite), {{11, 11, 11}, {54, 54, 54}, {217, 217, 217}, {161, 161, 161}}},
        {film(kEffectVintageBlackAndWhite), {{56, 56, 56}, {114, 114, 114}, {168, 168, 168}, {114, 114, 114}}},
        {toy(kToyCrossProcessed), {{9, 20, 55}, {87, 99, 171}, {192, 245, 234}, {240, 220, 1}}},
        {toy(kToyCool), {{27, 54, 146}, {64, 128, 228}, {146, 255, 255}, {170, 186, 134}}},
        {toy(kToyMagic), {{12, 0, 107}, {54, 74, 166}, {170, 248, 202}, {212, 178, 21}}},
        {toy(kToySoft), {{0, 30, 113}, {43, 111, 172}, {195, 230, 186}, {229, 199, 43}}},
        {instant(kInstantMint), {{27, 6, 94}, {103, 57, 176}, {143, 224, 188}, {199, 191, 16}}},
        {instant(kInstantGreen), {{51, 86, 114}, {75, 128, 158}, {123, 255, 164}, {245, 169, 29}}},
        {instant(kInstantGolden), {{44, 29, 56}, {163, 136, 160}, {216, 249, 206}, {246, 218, 2}}},
        {instant(kInstantLilac), {{23, 32, 17}, {109, 104, 156}, {189, 188, 197}, {226, 140, 0}}},
        {{kEffectSunny}, {{97, 47, 94}, {190, 174, 205}, {227, 245, 222}, {243, 219, 47}}},
        {sample(kEffectReversalFilm, MIPReversalFilmParam{60, 40, 30, 50, 100}),
         {{7, 17, 94}, {80, 87, 196}, {160, 255, 204}, {241, 174, 30}}},
    };
    // The message names the effect but not the look, so for the toy camera and the instant photo
    // the expected colour has to tell which row failed.
    for (const auto& c : cases)
        for (size_t i = 0; i < std::size(kFrom); ++i)
            EXPECT_EQ(changedBy({c.record}, kFrom[i]), c.to[i]) << std::hex << c.record.effect << ", colour " << i;
}
