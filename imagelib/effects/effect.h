#pragma once

#include <algorithm>
#include <array>
#include <cstring>
#include <memory>
#include <new>
#include <optional>
#include <span>

#include "imagelib/effects/arm/routine.h"
#include "imagelib/effects/pixel_layout.h"
#include "platform/types.h"

// What an effect is. A family of effects is a file that defines its descriptors, and a line in the list of handle.cpp;
// everything that the engine knows about an effect stands in its descriptor. Tests want a sample record of it.
namespace effects {

using Rect = __tag_rect;

struct Size {
    int32_t width, height;
    friend bool operator==(const Size&, const Size&) = default;
};

// The rows of one plane, by their number in the whole picture. Origins may lie far outside the memory that is there, so
// only a row that is touched becomes a pointer. Rows beyond the picture are its first and last one again, and so are
// rows that an effect's window did not ask for; columns beyond the picture do not exist.
struct Rows {
    uintptr_t origin = 0;
    ptrdiff_t pitch = 0;
    int32_t first = 0, last = 0;
    // One row may lie elsewhere.
    int32_t movedRow = -1;
    uintptr_t moved = 0;

    uint8_t* operator[](int32_t row) const {
        row = std::clamp(row, first, last);
        if (row == movedRow) return reinterpret_cast<uint8_t*>(moved);
        return reinterpret_cast<uint8_t*>(origin + static_cast<uintptr_t>(pitch) * static_cast<uintptr_t>(row));
    }
};

// A picture laid over another one. It has rows and columns of its own, and x and y say where its first pixel lies.
struct Placed {
    Rows rows[3];
    int32_t x = 0, y = 0;
};

// What a kernel gets: it writes exactly the pixels of the area, and the chroma samples that they touch. Planes 1 and 2
// of semi-planar pictures begin with the first U and the first V byte.
struct Band {
    Rect area;
    Rect call;                        // all that the caller's band gives; kernels get it in strips
    Rows to[3], from[3];              // `from` also has what the effect's window asks for
    const Placed* picture = nullptr;  // merges only
    const Placed* mask = nullptr;
};

// Source pixels that an effect reads around a written one.
struct Window {
    int32_t above = 0, below = 0, left = 0, right = 0;
    static Window around(int32_t margin) { return {margin, margin, margin, margin}; }
    bool isPoint() const { return !above && !below && !left && !right; }
};

using Table = std::array<uint8_t, 256>;
using ChannelTables = std::array<Table, 3>;

// What the engine does with planes that an effect leaves alone.
enum class PlaneRule : uint8_t { Written, Copied, Filled };

// An effect's own: limited parameters, tables, and what lasts from band to band.
struct EffectState {
    virtual ~EffectState() = default;
    virtual void beginPicture() {}
};

struct Effect;

// An effect that is ready to run, or a run of look-ups that became one.
struct Stage {
    const Effect* effect = nullptr;
    PixelLayout layout = {};
    Size image = {};
    uint32_t seed = 0;  // differs between handles
    bool hasPicture = false, hasMask = false;
    std::unique_ptr<EffectState> state;
    std::optional<ChannelTables> lookup;
    PlaneRule luma = PlaneRule::Written, chroma = PlaneRule::Written;
    uint8_t fillU = 0x80, fillV = 0x80;
    arm::Routines routines;  // run instead of the kernels, if there are any

    // The tables are looked up after those that are there.
    void lookUpLast(const ChannelTables& tables);
};

// The caller's record may be unaligned, and is never written.
template <class Record>
Record copyOf(const void* record) {
    Record copy;
    std::memcpy(&copy, record, sizeof copy);
    return copy;
}
// Makes the effect's state. A member `record` of it begins as a copy of the caller's.
template <class State>
Result makeState(Stage& stage, const void* record, State** made) {
    *made = new (std::nothrow) State;
    if (!*made) return kNoMemory;
    stage.state.reset(*made);
    if constexpr (requires { (*made)->record; }) (*made)->record = copyOf<decltype(State::record)>(record);
    return kOk;
}

// 3 means that nothing was written, and the next kernel is asked.
using Kernel = Result (*)(Stage&, const Band&);
struct FastKernel {
    bool (*takes)(const PixelLayout&);
    Kernel run;
};

inline constexpr uint32_t kNoRecord = 0xFFFFFFFF;  // whatever the caller has is not looked at

// Look-ups that follow each other become one.
enum class Folding : uint8_t { Never, BeginsOnly, Always };

struct Effect {
    uint32_t id;
    uint32_t recordSize = kNoRecord;
    // The layouts whose pictures it changes; null is all but packed YUV. Those that it knows in 24 bits can have any
    // other packed colours, too. Creation refuses the rest, so that success always shows.
    bool (*changes)(const PixelLayout&) = nullptr;
    bool changesPackedYuv = false;
    // Answers 2, 3 or 4. Merges alone write to the caller's record.
    Result (*setUp)(Stage&, void* record) = nullptr;
    Window (*window)(const Stage&) = nullptr;  // null: reads only the pixel itself
    std::span<const FastKernel> fast = {};     // asked in turn, if they take the layout
    Kernel slow = nullptr;                     // null: look-ups, or nothing

    bool isMerge = false;  // runs where source, picture and mask overlap
    Folding folding = Folding::Never;
    bool forRgb = false, forYuv = false, forGray = false;
    bool keepsArea = false;
    // Begins anew with each call, so bands don't add up to the whole. Such an effect goes by `Band::call`.
    bool dependsOnBands = false;
};

using EffectFamily = std::span<const Effect> (*)();
using EffectList = std::span<const EffectFamily>;

const Effect* findEffect(EffectList effects, uint32_t id);
bool areOneLookUp(const Effect* first, const Effect* next);

}  // namespace effects
