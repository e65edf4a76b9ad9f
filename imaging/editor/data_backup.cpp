/*
 * Keeps a rectangle of a picture at one zoom, so that later reads can copy or scale it instead of
 * decoding the photo again. A new backup has memory but no valid pixels: DB_Write fills parts of
 * it and takes them off the list of missing rectangles, and DB_MoveData shifts what is there when
 * the view moves. DB_Read doesn't look at that list, so readiness has to be asked for first.
 * DB_Convert trades the pixels for a JPEG, and DB_Read brings them back. A borrowed bitmap can be
 * read but not written, moved or encoded.
 */
#include "imaging/editor/data_backup.h"

#include <algorithm>
#include <cstring>

#include "imagelib/bitmap/bitmap.h"
#include "imagelib/pixels/color_id.h"
#include "imaging/editor/bitmaps.h"
#include "imaging/editor/converter.h"
#include "imaging/editor/geometry.h"
#include "platform/platform.h"

namespace {

// A bitmap and its place in a picture.
struct Placed {
    // A reference, so the bitmap has to outlive this object. Here it is made just for the length
    // of a convert() call.
    const MBITMAP& bitmap;
    MBIMG_DBREQ frame;

    // As the pixels lie in memory.
    Placed(const MBITMAP& pixels, MBIMG_DBREQ request) : bitmap(pixels), frame(request) {
        CRD_TransInfo(frame.rotationType, &frame.zoom.cx, &frame.zoom.cy, &frame.rect);
    }
    PooledConverter::Side side() const { return {bitmap.colorId, frame.zoom}; }
};

// `available`: the part of the source that is there, when the conversion may want more than that.
Result convert(ZMCMHandle manager, const Placed& source, const Placed& destination, const __tag_rect* available,
               bool fast) {
    // The turn that is left between the two. Both frames were already brought into memory order,
    // so sizes and rectangles can be used as they are.
    const uint32_t type = MRotTypeSub(source.frame.rotationType, destination.frame.rotationType);
    MBITMAP target = destination.bitmap;
    __tag_size size = source.frame.zoom;
    if (exchangesAxes(type)) std::swap(size.cx, size.cy);
    const bool isSameSize = size == destination.frame.zoom;
    // Without turn or scaling no neighbouring pixels are needed. `available` isn't looked at on
    // this path, which is why DB_Read checks the rectangle itself when the zooms are equal.
    if (type == 0 && isSameSize)
        return MUtilsBitmap2Bitmap(manager, &source.bitmap, &target, &source.frame.rect, &destination.frame.rect);

    PooledConverter converter;
    PixelFormat from, to;
    ZEL_TRY(PixelFormat::of(source.bitmap.colorId, &from));
    ZEL_TRY(PixelFormat::of(target.colorId, &to));
    // Smoothing is for a change of size. A mere turn puts whole pixels in other places, and
    // smoothing could only blur them.
    ZEL_TRY(converter.open(manager, destination.side(), source.side(), conversionTurn(type), !isSameSize && !fast));
    __tag_rect area = destination.frame.rect;
    if (available) {
        __tag_rect needed = {};
        // Asks which part of the source the output would be made from. The bitmap holds no more
        // than `available`, so anything beyond that would be read from outside its memory.
        ZEL_TRY(MPPAlign(converter.handle(), &area, &needed));
        if (!contains(*available, needed)) return kBadArgument;
    }
    uint8_t *fromOrigin[3], *toOrigin[3];
    // The converter counts from the corner of the whole picture, but the bitmaps hold only a part
    // of it. So it gets the address where pixel (0, 0) would be: with a part that starts at (10,
    // 5), 4 bytes a pixel and a pitch of 400, that is 5 * 400 + 10 * 4 = 2040 bytes before the
    // first real pixel.
    MUtilsGetOrgPtr(source.frame.rect, source.bitmap, from, fromOrigin);
    MUtilsGetOrgPtr(destination.frame.rect, target, to, toOrigin);
    return MPProcess(converter.handle(), toOrigin, &area, target.pitch, fromOrigin, source.bitmap.pitch);
}

// Backups hold their pixels unturned, hence the 0.
MBIMG_DBREQ frameOf(const DataBackup& backup) { return {backup.zoom, backup.rect, 0}; }

// The width and height have to stay the same because the bitmap is used again and not made anew.
bool fits(__tag_size zoom, const __tag_rect& rect, const __tag_rect& present) {
    return contains({0, 0, zoom.cx, zoom.cy}, rect) && widthOf(rect) == widthOf(present) &&
           heightOf(rect) == heightOf(present);
}

// What lies in `rect` and not in `kept`.
void invalidateAround(DataBackup& backup, const __tag_rect& kept) {
    // Overwrites the whole list, so whoever still needs the old entries has to copy them first.
    MUtilsSubRect8(backup.rect, kept, backup.invalid.data(), nullptr);
}

// Making a backup smaller is fine, but enlarging it shows: 1% is allowed, or 50% when `exchanged`
// is set. With `fast` any size will do.
bool acceptsResize(const DataBackup& backup, __tag_size image, __tag_size zoom, bool exchanged, bool fast) {
    if (fast) return true;
    // Beyond its own size a photo has no more detail to give. For a photo of 640x481, a zoom of
    // 1280x962 is therefore judged like 640x481, and a full-size backup serves it. An image size
    // of 0 skips this.
    if (image.cx != 0 && image.cy != 0) zoom = {std::min(zoom.cx, image.cx), std::min(zoom.cy, image.cy)};
    const double limit = exchanged ? 1.5 : 1.01;
    return double(zoom.cx) / backup.zoom.cx <= limit && double(zoom.cy) / backup.zoom.cy <= limit;
}

Result decode(DataBackup& backup) {
    // The JPEG is kept next to the decoded pixels, so that encode() needn't compress them again.
    if (backup.pixels) return kOk;
    if (!backup.encoded) return kBadArgument;
    SharedBitmap pixels;
    ZEL_TRY(makeSharedBitmap(backup.vmm, backup.colorId, widthOf(backup.rect), heightOf(backup.rect), 2, &pixels));
    BitmapLock lock(pixels.get());
    if (lock.result != kOk) return lock.result;
    lock.modified = true;
    void* memory = nullptr;
    ZEL_TRY(VMM_Lock(backup.vmm, backup.encoded, &memory));
    const MStreamHandle stream = MStreamOpenFromMemoryBlock(memory, backup.encodedBytes);
    const uint32_t result = stream ? MdBitmapLoad(backup.manager, stream, kFormatJpeg, pixels.get()) : kNoMemory;
    if (stream) MStreamClose(stream);
    // The last argument is 0 after reading a block, and 1 in keepEncoded(), which has written to
    // it.
    VMM_Unlock(backup.vmm, backup.encoded, 0);
    // Set after success only, so that a failed attempt doesn't leave a half-decoded bitmap that
    // looks usable.
    if (result == kOk) backup.pixels = pixels;
    return result;
}

void dropEncoded(DataBackup& backup) {
    if (backup.encoded) VMM_Free(backup.vmm, backup.encoded);
    backup.encoded = nullptr;
    backup.encodedBytes = 0;
}

Result keepEncoded(DataBackup& backup, MStreamHandle stream) {
    // An empty stream is turned away before a block is allocated.
    const uint32_t bytes = MStreamGetSize(stream);
    if (bytes == 0) return kNoMemory;
    void* memory = nullptr;
    ZEL_TRY(VMM_Alloc(backup.vmm, bytes, 1, &backup.encoded));
    Result result = VMM_Lock(backup.vmm, backup.encoded, &memory);
    if (result == kOk) {
        // Saving has left the position at the end of the stream, so it goes back to the start
        // before reading.
        const bool complete = MStreamSeek(stream, kFromStart, 0) == 0 && MStreamRead(stream, memory, bytes) == bytes;
        VMM_Unlock(backup.vmm, backup.encoded, 1);
        if (!complete) result = kNoMemory;
    }
    backup.encodedBytes = bytes;
    // Frees the block and sets the size back to 0, so that a failure leaves no trace of a JPEG.
    if (result != kOk) dropEncoded(backup);
    return result;
}

Result encode(DataBackup& backup) {
    // A JPEG that is still there is used again, and then just the pixels go.
    if (!backup.encoded) {
        if (backup.isBorrowed) return kUnsupported;
        // Missing parts would become part of the JPEG, and nothing could tell them from real
        // pixels afterwards.
        if (!isReady(backup)) return kNotReady;
        const BitmapLock lock(backup.pixels.get());
        if (lock.result != kOk) return lock.result;
        const MStreamHandle stream = MStreamOpenFromMemoryBlock(nullptr, 4096);
        if (!stream) return kNoMemory;
        Result result = MdBitmapSave(backup.manager, stream, kFormatJpeg, backup.pixels.get());
        if (result == kOk) result = keepEncoded(backup, stream);
        MStreamClose(stream);
        if (result != kOk) return result;
        // JPEG loses some quality each time, and this count tells how often that has happened.
        ++backup.encodedTimes;
    }
    // The lock has ended with the block above, so the bitmap isn't released while it is locked.
    // After a failure this line isn't reached and the pixels stay.
    backup.pixels = nullptr;
    return kOk;
}

}  // namespace

DataBackup::~DataBackup() { dropEncoded(*this); }

// The caller's handle is set at the very end, so a failure leaves it as it was.
Result DBUtils_CreateDataBackup(VMMHandle vmm, ZMCMHandle manager, __tag_size zoom, const __tag_rect& rect,
                                uint32_t colorId, DataBackupHandle* backup) {
    if (colorFamily(colorId) == kFamilyYuv) return kUnsupported;
    auto made = std::make_unique<DataBackup>();
    ZEL_TRY(makeSharedBitmap(vmm, colorId, widthOf(rect), heightOf(rect), 2, &made->pixels));
    made->vmm = vmm;
    made->manager = manager;
    made->zoom = zoom;
    made->rect = rect;
    made->colorId = colorId;
    // Fresh memory holds no picture yet, so the whole rectangle starts as missing.
    DB_Invalidate(*made, nullptr);
    *backup = std::move(made);
    return kOk;
}

// Shares the bitmap instead of copying it. Zoom and rectangle are both the bitmap's own size, so
// the backup stands for a whole picture.
Result DBUtils_CreateDataBackupFromBitmapVMM(VMMHandle vmm, ZMCMHandle manager, const SharedBitmap& bitmap,
                                             DataBackupHandle* backup) {
    if (colorFamily(bitmap->colorId) == kFamilyYuv) return kUnsupported;
    auto made = std::make_unique<DataBackup>();
    made->vmm = vmm;
    made->manager = manager;
    made->zoom = {bitmap->width, bitmap->height};
    made->rect = {0, 0, bitmap->width, bitmap->height};
    made->colorId = bitmap->colorId;
    made->pixels = bitmap;
    made->isBorrowed = true;
    *backup = std::move(made);
    return kOk;
}

// --- Questions

uint32_t DB_GetPixFormat(const DataBackup& backup) { return backup.colorId; }

bool DB_IsCanWrite(const DataBackup& backup) { return backup.pixels != nullptr; }

// Empty entries in the list are unused places and are passed over.
bool DB_CheckIsDataReady(const DataBackup& backup, const __tag_rect& rect) {
    return std::none_of(backup.invalid.begin(), backup.invalid.end(), [&](const __tag_rect& missing) {
        return !isEmpty(missing) && MGetRectIntersect(missing, rect, nullptr);
    });
}

bool isReady(const DataBackup& backup) { return DB_CheckIsDataReady(backup, backup.rect); }

// One rectangle around everything that is missing. It can take in valid pixels too: gaps of 10x10
// in two opposite corners of 100x100 give the full 100x100.
__tag_rect DB_GetInvalidateRect(const DataBackup& backup) {
    __tag_rect all = {};
    for (const __tag_rect& missing : backup.invalid) {
        if (isEmpty(missing)) continue;
        all = isEmpty(all) ? missing
                           : __tag_rect{std::min(all.left, missing.left), std::min(all.top, missing.top),
                                        std::max(all.right, missing.right), std::max(all.bottom, missing.bottom)};
    }
    return all;
}

// Cuts the request down to a part that is ready. It becomes empty when the two don't meet, and
// stays unchanged when the zoom is another one.
Result DB_GetDataReadyArea(const DataBackup& backup, MBIMG_DBREQ* request) {
    if (request->zoom != backup.zoom) return kBadArgument;
    if (!MGetRectIntersect(request->rect, backup.rect, &request->rect)) request->rect = {};
    for (const __tag_rect& missing : backup.invalid) MUtilsSubRectEx(&request->rect, missing, false);
    return kOk;
}

void DB_SetEncodedTimes(DataBackup& backup, int32_t count) { backup.encodedTimes = count; }
int32_t DB_GetEncodedTimes(const DataBackup& backup) { return backup.encodedTimes; }

// --- Another place

void DB_Invalidate(DataBackup& backup, const __tag_rect* rect) {
    // A borrowed bitmap can't be written, so a part marked as missing could not be filled again.
    if (backup.isBorrowed) return;
    // Null stands for the whole backup. A given rectangle is joined with what was missing already,
    // which may declare good pixels missing; that costs a second write but shows nothing wrong.
    __tag_rect all = rect ? *rect : backup.rect;
    if (const __tag_rect missing = DB_GetInvalidateRect(backup); rect && !isEmpty(missing))
        all = {std::min(all.left, missing.left), std::min(all.top, missing.top), std::max(all.right, missing.right),
               std::max(all.bottom, missing.bottom)};
    // The other seven entries become empty.
    backup.invalid = {all};
}

Result DB_SetRegion(DataBackup& backup, const __tag_rect& rect) { return DB_SetNewInfo(backup, backup.zoom, rect); }

// Uses the memory again for another place or zoom. The old pixels mean nothing there, so
// everything is marked as missing.
Result DB_SetNewInfo(DataBackup& backup, __tag_size zoom, const __tag_rect& rect) {
    if (backup.isBorrowed) return kUnsupported;
    if (!fits(zoom, rect, backup.rect)) return kBadArgument;
    backup.zoom = zoom;
    backup.rect = rect;
    DB_Invalidate(backup, nullptr);
    return kOk;
}

Result DB_MoveData(DataBackup& backup, const __tag_rect& rect) {
    if (backup.isBorrowed) return kUnsupported;
    if (!backup.pixels || !fits(backup.zoom, rect, backup.rect)) return kBadArgument;
    if (rect == backup.rect) return kOk;
    PixelFormat format;
    ZEL_TRY(PixelFormat::of(backup.colorId, &format));
    // The loop below moves the rows of one plane.
    if (format.planes != 1) return kUnsupported;
    __tag_rect common;
    // Without a common part there is nothing to move, and the backup just starts over at the new
    // place.
    if (!MGetRectIntersect(backup.rect, rect, &common)) return DB_SetRegion(backup, rect);

    BitmapLock lock(backup.pixels.get());
    if (lock.result != kOk) return lock.result;
    lock.modified = true;
    // Both describe the common part within the same bitmap, before and after the move. From {0, 0,
    // 100, 100} to {10, 20, 110, 120} the common part is 90x80; it lies at (10, 20) in the bitmap
    // and goes to (0, 0).
    const MBITMAP from = MUtilsGetRectBmp(backup.rect, *backup.pixels, common, format);
    const MBITMAP to = MUtilsGetRectBmp(rect, *backup.pixels, common, format);
    const int64_t pitch = from.pitch[0];
    // Pixels that move down would run over rows that still have to move.
    const bool fromBelow = rect.top < backup.rect.top;
    for (int32_t i = 0; i < from.height; ++i) {
        const int64_t row = (fromBelow ? from.height - 1 - i : i) * pitch;
        // In a move straight to the side, a row overlaps its own target, which memcpy doesn't
        // allow.
        std::memmove(to.plane[0] + row, from.plane[0] + row, size_t(from.width) * size_t(format.bytes()));
    }
    // Has to come before invalidateAround(), which works out the missing strips from the new
    // rectangle.
    backup.rect = rect;
    // What was missing before may have moved along.
    const std::array<__tag_rect, 8> before = backup.invalid;
    invalidateAround(backup, common);
    // The entries are in coordinates of the zoom and not of the bitmap, so they hold after the
    // move as well. DB_Invalidate joins them with the new strips to one rectangle: after a
    // diagonal move, a single old gap makes the whole backup count as missing.
    for (const __tag_rect& missing : before)
        if (__tag_rect still; !isEmpty(missing) && MGetRectIntersect(missing, common, &still))
            DB_Invalidate(backup, &still);
    return kOk;
}

// --- Pixels

Result DB_Read(DataBackup& backup, const MBIMG_DBREQ& request, MBITMAP* output, bool fast) {
    // For another zoom the two rectangles can't be compared directly, and convert() checks instead
    // what the scaling needs.
    if (request.zoom == backup.zoom && !contains(backup.rect, request.rect)) return kBadArgument;
    ZEL_TRY(decode(backup));
    const BitmapLock lock(backup.pixels.get());
    if (lock.result != kOk) return lock.result;
    return convert(backup.manager, Placed(*backup.pixels, frameOf(backup)), Placed(*output, request), &backup.rect,
                   fast);
}

Result DB_Write(DataBackup& backup, const MBIMG_DBREQ& request, const MBITMAP& source) {
    // A backup that is held as JPEG has no pixels to write to; it has to go through DB_Convert
    // first.
    if (request.zoom != backup.zoom || !contains(backup.rect, request.rect) || !backup.pixels) return kBadArgument;
    if (backup.isBorrowed) return kUnsupported;
    // Only the request's part of the backup is written, so that part is the destination.
    PixelFormat format;
    ZEL_TRY(PixelFormat::of(backup.colorId, &format));
    BitmapLock lock(backup.pixels.get());
    if (lock.result != kOk) return lock.result;
    const MBITMAP part = MUtilsGetRectBmp(backup.rect, *backup.pixels, request.rect, format);
    const Result result =
        convert(backup.manager, Placed(source, request), Placed(part, {request.zoom, request.rect, 0}), nullptr, false);
    // Returns before the list is touched, so an area that wasn't filled doesn't count as there.
    if (result != kOk) return result;
    lock.modified = true;
    // The JPEG shows the old pixels and would bring them back at the next decoding.
    dropEncoded(backup);
    // With {0, 0, 100, 100} missing, writing {0, 0, 100, 40} leaves {0, 40, 100, 100}.
    for (__tag_rect& missing : backup.invalid) MUtilsSubRectEx(&missing, request.rect, true);
    return kOk;
}

// Used to carry pixels over into a larger backup. The zooms have to be equal, which DB_Write
// checks, and `from` has to be there as pixels and without gaps.
Result DBUtils_DataBak2DataBak(DataBackup& to, DataBackup& from) {
    if (!contains(to.rect, from.rect)) return kUnsupported;
    if (!from.pixels) return kBadArgument;
    if (!isReady(from)) return kNotReady;
    const BitmapLock lock(from.pixels.get());
    if (lock.result != kOk) return lock.result;
    ZEL_TRY(DB_Write(to, frameOf(from), *from.pixels));
    // From now on just the copied rectangle counts as there, whatever else the target held before.
    invalidateAround(to, from.rect);
    return kOk;
}

Result DB_Convert(DataBackup& backup, BackupForm form) {
    return form == BackupForm::kPixels ? decode(backup) : encode(backup);
}

// --- Checks

bool DBUtils_CheckDataBackupValid(const DataBackup& backup, __tag_size image, __tag_size zoom, const __tag_rect& rect,
                                  bool exchanged, bool fast) {
    // At the same zoom no scaling takes place, so a rectangle that lies inside is enough. Missing
    // parts aren't considered in this function.
    if (zoom == backup.zoom) return contains(backup.rect, rect);
    if (!acceptsResize(backup, image, zoom, exchanged, fast)) return false;
    if (backup.isWhole()) return true;
    // Backup pixels for one pixel of the zoom. With a backup made for 640 and a zoom of 320 this
    // is 2, so columns 100 to 150 need 196 to 305, margins included, cut off at the edges of the
    // picture.
    const double across = double(backup.zoom.cx) / zoom.cx, down = double(backup.zoom.cy) / zoom.cy;
    // Samplers look at neighbours.
    const __tag_rect needed = {std::max(toI32(rect.left * across) - 4, 0), std::max(toI32(rect.top * down) - 4, 0),
                               std::min(toI32(rect.right * across) + 5, backup.zoom.cx),
                               std::min(toI32(rect.bottom * down) + 5, backup.zoom.cy)};
    return contains(backup.rect, needed);
}

// Finds the cheapest way to make the backup serve a rectangle. Apart from `covers`, which goes
// along with `rebuild`, at most one flag is set.
BackupCheck DBUtils_CheckDataBackup(const DataBackup& backup, __tag_size image, __tag_size zoom, const __tag_rect& rect,
                                    bool exchanged, bool fast, bool ready) {
    BackupCheck check;
    // A complete copy of the whole picture serves any rectangle, at any zoom that it may be scaled
    // to.
    if (ready && backup.isWhole() && acceptsResize(backup, image, zoom, exchanged, fast)) {
        check.valid = true;
        return check;
    }
    const bool isSameSize = widthOf(rect) == widthOf(backup.rect) && heightOf(rect) == heightOf(backup.rect);
    // With equal sides the memory fits and DB_SetNewInfo will do; otherwise a new backup is
    // needed.
    if (zoom != backup.zoom) {
        (isSameSize ? check.newSize : check.rebuild) = true;
    } else if (contains(backup.rect, rect)) {
        // If the place is right but parts are missing, no flag is set: the backup can stay as it
        // is and has to be filled.
        check.valid = ready;
    } else if (isSameSize) {
        // Moving pays when the old pixels are complete and some of them lie in the new rectangle.
        // Otherwise the memory is just given a new place.
        const bool overlaps = MGetRectIntersect(backup.rect, rect, nullptr);
        (ready && overlaps ? check.moved : check.newRegion) = true;
    } else {
        // The old rectangle lies inside the new one, as DBUtils_DataBak2DataBak demands, so its
        // pixels can be carried over.
        check.covers = contains(rect, backup.rect);
        check.rebuild = true;
    }
    return check;
}
