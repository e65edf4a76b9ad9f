/*
 * Runs a single effect over a whole picture and returns the outcome as a new picture, reporting
 * failures as gtest expectations instead of a return value. The work goes through MIPProcess, or
 * on request straight to MIPEffectProcess_C_Slow with the handle's first stage and one band that
 * covers the picture.
 */
#pragma once

#include <gtest/gtest.h>

#include "imagelib/effects/test_effects.h"

// What one effect makes of a whole picture.
inline PaddedBitmap changedBy(const SampleRecord& record, const PaddedBitmap& source, bool plainly = false) {
    const MBITMAP& bitmap = source.bitmap;
    MIPHandle handle = nullptr;
    PaddedBitmap result(bitmap.colorId, bitmap.width, bitmap.height, 99);
    effects::handlesMade = 1000;
    EXPECT_EQ(create(record, bitmap.colorId, {bitmap.width, bitmap.height}, &handle), kOk);
    // Without a handle the caller still gets a picture of the right size and format.
    if (!handle) return result;
    const MIPPlanes to = planesAt(result, 0, 0), from = planesAt(source, 0, 0);
    if (plainly) {
        effects::Stage& stage = handle->first.stage;
        effects::Band band;
        band.area = band.call = {0, 0, bitmap.width, bitmap.height};
        effects::Surface(stage.layout, to, 0, 0).getRows(stage.layout, bitmap.height, band.to);
        effects::Surface(stage.layout, from, 0, 0).getRows(stage.layout, bitmap.height, band.from);
        EXPECT_EQ(effects::MIPEffectProcess_C_Slow(stage, band), kOk);
    } else {
        EXPECT_EQ(MIPProcess(handle, &to, &from, nullptr), kOk);
    }
    MIPDestroy(handle);
    return result;
}
