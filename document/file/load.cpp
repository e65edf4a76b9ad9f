// From a file to a project. Reading only fills the nodes' stored values; what follows from them is left to the end
// hook, which runs when the whole tree stands.

#include <algorithm>

#include "document/content/layer.h"
#include "document/content/mask.h"
#include "document/file/font_section.h"
#include "document/file/node_keys/node_keys.h"
#include "document/file/pl_owners.h"
#include "document/file/project_file.h"
#include "document/node/object.h"
#include "document/node/page.h"
#include "document/node/project.h"

namespace ProjectEngine {
namespace {

template <class Base>
const ContentKind<Base>* kindOf(Key key, std::span<const ContentKind<Base>> kinds) {
    const auto kind = std::ranges::find(kinds, key, &ContentKind<Base>::key);
    return kind == kinds.end() ? nullptr : &*kind;
}

// Walks the tree by recursion and hangs a node on its parent before reading the node's keys. PL
// pages wait in m_plPages instead, and their place there is the number by which objects ask for
// them. A false ends the whole load, while an unknown key is merely skipped.
class TreeReader {
public:
    TreeReader(CPrjParser& parser, CPEProject& project) : m_parser(parser), m_project(project) {}

    // Linking waits for the whole tree, since an object may name a PL page that stands later in
    // the file.
    bool readProject() {
        Key key = 0;
        if (!m_parser.GetKey(key) || key != ZUI_KEY_PROJECT_W) return false;
        return readNode([this](KeyPass& keys) { projectKeys(keys, m_project); },
                        [this](Key child) { return readPage(child); }) &&
               linkPLPages();
    }

private:
    // `readChild(key)` skips what may not stand in this kind of node.
    template <class Rows, class ReadChild>
    bool readNode(Rows rows, ReadChild readChild) {
        return m_parser.readItems([&](Key key) {
            return key == kChildrenKey ? m_parser.readItems(readChild) : KeyPass::readKey(m_parser, key, rows);
        });
    }

    bool readPage(Key key) {
        if (key != ZUI_KEY_PAGE_W && key != ZUI_KEY_PLPAGE_W) return m_parser.SkipContent();
        // Paid for before the node is made, so a file with too many nodes fails before it takes
        // the memory.
        if (!m_parser.budget().spendNode()) return false;

        const Ref<CPEPage> page = adopt(new CPEPage(m_project.GetPEContext()));
        if (key == ZUI_KEY_PAGE_W) {
            // Objects below an ordinary page must not be counted to the PL page read before it.
            m_holder = kNoPLPage;
            m_project.ParseInsertPage(page);
        } else {
            // Taken before the page is added: the first PL page gets 0, which is its index in
            // m_plPages and m_plDepths.
            m_holder = static_cast<int32_t>(m_plPages.size());
            m_plPages.push_back(page);
            m_plDepths.push_back(1);
        }
        return readNode([&](KeyPass& keys) { pageKeys(keys, *page); },
                        [&](Key child) { return readObject(child, *page, 2); });
    }

    // A page has depth 1 and its own objects 2, so an object at 64 is still read and one at 65
    // fails the load.
    bool readObject(Key key, CPEElement& parent, int32_t depth) {
        if (key != ZUI_KEY_OBJECT_W && key != ZUI_KEY_PLOBJECT_W) return m_parser.SkipContent();
        if (depth > kMostDepth || !m_parser.budget().spendNode()) return false;
        // The last entry is that of the page being read, because pages do not stand inside each
        // other.
        if (m_holder != kNoPLPage) m_plDepths.back() = std::max(m_plDepths.back(), depth);

        const Ref<CPEObject> object = adopt(new CPEObject(m_project.GetPEContext()));
        object->objectValues().isPL = key == ZUI_KEY_PLOBJECT_W;
        parent.ParseInsertElement(object);

        // The claim takes its place now, before those of the children.
        const size_t claim = m_claims.size();
        // Both lists grow together, so one index finds a claim and its object.
        if (object->BePLObject()) {
            m_claims.push_back({m_holder, depth, kNoPLPage});
            m_claimants.push_back(object);
        }
        int32_t plPage = kNoPLPage;
        if (!readNode([&](KeyPass& keys) { objectKeys(keys, *object, plPage); },
                      [&](Key child) { return readPart(child, *object, depth); }))
            return false;
        // Reached by index, not by a reference, because the children may have added claims and
        // moved the vector's storage.
        if (object->BePLObject()) m_claims[claim].wanted = plPage;
        return true;
    }

    // A key of no layer or mask falls through to readObject, which skips it if it is no object
    // either. Only objects add to the depth.
    bool readPart(Key key, CPEObject& object, int32_t depth) {
        if (const auto* kind = kindOf(key, layerKinds())) return readContent(*kind, object, &CPEObject::ParseSetImage);
        if (const auto* kind = kindOf(key, maskKinds())) return readContent(*kind, object, &CPEObject::ParseSetMask);
        return readObject(key, object, depth + 1);
    }

    template <class Base>
    bool readContent(const ContentKind<Base>& kind, CPEObject& object, void (CPEObject::*attach)(Ref<Base>)) {
        if (!m_parser.budget().spendNode()) return false;
        const Ref<Base> node = kind.make(m_project.GetPEContext());
        (object.*attach)(node);
        return KeyPass::readKeys(m_parser, [&](KeyPass& keys) { kind.keys(keys, *node); });
    }

    // A PL page that no ordinary page reaches is never linked, and ends with this reader.
    bool linkPLPages() {
        // No result fails the load; otherwise each PL page has an entry with the index of the
        // claim that gets it, or nothing.
        const auto owners = decidePLOwners(m_claims, m_plDepths);
        if (!owners) return false;
        for (size_t page = 0; page < m_plPages.size(); ++page)
            if (const auto claim = (*owners)[page]) m_claimants[*claim]->ParseSetPLPage(m_plPages[page]);
        return true;
    }

    CPrjParser& m_parser;
    CPEProject& m_project;

    std::vector<Ref<CPEPage>> m_plPages;
    std::vector<int32_t> m_plDepths;
    int32_t m_holder = kNoPLPage;  // the PL page that is being read
    std::vector<PLClaim> m_claims;
    std::vector<CPEObject*> m_claimants;
};

}  // namespace

// Null when the file cannot be opened or its tree is refused; the Ref then lets go of the
// half-read project. On success the caller takes over the reference.
CPEProject* loadProject(CPEContext* context, const char16_t* path) {
    const auto file = CZUIFile::open(path);
    if (!file) return nullptr;

    Ref<CPEProject> project = adopt(new CPEProject(context));
    project->InitFile(path);
    CPrjParser parser(*file, project->folder());
    readFontSection(file->section(SectionTag::Fonts), project->GetFontList());
    project->properties().setPropertyData(parser.propertiesBlob());
    if (!TreeReader(parser, *project).readProject()) return nullptr;

    project->ZUIParseEnd();
    return project.Detach();
}

}  // namespace ProjectEngine
