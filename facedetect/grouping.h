#pragma once

#include "facedetect/candidates.h"

// Whether two hits show the same face: middles close to each other, sizes alike. Also a ZFSameClass.
int32_t is_equal(const void* a, const void* b, void* user);

// Hits of the current rotation that belong together leave the list, and join the groups as one candidate.
void ReduceSearchSpace(MMemContext memory, ZFSeq* candidates, ZFSeq* groups, FaceEngine* engine);
