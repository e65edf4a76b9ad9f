#pragma once

#include "imagelib/exif/exif_block.h"

// What both handles hold of a photo.

namespace exif {

class Details {
public:
    void readRecord(MStreamHandle stream);
    // With a new one when the photo has none. What could not be read is no reason to write over it.
    Result needRecord();
    Result makeRecord();
    MeExifInfo* record() const { return m_record.get(); }

    ByteSpan thumbnail() const;
    const FrameSize& thumbnailSize();
    // An empty one removes it. What is no JPEG is refused, and the old one stays.
    Result setThumbnail(ByteSpan jpeg);

    // Bytes that belong to the EXIF data. They are read when somebody asks, and the file must live until then.
    Result readStream();
    ByteSpan stream() const { return m_stream; }
    Result setStream(ByteSpan bytes);

    // The record as segments for a file, with all that belongs to it.
    Result make(Buffer& block);

private:
    OwnRecord m_record;
    Result m_recordFailure = kOk;

    Buffer m_thumbnail;
    FrameSize m_thumbnailSize;
    bool m_hasNewThumbnail = false, m_knowsSize = false;

    MStreamHandle m_file = nullptr;  // until the stream is read
    Buffer m_stream;
    Result m_streamFailure = kOk;
};

// A missing buffer asks for the size.
Result getWords(std::initializer_list<uint32_t> words, void* buffer, int32_t* size);
Result getBytes(ByteSpan bytes, void* buffer, int32_t* size);

// Thumbnails that are longer are refused at the doors; the rest of the segment must fit as well.
inline constexpr int32_t kLongestThumbnail = 0xFFFF;

}  // namespace exif
