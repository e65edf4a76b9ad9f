#pragma once

// The small words that all rooms of the book use.

#include <cstdint>
#include <string>
#include <vector>

#include "document/document.h"
#include "foundation/quv_string.h"
#include "foundation/string_tools.h"
#include "platform/log.h"

#define BOOK_LOG(...) ZEL_LOG(LogPriority::Information, "template_mgr", __VA_ARGS__)

// adopt takes over a reference that was handed out; share adds one to what is lent.
using ProjectEngine::adopt;
template <class T>
CKVAutoPtr<T> share(T* lent) {
    CKVAutoPtr<T> held;
    held = lent;
    return held;
}

template <class T>
int32_t countOf(const std::vector<T>& list) {
    return static_cast<int32_t>(list.size());
}

// Identifiers are compared without regard to case.
inline bool isNamed(ProjectEngine::IElement& node, const char* name) {
    return CKV4StrTool::EqualI(node.GetIdentifier(), name);
}
inline bool nameBegins(ProjectEngine::IElement* node, const char* prefix) {
    return node && CKV4StrTool::IsStrHasPreFix(node->GetIdentifier(), prefix);
}

inline ProjectEngine::tagPaperInfo_v2 paperInfoOf(ProjectEngine::IPage& page) {
    ProjectEngine::tagPaperInfo_v2 paper;
    page.GetPaperInfo(&paper);
    return paper;
}
inline __tag_size paperSizeOf(ProjectEngine::IPage& page) {
    const ProjectEngine::tagPaperInfo_v2 paper = paperInfoOf(page);
    return {paper.width, paper.height};
}

// All that a getter which counts, then fills, has to give:  wholeText(page, &IPage::GetDescription).
template <class Node, class Getter, class... Key>
CQuvStringW wholeText(Node& node, Getter get, Key... key) {
    const int32_t units = (node.*get)(key..., nullptr, 0);
    if (units < 1) return {};
    std::u16string text(units + 1, u'\0');
    (node.*get)(key..., text.data(), units + 1);
    return text.c_str();
}
