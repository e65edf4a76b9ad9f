/*
 * Tests the handles through their public interfaces, on a small book with one node of each kind.
 * The larger part is a table of values, each with a function that sets it and one that tells
 * whether it is set. One test sets each value in a fresh book, unlocked and locked, and then reads
 * the whole table; another saves, loads again and reads the value that was set. The remaining
 * tests cover handle identity and counts, who owns a layer, what the factory functions refuse,
 * observers and stepping.
 */
#include <functional>
#include <set>

#include "document/test_book.h"

namespace ProjectEngine {
namespace {

// Handles takes the children of the page by index, so their order matters: 0 is a photo with a
// mask, 1 a text, 2 tiles with a tile mask, 3 tiles without a mask, 4 the PL object that shows the
// second page. A new child belongs at the end, or the indexes in Handles and in the tests have to
// follow.
constexpr std::string_view kOneOfEach = R"(
proj{ subs{
  page{ size{@xy(1000, 1000)} subs{
    objt{ tran{@m(1/1000, 1/1000, 0, 0)} subs{ imgi{ file{@p("a.png")} } rctm{ tran{@m(400, 300, 0, 0)} } } }
    objt{ subs{ txti{ text{@t("Hello")} font{@f("DejaVu Sans", 96)} } } }
    objt{ subs{ tili{} tilm{} } }
    objt{ subs{ tili{} } }
    pobj{ pgid{#0} osiz{@xy(500, 500)} } } }
  plpg{ size{@xy(500, 500)} }
} }
)";

// One handle of each kind on a loaded book. The members are initialised in the order of their
// declaration, and each starts from an earlier one: page from project, object from page, photo and
// mask from object, the placements last. Moving a line up past the one it reads from would use a
// handle that is not there yet.
struct Handles {
    explicit Handles(const TestBook& book) : Handles(book, book.load(kOneOfEach)) {}
    Handles(const TestBook& book, CKVAutoPtr<IProject> opened) : project(std::move(opened)), context(book.context) {}

    CKVAutoPtr<IProject> project;
    CKVAutoPtr<IPEContext> context;
    CKVAutoPtr<IPage> page = pageOf(project);
    CKVAutoPtr<IObject> object = objectAt(page, {0}), pl = objectAt(page, {4});
    CKVAutoPtr<ILayer> photo = adopt(object->RetainLayer()), tiles = adopt(objectAt(page, {3})->RetainLayer());
    CKVAutoPtr<IMask> mask = adopt(object->RetainMask()), tileMask = adopt(objectAt(page, {2})->RetainMask());
    // The inner adopt holds the layer's handle only while the text handle is fetched, and gives
    // its reference back afterwards. Without it that reference would never be released, and the
    // counts would be off.
    CKVAutoPtr<IText> text = adopt(adopt(objectAt(page, {1})->RetainLayer())->RetainIText());
    CKVAutoPtr<ITransform> place = transformOf(object), photoPlace = transformOf(photo), maskPlace = transformOf(mask);
};

// What a locked project does with a change: kRefused keeps the old value, kAllowed takes the new
// one.
enum UnderLock { kRefused, kAllowed };

// One value: how it is set to something new, and whether it is that now.
struct Value {
    std::string name;
    std::function<void(Handles&)> set;
    // Must be false in a freshly loaded book, since the first test expects that of each entry that
    // was not set. A new entry therefore needs a value that differs from the default and from what
    // the book's text gives.
    std::function<bool(Handles&)> isSet;
    UnderLock underLock = kRefused;
};

template <class Holder, class Setter, class Getter, class Type>
Value plain(std::string name, Holder holder, Setter set, Getter get, Type value, UnderLock underLock = kRefused) {
    // The holder is a pointer to a member of Handles, so the entry works on whichever book is
    // passed in later. The captures are copies, because the functions outlive this call. The
    // setter's answer is dropped: a refusal shows only in what is read back.
    return {name, [=](Handles& h) { ((h.*holder).get()->*set)(value); },
            [=](Handles& h) { return ((h.*holder).get()->*get)() == value; }, underLock};
}

// Set and read through a pointer. One field tells.
template <class Holder, class Setter, class Getter, class Record, class Field>
Value record(std::string name, Holder holder, Setter set, Getter get, Record value, Field field,
             UnderLock underLock = kRefused) {
    return {name,
            [=](Handles& h) {
                // A captured value is const inside the lambda, while some setters, such as
                // ITransform::SetInfo, take a record they may write to. The copy also keeps the
                // expected value as it was.
                Record given = value;
                ((h.*holder).get()->*set)(&given);
            },
            [=](Handles& h) {
                Record read{};
                // The getter has to succeed as well. Only the chosen field is compared, so the
                // node may adjust the rest of the record.
                return ((h.*holder).get()->*get)(&read) && read.*field == value.*field;
            },
            underLock};
}

template <class Read>
std::u16string textOf(Read read) {
    // Zeroed, so a getter that writes nothing yields an empty text. Texts in the table must stay
    // below 64 units, including the closing zero.
    char16_t buffer[64] = {};
    read(buffer, 64);
    return buffer;
}

template <class Holder, class Setter, class Getter>
Value words(std::string name, Holder holder, Setter set, Getter get, const char16_t* value, UnderLock underLock) {
    // bind_front ties the getter to its handle, which leaves the buffer and its size as the two
    // arguments that textOf supplies.
    return {name, [=](Handles& h) { ((h.*holder).get()->*set)(value); },
            [=](Handles& h) { return textOf(std::bind_front(get, (h.*holder).get())) == value; }, underLock};
}

template <class Holder>
Value userData(std::string name, Holder holder) {
    return {name + " user data",
            [=](Handles& h) {
                // A local array that is gone once the setter has returned, so reading the bytes
                // back later also shows that they were copied.
                char bytes[] = "abcde";
                const tagPEUserData data{.length = 5, .data = bytes};
                (h.*holder)->SetUserData(&data);
            },
            [=](Handles& h) {
                // Five bytes were stored. Without a record the answer is the stored length, 5;
                // with room for 4 it is the number copied, 4. The fifth byte here stays zero and
                // ends the text "abcd" for the comparison.
                char bytes[5] = {};
                tagPEUserData data{.length = 4, .data = bytes};
                return (h.*holder)->GetUserData(nullptr) == 5 && (h.*holder)->GetUserData(&data) == 4 &&
                       bytes == std::string("abcd");
            },
            kAllowed};
}

// The entries that projects, pages and objects have in common. The name passed in becomes the
// start of each entry's name, as in "page section".
template <class Interface>
void addNamed(std::vector<Value>& values, std::string name, CKVAutoPtr<Interface> Handles::*holder) {
    values.push_back(userData(name, holder));
    values.push_back({name + " name", [=](Handles& h) { (h.*holder)->SetIdentifier("new"); },
                      [=](Handles& h) { return (h.*holder)->GetIdentifier() == std::string("new"); }});
    values.push_back(words(name + " section", holder, &Interface::SetPropertySection, &Interface::GetPropertySection,
                           u"a=1\r\n", kAllowed));
    // Stored under "Key" and asked for as "key", to show that case does not matter. Without a
    // buffer the answer is the length, 2 for "12". The section entry above uses another key, so
    // the two entries cannot be taken for each other although they share one store.
    values.push_back({name + " property", [=](Handles& h) { (h.*holder)->SetPropertyString(u"Key", u"12"); },
                      [=](Handles& h) { return (h.*holder)->GetPropertyString(u"key", nullptr, 0) == 2; }, kAllowed});
}

// The entries of one placement. Each caller passes its own dx, so that a placement that lands on
// the wrong node is read back with the wrong number. Only dx is compared, because a layer's image
// limit may change the record.
void addPlacement(std::vector<Value>& values, std::string name, CKVAutoPtr<ITransform> Handles::*holder, double dx) {
    using T = ITransform;
    values.insert(
        values.end(),
        {
            record(name + " placement", holder, &T::SetInfo, &T::GetInfo, tagTransInfo{.dx = dx}, &tagTransInfo::dx),
            plain(name + " can move", holder, &T::SetCanMove, &T::CanMove, false),
            plain(name + " can resize", holder, &T::SetCanResize, &T::CanResize, false),
            plain(name + " can rotate", holder, &T::SetCanRotate, &T::CanRotate, false),
            plain(name + " zoom in", holder, &T::SetZoomInLevel, &T::GetZoomInLevel, 3.0),
            plain(name + " zoom out", holder, &T::SetZoomOutLevel, &T::GetZoomOutLevel, 0.5),
            plain(name + " style", holder, &T::SetOperateStyle, &T::GetOperateStyle, kAboutTopEdge, kAllowed),
        });
}

template <class Holder>
Value file(std::string name, Holder holder) {
    // The path needs no file behind it, since it is stored as given.
    return {name, [=](Handles& h) { (h.*holder)->SetFSRef(u"/b.png"); },
            [=](Handles& h) { return ViewOf((h.*holder)->GetFSRef()) == u"/b.png"; }};
}

// These getters hand the number out through a pointer and answer whether there is one, so neither
// plain nor record fits. Both radii are set to the same 12: if setting x reached y, "corner y"
// would read as set and the first test would fail.
Value radius(std::string name, bool (IMask::*set)(double), bool (IMask::*get)(double*)) {
    return {name, [=](Handles& h) { (h.mask->*set)(12); },
            [=](Handles& h) {
                double read = 0;
                return (h.mask->*get)(&read) && read == 12;
            }};
}

std::vector<Value> allValues() {
    using H = Handles;
    using O = IObject;
    using L = ILayer;
    const tagShadowParam shadow{.x = 9};
    // The sides differ, and entries check one or the other: 640 for the design size and the layer
    // frame, 480 for the PL size and the mask frame. Swapped sides would not match.
    const __tag_size size{640, 480};
    // The names must be unique and stable, because the save test finds its exceptions by name. A
    // design size becomes the paper's size too, so the paper is recognised by its bleed and not by
    // its width.
    std::vector<Value> values = {
        userData("context", &H::context),
        {"page cache", [](H& h) { h.context->SetPageCacheNum(3); },
         [](H& h) {
             int32_t count = 0;
             return h.context->GetPageCacheNum(&count) && count == 3;
         },
         kAllowed},
        plain("text factory", &H::context, &IPEContext::SetITextRendererFactory, &IPEContext::GetITextRendererFactory,
              nullptr, kAllowed),

        words("project description", &H::project, &IProject::SetDescription, &IProject::GetDescription, u"Ours",
              kAllowed),
        plain("project filter", &H::project, &IProject::SetFilter, &IProject::GetFilter, FILTER_TYPE{2}, kAllowed),

        plain("page lock", &H::page, &IPage::Lock, &IPage::IsLockFlagOn, true, kAllowed),
        words("page description", &H::page, &IPage::SetDescription, &IPage::GetDescription, u"First", kAllowed),
        record("design size", &H::page, &IPage::SetDesignSize, &IPage::GetDesignSize, size, &__tag_size::cx),
        record("paper", &H::page, &IPage::SetPaperInfo, &IPage::GetPaperInfo,
               tagPaperInfo_v2{.width = 9, .height = 9, .bleed{1, 2, 3, 4}}, &tagPaperInfo_v2::bleed, kAllowed),
        plain("scale mode", &H::page, &IPage::SetScalableMode, &IPage::GetScalableMode, kScaleVertical),
        plain("display mode", &H::page, &IPage::ChangeDisplayMode, &IPage::GetDisplayMode, 0, kAllowed),
        {"display size", [](H& h) { h.page->SetDisplaySize(30, 20); },
         [](H& h) {
             __tag_size read;
             h.page->GetDisplaySize(&read.cx, &read.cy);
             return read == __tag_size{30, 20};
         },
         kAllowed},

        plain("object lock", &H::object, &O::Lock, &O::IsLockFlagOn, true, kAllowed),
        plain("visible", &H::object, &O::Show, &O::IsVisible, false),
        plain("can hide", &H::object, &O::SetCanShowHide, &O::CanShowHide, false),
        plain("enabled", &H::object, &O::Enable, &O::IsEnable, false),
        plain("opacity", &H::object, &O::SetOpacity, &O::GetOpacity, uint8_t{128}),
        plain("can fade", &H::object, &O::SetCanChgOpacity, &O::CanChgOpacity, false),
        plain("padding", &H::object, &O::SetPadding, &O::GetPadding, 0x00FF00u),
        plain("can pad", &H::object, &O::SetCanChgPadding, &O::CanChgPadding, false),
        plain("padded", &H::object, &O::UsePadding, &O::IsUsePadding, true),
        plain("can reorder", &H::object, &O::SetCanChgZorder, &O::CanChgZorder, false),
        plain("can attach", &H::object, &O::SetCanAttach, &O::CanAttach, false),
        record("drop shadow", &H::object, &O::SetDropShadow, &O::GetDropShadow, shadow, &tagShadowParam::x),
        record("inner shadow", &H::object, &O::SetInnerShadow, &O::GetInnerShadow, shadow, &tagShadowParam::x),
        plain("inner shadow on", &H::object, &O::UseInnerShadow, &O::BeInnerShadow, true),
        plain("select type", &H::object, &O::SetSelType, &O::GetSelType, kSelectNever),
        plain("object type", &H::object, &O::SetObjectType, &O::GetObjectType, kUserImageObject),
        plain("placeholder", &H::object, &O::SetPlaceholder, &O::BePlaceholder, true),
        record("PL size", &H::pl, &O::SetPLSize, &O::GetPLSize, size, &__tag_size::cy, kAllowed),
        plain("PL select type", &H::pl, &O::SetPLObjSelType, &O::GetPLObjSelType, kSelectWholePL),
        plain("PL clip type", &H::pl, &O::SetPLObjClipType, &O::GetPLObjClipType, kPLNotClipped),

        userData("layer", &H::photo),
        file("layer file", &H::photo),
        plain("layer path type", &H::photo, &L::SetPathType, &L::GetPathType, kPathRelative),
        plain("limit", &H::photo, &L::SetLimit, &L::IsLimited, true, kAllowed),
        plain("layer opacity", &H::photo, &L::SetOpacity, &L::GetOpacity, uint8_t{77}),
        plain("layer can fade", &H::photo, &L::SetCanChgOpacity, &L::CanChgOpacity, false),
        {"fit", [](H& h) { h.photo->FitIn(); }, [](H& h) { return h.photo->IsFitIn() && !h.photo->IsFitOut(); }},
        plain("auto rotate", &H::photo, &L::SetAutoRotate, &L::AutoRotate, true),
        plain("orientation", &H::photo, &L::SetExifOrientation, &L::UseExifOrientation, true),
        plain("layer filter", &H::photo, &L::SetFilter, &L::GetFilter, FILTER_TYPE{3}, kAllowed),
        plain("user image", &H::photo, &L::SetUserImage, &L::IsUserImage, true, kAllowed),
        plain("layer tiles", &H::tiles, &L::SetLayerStyle, &L::GetLayerStyle, kTileVertical),
        record("layer frame", &H::tiles, &L::SetFrameSize, &L::GetFrameSize, size, &__tag_size::cx),

        userData("mask", &H::mask),
        plain("border", &H::mask, &IMask::SetBorder, &IMask::GetBorder, 4.0),
        radius("corner x", &IMask::SetRoundRectDx, &IMask::GetRoundRectDx),
        radius("corner y", &IMask::SetRoundRectDy, &IMask::GetRoundRectDy),
        file("mask file", &H::tileMask),
        plain("mask path type", &H::tileMask, &IMask::SetPathType, &IMask::GetPathType, kPathRelative),
        plain("mask tiles", &H::tileMask, &IMask::SetMaskStyle, &IMask::GetMaskStyle, kTileHorizontal),
        record("mask frame", &H::tileMask, &IMask::SetFrameSize, &IMask::GetFrameSize, size, &__tag_size::cy),

        userData("text", &H::text),
        words("text", &H::text, &IText::SetText, &IText::GetText, u"World", kRefused),
        plain("colour", &H::text, &IText::SetColor, &IText::GetColor, 0x123456u),
        record("font", &H::text, &IText::SetFont, &IText::GetFont, tagPEFont{.height = 50}, &tagPEFont::height),
        plain("wrap", &H::text, &IText::UseAutoWrap, &IText::BAutoWrap, true),
        plain("box", &H::text, &IText::UseBoundsText, &IText::BBoundsText, true),
        plain("wrap width", &H::text, &IText::SetWrapWidth, &IText::GetWrapWidth, 300),
        plain("limit height", &H::text, &IText::SetLimitHeight, &IText::GetLimitHeight, 200),
    };
    addNamed(values, "project", &H::project);
    addNamed(values, "page", &H::page);
    addNamed(values, "object", &H::object);
    addPlacement(values, "object", &H::place, 5);
    addPlacement(values, "photo", &H::photoPlace, 6);
    addPlacement(values, "mask", &H::maskPlace, 7);
    return values;
}

// Setting one value must leave all others unset, so two slots that are crossed show up.
TEST(Handles, EveryValueIsSetAndReadBackUnlessItIsLocked) {
    // One table for both loops: an entry is recognised by its address, so a second call of
    // allValues would not do for the inner loop.
    const std::vector<Value> values = allValues();
    for (const bool locked : {false, true})
        for (const Value& value : values) {
            // A new book for each entry. In a shared one the values set before would still be
            // there and read as set.
            TestBook book;
            // The book's text names this file. Without a picture the photo has no placement, and
            // the entries for it could not be read.
            writePhoto(book.folder / "a.png", plainPicture(8, 6, kRed));
            Handles handles(book);
            handles.project->Lock(locked);
            value.set(handles);
            // Opacity set under a lock has to leave the whole table unset, itself included. The
            // page description is kAllowed, so it alone reads as set, locked or not.
            for (const Value& read : values)
                EXPECT_EQ(read.isSet(handles), &read == &value && (!locked || value.underLock == kAllowed))
                    << read.name << " after " << value.name << (locked ? ", locked" : "");
        }
}

// A colour that is not in use is not saved, and neither is how a page was shown or a finger anchored.
TEST(Handles, EveryOtherValueIsSaved) {
    // Compared with the full names in the table, including those that addPlacement puts together.
    // The zoom limits of object and photo are missing here on purpose: they are saved, those of
    // the mask are not.
    const std::set<std::string> forgotten = {"paper",      "display mode", "display size",
                                             "padding",    "object style", "photo style",
                                             "mask style", "mask zoom in", "mask zoom out"};
    for (const Value& value : allValues()) {
        TestBook book;
        writePhoto(book.folder / "a.png", plainPicture(8, 6, kRed));
        Handles handles(book);
        value.set(handles);
        ASSERT_TRUE(handles.project->Save());
        // A second project, read from the file while the first is still open. It shares the book's
        // context, so the entries that belong to the context are found again without being part of
        // the file.
        Handles reloaded(book, book.open("book.zui"));
        // Checked in both directions: a value on the list that turns up after loading fails just
        // like one that got lost.
        EXPECT_EQ(value.isSet(reloaded), !forgotten.contains(value.name)) << value.name;
    }
}

TEST(Handles, ANodeHasOneOfEachKindAndOneCount) {
    TestBook book;
    Handles h(book);
    // Handles keeps only the text handle of this node, so the layer handle is fetched here.
    const auto textLayer = adopt(objectAt(h.page, {1})->RetainLayer());
    // Asking again must give the very same pointer, from the parent as well as from the child.
    // Each adopt gives its extra reference back at the end of its line, which the count below
    // depends on.
    EXPECT_EQ(pageOf(h.project), h.page);
    EXPECT_EQ(adopt(h.page->RetainProject()), h.project);
    EXPECT_EQ(adopt(h.project->RetainPEContext()), h.context);
    EXPECT_EQ(adopt(h.photo->RetainParentObj()), h.object);
    EXPECT_EQ(adopt(h.mask->RetainParentObj()), h.object);
    EXPECT_EQ(adopt(textLayer->RetainIText()), h.text);
    EXPECT_EQ(transformOf(h.object), h.place);
    EXPECT_EQ(h.photo->RetainIText(), nullptr);
    EXPECT_EQ(h.object->RetainParentObj(), nullptr);
    EXPECT_EQ(h.pl->GetType(), kTypePLObject);
    // The copy of a text is handed out as its layer handle, so the cast has to find an ILayer.
    EXPECT_NE(dynamic_cast<ILayer*>(adopt(h.text->Copy()).get()), nullptr);

    EXPECT_EQ(h.object->Retain(), 4) << "its page, two handles, and this one";
    // Released through the placement although it was retained through the object: both work on the
    // node's one count, which goes from 4 back to 3.
    EXPECT_EQ(h.place->Release(), 3);
}

TEST(Handles, AnObjectTakesOverOnlyALayerThatItAccepts) {
    TestBook book;
    Handles h(book);
    const auto other = adopt(PE_CreateObject(h.context));
    // After a refusal the reference stays with the caller, so h.photo can be used on below.
    EXPECT_FALSE(other->SetLayer(h.photo)) << "it has an owner";
    EXPECT_FALSE(h.object->SetMask(h.mask));
    EXPECT_FALSE(h.object->SetLayer(nullptr));

    // The new layer goes in without adopt, because SetLayer takes over its reference on success.
    // The old photo leaves the object but lives on, since h.photo still holds it.
    ASSERT_TRUE(h.object->SetLayer(PE_CreateImageLayer(h.context, kMediumFile, u"/b.png")));
    ASSERT_TRUE(h.object->SetMask(PE_CreateImageMask(h.context, kMediumFile, u"/c.png")));
    EXPECT_EQ(h.photo->RetainParentObj(), nullptr);
    EXPECT_EQ(h.mask->RetainParentObj(), nullptr);

    // SetLayer needs a reference that it can keep, and this is the one. If the count is n here, it
    // must still be n after the call, so the next Retain answers n + 1; a SetLayer that retained
    // for itself would give n + 2. The Release at the end undoes that second Retain.
    const int32_t references = h.photo->Retain();
    EXPECT_TRUE(other->SetLayer(h.photo));
    EXPECT_EQ(h.photo->Retain(), references + 1);
    h.photo->Release();
}

TEST(Handles, TheFactoryRefusesWhatItCannotMake) {
    TestBook book;
    EXPECT_EQ(PE_LoadProject(book.context, nullptr), nullptr);
    // A null context is no reason to refuse, as it stands for a new one. What fails here is the
    // file that does not exist.
    EXPECT_EQ(PE_LoadProject(nullptr, book.path("missing.zui").c_str()), nullptr);
    EXPECT_EQ(PE_CreateObject(nullptr), nullptr);
    EXPECT_EQ(PE_CreateImageLayer(book.context, kMediumBitmap, u"/a.png"), nullptr);
    EXPECT_EQ(PE_CreateImageLayer(book.context, kMediumFile, nullptr), nullptr);
    // Layers can be made from a stream, masks cannot.
    EXPECT_EQ(PE_CreateImageMask(book.context, kMediumStream, u"/a.png"), nullptr);
}

struct Observer : IDataObserver {
    std::vector<IDataProvider*> reports;
    bool leaves = false;

    void OnDataReady(IDataProvider* provider) override {
        reports.push_back(provider);
        // Changes the list of observers while the provider is in the middle of reporting to it.
        if (leaves) provider->RemoveObserver(this);
    }
};

TEST(Handles, AnObserverThatLeavesRobsNobodyOfHisReport) {
    TestBook book;
    Handles h(book);
    Observer once, always;
    once.leaves = true;
    // The one that leaves stands first, so his going must not make the provider skip the next in
    // line. The other is added twice, and the second time is answered with true as well, but he
    // still gets one report for each showing.
    for (Observer* observer : {&once, &always, &always}) EXPECT_TRUE(h.page->AddObserver(observer));
    shown(h.page, 20, 20);
    shown(h.page, 30, 30);
    EXPECT_TRUE(h.page->Save(20, 20, nullptr, kMediumFile, kFormatJpeg, book.path("page.jpg").c_str(), 90));
    // The first showing reports to both, the second only to the one that stayed: 1 and 2. The
    // export in between adds nothing to either.
    EXPECT_EQ(once.reports, std::vector<IDataProvider*>(1, h.page));
    EXPECT_EQ(always.reports, std::vector<IDataProvider*>(2, h.page)) << "and none of the export";
}

TEST(Handles, TheProjectStepsItsPagesAndADroppedFitIsNotReady) {
    TestBook book;
    writePhoto(book.folder / "a.png", plainPicture(8, 8, kRed));
    Handles h(book);
    const __tag_rect all{0, 0, 50, 50};
    // Needed before the request, since a page without a display size has no pixels.
    h.page->SetDisplaySize(50, 50);
    ASSERT_TRUE(h.project->PrepareForDoStep() && h.page->Request(&all, kRequestHigh, kColorRgb24));
    // The project's DoStep never answers kFinished, so the loop cannot wait for an end. It takes a
    // fixed number of steps, which has to be enough for a page of 50 by 50.
    for (int step = 0; step < 1000; ++step) ASSERT_EQ(h.project->DoStep(), kOk);
    EXPECT_TRUE(h.page->IsReady(&all, kQualityHigh, kColorRgb24));
    // Changes the picture after it was finished, so the pixels that were ready a moment ago no
    // longer count.
    h.photo->FitIn();
    EXPECT_FALSE(h.page->IsReady(&all, kQualityHigh, kColorRgb24));
}

}  // namespace
}  // namespace ProjectEngine
