#pragma once

#include "imagelib/jpeg/decoder/scan.h"

namespace jpeg {

enum class ScanType : uint32_t { kOneScan = 0, kProgressive = 1, kSeveralScans = 2 };

struct BuiltHuffmanTable {
    HuffmanTable table;
    BuiltHuffmanTable* next;
};

// What the headers of a photo gave. It owns the scans and their tables.
class Photo {
public:
    explicit Photo(Memory& memory) : m_memory(memory) {}
    Photo(const Photo&) = delete;
    ~Photo();
    void swap(Photo& other);

    Frame frame = {};
    ScanType scanType = ScanType::kOneScan;
    Scan* scans = nullptr;  // in file order

    bool hasOneScan() const { return scanType == ScanType::kOneScan; }
    // Null when there is no memory.
    Scan* newScan();
    void append(Scan* scan);
    void discard(Scan* scan);
    HuffmanTable* newTable();

private:
    Memory& m_memory;
    Scan* m_last = nullptr;
    BuiltHuffmanTable* m_tables = nullptr;
};

// Reads the markers from the first one on: up to the data of the only scan, or to the end when there are several.
JpgResult readHeaders(Photo& photo, Bytes& bytes);
// The same for a stream that begins behind the start of a photo, and may leave out the tables that `photo` has.
JpgResult readFurtherHeaders(Photo& photo, Bytes& bytes);

}  // namespace jpeg
