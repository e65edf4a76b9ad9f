#pragma once

// The nine ways in which a head can be turned. Loading, searching and releasing walk this list.

#include "facedetect/table.h"

extern "C" __attribute__((visibility("hidden"))) const uint32_t zfFaceModelTable[], zfFaceModelTableyaw60[],
    zfFaceModelTableyawn60[], zfFaceModelTable_YAW_90_smallface[], zfFaceModelTable_YAW_90_Mirror_smallface[],
    zfFaceModelTableRoll30[], zfFaceModelTableRolln30[], zfFaceModelTable_YAW_Roll_30[],
    zfFaceModelTable_YAW_Roll_30_Mirror[], zfFaceSparseModelTable[], zfFaceSparseModelTableyaw60[],
    zfFaceSparseModelTableyawn60[], zfFaceModelTable_sparse_YAW_90_smallface[],
    zfFaceModelTable_sparse_YAW_90_Mirror_smallface[], zfFaceSparseModelTableRoll30[], zfFaceSparseModelTableRolln30[],
    zfFaceModelTable_YAW_Roll_30_sparse[], zfFaceModelTable_YAW_Roll_30_Mirror_sparse[];

namespace facedetect {

inline constexpr int kRotations = 4;
inline constexpr int kCandidateLists = 5;

enum class Tilt { kUpright, kLeft, kRight };

struct View {
    const uint32_t *fullTable, *sparseTable;
    int base;                    // the view that this one mirrors, or -1
    int droppedStages;           // of the sparse table
    int steppedList, wholeList;  // where the two kinds of search put their hits
    Tilt tilt;
};

inline constexpr int kFrontal = 0;
inline constexpr View kViews[] = {
    {zfFaceModelTable, zfFaceSparseModelTable, -1, 4, 0, 0, Tilt::kUpright},
    {zfFaceModelTableyaw60, zfFaceSparseModelTableyaw60, -1, 2, 1, 1, Tilt::kUpright},
    {zfFaceModelTableyawn60, zfFaceSparseModelTableyawn60, 1, 2, 2, 2, Tilt::kUpright},
    {zfFaceModelTableRoll30, zfFaceSparseModelTableRoll30, -1, 0, 3, 3, Tilt::kLeft},
    {zfFaceModelTableRolln30, zfFaceSparseModelTableRolln30, 3, 0, 4, 4, Tilt::kRight},
    {zfFaceModelTable_YAW_90_smallface, zfFaceModelTable_sparse_YAW_90_smallface, -1, 0, 0, 1, Tilt::kUpright},
    {zfFaceModelTable_YAW_90_Mirror_smallface, zfFaceModelTable_sparse_YAW_90_Mirror_smallface, 5, 0, 0, 2,
     Tilt::kUpright},
    {zfFaceModelTable_YAW_Roll_30, zfFaceModelTable_YAW_Roll_30_sparse, -1, 0, 3, 3, Tilt::kLeft},
    {zfFaceModelTable_YAW_Roll_30_Mirror, zfFaceModelTable_YAW_Roll_30_Mirror_sparse, 7, 0, 4, 4, Tilt::kRight},
};
inline constexpr int kViewCount = sizeof kViews / sizeof *kViews;

// What the caller is told, by rotation and tilt. 0: unknown.
inline constexpr int32_t kOrientations[kRotations][3] = {{1, 5, 12}, {2, 7, 6}, {3, 11, 10}, {4, 9, 8}};

// A candidate's view: the frontal one has a code of its own once it is grouped or verified.
constexpr int32_t codeOfHit(int rotation, int view) { return rotation * 16 + view; }
constexpr int32_t codeOfFace(int rotation, int view) { return rotation * 16 + (view == kFrontal ? -1 : view); }
constexpr int rotationOfCode(int32_t code) { return (code + 1) / 16; }
constexpr int viewOfCode(int32_t code) { return code % 16 == 15 ? kFrontal : code % 16; }
constexpr bool isOfRotation(int32_t code, int rotation) {
    return code >= codeOfFace(rotation, kFrontal) && code <= codeOfHit(rotation, kViewCount - 1);
}

}  // namespace facedetect
