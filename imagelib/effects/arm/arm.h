#pragma once

#include "imagelib/effects/effect.h"

// Effects as machine code, made for one picture: on 32-bit ARM a stage can own a loop whose layout, parameters and
// constants stand in its instructions. It writes the bytes of the fixed code. Other processors write such loops in
// tests, and never run them.
namespace effects::arm {

// Tests choose for the handles that they make next: no generated code, as for everybody, or wherever a loop exists.
enum class Use : uint8_t { Never, Usual, Always };
void chooseUse(Use use);

// Whether a stage that is set up gets a loop: where that is faster. All others run on the fixed code.
bool isGenerated(const Stage& stage);
// Whether there is one for it.
bool canCompile(const Stage& stage);
// Makes the stage's routines. The mode is that of the list. Answers arm::kNoCodeMemory or arm::kCodeNotRunnable where
// the system has no executable memory.
Result compile(Stage& stage, uint32_t mode);

// Runs the routines on a band: the aligned core in blocks, its borders pixel by pixel.
Result MProcessImage(Stage& stage, const Band& band);

}  // namespace effects::arm
