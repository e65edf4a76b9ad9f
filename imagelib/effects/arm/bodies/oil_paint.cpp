#include "imagelib/effects/arm/bodies/bodies.h"
#include "imagelib/effects/arm/bodies/colours.h"
#include "imagelib/effects/arm/bodies/places.h"
#include "imagelib/effects/neighbour/states.h"

namespace effects::arm {

namespace {

// It moves along a row, and counts how often it covers each brightness. Its colour is that of the last pixel that made
// some brightness the most frequent one.
class Brush {
public:
    explicit Brush(Loop& loop)
        : m_loop(loop),
          m_code(loop.code),
          m_places(loop),
          m_state(stateOf<OilPaintState>(loop.stage)),
          m_size(m_state.record.brush),
          m_pitch(loop.stage.image.width + m_size) {}

    // Uses r3 to r12 and lr.
    void beginRow() {
        m_places.beginRow();
        const Assembler::Jump goesOn = m_loop.jumpAfterFirstRow();
        findShades();
        m_loop.loadTable(r3, kRoomTable);
        loadFirstColumn(r4);
        m_code.sub(r3, r3, r4);
        const Assembler::Jump isFound = m_code.jump();
        m_code.land(goesOn);
        m_code.ldr(r3, sp, ownWord(kShades));
        m_code.addConstant(r3, r3, m_pitch);
        m_code.land(isFound);
        m_code.str(r3, sp, ownWord(kShades));
        setDown();
    }
    // Uses r7 and lr.
    void readColor() {
        constexpr Register kColumn = r4, kPixel = r7;
        m_code.mov(kColumn, kBestX);
        m_places.limitColumn(kColumn, lr);
        m_places.find(kPixel, kColumn, kBestY, lr);
        m_loop.pixels.readAt(kPixel, kComponent, lr);
    }
    // Uses r3 to r7 and lr.
    void moveOn() {
        m_code.addConstant(kX, kX, 1);
        m_code.ldr(kPlace, sp, ownWord(kShades));
        m_code.add(kPlace, kPlace, kX);
        loadFirstRow(kY);
        m_code.addConstant(lr, kY, m_size);
        const uint32_t nextRow = m_code.here();
        m_code.ldrb(kShade, kPlace, -m_size);
        count(-1);
        add();
        m_code.addConstant(kPlace, kPlace, m_pitch);
        m_code.addConstant(kY, kY, 1);
        m_code.cmp(kY, lr);
        m_code.when(Condition::NotEqual).branch(nextRow);
    }

private:
    // On the stack. The shades of the brush's first row, as if they began with the picture's first column.
    enum Own { kOwnCounts = Places::kOwn, kShades = kOwnCounts + 32, kNextShades, kNextY, kEndY, kFirst, kLast };
    // Of the column that the brush came to last, and of its colour.
    static constexpr Register kX = r8, kBest = r9, kBestX = r10, kBestY = r11, kCounts = r12;
    static constexpr Register kPlace = r3, kY = r4, kShade = r5, kTimes = r6, kMost = r7;

    void loadFirstColumn(Register to) {
        m_loop.loadColumn(to);
        m_code.addConstant(to, to, -(m_size / 2));
    }
    void loadFirstRow(Register to) {
        m_code.ldr(to, sp, offsetof(Frame, y));
        m_code.addConstant(to, to, -(m_size / 2));
    }

    // How bright the pixels are, in 32 steps: a byte for each that the brush touches on its way through the rectangle.
    void findShades() {
        constexpr Luma15 kWeights = {{r8, r9, r10}}, kSwapped = {{r10, r9, r8}};
        constexpr Register kPixel = r7, kShade = r11, kNext = r12, kNextEnd = lr;
        const int32_t bytes = m_loop.pixels.bytes();
        kWeights.hold(m_code);
        m_loop.loadTable(r3, kRoomTable);
        m_code.str(r3, sp, ownWord(kNextShades));
        loadFirstRow(r3);
        m_code.str(r3, sp, ownWord(kNextY));
        m_code.ldr(r4, sp, offsetof(Frame, lines));
        m_code.add(r3, r3, r4);
        m_code.addConstant(r3, r3, m_size - 1);
        m_code.str(r3, sp, ownWord(kEndY));

        const uint32_t nextRow = m_code.here();
        m_code.ldr(r4, sp, ownWord(kNextY));
        m_places.findRow(kPixel, r4, r3);
        m_code.str(kPixel, sp, ownWord(kFirst));
        m_code.addConstant(r3, kPixel, (m_loop.stage.image.width - 1) * bytes);
        m_code.str(r3, sp, ownWord(kLast));
        loadFirstColumn(r3);
        m_code.setConstant(r4, bytes);
        m_code.mla(kNext, r4, r3, kPixel);
        m_code.sub(kNextEnd, kEnd, kTo);
        m_code.add(kNextEnd, kNextEnd, kNext);
        m_code.addConstant(kNextEnd, kNextEnd, m_size * bytes);
        m_code.ldr(kShade, sp, ownWord(kNextShades));
        m_code.addConstant(r3, kShade, m_pitch);
        m_code.str(r3, sp, ownWord(kNextShades));

        const uint32_t nextPixel = m_code.here();
        // Beyond the picture lies its edge.
        m_code.mov(kPixel, kNext);
        m_code.ldr(r3, sp, ownWord(kFirst));
        m_code.limitFromBelow(kPixel, r3);
        m_code.ldr(r3, sp, ownWord(kLast));
        m_code.limitFromAbove(kPixel, r3);
        m_loop.pixels.readAt(kPixel, kComponent, r3);
        (m_state.blue ? kWeights : kSwapped).make(m_loop, r3);
        m_code.mov(r3, lsr(r3, 3));
        m_code.strb(r3, kShade, Then{1});
        m_code.addConstant(kNext, kNext, bytes);
        m_code.cmp(kNext, kNextEnd);
        m_code.when(Condition::NotEqual).branch(nextPixel);

        m_code.ldr(r3, sp, ownWord(kNextY));
        m_code.addConstant(r3, r3, 1);
        m_code.str(r3, sp, ownWord(kNextY));
        m_code.ldr(r4, sp, ownWord(kEndY));
        m_code.cmp(r3, r4);
        m_code.when(Condition::NotEqual).branch(nextRow);
    }

    // On the rectangle's first column.
    void setDown() {
        m_code.addConstant(kCounts, sp, ownWord(kOwnCounts));
        m_code.mov(r3, 0);
        m_code.mov(r4, kCounts);
        m_code.addConstant(r5, kCounts, 32 * 4);
        const uint32_t nextCount = m_code.here();
        m_code.str(r3, r4, Then{4});
        m_code.cmp(r4, r5);
        m_code.when(Condition::NotEqual).branch(nextCount);

        m_code.mov(kBest, 0);
        loadFirstColumn(kX);
        m_code.ldr(kPlace, sp, ownWord(kShades));
        m_code.add(kPlace, kPlace, kX);
        loadFirstRow(kY);
        m_code.addConstant(r5, kY, m_size);
        m_code.str(r5, sp, ownWord(kEndY));
        const uint32_t nextRow = m_code.here();
        m_code.addConstant(lr, kX, m_size);
        const uint32_t nextColumn = m_code.here();
        add();
        m_code.addConstant(kPlace, kPlace, 1);
        m_code.addConstant(kX, kX, 1);
        m_code.cmp(kX, lr);
        m_code.when(Condition::NotEqual).branch(nextColumn);
        m_code.addConstant(kX, kX, -m_size);
        m_code.addConstant(kPlace, kPlace, m_pitch - m_size);
        m_code.addConstant(kY, kY, 1);
        m_code.ldr(r5, sp, ownWord(kEndY));
        m_code.cmp(kY, r5);
        m_code.when(Condition::NotEqual).branch(nextRow);
        m_code.addConstant(kX, kX, m_size - 1);
    }

    void count(int32_t change) {
        m_code.ldr(kTimes, kCounts, lsl(kShade, 2));
        m_code.addConstant(kTimes, kTimes, change);
        m_code.str(kTimes, kCounts, lsl(kShade, 2));
    }
    void add() {
        m_code.ldrb(kShade, kPlace);
        count(1);
        m_code.ldr(kMost, kCounts, lsl(kBest, 2));
        m_code.cmp(kTimes, kMost);
        m_code.when(Condition::GreaterEqual).mov(kBest, kShade);
        m_code.when(Condition::GreaterEqual).mov(kBestX, kX);
        m_code.when(Condition::GreaterEqual).mov(kBestY, kY);
    }

    Loop& m_loop;
    Assembler& m_code;
    Places m_places;
    const OilPaintState& m_state;
    const int32_t m_size, m_pitch;
};

}  // namespace

void MDyn_OilPaint(Loop& loop) {
    Brush brush(loop);
    loop.write([&] { brush.beginRow(); },
               [&] {
                   loop.pixels.read();
                   brush.readColor();
                   loop.pixels.write();
                   brush.moveOn();
               });
}

}  // namespace effects::arm
