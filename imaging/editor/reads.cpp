// What to read in which pieces: in steps, around what the screen-size copies have, and under a mask.

#include <algorithm>
#include <cstring>
#include <utility>

#include "imagelib/pixels/color_id.h"
#include "imaging/editor/geometry.h"
#include "imaging/editor/read.h"
#include "imaging/editor/save_run.h"

// Angles are brought into 0 to 359 first, so -90 counts as 270. On such a photo the columns of the
// outcome are lines of the source, which is why blocks are cut by columns then.
bool isOnItsSide(const MBImgDO& photo) {
    const int32_t rotation = (BaseImg_GetOpInfo(photo).rotation % 360 + 360) % 360;
    return rotation == 90 || rotation == 270;
}

namespace {

// Serves twice: as the aim for a block's area, and in readPhoto as the area below which nothing is
// cut.
constexpr int32_t kBlockPixels = 15360;

// The length in the direction in which blocks follow each other. With the flag negated it is the
// length of their lines.
int32_t extent(const __tag_rect& rect, bool byColumns) { return byColumns ? widthOf(rect) : heightOf(rect); }

}  // namespace

Blocks Blocks::of(const __tag_rect& rect, bool byColumns) {
    // An empty rectangle has no blocks, and leaving here also avoids dividing by a side of zero.
    if (isEmpty(rect)) return {rect, byColumns, kLines, 0};
    const int32_t length = extent(rect, byColumns), lines = kBlockPixels / extent(rect, !byColumns);
    // At 640 x 490, 15360 / 640 gives 24 lines, rounded up to 32, and so 16 blocks. Very wide
    // rectangles still get 16 lines, and a block is never longer than the rectangle itself.
    const auto size = std::min(static_cast<int32_t>(roundUp(std::max(lines, kLines), kLines)), length);
    return {rect, byColumns, size, (length + size - 1) / size};
}

// The whole rectangle as one block, however large it is.
Blocks Blocks::single(const __tag_rect& rect) { return {rect, false, heightOf(rect), 1}; }

// The index has to be below count. The last block may be shorter: of 490 lines in blocks of 32,
// the sixteenth starts at 480 and has 10.
__tag_rect Blocks::at(int32_t index) const {
    __tag_rect part = rect;
    if (byColumns) {
        part.left = rect.left + index * size;
        part.right = std::min(part.left + size, rect.right);
    } else {
        part.top = rect.top + index * size;
        part.bottom = std::min(part.top + size, rect.bottom);
    }
    return part;
}

// Large areas go in blocks, so that no read needs much memory.
Result readPhoto(MBImgDO& photo, const Read& read, MBITMAP& output, int32_t linesAtOnce) {
    const __tag_rect& rect = read.rect;
    // Multiplied in 64 bits, as the area of a large zoom can exceed 32.
    const bool isLarge = int64_t{widthOf(rect)} * heightOf(rect) >= kBlockPixels;
    // Fast reads are never cut, and neither are those that are low enough or small in area.
    if (read.fast || heightOf(rect) <= linesAtOnce || !isLarge)
        return BaseImg_GetZoomData(photo, read.zoom.cx, read.zoom.cy, rect, output, read.fast);
    PixelFormat format;
    ZEL_TRY(PixelFormat::of(output.colorId, &format));
    const Blocks blocks = Blocks::of(rect, isOnItsSide(photo));
    for (int32_t i = 0; i < blocks.count; ++i) {
        const __tag_rect part = blocks.at(i);
        // The view covers the part's place within the output, so each block lands where it belongs
        // without another copy. When a block fails, those before it stay written.
        MBITMAP view = MUtilsGetRectBmp(rect, output, part, format);
        ZEL_TRY(BaseImg_GetZoomData(photo, read.zoom.cx, read.zoom.cy, part, view, false));
    }
    return kOk;
}

namespace {

// --- One request

Result prepare(MIMGSession& session, const Read& read, uint32_t colorId) {
    return MIMG_PrepareGetZoomDataEx(&session, read.zoom.cx, read.zoom.cy, &read.rect, colorId, read.fast);
}

// What a copy of this zoom has comes first, then the parts around it. False when that changes nothing, or would cut
// chroma samples.
bool splitAtBackup(MIMGSession& session, const Read& read, const PixelFormat& format, __tag_rect parts[5],
                   uint32_t present[5]) {
    // Not while saving, and not for formats with several planes, whose chroma samples could
    // straddle a cut.
    if (!session.photo->backups.isOn || session.save || format.planes != 1) return false;
    MIMGCommonRect common = {read.zoom.cx, read.zoom.cy, read.rect, 0, 0};
    BaseImg_GetCommonRect(*session.photo, &common);
    // Nothing in common, or everything: in both cases one read does it.
    if (isEmpty(common.rect) || common.rect == read.rect) return false;
    parts[0] = common.rect;
    present[0] = 1;
    return MUtilsSubRect4(read.rect, common.rect, parts + 1, present + 1) == kOk;
}

// The common way for reads at once and in steps. It may call itself for the parts around a copy,
// then draws either under the mask or the photo alone.
Result readRect(MIMGSession& session, const Read& read, MBITMAP& output) {
    if (!session.photo || read.zoom.cx < 1 || read.zoom.cy < 1 || isEmpty(read.rect)) return kBadArgument;
    if (colorFamily(output.colorId) == kFamilyYuv && (session.processMode & 1) == 0) return kUnsupported;
    __tag_rect parts[5];
    uint32_t present[5];
    PixelFormat format;
    ZEL_TRY(PixelFormat::of(output.colorId, &format));
    // A failed part isn't reported. Control falls through and the whole rectangle is read in one
    // request, over what the parts have written.
    if (read.splitsAtBackup && splitAtBackup(session, read, format, parts, present)) {
        Result result = kOk;
        for (int i = 0; i < 5 && result == kOk; ++i) {
            if (!present[i]) continue;
            // Parts don't split again, which ends the recursion after one level. Only the first
            // one prepares for itself.
            Read part = {read.zoom, parts[i], read.fast, false, i == 0, read.lines};
            MBITMAP view = MUtilsGetRectBmp(read.rect, output, parts[i], format);
            result = readRect(session, part, view);
            // Once the part from the copy is there, the photo is prepared for the whole rectangle,
            // so that the parts around it share one preparation instead of needing one each.
            if (result == kOk && i == 0) result = prepare(session, read, output.colorId);
        }
        if (result == kOk) return kOk;
    }
    if (read.prepares && !session.save) ZEL_TRY(prepare(session, read, output.colorId));
    if (session.mask || session.blends) return drawUnderMask(session, read, output);
    const bool isTall = heightOf(read.rect) > read.lines && !session.save;
    // A tall rectangle may be read at once up to the size of one block by lines. One of 640 x 30
    // makes a single block of 30 lines and so isn't cut, even when the photo lies on its side.
    // While saving, the limit that came with the read holds.
    return readPhoto(*session.photo, read, output, isTall ? Blocks::of(read.rect, false).size : read.lines);
}

// Only the sizes count, not the position, so rectangles may start at negative coordinates.
bool hasRoom(const MBITMAP& output, const __tag_rect& rect) {
    return output.plane[0] && output.width >= widthOf(rect) && output.height >= heightOf(rect);
}

Result readAtOnce(MIMG_HANDLE image, __tag_size zoom, const __tag_rect* rect, MBITMAP* output, bool use, bool update,
                  bool fast) {
    if (!image || !rect || !output || !hasRoom(*output, *rect)) return kBadArgument;
    const BackupUse backups(image->photo, use, update);
    // Any other read ends a stepwise one. A call refused above leaves it alone.
    image->steps = nullptr;
    return readRect(*image, {zoom, *rect, fast, true, true}, *output);
}

// --- In steps

Result plan(MIMGSession& session, StepRead& steps) {
    const bool byColumns = isOnItsSide(*session.photo);
    const Read read = {steps.zoom, steps.rect};
    __tag_rect parts[5];
    uint32_t present[5];
    if (splitAtBackup(session, read, steps.format, parts, present)) {
        // What the copies have is one step of its own and comes first. Nothing is prepared yet for
        // the parts around it: prepared stays empty, which tells doStep to do that later.
        steps.parts[0] = Blocks::single(parts[0]);
        for (int i = 1; i < 5; ++i)
            if (present[i]) steps.parts[i] = Blocks::of(parts[i], byColumns);
    } else {
        // Without a split the first part keeps a count of 0 and all blocks are in the second one.
        // Noting the rectangle as prepared keeps doStep from preparing again.
        if (!session.save) ZEL_TRY(prepare(session, read, steps.output.colorId));
        steps.prepared = steps.rect;
        steps.parts[1] = Blocks::of(steps.rect, byColumns);
    }
    for (const Blocks& part : steps.parts) steps.steps += part.count;
    return kOk;
}

Result doStep(MIMGSession& session, StepRead& steps) {
    // True just once, between the copy's part and the first block around it. If preparing fails,
    // prepared stays as it was and the next call tries again.
    if (steps.next == steps.parts[0].count && steps.prepared != steps.rect) {
        ZEL_TRY(prepare(session, {steps.zoom, steps.rect}, steps.output.colorId));
        steps.prepared = steps.rect;
    }
    int32_t index = steps.next;
    const Blocks* blocks = steps.parts;
    // Walks over the parts until the index falls into one, passing those without blocks. With
    // counts of 1, 3, 0 and 2, step 4 becomes 3, then 0, and is the first block of the fourth
    // part. It needs next to be below steps, or it would run past the array.
    for (; index >= blocks->count; ++blocks) index -= blocks->count;
    const __tag_rect part = blocks->at(index);
    MBITMAP view = MUtilsGetRectBmp(steps.rect, steps.output, part, steps.format);
    // Giving the block's own height as the limit has it read in one go. Only the copy's part
    // prepares for itself.
    return readRect(session, {steps.zoom, part, false, false, blocks == steps.parts, heightOf(part)}, view);
}

}  // namespace

Result MIMG_GetZoomData(MIMG_HANDLE image, int32_t zoomWidth, int32_t zoomHeight, const __tag_rect* rect,
                        MBITMAP* output) {
    return readAtOnce(image, {zoomWidth, zoomHeight}, rect, output, false, false, false);
}

Result MIMG_GetZoomDataFast(MIMG_HANDLE image, int32_t zoomWidth, int32_t zoomHeight, const __tag_rect* rect,
                            MBITMAP* output) {
    // Reads from the copies but doesn't update them.
    return readAtOnce(image, {zoomWidth, zoomHeight}, rect, output, true, false, true);
}

Result MIMG_GetZoomDataEx(MIMG_HANDLE image, int32_t zoomWidth, int32_t zoomHeight, const __tag_rect* rect,
                          MBITMAP* output, uint32_t useBackup, uint32_t updateBackup) {
    return readAtOnce(image, {zoomWidth, zoomHeight}, rect, output, useBackup != 0, updateBackup != 0, false);
}

Result MIMG_GetPlainData(MIMG_HANDLE image, int32_t zoomWidth, int32_t zoomHeight, const __tag_rect* rect,
                         MBITMAP* output) {
    if (!rect || !output || !hasRoom(*output, *rect) || zoomWidth < 1 || zoomHeight < 1) return kBadArgument;
    // Goes to readPhoto directly, past readRect, and so leaves out the mask. That is also why the
    // zoom is checked above.
    return withPhoto(image, [&](MBImgDO& photo) {
        const BackupUse backups(&photo, false, false);
        image->steps = nullptr;
        // The photo is read at full opacity and gets its own back before the result is returned,
        // so a failed read restores it too.
        const MOPACITYINFO opacity = photo.opacity;
        MOpacityInfoSet(&photo.opacity, 100);
        const Result result = readPhoto(photo, {{zoomWidth, zoomHeight}, *rect}, *output, kLines);
        photo.opacity = opacity;
        return result;
    });
}

Result MIMG_GetZoomDataStart(MIMG_HANDLE image, int32_t zoomWidth, int32_t zoomHeight, const __tag_rect* rect,
                             MBITMAP* output, uint32_t useBackup, uint32_t updateBackup, int32_t* steps) {
    if (!image) return kBadArgument;
    // Ends the old steps before the other checks, so even a refused start leaves none behind.
    image->steps = nullptr;
    if (!image->photo || !rect || !output || !hasRoom(*output, *rect) || zoomWidth < 1 || zoomHeight < 1)
        return kBadArgument;
    const BackupUse backups(image->photo, useBackup != 0, updateBackup != 0);
    auto made = std::make_unique<StepRead>();
    // Copies the description, not the pixels: the caller's buffer has to stay in place until the
    // last step.
    made->output = *output;
    made->useBackup = useBackup != 0;
    made->updateBackup = updateBackup != 0;
    made->zoom = {zoomWidth, zoomHeight};
    made->rect = *rect;
    ZEL_TRY(PixelFormat::of(output->colorId, &made->format));
    ZEL_TRY(plan(*image, *made));
    if (steps) *steps = made->steps;
    // Handed over only when the plan has succeeded, so a failure leaves no half-made steps on the
    // handle.
    image->steps = std::move(made);
    return kOk;
}

Result MIMG_GetZoomDataDoStep(MIMG_HANDLE image) {
    if (!image) return kBadArgument;
    if (!image->steps) return kNotReady;
    StepRead& steps = *image->steps;
    if (steps.next >= steps.steps) return kFinished;
    // The flags given at the start are applied anew for each step, as they last only as long as
    // this object.
    const BackupUse backups(image->photo, steps.useBackup, steps.updateBackup);
    ZEL_TRY(doStep(*image, steps));
    // Counted only after success, so a failed step can be tried again. The call that does the last
    // one already returns kFinished.
    return ++steps.next < steps.steps ? kOk : kFinished;
}

Result MIMG_PrepareGetZoomData(MIMG_HANDLE image, int32_t zoomWidth, int32_t zoomHeight, const __tag_rect* rect,
                               uint32_t colorId) {
    return MIMG_PrepareGetZoomDataEx(image, zoomWidth, zoomHeight, rect, colorId, 0);
}

Result MIMG_PrepareGetZoomDataEx(MIMG_HANDLE image, int32_t zoomWidth, int32_t zoomHeight, const __tag_rect* rect,
                                 uint32_t colorId, uint32_t fast) {
    if (!rect) return kBadArgument;
    return withPhoto(image, [&](MBImgDO& photo) {
        return BaseImg_PrepareGetData(photo, zoomWidth, zoomHeight, *rect, colorId, fast != 0);
    });
}

Result MIMG_FitInDataBackupPrepare(MIMG_HANDLE image, int32_t width, int32_t height, uint32_t colorId) {
    if (width < 1 || height < 1) return kBadArgument;
    return withPhoto(image, [&](MBImgDO& photo) {
        const __tag_rect all = {0, 0, width, height};
        const Blocks blocks = Blocks::of(all, isOnItsSide(photo));
        // What another copy could serve would not reach this one.
        const BackupUse backups(&photo, false, photo.backups.update);
        // The pixels themselves are thrown away: what counts is the copy that the reads leave behind.
        SharedBitmap band;
        // No later block is larger than the first, so one band of this size serves for all of
        // them.
        const __tag_rect largest = blocks.at(0);
        ZEL_TRY(makeSharedBitmap(image->vmm, colorId, widthOf(largest), heightOf(largest), 3, &band));
        const BitmapLock lock(band.get());
        if (lock.result != kOk) return lock.result;
        // Prepared once for the whole area. The reads below don't prepare, as each would then do
        // so for its own block only.
        ZEL_TRY(MIMG_PrepareGetZoomData(image, width, height, &all, colorId));
        for (int32_t i = 0; i < blocks.count; ++i) {
            const __tag_rect part = blocks.at(i);
            // Each block starts at the top of the same band and overwrites the one before. Only
            // the sizes are narrowed, for a shorter last block.
            MBITMAP view = *band;
            view.width = widthOf(part);
            view.height = heightOf(part);
            ZEL_TRY(readRect(*image, {{width, height}, part, false, false, false, heightOf(part)}, view));
        }
        return kOk;
    });
}

// Never touches the output: any handle gets kNotReady, and null gets kBadArgument.
Result MIMG_GetMarkedStateData(MIMG_HANDLE image, int32_t, int32_t, const __tag_rect*, MBITMAP*) {
    return image ? kNotReady : kBadArgument;
}

Result MIMG_GetMarkedStateDataFast(MIMG_HANDLE image, int32_t, int32_t, const __tag_rect*, MBITMAP*) {
    return image ? kNotReady : kBadArgument;
}

Result MIMG_GetMarkedStateDataEx(MIMG_HANDLE image, int32_t, int32_t, const __tag_rect*, MBITMAP*, uint32_t) {
    return image ? kNotReady : kBadArgument;
}
