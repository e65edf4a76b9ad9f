#pragma once

#include <optional>
#include <string>

#include "imagelib/text/text.h"

// The bubble that the parameters name, as UTF-8. Nothing when there is none, or when it can't be read.
std::optional<std::string> readTemplate(const MDVTextParam& parameters);
