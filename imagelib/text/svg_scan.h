#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "platform/result.h"

// Looks for things in an SVG text without reading it as XML: enough for templates and for our own documents.

struct Span {
    size_t first = 0;
    size_t last = 0;  // exclusive
};

enum class Match { Anywhere, WholeWord };

// The keyword, and with an end mark all up to the end of that.
Result findKeyword(std::string_view text, std::string_view keyword, std::string_view endMark, Match match, Span& span);
// The same from a place on. The span counts from the start of the text.
Result findKeywordFrom(std::string_view text, size_t from, std::string_view keyword, std::string_view endMark,
                       Span& span);

// The quoted text after a name, as a view into the text.
Result findValue(std::string_view text, std::string_view key, std::string_view& value);
Result findNumber(std::string_view text, std::string_view key, int32_t& number);

// The number at the start of a text.
int32_t numberIn(std::string_view text);

// The first attribute or style property of that name from a place on.
Result findAttribute(std::string_view text, size_t from, std::string_view name, Span& span);
// All of them, unless their value is "none". A failure leaves the text as it was.
Result removeAttributes(std::string& text, std::string_view name);
