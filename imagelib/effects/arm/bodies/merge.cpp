#include "imagelib/effects/merge.h"

#include "imagelib/effects/arm/bodies/bodies.h"

namespace effects::arm {

void MDyn_MergeFillColor(Loop& loop) {
    constexpr Register kPicture = r8, kMask = r9, kWeight = r10, kPartner = r11, kMasked = r12, kChange = lr;
    const auto& state = stateOf<MergeState>(loop.stage);
    const bool hasPicture = loop.stage.hasPicture, hasMask = loop.stage.hasMask;
    Assembler& code = loop.code;
    Pixels& pixels = loop.pixels;
    loop.write(
        [&] {
            if (hasPicture) code.ldr(kPicture, lr, offsetof(Line, picture));
            if (hasMask) code.ldr(kMask, lr, offsetof(Line, mask));
            code.setConstant(kWeight, (hasMask ? 81 : 648) * state.opacity);
        },
        [&] {
            pixels.read();
            if (hasMask) {
                code.ldrb(kMasked, kMask, Then{loop.across()});
                code.rsb(kMasked, kMasked, 255);
                code.mul(kMasked, kWeight, kMasked);
            }
            for (int i = 0; i < pixels.count(); ++i) {
                int k = i;
                if (hasPicture) {
                    k = pixels.readNext(i, kChange, kPicture, kPartner);
                    code.sub(kChange, kChange, kComponent[k]);
                } else {
                    code.rsb(kChange, kComponent[k], static_cast<uint32_t>(state.color.c[loop.channel(k)]));
                }
                if (hasMask) {
                    code.mul(kChange, kMasked, kChange);
                    code.add(kComponent[k], kComponent[k], asr(kChange, 21));
                } else {
                    loop.addHighProduct(kComponent[k], kWeight, kChange, kComponent[k]);
                }
            }
            pixels.write();
        });
}

}  // namespace effects::arm
