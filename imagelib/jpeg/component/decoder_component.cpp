/*
 * Wraps the core JPEG decoder in the function table of a component. init opens the stream and
 * reads the picture's facts, setProp chooses region and output size, and decScanlines delivers the
 * result as planes or, for RGB files, as pixels. The requested rectangle and the reduction
 * together determine the output rectangle, which is worked out again when either changes. A first
 * read of the whole picture takes one call to the core; other reads go row by row of MCUs, where
 * an index saves time. Apart from the level, properties are refused until init has succeeded.
 */
#include <algorithm>
#include <cstring>

#include "imagelib/components/file_type.h"
#include "imagelib/components/instance.h"
#include "imagelib/components/properties.h"
#include "imagelib/jpeg/component/edges.h"
#include "imagelib/jpeg/decoder/frame.h"
#include "imagelib/jpeg/jpeg.h"
#include "imagelib/jpeg/stream.h"
#include "imagelib/pixels/color_id.h"
#include "platform/rect.h"

// The decoder core as a component: regions, reductions and planes for callers who think in pixels.

namespace {

using jpeg::PlaneLayout;

// An index saves reading the photo from the top for every band. One entry for 8 MCUs costs 60 KB at 12 megapixels; a
// header that lies about its size gets no more than a megabyte.
constexpr uint32_t kOwnIndexInterval = 8;
constexpr uint32_t kLargestOwnIndex = 1 << 20;

constexpr uint32_t kLargestReadBuffer = 131072;

// Owns the core decoder but not the stream it reads. The core is null before init and after an
// init that failed.
struct JpegDecoderComponent : ComponentInstance {
    ~JpegDecoderComponent() {
        if (core) zjlJpgDecoderDestroy(core);
    }

    JpgDecoderHandle core = nullptr;
    MProgress progress = {};

    __tag_size size = {};
    JpgSize mcu = {};
    bool rgb = false;
    uint32_t colorId = 0;      // of what is delivered
    uint32_t fileColorId = 0;  // of what the file holds, with fewer colours than light
    uint32_t bitsPerPixel = 0;

    __tag_rect requested = {};  // in pixels of the picture, as set: it may reach beyond
    __tag_rect output = {};     // in reduced pixels, grown to whole MCUs
    __tag_size outputSize = {};
    int32_t reduction = 1;
    bool wholeImage = false;  // nothing was read yet, and all of it is wanted
    // Set once the application gives an interval, an index or memory for one; until then questions
    // about the index are answered as if there were none.
    bool callerHasIndex = false;
};

JpegDecoderComponent* self(MComponentHandle component) { return static_cast<JpegDecoderComponent*>(component); }

// This and roundUp expect values that aren't negative, and take steps that are no power of two:
// with a step of 24, 50 goes down to 48 or up to 72.
int32_t roundDown(int32_t value, int32_t step) { return value / step * step; }
int32_t roundUp(int32_t value, int32_t step) { return (value + step - 1) / step * step; }
// Adds after dividing, so values near the upper limit don't overflow.
int32_t divideUp(int32_t value, int32_t by) { return value / by + (value % by != 0); }

// Planes are measured in whole MCUs, because that is how the core fills them: 100 pixels with MCUs
// of 16 take 112. The 64-bit sizes let answerLayout notice planes too large to report.
PlaneLayout layoutOf(const JpegDecoderComponent& decoder) {
    const int64_t width = roundUp(decoder.outputSize.cx, decoder.mcu.width);
    const int64_t height = roundUp(decoder.outputSize.cy, decoder.mcu.height);
    return jpeg::planeLayout(decoder.rgb ? kOldBgr24 : decoder.colorId, width, height);
}

// What the decoder will deliver for the requested region.
void updateRegion(JpegDecoderComponent& decoder) {
    const int32_t z = decoder.reduction;
    // Cuts a range to the picture, then widens it to MCU borders without leaving the picture. For
    // a size of 100 and MCUs of 16, 20 to 50 becomes 16 to 64, and 90 to 130 becomes 80 to 100.
    // The outer max turns a reversed range into an empty one instead of a negative one.
    const auto grown = [](int32_t from, int32_t to, int32_t size, int32_t mcu) {
        const int32_t low = roundDown(std::clamp(from, 0, size), mcu);
        return std::pair(low, std::max(low, std::min(roundUp(std::clamp(to, 0, size), mcu), size)));
    };
    const auto [left, right] =
        grown(decoder.requested.left, decoder.requested.right, decoder.size.cx, decoder.mcu.width);
    const auto [top, bottom] =
        grown(decoder.requested.top, decoder.requested.bottom, decoder.size.cy, decoder.mcu.height);
    // The near edges round down and the far ones up, so no partly covered pixel is lost: 80 to 100
    // at a reduction of 8 gives 10 to 13.
    decoder.output = {left / z, top / z, divideUp(right, z), divideUp(bottom, z)};
    decoder.outputSize = {widthOf(decoder.output), heightOf(decoder.output)};
    // The flag is cleared here but not set again: asking for the whole picture later still reads
    // by MCUs.
    if (__tag_rect{left, top, right, bottom} != __tag_rect{0, 0, decoder.size.cx, decoder.size.cy})
        decoder.wholeImage = false;
}

// The reduction that gives this size of the requested region.
Result setOutputSize(JpegDecoderComponent& decoder, const __tag_size& wanted) {
    // Compares with the region as it was set, not as grown to MCUs, so a region has to be set
    // before its output size.
    const __tag_rect& region = decoder.requested;
    const auto gives = [&](int32_t z) {
        return divideUp(region.right, z) - region.left / z == wanted.cx &&
               divideUp(region.bottom, z) - region.top / z == wanted.cy;
    };
    // Tries 1, 2, 4 and 8 and takes the first that fits both sides; 16 means none did. A width of
    // 101 from the left edge gives 101, 51, 26 or 13.
    int32_t reduction = 1;
    while (reduction <= 8 && !gives(reduction)) reduction *= 2;
    const bool fits = reduction <= 8;
    // A size that can't be had falls back to full size. Core and region are still brought in line
    // with that before the error is returned.
    decoder.reduction = fits ? reduction : 1;
    const auto divisor = static_cast<uint32_t>(decoder.reduction);
    const JpgResult result = zjlJpgDecoderSetProp(decoder.core, kJpgDecScale, &divisor, sizeof divisor);
    if (result != kJpgOk) return MdUtilsDecodeConvertResult(result);
    updateRegion(decoder);
    return fits ? kOk : kUnsupported;
}

// The result code isn't passed on; the value starts zeroed, so it isn't undefined if the core
// writes nothing.
template <class Value>
Value coreValue(JpgDecoderHandle core, JpgDecProperty id) {
    Value value = {};
    zjlJpgDecoderGetProp(core, id, &value, sizeof value);
    return value;
}

// 0 when the application has no colour id for the layout.
uint32_t colorIdOf(JpgDecoderHandle core) {
    switch (coreValue<JpgSampling>(core, kJpgDecSampling)) {
        case kJpg420:
            return kOldYuvPlanar22;
        case kJpg422:
            return kOldYuvPlanar21;
        case kJpg440:
            return kOldYuvPlanar12;
        case kJpg444:
            return kOldYuvPlanar11;
        case kJpgGrey:
            return kOldGray8;
        default:
            break;
    }
    // Layouts outside the named samplings are told by how many light samples share one colour
    // sample, across and down.
    const auto ratio = coreValue<JpgSize>(core, kJpgDecChromaRatio);
    if (ratio == JpgSize{2, 1}) return kOldYuvPlanar21;
    if (ratio == JpgSize{4, 1}) return kOldYuvPlanar41;
    if (ratio == JpgSize{2, 4}) return kColorYuvPlanar24;
    if (ratio == JpgSize{1, 4}) return kColorYuvPlanar14;
    if (ratio == JpgSize{3, 1}) return kColorYuvPlanar31;
    return 0;
}

// Measures the stream by seeking to its end and puts the position back. The size is rounded up to
// whole kilobytes and capped: 5000 bytes give 5120, and a stream that can't seek to its end gives
// 0.
uint32_t readBufferFor(const jpeg::Stream& stream) {
    const uint32_t place = stream.tell();
    const uint32_t size = stream.seek(kFromEnd, 0) ? stream.tell() : 0;
    stream.seek(kFromStart, static_cast<int32_t>(place));
    return std::min(size / 1024 * 1024 + (size % 1024 ? 1024 : 0), kLargestReadBuffer);
}

void makeOwnIndex(JpgDecoderHandle core) {
    const auto mcus = coreValue<JpgSize>(core, kJpgDecMcuCount);
    // 250 by 188 MCUs need 32 entries a row. With three components an entry takes 4 + 2 * 3 = 10
    // bytes, so the index takes 32 * 188 * 10 = 60160.
    const uint32_t perRow = static_cast<uint32_t>(divideUp(mcus.width, kOwnIndexInterval));
    const uint32_t entrySize = 4 + 2 * coreValue<uint32_t>(core, kJpgDecComponents);
    const uint32_t bytes = std::min(perRow * static_cast<uint32_t>(mcus.height) * entrySize, kLargestOwnIndex);
    // Without memory for it everything works, only slower.
    zjlJpgDecoderSetProp(core, kJpgDecIndexMemory, &bytes, sizeof bytes);
}

Result readFacts(JpegDecoderComponent& decoder) {
    decoder.colorId = colorIdOf(decoder.core);
    if (!decoder.colorId) return kUnsupported;
    // Noted before the colour id may change below, since the file's own layout is still needed at
    // full size.
    decoder.fileColorId = decoder.colorId;
    decoder.rgb = coreValue<uint32_t>(decoder.core, kJpgDecRgb) != 0;
    // readPixels takes one sample of each plane for every pixel, which needs three planes of equal
    // size.
    if (decoder.rgb && decoder.colorId != kOldYuvPlanar11) return kUnsupported;
    // When the application wants chroma kept, the delivered layout is 4:4:4 at every reduction.
    // With a reduction the core supplies it; at full size decScanlines widens the planes itself.
    if (coreValue<JpgSampling>(decoder.core, kJpgDecSampling) <= kJpg422 &&
        sharedValue<uint32_t>(decoder.manager, kSharedJpegKeepChroma)) {
        constexpr uint32_t kOn = 1;
        zjlJpgDecoderSetProp(decoder.core, kJpgDecKeepChroma, &kOn, sizeof kOn);
        decoder.colorId = kOldYuvPlanar11;
    }
    const auto size = coreValue<JpgSize>(decoder.core, kJpgDecSize);
    decoder.size = {size.width, size.height};
    decoder.mcu = coreValue<JpgSize>(decoder.core, kJpgDecMcuSize);
    decoder.bitsPerPixel =
        coreValue<uint32_t>(decoder.core, kJpgDecPrecision) * coreValue<uint32_t>(decoder.core, kJpgDecComponents);
    decoder.requested = decoder.output = {0, 0, size.width, size.height};
    // Even until somebody sets a region: callers halve it for their chroma planes.
    decoder.outputSize = {roundUp(size.width, 2), roundUp(size.height, 2)};
    decoder.reduction = 1;
    // The one place that allows the read in a single call.
    decoder.wholeImage = true;
    return kOk;
}

Result init(MComponentHandle component, void* source) {
    if (!component || !source) return kBadArgument;
    JpegDecoderComponent& decoder = *self(component);
    // A component may be initialised again; the core of the previous picture goes first.
    if (decoder.core) zjlJpgDecoderDestroy(std::exchange(decoder.core, nullptr));

    JpgDecParam param = {};
    param.stream = static_cast<MStreamHandle>(source);
    param.streamAccess = sharedValue<JpgStreamProc>(decoder.manager, kSharedJpegStreamProc);
    const jpeg::Stream stream(param.stream, param.streamAccess);
    // Remembered so that a failed init can hand the stream back at the position it had.
    const uint32_t place = stream.tell();
    param.indexInterval = sharedValue<uint32_t>(decoder.manager, kSharedJpegIndexInterval);
    decoder.callerHasIndex = param.indexInterval != 0;
    const auto bufferSize = sharedValue<uint32_t>(decoder.manager, kSharedJpegReadBuffer);
    param.bufferSize = bufferSize ? bufferSize : readBufferFor(stream);

    const JpgResult opened = zjlJpgDecoderCreate(&decoder.core, &param);
    const Result result = opened == kJpgOk ? readFacts(decoder) : MdUtilsDecodeConvertResult(opened);
    if (result == kOk) {
        // Skipped if the application asked for an index interval, so its choice isn't replaced.
        if (!decoder.callerHasIndex) makeOwnIndex(decoder.core);
        return kOk;
    }
    // The core can exist here, when it opened the file but readFacts refused it. Setting it to
    // null makes later property calls answer kNotReady.
    if (decoder.core) zjlJpgDecoderDestroy(std::exchange(decoder.core, nullptr));
    stream.seek(kFromStart, static_cast<int32_t>(place));
    return result;
}

Result destroy(MComponentHandle component) {
    if (!component) return kBadArgument;
    destroyInstance(self(component));
    return kOk;
}

// The decoder's own index is nobody's business.
Result answerIndex(const JpegDecoderComponent& decoder, uint32_t id, void* value, int32_t size) {
    JpgIndexInfo index = {};
    const JpgResult result =
        decoder.callerHasIndex ? zjlJpgDecoderGetProp(decoder.core, kJpgDecIndex, &index, sizeof index) : kJpgNotReady;
    if (result != kJpgOk) return result;
    if (id == kPropMcuIndexSize) return giveValue(index.size, value, asNumber(size));
    // Some ask with four bytes, only to see whether there is one.
    return size == static_cast<int32_t>(sizeof index.data) ? giveValue(index.data, value, size)
                                                           : giveValue(uint32_t{1}, value, size);
}

Result answerLayout(const JpegDecoderComponent& decoder, uint32_t id, void* value, int32_t size) {
    const PlaneLayout layout = layoutOf(decoder);
    MPlaneValues values = {};
    for (int i = 0; i < 3; ++i) {
        // The answer holds 32-bit numbers, so a larger plane is reported as an error rather than
        // cut off.
        if (layout.size[i] > INT32_MAX) return kNoMemory;
        values.plane[i] = static_cast<int32_t>(id == kPropPlaneSizes ? layout.size[i] : layout.pitch[i]);
    }
    return giveValue(values, value, size);
}

Result getProp(MComponentHandle component, uint32_t id, void* value, int32_t size) {
    if (!component || !value) return kBadArgument;
    JpegDecoderComponent& decoder = *self(component);
    // Comes before the check for a core, so the level can be asked before init.
    if (id == kPropLevel) return giveValue(kLevelRegions, value, size);
    if (!decoder.core) return kNotReady;
    switch (id) {
        case kPropImageSize:
            return giveValue(decoder.size, value, size);
        case kPropProgress:
            return giveValue(decoder.progress, value, size);
        case kPropBitsPerPixel:
            return giveValue(decoder.bitsPerPixel, value, size);
        case kPropRegion:
            return giveValue(decoder.output, value, size);
        case kPropOutputSize:
            return giveValue(decoder.outputSize, value, size);
        case kPropSourceColor:
            // RGB files are announced as the interleaved pixels that decScanlines makes of them,
            // not as the planes inside the core.
            return giveValue(decoder.rgb ? kOldBgr24 : decoder.colorId, value, size);
        case 0x1501:
            return kUnsupported;
        case 0x1503:
            return giveValue(uint32_t{1}, value, size);
        case kPropPlaneSizes:
        case kPropPlanePitches:
            return answerLayout(decoder, id, value, size);
        case kPropProgressive:
            return giveValue(uint32_t{coreValue<uint32_t>(decoder.core, kJpgDecScanType) == 1}, value, size);
        case kPropRgbJpeg:
            return giveValue(uint32_t{decoder.rgb}, value, size);
        case 0x1508:
            return giveValue(uint32_t{1}, value, asNumber(size));
        case kPropSmallMcu:
            return giveValue(uint32_t{coreValue<uint32_t>(decoder.core, kJpgDecMcuBlocks) <= 7}, value, size);
        case kPropMcuIndex:
        case kPropMcuIndexSize:
            return answerIndex(decoder, id, value, size);
        case kPropBuildMcuIndex:
            if (!decoder.callerHasIndex) return kBadArgument;
            // Building the index counts as reading, so the next decode goes by MCUs instead of by
            // a single pass from the top.
            decoder.wholeImage = false;
            return MdUtilsDecodeConvertResult(
                zjlJpgDecoderGetProp(decoder.core, kJpgDecBuildIndex, value, static_cast<uint32_t>(size)));
        case kPropMcuSize:
            return giveValue(decoder.mcu, value, size);
        default:
            return kBadArgument;
    }
}

Result setProp(MComponentHandle component, uint32_t id, void* value, int32_t size) {
    if (!component) return kBadArgument;
    JpegDecoderComponent& decoder = *self(component);
    if (!decoder.core) return kNotReady;
    if (size < 4) return kBadArgument;
    // Hands over the setting's address and size, so each caller must pass exactly the type the
    // core expects for that property.
    const auto setOnCore = [&](JpgDecProperty property, const auto& setting) {
        return MdUtilsDecodeConvertResult(zjlJpgDecoderSetProp(decoder.core, property, &setting, sizeof setting));
    };
    switch (id) {
        case kPropLevel:
        case kPropImageSize:
        case kPropBitsPerPixel:
        case 0x1501:
            return kUnsupported;
        case kPropProgress:
            // A null value removes the callback. Both ways lead to the call below, so the core
            // doesn't keep the old one.
            if (!value)
                decoder.progress = {};
            else if (!takeValue(decoder.progress, value, size))
                return kBadArgument;
            return setOnCore(kJpgDecProgress, JpgProgress{decoder.progress.function, decoder.progress.user});
        case kPropRegion:
            // The rectangle is kept as given and the current reduction applied to it, so a region
            // set after the output size changes that size.
            if (takeValue(decoder.requested, value, size)) updateRegion(decoder);
            return kOk;
        case kPropOutputSize: {
            __tag_size wanted;
            return takeValue(wanted, value, size) ? setOutputSize(decoder, wanted) : kBadArgument;
        }
        case 0x1508:
            return kOk;
        case kPropStream: {
            MStreamHandle stream;
            return takeValue(stream, value, size) && stream ? setOnCore(kJpgDecStream, stream) : kBadArgument;
        }
        case kPropMcuIndex: {
            // Here the size argument is the length of the index itself, and the value points to
            // its data.
            const Result result = setOnCore(kJpgDecIndex, JpgIndexInfo{static_cast<uint32_t>(size), value});
            decoder.callerHasIndex |= result == kOk;
            return result;
        }
        case kPropMcuIndexMemory: {
            uint32_t bytes;
            if (!takeValue(bytes, value, size)) return kBadArgument;
            // The index made by init is dropped first. Once callerHasIndex is set, answerIndex
            // reports whatever index the core has, and that should be the caller's.
            if (!decoder.callerHasIndex) jpeg::dropIndex(*decoder.core);
            decoder.callerHasIndex = true;
            return setOnCore(kJpgDecIndexMemory, bytes);
        }
        default:
            return kBadArgument;
    }
}

// What the core writes.
uint32_t coreColorOf(const JpegDecoderComponent& decoder) {
    // The two differ only when chroma is kept: at full size the core still writes the file's
    // smaller colour planes.
    return decoder.reduction == 1 ? decoder.fileColorId : decoder.colorId;
}

// Four samples, each of them twice.
uint64_t doubled(uint32_t samples) {
    // Spreads the bytes apart in two steps, then fills the gaps: 0x44332211 becomes
    // 0x0000443300002211, then 0x0044003300220011, and at last 0x4444333322221111.
    uint64_t bytes = samples;
    bytes = (bytes | bytes << 16) & 0x0000FFFF0000FFFF;
    bytes = (bytes | bytes << 8) & 0x00FF00FF00FF00FF;
    return bytes | bytes << 8;
}

// From right to left: `to` may begin where `from` does.
void widenRow(uint8_t* to, const uint8_t* from, int32_t width) {
    // Counts the whole pairs. For a width of 13 that is 6: sample 6 goes once to the end, samples
    // 5 and 4 are doubled singly, and the remaining four in one block.
    int32_t left = width / 2;
    if (width % 2) to[width - 1] = from[left];
    for (; left % 4; --left) to[2 * left - 1] = to[2 * left - 2] = from[left - 1];
    for (; left > 0; left -= 4) {
        uint32_t samples;
        // All four samples are copied out before anything is stored: for the first block of a row
        // that widens in place, source and target start at the same byte.
        std::memcpy(&samples, from + left - 4, sizeof samples);
        const uint64_t pairs = doubled(samples);
        std::memcpy(to + 2 * (left - 4), &pairs, sizeof pairs);
    }
}

// At full size there is no more colour detail than the file has. From the bottom up, so that each row is read before
// its place is taken.
void widenInPlace(uint8_t* plane, int32_t pitch, int32_t width, int32_t height, int32_t rowsForOne) {
    for (int32_t y = height - 1; y >= 0; --y) {
        uint8_t* const to = plane + ptrdiff_t{y} * pitch;
        // Within a group the lowest row is widened and those above copy the row below them. With 5
        // rows and two for one, row 4 comes from source row 2, row 3 from source row 1, row 2
        // copies row 3, row 1 comes from source row 0, and row 0 copies row 1. The second
        // condition covers a last group that is cut short.
        if ((y + 1) % rowsForOne && y + 1 < height)
            std::memcpy(to, to + pitch, static_cast<size_t>(width));
        else
            widenRow(to, plane + ptrdiff_t{y / rowsForOne} * pitch, width);
    }
}

// The region, as planes, in one go.
JpgResult readPlanes(JpegDecoderComponent& decoder, uint8_t* const planes[3], const int32_t pitches[3]) {
    const int32_t z = decoder.reduction;
    // The single pass can be used once; asking resets the flag, so a repeated read takes the MCU
    // path even if this one fails.
    if (std::exchange(decoder.wholeImage, false)) {
        int32_t firstLine = 0, lineCount = decoder.size.cy;
        return zjlJpgDecoderScanlines(decoder.core, planes, pitches, &firstLine, &lineCount);
    }
    // Follows the layout the core writes, which at full size may have smaller colour planes than
    // the one delivered.
    const JpgSize factors = jpeg::chromaFactors(coreColorOf(decoder));
    // Output edges are in reduced pixels; multiplying by the reduction brings them back to picture
    // pixels and from there to MCU numbers.
    const int32_t left = decoder.output.left * z / decoder.mcu.width;
    const int32_t right =
        std::min(divideUp(decoder.output.right * z, decoder.mcu.width), divideUp(decoder.size.cx, decoder.mcu.width));
    const int32_t top = decoder.output.top * z / decoder.mcu.height;
    const int32_t bottom = std::min(divideUp(decoder.output.bottom * z, decoder.mcu.height),
                                    divideUp(decoder.size.cy, decoder.mcu.height));
    // Copies of the pointers, since they move on with each row while the caller's must stay.
    uint8_t* to[3] = {planes[0], planes[1], planes[2]};
    int32_t steps[3] = {pitches[0], pitches[1], pitches[2]};
    JpgPlaneSet set{to, steps};
    for (int32_t row = top; row < bottom; ++row) {
        JpgMcuRequest request = {kJpgMcuSamples, right - left, left, row, {&set}};
        if (const JpgResult result = zjlJpgDecoderReadMCUs(decoder.core, &request); result != kJpgOk) return result;
        // An MCU 16 lines high gives 8 lines at a reduction of 2; colour planes with half the
        // height then move on by 4.
        const ptrdiff_t lines = decoder.mcu.height / z;
        to[0] += lines * pitches[0];
        // Stops at a null plane, so a grey picture needs no colour planes.
        for (int i = 1; i < 3 && to[i]; ++i) to[i] += lines / factors.height * pitches[i];
    }
    return kJpgOk;
}

// Red, green and blue become pixels with the bytes blue, green, red.
Result readPixels(JpegDecoderComponent& decoder, uint8_t* to, int32_t pitch) {
    // Room for whole blocks of 8, since the core writes past the visible edge: 100 by 75 takes 104
    // by 80.
    const int32_t width = roundUp(decoder.outputSize.cx, 8), height = roundUp(decoder.outputSize.cy, 8);
    const uint64_t size = static_cast<uint64_t>(width) * static_cast<uint64_t>(height);
    if (size > INT32_MAX) return kNoMemory;
    Block block;
    if (!block.reserve(3 * size)) return kNoMemory;
    // One allocation holds red, green and blue one after the other.
    uint8_t* const planes[3] = {block.data(), block.data() + size, block.data() + 2 * size};
    const int32_t pitches[3] = {width, width, width};
    const JpgResult result = readPlanes(decoder, planes, pitches);
    if (result != kJpgOk) return MdUtilsDecodeConvertResult(result);
    // Copies the output rectangle, not outputSize, which may be a pixel larger because it starts
    // out rounded up to even.
    const int32_t columns = widthOf(decoder.output);
    const int32_t rows = heightOf(decoder.output);
    for (int32_t y = 0; y < rows; ++y) {
        uint8_t* pixel = to + static_cast<ptrdiff_t>(y) * pitch;
        const ptrdiff_t line = static_cast<ptrdiff_t>(y) * width;
        for (int32_t x = 0; x < columns; ++x, pixel += 3)
            for (int i = 0; i < 3; ++i) pixel[i] = planes[2 - i][line + x];
    }
    return kOk;
}

Result decScanlines(MComponentHandle component, uint8_t* const* planes, const int32_t* pitches, int32_t* firstLine,
                    int32_t* lineCount) {
    if (!component || !planes || !planes[0] || !pitches) return kBadArgument;
    JpegDecoderComponent& decoder = *self(component);
    if (!decoder.core) return kNotReady;
    const int32_t lines = heightOf(decoder.output);
    if (firstLine) *firstLine = decoder.output.top * decoder.reduction;
    if (lineCount) *lineCount = lines;
    // An empty region is a success that leaves the planes untouched.
    if (isEmpty(decoder.output)) return kOk;
    if (decoder.rgb) return readPixels(decoder, planes[0], pitches[0]);

    const JpgResult result = readPlanes(decoder, planes, pitches);
    if (result != kJpgOk) return MdUtilsDecodeConvertResult(result);
    // True if the last reduced column reaches past the picture: a width of 101 halved gives 51
    // columns, which stand for 102 pixels.
    const bool cutRight = decoder.output.right * decoder.reduction > decoder.size.cx;
    const bool cutBottom = decoder.output.bottom * decoder.reduction > decoder.size.cy;
    // Has to come before the widening: it works on the layout the core wrote, and the widened rows
    // then take over the corrected samples.
    jpeg::touchUpEdges({coreColorOf(decoder), planes, pitches, decoder.outputSize, lines, cutRight, cutBottom});
    // Happens at full size with chroma kept. The planes must already have room for full-size
    // colour, as layoutOf reports for the delivered colour id.
    if (coreColorOf(decoder) != decoder.colorId)
        for (int i = 1; i < 3; ++i)
            widenInPlace(planes[i], pitches[i], decoder.outputSize.cx, lines,
                         jpeg::chromaFactors(decoder.fileColorId).height);
    return kOk;
}

constexpr ComponentName kName = {kJpegDecoder, {2, 0, 2}, "01252007"};
constexpr MDecoderTable kTable = {init,         destroy, getTypeID<kName>, getVersionInfo<kName>, getProp, setProp,
                                  decScanlines, nullptr, nullptr};

}  // namespace

Result MDecoder_ZJL2Create(ZMCMHandle manager, MComponentHandle* component) {
    // The new instance has no core yet; it is opened by init through the table.
    return createInstance<JpegDecoderComponent>(manager, component, &kTable);
}
