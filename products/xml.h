#pragma once

// Short ways through XML files. Values that are missing read as empty or 0.

#include <string_view>

#include "foundation/xml/node.h"

inline CQuvStringW AttributeText(const CPubXmlNode& node, const char16_t* name) {
    CQuvStringW text;
    node.GetPropValue(name, text);
    return text;
}

inline uint32_t AttributeNumber(const CPubXmlNode& node, const char16_t* name) {
    uint32_t number = 0;
    node.GetPropValue(name, number);
    return number;
}

inline CQuvStringW ContentText(const CPubXmlNode& node) {
    CQuvStringW text;
    node.GetContentValue(text);
    return text;
}

inline uint32_t ContentNumber(const CPubXmlNode& node) {
    uint32_t number = 0;
    node.GetContentValue(number);
    return number;
}

// The first child of this name; an invalid node when there is none.
inline CPubXmlNode ChildNamed(const CPubXmlNode& node, const char16_t* name) {
    CPubXmlNode child;
    node.GetFirstChildByName(name, child);
    return child;
}

inline std::u16string_view WithoutPrefix(const CQuvStringW& tag) {
    return tag.View().substr(tag.View().rfind(u':') + 1);
}

// Whether an element has this name, whatever its prefix.
inline bool IsNamed(const CPubXmlNode& node, std::u16string_view name) { return WithoutPrefix(node.GetName()) == name; }

// Visits the children of this name in order, until a visit answers false; answers whether all were visited.
template <class Visit>
bool EachChildNamed(const CPubXmlNode& node, std::u16string_view name, Visit visit) {
    for (CPubXmlNode child = node.GetChild(); child.IsValid(); child = child.NextSibling())
        if (IsNamed(child, name) && !visit(child)) return false;
    return true;
}
