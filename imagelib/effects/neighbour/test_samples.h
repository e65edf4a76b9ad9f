#pragma once

#include "imagelib/effects/test_sample.h"

inline std::vector<SampleRecord> neighbourSamples(effects::Size) {
    return {
        sample(0x1A00, MIPSharpenParam{40}),
    };
}
