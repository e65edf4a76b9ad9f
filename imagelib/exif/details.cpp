/*
 * Keeps the EXIF record, thumbnail and extra stream of one photo and joins them again as segments.
 * readRecord() remembers the file, and the stream is read from it once, at the latest in make(). A
 * new thumbnail is kept beside the record, and make() tells from the flag whether to keep, remove
 * or replace the old one.
 */
#include "imagelib/exif/details.h"

namespace exif {

void Details::readRecord(MStreamHandle stream) {
    m_file = stream;
    m_recordFailure = MeGetExifInfo(stream, m_record.out(), 1);
}

Result Details::needRecord() {
    if (!m_record && m_recordFailure != kOk && m_recordFailure != kNoExif) return m_recordFailure;
    return makeRecord();
}

Result Details::makeRecord() { return m_record ? kOk : MeCreateExifInfo(m_record.out(), 1); }

ByteSpan Details::thumbnail() const {
    // With the flag set, an empty m_thumbnail means removed. Otherwise the span points into the
    // record and must not outlive it.
    if (m_hasNewThumbnail || !m_record) return m_thumbnail;
    const Buffer& tiff = asRecord(m_record.get())->tiff;
    const Range place = TiffBlock(tiff).thumbnail();
    return ByteSpan(tiff).subspan(place.start, place.size());
}

const FrameSize& Details::thumbnailSize() {
    // A failure is not reported: the size stays as it was and is not tried again.
    if (!m_knowsSize) readFrameSize(thumbnail(), m_thumbnailSize);
    m_knowsSize = true;
    return m_thumbnailSize;
}

Result Details::setThumbnail(ByteSpan jpeg) {
    FrameSize frame;
    Buffer copy;
    if (!jpeg.empty()) {
        ZEL_TRY(readFrameSize(jpeg, frame));
        if (!copy.assign(jpeg)) return kNoMemory;
    }
    m_thumbnail = std::move(copy);
    m_thumbnailSize = frame;
    m_hasNewThumbnail = m_knowsSize = true;
    return kOk;
}

Result Details::readStream() {
    // Later calls repeat the first result, since m_file is cleared before reading.
    if (!m_file) return m_streamFailure;
    SegmentWalker walker(std::exchange(m_file, nullptr));
    m_streamFailure = walker.begin();
    if (m_streamFailure == kOk) m_streamFailure = exif::readStream(walker, m_stream);
    if (m_streamFailure == kUnsupported) m_streamFailure = kOk;
    return m_streamFailure;
}

Result Details::setStream(ByteSpan bytes) {
    Buffer copy;
    if (!copy.assign(bytes)) return kNoMemory;
    m_stream = std::move(copy);
    m_streamFailure = kOk;
    // Otherwise readStream() would replace the new bytes with the file's.
    m_file = nullptr;
    return kOk;
}

Result Details::make(Buffer& block) {
    const Record* const record = asRecord(m_record.get());
    if (!record) return kOk;
    ZEL_TRY(readStream());
    const ThumbnailChange thumbnail = {!m_hasNewThumbnail    ? ThumbnailChange::Keep
                                       : m_thumbnail.empty() ? ThumbnailChange::Remove
                                                             : ThumbnailChange::Replace,
                                       m_thumbnail};
    ZEL_TRY(appendExif(*record, thumbnail, block));
    return appendStream(m_stream, block);
}

Result getWords(std::initializer_list<uint32_t> words, void* buffer, int32_t* size) {
    const auto bytes = static_cast<int32_t>(words.size() * 4);
    if (!buffer) {
        *size = bytes;
        return kOk;
    }
    if (*size != bytes) return kBadArgument;
    std::memcpy(buffer, words.begin(), words.size() * 4);
    return kOk;
}

Result getBytes(ByteSpan bytes, void* buffer, int32_t* size) {
    const auto length = static_cast<int32_t>(bytes.size());
    if (buffer) {
        // Asking for the size of nothing succeeds with 0, but fetching it fails. Unlike in
        // getWords(), a larger buffer will do.
        if (*size < length || length == 0) return kBadArgument;
        std::memcpy(buffer, bytes.data(), bytes.size());
    }
    *size = length;
    return kOk;
}

}  // namespace exif
