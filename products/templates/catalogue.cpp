#include "foundation/string_tools.h"
#include "platform/log.h"
#include "products/manager/manager.h"
#include "products/templates/templates.h"

#define LOG_COUNT(...) ZEL_LOG(LogPriority::Error, "template_mgr", __VA_ARGS__)

int32_t CSmartBookMgr::CreateItems(const char16_t* path) {
    const auto count = [this] { return static_cast<int32_t>(m_vecItems.size()); };
    const bool isSame = path ? CKV4StrTool::EqualI(path, m_strProductsXml) : m_strProductsXml.IsEmpty();
    if (!m_vecItems.empty() && isSame) return count();
    Clear();
    if (path) {
        m_strProductsXml = path;
        m_pProductMgr->Load(path);
    }
    const auto service = m_pProductMgr->GetPrintService();
    LOG_COUNT("count=%d", m_pProductMgr->GetCount());
    for (int32_t index = 0; index < m_pProductMgr->GetCount(); ++index) {
        const tagKVProductInfo& product = *m_pProductMgr->GetProdInfo(index);
        LOG_COUNT("Templates count=%d", static_cast<int>(product.vecTemplates.size()));
        for (size_t i = 0; i < product.vecTemplates.size(); ++i) {
            const _tagDefaultTemplateInfo& info = product.vecTemplates[i];
            LOG_COUNT("tpl.dwProduct=%d", static_cast<int>(info.dwProduct));
            Rovenqua::IOrderProduct* ordered = service ? service->QueryOrderProduct(info.dwProduct) : nullptr;
            if (!ordered) continue;
            ordered->Release();
            tagSmartBookItem item{product.strName, info.dwProduct, info};
            if (item.tpl.strThumb.IsEmpty()) item.tpl.strThumb = item.tpl.strFile;
            m_vecItems.push_back(std::move(item));
            m_origins.push_back({index, i});
        }
    }
    LOG_COUNT("m_vecItems.size=%d", count());
    return count();
}

tagSmartBookItem* CSmartBookMgr::GetItem(int32_t index) {
    return index >= 0 && static_cast<size_t>(index) < m_vecItems.size() ? &m_vecItems[index] : nullptr;
}

int32_t CSmartBookMgr::findBy(CQuvStringW _tagDefaultTemplateInfo::*field, const char16_t* text,
                              tagSmartBookItem& item) const {
    if (!text) return 0;
    for (const tagSmartBookItem& one : m_vecItems) {
        if (!CKV4StrTool::EqualI(one.tpl.*field, text)) continue;
        item = one;
        return 1;
    }
    return 0;
}

int32_t CSmartBookMgr::FindItemByTemplate(tagSmartBookItem& item, const char16_t* path) const {
    return findBy(&_tagDefaultTemplateInfo::strFile, path, item);
}

int32_t CSmartBookMgr::FindItemByTheme(tagSmartBookItem& item, const char16_t* theme) const {
    return findBy(&_tagDefaultTemplateInfo::strTheme, theme, item);
}

int32_t CSmartBookMgr::FindItemByGuid(tagSmartBookItem& item, const char16_t* guid) const {
    return findBy(&_tagDefaultTemplateInfo::strTGUID, guid, item);
}

int32_t CSmartBookMgr::FindItemByStyleFile(tagSmartBookItem& item, const char16_t* path) const {
    if (!path) return 0;
    for (size_t i = m_vecItems.size(); i-- > 0;) {
        for (const _tagTemplateStyleItem& style : m_vecItems[i].tpl.vecStyle) {
            if (!CKV4StrTool::EqualI(style.strFile, path)) continue;
            item = m_vecItems[i];
            return 1;
        }
    }
    return 0;
}

int32_t CSmartBookMgr::Save() {
    if (m_vecItems.empty()) return 0;
    for (size_t i = 0; i < m_vecItems.size(); ++i)
        m_pProductMgr->GetProdInfo(m_origins[i].product)->vecTemplates[m_origins[i].index] = m_vecItems[i].tpl;
    return m_pProductMgr->Save(nullptr);
}

void CSmartBookMgr::Clear() {
    m_vecItems.clear();
    m_origins.clear();
}
