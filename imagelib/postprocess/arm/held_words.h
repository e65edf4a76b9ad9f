#pragma once

#include "imagelib/postprocess/arm/loop_parts.h"

namespace arm {

// Words of the frame that a row asks for at every pixel. As many as possible stay in registers that the plan leaves
// free.
class HeldWords {
public:
    HeldWords(const StagePlan& plan, Assembler& code);

    // Once for each row of blocks, when its words are in the frame.
    void load();
    // The register that holds the word, or `scratch`, loaded with it.
    Register get(int32_t slot, Register scratch) const;

private:
    struct Held {
        Register reg;
        int32_t slot;
    };

    Assembler& m_code;
    Held m_held[4];
    int m_count = 0;
};

}  // namespace arm
