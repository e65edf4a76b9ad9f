#pragma once

// The section of blobs, which holds the project's properties and the user data of nodes:
//
//   head size, tag, length, count;  count x (id, offset, size);  the blobs

#include <cstdint>
#include <span>
#include <vector>

#include "document/file/container.h"
#include "document/file/id_index.h"

namespace ProjectEngine {

inline constexpr int32_t kPropertiesBlob = 1;
inline constexpr int32_t kFirstUserDataBlob = 300;

// Somebody else owns the bytes.
struct Blob {
    int32_t id;
    Bytes bytes;
};

// Reads. The file must outlive it, and what it answers.
class CDataRes {
public:
    explicit CDataRes(const StoredSection& section);
    // Empty for an unknown id and for a blob outside the file.
    Bytes blob(int32_t id) const;
    // All that are not empty, by ascending id.
    std::vector<Blob> blobs() const;

private:
    Bytes bytesAt(uint32_t place) const;

    Bytes m_entries;
    Bytes m_area;
    IdIndex m_index;
};

// 0 without blobs.
uint64_t blobSectionSize(std::span<const Blob> blobs);
void appendBlobSection(std::vector<uint8_t>& bytes, std::span<const Blob> blobs);

}  // namespace ProjectEngine
