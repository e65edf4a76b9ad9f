/*
 * Copies three plane pointers and pitches into the structure effects take; the pixels themselves
 * stay shared.
 */
#pragma once

#include <algorithm>

#include "imagelib/effects/mip.h"
#include "imagelib/pixels/planes.h"

// Planes as effects take them.
inline MIPPlanes effectPlanes(const Planes& planes) {
    MIPPlanes result;
    std::copy_n(planes.plane, 3, result.plane);
    std::copy_n(planes.pitch, 3, result.pitch);
    return result;
}
