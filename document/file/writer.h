#pragma once

#include <optional>
#include <vector>

#include "document/file/blob_section.h"
#include "document/file/budget.h"
#include "document/file/layout_text.h"
#include "document/file/path_expression.h"
#include "document/file/string_section.h"
#include "document/node/font_list.h"

namespace ProjectEngine {

// One save: the layout text, and what its ids stand for. Blobs are not copied: they must stay as they are while it
// lives.
class CZuiSave : public LayoutPrinter {
public:
    explicit CZuiSave(const CPEFile& folder) : m_folder(folder) {}

    // Each answers the id to write.
    int32_t AddText(const CQuvStringW& text) { return addString(m_texts, text); }
    int32_t AddPath(const CQuvStringW& expression) { return addString(m_paths, expression); }
    int32_t GetUserDataID(Bytes userData);
    void setPropertiesBlob(Bytes blob);

    // Of the project file.
    const CPEFile& folder() const { return m_folder; }
    Budget& budget() { return m_budget; }
    // False once it is sure that no reader would take the file.
    bool isWithinLimits() const { return m_budget.isKept() && layoutText().size() <= kMostFileBytes; }

    // Nothing beyond the limits.
    std::optional<std::vector<uint8_t>> fileBytes(const CPEFontList& fonts) const;

private:
    int32_t addString(StringTable& strings, const CQuvStringW& text);

    StringTable m_texts;
    StringTable m_paths;
    std::vector<Blob> m_blobs;
    int32_t m_nextUserData = kFirstUserDataBlob;
    CPEFile m_folder;
    Budget m_budget;
};

}  // namespace ProjectEngine
