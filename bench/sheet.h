/*
 * Gathers pictures of 200 x 200 pixels in one RGB image and writes it as a PNG, ending the process
 * with a message at the first failure. The constructor paints the whole sheet light grey, show
 * converts a picture straight into its cell, and write stamps a number into the strip above that
 * cell. All of them reach the same buffer through pixel(), so column and row must stay below the
 * counts given to the constructor. loadSquare makes photos of just the size that show expects.
 */
#pragma once

// A sheet of pictures to look at, side by side, each row of them under hexadecimal numbers.

#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "imagelib/bitmap/owned.h"
#include "imagelib/components/manager.h"

inline void require(bool holds, const char* what) {
    if (holds) return;
    std::fprintf(stderr, "cannot %s\n", what);
    std::exit(1);
}

// The component manager that all bitmap functions want.
class Components {
public:
    Components() : m_manager(MdUtils_CreateZMCM()) {}
    ~Components() { MdUtils_DestroyZMCM(); }
    // A copy would call MdUtils_DestroyZMCM a second time for one creation.
    Components(const Components&) = delete;
    void operator=(const Components&) = delete;
    operator ZMCMHandle() const { return m_manager; }

private:
    ZMCMHandle m_manager;
};

class Sheet {
public:
    static constexpr int32_t kSide = 200;

    Sheet(int32_t columns, int32_t rows) {
        require(m_pixels.allocate(kColorRgb24, columns * kSide, rows * (kSide + kLabel)) == kOk, "make the sheet");
        std::memset(m_pixels.plane[0], 230,
                    static_cast<size_t>(m_pixels.pitch[0]) * static_cast<size_t>(m_pixels.height));
    }
    void show(const MBITMAP& picture, int32_t column, int32_t row) {
        // Only the description is copied. It keeps the pitch of the sheet but gets the size and
        // first pixel of one cell, so the conversion writes into the sheet itself.
        MBITMAP place = m_pixels;
        place.width = place.height = kSide;
        // Column 1 of row 2 starts at x = 200 and y = 2 * 219 + 19 = 457.
        place.plane[0] = pixel(column * kSide, row * (kSide + kLabel) + kLabel);
        require(MdBitmapColorConvert(Components(), &picture, &place) == kOk, "convert a picture");
    }
    // Digits of 3 x 5 dots.
    void write(uint32_t number, int32_t column, int32_t row) {
        constexpr uint32_t kDigits[] = {0x7B6F, 0x2C97, 0x73E7, 0x73CF, 0x5BC9, 0x79CF, 0x79EF, 0x7249,
                                        0x7BEF, 0x7BCF, 0x2BED, 0x6BAE, 0x3923, 0x6B6E, 0x79A7, 0x79A4};
        constexpr int32_t kDot = 3;
        // The digits cover y + 2 to y + 16 of the 19 label rows, so they don't touch the picture
        // below.
        const int32_t x = column * kSide + 2, y = row * (kSide + kLabel) + 2;
        for (int32_t digit = 0; digit < 4; ++digit)
            for (int32_t down = 0; down < 5 * kDot; ++down)
                for (int32_t right = 0; right < 3 * kDot; ++right) {
                    const int32_t dot = down / kDot * 3 + right / kDot;
                    // The leftmost digit comes from bits 12 to 15 of the number, and higher bits
                    // are masked off. Dots count row by row from bit 14 down: down = 7 and right =
                    // 4 give dot 2 * 3 + 1 = 7, which is bit 7.
                    if (kDigits[number >> (12 - 4 * digit) & 15] >> (14 - dot) & 1)
                        std::memset(pixel(x + digit * 4 * kDot + right, y + down), 0, 3);
                }
    }
    void save(const char* path) const {
        require(MdBitmapSave2(Components(), path, kFormatPng, &m_pixels) == kOk, "write the sheet");
    }

private:
    static constexpr int32_t kLabel = 19;

    uint8_t* pixel(int32_t x, int32_t y) const {
        return m_pixels.plane[0] + ptrdiff_t{y} * m_pixels.pitch[0] + 3 * ptrdiff_t{x};
    }

    OwnedBitmap m_pixels;
};

// A square part from the middle of a photo.
inline void loadSquare(const char* path, OwnedBitmap& photo) {
    // The size must be set before loading, because the loader fills the bitmap it is given. If the
    // allocation fails, && skips the load.
    require(photo.allocate(kColorRgb24, Sheet::kSide, Sheet::kSide) == kOk &&
                MdBitmapLoadWithFitMode2(Components(), path, kFormatUnknown, &photo, kFitFill, kThumbnailNever) == kOk,
            "load a photo");
}
