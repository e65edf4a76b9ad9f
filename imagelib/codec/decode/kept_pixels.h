#pragma once

#include "imagelib/codec/reader/pixel_cache.h"

// What decode and codec handles keep of a region decoder from call to call.
struct KeptPixels {
    explicit KeptPixels(MMemContext context) : store(context) {}

    RegionDecoder decoder;
    HeapStore store;
    PixelCache cache{store};
};
