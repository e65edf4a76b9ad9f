#pragma once

#include "imaging/vector/fill_style.h"
#include "imaging/vector/math.h"
#include "imaging/vector/outline.h"
#include "imaging/vector/point_in_shape.h"
#include "imaging/vector/records.h"

// A piece of path: 2 points are a line, 3 a quadratic, 4 a cubic curve.
struct GEdge {
    GEdge* next = nullptr;
    int points = 0;
    _GPOINT p[4];     // where the scan converter draws
    _GPOINT user[4];  // as the caller gave them: pens are round there
    int pen = 0;      // 0: not stroked
    int winding = 0;  // what crossing it downwards adds to the winding number
    GOutline outline;
};

// A straight line on its way down through the rows. Places are in samples, of which a pixel has 4 x 4.
struct GEdgeActive {
    GEdgeActive* next = nullptr;
    int pen = 0;
    int16_t winding = 0;
    int32_t row = 0, rowsLeft = 0;
    int32_t x = 0, step = 0;                       // whole samples
    int32_t error = 0, remainder = 0, height = 0;  // and their fraction
};

// From this row of samples on, the winding number at the left side of the clip box is another one.
struct GSumPen {
    GSumPen* next = nullptr;
    int pen = 0;
    int32_t row = 0;
    int winding = 0;
};

// What fills the shape (pen 0) or one pen's strokes, while the rows go by.
struct GActivePen {
    const _GPEN* pen = nullptr;
    GEdgeActive* lines = nullptr;
    int32_t winding = 0;  // at the left side
};

// The clip box in samples; right and bottom lie outside.
struct GClip {
    int32_t left = 0, top = 0, right = 0, bottom = 0;
    bool isEmpty() const { return left >= right || top >= bottom; }
};

// The scan converter. Path commands become pieces, pieces become lines, and lines leave a mark in each row of samples
// where they cross it. The sum of the marks from the left is the winding number.
//
// Its pixels are as large as 1, 2 or 4 pixels of the offscreen, by quality. All places count from the offscreen's first
// pixel and stay within kFar, so that sums of two fit 32 bits.
class GMeshAa {
public:
    static constexpr GFixed kFar = (1 << 30) - 1;
    static constexpr int kSampleBits = 13;  // of a coordinate within one sample

    GMeshAa() = default;
    ~GMeshAa();

    // The offscreen's rectangle. False: no memory.
    bool Create(int32_t left, int32_t top, int32_t width, int32_t height);

    GCanvasMode canvasMode = kColours;
    bool swapRedBlue = false;
    uint32_t error = 0;  // bit 0: no memory

    // 0, 1, 2: one pixel here is 1, 2, 4 pixels of the offscreen, each way.
    void setScale(int shift) { m_shift = shift; }
    void SetTransform(const GMatrix& matrix);
    // Answers the part of it that lies in the offscreen, counted from its first pixel.
    __tag_rect SetClipBox(const __tag_rect& box);
    void SetBrushes(const void* const* brushes, int32_t count);
    void UseBrush(int32_t a, int32_t b);
    void SetPens(const _GPEN* const* pens, int32_t count);
    void UsePen(int32_t index);

    // With a point, the shape is tested and not drawn.
    void BeginDraw(uint32_t rule, _EFillLayer layer, const _GPOINT* testPoint);
    int32_t DoShapeFill(GOffscreen& offscreen);
    // Forgets the shape.
    void releaseEdges();

    void YglMoveTo(_GPOINT to);
    void YglLineTo(_GPOINT to);
    void YglCurveTo(_GPOINT control, _GPOINT to);
    void YglCubicCurveTo(_GPOINT control1, _GPOINT control2, _GPOINT to);
    void yglArcTo(GFixed rx, GFixed ry, GFixed degrees, bool largeArc, bool sweep, _GPOINT to);

    // --- For strokes.
    // A line of the filled shape (pen 0) or of a pen's outline. The winding counts for the way from `from` to `to`.
    void AddLine(int pen, _GPOINT from, _GPOINT to, int winding);
    void AddCurve(int pen, const _GPOINT* p, int points, int winding);
    _GPOINT toDevice(_GPOINT user) const;
    // An offset, which doesn't move with the matrix's translation.
    _GPOINT toDeviceOffset(_GPOINT user) const;
    bool isMirrored() const { return int64_t{m_matrix.a} * m_matrix.d < int64_t{m_matrix.b} * m_matrix.c; }
    // Null: draws nothing.
    const _GPEN* visiblePen(int index) const;

private:
    // Path.
    void addPiece(const _GPOINT* user, int points);
    GEdge* AddEdge(const _GPOINT* device, const _GPOINT* user, int points);
    void EndLineJoin();
    GDash startOfDashes() const;

    // Fill.
    void addSum(int pen, int32_t row, int winding);
    void step(GActivePen& pen, int row);
    void readLeftSide(GActivePen& pen, int index, int row, int16_t (&windings)[4]);
    int nextTouched(int column) const;
    void clearCells();
    template <int Scale>
    void renderRows(GActivePen* pens, int count, GOffscreen& offscreen);
    template <int Scale>
    void renderFill(int y, const int16_t (&windings)[4], GOffscreen& offscreen);
    template <int Scale, class Painter>
    void paintRow(int y, const int16_t (&windings)[4], Painter painter) const;
    void destroyBrushes();

    // The offscreen and what is drawn on it.
    int64_t m_left = 0, m_top = 0;
    int m_width = 0, m_height = 0, m_shift = 0;
    GMatrix m_userMatrix, m_matrix;  // as given, and in the size of our pixels
    GClip m_clip;
    __tag_rect m_clipPixels = {};
    uint32_t m_rule = kNonZeroRule;
    _EFillLayer m_layer = kFillMono;
    bool m_testing = false;
    GPointInShape m_test;

    // Brushes and pens. Number 0 is none.
    GArray<GFillStyle*> m_styles;
    int m_styleCount = 0, m_styleA = 0, m_styleB = 0;
    const _GPEN* const* m_pens = nullptr;
    int m_penCount = 0, m_pen = 0;

    // The path so far.
    _GPOINT m_current = {}, m_lastUser = {};
    GDash m_dash;
    struct {
        GEdge *first = nullptr, *previous = nullptr;  // null: nothing to join to
        _GPOINT firstStart = {}, firstEnd = {}, previousStart = {};
        bool atStart = false;
    } m_join;
    GRecords<GEdge> m_edges{error};
    GEdge *m_firstEdge = nullptr, *m_lastEdge = nullptr;

    // What is to be drawn, by the row in which it begins.
    GRecords<GEdgeActive> m_lines{error};
    GRecords<GSumPen> m_sums{error};
    GArray<GEdgeActive*> m_lineRows;
    GArray<GSumPen*> m_sumRows;

    // One row: 4 x 4 marks a pixel, and a bit for each pixel that has any.
    struct Cell {
        int16_t marks[4][4];  // by column, then row
    };
    GArray<Cell> m_cells;
    GArray<uint64_t> m_touched;
    int m_firstTouched = 0, m_endTouched = 0;  // words of it
};
