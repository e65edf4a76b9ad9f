#pragma once

// Hits of the search, in sequences of the photo's storage.

#include "facedetect/sequence.h"

struct FaceEngine;

namespace facedetect {

// In pixels of the working image.
struct Candidate {
    int32_t confidence;
    int32_t code;  // see views.h
    int32_t x, y;
    int32_t width, height;  // while a face is verified, the height is the number of the hit's group
    int32_t neighbours;     // hits that make this one
    int32_t centreX() const { return x + (width >> 1); }
    int32_t centreY() const { return y + (width >> 1); }
};
static_assert(sizeof(Candidate) == 28);

// For range-based loops.
template <class Element>
class Elements {
public:
    explicit Elements(ZFSeq* sequence) { zfStartReadSeq(sequence, &m_reader); }
    struct End {};
    struct Iterator {
        ZFSeqReader* reader;
        Element* element;
        Element& operator*() const { return *element; }
        void operator++() { element = static_cast<Element*>(zfReadSeqElem(reader)); }
        bool operator!=(End) const { return element; }
    };
    Iterator begin() { return {&m_reader, static_cast<Element*>(zfReadSeqElem(&m_reader))}; }
    End end() const { return {}; }

private:
    ZFSeqReader m_reader;
};
using Candidates = Elements<Candidate>;

// A plain array from the caller's memory.
template <class Element>
class Array {
public:
    Array(int32_t count, MMemContext memory)
        : m_memory(memory), m_data(static_cast<Element*>(gvrt_zfAlloc(count * sizeof(Element), memory))) {}
    ~Array() { gvrt_zfFree(&m_data, m_memory); }
    Array(const Array&) = delete;
    Array& operator=(const Array&) = delete;

    explicit operator bool() const { return m_data; }
    void add(const Element& element) { m_data[m_count++] = element; }
    int32_t size() const { return m_count; }
    void shorten(int32_t count) { m_count = count; }
    Element* begin() { return m_data; }
    Element* end() { return m_data + m_count; }
    Element& operator[](int32_t index) { return m_data[index]; }

private:
    MMemContext m_memory;
    Element* m_data;
    int32_t m_count = 0;
};

// Empties the first list. What doesn't fit the memory is dropped.
inline void moveAll(ZFSeq* from, ZFSeq* to, MMemContext memory) {
    for (const Candidate& candidate : Candidates(from)) gvrt_zfSeqPush(to, &candidate, memory);
    gvrt_zfClearSeq(from);
}
// Moves what the test picks, and keeps the rest in its order. False without memory: then some are lost.
template <class Test>
bool moveIf(ZFSeq* from, ZFSeq* to, MMemContext memory, const Test& test) {
    Array<Candidate> all(from->total, memory);
    if (!all) return false;
    for (const Candidate& candidate : Candidates(from)) all.add(candidate);
    gvrt_zfClearSeq(from);
    bool complete = true;
    for (const Candidate& candidate : all)
        complete = gvrt_zfSeqPush(test(candidate) ? to : from, &candidate, memory) && complete;
    return complete;
}

}  // namespace facedetect
