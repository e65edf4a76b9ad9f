/*
 * Keeps a picture's source, either a path or a stream, and works out its header and its decoder on
 * demand. Asking for the size or the format reads the header once; preparing the decoder needs
 * that header first, to choose among the vector, JPEG and raster openers. A file is opened
 * separately for each of the two, and stays open only with the decoder. A new source drops all of
 * this.
 */
#include "render/sources/file_source.h"

#include <tuple>

#include "imagelib/components/file_type.h"
#include "render/sources/codec_handle.h"

namespace DozezUveraEngine {

FileSource::FileSource(const FileSource& other)
    : m_context(other.m_context), m_greyOnly(other.m_greyOnly), m_path(other.m_path), m_header(other.m_header) {
    if (!other.m_stream) return;
    m_ownStream = copyIntoMemory(other.m_stream);
    m_stream = m_ownStream.get();
    // The path and the header are copied regardless, so this flag alone tells that a stream
    // existed and could not be copied.
    m_lostInCopying = !m_stream;
}

bool FileSource::SetFilePath(const char* path) {
    if (m_path == path) return false;
    std::string copy = path;  // it may be a part of the old one
    ReleaseDataSource();
    m_path = std::move(copy);
    return true;
}

void FileSource::SetStream(MStreamHandle stream, bool owned) {
    // The same stream again only changes hands.
    if (stream == m_stream) std::ignore = m_ownStream.release();
    ReleaseDataSource();
    m_stream = stream;
    if (owned) m_ownStream.reset(stream);
}

void FileSource::ReleaseDataSource() {
    // The decoder goes first, since it reads from the streams that are let go below.
    dropDecoder();
    m_path.reset();
    m_stream = nullptr;
    m_ownStream = nullptr;
    m_header.reset();
}

void FileSource::dropDecoder() {
    m_decoder = nullptr;
    m_openFile = nullptr;
}

Result FileSource::open(OwnedStreamHandle& file, MStreamHandle& stream) const {
    if (!exists()) return kNotReady;
    // The caller's handle owns a file opened here, while m_stream is only lent and leaves that
    // handle empty.
    if (m_path) file.reset(MStreamOpenFromFileS(m_path->c_str(), kOpenToRead));
    stream = m_path ? file.get() : m_stream;
    return stream ? kOk : kOpenFailed;
}

Result FileSource::GraspImageInfo() {
    if (m_header) return kOk;
    OwnedStreamHandle file;
    MStreamHandle stream;
    ZEL_TRY(open(file, stream));
    Header header;
    // The result is not tested at once: for a drawing the call may fail, or give an empty size
    // such as 0 x 0, and its codec is asked instead.
    const Result result = MdUtilsGetImgInfo(stream, &header.format, &header.size, nullptr);
    if (!isVectorFormat(header.format)) {
        ZEL_TRY(result);
    } else if (result != kOk || isEmpty(rectOf(header.size))) {
        // Only its codec knows how large a drawing is.
        CodecHandle codec;
        ZEL_TRY(codec.open(m_context.components(), stream, header.format));
        ZEL_TRY(codec.get(kPropImageSize, &header.size));
    }
    // Stored only after success, so a failed attempt is repeated at the next call.
    m_header = header;
    return kOk;
}

Result FileSource::GetOrigSize(int32_t* width, int32_t* height) {
    if (!width || !height) return kBadArgument;
    ZEL_TRY(GraspImageInfo());
    *width = m_header->size.cx;
    *height = m_header->size.cy;
    return kOk;
}

Result FileSource::GetFileFormat(uint32_t* format) {
    ZEL_TRY(GraspImageInfo());
    *format = m_header->format;
    return kOk;
}

Result FileSource::PrepareManagedDecoder() {
    if (m_decoder) return kOk;
    ZEL_TRY(GraspImageInfo());
    OwnedStreamHandle file;
    MStreamHandle stream;
    ZEL_TRY(open(file, stream));
    const auto openDecoder = isVectorFormat(m_header->format)  ? openVectorDecoder
                             : m_header->format == kFormatJpeg ? openJpegDecoder
                                                               : openRasterDecoder;
    ZEL_TRY(openDecoder({m_context, stream, m_header->format, m_header->size, m_greyOnly}, m_decoder));
    // Kept only once the decoder is open; after a failure the local handle closes the file.
    m_openFile = std::move(file);
    return kOk;
}

}  // namespace DozezUveraEngine
