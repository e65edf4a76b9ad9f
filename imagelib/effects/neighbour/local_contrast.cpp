/*
 * Changes pixels by how they compare with the mean of the square around them. Set-up stores the
 * radius and creates BoxMeans, whose means.begin() settles which columns a band needs; LumaRows
 * then supplies those columns, and the loops ask for one row of means after the other. The pencil
 * sketch divides luma by its mean. Definition darkens details by the same quotient, or pulls
 * bright ones down to the mean if its strength is negative.
 */
#include "imagelib/effects/neighbour/box_sums.h"
#include "imagelib/effects/neighbour/neighbour.h"
#include "imagelib/effects/yuv_colors.h"
#include "imagelib/pixels/wide_registers.h"

namespace effects {

namespace {

// 255 for each value that it is divided by, in 1024ths.
constexpr auto kWhiteParts = [] {
    // Entry 0 equals entry 1, so a mean of 0 needs no case of its own. The largest product with a
    // byte, 261120 * 255, still fits 32 bits.
    std::array<int32_t, 256> table{255 * 1024};
    for (int32_t i = 1; i < 256; ++i) table[static_cast<size_t>(i)] = 255 * 1024 / i;
    return table;
}();

// --- Brightness of packed pixels

ZEL_WIDE_3 void weigh3(const uint8_t* __restrict from, const Pixel& weights, int32_t count, uint8_t* __restrict to) {
    // The weights that LumaRows passes add up to 256, so grey keeps its value, and the 128 rounds
    // to the nearest.
    for (int32_t i = 0; i < count; ++i)
        to[i] = static_cast<uint8_t>(
            (weights.c[0] * from[3 * i] + weights.c[1] * from[3 * i + 1] + weights.c[2] * from[3 * i + 2] + 128) >> 8);
}
ZEL_WIDE void weigh4(const uint8_t* __restrict from, const Pixel& weights, int32_t count, uint8_t* __restrict to) {
    for (int32_t i = 0; i < count; ++i)
        to[i] = static_cast<uint8_t>(
            (weights.c[0] * from[4 * i] + weights.c[1] * from[4 * i + 1] + weights.c[2] * from[4 * i + 2] + 128) >> 8);
}

// Rows of luma, from the column `first` on. Each one lasts until the next.
class LumaRows {
public:
    // Layout and rows are kept as references and have to outlive this object.
    LumaRows(const PixelLayout& layout, const Rows& rows) : m_layout(layout), m_rows(rows) {}
    // Has to succeed before the first row is asked for. Only RGB needs the buffer, as other
    // layouts hand out their luma plane directly.
    Result begin(int32_t first, int32_t end) {
        m_first = first;
        m_count = end - first;
        return !isRgb(m_layout) || m_luma.reserve(static_cast<size_t>(m_count)) ? kOk : kNoMemory;
    }
    // Element 0 of the result is the column m_first, not column 0, so callers have to subtract it.
    // In RGB all calls share one buffer, and the next call overwrites the row.
    const uint8_t* operator()(int32_t row) const {
        const int32_t bytes = m_layout.sampleBytes[0];
        const uint8_t* const from = m_rows[row] + static_cast<size_t>(m_first) * static_cast<size_t>(bytes);
        if (!isRgb(m_layout)) return from;
        const bool isRedFirst = m_layout.componentShift[0] == 0;
        const Pixel weights = {{isRedFirst ? 77 : 29, 150, isRedFirst ? 29 : 77}};
        (bytes == 3 ? weigh3 : weigh4)(from, weights, m_count, m_luma.data());
        return m_luma.data();
    }

private:
    const PixelLayout& m_layout;
    const Rows& m_rows;
    int32_t m_first = 0, m_count = 0;
    Block m_luma;
};

// The square around a pixel.
struct MeansState : EffectState {
    int32_t radius;
    BoxMeans means;

    void beginPicture() override { means.restart(); }
    Result create(const Size& image, int32_t wanted, int32_t channels) {
        // Negative radii are an error, while those above 100 are quietly cut to 100.
        if (wanted < 0) return kBadArgument;
        radius = std::min(wanted, 100);
        means.create(image, radius, channels);
        return kOk;
    }
};

Window meansWindow(const Stage& stage) {
    // Wider than the square itself: the largest radius, 100, asks for 201 pixels.
    return Window::around(2 * static_cast<const MeansState&>(*stage.state).radius + 1);
}

// --- Pencil sketch: flat areas become white, edges and dark details stay

Result setUpPencil(Stage& stage, void* record) {
    MeansState* state;
    ZEL_TRY(makeState(stage, record, &state));
    if (!isRgb(stage.layout)) stage.chroma = PlaneRule::Filled;
    // One channel is enough, because the means are those of luma in RGB too.
    return state->create(stage.image, copyOf<MIPPencilSketchParam>(record).radius, 1);
}

uint8_t penciled(uint8_t luma, uint8_t mean) {
    const int32_t white = kWhiteParts[mean];
    // A luma of 64 with a mean of 128 gives (2040 * 64) >> 10 = 127, and anything brighter than
    // its mean ends at 255. Black counts as slightly less than 1 instead of 0, so it turns into
    // 254 where the mean is 0 as well and into 1 where the mean is 128.
    return static_cast<uint8_t>(std::min(luma ? (white * luma) >> 10 : (white * 255) >> 18, 255));
}

Result pencil(Stage& stage, const Band& band) {
    BoxMeans& means = static_cast<MeansState&>(*stage.state).means;
    const Rect& area = band.area;
    LumaRows rows(stage.layout, band.from[0]);
    ZEL_TRY(means.begin(area));
    // The columns come from means, so means.begin() has to be called before.
    ZEL_TRY(rows.begin(means.firstColumn(), means.endColumn()));
    for (int32_t y = area.top; y < area.bottom; ++y) {
        const uint8_t* const mean = means.row(y, rows);
        // Ask for this row after the means: means.row() is given the same rows object, and a
        // pointer taken earlier could show another row by now.
        const uint8_t* const luma = rows(y) + (area.left - means.firstColumn());
        const int32_t bytes = stage.layout.sampleBytes[0];
        uint8_t* to = band.to[0][y] + static_cast<size_t>(area.left) * static_cast<size_t>(bytes);
        for (int32_t i = 0; i < area.right - area.left; ++i) {
            const uint8_t value = penciled(luma[i], mean[i]);
            for (int32_t k = 0; k < bytes; ++k) *to++ = value;
        }
    }
    return kOk;
}

// --- Definition: details stand out from what is around them, or sink into it

struct DefinitionState : MeansState {
    MIPDefinitionParam record;
    int32_t weight;  // of the change, in 256ths
    Table curve;
};

Result setUpDefinition(Stage& stage, void* record) {
    DefinitionState* state;
    ZEL_TRY(makeState(stage, record, &state));
    MIPDefinitionParam& param = state->record;
    param.strength = std::clamp(param.strength, -100, 100);
    // A strength of 70 gives 179, and 100 gives the full 256, which leaves nothing of the old
    // value.
    state->weight = std::abs(param.strength) * 256 / 100;
    // A brightness of 30 makes 225 the white point. At 0 the curve changes nothing, and the
    // divisor never falls below 155.
    const double stretch = 255.0 / (255 - std::clamp(param.brightness, 0, 100));
    for (int32_t i = 0; i < 256; ++i)
        state->curve[static_cast<size_t>(i)] = static_cast<uint8_t>(std::min(i * stretch + 0.5, 255.0));
    // soften() averages each byte of a pixel by itself, bringOut() averages luma. The sign of the
    // strength decides here and in define(), and both have to agree.
    return state->create(stage.image, param.radius, param.strength < 0 ? stage.layout.sampleBytes[0] : 1);
}

ZEL_WIDE void darkenTo(const uint8_t* __restrict mean, const uint8_t* __restrict from, int32_t weight, size_t count,
                       uint8_t* __restrict to) {
    // Bytes at or below their mean stay as they are. With a weight of 128, a 200 whose mean is 100
    // becomes 150.
    for (size_t i = 0; i < count; ++i) {
        const uint8_t less = mean[i] < from[i] ? mean[i] : from[i];
        to[i] = static_cast<uint8_t>((weight * less + (256 - weight) * from[i]) >> 8);
    }
}

Result soften(const Stage& stage, const Band& band, DefinitionState& state) {
    const Rect& area = band.area;
    const auto bytes = static_cast<size_t>(stage.layout.sampleBytes[0]);
    const int32_t weight = state.weight;
    ZEL_TRY(state.means.begin(area));
    // The means start at their own first column, so the rows handed to them are moved on by as
    // many bytes.
    const size_t first = static_cast<size_t>(state.means.firstColumn()) * bytes;
    for (int32_t y = area.top; y < area.bottom; ++y) {
        const uint8_t* const mean = state.means.row(y, [&](int32_t row) { return band.from[0][row] + first; });
        const uint8_t* const from = band.from[0][y] + static_cast<size_t>(area.left) * bytes;
        uint8_t* const to = band.to[0][y] + static_cast<size_t>(area.left) * bytes;
        const size_t count = static_cast<size_t>(area.right - area.left) * bytes;
        darkenTo(mean, from, weight, count, to);
        // darkenTo() treats alpha like a colour, so the old alpha is put back afterwards.
        if (bytes == 4)
            for (size_t i = alphaByte(stage.layout); i < count; i += 4) to[i] = from[i];
    }
    return kOk;
}

Result bringOut(const Stage& stage, const Band& band, DefinitionState& state) {
    const Rect& area = band.area;
    const auto bytes = static_cast<size_t>(stage.layout.sampleBytes[0]);
    const int32_t weight = state.weight;
    const Table& curve = state.curve;
    LumaRows rows(stage.layout, band.from[0]);
    ZEL_TRY(state.means.begin(area));
    ZEL_TRY(rows.begin(state.means.firstColumn(), state.means.endColumn()));
    for (int32_t y = area.top; y < area.bottom; ++y) {
        // The order matters here as well: the luma row is fetched last because both lines fill the
        // same buffer.
        const uint8_t* const mean = state.means.row(y, rows);
        const uint8_t* const luma = rows(y) + (area.left - state.means.firstColumn());
        const uint8_t* from = band.from[0][y] + static_cast<size_t>(area.left) * bytes;
        uint8_t* to = band.to[0][y] + static_cast<size_t>(area.left) * bytes;
        for (int32_t i = 0; i < area.right - area.left; ++i, from += bytes, to += bytes) {
            // Luma as a part of its brightened mean, 255 at most, so a pixel lighter than its
            // surroundings isn't raised by it. The shift by 8 that follows takes a little even at
            // 255: 128 becomes 127.
            const int32_t part = std::min((kWhiteParts[curve[mean[i]]] * luma[i]) >> 10, 255);
            for (size_t k = 0; k < 3; ++k)
                to[k] = static_cast<uint8_t>(
                    (weight * curve[static_cast<size_t>((from[k] * part) >> 8)] + (256 - weight) * from[k]) >> 8);
            if (bytes == 4) to[3] = from[3];
        }
    }
    return kOk;
}

Result define(Stage& stage, const Band& band) {
    auto& state = static_cast<DefinitionState&>(*stage.state);
    // A strength of 0 goes to bringOut() with a weight of 0, which returns the old colours.
    return state.record.strength < 0 ? soften(stage, band, state) : bringOut(stage, band, state);
}

}  // namespace

std::span<const Effect> localContrastEffects() {
    static constexpr Effect kEffects[] = {
        {.id = kEffectPencilSketch,
         .recordSize = sizeof(MIPPencilSketchParam),
         .changes = isPhotoLayout,
         .setUp = setUpPencil,
         .window = meansWindow,
         .slow = pencil},
        {.id = kEffectDefinition,
         .recordSize = sizeof(MIPDefinitionParam),
         .changes = hasRgbBytes,
         .setUp = setUpDefinition,
         .window = meansWindow,
         .slow = define},
    };
    return kEffects;
}

}  // namespace effects
