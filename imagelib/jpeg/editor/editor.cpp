/*
 * Carries a photo from a decoder to an encoder in pieces, as coefficients or as samples. A caller
 * creates the editor, sets the transform and the output's properties, asks for the layout of a
 * record, then repeats reading, turning and writing. Reading takes its region from the caller,
 * while writing goes on at the editor's own column and row. Regions and sizes are in pixels at the
 * interface and become MCUs inside, by the source's layout for reading and turning and by the
 * encoder's for writing.
 */
#include "imagelib/jpeg/editor/editor.h"

#include <algorithm>
#include <cstring>

#include "imagelib/components/block.h"
#include "imagelib/components/file_type.h"
#include "imagelib/jpeg/decoder/frame.h"
#include "imagelib/jpeg/editor/columns.h"
#include "imagelib/jpeg/editor/transform.h"
#include "imagelib/jpeg/encoder/state.h"
#include "platform/rect.h"

using namespace jpeg;

// Owns the decoder and the encoder. What openSource finds out about the photo stays fixed; the
// transform, the output size and the next MCU change with later calls.
struct JpgEditor {
    ~JpgEditor() {
        // Either can be missing: opening may have failed half-way, or jpgSHEditorDestroy has
        // already taken the encoder. The encoder goes first, as it may have been made from the
        // decoder.
        if (encoder) zjlJpgEncoderDestroy(encoder);
        if (decoder) zjlJpgDecoderDestroy(decoder);
    }

    JpgDecoderHandle decoder = nullptr;
    JpgEncoderHandle encoder = nullptr;
    JpgSize size = {};
    // The factors are those of the photo. Only the name of the sampling is replaced, when halved
    // columns were found by their ratio.
    Layout source = {};
    // Unusual factors: files with halved columns are written for these photos, from samples.
    bool onlySamples = false;
    int32_t linesPerChroma = 1;  // 4 when each of its lines stands for four there

    bool hasSeveralScans = false;
    // For coefficients of less than a whole row when there are several scans.
    ColumnReader columnReader;

    uint32_t transform = kTransformNone;
    uint32_t reserved = 0;
    JpgSize outputSize = {};
    int32_t column = 0, row = 0;  // the next MCU to write
};

namespace {

// In pixels: factors of 2 and 1 give 16 x 8.
JpgSize mcuOf(const Layout& layout) { return {8 * layout.hMax, 8 * layout.vMax}; }

// For values from 0 on: with a step of 16, 17 becomes 32 and 32 stays.
int64_t roundUp(int64_t value, int64_t step) { return (value + step - 1) / step * step; }

template <class Value>
Result give(void* to, uint32_t size, const Value& value) {
    // Callers that expect something else get nothing, and no complaint.
    if (size == sizeof value) std::memcpy(to, &value, sizeof value);
    return kOk;
}

// The size passed on is that of the value's type, so callers have to spell out the type that the
// property expects.
template <class Value>
Result setOnEncoder(const JpgEditor& editor, JpgEncProperty id, const Value& value) {
    return MdUtilsEncodeConvertResult(zjlJpgEncoderSetProp(editor.encoder, id, &value, sizeof value));
}

// Finds out how the photo can be edited. With a sampling of its own name, both kinds of data work.
// Otherwise only two chrominance ratios are taken, 2 x 1 and 2 x 4, and only as samples. A decoder
// that was made before a failure stays in the editor, whose destructor releases it.
Result openSource(JpgEditor& editor, const JpgEditorParam& from) {
    JpgDecParam param = {};
    param.stream = from.input;
    param.bufferSize = from.readBufferSize;
    param.indexInterval = from.indexInterval;
    const JpgResult result = zjlJpgDecoderCreate(&editor.decoder, &param);
    if (result != kJpgOk) return MdUtilsDecodeConvertResult(result);
    const Frame& frame = frameOf(*editor.decoder);
    editor.size = {frame.width, frame.height};
    editor.source = layoutOf(frame, false);
    uint32_t scanType = 0;
    zjlJpgDecoderGetProp(editor.decoder, kJpgDecScanType, &scanType, sizeof scanType);
    editor.hasSeveralScans = scanType != 0;
    if (frame.sampling != kJpgOtherSampling) return kOk;
    JpgSize ratio = {};
    zjlJpgDecoderGetProp(editor.decoder, kJpgDecChromaRatio, &ratio, sizeof ratio);
    if (ratio != JpgSize{2, 1} && ratio != JpgSize{2, 4}) return kUnsupported;
    editor.onlySamples = true;
    editor.linesPerChroma = ratio.height;
    // 2 x 1 is plain halving of columns, whatever factors express it. 2 x 4 keeps its name and has
    // its lines repeated after reading.
    if (ratio.height == 1) editor.source.sampling = kJpg422;
    return kOk;
}

JpgResult makeEncoder(JpgEditor& editor, const JpgEditorParam& from) {
    // Made from the decoder, the encoder fits the photo's coefficients. For samples only, it
    // starts anew with halved columns, which is what sampleLayout describes.
    if (!editor.onlySamples)
        return zjlJpgEncoderCreateFromDecoder(&editor.encoder, editor.decoder, from.output, kJpgHuffmanStandard);
    JpgEncCreateParam param = {};
    param.stream = from.output;
    param.width = editor.size.width;
    param.height = editor.size.height;
    param.format = kJpgEncPlanar422;
    return zjlJpgEncoderCreate(&editor.encoder, &param);
}

// The source comes first, since it decides which encoder is made. A write buffer size of 0 leaves
// the encoder's own.
Result open(JpgEditor& editor, const JpgEditorParam& param) {
    ZEL_TRY(openSource(editor, param));
    if (const JpgResult result = makeEncoder(editor, param); result != kJpgOk)
        return MdUtilsEncodeConvertResult(result);
    editor.outputSize = editor.size;
    ZEL_TRY(setOnEncoder(editor, kJpgEncQualityMode, uint32_t{1}));
    return param.writeBufferSize ? setOnEncoder(editor, kJpgEncBufferSize, static_cast<int32_t>(param.writeBufferSize))
                                 : kOk;
}

Result answerIndex(const JpgEditor& editor, JpgEditorProperty id, void* value, uint32_t size) {
    JpgIndexInfo index = {};
    const JpgResult result = zjlJpgDecoderGetProp(editor.decoder, kJpgDecIndex, &index, sizeof index);
    if (result != kJpgOk) return MdUtilsDecodeConvertResult(result);
    if (id == kJpgEditorIndexSize) return give(value, size, index.size);
    // The size tells what the caller wants: one that fits index.data gets it, one of four bytes
    // gets a 1 for yes, and others get nothing.
    return size == sizeof index.data ? give(value, size, index.data) : give(value, size, uint32_t{1});
}

// Refused once the header is written, for it already holds the sides and the sampling factors that
// a quarter turn exchanges. The encoder only learns whether the sides are exchanged; the blocks
// themselves are turned by jpgSHEditorRotateDCTData.
Result setTransform(JpgEditor& editor, uint32_t transform) {
    if (transform > kTransformTransverse || editor.encoder->headerWritten) return kBadArgument;
    if (editor.onlySamples && transform != kTransformNone) return kUnsupported;
    editor.transform = transform;
    return MdUtilsEncodeConvertResult(setTurned(*editor.encoder, exchangesSides(transform)));
}

Result setOutputSize(JpgEditor& editor, const JpgSize& size) {
    const Result result = setOnEncoder(editor, kJpgEncSize, size);
    // Only when the encoder agrees: reading and writing cut their records to this size, so it has
    // to be the encoder's too.
    if (result == kOk) editor.outputSize = size;
    return result;
}

// Grows to whole MCUs, within the picture. False when nothing is left.
bool growToMcus(const JpgEditor& editor, __tag_rect& region) {
    if (isEmpty(region)) return false;
    // With MCUs of 16 in a width of 100, 20 to 50 becomes 16 to 64. An end of 99 would become 112
    // and is cut to 100, so an end need not be a multiple of the MCU, but a start is one.
    const auto grow = [](int32_t& from, int32_t& to, int32_t size, int32_t mcu) {
        from = std::clamp(from, 0, size) / mcu * mcu;
        to = static_cast<int32_t>(std::min<int64_t>(roundUp(std::clamp(to, 0, size), mcu), size));
        return from < to;
    };
    const auto [width, height] = mcuOf(editor.source);
    // Both directions are grown before the results are joined, since kJpgEditorReadRegion hands
    // the rectangle back either way.
    const bool columns = grow(region.left, region.right, editor.size.width, width);
    return grow(region.top, region.bottom, editor.size.height, height) && columns;
}

__tag_rect regionOr(const __tag_rect* region, const JpgSize& whole) {
    return region ? *region : __tag_rect{0, 0, whole.width, whole.height};
}

void clearInfo(JpgEditorData& info) {
    // The kind is the caller's question, all the rest is the answer.
    const JpgEditorKind kind = info.kind;
    info = {};
    info.kind = kind;
}

Result describeCoefficients(const JpgEditor& editor, JpgEditorData& info) {
    const auto [width, height] = mcuOf(editor.source);
    // In bytes, two for each coefficient. A width of 100 with MCUs of 16 and six blocks takes 7
    // MCUs, so 7 * 6 * 128 = 5376. Rounding up is needed at the right and lower edges, where the
    // region ends with the picture.
    const int64_t pitch = int64_t{ceilDivide(info.width, width)} * editor.source.mcuBlocks * 64 * 2;
    const int64_t size = pitch * ceilDivide(info.height, height);
    if (size > INT32_MAX) return kNoMemory;
    info.pitches[0] = static_cast<int32_t>(pitch);
    info.sizes[0] = static_cast<uint32_t>(size);
    return kOk;
}

// Planes for whole MCUs of 8, or 16 where chrominance is halved.
Result describeSamples(const Layout& layout, JpgEditorData& info) {
    const auto [mcuWidth, mcuHeight] = mcuOf(layout);
    const int64_t width = roundUp(info.width, mcuWidth), height = roundUp(info.height, mcuHeight);
    if (width * height > INT32_MAX) return kNoMemory;
    for (int i = 0; i < layout.componentCount; ++i) {
        // How often a component is halved or more. For 100 x 50 with MCUs of 16 x 16, the first
        // plane is 112 x 64 and halved chrominance is 56 x 32, a size of 1792.
        const int across = layout.hMax / layout.components[i].h, down = layout.vMax / layout.components[i].v;
        info.pitches[i] = static_cast<int32_t>(width / across);
        info.sizes[i] = static_cast<uint32_t>(width / across * (height / down));
    }
    return layout.componentCount == 1 ? kBadArgument : kOk;
}

// How the samples lie that are read.
Layout sampleLayout(const JpgEditor& editor) {
    // With samples only, chrominance is as high as luminance, for repeatChroma fills the lines up.
    // The planes then match the halved columns that the encoder expects.
    if (!editor.onlySamples) return editor.source;
    Layout layout = editor.source;
    for (int i = 1; i < layout.componentCount; ++i) layout.components[i].v = layout.components[0].v;
    return layout;
}

// Every chrominance line of an MCU row four times, from the last one up since they share their memory.
void repeatChroma(uint8_t* plane, int32_t pitch, int32_t lines, int32_t width) {
    for (int32_t y = lines - 1; y > 0; --y)
        std::memcpy(plane + ptrdiff_t{pitch} * y, plane + ptrdiff_t{pitch} * (y / 4), static_cast<size_t>(width));
}

bool hasPlanes(const JpgEditorData& data, int count) {
    return std::find(data.planes, data.planes + count, nullptr) == data.planes + count;
}

// A record's planes, row by row.
class McuRows {
public:
    // Works on copies of the pointers, so the caller's record keeps its own. A record's
    // coefficient pitch is in bytes, but decoder and encoder count coefficients, so it is halved.
    // The layout gives the height of an MCU row in each plane: 16 lines for a vertical factor of
    // 2.
    McuRows(const JpgEditorData& data, const Layout& layout) : m_data(data) {
        std::copy_n(data.planes, 3, m_planes);
        std::copy_n(data.pitches, 3, m_pitches);
        if (data.kind == JpgEditorKind::kCoefficients) m_pitches[0] /= 2;
        for (int i = 0; i < layout.componentCount; ++i) m_lines[i] = 8 * layout.components[i].v;
    }
    JpgPlaneSet* set() { return &m_set; }
    uint8_t* plane(int i) const { return m_planes[i]; }
    void next() {
        if (m_data.kind == JpgEditorKind::kCoefficients) {
            // The record's pitch, not the halved one, because the pointer moves in bytes.
            m_planes[0] += m_data.pitches[0];
            return;
        }
        // Planes that the photo has no component for can be null and stay so.
        for (int i = 0; i < 3; ++i)
            if (m_planes[i]) m_planes[i] += ptrdiff_t{m_pitches[i]} * m_lines[i];
    }

private:
    const JpgEditorData& m_data;
    uint8_t* m_planes[3];
    int32_t m_pitches[3];
    int m_lines[3] = {};
    // Points into this very object: next is seen through a set handed out before, but a copy would
    // still point to the original.
    JpgPlaneSet m_set = {m_planes, m_pitches};
};

JpgMcuKind mcuKindOf(JpgEditorKind kind) {
    return kind == JpgEditorKind::kCoefficients ? kJpgMcuCoefficients : kJpgMcuSamples;
}

// Coefficients of all components share the first plane, while samples need one for each component
// of the photo.
Result checkData(const JpgEditor& editor, const JpgEditorData& data) {
    if (data.kind != JpgEditorKind::kCoefficients && data.kind != JpgEditorKind::kSamples) return kUnsupported;
    if (data.kind == JpgEditorKind::kCoefficients && editor.onlySamples) return kUnsupported;
    return hasPlanes(data, data.kind == JpgEditorKind::kCoefficients ? 1 : editor.source.componentCount) ? kOk
                                                                                                         : kBadArgument;
}

// Coefficients can only move to an MCU that has the same blocks in the same order, so the factors
// are compared, not the names of the samplings.
bool sameBlocks(const Layout& a, const Layout& b) {
    const auto same = [](const EncComponent& x, const EncComponent& y) { return x.h == y.h && x.v == y.v; };
    return a.componentCount == b.componentCount &&
           std::equal(a.components, a.components + a.componentCount, b.components, same);
}

}  // namespace

Result jpgSHEditorCreate(JpgEditorHandle* editor, const JpgEditorParam* param) {
    if (!editor || !param) return kBadArgument;
    *editor = makeIn<JpgEditor>(nullptr);
    if (!*editor) return kNoMemory;
    const Result result = open(**editor, *param);
    // The caller is left with null, and the destructor releases whatever open had made by then.
    if (result != kOk) destroyIn(nullptr, std::exchange(*editor, nullptr));
    return result;
}

Result jpgSHEditorDestroy(JpgEditorHandle editor) {
    if (!editor) return kBadArgument;
    // Destroyed by hand for its result, which a destructor could not return. The handle becomes
    // null, so the destructor leaves it alone.
    const JpgResult result = zjlJpgEncoderDestroy(std::exchange(editor->encoder, nullptr));
    destroyIn(nullptr, editor);
    return MdUtilsEncodeConvertResult(result);
}

// Values that the editor knows itself go through give, which returns kOk even if the size is wrong
// and nothing was written. Those passed on to the decoder or the encoder have their size judged
// there.
Result jpgSHEditorGetProp(JpgEditorHandle editor, JpgEditorProperty id, void* value, uint32_t size) {
    if (!editor || !value || !size) return kBadArgument;
    switch (id) {
        case kJpgEditorSourceSize:
            return give(value, size, editor->size);
        case kJpgEditorMcuSize:
            return give(value, size, mcuOf(editor->source));
        case kJpgEditorSourceSampling:
            return give(value, size, editor->source.sampling);
        case kJpgEditorRgb:
            return give(value, size, uint32_t{editor->source.rgb});
        case kJpgEditorQuality:
            return MdUtilsEncodeConvertResult(zjlJpgEncoderGetProp(editor->encoder, kJpgEncQuality, value, size));
        case kJpgEditorIndex:
        case kJpgEditorIndexSize:
            return answerIndex(*editor, id, value, size);
        case kJpgEditorBuildIndex:
            return MdUtilsDecodeConvertResult(zjlJpgDecoderGetProp(editor->decoder, kJpgDecBuildIndex, value, size));
        // No index is written: its size is 0, and asking for it succeeds but leaves the value
        // untouched.
        case kJpgEditorWrittenIndex:
            return kOk;
        case kJpgEditorWrittenIndexSize:
            return give(value, size, uint32_t{0});
        case kJpgEditorOutputSize:
            return give(value, size, editor->outputSize);
        case kJpgEditorOutputSampling:
            // Taken from the encoder, for it can differ from the source after a turn or a new
            // sampling.
            return give(value, size, editor->encoder->layout.sampling);
        default:
            return kBadArgument;
    }
}

Result jpgSHEditorSetProp(JpgEditorHandle editor, JpgEditorProperty id, void* value, uint32_t size) {
    if (!editor || !value || !size) return kBadArgument;
    // Wrong sizes do nothing, except where the number itself is the whole point.
    const auto take = [&](auto& into) {
        if (size != sizeof into) return false;
        std::memcpy(&into, value, sizeof into);
        return true;
    };
    // Has no value until take returns true, so it is only used behind that.
    uint32_t number;
    switch (id) {
        case kJpgEditorUserHeader:
            return MdUtilsEncodeConvertResult(zjlJpgEncoderSetProp(editor->encoder, kJpgEncUserHeader, value, size));
        case kJpgEditorOutputSize: {
            JpgSize outputSize;
            return take(outputSize) ? setOutputSize(*editor, outputSize) : kOk;
        }
        case kJpgEditorOutputSampling:
            return take(number) ? setOnEncoder(*editor, kJpgEncSampling, number) : kOk;
        case kJpgEditorIndex:
            return MdUtilsDecodeConvertResult(zjlJpgDecoderSetProp(editor->decoder, kJpgDecIndex, value, size));
        case kJpgEditorKeepStripState:
            if (!take(number)) return kBadArgument;
            // Restart intervals are turned off first. The result returned is that of the second
            // property.
            setOnEncoder(*editor, kJpgEncRestartInterval, uint32_t{0});
            return setOnEncoder(*editor, kJpgEncKeepStripState, number);
        case kJpgEditorInput:
            if (size != sizeof(MStreamHandle)) return kOk;
            return MdUtilsDecodeConvertResult(zjlJpgDecoderSetProp(editor->decoder, kJpgDecStream, value, size));
        case kJpgEditorTransform:
            return take(number) ? setTransform(*editor, number) : kOk;
        // Goes both ways: the caller's rectangle is replaced by the grown one, and the editor
        // keeps nothing of it.
        case kJpgEditorReadRegion: {
            __tag_rect region;
            if (!take(region)) return kOk;
            growToMcus(*editor, region);
            std::memcpy(value, &region, sizeof region);
            return kOk;
        }
        case kJpgEditorReserved:
            return take(editor->reserved) ? kOk : kBadArgument;
        case kJpgEditorWrittenIndex:
            return kOk;
        default:
            return kBadArgument;
    }
}

// Says how large the planes for a region of the source have to be. The caller sets the kind
// beforehand, and no region means the whole photo. Width and height come back grown to MCUs but
// cut at the picture's edge, while pitches and sizes cover whole MCUs.
Result jpgSHEditorGetDataInfo(JpgEditorHandle editor, const __tag_rect* wanted, JpgEditorData* info) {
    if (!editor || !info) return kBadArgument;
    clearInfo(*info);
    __tag_rect region = regionOr(wanted, editor->size);
    if (!growToMcus(*editor, region)) return kBadArgument;
    info->width = widthOf(region);
    info->height = heightOf(region);
    if (info->kind == JpgEditorKind::kSamples) return describeSamples(sampleLayout(*editor), *info);
    if (info->kind != JpgEditorKind::kCoefficients || editor->onlySamples) return kUnsupported;
    return describeCoefficients(*editor, *info);
}

// For samples, the region lies in the output and the encoder's layout counts, which may be sampled
// differently from the source. It isn't grown, only its planes are rounded up. Coefficients keep
// the source's blocks, so they are described as for reading.
Result jpgSHEditorGetWriteDataInfo(JpgEditorHandle editor, const __tag_rect* wanted, JpgEditorData* info) {
    if (!editor || !info) return kBadArgument;
    if (info->kind != JpgEditorKind::kSamples) return jpgSHEditorGetDataInfo(editor, wanted, info);
    clearInfo(*info);
    const __tag_rect region = regionOr(wanted, editor->outputSize);
    if (isEmpty(region)) return kBadArgument;
    info->width = widthOf(region);
    info->height = heightOf(region);
    return describeSamples(editor->encoder->layout, *info);
}

// Fills the record from the region, one MCU row at a time. The record's width and height are taken
// as its room and come back cut to the region. When a row fails, those before it are already in
// the planes.
Result jpgSHEditorReadData(JpgEditorHandle editor, const __tag_rect* wanted, JpgEditorData* data) {
    if (!editor || !data) return kBadArgument;
    ZEL_TRY(checkData(*editor, *data));
    __tag_rect region = regionOr(wanted, editor->size);
    if (!growToMcus(*editor, region)) return kBadArgument;
    if (data->width < 1 || data->height < 1) return kBadArgument;
    // The record has room for no more.
    data->width = std::min(data->width, widthOf(region));
    data->height = std::min(data->height, heightOf(region));

    // Nor is more read than will be written.
    const bool exchanged = exchangesSides(editor->transform);
    const auto [outputWidth, outputHeight] = editor->outputSize;
    const auto [mcuWidth, mcuHeight] = mcuOf(editor->source);
    // The output's sides are those after the turn: for an output of 600 x 800 and a quarter turn,
    // at most 800 columns and 600 lines of the source are of use.
    const int32_t width = std::min(data->width, exchanged ? outputHeight : outputWidth);
    const int32_t height = std::min(data->height, exchanged ? outputWidth : outputHeight);
    // Divides evenly, since growToMcus has moved both to the start of an MCU.
    const int32_t top = region.top / mcuHeight, left = region.left / mcuWidth;
    const int32_t columns = ceilDivide(width, mcuWidth), count = ceilDivide(height, mcuHeight);
    const Frame& frame = frameOf(*editor->decoder);
    // Asking the decoder for part of each row would cost a pass for every strip of columns. Whole
    // rows don't need the window and are read directly below.
    if (data->kind == JpgEditorKind::kCoefficients && editor->hasSeveralScans && columns < frame.mcusPerRow)
        return MdUtilsDecodeConvertResult(
            editor->columnReader.read(editor->decoder, left, top, columns, count, data->planes[0], data->pitches[0]));
    McuRows rows(*data, sampleLayout(*editor));
    for (int32_t row = top; row < top + count; ++row, rows.next()) {
        JpgMcuRequest request = {mcuKindOf(data->kind), columns, left, row, {rows.set()}};
        const JpgResult result = zjlJpgDecoderReadMCUs(editor->decoder, &request);
        if (result != kJpgOk) return MdUtilsDecodeConvertResult(result);
        // The loop's own step still moves the planes on. Below, they still stand at the row just
        // read: with four lines for one, its 8 chrominance lines become the 32 of the MCU row.
        if (editor->linesPerChroma == 1) continue;
        for (int i = 1; i < editor->source.componentCount; ++i)
            repeatChroma(rows.plane(i), data->pitches[i], mcuHeight, columns * mcuWidth / 2);
    }
    return kOk;
}

// Turns a record of coefficients into another one, by the editor's transform. Neither the
// decoder's nor the encoder's place is touched. The destination has to bring its plane and pitch,
// and gets its width and height here.
Result jpgSHEditorRotateDCTData(JpgEditorHandle editor, const JpgEditorData* source, JpgEditorData* destination) {
    if (!editor || !source || !destination) return kBadArgument;
    if (source->kind != JpgEditorKind::kCoefficients || destination->kind != JpgEditorKind::kCoefficients ||
        editor->onlySamples)
        return kUnsupported;
    if (!source->planes[0] || !destination->planes[0] || source->width < 1 || source->height < 1) return kBadArgument;
    const auto [mcuWidth, mcuHeight] = mcuOf(editor->source);
    const int32_t columns = ceilDivide(source->width, mcuWidth), rows = ceilDivide(source->height, mcuHeight);
    const bool exchanged = exchangesSides(editor->transform);
    // 48 x 32 pixels in MCUs of 16 x 16 are 3 columns and 2 rows, and a quarter turn makes them 2
    // and 3. With six blocks, the new rows then need a pitch of at least 2 * 768 = 1536 bytes.
    const int32_t newColumns = exchanged ? rows : columns, newRows = exchanged ? columns : rows;
    const int64_t mcuBytes = int64_t{128} * editor->source.mcuBlocks;
    // Rows that overlap would be lost.
    if (newRows > 1 && destination->pitches[0] < newColumns * mcuBytes) return kBadArgument;
    destination->width = exchanged ? source->height : source->width;
    destination->height = exchanged ? source->width : source->height;
    const auto planeOf = [](const JpgEditorData& data) {
        // From bytes to coefficients.
        return CoefficientPlane{reinterpret_cast<int16_t*>(data.planes[0]), data.pitches[0] / 2};
    };
    transformCoefficients(planeOf(*destination), planeOf(*source), columns, rows, editor->source, editor->transform);
    return kOk;
}

// Writes a record at the editor's next MCU, cut to the output size. Pieces of one MCU row are
// given from left to right. If a row fails, column and row stay as they were.
Result jpgSHEditorWriteData(JpgEditorHandle editor, const JpgEditorData* data) {
    if (!editor || !data) return kBadArgument;
    ZEL_TRY(checkData(*editor, *data));
    const Layout& layout = editor->encoder->layout;
    // The photo's factors are compared as they are after the turn. A sampling set for the output
    // that differs from them rules coefficients out; samples can still be written.
    if (data->kind == JpgEditorKind::kCoefficients &&
        !sameBlocks(layout, layoutOf(frameOf(*editor->decoder), exchangesSides(editor->transform))))
        return kUnsupported;
    const auto [mcuWidth, mcuHeight] = mcuOf(layout);
    const int32_t columns = ceilDivide(std::min(data->width, editor->outputSize.width), mcuWidth);
    const int32_t count = ceilDivide(std::min(data->height, editor->outputSize.height), mcuHeight);
    // A row that doesn't fit would go on in lines that the caller may not have.
    const bool fits = columns <= editor->encoder->mcusPerRow - editor->column;
    // With 10 MCUs in a row and 8 written, a piece of two still fits and one of three is refused
    // before anything is written.
    if (columns < 1 || count < 1 || !fits) return kBadArgument;
    McuRows rows(*data, layout);
    for (int32_t i = 0; i < count; ++i, rows.next()) {
        JpgEncWriteParam run = {mcuKindOf(data->kind), columns, editor->column, editor->row + i, {rows.set()}};
        const JpgResult result = zjlJpgEncoderWriteMCUs(editor->encoder, &run);
        if (result != kJpgOk) return MdUtilsEncodeConvertResult(result);
    }
    // Stays on the last row written until its end is reached. Three rows of full width from row 0
    // on lead to row 2, and then to the start of row 3. A narrower piece of one row leaves the row
    // as it is and only moves the column.
    editor->row += count - 1;
    editor->column += columns;
    if (editor->column < editor->encoder->mcusPerRow) return kOk;
    editor->column = 0;
    ++editor->row;
    return kOk;
}
