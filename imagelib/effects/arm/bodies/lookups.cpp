#include "imagelib/effects/arm/bodies/bodies.h"

namespace effects::arm {

void MDyn_LookUpTable(Loop& loop) {
    constexpr Register kTables[3] = {r8, r9, r10};
    Assembler& code = loop.code;
    Pixels& pixels = loop.pixels;
    loop.write(
        [&] {
            loop.loadTable(lr, 0);
            for (int k = 0; k < pixels.count(); ++k)
                code.addConstant(kTables[k], lr, loop.channel(k) * static_cast<int32_t>(sizeof(Table)));
        },
        [&] {
            pixels.read();
            for (int k = 0; k < pixels.count(); ++k) code.ldrb(kComponent[k], kTables[k], kComponent[k]);
            pixels.write();
        });
}

}  // namespace effects::arm
