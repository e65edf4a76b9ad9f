#pragma once

#include <map>
#include <optional>
#include <vector>

#include "Kv4Prj/framework/module.h"

struct RecommendTemplateInfo {
    int32_t subtype;
    double ScalMin, ScalMax;
    int32_t templateId;
};

// What a module file says.
struct ModuleDescription {
    MODULE_ID id = BOOK_MODULE_ID;
    CQuvStringW name, description, thumb;
    std::map<CQuvStringW, CQuvStringW, std::less<>> properties;
    std::vector<RecommendTemplateInfo> recommended;
};

// Nothing when the file cannot be read, or has no root element.
std::optional<ModuleDescription> readModuleFile(const char16_t* path);
