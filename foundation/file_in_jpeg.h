#pragma once

// Any file inside a JPEG: it travels in application segments behind the start, and viewers see the same picture.

#include <cstdint>
#include <memory>

namespace FOJ {

// The caller's own record, stored byte for byte. It begins with its size in bytes, this field included.
struct _tagInsertHeader {
    uint32_t size;
};

// The JPEG must be there and have at least 200 bytes; the file must not be empty. On failure it stays as it was.
bool InsertFileOnJpg(const char16_t* jpeg, const char16_t* file, const _tagInsertHeader* record);
// Set the record's size to what you expect; a stored record that is shorter is not found.
bool GetInsertHead(const char16_t* jpeg, _tagInsertHeader* record);
// Both find a file only behind a record, or in a JPEG without an APP0 segment.
std::unique_ptr<uint8_t[]> GetFileToMemOnJpg(const char16_t* jpeg, int32_t& length);
bool GetFileOnJpg(const char16_t* jpeg, const char16_t* file, _tagInsertHeader* record);

}  // namespace FOJ
