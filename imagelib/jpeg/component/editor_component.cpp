/*
 * Offers the JPEG editor core as a component: checks arguments, translates property ids and data
 * records, and passes the calls on. Samples and coefficients go straight between caller and core.
 * Pixels of 24 bits take a detour through planes in the instance's own block, converted by one of
 * two conversions that are made on first use and kept. The core exists from init to destroy, and
 * reading or writing data without it is refused. Destroying it is what finishes the output, so its
 * result matters to the caller.
 */
#include <algorithm>
#include <iterator>

#include "imagelib/components/instance.h"
#include "imagelib/components/properties.h"
#include "imagelib/convert/convert.h"
#include "imagelib/jpeg/editor/editor.h"
#include "imagelib/pixels/color_id.h"
#include "platform/rect.h"

// The lossless editor as a component. It also takes and gives 24-bit pixels.

namespace {

constexpr uint32_t kReadBuffer = 131072;
constexpr uint32_t kWriteBuffer = 65536;

// Owns the core, both conversions and the block for planes. The conversions depend on the colour
// ids and the YUV range, and have to be released whenever one of these changes.
struct JpegEditorComponent : ComponentInstance {
    ~JpegEditorComponent() {
        if (core) jpgSHEditorDestroy(core);
        MCC_Release(reading);
        MCC_Release(writing);
    }

    JpgEditorHandle core = nullptr;
    uint32_t sourceColor = 0;
    uint32_t flag = 0;
    uint32_t yuvRange = kYuvBt601Full;
    MCCHandle reading = nullptr, writing = nullptr;
    // Compared before each write, because the output sampling can change between writes while the
    // conversion is kept.
    uint32_t writtenColor = 0;  // that `writing` makes
    // Shared by reading and writing, so its contents last only for one call.
    Block samples;
};

JpegEditorComponent* self(MComponentHandle component) { return static_cast<JpegEditorComponent*>(component); }

// The first entry is also the fallback for a colour the core can't write, so the order matters.
constexpr struct {
    uint32_t colorId;
    JpgSampling sampling;
} kColors[] = {
    {kOldYuvPlanar22, kJpg420}, {kOldYuvPlanar21, kJpg422}, {kOldYuvPlanar12, kJpg440},
    {kOldYuvPlanar11, kJpg444}, {kOldGray8, kJpgGrey},
};

uint32_t GetJPGFormat(JpgSampling sampling) {
    for (const auto& color : kColors)
        if (color.sampling == sampling) return color.colorId;
    // Zero stands for a sampling without a colour id here.
    return 0;
}

template <class Value>
Value coreValue(JpgEditorHandle core, JpgEditorProperty id) {
    // The result of the call is not looked at, so a value the core doesn't fill stays zero.
    Value value = {};
    jpgSHEditorGetProp(core, id, &value, sizeof value);
    return value;
}

Result init(MComponentHandle component, MEditorCreateInfo* info) {
    if (!component || !info) return kBadArgument;
    JpegEditorComponent& editor = *self(component);
    // A second init replaces the first core. The member is emptied first, so a failure further
    // down can't leave a handle to a destroyed core.
    if (editor.core) jpgSHEditorDestroy(std::exchange(editor.core, nullptr));
    JpgEditorParam param = {};
    param.input = info->input;
    param.output = info->output;
    param.writeBufferSize = kWriteBuffer;
    param.indexInterval = sharedValue<uint32_t>(editor.manager, kSharedJpegIndexInterval);
    param.readBufferSize = sharedValue<uint32_t>(editor.manager, kSharedJpegReadBuffer);
    // A host that sets no size gets 128 KB.
    if (!param.readBufferSize) param.readBufferSize = kReadBuffer;
    // Remembered so that a refused stream is handed back where it stood and the caller can try
    // something else with it.
    const uint32_t place = MStreamTell(info->input);
    if (const Result result = jpgSHEditorCreate(&editor.core, &param); result != kOk) {
        MStreamSeek(info->input, kFromStart, static_cast<int32_t>(place));
        return result;
    }
    // Settled once here, and later used to choose the conversion for reading and to recognise
    // grey.
    editor.sourceColor = GetJPGFormat(coreValue<JpgSampling>(editor.core, kJpgEditorSourceSampling));
    return kOk;
}

Result destroy(MComponentHandle component) {
    if (!component) return kBadArgument;
    JpegEditorComponent& editor = *self(component);
    // Only now the file is complete, or isn't.
    const Result result = editor.core ? jpgSHEditorDestroy(std::exchange(editor.core, nullptr)) : kOk;
    destroyInstance(&editor);
    return result;
}

Result getProp(MComponentHandle component, uint32_t id, void* value, int32_t size) {
    if (!component || !value || size <= 0) return kBadArgument;
    const JpegEditorComponent& editor = *self(component);
    // The core checks the size for its own properties and writes straight into the caller's value.
    const auto coreProp = [&](JpgEditorProperty property) {
        return jpgSHEditorGetProp(editor.core, property, value, static_cast<uint32_t>(size));
    };
    switch (id) {
        case 0x1001:
        case 0x1004:
            return kUnsupported;
        case kEditorColor:
            return giveValue(editor.sourceColor, value, size);
        case kEditorOutputSize:
            return coreProp(kJpgEditorOutputSize);
        case 0x1005:
            return giveValue(__tag_size{}, value, size);
        case kEditorMcuSize:
            return coreProp(kJpgEditorMcuSize);
        case 0x1007:
            return giveValue(editor.flag, value, size);
        case 0x1008:
        case 0x1009:
            return giveValue(uint32_t{1}, value, size);
        case 0x1012:
            // Only the size is checked and the caller's value stays as it was.
            return size == 4 ? kOk : kBadArgument;
        case 0x1013:
            return giveValue(uint32_t{2}, value, size);
        case 0x1014:
        case 0x1015:
        case 0x1016:
        case 0x1017:
        case 0x1018:
            // These ids are the same numbers in the core and need no translation.
            return coreProp(id);
        default:
            return kBadArgument;
    }
}

// The value is also an answer. An unknown colour is replaced by the first in the table, 4:2:0, and
// its id is written back so that the caller learns what will be made. This is why properties are
// set through a pointer that isn't const.
Result setColor(JpegEditorComponent& editor, void* value, int32_t size) {
    uint32_t color;
    if (!takeValue(color, value, size)) return kBadArgument;
    const auto* found = std::find_if(std::begin(kColors), std::end(kColors),
                                     [&](const auto& candidate) { return candidate.colorId == color; });
    if (found == std::end(kColors)) {
        found = kColors;
        giveValue(found->colorId, value, size);
    }
    JpgSampling sampling = found->sampling;
    return jpgSHEditorSetProp(editor.core, kJpgEditorOutputSampling, &sampling, sizeof sampling);
}

Result setYuvRange(JpegEditorComponent& editor, const void* value, int32_t size) {
    uint32_t range;
    // A bit outside the mask is refused before anything changes.
    if (!takeValue(range, value, size) || range & ~kYuvRangeMask) return kBadArgument;
    editor.yuvRange = range;
    // Both conversions were made for the old range. They are dropped here and made anew by the
    // next read or write of pixels.
    MCC_Release(std::exchange(editor.reading, nullptr));
    MCC_Release(std::exchange(editor.writing, nullptr));
    return kOk;
}

Result setProp(MComponentHandle component, uint32_t id, void* value, int32_t size) {
    if (!component || !value || size < 0) return kBadArgument;
    JpegEditorComponent& editor = *self(component);
    // An expected size of 0 leaves the check to the core, as for the user header, whose length
    // varies.
    const auto coreProp = [&](JpgEditorProperty property, size_t expected = 0) {
        if (expected && static_cast<size_t>(size) != expected) return kBadArgument;
        return jpgSHEditorSetProp(editor.core, property, value, static_cast<uint32_t>(size));
    };
    switch (id) {
        case kEditorYuvRange:
            return setYuvRange(editor, value, size);
        case kEditorUserHeader:
            return coreProp(kJpgEditorUserHeader);
        case kEditorColor:
            return setColor(editor, value, size);
        case kEditorOutputSize:
            return coreProp(kJpgEditorOutputSize, sizeof(JpgSize));
        case 0x1004:
            return size == 8 ? kUnsupported : kBadArgument;
        case 0x1005:
            return kUnsupported;
        case 0x1007: {
            uint32_t number;
            if (!takeValue(number, value, size)) return kBadArgument;
            // Reduced to 0 or 1, so a 5 that was set reads back as 1.
            editor.flag = number != 0;
            return kOk;
        }
        case kEditorRegion:
            return coreProp(kJpgEditorReadRegion, sizeof(__tag_rect));
        case kEditorTransform:
            return coreProp(kJpgEditorTransform, 4);
        case 0x1012:
            // Accepted without effect, so callers that set it don't fail.
            return kOk;
        case 0x1013:
            return coreProp(kJpgEditorReserved, 4);
        case 0x1014:
        case 0x1016:
        case 0x1019:
            return coreProp(id);
        case kEditorStream:
            return coreProp(kJpgEditorInput, sizeof(MStreamHandle));
        default:
            return kBadArgument;
    }
}

Result refuse(MComponentHandle) { return kUnsupported; }

// Translates a record without checking its kind: whatever isn't planes becomes coefficients, so
// callers have to rule out other kinds first. The core wants one width and height, taken from the
// first plane. Coefficients use only the first pointer and pitch.
JpgEditorData coreData(const MEditorData& data) {
    const bool planes = data.kind == MEditorDataKind::kPlanes;
    JpgEditorData result = {};
    result.kind = planes ? JpgEditorKind::kSamples : JpgEditorKind::kCoefficients;
    result.width = data.width[0];
    result.height = data.height[0];
    for (int i = 0; i < (planes ? 3 : 1); ++i) {
        result.pitches[i] = data.pitch[i];
        result.planes[i] = data.plane[i];
    }
    return result;
}

Result rotateData(MComponentHandle component, const MEditorData* source, MEditorData* destination) {
    if (!component || !source || !destination) return kBadArgument;
    JpgEditorData from = coreData(*source), to = coreData(*destination);
    // Turning works on coefficients alone, whatever kind the caller's records name.
    from.kind = to.kind = JpgEditorKind::kCoefficients;
    ZEL_TRY(jpgSHEditorRotateDCTData(self(component)->core, &from, &to));
    // The size after turning can differ from what the caller put in, so it is reported back.
    destination->width[0] = to.width;
    destination->height[0] = to.height;
    return kOk;
}

Result getDataInfo(MComponentHandle component, const __tag_rect* region, MEditorData* data) {
    if (!component || !data) return kBadArgument;
    const JpegEditorComponent& editor = *self(component);
    // Pixels are described here without asking the core for more than the picture's size. A region
    // counts as it is given and isn't clipped, unlike when it is read.
    if (data->kind == MEditorDataKind::kPixels) {
        if (!editor.core) return kBadArgument;
        const auto size = coreValue<JpgSize>(editor.core, kJpgEditorSourceSize);
        data->width[0] = region ? widthOf(*region) : size.width;
        data->height[0] = region ? heightOf(*region) : size.height;
        // Rows are padded to four bytes. A width of 5 has 120 bits, which become 4 units of 32 and
        // so 16 bytes. The product is taken in 64 bits so that a large width can't overflow it.
        data->pitch[0] = static_cast<int32_t>((int64_t{data->width[0]} * 24 + 31) / 32 * 4);
        return kOk;
    }
    if (data->kind != MEditorDataKind::kPlanes && data->kind != MEditorDataKind::kCoefficients) return kUnsupported;
    JpgEditorData info = coreData(*data);
    // Not returned at once: the record is filled in either way, since the core refuses to describe
    // grey and still gives its one plane.
    const Result result = jpgSHEditorGetDataInfo(editor.core, region, &info);
    const int planes = data->kind == MEditorDataKind::kPlanes ? 3 : 1;
    // All three planes get the same width and height, and only the pitch tells them apart.
    for (int i = 0; i < planes; ++i) {
        data->width[i] = info.width;
        data->height[i] = info.height;
        data->pitch[i] = info.pitches[i];
    }
    return result;
}

// Room for the planes that the record describes.
bool placePlanes(JpegEditorComponent& editor, JpgEditorData& data) {
    const size_t sizes[] = {data.sizes[0], data.sizes[1], data.sizes[2]};
    if (!editor.samples.reserve(sizes[0] + sizes[1] + sizes[2])) return false;
    data.planes[0] = editor.samples.data();
    if (sizes[1]) data.planes[1] = data.planes[0] + sizes[0];
    if (sizes[2]) data.planes[2] = data.planes[1] + sizes[1];
    return true;
}

MCCHandle makeConversion(const JpegEditorComponent& editor, uint32_t to, uint32_t from) {
    const MPixel target = {.colorId = to, .bitsPerPixel = 0, .mask = {}, .reserved = {}};
    const MPixel source = {.colorId = from, .bitsPerPixel = 0, .mask = {}, .reserved = {}};
    MCCParam param = {};
    param.alpha = 255;
    // The conversion isn't tied to one picture's size. The real rectangles come with each call to
    // process, which lets one conversion serve every region.
    constexpr __tag_rect kAnySize = {0, 0, 65535, 65535};
    return MCC_Init(editor.manager, &param, &kAnySize, &target, &kAnySize, &source, 1, editor.yuvRange, 0);
}

// Grey has no planes of its own in the core's table, but one plane all the same.
bool isUsable(const JpegEditorComponent& editor, Result described) {
    return described == kOk || (described == kBadArgument && editor.sourceColor == kOldGray8);
}

// Conversions know no planes of red, green and blue.
bool hasPixels(const JpegEditorComponent& editor) { return !coreValue<uint32_t>(editor.core, kJpgEditorRgb); }

// Clips the region to the picture, has the core decode the MCUs around it into the instance's
// block, and converts just the wanted part into the caller's pixels.
Result readPixels(JpegEditorComponent& editor, const __tag_rect* wanted, const MEditorData& data) {
    if (!data.plane[0]) return kBadArgument;
    const auto size = coreValue<JpgSize>(editor.core, kJpgEditorSourceSize);
    const auto mcu = coreValue<JpgSize>(editor.core, kJpgEditorMcuSize);
    __tag_rect region = wanted ? *wanted : __tag_rect{0, 0, size.width, size.height};
    region = {std::max(region.left, 0), std::max(region.top, 0), std::min(region.right, size.width),
              std::min(region.bottom, size.height)};
    // After clipping, a region beside the picture is empty or turned inside out and has nothing to
    // read.
    if (isEmpty(region)) return kBadArgument;
    JpgEditorData planes = {};
    planes.kind = JpgEditorKind::kSamples;
    // Fills in the sizes and pitches that the room for the planes and the sums further down depend
    // on.
    const Result described = jpgSHEditorGetDataInfo(editor.core, &region, &planes);
    if (!isUsable(editor, described)) return described;
    if (!placePlanes(editor, planes)) return kNoMemory;
    if (!editor.reading) editor.reading = makeConversion(editor, kOldBgr24, editor.sourceColor);
    if (!editor.reading) return kUnsupported;
    ZEL_TRY(jpgSHEditorReadData(editor.core, &region, &planes));

    // What was read begins at an MCU. The conversion wants to know which pixels share their chrominance, so it is told
    // the place within the planes, up to the last whole group.
    const int32_t left = region.left % mcu.width, top = region.top % mcu.height;
    // The factors are taken from the planes themselves: the pitches give the horizontal one, and
    // the sizes divided by it the vertical one. Without chrominance both are 1, which also avoids
    // a division by zero.
    const int32_t across = planes.pitches[1] ? planes.pitches[0] / planes.pitches[1] : 1;
    const int32_t down = planes.sizes[1] ? static_cast<int32_t>(planes.sizes[0] / planes.sizes[1]) / across : 1;
    const __tag_rect area = {left % across, top % down, left % across + widthOf(region), top % down + heightOf(region)};
    planes.planes[0] += ptrdiff_t{planes.pitches[0]} * (top - area.top) + left - area.left;
    for (int i = 1; i < 3; ++i)
        if (planes.planes[i]) planes.planes[i] += ptrdiff_t{planes.pitches[i]} * (top / down) + left / across;
    // The conversion applies the area to its target as well, so the target is moved back by the
    // same lines and pixels and the first pixel lands on the caller's first byte. This address can
    // lie before the buffer, so it is worked out as an integer and not by pointer arithmetic.
    const auto start = reinterpret_cast<uintptr_t>(data.plane[0]);
    const ptrdiff_t before = ptrdiff_t{data.pitch[0]} * area.top + 3 * area.left;
    uint8_t* const pixels[3] = {reinterpret_cast<uint8_t*>(start - static_cast<uintptr_t>(before)), nullptr, nullptr};
    const int32_t pitches[3] = {data.pitch[0], 0, 0};
    return MCC_Process(editor.reading, pixels, &area, pitches, &area, planes.planes, planes.pitches);
}

// The reverse path: asks the core for the layout of this many pixels, converts them into the
// instance's block and hands the planes over.
Result writePixels(JpegEditorComponent& editor, const MEditorData& data) {
    if (!data.plane[0] || data.width[0] < 1 || data.height[0] < 1) return kBadArgument;
    const __tag_rect area = {0, 0, data.width[0], data.height[0]};
    JpgEditorData planes = {};
    planes.kind = JpgEditorKind::kSamples;
    const Result described = jpgSHEditorGetWriteDataInfo(editor.core, &area, &planes);
    if (!isUsable(editor, described)) return described;
    if (!placePlanes(editor, planes)) return kNoMemory;
    // Turning exchanges halved columns and halved lines.
    const uint32_t color = GetJPGFormat(coreValue<JpgSampling>(editor.core, kJpgEditorOutputSampling));
    // A conversion for another colour is dropped before the new one is recorded. If none can be
    // made, the handle stays empty and the next call tries again.
    if (editor.writtenColor != color) MCC_Release(std::exchange(editor.writing, nullptr));
    editor.writtenColor = color;
    if (!editor.writing) editor.writing = makeConversion(editor, color, kOldBgr24);
    if (!editor.writing) return kUnsupported;
    const uint8_t* const pixels[3] = {data.plane[0], nullptr, nullptr};
    const int32_t pitches[3] = {data.pitch[0], 0, 0};
    const Result result = MCC_Process(editor.writing, planes.planes, &area, planes.pitches, &area, pixels, pitches);
    // Planes that weren't converted completely never reach the core.
    return result == kOk ? jpgSHEditorWriteData(editor.core, &planes) : result;
}

Result readDataToMemory(MComponentHandle component, const __tag_rect* region, MEditorData* data) {
    if (!component || !data || !self(component)->core) return kBadArgument;
    JpegEditorComponent& editor = *self(component);
    // Pixels are handled first because the translation further down would take them for
    // coefficients.
    if (data->kind == MEditorDataKind::kPixels)
        return hasPixels(editor) ? readPixels(editor, region, *data) : kUnsupported;
    if (data->kind != MEditorDataKind::kPlanes && data->kind != MEditorDataKind::kCoefficients) return kUnsupported;
    JpgEditorData planes = coreData(*data);
    ZEL_TRY(jpgSHEditorReadData(editor.core, region, &planes));
    // The core may deliver another size than was asked for, so the caller gets the real one.
    data->width[0] = planes.width;
    data->height[0] = planes.height;
    return kOk;
}

Result writeDataFromMemory(MComponentHandle component, const MEditorData* data) {
    if (!component || !data || !self(component)->core) return kBadArgument;
    JpegEditorComponent& editor = *self(component);
    // The data is written with the size in the caller's record, which has to be set beforehand. No
    // region is involved.
    if (data->kind == MEditorDataKind::kPixels) return hasPixels(editor) ? writePixels(editor, *data) : kUnsupported;
    if (data->kind != MEditorDataKind::kPlanes && data->kind != MEditorDataKind::kCoefficients) return kUnsupported;
    const JpgEditorData planes = coreData(*data);
    return jpgSHEditorWriteData(editor.core, &planes);
}

constexpr ComponentName kName = {kJpegEditor, {2, 0, 2}, "01252007"};
// Filled by position, so the order has to follow the table's declaration. Two of its entries are
// operations this component refuses.
constexpr MEditorTable kTable = {init,    destroy,     getTypeID<kName>, getVersionInfo<kName>,
                                 getProp, setProp,     refuse,           rotateData,
                                 refuse,  getDataInfo, readDataToMemory, writeDataFromMemory};

}  // namespace

// Makes only the instance with its table. The core follows with init, which brings the streams.
Result MEditor_ZJL2Create(ZMCMHandle manager, MComponentHandle* component) {
    return createInstance<JpegEditorComponent>(manager, component, &kTable);
}
