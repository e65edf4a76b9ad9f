// What is left of the old, packed project format: its name, and the readers of its description.

#include <bit>
#include <string>

#include "Kv4Prj/framework/module.h"
#include "platform/bytes.h"

namespace {

// Up to its line feed. The lines lie two units apart.
bool readLine(ByteReader& reader, CQuvStringW& line) {
    constexpr size_t kLongestLine = 1023;
    std::u16string text;
    for (;;) {
        const auto unit = reader.u16();
        // The length is tested before the end mark: 1023 units and their end pass, while a line of
        // 1024 fails.
        if (!unit || text.size() > kLongestLine) return false;
        if (*unit == u'\n' || *unit == 0) break;
        text += static_cast<char16_t>(*unit);
    }
    line = text.c_str();
    return reader.skip(sizeof(char16_t));
}

}  // namespace

bool IsV3File(const char16_t* path) { return ViewOf(path).ends_with(u".zqrv"); }

bool tagProjectInfo::UnArchiveTagData(const void* block, uint32_t size) {
    constexpr uint32_t kSmallestBlock = 24, kMagic = 0xF0FFFFFF;
    constexpr uint16_t kFlagTag = 0x9990;
    // A missing or short block counts as having no data: the result is true and flag keeps its
    // value.
    if (!block || size < kSmallestBlock) return true;

    ByteReader reader(block, size, ByteOrder::Little);
    if (reader.u32() != kMagic || !reader.skip(4)) return false;
    // The smallest size ensures that the count can be read. Zero or less means no records.
    for (int32_t left = *reader.i32(); left > 0; --left) {
        const auto tag = reader.u16();
        // A record is a 2-byte tag, 2 skipped bytes, a 4-byte length and the data, so a length of
        // 4 takes 12 bytes. Unknown tags are stepped over by their length.
        const auto length = tag && reader.skip(2) ? reader.u32() : std::nullopt;
        auto data = length ? reader.part(*length) : std::nullopt;
        if (!data) return false;
        if (tag != kFlagTag) continue;
        const auto value = data->u32();
        if (!value) return false;
        flag = *value != 0;
    }
    return true;
}

bool tagProjectInfo::UnArchiveSerialize(const void* text, uint32_t size) {
    ByteReader reader(text, size, ByteOrder::Little);
    for (CQuvStringW& line : texts)
        if (!readLine(reader, line)) return false;
    // One test for all the numbers, so that the reads below cannot come up empty. Texts read
    // before a failure stay changed.
    if (reader.left() < sizeof words + sizeof numbers) return false;
    for (int32_t& word : words) word = *reader.i32();
    for (double& number : numbers) number = std::bit_cast<double>(*reader.u64());
    return true;
}
