#pragma once

// Finds the faces in a photo, in steps: ZFD_InitialFaceEngine once, then for each photo ZFD_StillImageFaceDetection
// while it answers kFaceCallAgain, at last ZFD_UninitialFaceEngine.
//
// All memory comes from the manager that the caller passes, the same to every call of an engine; null is the default
// heap. An engine belongs to one thread at a time. Engines don't know of each other.

#include "platform/types.h"

inline constexpr int32_t kFaceDone = 0;  // also: finished
inline constexpr int32_t kFaceNoModel = 1;
inline constexpr int32_t kFaceBadArgument = 2;
inline constexpr int32_t kFaceNoMemory = 4;  // also: no engine
inline constexpr int32_t kFaceCallAgain = 8;

// Planes of luminance and chroma, by width x height of a chroma plane.
inline constexpr uint32_t kFaceYuyv = 1281;    // packed: Y0 U Y1 V
inline constexpr uint32_t kFaceYuv420 = 1537;  // three planes; both chroma planes have the second one's pitch
inline constexpr uint32_t kFaceYuv420PairsUV = 2049;
inline constexpr uint32_t kFaceYuv420PairsVU = 2050;
inline constexpr uint32_t kFaceYuv422PairsUV = 2051;  // half width, full height

// Which quarter turns are searched: 1 is upright, 2 the photo turned counter-clockwise, 3 clockwise, 4 upside down.
// The first face decides for the rest of the photo.
enum ZFDOrientPriority : int32_t {
    kFacesUpright = 1,
    kFacesUprightOrSideways = 2,
    kFacesOnlyUpright = 3,
    kFacesOnlyCounterClockwise = 4,
    kFacesOnlyClockwise = 5,
    kFacesOnlyUpsideDown = 6,
    kFacesAnyTurn = 8,
};

enum ZFDOutPriority : int32_t { kSurestFacesFirst = 0, kCentralFacesFirst = 1, kLargestFacesFirst = 2 };

struct ZFD_IMAGE {
    uint32_t format;
    int32_t width, height;
    uint8_t* plane[4];
    int32_t pitch[4];
};

// Room for the maximum number of faces in both arrays. Rectangles are in pixels of the photo, and can reach beyond it.
// Orientations: 1 to 4 for the quarter turns above, 5 to 12 for faces tilted by 30 degrees.
struct ZFD_FACERES {
    __tag_rect* rects;
    int32_t count;
    int32_t* orients;
};

struct ZFD_VERSION {
    int32_t major, minor, build, revision;
    const char *version, *date, *notice;
};

using ZFD_HANDLE = struct FaceEngineHandle*;
using ZFDProgressCallback = void (*)(const ZFD_FACERES* faces, void* user);

// Faces down to 1/scale of the photo's longer side are found.
int32_t ZFD_InitialFaceEngine(MMemContext memory, ZFD_HANDLE* handle, int32_t orientPriority, int32_t scale,
                              int32_t maxFaces);
// Makes the image's width and height even. A photo beyond 7 : 1 is finished at once, and the result stays as it was.
// The callback hears of each new face; it gets all faces so far.
int32_t ZFD_StillImageFaceDetection(MMemContext memory, ZFD_HANDLE handle, ZFD_IMAGE* image, ZFD_FACERES* result,
                                    ZFDProgressCallback progress, void* user);
int32_t ZFD_UninitialFaceEngine(MMemContext memory, ZFD_HANDLE handle);
// Anything else than the three priorities is the first one.
int32_t ZFD_SetFaceOutPriority(ZFD_HANDLE handle, int32_t priority);
int32_t ZFD_TuneRectangleStability(ZFD_HANDLE handle);

// The layer below. `result` belongs to the engine: the first function allocates its arrays, the last one frees them.
// Only ZFD_StillImageFaceDetection starts a photo; the one here goes on with it.
int32_t ZMGVRTFD_InitialFaceEngine(MMemContext memory, const ZFD_IMAGE* image, ZFD_FACERES* result, ZFD_HANDLE* handle,
                                   int32_t orientPriority, int32_t scale, int32_t maxFaces);
int32_t ZMGVRTFD_StillImageFaceDetection(MMemContext memory, ZFD_HANDLE handle, const ZFD_IMAGE* image,
                                         ZFD_FACERES* result, ZFDProgressCallback progress, void* user);
int32_t ZMGVRTFD_UninitialFaceEngine(MMemContext memory, ZFD_HANDLE* handle, ZFD_FACERES* result);
int32_t ZMGVRTFD_SetFaceOutPriority(ZFD_HANDLE handle, int32_t priority);
// Less than 1: as many as the engine can find.
int32_t ZMGVRTFD_SetFaceOutNumber(ZFD_HANDLE handle, int32_t number);
int32_t ZMGVRTFD_SetTrackingFrameNumber(ZFD_HANDLE handle, int32_t number);

const ZFD_VERSION* Zelvora_Face_Detection_GetVersion();
