/*
 * Keeps a node's key and value pairs and works out their stored forms on demand. A setter for a
 * whole section replaces the object and leaves the text in m_unparsed; AnalyseProperty later
 * passes it line by line through setPair into m_pairs, with m_places mapping a key to its index
 * there. A change to one property empties m_lines and m_blob, and the getters build them again.
 */
#include "document/node/properties.h"

#include "document/util/fill_text.h"
#include "foundation/wide_string.h"

namespace ProjectEngine {
namespace {

int32_t fillUnlessEmpty(const CQuvStringW& text, char16_t* buffer, int32_t units) {
    return text.IsEmpty() ? 0 : fillText(text, buffer, units);
}

}  // namespace

bool CPEPropertyManage::KeyOrder::operator()(const char16_t* a, const char16_t* b) const { return MWCsICmp(a, b) < 0; }

int32_t CPEPropertyManage::GetPropertyString(const char16_t* key, char16_t* buffer, int32_t units) {
    if (!key) return 0;
    AnalyseProperty();
    const auto place = m_places.find(key);
    return place == m_places.end() ? 0 : fillUnlessEmpty(m_pairs[place->second].value, buffer, units);
}

int32_t CPEPropertyManage::GetPropertySection(char16_t* buffer, int32_t units) {
    return fillUnlessEmpty(GetPropertySection(), buffer, units);
}

bool CPEPropertyManage::SetPropertyString(const char16_t* key, const char16_t* value) {
    if (!value || !isPropertyKey(ViewOf(key))) return false;
    // Pending text has to be parsed first: parsed later, it would overwrite the new value under
    // the same key.
    AnalyseProperty();
    setPair(key, value);
    m_lines.Release();
    m_blob.clear();
    return true;
}

void CPEPropertyManage::SetPropertySection(const char16_t* lines) {
    CPEPropertyManage fresh;
    fresh.m_unparsed = lines;
    *this = std::move(fresh);
}

void CPEPropertyManage::SetPropertySectionIndirect(const CQuvStringW& lines) {
    CPEPropertyManage fresh;
    // With m_lines filled too, GetPropertySection returns the text as it came, even a line such as
    // "b" that parsing passes over.
    fresh.m_unparsed = fresh.m_lines = lines;
    *this = std::move(fresh);
}

const CQuvStringW& CPEPropertyManage::GetPropertySection() {
    if (!m_lines.IsEmpty()) return m_lines;
    AnalyseProperty();
    if (!m_pairs.empty()) m_lines = CQuvStringW(propertyLines(m_pairs));
    return m_lines;
}

void CPEPropertyManage::setPropertyData(std::span<const uint8_t> blob) {
    SetPropertySection(splitPropertyBlob(blob).lines.c_str());
    // The blob is stored after the section, since setting the section replaces the whole object,
    // m_blob included.
    m_blob.assign(blob.begin(), blob.end());
}

std::span<const uint8_t> CPEPropertyManage::GetPropertyData() {
    if (m_blob.empty()) m_blob = joinPropertyBlob({{}, std::u16string(GetPropertySection().View()), {}});
    return m_blob;
}

void CPEPropertyManage::AnalyseProperty() {
    if (m_unparsed.IsEmpty()) return;
    forEachPropertyLine(m_unparsed, [this](const PropertyLine& line) {
        if (line.hasValue && isPropertyKey(line.key)) setPair(CQuvStringW(line.key), CQuvStringW(line.value));
    });
    m_unparsed.Release();
}

void CPEPropertyManage::setPair(const CQuvStringW& key, const CQuvStringW& value) {
    // A new key gets the index that its pair is about to take. From A=1, b=2, a=3 come the pairs
    // A=3, b=2, in the first key's spelling.
    const auto [place, isNew] = m_places.try_emplace(key, m_pairs.size());
    if (isNew)
        m_pairs.push_back({key, value});
    else
        m_pairs[place->second].value = value;
}

}  // namespace ProjectEngine
