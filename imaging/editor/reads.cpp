// What to read in which pieces: in steps, around what the screen-size copies have, and under a mask.

#include <algorithm>
#include <cstring>
#include <utility>

#include "imagelib/codec/colorid.h"
#include "imaging/editor/editor_internal.h"
#include "imaging/editor/geometry.h"
#include "imaging/editor/save_run.h"
#include "imaging/editor/step_read.h"

bool isOnItsSide(const MBImgDO& photo) {
    const int32_t rotation = (BaseImg_GetOpInfo(photo).rotation % 360 + 360) % 360;
    return rotation == 90 || rotation == 270;
}

namespace {

constexpr int32_t kBlockPixels = 15360;
constexpr int32_t kLines = 16;  // blocks are multiples of this
constexpr int32_t kMaskCell = 16;

int32_t extent(const __tag_rect& rect, bool byColumns) { return byColumns ? widthOf(rect) : heightOf(rect); }

int32_t blockSize(const __tag_rect& rect, bool byColumns) {
    const int32_t lines = kBlockPixels / std::max(extent(rect, !byColumns), 1);
    const auto block = static_cast<int32_t>(lines > 15 ? roundUp(lines, kLines) : kLines);
    return std::min(block, extent(rect, byColumns));
}

__tag_rect blockOf(const __tag_rect& rect, bool byColumns, int32_t block, int32_t index) {
    __tag_rect part = rect;
    if (byColumns) {
        part.left = rect.left + index * block;
        part.right = std::min(part.left + block, rect.right);
    } else {
        part.top = rect.top + index * block;
        part.bottom = std::min(part.top + block, rect.bottom);
    }
    return part;
}

StepRead::Segment inBlocks(const __tag_rect& rect, bool byColumns) {
    if (isEmpty(rect)) return {rect, 0, kLines, byColumns};
    const int32_t block = blockSize(rect, byColumns);
    return {rect, (extent(rect, byColumns) + block - 1) / block, block, byColumns};
}

struct Read {
    __tag_size zoom;
    __tag_rect rect;
    bool fast = false;
    bool splitsAtBackup = false;
    bool prepares = false;
    int32_t lines = kLines;  // what may be read at once
};

// --- Without a mask

// Large areas go in blocks, so that no read needs much memory.
uint32_t readPhoto(MBImgDO& photo, const Read& read, MBITMAP& output, int32_t linesAtOnce) {
    const __tag_rect& rect = read.rect;
    const bool isLarge = int64_t{widthOf(rect)} * heightOf(rect) >= kBlockPixels;
    if (read.fast || heightOf(rect) <= linesAtOnce || !isLarge)
        return BaseImg_GetZoomData(photo, read.zoom.cx, read.zoom.cy, rect, output, read.fast);
    PixelFormat format;
    if (const uint32_t result = PixelFormat::of(output.colorId, &format)) return result;
    const StepRead::Segment blocks = inBlocks(rect, isOnItsSide(photo));
    for (int32_t i = 0; i < blocks.steps; ++i) {
        const __tag_rect part = blockOf(rect, blocks.byColumns, blocks.block, i);
        MBITMAP view = MUtilsGetRectBmp(rect, output, part, format);
        if (const uint32_t result = BaseImg_GetZoomData(photo, read.zoom.cx, read.zoom.cy, part, view, false))
            return result;
    }
    return kOk;
}

// --- Under a mask, or with an opacity

// Memory that bands of changing size share.
class BandMemory {
public:
    explicit BandMemory(VMMHandle vmm) : m_vmm(vmm) {}
    ~BandMemory() {
        if (m_block) VMM_Free(m_vmm, m_block);
    }
    BandMemory(const BandMemory&) = delete;
    BandMemory& operator=(const BandMemory&) = delete;

    uint32_t attach(MBITMAP* bitmap, uint32_t colorId, const __tag_rect& rect) {
        *bitmap = {colorId, widthOf(rect), heightOf(rect), {}, {}};
        return MUtilsGetBimapAttachedBuffer(m_vmm, &m_block, &m_bytes, bitmap);
    }

private:
    VMMHandle m_vmm;
    VMMBlockHandle m_block = nullptr;
    uint32_t m_bytes = 0;
};

void fillGray(const MBITMAP& bitmap, uint8_t value) {
    for (int32_t y = 0; y < bitmap.height; ++y)
        std::memset(bitmap.plane[0] + int64_t{y} * bitmap.pitch[0], value, static_cast<size_t>(bitmap.width));
}

// A freely turned mask cannot be read: then all of the photo is hidden.
uint8_t hidingValue(const MIMGSession& session) { return session.maskMode == 0 ? 255 : 0; }

uint32_t readMask(MIMGSession& session, const Read& read, const __tag_rect& band, MBITMAP& mask) {
    uint32_t isFree = 0;
    if (const uint32_t result = MIMG_IsFreeRotated(session.mask, &isFree)) return result;
    if (isFree) {
        fillGray(mask, hidingValue(session));
        return kOk;
    }
    if (MaskCopy* const copy = session.maskCopy.get();
        copy && copy->zoom == read.zoom && contains(copy->rect, band) && copy->pixels->colorId == mask.colorId) {
        const BitmapLock lock(copy->pixels.get());
        if (lock.result != kOk) return lock.result;
        return MUtilsBitmap2Bitmap(session.manager, copy->pixels.get(), &mask, &copy->rect, &band);
    }
    const auto get = read.fast ? MIMG_GetZoomDataFast : MIMG_GetZoomData;
    return get(session.mask, read.zoom.cx, read.zoom.cy, &band, &mask);
}

uint32_t drawUnderMask(MIMGSession& session, const Read& read, MBITMAP& output) {
    const uint32_t family = colorFamily(output.colorId);
    const uint32_t colorId = family == kFamilyRgb || family == kFamilyRgbAlpha ? kColorBgr24 : output.colorId;
    PixelFormat outputFormat, maskFormat;
    if (const uint32_t result = PixelFormat::of(output.colorId, &outputFormat)) return result;

    BandMemory imageMemory(session.vmm), maskMemory(session.vmm);
    const bool inverted = session.maskMode != 0;
    const int32_t height = std::max(blockSize(read.rect, false), 1);
    const auto cells = static_cast<size_t>(widthOf(read.rect) / kMaskCell + 1);
    std::vector<MaskStrip> strips(cells), runs(cells);
    for (int32_t top = read.rect.top; top < read.rect.bottom; top += height) {
        const __tag_rect band = {read.rect.left, top, read.rect.right, std::min(top + height, read.rect.bottom)};
        MBITMAP mask, image;
        if (const uint32_t result = maskMemory.attach(&mask, kColorGray8 | kYuvBt601Full, band)) return result;
        int32_t count = 1;
        runs[0] = {band, 1};
        if (session.mask) {
            if (const uint32_t result = readMask(session, read, band, mask)) return result;
            const int32_t threshold = inverted ? session.lowThreshold : session.highThreshold;
            if (const uint32_t result = MCalcRectFromMaskData(mask, inverted, band, kMaskCell, threshold, strips.data(),
                                                              runs.data(), &count))
                return result;
        }
        for (int32_t i = 0; i < count; ++i) {
            if (!runs[i].needed) continue;
            Read part = read;
            part.rect = runs[i].rect;
            if (const uint32_t result = imageMemory.attach(&image, colorId, part.rect)) return result;
            if (const uint32_t result = readPhoto(*session.photo, part, image, heightOf(part.rect))) return result;
            if (session.isFillTransparent) continue;
            // From the output's own corner: there chroma begins, and runs are multiples of whole samples away from it.
            const __tag_rect run = moved(part.rect, -read.rect.left, -read.rect.top);
            const MBITMAP cover = MUtilsGetRectBmp(band, mask, part.rect, maskFormat);
            MBITMAP target = MUtilsGetRectBmp({0, 0, output.width, output.height}, output, run, outputFormat);
            // Without a mask its memory is 0, which the first mode draws in full.
            if (const uint32_t result =
                    MUtils_MergeWithAlphaEx(image, target, cover, !inverted || !session.mask, nullptr, &session.opacity,
                                            session.lowThreshold, session.highThreshold))
                return result;
        }
    }
    return kOk;
}

// --- One request

uint32_t prepare(MIMGSession& session, const Read& read, uint32_t colorId) {
    return MIMG_PrepareGetZoomDataEx(&session, read.zoom.cx, read.zoom.cy, &read.rect, colorId, read.fast);
}

// What a copy of this zoom has comes first, then the parts around it. False when that changes nothing, or would cut
// chroma samples.
bool splitAtBackup(MIMGSession& session, const Read& read, const PixelFormat& format, __tag_rect parts[5],
                   uint32_t present[5]) {
    if (!session.photo->backups.isOn || session.save || format.planes != 1) return false;
    MIMGCommonRect common = {read.zoom.cx, read.zoom.cy, read.rect, 0, 0};
    BaseImg_GetCommonRect(*session.photo, &common);
    if (isEmpty(common.rect) || common.rect == read.rect) return false;
    parts[0] = common.rect;
    present[0] = 1;
    return MUtilsSubRect4(read.rect, common.rect, parts + 1, present + 1) == kOk;
}

uint32_t readRect(MIMGSession& session, const Read& read, MBITMAP& output) {
    if (!session.photo || read.zoom.cx < 1 || read.zoom.cy < 1 || isEmpty(read.rect)) return kBadArgument;
    if (colorFamily(output.colorId) == kFamilyYuv && (session.processMode & 1) == 0) return kUnsupported;
    __tag_rect parts[5];
    uint32_t present[5];
    PixelFormat format;
    if (const uint32_t result = PixelFormat::of(output.colorId, &format)) return result;
    if (read.splitsAtBackup && splitAtBackup(session, read, format, parts, present)) {
        uint32_t result = kOk;
        for (int i = 0; i < 5 && result == kOk; ++i) {
            if (!present[i]) continue;
            Read part = {read.zoom, parts[i], read.fast, false, i == 0, read.lines};
            MBITMAP view = MUtilsGetRectBmp(read.rect, output, parts[i], format);
            result = readRect(session, part, view);
            if (result == kOk && i == 0) result = prepare(session, read, output.colorId);
        }
        if (result == kOk) return kOk;
    }
    if (read.prepares && !session.save)
        if (const uint32_t result = prepare(session, read, output.colorId)) return result;
    if (session.mask || session.blends) return drawUnderMask(session, read, output);
    const bool isTall = heightOf(read.rect) > read.lines && !session.save;
    return readPhoto(*session.photo, read, output, isTall ? blockSize(read.rect, false) : read.lines);
}

uint32_t readAtOnce(MIMG_HANDLE image, __tag_size zoom, const __tag_rect* rect, MBITMAP* output, bool use, bool update,
                    bool fast) {
    if (!image || !rect || !output) return kBadArgument;
    const BackupUse backups(image->photo, use, update);
    image->steps = nullptr;
    return readRect(*image, {zoom, *rect, fast, true, true}, *output);
}

// --- In steps

uint32_t plan(MIMGSession& session, StepRead& steps) {
    const bool byColumns = isOnItsSide(*session.photo);
    const Read read = {steps.zoom, steps.rect};
    __tag_rect parts[5];
    uint32_t present[5];
    if (splitAtBackup(session, read, steps.format, parts, present)) {
        steps.segments[0] = {parts[0], 1, extent(parts[0], byColumns), byColumns};
        for (int i = 1; i < 5; ++i)
            if (present[i]) steps.segments[i] = inBlocks(parts[i], byColumns);
    } else {
        if (!session.save)
            if (const uint32_t result = prepare(session, read, steps.output.colorId)) return result;
        steps.prepared = steps.rect;
        steps.segments[1] = inBlocks(steps.rect, byColumns);
    }
    for (const StepRead::Segment& segment : steps.segments) steps.steps += segment.steps;
    return kOk;
}

uint32_t doStep(MIMGSession& session, StepRead& steps) {
    if (steps.next == steps.segments[0].steps && steps.prepared != steps.rect) {
        if (const uint32_t result = prepare(session, {steps.zoom, steps.rect}, steps.output.colorId)) return result;
        steps.prepared = steps.rect;
    }
    int32_t index = steps.next;
    const StepRead::Segment* segment = steps.segments;
    for (; index >= segment->steps; ++segment) index -= segment->steps;
    const __tag_rect part = blockOf(segment->rect, segment->byColumns, segment->block, index);
    MBITMAP view = MUtilsGetRectBmp(steps.rect, steps.output, part, steps.format);
    return readRect(session, {steps.zoom, part, false, false, segment == steps.segments, heightOf(part)}, view);
}

}  // namespace

uint32_t MIMG_GetZoomData(MIMG_HANDLE image, int32_t zoomWidth, int32_t zoomHeight, const __tag_rect* rect,
                          MBITMAP* output) {
    return readAtOnce(image, {zoomWidth, zoomHeight}, rect, output, false, false, false);
}

uint32_t MIMG_GetZoomDataFast(MIMG_HANDLE image, int32_t zoomWidth, int32_t zoomHeight, const __tag_rect* rect,
                              MBITMAP* output) {
    return readAtOnce(image, {zoomWidth, zoomHeight}, rect, output, true, false, true);
}

uint32_t MIMG_GetZoomDataEx(MIMG_HANDLE image, int32_t zoomWidth, int32_t zoomHeight, const __tag_rect* rect,
                            MBITMAP* output, uint32_t useBackup, uint32_t updateBackup) {
    return readAtOnce(image, {zoomWidth, zoomHeight}, rect, output, useBackup != 0, updateBackup != 0, false);
}

uint32_t MIMG_GetPlainData(MIMG_HANDLE image, int32_t zoomWidth, int32_t zoomHeight, const __tag_rect* rect,
                           MBITMAP* output) {
    if (!rect || !output || zoomWidth < 1 || zoomHeight < 1) return kBadArgument;
    return withPhoto(image, [&](MBImgDO& photo) {
        const BackupUse backups(&photo, false, false);
        image->steps = nullptr;
        const MOPACITYINFO opacity = photo.opacity;
        MOpacityInfoSet(&photo.opacity, 100);
        const uint32_t result = readPhoto(photo, {{zoomWidth, zoomHeight}, *rect}, *output, kLines);
        photo.opacity = opacity;
        return result;
    });
}

uint32_t MIMG_GetZoomDataStart(MIMG_HANDLE image, int32_t zoomWidth, int32_t zoomHeight, const __tag_rect* rect,
                               MBITMAP* output, uint32_t useBackup, uint32_t updateBackup, int32_t* steps) {
    if (!image) return kBadArgument;
    image->steps = nullptr;
    if (!image->photo || !rect || !output || zoomWidth < 1 || zoomHeight < 1) return kBadArgument;
    const BackupUse backups(image->photo, useBackup != 0, updateBackup != 0);
    auto made = std::make_unique<StepRead>();
    made->output = *output;
    made->useBackup = useBackup != 0;
    made->updateBackup = updateBackup != 0;
    made->zoom = {zoomWidth, zoomHeight};
    made->rect = *rect;
    if (const uint32_t result = PixelFormat::of(output->colorId, &made->format)) return result;
    if (const uint32_t result = plan(*image, *made)) return result;
    if (steps) *steps = made->steps;
    image->steps = std::move(made);
    return kOk;
}

uint32_t MIMG_GetZoomDataDoStep(MIMG_HANDLE image) {
    if (!image) return kBadArgument;
    if (!image->steps) return kNotReady;
    StepRead& steps = *image->steps;
    if (steps.next >= steps.steps) return kFinished;
    const BackupUse backups(image->photo, steps.useBackup, steps.updateBackup);
    if (const uint32_t result = doStep(*image, steps)) return result;
    return ++steps.next < steps.steps ? kOk : kFinished;
}

uint32_t MIMG_PrepareGetZoomData(MIMG_HANDLE image, int32_t zoomWidth, int32_t zoomHeight, const __tag_rect* rect,
                                 uint32_t colorId) {
    return MIMG_PrepareGetZoomDataEx(image, zoomWidth, zoomHeight, rect, colorId, 0);
}

uint32_t MIMG_PrepareGetZoomDataEx(MIMG_HANDLE image, int32_t zoomWidth, int32_t zoomHeight, const __tag_rect* rect,
                                   uint32_t colorId, uint32_t fast) {
    if (!rect) return kBadArgument;
    return withPhoto(image, [&](MBImgDO& photo) {
        return BaseImg_PrepareGetData(photo, zoomWidth, zoomHeight, *rect, colorId, fast != 0);
    });
}

uint32_t MIMG_FitInDataBackupPrepare(MIMG_HANDLE image, int32_t width, int32_t height, uint32_t colorId) {
    if (width < 1 || height < 1) return kBadArgument;
    return withPhoto(image, [&](MBImgDO& photo) {
        const __tag_rect all = {0, 0, width, height};
        const StepRead::Segment blocks = inBlocks(all, isOnItsSide(photo));
        // The pixels themselves are thrown away: what counts is the copy that the reads leave behind.
        SharedBitmap band;
        const __tag_rect largest = blockOf(all, blocks.byColumns, blocks.block, 0);
        if (const uint32_t result =
                makeSharedBitmap(image->vmm, colorId, widthOf(largest), heightOf(largest), 3, &band))
            return result;
        const BitmapLock lock(band.get());
        if (lock.result != kOk) return lock.result;
        if (const uint32_t result = MIMG_PrepareGetZoomData(image, width, height, &all, colorId)) return result;
        for (int32_t i = 0; i < blocks.steps; ++i) {
            const __tag_rect part = blockOf(all, blocks.byColumns, blocks.block, i);
            MBITMAP view = *band;
            view.width = widthOf(part);
            view.height = heightOf(part);
            if (const uint32_t result =
                    readRect(*image, {{width, height}, part, false, false, false, heightOf(part)}, view))
                return result;
        }
        return kOk;
    });
}

// --- Marks

namespace {

// For the reads that usually follow. Failing to keep it costs only time.
void keepMask(MIMGSession& session, __tag_size zoom, const __tag_rect& rect, MBITMAP_VMM& mask) {
    auto copy = std::make_unique<MaskCopy>(MaskCopy{zoom, rect, nullptr});
    session.maskCopy = nullptr;
    if (makeSharedBitmap(session.vmm, mask.colorId, mask.width, mask.height, 3, &copy->pixels) != kOk) return;
    BitmapLock lock(copy->pixels.get());
    if (lock.result != kOk || MUtilsBitmap2Bitmap(session.manager, &mask, copy->pixels.get(), &rect, &rect) != kOk)
        return;
    lock.modified = true;
    session.maskCopy = std::move(copy);
}

}  // namespace

uint32_t MIMG_GetMarkData(MIMG_HANDLE image, int32_t zoomWidth, int32_t zoomHeight, const __tag_rect* rect,
                          MBITMAP* mark) {
    if (!image || !rect || !mark || (mark->colorId & ~kYuvBt601Full) != kColorGray8) return kBadArgument;
    if (!image->mask)
        return withPhoto(
            image, [&](MBImgDO& photo) { return BaseImg_GetMarkData(photo, zoomWidth, zoomHeight, *rect, *mark); });
    SharedBitmap mask;
    if (const uint32_t result =
            makeSharedBitmap(image->vmm, kColorGray8 | kYuvBt601Full, widthOf(*rect), heightOf(*rect), 3, &mask))
        return result;
    const BitmapLock lock(mask.get());
    if (lock.result != kOk) return lock.result;
    uint32_t isFree = 0;
    if (const uint32_t result = MIMG_IsFreeRotated(image->mask, &isFree)) return result;
    if (isFree)
        fillGray(*mask, hidingValue(*image));
    else if (const uint32_t result = MIMG_GetZoomData(image->mask, zoomWidth, zoomHeight, rect, mask.get()))
        return result;
    keepMask(*image, {zoomWidth, zoomHeight}, *rect, *mask);

    const bool inverted = image->maskMode != 0;
    for (int32_t y = 0; y < std::min(mark->height, mask->height); ++y) {
        const uint8_t* const values = mask->plane[0] + int64_t{y} * mask->pitch[0];
        uint8_t* const marks = mark->plane[0] + int64_t{y} * mark->pitch[0];
        for (int32_t x = 0; x < std::min(mark->width, mask->width); ++x)
            if (inverted ? values[x] > image->lowThreshold : values[x] < image->lowThreshold) marks[x] |= 1;
    }
    return kOk;
}

uint32_t MIMG_GetMarkedStateData(MIMG_HANDLE image, int32_t, int32_t, const __tag_rect*, MBITMAP*) {
    return image ? kNotReady : kBadArgument;
}

uint32_t MIMG_GetMarkedStateDataFast(MIMG_HANDLE image, int32_t, int32_t, const __tag_rect*, MBITMAP*) {
    return image ? kNotReady : kBadArgument;
}

uint32_t MIMG_GetMarkedStateDataEx(MIMG_HANDLE image, int32_t, int32_t, const __tag_rect*, MBITMAP*, uint32_t) {
    return image ? kNotReady : kBadArgument;
}
