/*
 * Remembers on an object the narrowest and widest page shape it has met; widening moves the bounds
 * apart and never together.
 */
#include "Kv4Prj/book/upkeep/ratio_range.h"

#include "Kv4Prj/objects/objects.h"

namespace {

constexpr double kTolerance = 0.000001;

// A bound of 0 or less is not set.
double lowerBound(IKvPrjObjBase& object) { return object.GetPropDouble(u"minppratio", 0); }
double upperBound(IKvPrjObjBase& object) { return object.GetPropDouble(u"maxppratio", 0); }

}  // namespace

void widenRatioRange(IKvPrjObjBase& object, double narrowest, double widest) {
    if (widest <= kTolerance) return;
    // Without a usable lower bound the range shrinks to the single shape given.
    if (narrowest <= kTolerance) narrowest = widest;
    if (const double min = lowerBound(object); min <= 0 || narrowest < min)
        object.SetPropDouble(u"minppratio", narrowest);
    if (widest > upperBound(object)) object.SetPropDouble(u"maxppratio", widest);
}

bool ratioRangeCovers(IKvPrjObjBase& object, double ratio) {
    const double min = lowerBound(object), max = upperBound(object);
    // The tolerance makes up for the stored decimals: 4/3, kept as 1.333333, still covers
    // 1.33333333.
    return ratio > 0 && min > 0 && max > 0 && ratio >= min - kTolerance && ratio < max + kTolerance;
}
