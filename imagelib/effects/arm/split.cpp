/*
 * Runs a stage's generated routines over one band: aligned parts go to the routine for four pixels
 * at a time, the rest to the one for single pixels. MProcessImage lets the body refuse, reserves
 * the stage's room, then cuts the area into pieces that don't overlap. For each piece, the
 * addresses of its rows are written into that room and handed over in a Call. The pieces share the
 * room and overwrite each other's lines, so they must run one after another. The body's finish
 * step comes after the last piece.
 */
#include "imagelib/effects/arm/split.h"

#include "imagelib/effects/arm/arm.h"
#include "imagelib/effects/arm/bodies/bodies.h"
#include "platform/rect.h"

namespace effects::arm {

namespace {

Address addressOf(const void* pointer) { return static_cast<Address>(reinterpret_cast<uintptr_t>(pointer)); }

// Looks at the rows as the routine gets them: planes may have been moved, or rows kept in a store.
bool isAligned(const Stage& stage, const Band& band) {
    // One test covers both numbers: a low bit set in either the origin or the pitch survives the
    // |, and rows that lie a pitch apart stay aligned only if both are multiples of 4.
    const auto isMultiple = [](const Rows& rows, uintptr_t offset = 0) {
        return (((rows.origin + offset) | static_cast<uintptr_t>(rows.pitch)) & 3) == 0;
    };
    if (!isMultiple(band.to[0]) || !isMultiple(band.from[0])) return false;
    // Second pictures and masks have columns of their own.
    const auto before = [](const Placed& placed, int32_t bytes) {
        // Leads back to where column 0 of the image would lie in this picture, because cores are
        // cut by image columns. For x = 4 and 3 bytes it is -12, still a multiple of 4; unsigned
        // wraparound keeps the low two bits right.
        return uintptr_t{0} - static_cast<uintptr_t>(placed.x) * static_cast<uintptr_t>(bytes);
    };
    if (band.picture && !isMultiple(band.picture->rows[0], before(*band.picture, stage.layout.sampleBytes[0])))
        return false;
    return !band.mask || isMultiple(band.mask->rows[0], before(*band.mask, 1));
}

// The lines of one plane, from the first one that is read.
PlaneCall fill(Line* lines, const Stage& stage, const Band& band, const Rect& area, int plane) {
    const int32_t above = stage.routines.above, below = stage.routines.below;
    const Cell cell = cellOf(stage.layout, plane);
    const int32_t first = cell.firstRow(area.top), end = cell.endRow(area.bottom);
    const int32_t column = cell.firstColumn(area.left), x = cell.lastX(column, area.right);
    const auto offset = static_cast<size_t>(column) * static_cast<size_t>(cell.bytes);
    const auto rowBeyond = stage.routines.body->rowBeyond;
    for (int32_t row = first - above; row < end + below; ++row) {
        Line& line = lines[row - first + above];
        line.from = addressOf(band.from[plane][rowBeyond ? rowBeyond(row, stage.image.height) : row] + offset);
        // Rows above and below the area are only read, so they get a source and nothing else.
        if (row < first || row >= end) continue;
        line.to = addressOf(band.to[plane][row] + offset);
        // A sample goes by the last of its pixels.
        const int32_t y = cell.lastY(row, area.bottom);
        if (const auto numbersAt = stage.routines.body->numbersAt)
            line.numbers = numbersAt(stage, band.area, plane, x, y);
        if (const Placed* const picture = band.picture)
            line.picture = addressOf(picture->rows[plane][(y - picture->y) / cell.down] +
                                     static_cast<size_t>((x - picture->x) / cell.across * cell.bytes));
        if (const Placed* const mask = band.mask) line.mask = addressOf(mask->rows[0][y - mask->y] + x - mask->x);
    }
    // Points at the first written row, not at the start of the array: the body finds the rows
    // above it at negative indices.
    return {addressOf(lines + above), end - first, (cell.endColumn(area.right) - column) * cell.bytes};
}

// How many lines a plane has at most.
size_t lineCount(const Stage& stage, const Rect& area) {
    return static_cast<size_t>(heightOf(area) + stage.routines.above + stage.routines.below);
}

void runPiece(Stage& stage, const Band& band, const Piece& piece) {
    const Body& body = *stage.routines.body;
    Call call = {};
    if (body.tables) {
        const auto tables = body.tables(stage);
        for (size_t i = 0; i < tables.size(); ++i) call.tables[i] = addressOf(tables[i]);
    }
    Line* lines = reinterpret_cast<Line*>(stage.routines.room.data());
    for (int plane = 0; plane < stage.layout.planeCount; ++plane) {
        if ((plane ? stage.chroma : stage.luma) != PlaneRule::Written) continue;
        call.planes[plane] = fill(lines, stage, band, piece.area, plane);
        lines += lineCount(stage, piece.area);
    }
    // Follows the lines of the last written plane, so its address changes with the height of the
    // piece.
    if (body.room) call.tables[kRoomTable] = addressOf(lines);
    call.x = piece.area.left;
    call.y = piece.area.top;
    (piece.inBlocks ? stage.routines.blocks : stage.routines.pixels).run(call);
}

}  // namespace

void Pieces::add(const Rect& area, bool inBlocks) {
    // Nothing checks the bound of five; split keeps to it with one core and at most four borders.
    // Empty areas take no place.
    if (!isEmpty(area)) piece[count++] = {area, inBlocks};
}

// Limits each edge by itself, so a rectangle wholly outside becomes empty: columns 12 to 20 within
// 0 to 10 become 10 to 10. The bound's own edges must be in order, as std::clamp demands.
void AdjustRect(Rect* rect, const Rect* bound) {
    rect->left = std::clamp(rect->left, bound->left, bound->right);
    rect->right = std::clamp(rect->right, bound->left, bound->right);
    rect->top = std::clamp(rect->top, bound->top, bound->bottom);
    rect->bottom = std::clamp(rect->bottom, bound->top, bound->bottom);
}

Pieces split(const Stage& stage, const Rect& area, bool isAligned) {
    Pieces pieces;
    const auto staysWhole = stage.routines.body->staysWhole;
    if (staysWhole && staysWhole(stage, area)) {
        pieces.add(area, false);
        return pieces;
    }
    const bool hasBlocks = stage.routines.blocks.entry;
    if (stage.effect->isMerge) {
        // A low bit in one edge is enough to send the whole merge to single pixels: 4, 0, 12, 8
        // pass, but 13 as the right edge doesn't.
        const bool isWhole = !((area.left | area.top | area.right | area.bottom) & 3);
        pieces.add(area, hasBlocks && isAligned && isWhole);
        return pieces;
    }
    Rect core = {};
    if (isAligned) {
        // Rounds inwards to multiples of 4: columns 3 to 13 give a core from 4 to 12.
        core = {(area.left + 3) & ~3, area.top, area.right & ~3, area.bottom};
        if (!isRgb(stage.layout)) {
            core.top = (area.top + 1) & ~1;
            core.bottom = area.bottom & ~1;
        }
        // Columns 5 to 7 round to 8 and 4. The core is then made empty at 4, and the right border,
        // limited to the area, covers 5 to 7.
        core.left = std::min(core.left, core.right);
        core.top = std::min(core.top, core.bottom);
    }
    if (!isEmpty(core)) pieces.add(core, hasBlocks);
    const auto addBorder = [&](Rect border) {
        AdjustRect(&border, &area);
        pieces.add(border, false);
    };
    // The upper and lower borders take the full width, the side ones only the core's height, so no
    // pixel is done twice.
    if (core.top != area.top) addBorder({area.left, area.top, area.right, core.top});
    if (core.bottom != area.bottom) addBorder({area.left, core.bottom, area.right, area.bottom});
    if (core.left != area.left) addBorder({area.left, core.top, core.left, core.bottom});
    if (core.right != area.right) addBorder({core.right, core.top, area.right, core.bottom});
    return pieces;
}

Result MProcessImage(Stage& stage, const Band& band) {
    const Body& body = *stage.routines.body;
    if (body.refuses && body.refuses(stage, band.area)) return kBadArgument;
    const size_t lines = static_cast<size_t>(stage.layout.planeCount) * lineCount(stage, band.area);
    // Reserved for the whole band before any piece runs; no piece is higher than the band, so its
    // lines fit.
    if (!stage.routines.room.reserve(lines * sizeof(Line) + (body.room ? body.room(stage, band.area) : 0)))
        return kNoMemory;
    const Pieces pieces = split(stage, band.area, isAligned(stage, band));
    const int across = cellOf(stage.layout, 2).across;
    for (int i = 0; i < pieces.count; ++i) {
        Piece piece = pieces.piece[i];
        // A last sample that lost a pixel goes by another one than those before it.
        const Rect& area = piece.area;
        // With two pixels to a sample, columns 0 to 9 run as 0 to 8 and 8 to 9.
        const int32_t whole = area.right / across * across;
        if (whole > area.left && whole < area.right) {
            runPiece(stage, band, {{area.left, area.top, whole, area.bottom}, piece.inBlocks});
            // `area` refers to this piece, so its left edge may move only after the whole samples
            // have run.
            piece.area.left = whole;
        }
        runPiece(stage, band, piece);
    }
    if (body.finish) body.finish(stage, band.area);
    return kOk;
}

}  // namespace effects::arm
