#pragma once

#include <string>

// A word as a shell reads it back, whatever stands in it: somebody's checkout lies in "Oma's books".
inline std::string quoted(const std::string& word) {
    std::string result = "'";
    for (const char letter : word) result += letter == '\'' ? "'\\''" : std::string(1, letter);
    return result + "'";
}
