// From a project to a file. All bytes are made in memory, and checked against the limits, before the disk is touched.

#include <algorithm>

#include "document/content/layer.h"
#include "document/content/mask.h"
#include "document/file/node_keys/node_keys.h"
#include "document/file/pl_owners.h"
#include "document/file/project_file.h"
#include "document/node/object.h"
#include "document/node/page.h"
#include "document/node/project.h"

namespace ProjectEngine {
namespace {

// Walks the project depth first and writes each node's keys before its children. A false from any
// node ends the walk and passes up unchanged, so projectBytes gives nothing rather than part of a
// tree.
class TreeWriter {
public:
    explicit TreeWriter(CZuiSave& saver) : m_saver(saver) {}

    bool writeProject(CPEProject& project) {
        const auto item = m_saver.item(ZUI_KEY_PROJECT_W);
        KeyPass keys(m_saver, kScaleFixed);
        projectKeys(keys, project);
        if (project.pages().empty()) return true;

        const auto children = m_saver.item(kChildrenKey);
        // Ordinary pages go first, since writing their objects fills m_plPages. The PL pages
        // follow in list order, so that a page's position matches the number its object was given.
        for (const Ref<CPEPage>& page : project.pages())
            if (!writePage(ZUI_KEY_PAGE_W, *page, 1)) return false;
        // The list grows while it is written.
        for (size_t i = 0; i < m_plPages.size(); ++i)
            if (!writePage(ZUI_KEY_PLPAGE_W, *m_plPages[i].page, m_plPages[i].depth)) return false;
        return true;
    }

private:
    struct PLPage {
        CPEPage* page;
        int32_t depth;
    };

    // Asked before an item is opened, so a refused node writes nothing. The depth limit also ends
    // a PL page that leads back to itself: each round is enlisted deeper, until the save fails
    // here or on the budget.
    bool mayEnter(int32_t depth) {
        return depth <= kMostDepth && m_saver.budget().spendNode() && m_saver.isWithinLimits();
    }

    bool writePage(Key key, CPEPage& page, int32_t depth) {
        if (!mayEnter(depth)) return false;
        const auto item = m_saver.item(key);
        KeyPass keys(m_saver, page.pageValues().mode);
        pageKeys(keys, page);
        if (page.children().empty()) return true;

        const auto children = m_saver.item(kChildrenKey);
        // The KeyPass made with this page's mode goes down to all objects and contents below, so
        // they are written in the same mode as their page.
        return writeChildren(keys, page, depth);
    }

    bool writeChildren(KeyPass& keys, CPEElement& parent, int32_t depth) {
        return std::ranges::all_of(parent.children(),
                                   [&](const Ref<CPEObject>& child) { return writeObject(keys, *child, depth + 1); });
    }

    bool writeObject(KeyPass& keys, CPEObject& object, int32_t depth) {
        if (!mayEnter(depth)) return false;
        const auto item = m_saver.item(object.BePLObject() ? ZUI_KEY_PLOBJECT_W : ZUI_KEY_OBJECT_W);
        // Enlisted before the keys are written, because objectKeys needs the number. An object at
        // depth 2 puts its PL page at depth 3.
        int32_t plPage = enlist(object.GetPLPage(), depth + 1);
        objectKeys(keys, object, plPage);
        if (!object.GetImage() && !object.GetMask() && object.children().empty()) return true;

        const auto children = m_saver.item(kChildrenKey);
        return writeContent(keys, object.GetImage(), layerKinds()) &&
               writeContent(keys, object.GetMask(), maskKinds()) && writeChildren(keys, object, depth);
    }

    // A missing image or mask counts as written. A type that is not among the kinds fails the
    // whole save instead of being dropped silently. Contents have no children here, so they cost a
    // node but need no check of depth.
    template <class Base>
    bool writeContent(KeyPass& keys, Base* node, std::span<const ContentKind<Base>> kinds) {
        if (!node) return true;
        const auto kind = std::ranges::find(kinds, node->GetPEType(), &ContentKind<Base>::type);
        if (kind == kinds.end() || !m_saver.budget().spendNode()) return false;
        const auto item = m_saver.item(kind->key);
        kind->keys(keys, *node);
        return true;
    }

    // PL pages are numbered as they are met, so just those are written that the page list reaches.
    int32_t enlist(CPEPage* page, int32_t depth) {
        // Pages are not compared: two objects with the same PL page get two numbers, and the page
        // is written twice.
        if (!page) return kNoPLPage;
        m_plPages.push_back({page, depth});
        return static_cast<int32_t>(m_plPages.size() - 1);
    }

    CZuiSave& m_saver;
    std::vector<PLPage> m_plPages;
};

}  // namespace

std::optional<std::vector<uint8_t>> projectBytes(CPEProject& project) {
    CZuiSave saver(project.folder());
    saver.setPropertiesBlob(project.properties().GetPropertyData());
    if (!TreeWriter(saver).writeProject(project)) return std::nullopt;
    // Only now: texts enter their fonts while they are written.
    return saver.fileBytes(project.GetFontList());
}

bool saveProject(CPEProject& project, const char16_t* path) {
    // Without bytes replaceFile is not called, and the file at the path stays as it was.
    const auto bytes = projectBytes(project);
    return bytes && replaceFile(path, *bytes);
}

}  // namespace ProjectEngine
