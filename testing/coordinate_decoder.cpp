/*
 * Fills the caller's planes with values computed from plane, position and reduction instead of
 * decoding anything. Calls arrive through the function table that the constructor fills, and each
 * entry passes on to a member. setProp stores the wanted rectangle or picks a reduction, and
 * updateRegion derives from both the region that getProp reports and decode writes. A caller
 * therefore sets the region, then the output size, asks for pitches and plane sizes, and reads
 * last.
 */
#include "testing/coordinate_decoder.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "imagelib/pixels/color_id.h"
#include "platform/rect.h"

namespace {

// Division that rounds up, for values from 0 and positive divisors: up(100, 16) is 7, up(96, 16)
// is 6.
int32_t up(int32_t value, int32_t divisor) { return (value + divisor - 1) / divisor; }

template <class Value>
Result answer(const Value& value, void* to, int32_t size) {
    // The size must match exactly; otherwise the caller's memory stays untouched.
    if (size != sizeof(Value)) return kBadArgument;
    std::memcpy(to, &value, sizeof(Value));
    return kOk;
}

}  // namespace

CoordinateDecoder::CoordinateDecoder(int32_t width, int32_t height, uint32_t oldColorId)
    : m_color(oldColorId), m_image{width, height}, m_wanted{0, 0, width, height}, m_region(m_wanted) {
    struct Layout {
        uint32_t id;
        int32_t planes, horizontal, vertical;
    };
    constexpr Layout layouts[] = {
        {kOldYuvPlanar22, 3, 2, 2},   {kOldYuvPlanar12, 3, 1, 2},   {kOldYuvPlanar21, 3, 2, 1},
        {kOldYuvPlanar11, 3, 1, 1},   {kOldYuvPlanar41, 3, 4, 1},   {kColorYuvPlanar14, 3, 1, 4},
        {kColorYuvPlanar24, 3, 2, 4}, {kColorYuvPlanar31, 3, 3, 1}, {kOldGray8, 1, 1, 1},
    };
    // An id that isn't in the list keeps one plane and factors of 1.
    for (const Layout& layout : layouts)
        if (layout.id == oldColorId) planes = layout.planes, horizontal = layout.horizontal, vertical = layout.vertical;
    m_table.Init = [](MComponentHandle, void*) { return kOk; };
    m_table.Destroy = [](MComponentHandle) { return kOk; };
    m_table.GetTypeID = [](MComponentHandle, uint32_t* id) {
        *id = kJpegDecoder;
        return kOk;
    };
    m_table.GetProp = [](MComponentHandle c, uint32_t id, void* value, int32_t size) {
        return of(c).getProp(id, value, size);
    };
    m_table.SetProp = [](MComponentHandle c, uint32_t id, void* value, int32_t size) {
        return of(c).setProp(id, value, size);
    };
    // The line arguments are ignored: each call delivers the whole region.
    m_table.DecScanlines = [](MComponentHandle c, uint8_t* const* planes, const int32_t* pitches, int32_t*, int32_t*) {
        return of(c).decode(planes, pitches);
    };
    table = &m_table;
    // Needs the chroma factors from above, since they decide the size of an MCU.
    updateRegion();
}

// Values wrap at 256. In the first plane 5 * 256 and 3 * 256 wrap to nothing, so x / 256 and y /
// 256 keep pixels that far apart different: at reduction 1, (0, 0) gives 40 and (256, 0) gives 41.
uint8_t CoordinateDecoder::sampleAt(int plane, int32_t x, int32_t y, int32_t reduction) {
    if (plane == 1) return static_cast<uint8_t>(x);
    if (plane == 2) return static_cast<uint8_t>(y);
    return static_cast<uint8_t>(5 * x + 3 * y + 40 * reduction + x / 256 + y / 256);
}

uint32_t CoordinateDecoder::colorIdOf(uint32_t oldColorId) {
    return withYuvRange(MdUtilsOldColorID2New(oldColorId), kYuvBt601Full);
}

// Clips the wanted rectangle to the image, widens it to whole MCUs and only then reduces it. With
// MCUs of 16, an image 100 wide and reduction 2, columns 20 to 50 widen to 16 to 64 and become 8
// to 32. A right edge of 100 would widen to 112, but is held at 100.
void CoordinateDecoder::updateRegion() {
    const auto [width, height] = mcu();
    const auto clip = [](int32_t value, int32_t size) { return std::clamp(value, 0, size); };
    const int32_t right = std::min(up(clip(m_wanted.right, m_image.cx), width) * width, m_image.cx);
    const int32_t bottom = std::min(up(clip(m_wanted.bottom, m_image.cy), height) * height, m_image.cy);
    m_region = {clip(m_wanted.left, m_image.cx) / width * width / m_reduction,
                clip(m_wanted.top, m_image.cy) / height * height / m_reduction, up(right, m_reduction),
                up(bottom, m_reduction)};
}

Result CoordinateDecoder::getProp(uint32_t id, void* value, int32_t size) {
    const auto [width, height] = mcu();
    // Rounded to full-size MCUs even when the region is reduced, so it is never less than decode
    // writes. A region 13 wide at 1/8 with MCUs of 16 gets a pitch of 16, while decode fills 14
    // bytes.
    const int32_t pitch = up(widthOf(m_region), width) * width;
    const int32_t lines = up(heightOf(m_region), height) * height;
    const int32_t chromaPitch = planes > 1 ? up(pitch, horizontal) : 0;
    const int32_t chromaBytes = chromaPitch * up(lines, vertical);
    switch (id) {
        case kPropLevel:
            return answer(kLevelRegions, value, size);
        case kPropImageSize:
            return answer(m_image, value, size);
        case kPropSourceColor:
            return answer(m_color, value, size);
        case kPropRegion:
            return answer(m_region, value, size);
        case kPropProgress:
            return answer(m_progress, value, size);
        case kPropMcuSize:
            return answer(mcu(), value, size);
        case kPropProgressive:
            return answer(progressive, value, size);
        case kPropPlaneSizes:
            return answer(MPlaneValues{{pitch * lines, chromaBytes, chromaBytes}}, value, size);
        case kPropPlanePitches:
            return answer(MPlaneValues{{pitch, chromaPitch, chromaPitch}}, value, size);
        default:
            return kBadArgument;
    }
}

Result CoordinateDecoder::setProp(uint32_t id, const void* value, int32_t size) {
    if (id == kPropRegion && size == sizeof m_wanted) {
        // Kept unclipped, because the output size is later compared with the rectangle as it was
        // set. The reduction stays as it was.
        std::memcpy(&m_wanted, value, sizeof m_wanted);
        updateRegion();
        return kOk;
    }
    if (id == kPropProgress && size == sizeof m_progress) {
        std::memcpy(&m_progress, value, sizeof m_progress);
        return kOk;
    }
    if (id != kPropOutputSize || size != sizeof(__tag_size)) return kBadArgument;
    __tag_size output;
    std::memcpy(&output, value, sizeof output);
    // Takes the first reduction that turns the wanted rectangle into the asked size: columns 20 to
    // 50 at 4 give 13 - 5 = 8. A single pixel at the origin fits all four and gets 1. When none
    // fits, the old reduction stays.
    for (const int32_t reduction : {1, 2, 4, 8}) {
        if (up(m_wanted.right, reduction) - m_wanted.left / reduction != output.cx) continue;
        if (up(m_wanted.bottom, reduction) - m_wanted.top / reduction != output.cy) continue;
        m_reduction = reduction;
        updateRegion();
        return kOk;
    }
    return kUnsupported;
}

Result CoordinateDecoder::decode(uint8_t* const* targets, const int32_t* pitches) {
    ++reads;
    // Cleared at once, so that the next read succeeds again. Failed reads count in `reads`, but
    // not in the decoded rows and pixels.
    const uint32_t stop = std::exchange(failure, 0);
    const auto [width, height] = mcu();
    const int32_t columns = widthOf(m_region), rows = heightOf(m_region);
    const int32_t mcuWidth = width / m_reduction, mcuHeight = height / m_reduction;
    const int32_t allColumns = up(columns, mcuWidth) * mcuWidth, allRows = up(rows, mcuHeight) * mcuHeight;
    for (int plane = 0; plane < planes; ++plane) {
        const int32_t across = plane ? horizontal : 1, down = plane ? vertical : 1;
        // Divides without remainder: the region starts at a multiple of 8 * factor / reduction,
        // and the reduction divides 8.
        const int32_t left = m_region.left / across, top = m_region.top / down;
        for (int32_t y = 0; y < allRows / down; ++y) {
            // Of 16 rows, 0 to 8 are written in each plane before the read gives up; the rest
            // keeps its old content.
            if (stop && y > allRows / down / 2) break;
            uint8_t* const line = targets[plane] + static_cast<ptrdiff_t>(y) * pitches[plane];
            for (int32_t x = 0; x < allColumns / across; ++x) {
                // Filler between the region's edge and the end of the last MCU gets 0xEE, not a
                // coordinate, so a test can tell when it was used as picture.
                const bool inside = x < up(columns, across) && y < up(rows, down);
                line[x] = inside ? sampleAt(plane, left + x, top + y, m_reduction) : 0xEE;
            }
        }
    }
    if (stop) return stop;
    decodedRows += rows;
    decodedPixels += int64_t{rows} * columns;
    // Progress is reported once, as 100, after all planes are written; what the callback returns
    // becomes the result of the read.
    return m_progress.function ? static_cast<uint32_t>(m_progress.function(100, m_progress.user)) : kOk;
}
