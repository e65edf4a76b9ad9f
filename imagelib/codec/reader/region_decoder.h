#pragma once

#include <initializer_list>

#include "imagelib/components/component.h"
#include "imagelib/components/properties.h"
#include "imagelib/pixels/planes.h"

// A decoder component that delivers rectangles of its picture at 1/1, 1/2, 1/4 or 1/8. It speaks full-size pixels on
// the way in and reduced ones on the way out; everything here is in reduced pixels.
//
// Others may use the same component between two reads, so each read begins with reduce().
class RegionDecoder {
public:
    // 3 for a component that doesn't decode regions, unless `wholeOnly` is fine: such a one always delivers everything.
    Result open(MComponentHandle component, bool wholeOnly = false);

    const PlaneLayout& layout() const { return m_layout; }
    __tag_size imageSize() const { return m_image; }  // full size

    // The largest of 1, 2, 4 and 8 that a rule allows; small pictures are never reduced.
    template <class Rule>
    int32_t reductionFor(const Rule& allows) const {
        if (m_image.cx < m_mcu.cx || m_image.cy < m_mcu.cy) return 1;
        for (const int32_t reduction : {8, 4, 2})
            if (allows(reduction)) return reduction;
        return 1;
    }
    Result reduce(int32_t reduction);
    // For components that scale freely.
    Result scaleTo(__tag_size size);
    int32_t reduction() const { return m_reduction; }
    __tag_size size() const { return m_size; }  // of the reduced picture
    __tag_rect bounds() const { return {0, 0, m_size.cx, m_size.cy}; }

    // Chooses what to decode next. The region is what will come: it covers the wanted part and ends at whole MCUs.
    Result choose(const __tag_rect& wanted, __tag_rect* region);
    // The memory that the chosen region needs: the component may fill up its last MCUs.
    struct Room {
        int32_t pitch[3] = {};
        int64_t lines[3] = {};
    };
    Room roomFor(const __tag_rect& region) const;
    // Whether the region has no MCUs to fill up, and so needs no more room than its own pixels.
    bool isWholeMcus(const __tag_rect& region) const;
    Result decode(const Planes& planes);
    // From now on decoded chroma is moved by these, as the caller asked the codec handle. Either may be null.
    void adjustChroma(const MChromaTable* u, const MChromaTable* v) { m_chromaU = u, m_chromaV = v; }

private:
    __tag_rect withNeighbours(const __tag_rect& wanted) const;
    template <class Value>
    Result get(uint32_t id, Value* value) const;
    template <class Value>
    Result set(uint32_t id, Value value);

    MComponentHandle m_component = nullptr;
    PlaneLayout m_layout;
    __tag_size m_image = {}, m_mcu = {1, 1}, m_size = {};
    __tag_rect m_chosen = {};
    const MChromaTable* m_chromaU = nullptr;
    const MChromaTable* m_chromaV = nullptr;
    bool m_regions = false;
    int32_t m_reduction = 1;
    double m_zoomX = 1, m_zoomY = 1;  // full-size pixels for a reduced one
};
