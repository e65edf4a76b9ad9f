#pragma once

#include "imagelib/components/component.h"
#include "imagelib/components/virtual_memory.h"
#include "imagelib/pixels/mbitmap.h"
#include "imagelib/pixels/sampling.h"
#include "imaging/editor/views.h"

// The image editor: one photo behind a handle. It reads any rectangle of the edited photo at any zoom in any colour id,
// and saves the outcome. Edits are geometry only; the source is never touched.
//
//   MIMG_CreateEx, MIMG_Init, then MIMG_GetZoomData for a rectangle at once,
//   or MIMG_GetZoomDataStart and MIMG_GetZoomDataDoStep until it answers kFinished, and at last MIMG_Destroy.
//
// Every function answers a result code, 2 for a null handle. A zoom is the size that the WHOLE edited photo has; the
// rectangle lies in it, and the bitmap is as large as the rectangle. Streams, bitmaps and mask handles stay the
// caller's and must outlive their use.
//
// A handle belongs to one thread at a time, and so do all handles of one component manager.

using MIMG_HANDLE = struct MIMGSession*;

// Kinds of sources, and of destinations: a path in UTF-8, a stream, an MBITMAP.
inline constexpr uint32_t kImageFile = 1;
inline constexpr uint32_t kImageStream = 2;
inline constexpr uint32_t kImageBitmap = 3;
inline constexpr uint32_t kImageSwappedBitmap = 0x10000003;  // an MBITMAP_VMM, as a source only

inline constexpr Result kStopped = 6;             // the progress function asked for it
inline constexpr Result kAreaTooLarge = 0x80005;  // a conversion beyond 16384 pixels

// 0 to 100 percent; a non-zero answer stops the work.
using MIMGProgressProc = int32_t (*)(int32_t percent, void* user);
// Event 1: the edited photo looks different now.
using MIMGListenerProc = uint32_t (*)(uint32_t event, uint32_t argument, void* user);

// What MIMG_SetUserData and MIMG_GetUserData reach. Four bytes each, unless a line says otherwise.
enum MIMGUserData : uint32_t {
    kUserDecoder = 1,      // get: the photo's MComponentHandle
    kUserCacheFile = 2,    // on or off
    kUserLevelSteps = 3,   // get: a level's __tag_size goes in, the steps to make it come out
    kUserMakesLevels = 5,  // 0 keeps reads from making new levels
    kUserNothing = 16,     // set: accepted and ignored
    kUserLowThreshold = 17,
    kUserHighThreshold = 18,
    kUserStream = 19,      // set: an MStreamHandle in place of the source's
    kUserIsIdle = 20,      // get: neither attaching a source nor starting a save
    kUserMarks = 21,       // get: 20 bytes, left as they are
    kUserReserved = 22,    // get: no photo knows it
    kUserPhotoValue = 23,  // set: only kept, as are the next two
    kUserJoinableStrips = 24,
    kUserWholeHeight = 25,
};

// Which part of a rectangle the screen-size copies can deliver.
struct MIMGCommonRect {
    int32_t zoomWidth, zoomHeight;
    __tag_rect rect;   // in: wanted; out: there, or all zero
    uint32_t colorId;  // out: of the copy
    uint32_t reserved;
};

struct MIMGIndexRecord;  // the plan of an index that a JPEG decoder is still to build

extern "C" {

// --- Life of a handle

// Advanced editing needs a processor that doesn't exist: with it MIMG_Init answers 3. So callers use the second one
// with the flag 0. Without a memory manager MIMG_Init makes one.
Result MIMG_Create(MMemContext context, ZMCMHandle manager, MIMG_HANDLE* image);
Result MIMG_CreateEx(MMemContext context, VMMHandle vmm, ZMCMHandle manager, uint32_t advancedEditing,
                     MIMG_HANDLE* image);
Result MIMG_Destroy(MIMG_HANDLE image);

// Attaches a source in place of the old one, without edits. File format 0 reads the header. Files and streams other
// than JPEG are accepted, but all later calls answer 2: decode them elsewhere and attach the bitmap.
Result MIMG_Init(MIMG_HANDLE image, uint32_t sourceType, uint32_t fileFormat, const void* source);
// Back to the photo without edits.
Result MIMG_Reset(MIMG_HANDLE image);
Result MIMG_GetSize(MIMG_HANDLE image, int32_t* width, int32_t* height);

Result MIMG_EnableAdvancedEditing(MIMG_HANDLE image, uint32_t enable);
Result MIMG_SetVirtualMemoryMgr(MIMG_HANDLE image, VMMHandle vmm);
Result MIMG_GetVirtualMemoryMgr(MIMG_HANDLE image, VMMHandle* vmm);
Result MIMG_SetMaxMem(MIMG_HANDLE image, uint32_t bytes);
Result MIMG_GetMemoryContext(MIMG_HANDLE image, MMemContext* context);
Result MIMG_GetZMCM(MIMG_HANDLE image, ZMCMHandle* manager);
Result MIMG_GetProcessor(MIMG_HANDLE image, void** processor);

// --- Reading

Result MIMG_GetZoomData(MIMG_HANDLE image, int32_t zoomWidth, int32_t zoomHeight, const __tag_rect* rect,
                        MBITMAP* output);
// From the screen-size copies where they can serve, however coarse they are.
Result MIMG_GetZoomDataFast(MIMG_HANDLE image, int32_t zoomWidth, int32_t zoomHeight, const __tag_rect* rect,
                            MBITMAP* output);
// The flags: may the screen-size copies be used, and may they be updated, by this read.
Result MIMG_GetZoomDataEx(MIMG_HANDLE image, int32_t zoomWidth, int32_t zoomHeight, const __tag_rect* rect,
                          MBITMAP* output, uint32_t useBackup, uint32_t updateBackup);
// The photo alone: no mask, no opacity.
Result MIMG_GetPlainData(MIMG_HANDLE image, int32_t zoomWidth, int32_t zoomHeight, const __tag_rect* rect,
                         MBITMAP* output);

// In steps. The start only plans; the step count may be null. A step answers 0 while steps remain, then kFinished, also
// on further calls; 5 when nothing was started or another read came in between. A step that failed can be repeated.
// Rectangle and bitmap record are copied, the pixels must stay. The first step may take long: it can decode the photo.
Result MIMG_GetZoomDataStart(MIMG_HANDLE image, int32_t zoomWidth, int32_t zoomHeight, const __tag_rect* rect,
                             MBITMAP* output, uint32_t useBackup, uint32_t updateBackup, int32_t* steps);
Result MIMG_GetZoomDataDoStep(MIMG_HANDLE image);

Result MIMG_PrepareGetZoomData(MIMG_HANDLE image, int32_t zoomWidth, int32_t zoomHeight, const __tag_rect* rect,
                               uint32_t colorId);
Result MIMG_PrepareGetZoomDataEx(MIMG_HANDLE image, int32_t zoomWidth, int32_t zoomHeight, const __tag_rect* rect,
                                 uint32_t colorId, uint32_t fast);

// --- Smaller copies: the cache file of decoded levels, and screen-size data backups

Result MIMG_EnableCacheFile(MIMG_HANDLE image, uint32_t enable);
Result MIMG_ForbidCacheFile(MIMG_HANDLE image, uint32_t forbid);
Result MIMG_SetScreenSize(MIMG_HANDLE image, int32_t width, int32_t height);
Result MIMG_SetScreenPixFormat(MIMG_HANDLE image, uint32_t colorId);
Result MIMG_SetCacheFilePixFormat(MIMG_HANDLE image, uint32_t colorId);
// A ready-made smaller copy of the photo.
Result MIMG_SetCustomCache(MIMG_HANDLE image, uint32_t sourceType, uint32_t value, const void* source);

Result MIMG_EnableDataBackup(MIMG_HANDLE image, uint32_t enable);
Result MIMG_SetDataBackupSize(MIMG_HANDLE image, int32_t width, int32_t height);
// 1 while data backup is off.
Result MIMG_SetUseDataBackup(MIMG_HANDLE image, uint32_t use, uint32_t update);
Result MIMG_GetDataBackupComRect(MIMG_HANDLE image, MIMGCommonRect* common);
// The copy of the whole photo that fast reads are made from.
Result MIMG_FitInDataBackupIsNeedPrepare(MIMG_HANDLE image, uint32_t* needed);
Result MIMG_FitInDataBackupPrepare(MIMG_HANDLE image, int32_t width, int32_t height, uint32_t colorId);
Result MIMG_GetFitInDataBackupSize(MIMG_HANDLE image, int32_t* width, int32_t* height);

// --- Saving, in steps of 16 lines. Format 0 goes by the file's name. An old file stays until the new one is complete.

Result MIMG_SaveStart(MIMG_HANDLE image, uint32_t destinationType, uint32_t fileFormat, const void* destination,
                      uint32_t quality, int32_t* steps);
// 0 for each of the steps, then kFinished.
Result MIMG_SaveDoStep(MIMG_HANDLE image);
// Also the way out after a failure. `complete` is an output: 1 when the whole photo was saved. Without it the call
// answers 2 and ends nothing.
Result MIMG_SaveEnd(MIMG_HANDLE image, uint32_t* complete);
Result MIMG_Save(MIMG_HANDLE image, uint32_t destinationType, uint32_t fileFormat, const void* destination,
                 uint32_t quality);
uint32_t MIMG_GetSaveStepsEstimated(MIMG_HANDLE image, int32_t height);
Result MIMG_SetSaveTypeDefault(MIMG_HANDLE image, uint32_t value);
// Whether a JPEG can be saved by moving its blocks alone. That takes a processor, so the answer is always no.
Result MIMG_IsCanSaveTransform(MIMG_HANDLE image, uint32_t destinationType, uint32_t fileFormat, uint32_t quality,
                               const void* destination, void* crop, uint32_t create, int32_t* steps, uint32_t* can);
Result MIMG_GetSaveTransfrom(MIMG_HANDLE image, uint32_t destinationType, uint32_t fileFormat, uint32_t quality,
                             const void* destination, uint32_t* can, void* crop);
// An index makes turned reads of a large JPEG fast. No record and 0 steps when none is needed.
Result MIMG_IsNeedCreateIndex(MIMG_HANDLE image, int32_t* steps, MIMGIndexRecord** record);
Result MIMG_CreateIndexDoStep(MIMG_HANDLE image, MIMGIndexRecord* record);
void MIMG_DestoryCreateIndex(MIMGIndexRecord* record);

// --- Edits. 5 while a save runs or the source is released. Each one but MIMG_Operation can be taken back. Pages draw
// photos as they are, and call none of these.

Result MIMG_Crop(MIMG_HANDLE image, const __tag_rect* rect);  // in pixels of the edited photo
Result MIMG_Rotate(MIMG_HANDLE image, int32_t degrees);       // clockwise
Result MIMG_Flip(MIMG_HANDLE image, uint32_t flip);           // left to right, or top to bottom
Result MIMG_Resize(MIMG_HANDLE image, int32_t width, int32_t height);
Result MIMG_ResizeCalcSize(MIMG_HANDLE image, int32_t* width, int32_t* height);
// All at once, the rectangle in pixels of the source. A destination of 0 x 0 is the rectangle's size.
Result MIMG_Operation(MIMG_HANDLE image, const __tag_rect* crop, int32_t rotation, uint32_t flip,
                      int32_t destinationWidth, int32_t destinationHeight);
Result MIMG_RemoveLastOperation(MIMG_HANDLE image, uint32_t value);
Result MIMG_GetOpInfo(MIMG_HANDLE image, int32_t* sourceWidth, int32_t* sourceHeight, __tag_rect* crop,
                      int32_t* rotation, uint32_t* flip);
Result MIMG_IsModified(MIMG_HANDLE image, uint32_t* modified);
// Whether more was done than to apply this orientation.
Result MIMG_IsModified_ForExifOrien(MIMG_HANDLE image, int32_t rotation, uint32_t flip, uint32_t* modified);
Result MIMG_IsFreeRotated(MIMG_HANDLE image, uint32_t* rotated);
// What a read would cost, in units of its own.
Result MIMG_GetPower(MIMG_HANDLE image, int32_t zoomWidth, int32_t zoomHeight, const __tag_rect* rect, uint32_t colorId,
                     double* cost);

// --- Masks, opacity and colour

// Another handle of the same size, which follows all edits and must outlive this one. Reads draw the photo where the
// mask is dark, and leave the bitmap as it is where it is bright; a mode other than 0 exchanges the two.
Result MIMG_SetMask(MIMG_HANDLE image, MIMG_HANDLE mask);
Result MIMG_SetMaskEx(MIMG_HANDLE image, MIMG_HANDLE mask, uint32_t mode);
Result MIMG_GetMask(MIMG_HANDLE image, MIMG_HANDLE* mask, uint32_t* mode);
// Marks where the mask shows the photo: bit 0 of each byte of an 8-bit bitmap. Without a mask: where there is a photo.
Result MIMG_GetMarkData(MIMG_HANDLE image, int32_t zoomWidth, int32_t zoomHeight, const __tag_rect* rect,
                        MBITMAP* mark);
Result MIMG_MergeWithAlpha(const MBITMAP* image, MBITMAP* destination, const MBITMAP* mask, uint32_t invert);
Result MIMG_SetOpacity(MIMG_HANDLE image, int32_t percent);
Result MIMG_GetOpacity(MIMG_HANDLE image, int32_t* percent);
// Colours are four bytes: red, green, blue, alpha.
Result MIMG_SetFillColor(MIMG_HANDLE image, const uint8_t* color);
Result MIMG_SetFillColorEx(MIMG_HANDLE image, const uint8_t* color, uint32_t fileFormat);
Result MIMG_GetFillColor(MIMG_HANDLE image, uint8_t* color);
// Once: a canvas around the photo.
Result MIMG_SetBorder(MIMG_HANDLE image, const __tag_rect* rect);
Result MIMG_IsHasAlpha(MIMG_HANDLE image, uint32_t* alpha);
Result MIMG_IsGray(MIMG_HANDLE image, uint32_t* gray);

// --- The source, and what belongs to it

Result MIMG_GetDataSource(MIMG_HANDLE image, uint32_t* sourceType, uint32_t* fileFormat, const void** source);
Result MIMG_GetSourceFormat(MIMG_HANDLE image, uint32_t* colorId);
// Lets go of the file for a while; edits stay.
Result MIMG_ReleaseDataSource(MIMG_HANDLE image, uint32_t value);
// Only after a release, and only a picture of the same size.
Result MIMG_SetDataSource(MIMG_HANDLE image, uint32_t sourceType, uint32_t fileFormat, const void* source);
// The EXIF block of saved JPEG files.
Result MIMG_SetExifData(MIMG_HANDLE image, const void* bytes, uint32_t size);
Result MIMG_GetExifData(MIMG_HANDLE image, const void** bytes, uint32_t* size);

// --- Settings

Result MIMG_RegisterListener(MIMG_HANDLE image, MIMGListenerProc listener, void* user);
Result MIMG_SetProgressFunc(MIMG_HANDLE image, MIMGProgressProc progress, void* user);
// Turned reads in bands keep their neighbours.
Result MIMG_EnableCache(MIMG_HANDLE image, uint32_t enable);
Result MIMG_IsEnableCache(MIMG_HANDLE image, uint32_t* enabled);
Result MIMG_SetMaxCacheMem(MIMG_HANDLE image, uint32_t bytes);
Result MIMG_GetMaxCacheMem(MIMG_HANDLE image, uint32_t* bytes);
Result MIMG_SetPPUsage(MIMG_HANDLE image, uint32_t usage);
// 3, or 2 to refuse reads into YUV.
Result MIMG_SetProcessMode(MIMG_HANDLE image, uint32_t mode);
Result MIMG_GetProcessMode(MIMG_HANDLE image, uint32_t* mode);
// The id is one of MIMGUserData.
Result MIMG_SetUserData(MIMG_HANDLE image, uint32_t id, const void* data, uint32_t size);
Result MIMG_GetUserData(MIMG_HANDLE image, uint32_t id, void* data, uint32_t size);
Result MIMG_GetDOFormat(MIMG_HANDLE image, uint32_t* kind);
Result MIMG_GetBaseDOFormat(MIMG_HANDLE image, uint32_t* kind);
// Drops all copies, since the source has changed.
Result MIMG_Update(MIMG_HANDLE image, uint32_t value);
// Drops what the next read can make again.
Result MIMG_ClearMemory(MIMG_HANDLE image, uint32_t value);

// --- What would need the processor

Result MIMG_SetMarkState(MIMG_HANDLE image, uint32_t enable);
Result MIMG_GetMarkedStateData(MIMG_HANDLE image, int32_t zoomWidth, int32_t zoomHeight, const __tag_rect* rect,
                               MBITMAP* output);
Result MIMG_GetMarkedStateDataFast(MIMG_HANDLE image, int32_t zoomWidth, int32_t zoomHeight, const __tag_rect* rect,
                                   MBITMAP* output);
Result MIMG_GetMarkedStateDataEx(MIMG_HANDLE image, int32_t zoomWidth, int32_t zoomHeight, const __tag_rect* rect,
                                 MBITMAP* output, uint32_t fast);
Result MIMG_ActivateDB(MIMG_HANDLE image, uint32_t value);
Result MIMG_DB2MemJPEG(MIMG_HANDLE image);
Result MIMG_SetMaxActivateDB(MIMG_HANDLE image, uint32_t value);
Result MIMG_UpdateDB(MIMG_HANDLE image);

// --- For all who keep pixels

// Both bitmaps lie in one plane, at their rectangles, and one of them inside the other. What they have in common goes
// into the destination, in its colour id. Planar bitmaps have each chroma sample that their rectangle touches.
Result MUtilsBitmap2Bitmap(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination,
                           const __tag_rect* sourcePlace, const __tag_rect* destinationPlace);
// The largest size of the same proportions inside the box; smaller pictures keep theirs.
void MGetFitInSize(int32_t width, int32_t height, int32_t boxWidth, int32_t boxHeight, int32_t* fitWidth,
                   int32_t* fitHeight);

}  // extern "C"
