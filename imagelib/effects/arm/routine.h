#pragma once

#include "imagelib/components/block.h"
#include "platform/platform.h"

// What effects own of generated code. How it is made stands in arm.h.
namespace effects::arm {

struct Call;
struct Body;

// Machine code for one stage, in one form.
class Routine {
public:
    Routine() = default;
    ~Routine() { release(); }
    Routine(const Routine&) = delete;
    Routine& operator=(const Routine&) = delete;

    void release() {
        if (code) MCodeFree(code);
        code = nullptr;
        entry = nullptr;
    }
    void run(const Call& call) {
        ++runs;
        reinterpret_cast<void (*)(const Call*)>(entry)(&call);
    }

    MCodeHandle code = nullptr;
    void* entry = nullptr;
    uint32_t runs = 0;  // tests look whether it was really used
};

struct Routines {
    const Body* body = nullptr;     // null: the stage runs on the fixed code
    int32_t above = 0, below = 0;   // rows that the body reads around those that it writes
    bool multipliesHalves = false;  // by the processor's instructions for 16 bits
    Routine pixels;                 // one pixel at a time, wherever it lies
    Routine blocks;                 // four pixels at a time, from aligned places on; not all bodies have it
    Block room;                     // what a call reads and keeps, as large as the bands so far have asked for

    void release() {
        body = nullptr;
        pixels.release();
        blocks.release();
        room.release();
    }
};

}  // namespace effects::arm
