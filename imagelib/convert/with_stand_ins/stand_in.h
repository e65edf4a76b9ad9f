#pragma once

#include <atomic>

#include "imagelib/effects/mip.h"
#include "imagelib/postprocess/mpp.h"

// Stand-ins for post-processing and effects that count their handles and remember what they were asked for. They take
// the place of the real ones in this program, which is why these tests have a folder of their own.

struct MPPHandleRecord {
    MPPFormat to, from;
    MPPParam param;
    uint32_t firstColor;  // of the palette
    std::atomic<int> users;
};

struct MIPContext {
    const MBITMAP* second;
    const MBITMAP* mask;
};

struct Standin {
    std::atomic<int> created = 0, alive = 0;  // of both kinds
    uint32_t createResult = kOk;

    Standin& operator=(const Standin&) {
        created = alive = 0;
        createResult = kOk;
        return *this;
    }
};
extern Standin standin;
