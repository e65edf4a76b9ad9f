/*
 * Gathers texts, paths and blobs beside the layout text, then puts the whole file together in
 * memory. Texts, paths and user data are charged to the budget and answered with an id; fileBytes
 * measures the sections and checks the limits before it builds anything.
 */
#include "document/file/writer.h"

#include <algorithm>
#include <numeric>

#include "document/file/font_section.h"

namespace ProjectEngine {

int32_t CZuiSave::addString(StringTable& strings, const CQuvStringW& text) {
    m_budget.spendText(text);
    return strings.add(text);
}

int32_t CZuiSave::GetUserDataID(Bytes userData) {
    m_budget.spendBytes(userData.size());
    m_blobs.push_back({m_nextUserData, userData});
    return m_nextUserData++;
}

void CZuiSave::setPropertiesBlob(Bytes blob) {
    // Goes in front of the user data, under its fixed id, however late it is set.
    if (!blob.empty()) m_blobs.insert(m_blobs.begin(), {kPropertiesBlob, blob});
}

std::optional<std::vector<uint8_t>> CZuiSave::fileBytes(const CPEFontList& fonts) const {
    const uint64_t sizes[] = {FileMaker::layoutSectionSize(layoutText()), m_texts.sectionSize(), m_paths.sectionSize(),
                              fontSectionSize(fonts), blobSectionSize(m_blobs)};
    // Size 0 means that the section is left out, so sizes 40, 0, 0, 12, 0 make two sections; the
    // conditions below must add just as many.
    const size_t sections = std::size(sizes) - std::ranges::count(sizes, 0u);
    const uint64_t total = std::accumulate(std::begin(sizes), std::end(sizes), uint64_t{0});
    if (!isWithinLimits() || FileMaker::fileSize(sections, total) > kMostFileBytes) return std::nullopt;

    FileMaker file(sections, total);
    file.addLayoutSection(layoutText());
    if (!m_texts.empty()) m_texts.appendSection(file.startSection(SectionTag::Texts), SectionTag::Texts);
    if (!m_paths.empty()) m_paths.appendSection(file.startSection(SectionTag::Paths), SectionTag::Paths);
    if (fonts.Count() > 0) appendFontSection(file.startSection(SectionTag::Fonts), fonts);
    if (!m_blobs.empty()) appendBlobSection(file.startSection(SectionTag::Blobs), m_blobs);
    return file.finish();
}

}  // namespace ProjectEngine
