/*
 * Builds tables that turn a coarse colour cell into the index of the nearest palette entry. The
 * entries are first sorted by brightness, so the search for a cell can start at its own brightness
 * and stop early in both directions. The sorted order is then written back to the palette, because
 * the table's indices refer to it.
 */
#include <cstdlib>
#include <utility>

#include "imagelib/components/block.h"
#include "imagelib/palette/builders.h"

namespace {

// Brightness is the plain sum of the channels, 0 to 765.
struct Entry {
    int32_t blue, green, red, brightness;
};

// The selection decides the order of equally bright entries, and with it the indices of pictures.
void sortByBrightness(Entry* entries, int32_t count) {
    // Another sort could order equals differently. Here 5a, 5b, 3 becomes 3, 5b, 5a, as the swap
    // carries 5a behind 5b.
    for (int32_t place = 0; place < count - 1; ++place) {
        int32_t darkest = place;
        for (int32_t m = place + 1; m < count; ++m)
            if (entries[m].brightness < entries[darkest].brightness) darkest = m;
        if (darkest != place) std::swap(entries[place], entries[darkest]);
    }
}

int32_t findBrightness(const Entry* entries, int32_t count, int32_t brightness) {
    // Needs at least one entry. Looking for 24 among 0, 15, 30 probes 15, then 30, and ends at
    // place 2. Without an exact match the last probe is returned, which is close enough as a
    // start.
    int32_t low = 0, high = count - 1, middle = high >> 1;
    while (entries[middle].brightness != brightness) {
        if (brightness < entries[middle].brightness)
            high = middle - 1;
        else
            low = middle + 1;
        if (high < low) break;
        middle = (low + high) >> 1;
    }
    return middle;
}

// Entries whose brightness is further away than the best distance can't be nearer. Those 100 levels away never count.
int32_t nearest(const Entry* entries, int32_t count, const Entry& color) {
    const auto distance = [&](const Entry& entry) {
        const int32_t blue = entry.blue - color.blue, green = entry.green - color.green, red = entry.red - color.red;
        // The factor 3 makes this comparable with brightness: the squared sum of three differences
        // is at most three times the sum of their squares.
        return 3 * (blue * blue + green * green + red * red);
    };
    const int32_t start = findBrightness(entries, count, color.brightness);
    // The start counts however far away it is, so there is always a result.
    int32_t best = start, bestDistance = distance(entries[start]);
    const auto isBeyond = [&](int32_t m) {
        const int32_t difference = entries[m].brightness - color.brightness;
        if (difference * difference > 9999 || difference * difference >= bestDistance) return true;
        const int32_t found = distance(entries[m]);
        if (found < bestDistance) {
            best = m;
            bestDistance = found;
        }
        return false;
    };
    // The test also records a better entry, so it must run for each step. Brighter entries come
    // first and only a smaller distance replaces the best, so ties stay with the earlier find.
    for (int32_t m = start + 1; m < count && !isBeyond(m);) ++m;
    for (int32_t m = start - 1; m >= 0 && !isBeyond(m);) --m;
    return best;
}

// A cell stands for its darkest colour.
template <int32_t GreenStep>
Result build(uint8_t* palette, int32_t colors, uint8_t* quickTable) {
    if (colors < 1) return kBadArgument;
    Block block;
    if (!block.reserve(size_t(colors) * sizeof(Entry))) return kNoMemory;
    auto* const entries = reinterpret_cast<Entry*>(block.data());
    for (int32_t m = 0; m < colors; ++m) {
        const uint8_t* entry = palette + 4 * ptrdiff_t{m};
        entries[m] = {entry[0], entry[1], entry[2], entry[0] + entry[1] + entry[2]};
    }
    sortByBrightness(entries, colors);
    // For the cell 8, 8, 8 and greys 0, 5, 10 the search starts at 10 with distance 36. Grey 5
    // differs by 9 in brightness, and 81 is over 36, so it stops there.
    for (int32_t blue = 0; blue < 256; blue += 8)
        for (int32_t green = 0; green < 256; green += GreenStep)
            for (int32_t red = 0; red < 256; red += 8)
                quickTable[GreenStep == 4 ? quickIndex(blue, green, red) : quickIndex15(blue, green, red)] =
                    uint8_t(nearest(entries, colors, {blue, green, red, blue + green + red}));
    // Only three bytes are written back; the fourth stays at its place and doesn't move with the
    // colour.
    for (int32_t m = 0; m < colors; ++m) {
        uint8_t* entry = palette + 4 * ptrdiff_t{m};
        entry[0] = uint8_t(entries[m].blue);
        entry[1] = uint8_t(entries[m].green);
        entry[2] = uint8_t(entries[m].red);
    }
    return kOk;
}

}  // namespace

Result buildQuickTable(uint8_t* palette, int32_t colors, uint8_t* quickTable) {
    return build<4>(palette, colors, quickTable);
}
Result buildQuickTable15(uint8_t* palette, int32_t colors, uint8_t* quickTable) {
    return build<8>(palette, colors, quickTable);
}

// Has no result to give: without memory or with fewer than one colour, palette and table stay as
// they were.
void GetQkTabFromPalette(uint8_t* palette, int32_t colors, uint8_t* quickTable) {
    buildQuickTable(palette, colors, quickTable);
}
