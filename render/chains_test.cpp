// Nothing dangles and nothing goes stale, whatever is called in whatever order, and whatever the files hold.

#include <random>

#include "platform/platform.h"
#include "render/test_scene.h"
#include "testing/compare.h"
#include "testing/fixture.h"
#include "testing/mutate.h"
#include "testing/photo_file.h"
#include "textengine/textengine.h"

namespace DozezUveraEngine {
namespace {

// The whole of a page, which addPage and the tests below make 96 by 72.
constexpr __tag_rect kSheet = {0, 0, 96, 72};

// A kind of object, for whoever holds only an IRenderObj.
struct Kind {
    IRenderObj* (*create)(IPAContext*);
    IRenderObj* (*copy)(IRenderObj*);  // null for another kind
    bool (*destroy)(IRenderObj*);
};

// Wraps one family of create, copy and destroy functions so that they work on IRenderObj. An
// object of another kind turns into null in the cast, and withItsKind relies on Copy then leaving
// made null and on Destroy then not answering kOk.
template <class Interface, auto Create, auto Copy, auto Destroy>
constexpr Kind kKind = {
    [](IPAContext* context) -> IRenderObj* {
        Interface* made = nullptr;
        return Create(context, &made), made;
    },
    [](IRenderObj* object) -> IRenderObj* {
        Interface* made = nullptr;
        return Copy(dynamic_cast<Interface*>(object), &made), made;
    },
    [](IRenderObj* object) { return Destroy(dynamic_cast<Interface*>(object)) == kOk; },
};
#define KIND(Name, Interface) kKind<Interface, PA_##Name##Create, PA_##Name##Copy, PA_##Name##Destroy>
constexpr Kind kPage = KIND(Page, IPage), kContainer = KIND(Container, IContainer);
// The file layer stands here twice, so below(4) picks it in half of the cases. withItsKind uses
// the indexes 0, 2 and 3, so a change of order here has to be followed there.
constexpr Kind kLayers[] = {KIND(FileLayer, IFileLayer), KIND(FileLayer, IFileLayer), KIND(TextLayer, ITextLayer),
                            KIND(TileImageLayer, ITileImageLayer)};
constexpr Kind kMasks[] = {KIND(OvalMask, IOvalMask), KIND(RectangleMask, IRectangleMask), KIND(FileMask, IFileMask),
                           KIND(TileImageMask, ITileImageMask)};

template <class Do>
auto withItsKind(Do action) {
    // Tries one kind after another until an action answers something other than null or false. A
    // new kind must be added to this list too, or its objects would be neither copied nor
    // destroyed.
    for (const Kind& kind :
         {kPage, kContainer, kLayers[0], kLayers[2], kLayers[3], kMasks[0], kMasks[1], kMasks[2], kMasks[3]})
        if (const auto done = action(kind)) return done;
    // No kind fitted: null for a copy, false for a destruction.
    return decltype(action(kPage)){};
}

// A random run of calls on one scene. The constructor builds pages and frames, call does one
// random thing, and expectPagesAsIfNew then compares each top page with a fresh copy of it. The
// choices come from the seed, so a failing run can be repeated. As an observer of its own objects
// it also calls back into the engine in the middle of a step.
class Chain final : IDataObserver {
public:
    // The picture of its own takes several steps to read.
    Chain(uint32_t seed, TextEngine::ITextRendererFactory& factory, const std::string& highPicture)
        : m_random(seed), m_highPicture(highPicture) {
        m_scene.context->SetITextRendererFactory(&factory);
        // Three pages share a cache for two, so the album soon has to make one release its pixels
        // while it is still in use.
        m_scene.context->SetPageCacheNum(2);
        for (int i = 0; i < 3; ++i) addPage();
        for (int i = 0; i < 7; ++i) addFrame();
    }
    // Objects go in random order, so parents may go before their children and the other way round.
    // The loop ends because destroy strikes the object from the list, and the scene outlives them
    // all since members are destroyed after this body.
    ~Chain() {
        while (!m_objects.empty()) destroy(any<IRenderObj>());
    }

    void call() {
        // Cases 8 to 11 fall to the default, so a third of the calls let the album do up to 24
        // steps. Without them few requests would get far enough to be disturbed halfway.
        switch (below(12)) {
            case 0:
                return addFrame();
            case 1:
                // Seven times in eight an object is destroyed; otherwise a page is added, so pages
                // do not run out for long.
                return below(8) ? destroy(any<IRenderObj>()) : addPage();
            case 2:
                // With no object to copy, null passes through all three calls.
                return attach(keep(copyOf(any<IRenderObj>())));
            case 3:
            case 4:
                return change();
            case 5:
                return ask(any<IRenderObj>());
            case 6:
                return ask(any<IPage>());
            case 7:
                return stepOne();
            case 8:
                return look();
            default:
                for (int steps = below(25); steps > 0; --steps) EXPECT_EQ(m_scene.album->DoStep(), kOk);
        }
    }

    void expectPagesAsIfNew() {
        // From here on the callbacks must leave the scene alone, or the two pictures would be
        // drawn from different settings.
        m_meddles = false;
        // Walks a copy of the list, because builtAnew adds its objects to m_objects and could move
        // the elements under the loop. Pages with a parent are skipped here.
        for (IRenderObj* object : std::vector(m_objects))
            if (object->GetType() == kPageObject && !object->GetParent()) {
                // The new page has no past, so any difference is something the run left behind in
                // the old one, such as pixels that should have been drawn again.
                const Picture expected = draw(builtAnew(object), kSheet);
                ASSERT_EQ(expected.width, kSheet.right);
                ASSERT_TRUE(areEqual({expected}, {draw(object, kSheet)}));
            }
    }

private:
    // From 0 to count - 1; count must be above 0, which any ensures by asking only when it has
    // found something.
    int below(int count) { return int(m_random() % count); }

    // Null when there is none.
    template <class Interface>
    Interface* any() {
        // Picks evenly among the objects that have this interface.
        std::vector<Interface*> all;
        for (IRenderObj* object : m_objects)
            if (auto* const fitting = dynamic_cast<Interface*>(object)) all.push_back(fitting);
        return all.empty() ? nullptr : all[below(int(all.size()))];
    }

    // Everything the run creates goes through here, so that it can be picked later, is observed
    // and is destroyed at the end.
    IRenderObj* keep(IRenderObj* object) {
        if (!object) return nullptr;
        m_objects.push_back(object);
        object->AddObserver(this);
        return object;
    }
    static IRenderObj* copyOf(IRenderObj* object) {
        return withItsKind([&](const Kind& kind) { return kind.copy(object); });
    }
    void destroy(IRenderObj* object) {
        // Struck off first, so that a callback during the destruction cannot pick the object. Only
        // this one is struck off, so the run counts on a parent leaving its children alive.
        std::erase(m_objects, object);
        withItsKind([&](const Kind& kind) { return kind.destroy(object); });
    }

    // Rebuilds an object with all that hangs on it: layer, mask, inner page and child containers
    // are copied one by one and attached to the new parent. It calls itself for inner pages and
    // children, and the copies stay in m_objects until the end.
    IRenderObj* builtAnew(IRenderObj* object) {
        IRenderObj* const copy = keep(copyOf(object));
        auto* const page = dynamic_cast<IPage*>(copy);
        auto* const frame = dynamic_cast<IContainer*>(copy);
        if (auto* const old = dynamic_cast<IContainer*>(object)) {
            frame->SetLayer(dynamic_cast<ILayer*>(keep(copyOf(old->GetLayer()))));
            // A frame without a mask gives null here, which passes through copyOf and keep.
            frame->SetMask(dynamic_cast<IMask*>(keep(copyOf(old->GetMask()))));
            if (old->GetPage()) frame->SetPage(dynamic_cast<IPage*>(builtAnew(old->GetPage())));
        }
        for (IRenderObj* child = object->GetFirstChild(); child; child = child->GetNextSibling()) {
            auto* const inner = dynamic_cast<IContainer*>(builtAnew(child));
            // INT32_MAX puts each child last, so the stacking order is kept.
            // Composer::addContainer would also call SetLimitWithinParent(false), which could
            // overwrite a setting the copy has just taken over.
            page ? page->InsertContainer(inner, INT32_MAX) : frame->InsertContainer(inner, INT32_MAX);
        }
        return copy;
    }

    void addPage() {
        auto* const page = dynamic_cast<IPage*>(keep(kPage.create(m_scene.context)));
        // The point 48, 36 is the middle of the sheet.
        Scene::placed(page, {48, 36, 1, 1})->SetSize(96, 72);
        page->SetPadding(true, m_random());
        m_scene.album->InsertPage(below(3), page);
    }

    void addFrame() {
        auto* const frame = dynamic_cast<IContainer*>(keep(kContainer.create(m_scene.context)));
        Scene::placed(frame, {0, 0, 1, 1});
        frame->SetLayer(dynamic_cast<ILayer*>(fill(keep(kLayers[below(4)].create(m_scene.context)))));
        // Two frames in three get a mask.
        if (below(3)) frame->SetMask(dynamic_cast<IMask*>(fill(keep(kMasks[below(4)].create(m_scene.context)))));
        attach(frame);
    }

    IRenderObj* fill(IRenderObj* leaf) {
        setSource(leaf);
        move(leaf);
        return leaf;
    }

    void setSource(IRenderObj* object) {
        constexpr const char* kFiles[] = {"420_100x100.jpg", "420_progressive.jpg", "gray.jpg", "png_rgba8.png",
                                          "cmyk_header.jpg"};
        // 0 to 4 pick a fixture, 5 and 6 the high picture, so about two in seven need several
        // steps to read.
        const int file = below(7);
        const std::string path = file < 5 ? fixturePath(kFiles[file]) : m_highPicture;
        // Each cast below gives null for other kinds, so a page or a container passes through this
        // method unchanged.
        const auto setTiles = [&](auto* tiles) {
            if (!tiles) return;
            tiles->SetFilePath(path.c_str());
            tiles->SetFrameSize(40 + below(200), 90);
            tiles->SetTileStyle(TileStyle(1 + below(3)));
        };
        setTiles(dynamic_cast<ITileImageLayer*>(object));
        setTiles(dynamic_cast<ITileImageMask*>(object));
        if (auto* const photo = dynamic_cast<IFileLayer*>(object))
            below(3) ? photo->SetFilePath(path.c_str())
                     : photo->SetStream(MStreamOpenFromFileS(path.c_str(), kOpenToRead), true);
        // One time in three the mask keeps the path it had, and a new one then has none.
        if (auto* const mask = dynamic_cast<IFileMask*>(object); mask && below(3)) mask->SetFilePath(path.c_str());
        // The second text holds nothing but a line break, so there is a text but no glyph to draw.
        if (auto* const text = dynamic_cast<ITextLayer*>(object)) text->SetText(below(4) ? "May" : "\r\n");
        if (auto* const mask = dynamic_cast<IRectangleMask*>(object)) mask->SetCornerRadius(below(9), 5);
    }

    void move(IRenderObj* object) {
        // The fractions put edges between pixels, and at least half of the angles are 0, so
        // upright and turned objects both occur.
        const double x = below(60) - 30.3, y = below(40) - 20.6, degrees = below(2) * below(360);
        const double width = 10 + below(70), height = 10 + below(50);
        if (object->GetType() == kPageObject)
            Scene::placed(object, {48 + x / 4, 36 + y / 4, 1, 1, degrees});
        else if (object->GetType() == kContainerObject)
            Scene::placed(object, {x / 2, y / 2, 1, 1, degrees});
        else
            Scene::placed(object, {x, y, width, height, degrees});
    }

    void attach(IRenderObj* object) {
        // The parents are picked at random, so a container may be given to itself or to one of its
        // own descendants. The answers are not checked; the engine has to cope with a loop as well
        // as with a layer that already belongs elsewhere.
        IContainer* const frame = any<IContainer>();
        IPage* const page = any<IPage>();
        if (!object || !frame || !page) return;
        if (auto* const layer = dynamic_cast<ILayer*>(object)) frame->SetLayer(layer);
        if (auto* const mask = dynamic_cast<IMask*>(object)) frame->SetMask(mask);
        if (auto* const inner = dynamic_cast<IPage*>(object); inner && !below(3)) frame->SetPage(inner);
        if (auto* const child = dynamic_cast<IContainer*>(object)) {
            // Serves as a coin here: 0 inserts the child at the front, 1 and 2 add it at the end.
            const int index = below(3);
            if (below(3))
                index ? page->AddContainer(child) : page->InsertContainer(child, 0);
            else
                index ? frame->AddContainer(child) : frame->InsertContainer(child, 0);
        }
    }

    // All that an observer may do too.
    void change() {
        IRenderObj* const object = any<IRenderObj>();
        IContainer* const frame = any<IContainer>();
        IPage* const page = any<IPage>();
        // When there is a frame the list is not empty, so object cannot be null after this line.
        if (!frame || !page) return;
        const ShadowType type = ShadowType(below(2));
        // From -3 to 5, which gives the shadows negative offsets as well.
        const int offset = below(9) - 3;
        switch (below(14)) {
            case 0:
                object->SetVisible(below(3));
                break;
            case 1:
                object->SetOpacity(100 + below(156));
                break;
            case 2:
                frame->SetPadding(offset > 0, m_random());
                break;
            case 3:
            case 4:
                Scene::castShadow(frame, type, {uint32_t(below(8)), 0, offset, 2, 200});
                break;
            case 5:
                page->RemoveContainer(frame);
                break;
            case 6:
                // The division rounds towards zero, so the child moves by -1 to 2 places.
                page->ChangeChildZOrder(frame, offset / 2);
                break;
            case 7:
                offset > 0 ? m_scene.album->AddPage(page) : m_scene.album->RemovePage(page);
                break;
            case 8:
                object->CancelRequest();
                break;
            case 9:
                setSource(object);
                break;
            case 10:
            case 11:
                attach(object);
                break;
            default:
                move(object);
        }
    }

    void ask(IRenderObj* object) {
        if (!object) return;
        // The left edge is at most 39 and the right at least 45, the top at most 29 and the bottom
        // at least 35, so the part is never empty. It may reach past the sheet, up to 104 and 74.
        const __tag_rect part = {below(40), below(30), 45 + below(60), 35 + below(40)};
        const DataRequestMode mode = DataRequestMode(1 + below(3));
        // Indexed by the object's type, so the order must follow the enumeration, and a further
        // type would need an entry.
        const uint32_t colors[] = {kColorRgb24, kColorRgb24, kMaskColor, kColorRgba32};
        object->Request(below(2) ? &kSheet : &part, mode, colors[object->GetType()]);
    }

    // Steps an object directly and not through the album, so its turn can come while the album is
    // halfway through the same object.
    void stepOne() {
        if (IRenderObj* const object = any<IRenderObj>())
            for (int steps = below(6); steps > 0; --steps) object->PrepareDoStep();
    }

    // Reads whatever is there, whether or not a request came first. The results do not matter,
    // only that nothing stale is touched.
    void look() {
        if (IPage* const page = any<IPage>()) read(page, kSheet, 3, DQ_FAST);
        IContainer* const frame = any<IContainer>();
        if (!frame) return;
        const ShadowType type = ShadowType(below(2));
        __tag_rect box;
        frame->GetShadowBoundingBox(type, &box);
        // The buffer has just the size the frame named, so the mask must keep to the same box.
        Picture shadow(box.right - box.left, box.bottom - box.top, 1);
        MBITMAP bitmap = viewOf(shadow);
        frame->GetShadowMask(type, &bitmap);
    }

    void OnDataReady(IDataProvider* provider) override {
        // Runs inside the engine's step. In four of twelve cases it makes a new request, changes
        // the scene or stops observing, so the code that reported must not trust what it knew
        // before. It does not call destroy.
        if (!m_meddles) return;
        switch (below(12)) {
            case 0:
                return ask(dynamic_cast<IRenderObj*>(provider));
            case 1:
                return ask(any<IPage>());
            case 2:
                return change();
            case 3:
                provider->RemoveObserver(this);
        }
    }
    void OnDataUpdated(IDataProvider*, const __tag_rect*) override {}

    std::minstd_rand m_random;
    const std::string m_highPicture;
    Scene m_scene;
    std::vector<IRenderObj*> m_objects;
    bool m_meddles = true;
};

// ZEL_CHAINS sets their number.
TEST(Chains, LeaveEachPageAsANewOneWithItsSettings) {
    const TestFolder folder;
    writePhoto(folder / "high.png", noisePicture(64, 300, 1, 4));
    // Declared before the chains, so it outlives the scenes that are given its address.
    TextEngine::TextRendererFactory factory(nullptr);
    const char* const wanted = std::getenv("ZEL_CHAINS");
    // By default 150 seeds with 120 calls each, 18000 calls in all. The loop stops after the first
    // seed that fails, and a value that is not a number reads as 0 and runs none.
    for (int seed = 1; seed <= (wanted ? std::atoi(wanted) : 150) && !HasFailure(); ++seed) {
        SCOPED_TRACE(seed);
        Chain chain(seed, factory, folder / "high.png");
        for (int i = 0; i < 120; ++i) chain.call();
        chain.expectPagesAsIfNew();
    }
}

// True for a page, and for the code that says why it is not whole.
bool endsWell(IPage* page, DataRequestMode mode) {
    Picture picture(kSheet.right, kSheet.bottom);
    MBITMAP bitmap = viewOf(picture);
    if (page->Request(&kSheet, mode, kColorRgb24) != kOk || stepToEnd(page) != kFinished) return false;
    // Both modes used here have to end in high quality, so fast data alone does not pass.
    const Result result = page->Get(&kSheet, &bitmap, DQ_HIGH);
    return result == kOk || result == kNoMemory;
}

TEST(BadInput, DamagedFilesEndInAPage) {
    const std::vector<std::vector<uint8_t>> samples = {readFixture("420.jpg"), readFixture("420_progressive.jpg"),
                                                       readFixture("png_rgba8.png"),
                                                       readFixture("png_palette4_interlaced.png")};
    int count = 0;
    forEachMutation(samples, 400, [&](std::vector<uint8_t>& bytes) {
        Scene scene;
        IPage* const page = scene.page(96, 72);
        IFileLayer* const photo = scene.photo("", {48, 36, 50, 40, 7});
        // The stream reads from the mutated bytes, which live longer than the scene because the
        // scene is local to this call.
        photo->SetStream(MStreamOpenFromMemoryBlock(bytes.data(), uint32_t(bytes.size())), true);
        scene.frame(page, photo);
        // Every third mutation goes through fast data first. A photo that cannot be read must not
        // stop the page, which finishes without it.
        EXPECT_TRUE(endsWell(page, ++count % 3 ? DRM_HQ_ONLY : DRM_FAST_THEN_HQ));
    });
}

TEST(BadInput, WildNumbersEndInAPage) {
    TextEngine::TextRendererFactory factory(nullptr);
    // Not a number, infinite, beyond 32 bits (3e9 is more than 2147483647), nearly zero and zero:
    // values that break careless conversions and divisions.
    constexpr double kWild[] = {NAN, INFINITY, -1e30, 1e30, 3e9, -70000, 40000, 1e-30, 0};
    std::minstd_rand random(1);
    for (int i = 0; i < 400; ++i) {
        SCOPED_TRACE(i);
        Scene scene;
        scene.context->SetITextRendererFactory(&factory);
        const Place place = {48, 36, 50, 40, i % 3 * 15.0};
        const std::string path = fixturePath(random() % 2 ? "420_17x17.jpg" : "png_rgba8.png");
        // About one time in eight the tile width is the largest integer, so adding anything to it
        // would overflow.
        const __tag_size frameSize = {random() % 8 ? 70 : INT32_MAX, 50};
        ILayer* const layers[] = {scene.photo(path, place), scene.text("May", place),
                                  scene.tiles(path, place, frameSize)};
        IRectangleMask* const rounded = scene.rectangle(place);
        IMask* const masks[] = {nullptr, scene.oval(place), rounded, scene.fileMask(path, place),
                                scene.tiledMask(path, place, frameSize)};
        IPage* const page = scene.page(96, 72);
        ILayer* const layer = layers[random() % 3];
        IMask* const mask = masks[random() % 5];
        IContainer* const frame = scene.frame(page, layer, mask);
        const auto wild = [&] { return kWild[random() % std::size(kWild)]; };
        // Four rounds in five use plain shadows. The fifth takes the limits of each type, so that
        // offsets and sizes overflow unless they are checked.
        for (const ShadowType type : {kDropShadow, kInnerShadow})
            Scene::castShadow(
                frame, type,
                i % 5 ? _tagSHADOW_PARAM{5, 0, 3, 3, 255} : _tagSHADOW_PARAM{~0u, 0, INT32_MAX, INT32_MIN, ~0u});
        if (i % 7 == 0) rounded->SetCornerRadius(wild(), 5);
        if (i % 11 == 0 && mask) mask->SetBorder(wild());

        // Without a mask the layer stands in twice, so none of the four entries is null.
        IRenderObj* const objects[] = {page, frame, layer, mask ? static_cast<IRenderObj*>(mask) : layer};
        IRenderObj* const object = objects[random() % 4];
        _tagMATRIX m;
        object->GetMatrix(&m);
        double* const entries[] = {&m.m00, &m.m01, &m.tx, &m.m10, &m.m11, &m.ty};
        // Even rounds spoil one entry and odd rounds two, which may turn out to be the same one.
        for (int count = 1 + i % 2; count > 0; --count) {
            // Drawn in a statement of its own, so the order of the random draws is plain and a
            // round can be repeated.
            const double value = wild();
            *entries[random() % 6] = value;
        }
        object->SetMatrix(&m);
        EXPECT_TRUE(endsWell(page, DRM_FAST_THEN_HQ));
    }
}

}  // namespace
}  // namespace DozezUveraEngine
