/*
 * Compares bitmaps of many pixel formats and explains a mismatch with numbers and pictures.
 * samplesOf() turns a bitmap into one or more Pictures of 8-bit samples, difference() sums up the
 * errors over all of them, and areClose() holds the result to limits. When a limit is broken, the
 * expected, actual and difference pictures are written as PNG files and their paths go into the
 * message. The areEqual() forms are areClose() with no difference allowed.
 */
#include "testing/compare.h"

#include <png.h>

#include <cmath>
#include <limits>
#include <string>

#include "imagelib/pixels/color_id.h"

namespace {

// The width counts samples, not pixels. A step of 2 takes every other byte, which separates two
// colours that lie interleaved in one plane.
Picture copyPlane(const MBITMAP& bitmap, int plane, int width, int height, int step = 1) {
    Picture picture(width, height, 1);
    for (int y = 0; y < height; ++y) {
        const uint8_t* from = bitmap.plane[plane] + ptrdiff_t(y) * bitmap.pitch[plane];
        for (int x = 0; x < width; ++x) picture.row(y)[x] = from[ptrdiff_t(x) * step];
    }
    return picture;
}

// A packed pixel is a little-endian number; its id tells the width of each colour and which one lies lowest.
Picture unpackRgb(const MBITMAP& bitmap) {
    const uint32_t id = bitmap.colorId;
    const bool alpha = colorFamily(id) == kFamilyRgbAlpha;
    const bool alphaLowest = alpha && (id & 0x4000), redLowest = id & 0x1000;
    const int pixelBytes = static_cast<int>(id >> 24 & 15) - 3;
    // Each digit holds the number of bits less one: 4, 5, 4 means 5 bits of red, 6 of green and 5
    // of blue. If red is not lowest, the shifts below become 11 for red, 5 for green and 0 for
    // blue.
    const int bits[3] = {int(id >> 8 & 15) + 1, int(id >> 4 & 15) + 1, int(id & 15) + 1};
    int shift[3];
    // Alpha in the lowest byte moves the colours up by 8 bits.
    const int lowest = alphaLowest ? 8 : 0;
    if (redLowest) {
        shift[0] = lowest, shift[1] = lowest + bits[0], shift[2] = lowest + bits[0] + bits[1];
    } else {
        shift[2] = lowest, shift[1] = lowest + bits[2], shift[0] = lowest + bits[2] + bits[1];
    }

    Picture picture(bitmap.width, bitmap.height, alpha ? 4 : 3);
    for (int y = 0; y < bitmap.height; ++y) {
        const uint8_t* from = bitmap.plane[0] + ptrdiff_t(y) * bitmap.pitch[0];
        for (int x = 0; x < bitmap.width; ++x, from += pixelBytes) {
            uint32_t pixel = 0;
            // Put together byte by byte, so neither the alignment of the row nor the byte order of
            // the machine matters.
            for (int i = 0; i < pixelBytes; ++i) pixel |= uint32_t{from[i]} << 8 * i;
            uint8_t* to = picture.at(x, y);
            for (int c = 0; c < 3; ++c) {
                const uint32_t full = (1u << bits[c]) - 1;
                // Stretches a narrow colour to the full range: of 5 bits, 31 becomes 255 and 16
                // becomes 131. Colours of 8 bits stay as they are.
                to[c] = static_cast<uint8_t>((pixel >> shift[c] & full) * 255 / full);
            }
            if (alpha) to[3] = static_cast<uint8_t>(pixel >> (alphaLowest ? 0 : 24));
        }
    }
    return picture;
}

// Palette indices and grey of 1, 2 and 4 bits, first pixel in the highest bits.
Picture unpackBits(const MBITMAP& bitmap, int bits) {
    Picture picture(bitmap.width, bitmap.height, 1);
    for (int y = 0; y < bitmap.height; ++y) {
        const uint8_t* from = bitmap.plane[0] + ptrdiff_t(y) * bitmap.pitch[0];
        for (int x = 0; x < bitmap.width; ++x) {
            const int bit = x * bits;
            // With 2 bits a pixel, x = 5 starts at bit 10: byte 1, shifted right by 4, masked with
            // 3. The value is not stretched, so 4-bit samples lie between 0 and 15.
            picture.row(y)[x] = from[bit / 8] >> (8 - bits - bit % 8) & ((1 << bits) - 1);
        }
    }
    return picture;
}

// Pictures that a viewer can show: the planes below each other.
Picture stacked(const std::vector<Picture>& planes) {
    // A single picture keeps its channels. Several are taken to have one channel each, and the
    // sheet is as wide as the widest: planes of 64 x 48, 32 x 24 and 32 x 24 give 64 x 96.
    if (planes.size() == 1) return planes[0];
    int width = 0, height = 0;
    for (const Picture& plane : planes) width = std::max(width, plane.width), height += plane.height;
    Picture whole(width, height, 1);
    int top = 0;
    for (const Picture& plane : planes) {
        for (int y = 0; y < plane.height; ++y) std::copy_n(plane.row(y), plane.width, whole.row(top + y));
        top += plane.height;
    }
    return whole;
}

std::string writePng(const Picture& picture, const char* what) {
    const testing::TestInfo* test = testing::UnitTest::GetInstance()->current_test_info();
    // Counts through the whole run, so a second failure in the same test does not overwrite the
    // pictures of the first.
    static int count = 0;
    std::string name = test ? std::string(test->test_suite_name()) + "." + test->name() : "picture";
    // Names of parameterised tests contain slashes, which would be read as directories.
    std::replace(name.begin(), name.end(), '/', '_');
    const std::string path = testing::TempDir() + name + "-" + std::to_string(++count) + "-" + what + ".png";
    png_image image = {};
    image.version = PNG_IMAGE_VERSION;
    image.width = picture.width;
    image.height = picture.height;
    constexpr uint32_t kFormats[] = {PNG_FORMAT_GRAY, PNG_FORMAT_GA, PNG_FORMAT_RGB, PNG_FORMAT_RGBA};
    image.format = kFormats[picture.channels - 1];
    // A row stride of 0 lets libpng work it out from the width, so the samples must lie without
    // gaps between rows. On failure the reason is returned in place of the path and still reaches
    // the test's message.
    if (!png_image_write_to_file(&image, path.c_str(), 0, picture.samples.data(), 0, nullptr))
        return std::string("not written: ") + image.message;
    return path;
}

// Eight times as strong as they are, on black; alpha is left opaque where there is one.
Picture differencePicture(const Picture& a, const Picture& b) {
    // Both pictures must have the same shape, as b is read at the positions of a; areClose() has
    // checked that before.
    Picture result(a.width, a.height, a.channels);
    for (size_t i = 0; i < a.samples.size(); ++i)
        result.samples[i] =
            a.channels == 4 && i % 4 == 3 ? 255 : toSample(8 * std::abs(int(a.samples[i]) - int(b.samples[i])));
    return result;
}

bool haveEqualShape(const std::vector<Picture>& a, const std::vector<Picture>& b) {
    // Given both ends, std::equal also answers false for lists of different length.
    return std::equal(a.begin(), a.end(), b.begin(), b.end(), [](const Picture& x, const Picture& y) {
        return x.width == y.width && x.height == y.height && x.channels == y.channels;
    });
}

std::string shapeOf(const std::vector<Picture>& pictures) {
    std::string text;
    for (const Picture& p : pictures)
        text += " " + std::to_string(p.width) + " x " + std::to_string(p.height) + " x " + std::to_string(p.channels);
    return text;
}

}  // namespace

// The bitmap only points into the picture's samples: it must not outlive the picture, and writing
// to it changes the picture.
MBITMAP bitmapOf(Picture& picture) {
    constexpr uint32_t kIds[] = {0, kColorGray8, 0, kColorRgb24, kColorRgba32};
    MBITMAP bitmap = {};
    bitmap.colorId = kIds[picture.channels];
    bitmap.width = picture.width;
    bitmap.height = picture.height;
    bitmap.pitch[0] = static_cast<int32_t>(picture.pitch());
    bitmap.plane[0] = picture.samples.data();
    return bitmap;
}

std::vector<Picture> samplesOf(const MBITMAP& bitmap) {
    const uint32_t id = bitmap.colorId;
    const int width = bitmap.width, height = bitmap.height;
    switch (colorFamily(id)) {
        case kFamilyRgb:
        case kFamilyRgbAlpha:
            return {unpackRgb(bitmap)};
        case kFamilyPalette:
        case kFamilyGray: {
            // The field is the power of two plus one: 1 means 1 bit, 4 means 8 and 5 means 16.
            // Samples of 16 bits are compared as two separate bytes, hence the doubled width
            // below.
            const int bits = 1 << ((id >> 24 & 15) - 1);
            if (bits < 8) return {unpackBits(bitmap, bits)};
            return {copyPlane(bitmap, 0, width * (bits / 8), height)};
        }
        case kFamilyYuv: {
            const int across = (id >> 4 & 15) + 1, down = (id & 15) + 1;
            // Packed formats have a single plane. Without subsampling a pixel takes 3 bytes;
            // otherwise two pixels share 4, and an odd width is rounded up: 5 pixels take 12
            // bytes.
            if ((id >> 8 & 15) < 8)
                return {copyPlane(bitmap, 0, across == 1 ? width * 3 : (width + 1) / 2 * 4, height)};
            // Rounded up, so the last odd column and row have chroma too: a width of 5 halved
            // gives 3.
            const int chromaWidth = (width + across - 1) / across, chromaHeight = (height + down - 1) / down;
            return {copyPlane(bitmap, 0, width, height), copyPlane(bitmap, 1, chromaWidth, chromaHeight),
                    copyPlane(bitmap, 2, chromaWidth, chromaHeight)};
        }
        case kFamilySemiPlanar:
            // The two chroma colours are read through their own pointers, so whoever fills
            // plane[1] and plane[2] decides which of them comes first.
            return {copyPlane(bitmap, 0, width, height), copyPlane(bitmap, 1, (width + 1) / 2, (height + 1) / 2, 2),
                    copyPlane(bitmap, 2, (width + 1) / 2, (height + 1) / 2, 2)};
    }
    // The empty list returned after this is refused by difference() and areClose(), so two unknown
    // bitmaps do not count as equal.
    ADD_FAILURE() << "no samples known for colour id " << std::hex << id;
    return {};
}

Difference difference(const std::vector<Picture>& expected, const std::vector<Picture>& actual) {
    if (expected.empty() || !haveEqualShape(expected, actual)) {
        ADD_FAILURE() << "sizes differ:" << shapeOf(expected) << " and" << shapeOf(actual);
        // The worst figures, so that a caller who checks them against limits does not take the
        // mismatch for a match.
        return {255, 255, 255, 0};
    }
    int64_t sum = 0, absolute = 0, squares = 0, count = 0;
    Difference result;
    for (size_t i = 0; i < expected.size(); ++i) {
        const std::vector<uint8_t>&a = expected[i].samples, &b = actual[i].samples;
        for (size_t k = 0; k < a.size(); ++k) {
            // Actual minus expected: a positive bias means that the actual samples are larger on
            // average.
            const int d = int(b[k]) - int(a[k]);
            sum += d;
            absolute += std::abs(d);
            squares += d * d;
            result.largest = std::max(result.largest, std::abs(d));
        }
        count += static_cast<int64_t>(a.size());
    }
    result.mean = double(absolute) / double(count);
    result.bias = double(sum) / double(count);
    // Equal pictures would divide by zero; infinity passes any lower limit instead. If each sample
    // is off by 1, the result is about 48.1 dB.
    result.psnr = squares == 0 ? std::numeric_limits<double>::infinity()
                               : 10 * std::log10(255.0 * 255.0 * double(count) / double(squares));
    return result;
}

Difference difference(const MBITMAP& expected, const MBITMAP& actual) {
    return difference(samplesOf(expected), samplesOf(actual));
}

testing::AssertionResult areClose(const std::vector<Picture>& expected, const std::vector<Picture>& actual,
                                  Limits limits) {
    // Checked here as well, because difference() would add a failure of its own, while this
    // function leaves it to the caller to assert or to expect the opposite.
    if (expected.empty() || !haveEqualShape(expected, actual))
        return testing::AssertionFailure() << "sizes differ:" << shapeOf(expected) << " and" << shapeOf(actual);
    const Difference d = difference(expected, actual);
    if (d.mean <= limits.mean && d.largest <= limits.largest && d.psnr >= limits.psnr)
        return testing::AssertionSuccess();

    const Picture left = stacked(expected), right = stacked(actual);
    return testing::AssertionFailure() << "mean " << d.mean << ", bias " << d.bias << ", largest " << d.largest
                                       << ", PSNR " << d.psnr << "\n  " << writePng(left, "expected") << "\n  "
                                       << writePng(right, "actual") << "\n  "
                                       << writePng(differencePicture(left, right), "difference");
}

testing::AssertionResult areClose(const MBITMAP& expected, const MBITMAP& actual, Limits limits) {
    // Needed because samplesOf() evens out the layout: the same colours stored with red lowest and
    // with blue lowest would otherwise compare as equal.
    if (expected.colorId != actual.colorId)
        return testing::AssertionFailure()
               << std::hex << "formats differ: " << expected.colorId << " and " << actual.colorId;
    return areClose(samplesOf(expected), samplesOf(actual), limits);
}

testing::AssertionResult areEqual(const std::vector<Picture>& expected, const std::vector<Picture>& actual) {
    // If the largest difference is 0, the mean is 0 and the PSNR infinite as well.
    return areClose(expected, actual, {.largest = 0});
}

testing::AssertionResult areEqual(const MBITMAP& expected, const MBITMAP& actual) {
    return areClose(expected, actual, {.largest = 0});
}
