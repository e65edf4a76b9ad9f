/*
 * Keeps one rectangle of decoded pixels and decodes only what a new request lacks. fetch lets the
 * decoder choose a region around the wanted pixels, makeRoom brings the overlap with the old area
 * to its new place, and decodeMissing fills in the rest. m_area tells which pixels are valid; it
 * is emptied before the block changes and set again only after decoding succeeded, so a failure
 * can't pass off old bytes as pixels. m_memory is set only while the block is locked, and a
 * successful fetch leaves it locked until unlock.
 */
#include "imagelib/codec/reader/pixel_cache.h"

#include <utility>

#include "platform/platform.h"

namespace {

// Samplers may look at the pixel behind the last one, with a weight of 0.
constexpr int64_t kSlack = 16;

// What a region has beside its kept part, which spans it on one axis and touches one end of the other.
__tag_rect missing(const __tag_rect& region, const __tag_rect& kept) {
    // For a region of rows 0 to 100 with rows 0 to 60 kept, the strip is rows 60 to 100. One
    // rectangle is enough only because reusable rejects every other kind of overlap.
    if (kept.top > region.top) return {region.left, region.top, region.right, kept.top};
    if (kept.bottom < region.bottom) return {region.left, kept.bottom, region.right, region.bottom};
    if (kept.left > region.left) return {region.left, region.top, kept.left, region.bottom};
    return {kept.right, region.top, region.right, region.bottom};
}

Result decodeMissing(RegionDecoder& decoder, const __tag_rect& region, const __tag_rect& kept, const Planes& planes) {
    if (isEmpty(kept)) return decoder.decode(planes);
    const __tag_rect strip = missing(region, kept);
    __tag_rect chosen;
    ZEL_TRY(decoder.choose(strip, &chosen));
    // The decoder may widen the strip to its own grid. Within the region that merely decodes some
    // kept pixels again; beyond it the write would leave the planes, so the whole region is
    // decoded instead.
    if (contains(region, chosen))
        return decoder.decode(planes.at(decoder.layout(), chosen.left - region.left, chosen.top - region.top));
    // choose is called again because decode works on the region chosen last, which is still the
    // strip.
    ZEL_TRY(decoder.choose(region, &chosen));
    return chosen == region ? decoder.decode(planes) : kFailed;
}

}  // namespace

Result HeapStore::allocate(int64_t bytes, void** block) {
    // The cast turns a negative size into a huge one, so this refuses it as well, along with sizes
    // that size_t can't hold.
    if (static_cast<uint64_t>(bytes) > SIZE_MAX / 2) return kNoMemory;
    *block = MMemAlloc(m_context, static_cast<size_t>(bytes));
    return *block ? kOk : kNoMemory;
}

Result HeapStore::lock(void* block, uint8_t** address) {
    *address = static_cast<uint8_t*>(block);
    return kOk;
}

void HeapStore::free(void* block) { MMemFree(m_context, block); }

bool PixelCache::Frame::holds(const Frame& other) const {
    // Pitch and lines are compared one by one, as equal bytes aren't enough: 300 x 16 and 100 x 48
    // both take 4800 bytes, yet neither holds the other.
    for (int i = 0; i < 3; ++i)
        if (room.pitch[i] < other.room.pitch[i] || room.lines[i] < other.room.lines[i]) return false;
    return true;
}

Planes PixelCache::Frame::planes(uint8_t* memory, const PlaneLayout& layout) const {
    return planesIn(memory, layout, room.pitch, room.lines);
}

PixelCache::Frame PixelCache::frameFor(const RegionDecoder& decoder, const __tag_rect& region) {
    // The byte count starts at the slack, so one plane of 16 lines with a pitch of 300 needs 4816
    // bytes.
    Frame frame{decoder.roomFor(region), kSlack};
    for (int i = 0; i < decoder.layout().planes; ++i) frame.bytes += frame.room.pitch[i] * frame.room.lines[i];
    return frame;
}

bool PixelCache::has(const RegionDecoder& decoder, const __tag_rect& wanted) const {
    // The same rectangle means other pixels at another reduction or size, so both must match.
    return !isEmpty(m_area) && decoder.reduction() == m_reduction && decoder.size() == m_size &&
           contains(m_area, wanted);
}

// The part of the region that is there already: all of its columns or all of its rows, from one end on.
__tag_rect PixelCache::reusable(const RegionDecoder& decoder, const __tag_rect& region) const {
    const __tag_rect common = intersect(region, m_area);
    // common lies within m_area by construction; has is asked here for the reduction and the size.
    if (!has(decoder, common) || isEmpty(common)) return {};
    const bool columns = common.left == region.left && common.right == region.right;
    const bool rows = common.top == region.top && common.bottom == region.bottom;
    // With rows 0 to 64 there and rows 48 to 112 of the same columns requested, rows 48 to 64 are
    // reused. A diagonal move leaves just a corner in common, whose missing rest is no rectangle,
    // so nothing is reused.
    if (columns && (common.top == region.top || common.bottom == region.bottom)) return common;
    if (rows && (common.left == region.left || common.right == region.right)) return common;
    return {};
}

Result PixelCache::lock() {
    if (m_memory) return kOk;
    return m_store.lock(m_block, &m_memory);
}

void PixelCache::unlock() {
    if (m_memory) m_store.unlock(m_block);
    m_memory = nullptr;
}

void PixelCache::drop() {
    // Unlocking needs m_block, so it comes before the block is freed and forgotten.
    unlock();
    if (m_block) m_store.free(m_block);
    m_block = nullptr;
    m_capacity = 0;
    m_frame = {};
    m_area = {};
}

// Leaves the kept part where the region has it.
Result PixelCache::makeRoom(const PlaneLayout& layout, const Frame& frame, const __tag_rect& region, __tag_rect* kept) {
    // Until fetch sets the area again, nothing counts as valid. The old one is still needed to
    // find the kept pixels.
    const __tag_rect before = std::exchange(m_area, {});
    const auto move = [&](const Planes& to, const Planes& from) {
        copyPixels(layout, to.at(layout, kept->left - region.left, kept->top - region.top),
                   from.at(layout, kept->left - before.left, kept->top - before.top), widthOf(*kept), heightOf(*kept));
    };
    // With nothing to keep, the block can be divided anew if it is large enough. Kept pixels
    // depend on the old pitches, so then the old frame has to stay.
    if (m_block && isEmpty(*kept) && frame.bytes <= m_capacity) m_frame = frame;
    if (m_block && m_frame.holds(frame)) {
        if (lock() == kOk) {
            const Planes planes = m_frame.planes(m_memory, layout);
            // Source and target share one block and overlap when the area moves by less than the
            // kept part, so copyPixels has to cope with that.
            if (!isEmpty(*kept)) move(planes, planes);
            return kOk;
        }
        // What was swapped out can't be read back. It can be decoded again.
        *kept = {};
    }
    if (!isEmpty(*kept) && lock() != kOk) *kept = {};
    // Without kept pixels the old block goes before the new one is allocated, so that both don't
    // take up memory at once.
    if (isEmpty(*kept)) drop();

    void* block = nullptr;
    ZEL_TRY(m_store.allocate(frame.bytes, &block));
    uint8_t* memory = nullptr;
    if (const Result result = m_store.lock(block, &memory)) {
        m_store.free(block);
        return result;
    }
    if (!isEmpty(*kept)) move(frame.planes(memory, layout), m_frame.planes(m_memory, layout));
    // drop resets every field, so the new block is entered only after it, and after the kept
    // pixels were moved out of the old one.
    drop();
    m_block = block;
    m_memory = memory;
    m_capacity = frame.bytes;
    m_frame = frame;
    return kOk;
}

Result PixelCache::fetch(RegionDecoder& decoder, const __tag_rect& wanted, Planes* origin) {
    const PlaneLayout& layout = decoder.layout();
    const bool there = has(decoder, wanted);
    // A block that can't be locked has lost its pixels; the emptied area sends the request on to
    // decoding.
    if (there && lock() != kOk) m_area = {};
    if (!there || isEmpty(m_area)) {
        __tag_rect region;
        Result result = decoder.choose(wanted, &region);
        if (result == kOk) {
            const Frame frame = frameFor(decoder, region);
            __tag_rect kept = reusable(decoder, region);
            result = makeRoom(layout, frame, region, &kept);
            // A second try makes sense only if an old block is still held, which is the case when
            // makeRoom wanted to keep pixels.
            if (result == kNoMemory && m_block) {
                // There is no room for old and new pixels side by side.
                drop();
                kept = {};
                result = makeRoom(layout, frame, region, &kept);
            }
            if (result == kOk) result = decodeMissing(decoder, region, kept, m_frame.planes(m_memory, layout));
        }
        if (result != kOk) {
            m_area = {};
            unlock();
            return result;
        }
        // origin is moved back by the area's corner so that it addresses pixel (0, 0). Only pixels
        // inside m_area may be read through it.
        m_area = region;
        m_reduction = decoder.reduction();
        m_size = decoder.size();
    }
    *origin = m_frame.planes(m_memory, layout).at(layout, -m_area.left, -m_area.top);
    return kOk;
}

Result PixelCache::cost(RegionDecoder& decoder, const __tag_rect& wanted, int64_t* bytes) const {
    *bytes = m_capacity;
    if (has(decoder, wanted)) return kOk;
    __tag_rect region;
    ZEL_TRY(decoder.choose(wanted, &region));
    const Frame frame = frameFor(decoder, region);
    const bool keeps = !isEmpty(reusable(decoder, region));
    // Mirrors makeRoom without allocating. If pixels are kept but don't fit, both blocks exist for
    // a while: 4816 bytes held and 9616 needed cost 14,432.
    if (m_frame.holds(frame) || (!keeps && frame.bytes <= m_capacity)) return kOk;
    *bytes = frame.bytes + (keeps ? m_capacity : 0);
    return kOk;
}
