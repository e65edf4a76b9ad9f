/*
 * Packs the files below a folder into one file and unpacks such a file again. Pack checks its
 * paths, lists the files with their sizes and has writePack write header, table and data in that
 * order; commit comes last. UnPack lets readNodes check the whole table before it creates a folder
 * or file. Names and sizes belong together by index, and the offsets in the table hold because the
 * data follow in the same order.
 */
#include "foundation/pack_file.h"

#include <array>
#include <cstring>
#include <limits>
#include <memory>
#include <string>
#include <vector>

#include "foundation/paths.h"
#include "foundation/wide_string.h"
#include "platform/bytes.h"
#include "platform/log.h"
#include "platform/new_file.h"
#include "platform/text.h"

// The first argument must be a string literal, as it is joined to the prefix.
#define LOG_PACK(...) ZEL_LOG(LogPriority::Information, "template_mgr", "CKVPackFile::Pack " __VA_ARGS__)

// The file: a header of 52 bytes (name, two zeros, count), one record of 536 bytes for each file (offset, size,
// two zeros, path), then the files' bytes without padding. Offsets count from there.
namespace {

constexpr std::u16string_view PACK_HEADER = u"KVPACKFILE";
// The name takes 20 units or 40 bytes, the two zeros 8 and the count 4.
constexpr uint32_t kHeaderSize = 52;
// Four numbers take 16 bytes, which leaves 520 bytes, or 260 units, for the path and its NUL.
constexpr uint32_t kNodeSize = 536;
constexpr uint32_t kNodePath = 16;
constexpr uint32_t kCopySize = 1 << 16;

struct FileNode {
    uint32_t offset;
    uint32_t size;
    std::u16string path;
};

class Stream {
public:
    explicit Stream(const std::string& path) : m_stream(MStreamOpenFromFileS(path.c_str(), kOpenToRead)) {}
    ~Stream() {
        if (m_stream) MStreamClose(m_stream);
    }
    Stream(const Stream&) = delete;
    Stream& operator=(const Stream&) = delete;
    operator MStreamHandle() const { return m_stream; }

private:
    MStreamHandle m_stream;
};

bool write(MStreamHandle to, const void* bytes, uint32_t size) { return MStreamWrite(to, bytes, size) == size; }

// Kept apart because the callers answer different errors for the source and the target.
enum class Copied { All, ReadFailed, WriteFailed };

Copied copyBytes(MStreamHandle to, MStreamHandle from, uint32_t size) {
    const auto buffer = std::make_unique<uint8_t[]>(kCopySize);
    while (size > 0) {
        const uint32_t part = std::min(size, kCopySize);
        // A short read counts as a failure. 150000 bytes go in parts of 65536, 65536 and 18928.
        if (MStreamRead(from, buffer.get(), part) != part) return Copied::ReadFailed;
        if (!write(to, buffer.get(), part)) return Copied::WriteFailed;
        size -= part;
    }
    return Copied::All;
}

// Writes no NUL of its own: both callers pass a zeroed buffer, whose rest ends the text.
void storeText(uint8_t* to, std::u16string_view text) {
    for (const char16_t unit : text) {
        storeLittle16(to, unit);
        to += 2;
    }
}

// Up to the NUL; what follows it means nothing. Empty when there is no NUL.
std::u16string loadText(const uint8_t* from, uint32_t units) {
    std::u16string text;
    for (uint32_t i = 0; i < units; ++i) {
        const uint16_t unit = loadLittle16(from + 2 * i);
        if (!unit) return text;
        text += static_cast<char16_t>(unit);
    }
    // The callers refuse this answer, since it is neither PACK_HEADER nor a path they accept.
    return {};
}

// A path from somebody else's file must not lead out of the folder.
bool staysInside(std::u16string_view path) {
    while (!path.empty()) {
        // Both kinds of slash separate parts. "a/../b" is refused at its second part, while "a..b"
        // passes as a name.
        const size_t end = std::min(path.find_first_of(u"/\\"), path.size());
        if (path.substr(0, end) == u"..") return false;
        // The last part has no separator behind it, so end + 1 would pass the end of the view.
        path.remove_prefix(std::min(end + 1, path.size()));
    }
    return true;
}

// Reads and checks everything before the data.
int32_t readNodes(MStreamHandle pack, uint32_t packSize, std::vector<FileNode>& nodes) {
    uint8_t header[kHeaderSize];
    if (MStreamRead(pack, header, kHeaderSize) != kHeaderSize) return ERROR_READ_PACKAGEFILE;
    const uint32_t count = loadLittle32(header + 48);
    // In 32 bits, 8012999 records would wrap to a table of 168 bytes and slip through the check
    // below.
    const uint64_t tableSize = uint64_t{count} * kNodeSize;
    // UnPack has checked that packSize is above kHeaderSize, so the difference cannot wrap. The
    // bound on the table also limits how many records the loop takes in.
    if (loadText(header, 20) != PACK_HEADER || loadLittle32(header + 40) || loadLittle32(header + 44) || count == 0 ||
        tableSize > packSize - kHeaderSize)
        return ERROR_PACKAGE_FORMAT;

    const uint64_t dataSize = packSize - kHeaderSize - tableSize;
    uint64_t sum = 0;
    for (uint32_t i = 0; i < count; ++i) {
        uint8_t record[kNodeSize];
        if (MStreamRead(pack, record, kNodeSize) != kNodeSize) return ERROR_READ_PACKAGEFILE;
        FileNode node = {loadLittle32(record), loadLittle32(record + 4), loadText(record + kNodePath, kPathUnits)};
        sum += node.size;
        // Each file must lie within the data, and the sizes together must not exceed it. So
        // records that share bytes cannot unpack to more than the pack holds: two of 100 bytes
        // over the same part of 150 are refused.
        if (loadLittle32(record + 8) || loadLittle32(record + 12) || sum > dataSize ||
            uint64_t{node.offset} + node.size > dataSize || node.path.empty() || !staysInside(node.path))
            return ERROR_PACKAGE_FORMAT;
        nodes.push_back(std::move(node));
    }
    return 0;
}

int32_t writePack(MStreamHandle pack, const CKvVecFindFiles& files, const std::vector<uint32_t>& sizes,
                  size_t prefixUnits) {
    LOG_PACK("5");
    uint8_t header[kHeaderSize] = {};
    storeText(header, PACK_HEADER);
    storeLittle32(header + 48, files.size());
    if (!write(pack, header, kHeaderSize)) return ERROR_WRITE_PACKAGEFILE;

    // 32 bits are enough, since Pack refuses a larger sum of sizes. Sizes 10, 0 and 5 give the
    // offsets 0, 10 and 10.
    uint32_t offset = 0;
    for (uint32_t i = 0; i < files.size(); ++i) {
        LOG_PACK("6 loop %d", static_cast<int>(i));
        uint8_t record[kNodeSize] = {};
        storeLittle32(record, offset);
        storeLittle32(record + 4, sizes[i]);
        storeText(record + kNodePath, files[i].View().substr(prefixUnits));
        if (!write(pack, record, kNodeSize)) return ERROR_WRITE_PACKAGEFILE;
        offset += sizes[i];
    }

    for (uint32_t i = 0; i < files.size(); ++i) {
        const std::string path = toUtf8(files[i].View());
        LOG_PACK("8 loop %d, file = %s, size = %d", static_cast<int>(i), path.c_str(), static_cast<int>(sizes[i]));
        const Stream file(path);
        if (!file) return ERROR_OPEN_FILE;
        // The table is written: a file that has grown or shrunk since would shift all others.
        if (MStreamGetSize(file) != sizes[i]) return ERROR_READ_DATA;
        const Copied copied = copyBytes(pack, file, sizes[i]);
        if (copied == Copied::ReadFailed) return ERROR_READ_DATA;
        if (copied == Copied::WriteFailed) return ERROR_WRITE_PACKAGEFILE;
    }
    return 0;
}

std::u16string_view withoutSlash(const char16_t* path) {
    auto text = ViewOf(path);
    if (text.ends_with(u'/')) text.remove_suffix(1);
    return text;
}

}  // namespace

bool IsFilePathBelongtoPath(const char16_t* path, const char16_t* folder) {
    if (!path || !folder) return false;
    const auto inner = withoutSlash(path);
    const auto outer = withoutSlash(folder);
    if (inner.size() < outer.size() || quv_wcsnicmp(path, folder, static_cast<int32_t>(outer.size())) != 0)
        return false;
    // After the common beginning must come the end or a slash: "/a/bc" does not belong to "/a/b".
    return inner.size() == outer.size() || inner[outer.size()] == u'/';
}

int32_t CKVPackFile::Pack(const char16_t* folder, const char16_t* packFile) {
    LOG_PACK("lpDir = %s", toUtf8(ViewOf(folder)).c_str());
    LOG_PACK("lpPackFile = %s", toUtf8(ViewOf(packFile)).c_str());
    if (!folder || !packFile || !PathFileExists(folder)) {
        LOG_PACK("return ERROR_PATH 1");
        return ERROR_PATH;
    }
    const std::u16string packPath(packFile);
    // Without a slash rfind answers npos, npos + 1 is 0, and the folder is empty.
    const std::u16string packFolder = packPath.substr(0, packPath.rfind(u'/') + 1);
    // A pack inside the folder could turn up among the files to be packed.
    if (IsFilePathBelongtoPath(packFolder.c_str(), folder)) {
        LOG_PACK("return ERROR_PATH 2");
        return ERROR_PATH;
    }

    LOG_PACK("1");
    CKvVecFindFiles files;
    std::vector<uint32_t> sizes;
    if (CKvPath::FindFiles(folder, files, u"*.*", nullptr, 0, &sizes) == 0) return ERROR_NO_FILE;
    LOG_PACK("2");
    uint64_t sum = 0;
    for (const uint32_t size : sizes) sum += size;
    if (sum > std::numeric_limits<uint32_t>::max()) {
        LOG_PACK("error disk");
        return ERROR_DISK;
    }
    if (!CKvPath::CreateDirTreeForFile(packFile)) {
        LOG_PACK("return ERROR_PATH 3");
        return ERROR_PATH;
    }

    LOG_PACK("3");
    NewFile pack(toUtf8(packPath));
    if (!pack.stream()) {
        LOG_PACK("return ERROR_OPEN_PACKAGEFILE");
        return ERROR_OPEN_PACKAGEFILE;
    }
    // For "/a/b/" this is 4 + 1 = 5, which turns "/a/b/c.txt" into "c.txt". It counts on FindFiles
    // putting the folder and one slash before each path.
    const size_t prefixUnits = withoutSlash(folder).size() + 1;
    const int32_t result = writePack(pack.stream(), files, sizes, prefixUnits);
    if (result != 0) return result;
    LOG_PACK("9");
    return pack.commit() ? 0 : ERROR_WRITE_PACKAGEFILE;
}

int32_t CKVPackFile::UnPack(const char16_t* packFile, const char16_t* folder) {
    // An empty folder would turn the targets into paths from the root.
    if (!packFile || !folder || !*folder || !PathFileExists(packFile)) return ERROR_PATH;
    const uint32_t packSize = GetFileSize(packFile, nullptr);
    // A bare header holds no file, so a pack of exactly 52 bytes is refused too.
    if (packSize <= kHeaderSize) return ERROR_PACKAGE_FORMAT;
    const Stream pack(toUtf8(ViewOf(packFile)));
    if (!pack) return ERROR_OPEN_PACKAGEFILE;
    std::vector<FileNode> nodes;
    const int32_t result = readNodes(pack, packSize, nodes);
    if (result != 0) return result;

    if (!CKvPath::CreateDirTree(folder)) return ERROR_CREATE_PATH;
    // The data begin behind the table: with two records at 52 + 2 * 536 = 1124.
    const auto data = static_cast<int32_t>(kHeaderSize + nodes.size() * kNodeSize);
    for (const FileNode& node : nodes) {
        const std::u16string target = std::u16string(withoutSlash(folder)) + u'/' + node.path;
        if (!CKvPath::CreateDirTreeForFile(target.c_str())) return ERROR_CREATE_PATH;
        NewFile file(toUtf8(target));
        if (!file.stream()) return ERROR_OPEN_FILE;
        // Seeks for each file, since a table may list its offsets in a different order or with
        // gaps.
        if (MStreamSeek(pack, kFromStart, data + static_cast<int32_t>(node.offset)) != 0) return ERROR_READ_DATA;
        const Copied copied = copyBytes(file.stream(), pack, node.size);
        if (copied == Copied::ReadFailed) return ERROR_READ_DATA;
        // A failure ends the loop, and the files committed before it stay in the folder.
        if (copied == Copied::WriteFailed || !file.commit()) return ERROR_OPEN_FILE;
    }
    return 0;
}
