#include <mutex>
#include <vector>

#include "render/pixels/halve.h"
#include "render/sources/codec_handle.h"
#include "render/sources/reduction.h"

// PNG, GIF and BMP are halved while they are decoded, down to what reads ask for; so are the JPEG photos that the image
// editor cannot read. What is larger than the reads goes afterwards: the decorations of a few pages would fill a phone.

namespace DozezUveraEngine {
namespace {

constexpr uint32_t kFamilyAndDepth = 0x6F000000;

// How a codec delivers a picture.
struct Lines {
    __tag_size size = {};
    uint32_t colorId = kColorRgb24;
    uint32_t passes = 1;
    bool inAnyOrder = false;

    // Of an interlaced picture every line comes several times, or in its own order.
    bool comeDown() const { return passes <= 1 && !inAnyOrder; }
};

Result describe(const CodecHandle& codec, uint32_t format, Lines& lines) {
    ZEL_TRY(codec.get(kPropImageSize, &lines.size));
    if (format == kFormatPng) ZEL_TRY(codec.get(kPropPassCount, &lines.passes));
    if (format == kFormatBmp) ZEL_TRY(codec.set(kPropWholeImage, uint32_t{1}));
    if (format == kFormatGif) {
        GIFFrameInfo frame = {};
        ZEL_TRY(codec.set(kPropFrameIndex, uint32_t{0}));
        ZEL_TRY(codec.get(kPropGifFrame, &frame));
        lines.size = {frame.width, frame.height};
        lines.inAnyOrder = frame.interlaced;
    }
    // A codec that does not know these two has opaque colours.
    uint32_t hasAlpha = 0, ownColor = 0;
    codec.get(kPropHasAlpha, &hasAlpha);
    codec.get(kPropSourceColor, &ownColor);
    if (hasAlpha && format != kFormatBmp)
        lines.colorId = kColorRgba32;
    else if ((ownColor & kFamilyAndDepth) == kColorGray8)
        lines.colorId = kColorCoverage;

    return lines.size.cx < 1 || lines.size.cy < 1 ? kBadArgument : kOk;
}

Result open(const DecoderSource& source, CodecHandle& codec, Lines& lines) {
    constexpr uint32_t kReadable = kFormatPng | kFormatGif | kFormatBmp | kFormatJpeg;
    if (!(source.format & kReadable)) return kUnsupported;
    ZEL_TRY(codec.open(source.context.components(), source.stream, source.format));
    ZEL_TRY(describe(codec, source.format, lines));
    return codec.set(kPropColor, lines.colorId);
}

struct Raster {
    const DecoderSource& source;
    const Lines& lines;
    int halvings;

    uint32_t colorId() const {
        if (source.greyOnly) return kColorCoverage;
        return halvings > 0 && lines.colorId == kColorRgba32 ? kColorPremultiplied : lines.colorId;
    }
};

// `part` begins where a halved pixel does.
Result addHalved(const Raster& raster, const Patch& part, const Patch& picture) {
    OwnedPatch smaller, half;
    if (raster.source.greyOnly && part.colorId != kColorCoverage) {
        ZEL_TRY(smaller.allocate(kColorCoverage, part.place));
        convert(smaller, part);
    }
    for (int i = 0; i < raster.halvings; ++i) {
        ZEL_TRY(halve(half, smaller ? smaller : part));
        smaller = std::move(half);
    }
    convert(picture, smaller ? smaller : part);
    return kOk;
}

Result decodeInBands(const CodecHandle& codec, const Raster& raster, const Patch& picture) {
    const __tag_size size = raster.lines.size;
    const int32_t rows = std::max(kBandRows, 1 << raster.halvings);
    OwnedPatch band;
    ZEL_TRY(band.allocate(raster.lines.colorId, {0, 0, size.cx, std::min(rows, size.cy)}));
    for (int32_t top = 0; top < size.cy; top += rows) {
        const Patch part = band.over({0, top, size.cx, std::min(top + rows, size.cy)});
        for (int32_t y = top; y < part.place.bottom; ++y) {
            int32_t line = y;
            ZEL_TRY(codec.decode(part.part({0, y, size.cx, y + 1}), &line));
        }
        ZEL_TRY(addHalved(raster, part, picture));
    }
    return kOk;
}

// Where a line belongs is known only when it is there.
Result decodeInAnyOrder(const CodecHandle& codec, const Patch& picture) {
    OwnedPatch spare;
    ZEL_TRY(spare.allocate(picture.colorId, {0, 0, picture.width(), 1}));
    for (int32_t done = 0, line = 0; done < picture.height(); ++done) {
        ZEL_TRY(codec.decode(spare, &line));
        if (line < 0 || line >= picture.height()) return kBadArgument;
        convert(picture, spare.over(moved(spare.place, 0, line)));
    }
    return kOk;
}

Result decodePass(const CodecHandle& codec, const Patch& picture) {
    for (int32_t y = 0; y < picture.height(); ++y) {
        int32_t line = y;
        ZEL_TRY(codec.decode(picture.part({0, y, picture.width(), y + 1}), &line));
    }
    return kOk;
}

// Several threads draw pages, and together such pictures would fill a phone: one at a time.
Result decodeWhole(const CodecHandle& codec, const Raster& raster, const Patch& picture) {
    static std::mutex oneAtATime;
    const std::lock_guard guard(oneAtATime);
    OwnedPatch whole;
    ZEL_TRY(whole.allocate(raster.lines.colorId, rectOf(raster.lines.size)));
    for (uint32_t pass = 0; pass < std::max(raster.lines.passes, 1u); ++pass)
        ZEL_TRY(raster.lines.inAnyOrder ? decodeInAnyOrder(codec, whole) : decodePass(codec, whole));
    return addHalved(raster, whole, picture);
}

class CManagedNonJpegDecoder final : public BandDecoder {
public:
    explicit CManagedNonJpegDecoder(const DecoderSource& source) : m_source(source) {}

    // Smaller than its header says when there is no room for all of it, and when a GIF's first picture is.
    Result GetOrigSize(double* width, double* height) override {
        ZEL_TRY(PrepareDecData());
        *width = m_size.cx;
        *height = m_size.cy;
        return kOk;
    }

    Result HasMask(bool* has) override {
        ZEL_TRY(PrepareDecData());
        *has = m_lines.colorId == kColorRgba32 && !m_source.greyOnly;
        return kOk;
    }

    void dropUnread() override {
        if (m_largestRead == kNone) return;
        for (int i = 0; i < m_largestRead; ++i) m_levels[i].reset();
        m_largestRead = kNone;
    }

private:
    static constexpr int kNone = INT32_MAX;

    // A picture that could never be held answers 3: it leaves its place blank, and nobody waits for memory.
    Result PrepareDecData() {
        if (m_size.cx > 0) return kOk;
        CodecHandle codec;
        Lines lines;
        ZEL_TRY(open(m_source, codec, lines));
        const auto fits = [&](int halvings) {
            const __tag_size size = halved(lines.size, halvings);
            return int64_t{size.cx} * size.cy <= kMostBytes / bytesPerPixel(lines.colorId);
        };
        if (!lines.comeDown() && !fits(0)) return kUnsupported;
        while (!fits(m_ownHalvings)) ++m_ownHalvings;
        m_lines = lines;
        m_size = halved(lines.size, m_ownHalvings);
        return kOk;
    }

    Result decode(int halvings, OwnedPatch& picture) const {
        CodecHandle codec;
        Lines lines;
        ZEL_TRY(open(m_source, codec, lines));
        // Somebody may have put another file in its place.
        if (lines.size != m_lines.size || lines.colorId != m_lines.colorId) return kBadArgument;
        const Raster raster = {m_source, lines, m_ownHalvings + halvings};
        OwnedPatch made;
        ZEL_TRY(made.allocate(raster.colorId(), rectOf(halved(lines.size, raster.halvings))));
        ZEL_TRY(lines.comeDown() ? decodeInBands(codec, raster, made) : decodeWhole(codec, raster, made));
        picture = std::move(made);
        return kOk;
    }

    // From the nearest larger one that is there, or from the file.
    Result makeLevel(int halvings) {
        m_largestRead = std::min(m_largestRead, halvings);
        if (int(m_levels.size()) <= halvings) m_levels.resize(halvings + 1);
        int from = halvings;
        while (from > 0 && !m_levels[from]) --from;
        if (!m_levels[from]) return decode(halvings, m_levels[halvings]);
        for (; from < halvings; ++from) ZEL_TRY(halve(m_levels[from + 1], m_levels[from]));
        return kOk;
    }

    Result readBand(const Read& band) override {
        ZEL_TRY(PrepareDecData());
        const Reduction reduction(m_size, band.zoomed);
        ZEL_TRY(makeLevel(reduction.halvings()));
        return reduction.make(band, m_levels[reduction.halvings()]);
    }

    const DecoderSource m_source;
    Lines m_lines;
    int m_ownHalvings = 0;  // of a picture that is too large as the file has it
    __tag_size m_size = {};
    std::vector<OwnedPatch> m_levels;  // the first as the file has it, the others premultiplied; some are empty
    int m_largestRead = kNone;         // its halvings, since the last cleaning up
};

}  // namespace

Result openRasterDecoder(const DecoderSource& source, std::unique_ptr<CManagedDecoder>& decoder) {
    if (source.size.cx < 1 || source.size.cy < 1) return kBadArgument;
    decoder = std::make_unique<CManagedNonJpegDecoder>(source);
    return kOk;
}

}  // namespace DozezUveraEngine
