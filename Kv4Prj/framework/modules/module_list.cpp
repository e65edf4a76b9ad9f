/*
 * Keeps the one module that the module file describes. CKVModuleList reads the file and makes a
 * CModuleImp from it. Activation gives the module its book tools and enters it in the list as the
 * active one, and deactivation takes both back. In between, the module passes interface queries on
 * to the tools; project creation and the wizard steps ask there first and then fall back on their
 * own answers.
 */
#include "Kv4Prj/framework/modules/module_list.h"

#include <algorithm>

#include "Kv4Prj/book/paper.h"
#include "Kv4Prj/framework/framework.h"
#include "Kv4Prj/framework/log.h"
#include "Kv4Prj/framework/modules/book_module.h"
#include "Kv4Prj/framework/modules/module_file.h"
#include "Kv4Prj/tools/tools.h"
#include "foundation/string_tools.h"

namespace {

// Its description never changes, which is why any thread may ask for properties.
class CModuleImp : public KvObject<IKv4Module> {
public:
    // The list is held by plain reference, so it must still exist whenever the module is activated
    // or deactivated.
    CModuleImp(CKVModuleList& list, ModuleDescription description) : m_list(list), m_file(std::move(description)) {}

    bool Activate() override {
        // Attach takes over the one reference that createBookModule returns. The tools are there
        // before the list names this module as active, so whoever finds it can query them.
        m_tools.Attach(createBookModule(GetAppFrameWork()));
        m_list.SetActiveModule(this);
        return true;
    }
    bool DeActivate() override {
        m_tools.release();
        m_list.SetActiveModule(nullptr);
        return true;
    }
    int32_t QueryInterfaceImp(const OPR_GUID& id, void** out) override {
        // Without tools, that is before activation and after deactivation, the query fails with 1
        // and leaves *out alone.
        return m_tools ? m_tools->KvQueryInterface(id, out) : 1;
    }

    IKv4Prj* CreateKvProject(uint32_t flags, intptr_t argument) override {
        logStep("CModuleImp::CreateKvProject");
        const auto hooks = KvQuery<IModulePrjCreate>(this, IID_Kv4ModulePrjCreate);
        IKv4Prj* project = hooks ? hooks->CreateKv4Prj(flags, argument) : nullptr;
        // An inactive module has no hooks and makes a plain project. So does one whose hook
        // returns null.
        return project ? project : CreateKv4Prj();
    }

    MODULE_ID GetID() override { return m_file.id; }
    const char16_t* GetName() override { return m_file.name; }
    const char16_t* GetThumb() override { return m_file.thumb; }
    const char16_t* GetDescription() override { return m_file.description; }
    int32_t GetPaperList(std::vector<KV4_PAPER>& papers) override {
        papers.clear();
        return 0;
    }

    // Returns the length of the value. A null name leaves the value untouched, and the fallback is
    // used only for a missing property, not for an empty one.
    int32_t GetPropString(const char16_t* name, CQuvStringW& value, const char16_t* fallback) override {
        if (!name) return 0;
        const auto found = m_file.properties.find(name);
        value = found != m_file.properties.end() ? found->second : CQuvStringW(fallback);
        return value.GetLength();
    }
    // Here an empty property counts as missing, because both give length 0 and so the caller's
    // fallback.
    int32_t GetPropInt(const char16_t* name, int32_t fallback) override {
        CQuvStringW text;
        return GetPropString(name, text, u"") > 0 ? CKV4StrTool::Str2Long(text) : fallback;
    }
    double GetPropDouble(const char16_t* name, double fallback) override {
        CQuvStringW text;
        return GetPropString(name, text, u"") > 0 ? CKV4StrTool::Str2Double(text) : fallback;
    }

    // The first match in file order wins, and both limits are exclusive: with 1.0 to 1.5 a scale
    // of 1.2 matches, but 1.0 and 1.5 do not. 0 means that nothing matched.
    int32_t GetRecommendTemplateID(int32_t subtype, double scale) override {
        constexpr double kInside = 1e-6;
        for (const RecommendTemplateInfo& entry : m_file.recommended)
            if (entry.subtype == subtype && scale - entry.ScalMin >= kInside && entry.ScalMax - scale >= kInside)
                return entry.templateId;
        return 0;
    }

    // Asks the active tools first, then the module's own page list, and uses the fixed steps below
    // only when that list is empty. False leaves next as it was, unless the tools changed it.
    bool GetWzCreatePrjNextStep(KV_PAGE_ID current, KV_PAGE_ID& next) override {
        const auto step = KvQuery<IModuleCreatePrjStep>(this, IID_IKv4ModuleCreatePrjStep);
        if (step && step->CreatePrjStep_GetNext(current, next)) return true;

        if (const std::vector<KV_PAGE_ID> pages = wizardPages(); !pages.empty()) {
            const auto here = std::ranges::find(pages, current);
            // With the pages 2, 7, 9 the step after 7 is 9. After 9, and from a page that is not
            // in the list, it goes to 2.
            next = pages.end() - here > 1 ? here[1] : pages.front();
        } else if (current == 0 || current == 2 || current == 4) {
            next = 3;
        } else if (current == 3) {
            next = 5;
        } else {
            return false;
        }
        return true;
    }

private:
    std::vector<KV_PAGE_ID> wizardPages() {
        CQuvStringW list;
        GetPropString(u"createprjstep", list, u"");
        std::vector<CQuvStringW> pieces;
        CKV4StrTool::SplitString(list, u",;", pieces);
        std::vector<KV_PAGE_ID> pages;
        for (const CQuvStringW& piece : pieces) pages.push_back(CKV4StrTool::Str2Long(piece));
        return pages;
    }

    CKVModuleList& m_list;
    const ModuleDescription m_file;
    CKVAutoPtr<IKvUnknown> m_tools;  // while it is active
};

}  // namespace

CKVModuleList::CKVModuleList(const char16_t* moduleFile) : m_file(moduleFile) {
    // Tries the file at once. A failure here is not final, as later counts repeat the attempt.
    GetModuleCount();
    m_pModuleMgr = this;
}

CKVModuleList::~CKVModuleList() {
    // A list made later may have taken the place, and it must stay registered when this older one
    // goes.
    if (m_pModuleMgr == this) m_pModuleMgr = nullptr;
}

int32_t CKVModuleList::GetModuleCount() {
    if (m_module) return 1;
    logStep("CKVModuleList::_Init");
    if (auto description = readModuleFile(m_file)) m_module.Attach(new CModuleImp(*this, std::move(*description)));
    return m_module ? 1 : 0;
}

int32_t CKVModuleList::GetModule(int32_t index, IKv4Module** module) {
    // The count may load the file at this point, so once index 0 has passed, m_module is set.
    if (!module || index < 0 || index >= GetModuleCount()) return 1;
    *module = m_module;
    return 0;
}

int32_t CKVModuleList::GetModuleByID(MODULE_ID id, IKv4Module** module) {
    // Tests m_module directly and does not try the file. Until a count has loaded it, each id
    // fails with 1.
    return m_module && m_module->GetID() == id ? GetModule(0, module) : 1;
}
