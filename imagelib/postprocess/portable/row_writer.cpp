/*
 * Brings the colours of a run that is split into components into the destination's form and hands
 * the bytes to the target. The kind of plan chooses the path: RGB output is packed whole, while
 * YUV output stores luma for each pixel and chroma just for the picked ones. Empty picks mean a
 * row that stores luma alone.
 */
#include "imagelib/postprocess/portable/row_writer.h"

#include "imagelib/postprocess/portable/colour_rows.h"
#include "imagelib/postprocess/portable/pixels.h"

namespace postprocess::portable {
namespace {

void pick(uint8_t* to, const uint8_t* from, const Picks& picks) {
    if (picks.count == 0) return;
    // The last pick goes by its own index, since the band may cut its sample off: picks 1, 3 and 4
    // of a run of five keep the stride of 2 except at the end.
    copySamples(to, from + picks.first, picks.stride, picks.count - 1);
    to[picks.count - 1] = from[picks[picks.count - 1]];
}

}  // namespace

void RowWriter::write(int64_t row, Line& line, int count, const Picks& picks) {
    switch (m_plan.kind) {
        case Kind::YuvToRgb:
            yuvToRgb(line, count, m_plan.rgbTables);
            [[fallthrough]];
        case Kind::RgbToRgb:
            return m_target.writeRgb(row, line);
        case Kind::YuvToYuv:
            return writeYuv(row, line, count, picks);
        case Kind::RgbToYuv:
            return writeRgbAsYuv(row, line, count, picks);
    }
}

void RowWriter::writeYuv(int64_t row, Line& line, int count, const Picks& picks) {
    if (m_plan.mapsYuv) mapYuv(line, count, m_plan.yuvMap);
    m_target.writeLuma(row, line.luma);
    if (picks.count == 0) return;
    // Picks count pixels, while paired chroma holds one sample for two of them, so it is spread
    // before picking.
    spreadChroma(line, count);
    uint8_t cb[kRun], cr[kRun];
    pick(cb, line.component[1], picks);
    pick(cr, line.component[2], picks);
    m_target.writeChroma(row, picks, cb, cr);
}

void RowWriter::writeRgbAsYuv(int64_t row, const Line& line, int count, const Picks& picks) {
    uint8_t luma[kRun];
    convert(luma, line.component[0], line.component[1], line.component[2], count, 0);
    m_target.writeLuma(row, luma);
    if (picks.count == 0) return;
    uint8_t red[kRun], green[kRun], blue[kRun], cb[kRun], cr[kRun];
    // Chroma comes from the picked pixel alone, without averaging, so just these pixels are
    // converted.
    pick(red, line.component[0], picks);
    pick(green, line.component[1], picks);
    pick(blue, line.component[2], picks);
    convert(cb, red, green, blue, picks.count, 1);
    convert(cr, red, green, blue, picks.count, 2);
    m_target.writeChroma(row, picks, cb, cr);
}

void RowWriter::convert(uint8_t* to, const uint8_t* red, const uint8_t* green, const uint8_t* blue, int count,
                        int c) const {
    const int row = formulaRow(m_plan.dst.standard);
    if (m_plan.walk.multiplies)
        rgbToYuv(to, red, green, blue, count, kYuvProducts[row].component[c]);
    else
        rgbToYuv(to, red, green, blue, count, kYuvFormulas[row].component[c]);
}

}  // namespace postprocess::portable
