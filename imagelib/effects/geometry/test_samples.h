#pragma once

#include "imagelib/effects/test_sample.h"

inline std::vector<SampleRecord> geometrySamples(effects::Size) { return {}; }
