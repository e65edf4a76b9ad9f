#pragma once

// Photos on disk for tests of pages and books. They are written and read with our own codecs, so on every processor.

#include <gtest/gtest.h>

#include <array>
#include <string>

#include "imagelib/bitmap/owned.h"
#include "imagelib/components/manager.h"
#include "imagelib/pixels/color_id.h"
#include "testing/compare.h"
#include "testing/folder.h"

using Rgb = std::array<uint8_t, 3>;
inline constexpr Rgb kRed{220, 30, 30}, kGreen{30, 180, 30}, kBlue{30, 30, 220}, kYellow{230, 220, 40};
inline constexpr Rgb kWhite{255, 255, 255}, kGrey{128, 128, 128};

// Top left, top right, bottom left, bottom right.
inline Picture quartersPicture(int width, int height, std::array<Rgb, 4> colors = {kRed, kGreen, kBlue, kYellow}) {
    Picture picture(width, height);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            std::ranges::copy(colors[2 * (2 * y >= height) + (2 * x >= width)], picture.at(x, y));
    return picture;
}

inline Picture plainPicture(int width, int height, Rgb color) {
    return quartersPicture(width, height, {color, color, color, color});
}

inline testing::AssertionResult hasColor(const Picture& picture, int x, int y, Rgb color, int levels = 4) {
    if (x >= picture.width || y >= picture.height) return testing::AssertionFailure() << "outside the picture";
    const uint8_t* pixel = picture.at(x, y);
    for (int c = 0; c < 3; ++c)
        if (std::abs(pixel[c] - color[c]) > levels)
            return testing::AssertionFailure()
                   << "(" << x << ", " << y << ") is " << +pixel[0] << " " << +pixel[1] << " " << +pixel[2];
    return testing::AssertionSuccess();
}

// JPEG or PNG, by the name. An orientation goes into a JPEG's EXIF data; the pixels are stored as they are given.
inline void writePhoto(const std::string& path, Picture picture, int orientation = 0) {
    const MBITMAP bitmap = bitmapOf(picture);
    const uint32_t format = path.ends_with(".png") ? kFormatPng : kFormatJpeg;
    const uint32_t stored = format == kFormatPng ? bitmap.colorId : kColorYuvPlanar22;
    EXPECT_EQ(MdBitmapSaveEx2(MdUtils_CreateZMCM(), path.c_str(), format, &bitmap, 95, stored), kOk) << path;
    MdUtils_DestroyZMCM();
    if (orientation == 0) return;
    // APP1 with one directory of one entry, tag 274.
    using namespace std::string_literals;
    const std::string exif = "\xff\xe1\0\x22"s + "Exif\0\0MM\0*\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0"s +
                             static_cast<char>(orientation) + std::string(6, '\0');
    writeFile(path, readFile(path).insert(2, exif));
}

// Empty when it cannot be read.
inline Picture readPhoto(const std::string& path) {
    OwnedBitmap bitmap;
    bitmap.colorId = kColorRgb24;
    const Result result = MdBitmapLoad2(MdUtils_CreateZMCM(), path.c_str(), kFormatUnknown, &bitmap);
    MdUtils_DestroyZMCM();
    return result == kOk ? samplesOf(bitmap).front() : Picture();
}
