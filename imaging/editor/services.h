#pragma once

#include <memory>
#include <span>
#include <vector>

#include "imagelib/codec/encode.h"
#include "imagelib/codec/reader.h"
#include "imagelib/components/virtual_memory.h"
#include "imaging/editor/mimg.h"

// Small things that the whole editor shares.

// --- A stack of records of any size, copied in and out. Pop and peek answer 5 when it is empty.

struct MSTACK {
    std::vector<std::vector<uint8_t>> items;
};
Result MStack_Push(MSTACK& stack, const void* item, uint32_t size);
Result MStack_Pop(MSTACK& stack, void* item, uint32_t size);  // 2 for another size than the item's
Result MStack_GetTopItem(const MSTACK& stack, const void** item, uint32_t* size);

// --- Progress. The last percentage lies in the component manager's store, so nested work reports as one.

Result MProgressInit(ZMCMHandle manager);
// Only what differs from the last report reaches the callback. kStopped when that wants to stop.
Result MProgressNotify(ZMCMHandle manager, MIMGProgressProc progress, int32_t percent, void* user);
Result MProgressUninit(ZMCMHandle manager, MIMGProgressProc progress, void* user);
// How much work there is, and how much of it is done; each may be null.
Result MProgressPerfDataSet(ZMCMHandle manager, const double* total, const double* done);
Result MProgressPerfDataGet(ZMCMHandle manager, double* total, double* done);

// --- Bitmaps whose pixels can be swapped out. Planes are there only between lock and unlock. Locks aren't counted.

struct MBITMAP_VMM : MBITMAP {
    VMMHandle vmm;  // null: an ordinary bitmap, for which locks do nothing
    VMMBlockHandle block;
};
Result MdBitmapVMM_Init(MBITMAP_VMM* bitmap, VMMHandle vmm, uint32_t colorId, int32_t width, int32_t height);
Result MdBitmapVMM_InitFromMemory(MBITMAP_VMM* bitmap, VMMHandle vmm, VMMBlockHandle block, uint32_t colorId,
                                  int32_t width, int32_t height, const int32_t pitch[3]);
Result MdBitmapVMM_Alloc(MBITMAP_VMM* bitmap, uint32_t priority);
Result MdBitmapVMM_Lock(MBITMAP_VMM* bitmap);
Result MdBitmapVMM_Lock2(MBITMAP_VMM* bitmap);  // to overwrite all of it
Result MdBitmapVMM_Unlock(MBITMAP_VMM* bitmap, uint32_t modified);
Result MdBitmapVMM_Free(MBITMAP_VMM* bitmap);
// Bitmaps of equal size.
Result MVMM_Bitmap2Bitmap(ZMCMHandle manager, MBITMAP_VMM* destination, MBITMAP_VMM* source);

// Pixels that several may hold on to.
using SharedBitmap = std::shared_ptr<MBITMAP_VMM>;
Result makeSharedBitmap(VMMHandle vmm, uint32_t colorId, int32_t width, int32_t height, uint32_t priority,
                        SharedBitmap* bitmap);

class BitmapLock {
public:
    explicit BitmapLock(MBITMAP_VMM* bitmap) : result(bitmap ? MdBitmapVMM_Lock(bitmap) : kOk), m_bitmap(bitmap) {}
    ~BitmapLock() {
        if (m_bitmap) MdBitmapVMM_Unlock(m_bitmap, modified);
    }
    BitmapLock(const BitmapLock&) = delete;
    BitmapLock& operator=(const BitmapLock&) = delete;

    const uint32_t result;
    bool modified = false;

private:
    MBITMAP_VMM* m_bitmap;
};

// A copy of the whole stream in a block that stays locked, and a stream over it. Both become the caller's.
Result MUtils_ConvertStream2VMMStream(VMMHandle vmm, MStreamHandle stream, VMMBlockHandle* block, MStreamHandle* copy);

// --- Codecs

Result MUtils_JPGEncodeCreate(ZMCMHandle manager, MIEncHandle* encoder, MStreamHandle stream, uint32_t fileFormat,
                              int32_t width, int32_t height, uint32_t colorId, uint32_t quality, uint32_t bandColor);
Result MUtils_JPGEncodeScanlines(MIEncHandle encoder, const MBITMAP& band);
// Completes the file; a failure to write it is the answer.
Result MUtils_JPGEncodeDestory(MIEncHandle encoder);

// An open decoder of the format, reading the stream from where it stands. Release it with releaseDecoder.
Result MUtils_DecodeInit(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, MComponentHandle* decoder);
void releaseDecoder(MComponentHandle* decoder);
// Of a path or a stream, by its header.
Result MUtils_GetDataSourceImgFomat(uint32_t sourceType, const void* source, uint32_t* fileFormat);
// The reader's usual setting.
Result MSetDrDefProp(MIDRHandle reader);

// --- An editing handle over a source, in one call

Result CreateMIMGFormData(MMemContext context, VMMHandle vmm, ZMCMHandle manager, uint32_t sourceType,
                          const void* source, MIMG_HANDLE* image);
inline Result MIMGCheckError(uint32_t code) { return code; }
