#pragma once

#include <string>
#include <string_view>

namespace TextEngine {

// Names that come from a Mac have their accents apart from the letters, and many fonts have only both in one. But the
// old forms of Chinese letters stay, which many families write their names with: to Unicode they are the usual ones.
std::u16string composed(std::u16string_view text);

// With the usual forms instead.
std::u16string withUsualForms(std::u16string_view text);

}  // namespace TextEngine
