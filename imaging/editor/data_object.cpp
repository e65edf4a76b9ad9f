/*
 * Holds a photo that is being edited: its open source, a reader attached to it, a transform that
 * records the edits, and smaller copies that reads can use. Creation makes the reader, opens and
 * attaches the source, and then sizes the transform from what the source told. Edits change the
 * transform and not the source's pixels; refresh then derives the cached info from it, and copies
 * that no longer fit are dropped or invalidated. The reader is attached to the source or to one
 * cache level at a time, and detachReader runs before either is closed. A source can be released
 * and replaced while the transform and the size stay.
 */
#include "imaging/editor/data_object.h"

#include <utility>

#include "imagelib/components/block.h"
#include "imagelib/components/file_type.h"
#include "imagelib/components/manager.h"
#include "imagelib/components/properties.h"
#include "imagelib/pixels/color_id.h"
#include "imaging/editor/geometry.h"

namespace {

// Collected apart from the MBImgDO, so that takeSource can turn a source down before the image's
// own colour, size and depth are overwritten.
struct SourceFacts {
    uint32_t colorId = 0;
    __tag_size size = {};
    int32_t bits = 0;
};

Result openDecoder(ZMCMHandle manager, MStreamHandle stream, MComponentHandle* decoder, SourceFacts* facts) {
    uint32_t fileFormat = 0, oldColorId = 0;
    // The stream may have been read before, as when attachSource makes a new decoder after
    // BaseImg_ClearMemory, so parsing has to start from the beginning again.
    MStreamSeek(stream, kFromStart, 0);
    ZEL_TRY(MdUtilsGetImgInfo(stream, &fileFormat, &facts->size, &facts->bits));
    if (MUtils_DecodeInit(manager, stream, fileFormat, decoder) != kOk) return kBadArgument;
    Result result = decoderTable(*decoder).GetProp(*decoder, kPropSourceColor, &oldColorId, sizeof oldColorId);
    facts->colorId = MUtilsColorIDOld2New(manager, oldColorId);
    if (result == kOk && fileFormat == kFormatJpeg && colorFamily(facts->colorId) == kFamilyYuv) {
        PixelFormat format;
        result = PixelFormat::of(facts->colorId, &format);
        // A YUV JPEG passes with factors of 2 by 2, but 4 by 1 is refused. The decoder exists by
        // now, so this failure has to go through the release below, as a failed GetProp does.
        if (result == kOk && (format.horizontal > 2 || format.vertical > 2)) result = kUnsupported;
    }
    if (result != kOk) releaseDecoder(decoder);
    return result;
}

void closeSource(MBImgDO& image) {
    // The decoder goes first because it was made on the stream. A stream or bitmap that the caller
    // passed in is just forgotten here; a stream opened from a path is closed.
    releaseDecoder(&image.decoder);
    if (image.ownsStream) MStreamClose(image.stream);
    image.stream = nullptr;
    image.ownsStream = false;
    image.bitmap = nullptr;
    image.swappedBitmap = nullptr;
}

Result openSource(MBImgDO& image, uint32_t sourceType, const void* source, SourceFacts* facts) {
    if (sourceType == kImageBitmap || sourceType == kImageSwappedBitmap) {
        image.bitmap = static_cast<const MBITMAP*>(source);
        // Both pointers then hold the same address, so an MBITMAP_VMM must be readable as an
        // MBITMAP from its start.
        if (sourceType == kImageSwappedBitmap)
            image.swappedBitmap = static_cast<MBITMAP_VMM*>(const_cast<void*>(source));
        PixelFormat format;
        if (PixelFormat::of(image.bitmap->colorId, &format) != kOk) return kBadArgument;
        *facts = {image.bitmap->colorId, {image.bitmap->width, image.bitmap->height}, format.bits};
        return kOk;
    }
    // Only a path makes the image the owner of the stream. The flag is set before the opening, so
    // it has to be taken back when no stream comes, or closeSource would close a null one.
    image.ownsStream = sourceType == kImageFile;
    image.stream = image.ownsStream ? MStreamOpenFromFileS(static_cast<const char*>(source), kOpenToRead)
                                    : static_cast<MStreamHandle>(const_cast<void*>(source));
    if (!image.stream) {
        image.ownsStream = false;
        return kNoMemory;
    }
    return openDecoder(image.manager, image.stream, &image.decoder, facts);
}

// Another size would not go with the edits that were made.
Result takeSource(MBImgDO& image, uint32_t sourceType, const void* source, const __tag_size* expected) {
    SourceFacts facts;
    Result result = openSource(image, sourceType, source, &facts);
    // Creation passes no expected size. A replacement must match in both directions: for a
    // 4000x3000 photo, one of 3000x4000 is turned down although it has as many pixels.
    if (result == kOk && (facts.size.cx < 1 || facts.size.cy < 1 || (expected && facts.size != *expected)))
        result = kBadArgument;
    if (result != kOk) {
        // openSource may have left a stream, a decoder or a bitmap pointer in the image even when
        // it failed. The fields below are still untouched, so an earlier size and colour survive.
        closeSource(image);
        return result;
    }
    image.sourceType = sourceType;
    image.colorId = facts.colorId;
    image.size = facts.size;
    image.bits = facts.bits;
    return kOk;
}

bool isSourceType(uint32_t type) {
    return type == kImageFile || type == kImageStream || type == kImageBitmap || type == kImageSwappedBitmap;
}

// Has to follow each change of the transform, as the other methods read the output size, the crop
// and the turn from these cached fields. reverseType is the turn that undoes rotationType.
void refresh(MBImgDO& image) {
    MTFM_GetInfo(image.transform, &image.info);
    const MOP_INFO& operation = image.info.operation;
    image.rotationType = static_cast<uint8_t>(MRotFlip2RotType(operation.rotation, operation.flip));
    image.reverseType = static_cast<uint8_t>(MGetReverseTransform(image.rotationType));
}

void dropBackups(MBImgDO& image) {
    image.backups.main = nullptr;
    image.backups.fitIn = nullptr;
}

// Edits that ask this answer kNotReady before they touch the transform or a copy.
bool isBlocked(const MBImgDO& image) { return image.isReleased || image.isBusy; }

// The main copy stays allocated but is marked as missing altogether, so that reads fill it again.
// The fit-in copy is left as it is: copies are kept unturned, and BaseImg_GetCommonRect turns
// their rectangles when asked. After a failed turn nothing is refreshed.
Result afterTurn(MBImgDO& image, Result result) {
    if (result != kOk) return result;
    refresh(image);
    if (image.backups.main) DB_Invalidate(*image.backups.main, nullptr);
    return kOk;
}

void applyFitInfo(MBImgDO& image) {
    const auto& levels = image.levels;
    // Size and colour arrive by separate calls in either order, and perhaps before there is a
    // file. Each of those calls comes here, and the file is told once all three are present.
    if (levels.file && levels.screen.cx > 0 && levels.screen.cy > 0 && levels.screenColor != 0)
        MCacheFile_SetFitInfo(*levels.file, levels.screen, levels.screenColor);
}

void closeCustomCache(MBImgDO& image) {
    if (image.levels.customStream) MStreamClose(std::exchange(image.levels.customStream, nullptr));
}

}  // namespace

Result MBImgDO_Create(MMemContext context, VMMHandle vmm, ZMCMHandle manager, uint32_t sourceType, const void* source,
                      MBImgDO** image) {
    if (!source || !manager || !image) return kBadArgument;
    *image = nullptr;
    if (!isSourceType(sourceType)) return kUnsupported;
    MBImgDO* const made = makeIn<MBImgDO>(context);
    if (!made) return kNoMemory;
    made->context = context;
    made->manager = manager;
    made->vmm = vmm;
    MOpacityInfoSet(&made->opacity, 100);
    Result result = MIDR_CreateEx(context, vmm, manager, 0, &made->reader);
    if (result == kOk) result = MIDR_SetPriority(made->reader, 1);
    if (result == kOk) result = MSetDrDefProp(made->reader);
    // The order matters: attaching needs both the reader and the source, and the transform needs
    // the size that takeSource stored.
    if (result == kOk) result = takeSource(*made, sourceType, source, nullptr);
    if (result == kOk) result = attachSource(*made);
    if (result == kOk) result = MTFM_Create(made->size.cx, made->size.cy, &made->transform);
    if (result != kOk) {
        // BaseImg_Destroy copes with a half-built image, since the reader, the streams and the
        // decoder may each still be null.
        BaseImg_Destroy(made);
        return result;
    }
    refresh(*made);
    *image = made;
    return kOk;
}

void BaseImg_Destroy(MBImgDO* image) {
    if (!image) return;
    dropBand(*image);
    // The reader lets go while the level and the decoder it reads from still exist. The custom
    // stream is closed after the cache file that was given it, and the source comes last.
    detachReader(*image);
    if (image->reader) MIDR_Destroy(image->reader);
    image->levels.file = nullptr;
    closeCustomCache(*image);
    closeSource(*image);
    destroyIn(image->context, image);
}

// --- The reader

void detachReader(MBImgDO& image) {
    if (image.reader) MIDR_Detach(image.reader);
    // The level is closed after the reader has been detached from it. Clearing both marks makes
    // the next attachSource or attachLevel do its full work instead of returning early.
    if (image.readsLevel) image.readsLevel->close();
    image.readsLevel = nullptr;
    image.readsSource = false;
}

Result attachSource(MBImgDO& image) {
    if (image.readsSource) return kOk;
    if (image.isReleased) return kNotReady;
    detachReader(image);
    Result result = kOk;
    if (image.isDecoded()) {
        SourceFacts facts;
        // The decoder may have been released by BaseImg_ClearMemory. The facts are thrown away
        // here, because takeSource stored them when the source was accepted.
        if (!image.decoder) result = openDecoder(image.manager, image.stream, &image.decoder, &facts);
        if (result == kOk) result = MIDR_AttachDecoder(image.reader, image.decoder);
    } else {
        result = MIDR_AttachBitmap(image.reader, image.bitmap);
    }
    // The canvas belongs to the attachment and not to the reader for good, so it is set again each
    // time the source is attached.
    if (result == kOk && image.hasBorder)
        result = MIDR_SetProp(image.reader, kReaderCanvas, &image.border, sizeof image.border);
    if (result != kOk) {
        detachReader(image);
        // Without its decoder the image is back where the next attempt opens a fresh one from the
        // start of the stream.
        releaseDecoder(&image.decoder);
        return result;
    }
    image.readsSource = true;
    return kOk;
}

Result attachLevel(MBImgDO& image, const CacheLevelHandle& level) {
    // Compares handles, not sizes. The same level stays attached, and with it what the reader has
    // decoded.
    if (image.readsLevel == level) return kOk;
    detachReader(image);
    if (const Result result = level->open(image.manager, image.reader)) {
        detachReader(image);
        return result;
    }
    image.readsLevel = level;
    return kOk;
}

// --- Edits

Result BaseImg_Rotate(MBImgDO& image, int32_t degrees) {
    if (isBlocked(image)) return kNotReady;
    // A photo with a canvas takes quarter turns only: 270 and -90 pass, 45 does not.
    if (image.hasBorder && degrees % 90 != 0) return kUnsupported;
    dropBand(image);
    return afterTurn(image, MTFM_Rotate(image.transform, degrees));
}

Result BaseImg_Flip(MBImgDO& image, uint32_t flip) {
    if (isBlocked(image)) return kNotReady;
    dropBand(image);
    return afterTurn(image, MTFM_Flip(image.transform, flip));
}

Result BaseImg_Crop(MBImgDO& image, const __tag_rect& rect) {
    if (isBlocked(image)) return kNotReady;
    if (image.hasBorder) return kUnsupported;
    dropBand(image);
    // The copies go before the crop is tried, so a crop that fails costs them too. Quarter turns
    // and flips keep them, as does BaseImg_Resize.
    dropBackups(image);
    const Result result = MTFM_Crop(image.transform, rect);
    refresh(image);
    return result;
}

Result BaseImg_Resize(MBImgDO& image, int32_t width, int32_t height) {
    if (isBlocked(image)) return kNotReady;
    dropBand(image);
    const Result result = MTFM_Resize(image.transform, width, height);
    refresh(image);
    return result;
}

Result BaseImg_Operation(MBImgDO& image, const __tag_rect& crop, int32_t rotation, uint32_t flip,
                         int32_t destinationWidth, int32_t destinationHeight) {
    dropBand(image);
    // Must come before the refresh below, which replaces the old crop in image.info with the new
    // one.
    if (crop != image.info.operation.crop) dropBackups(image);
    MTFM_INFO info = {};
    info.operation.destinationWidth = destinationWidth;
    info.operation.destinationHeight = destinationHeight;
    info.operation.rotation = rotation;
    info.operation.flip = flip;
    info.operation.crop = crop;
    const Result result = MTFM_SetInfo(image.transform, info);
    refresh(image);
    return result;
}

void BaseImg_Restore(MBImgDO& image, const MTFM& transform) {
    dropBand(image);
    dropBackups(image);
    image.transform = transform;
    refresh(image);
}

Result BaseImg_SetBorder(MBImgDO& image, const __tag_rect& rect) {
    int32_t width, height;
    BaseImg_GetSize(image, &width, &height);
    // The photo must start at a multiple of 16 from the canvas origin, and its far edge must fall
    // on one too unless the canvas ends there. With left -32, a width of 640 gives 672, which is
    // 42 times 16, so any right edge goes. A width of 650 gives 682, so only a right edge of 650
    // passes. The 64-bit type keeps the subtraction from overflowing.
    const auto fits = [](int64_t from, int64_t to, int64_t size) {
        return from % 16 == 0 && (size == to || (size - from) % 16 == 0);
    };
    if (!fits(rect.left, rect.right, width) || !fits(rect.top, rect.bottom, height)) return kUnsupported;
    ZEL_TRY(attachSource(image));
    // Needed although attachSource sets the canvas as well: hasBorder is still false at that
    // point, and a source that is already attached returns at once. If the reader refuses, the
    // transform and the copies are still as they were.
    ZEL_TRY(MIDR_SetProp(image.reader, kReaderCanvas, &rect, sizeof rect));
    dropBand(image);
    dropBackups(image);
    // The transform starts over at the size of the canvas, so from here on output sizes and edits
    // count from the canvas and no longer from the bare photo.
    MTFM_Create(widthOf(rect), heightOf(rect), &image.transform);
    image.hasBorder = true;
    image.border = rect;
    refresh(image);
    return kOk;
}

Result BaseImg_SetFillColor(MBImgDO&, const uint8_t*) { return kUnsupported; }

void BaseImg_SetOpacityInfo(MBImgDO& image, const MOPACITYINFO& opacity) { image.opacity = opacity; }

// --- Questions

Result BaseImg_ResizeCalcSize(MBImgDO& image, int32_t* width, int32_t* height) {
    return MTFM_ResizeCalcSize(image.transform, width, height);
}

// Gives the size after the edits, not that of the source. Either pointer may be null.
void BaseImg_GetSize(const MBImgDO& image, int32_t* width, int32_t* height) {
    if (width) *width = image.info.outputWidth;
    if (height) *height = image.info.outputHeight;
}

int32_t BaseImg_GetBitCnt(const MBImgDO& image) { return image.bits; }

// The values are listed in the order of the fields of MBIMG_OPINFO, so a field that is moved there
// has to move here. Rotation and flip come from the info itself, the others from its operation.
MBIMG_OPINFO BaseImg_GetOpInfo(const MBImgDO& image) {
    const MOP_INFO& operation = image.info.operation;
    return {operation.sourceWidth,      operation.sourceHeight, operation.crop,
            image.info.rotation,        image.info.flip,        operation.destinationWidth,
            operation.destinationHeight};
}

bool BaseImg_IsFreeRotated(const MBImgDO& image) { return MTFM_IsFreeRotated(image.transform); }

// --- The source

Result BaseImg_ReleaseDataSource(MBImgDO& image) {
    if (image.isReleased) return kOk;
    detachReader(image);
    closeSource(image);
    // With this type isDecoded is false and BaseImg_SwitchStream does nothing. The size and the
    // transform stay, for BaseImg_SetDataSource to check against and go on with.
    image.sourceType = UINT32_MAX;
    image.isReleased = true;
    return kOk;
}

Result BaseImg_SetDataSource(MBImgDO& image, uint32_t sourceType, const void* source) {
    if (!source) return kBadArgument;
    if (!image.isReleased || !isSourceType(sourceType)) return kUnsupported;
    const __tag_size size = image.size;
    ZEL_TRY(takeSource(image, sourceType, source, &size));
    // Has to be cleared first, because attachSource answers kNotReady for a released image. If
    // attaching fails, the image is released again and another source can be tried.
    image.isReleased = false;
    const Result result = attachSource(image);
    if (result != kOk) BaseImg_ReleaseDataSource(image);
    return result;
}

Result BaseImg_SwitchStream(MBImgDO& image, MStreamHandle stream) {
    if (image.sourceType != kImageStream) return kOk;
    if (image.decoder) {
        // A living decoder is told of the new stream, and if it refuses, the old stream stays in
        // place. Without a decoder, the next attachSource opens one on the new stream. The old
        // stream isn't closed, since it is the caller's.
        ZEL_TRY(decoderTable(image.decoder).SetProp(image.decoder, kPropStream, &stream, sizeof stream));
    }
    image.stream = stream;
    return kOk;
}

Result BaseImg_ClearMemory(MBImgDO& image) {
    if (image.isBusy) return kNotReady;
    dropBand(image);
    // The reader must let go of the decoder before it is released. The stream stays open, so the
    // next attachSource can make both ready again.
    detachReader(image);
    releaseDecoder(&image.decoder);
    return kOk;
}

void BaseImg_Update(MBImgDO& image) {
    dropCacheFile(image);
    dropBackups(image);
}

// --- Levels

void dropCacheFile(MBImgDO& image) {
    // Detaching closes the level that the reader is using, so it comes before the file is dropped.
    // isOn isn't touched, and the screen size and colour can still be set while there is no file.
    if (image.readsLevel) detachReader(image);
    image.levels.file = nullptr;
}

Result BaseImg_EnableCacheFile(MBImgDO& image, bool enable) {
    dropCacheFile(image);
    // The settings stay for the next time.
    if (!enable) return kOk;
    // Cleared first, so that the levels count as off when no file can be made.
    image.levels.isOn = false;
    ZEL_TRY(MCacheFile_Create(image.vmm, image.manager, image.size.cx, image.size.cy, &image.levels.file));
    image.levels.isOn = true;
    applyFitInfo(image);
    return kOk;
}

Result BaseImg_SetScreenSize(MBImgDO& image, __tag_size screen) {
    if (!image.levels.isOn) return kUnsupported;
    image.levels.screen = screen;
    applyFitInfo(image);
    return kOk;
}

Result BaseImg_SetScreenColor(MBImgDO& image, uint32_t colorId) {
    if (!image.levels.isOn) return kUnsupported;
    image.levels.screenColor = colorId;
    applyFitInfo(image);
    return kOk;
}

// The file itself stays, so allowing it again needs no new one. A reader that is on a level is
// detached at once, while one on the source keeps what it has decoded.
void BaseImg_ForbidCacheFile(MBImgDO& image, bool forbid) {
    if (!image.levels.isOn) return;
    image.levels.isForbidden = forbid;
    if (forbid && image.readsLevel) detachReader(image);
}

Result BaseImg_SetMakesLevels(MBImgDO& image, int32_t value) {
    if (!image.levels.isOn) return kUnsupported;
    // The value is kept in the file alone, unlike the screen size and colour, so a file made later
    // doesn't get it from here.
    if (image.levels.file) image.levels.file->makesLevels = static_cast<int16_t>(value);
    return kOk;
}

Result BaseImg_SetCustomCache(MBImgDO& image, uint32_t kind, const void* source) {
    if (!source) return kBadArgument;
    if (!image.levels.file) return kUnsupported;
    if (kind != kImageFile) return MCacheFile_SetCustomCache(*image.levels.file, kind, source);
    const MStreamHandle stream = MStreamOpenFromFileS(static_cast<const char*>(source), kOpenToRead);
    if (!stream) return kNoMemory;
    // The cache file gets an open stream in place of the path, and the image stays the stream's
    // owner. It is kept even if the cache file refuses it, and is closed by the next path or by
    // BaseImg_Destroy.
    const Result result = MCacheFile_SetCustomCache(*image.levels.file, kImageStream, stream);
    closeCustomCache(image);  // the earlier one, which nothing reads any more
    image.levels.customStream = stream;
    return result;
}

SharedBitmap BaseImg_GetLevelBitmap(MBImgDO& image, int32_t width, int32_t height) {
    if (!image.levels.file || image.levels.isForbidden || image.isCropped()) return nullptr;
    // The caller asks in the turned photo's terms, but levels are unturned. After a quarter turn,
    // a request for 600x800 looks for the level of 800x600.
    if (exchangesAxes(image.reverseType)) std::swap(width, height);
    CacheLevelHandle level;
    if (MCacheFile_GetCFDataEx(*image.levels.file, width, height, false, &level) != kOk) return nullptr;
    return level->bitmap;
}

// --- Screen-size copies

void BaseImg_EnableDataBackup(MBImgDO& image, bool enable) {
    // Switching on or off starts from the defaults either way: both copies are gone, the limit is
    // zero, and use and update are true again.
    image.backups = {};
    image.backups.isOn = enable;
}

void BaseImg_GetCommonRect(const MBImgDO& image, MIMGCommonRect* common) {
    common->reserved = 0;
    if (image.backups.isOn && image.backups.use) {
        for (const DataBackup* backup : {image.backups.main.get(), image.backups.fitIn.get()}) {
            if (!backup || !isReady(*backup)) continue;
            __tag_size zoom = backup->zoom;
            __tag_rect rect = backup->rect;
            // Brings the copy's zoom and rectangle into the turned view that the request is in;
            // without it, a quarter-turned photo would be compared with its sides swapped.
            CRD_TransInfo(image.rotationType, &zoom.cx, &zoom.cy, &rect);
            if (zoom != __tag_size{common->zoomWidth, common->zoomHeight}) continue;
            common->colorId = backup->colorId;
            // Of a request for {100, 0, 500, 300}, a copy with {0, 0, 400, 600} has {100, 0, 400,
            // 300}. The first copy with the right zoom decides, even when nothing overlaps, and
            // the main one is asked first.
            if (!MGetRectIntersect(common->rect, rect, &common->rect)) common->rect = {};
            return;
        }
    }
    common->rect = {};
}

// True also for a copy that exists but isn't filled yet, so it stays true until reads have
// completed it.
bool BaseImg_NeedsFitInBackup(const MBImgDO& image) {
    if (!image.backups.isOn || !image.backups.update) return false;
    return !image.backups.fitIn || !isReady(*image.backups.fitIn);
}

// The size is that of the unturned photo, also after a quarter turn. A size of zero means there is
// no finished copy to go by.
__tag_size BaseImg_GetFitInSize(const MBImgDO& image) {
    const DataBackup* const fitIn = image.backups.fitIn.get();
    return fitIn && image.backups.update && isReady(*fitIn) ? fitIn->zoom : __tag_size{};
}

// --- Bands of turned photos

void BaseImg_EnableCache(MBImgDO& image, bool enable) {
    image.band.isOn = enable;
    // During a read the band is left in place, and the next edit or BaseImg_ClearMemory drops it.
    if (!enable && !image.isBusy) dropBand(image);
}

void BaseImg_SetCacheMaxMem(MBImgDO& image, uint32_t bytes) { image.band.budget = bytes; }
uint32_t BaseImg_GetCacheMaxMem(const MBImgDO& image) { return image.band.budget; }

// The empty rectangle goes with the missing pixels, so the two are reset together. The switch and
// the budget stay for the next band.
void dropBand(MBImgDO& image) {
    image.band.pixels = nullptr;
    image.band.rect = {};
}
