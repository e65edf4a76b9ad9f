#pragma once

#include "imagelib/effects/test_sample.h"

inline std::vector<SampleRecord> neighbourSamples(effects::Size) { return {}; }
