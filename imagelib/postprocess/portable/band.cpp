/*
 * Carries one band of a stage from source to target by plain loops; select names the routine that
 * fits a plan. Both sides are wrapped in objects that must be told the current run before a row is
 * asked for. A row then travels through a Line: it is borrowed or read, converted by the plan's
 * kind, and written as RGB or as luma with the chroma that this row stores. Bands whose pixels
 * stay the same skip the Line and move bytes. Walks in blocks read several rows together, because
 * their pixels can share chroma or pass errors on.
 */
#include <algorithm>
#include <cstring>

#include "imagelib/postprocess/portable/colour_rows.h"
#include "imagelib/postprocess/portable/pixels.h"
#include "imagelib/postprocess/portable/portable.h"
#include "imagelib/postprocess/portable/source_columns.h"
#include "imagelib/postprocess/portable/source_rows.h"
#include "imagelib/postprocess/portable/target_rows.h"

namespace postprocess::portable {
namespace {

void pick(uint8_t* to, const uint8_t* from, const Picks& picks) {
    // With no picks, count - 1 would be -1 below, both as a length and as an index.
    if (picks.count == 0) return;
    copySamples(to, from + picks.first, picks.stride, picks.count - 1);
    // The strided copy stops one short, since the last sample is fetched by the index that picks
    // gives for it and not by the stride.
    to[picks.count - 1] = from[picks[picks.count - 1]];
}

// Converts one row of a run, whose chroma has already been read.
class RowWriter {
public:
    RowWriter(const StagePlan& plan, TargetRows& target) : m_plan(plan), m_target(target) {}

    void write(int64_t row, Line& line, int count, const Picks& picks) {
        switch (m_plan.kind) {
            case Kind::YuvToRgb:
                // The colours end up in the line's components, where writeRgb also finds those of
                // an RGB source, so both kinds share the next case.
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

private:
    void writeYuv(int64_t row, Line& line, int count, const Picks& picks) {
        // Mapping has to come first: it turns line.luma from the samples it borrowed to the mapped
        // ones in the line itself, and writeLuma takes what it finds there.
        if (m_plan.mapsYuv) mapYuv(line, count, m_plan.yuvMap);
        m_target.writeLuma(row, line.luma);
        // A row without chroma ends here and saves the spreading.
        if (picks.count == 0) return;
        // Picks count in pixels, while paired chroma has one sample for two of them. Once spread,
        // pixel 6 finds its sample at index 6 instead of 3.
        spreadChroma(line, count);
        uint8_t cb[kRun], cr[kRun];
        pick(cb, line.component[1], picks);
        pick(cr, line.component[2], picks);
        m_target.writeChroma(row, picks, cb, cr);
    }

    void writeRgbAsYuv(int64_t row, const Line& line, int count, const Picks& picks) {
        uint8_t luma[kRun];
        convert(luma, line.component[0], line.component[1], line.component[2], count, 0);
        m_target.writeLuma(row, luma);
        if (picks.count == 0) return;
        // The colours of the picked pixels are packed together first, so the formulas run only
        // over these: 64 pixels at stride 2 cost 32 results each for Cb and Cr.
        uint8_t red[kRun], green[kRun], blue[kRun], cb[kRun], cr[kRun];
        pick(red, line.component[0], picks);
        pick(green, line.component[1], picks);
        pick(blue, line.component[2], picks);
        convert(cb, red, green, blue, picks.count, 1);
        convert(cr, red, green, blue, picks.count, 2);
        m_target.writeChroma(row, picks, cb, cr);
    }

    // c is 0 for luma, 1 for Cb and 2 for Cr. The type of the table entry selects the overload:
    // products drop 14 fraction bits without a clamp, formulas wrap in 16 bits and have a cap.
    void convert(uint8_t* to, const uint8_t* red, const uint8_t* green, const uint8_t* blue, int count, int c) {
        const int row = formulaRow(m_plan.dst.standard);
        if (m_plan.walk.multiplies)
            rgbToYuv(to, red, green, blue, count, kYuvProducts[row].component[c]);
        else
            rgbToYuv(to, red, green, blue, count, kYuvFormulas[row].component[c]);
    }

    const StagePlan& m_plan;
    TargetRows& m_target;
};

void copyBand(const Rect* band, const int32_t* dstPitch, const SourceBinding* source, uint8_t* const* dst,
              const uint8_t* const*, const Stage* stage) {
    SourceRows from(stage->plan, *source, *band);
    TargetRows to(stage->plan, *band, dst, dstPitch);
    alignas(64) uint8_t pixels[kRun * 4];
    // Both sides must stand on the same columns before a row of the run is touched.
    const auto begin = [&](int64_t left, int count) {
        from.setColumns(left, count);
        to.setColumns(left, count);
    };
    forEachRow(stage->plan, *band, begin, [&](int64_t row, int) {
        // A row is written straight from the source where wholeRow offers it; null means that it
        // has to be put together in the buffer.
        const uint8_t* whole = from.wholeRow(row);
        if (!whole) from.copyPixels(row, pixels);
        to.writePixels(row, whole ? whole : pixels);
    });
}

// Turns without resampling. Squares keep the lines on both sides in the cache.
void turnBand(const Rect* band, const int32_t* dstPitch, const SourceBinding* source, uint8_t* const* dst,
              const uint8_t* const* src, const Stage* stage) {
    SourceRows from(stage->plan, *source, *band);
    TargetRows to(stage->plan, *band, dst, dstPitch);
    const Rect& clip = stage->plan.srcClip;
    // The band's first row in source coordinates, in 64 bits so that the origins cannot overflow
    // it: top 100, dstOrgY 20 and srcOrgY 5 give 85.
    const int64_t firstRow = int64_t{band->top} - stage->plan.dstOrgY + stage->plan.srcOrgY;
    // The width is limited because bands wider than a run also pass here, before they are handed
    // to copyBand.
    from.setColumns(band->left, std::min(kRun, band->right - band->left));
    // The tiles ask for one row pointer each and reach their other rows by the pitch, so every row
    // of the band must lie inside the clip. The columns are set only once, so the band must fit
    // into one run.
    const bool whole = band->right - band->left <= kRun && from.wholeRow(band->top) && firstRow >= clip.top &&
                       firstRow + band->bottom - band->top <= clip.bottom;
    if (!whole) return copyBand(band, dstPitch, source, dst, src, stage);
    to.setColumns(band->left, band->right - band->left);
    constexpr int kTile = 32;
    // The last tile takes what is left: 70 rows go as 32, 32 and 6.
    for (int64_t top = band->top; top < band->bottom; top += kTile)
        to.writeTurned(top, from.wholeRow(top), source->pitch[0],
                       static_cast<int>(std::min<int64_t>(kTile, band->bottom - top)));
}

void convertPixels(const Rect* band, const int32_t* dstPitch, const SourceBinding* source, uint8_t* const* dst,
                   const uint8_t* const*, const Stage* stage) {
    SourceRows from(stage->plan, *source, *band);
    TargetRows to(stage->plan, *band, dst, dstPitch);
    RowWriter writer(stage->plan, to);
    Line line;
    const auto begin = [&](int64_t left, int count) {
        from.setColumns(left, count);
        to.setColumns(left, count);
    };
    forEachRow(stage->plan, *band, begin, [&](int64_t row, int count) {
        // The luma may stay in the source's memory, so later steps must write to the components
        // and not through line.luma.
        from.borrow(row, line);
        writer.write(row, line, count, to.chromaPicks(row));
    });
}

// Stages that exchange the axes, row by row of the destination. Nothing but the order differs: chroma comes from the
// same pixels.
void convertTurned(const Rect* band, const int32_t* dstPitch, const SourceBinding* source, uint8_t* const* dst,
                   const uint8_t* const* src, const Stage* stage) {
    const StagePlan& plan = stage->plan;
    // If the source cannot be read by columns, the routines that go by source rows take the same
    // band, with its axes not exchanged.
    if (!SourceColumns::suits(plan, *source))
        return (plan.samePixels ? copyBand : convertPixels)(band, dstPitch, source, dst, src, stage);
    // A band with left 0, top 16, right 640 and bottom 48 becomes 16, 0, 48, 640: each destination
    // row is 32 pixels long and comes from one source column.
    const Rect turned = {band->top, band->left, band->bottom, band->right};
    SourceColumns from(plan, *source);
    TargetRows to = TargetRows::alongDestination(plan, turned, dst, dstPitch);
    RowWriter writer(plan, to);
    Line line;
    alignas(64) uint8_t pixels[kShortRun * 4];
    // Strips of at most kShortRun source rows, which is what the pixel buffer holds; the inner
    // loop then walks all columns of a strip.
    for (int64_t top = turned.left; top < turned.right; top += kShortRun) {
        const int count = static_cast<int>(std::min<int64_t>(kShortRun, turned.right - top));
        // Rows of the source are columns of the target, so both get the same start and count.
        from.setRows(top, count);
        to.setColumns(top, count);
        for (int64_t column = turned.top; column < turned.bottom; ++column) {
            if (plan.samePixels) {
                from.copyPixels(column, pixels);
                to.writePixels(column, pixels);
            } else {
                from.read(column, line);
                writer.write(column, line, count, to.chromaPicks(column));
            }
        }
    }
}

// A walk in blocks, spelt out for each pixel of a block.
struct Block {
    // reader is the latest pixel in walk order that reads chroma, and those after it use its
    // sample. A walk must begin with a reading pixel, since reader is null until then.
    explicit Block(const BlockWalk& walk) {
        const int scale = walk.doubled ? 2 : 1;
        const BlockWalk::Pixel* reader = nullptr;
        for (int i = 0; i < walk.count; ++i) {
            const BlockWalk::Pixel& pixel = walk.pixels[i];
            if (pixel.readsChroma) reader = &pixel;
            for (int y = 0; y < scale; ++y)
                for (int x = 0; x < scale; ++x) {
                    // A doubled pixel fills two by two cells: row 1, column 0 covers rows 2 and 3
                    // of columns 0 and 1. All four point at the top left cell of the reader's
                    // square.
                    const int row = pixel.row * scale + y, column = pixel.column * scale + x;
                    chromaRow[row][column] = static_cast<uint8_t>(reader->row * scale);
                    chromaColumn[row][column] = static_cast<uint8_t>(reader->column * scale);
                    stores[row][column] = pixel.storesChroma;
                    sharesChroma = sharesChroma || reader != &pixel;
                }
        }
    }
    // Nothing clears these tables, so the walk has to visit each cell that is looked up later.
    uint8_t chromaRow[4][4], chromaColumn[4][4];
    bool stores[4][4];
    bool sharesChroma = false;
};

void shareChroma(Line* lines, const Block& block, const BlockWalk& walk, int count) {
    // Blocks are handled whole: a count that is no multiple of walk.width would take the last one
    // past the run.
    for (int left = 0; left < count; left += walk.width)
        for (int c = 1; c < 3; ++c) {
            // The block is gathered completely before anything is stored, as a row overwritten
            // early may be the one that a later row reads from.
            uint8_t read[4][4];
            for (int row = 0; row < walk.height; ++row)
                for (int column = 0; column < walk.width; ++column)
                    read[row][column] =
                        lines[block.chromaRow[row][column]].component[c][left + block.chromaColumn[row][column]];
            for (int row = 0; row < walk.height; ++row)
                std::memcpy(lines[row].component[c] + left, read[row], walk.width);
        }
}

// Colours with error carries, in the order of the walk. Doubled pixels are computed once.
void convertInOrder(Line* lines, const StagePlan& plan, int count, ErrorCarry& error) {
    const BlockWalk& walk = plan.walk;
    const int scale = walk.doubled ? 2 : 1;
    for (int left = 0; left < count; left += walk.width)
        for (int i = 0; i < walk.count; ++i) {
            const int row = walk.pixels[i].row * scale, column = left + walk.pixels[i].column * scale;
            // The colours replace the pixel's chroma, so pixels that share it need their own
            // copies by now. That is why shareChroma runs earlier.
            yuvToRgb(lines[row], column, plan.rgbTables, error);
            for (int c = 0; c < 3; ++c)
                for (int y = 0; y < scale; ++y)
                    for (int x = 0; x < scale; ++x)
                        lines[row + y].component[c][column + x] = lines[row].component[c][column];
        }
}

// The chroma that a row of blocks stores; like the samples, it comes in every column or in every second.
Picks blockPicks(const Block& block, const BlockWalk& walk, int row, int count) {
    // The first two columns stand for the whole row, so wider blocks must repeat their pattern.
    const bool *stores = block.stores[row], left = stores[0], right = walk.width > 1 && stores[1];
    if (!left && !right) return {};
    const int stride = left && right ? 1 : 2;
    // For 16 pixels, the left column alone gives 8 picks, 0 to 14 in steps of 2; the right one
    // alone gives 1 to 15. The last field is the final column of the run.
    return {count / stride, left ? 0 : 1, stride, count - 1};
}

void convertBlocks(const Rect* band, const int32_t* dstPitch, const SourceBinding* source, uint8_t* const* dst,
                   const uint8_t* const*, const Stage* stage) {
    const StagePlan& plan = stage->plan;
    const BlockWalk& walk = plan.walk;
    const Block block(walk);
    SourceRows from(plan, *source, *band);
    TargetRows to(plan, *band, dst, dstPitch);
    RowWriter writer(plan, to);
    Line lines[4];
    ErrorCarry error;
    // Errors run through a whole row of blocks, so here rows come first and runs second.
    for (int64_t top = band->top; top < band->bottom; top += walk.height) {
        // Nothing is carried from one row of blocks to the next, while the runs inside a row hand
        // their errors on.
        error.restart(plan.rgbTables);
        forEachRun(stage->plan, *band, [&](int64_t left, int count) {
            from.setColumns(left, count);
            to.setColumns(left, count);
            // Reads instead of borrowing, because the next steps write into the components and
            // convertInOrder looks for luma in the first of them.
            for (int row = 0; row < walk.height; ++row) from.read(top + row, lines[row]);
            // For an RGB source, components 1 and 2 are green and blue, which belong to their own
            // pixel.
            if (block.sharesChroma && !plan.src.rgb()) shareChroma(lines, block, walk, count);
            if (walk.carriesError) convertInOrder(lines, plan, count, error);
            for (int row = 0; row < walk.height; ++row) {
                // These lines hold RGB already, and the writer would convert them once more.
                if (walk.carriesError) {
                    to.writeRgb(top + row, lines[row]);
                    continue;
                }
                // Empty picks make the writer stop after luma.
                const bool storesChroma = plan.dst.components == 3;
                writer.write(top + row, lines[row], count,
                             storesChroma ? blockPicks(block, walk, row, count) : Picks{});
            }
        });
    }
}

}  // namespace

Result select(const StagePlan& plan, Routine& routine) {
    routine.code = nullptr;
    // Tested before transpose, so a plan that both turns and goes by blocks ends up here as well.
    if (!plan.samePixels && plan.loop != Loop::AnyToAny)
        routine.run = convertBlocks;
    else if (plan.transpose)
        routine.run = plan.samePixels && plan.sameSize ? turnBand : convertTurned;
    else
        routine.run = plan.samePixels ? copyBand : convertPixels;
    return kOk;
}

}  // namespace postprocess::portable
