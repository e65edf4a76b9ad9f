#pragma once

#include "Kv4Prj/framework/access.h"

// The photo-book module's way to make and prepare projects. It keeps the two projects that new pages and covers of the
// open book come from.
class CKvBookPrjCreateImp : public KvObject<IModulePrjCreate> {
public:
    explicit CKvBookPrjCreateImp(IKvBookModuleInternal* module) : m_module(module) {}
    int32_t QueryInterfaceImp(const OPR_GUID& id, void** out) override;

    IKv4Prj* CreateKv4Prj(uint32_t, intptr_t) override;
    IKv4PrjPage* CreateKv4PrjPage() override;
    bool PostCreateKv4Prj(IKv4Prj* project) override { return prepare(project, Origin::Template); }
    bool PostReloadKv4Prj(IKv4Prj* project) override { return prepare(project, Origin::SavedBook); }
    bool PostOpenKv4Prj(IKv4Prj* project) override;
    IKv4BookPrj* GetThemeTemplatePrj() override { return m_theme; }
    // Found once, and then the same until the next book is prepared. Null stands for the current book.
    IKv4Prj* GetThemeCover(IKv4BookPrj* book);

    bool GetDefaultTemplate(TTplNodeInfo& node, uint32_t productId) override;
    bool GetDefaultThemeGUID(CQuvStringW& guid) override;
    bool GetDefaultTemplateGUID(CQuvStringW& guid) override;
    bool IsCurPrjSupportProd(uint32_t productId) override;
    bool SwitchToCurrentProduct() override;

    bool PreSaveKv4Prj(IKv4Prj* project) override;
    bool GetSafeChecked(std::vector<CheckNode>& findings) override;

private:
    enum class Origin { Template, SavedBook };
    bool prepare(IKv4Prj* project, Origin origin);
    void prepareSmartBook(IKv4BookPrj& book);
    void setTheme(BookPtr theme);

    IKvBookModuleInternal* m_module;
    BookPtr m_theme;
    CKVAutoPtr<IKv4Prj> m_cover;
};
