/*
 * Reads and writes a section that stores runs of bytes under number ids. Reading checks the table
 * once and a blob's range when it is asked for, and answers views into the file, not copies.
 * Writing computes the padded size first, since the head holds it.
 */
#include "document/file/blob_section.h"

namespace ProjectEngine {
namespace {

constexpr size_t kHeadSize = 16;
constexpr size_t kEntrySize = 12;

}  // namespace

CDataRes::CDataRes(const StoredSection& section) {
    if (section.reach.size() < kHeadSize) return;
    const uint64_t headSize = loadBig32(&section.reach[0]);
    // In 64 bits, as a damaged count could overflow 32. A head of 16 and 2 entries put the blobs
    // at 16 + 2 x 12 = 40.
    const uint64_t areaStart = headSize + uint64_t{loadBig32(&section.reach[12])} * kEntrySize;
    if (areaStart > section.reach.size()) return;

    m_entries = section.reach.first(areaStart).subspan(headSize);
    m_area = section.reach.subspan(areaStart);
    m_index = IdIndex(m_entries, kEntrySize);
}

Bytes CDataRes::blob(int32_t id) const {
    const auto place = m_index.placeOf(id);
    return place ? bytesAt(*place) : Bytes();
}

std::vector<Blob> CDataRes::blobs() const {
    std::vector<Blob> blobs;
    for (const IdIndex::Row& row : m_index.rows())
        if (const Bytes bytes = bytesAt(row.place); !bytes.empty()) blobs.push_back({row.id, bytes});
    return blobs;
}

Bytes CDataRes::bytesAt(uint32_t place) const {
    const uint8_t* entry = &m_entries[place * kEntrySize];
    const uint32_t offset = loadBig32(entry + 4);
    const uint32_t size = loadBig32(entry + 8);
    // Added in 64 bits: 0xFFFFFFF0 + 0x20 would wrap to 16 in 32 bits and could pass.
    return uint64_t{offset} + size <= m_area.size() ? m_area.subspan(offset, size) : Bytes();
}

uint64_t blobSectionSize(std::span<const Blob> blobs) {
    uint64_t size = kHeadSize;
    for (const Blob& blob : blobs) size += kEntrySize + blob.bytes.size();
    // One blob of 5 bytes takes 16 + 12 + 5 = 33, padded to 36.
    return blobs.empty() ? 0 : paddedSize(size);
}

void appendBlobSection(std::vector<uint8_t>& bytes, std::span<const Blob> blobs) {
    const uint64_t size = blobSectionSize(blobs);
    const size_t end = bytes.size() + size;
    bytes.reserve(end);
    appendWords(bytes, {kHeadSize, static_cast<uint32_t>(SectionTag::Blobs), size, blobs.size()});
    size_t offset = 0;
    for (const Blob& blob : blobs) {
        appendWords(bytes, {static_cast<uint32_t>(blob.id), offset, blob.bytes.size()});
        offset += blob.bytes.size();
    }
    for (const Blob& blob : blobs) bytes.insert(bytes.end(), blob.bytes.begin(), blob.bytes.end());
    // Fills the padding with zeros. Without blobs the size is 0, and this cuts off the head that
    // was just written.
    bytes.resize(end);
}

}  // namespace ProjectEngine
