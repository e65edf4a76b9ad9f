#pragma once

#include "document/file/blob_section.h"
#include "document/file/budget.h"
#include "document/file/container.h"
#include "document/file/layout_text.h"
#include "document/file/path_expression.h"
#include "document/file/string_section.h"

namespace ProjectEngine {

// One load: the layout text, and what its ids stand for. The file must outlive it.
class CPrjParser : public CZUILayoutParser {
public:
    CPrjParser(const CZUIFile& file, const CPEFile& folder);

    // These read an id and answer what it names: nothing for an unknown one. False when the id is malformed, or when
    // the nodes have been handed too much.
    bool readText(CQuvStringW& text) { return readString(m_texts, text); }
    bool readPathExpression(CQuvStringW& expression) { return readString(m_paths, expression); }
    bool readBlob(Bytes& blob);

    Bytes propertiesBlob() const { return m_blobs.blob(kPropertiesBlob); }
    // Of the project file.
    const CPEFile& folder() const { return m_folder; }
    Budget& budget() { return m_budget; }

private:
    bool readString(CStringRes& strings, CQuvStringW& text);

    CStringRes m_texts;
    CStringRes m_paths;
    CDataRes m_blobs;
    CPEFile m_folder;
    Budget m_budget;
};

}  // namespace ProjectEngine
