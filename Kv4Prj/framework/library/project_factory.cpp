/*
 * Builds a project of the active module from a product and a template, with or without a saved
 * file. The public create calls differ in the recipe that they pass to one common function, which
 * gets an empty project from the module, loads it, puts it on the product's paper and changes the
 * cover last. The module is found through the registered framework and library, so both must exist
 * beforehand. Photos are filled in by a separate call once the project is there.
 */
#include "Kv4Prj/framework/library/project_factory.h"

#include "Kv4Prj/framework/book_tools.h"
#include "Kv4Prj/framework/log.h"
#include "Kv4Prj/helpers/helpers.h"

using Rovenqua::IOrderProduct;

namespace {

struct Recipe {
    const char16_t* templateFile;
    // Null means a new book from the template alone. The pointers are borrowed and must stay valid
    // until create returns.
    const char16_t* savedFile = nullptr;
    bool withCover = true;
};

// A module is answered only when framework and library both exist, so the code that got one uses
// them without asking again.
IKv4Module* activeModule() { return GetAppFrameWork() && GetPrjLibImp() ? GetPrjLibImp()->GetActiveModule() : nullptr; }

bool load(IKv4Module& module, IKv4Prj& project, const Recipe& recipe, const CQuvStringW& key) {
    if (recipe.savedFile)
        project.CreateFromPePrj(recipe.templateFile, recipe.savedFile, nullptr, key);
    else
        project.CreateFromTemplate(recipe.templateFile, nullptr, key);
    // Whether loading worked is judged by this alone. The module's hooks run only on a project
    // that has its content.
    if (!project.GetPePrj()) return false;
    if (const auto hooks = KvQuery<IModulePrjCreate>(&module, IID_Kv4ModulePrjCreate))
        recipe.savedFile ? hooks->PostReloadKv4Prj(&project) : hooks->PostCreateKv4Prj(&project);
    return true;
}

// A product without a size leaves the pages as the template has them.
void putOnPaper(IKv4Module& module, IKv4Prj& project, uint32_t productId, bool withCover) {
    constexpr double kNoLength = 1e-6;
    // A saved book keeps its own product until it is on paper: only another one may cost it pages.
    if (project.GetProductID() == 0) project.SetProductID(productId);
    KV4_PAPER paper;
    GetPrjLibImp()->GetOrderSelPaper(paper, productId);
    const auto tool = KvQuery<IDoToolBase>(&module, IID_Kv4DoSetPaper);
    if (tool && paper.width > kNoLength && paper.height > kNoLength) {
        const auto paperAddress = reinterpret_cast<uintptr_t>(&paper);
        const auto book = reinterpret_cast<intptr_t>(&project);
        withCover ? tool->Do(paperAddress, book, nullptr) : tool->DoForNoCover(paperAddress, book);
    }
    // If a saved book of product 5 is opened for product 7, it still says 5 while the tool runs
    // and says 7 from here on. A new book has its number before the tool runs.
    project.SetProductID(productId);
}

// Null for any failure, and the unfinished project is then released. On success the caller owns
// it, and it stays the framework's current project.
IKv4Prj* create(IOrderProduct* product, const TTplNodeInfo& node, const Recipe& recipe) {
    IKv4Module* module = product ? activeModule() : nullptr;
    auto project = adopt(module ? module->CreateKvProject(1, reinterpret_cast<intptr_t>(&node)) : nullptr);
    if (!project) return nullptr;
    // The tools that follow work on the current book.
    CurrentProject current(*GetAppFrameWork(), project);
    if (!load(*module, *project, recipe, node.templateKey)) return nullptr;

    CQuvStringW cover = node.coverGuid;
    if (!cover.IsEmpty()) project->GetPEPropWrapper()->SetPropertyString(u"CoverGuid", cover);
    putOnPaper(*module, *project, product->GetID(), recipe.withCover);
    if (!cover.IsEmpty())
        if (const auto tool = KvQuery<IKv4ChangeCover>(module, IID_Kv4ChangeCover))
            tool->ChangeCustomCover(cover, false);
    current.keep();
    return project.Detach();
}

}  // namespace

IKv4Prj* CKvProjectFactory::CreatePrj(IOrderProduct* product, const TTplNodeInfo& node) {
    // The cover stays on by default here, for a lay-flat product too.
    return create(product, node, {node.templateFile});
}

IKv4Prj* CKvProjectFactory::CreatePrjForStyleItem(IOrderProduct* product, const TTplNodeInfo& node,
                                                  const char16_t* styleFile) {
    logStep("CKvProjectFactory::CreatePrjForStyleItem 1");
    return create(product, node, {styleFile, nullptr, !isLayFlat(product)});
}

IKv4Prj* CKvProjectFactory::CreatePrjFromPe(IOrderProduct* product, const TTplNodeInfo& node,
                                            const char16_t* templateFile, const char16_t* savedFile) {
    // A missing saved file is refused here, because create would take the null for a new book and
    // answer the bare template.
    return savedFile ? create(product, node, {templateFile, savedFile, !isLayFlat(product)}) : nullptr;
}

// Answers 0 without a project or without a tool for it. The request lives on this stack, so it is
// valid only during the call.
int32_t CKvProjectFactory::DoAutoFill(IKv4Prj* project, std::vector<CQuvStringW> photos, uint32_t flags) {
    const auto tool = KvQuery<IDoToolBase>(project ? activeModule() : nullptr, IID_KV4DoAutoFillImg);
    if (!tool) return 0;
    tagAutoFillParam request = {.photos = std::move(photos), .flags = kFillCountByPhotos | flags};
    return tool->Do(reinterpret_cast<uintptr_t>(project), reinterpret_cast<intptr_t>(&request), nullptr);
}
