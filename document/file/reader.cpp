/*
 * Hands each section of a loaded file to its own table, and turns the ids in the layout text into
 * texts, path expressions and blobs, charging each one to the budget of the load.
 */
#include "document/file/reader.h"

namespace ProjectEngine {

CPrjParser::CPrjParser(const CZUIFile& file, const CPEFile& folder)
    : CZUILayoutParser(file.layoutText()),
      m_texts(file.section(SectionTag::Texts)),
      m_paths(file.section(SectionTag::Paths)),
      m_blobs(file.section(SectionTag::Blobs)),
      m_folder(folder) {}

bool CPrjParser::readString(CStringRes& strings, CQuvStringW& text) {
    int32_t id = 0;
    if (!GetLong(id)) return false;
    text = strings.text(id);
    return m_budget.spendText(text);
}

bool CPrjParser::readBlob(Bytes& blob) {
    int32_t id = 0;
    if (!GetLong(id)) return false;
    // Id 0 stands for no blob and is not looked up.
    blob = id == 0 ? Bytes() : m_blobs.blob(id);
    return m_budget.spendBytes(blob.size());
}

}  // namespace ProjectEngine
