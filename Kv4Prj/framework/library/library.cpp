// The project library: from the name of a template to a book.

#include <optional>

#include "Kv4Prj/framework/book_tools.h"
#include "Kv4Prj/framework/globals.h"
#include "Kv4Prj/framework/library/project_factory.h"
#include "Kv4Prj/framework/log.h"
#include "Kv4Prj/framework/modules/module_list.h"
#include "Kv4Prj/framework/paper/sheets.h"
#include "Kv4Prj/helpers/helpers.h"
#include "Kv4Prj/layout/manager.h"
#include "Kv4Prj/objects/objects.h"
#include "foundation/albums.h"
#include "foundation/paths.h"
#include "foundation/string_tools.h"
#include "products/templates/templates.h"

namespace {

using Photos = std::vector<CQuvStringW>;

// The album's object factory stays while any library that asked for it does.
class FactoryShare {
public:
    // The share enters the album's list before Init, so a library that goes meanwhile still finds
    // somebody left and does not take the factory down.
    FactoryShare() {
        PerAlbum<FactoryShare>::add(this);
        CKv4PrjFactory::Init();
    }
    // It leaves the list before it asks who remains; otherwise it would find itself and UnInit
    // would never run. With two shares in an album, the first to go leaves the factory up and the
    // second takes it down.
    ~FactoryShare() {
        PerAlbum<FactoryShare>::remove(this);
        if (!PerAlbum<FactoryShare>::find()) CKv4PrjFactory::UnInit();
    }
    FactoryShare(const FactoryShare&) = delete;
    FactoryShare& operator=(const FactoryShare&) = delete;
};

// For the application's own files. Without one a book lacks something, and nobody else says what.
bool isThere(const char16_t* path) {
    if (PathFileExists(path)) return true;
    ZEL_LOG(LogPriority::Error, kBookTag, "There is no file \"%s\"", CQuvStringA(path).View().data());
    return false;
}

// A template of the catalogue, and the product that it is for.
struct Order {
    CQuvStringW name;
    // Not null in any order that select answers, so the functions that follow use it unchecked.
    ProductPtr product;
    TTplNodeInfo node;
};

// Counts what the project holds at the moment of the call, so its place in the order of steps
// matters.
void countNeededPhotos(IKv4Prj& project) { project.SetPropInt(u"NeedPhotos", project.GetUserImgObjCount()); }

// The name is written twice, as the project's name and as the property "Email". A saved book that
// is opened is stamped as well, so its earlier "Date" is overwritten.
void stamp(IKv4Prj& project, const CQuvStringW& name) {
    char16_t date[kPathUnits] = {};
    GetDateString(date, u"yyyy-MM-dd HH:mm");
    project.SetProjectName(name, 0);
    project.GetPEPropWrapper()->SetPropertyString(u"Email", name);
    project.GetPEPropWrapper()->SetPropertyString(u"Date", date);
}

// Lets null through, so that a create call can stand directly in the argument. The image objects
// are counted while the template is still untouched by the photos. The answer of the filling is
// not looked at: a book that took no photo is still a book.
IKv4Prj* filled(IKv4Prj* project, const Order& order, const Photos& photos) {
    if (!project) return nullptr;
    countNeededPhotos(*project);
    CKvProjectFactory().DoAutoFill(project, photos, 0);
    stamp(*project, order.name);
    return project;
}

// Registers itself while it is constructed, because the project factory reaches the library
// through GetPrjLibImp and not through an argument. The framework is a plain pointer and has to
// outlive the library.
class CKv4PrjLibImp : public KvObject<IKv4PrjLib> {
public:
    explicit CKv4PrjLibImp(IKv4FrameWork* framework) : m_framework(framework) { SetPrjLibImp(this); }
    ~CKv4PrjLibImp() override { withdraw(this); }

    // The answer is 1 in every case, so only the out pointer tells whether something was found.
    // Asking for this interface can activate the book module.
    int32_t QueryInterfaceImp(const OPR_GUID& id, void** out) override {
        if (out && id == IID_Kv4CustomizeCB && GetActiveModule()) GetActiveModule()->KvQueryInterface(id, out);
        return 1;
    }

    IKv4FrameWork* GetAppFrame() override { return m_framework; }
    IKv4PrjFileInfo* CreatePrjInfo(const char16_t* path) override { return NewProjectFileInfo(path); }
    // The first question takes the share, and with it Init; without the share there might be no
    // instance to answer.
    IKv4PrjFactory* GetKv4PrjFactory() override {
        if (!m_factory) m_factory.emplace();
        return CKv4PrjFactory::GetInst();
    }
    IKVDesignLayoutMgr* GetLayoutMgr() override {
        if (!m_layouts) m_layouts.Attach(NewLayoutManager());
        return m_layouts;
    }

    int32_t SetProductsXml(const char16_t* path) override { return isThere(path) ? m_templates.CreateItems(path) : 0; }
    // The path is only kept here. The first ActivateModule builds the module list from it, and a
    // path that is set later does not reach a list that already exists.
    bool SetModuleXml(const char16_t* path) override {
        ZEL_LOG(LogPriority::Information, kBookTag, "CKv4PrjLibImp::SetModuleXml %s",
                ViewOf(path).empty() ? "input NULL" : CQuvStringA(path).View().data());
        if (!isThere(path)) return false;
        m_moduleFile = path;
        return true;
    }
    bool SetMaterialPrjFile(const char16_t* path) override {
        if (!isThere(path)) return false;
        GetKv4PrjFactory()->SetMaterialPrjFile(path);
        return true;
    }
    // Nothing is ever taken from that project.
    bool SetContentPrjFile(const char16_t* path) override { return PathFileExists(path); }

    // An unknown id is refused before anything is switched, so the active module stays. Otherwise
    // the old module is deactivated before the new one is activated, and asking for the one that
    // is already active does nothing and answers true.
    bool ActivateModule(MODULE_ID id) override {
        logStep("CKv4PrjLibImp::ActivateModule");
        if (!m_modules) m_modules.Attach(new CKVModuleList(m_moduleFile));
        IKv4Module *wanted = nullptr, *active = m_modules->GetActiveModule();
        if (id <= 0 || m_modules->GetModuleCount() == 0 || m_modules->GetModuleByID(id, &wanted) != 0) {
            logStep("CKv4PrjLibImp::ActivateModule pNewModule is NULL");
            return false;
        }
        if (wanted == active) return true;
        if (active) active->DeActivate();
        return wanted->Activate();
    }
    // Without an active module this falls back to the book module. That call also builds the list,
    // which is why the last line may use it unchecked. The answer is still null when the list has
    // no such module.
    IKv4Module* GetActiveModule() override {
        if (!m_modules || !m_modules->GetActiveModule()) ActivateModule(BOOK_MODULE_ID);
        return m_modules->GetActiveModule();
    }

    // Product 0 stands for the framework's selected product. With 0 passed and 12 selected, both
    // productId and paper.specId are 12 afterwards. When the product is not found, both arguments
    // stay as they were.
    bool GetOrderSelPaper(KV4_PAPER& paper, uint32_t& productId) override {
        const uint32_t id = productId == 0 && m_framework ? m_framework->GetSelProduct() : productId;
        const ProductPtr product = productOf(m_framework, id);
        if (!product) return false;
        // Kept because takePaperFrom may overwrite it: only the book module takes the binding
        // width of the product, any other module gets the caller's back.
        const double binding = paper.bindingWidth;
        takePaperFrom(*product, paper);
        if (!GetActiveModule() || GetActiveModule()->GetID() != BOOK_MODULE_ID) paper.bindingWidth = binding;
        paper.orientationFixed = 1;
        paper.specId = productId = id;
        return true;
    }

    IKv4Prj* CreatePeProject(MODULE_ID module, const CQuvStringW& theme, const Photos& photos) override {
        return ActivateModule(module) ? createFor(select(findByTheme(theme)), photos) : nullptr;
    }
    // Activates no module itself. The factory uses whichever is active, or the book module when
    // there is none.
    IKv4Prj* CreatePeProject(const CQuvStringW& templateFile, const Photos& photos) override {
        return createFor(select(findByOwnFiles(templateFile)), photos);
    }

    // The book is loaded from the name that was passed, not from the item's template file; the
    // item supplies the product and the node. The default texts are replaced only after the photos
    // are in.
    IKv4Prj* CreatePeProjectForPreview(const CQuvStringW& name, uint32_t, const Photos& photos, int32_t) override {
        logStep("CKv4PrjLibImp::CreatePeProjectForPreview");
        // The module comes first: if it cannot be activated, the framework's selected product and
        // template remain unchanged.
        const auto order = ActivateModule(BOOK_MODULE_ID) ? select(findByAnyFile(name)) : std::nullopt;
        if (!order) return nullptr;
        IKv4Prj* project =
            filled(CKvProjectFactory().CreatePrjForStyleItem(order->product, order->node, name), *order, photos);
        if (project) {
            project->ReplaceDefText();
        } else {
            logStep("CKv4PrjLibImp::CreatePeProjectForPreview 5 pKvPrj == NULL");
            ZEL_LOG(LogPriority::Error, kBookTag, "Cannot load %s: it is missing or damaged",
                    CQuvStringA(name).View().data());
        }
        return project;
    }

    // The name finds the product and serves as the template, while the file holds the saved
    // content. The selection in the framework has already changed by the time loading can fail.
    IKv4Prj* LoadPeProjectForPreview(const CQuvStringW& name, const CQuvStringW& file, int32_t) override {
        if (!ActivateModule(BOOK_MODULE_ID)) return nullptr;
        tagSmartBookItem item = findByOwnFiles(name);
        // A template with styles can be created by its own file too.
        if (item.dwProdID == 0) m_templates.FindItemByTemplate(item, name);
        const auto order = select(item);
        IKv4Prj* project =
            order ? CKvProjectFactory().CreatePrjFromPe(order->product, order->node, name, file) : nullptr;
        if (!project) {
            ZEL_LOG(LogPriority::Error, kBookTag, "Cannot load %s", CQuvStringA(file).View().data());
            return nullptr;
        }
        countNeededPhotos(*project);
        stamp(*project, order->name);
        project->ReplaceDefText();
        return project;
    }

    // Both books must have the same kind of binding. This is tested before select, so a refusal
    // leaves the framework's selected product and template alone. The old project is not released
    // here; the caller gets a new one beside it.
    IKv4Prj* SwitchTemplate(IKv4Prj* project, const CQuvStringW& name, uint32_t, int32_t mode) override {
        const BookPtr book = asBook(project);
        const tagSmartBookItem item = findByAnyFile(name);
        if (!book || !ActivateModule(BOOK_MODULE_ID) || !hasBindingOf(*book, productOf(m_framework, item.dwProdID)))
            return nullptr;
        const auto order = select(item);
        if (!order) return nullptr;
        CurrentProject current(*m_framework, nullptr);
        CKvProjectFactory factory;
        const auto fresh = adopt(factory.CreatePrjForStyleItem(order->product, order->node, name));
        // The factory leaves the book that it created as the current one. This one is only a local
        // that goes at the end of the function, and the framework holds a bare pointer, so it must
        // not stay there.
        m_framework->SetCurPrj(nullptr);

        IKv4Prj* clone = nullptr;
        if (fresh) fresh->Clone(&clone);
        // Owns the clone from here on, so that each early return releases it; Detach hands it to
        // the caller at the end.
        auto target = adopt(clone);
        if (!factory.SwitchTemplate(target, project, fresh, mode)) return nullptr;
        BKT(GetModInternal()).FitSpine(asBook(target));
        current.keep();
        return target.Detach();
    }

    uint32_t GetProductOfTemplate(const CQuvStringW& file) override { return findByAnyFile(file).dwProdID; }

    // Null answers 0. The texts of all pages are gathered in one list first, and each that is not
    // a placeholder adds one: five texts with two placeholders give 3.
    int32_t CountNoPlaceHolderObj(IKv4Prj* project) override {
        KvObjectList texts;
        for (int32_t index = 0; project && index < project->GetKvPageCount(); ++index)
            if (const auto page = adopt(project->QueryKvPage(index))) page->QueryTxtObjs(texts);
        int32_t count = 0;
        for (const auto& text : adoptAll(texts)) count += !text->GetPeObj()->BePlaceholder();
        return count;
    }

private:
    // These three answer an empty item when they find none.
    tagSmartBookItem findByAnyFile(const CQuvStringW& file) const {
        // Styles are searched before templates, so a file that is both is answered by the item
        // that has it as a style.
        tagSmartBookItem item;
        if (!m_templates.FindItemByStyleFile(item, file)) m_templates.FindItemByTemplate(item, file);
        return item;
    }

    // An item's own files are its styles; only without any it is its template.
    tagSmartBookItem findByOwnFiles(const CQuvStringW& file) {
        // A template match returns at once, but a style match is only remembered while the search
        // goes on. If items 0 and 2 have the file as a style, the answer is item 2; if item 3 has
        // no styles and the file as its template, the answer is item 3.
        tagSmartBookItem found;
        for (int32_t index = 0; const tagSmartBookItem* item = m_templates.GetItem(index); ++index) {
            if (item->tpl.vecStyle.empty() && CKV4StrTool::EqualI(item->tpl.strFile, file)) return *item;
            for (const _tagTemplateStyleItem& style : item->tpl.vecStyle)
                if (CKV4StrTool::EqualI(style.strFile, file)) found = *item;
        }
        return found;
    }

    tagSmartBookItem findByTheme(const CQuvStringW& theme) {
        for (int32_t index = 0; const tagSmartBookItem* item = m_templates.GetItem(index); ++index)
            if (CKV4StrTool::EqualI(item->strProdName, u"Books") && CKV4StrTool::EqualI(item->tpl.strTheme, theme))
                return *item;
        return {};
    }

    // Makes the item's product and template the framework's.
    std::optional<Order> select(const tagSmartBookItem& item) {
        // Without a product nothing is written to the framework, which keeps its earlier
        // selection.
        Order order = {item.tpl.strName, productOf(m_framework, item.dwProdID), {}};
        if (!order.product) {
            ZEL_LOG(LogPriority::Error, kBookTag,
                    "The template is not in the list of products, or its product is not in the catalogue");
            return std::nullopt;
        }
        order.node.templateFile = item.tpl.strFile;
        // Has to come before SetCurTemplate, so that the framework gets the resolved path too.
        // With the content path /data/, "%contents%a.xml" becomes "/data/a.xml".
        CKV4StrTool::Replace(order.node.templateFile, u"%contents%", CKvPath::GetContentPath());
        m_framework->SetSelProduct(item.dwProdID);
        m_framework->SetCurTemplate(order.node.templateFile);
        return order;
    }

    static IKv4Prj* createFor(const std::optional<Order>& order, const Photos& photos) {
        return order ? filled(CKvProjectFactory().CreatePrj(order->product, order->node), *order, photos) : nullptr;
    }

    IKv4FrameWork* m_framework;
    CSmartBookMgr m_templates;
    CQuvStringW m_moduleFile;
    // Empty until the factory is asked for. Members are destroyed from last to first, so the
    // layouts and modules below go before the share does.
    std::optional<FactoryShare> m_factory;
    CKVAutoPtr<CKVModuleList> m_modules;
    CKVAutoPtr<IKVDesignLayoutMgr> m_layouts;
};

}  // namespace

// Answers 0 for success and 1 when there is no place for the library. The caller owns the new
// object.
int32_t fnKv4PrjInit(IKv4FrameWork* framework, IKv4PrjLib** library) {
    if (!library) return 1;
    *library = new CKv4PrjLibImp(framework);
    return 0;
}
