#include <vector>

#include "render/pixels/halve.h"
#include "render/sources/codec_handle.h"
#include "render/sources/reduction.h"

// PNG, GIF and BMP are decoded whole, and halved as reads ask for it; so are the JPEG photos that the image editor
// cannot read. What is larger than the reads goes afterwards: the decorations of a few pages would fill a phone.

namespace DozezUveraEngine {
namespace {

constexpr int64_t kMostBytes = 256 << 20;  // the size comes from the file
constexpr uint32_t kFamilyAndDepth = 0x6F000000;

// How a codec delivers a picture.
struct Lines {
    __tag_size size = {};
    uint32_t colorId = kColorRgb24;
    uint32_t passes = 1;
    bool inAnyOrder = false;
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

    if (lines.size.cx < 1 || lines.size.cy < 1) return kBadArgument;
    return int64_t{lines.size.cx} * lines.size.cy > kMostBytes / bytesPerPixel(lines.colorId) ? kNoMemory : kOk;
}

Result decodeInOrder(const CodecHandle& codec, const Patch& picture) {
    for (int32_t y = 0; y < picture.height(); ++y) {
        int32_t line = y;
        ZEL_TRY(codec.decode(picture.part({0, y, picture.width(), y + 1}), &line));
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

Result decodeWhole(const DecoderSource& source, OwnedPatch& picture) {
    constexpr uint32_t kReadable = kFormatPng | kFormatGif | kFormatBmp | kFormatJpeg;
    if (!(source.format & kReadable)) return kUnsupported;
    CodecHandle codec;
    Lines lines;
    ZEL_TRY(codec.open(source.context.components(), source.stream, source.format));
    ZEL_TRY(describe(codec, source.format, lines));
    ZEL_TRY(codec.set(kPropColor, lines.colorId));
    ZEL_TRY(picture.allocate(lines.colorId, rectOf(lines.size)));
    for (uint32_t pass = 0; pass < std::max(lines.passes, 1u); ++pass)
        ZEL_TRY(lines.inAnyOrder ? decodeInAnyOrder(codec, picture) : decodeInOrder(codec, picture));
    if (!source.greyOnly || picture.colorId == kColorCoverage) return kOk;

    OwnedPatch grey;
    ZEL_TRY(grey.allocate(kColorCoverage, picture.place));
    convert(grey, picture);
    picture = std::move(grey);
    return kOk;
}

class CManagedNonJpegDecoder final : public BandDecoder {
public:
    explicit CManagedNonJpegDecoder(const DecoderSource& source) : m_source(source) {}

    // A GIF's first picture can be smaller than its header says.
    Result GetOrigSize(double* width, double* height) override {
        if (m_source.format == kFormatGif) ZEL_TRY(PrepareDecData());
        *width = m_source.size.cx;
        *height = m_source.size.cy;
        return kOk;
    }

    Result HasMask(bool* has) override {
        ZEL_TRY(PrepareDecData());
        *has = m_isTransparent;
        return kOk;
    }

    void dropUnread() override {
        if (m_largestRead == kNone) return;
        for (int i = 0; i < m_largestRead; ++i) m_levels[i].reset();
        m_largestRead = kNone;
    }

private:
    static constexpr int kNone = INT32_MAX;

    Result PrepareDecData() { return m_levels.empty() ? decode() : kOk; }

    Result decode() {
        OwnedPatch picture;
        ZEL_TRY(decodeWhole(m_source, picture));
        m_source.size = {picture.width(), picture.height()};
        m_isTransparent = picture.colorId == kColorRgba32;
        m_levels.resize(std::max<size_t>(m_levels.size(), 1));
        m_levels.front() = std::move(picture);
        return kOk;
    }

    // From the nearest larger one that is still there.
    Result makeLevel(int halvings) {
        m_largestRead = std::min(m_largestRead, halvings);
        if (int(m_levels.size()) <= halvings) m_levels.resize(halvings + 1);
        int from = halvings;
        while (from > 0 && !m_levels[from]) --from;
        if (!m_levels[from]) ZEL_TRY(decode());
        for (; from < halvings; ++from) ZEL_TRY(halve(m_levels[from + 1], m_levels[from]));
        return kOk;
    }

    Result readBand(const Read& band) override {
        ZEL_TRY(PrepareDecData());
        const Reduction reduction(m_source.size, band.zoomed);
        ZEL_TRY(makeLevel(reduction.halvings()));
        return reduction.make(band, m_levels[reduction.halvings()]);
    }

    DecoderSource m_source;
    std::vector<OwnedPatch> m_levels;  // the first as the file has it, the others premultiplied; some are empty
    int m_largestRead = kNone;         // its halvings, since the last cleaning up
    bool m_isTransparent = false;
};

}  // namespace

Result openRasterDecoder(const DecoderSource& source, std::unique_ptr<CManagedDecoder>& decoder) {
    if (source.size.cx < 1 || source.size.cy < 1) return kBadArgument;
    decoder = std::make_unique<CManagedNonJpegDecoder>(source);
    return kOk;
}

}  // namespace DozezUveraEngine
