// Photos under masks and with opacity.

#include <algorithm>
#include <cstring>

#include "imagelib/pixels/color_id.h"
#include "imaging/editor/geometry.h"
#include "imaging/editor/read.h"

// Only a partial opacity is blended here: the photo either draws or doesn't.
void applyOpacity(MIMGSession& session) {
    // Also true without a photo, when there is nothing that could apply the opacity itself.
    session.blends = !session.photo || session.mask || session.opacity.partial;
    if (!session.photo) return;
    MOPACITYINFO opacity;
    // A blended photo is read at 100 percent, because drawUnderMask passes the session's opacity
    // to the merge; otherwise it would count twice.
    MOpacityInfoSet(&opacity, session.blends ? 100 : session.opacity.percent);
    BaseImg_SetOpacityInfo(*session.photo, opacity);
}

Result MIMG_SetMask(MIMG_HANDLE image, MIMG_HANDLE mask) {
    if (!image || !mask) return kBadArgument;
    if (image->isBusy()) return kNotReady;
    if (image->sourceFormat == kFormatSwf || image->sourceFormat == kFormatSvg) return kUnsupported;
    // Follows the chain of masks that the new mask brings along. Meeting this image, at once or
    // further down, would close a circle, and reading a mask through its own mask would never end.
    for (MIMG_HANDLE next = mask; next; next = next->mask)
        if (next == image) return kBadArgument;
    __tag_size size, maskSize;
    ZEL_TRY(MIMG_GetSize(image, &size.cx, &size.cy));
    ZEL_TRY(MIMG_GetSize(mask, &maskSize.cx, &maskSize.cy));
    // The mask is read with the same zoom and rectangle as the photo, so the two must match pixel
    // by pixel.
    if (size != maskSize) return kUnsupported;
    image->mask = mask;
    image->maskMode = 0;
    // The kept copy belongs to the previous mask.
    image->maskCopy = nullptr;
    image->notify();
    return kOk;
}

Result MIMG_SetMaskEx(MIMG_HANDLE image, MIMG_HANDLE mask, uint32_t mode) {
    const Result result = MIMG_SetMask(image, mask);
    // MIMG_SetMask resets the mode to 0, so it can be stored only afterwards. A refused mask
    // leaves the old mask and mode in place.
    if (result == kOk) image->maskMode = mode;
    return result;
}

Result MIMG_GetMask(MIMG_HANDLE image, MIMG_HANDLE* mask, uint32_t* mode) {
    if (!image) return kBadArgument;
    if (mask) *mask = image->mask;
    if (mode) *mode = image->maskMode;
    return kOk;
}

Result MIMG_SetOpacity(MIMG_HANDLE image, int32_t percent) {
    if (!image || percent < 0 || percent > 100) return kBadArgument;
    MOpacityInfoSet(&image->opacity, static_cast<uint32_t>(percent));
    image->hasOpacity = true;
    applyOpacity(*image);
    // At 100 percent the thresholds stay as they were.
    if (percent != 100) {
        image->lowThreshold = 0;
        image->highThreshold = 255;
    }
    image->notify();
    return kOk;
}

Result MIMG_GetOpacity(MIMG_HANDLE image, int32_t* percent) {
    if (!image || !percent) return kBadArgument;
    *percent = static_cast<int32_t>(image->opacity.percent);
    return kOk;
}

namespace {

// Call this last, when nothing can fail any more: it replaces colour and thresholds together and
// then tells the listener. Thresholds that MIMG_SetOpacity widened are overwritten as well.
void keepFillColor(MIMGSession& session, const uint8_t* color, const uint8_t* yuv) {
    std::copy_n(color, 4, session.fillColor);
    std::copy_n(yuv, 3, session.fillYuv);
    session.lowThreshold = kLowThreshold;
    session.highThreshold = 128;
    session.notify();
}

}  // namespace

Result MIMG_SetFillColor(MIMG_HANDLE image, const uint8_t* color) {
    if (!image || !color) return kBadArgument;
    if (image->isBusy()) return kNotReady;
    if (image->sourceFormat != kFormatSwf && image->sourceFormat != kFormatSvg) return kUnsupported;
    uint8_t yuv[3];
    ZEL_TRY(MRgb2Yuv(image->manager, color, yuv));
    if (!image->photo) return kBadArgument;
    // Before the colour is kept, so that a failure leaves the session with its old one.
    ZEL_TRY(BaseImg_SetFillColor(*image->photo, color));
    keepFillColor(*image, color, yuv);
    return kOk;
}

Result MIMG_SetFillColorEx(MIMG_HANDLE image, const uint8_t* color, uint32_t fileFormat) {
    if (!image || !color) return kBadArgument;
    if (image->isBusy()) return kNotReady;
    // The format argument decides here, not the format of the source.
    const bool isVector = fileFormat == kFormatSwf || fileFormat == kFormatSvg;
    if (!isVector && fileFormat != kFormatPng) return kUnsupported;
    uint8_t yuv[3];
    ZEL_TRY(MRgb2Yuv(image->manager, color, yuv));
    // The vector formats end here in either case; a colour is stored for PNG only.
    if (isVector) return image->photo ? kUnsupported : kBadArgument;
    image->isFillTransparent = color[3] == 0;
    keepFillColor(*image, color, yuv);
    return kOk;
}

Result MIMG_GetFillColor(MIMG_HANDLE image, uint8_t* color) {
    if (!image || !color) return kBadArgument;
    std::copy_n(image->fillColor, 4, color);
    return kOk;
}

Result MIMG_SetBorder(MIMG_HANDLE image, const __tag_rect* rect) {
    if (!image || !rect) return kBadArgument;
    if (image->isBusy()) return kNotReady;
    return withPhoto(image, [&](MBImgDO& photo) {
        if (photo.hasBorder) return kUnsupported;
        int32_t width, height;
        BaseImg_GetSize(photo, &width, &height);
        // The border is given in the photo's coordinates and must enclose all of it. For a photo
        // of 100 x 80, {-10, -10, 110, 90} passes and {5, 0, 100, 80} does not.
        if (rect->left > 0 || rect->top > 0 || rect->right < width || rect->bottom < height) return kBadArgument;
        return BaseImg_SetBorder(photo, *rect);
    });
}

// A mask or a border counts, opacity doesn't.
Result MIMG_IsHasAlpha(MIMG_HANDLE image, uint32_t* alpha) {
    if (!image || !alpha) return kBadArgument;
    *alpha = image->mask || (image->photo && image->photo->hasBorder);
    return kOk;
}

Result MIMG_IsGray(MIMG_HANDLE image, uint32_t* gray) {
    if (!image || !gray) return kBadArgument;
    *gray = colorFamily(image->colorId) == kFamilyGray;
    return kOk;
}

// --- Reading

namespace {

constexpr int32_t kMaskCell = 16;

// Memory that bands of changing size share.
class BandMemory {
public:
    explicit BandMemory(VMMHandle vmm) : m_vmm(vmm) {}
    ~BandMemory() {
        if (m_block) VMM_Free(m_vmm, m_block);
    }
    // A copy would free the same block a second time.
    BandMemory(const BandMemory&) = delete;
    BandMemory& operator=(const BandMemory&) = delete;

    // The block and its size are handed over by address, so the call can replace them. Treat the
    // bitmap of an earlier attach as gone.
    Result attach(MBITMAP* bitmap, uint32_t colorId, const __tag_rect& rect) {
        *bitmap = {colorId, widthOf(rect), heightOf(rect), {}, {}};
        return MUtilsGetBimapAttachedBuffer(m_vmm, &m_block, &m_bytes, bitmap);
    }

private:
    VMMHandle m_vmm;
    VMMBlockHandle m_block = nullptr;
    uint32_t m_bytes = 0;
};

// Writes the width only and leaves the padding of each row alone. The 64-bit offset keeps large
// bitmaps from overflowing.
void fillGray(const MBITMAP& bitmap, uint8_t value) {
    for (int32_t y = 0; y < bitmap.height; ++y)
        std::memset(bitmap.plane[0] + int64_t{y} * bitmap.pitch[0], value, static_cast<size_t>(bitmap.width));
}

// A freely turned mask cannot be read: then all of the photo is hidden.
uint8_t hidingValue(const MIMGSession& session) { return session.maskMode == 0 ? 255 : 0; }

// Fills the band from the cheapest source: a constant for a freely turned mask, then the kept
// copy, then a read of the mask's handle. That read can in turn involve a mask of its own.
Result readMask(MIMGSession& session, const Read& read, const __tag_rect& band, MBITMAP& mask) {
    uint32_t isFree = 0;
    ZEL_TRY(MIMG_IsFreeRotated(session.mask, &isFree));
    if (isFree) {
        fillGray(mask, hidingValue(session));
        return kOk;
    }
    // The copy serves only while the mask's change counter, the zoom and the colour id are the
    // same and the band lies within it. A copy of {0, 0, 200, 200} can deliver the band {0, 16,
    // 200, 32}.
    if (MaskCopy* const copy = session.maskCopy.get(); copy && copy->changes == session.mask->changes &&
                                                       copy->zoom == read.zoom && contains(copy->rect, band) &&
                                                       copy->pixels->colorId == mask.colorId) {
        const BitmapLock lock(copy->pixels.get());
        if (lock.result != kOk) return lock.result;
        return MUtilsBitmap2Bitmap(session.manager, copy->pixels.get(), &mask, &copy->rect, &band);
    }
    const auto get = read.fast ? MIMG_GetZoomDataFast : MIMG_GetZoomData;
    return get(session.mask, read.zoom.cx, read.zoom.cy, &band, &mask);
}

}  // namespace

// Works band by band: reads the mask, finds the runs in which the photo can show, reads the photo
// for those alone and merges them into the output. Hidden runs cost no photo read and keep their
// pixels. The session must have a photo, as it is used unchecked.
Result drawUnderMask(MIMGSession& session, const Read& read, MBITMAP& output) {
    const uint32_t family = colorFamily(output.colorId);
    // RGB outputs get the photo as 24 bits and are converted by the merge; others are read in
    // their own colour id.
    const uint32_t colorId = family == kFamilyRgb || family == kFamilyRgbAlpha ? kColorBgr24 : output.colorId;
    PixelFormat outputFormat, maskFormat;
    ZEL_TRY(PixelFormat::of(output.colorId, &outputFormat));

    // Two memories, because a band's mask must survive while the photo is read for run after run.
    BandMemory imageMemory(session.vmm), maskMemory(session.vmm);
    const bool inverted = session.maskMode != 0;
    const Blocks bands = Blocks::of(read.rect, false);
    // One more than the whole cells, for the remainder: 100 pixels make 6 cells and a rest of 4,
    // so 7 entries. It also guarantees runs[0] for a narrow rectangle.
    const auto cells = static_cast<size_t>(widthOf(read.rect) / kMaskCell + 1);
    std::vector<MaskStrip> strips(cells), runs(cells);
    for (int32_t i = 0; i < bands.count; ++i) {
        const __tag_rect band = bands.at(i);
        MBITMAP mask, image;
        ZEL_TRY(maskMemory.attach(&mask, kColorGray8 | kYuvBt601Full, band));
        int32_t count = 1;
        // Without a mask the whole band is a single run to draw.
        runs[0] = {band, 1};
        if (session.mask) {
            ZEL_TRY(readMask(session, read, band, mask));
            // The threshold is taken from the side that hides: bright values in mode 0, dark ones
            // in the other modes.
            const int32_t threshold = inverted ? session.lowThreshold : session.highThreshold;
            ZEL_TRY(
                MCalcRectFromMaskData(mask, inverted, band, kMaskCell, threshold, strips.data(), runs.data(), &count));
        }
        for (int32_t k = 0; k < count; ++k) {
            if (!runs[k].needed) continue;
            Read part = read;
            part.rect = runs[k].rect;
            ZEL_TRY(imageMemory.attach(&image, colorId, part.rect));
            ZEL_TRY(readPhoto(*session.photo, part, image, heightOf(part.rect)));
            if (session.isFillTransparent) continue;
            // From the output's own corner: there chroma begins, and runs are multiples of whole samples away from it.
            const __tag_rect run = moved(part.rect, -read.rect.left, -read.rect.top);
            // Mask and output have different origins: the mask begins at the band's corner, the
            // output at that of the whole rectangle. With a read at {100, 50} and a run at {132,
            // 66}, the target begins at {32, 16}.
            const MBITMAP cover = MUtilsGetRectBmp(band, mask, part.rect, maskFormat);
            MBITMAP target = MUtilsGetRectBmp({0, 0, output.width, output.height}, output, run, outputFormat);
            // Without a mask its memory is 0, which the first mode draws in full.
            ZEL_TRY(MUtils_MergeWithAlphaEx(image, target, cover, !inverted || !session.mask, nullptr, &session.opacity,
                                            session.lowThreshold, session.highThreshold));
        }
    }
    return kOk;
}

// --- Marks

namespace {

// For the reads that usually follow. Failing to keep it costs only time.
void keepMask(MIMGSession& session, __tag_size zoom, const __tag_rect& rect, MBITMAP_VMM& mask) {
    // Records the mask's change counter, so readMask turns the copy down once the mask has been
    // edited.
    auto copy = std::make_unique<MaskCopy>(MaskCopy{zoom, rect, nullptr, session.mask->changes});
    // The old copy goes first and the new one is stored only when its pixels are complete, so a
    // failure leaves none at all.
    session.maskCopy = nullptr;
    if (makeSharedBitmap(session.vmm, mask.colorId, mask.width, mask.height, 3, &copy->pixels) != kOk) return;
    BitmapLock lock(copy->pixels.get());
    if (lock.result != kOk || MUtilsBitmap2Bitmap(session.manager, &mask, copy->pixels.get(), &rect, &rect) != kOk)
        return;
    lock.modified = true;
    session.maskCopy = std::move(copy);
}

}  // namespace

Result MIMG_GetMarkData(MIMG_HANDLE image, int32_t zoomWidth, int32_t zoomHeight, const __tag_rect* rect,
                        MBITMAP* mark) {
    // The range flag is ignored: 8-bit gray is accepted with or without it.
    if (!image || !rect || !mark || (mark->colorId & ~kYuvBt601Full) != kColorGray8) return kBadArgument;
    if (!image->mask)
        return withPhoto(
            image, [&](MBImgDO& photo) { return BaseImg_GetMarkData(photo, zoomWidth, zoomHeight, *rect, *mark); });
    SharedBitmap mask;
    ZEL_TRY(makeSharedBitmap(image->vmm, kColorGray8 | kYuvBt601Full, widthOf(*rect), heightOf(*rect), 3, &mask));
    // Declared after the bitmap, so it is released before the bitmap is.
    const BitmapLock lock(mask.get());
    if (lock.result != kOk) return lock.result;
    uint32_t isFree = 0;
    ZEL_TRY(MIMG_IsFreeRotated(image->mask, &isFree));
    if (isFree)
        fillGray(*mask, hidingValue(*image));
    else
        ZEL_TRY(MIMG_GetZoomData(image->mask, zoomWidth, zoomHeight, rect, mask.get()));
    // Later reads at this zoom and within this rectangle then find the mask ready in readMask.
    keepMask(*image, {zoomWidth, zoomHeight}, *rect, *mask);

    // Both comparisons are strict. With a low threshold of 8, mode 0 marks the values 0 to 7,
    // other modes 9 to 255, and 8 is marked by neither.
    const bool inverted = image->maskMode != 0;
    // The smaller of the two sizes limits the loops, so a mark bitmap that differs from the
    // rectangle isn't overrun. Bits are only added: clear bit 0 beforehand if old marks must not
    // stay.
    for (int32_t y = 0; y < std::min(mark->height, mask->height); ++y) {
        const uint8_t* const values = mask->plane[0] + int64_t{y} * mask->pitch[0];
        uint8_t* const marks = mark->plane[0] + int64_t{y} * mark->pitch[0];
        for (int32_t x = 0; x < std::min(mark->width, mask->width); ++x)
            if (inverted ? values[x] > image->lowThreshold : values[x] < image->lowThreshold) marks[x] |= 1;
    }
    return kOk;
}
