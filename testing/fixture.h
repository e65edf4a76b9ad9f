#pragma once

#include <gtest/gtest.h>

#include <cstdio>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

#include "testing/picture.h"

// Reads the files that make_fixtures has written.

std::string fixturePath(const std::string& name);

inline std::vector<uint8_t> readFixture(const std::string& name) {
    std::ifstream file(fixturePath(name), std::ios::binary);
    EXPECT_TRUE(file) << "no fixture " << name;
    return std::vector<uint8_t>(std::istreambuf_iterator<char>(file), {});
}

// All pictures of a portable any-map, grey or RGB. Beside NAME.jpg lie its colours in NAME.ppm and its planes in
// NAME.planes, both as the public decoder gives them.
inline std::vector<Picture> readFixturePictures(const std::string& name) {
    std::vector<uint8_t> bytes = readFixture(name);
    const size_t size = bytes.size();
    bytes.push_back(0);
    std::vector<Picture> pictures;
    for (size_t at = 0; at < size;) {
        char kind;
        int width, height, header;
        const char* text = reinterpret_cast<const char*>(bytes.data()) + at;
        if (std::sscanf(text, "P%c\n%d %d\n255%n", &kind, &width, &height, &header) != 3) {
            ADD_FAILURE() << name << " is no portable any-map";
            return {};
        }
        Picture picture(width, height, kind == '5' ? 1 : 3);
        at += header + 1;
        std::copy_n(bytes.begin() + at, picture.samples.size(), picture.samples.begin());
        at += picture.samples.size();
        pictures.push_back(std::move(picture));
    }
    return pictures;
}
