#pragma once

// What a page of the open book measures on the screen. Whoever draws, touches or places one asks here, so that it has
// the same shape everywhere.

#include <cstdint>

#include "platform/types.h"

struct PageSize {
    // Of a cover, and how far it stands out of an inner page: at its side, and at top and bottom.
    int32_t width = 256, height = 256;
    __tag_size coverDistance{};

    __tag_size cover() const { return {width, height}; }
    __tag_size inner() const {
        return {toI32(double(width) - coverDistance.cx), toI32(height - 2.0 * coverDistance.cy)};
    }

    // In the same shape, and not enlarged.
    PageSize shrunkInto(__tag_size box) const;
    friend bool operator==(const PageSize&, const PageSize&) = default;
};
