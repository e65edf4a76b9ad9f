#include "imagelib/effects/arm/bodies.h"

namespace effects::arm {

// Part of a photo must have the columns that its own ones mirror.
bool lacksMirrored(const Stage& stage, const Rect& area) {
    const int32_t width = stage.image.width;
    return area.right > width / 2 && width - area.right < area.left;
}

// The right half becomes the left one's mirror image.
void writeMirror(Loop& loop) {
    constexpr Register kRow = r8, kColumn = r9, kMiddle = r10, kLast = r11, kSource = r12;
    const int32_t width = loop.stage.image.width, bytes = loop.pixels.bytes();
    Assembler& code = loop.code;
    loop.write(
        [&] {
            code.ldr(lr, sp, offsetof(Frame, call));
            code.ldr(kColumn, lr, offsetof(Call, x));
            code.setConstant(lr, -bytes);
            code.mla(kRow, lr, kColumn, kFrom);
            code.setConstant(kMiddle, width / 2);
            code.setConstant(kLast, width - 1);
        },
        [&] {
            code.mov(kSource, kColumn);
            code.cmp(kColumn, kMiddle);
            code.when(Condition::GreaterEqual).sub(kSource, kLast, kColumn);
            code.addConstant(kColumn, kColumn, 1);
            if (bytes == 3) code.add(kSource, kSource, lsl(kSource, 1));
            code.add(kFrom, kRow, lsl(kSource, bytes == 3 ? 0 : bytes / 2));
            loop.pixels.read();
            loop.pixels.write();
        });
}

}  // namespace effects::arm
