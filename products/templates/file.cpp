#include "foundation/files.h"
#include "foundation/paths.h"
#include "foundation/string_tools.h"
#include "foundation/wide_string.h"
#include "products/manager/product.h"
#include "products/templates/templates.h"
#include "products/xml.h"

CProductMgr g_prodMgr;

namespace {

constexpr char16_t kContents[] = u"%contents%";

// Up to the last '/', which stays; empty without one.
CQuvStringW folderOf(const CQuvStringW& path) {
    const auto text = path.View();
    return CQuvStringW(text.substr(0, text.rfind(u'/') + 1));
}

CQuvStringW slashed(CQuvStringW path) {
    CKV4StrTool::BackSlashStr(path.Writable());
    return path;
}

// "red,green,blue" to 0x00BBGGRR; anything else is black.
uint32_t colourOf(const CQuvStringW& text) {
    std::vector<CQuvStringW> parts;
    if (CKV4StrTool::SplitString(text, u",", parts) != 3) return 0;
    uint32_t colour = 0;
    for (int i = 0; i < 3; ++i) colour |= (static_cast<uint32_t>(quv_wtoi(parts[i])) & 0xFF) << (8 * i);
    return colour;
}

}  // namespace

CQuvStringW CProductMgr::GetContentPath() const {
    return m_host ? m_host->GetContentPath() : CKvPath::GetContentPath();
}

CKVAutoPtr<Rovenqua::IProductMgr> CProductMgr::GetPrintService() const {
    CKVAutoPtr<Rovenqua::IProductMgr> service;
    if (m_host)
        service = m_host->GetPrintService();
    else
        service.Attach(Rovenqua::GetProductMgr().Detach());
    return service;
}

tagKVProductInfo* CProductMgr::GetProdInfo(int32_t index) {
    return index >= 0 && index < GetCount() ? &m_vecProducts[index] : nullptr;
}

void CProductMgr::GetFullPath(CQuvStringW& path) const {
    CQuvStringW full = folderOf(m_strPath);
    full += path;
    path = full;
}

// --- Reading

int32_t CProductMgr::_GetNewVersion(const char16_t* path, CQuvStringW& file) {
    file = path ? CQuvStringW(path) : MWFormat(u"%s/Products.xml", GetContentPath());
    return 1;
}

int32_t CProductMgr::Load(const char16_t* path) {
    m_vecProducts.clear();
    _GetNewVersion(path, m_strPath);
    CPubXmlParser parser;
    if (!parser.Open(m_strPath)) return 0;
    _ExParseElement(parser.GetRootNode());
    return 1;
}

void CProductMgr::_ExParseElement(const CPubXmlNode& root) {
    EachChildNamed(root, u"product", [this](const CPubXmlNode& node) {
        tagKVProductInfo product;
        product.strName = AttributeText(node, u"name");
        EachChildNamed(ChildNamed(node, u"templates"), u"template", [&](const CPubXmlNode& child) {
            product.vecTemplates.push_back(parseTemplate(child));
            return true;
        });
        m_vecProducts.push_back(std::move(product));
        return true;
    });
}

_tagDefaultTemplateInfo CProductMgr::parseTemplate(const CPubXmlNode& node) const {
    const XmlAttributes attributes(node);
    const CQuvStringW contents = GetContentPath();
    const auto path = [&](const char16_t* name) {
        CQuvStringW text = attributes.text(name);
        CKV4StrTool::Replace(text, kContents, contents);
        return text;
    };
    _tagDefaultTemplateInfo info;
    info.strName = attributes.text(u"name");
    info.strFile = slashed(path(u"file"));
    info.dwTemplateID = attributes.number(u"templateID");
    info.strThumb = slashed(path(u"thumb"));
    info.strTagName = attributes.text(u"tagName");
    info.strTheme = attributes.text(u"theme");
    if (info.strTheme.IsEmpty()) info.strTheme = info.strTagName;
    info.dwImgCount = attributes.number(u"imgcount");
    info.strPicDir = path(u"picdir");
    info.dwCoverType = attributes.number(u"covertype");
    info.strTemplateName = attributes.text(u"templatename");
    if (const auto service = GetPrintService())
        info.dwProduct = service->GetProductIDBySkuid(attributes.text(u"venderskuid"));
    info.strTGUID = ContentText(ChildNamed(node, u"TGUID"));
    info.dwMusicID = AttributeNumber(ChildNamed(node, u"music"), u"id");
    _ParseStyleItem(slashed(path(u"style")), info);
    return info;
}

void CProductMgr::_ParseStyleItem(const CQuvStringW& file, _tagDefaultTemplateInfo& info) {
    CPubXmlParser parser;
    if (file.IsEmpty() || !parser.Open(file)) return;
    info.nCurStyle = 0;
    const CQuvStringW folder = folderOf(file);
    // Values are relative to the style file and begin with two characters for that: "./".
    const auto path = [&folder](const CQuvStringW& value) {
        CQuvStringW full(folder);
        if (value.GetLength() > 2) full += static_cast<const char16_t*>(value) + 2;
        return slashed(full);
    };
    EachChildNamed(parser.GetRootNode(), u"Project", [&](const CPubXmlNode& node) {
        _tagTemplateStyleItem style;
        style.strName = AttributeText(node, u"Name");
        style.dwBGColor = colourOf(AttributeText(node, u"BGColor"));
        style.strFile = path(AttributeText(node, u"File"));
        const CQuvStringW background = AttributeText(node, u"BGFile");
        if (!background.IsEmpty()) style.strBGFile = path(background);
        style.strTSGUID = AttributeText(node, u"TSGUID");
        info.vecStyle.push_back(std::move(style));
        return true;
    });
}

// --- Writing

CQuvStringW CProductMgr::loadedFileInContents() const {
    return MWFormat(u"%s/%s", GetContentPath(), PathFindFileName(m_strPath));
}

int32_t CProductMgr::Save(const char16_t* path) {
    const CQuvStringW target = path ? CQuvStringW(path) : loadedFileInContents();
    if (!PathFileExists(target) && !CopyFile(loadedFileInContents(), target, true)) return 0;
    CPubXmlParser parser;
    if (!parser.Open(target)) return 0;

    const CQuvStringW contents = GetContentPath();
    for (tagKVProductInfo& product : m_vecProducts) {
        for (_tagDefaultTemplateInfo& info : product.vecTemplates) {
            CKV4StrTool::Replace(info.strFile, contents, kContents);
            CKV4StrTool::Replace(info.strThumb, contents, kContents);
        }
    }
    // The last of several records with one name wins.
    const auto writeTemplate = [](CPubXmlNode& node, const tagKVProductInfo& product) {
        const CQuvStringW name = AttributeText(node, u"name");
        for (const _tagDefaultTemplateInfo& info : product.vecTemplates) {
            if (!CKV4StrTool::EqualI(info.strName, name)) continue;
            if (!node.SetPropValue(u"ProductID", info.dwProduct) ||
                !node.SetPropValue(u"templateID", info.dwTemplateID) || !node.SetPropValue(u"file", info.strFile) ||
                !node.SetPropValue(u"thumb", info.strThumb) ||
                !node.SetPropValue(u"templatename", info.strTemplateName))
                return false;
        }
        return true;
    };
    for (const tagKVProductInfo& product : m_vecProducts) {
        const bool isWritten = EachChildNamed(parser.GetRootNode(), u"product", [&](const CPubXmlNode& node) {
            return !CKV4StrTool::EqualI(AttributeText(node, u"name"), product.strName) ||
                   EachChildNamed(ChildNamed(node, u"templates"), u"template",
                                  [&](CPubXmlNode& child) { return writeTemplate(child, product); });
        });
        if (!isWritten) return 0;
    }
    return parser.Save(target);
}
