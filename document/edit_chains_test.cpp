// Chains of random edits on two small books. Whatever was done, the twins stand as the nodes do, the saved book shows
// what the edited one shows, and handles may be released in any order.

#include <functional>
#include <random>

#include "document/content/layer.h"
#include "document/content/mask.h"
#include "document/handles/handles.h"
#include "document/node/object.h"
#include "document/node/page.h"
#include "document/test_book.h"

namespace ProjectEngine {
namespace {

constexpr int kPhotos = 4, kEditsInAChain = 30, kSide = 200;

// A fixed page and one with design sizes, each with PL pages two deep. The two books give one font id to different
// fonts.
std::string smallBook(const std::string& font) {
    // The number in pgid counts the plpg entries from 0. The fixed page shows PL page 0, which
    // shows 1; the sized page shows 2, which shows 3. Whoever adds or moves a plpg has to renumber
    // the frames.
    return R"(
@def two(a, b) hlyt{ litn{size{@xy(1000, 1000)} tran{$a}} litn{size{@xy(2000, 1000)} tran{$b}} } @end
@def photo(n) imgi{ file{@p("photo$n.png")} phtp{#2} uimg{#1} } @end
@def words(extra) txti{ text{@t("Our summer")} font{@f()" +
           font + R"()} bdtx{#1} $extra } @end
@def at(x, y) @m(1/1000, 1/1000, $x/1000, $y/1000) @end
@def cell(n, x, y) objt{ tran{@at($x, $y)} subs{ @photo($n) rctm{ tran{@m(400, 300, 0, 0)} } } } @end
@def wide(n, x, y)
  objt{ @two(@at($x, $y), @at($y, $x)) subs{ @photo($n) ovlm{ @two(@m(400, 300, 0, 0), @m(700, 350, 0, 0)) } } }
@end
@def fixed() sclm{#0} size{@xy(1000, 1000)} @end
@def sized() sclm{#1} hlyt{ lipg{size{@xy(1000, 1000)}} lipg{size{@xy(2000, 1000)}} } @end
@def frame(page) pobj{ tran{@m(1/1300, 1/1300, 1/10, 0)} pgid{@i($page)} osiz{@xy(1000, 1000)} } @end
@def frames(page)
  pobj{ @two(@m(1/1300, 1/1300, 0, 1/10), @m(1/1200, 1/1200, 1/10, 0)) pgid{@i($page)}
        hlpl{ lnpl{size{@xy(1000, 1000)} osiz{@xy(1000, 1000)}} lnpl{size{@xy(2000, 1000)} osiz{@xy(1800, 1000)}} } }
@end
proj{ vrsn{#1} subs{
  page{ @fixed() subs{
    @cell(0, -250, -250) @frame(0)
    objt{ tran{@at(300, -300)} subs{ tili{ file{@p("photo0.png")} phtp{#2} osiz{@xy(300, 200)} } } }
    objt{ tran{@m(1/1000, 1/1000, 0, 1/4, 20)} subs{
      objt{ tran{@m(1, 1, -150, 0)} subs{ @photo(1) rctm{ tran{@m(400, 200, 0, 0)} } } }
      objt{ tran{@m(1, 1, 150, 0)} plch{#1} subs{ @words(wrpw{@i(700)} limh{@i(300)}) } } } } } }
  page{ @sized() subs{
    @wide(2, -200, 100) @frames(2) @wide(3, 0, -200)
    objt{ @two(@at(0, 300), @at(100, 200)) subs{ @words(hlyt{
      litx{size{@xy(1000, 1000)} wrpw{@i(800)} limh{@i(300)}}
      litx{size{@xy(2000, 1000)} wrpw{@i(1600)} limh{@i(400)} hght{@i(200)}} }) } } } }
  plpg{ @fixed() subs{ @cell(2, 200, -200) @frame(1) } }
  plpg{ @fixed() subs{ @cell(3, -100, 0) @cell(1, 100, 100) } }
  plpg{ @sized() subs{ @wide(0, 200, -200) @frames(3) } }
  plpg{ @sized() subs{ @wide(1, -100, 0) @wide(2, 100, 200) } }
} }
)";
}

template <class Pointer>
using Held = CKVAutoPtr<Pointer>;

// Applies one random edit after the other to two books. Every choice comes from m_random, so a
// seed stands for one chain. Each round surveys both books afresh, runs one edit on what it found,
// and then keeps or lets go of a handle; the kept ones are used again later, when their
// surroundings may have ended.
class Editor {
public:
    // The book is held by reference and has to outlive the editor.
    Editor(const TestBook& book, uint32_t seed) : m_book(book), m_random(seed) {}

    // Both must be loaded before the first edit, because survey() uses them without a test.
    Held<IProject> projects[2];
    // The names of the edits so far, for the message of a failure. An edit that found nothing to
    // work on is named as well.
    std::string story;

    void editOnce() {
        static constexpr std::pair<const char*, void (Editor::*)()> kEdits[] = {
            {"insert", &Editor::insert},     {"remove", &Editor::remove},
            {"attach", &Editor::attach},     {"detach", &Editor::detach},
            {"order", &Editor::order},       {"hide", &Editor::hide},
            {"copy", &Editor::copy},         {"photo", &Editor::photo},
            {"layer", &Editor::layer},       {"mask", &Editor::mask},
            {"gesture", &Editor::gesture},   {"text", &Editor::text},
            {"font", &Editor::font},         {"paper", &Editor::paper},
            {"plPage", &Editor::plPage},     {"frame", &Editor::frame},
            {"looks", &Editor::looks},       {"select", &Editor::select},
            {"movePage", &Editor::movePage}, {"show", &Editor::show},
            {"copyBook", &Editor::copyBook}, {"designSize", &Editor::designSize},
            {"mode", &Editor::mode},         {"turnPhoto", &Editor::turnPhoto},
            {"shape", &Editor::shape},       {"tiles", &Editor::tiles}};
        // The last edit may have moved or ended what the lists hold, so they are built anew each
        // time.
        survey();
        const auto& [name, edit] = kEdits[below(std::size(kEdits))];
        story += std::string(" ") + name;
        // Many edits pick from m_objects, and a pick from an empty list would divide by zero in
        // below().
        if (!m_objects.empty()) (this->*edit)();
        keepOrReleaseHandles();
    }

    // Each handle is used once more, whatever has ended before it.
    void releaseAllInRandomOrder() {
        // The projects join the other handles, so a project may end before or after its own pages
        // and objects.
        for (auto& project : projects) m_kept.push_back([held = std::move(project)] { held->GetPageCount(); });
        for (const auto& object : m_loose) keep(object);
        for (const auto& page : m_loosePages) keep(page);
        // From here on the handles in m_kept are the editor's last ones, so releasing one can
        // really end a node.
        m_loose = m_objects = {};
        m_loosePages = m_pages = {};
        while (!m_kept.empty()) releaseOne();
    }

private:
    // From 0 to count - 1; count must not be 0. A plain remainder, unlike the standard
    // distributions, gives the same numbers with every library.
    int32_t below(size_t count) { return static_cast<int32_t>(m_random() % count); }
    // Both ends are included: between(-1, 1) gives -1, 0 or 1.
    int32_t between(int32_t low, int32_t high) { return low + below(high - low + 1); }
    bool oneIn(size_t count) { return below(count) == 0; }
    template <class Item>
    Item any(const std::vector<Item>& items) {
        return items[below(items.size())];
    }
    // The numbers run from 0 to 4 while runChain() writes the photos 0 to 3, so one name in five
    // has no file.
    std::u16string anyPhoto() { return m_book.path("photo" + std::to_string(below(kPhotos + 1)) + ".png"); }

    // Lists what stands in the two books, parents before their children. PL pages go into m_pages
    // too, so the edits reach them like the listed pages.
    void survey() {
        m_objects.clear();
        m_pages.clear();
        for (const auto& project : projects)
            for (int32_t i = 0; i < project->GetPageCount(); ++i)
                surveyBelow(m_pages.emplace_back(pageOf(project, i)).get());
    }
    void surveyBelow(IElement* parent) {
        for (int32_t i = 0; i < parent->GetObjectCount(); ++i) {
            // A copy of the handle, not a reference to the element: the calls below add to the
            // same vector and may move its elements.
            const auto object = m_objects.emplace_back(objectAt(parent, {i}));
            if (const auto page = adopt(object->RetainPLPage())) surveyBelow(m_pages.emplace_back(page).get());
            surveyBelow(object);
        }
    }

    // Null when there is none.
    Held<IObject> anyObjectThat(const std::function<bool(IObject&)>& fits) {
        std::vector<Held<IObject>> fitting;
        std::ranges::copy_if(m_objects, std::back_inserter(fitting), [&](const auto& object) { return fits(*object); });
        return fitting.empty() ? Held<IObject>() : any(fitting);
    }
    Held<ILayer> anyLayer(PEType type) {
        const auto object = anyObjectThat([type](IObject& o) {
            const auto layer = adopt(o.RetainLayer());
            return layer && layer->GetType() == type;
        });
        return adopt(object ? object->RetainLayer() : nullptr);
    }
    Held<IText> anyText() {
        const auto layer = anyLayer(kTypeTextLayer);
        return adopt(layer ? layer->RetainIText() : nullptr);
    }
    Held<IObject> anyPLObject() { return anyObjectThat(&IObject::BePLObject); }
    // An object in one case of three, otherwise a page. The bare pointer is good until the next
    // survey, since the lists hold a reference.
    IElement* anyParent() { return oneIn(3) ? static_cast<IElement*>(any(m_objects)) : any(m_pages); }
    // Also one that stands somewhere, perhaps above its new parent.
    Held<IObject> anyNewcomer() { return m_loose.empty() || oneIn(3) ? any(m_objects) : any(m_loose); }
    // Only from the projects' own lists, without the PL pages. movePage() and plPage() leave a
    // project its last page, so the count is not 0 here.
    Held<IPage> anyListedPage() {
        const auto& project = projects[below(2)];
        return pageOf(project, below(project->GetPageCount()));
    }

    // A page counts in page heights and a group in pixels: what goes from one to the other is a speck or a wall.
    void bringIntoView(const Held<IObject>& object) {
        tagTransInfo onPaper, own;
        if (!object->GetRTTransInfo(&onPaper, false) || (onPaper.rx > 0.05 && onPaper.rx < 20)) return;
        transformOf(object)->GetInfo(&own);
        // Divides the present scale out, so that the object ends at about 1 on paper. An object
        // with 0.001 that comes from a page into a group of 0.001 may have 0.001 on paper; its own
        // scale becomes 0.001 / 0.001 = 1.
        own.rx = own.ry = own.rx / onPaper.rx;
        // The offset is counted in the new scale: up to 200 for a scale of 1, up to 0.2 for 0.001.
        // Both directions get the same value.
        own.dx = own.dy = own.rx * between(-200, 200);
        transformOf(object)->SetInfo(&own);
    }

    // --- The edits

    void insert() {
        IElement* parent = anyParent();
        const int32_t index = between(-1, parent->GetObjectCount());
        // A refusal is no failure here: the newcomer may be the parent itself or stand above it.
        // Then nothing is brought into view.
        if (const auto object = anyNewcomer(); parent->InsertObject(index, object)) bringIntoView(object);
    }
    void remove() {
        IElement* parent = anyParent();
        // The index may lie past the last child, which gives null. One removed object in three is
        // dropped at once, and ends unless another handle holds it.
        if (auto gone = adopt(parent->RemoveObjectRetain(between(0, 2))); gone && !oneIn(3)) m_loose.push_back(gone);
    }
    void attach() {
        const auto group = any(m_objects);
        // The group and the newcomer may be the same object, so this too may be refused.
        if (const auto object = anyNewcomer(); group->Attach(object)) bringIntoView(object);
    }
    void detach() {
        const auto child = anyObjectThat([](IObject& o) { return adopt(o.RetainParentObj()).get() != nullptr; });
        if (!child) return;
        // Asked for before Detach(), because a detached child no longer stands on a page that it
        // could name.
        const auto page = adopt(child->RetainFirstPage());
        EXPECT_TRUE(adopt(child->RetainParentObj())->Detach(child));
        EXPECT_TRUE(page->InsertObject(-1, child));
    }
    void order() {
        constexpr std::array kMoves{&IObject::BringToFront, &IObject::SendToBack, &IObject::BringForward,
                                    &IObject::SendBackward};
        // Drawn before the call: C++ leaves the order in which arguments are evaluated open, and
        // one seed could then give different moves.
        const int32_t from = below(3), to = below(3);
        anyParent()->ChangeSubObjectZOrder(from, to);
        const auto object = any(m_objects);
        (object->*kMoves[below(kMoves.size())])();
    }
    void hide() {
        const auto hidden = anyObjectThat([](IObject& o) { return !o.IsVisible(); });
        // Where something is hidden, half of these edits show it again; otherwise the books would
        // only grow emptier along the chain.
        hidden&& oneIn(2) ? hidden->Show(true) : any(m_objects)->Show(false);
    }
    void copy() {
        // The copy is inserted and also stays in m_loose, so a later edit can pick it as a
        // newcomer although it already stands somewhere.
        const auto copy = m_loose.emplace_back(adopt(any(m_objects)->Copy()));
        EXPECT_TRUE(any(m_pages)->InsertObject(0, copy));
    }
    void photo() {
        const auto layer = anyLayer(kTypeImageLayer);
        if (!layer) return;
        // The string of anyPhoto() is a temporary that lives to the end of this statement, long
        // enough for the call.
        layer->SetFSRef(oneIn(6) ? nullptr : anyPhoto().c_str());
        if (oneIn(3)) layer->FitIn();
    }
    void layer() {
        const auto source = anyLayer(oneIn(2) ? kTypeImageLayer : kTypeTextLayer);
        // A bare pointer on purpose: SetLayer() takes over the caller's reference, and a smart
        // pointer would release it a second time. A new photo comes in where no source was found,
        // and in one case of three besides.
        ILayer* layer =
            source && !oneIn(3) ? source->Copy() : PE_CreateImageLayer(m_book.context, kMediumFile, anyPhoto().c_str());
        EXPECT_TRUE(any(m_objects)->SetLayer(layer));
    }
    void mask() {
        const auto mask = adopt(any(m_objects)->RetainMask());
        if (!mask) return;
        // The factor 1.0 makes a double, since braces refuse to turn an int32_t variable into one.
        // With these two flags valid, the call is about the scale alone.
        tagTransInfo size{.valid = tagTransInfo::kRx | tagTransInfo::kRy,
                          .rx = 1.0 * between(200, 700),
                          .ry = 1.0 * between(200, 700)};
        // Either this mask gets a new size, or a copy goes to an object that may be another one.
        // SetMask() takes over the reference of the copy.
        oneIn(2) ? transformOf(mask)->SetInfo(&size) : any(m_objects)->SetMask(mask->Copy());
    }
    void gesture() {
        const auto photo = anyLayer(kTypeImageLayer);
        const auto transform = photo && oneIn(2) ? transformOf(photo) : transformOf(any(m_objects));
        const tagPOINT offset{between(-30, 30), between(-30, 30)};
        // The style is set first, so the steps after it run under it. The factor lies between 0.7
        // and 1.3, the angle between -90 and 90 in steps of 15.
        transform->SetOperateStyle(static_cast<PEOperateStyle>(below(5)));
        transform->MoveBy(&offset);
        if (oneIn(2)) transform->ZoomBy(between(70, 130) / 100.0);
        if (oneIn(2)) transform->Rotate(15 * between(-6, 6));
    }
    void text() {
        // One short line, one that wraps and one that leaves nothing to see.
        constexpr std::array kTexts{u"WWW MMM", u"A longer text that has to wrap", u" "};
        const auto text = anyText();
        if (!text) return;
        text->SetText(kTexts[below(kTexts.size())]);
        if (oneIn(2)) text->SetWrapWidth(between(400, 900));
    }
    void font() {
        // A face that neither book starts with, so an edited text differs from both.
        const tagPEFont font{.height = between(90, 220), .bold = oneIn(2), .align = below(3), .face = u"DejaVu Serif"};
        if (const auto text = anyText()) text->SetFont(&font);
    }
    void paper() {
        // Widths from 750 to 2250 in steps of 250, which include the 1000 and 2000 that the sized
        // pages were designed for.
        const int32_t width = 250 * between(3, 9);
        const __tag_rect part{between(0, 90), between(0, 90), width - between(0, 90), 1000 - between(0, 90)};
        // Half of the papers have a layout part, inset by up to 90 on each side; the others pass
        // an empty one.
        const tagPaperInfo_v2 paper{.width = width, .height = 1000, .layout = oneIn(2) ? part : __tag_rect{}};
        anyListedPage()->SetPaperInfo(&paper);
    }
    void designSize() {
        // The same steps as in paper(), so that a paper can meet a design size exactly as well as
        // fall between two.
        __tag_size size{250 * between(3, 9), 1000};
        const tagPDSParam sizes{.mode = oneIn(3) ? kScaleVertical : kScaleHorizontal, .count = 1, .sizes = &size};
        const auto page = any(m_pages);
        page->SetDesignSize(&size);
        // The size to be removed is a random one, so the page need not have it.
        oneIn(3) ? page->RemoveDesignSize(&sizes) : page->InsertDesignSize(&sizes);
    }
    void mode() { any(m_pages)->SetScalableMode(static_cast<ScalMode>(below(3))); }
    void turnPhoto() {
        const auto photo = anyLayer(kTypeImageLayer);
        if (!photo) return;
        // Not its limit: what that corrects for one size of the page, it corrects for the others when they come.
        const int32_t kind = below(3);
        if (kind == 0) photo->FlipHorizontal();
        if (kind == 1) photo->FlipVertical();
        if (kind == 2) photo->SetExifOrientation(oneIn(2));
    }
    void shape() {
        const auto object = any(m_objects);
        const auto mask = adopt(object->RetainMask());
        if (!mask || oneIn(4)) {
            const auto raster = PE_CreateImageMask(m_book.context, kMediumFile, anyPhoto().c_str());
            // The size is set while the mask still stands alone; SetMask() then takes over the
            // reference that PE_CreateImageMask() handed out.
            tagTransInfo size{.rx = 400, .ry = 300};
            transformOf(raster)->SetInfo(&size);
            EXPECT_TRUE(object->SetMask(raster));
            return;
        }
        mask->SetBorder(between(0, 40));
        mask->SetRoundRectDx(between(0, 90));
        mask->SetRoundRectDy(between(0, 90));
    }
    void tiles() {
        const auto layer = anyLayer(kTypeTileLayer);
        const __tag_size size{100 * between(1, 9), 100 * between(1, 9)};
        if (!layer) return;
        const int32_t kind = below(3);
        if (kind == 0) layer->SetFrameSize(&size);
        if (kind == 1) layer->SetLayerStyle(static_cast<PE_LAYER_STYLE>(between(1, 3)));
        // The copy may come to an object with a mask, whose frame then goes before the one that
        // the copy brings along.
        if (kind == 2) any(m_objects)->SetLayer(layer->Copy());
    }
    void plPage() {
        const auto object = anyPLObject();
        if (!object) return;
        const auto old = adopt(object->RetainPLPage());
        const int32_t kind = below(4);
        Held<IPage> page;
        // A copy stands in no project, so home is null below and there is nothing to take it out
        // of.
        if (kind == 0) page = adopt(any(m_pages)->Copy());
        if (kind == 1) page = any(m_pages);
        if (kind == 2 && !m_loosePages.empty()) page = any(m_loosePages);
        const auto home = adopt(page ? page->RetainProject() : nullptr);
        // The page would have to leave its project, which must keep one page for anyListedPage().
        if (home && home->GetPageCount() == 1) return;
        if (!object->SetPLPage(page)) return;
        // Only after the object has accepted the page: after a refusal it stays where it was.
        if (home) home->RemovePage(page);
        // The former PL page waits in m_loosePages, from where another PL object may get it.
        if (old) m_loosePages.push_back(old);
    }
    void frame() {
        const __tag_size size{100 * between(6, 18), 100 * between(6, 12)};
        if (const auto object = anyPLObject()) object->SetPLSize(&size);
    }
    void looks() {
        const auto object = any(m_objects);
        const tagShadowParam shadow{.feather = 5, .x = 40, .y = 40};
        object->SetOpacity(static_cast<uint8_t>(between(100, 255)));
        object->UsePadding(oneIn(2));
        // The mask keeps the lower 24 bits of the random number.
        object->SetPadding(m_random() & 0xFFFFFF);
        object->SetDropShadow(oneIn(2) ? &shadow : nullptr);
        if (oneIn(4)) object->SetObjectType(static_cast<PEObjectType>(below(3)));
    }
    void select() {
        const auto object = any(m_objects);
        // survey() came to the object through a page, so there is one to ask.
        const auto page = adopt(object->RetainPage());
        page->SetCurObject(object);
        EXPECT_EQ(adopt(page->RetainCurObject()), object);
    }
    void movePage() {
        const int32_t from = below(2);
        if (projects[from]->GetPageCount() == 1) return;
        const auto page = adopt(projects[from]->RemovePageRetain(below(projects[from]->GetPageCount())));
        // The text on the page brings a font id that the other book may use for another font. The
        // target has a page already, so even index 1 is not past its end.
        EXPECT_TRUE(projects[1 - from]->InsertPage(between(-1, 1), page));
    }
    void copyBook() {
        auto& project = projects[below(2)];
        // The old project may end here while m_objects and m_pages still hold its nodes.
        // keepOrReleaseHandles() runs right after this and may keep one of them.
        project = adopt(project->Copy());
    }
    // The twins then hold pixels that later edits must not leave standing.
    void show() { shown(anyListedPage(), kSide, kSide); }

    // --- Handles that outlive their places

    template <class Handle>
    void keep(Held<Handle> handle) {
        // The closure holds a reference of its own. The overload of use() is chosen here by the
        // type of the handle; null handles, as of an object without a mask, are left out.
        if (handle) m_kept.push_back([handle] { use(*handle); });
    }
    // One handle at most comes in after each edit and about every second time one goes, so a pile
    // is left at the end of the chain.
    void keepOrReleaseHandles() {
        if (!m_kept.empty() && oneIn(2)) releaseOne();
        if (m_objects.empty()) return;
        const auto object = any(m_objects);
        const int32_t kind = below(6);
        if (kind == 0) keep(object);
        if (kind == 1) keep(adopt(object->RetainLayer()));
        if (kind == 2) keep(adopt(object->RetainMask()));
        if (kind == 3) keep(transformOf(object));
        if (kind == 4) keep(any(m_pages));
        if (kind == 5) keep(anyText());
    }
    void releaseOne() {
        const auto kept = m_kept.begin() + below(m_kept.size());
        (*kept)();
        m_kept.erase(kept);
    }

    // Each of these looks upwards, where something may have ended.
    static void use(ITransform& transform) {
        const tagPOINT offset{1, 1};
        transform.CanZoomBy(1.1);
        // Moves only what says that it can't be moved, so that the question goes upwards but the
        // picture stays as it is.
        if (!transform.CanMove()) transform.MoveBy(&offset);
    }
    static void use(IText& text) {
        // Without a buffer this only counts the length.
        text.GetText(nullptr, 0);
        adopt(text.Copy());
    }
    static void use(IPage& page) {
        page.IsLocked();
        // Each answer is a reference of the caller's; adopt() gives it back at the end of the
        // statement.
        adopt(page.RetainProject());
        adopt(page.RetainPLObject());
        adopt(page.RetainCurObject());
        adopt(page.Copy());
    }
    // Serves objects, layers and masks; for the three types above, the plain overloads are
    // preferred to the template.
    template <class Handle>
    static void use(Handle& handle) {
        __tag_rect bounds;
        handle.GetDspBounds(&bounds);
        adopt(handle.RetainParentObj());
        adopt(handle.Copy());
        // Both handles live until the comparison is done, so equal pointers mean one transform and
        // not an address used twice.
        EXPECT_EQ(transformOf(&handle), transformOf(&handle));
    }

    const TestBook& m_book;
    std::mt19937 m_random;
    // m_objects and m_pages are renewed by each survey. m_loose and m_loosePages last for the
    // chain, and what they hold may have been inserted again.
    std::vector<Held<IObject>> m_objects, m_loose;
    std::vector<Held<IPage>> m_pages, m_loosePages;
    std::vector<std::function<void()>> m_kept;
};

template <class Node>
const PAE::IRenderObj* twinOf(Node* node) {
    return node ? node->renderTwin() : nullptr;
}

// Walks the children of the node and of its twin side by side: the same ones, in the same order
// and with none left over. Returns void because ASSERT_EQ leaves the function on a failure.
void expectTwinsInStep(CPEElement& element) {
    PAE::IRenderObj* twin = element.renderTwin()->GetFirstChild();
    for (const auto& child : element.children()) {
        // When the twins run out before the children, this stops the walk before null is asked for
        // its sibling.
        ASSERT_EQ(twin, twinOf(child.get()));
        twin = twin->GetNextSibling();
    }
    EXPECT_EQ(twin, nullptr);
    if (CPEObject* object = element.asObject()) {
        // twinOf() gives null for a missing part, so the twin must lack the layer, mask or page
        // that the object lacks.
        EXPECT_EQ(object->renderTwin()->GetLayer(), twinOf(object->GetImage()));
        EXPECT_EQ(object->renderTwin()->GetMask(), twinOf(object->GetMask()));
        EXPECT_EQ(object->renderTwin()->GetPage(), twinOf(object->GetPLPage()));
    }
}

void expectSavedAsShown(const TestBook& book, IProject* project) {
    ASSERT_TRUE(project->SaveAs(book.path("saved.zui").c_str()));
    // Read now, because Save() below writes to the same file.
    const std::string first = readFile(book.folder / "saved.zui");
    const auto saved = book.open("saved.zui");
    ASSERT_TRUE(saved);
    ASSERT_TRUE(saved->Save());
    const auto inTheClear = [](const std::string& file) {
        return showProject({reinterpret_cast<const uint8_t*>(file.data()), file.size()});
    };
    const std::string second = readFile(book.folder / "saved.zui");
    // The readable form comes first, so that a failure shows where the books differ. The bytes are
    // compared with EXPECT_TRUE, which doesn't print them.
    EXPECT_EQ(inTheClear(second), inTheClear(first));
    EXPECT_TRUE(second == first);

    ASSERT_EQ(saved->GetPageCount(), project->GetPageCount());
    for (int32_t i = 0; i < project->GetPageCount(); ++i) {
        const auto page = pageOf(project, i), savedPage = pageOf(saved, i);
        EXPECT_EQ(nodeOf(page)->renderTwin()->GetPageIndex(), i);
        nodeOf(page)->forEachElement(expectTwinsInStep);
        tagPaperInfo_v2 paper;
        page->GetPaperInfo(&paper);
        // Both pages get the same paper, so that a difference between the pictures comes from what
        // stands on them.
        savedPage->SetPaperInfo(&paper);
        EXPECT_TRUE(areClose({shown(page, kSide, kSide)}, {shown(savedPage, kSide, kSide)}, {.mean = 0.5}))
            << "page " << i;
    }
}

void runChain(uint32_t seed) {
    constexpr Rgb kColors[kPhotos] = {kRed, kGreen, kBlue, kYellow};
    TestBook book;
    // The photos are 30, 50, 70 and 90 wide and 60 high, from upright to broad, so that fitting
    // one into a cell cuts different sides.
    for (int i = 0; i < kPhotos; ++i)
        writePhoto(book.folder / ("photo" + std::to_string(i) + ".png"), plainPicture(30 + 20 * i, 60, kColors[i]));

    Editor editor(book, seed);
    editor.projects[0] = book.load(smallBook(R"("DejaVu Sans", 150, bold, center)"), "one.zui");
    editor.projects[1] = book.load(smallBook(R"("DejaVu Sans Mono", 110, right)"), "other.zui");
    ASSERT_TRUE(editor.projects[0] && editor.projects[1]);
    for (int i = 0; i < kEditsInAChain; ++i) editor.editOnce();

    // Set after the last edit, when the story is complete. Seed and story then stand beside each
    // failure from here on.
    SCOPED_TRACE("seed " + std::to_string(seed) + ":" + editor.story);
    for (const auto& project : editor.projects) expectSavedAsShown(book, project);
    // The book lets go of its context before the handles are used for the last time and released.
    book.context.release();
    editor.releaseAllInRandomOrder();
}

// For a long run, ask the test program to shuffle and repeat: each round then has seeds of its own.
TEST(EditChains, WhatIsShownIsWhatIsSaved) {
    constexpr uint32_t kChains = 40;
    const auto round =
        static_cast<uint32_t>(testing::GTEST_FLAG(shuffle) ? testing::UnitTest::GetInstance()->random_seed() : 0);
    // Without shuffling the seeds are 0 to 39; a round with the seed 7 takes 280 to 319, so rounds
    // don't overlap.
    for (uint32_t chain = 0; chain < kChains; ++chain) runChain(round * kChains + chain);
}

}  // namespace
}  // namespace ProjectEngine
