/*
 * Keeps the scans of a photo and its Huffman tables in two linked lists, with memory from the
 * Memory object it was given. A table is linked as soon as it is made, but a scan from newScan()
 * belongs to the caller until append() takes it or discard() frees it. The destructor releases
 * both lists.
 */
#include "imagelib/jpeg/decoder/photo.h"

#include <new>
#include <utility>

namespace jpeg {

Photo::~Photo() {
    while (scans) discard(std::exchange(scans, scans->next));
    while (m_tables) m_memory.release(std::exchange(m_tables, m_tables->next));
}

// m_memory stays where it is, so both photos must use the same one.
void Photo::swap(Photo& other) {
    std::swap(frame, other.frame);
    std::swap(scanType, other.scanType);
    std::swap(scans, other.scans);
    std::swap(m_last, other.m_last);
    std::swap(m_tables, other.m_tables);
}

Scan* Photo::newScan() {
    void* room = m_memory.allocate(sizeof(Scan));
    return room ? new (room) Scan : nullptr;
}

// The first scan also becomes the head of the list.
void Photo::append(Scan* scan) {
    (m_last ? m_last->next : scans) = scan;
    m_last = scan;
}

void Photo::discard(Scan* scan) {
    scan->~Scan();
    m_memory.release(scan);
}

HuffmanTable* Photo::newTable() {
    auto* built = static_cast<BuiltHuffmanTable*>(m_memory.allocate(sizeof(BuiltHuffmanTable)));
    if (!built) return nullptr;
    built->next = std::exchange(m_tables, built);
    return &built->table;
}

}  // namespace jpeg
