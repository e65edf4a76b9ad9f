// One rectangle of the edited photo, from the fastest source that can serve it: a screen-size copy, a smaller level, or
// the photo itself.

#include <algorithm>
#include <cstring>
#include <utility>

#include "imagelib/pixels/color_id.h"
#include "imaging/editor/data_object.h"
#include "imaging/editor/geometry.h"

namespace {

// An area of the photo as it looks when scaled to zoom. The area may reach beyond the photo;
// isInside tells whether it does, and that decides if copies can serve it.
struct Request {
    __tag_size zoom;
    __tag_rect rect;

    bool isWhole() const { return rect == __tag_rect{0, 0, zoom.cx, zoom.cy}; }
    bool isInside() const { return !isEmpty(rect) && contains({0, 0, zoom.cx, zoom.cy}, rect); }
};

// The same in the unturned photo, which is where copies lie.
MBIMG_DBREQ unturned(const MBImgDO& image, const Request& request) {
    MBIMG_DBREQ record = {request.zoom, request.rect, image.rotationType};
    CRD_TransInfo(image.reverseType, &record.zoom.cx, &record.zoom.cy, &record.rect);
    return record;
}

__tag_rect turned(const MBImgDO& image, __tag_size unturnedZoom, __tag_rect rect) {
    CRD_TransInfo(image.rotationType, &unturnedZoom.cx, &unturnedZoom.cy, &rect);
    return rect;
}

__tag_size unturnedSize(const MBImgDO& image) {
    __tag_size size;
    BaseImg_GetSize(image, &size.cx, &size.cy);
    if (exchangesAxes(image.reverseType)) std::swap(size.cx, size.cy);
    return size;
}

// Copies and bands are only exchanged with bitmaps that begin at a chroma sample.
bool canExchange(const __tag_rect& rect, uint32_t colorId) {
    PixelFormat format;
    return PixelFormat::of(colorId, &format) == kOk && format.canBeginAt(rect);
}

// A copy for gray or YUV reads is made in BGR24, so that it keeps the colours for later reads of
// another kind.
uint32_t backupColor(uint32_t colorId) {
    const uint32_t family = colorFamily(colorId);
    return family == kFamilyYuv || family == kFamilyGray ? kColorBgr24 : withoutAlpha(colorId);
}

// Marks the image busy until the scope ends, whichever return is taken. It doesn't nest: the end
// of an inner mark would clear the outer one's.
class BusyMark {
public:
    explicit BusyMark(MBImgDO& image) : m_image(image) { m_image.isBusy = true; }
    ~BusyMark() { m_image.isBusy = false; }
    BusyMark(const BusyMark&) = delete;
    BusyMark& operator=(const BusyMark&) = delete;

private:
    MBImgDO& m_image;
};

// --- Which level

// The level for a zoom, or null for the photo itself.
Result findLevel(MBImgDO& image, const MOP_INFO& zoomed, CacheLevelHandle* level) {
    if (!image.levels.file || image.levels.isForbidden || image.hasBorder || !image.decoder) return kOk;
    MCacheFile& cache = *image.levels.file;
    // Without a cache the photo can still be read, so this failure isn't passed on.
    if (MCacheFile_InitFromData(cache, kImageDecoder, &image.decoder, image.progress, image.progressUser) != kOk) {
        dropCacheFile(image);
        return kOk;
    }
    // Levels are made long after the first read, and the caller may have changed these since.
    cache.progress = image.progress;
    cache.progressUser = image.progressUser;
    // Levels show the whole photo unturned, so the zoom is turned back and scaled up from the crop
    // to the photo. With a crop 1000 wide in a photo 4000 wide, a zoom to 500 asks for a level
    // 2000 wide.
    __tag_size wanted = {zoomed.destinationWidth, zoomed.destinationHeight};
    if (zoomed.rotation == 90 || zoomed.rotation == 270) std::swap(wanted.cx, wanted.cy);
    if (const __tag_rect& crop = zoomed.crop; crop != __tag_rect{0, 0, image.size.cx, image.size.cy})
        wanted = {toI32(double(wanted.cx) / widthOf(crop) * image.size.cx + 0.5),
                  toI32(double(wanted.cy) / heightOf(crop) * image.size.cy + 0.5)};
    wanted = {std::clamp(wanted.cx, 1, image.size.cx), std::clamp(wanted.cy, 1, image.size.cy)};
    ZEL_TRY(MCacheFile_GetCFData(cache, wanted.cx, wanted.cy, level));
    // A level that uses the image's own decoder is the photo itself.
    if ((*level)->decoderSlot == &image.decoder) *level = nullptr;
    return kOk;
}

// A copy of the whole photo that is there anyway.
void adoptAsFitIn(MBImgDO& image, const SharedBitmap& bitmap) {
    // A cropped photo is left out because the bitmap shows all of it. The result of the call isn't
    // looked at: the copy only saves time later.
    if (!image.backups.isOn || image.backups.fitIn || image.isCropped() || !bitmap) return;
    DBUtils_CreateDataBackupFromBitmapVMM(image.vmm, image.manager, bitmap, &image.backups.fitIn);
}

Result attachFor(MBImgDO& image, const MOP_INFO& zoomed) {
    CacheLevelHandle level;
    ZEL_TRY(findLevel(image, zoomed, &level));
    if (!level) return attachSource(image);
    ZEL_TRY(attachLevel(image, level));
    adoptAsFitIn(image, level->bitmap);
    return kOk;
}

// Along one axis: from the photo into a level, at least one pixel.
void scaleSpan(int32_t& from, int32_t& to, int32_t levelSize, int32_t size) {
    // A span of less than one pixel in the level still has to show something. From a photo 4000
    // wide into a level 1000 wide, 8 to 9 would be a quarter of a pixel and becomes 2 to 3, and
    // the start is held at the last pixel. Longer spans have both ends rounded.
    const double scale = double(levelSize) / size;
    if (toI32((to - from) * scale) < 1) {
        from = std::min(toI32(from * scale), levelSize - 1);
        to = from + 1;
    } else {
        from = std::clamp(toI32(from * scale + 0.5), 0, levelSize);
        to = std::clamp(toI32(to * scale + 0.5), 0, levelSize);
    }
}

// --- One read through the reader

struct ZoomedPhoto {
    MOP_INFO operation;
    bool isInside;  // else the read also shows what was cropped away

    // A read that reaches outside the crop works on the whole source with the full output size,
    // and not on the crop alone.
    __tag_rect region() const {
        return isInside ? operation.crop : __tag_rect{0, 0, operation.sourceWidth, operation.sourceHeight};
    }
    __tag_size output() const {
        return isInside ? __tag_size{operation.destinationWidth, operation.destinationHeight}
                        : __tag_size{operation.fullWidth, operation.fullHeight};
    }
};

// Along one axis: a span beside the cropped photo, moved into the full one.
void moveInside(int32_t& from, int32_t& to, int32_t origin, int32_t full, int32_t factor) {
    // The span is counted from the crop, which begins at origin in the full photo. With origin 100
    // and full 500, -20 to 30 becomes 80 to 130, while 450 to 470 would start at 550 and moves
    // back to 480 to 500. A span longer than the full photo is cut to it.
    const int32_t length = to - from;
    int32_t start = origin + from;
    if (start >= full) start = full - length;
    start = std::max(start, 0);
    // Chroma has to keep its place.
    if (factor == 2 && (start & 1) != (from & 1)) start += start > 0 ? -1 : full > 1 ? 1 : 0;
    from = start;
    to = std::min(start + length, full);
}

Result readerRect(const ZoomedPhoto& photo, const __tag_rect& rect, uint32_t colorId, __tag_rect* result) {
    *result = rect;
    // For such a read begin gave the reader just the crop, so the area counts from the same corner
    // already.
    if (photo.isInside) return kOk;
    PixelFormat format;
    ZEL_TRY(PixelFormat::of(colorId, &format));
    const MOP_INFO& operation = photo.operation;
    moveInside(result->left, result->right, operation.region.left, operation.fullWidth, format.horizontal);
    moveInside(result->top, result->bottom, operation.region.top, operation.fullHeight, format.vertical);
    return kOk;
}

// Has to come before readPixels and readMarks, and readArea ends what it begins. The region is in
// pixels of the photo, so it is scaled when the reader works on a level; the output size stays, as
// it belongs to the zoom.
Result begin(MBImgDO& image, const ZoomedPhoto& photo) {
    __tag_rect region = photo.region();
    if (image.readsLevel) {
        const __tag_size level = image.readsLevel->size;
        scaleSpan(region.left, region.right, level.cx, image.size.cx);
        scaleSpan(region.top, region.bottom, level.cy, image.size.cy);
    }
    const __tag_size output = photo.output();
    return MIDR_BeginGetData(image.reader, &region, photo.operation.rotation,
                             static_cast<int32_t>(photo.operation.flip), kResampleBilinear, output.cx, output.cy);
}

Result readPixels(MBImgDO& image, const ZoomedPhoto& photo, const __tag_rect& rect, const MBITMAP& output) {
    __tag_rect part;
    ZEL_TRY(readerRect(photo, rect, output.colorId, &part));
    return MIDR_GetData(image.reader, &part, &output);
}

// 1 wherever the source has pixels of its own.
Result readMarks(MBImgDO& image, const ZoomedPhoto& photo, const __tag_rect& rect, const MBITMAP& mask) {
    __tag_rect part, present;
    ZEL_TRY(readerRect(photo, rect, mask.colorId, &part));
    ZEL_TRY(MIDR_GetProp(image.reader, kReaderDataRegion, &present, sizeof present));
    // Only the ones are written: the rest of the mask stays as the caller gave it.
    if (!MGetRectIntersect(part, present, &present)) return kOk;
    for (int32_t y = present.top; y < present.bottom; ++y)
        std::memset(mask.plane[0] + int64_t{y - part.top} * mask.pitch[0] + (present.left - part.left), 1,
                    static_cast<size_t>(widthOf(present)));
    return kOk;
}

// --- Bands: when the photo lies on its side, one decoded stripe serves many reads.

bool bandHas(const MBImgDO& image, const Request& request, uint32_t colorId) {
    const auto& band = image.band;
    return band.pixels && band.zoom == request.zoom && band.pixels->colorId == colorId &&
           contains(band.rect, request.rect);
}

// Bands only serve quarter-turned photos without a bitmap of their own, and give way to copies
// when these are in use.
bool usesBands(const MBImgDO& image, const Request& request, uint32_t colorId) {
    const bool usesBackups = image.backups.isOn && (image.backups.use || image.backups.update);
    return image.band.isOn && !usesBackups && exchangesAxes(image.rotationType) && !image.bitmap &&
           canExchange(request.rect, colorId);
}

// The largest band below the request's top whose bitmap and decoding fit the budget.
bool planBand(MBImgDO& image, const Request& request, uint32_t colorId, __tag_rect* band) {
    PixelFormat format;
    int32_t pitch[3] = {};
    const __tag_rect& rect = request.rect;
    if (PixelFormat::of(colorId, &format) != kOk || MGetLineBytes(format, widthOf(rect), pitch) != kOk) return false;
    const int64_t budget = image.band.budget;
    // With several planes, two rows cost two lines of the first plane and one of each other. At
    // pitches of 1000, 500 and 500 that is 3000 bytes, so a budget of 3000000 gives 2000 rows.
    int64_t rows = format.planes == 1 ? budget / pitch[0] : budget / (2 * int64_t{pitch[0]} + pitch[1] + pitch[2]) * 2;
    const int32_t below = request.zoom.cy - rect.top;
    // Tries a fifth fewer rows each time, as decoding costs memory besides the bitmap.
    // Whole-number division brings 1 down to 0, so the loop ends.
    for (rows = std::min<int64_t>(rows, below); rows > 0; rows = rows * 4 / 5) {
        const auto height = static_cast<int32_t>(std::min<int64_t>(roundUp(rows, 16), below));
        uint32_t pixels = 0, decoding = 0;
        MAdjustRectWithPixFormat(format.horizontal, format.vertical,
                                 {rect.left, rect.top, rect.right, rect.top + height}, band);
        const __tag_rect decoded = {rect.left, rect.top, rect.right, rect.top + static_cast<int32_t>(rows)};
        if (MGetLineBytes(format, widthOf(*band), pitch) != kOk ||
            MGetMemoryCost(format, heightOf(*band), pitch, &pixels) != kOk ||
            MIDR_GetMemCost(image.reader, &decoded, colorId, &decoding) != kOk)
            return false;
        if (int64_t{pixels} + decoding <= budget) return contains(*band, rect);
    }
    return false;
}

// A failure only means that there is no band. Nothing would follow a read that reaches the bottom.
void readBand(MBImgDO& image, const ZoomedPhoto& photo, const Request& request, uint32_t colorId) {
    __tag_rect rect;
    if (!photo.isInside || request.rect.bottom >= request.zoom.cy || !planBand(image, request, colorId, &rect)) return;
    auto& band = image.band;
    // A band of the same size and colours is written over, which saves making a new bitmap for
    // each stripe.
    const bool fits = band.pixels && band.pixels->colorId == colorId && band.pixels->width == widthOf(rect) &&
                      band.pixels->height == heightOf(rect);
    if (!fits && makeSharedBitmap(image.vmm, colorId, widthOf(rect), heightOf(rect), 4, &band.pixels) != kOk)
        return dropBand(image);
    // Set before the pixels are there, so a failed read has to drop the band, or bandHas would
    // vouch for it.
    band.zoom = request.zoom;
    band.rect = rect;
    uint32_t result;
    {
        // The inner block ends the lock before dropBand lets go of the bitmap.
        BitmapLock lock(band.pixels.get());
        result = lock.result;
        if (result == kOk) result = readPixels(image, photo, rect, *band.pixels);
        lock.modified = result == kOk;
    }
    if (result != kOk) dropBand(image);
}

Result copyFromBand(MBImgDO& image, const Request& request, MBITMAP& output) {
    const BitmapLock lock(image.band.pixels.get());
    if (lock.result != kOk) return lock.result;
    return MUtilsBitmap2Bitmap(image.manager, image.band.pixels.get(), &output, &image.band.rect, &request.rect);
}

// --- Copies

void fillBackup(MBImgDO& image, const Request& request, const MBITMAP& pixels) {
    // The next read may want the colours.
    if (colorFamily(pixels.colorId) == kFamilyGray && colorFamily(image.colorId) != kFamilyGray) return;
    if (!image.hasBackup() || !image.backups.update || !canExchange(request.rect, pixels.colorId)) return;
    // Copies lie in the unturned photo, so the area is turned back before it is compared. Only a
    // copy of the same zoom that isn't ready yet and holds the whole area takes the pixels.
    const MBIMG_DBREQ record = unturned(image, request);
    for (DataBackup* backup : {image.backups.main.get(), image.backups.fitIn.get()})
        if (backup && !isReady(*backup) && backup->zoom == record.zoom && contains(backup->rect, record.rect))
            DB_Write(*backup, record, pixels);
}

enum class Wanted { kPixels, kMarks };

// Attaches a level or the photo, locks its pixels, begins, reads and ends. Pixels may come through
// a band and are offered to the copies afterwards; marks do neither. Nothing before begin needs an
// end, so earlier failures return at once.
Result readArea(MBImgDO& image, const Request& request, MBITMAP& output, Wanted wanted = Wanted::kPixels) {
    if (image.isReleased) return kNotReady;
    if (BaseImg_IsFreeRotated(image)) return kUnsupported;  // the reader only knows quarter turns
    // Levels are made from the decoder, which may have been released.
    if (image.isDecoded() && !image.decoder) ZEL_TRY(attachSource(image));
    // A zoom is a resize that nobody keeps.
    MTFM transform = image.transform;
    MTFM_INFO info;
    ZEL_TRY(MTFM_Resize(transform, request.zoom.cx, request.zoom.cy));
    ZEL_TRY(MTFM_GetInfo(transform, &info));
    const ZoomedPhoto photo = {info.operation, request.isInside()};

    Result result = attachFor(image, photo.operation);
    // Declared before the locks and so destroyed after them: the level's bitmap stays while it is
    // locked.
    const SharedBitmap level = image.readsLevel ? image.readsLevel->bitmap : nullptr;
    const BitmapLock levelLock(level.get()), sourceLock(image.readsSource ? image.swappedBitmap : nullptr);
    if (result == kOk) result = levelLock.result != kOk ? levelLock.result : sourceLock.result;
    if (result == kOk) result = begin(image, photo);
    if (result != kOk) {
        dropCacheFile(image);
        return result;
    }

    if (wanted == Wanted::kMarks) {
        result = readMarks(image, photo, request.rect, output);
    } else {
        const bool bands = usesBands(image, request, output.colorId);
        if (bands && !bandHas(image, request, output.colorId)) readBand(image, photo, request, output.colorId);
        // Asked again, because readBand gives no result: without a band the area is read directly.
        result = bands && bandHas(image, request, output.colorId) ? copyFromBand(image, request, output)
                                                                  : readPixels(image, photo, request.rect, output);
        if (result == kOk) fillBackup(image, request, output);
    }
    // Reached after a failed read too, since begin has succeeded and needs its end.
    if (image.postProcessingUsage == 1)
        MIDR_EndGetDataEx(image.reader, 0);
    else
        MIDR_EndGetData(image.reader);
    return result;
}

// What the main copy has already, and the rest around it. False when that is no help.
bool readPartly(MBImgDO& image, const Request& request, const MBIMG_DBREQ& record, MBITMAP& output, uint32_t* result) {
    // DB_GetDataReadyArea narrows the record to the part that is filled. One pixel or less in
    // either direction isn't worth the splitting.
    MBIMG_DBREQ ready = record;
    if (!image.backups.main || colorFamily(output.colorId) == kFamilyYuv ||
        DB_GetDataReadyArea(*image.backups.main, &ready) != kOk || widthOf(ready.rect) <= 1 ||
        heightOf(ready.rect) <= 1)
        return false;
    __tag_rect parts[4];
    uint32_t present[4];
    PixelFormat format;
    if (MUtilsSubRect4(record.rect, ready.rect, parts, present) != kOk ||
        PixelFormat::of(output.colorId, &format) != kOk)
        return false;
    const auto viewOf = [&](const __tag_rect& part) { return MUtilsGetRectBmp(request.rect, output, part, format); };

    // Copies count in the unturned photo and the output in the turned one, so both the ready area
    // and the rest are turned before a view of the output is taken.
    MBITMAP view = viewOf(turned(image, record.zoom, ready.rect));
    // What this may have written doesn't matter, as false makes the caller read the whole area.
    if (DB_Read(*image.backups.main, ready, &view, false) != kOk) return false;
    *result = kOk;
    // Stops at the first failure. The function still returns true then, so the caller passes the
    // error on and doesn't start over.
    for (int i = 0; i < 4 && *result == kOk; ++i) {
        if (!present[i]) continue;
        const Request rest = {request.zoom, turned(image, record.zoom, parts[i])};
        view = viewOf(rest.rect);
        *result = readArea(image, rest, view);
    }
    return true;
}

}  // namespace

// Tries a copy that holds the whole area, the main one before fitIn, then what main has of it, and
// the reader last.
Result BaseImg_GetZoomData(MBImgDO& image, int32_t zoomWidth, int32_t zoomHeight, const __tag_rect& rect,
                           MBITMAP& output, bool fast) {
    if (zoomWidth < 1 || zoomHeight < 1) return kBadArgument;
    const BusyMark busy(image);
    if (!image.opacity.opaque) return kOk;
    const Request request = {{zoomWidth, zoomHeight}, rect};
    // Copies end where the photo does, while the reader knows what was cropped away.
    if (!image.hasBackup() || !image.backups.use || !request.isInside() || !canExchange(rect, output.colorId))
        return readArea(image, request, output);

    const MBIMG_DBREQ record = unturned(image, request);
    const __tag_size size = unturnedSize(image);
    const bool exchanged = exchangesAxes(image.reverseType);
    for (DataBackup* backup : {image.backups.main.get(), image.backups.fitIn.get()}) {
        if (!backup || !isReady(*backup) ||
            !DBUtils_CheckDataBackupValid(*backup, size, record.zoom, record.rect, exchanged, fast))
            continue;
        // Where samplers need more than the copy has, the photo itself has to do.
        if (DB_Read(*backup, record, &output, fast) == kOk) return kOk;
        // The other copy isn't tried after a failed read, but readPartly may still use what main
        // has.
        break;
    }
    Result result = kOk;
    return readPartly(image, request, record, output, &result) ? result : readArea(image, request, output);
}

Result BaseImg_GetMarkData(MBImgDO& image, int32_t zoomWidth, int32_t zoomHeight, const __tag_rect& rect,
                           MBITMAP& mask) {
    if ((mask.colorId & ~kYuvBt601Full) != kColorGray8) return kUnsupported;
    if (image.hasBorder) return readArea(image, {{zoomWidth, zoomHeight}, rect}, mask, Wanted::kMarks);
    // Without a border every pixel has a source, so the reader isn't needed. A negative width
    // counts as 0, since as a size_t it would be huge.
    for (int32_t y = 0; y < heightOf(rect); ++y)
        std::memset(mask.plane[0] + int64_t{y} * mask.pitch[0], 1, static_cast<size_t>(std::max(widthOf(rect), 0)));
    return kOk;
}

// Sets up the copies that fillBackup fills during later reads. The whole photo belongs to fitIn,
// and a part of it to main.
Result BaseImg_PrepareGetData(MBImgDO& image, int32_t zoomWidth, int32_t zoomHeight, const __tag_rect& rect,
                              uint32_t colorId, bool fast) {
    auto& backups = image.backups;
    if (!backups.isOn || !backups.update || !image.isDecoded() || widthOf(rect) > backups.limit.cx ||
        heightOf(rect) > backups.limit.cy || isEmpty(rect))
        return kOk;
    colorId = backupColor(colorId);
    const Request request = {{zoomWidth, zoomHeight}, rect};
    const MBIMG_DBREQ record = unturned(image, request);
    const __tag_size size = unturnedSize(image);
    const bool exchanged = exchangesAxes(image.reverseType);
    const auto create = [&](DataBackupHandle* backup) {
        return DBUtils_CreateDataBackup(image.vmm, image.manager, record.zoom, record.rect, colorId, backup);
    };

    if (!backups.fitIn) adoptAsFitIn(image, BaseImg_GetLevelBitmap(image, zoomWidth, zoomHeight));
    if (backups.fitIn && isReady(*backups.fitIn) &&
        DBUtils_CheckDataBackup(*backups.fitIn, size, record.zoom, record.rect, exchanged, fast, true).valid)
        return kOk;

    if (request.isWhole()) {
        // A copy in another zoom is given up, since fillBackup would not write to it.
        if (backups.fitIn && (backups.fitIn->zoom != record.zoom || !backups.fitIn->isWhole())) backups.fitIn = nullptr;
        return backups.fitIn ? kOk : create(&backups.fitIn);
    }
    if (!backups.main) return create(&backups.main);

    DataBackup& main = *backups.main;
    const bool ready = isReady(main);
    // The order of the answers matters: the copy is kept and given a new size, place or region
    // where that is enough, and made anew only when rebuild says so.
    const BackupCheck check = DBUtils_CheckDataBackup(main, size, record.zoom, record.rect, exchanged, fast, ready);
    if (check.valid) return kOk;
    if (check.newSize) return DB_SetNewInfo(main, record.zoom, record.rect);
    if (check.moved) return DB_MoveData(main, record.rect);
    if (check.newRegion) return DB_SetRegion(main, record.rect);
    if (!check.rebuild) return kOk;  // it is still being filled
    DataBackupHandle larger;
    // The old copy stays in place until the new one is made and filled from it, so a failure in
    // between loses nothing.
    ZEL_TRY(create(&larger));
    if (ready && check.covers) ZEL_TRY(DBUtils_DataBak2DataBak(*larger, main));
    backups.main = std::move(larger);
    return kOk;
}
