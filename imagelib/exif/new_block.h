#pragma once

#include "imagelib/exif/record.h"

namespace exif {

// The TIFF block of a record that was not read from a file. An empty thumbnail is none.
[[nodiscard]] Result writeNewTiff(const Record& record, ByteSpan thumbnail, Buffer& tiff);
// The directory of a thumbnail: 130 bytes, at any place. The thumbnail itself goes right behind it.
inline constexpr uint32_t kThumbnailDirectory = 130;
void writeThumbnailDirectory(uint8_t* tiff, uint32_t at, ByteSpan thumbnail, uint32_t next, ByteOrder order);

}  // namespace exif
