/*
 * Chooses registers for frequently used frame words in the constructor, emits their loads in
 * load(), and lets get() answer with such a register or emit a load into the scratch one.
 */
#include "imagelib/postprocess/arm/held_words.h"

#include "imagelib/postprocess/arm/colour_table.h"

namespace arm {

HeldWords::HeldWords(const StagePlan& plan, Assembler& code) : m_code(code) {
    // The most wanted first. Blocks have more rows than registers are left.
    if (plan.walk.height > 1) return;
    const int32_t wanted[] = {slot(offsetof(Frame, srcRow)), slot(offsetof(Frame, dstRow)),
                              plan.transpose ? slot(offsetof(Frame, dstPitch)) : slot(offsetof(Frame, lastPlace)),
                              slot(offsetof(Frame, srcRow), 0, 1)};
    const auto hold = [&](Register reg, bool isFree) {
        if (!isFree) return;
        // m_count indexes both arrays, so the first free register takes the most wanted word: with
        // a table but no interpolation, kFraction gets srcRow.
        m_held[m_count] = {reg, wanted[m_count]};
        ++m_count;
    };
    hold(kTable, !hasTable(plan));
    hold(kFraction, !interpolates(plan));
    hold(kAlpha, !plan.src.rgb() || (plan.kind == Kind::RgbToRgb && (plan.samePixels || plan.dst.alphaAt < 0)));
    hold(r3, plan.kind == Kind::YuvToRgb && !interpolates(plan) && plan.dst.bits != 24 && plan.src.subX[1] <= 2);
}

void HeldWords::load() {
    for (int i = 0; i < m_count; ++i) m_code.ldr(m_held[i].reg, sp, m_held[i].slot);
}

// Callers must not overwrite a held register, as only load() fills it again.
Register HeldWords::get(int32_t slot, Register scratch) const {
    for (int i = 0; i < m_count; ++i)
        if (m_held[i].slot == slot) return m_held[i].reg;
    m_code.ldr(scratch, sp, slot);
    return scratch;
}

}  // namespace arm
