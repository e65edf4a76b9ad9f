#include "imagelib/text/context.h"

namespace {

struct Point {
    int x, y;
};

class PathWriter {
public:
    PathWriter(const GlyphOutline& outline, SvgWriter& svg)
        : m_outline(outline), m_shift(outline.xMin - outline.leftSideBearing), m_svg(svg) {}

    void writeContour(int start, int end) {
        m_svg << "M";
        write(at(start));
        // The first point counts as one on the curve, whatever it says.
        int i = start + 1;
        while (i <= end) {
            if (isOnCurve(i)) {
                writeLine(at(i - 1), at(i));
                ++i;
            } else {
                i = writeCurves(i, start, end);
            }
        }
        if (isOnCurve(end)) writeLine(at(end), at(start));
        m_svg << "Z";
    }

private:
    bool isOnCurve(int i) const { return m_outline.flags[i] & 1; }
    Point at(int i) const { return {m_outline.xCoordinates[i] - m_shift, m_outline.yCoordinates[i]}; }
    // Halved before the shift, so that all letters round alike.
    Point between(int i, int j) const {
        return {((m_outline.xCoordinates[i] + m_outline.xCoordinates[j]) >> 1) - m_shift,
                (m_outline.yCoordinates[i] + m_outline.yCoordinates[j]) >> 1};
    }

    void write(Point point) { m_svg << point.x << " " << point.y; }
    void writeLine(Point from, Point to) {
        if (from.x == to.x)
            m_svg << "V" << to.y;
        else if (from.y == to.y)
            m_svg << "H" << to.x;
        else {
            m_svg << "L";
            write(to);
        }
    }

    // From control point i on, as long as control points follow each other. "T" reflects the last control point, which
    // gives the next one, since the points that the file leaves out lie halfway. Answers the next point to write.
    int writeCurves(int i, int start, int end) {
        m_svg << "Q";
        write(at(i));
        m_svg << " ";
        for (;; ++i) {
            const bool isLast = i == end;
            const bool isFollowedByCurve = !isLast && !isOnCurve(i + 1);
            write(isLast ? at(start) : isFollowedByCurve ? between(i, i + 1) : at(i + 1));
            if (!isFollowedByCurve) return i + 2;
            m_svg << "T";
        }
    }

    const GlyphOutline& m_outline;
    const int m_shift;
    SvgWriter& m_svg;
};

}  // namespace

void writePathData(const GlyphOutline& outline, SvgWriter& svg) {
    PathWriter writer(outline, svg);
    for (int i = 0, start = 0; i < outline.numberOfContours; ++i) {
        writer.writeContour(start, outline.endPtsOfContours[i]);
        start = outline.endPtsOfContours[i] + 1;
    }
}
