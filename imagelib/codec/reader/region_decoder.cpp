/*
 * Drives a decoder component through its function table to get rectangles of a picture, at full or
 * smaller size. open() reads the layout, image size and MCU, then reduce() or scaleTo() fixes the
 * output size and the zoom between both pixel scales. choose() settles a region with the component
 * and keeps it in m_chosen, whose width and height decode() needs for the chroma adjustment. A
 * change of scale therefore has to come before choose(), and choose() before decode().
 */
#include "imagelib/codec/reader/region_decoder.h"

#include <algorithm>
#include <cmath>

#include "imagelib/convert/convert.h"

template <class Value>
Result RegionDecoder::get(uint32_t id, Value* value) const {
    // The size handed over is that of the caller's variable, so its type has to match the
    // property.
    return decoderTable(m_component).GetProp(m_component, id, value, sizeof(Value));
}

template <class Value>
Result RegionDecoder::set(uint32_t id, Value value) {
    return decoderTable(m_component).SetProp(m_component, id, &value, sizeof(Value));
}

Result RegionDecoder::open(MComponentHandle component, bool wholeOnly) {
    if (!component) return kBadArgument;
    *this = {};
    // This has to follow the reset above, which also drops the chroma tables: adjustChroma() is to
    // be called after open().
    m_component = component;
    uint32_t level = 0;
    // A component that can't tell its level counts as one without regions.
    m_regions = get(kPropLevel, &level) == kOk && level == kLevelRegions;
    if (!m_regions && !wholeOnly) return kUnsupported;
    uint32_t oldColorId = 0;
    ZEL_TRY(get(kPropSourceColor, &oldColorId));
    ZEL_TRY(PlaneLayout::of(MdUtilsOldColorID2New(oldColorId), &m_layout));
    ZEL_TRY(get(kPropImageSize, &m_image));
    if (m_image.cx < 1 || m_image.cy < 1) return kUnsupported;
    __tag_size mcu = {};
    // Without a usable answer the MCU stays 1 x 1, which makes rounding to MCUs change nothing and
    // lets choose() skip withNeighbours().
    if (get(kPropMcuSize, &mcu) == kOk && mcu.cx > 0 && mcu.cy > 0) m_mcu = mcu;
    m_size = m_image;
    return kOk;
}

Result RegionDecoder::reduce(int32_t reduction) {
    // Rounded up, so that a partly filled last pixel counts: 1001 pixels at 1/8 give 126.
    const __tag_size size = {static_cast<int32_t>(ceilDiv(m_image.cx, reduction)),
                             static_cast<int32_t>(ceilDiv(m_image.cy, reduction))};
    ZEL_TRY(scaleTo(size));
    // scaleTo() has just set a reduction of 1 and a zoom of 1001 / 126, about 7.94. The exact 8
    // has to replace it afterwards, or positions would drift.
    m_reduction = reduction;
    m_zoomX = m_zoomY = reduction;
    return kOk;
}

Result RegionDecoder::scaleTo(__tag_size size) {
    // The component finds its reduction by comparing this size with the region, so that has to be the whole picture.
    if (m_regions) ZEL_TRY(set(kPropRegion, __tag_rect{0, 0, m_image.cx, m_image.cy}));
    ZEL_TRY(set(kPropOutputSize, size));
    // Recorded after the component has accepted the size, so a refusal leaves size() and the zoom
    // as they were.
    m_size = size;
    m_reduction = 1;
    m_zoomX = static_cast<double>(m_image.cx) / size.cx;
    m_zoomY = static_cast<double>(m_image.cy) / size.cy;
    return kOk;
}

// The JPEG decoder takes the last line and column of a picture, and of odd regions, from the ones before. So that parts
// equal the whole, regions end at even borders and never hold the picture's last chroma sample alone.
__tag_rect RegionDecoder::withNeighbours(const __tag_rect& wanted) const {
    const auto extend = [](int32_t& first, int32_t& end, int32_t size, int32_t mcu, int32_t factor) {
        // An odd MCU is doubled to keep the borders even. With step 2, size 101 and factor 2, an
        // end of 99 becomes 100 and then 101, because one pixel would be left over. A start of 100
        // moves back to 98.
        const int32_t step = mcu % 2 ? 2 * mcu : mcu;
        first = first / step * step;
        end = static_cast<int32_t>(std::min<int64_t>(roundUp(end, step), size));
        if (size - end <= factor) end = size;
        if (size - first <= factor) first = std::max(first - step, 0);
    };
    __tag_rect result = wanted;
    extend(result.left, result.right, m_size.cx, std::max(m_mcu.cx / m_reduction, 1), m_layout.horizontal);
    extend(result.top, result.bottom, m_size.cy, std::max(m_mcu.cy / m_reduction, 1), m_layout.vertical);
    return result;
}

Result RegionDecoder::choose(const __tag_rect& wanted, __tag_rect* region) {
    if (!m_regions) {
        *region = m_chosen = bounds();
        return kOk;
    }
    // The margin is added before clipping, so at the picture's edge it simply falls away.
    __tag_rect whole = intersect(grown(wanted, m_layout.columnStep(), m_layout.rowStep()), bounds());
    if (isEmpty(whole)) return kBadArgument;
    if (m_mcu.cx > 1 || m_mcu.cy > 1) whole = withNeighbours(whole);
    // Back to full-size pixels. Right and bottom are rounded up and then cut at the image: at 1/8
    // a right border of 126 gives 1008, but 1001 in an image of that width.
    const __tag_rect inImage = {toI32(whole.left * m_zoomX), toI32(whole.top * m_zoomY),
                                std::min(toI32(std::ceil(whole.right * m_zoomX)), m_image.cx),
                                std::min(toI32(std::ceil(whole.bottom * m_zoomY)), m_image.cy)};
    ZEL_TRY(set(kPropRegion, inImage));
    ZEL_TRY(get(kPropRegion, region));
    // Planes are laid out by this answer, so a component that contradicts itself must not get any.
    m_chosen = *region;
    return contains(bounds(), *region) && contains(*region, whole) ? kOk : kFailed;
}

RegionDecoder::Room RegionDecoder::roomFor(const __tag_rect& region) const {
    const int64_t width = roundUp(widthOf(region), m_mcu.cx), height = roundUp(heightOf(region), m_mcu.cy);
    MPlaneValues bytes = {}, pitches = {};
    const bool told = get(kPropPlaneSizes, &bytes) == kOk && get(kPropPlanePitches, &pitches) == kOk;
    Room room;
    for (int i = 0; i < m_layout.planes; ++i) {
        // Lines are measured for whole MCUs and padded to 16 bytes.
        int64_t pitch = roundUp(m_layout.lineBytes(i, width), 16);
        room.lines[i] = m_layout.lines(i, height);
        // The component's own figures can raise the room but not lower it. A pitch of 0 is passed
        // over, as it is the divisor below.
        if (told && pitches.plane[i] > 0) {
            pitch = std::max<int64_t>(pitch, pitches.plane[i]);
            room.lines[i] = std::max(room.lines[i], ceilDiv(bytes.plane[i], pitches.plane[i]));
        }
        room.pitch[i] = static_cast<int32_t>(std::min<int64_t>(pitch, INT32_MAX));
    }
    return room;
}

bool RegionDecoder::isWholeMcus(const __tag_rect& region) const {
    // Measured in full-size pixels: with an MCU of 16 at 1/8, a width of 126 is 1008 and fits,
    // while 125 is 1000 and leaves 8.
    return widthOf(region) * static_cast<int64_t>(m_reduction) % m_mcu.cx == 0 &&
           heightOf(region) * static_cast<int64_t>(m_reduction) % m_mcu.cy == 0;
}

Result RegionDecoder::decode(const Planes& planes) {
    int32_t firstLine = 0, lineCount = m_size.cy;
    const Result result =
        decoderTable(m_component).DecScanlines(m_component, planes.plane, planes.pitch, &firstLine, &lineCount);
    if (result != kOk || (!m_chromaU && !m_chromaV)) return result;
    return s_YUVAdjustWithTable(planes.plane, planes.pitch, widthOf(m_chosen), heightOf(m_chosen), m_layout.colorId,
                                m_chromaU, m_chromaV, m_layout.horizontal, m_layout.vertical);
}
