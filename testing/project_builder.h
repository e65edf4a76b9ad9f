#pragma once

// Project files from readable text, and back; tools/README.md gives the language. It shares no code with the engine:
// it is the second opinion on the format.

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct BuiltProject {
    std::vector<uint8_t> bytes;
    std::string error;  // "line 12: ...", or empty
};

// Checks neither braces nor keys, so that a broken file is one changed line.
BuiltProject buildProject(std::string_view source);

// "line 12: ..." for the first brace without a partner; else empty.
std::string checkBraces(std::string_view source);

// The file as a source: indented, one key a line, with numbers, texts, paths and fonts in the clear. Of a damaged file
// it shows what it can, and then a line that begins with "error: ".
std::string showProject(std::span<const uint8_t> file);
