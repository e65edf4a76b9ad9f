/*
 * Reads an XML module file into a ModuleDescription. readModuleFile hands each child of the root
 * to readElement, which sorts it by name into a field, a recommendation or the property map.
 * Elements are taken in file order, so a repeated field or property keeps its last value, while
 * recommendations add up.
 */
#include "Kv4Prj/framework/modules/module_file.h"

#include "foundation/string_tools.h"
#include "foundation/wide_string.h"
#include "foundation/xml/node.h"

namespace {

using Str = CKV4StrTool;

CQuvStringW contentOf(const CPubXmlNode& node) {
    CQuvStringW text;
    node.GetContentValue(text);
    return text;
}

// "printservice0", "printservice1" ... list the catalogues. A service without any is marked as unusable.
void readPrintService(const CPubXmlNode& service, ModuleDescription& module) {
    int32_t catalogs = 0;
    for (CPubXmlNode node = service.GetChild(); node.IsValid(); node = node.NextSibling()) {
        if (!node.CompareNodeName(u"catalog")) continue;
        const XmlAttributes catalog(node);
        CQuvStringW entry = catalog.text(u"code");
        // Entries without a code do not use up a number: the codes "A", "" and "B" give
        // printservice0 and printservice1.
        if (entry.IsEmpty()) continue;
        // The slash is added whatever the attribute holds, so each of the seven parts keeps its
        // place in the entry.
        for (const char16_t* name : {u"type", u"smallimg", u"bigimg", u"ptimg", u"text", u"sort"})
            (entry += u"/") += catalog.text(name);
        module.properties[MWFormat(u"printservice%d", catalogs++)] = entry;
    }
    // With no catalogue "1" turns into "0" and "2" into "-1". Other flags, and those of a service
    // with catalogues, stay as they are.
    CQuvStringW flag = XmlAttributes(service).text(u"printflag");
    if (catalogs == 0 && flag == u"1")
        flag = u"0";
    else if (catalogs == 0 && flag == u"2")
        flag = u"-1";
    module.properties[u"printservice"] = flag;
}

RecommendTemplateInfo readRecommendation(const CPubXmlNode& node) {
    const XmlAttributes attributes(node);
    return {Str::Str2Long(attributes.text(u"subtype")), Str::Str2Double(attributes.text(u"ScalMin")),
            Str::Str2Double(attributes.text(u"ScalMax")), Str::Str2Long(contentOf(node))};
}

// Names are compared in lower case, but a property's key keeps the case of the file:
// "Prop_ObjFrame" is stored as "ObjFrame". Elements that match no branch are passed over, a bare
// "prop_" among them.
void readElement(const CPubXmlNode& node, ModuleDescription& module) {
    constexpr std::u16string_view kPrefix = u"prop_";
    const CQuvStringW name = node.GetName();
    CQuvStringW folded = name;
    Str::MakeLower(folded);

    if (folded == u"modid") {
        const CQuvStringW id = contentOf(node);
        module.id = id.IsEmpty() ? BOOK_MODULE_ID : Str::Str2Long(id);
    } else if (folded == u"modname") {
        module.name = contentOf(node);
    } else if (folded == u"description") {
        module.description = contentOf(node);
    } else if (folded == u"thumb") {
        module.thumb = contentOf(node);
    } else if (folded == u"prop_printservice") {
        // Has to come before the general prefix branch, which would also match this name and store
        // only its text.
        readPrintService(node, module);
    } else if (folded == u"recommendtemplate") {
        module.recommended.push_back(readRecommendation(node));
    } else if (name.View().size() > kPrefix.size() && folded.Find(kPrefix.data()) >= 0) {
        module.properties[CQuvStringW(name.View().substr(kPrefix.size()))] = contentOf(node);
    }
}

}  // namespace

std::optional<ModuleDescription> readModuleFile(const char16_t* path) {
    CPubXmlParser parser;
    if (!path || !parser.Open(path)) return std::nullopt;
    const CPubXmlNode root = parser.GetRootNode();
    if (!root.IsValid()) return std::nullopt;
    ModuleDescription module;
    for (CPubXmlNode node = root.GetChild(); node.IsValid(); node = node.NextSibling()) readElement(node, module);
    return module;
}
