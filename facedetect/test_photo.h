/*
 * Turns a picture into the samples of a chosen format and runs an engine over them until it has an
 * answer. FacePhoto owns the samples and describes them in a ZFD_IMAGE, which FaceFinder hands to
 * the engine it holds. The engine may ask to be called again, so a search is a loop over the same
 * image. Afterwards `answer` and `steps` tell how the last search ended.
 */
#pragma once

// Photos as an engine takes them, in each of its formats, and what it finds in them.

#include <vector>

#include "facedetect/facedetect.h"
#include "testing/picture.h"

struct FoundFace {
    __tag_rect rect;
    int32_t orientation;
    friend bool operator==(const FoundFace&, const FoundFace&) = default;
};

// Whole numbers only, so that every processor gets the same photo.
class FacePhoto {
public:
    // Both sides are rounded down to even numbers, since two columns and two rows share a colour:
    // 101 x 75 becomes 100 x 74.
    FacePhoto(const Picture& picture, uint32_t format) : m_width(picture.width & ~1), m_height(picture.height & ~1) {
        const int width = m_width, height = m_height, rows = format == kFaceYuv422PairsUV ? height : height / 2;
        const bool isPacked = format == kFaceYuyv, isPlanar = format == kFaceYuv420;
        m_luma.resize(static_cast<size_t>(width) * height * (isPacked ? 2 : 1));
        for (auto& plane : m_chroma) plane.resize(isPacked ? 0 : static_cast<size_t>(width) * rows);
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) {
                // One colour for each four pixels, whatever the format can hold.
                const uint8_t* block = picture.at(x & ~1, y & ~1);
                // The first channel is red and the third blue, so u comes from blue and v from
                // red.
                const uint8_t u = chroma(block, 2, 578), v = chroma(block, 0, 730);
                const uint8_t grey = static_cast<uint8_t>(luma(picture.at(x, y)));
                if (isPacked) {
                    m_luma[2 * (static_cast<size_t>(y) * width + x)] = grey;
                    // Grey takes the even bytes; the odd ones hold u after an even column and v
                    // after an odd one.
                    m_luma[2 * (static_cast<size_t>(y) * width + x) + 1] = x % 2 ? v : u;
                    continue;
                }
                m_luma[static_cast<size_t>(y) * width + x] = grey;
                const int row = rows == height ? y : y / 2;
                if (isPlanar) {
                    m_chroma[0][static_cast<size_t>(row) * (width / 2) + x / 2] = u;
                    m_chroma[1][static_cast<size_t>(row) * (width / 2) + x / 2] = v;
                } else {
                    const bool isSecond = x % 2;
                    // Pairs start with v in kFaceYuv420PairsVU alone; the other paired formats
                    // start with u.
                    m_chroma[0][static_cast<size_t>(row) * width + x] =
                        isSecond == (format == kFaceYuv420PairsVU) ? u : v;
                }
            }
        const int32_t pitch = isPlanar ? width / 2 : width;
        // These pointers lead into the photo's own vectors, so the image can be used only while
        // the photo lives.
        m_image = {format,
                   width,
                   height,
                   {m_luma.data(), m_chroma[0].data(), m_chroma[1].data(), nullptr},
                   {isPacked ? 2 * width : width, pitch, pitch, 0}};
    }

    ZFD_IMAGE& image() { return m_image; }

private:
    // The weights add up to 1024, so white stays 255 after the shift.
    static int luma(const uint8_t* rgb) { return (306 * rgb[0] + 601 * rgb[1] + 117 * rgb[2]) >> 10; }
    static uint8_t chroma(const uint8_t* rgb, int channel, int factor) {
        // 0x20000 is 128 in 1/1024, which makes any pure grey 128 in both colours.
        return toSample(((rgb[channel] - luma(rgb)) * factor + 0x20000) >> 10);
    }

    int m_width, m_height;
    std::vector<uint8_t> m_luma, m_chroma[2];
    ZFD_IMAGE m_image;
};

// An engine with the driver's settings.
class FaceFinder {
public:
    explicit FaceFinder(int32_t priority = kFacesUprightOrSideways, int32_t maxFaces = 5, MMemContext memory = nullptr)
        : m_memory(memory), m_maxFaces(maxFaces) {
        answer = ZFD_InitialFaceEngine(memory, &handle, priority, 30, maxFaces);
    }
    ~FaceFinder() { ZFD_UninitialFaceEngine(m_memory, handle); }
    FaceFinder(const FaceFinder&) = delete;
    FaceFinder& operator=(const FaceFinder&) = delete;

    std::vector<FoundFace> find(ZFD_IMAGE& image) {
        // Room for as many faces as the engine was told to report at most.
        std::vector<__tag_rect> rects(m_maxFaces);
        std::vector<int32_t> orients(m_maxFaces);
        ZFD_FACERES result = {rects.data(), 0, orients.data()};
        // `steps` counts the calls, the last one included: an answer at the first call leaves it
        // at 1.
        for (steps = 1; (answer = ZFD_StillImageFaceDetection(m_memory, handle, &image, &result, nullptr, nullptr)) ==
                        kFaceCallAgain;
             ++steps)
            continue;
        std::vector<FoundFace> faces;
        for (int32_t i = 0; i < result.count; ++i) faces.push_back({rects[i], orients[i]});
        return faces;
    }
    std::vector<FoundFace> find(const Picture& picture, uint32_t format = kFaceYuv420) {
        // The temporary photo lives until the whole expression is done, so its samples outlast the
        // search.
        return find(FacePhoto(picture, format).image());
    }

    ZFD_HANDLE handle = nullptr;
    int32_t answer;
    int steps = 0;

private:
    MMemContext m_memory;
    int32_t m_maxFaces;
};
