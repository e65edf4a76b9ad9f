/*
 * Keeps what the catalogue knows of the application and works out file names and request addresses
 * from it, with helpers for settings files, path checks and rectangles. Init stores language,
 * store code and version and builds the XML document that GetClientInfoNode hands out. The file
 * getters go through dataFile, which joins these texts with the public folder fields, so they
 * answer 0 until both the data folder and the language are set. Stored texts pass through cut,
 * which keeps them within the unit limits below.
 */
#include "products/catalog/config.h"

#include <algorithm>

#include "foundation/paths.h"
#include "foundation/string_tools.h"
#include "foundation/wide_string.h"
#include "platform/rect.h"
#include "products/xml.h"

namespace OrderProducts {

// The capacity counts units with the terminator and is overwritten with the needed size whenever
// source and capacity are given. For "abc" and a capacity of 3, nothing is written, the capacity
// becomes 4 and the answer is kOprFailed. A null buffer therefore asks for the size, and that also
// answers kOprFailed.
Result CopyWString(const char16_t* source, char16_t* to, uint32_t* capacity) {
    if (!source || !capacity) return kOprFailed;
    const auto needed = static_cast<uint32_t>(quv_wcslen(source)) + 1;
    const bool fits = to && needed <= *capacity;
    if (fits) std::copy_n(source, needed, to);
    *capacity = needed;
    return fits ? kOprOk : kOprFailed;
}

// The old text goes first, so source must not point into it. An empty source still counts as a
// text and answers 1.
int32_t CopyNewWString(const char16_t* source, std::optional<CQuvStringW>& text) {
    text.reset();
    if (source) text = source;
    return text.has_value();
}

// --- Configuration

namespace {

// Fields of the print service's records, terminator included.
constexpr size_t kSiteUnits = 32, kUrlUnits = 512, kCodeUnits = 16, kTextUnits = 260;

// The limit includes the terminator: with kCodeUnits, 15 units of text remain.
CQuvStringW cut(const char16_t* text, size_t units) { return CQuvStringW(ViewOf(text).substr(0, units - 1)); }

}  // namespace

int32_t CGlobalConfig::Init(const char16_t* dataPath, const char16_t* guid, const char16_t* title,
                            const char16_t* version, const char16_t* language, const char16_t* storeCode) {
    // The store code is the one argument that may be null. A refusal comes before any member
    // changes.
    if (!dataPath || !guid || !title || !version || !language) return 0;
    m_language = cut(language, kCodeUnits);
    // Without a store code, one from an earlier Init stays in the member, while the new document
    // gets no StoreId.
    if (storeCode) m_storeCode = cut(storeCode, kTextUnits);
    m_version = cut(version, kTextUnits);

    m_clientInfo.reset(XMLWrapper_CreateDocument());
    CPubXmlNode root = XMLWrapper_CreateRootNode(m_clientInfo.get(), u"clientinfo");
    // Gives the new element back so that the caller can add attributes, as for region. The
    // document takes the full texts, not the cut members.
    const auto add = [&root](const char16_t* name, const char16_t* text) {
        CPubXmlNode child = XMLWrapper_AddChildNode(root, name);
        if (text) XMLWrapper_SetContentValue(child, text);
        return child;
    };
    add(u"gmid", guid);
    add(u"softwaretitle", title);
    add(u"buildversion", version);
    add(u"language", language);
    add(u"reqcurrency", language);
    CPubXmlNode region = add(u"region", nullptr);
    XMLWrapper_SetPropValue(region, u"alluser", u"");
    if (storeCode) add(u"StoreId", storeCode);
    return 1;
}

CPubXmlNode CGlobalConfig::GetClientInfoNode() const { return XMLWrapper_GetRootNode(m_clientInfo.get()); }

// Types count from 1, so type 3 reads m_addresses[2]; the lower bound is tested before the
// subtraction, which would wrap for 0.
const char16_t* CGlobalConfig::GetReqSite(uint32_t type) const {
    return type >= 1 && type <= 5 ? static_cast<const char16_t*>(m_addresses[type - 1].site) : nullptr;
}

const char16_t* CGlobalConfig::GetReqUrl(uint32_t type) const {
    return type >= 1 && type <= 5 ? static_cast<const char16_t*>(m_addresses[type - 1].url) : nullptr;
}

// One host serves types 1 and 2. A null or empty host leaves the old one in place.
void CGlobalConfig::SetWebHost(const char16_t* host) {
    if (!host || !*host) return;
    m_addresses[0].site = m_addresses[1].site = cut(host, kSiteUnits);
}

void CGlobalConfig::SetCatalogVersionUrl(const char16_t* url) { m_addresses[0].url = cut(url, kUrlUnits); }
void CGlobalConfig::SetCatalogUrl(const char16_t* url) { m_addresses[1].url = cut(url, kUrlUnits); }

// Puts the region in front of the urls of types 1 and 2: "eu" and "/a.xml" give "eu/a.xml". Call
// it once, after both url setters: a later setter drops the prefix, and a second call adds
// another.
void CGlobalConfig::SetRegionDir(const char16_t* region) {
    if (!region || !*region) return;
    m_regionDirectory = cut(region, kCodeUnits);
    for (Address* address : {&m_addresses[0], &m_addresses[1]}) {
        CQuvStringW url(region);
        url += address->url;
        address->url = cut(url, kUrlUnits);
    }
}

// With folder "data", store "S1", region "R" and language "en", the name "resversion.xml" becomes
// "data/S1_R_enresversion.xml". Language and name have no separator between them. The region comes
// from regionFolder, not from what SetRegionDir stores, and an empty one is left out together with
// its '_'.
int32_t CGlobalConfig::dataFile(CQuvStringW& path, std::u16string_view name, bool perStore, bool perRegion) const {
    if (dataFolder.IsEmpty() || m_language.IsEmpty()) return 0;
    std::u16string file(dataFolder.View());
    file += u'/';
    if (perStore) file.append(m_storeCode.View()) += u'_';
    if (perRegion && !regionFolder.IsEmpty()) file.append(regionFolder.View()) += u'_';
    file.append(m_language.View()).append(name);
    path = file.c_str();
    return 1;
}

int32_t CGlobalConfig::GetUserSetFile(CQuvStringW& path) const { return dataFile(path, u"user.set", true); }
int32_t CGlobalConfig::GetHostFile(CQuvStringW& path) const { return dataFile(path, u"weburl.set", true); }
int32_t CGlobalConfig::GetCurCatalogFile(CQuvStringW& path) const { return dataFile(path, u"catalog.xml", false); }
int32_t CGlobalConfig::GetCurNewCatalogFile(CQuvStringW& path) const {
    return dataFile(path, u"catalognew.xml", false);
}
int32_t CGlobalConfig::GetResVerFile(CQuvStringW& path) const { return dataFile(path, u"resversion.xml", true, true); }
int32_t CGlobalConfig::GetNewResVerFile(CQuvStringW& path) const {
    return dataFile(path, u"resversionnew.xml", true, true);
}

// --- Profile strings

Result LoadProfileString(const char16_t* section, const char16_t* key, const char16_t* standard, char16_t* buffer,
                         uint32_t capacity, const char16_t* file) {
    CPubXmlParser parser;
    if (section && *section && key && *key && parser.Open(file)) {
        const CPubXmlNode value = ChildNamed(ChildNamed(parser.GetRootNode(), section), key);
        // CopyWString overwrites the size it is given. The copy keeps capacity intact for the
        // standard text when the stored value does not fit.
        uint32_t room = capacity;
        if (value.IsValid() && CopyWString(ContentText(value), buffer, &room) == kOprOk) return kOprOk;
    }
    return standard && *standard ? CopyWString(standard, buffer, &capacity) : kOprFailed;
}

Result WriteProfileString(const char16_t* section, const char16_t* key, const char16_t* value, const char16_t* file) {
    if (!section || !*section || !key || !*key) return kOprFailed;
    constexpr std::u16string_view kNew = u"<root/>";
    CPubXmlParser parser;
    // When the file does not open, the settings start from an empty root, and Save then writes
    // that new document to the same path.
    if (!parser.Open(file) && !parser.Open(kNew.data(), static_cast<uint32_t>(kNew.size()))) return kOprFailed;
    CPubXmlNode at = parser.GetRootNode();
    // Goes down one level per name, first the section under the root, then the key under the
    // section, adding what is not there yet.
    for (const char16_t* name : {section, key}) {
        CPubXmlNode next = ChildNamed(at, name);
        at = next.IsValid() ? next : at.AddChild(name);
        if (!at.IsValid()) return kOprFailed;
    }
    return at.SetContentValue(value) && parser.Save(file) ? kOprOk : kOprFailed;
}

// --- Paths and rectangles

bool IsPathPart(std::u16string_view text) {
    // Refuses ".." anywhere, so "a..b" fails too. An empty text passes; callers for whom that
    // matters test it themselves.
    return text.find_first_of(u"/\\") == text.npos && text.find(u"..") == text.npos;
}

// The slash stays in the result: "x/y/b.jpg" gives "/b.jpg".
CQuvStringW PictureName(const CQuvStringW& address) {
    const std::u16string_view text = address.View();
    const size_t slash = text.rfind(u'/');
    if (slash == text.npos || !IsPathPart(text.substr(slash + 1))) return {};
    return CQuvStringW(text.substr(slash));
}

int32_t CreateDir(const char16_t* path) {
    CQuvStringW folder(path);
    // The separators are rewritten in place, hence the copy of the caller's path.
    CKV4StrTool::BackSlashStr(folder.Writable());
    return CKvPath::CreateDirTree(folder);
}

// "a/b/c.xml" makes "a/b". Without a separator there is no folder to make, and the answer is 0.
int32_t MyMultipleDirCreate(const char16_t* path) {
    const std::u16string_view text = ViewOf(path);
    const size_t last = text.find_last_of(u"/\\");
    return last == text.npos ? 0 : CreateDir(CQuvStringW(text.substr(0, last)));
}

// A null rectangle answers 0, the same as one that is not empty.
int32_t IsRectEmpty(const __tag_rect* rect) { return rect && isEmpty(*rect); }

void SetRect(__tag_rect* rect, int32_t left, int32_t top, int32_t right, int32_t bottom) {
    if (rect) *rect = {left, top, right, bottom};
}

}  // namespace OrderProducts
