#pragma once

// The templates that books are made from: as the products file lists them, and joined to the products that can be
// ordered. One thread at a time. 1 is success.

#include <cstdint>
#include <memory>
#include <vector>

#include "foundation/quv_string.h"
#include "foundation/unknown.h"
#include "foundation/xml/node.h"
#include "platform/export.h"
#include "products/host.h"

struct _tagTemplateStyleItem {
    CQuvStringW strName;
    CQuvStringW strBGFile;   // empty when the style has none
    uint32_t dwBGColor = 0;  // 0x00BBGGRR
    CQuvStringW strFile;
    CQuvStringW strTSGUID;
};

struct _tagDefaultTemplateInfo {
    uint32_t dwProduct = 0;  // 0: no product that can be ordered
    CQuvStringW strTheme;
    CQuvStringW strName;
    CQuvStringW strFile;
    uint32_t dwTemplateID = 0;
    CQuvStringW strThumb;
    CQuvStringW strTagName;
    CQuvStringW strTGUID;
    uint32_t dwImgCount = 0;
    CQuvStringW strPicDir;
    uint32_t dwCoverType = 0;
    CQuvStringW strTemplateName;
    std::vector<_tagTemplateStyleItem> vecStyle;
    int32_t nCurStyle = -1;  // -1: no style file
    uint32_t dwMusicID = 0;
};

struct tagKVProductInfo {
    CQuvStringW strName;
    std::vector<_tagDefaultTemplateInfo> vecTemplates;
};

// The products file. Without a host it asks the application's content folder and the process's product manager.
class CProductMgr {
public:
    explicit CProductMgr(IProductsHost* host = nullptr) : m_host(host) {}
    virtual ~CProductMgr() = default;

    // Without a path: "Products.xml" in the content folder. A file that cannot be read leaves no records.
    int32_t Load(const char16_t* path);
    // Writes the templates' values into an existing products file and leaves everything else in it as it is. Without a
    // path: the file of the loaded one's name in the content folder. The records' paths then begin with "%contents%".
    int32_t Save(const char16_t* path);

    int32_t GetCount() const { return static_cast<int32_t>(m_vecProducts.size()); }
    // Null outside the list; valid until the next load.
    tagKVProductInfo* GetProdInfo(int32_t index);
    // From a path relative to the products file.
    void GetFullPath(CQuvStringW& path) const;

    CQuvStringW GetContentPath() const;
    CKVAutoPtr<Rovenqua::IProductMgr> GetPrintService() const;

private:
    int32_t _GetNewVersion(const char16_t* path, CQuvStringW& file);
    void _ExParseElement(const CPubXmlNode& root);
    _tagDefaultTemplateInfo parseTemplate(const CPubXmlNode& node) const;
    static void _ParseStyleItem(const CQuvStringW& file, _tagDefaultTemplateInfo& info);
    CQuvStringW loadedFileInContents() const;

    CQuvStringW m_strPath;
    std::vector<tagKVProductInfo> m_vecProducts;
    IProductsHost* m_host;
};

extern ZEL_EXPORT CProductMgr g_prodMgr;

struct tagSmartBookItem {
    CQuvStringW strProdName;
    uint32_t dwProdID = 0;
    _tagDefaultTemplateInfo tpl;  // without a thumbnail it shows the project file's
};

// The templates whose products can be ordered. It finds nothing before the catalogue is loaded.
class CSmartBookMgr {
public:
    explicit CSmartBookMgr(IProductsHost* host = nullptr) : m_pProductMgr(std::make_unique<CProductMgr>(host)) {}
    virtual ~CSmartBookMgr() = default;

    // The number of items. The same path is read again only when there are none.
    int32_t CreateItems(const char16_t* path);
    // Null outside the list; valid until that changes.
    tagSmartBookItem* GetItem(int32_t index);
    // 0, and the item stays, when nothing is found. ASCII letters match in either case.
    int32_t FindItemByTemplate(tagSmartBookItem& item, const char16_t* path) const;
    int32_t FindItemByTheme(tagSmartBookItem& item, const char16_t* theme) const;
    int32_t FindItemByGuid(tagSmartBookItem& item, const char16_t* guid) const;
    // Of several items with this style, the last one.
    int32_t FindItemByStyleFile(tagSmartBookItem& item, const char16_t* path) const;
    // Writes the items back into the products file of the content folder.
    int32_t Save();
    void Clear();

private:
    int32_t findBy(CQuvStringW _tagDefaultTemplateInfo::*field, const char16_t* text, tagSmartBookItem& item) const;

    // Where an item's record stands in the products file.
    struct Origin {
        int32_t product;
        size_t index;
    };

    std::vector<tagSmartBookItem> m_vecItems;
    std::vector<Origin> m_origins;
    std::unique_ptr<CProductMgr> m_pProductMgr;
    CQuvStringW m_strProductsXml;
};
