/*
 * Loads a JPEG into a bitmap in bands of a few lines, so that the caller can do other work between
 * them. Starting opens the decoder, picks where the pixels go and says how many steps to expect;
 * each step decodes one band; ending releases everything. Pixels go straight into the caller's
 * bitmap, or into a picture of the load's own that is copied or resampled across at the end. For
 * 565 targets a band may first hold luma and chroma, which are shifted by tables and then
 * converted. The count of finished lines ties the steps together and decides whether there is
 * anything to deliver.
 */
#include "imagelib/bitmap/steps.h"

#include <cstring>
#include <memory>
#include <new>

#include "imagelib/bitmap/decoding.h"
#include "imagelib/convert/convert.h"
#include "imagelib/convert/pool.h"
#include "imagelib/postprocess/mpp.h"

namespace {

// The band's height, the most lines a step asks for and the number of steps told to the caller all
// rest on this one value.
constexpr int32_t kBandLines = 16;

}  // namespace

// The state of one load between calls. The wrapper is destroyed in the destructor's body, thus
// before the tables, the band and the other members go.
struct MdStepLoadRecord {
    ~MdStepLoadRecord() { MdPPWrapperDestroy(wrapper); }

    bool isComplete() const { return linesDone >= target->height; }

    ZMCMHandle manager = nullptr;
    // Used until the load ends, so the caller must keep it alive that long.
    MBITMAP* bitmap = nullptr;  // the caller's
    OwnedBitmap own;
    // May point into this very record, which therefore must not be copied or moved.
    MBITMAP* target = nullptr;  // one of the two
    CodecDecoder decoder;
    int32_t linesDone = 0;

    // Only with a detour through luma and chroma.
    OwnedBitmap band;
    PlaneLayout bandLayout;
    MdPPWrapperHandle wrapper = nullptr;
    // Also tells the steps which way to go: set means decoding into the band, null means decoding
    // into the target.
    MPPHandle conversion = nullptr;
    std::unique_ptr<MChromaTable> tableU, tableV;
};

namespace {

// The decoder reduces by whole powers of two, never below the bitmap's size.
int32_t reductionFor(__tag_size image, const MBITMAP& bitmap, uint32_t scale) {
    auto reduction = int32_t(scale);
    // For a 640x481 photo and a 700x500 bitmap, 8 falls to 4, 2 and 1. For a 320x240 bitmap, 2
    // stays, as 481 / 2 is still 240.
    while (reduction > 1 && (image.cy / reduction < bitmap.height || image.cx / reduction < bitmap.width))
        reduction /= 2;
    return reduction;
}

Result chooseTarget(MdStepLoadRecord& load, __tag_size image, const StepOptions& options) {
    MBITMAP& bitmap = *load.bitmap;
    load.target = &bitmap;
    const int32_t reduction = reductionFor(image, bitmap, options.scale);
    // Lengths are filled up to 16 before the division: 481 becomes 496, and 248 at a reduction of
    // 2.
    const auto reduced = [&](int32_t length) { return int32_t(roundUp(length, 16) / reduction); };
    const __tag_size decoded = {reduced(image.cx), reduced(image.cy)};
    __tag_size own = {};
    // Taken only if the decoded size is at least twice the bitmap's both ways. The photo of
    // 640x481 at reduction 2 is 320x248; for an 80x60 bitmap the picture between is 200x154, which
    // takes 10 steps.
    if (options.halfWay && options.resample == kResampleBilinear && decoded.cx / 2 >= bitmap.width &&
        decoded.cy / 2 >= bitmap.height)
        own = {(decoded.cx + bitmap.width) / 2, (decoded.cy + bitmap.height) / 2};
    else if (options.separate)
        own = sizeOf(bitmap);
    // No size chosen means decoding right into the caller's bitmap, where an unfinished load
    // leaves its lines.
    if (!own.cx) return kOk;
    load.target = &load.own;
    return load.own.allocate(bitmap.colorId, own.cx, own.cy);
}

Result prepareBand(MdStepLoadRecord& load, uint32_t nativeColor, const StepOptions& options) {
    const MBITMAP& target = *load.target;
    ZEL_TRY(PlaneLayout::of(nativeColor, &load.bandLayout));
    // Both formats have the height of the whole target, not of a band. The conversion of a band
    // relies on this when it passes rows counted from the picture's top.
    const MPPFormat from = {nativeColor, target.width, target.height, nullptr};
    const MPPFormat to = {target.colorId, target.width, target.height, nullptr};
    MPPParam param = {};
    param.resample = int32_t(options.resample);
    param.stageMode = kBlocksAndRim;
    param.dither = 1;
    param.alpha = 255;
    // The tables are copied, so the caller's arrays are needed only during the start. A null array
    // leaves its table null and is no failure.
    const auto copyTable = [](const int32_t* offsets, std::unique_ptr<MChromaTable>& table) {
        if (!offsets) return true;
        table.reset(new (std::nothrow) MChromaTable);
        if (table) std::memcpy(table->offset, offsets, sizeof(table->offset));
        return table != nullptr;
    };
    if (!copyTable(options.tableU, load.tableU) || !copyTable(options.tableV, load.tableV)) return kNoMemory;
    return MdPPWrapperCreateEx(load.manager, &load.wrapper, &to, &from, &param, &load.conversion);
}

Result start(MdStepLoadRecord& load, MStreamHandle stream, const StepOptions& options) {
    // Rewinds first, so one stream can serve several loads in turn.
    MStreamSeek(stream, kFromStart, 0);
    CodecDecoder& decoder = load.decoder;
    ZEL_TRY(MCodec_DecodeCreate(load.manager, stream, 0, &decoder.handle));
    __tag_size image = {};
    uint32_t oldColor = 0;
    ZEL_TRY(decoder.get(kPropImageSize, image));
    ZEL_TRY(decoder.get(kPropSourceColor, oldColor));
    uint32_t nativeColor = MdUtilsOldColorID2New(oldColor);
    const bool isYuv = colorFamily(nativeColor) == kFamilyYuv;
    // Must come before all that follows: the band's width and the decoder's region and size are
    // taken from the chosen target.
    ZEL_TRY(chooseTarget(load, image, options));

    const MBITMAP& target = *load.target;
    // A layout that no bitmap can have takes the direct way.
    const bool hasBand = options.throughYuv && isYuv && is565(target.colorId) &&
                         load.band.allocate(nativeColor, target.width, kBandLines) == kOk;
    if (isYuv && options.resetsRange) {
        // The band holds the samples as they are in the file, so only its conversion changes the range.
        if (!hasBand) decoder.set(kPropYuvRange, kYuvBt601Studio);
        // Relabels the colour for the conversion only; the band was allocated before, and its
        // samples stay as they are.
        nativeColor = withYuvRange(nativeColor, kYuvBt601Studio);
    }
    decoder.set(kPropOutputRegion, boundsOf(target));
    decoder.set(kPropOutputSize, sizeOf(target));
    decoder.set(kPropResample, int32_t(options.resample));
    // With a band the decoder is asked for the photo's own colour, so that it hands out luma and
    // chroma unconverted.
    ZEL_TRY(decoder.set(kPropColor, hasBand ? oldColor : codecColor(target.colorId)));
    return hasBand ? prepareBand(load, nativeColor, options) : kOk;
}

Result convertBand(MdStepLoadRecord& load, int32_t lines) {
    const PlaneLayout& layout = load.bandLayout;
    // Changes the band's samples in place, so it has to run before the conversion and once per
    // band.
    ZEL_TRY(s_YUVAdjustWithTable(load.band.plane, load.band.pitch, load.band.width, lines, layout.colorId,
                                 load.tableU.get(), load.tableV.get(), layout.horizontal, layout.vertical));
    // As if the band were a part of the whole picture.
    const Planes whole = planesOf(load.band).at(layout, 0, -load.linesDone);
    const __tag_rect area = {0, load.linesDone, load.target->width, load.linesDone + lines};
    return MPProcess(load.conversion, load.target->plane, &area, load.target->pitch, whole.plane, whole.pitch);
}

Result doStep(MdStepLoadRecord& load) {
    const MBITMAP& target = *load.target;
    // The last band may be shorter: at 154 lines it starts at 144 and has 10.
    int32_t first = load.linesDone, lines = std::min(kBandLines, target.height - first);
    load.decoder.set(kPropOutputRegion, __tag_rect{0, first, target.width, first + lines});
    PlaneLayout layout;
    ZEL_TRY(PlaneLayout::of(target.colorId, &layout));
    // The band is filled from its top each time, while the target is filled from the first missing
    // line on.
    const Planes planes = load.conversion ? planesOf(load.band) : planesOf(target).at(layout, 0, first);
    ZEL_TRY(load.decoder.lines(planes, &first, &lines));
    // The decoder may lower the number of lines. None at all has to fail, or a caller who waits
    // for the end would never get there.
    if (lines < 1) return kReadFailed;
    if (load.conversion) ZEL_TRY(convertBand(load, lines));
    // Only now, as the conversion still needs the old count as its offset. A failed step therefore
    // never counts as done.
    load.linesDone += lines;
    return kOk;
}

// What was decoded beside the caller's bitmap becomes it.
Result deliver(const MdStepLoadRecord& load) {
    // An unfinished picture is dropped, which leaves the caller's bitmap untouched.
    if (load.target != &load.own || !load.isComplete()) return kOk;
    MBITMAP& bitmap = *load.bitmap;
    if (sizeOf(load.own) != sizeOf(bitmap)) return MdBitmapResample(load.manager, &load.own, &bitmap);
    PlaneLayout layout;
    ZEL_TRY(PlaneLayout::of(bitmap.colorId, &layout));
    copyPixels(layout, planesOf(bitmap), planesOf(load.own), bitmap.width, bitmap.height);
    return kOk;
}

}  // namespace

Result startStepLoad(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, MBITMAP* bitmap,
                     const StepOptions& options, MdStepLoadHandle* load, uint32_t* steps) {
    // Cleared before any check, so that a failed start leaves null and not an old handle.
    if (load) *load = nullptr;
    // Stands before the other checks, so a wrong format is told as unsupported even if more is
    // wrong.
    if (fileFormat != kFormatJpeg || (options.throughYuv && options.halfWay)) return kUnsupported;
    const bool scales = options.scale == 1 || options.scale == 2 || options.scale == 4 || options.scale == 8;
    if (!manager || !stream || !bitmap || !load || options.resample > kResampleBilinear || !scales) return kBadArgument;
    if (bitmap->width < 1 || bitmap->height < 1 || !hasPlanes(*bitmap)) return kBadArgument;
    std::unique_ptr<MdStepLoadRecord> made(new (std::nothrow) MdStepLoadRecord);
    if (!made) return kNoMemory;
    made->manager = manager;
    made->bitmap = bitmap;
    ZEL_TRY(start(*made, stream, options));
    // Counted from the target, which may be higher than the bitmap: 240 lines reached through a
    // picture of 368 take 23 steps.
    if (steps) *steps = uint32_t(ceilDiv(made->target->height, kBandLines));
    *load = made.release();
    return kOk;
}

Result MdBitmapLoadStart(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, MBITMAP* bitmap, uint32_t scale,
                         uint32_t resample, MdStepLoadHandle* load, uint32_t* steps) {
    StepOptions options;
    options.scale = scale;
    options.resample = resample;
    // With both set, the bitmap changes only in the call that ends a finished load.
    options.halfWay = options.separate = true;
    return startStepLoad(manager, stream, fileFormat, bitmap, options, load, steps);
}

Result MdBitmapLoadStartEx(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, MBITMAP* bitmap,
                           uint32_t scale, uint32_t resample, MdStepLoadHandle* load, uint32_t* steps,
                           uint32_t throughYuv) {
    return MdBitmapLoadStartExWithUVOffsetTable(manager, stream, fileFormat, bitmap, scale, resample, load, steps,
                                                throughYuv, nullptr, nullptr);
}

Result MdBitmapLoadStartExWithUVOffsetTable(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat,
                                            MBITMAP* bitmap, uint32_t scale, uint32_t resample, MdStepLoadHandle* load,
                                            uint32_t* steps, uint32_t throughYuv, const int32_t* tableU,
                                            const int32_t* tableV) {
    // Neither a separate picture nor one half way is asked for, so each step shows in the caller's
    // bitmap at once.
    StepOptions options;
    options.scale = scale;
    options.resample = resample;
    options.throughYuv = throughYuv != 0;
    options.tableU = tableU;
    options.tableV = tableV;
    return startStepLoad(manager, stream, fileFormat, bitmap, options, load, steps);
}

Result MdBitmapLoadDoStep(MdStepLoadHandle load) {
    if (!load) return kBadArgument;
    // Steps beyond the last do nothing and succeed.
    if (load->isComplete()) return kOk;
    const Result result = doStep(*load);
    // A failure ends the load and frees the record. The handle is dead then and must not be passed
    // to the end call again.
    if (result != kOk) MdBitmapLoadEnd(load);
    return result;
}

Result MdBitmapLoadEnd(MdStepLoadHandle load) {
    if (!load) return kOk;
    // Frees the record on return, after the delivery has read from it. The result is the
    // delivery's, so a failed resampling shows here.
    const std::unique_ptr<MdStepLoadRecord> ending(load);
    ending->decoder.close();
    return deliver(*ending);
}
