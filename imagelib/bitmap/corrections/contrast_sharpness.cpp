/*
 * Corrects the tones of a photo and then sharpens it, in three variants, and brightens dark photos
 * without sharpening. Two of the variants measure the spread of luma first: from kFlat on the
 * channels are stretched, below it the photo goes to DarkImage_AutoFix. The other one stretches by
 * a given amount and sharpens with functions that get 24-bit bitmaps, which correct24Bit provides.
 * Tones come before sharpness throughout, and the steps between go to bitmaps of their own or work
 * in place on the corrected one.
 */
#include <cstring>

#include "imagelib/bitmap/corrections/corrections.h"
#include "imagelib/bitmap/corrections/filter.h"
#include "imagelib/effects/auto/auto.h"
#include "imagelib/effects/auto/lines.h"
#include "imagelib/pixels/color_id.h"

using namespace effects;

namespace {

// The spread of luma below which a photo is flat.
constexpr double kFlat = 36;

// Runs a correction that knows 24-bit pictures only.
template <class Correct>
Result correct24Bit(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination, const Correct& correct) {
    if (!hasPicture(source) || !hasPicture(destination)) return kBadArgument;
    // This is the one path on which the correction may get the same memory twice, so it has to
    // bear working in place.
    if (source->colorId == kColorBgr24 && haveOneFormat(*source, *destination)) return correct(*source, *destination);
    OwnedBitmap plain, corrected;
    ZEL_TRY(plain.allocate(kColorBgr24, source->width, source->height));
    ZEL_TRY(corrected.allocate(kColorBgr24, source->width, source->height));
    // Both helpers have the source's size, so the correction sees the picture unscaled; a change
    // of size or colour id is left to the last step.
    ZEL_TRY(MdBitmapResample(manager, source, &plain));
    ZEL_TRY(correct(plain, corrected));
    return MdBitmapResample(manager, &corrected, destination);
}

Result _sUtilsAdjustContrastSharpness(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination,
                                      uint32_t sharpness) {
    return correctInto(manager, source, destination, [&](MBITMAP* corrected) {
        MIPChannelStretchParam record = {};
        ZEL_TRY(MdUtilFilter(manager, source, kEffectStretch, &record, sizeof record, corrected, 0));
        // The stretched picture is sharpened in place. Source and destination are one bitmap here,
        // so correctInto needs no further one.
        return MdUtilsSharpen(manager, corrected, corrected, sharpness);
    });
}

// The picture with its outermost pixels once more around it.
class FramedPicture {
public:
    Result allocate(const MBITMAP& picture) {
        ZEL_TRY(PlaneLayout::of(picture.colorId, &m_layout));
        ZEL_TRY(m_whole.allocate(picture.colorId, picture.width + 2, picture.height + 2));
        inside = picture;
        // The view keeps the picture's colour id and size but points into the larger bitmap, one
        // pixel right and one line down. What is written to it therefore lands within the frame.
        inside.plane[0] = pixel(1, 1);
        inside.pitch[0] = m_whole.pitch[0];
        return kOk;
    }
    // Has to run after the view was filled, since it copies the outermost pixels as they are then.
    void frame() {
        const auto bytes = static_cast<size_t>(m_layout.lineBytes(0, 1));
        for (int32_t y = 1; y <= inside.height; ++y) {
            std::memcpy(pixel(0, y), pixel(1, y), bytes);
            std::memcpy(pixel(inside.width + 1, y), pixel(inside.width, y), bytes);
        }
        // Whole lines follow the sides, so that the corners are filled too: (0, 0) takes (0, 1),
        // which already holds the pixel of (1, 1).
        const auto line = static_cast<size_t>(m_layout.lineBytes(0, m_whole.width));
        std::memcpy(pixel(0, 0), pixel(0, 1), line);
        std::memcpy(pixel(0, inside.height + 1), pixel(0, inside.height), line);
    }
    const MBITMAP& whole() const { return m_whole; }

    MBITMAP inside = {};

private:
    uint8_t* pixel(int32_t x, int32_t y) const {
        return m_whole.plane[0] + ptrdiff_t{m_whole.pitch[0]} * y + m_layout.lineBytes(0, x);
    }

    OwnedBitmap m_whole;
    PlaneLayout m_layout;
};

bool has24Or16Bits(uint32_t colorId) {
    return colorId == kColorBgr24 || colorId == kColorRgb24 || colorId == kColorRgb565 || colorId == kColorBgr565;
}

// More contrast, more light, or neither.
Result correctTones(ZMCMHandle manager, const MBITMAP& source, MBITMAP& destination) {
    if (tonesOf(source).deviation < kFlat) {
        DarkImage_AutoFix(source, destination);
        return kOk;
    }
    MIPChannelStretchParam record = {};
    return MdUtilFilter(manager, &source, kEffectStretch, &record, sizeof record, &destination, 0);
}

}  // namespace

Result Mdutils4DarkImage_AutoFix(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination) {
    return correct24Bit(manager, source, destination, [](const MBITMAP& from, const MBITMAP& to) {
        DarkImage_AutoFix(from, to);
        return kOk;
    });
}

Result MdUtilsAdjustContrastSharpness(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination, uint32_t,
                                      uint32_t sharpness) {
    if (!hasPicture(source) || !hasPicture(destination) || sharpness > kMostAmount) return kBadArgument;
    OwnedBitmap converted;
    const MBITMAP* plain = source;
    // The spread is measured on 24-bit pixels, whatever the source has; the stretch below still
    // starts from the source itself.
    if (source->colorId != kColorBgr24) {
        ZEL_TRY(converted.allocate(kColorBgr24, source->width, source->height));
        ZEL_TRY(MdBitmapColorConvert(manager, source, &converted));
        plain = &converted;
    }
    if (tonesOf(*plain).deviation >= kFlat)
        return _sUtilsAdjustContrastSharpness(manager, source, destination, sharpness);
    // The brightened picture returns to the source's colour id, so sharpening works in that format
    // and the destination is resampled last, as after a stretch.
    OwnedBitmap fixed;
    ZEL_TRY(fixed.allocate(source->colorId, source->width, source->height));
    ZEL_TRY(Mdutils4DarkImage_AutoFix(manager, plain, &fixed));
    return MdUtilsSharpen(manager, &fixed, destination, sharpness);
}

Result MdUtilsAdjustContrastSharpness2(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination,
                                       uint32_t contrast, uint32_t sharpness) {
    if (contrast > kMostAmount || sharpness > kMostAmount) return kBadArgument;
    return correct24Bit(manager, source, destination, [&](const MBITMAP& from, const MBITMAP& to) {
        // A bitmap between the two steps lets the source be the destination: the source has been
        // read before anything is written there.
        OwnedBitmap stretched;
        ZEL_TRY(stretched.allocate(from.colorId, from.width, from.height));
        // Amounts of 100 become 40 for the contrast and 5.0 for the sharpening.
        autoContrast(from, stretched, 0.4 * contrast);
        sharpen(stretched, to, sharpness / 20.0);
        return kOk;
    });
}

Result MdUtilsAdjustContrastSharpness3(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination, uint32_t,
                                       uint32_t sharpness) {
    if (!manager || !hasPicture(source) || !hasPicture(destination) || !haveOneFormat(*source, *destination) ||
        !has24Or16Bits(source->colorId) || sharpness > kMostAmount)
        return kBadArgument;
    FramedPicture work;
    ZEL_TRY(work.allocate(*source));
    ZEL_TRY(correctTones(manager, *source, work.inside));
    // The border must repeat the corrected pixels, so this can't come before correctTones.
    work.frame();
    // 16-bit pictures are sharpened more or less by their place, so it matters that the frame has a margin, too.
    const int32_t width = source->width, height = source->height;
    // For a picture of 61 x 47 the frame is 65 x 51, and the rectangle {1, 1, 64, 50} covers the
    // 63 x 49 pixels of the framed picture. The planes stay null, as the frame gives just a colour
    // id and a size.
    const MBITMAP frame = {source->colorId, width + 4, height + 4, {}, {}};
    return runEffect(manager, {kEffectSharpen, &sharpness, sizeof sharpness}, frame, {1, 1, width + 3, height + 3},
                     work.whole(), *destination);
}
