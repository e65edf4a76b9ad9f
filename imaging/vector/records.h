#pragma once

#include <new>

#include "imaging/vector/memory.h"

// Records of one kind that live no longer than a shape. Each has a link `next`.
template <class T>
class GRecords {
public:
    // Bit 0 of the error word is set when there is no memory.
    explicit GRecords(uint32_t& error) : m_error(error) {}
    ~GRecords() { clear(); }
    GRecords(const GRecords&) = delete;
    GRecords& operator=(const GRecords&) = delete;

    // Null: no memory.
    T* AllocElem() {
        if (T* record = m_free) {
            m_free = record->next;
            return new (record) T{};
        }
        if (!m_chunks || m_used == kPerChunk) {
            auto* chunk = static_cast<Chunk*>(yglMalloc(sizeof(Chunk)));
            if (!chunk) {
                m_error |= 1;
                return nullptr;
            }
            chunk->next = m_chunks;
            m_chunks = chunk;
            m_used = 0;
        }
        return new (m_chunks->records + sizeof(T) * m_used++) T{};
    }
    void FreeElem(T* record) {
        record->next = m_free;
        m_free = record;
    }
    void clear() {
        while (Chunk* chunk = m_chunks) {
            m_chunks = chunk->next;
            yglFree(chunk);
        }
        m_free = nullptr;
    }

private:
    static constexpr int kPerChunk = 8192 / sizeof(T);
    struct Chunk {
        Chunk* next;
        alignas(16) uint8_t records[kPerChunk * sizeof(T)];
    };

    Chunk* m_chunks = nullptr;
    T* m_free = nullptr;
    int m_used = 0;  // of the newest chunk
    uint32_t& m_error;
};
