#pragma once

#include <string>

#include "render/sources/decoder.h"
#include "render/sources/stream_handle.h"

namespace DozezUveraEngine {

constexpr bool isVectorFormat(uint32_t format) { return format == kFormatSwf || format == kFormatSvg; }

// A picture in a file or a stream: what its header says, and its decoder. Both are made when they are first needed.
class FileSource {
public:
    FileSource(const CGlobalContext& context, bool greyOnly) : m_context(context), m_greyOnly(greyOnly) {}
    // A stream is copied into memory. When there is none, the copy has no source.
    FileSource(const FileSource& other);
    FileSource& operator=(const FileSource&) = delete;

    // True when that is another source than before.
    bool SetFilePath(const char* path);
    void SetStream(MStreamHandle stream, bool owned);
    const char* GetFilePath() const { return m_path ? m_path->c_str() : nullptr; }
    bool exists() const { return m_path || m_stream; }
    bool lostInCopying() const { return m_lostInCopying; }

    // 5 without a source.
    Result GetOrigSize(int32_t* width, int32_t* height);
    Result GetFileFormat(uint32_t* format);

    Result PrepareManagedDecoder();
    CManagedDecoder* decoder() const { return m_decoder.get(); }
    // And with it the open file.
    void dropDecoder();

private:
    struct Header {
        uint32_t format = kFormatUnknown;
        __tag_size size = {};
    };

    void ReleaseDataSource();
    Result open(OwnedStreamHandle& file, MStreamHandle& stream) const;
    Result GraspImageInfo();

    const CGlobalContext& m_context;
    const bool m_greyOnly;
    std::optional<std::string> m_path;
    MStreamHandle m_stream = nullptr;
    OwnedStreamHandle m_ownStream;
    bool m_lostInCopying = false;
    std::optional<Header> m_header;
    OwnedStreamHandle m_openFile;
    std::unique_ptr<CManagedDecoder> m_decoder;  // goes before the streams that it reads
};

}  // namespace DozezUveraEngine
