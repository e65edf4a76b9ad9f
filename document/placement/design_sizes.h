#pragma once

// One template page serves products of several sizes, its design sizes. What must look right at each of them keeps one
// value for each: a placement, a frame size, a text box. Only the ratio of a size counts. For a ratio between two
// design sizes the value is interpolated, and beyond the outer ones extrapolated.

#include <algorithm>
#include <cstddef>
#include <optional>
#include <vector>

#include "document/file/limits.h"
#include "document/matrix.h"

namespace ProjectEngine {

constexpr bool hasArea(__tag_size size) { return size.cx > 0 && size.cy > 0; }
constexpr bool hasDesignSizes(ScalMode mode) { return mode == kScaleHorizontal || mode == kScaleVertical; }
inline constexpr ScalMode kBothLists[] = {kScaleHorizontal, kScaleVertical};

// A size, and the list that it is looked up in.
struct tagPELayoutInfo {
    __tag_size size{};
    ScalMode mode = kScaleFixed;

    double ratio() const;
    // Ratios that differ by less than about two pixels of the shorter side are one design size.
    static constexpr double kMostTolerance = 0.02;
    bool matches(__tag_size other) const;
};

// The ratios of two items, and the one that a value is wanted for.
struct Between {
    double low, high, wanted;

    // 0 at the low item, 1 at the high one. Nothing when they cannot be told apart.
    std::optional<double> fraction() const;
};

// Each kind of value brings an overload of this name.
Matrix interpolate(const Matrix& low, const Matrix& high, const Between& between);
__tag_size interpolate(const __tag_size& low, const __tag_size& high, const Between& between);

// The value of a page's own lists, which hold sizes and nothing more.
struct SizeAlone {};
inline SizeAlone interpolate(const SizeAlone&, const SizeAlone&, const Between&) { return {}; }

// A node's two lists, each in ascending order of its ratio. Every mode but kScaleHorizontal names the vertical list.
// Sizes without an area are ignored.
template <class Value>
class CPELNVector {
public:
    struct Item {
        __tag_size size;
        Value value;
    };
    using List = std::vector<Item>;
    struct Range {
        size_t low, high;
        friend bool operator==(const Range&, const Range&) = default;
    };

    const List& list(ScalMode mode) const { return mode == kScaleHorizontal ? m_horizontal : m_vertical; }
    // For changing the values; the sizes must stay.
    List& list(ScalMode mode) { return mode == kScaleHorizontal ? m_horizontal : m_vertical; }
    // Of the horizontal list, or else of the vertical one.
    const Item* first() const {
        const List& items = m_horizontal.empty() ? m_vertical : m_horizontal;
        return items.empty() ? nullptr : &items.front();
    }

    // The first that matches.
    std::optional<size_t> indexOf(const tagPELayoutInfo& at) const {
        const List& items = list(at.mode);
        const double nearest = at.ratio() - tagPELayoutInfo::kMostTolerance;
        for (size_t i = firstAbove(nearest, at.mode); i < items.size(); ++i) {
            if (at.matches(items[i].size)) return i;
            if (ratioOf(items[i], at.mode) > at.ratio() + tagPELayoutInfo::kMostTolerance) break;
        }
        return std::nullopt;
    }
    Value* find(const tagPELayoutInfo& at) {
        const auto index = indexOf(at);
        return index ? &list(at.mode)[*index].value : nullptr;
    }

    // The matching item twice, or the two around the size, or the two nearest when it lies beyond all.
    std::optional<Range> SearchRange(const tagPELayoutInfo& at) const {
        const List& items = list(at.mode);
        if (items.empty() || !hasArea(at.size)) return std::nullopt;
        if (const auto index = indexOf(at)) return Range{*index, *index};
        if (items.size() == 1) return Range{0, 0};
        const size_t high = std::clamp<size_t>(placeFor(at), 1, items.size() - 1);
        return Range{high - 1, high};
    }

    // Nothing for an empty list.
    std::optional<Value> valueFor(const tagPELayoutInfo& at) const {
        const auto range = SearchRange(at);
        if (!range) return std::nullopt;
        const Item &low = list(at.mode)[range->low], &high = list(at.mode)[range->high];
        if (&low == &high) return low.value;
        return interpolate(low.value, high.value, Between{ratioOf(low, at.mode), ratioOf(high, at.mode), at.ratio()});
    }

    // The matching item takes the value and keeps its size; without one there is a new item. True for a new one.
    bool merge(const tagPELayoutInfo& at, const Value& value) {
        if (Value* known = find(at)) {
            *known = value;
            return false;
        }
        List& items = list(at.mode);
        if (!hasArea(at.size) || items.size() >= kMostDesignSizes) return false;
        items.insert(items.begin() + static_cast<ptrdiff_t>(placeFor(at)), Item{at.size, value});
        return true;
    }

    // Merges only where the list would give another value for that size. An empty list stays empty. A fixed page saves
    // no lists, so there they go; without a page they stay.
    void correct(const tagPELayoutInfo& at, const Value& value) {
        if (hasDesignSizes(at.mode)) {
            if (valueFor(at).value_or(value) != value) merge(at, value);
        } else if (hasArea(at.size)) {
            clear();
        }
    }

    // Adds a size that has no item yet, with the value that the lists give it, or else with the fallback.
    void insert(const tagPELayoutInfo& at, const Value& fallback) {
        if (indexOf(at)) return;
        const Item* other = first();
        merge(at, valueFor(at).value_or(other ? other->value : fallback));
    }

    bool remove(const tagPELayoutInfo& at) {
        const auto index = indexOf(at);
        if (index) list(at.mode).erase(list(at.mode).begin() + static_cast<ptrdiff_t>(*index));
        return index.has_value();
    }

    // Adds the design sizes of a page. Other sizes stay, unless the page has none in that list.
    void rebuild(const CPELNVector<SizeAlone>& page, const Value& fallback) {
        for (const ScalMode mode : kBothLists) {
            if (page.list(mode).empty()) list(mode).clear();
            for (const auto& design : page.list(mode)) insert({design.size, mode}, fallback);
        }
    }

    void clear() {
        m_horizontal.clear();
        m_vertical.clear();
    }

private:
    static double ratioOf(const Item& item, ScalMode mode) { return tagPELayoutInfo{item.size, mode}.ratio(); }

    size_t firstAbove(double ratio, ScalMode mode) const {
        const List& items = list(mode);
        const auto above = std::partition_point(items.begin(), items.end(),
                                                [&](const Item& item) { return ratioOf(item, mode) <= ratio; });
        return static_cast<size_t>(above - items.begin());
    }
    size_t placeFor(const tagPELayoutInfo& at) const { return firstAbove(at.ratio(), at.mode); }

    List m_horizontal, m_vertical;
};

using DesignSizes = CPELNVector<SizeAlone>;
// The frames of a PL object, or of tiles.
using CPELNFSize = CPELNVector<__tag_size>;

}  // namespace ProjectEngine
