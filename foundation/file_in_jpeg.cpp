#include "foundation/file_in_jpeg.h"

#include <cstring>
#include <new>
#include <string>

#include "foundation/files.h"
#include "foundation/wide_string.h"
#include "platform/bytes.h"
#include "platform/log.h"
#include "platform/new_file.h"
#include "platform/text.h"

#define LOG_STEP(...) ZEL_LOG(LogPriority::Information, "template_mgr", __VA_ARGS__)

// Behind SOI, and behind the APP0 segment that follows it in most files: the caller's record in an APP14 segment, then
// the file in APP15 segments. All begin with our signature. Lengths are big-endian and count themselves.
namespace FOJ {

namespace {

constexpr uint16_t SOI = 0xFFD8;
constexpr uint16_t APP0_Maker = 0xFFE0;
constexpr uint16_t APP14_Maker = 0xFFEE;
constexpr uint16_t kApp15 = 0xFFEF;
constexpr uint16_t SOS = 0xFFDA;
constexpr uint16_t DQT = 0xFFDB;

constexpr std::string_view SEC_HEADER = "ZELMOTE";
constexpr uint32_t BUF_SIZE = 0xFFFF - 2 - SEC_HEADER.size();  // what one segment carries

constexpr uint32_t kSmallestToWrite = 200;
constexpr uint32_t kSmallestToRead = 201;

// A stream for reading, closed at the end of its scope.
class Source {
public:
    explicit Source(const char16_t* path) : m_stream(path ? MStreamOpenFromFileW(path, kOpenToRead) : nullptr) {}
    ~Source() {
        if (m_stream) MStreamClose(m_stream);
    }
    Source(const Source&) = delete;
    Source& operator=(const Source&) = delete;

    explicit operator bool() const { return m_stream; }
    uint32_t size() const { return MStreamGetSize(m_stream); }
    uint32_t position() const { return MStreamTell(m_stream); }
    bool seek(uint32_t position) { return MStreamSeek(m_stream, kFromStart, static_cast<int32_t>(position)) == 0; }
    uint32_t readSome(void* to, uint32_t bytes) { return MStreamRead(m_stream, to, bytes); }
    bool read(void* to, uint32_t bytes) { return readSome(to, bytes) == bytes; }
    // 0 is neither a marker nor a length: a segment's length counts its own two bytes.
    uint16_t number() {
        uint8_t bytes[2];
        return read(bytes, 2) ? loadBig16(bytes) : 0;
    }
    // Any number of 0xFF may stand in front of a marker (ITU T.81, B.1.1.2), and programs that edit photos use them to
    // fill gaps between segments.
    uint16_t marker() {
        uint16_t found = number();
        uint8_t next;
        while (found == 0xFFFF && read(&next, 1)) found = static_cast<uint16_t>(0xFF00 | next);
        return found;
    }
    // What a segment has behind its length field; false when the file ends before.
    bool content(uint32_t& bytes) {
        const uint16_t length = number();
        if (length < 2 || size() - position() < length - 2u) return false;
        bytes = length - 2u;
        return true;
    }

private:
    MStreamHandle m_stream;
};

bool write(MStreamHandle to, const void* bytes, uint32_t size) { return MStreamWrite(to, bytes, size) == size; }

bool writeNumber(MStreamHandle to, uint16_t number) {
    uint8_t bytes[2];
    storeBig16(bytes, number);
    return write(to, bytes, 2);
}

bool writeSegment(MStreamHandle to, uint16_t marker, const void* bytes, uint32_t size) {
    return writeNumber(to, marker) && writeNumber(to, static_cast<uint16_t>(2 + SEC_HEADER.size() + size)) &&
           write(to, SEC_HEADER.data(), SEC_HEADER.size()) && write(to, bytes, size);
}

// From where it stands.
bool copyUntil(uint32_t end, Source& jpeg, MStreamHandle to, uint8_t* buffer) {
    for (uint32_t left = end - jpeg.position(); left > 0;) {
        const uint32_t part = std::min(left, BUF_SIZE);
        if (!jpeg.read(buffer, part) || !write(to, buffer, part)) return false;
        left -= part;
    }
    return true;
}

bool isInserted(Source& jpeg, uint16_t marker, uint32_t bytes) {
    char signature[SEC_HEADER.size()];
    return (marker == APP14_Maker || marker == kApp15) && bytes >= sizeof signature &&
           jpeg.read(signature, sizeof signature) && std::string_view(signature, sizeof signature) == SEC_HEADER;
}

// What an earlier call inserted has no use any more: readers would run on into it, and a book's removed pages would
// still be sent to friends. Since then a caption may have come to stand in front of it, or other programs' segments
// between its parts.
bool copyWithoutInserted(Source& jpeg, MStreamHandle to, uint8_t* buffer) {
    for (;;) {
        const uint32_t start = jpeg.position();
        const uint16_t marker = jpeg.marker();
        uint32_t bytes;
        if (marker >> 8 != 0xFF || marker == SOS || !jpeg.content(bytes))
            return jpeg.seek(start) && copyUntil(jpeg.size(), jpeg, to, buffer);
        const uint32_t end = jpeg.position() + bytes;
        const bool isKept = !isInserted(jpeg, marker, bytes);
        if (!jpeg.seek(isKept ? start : end) || !copyUntil(end, jpeg, to, buffer)) return false;
    }
}

bool writeJpeg(MStreamHandle to, Source& jpeg, Source& file, const _tagInsertHeader* record) {
    LOG_STEP("InsertFileOnJpg 3");
    const auto buffer = std::make_unique<uint8_t[]>(0x10000);
    if (jpeg.number() != SOI || !writeNumber(to, SOI)) return false;
    if (jpeg.number() == APP0_Maker) {
        uint32_t bytes;
        if (!jpeg.content(bytes) || !jpeg.read(buffer.get(), bytes)) return false;
        if (!writeNumber(to, APP0_Maker) || !writeNumber(to, static_cast<uint16_t>(bytes + 2)) ||
            !write(to, buffer.get(), bytes))
            return false;
    } else if (!jpeg.seek(2)) {
        return false;
    }

    LOG_STEP("InsertFileOnJpg 4");
    if (record && (record->size > BUF_SIZE || !writeSegment(to, APP14_Maker, record, record->size))) return false;
    LOG_STEP("InsertFileOnJpg 5");
    for (uint32_t left = file.size(); left > 0;) {
        const uint32_t part = std::min(left, BUF_SIZE);
        if (!file.read(buffer.get(), part) || !writeSegment(to, kApp15, buffer.get(), part)) return false;
        left -= part;
    }

    LOG_STEP("InsertFileOnJpg 7");
    return copyWithoutInserted(jpeg, to, buffer.get());
}

// Looks for our record from behind SOI up to the first quantisation table. Found or not, an APP14 segment leaves the
// stream behind it; without one the stream is back where it was.
bool SkipInsertHead(Source& jpeg, _tagInsertHeader* record) {
    const uint32_t start = jpeg.position();
    for (;;) {
        const uint16_t marker = jpeg.marker();
        uint32_t bytes;
        if (marker >> 8 != 0xFF || marker == DQT || !jpeg.content(bytes)) break;
        const uint32_t end = jpeg.position() + bytes;
        if (marker != APP14_Maker) {
            if (!jpeg.seek(end)) break;
            continue;
        }
        bool found = false;
        if (record && record->size > 0 && uint64_t{record->size} + SEC_HEADER.size() <= bytes) {
            const auto content = std::make_unique<uint8_t[]>(bytes);
            if (!jpeg.read(content.get(), bytes)) break;
            found = std::memcmp(content.get(), SEC_HEADER.data(), SEC_HEADER.size()) == 0;
            if (found) std::memcpy(static_cast<void*>(record), content.get() + SEC_HEADER.size(), record->size);
        }
        return jpeg.seek(end) && found;
    }
    jpeg.seek(start);
    return false;
}

// Hands the stored file's parts to the sink, in order. False without a stored file, and when the sink refuses.
template <class Sink>
bool readParts(Source& jpeg, _tagInsertHeader* record, Sink sink) {
    if (!jpeg || jpeg.size() < kSmallestToRead || jpeg.number() != SOI) return false;
    SkipInsertHead(jpeg, record);
    if (jpeg.marker() != kApp15) return false;
    const auto content = std::make_unique<uint8_t[]>(0x10000);
    do {
        uint32_t bytes;
        if (!jpeg.content(bytes) || !jpeg.read(content.get(), bytes)) return false;
        if (bytes <= SEC_HEADER.size() || std::memcmp(content.get(), SEC_HEADER.data(), SEC_HEADER.size()) != 0)
            continue;
        if (!sink(content.get() + SEC_HEADER.size(), bytes - static_cast<uint32_t>(SEC_HEADER.size()))) return false;
    } while (jpeg.marker() == kApp15);
    return true;
}

}  // namespace

bool InsertFileOnJpg(const char16_t* jpegPath, const char16_t* filePath, const _tagInsertHeader* record) {
    LOG_STEP("InsertFileOnJpg lpJpgFile = %s", toUtf8(ViewOf(jpegPath)).c_str());
    LOG_STEP("InsertFileOnJpg lpFileToInsert = %s", toUtf8(ViewOf(filePath)).c_str());
    LOG_STEP("InsertFileOnJpg 1");
    Source jpeg(jpegPath), file(filePath);
    if (!jpeg || !file || file.size() == 0 || jpeg.size() < kSmallestToWrite) return false;
    LOG_STEP("InsertFileOnJpg 2");
    NewFile target(toUtf8(jpegPath));
    const bool done = target.stream() && writeJpeg(target.stream(), jpeg, file, record) && target.commit();
    LOG_STEP("InsertFileOnJpg %s", done ? "9" : "end");
    return done;
}

bool GetInsertHead(const char16_t* jpegPath, _tagInsertHeader* record) {
    Source jpeg(jpegPath);
    return record && jpeg && jpeg.size() >= kSmallestToRead && jpeg.number() == SOI && SkipInsertHead(jpeg, record);
}

std::unique_ptr<uint8_t[]> GetFileToMemOnJpg(const char16_t* jpegPath, int32_t& length) {
    Source jpeg(jpegPath);
    if (!jpeg) return nullptr;
    // Somebody may write the file anew while it is read.
    const uint32_t room = jpeg.size();
    std::unique_ptr<uint8_t[]> bytes(new (std::nothrow) uint8_t[room + size_t{1}]);
    uint32_t used = 0;
    const auto append = [&](const uint8_t* part, uint32_t size) {
        if (size > room - used) return false;
        std::memcpy(bytes.get() + used, part, size);
        used += size;
        return true;
    };
    if (!bytes || !readParts(jpeg, nullptr, append)) return nullptr;
    length = static_cast<int32_t>(used);
    return bytes;
}

bool GetFileOnJpg(const char16_t* jpegPath, const char16_t* filePath, _tagInsertHeader* record) {
    if (!filePath) return false;
    Source jpeg(jpegPath);
    NewFile target(toUtf8(filePath));
    const auto append = [&](const uint8_t* part, uint32_t size) { return write(target.stream(), part, size); };
    return target.stream() && readParts(jpeg, record, append) && target.commit();
}

}  // namespace FOJ
