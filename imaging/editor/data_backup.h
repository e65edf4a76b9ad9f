#pragma once

#include <array>
#include <memory>

#include "imaging/editor/services.h"

// A screen-size copy of a part of the photo, or of all of it. Reads fill it with what they decode anyway, and later
// reads are made from it. Up to eight rectangles tell what is still missing.

// A rectangle in a picture that is scaled to the zoom, and how the picture was turned since.
struct MBIMG_DBREQ {
    __tag_size zoom;
    __tag_rect rect;
    uint8_t rotationType;
};

struct DataBackup {
    ZMCMHandle manager = nullptr;
    VMMHandle vmm = nullptr;
    __tag_size zoom = {};  // of the whole photo, unturned
    __tag_rect rect = {};
    SharedBitmap pixels;  // null while only the encoded form is there
    uint32_t colorId = 0;
    bool isBorrowed = false;  // pixels of a cache level, which nobody may change
    std::array<__tag_rect, 8> invalid = {};
    VMMBlockHandle encoded = nullptr;
    uint32_t encodedBytes = 0;
    int32_t encodedTimes = 0;

    DataBackup() = default;
    ~DataBackup();
    DataBackup(const DataBackup&) = delete;
    DataBackup& operator=(const DataBackup&) = delete;

    bool isWhole() const { return rect == __tag_rect{0, 0, zoom.cx, zoom.cy}; }
};
using DataBackupHandle = std::unique_ptr<DataBackup>;

// Nothing is written yet. 3 for YUV.
Result DBUtils_CreateDataBackup(VMMHandle vmm, ZMCMHandle manager, __tag_size zoom, const __tag_rect& rect,
                                uint32_t colorId, DataBackupHandle* backup);
// All of the photo, ready at once.
Result DBUtils_CreateDataBackupFromBitmapVMM(VMMHandle vmm, ZMCMHandle manager, const SharedBitmap& bitmap,
                                             DataBackupHandle* backup);

uint32_t DB_GetPixFormat(const DataBackup& backup);
bool DB_IsCanWrite(const DataBackup& backup);
bool DB_CheckIsDataReady(const DataBackup& backup, const __tag_rect& rect);
bool isReady(const DataBackup& backup);
__tag_rect DB_GetInvalidateRect(const DataBackup& backup);
// Cuts the request's rectangle down to what is there; 2 at another zoom.
Result DB_GetDataReadyArea(const DataBackup& backup, MBIMG_DBREQ* request);
void DB_SetEncodedTimes(DataBackup& backup, int32_t count);
int32_t DB_GetEncodedTimes(const DataBackup& backup);

void DB_Invalidate(DataBackup& backup, const __tag_rect* rect);  // null: all
// Another place of the same size; DB_MoveData keeps the pixels that both places have.
Result DB_SetRegion(DataBackup& backup, const __tag_rect& rect);
Result DB_SetNewInfo(DataBackup& backup, __tag_size zoom, const __tag_rect& rect);
Result DB_MoveData(DataBackup& backup, const __tag_rect& rect);

// 2 when the backup doesn't hold all that the request needs.
Result DB_Read(DataBackup& backup, const MBIMG_DBREQ& request, MBITMAP* output, bool fast);
Result DB_Write(DataBackup& backup, const MBIMG_DBREQ& request, const MBITMAP& source);
// From a ready one into a larger one around it.
Result DBUtils_DataBak2DataBak(DataBackup& to, DataBackup& from);

enum class BackupForm { kEncoded = 1, kPixels = 2 };
Result DB_Convert(DataBackup& backup, BackupForm form);

// Whether a read at a zoom of the unturned photo can be made from the backup. Fast reads take any scale; others want
// the pixels nearly as they are, turned ones a little less so.
bool DBUtils_CheckDataBackupValid(const DataBackup& backup, __tag_size image, __tag_size zoom, const __tag_rect& rect,
                                  bool exchanged, bool fast);

// What a request makes of a backup that was prepared for another one.
struct BackupCheck {
    bool valid = false;      // it serves
    bool rebuild = false;    // it doesn't fit
    bool covers = false;     // the request contains it
    bool newSize = false;    // same size, other zoom
    bool newRegion = false;  // same size, elsewhere
    bool moved = false;      // same, and the two overlap
};
BackupCheck DBUtils_CheckDataBackup(const DataBackup& backup, __tag_size image, __tag_size zoom, const __tag_rect& rect,
                                    bool exchanged, bool fast, bool ready);
