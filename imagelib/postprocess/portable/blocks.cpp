/*
 * Converts bands in which pixels are visited block by block, so that they can share a chroma
 * sample or pass rounding errors on. The walk is first unrolled into tables with an entry for each
 * cell. Each row of blocks is then cut into runs: all its rows are read, shared chroma is handed
 * out, errors are carried if the walk asks for it, and the rows are written. Sharing and carrying
 * work in place, so this order cannot change.
 */
#include "imagelib/postprocess/portable/blocks.h"

#include <cstring>

#include "imagelib/postprocess/portable/colour_rows.h"
#include "imagelib/postprocess/portable/row_writer.h"
#include "imagelib/postprocess/portable/source_rows.h"
#include "imagelib/postprocess/portable/target_rows.h"

namespace postprocess::portable {
namespace {

// A walk in blocks, spelt out for each pixel of a block.
struct Block {
    explicit Block(const BlockWalk& walk) {
        const int scale = walk.doubled ? 2 : 1;
        const BlockWalk::Pixel* reader = nullptr;
        for (int i = 0; i < walk.count; ++i) {
            const BlockWalk::Pixel& pixel = walk.pixels[i];
            // This pixel supplies the chroma until another one reads. The first pixel of a walk
            // has to be a reader, as there is no supplier before it.
            if (pixel.readsChroma) reader = &pixel;
            for (int y = 0; y < scale; ++y)
                for (int x = 0; x < scale; ++x) {
                    // With doubling, walk pixel (1, 1) fills rows and columns 2 and 3, so two
                    // pixels a side use up the four by four tables.
                    const int row = pixel.row * scale + y, column = pixel.column * scale + x;
                    chromaRow[row][column] = static_cast<uint8_t>(reader->row * scale);
                    chromaColumn[row][column] = static_cast<uint8_t>(reader->column * scale);
                    stores[row][column] = pixel.storesChroma;
                    sharesChroma = sharesChroma || reader != &pixel;
                }
        }
    }
    uint8_t chromaRow[4][4], chromaColumn[4][4];
    bool stores[4][4];
    bool sharesChroma = false;
};

void shareChroma(Line* lines, const Block& block, const BlockWalk& walk, int count) {
    for (int left = 0; left < count; left += walk.width)
        for (int c = 1; c < 3; ++c) {
            // Holds the looked-up samples until the block is complete; direct writes could hand a
            // changed sample to a later row.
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
            // Takes luma from component 0 and leaves red there, so a walk may visit each pixel
            // just once.
            yuvToRgb(lines[row], column, plan.rgbTables, error);
            // The other cells of a doubled pixel copy its result and therefore add nothing to the
            // error.
            for (int c = 0; c < 3; ++c)
                for (int y = 0; y < scale; ++y)
                    for (int x = 0; x < scale; ++x)
                        lines[row + y].component[c][column + x] = lines[row].component[c][column];
        }
}

// The chroma that a row of blocks stores; like the samples, it comes in every column or in every second.
Picks blockPicks(const Block& block, const BlockWalk& walk, int row, int count) {
    // The second column is looked at only if the block has one, since its entry is otherwise
    // unset.
    const bool *stores = block.stores[row], left = stores[0], right = walk.width > 1 && stores[1];
    if (!left && !right) return {};
    const int stride = left && right ? 1 : 2;
    // With a count of 32 and only the right column storing, this is 16 picks: 1, 3 and so on up to
    // 31.
    return {count / stride, left ? 0 : 1, stride, count - 1};
}

}  // namespace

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
        error.restart(plan.rgbTables);
        forEachRun(stage->plan, *band, [&](int64_t left, int count) {
            from.setColumns(left, count);
            to.setColumns(left, count);
            // All rows of the block must be in memory before chroma is shared, as a pixel can take
            // its sample from another row.
            for (int row = 0; row < walk.height; ++row) from.read(top + row, lines[row]);
            if (block.sharesChroma && !plan.src.rgb()) shareChroma(lines, block, walk, count);
            if (walk.carriesError) convertInOrder(lines, plan, count, error);
            for (int row = 0; row < walk.height; ++row) {
                if (walk.carriesError) {
                    to.writeRgb(top + row, lines[row]);
                    continue;
                }
                // Targets without three components get no picks, and the writer leaves after luma.
                const bool storesChroma = plan.dst.components == 3;
                writer.write(top + row, lines[row], count,
                             storesChroma ? blockPicks(block, walk, row, count) : Picks{});
            }
        });
    }
}

}  // namespace postprocess::portable
