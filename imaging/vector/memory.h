#pragma once

#include <cstddef>
#include <cstdint>

// Small blocks come from a few pages that the whole process shares; large ones from the platform. Any thread may call.
// Blocks are aligned to 16 bytes, those of up to 8 bytes to 8. They are not cleared. Null: no memory.
void* yglMalloc(size_t bytes);
// Null is ignored.
void yglFree(void* block);
void* yglReAlloc(void* block, size_t bytes);

// An array that goes back by itself. Cleared memory; null when there is none.
template <class T>
class GArray {
public:
    GArray() = default;
    ~GArray() { yglFree(m_items); }
    GArray(const GArray&) = delete;
    GArray& operator=(const GArray&) = delete;

    // Drops the old content.
    bool create(size_t count);
    T* data() const { return m_items; }
    T& operator[](size_t i) const { return m_items[i]; }
    explicit operator bool() const { return m_items; }

private:
    T* m_items = nullptr;
};

template <class T>
bool GArray<T>::create(size_t count) {
    yglFree(m_items);
    m_items = static_cast<T*>(yglMalloc(count * sizeof(T)));
    for (size_t i = 0; m_items && i < count; ++i) m_items[i] = T{};
    return m_items;
}
