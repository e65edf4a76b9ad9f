#pragma once

#include <memory>

#include "imaging/editor/bitmaps.h"
#include "imaging/editor/cache_file.h"
#include "imaging/editor/data_backup.h"
#include "imaging/editor/transform.h"

// The photo behind an editing handle: its source and decoder, what was done to it, and the smaller copies that reads
// are made from. Nobody but the handle uses it.

struct MBIMG_OPINFO {
    int32_t sourceWidth, sourceHeight;
    __tag_rect crop;
    int32_t rotation;
    uint32_t flip;
    int32_t destinationWidth, destinationHeight;
};

struct MBImgDO {
    MMemContext context = nullptr;
    ZMCMHandle manager = nullptr;
    VMMHandle vmm = nullptr;
    bool isBusy = false;

    // --- The source. Files and streams have a decoder, which may be released and made again.
    uint32_t sourceType = 0;
    bool isReleased = false;
    MStreamHandle stream = nullptr;
    bool ownsStream = false;
    MComponentHandle decoder = nullptr;
    const MBITMAP* bitmap = nullptr;
    MBITMAP_VMM* swappedBitmap = nullptr;  // the same one, when it has to be locked
    uint32_t colorId = 0;
    __tag_size size = {};
    int32_t bits = 0;

    // --- The reader, and what it is attached to: the source, a level, or nothing. Attaching anew costs it all that it
    // has decoded, so it stays from read to read.
    MIDRHandle reader = nullptr;
    bool readsSource = false;
    CacheLevelHandle readsLevel;
    uint32_t postProcessingUsage = 0;  // 1: keeps no conversion between reads

    MTFM transform;
    MTFM_INFO info = {};  // of the transform
    uint8_t rotationType = 0;
    uint8_t reverseType = 0;

    // --- Decoded levels, once they were switched on. The cache file goes when they are switched off or a read fails.
    struct {
        bool isOn = false;
        bool isForbidden = false;
        __tag_size screen = {};
        uint32_t screenColor = 0;
        std::unique_ptr<MCacheFile> file;
        MStreamHandle customStream = nullptr;
    } levels;

    // --- Screen-size copies, of a part of the photo and of all of it
    struct {
        bool isOn = false;
        bool use = true;
        bool update = true;
        __tag_size limit = {};
        DataBackupHandle main;
        DataBackupHandle fitIn;
    } backups;

    // --- A band of a turned photo: its neighbours come out of the same decoding.
    struct {
        bool isOn = false;
        uint32_t budget = 0;
        __tag_size zoom = {};
        __tag_rect rect = {};
        SharedBitmap pixels;
    } band;

    MOPACITYINFO opacity = {};
    MIMGProgressProc progress = nullptr;
    void* progressUser = nullptr;
    bool hasBorder = false;
    __tag_rect border = {};
    uint32_t value770 = 0;

    bool isDecoded() const { return sourceType == kImageFile || sourceType == kImageStream; }
    bool hasBackup() const { return backups.main || backups.fitIn; }
    bool isCropped() const { return info.operation.crop != __tag_rect{0, 0, size.cx, size.cy}; }
};

// The source is a path, a stream, an MBITMAP or an MBITMAP_VMM.
Result MBImgDO_Create(MMemContext context, VMMHandle vmm, ZMCMHandle manager, uint32_t sourceType, const void* source,
                      MBImgDO** image);
void BaseImg_Destroy(MBImgDO* image);

// --- Edits: 5 while the source is released or a read runs

Result BaseImg_Rotate(MBImgDO& image, int32_t degrees);
Result BaseImg_Flip(MBImgDO& image, uint32_t flip);
Result BaseImg_Crop(MBImgDO& image, const __tag_rect& rect);
Result BaseImg_Resize(MBImgDO& image, int32_t width, int32_t height);
Result BaseImg_Operation(MBImgDO& image, const __tag_rect& crop, int32_t rotation, uint32_t flip,
                         int32_t destinationWidth, int32_t destinationHeight);
// Back to an earlier state, as if nothing had been done since.
void BaseImg_Restore(MBImgDO& image, const MTFM& transform);
// Once, before any edit: a canvas around the photo.
Result BaseImg_SetBorder(MBImgDO& image, const __tag_rect& rect);
Result BaseImg_SetFillColor(MBImgDO& image, const uint8_t* color);  // answers 3
void BaseImg_SetOpacityInfo(MBImgDO& image, const MOPACITYINFO& opacity);

// --- Questions

Result BaseImg_ResizeCalcSize(MBImgDO& image, int32_t* width, int32_t* height);
void BaseImg_GetSize(const MBImgDO& image, int32_t* width, int32_t* height);
int32_t BaseImg_GetBitCnt(const MBImgDO& image);
MBIMG_OPINFO BaseImg_GetOpInfo(const MBImgDO& image);
bool BaseImg_IsFreeRotated(const MBImgDO& image);
Result BaseImg_GetPower(const MBImgDO& image, int32_t zoomWidth, int32_t zoomHeight, const __tag_rect& rect,
                        uint32_t colorId, double* cost);

// --- Reads

Result BaseImg_GetZoomData(MBImgDO& image, int32_t zoomWidth, int32_t zoomHeight, const __tag_rect& rect,
                           MBITMAP& output, bool fast);
// Gets the screen-size copies ready to be filled by the reads that follow.
Result BaseImg_PrepareGetData(MBImgDO& image, int32_t zoomWidth, int32_t zoomHeight, const __tag_rect& rect,
                              uint32_t colorId, bool fast);
// 1 where the photo has pixels, and not the canvas around it.
Result BaseImg_GetMarkData(MBImgDO& image, int32_t zoomWidth, int32_t zoomHeight, const __tag_rect& rect,
                           MBITMAP& mask);

// --- The source

Result BaseImg_ReleaseDataSource(MBImgDO& image);
Result BaseImg_SetDataSource(MBImgDO& image, uint32_t sourceType, const void* source);
// Another stream with the same photo.
Result BaseImg_SwitchStream(MBImgDO& image, MStreamHandle stream);
Result BaseImg_ClearMemory(MBImgDO& image);
void BaseImg_Update(MBImgDO& image);

// --- Copies

Result BaseImg_EnableCacheFile(MBImgDO& image, bool enable);
Result BaseImg_SetScreenSize(MBImgDO& image, __tag_size screen);
Result BaseImg_SetScreenColor(MBImgDO& image, uint32_t colorId);
void BaseImg_ForbidCacheFile(MBImgDO& image, bool forbid);
// Whether reads may make levels. 3 while the cache file is off.
Result BaseImg_SetMakesLevels(MBImgDO& image, int32_t value);
Result BaseImg_SetCustomCache(MBImgDO& image, uint32_t kind, const void* source);
// The bitmap of that size among the levels, null when there is none. Of an uncropped photo only.
SharedBitmap BaseImg_GetLevelBitmap(MBImgDO& image, int32_t width, int32_t height);
void dropCacheFile(MBImgDO& image);

void BaseImg_EnableDataBackup(MBImgDO& image, bool enable);
// The part of the rectangle that a copy of exactly this zoom has.
void BaseImg_GetCommonRect(const MBImgDO& image, MIMGCommonRect* common);
bool BaseImg_NeedsFitInBackup(const MBImgDO& image);
__tag_size BaseImg_GetFitInSize(const MBImgDO& image);

void BaseImg_EnableCache(MBImgDO& image, bool enable);
void BaseImg_SetCacheMaxMem(MBImgDO& image, uint32_t bytes);
uint32_t BaseImg_GetCacheMaxMem(const MBImgDO& image);
void dropBand(MBImgDO& image);

// Lets the reader read the source. What it had from elsewhere is gone then.
Result attachSource(MBImgDO& image);
Result attachLevel(MBImgDO& image, const CacheLevelHandle& level);
void detachReader(MBImgDO& image);
