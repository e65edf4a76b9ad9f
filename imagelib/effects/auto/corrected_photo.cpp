#include "imagelib/effects/auto/corrected_photo.h"

#include "imagelib/effects/auto/colour_balance.h"
#include "imagelib/effects/auto/saturation.h"

namespace effects {

void Corrections::cutSamples(const PixelLayout& layout) {
    for (int k = 0; k < 3; ++k) m_kept[k] = keptBits(layout, k);
}

void Corrections::balance(int32_t red, int32_t green, int32_t blue) {
    if (red || green || blue) lookUp(balanceTables(red, green, blue));
}

void Corrections::saturate(int32_t percent) {
    if (percent) m_saturation = saturationGain(percent);
}

void Corrections::lookUp(const ChannelTables& tables) {
    std::optional<ChannelTables>& all = m_saturation ? m_after : m_before;
    const bool isFirst = !all;
    if (isFirst) all = tables;
    for (size_t k = 0; k < 3; ++k)
        for (uint8_t& value : (*all)[k]) value = (isFirst ? value : tables[k][value]) & m_kept[k];
}

void Corrections::operator()(PixelRow& row) const {
    if (m_before) effects::lookUp(*m_before, row);
    if (m_saturation) {
        saturateRow(row, *m_saturation);
        for (int k = 0; k < 3; ++k)
            for (int32_t i = 0; m_kept[k] != 255 && i < row.count; ++i) row.c[k][i] &= m_kept[k];
    }
    if (m_after) effects::lookUp(*m_after, row);
}

}  // namespace effects
