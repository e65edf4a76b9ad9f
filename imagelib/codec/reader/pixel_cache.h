#pragma once

#include "imagelib/codec/reader/region_decoder.h"

// Where decoded pixels stay between calls. A block's address is only good until it is unlocked.
class PixelStore {
public:
    virtual ~PixelStore() = default;
    virtual Result allocate(int64_t bytes, void** block) = 0;
    virtual Result lock(void* block, uint8_t** address) = 0;
    virtual void unlock(void* block) = 0;
    virtual void free(void* block) = 0;
};

// Plain memory.
class HeapStore : public PixelStore {
public:
    explicit HeapStore(MMemContext context) : m_context(context) {}
    Result allocate(int64_t bytes, void** block) override;
    Result lock(void* block, uint8_t** address) override;
    void unlock(void*) override {}
    void free(void* block) override;

private:
    MMemContext m_context;
};

// The pixels that were decoded last. A rectangle that overlaps them only costs what is new: who pans over a photo, or
// reads it in bands, decodes nothing twice.
class PixelCache {
public:
    explicit PixelCache(PixelStore& store) : m_store(store) {}
    ~PixelCache() { drop(); }
    PixelCache(const PixelCache&) = delete;
    PixelCache& operator=(const PixelCache&) = delete;

    // Decodes what is missing of the wanted rectangle. The planes address pixel (0, 0) of the reduced picture and are
    // good until unlock(). After a failure nothing is kept.
    Result fetch(RegionDecoder& decoder, const __tag_rect& wanted, Planes* origin);
    void unlock();
    void drop();

    bool has(const RegionDecoder& decoder, const __tag_rect& wanted) const;
    // Memory that a fetch would take at its worst moment.
    Result cost(RegionDecoder& decoder, const __tag_rect& wanted, int64_t* bytes) const;

private:
    // How the planes lie in a block.
    struct Frame {
        RegionDecoder::Room room;
        int64_t bytes = 0;

        bool holds(const Frame& other) const;
        Planes planes(uint8_t* memory, const PlaneLayout& layout) const;
    };
    static Frame frameFor(const RegionDecoder& decoder, const __tag_rect& region);

    __tag_rect reusable(const RegionDecoder& decoder, const __tag_rect& region) const;
    Result makeRoom(const PlaneLayout& layout, const Frame& frame, const __tag_rect& region, __tag_rect* kept);
    Result lock();

    PixelStore& m_store;
    void* m_block = nullptr;
    int64_t m_capacity = 0;
    uint8_t* m_memory = nullptr;  // null: not locked
    Frame m_frame;
    __tag_rect m_area = {};  // what the block shows
    int32_t m_reduction = 0;
    __tag_size m_size = {};  // of the reduced picture
};
