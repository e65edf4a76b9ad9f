/*
 * Shared helpers of the editor: a stack of byte records, progress reports, bitmaps whose pixels
 * live in virtual memory blocks, and the creation of encoders, decoders and images. A virtual
 * bitmap is initialised, allocated, and then locked whenever its pixels are needed, as its plane
 * pointers hold just for the time of a lock. Progress keeps its last value in the manager's global
 * data, so separate calls can tell what was already reported. Functions that build something in
 * several stages undo the finished ones on failure.
 */
#include "imaging/editor/services.h"

#include <algorithm>
#include <cstring>

#include "imagelib/bitmap/bitmap.h"
#include "imagelib/components/file_type.h"
#include "imagelib/components/manager.h"
#include "imagelib/components/properties.h"
#include "imaging/editor/bitmaps.h"
#include "imaging/editor/geometry.h"
#include "platform/platform.h"

// --- Stack

Result MStack_Push(MSTACK& stack, const void* item, uint32_t size) {
    // Items are kept as raw bytes, so they have to be plain data that survives being copied that
    // way.
    const auto* const bytes = static_cast<const uint8_t*>(item);
    stack.items.emplace_back(bytes, bytes + size);
    return kOk;
}

Result MStack_Pop(MSTACK& stack, void* item, uint32_t size) {
    if (stack.items.empty()) return kNotReady;
    const std::vector<uint8_t>& top = stack.items.back();
    // The size must be the one that was pushed. On a mismatch the item stays on the stack and
    // nothing is copied.
    if (top.size() != size) return kBadArgument;
    std::copy(top.begin(), top.end(), static_cast<uint8_t*>(item));
    stack.items.pop_back();
    return kOk;
}

// Lends a pointer to the stack's own bytes, which ends with the pop of that item. Either output
// may be null.
Result MStack_GetTopItem(const MSTACK& stack, const void** item, uint32_t* size) {
    if (stack.items.empty()) return kNotReady;
    if (item) *item = stack.items.back().data();
    if (size) *size = static_cast<uint32_t>(stack.items.back().size());
    return kOk;
}

// --- Progress

Result MProgressInit(ZMCMHandle manager) {
    const double none = 0;
    // Below any real percentage, so MProgressNotify can tell that nothing has been reported yet.
    const int32_t never = -1;
    ZEL_TRY(MProgressPerfDataSet(manager, &none, &none));
    return ZMCM_SetGlobalData(manager, kSharedEditorProgressLast, &never, sizeof never);
}

Result MProgressNotify(ZMCMHandle manager, MIMGProgressProc progress, int32_t percent, void* user) {
    if (!manager || !progress) return kBadArgument;
    // Capped for the comparison, so 100 and 120 count as the same report.
    int32_t shown = std::min(percent, 100);
    const auto last = sharedValue<int32_t>(manager, kSharedEditorProgressLast);
    // Work that was over before it could report anything doesn't say so.
    if (shown == last || (shown == 100 && last < 0)) return kOk;
    const bool stops = progress(percent, user) != 0;
    // Stored as 100, so that the closing 100 from MProgressUninit isn't sent to a caller who has
    // just stopped the work.
    if (stops) shown = 100;
    ZMCM_SetGlobalData(manager, kSharedEditorProgressLast, &shown, sizeof shown);
    return stops ? kStopped : kOk;
}

// Sends a last 100 if something was reported before, then resets the stored value for the next
// piece of work. The answer of that last call has no effect.
Result MProgressUninit(ZMCMHandle manager, MIMGProgressProc progress, void* user) {
    if (progress) MProgressNotify(manager, progress, 100, user);
    return MProgressInit(manager);
}

// Either pointer may be null, and that value then stays as it was.
Result MProgressPerfDataSet(ZMCMHandle manager, const double* total, const double* done) {
    if (total) ZEL_TRY(ZMCM_SetGlobalData(manager, kSharedEditorProgressTime1, total, sizeof *total));
    return done ? ZMCM_SetGlobalData(manager, kSharedEditorProgressTime2, done, sizeof *done) : kOk;
}

Result MProgressPerfDataGet(ZMCMHandle manager, double* total, double* done) {
    if (total) ZEL_TRY(ZMCM_GetGlobalData(manager, kSharedEditorProgressTime1, total, sizeof *total));
    return done ? ZMCM_GetGlobalData(manager, kSharedEditorProgressTime2, done, sizeof *done) : kOk;
}

// --- Bitmaps in virtual memory

Result MdBitmapVMM_Init(MBITMAP_VMM* bitmap, VMMHandle vmm, uint32_t colorId, int32_t width, int32_t height) {
    if (!bitmap || width < 1 || height < 1) return kBadArgument;
    *bitmap = {{colorId, width, height, {}, {}}, vmm, nullptr};
    // Without a memory manager the pitches stay 0 and MdBitmapAlloc does the rest. With one they
    // are worked out now, because MdBitmapVMM_Alloc needs them for the size of the block.
    if (!vmm) return kOk;
    PixelFormat format;
    ZEL_TRY(PixelFormat::of(colorId, &format));
    return MGetLineBytes(format, width, bitmap->pitch);
}

// Wraps a block that already exists. The bitmap takes it over, as MdBitmapVMM_Free will release
// it. For formats without three planes just the first pitch is read.
Result MdBitmapVMM_InitFromMemory(MBITMAP_VMM* bitmap, VMMHandle vmm, VMMBlockHandle block, uint32_t colorId,
                                  int32_t width, int32_t height, const int32_t pitch[3]) {
    if (!bitmap || width < 1 || height < 1) return kBadArgument;
    PixelFormat format;
    ZEL_TRY(PixelFormat::of(colorId, &format));
    *bitmap = {{colorId, width, height, {}, {}}, vmm, block};
    std::copy_n(pitch, format.planes == 3 ? 3 : 1, bitmap->pitch);
    return kOk;
}

Result MdBitmapVMM_Alloc(MBITMAP_VMM* bitmap, uint32_t priority) {
    if (!bitmap) return kBadArgument;
    if (!bitmap->vmm) return MdBitmapAlloc(bitmap);
    PixelFormat format;
    uint32_t bytes = 0;
    ZEL_TRY(PixelFormat::of(bitmap->colorId, &format));
    ZEL_TRY(MGetMemoryCost(format, bitmap->height, bitmap->pitch, &bytes));
    return VMM_Alloc(bitmap->vmm, bytes, priority, &bitmap->block);
}

namespace {

Result lock(MBITMAP_VMM* bitmap, uint32_t (*lockBlock)(VMMHandle, VMMBlockHandle, void**)) {
    if (!bitmap) return kBadArgument;
    // A bitmap in plain memory has its planes already, so there is nothing to lock.
    if (!bitmap->vmm || !bitmap->block) return kOk;
    PixelFormat format;
    ZEL_TRY(PixelFormat::of(bitmap->colorId, &format));
    void* memory = nullptr;
    ZEL_TRY(lockBlock(bitmap->vmm, bitmap->block, &memory));
    bitmap->plane[0] = static_cast<uint8_t*>(memory);
    if (format.planes != 3) return kOk;
    // The planes lie one after another in the block, with the lines rounded up to 8 * vertical.
    // With 40 lines and vertical 2, plane 1 starts after 48 lines and plane 2 after 24 more of the
    // second pitch. This has to fit the size that MGetMemoryCost gave at allocation.
    const int64_t lines = roundUp(bitmap->height, 8 * format.vertical);
    bitmap->plane[1] = bitmap->plane[0] + lines * bitmap->pitch[0];
    bitmap->plane[2] = bitmap->plane[1] + lines / format.vertical * bitmap->pitch[1];
    return kOk;
}

}  // namespace

Result MdBitmapVMM_Lock(MBITMAP_VMM* bitmap) { return lock(bitmap, VMM_Lock); }
Result MdBitmapVMM_Lock2(MBITMAP_VMM* bitmap) { return lock(bitmap, VMM_Lock2); }

Result MdBitmapVMM_Unlock(MBITMAP_VMM* bitmap, uint32_t modified) {
    if (!bitmap) return kBadArgument;
    // The planes of a plain bitmap are its only hold on its memory, so they must not be cleared
    // here.
    if (!bitmap->vmm) return kOk;
    if (bitmap->block) VMM_Unlock(bitmap->vmm, bitmap->block, modified);
    MClearBitmap(bitmap);
    return kOk;
}

Result MdBitmapVMM_Free(MBITMAP_VMM* bitmap) {
    if (!bitmap) return kBadArgument;
    // The lock has to go before the block is released. A bitmap without a manager passes through
    // unchanged and is freed below.
    MdBitmapVMM_Unlock(bitmap, 0);
    if (!bitmap->vmm)
        MdBitmapFree(bitmap);
    else if (bitmap->block)
        VMM_Free(bitmap->vmm, bitmap->block);
    *bitmap = {};
    return kOk;
}

// Sizes must match, as nothing is scaled; the colour formats may differ. Both bitmaps stay locked
// during the conversion, and the destination counts as modified only if it succeeded.
Result MVMM_Bitmap2Bitmap(ZMCMHandle manager, MBITMAP_VMM* destination, MBITMAP_VMM* source) {
    if (!destination || !source || destination->width != source->width || destination->height != source->height)
        return kBadArgument;
    BitmapLock to(destination), from(source);
    if (to.result != kOk || from.result != kOk) return to.result != kOk ? to.result : from.result;
    const __tag_rect all = {0, 0, source->width, source->height};
    const Result result = MUtilsBitmap2Bitmap(manager, source, destination, &all, &all);
    to.modified = result == kOk;
    return result;
}

Result makeSharedBitmap(VMMHandle vmm, uint32_t colorId, int32_t width, int32_t height, uint32_t priority,
                        SharedBitmap* bitmap) {
    // Owned from the first moment, so an early return below frees whatever was set up. The
    // caller's pointer changes only after everything has worked.
    const SharedBitmap made(new MBITMAP_VMM{}, [](MBITMAP_VMM* last) {
        MdBitmapVMM_Free(last);
        delete last;
    });
    ZEL_TRY(MdBitmapVMM_Init(made.get(), vmm, colorId, width, height));
    ZEL_TRY(MdBitmapVMM_Alloc(made.get(), priority));
    *bitmap = made;
    return kOk;
}

// Copies the whole stream, whatever its position, into a block and opens a second stream on that
// memory. On success the block is left locked, and the caller receives both the block and the
// copy.
Result MUtils_ConvertStream2VMMStream(VMMHandle vmm, MStreamHandle stream, VMMBlockHandle* block, MStreamHandle* copy) {
    if (!vmm || !stream || !block || !copy) return kBadArgument;
    const uint32_t size = MStreamGetSize(stream), position = MStreamTell(stream);
    void* memory = nullptr;
    ZEL_TRY(VMM_Alloc(vmm, size, 2, block));
    Result result = VMM_Lock(vmm, *block, &memory);
    if (result == kOk) {
        // A short read counts as a failure, like a copy that can't be opened.
        const bool complete = MStreamSeek(stream, kFromStart, 0) == 0 && MStreamRead(stream, memory, size) == size;
        *copy = complete ? MStreamOpenFromMemoryBlock(memory, size) : nullptr;
        if (!*copy) result = kNoMemory;
        // The source goes back to where the caller had it, after a failed read as well.
        MStreamSeek(stream, kFromStart, static_cast<int32_t>(position));
    }
    if (result != kOk) {
        VMM_Free(vmm, *block);
        *block = nullptr;
    }
    return result;
}

// --- Codecs

Result MUtils_JPGEncodeCreate(ZMCMHandle manager, MIEncHandle* encoder, MStreamHandle stream, uint32_t fileFormat,
                              int32_t width, int32_t height, uint32_t colorId, uint32_t quality, uint32_t bandColor) {
    if (!manager || !encoder || !stream || !fileFormat) return kBadArgument;
    *encoder = nullptr;
    uint32_t range = 0;
    Result result = MIEnc_Create(manager, stream, fileFormat, width, height, colorId, encoder);
    if (result == kOk) result = MUtils_GetITURMask(manager, &range);
    if (result == kOk) result = MIEnc_SetProp(*encoder, kPropYuvRange, &range, sizeof range);
    if (result == kOk) result = MIEnc_SetProp(*encoder, kPropQuality, &quality, sizeof quality);
    if (result == kOk) result = MIEnc_SetProp(*encoder, kPropColor, &bandColor, sizeof bandColor);
    // An encoder that couldn't be fully set up is destroyed here, so the caller gets either a
    // ready one or null.
    if (result != kOk) {
        MUtils_JPGEncodeDestory(*encoder);
        *encoder = nullptr;
    }
    return result;
}

Result MUtils_JPGEncodeScanlines(MIEncHandle encoder, const MBITMAP& band) {
    if (!encoder) return kBadArgument;
    int32_t lines = band.height;
    return MIEnc_Scanlines(encoder, band.plane, band.pitch, &lines);
}

// Null is accepted because finish and the destructor of SaveRun call this without checking, and
// saves into a bitmap have no encoder.
Result MUtils_JPGEncodeDestory(MIEncHandle encoder) { return encoder ? MIEnc_Destroy(encoder) : kOk; }

// Tries the decoders registered for the format one by one until one accepts the stream. If all
// refuse, the error of the last one is returned, or kUnsupported if there was none.
Result MUtils_DecodeInit(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, MComponentHandle* decoder) {
    *decoder = nullptr;
    const uint32_t subtype = GetCodecSubType(fileFormat);
    if (subtype == 0) return kBadArgument;
    const uint32_t position = MStreamTell(stream);
    // Zeroed, because the loop takes the first 0 as the end of the list; at most ten candidates
    // are tried.
    uint32_t ids[10] = {};
    ZEL_TRY(MdUtilsFindCodecComponents(manager, kTypeDecoder | subtype, ids, std::size(ids)));
    Result result = kUnsupported;
    for (const uint32_t id : ids) {
        if (id == 0) break;
        result = ZMCM_CreateComponent(manager, id, decoder);
        if (result == kOk) {
            // The candidate before may have read from the stream, so each one starts again from
            // the position the caller had.
            MStreamSeek(stream, kFromStart, static_cast<int32_t>(position));
            result = decoderTable(*decoder).Init(*decoder, stream);
            if (result == kOk) return kOk;
            releaseDecoder(decoder);
        }
        *decoder = nullptr;
    }
    return result;
}

void releaseDecoder(MComponentHandle* decoder) {
    if (*decoder) decoderTable(*decoder).Destroy(*decoder);
    *decoder = nullptr;
}

Result MUtils_GetDataSourceImgFomat(uint32_t sourceType, const void* source, uint32_t* fileFormat) {
    if (sourceType != kImageFile && sourceType != kImageStream) return kBadArgument;
    const bool isFile = sourceType == kImageFile;
    const MStreamHandle stream = isFile ? MStreamOpenFromFileS(static_cast<const char*>(source), kOpenToRead)
                                        : static_cast<MStreamHandle>(const_cast<void*>(source));
    if (!stream) return kWriteFailed;
    const uint32_t position = MStreamTell(stream);
    MStreamSeek(stream, kFromStart, 0);
    // A separate variable, so the caller's value stays untouched when the format isn't recognised.
    uint32_t found = 0;
    const Result result = MdUtilsGetImgInfo(stream, &found, nullptr, nullptr);
    if (result == kOk) *fileFormat = found;
    // A stream opened here is closed here. The caller's own goes back to its old position, unless
    // MStreamTell gave UINT32_MAX instead of one.
    if (isFile)
        MStreamClose(stream);
    else if (position != UINT32_MAX)
        MStreamSeek(stream, kFromStart, static_cast<int32_t>(position));
    return result;
}

Result MSetDrDefProp(MIDRHandle reader) {
    const uint32_t even = 1;
    return MIDR_SetProp(reader, kReaderEvenSizes, &even, sizeof even);
}

Result CreateMIMGFormData(MMemContext context, VMMHandle vmm, ZMCMHandle manager, uint32_t sourceType,
                          const void* source, MIMG_HANDLE* image) {
    if (!source || !image) return kBadArgument;
    MIMG_HANDLE made = nullptr;
    ZEL_TRY(MIMG_CreateEx(context, vmm, manager, 0, &made));
    // Any result other than 0 is a failure. The half-made image is then destroyed, and the
    // caller's handle stays as it was.
    if (const Result result = MIMG_Init(made, sourceType, kFormatUnknown, source)) {
        MIMG_Destroy(made);
        return result;
    }
    *image = made;
    return kOk;
}
