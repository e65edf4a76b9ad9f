#pragma once

// Where each kind of book text sits on each paper size, from the photo-book module's "Setting.xml".

#include <cstdint>
#include <vector>

struct TextPropSet {
    double paperWidth = 0;
    double paperHeight = 0;
    int32_t textType = 0;
    double textHeight = 0;
    double textPosition = 0;  // from the edge
};

class CKv4BookSettingXmlParse {
public:
    // Appends. 0 without a readable file.
    int32_t GetTextSetting(std::vector<TextPropSet>& settings);
};
