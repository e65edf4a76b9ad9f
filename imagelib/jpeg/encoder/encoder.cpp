/*
 * Makes, sets up and ends encoders, and passes pixels and MCUs on to the code that encodes them.
 * Creation runs in two halves: makeState checks the parameters and builds a state without tables,
 * and finishCreation derives scales and codes once the tables are filled from defaults, a decoder
 * or another encoder. Properties then change that state, and those that the header depends on are
 * refused once headerWritten is set. The file is ended by finishFile, which is reached through
 * destruction, the finish property or the call that encodes to another stream.
 */
#include "imagelib/jpeg/encoder/encoder.h"

#include <algorithm>
#include <iterator>

#include "imagelib/jpeg/decoder/frame.h"
#include "imagelib/jpeg/encoder/state.h"

using namespace jpeg;

namespace {

constexpr uint32_t kDefaultBuffer = 4096;
constexpr int32_t kDefaultQuality = 85;

// MCU counts, scales and a strip state that is on all depend on the layout and are renewed here.
// Assigning state.layout alone would leave them as they were.
JpgResult setLayout(JpgEncState& state, const Layout& layout) {
    const bool other = layout.sampling != state.layout.sampling;
    state.layout = layout;
    // Preview planes belong to the sampling they were given under, so a new one drops them and the
    // caller has to set them again.
    if (other) std::fill_n(state.preview.planes, kMaxComponents, PlaneView{});
    measureMcus(state);
    updateQuantScales(state);
    return state.strip.on && !prepareStripState(state) ? kJpgNoMemory : kJpgOk;
}

// Only separate planes can be of any size.
bool canHold(const InputFormat& format, JpgSampling sampling) {
    if (format.kind != kJpgMcuSamples || format.step[1] == 1) return true;
    // The comparisons of samplings here and below lean on the order of the enumeration, in which
    // grey is the last that is accepted.
    return format.sampling == kOpenSampling ? sampling <= kJpg422 : sampling == format.sampling;
}

JpgResult setSampling(JpgEncState& state, JpgSampling sampling) {
    if (sampling > kJpgGrey) return kJpgBadArgument;
    // Asking for the sampling in use succeeds even when the header is written.
    if (sampling == state.layout.sampling) return kJpgOk;
    if (state.headerWritten) return kJpgBadArgument;
    // The number of components is fixed at creation; only their sampling can change.
    if ((sampling == kJpgGrey) != (state.layout.componentCount == 1)) return kJpgUnsupported;
    if (state.param.format == kJpgEncRgb565 || !canHold(*state.format, sampling)) return kJpgUnsupported;
    Layout layout = standardLayout(sampling);
    // The table numbers of the old layout are put back, because codes were built at creation only
    // for tables that its components use. Other numbers could lead to codes that were never made.
    for (int i = 0; i < layout.componentCount; ++i) {
        const EncComponent& old = state.layout.components[i];
        layout.components[i].quantTable = old.quantTable;
        layout.components[i].dcTable = old.dcTable;
        layout.components[i].acTable = old.acTable;
    }
    return setLayout(state, layout);
}

void takeQuality(JpgEncState& state, int32_t quality) {
    state.quality = quality;
    // Only tables 0 and 1 follow the quality; 2 and 3 keep what they hold.
    setQuality(state.quant[0], state.quant[1], quality);
    updateQuantScales(state);
}

void transpose(uint16_t quant[64]) {
    for (int v = 0; v < 8; ++v)
        for (int u = 0; u < v; ++u) std::swap(quant[v * 8 + u], quant[u * 8 + v]);
}

JpgResult setSize(JpgEncState& state, const JpgSize& size) {
    if (size.width < 1 || size.width > kLargestSide || size.height > kLargestSide) return kJpgBadArgument;
    if (state.headerWritten) return kJpgBadArgument;
    state.width = size.width;
    // A height below 1 means that it isn't known yet: 640 x 0 is accepted, marks the picture as
    // growing and starts with no MCU rows.
    state.growing = size.height < 1;
    state.height = std::max(size.height, 0);
    measureMcus(state);
    return kJpgOk;
}

JpgResult setRestartInterval(JpgEncState& state, uint32_t interval) {
    // The restart interval is a 16 bit field in the file. 0 turns the markers off and is therefore
    // allowed together with the strip state.
    if (interval > 65535 || state.headerWritten || (interval && state.strip.on)) return kJpgBadArgument;
    state.restartInterval = interval;
    return kJpgOk;
}

// Restart markers can't be joined.
JpgResult setStripState(JpgEncState& state, bool on) {
    if (on == state.strip.on) return kJpgOk;
    // Switching off is possible at any time, switching on only before the header.
    if (!on) {
        state.strip = {};
        return kJpgOk;
    }
    if (state.headerWritten) return kJpgBadArgument;
    // An interval that was set earlier gives way silently, while setRestartInterval refuses a new
    // one as long as the strip state is on.
    state.restartInterval = 0;
    return prepareStripState(state) ? kJpgOk : kJpgNoMemory;
}

JpgResult setIndexInterval(JpgEncState& state, uint32_t interval) {
    // 0 asks for no index and leaves an existing one alone.
    if (!interval) return kJpgOk;
    // The index is laid out for a known grid of MCUs, which a growing picture doesn't have.
    if (state.growing) return kJpgUnsupported;
    if (state.headerWritten) return kJpgBadArgument;
    return state.index.create(state.memory, state.grid(), interval) ? kJpgOk : kJpgNoMemory;
}

JpgResult setPreview(JpgEncState& state, uint32_t divisor) {
    // Clearing the lowest bit leaves 0 only for powers of two and for 0 itself: 4 & 3 is 0, but 6
    // & 5 is 4. So 1, 2, 4 and 8 become the scales 0 to 3, and 0 becomes -1, no preview.
    if (divisor > 8 || (divisor & (divisor - 1))) return kJpgBadArgument;
    setPreviewScale(state, divisor ? std::countr_zero(divisor) : -1);
    return kJpgOk;
}

// Fills only the first two places of each kind, so components that use these tables must have the
// numbers 0 or 1. The reduced mode differs in AC alone.
void loadHuffman(JpgEncState& state, uint32_t mode) {
    const bool reduced = mode == kJpgHuffmanReduced;
    state.dc[0] = kLuminanceDc;
    state.dc[1] = kChrominanceDc;
    state.ac[0] = reduced ? kReducedLuminanceAc : kLuminanceAc;
    state.ac[1] = reduced ? kReducedChrominanceAc : kChrominanceAc;
}

// Any other mode means that the tables of the source are taken over.
bool takesOwnTables(uint32_t mode) { return mode == kJpgHuffmanStandard || mode == kJpgHuffmanReduced; }

JpgSampling samplingOf(const JpgEncCreateParam& param, const InputFormat& format) {
    // A format with a sampling of its own overrules the one that was asked for.
    if (format.sampling != kOpenSampling) return format.sampling;
    // Pairs of pixels share their chrominance already.
    return format.kind == kJpgMcuSamples ? std::min(param.sampling, kJpg422) : param.sampling;
}

JpgResult checkParam(const JpgEncCreateParam& param) {
    if (param.format > kJpgEncRgb565 || param.format == kJpgEncOtherLayout) return kJpgBadArgument;
    const InputFormat* format = inputFormat(param.format);
    if (!format || param.writeHeaderNow) return kJpgUnsupported;
    if (param.format == kJpgEncRgb565 && param.sampling != kJpg420) return kJpgUnsupported;
    if (samplingOf(param, *format) > kJpgGrey) return kJpgBadArgument;
    // The height has no lower limit here, since setSize takes anything below 1 as not yet known.
    if (param.width < 1 || param.width > kLargestSide || param.height > kLargestSide) return kJpgBadArgument;
    return kJpgOk;
}

struct Creation {
    JpgEncState* state = nullptr;
    JpgResult result = kJpgOk;
};

// Everything but the tables.
Creation makeState(const JpgEncCreateParam& param) {
    if (const JpgResult result = checkParam(param); result != kJpgOk) return {nullptr, result};
    auto* state = createRecord<JpgEncState>(Memory(param.allocate, param.release, param.allocatorUser));
    if (!state) return {nullptr, kJpgNoMemory};
    state->param = param;
    state->format = inputFormat(param.format);
    state->layout = standardLayout(samplingOf(param, *state->format));
    // The layout must be in place before this, as the MCU counts are divided by its sampling
    // factors. The result needs no look: checkParam has applied the same limits, and no header
    // exists.
    setSize(*state, {param.width, param.height});
    if (!state->writer.open(state->memory, param.bufferSize ? param.bufferSize : kDefaultBuffer)) {
        destroyRecord(state);
        return {nullptr, kJpgNoMemory};
    }
    state->writer.start(Stream(param.stream, param.streamAccess));
    return {state, kJpgOk};
}

// Takes over the state: it becomes the caller's encoder, or is destroyed when a Huffman table
// can't be turned into codes. The callers have cleared the handle by then, so it stays null after
// a failure.
JpgResult finishCreation(JpgEncoderHandle* encoder, JpgEncState* state) {
    // A copy of another encoder has only its tables and its way of rounding so far; the scales
    // come from here.
    updateQuantScales(*state);
    if (!updateCodes(*state)) {
        destroyRecord(state);
        return kJpgBadArgument;
    }
    *encoder = state;
    return kJpgOk;
}

template <class Value>
JpgResult answer(void* to, uint32_t size, const Value& value) {
    if (size != sizeof value) return kJpgBadArgument;
    // Copying bytes spares the caller any alignment. The size must match exactly, or nothing is
    // written.
    std::memcpy(to, &value, sizeof value);
    return kJpgOk;
}

// Hands the value to `use` when it has the right size.
template <class Value, class Use>
JpgResult take(const void* from, uint32_t size, Use use) {
    Value value;
    if (size != sizeof value) return kJpgBadArgument;
    std::memcpy(&value, from, sizeof value);
    return use(value);
}

}  // namespace

namespace jpeg {

void measureMcus(JpgEncState& state) {
    // Incomplete MCUs at the edge count as whole ones: 100 pixels with hMax 2 make 7 MCUs of 16
    // pixels.
    state.mcusPerRow = ceilDivide(state.width, 8 * state.layout.hMax);
    state.mcuRows = ceilDivide(state.height, 8 * state.layout.vMax);
    // Encoding begins again at the first MCU, so this must not run in the middle of a picture.
    state.column = state.row = 0;
    // It counts other MCUs.
    state.index.drop();
}

void updateQuantScales(JpgEncState& state) {
    // All four are renewed, whether or not a component uses them, so a later change of layout
    // finds them ready.
    for (int i = 0; i < 4; ++i) setQuantScale(state.quantScale[i], state.quant[i], state.roundsCoefficients);
    // The preview's scale is set again to its own value after each change of the tables, also when
    // it is -1.
    setPreviewScale(state, state.preview.scale);
}

bool updateCodes(JpgEncState& state) {
    // Only tables that a component uses are turned into codes, so an empty or broken one that
    // nobody uses does no harm. Components that share a table just build it twice.
    for (int i = 0; i < state.layout.componentCount; ++i) {
        const int dc = state.layout.components[i].dcTable, ac = state.layout.components[i].acTable;
        if (!setCodes(state.dcCodes[dc], state.dc[dc], true)) return false;
        if (!setCodes(state.acCodes[ac], state.ac[ac], false)) return false;
    }
    return true;
}

// Prepares an encoder that was made from a decoder for a picture whose sides are exchanged, or
// not. It starts from the source's tables and layout each time, so repeated calls don't add up,
// but a quality set in between is lost. Other encoders are left as they are.
JpgResult setTurned(JpgEncState& state, bool turned) {
    if (!state.hasSource) return kJpgOk;
    std::memcpy(state.quant, state.source.quant, sizeof state.quant);
    if (turned)
        for (uint16_t* quant : state.quant) transpose(quant);
    return setLayout(state, layoutOf(state.source, turned));
}

}  // namespace jpeg

JpgResult zjlJpgEncoderCreate(JpgEncoderHandle* encoder, const JpgEncCreateParam* param) {
    if (!encoder || !param) return kJpgBadArgument;
    *encoder = nullptr;
    const auto [state, result] = makeState(*param);
    if (!state) return result;
    loadHuffman(*state, kJpgHuffmanStandard);
    takeQuality(*state, kDefaultQuality);
    return finishCreation(encoder, state);
}

JpgResult zjlJpgEncoderCreateFromDecoder(JpgEncoderHandle* encoder, JpgDecoder* decoder, MStreamHandle stream,
                                         uint32_t huffmanMode) {
    if (!encoder || !decoder) return kJpgBadArgument;
    *encoder = nullptr;
    const Frame& frame = frameOf(*decoder);
    const JpgDecParam& settings = paramOf(*decoder);
    // Indexed by the decoder's sampling: the encoder takes separate planes of just the shape that
    // the decoder's picture has.
    constexpr JpgEncColourFormat kFormats[] = {kJpgEncPlanar420, kJpgEncPlanar422, kJpgEncPlanar440,
                                               kJpgEncPlanar444, kJpgEncGrey,      kJpgEncOtherLayout};
    if (frame.sampling >= std::size(kFormats)) return kJpgUnsupported;
    JpgEncCreateParam param = {};
    param.stream = stream;
    param.width = frame.width;
    param.height = frame.height;
    param.bufferSize = settings.bufferSize;
    param.format = kFormats[frame.sampling];
    param.sampling = frame.sampling;
    param.allocate = settings.allocate;
    param.release = settings.release;
    const auto [state, result] = makeState(param);
    if (!state) return result;
    // The frame is copied, so setTurned can go back to it without the decoder.
    state->hasSource = true;
    state->source = frame;
    // Just the number to answer with; the tables themselves come from the source.
    state->quality = kDefaultQuality;
    state->restartInterval = frame.restartInterval;
    // Replaces the whole layout, so it must come before the table numbers are taken over below.
    setTurned(*state, false);
    if (takesOwnTables(huffmanMode)) {
        loadHuffman(*state, huffmanMode);
    } else {
        // Tables and numbers belong together: component i finds its codes in the same places as in
        // the source file.
        std::copy_n(frame.dc, 4, state->dc);
        std::copy_n(frame.ac, 4, state->ac);
        for (int i = 0; i < frame.componentCount; ++i) {
            state->layout.components[i].dcTable = frame.components[i].dcTable;
            state->layout.components[i].acTable = frame.components[i].acTable;
        }
    }
    return finishCreation(encoder, state);
}

// Copies the settings but not the progress: the new encoder starts at the first MCU, without the
// source's index, preview, strip state or user header.
JpgResult zjlJpgEncoderCreateFromEncoder(JpgEncoderHandle* encoder, JpgEncoderHandle source, MStreamHandle stream,
                                         uint32_t huffmanMode) {
    if (!encoder || !source) return kJpgBadArgument;
    *encoder = nullptr;
    JpgEncCreateParam param = source->param;
    param.stream = stream;
    param.width = source->width;
    // The height of a growing picture is only what has come so far, so 0 is passed on to make the
    // copy grow as well.
    param.height = source->growing ? 0 : source->height;
    param.allocatorUser = nullptr;
    param.streamAccess = nullptr;
    const auto [state, result] = makeState(param);
    if (!state) return result;
    state->hasSource = source->hasSource;
    state->source = source->source;
    state->quality = source->quality;
    state->roundsCoefficients = source->roundsCoefficients;
    state->restartInterval = source->restartInterval;
    std::memcpy(state->quant, source->quant, sizeof state->quant);
    state->layout = source->layout;
    // makeState has measured with the sampling of the parameters, which the source may have
    // changed since.
    measureMcus(*state);
    if (takesOwnTables(huffmanMode)) {
        loadHuffman(*state, huffmanMode);
        for (int i = 0; i < state->layout.componentCount; ++i)
            state->layout.components[i].dcTable = state->layout.components[i].acTable = i ? 1 : 0;
    } else {
        std::copy_n(source->dc, 4, state->dc);
        std::copy_n(source->ac, 4, state->ac);
    }
    return finishCreation(encoder, state);
}

JpgResult zjlJpgEncoderDestroy(JpgEncoderHandle encoder) {
    if (!encoder) return kJpgBadArgument;
    // Without a header there is no file to end. The encoder is released even when ending fails, so
    // the result is the last word on the file.
    const JpgResult result = encoder->headerWritten ? finishFile(*encoder) : kJpgOk;
    destroyRecord(encoder);
    return result;
}

JpgResult zjlJpgEncoderScanlines(JpgEncoderHandle encoder, uint8_t* const planes[3], const int32_t pitches[3],
                                 const int32_t* firstLine, const int32_t* lineCount) {
    if (!encoder || !planes || !pitches || !firstLine || !lineCount || *lineCount < 1) return kJpgBadArgument;
    const bool onePlane = encoder->format->packed || encoder->layout.componentCount == 1;
    // Planar RGB always needs three pointers, also where the format or a single component would
    // otherwise ask for one.
    const int planeCount = onePlane && encoder->param.format != kJpgEncPlanarRgb ? 1 : 3;
    if (std::find(planes, planes + planeCount, nullptr) != planes + planeCount) return kJpgBadArgument;
    return encodeBand(*encoder, planes, pitches, *firstLine, *lineCount);
}

// Encodes one more picture with the same settings into another stream and ends the file. Whatever
// the previous file left behind must be reset first: position, flags, DC predictors, restart count
// and preview rows. When the lines can't be encoded, the file is left without its end.
JpgResult zjlJpgEncoderDefaultScanlines(JpgEncoderHandle encoder, uint8_t* const planes[3], const int32_t pitches[3],
                                        const int32_t* firstLine, const int32_t* lineCount, MStreamHandle stream) {
    if (!encoder || !stream) return kJpgBadArgument;
    encoder->writer.start(Stream(stream, encoder->param.streamAccess));
    encoder->headerWritten = encoder->finished = encoder->bandWasPartial = false;
    encoder->column = encoder->row = 0;
    if (encoder->growing) encoder->height = 0;
    encoder->nextRestart = 0;
    // DC is coded as a difference, and a decoder starts each scan from 0.
    std::fill_n(encoder->predictors, kMaxComponents, int16_t{0});
    std::fill_n(encoder->preview.rows, kMaxComponents, 0);
    if (encoder->strip.on) encoder->strip.blocksToCome = encoder->layout.mcuBlocks;
    // The old entries belong to the previous file, so the index is made anew with the same
    // interval.
    if (encoder->index.exists() && !encoder->index.create(encoder->memory, encoder->grid(), encoder->index.interval()))
        return kJpgNoMemory;
    const JpgResult result = zjlJpgEncoderScanlines(encoder, planes, pitches, firstLine, lineCount);
    return result == kJpgOk ? finishFile(*encoder) : result;
}

JpgResult zjlJpgEncoderWriteMCUs(JpgEncoderHandle encoder, JpgEncWriteParam* run) {
    return encoder && run ? writeMcus(*encoder, *run) : kJpgBadArgument;
}

JpgResult zjlJpgEncoderGetProp(JpgEncoderHandle encoder, JpgEncProperty id, void* value, uint32_t size) {
    if (!encoder || !value) return kJpgBadArgument;
    const Layout& layout = encoder->layout;
    switch (id) {
        case kJpgEncQuality:
            return answer(value, size, encoder->quality);
        case kJpgEncPreviewSize: {
            const int scale = encoder->preview.scale;
            // Without a preview the call succeeds, but the caller's memory stays untouched.
            if (scale < 0) return kJpgOk;
            return answer(
                value, size,
                JpgSize{encoder->mcusPerRow * 8 * layout.hMax >> scale, encoder->mcuRows * 8 * layout.vMax >> scale});
        }
        case kJpgEncQualityMode:
            return answer(value, size, encoder->roundsCoefficients);
        case kJpgEncIndex:
            // Before the last entry is there, the caller is told to come back later.
            return encoder->index.complete() ? answer(value, size, encoder->index.blob()) : kJpgNotReady;
        // Asking for this ends the file, and only then is its length in bytes known.
        case kJpgEncFinish: {
            if (encoder->headerWritten)
                if (const JpgResult result = finishFile(*encoder); result != kJpgOk) return result;
            return answer(value, size, static_cast<uint32_t>(encoder->writer.position() / 8));
        }
        default:
            // Unknown properties are accepted and ignored, here as in the setter.
            return kJpgOk;
    }
}

JpgResult zjlJpgEncoderSetProp(JpgEncoderHandle encoder, JpgEncProperty id, const void* value, uint32_t size) {
    if (!encoder || !value) return kJpgBadArgument;
    JpgEncState& state = *encoder;
    switch (id) {
        case kJpgEncQuality:
            // Callers need not tell the size of this and the preview's scale.
            return take<int32_t>(value, sizeof(int32_t), [&](int32_t quality) {
                if (quality == state.quality) return kJpgOk;
                // The header tells the tables.
                if (state.headerWritten) return kJpgBadArgument;
                takeQuality(state, quality);
                return kJpgOk;
            });
        case kJpgEncUserHeader:
            // Only the address is kept, so the caller's bytes must stay in place for as long as
            // the encoder may write a header.
            state.userHeader = value;
            state.userHeaderSize = size;
            return kJpgOk;
        case kJpgEncProgress:
            return take<JpgProgress>(value, size, [&](const JpgProgress& progress) {
                state.progress = progress;
                return kJpgOk;
            });
        case kJpgEncPreviewScale:
            return take<uint32_t>(value, sizeof(uint32_t),
                                  [&](uint32_t divisor) { return setPreview(state, divisor); });
        case kJpgEncPreviewPlanes:
            return take<JpgPlaneSet>(value, size,
                                     [&](const JpgPlaneSet& planes) { return setPreviewPlanes(state, planes); });
        case kJpgEncSize:
            return take<JpgSize>(value, size, [&](const JpgSize& newSize) { return setSize(state, newSize); });
        case kJpgEncRestartInterval:
            return take<uint32_t>(value, size, [&](uint32_t interval) { return setRestartInterval(state, interval); });
        case kJpgEncSampling:
            return take<JpgSampling>(value, size, [&](JpgSampling sampling) { return setSampling(state, sampling); });
        case kJpgEncBufferSize:
            return take<int32_t>(value, size, [&](int32_t bytes) {
                // The buffer is replaced and not carried over, which is possible only while it
                // holds no part of a file.
                if (bytes < 1 || state.headerWritten) return kJpgBadArgument;
                return state.writer.open(state.memory, static_cast<uint32_t>(bytes)) ? kJpgOk : kJpgNoMemory;
            });
        case kJpgEncRotation:
            return take<uint32_t>(value, size, [&](uint32_t degrees) {
                if (degrees % 90 || degrees > 270) return kJpgBadArgument;
                // Half turns keep columns and rows apart, so the tables stay, and the call
                // succeeds even after the header.
                if (degrees % 180 == 0) return kJpgOk;
                if (state.headerWritten) return kJpgBadArgument;
                // This works on the tables as they are now: a second quarter turn puts them back.
                // The layout isn't touched, unlike in setTurned.
                for (uint16_t* quant : state.quant) transpose(quant);
                updateQuantScales(state);
                return kJpgOk;
            });
        case kJpgEncQualityMode:
            return take<uint32_t>(value, size, [&](uint32_t rounds) {
                if (rounds > 1) return kJpgBadArgument;
                // Possible after the header too, because only the scales change and not the tables
                // that the file tells.
                state.roundsCoefficients = rounds;
                updateQuantScales(state);
                return kJpgOk;
            });
        case kJpgEncIndexInterval:
            return take<uint32_t>(value, size, [&](uint32_t interval) {
                // The first index stays: a later interval is accepted but has no effect.
                return state.index.exists() ? kJpgOk : setIndexInterval(state, interval);
            });
        case kJpgEncIndexMemory:
            return take<uint32_t>(value, size, [&](uint32_t bytes) {
                if (state.growing) return kJpgUnsupported;
                const uint32_t interval = finestInterval(state.grid(), bytes);
                // The caller gives a limit in bytes here. An index is made again only if the
                // interval that results is another one.
                return state.index.exists() && state.index.interval() == interval ? kJpgOk
                                                                                  : setIndexInterval(state, interval);
            });
        case kJpgEncKeepStripState:
            return take<uint32_t>(value, size, [&](uint32_t on) { return setStripState(state, on != 0); });
        case kJpgEncPatchSize:
            return take<JpgSize>(value, size, [&](const JpgSize& newSize) {
                // Here the height must be known, and the header must already be written: this
                // corrects a size in the file, while kJpgEncSize sets it beforehand.
                const bool fits = newSize.width > 0 && newSize.width <= kLargestSide && newSize.height > 0 &&
                                  newSize.height <= kLargestSide;
                return fits && state.headerWritten ? patchSize(state, newSize.width, newSize.height) : kJpgBadArgument;
            });
        default:
            return kJpgOk;
    }
}
