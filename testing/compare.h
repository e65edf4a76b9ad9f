#pragma once

#include <gtest/gtest.h>

#include <vector>

#include "imagelib/pixels/mbitmap.h"
#include "testing/picture.h"

// Compares pictures by their samples.

// A picture as the rest of the engine takes it: grey, RGB or RGBA, in place.
MBITMAP bitmapOf(Picture& picture);

// The samples of any bitmap. Packed RGB of any depth becomes one picture of 8-bit samples in the order R, G, B, A;
// planar ones become a picture for each plane. Bytes that carry nothing are left out.
std::vector<Picture> samplesOf(const MBITMAP& bitmap);

struct Difference {
    double mean = 0;  // of the absolute differences
    double bias = 0;  // of the signed ones: how much brighter the second picture is
    int largest = 0;
    double psnr = 0;  // in dB; infinite for equal pictures
};

// Pictures of equal size and format.
Difference difference(const std::vector<Picture>& expected, const std::vector<Picture>& actual);
Difference difference(const MBITMAP& expected, const MBITMAP& actual);

struct Limits {
    double mean = 255;
    int largest = 255;
    double psnr = 0;
};

// For EXPECT_TRUE. A failure tells the figures and writes both pictures and their difference as PNG, for a person to
// look at.
testing::AssertionResult areClose(const std::vector<Picture>& expected, const std::vector<Picture>& actual,
                                  Limits limits);
testing::AssertionResult areClose(const MBITMAP& expected, const MBITMAP& actual, Limits limits);
testing::AssertionResult areEqual(const std::vector<Picture>& expected, const std::vector<Picture>& actual);
testing::AssertionResult areEqual(const MBITMAP& expected, const MBITMAP& actual);
