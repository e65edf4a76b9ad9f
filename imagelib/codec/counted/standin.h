#pragma once

#include <atomic>

#include "imagelib/postprocess/mpp.h"

// A stand-in for post-processing that counts its handles and remembers what they were asked for. It takes the place of
// the real one in this program, which is why these tests have a folder of their own.

struct MPPHandleRecord {
    MPPFormat to, from;
    MPPParam param;
    uint32_t firstColor;  // of the palette
    std::atomic<int> users;
};

struct Standin {
    std::atomic<int> created = 0, alive = 0;
    uint32_t createResult = kOk;

    Standin& operator=(const Standin&) {
        created = alive = 0;
        createResult = kOk;
        return *this;
    }
};
extern Standin standin;
