#pragma once

// Cuts a line of photos into pages where the most time passed between two of them. Numbers only.

#include <cstdint>
#include <span>
#include <vector>

#include "foundation/files.h"

// Seconds since 1970 on a calendar of 30-day months and 365-day years, modulo 2^32. Good for gaps, not for order.
uint32_t timeKeyOf(const _SYSTEMTIME& time);

// One entry for each photo: the seconds to the next one, never negative.
using Gaps = std::span<const int64_t>;
// The photos of each page, first to last.
using PageSizes = std::vector<int32_t>;

// Exactly that many pages. The latest photos, for which they have no room, are on none.
PageSizes groupIntoPages(Gaps gaps, int32_t pages, int32_t mostPerPage);

// As many pages as it takes, so that they make an even number with the `otherPages`. A page has up to `perPage` photos,
// or up to `mostPerPage` when no month lies between them.
PageSizes groupByGaps(Gaps gaps, int32_t perPage, int32_t mostPerPage, int32_t otherPages);

// Without regard to time: about `planned` photos a page, the others spread at random, neighbours different where that
// can be. Empty when the photos do not fit.
PageSizes GetGroupList(int32_t photos, int32_t pages, int32_t planned, int32_t mostPerPage);
