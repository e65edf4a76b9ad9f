#pragma once

#include <cstring>
#include <new>
#include <utility>

#include "imagelib/jpeg/types.h"

// The codec's memory: blocks of the caller's allocator as long as it gives any, then of the platform.
namespace jpeg {

class Memory {
public:
    Memory() = default;
    Memory(JpgAllocProc allocate, JpgFreeProc release, void* user)
        : m_allocate(allocate), m_release(release), m_user(user) {}

    // Cleared and aligned to 64 bytes, or null.
    void* allocate(size_t bytes);
    void release(void* block);

private:
    static constexpr int kSlots = 18;  // a caller's allocator may be a small fixed pool

    JpgAllocProc m_allocate = nullptr;
    JpgFreeProc m_release = nullptr;
    void* m_user = nullptr;
    void* m_slots[kSlots] = {};  // which blocks are the caller's
};

// An array of plain values that frees itself. It holds the address of its memory, which must stay where it is.
template <class T>
class Array {
public:
    Array() = default;
    Array(Array&& other) noexcept { swap(other); }
    Array& operator=(Array&& other) noexcept {
        swap(other);
        return *this;
    }
    ~Array() { reset(); }

    // All zero. What was there before is gone, also on failure.
    [[nodiscard]] bool allocate(Memory& memory, size_t count) {
        reset();
        if (count > SIZE_MAX / 2 / sizeof(T)) return false;
        m_values = static_cast<T*>(memory.allocate(count * sizeof(T)));
        if (!m_values) return false;
        m_memory = &memory;
        m_count = count;
        return true;
    }
    void reset() {
        if (m_values) m_memory->release(m_values);
        m_values = nullptr;
        m_count = 0;
    }

    size_t size() const { return m_count; }
    T* get() const { return m_values; }
    explicit operator bool() const { return m_values != nullptr; }
    T& operator[](size_t i) const { return m_values[i]; }

private:
    void swap(Array& other) {
        std::swap(m_memory, other.m_memory);
        std::swap(m_values, other.m_values);
        std::swap(m_count, other.m_count);
    }

    Memory* m_memory = nullptr;
    T* m_values = nullptr;
    size_t m_count = 0;
};

// The record behind a handle carries its own memory: its first member is `Memory memory`, which thus outlives the
// arrays that hang on it.
template <class T>
T* createRecord(Memory memory) {
    void* block = memory.allocate(sizeof(T));
    return block ? new (block) T(memory) : nullptr;
}

template <class T>
void destroyRecord(T* record) {
    if (!record) return;
    Memory memory = record->memory;
    record->~T();
    memory.release(record);
}

}  // namespace jpeg
