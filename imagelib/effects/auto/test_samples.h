#pragma once

#include "imagelib/effects/test_sample.h"

inline std::vector<SampleRecord> autoSamples(effects::Size) { return {}; }
