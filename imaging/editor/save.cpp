/*
 * Writes the edited photo to a file, a stream or a bitmap in bands of at most 16 lines.
 * MIMG_SaveStart picks the format, plans the bands and opens the encoder, MIMG_SaveDoStep draws
 * and hands on one band, and MIMG_SaveEnd closes the run and restores the photo's settings;
 * MIMG_Save does all three. Between the calls the state lives in the image's SaveRun. A second
 * group of functions walks the decoder over a large turned photo in steps, to prepare an index.
 */
#include "imaging/editor/save_run.h"

#include <algorithm>
#include <utility>

#include "imagelib/components/file_type.h"
#include "imagelib/components/properties.h"
#include "imagelib/pixels/color_id.h"
#include "imaging/editor/editor_internal.h"
#include "platform/platform.h"
#include "platform/rect.h"

namespace {

constexpr int32_t kBand = 16;

bool canBeWritten(uint32_t fileFormat) {
    switch (fileFormat) {
        case kFormatBmp:
        case kFormatJpeg:
        case kFormatGif:
        case kFormatPng:
        case kFormatWbmp:
        case kFormatTiff:
            return true;
        default:
            return false;
    }
}

// A photo lower than 16 lines gets one band of its own height. For 40 lines, (40 + 15) / 16 makes
// 3 steps, the last with 8 lines. A height of 0 gives 0 steps and skips the division, as the band
// height is then 0 too.
void planBands(SaveRun& save, __tag_size size) {
    save.size = size;
    save.bandHeight = std::min(size.cy, kBand);
    save.steps = size.cy > 0 ? (size.cy + save.bandHeight - 1) / save.bandHeight : 0;
}

// JPEG keeps the photo's own chroma, which lies on its side when the photo does.
uint32_t bandColor(const MIMGSession& session, uint32_t fileFormat) {
    if (fileFormat != kFormatJpeg) return kColorBgr24;
    if (colorFamily(session.colorId) == kFamilyGray) return kColorGray8 | kYuvBt601Full;
    if (colorFamily(session.colorId) != kFamilyYuv) return kColorYuvPlanar22 | kYuvBt601Full;
    // The range bits are masked off to compare layouts, and withYuvRange puts the session's own
    // range on the swapped one. A kColorYuvPlanar21 photo on its side is thus saved as
    // kColorYuvPlanar12, and the reverse.
    const uint32_t layout = session.colorId & ~kYuvRangeMask;
    if (isOnItsSide(*session.photo) && (layout == kColorYuvPlanar21 || layout == kColorYuvPlanar12))
        return withYuvRange(layout == kColorYuvPlanar21 ? kColorYuvPlanar12 : kColorYuvPlanar21, session.colorId);
    return session.colorId;
}

// The first failure skips the settings after it. A half-configured encoder stays in save.encoder,
// where finish or the destructor of SaveRun destroys it.
Result openEncoder(MIMGSession& session, SaveRun& save, uint32_t fileFormat, uint32_t colorId, uint32_t quality) {
    const auto set = [&](uint32_t id, void* value, size_t size) {
        return MIEnc_SetProp(save.encoder, id, value, static_cast<int32_t>(size));
    };
    // A strip to be joined with others announces the height of the whole picture, though this run
    // delivers just save.size.cy lines.
    const int32_t height = session.joinableStrips ? static_cast<int32_t>(session.wholeHeight) : save.size.cy;
    uint32_t bands = colorId, range = 0, wholeBmp = 1;
    Result result =
        MIEnc_Create(session.manager, save.stream, fileFormat, save.size.cx, height, colorId, &save.encoder);
    if (result == kOk && session.joinableStrips)
        result = set(kPropJoinableStrips, &session.joinableStrips, sizeof session.joinableStrips);
    if (result == kOk) result = set(kPropColor, &bands, sizeof bands);
    if (result == kOk) result = MUtils_GetITURMask(session.manager, &range);
    if (result == kOk) result = set(kPropYuvRange, &range, sizeof range);
    if (result == kOk && fileFormat == kFormatBmp) result = set(kPropWholeImage, &wholeBmp, sizeof wholeBmp);
    if (result != kOk || fileFormat != kFormatJpeg) return result;
    result = set(kPropQuality, &quality, sizeof quality);
    // The run holds its own copy, so the pointer given to the encoder stays good for as long as
    // the encoder exists.
    save.exif = session.exif;
    if (result == kOk && !save.exif.empty()) result = set(kPropUserHeader, save.exif.data(), save.exif.size());
    return result;
}

// The band buffer is made before the file is opened, so a lack of memory or an unknown colour
// fails before the destination is touched. Whatever exists at a failure stays in save, for
// MIMG_SaveStart to clear away through MIMG_SaveEnd.
Result startFile(MIMGSession& session, SaveRun& save, uint32_t destinationType, uint32_t fileFormat,
                 const void* destination, uint32_t quality) {
    __tag_size size;
    ZEL_TRY(MIMG_GetSize(&session, &size.cx, &size.cy));
    planBands(save, size);
    const uint32_t colorId = bandColor(session, fileFormat);
    ZEL_TRY(PixelFormat::of(colorId, &save.format));
    ZEL_TRY(makeSharedBitmap(session.vmm, colorId, size.cx, save.bandHeight, 3, &save.band));
    if (destinationType == kImageFile) {
        save.file = std::make_unique<NewFile>(static_cast<const char*>(destination));
        save.stream = save.file->stream();
        if (!save.stream) return kWriteFailed;
    } else {
        save.stream = static_cast<MStreamHandle>(const_cast<void*>(destination));
        MStreamSeek(save.stream, kFromStart, 0);
    }
    return openEncoder(session, save, fileFormat, colorId, quality);
}

// The size comes from the bitmap and not from the photo, which is scaled to fill it: 300 x 40 into
// a 150 x 20 bitmap is drawn at half size in two bands.
Result startBitmap(SaveRun& save, const void* destination) {
    save.bitmap = *static_cast<const MBITMAP*>(destination);
    planBands(save, {save.bitmap.width, save.bitmap.height});
    return PixelFormat::of(save.bitmap.colorId, &save.format);
}

Result saveBand(MIMGSession& session, SaveRun& save) {
    const __tag_size size = save.size;
    const int32_t top = save.done * save.bandHeight;
    const __tag_rect rect = {0, top, size.cx, std::min(top + save.bandHeight, size.cy)};
    // Without an encoder the bitmap is the destination. The view is a window onto its lines, so
    // drawing into it completes the step.
    if (!save.encoder) {
        MBITMAP view = MUtilsGetRectBmp({0, 0, size.cx, size.cy}, save.bitmap, rect, save.format);
        return MIMG_GetZoomData(&session, size.cx, size.cy, &rect, &view);
    }
    BitmapLock lock(save.band.get());
    if (lock.result != kOk) return lock.result;
    lock.modified = true;
    // Transparent photos and those at partial opacity are drawn over it.
    MUtilsBitmapFillMemory(save.band.get());
    // The shorter height of a last band is set on a copy; save.band keeps the height it was
    // allocated with.
    MBITMAP band = *save.band;
    int32_t lines = band.height = heightOf(rect);
    ZEL_TRY(MIMG_GetZoomData(&session, size.cx, size.cy, &rect, &band));
    return MIEnc_Scanlines(save.encoder, band.plane, band.pitch, &lines);
}

// What isn't complete is no failure of its own: it was given up, or the step that failed has told.
Result finish(SaveRun& save, uint32_t* complete) {
    const bool isWritten = save.steps > 0 && save.done == save.steps;
    // The encoder goes first, so that anything it still writes is covered by the flush and the
    // commit, and its failure prevents both. The exchange leaves null behind, which keeps the
    // destructor of SaveRun from destroying it again.
    Result result = MUtils_JPGEncodeDestory(std::exchange(save.encoder, nullptr));
    if (!isWritten) return kOk;
    if (result == kOk && save.stream && !MStreamFlush(save.stream)) result = kWriteFailed;
    if (result == kOk && save.file && !save.file->commit()) result = kWriteFailed;
    *complete = result == kOk;
    return result;
}

}  // namespace

// Starts a run that MIMG_SaveEnd has to close. A run still open is ended first, and committed if
// all its bands were done; arguments refused by the first check leave it alone. After a failure
// nothing stays open and steps is not set.
Result MIMG_SaveStart(MIMG_HANDLE image, uint32_t destinationType, uint32_t fileFormat, const void* destination,
                      uint32_t quality, int32_t* steps) {
    if (!image || !destination || !steps || quality > 100) return kBadArgument;
    uint32_t complete;
    MIMG_SaveEnd(image, &complete);
    if (destinationType < kImageFile || destinationType > kImageBitmap) return kUnsupported;
    // Only a file has a name to tell the format from. For a stream, kFormatUnknown goes on to
    // canBeWritten and is refused.
    if (destinationType == kImageFile && fileFormat == kFormatUnknown)
        fileFormat = MdUtilsGetFileType(static_cast<const char*>(destination));
    if (destinationType != kImageBitmap && !canBeWritten(fileFormat)) return kUnsupported;
    if (!image->photo) return kBadArgument;

    image->save = std::make_unique<SaveRun>();
    SaveRun& save = *image->save;
    auto& backups = image->photo->backups;
    // Backups are off during the run. The old settings are stored before anything that can fail,
    // because MIMG_SaveEnd restores them from the run after a failed start too.
    save.useBackup = std::exchange(backups.use, false);
    save.updateBackup = std::exchange(backups.update, false);

    image->isCreatingSave = true;
    const uint32_t result = destinationType == kImageBitmap
                                ? startBitmap(save, destination)
                                : startFile(*image, save, destinationType, fileFormat, destination, quality);
    image->isCreatingSave = false;
    if (result != kOk) {
        MIMG_SaveEnd(image, &complete);
        return result;
    }
    BaseImg_ForbidCacheFile(*image->photo, true);
    image->isSaving = true;
    *steps = save.steps;
    return kOk;
}

// A failed band isn't counted, so the next call draws the same one again, and a run ended at that
// point is incomplete.
Result MIMG_SaveDoStep(MIMG_HANDLE image) {
    if (!image || !image->save) return kBadArgument;
    SaveRun& save = *image->save;
    if (save.done >= save.steps) return kFinished;
    const Result result = saveBand(*image, save);
    if (result == kOk) ++save.done;
    return result;
}

// Ends a run at any stage. A result of kOk with complete at 0 means that the run was given up or
// that there was none, so callers must look at both.
Result MIMG_SaveEnd(MIMG_HANDLE image, uint32_t* complete) {
    if (!image || !complete) return kBadArgument;
    *complete = 0;
    image->maskCopy = nullptr;
    if (!image->save) return kOk;
    const std::unique_ptr<SaveRun> save = std::move(image->save);
    const Result result = finish(*save, complete);
    // MIMG_SaveStart makes no run without a photo, and the photo has to stay until the run is
    // ended.
    MBImgDO& photo = *image->photo;
    dropBand(photo);
    BaseImg_ForbidCacheFile(photo, false);
    photo.backups.use = save->useBackup;
    photo.backups.update = save->updateBackup;
    image->isSaving = false;
    return result;
}

Result MIMG_Save(MIMG_HANDLE image, uint32_t destinationType, uint32_t fileFormat, const void* destination,
                 uint32_t quality) {
    int32_t steps = 0;
    ZEL_TRY(MIMG_SaveStart(image, destinationType, fileFormat, destination, quality, &steps));
    Result result = kOk, complete = 0;
    for (int32_t i = 1; i <= steps && result == kOk; ++i) {
        result = MIMG_SaveDoStep(image);
        if (result == kOk && image->progress && image->progress(toI32(100.0 * i / steps), image->progressUser) != 0)
            result = kStopped;
    }
    // Stopped at the last moment, the file must not stand there as if it had been wanted.
    if (result != kOk) image->save->done = 0;
    const uint32_t ended = MIMG_SaveEnd(image, &complete);
    // The error of a step, or kStopped, comes first, because MIMG_SaveEnd answers kOk for a run
    // that wasn't finished.
    return result != kOk ? result : ended;
}

// Unlike a save to kImageBitmap this doesn't scale: a 150 x 20 bitmap gets the top left corner of
// a 300 x 40 photo.
Result MImgSave2Bitmap(MIMG_HANDLE image, MBITMAP* bitmap) {
    if (!image || !bitmap) return kBadArgument;
    int32_t width, height;
    ZEL_TRY(MIMG_GetSize(image, &width, &height));
    const __tag_rect rect = {0, 0, std::min(width, bitmap->width), std::min(height, bitmap->height)};
    return MIMG_GetZoomData(image, width, height, &rect, bitmap);
}

// Has to count as planBands does: 40 lines give 3. The sum is made in 64 bits, so a height near
// the int32_t limit doesn't overflow.
uint32_t MIMG_GetSaveStepsEstimated(MIMG_HANDLE, int32_t height) {
    return static_cast<uint32_t>((int64_t{height} + kBand - 1) / kBand);
}

// --- Saving by moving blocks, which nobody can do here

Result MIMG_IsCanSaveTransform(MIMG_HANDLE image, uint32_t, uint32_t fileFormat, uint32_t, const void*, void*, uint32_t,
                               int32_t* steps, uint32_t* can) {
    if (!image || !can) return kBadArgument;
    *can = 0;
    // From here on can stays 0 even if the result is kOk, so callers must go by can and not by the
    // result.
    if (steps) *steps = 0;
    return fileFormat == kFormatJpeg && image->isJpeg && image->isLosslessJpeg ? kOk : kFailed;
}

Result MIMG_GetSaveTransfrom(MIMG_HANDLE image, uint32_t destinationType, uint32_t fileFormat, uint32_t quality,
                             const void* destination, uint32_t* can, void* crop) {
    if (can) *can = 0;
    if (!image || !can) return kBadArgument;
    if (destinationType != kImageFile && destinationType != kImageStream) return kUnsupported;
    if (!canBeWritten(fileFormat)) return kUnsupported;
    if (fileFormat != kFormatJpeg) return kFailed;
    return MIMG_IsCanSaveTransform(image, destinationType, fileFormat, quality, destination, crop, 0, nullptr, can);
}

// --- Indexes

struct MIMGIndexRecord {
    int32_t steps, done;
    int32_t width, height;
};

namespace {

constexpr int32_t kMcu = 16;
constexpr int32_t kMcusWithoutIndex = 2400;

// Gives 0 if no index is to be built. For 1600 x 1200 there are 100 columns and 75 rows, so 7500
// blocks; 2400 / 100 = 24 rows a step, 75 / 24 = 3, less one leaves 2 steps.
int32_t indexSteps(const MBImgDO& photo, __tag_size* scanned) {
    uint32_t hasIndex = 0, bytes = 0;
    if (photo.decoder) {
        const MDecoderTable& table = decoderTable(photo.decoder);
        table.GetProp(photo.decoder, kPropMcuIndex, &hasIndex, sizeof hasIndex);
        table.GetProp(photo.decoder, kPropMcuIndexSize, &bytes, sizeof bytes);
    }
    if (hasIndex && bytes > 0) return 0;
    const MBIMG_OPINFO info = BaseImg_GetOpInfo(photo);
    const bool isCut = info.crop.bottom != 0 && info.crop.bottom < info.sourceHeight;
    *scanned = {info.sourceWidth, isCut ? info.crop.bottom : info.sourceHeight};
    if (info.rotation == 0 && info.flip < kFlipVertical) return 0;
    const int32_t rows = (scanned->cy + kMcu - 1) / kMcu, columns = (scanned->cx + kMcu - 1) / kMcu;
    // Also stops a width of 0 before the division by columns. Above 2400 columns the inner
    // quotient is 0, which max raises to one row.
    if (int64_t{rows} * columns < kMcusWithoutIndex) return 0;
    return std::max(rows / std::max(kMcusWithoutIndex / columns, 1) - 1, 0);
}

}  // namespace

Result MIMG_IsNeedCreateIndex(MIMG_HANDLE image, int32_t* steps, MIMGIndexRecord** record) {
    if (!steps || !record) return kBadArgument;
    *steps = 0;
    *record = nullptr;
    return withPhoto(image, [&](MBImgDO& photo) {
        __tag_size scanned = {};
        *steps = indexSteps(photo, &scanned);
        // The caller owns the record and gives it back to MIMG_DestoryCreateIndex; without steps
        // it stays null.
        if (*steps > 0) *record = new MIMGIndexRecord{*steps, 0, scanned.cx, scanned.cy};
        return kOk;
    });
}

Result MIMG_CreateIndexDoStep(MIMG_HANDLE image, MIMGIndexRecord* record) {
    if (!image || !record) return kBadArgument;
    const MComponentHandle decoder = image->photo ? image->photo->decoder : nullptr;
    if (!decoder || record->done >= record->steps) return kOk;
    // The last block of a row: to find it, the decoder passes all those before it.
    const auto end = static_cast<int32_t>(int64_t{record->height} * (record->done + 1) / record->steps);
    // For 1600 x 1200 in 2 steps, the first has end = 600 and takes the block at left 1584, top
    // 592; the second has end = 1200 and top 1184.
    const int32_t left = (record->width - 1) / kMcu * kMcu, top = std::max(end - 1, 0) / kMcu * kMcu;
    __tag_rect region = {left, top, std::min(left + kMcu, record->width), std::min(top + kMcu, record->height)};
    const MDecoderTable& table = decoderTable(decoder);
    uint8_t samples[3][kMcu * kMcu];
    uint8_t* const planes[3] = {samples[0], samples[1], samples[2]};
    const int32_t pitches[3] = {kMcu, kMcu, kMcu};
    int32_t firstLine = 0, lines = heightOf(region);
    if (table.SetProp(decoder, kPropRegion, &region, sizeof region) == kOk)
        table.DecScanlines(decoder, planes, pitches, &firstLine, &lines);
    // Counted even if the decoder refuses the region, so the record is used up after the planned
    // number of calls. The samples are thrown away.
    ++record->done;
    return kOk;
}

void MIMG_DestoryCreateIndex(MIMGIndexRecord* record) { delete record; }
