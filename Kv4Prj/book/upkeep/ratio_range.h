#pragma once

// The shapes of page, as width over height, that an object is known to fit: its properties "minppratio" and
// "maxppratio". They are stored with six decimals.

#include "Kv4Prj/book/names.h"
#include "platform/types.h"

// 0, which no range takes, for a size without height.
inline double ratioOf(__tag_size size) { return size.cy > 0 ? double(size.cx) / size.cy : 0; }

void widenRatioRange(IKvPrjObjBase& object, double narrowest, double widest);
inline void widenRatioRange(IKvPrjObjBase& object, double ratio) { widenRatioRange(object, ratio, ratio); }
bool ratioRangeCovers(IKvPrjObjBase& object, double ratio);
