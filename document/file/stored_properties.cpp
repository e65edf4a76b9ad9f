#include "document/file/stored_properties.h"

#include <algorithm>

#include "document/file/blob_section.h"
#include "document/file/container.h"
#include "document/file/limits.h"
#include "document/file/path_expression.h"
#include "document/node/property_text.h"
#include "document/util/fill_text.h"
#include "foundation/wide_string.h"

namespace ProjectEngine {

// Unlike a node's, these pairs stay as they were read: a key may come twice, and a line without '=' is a key without
// a value. Of two equal keys only the first is seen and changed.
class CProcProperty {
public:
    CPEFile file;
    std::vector<tagPEPropNode> pairs;

    auto find(const char16_t* key) {
        return std::ranges::find_if(pairs, [key](const tagPEPropNode& pair) { return MWCsICmp(pair.key, key) == 0; });
    }

    void parse(std::u16string_view lines) {
        pairs.clear();
        forEachPropertyLine(lines, [this](const PropertyLine& line) {
            pairs.push_back({CQuvStringW(line.key), CQuvStringW(line.value)});
        });
    }
};

namespace {

// The section of blobs with other properties. Nothing when it would be too large, as with many entries over the same
// bytes.
std::optional<std::vector<uint8_t>> blobsWith(const CDataRes& stored, std::span<const tagPEPropNode> pairs) {
    PropertyBlob parts = splitPropertyBlob(stored.blob(kPropertiesBlob));
    parts.lines = propertyLines(pairs);
    const std::vector<uint8_t> properties = joinPropertyBlob(parts);

    std::vector<Blob> blobs = stored.blobs();
    std::erase_if(blobs, [](const Blob& blob) { return blob.id == kPropertiesBlob; });
    if (!properties.empty())
        blobs.insert(std::ranges::lower_bound(blobs, kPropertiesBlob, {}, &Blob::id), {kPropertiesBlob, properties});

    if (blobSectionSize(blobs) > kMostFileBytes) return std::nullopt;
    std::vector<uint8_t> section;
    if (!blobs.empty()) appendBlobSection(section, blobs);
    return section;
}

}  // namespace

CPrjProperty::CPrjProperty(const char16_t* path) : m_properties(std::make_unique<CProcProperty>()) {
    const auto file = CZUIFile::open(path);
    if (!file) return;
    m_properties->file.SetFSRef(path);
    m_properties->parse(splitPropertyBlob(CDataRes(file->section(SectionTag::Blobs)).blob(kPropertiesBlob)).lines);
}

CPrjProperty::~CPrjProperty() = default;

int32_t CPrjProperty::GetPropertyString(const char16_t* key, char16_t* buffer, int32_t units) const {
    if (!key) return 0;
    const auto pair = m_properties->find(key);
    return pair == m_properties->pairs.end() ? 0 : fillText(pair->value, buffer, units) + 1;
}

int32_t CPrjProperty::GetPropertySection(char16_t* buffer, int32_t units) const {
    return m_properties->pairs.empty() ? 0 : fillText(propertyLines(m_properties->pairs), buffer, units) + 1;
}

bool CPrjProperty::SetPropertyString(const char16_t* key, const char16_t* value) {
    if (!isPropertyKey(ViewOf(key))) return false;
    auto& pairs = m_properties->pairs;
    const auto pair = m_properties->find(key);
    const bool removes = ViewOf(value).empty();
    if (pair == pairs.end()) {
        if (!removes) pairs.push_back({key, value});
    } else if (removes) {
        pairs.erase(pair);
    } else {
        pair->value = value;
    }
    return true;
}

bool CPrjProperty::SetPropertySection(const char16_t* lines) {
    // As they will be read: behind the line of the section's head.
    m_properties->parse(std::u16string(u"\r\n").append(ViewOf(lines)));
    return true;
}

bool CPrjProperty::Save() const {
    // Read anew: the book may have been saved since, by us or by the engine.
    const char16_t* path = m_properties->file.GetFSRef();
    const auto file = CZUIFile::open(path);
    if (!file || file->layoutText().empty()) return false;
    const auto section = blobsWith(CDataRes(file->section(SectionTag::Blobs)), m_properties->pairs);
    const auto changed = section ? file->withSection(SectionTag::Blobs, *section) : std::nullopt;
    return changed && replaceFile(path, *changed);
}

}  // namespace ProjectEngine
