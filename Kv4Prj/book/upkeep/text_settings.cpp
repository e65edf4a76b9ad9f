/*
 * Loads text placements from an XML settings file, appending one TextPropSet for each direct child
 * of the root named "Size". Elements of other names are skipped, and so is whatever lies deeper in
 * the tree.
 */
#include "Kv4Prj/book/upkeep/text_settings.h"

#include "foundation/paths.h"
#include "foundation/string_tools.h"
#include "foundation/xml/node.h"

int32_t CKv4BookSettingXmlParse::GetTextSetting(std::vector<TextPropSet>& settings) {
    CQuvStringW path = u"Modules\\photobook\\Setting.xml";
    CPubXmlParser parser;
    if (!parser.Open(CKvPath::BuildExePath(path)) || !parser.GetRootNode().IsValid()) return 0;
    for (CPubXmlNode node = parser.GetRootNode().GetChild(); node.IsValid(); node = node.NextSibling()) {
        if (!node.CompareNodeName(u"Size")) continue;
        const XmlAttributes attributes(node);
        const auto number = [&](const char16_t* name) { return CKV4StrTool::Str2Double(attributes.text(name)); };
        settings.push_back({.paperWidth = number(u"PaperW"),
                            .paperHeight = number(u"PaperH"),
                            .textType = CKV4StrTool::Str2Long(attributes.text(u"TextType")),
                            .textHeight = number(u"TextHeight"),
                            .textPosition = number(u"TextPosition")});
    }
    // Says that the file had a valid root, so 1 can come back with nothing appended.
    return 1;
}
