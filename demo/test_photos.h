#pragma once

// Photos that are known to the pixel, and where the theme shows them.

#include <cmath>
#include <numbers>
#include <string>
#include <vector>

#include "testing/book.h"
#include "testing/exiftool.h"

inline constexpr int kKnownPhotos = 18;

// Each photo has a colour of its own, and a white mark to the upper left of its middle.
struct KnownPhotos {
    static constexpr int kWidth = 360, kHeight = 240;

    static Picture picture(int photo) {
        Picture upright = plainPicture(kWidth, kHeight, BookFiles::colorOf(photo));
        for (int y = kHeight / 5; y < 2 * kHeight / 5; ++y) std::fill_n(upright.at(kWidth / 3, y), 3 * kWidth / 9, 255);
        return upright;
    }

    // As a camera on its side stores it.
    static Picture turned(const Picture& upright) {
        Picture stored(upright.height, upright.width);
        for (int y = 0; y < upright.height; ++y)
            for (int x = 0; x < upright.width; ++x)
                std::copy_n(upright.at(x, y), 3, stored.at(y, upright.width - 1 - x));
        return stored;
    }

    // The younger a photo, the smaller its name. The last ones know no time, and follow by name.
    explicit KnownPhotos(const std::string& folder) {
        const std::vector<std::string> timeless = {"x png.png", "y 山 🏔.jpg", "z.jpg"};
        std::string command = "exiftool -q";
        for (int photo = 0; photo < kKnownPhotos; ++photo) {
            const int rest = photo - (kKnownPhotos - static_cast<int>(timeless.size()));
            const std::string name =
                rest < 0 ? std::string(1, static_cast<char>('t' - photo)) + ".jpg" : timeless[rest];
            const std::string path = folder + "/" + name;
            files.push_back(path);
            constexpr int kTurned = 4, kProgressive = 7;
            const bool isTurned = photo == kTurned;
            writePhoto(path, isTurned ? turned(picture(photo)) : picture(photo), isTurned ? 6 : 0);
            if (photo == kProgressive) {
                outputOf("jpegtran -progressive -outfile '" + path + ".new' '" + path + "'");
                std::filesystem::rename(path + ".new", path);
            }
            const std::string minute = std::to_string(10 + photo);
            if (rest < 0)
                command +=
                    " -overwrite_original '-DateTimeOriginal=2024:05:01 10:" + minute + ":00' '" + path + "' -execute";
        }
        outputOf(command);
    }

    std::vector<std::string> files;
};

// A cell in inches of a page or spread of 8 inches' height, with its turn to the left in degrees.
struct ShownCell {
    double x, y, width, height, turn = 0;
    bool rounded = false;
};

// Where a point of the photo lies that fills the cell; (0, 0) is its middle, (0.5, 0.5) its lower right corner.
inline std::pair<double, double> placeIn(const ShownCell& cell, double across, double down) {
    const double ratio = double(KnownPhotos::kWidth) / KnownPhotos::kHeight;
    const double width = std::max(cell.width, cell.height * ratio), angle = cell.turn * std::numbers::pi / 180;
    const double x = across * width, y = down * width / ratio;
    return {cell.x + cell.width / 2 + x * std::cos(angle) + y * std::sin(angle),
            cell.y + cell.height / 2 - x * std::sin(angle) + y * std::cos(angle)};
}
