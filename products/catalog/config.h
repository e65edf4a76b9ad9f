#pragma once

// What the catalogue knows of the application, and where its files lie.

#include <memory>
#include <optional>
#include <string_view>

#include "foundation/xml/node.h"
#include "platform/types.h"
#include "products/catalog/base.h"

namespace OrderProducts {

struct IGlobalConfigEx : IOprUnknown {
    static constexpr OPR_GUID kId = OprId(0xD4F64EF2, 0x5F577191, 0x56A41A94, 0x5F2ABC36);

    virtual int32_t Init(const char16_t* dataPath, const char16_t* guid, const char16_t* title, const char16_t* version,
                         const char16_t* language, const char16_t* storeCode) = 0;

protected:
    ~IGlobalConfigEx() = default;
};
inline constexpr OPR_GUID g_IGlobalConfigEx = IGlobalConfigEx::kId;

// 1 is success. Set up before the worker threads start, and only read afterwards.
class CGlobalConfig : public OprObject<IGlobalConfigEx> {
public:
    int32_t Init(const char16_t* dataPath, const char16_t* guid, const char16_t* title, const char16_t* version,
                 const char16_t* language, const char16_t* storeCode) override;

    // What every request begins with. Invalid as long as the XML writer makes no documents.
    CPubXmlNode GetClientInfoNode() const;

    // Addresses of the print service, 1 to 5; null for any other. Texts that are too long for them are cut.
    const char16_t* GetReqSite(uint32_t type) const;
    const char16_t* GetReqUrl(uint32_t type) const;
    void SetWebHost(const char16_t* host);
    void SetCatalogVersionUrl(const char16_t* url);
    void SetCatalogUrl(const char16_t* url);
    void SetRegionDir(const char16_t* region);
    void SaveWebUrl(const char16_t*) {}
    void LoadWebUrl(const char16_t*) {}

    // 0, and the path stays, while the data folder or the language is not known.
    int32_t GetUserSetFile(CQuvStringW& path) const;
    int32_t GetHostFile(CQuvStringW& path) const;
    int32_t GetCurCatalogFile(CQuvStringW& path) const;
    int32_t GetCurNewCatalogFile(CQuvStringW& path) const;
    int32_t GetDefNewCatalogFile(CQuvStringW& path) const { return GetCurNewCatalogFile(path); }
    int32_t GetResVerFile(CQuvStringW& path) const;
    int32_t GetNewResVerFile(CQuvStringW& path) const;
    // The application names its catalogue itself: there is no stored one, and the path stays.
    int32_t GetStoreCatalogFile(CQuvStringW&) const { return 1; }
    int32_t GetStoreNewCatalogFile(CQuvStringW&) const { return 1; }
    void GetDefCatalogFile(CQuvStringW&) const {}
    int32_t GetUIPath(CQuvStringW&) const { return 0; }

    const CQuvStringW& language() const { return m_language; }
    const CQuvStringW& storeCode() const { return m_storeCode; }
    const CQuvStringW& version() const { return m_version; }

    // Empty unless somebody sets them: this application keeps its resources elsewhere.
    CQuvStringW dataFolder;
    CQuvStringW resourceFolder;
    CQuvStringW regionFolder;
    CQuvStringW resourceServer;

private:
    struct Address {
        CQuvStringW site;
        CQuvStringW url;
    };
    struct FreeDocument {
        void operator()(CPubXmlSave* document) const { XMLWrapper_FreeDocument(document); }
    };

    int32_t dataFile(CQuvStringW& path, std::u16string_view name, bool perStore, bool perRegion = false) const;

    Address m_addresses[5];
    CQuvStringW m_regionDirectory;
    CQuvStringW m_language;
    CQuvStringW m_storeCode;
    CQuvStringW m_version;
    std::unique_ptr<CPubXmlSave, FreeDocument> m_clientInfo;
};

// Settings in an XML file, one element for each section and one in it for each key. Both answer 0 for success.
Result LoadProfileString(const char16_t* section, const char16_t* key, const char16_t* standard, char16_t* buffer,
                         uint32_t capacity, const char16_t* file);
Result WriteProfileString(const char16_t* section, const char16_t* key, const char16_t* value, const char16_t* file);

// Replaces the text by a copy; without a source there is none. 1 when there is one now.
int32_t CopyNewWString(const char16_t* source, std::optional<CQuvStringW>& text);

// Whether a text from outside may become part of a path without leading elsewhere.
bool IsPathPart(std::u16string_view text);
// From the last '/' on; empty when there is none, or when it would lead elsewhere.
CQuvStringW PictureName(const CQuvStringW& address);

// Both take '/' and '\'. The second one makes the folders above the last separator.
int32_t CreateDir(const char16_t* path);
int32_t MyMultipleDirCreate(const char16_t* path);
// The application makes the folders of the resources that it fetches.
inline void MyFolderCreate(const char16_t*) {}

int32_t IsRectEmpty(const __tag_rect* rect);
void SetRect(__tag_rect* rect, int32_t left, int32_t top, int32_t right, int32_t bottom);

// Nothing here opens a connection, so nothing finds it missing.
inline int32_t IsInternetConnected() { return 1; }
inline int32_t CanContectZelvora(const char16_t*) { return 1; }

}  // namespace OrderProducts
