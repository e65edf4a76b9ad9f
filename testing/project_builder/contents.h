#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace builder {

using Bytes = std::vector<uint8_t>;

inline constexpr uint32_t kPropertyBlob = 1;
inline constexpr uint32_t kFirstNodeBlob = 300;
inline constexpr size_t kLongestFace = 31;
inline constexpr std::string_view kAlignments[] = {"left", "right", "center"};

struct Font {
    std::u16string face;
    uint32_t size = 0;
    uint8_t bold = 0, italic = 0, alignment = 0;
    auto operator<=>(const Font&) const = default;
};

// What a project file holds, by id.
struct Contents {
    std::string layout;
    std::map<uint32_t, std::u16string> texts, paths;
    std::map<uint32_t, Font> fonts;
    std::map<uint32_t, Bytes> blobs;
};

Bytes pack(const Contents& contents);
// Reads files as they are written today: UTF-16 with the low byte first, fonts of 80 bytes.
std::optional<Contents> unpack(std::span<const uint8_t> file);

// A lone surrogate takes the three bytes of its number.
std::u16string widen(std::string_view text);
std::string narrow(std::u16string_view text);

}  // namespace builder
