#pragma once

#include "imagelib/components/stream_reader.h"
#include "imagelib/exif/buffer.h"
#include "platform/result.h"

namespace exif {

// The one way in which a file changes: other bytes in place of a range. What stands behind moves along.
struct Splice {
    uint32_t at = 0;
    uint32_t removed = 0;
    Buffer bytes;
};

// All or nothing, and on its way to the disk before it answers 0. Bytes that fit are written where they stand. When the
// rest of a file has to move, a new file takes the old one's place; memory, and files in folders that take no new one,
// are changed in place and put back when that fails.
[[nodiscard]] Result apply(const Splice& splice, MStreamHandle stream);

// The same outcome in another stream, from where that stands.
[[nodiscard]] Result copyWith(const Splice& splice, MStreamHandle from, MStreamHandle to);

}  // namespace exif
