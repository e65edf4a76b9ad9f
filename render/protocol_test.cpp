// Requests, steps and reports, and what is kept between them.

#include <malloc.h>

#include "platform/stream.h"
#include "render/test_scene.h"
#include "testing/fixture.h"
#include "testing/photo_file.h"
#include "testing/stream.h"
#include "textengine/textengine.h"

#ifdef __SANITIZE_ADDRESS__
// Used by heapBytes, because the sanitizer brings an allocator of its own that mallinfo2 does not
// describe.
extern "C" size_t __sanitizer_get_current_allocated_bytes();
#endif

namespace DozezUveraEngine {
namespace {

constexpr __tag_rect kSheet = {0, 0, 200, 150};
// Place holds the middle and then the size: {75, 55, 150, 110} further down fills exactly {0, 0,
// 150, 110}. The fractions keep the photo off whole pixels.
constexpr Place kFrame = {100.3, 75.6, 160, 120, 7};

// Writes down what is ready at the moment of each report, so a test can compare both the number of
// reports and their order.
struct Observer : IDataObserver {
    void OnDataReady(IDataProvider* provider) override {
        heard.push_back(
            {provider->IsReady(&kSheet, DQ_FAST, kColorRgb24), provider->IsReady(&kSheet, DQ_HIGH, kColorRgb24)});
        if (then) then();
    }
    void OnDataUpdated(IDataProvider*, const __tag_rect*) override {}

    using Heard = std::vector<std::pair<int, int>>;  // whether fast data were ready, and good ones
    Heard heard;
    std::function<void()> then;
};

// Without a window, so that every read comes here.
class CountingStream final : public MStreamRecord {
public:
    explicit CountingStream(std::vector<uint8_t> content) : m_content(std::move(content)) {}
    uint32_t write(const uint8_t*, uint32_t) override { return 0; }
    uint32_t size() override { return uint32_t(m_content.size()); }
    bool setSize(uint32_t) override { return false; }
    bool flush() override { return true; }
    uint64_t bytesRead = 0;

private:
    uint32_t readBeyondWindow(uint8_t* to, uint32_t bytes) override {
        // With 100 bytes and the position at 90, a read of 20 gets 10. The inner minimum keeps the
        // unsigned difference from wrapping round when the position is beyond the end; the read
        // then gets 0.
        bytes = std::min(bytes, size() - std::min(m_position, size()));
        std::copy_n(m_content.data() + m_position, bytes, to);
        m_position += bytes;
        // The tests set this back to 0 and later expect it still to be 0, which shows that a
        // picture came from memory and not from its file.
        bytesRead += bytes;
        return bytes;
    }
    void moveWindow() override {}
    std::vector<uint8_t> m_content;
};

// As the view waits, but not for ever.
bool becomesReady(Scene& scene, IPage* page, const __tag_rect& region = kSheet) {
    // Readiness is asked before each step, so a page that is ready takes none. After 2000 steps
    // the question below answers false and the test fails instead of hanging.
    for (int steps = 0; steps < 2000 && !page->IsReady(&region, DQ_HIGH, kColorRgb24); ++steps)
        EXPECT_EQ(scene.album->DoStep(), kOk);
    return page->IsReady(&region, DQ_HIGH, kColorRgb24);
}

TEST(Requests, ReportEachQualityOnceAndDecodeNothingTwice) {
    struct Case {
        const char* file;
        DataRequestMode mode;
        Observer::Heard expected;
    };
    // {1, 0} means that only fast data were ready at the report, {1, 1} that good ones were too.
    // The PNG reports once even in the mode with two stages, since its first data are good
    // already.
    const Case cases[] = {
        {"420_640x481.jpg", DRM_FAST_THEN_HQ, {{1, 0}, {1, 1}}},
        {"420_640x481.jpg", DRM_FAST_ONLY, {{1, 0}}},
        {"420_640x481.jpg", DRM_HQ_ONLY, {{1, 1}}},
        {"png_rgba8.png", DRM_FAST_THEN_HQ, {{1, 1}}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(testing::Message() << c.file << " in mode " << c.mode);
        CountingStream stream(readFixture(c.file));
        Observer observer;
        Scene scene;
        IPage* const page = scene.page(200, 150);
        IFileLayer* const photo = scene.photo("", kFrame);
        photo->SetStream(&stream, false);
        Scene::castShadow(scene.frame(scene.frame(page), photo), kDropShadow, {5, 0, 3, 3, 255});
        // The observer is added twice, yet the expected lists hold each report once.
        for (int i = 0; i < 2; ++i) page->AddObserver(&observer);
        const auto ask = [&] {
            ASSERT_EQ(page->Request(&kSheet, c.mode, kColorRgb24), kOk);
            // A fixed number of steps, and not a wait until the page is ready, so that a late or
            // repeated report would be heard as well. Steps with nothing left to do must return
            // kOk too.
            for (int i = 0; i < 300; ++i) ASSERT_EQ(scene.album->DoStep(), kOk);
        };
        ask();
        EXPECT_EQ(observer.heard, c.expected);
        const DataQuality best = c.mode == DRM_FAST_ONLY ? DQ_FAST : DQ_HIGH;
        const Picture first = read(page, kSheet, 3, best);
        IPage* const other = scene.page(200, 150);
        // The same scene, but with the photo read by path. Good data must agree to the last
        // sample; the fast ones only come close to this picture, within a PSNR of 25.
        Scene::castShadow(scene.frame(other, scene.photo(fixturePath(c.file), kFrame)), kDropShadow, {5, 0, 3, 3, 255});
        EXPECT_TRUE(
            areClose({draw(other, kSheet)}, {first}, best == DQ_HIGH ? Limits{.largest = 0} : Limits{.psnr = 25}));

        // The exchange reads the count and clears it in one go. It must have been above 0, or the
        // expectation of 0 at the end would prove nothing.
        EXPECT_GT(std::exchange(stream.bytesRead, 0), 0u);
        observer.heard.clear();
        ask();
        // All is still there, so asking again brings a single report of the final state. For the
        // JPEG in two stages that is {1, 1}, without {1, 0} before it.
        EXPECT_EQ(observer.heard, Observer::Heard{c.expected.back()});
        // Cancelling takes the readiness away but not what was decoded: the next request gives the
        // same picture without a byte from the stream.
        page->CancelRequest();
        EXPECT_FALSE(page->IsReady(&kSheet, DQ_FAST, kColorRgb24));
        ask();
        EXPECT_EQ(read(page, kSheet, 3, best), first);
        EXPECT_EQ(stream.bytesRead, 0u);
    }
}

// Each case spoils one frame in the middle of a page. The page must then look exactly as if that
// frame held no layer, with its child and its neighbours drawn as usual.
TEST(Requests, EndReadyWhateverCannotBeDrawn) {
    // Declared before the factory and the scene and so destroyed after them, when no layer can
    // need its files any more.
    const TestFolder folder;
    TextEngine::TextRendererFactory factory(nullptr);
    Scene scene;
    scene.context->SetITextRendererFactory(&factory);
    const auto file = [&](const char* name, const std::string& content) {
        writeFile(folder / name, content);
        return scene.photo(folder / name, kFrame);
    };
    using namespace std::string_literals;
    const std::pair<const char*, std::function<void(IContainer*)>> cases[] = {
        {"deleted",
         [&](IContainer* frame) {
             frame->SetLayer(file("gone.jpg", readFile(fixturePath("420.jpg"))));
             // The file goes away only after the layer has been set, so it is missing when the
             // page comes to read it.
             std::remove((folder / "gone.jpg").c_str());
         }},
        {"no picture", [&](IContainer* frame) { frame->SetLayer(file("letter.jpg", "Dear all, what a day it was")); }},
        {"CMYK", [&](IContainer* frame) { frame->SetLayer(scene.photo(fixturePath("cmyk_header.jpg"), kFrame)); }},
        {"GIF",
         [&](IContainer* frame) {
             // The suffix s keeps the zeros inside the text; as a plain C string it would end at
             // the first one.
             frame->SetLayer(file("a.gif", "GIF89a\1\0\1\0\0\0\0,\0\0\0\0\1\0\1\0\0\2\2D\1\0;"s));
         }},
        {"empty text", [&](IContainer* frame) { frame->SetLayer(scene.text("\r\n", kFrame)); }},
        {"tiles without a frame",
         [&](IContainer* frame) { frame->SetLayer(scene.tiles(fixturePath("420.jpg"), kFrame, {})); }},
        {"composite layer",
         [&](IContainer* frame) { frame->SetLayer(scene.make(PA_CompositeLayerCreate, PA_CompositeLayerDestroy)); }},
        {"composite mask",
         [&](IContainer* frame) {
             frame->SetLayer(scene.photo(fixturePath("420.jpg"), kFrame));
             frame->SetMask(scene.make(PA_CompositeMaskCreate, PA_CompositeMaskDestroy));
         }},
        {"a mask too large to draw",
         [&](IContainer* frame) {
             frame->SetLayer(scene.photo(fixturePath("420.jpg"), kFrame));
             frame->SetMask(scene.oval({100, 75, 1e6, 1e6}));
         }},
        {"zeros", [&](IContainer* frame) { frame->SetLayer(scene.photo(fixturePath("420.jpg"), {})); }},
    };
    // The spoiled frame has a shadow, a child of its own and a sibling that comes after it, so a
    // failure that spreads up, down or sideways would change the picture.
    const auto build = [&](const std::function<void(IContainer*)>& spoil) {
        IPage* const page = scene.page(200, 150);
        IContainer* const group = scene.frame(page, scene.photo(fixturePath("444.jpg"), {50, 50, 80, 60}));
        IContainer* const spoiled = scene.frame(group);
        Scene::castShadow(spoiled, kInnerShadow, {5, 0, 3, 3, 255});
        spoil(spoiled);
        scene.frame(spoiled, scene.photo(fixturePath("gray.jpg"), {100, 100, 40, 30}));
        scene.frame(group, scene.photo(fixturePath("png_rgba8.png"), {150, 50, 40, 30}));
        return page;
    };
    // The reference is built with a spoiler that does nothing.
    const Picture expected = draw(build([](IContainer*) {}), kSheet);
    for (const auto& [why, spoil] : cases)
        for (const DataRequestMode mode : {DRM_HQ_ONLY, DRM_FAST_THEN_HQ}) {
            IPage* const page = build(spoil);
            // The request itself succeeds. What cannot be drawn shows neither here nor as a page
            // that never gets ready, but only as an empty place.
            ASSERT_EQ(page->Request(&kSheet, mode, kColorRgb24), kOk);
            ASSERT_TRUE(becomesReady(scene, page)) << why;
            EXPECT_TRUE(areEqual({expected}, {read(page, kSheet)})) << why;
        }
}

TEST(Requests, APictureThatCannotBeReadCostsOnlyItsPlace) {
    const TestFolder folder;
    writePhoto(folder / "red.png", plainPicture(4, 4, kRed));
    // Its header claims more pixels than anybody will be given. The checksum is that of these numbers.
    std::string huge = readFile(folder / "red.png");
    // A PNG has 8 bytes of signature, then 8 for the length and name of the first chunk, so its 13
    // bytes of data and 4 of checksum begin at 16. 17 bytes replace 17, and nothing behind them
    // moves. The length is passed because the text contains zeros.
    huge.replace(16, 17, std::string("\0\0\x40\0\0\0\x40\0\x08\x02\0\0\0\x26\xaa\x87\xd3", 17));
    writeFile(folder / "huge.png", huge);
    Scene scene;
    IPage* const page = scene.page(200, 150);
    scene.frame(scene.frame(page), scene.photo(folder / "huge.png", {50, 50, 40, 40}));
    scene.frame(page, scene.photo(folder / "red.png", {150, 50, 40, 40}));

    page->Request(&kSheet, DRM_HQ_ONLY, kColorRgb24);
    ASSERT_TRUE(becomesReady(scene, page));
    EXPECT_TRUE(hasColor(read(page, kSheet), 150, 50, kRed));
    page->Request(&kSheet, DRM_HQ_ONLY, kColorRgb24);
    // No step is made between the request and this question: the failure is remembered, and the
    // page is ready at once.
    EXPECT_TRUE(page->IsReady(&kSheet, DQ_HIGH, kColorRgb24)) << "nobody tries again";
}

TEST(Requests, AreRefusedWithTheirReason) {
    Scene scene;
    IPage *const empty = scene.page(200, 150), *const page = scene.page(200, 150);
    IFileLayer* const photo = scene.photo(fixturePath("420.jpg"), kFrame);
    IContainer* const frame = scene.frame(page, photo);
    // As left equals right, this is empty in spite of its height of 4.
    constexpr __tag_rect kNothing = {5, 5, 5, 9};
    struct Case {
        const char* why;
        IDataProvider* provider;
        const __tag_rect* region;
        uint32_t colorId, maskColorId;
        Result expected;
    };
    // A mask colour of 0 picks the overload of Request that takes no mask. Expected is what
    // Request itself returns, before any step.
    const Case cases[] = {
        {"an empty page fills 32 bits", empty, &kSheet, kColorRgba32, 0, kOk},
        {"containers cannot", page, &kSheet, kColorRgba32, 0, kUnsupported},
        {"nor can one alone", frame, &kSheet, kColorRgba32, 0, kUnsupported},
        {"a page has no mask", page, &kSheet, kColorRgb24, kMaskColor, kUnsupported},
        {"a page of no size", page, &kNothing, kColorRgb24, 0, kBadArgument},
        {"no region", frame, nullptr, kColorRgb24, 0, kBadArgument},
        {"a layer's mask comes only with its colours", photo, &kSheet, kMaskColor, 0, kBadArgument},
        {"a drawn mask has no colours", scene.oval(kFrame), &kSheet, kColorRgb24, 0, kUnsupported},
        {"nor a mask", scene.fileMask(fixturePath("gray.jpg"), kFrame), &kSheet, kMaskColor, kMaskColor, kUnsupported},
        {"tiles need a frame", scene.tiles(fixturePath("420.jpg"), kFrame, {}), &kSheet, kColorRgb24, 0, kNotReady},
    };
    for (const Case& c : cases)
        EXPECT_EQ(c.maskColorId ? c.provider->Request(c.region, DRM_HQ_ONLY, c.colorId, c.maskColorId)
                                : c.provider->Request(c.region, DRM_HQ_ONLY, c.colorId),
                  c.expected)
            << c.why;

    // The page is drawn first, so that the refusal below is due to the bitmap, which is one pixel
    // too narrow, and not to data that are missing.
    ASSERT_EQ(draw(page, kSheet).width, 200);
    Picture small(199, 150);
    MBITMAP bitmap = viewOf(small);
    EXPECT_EQ(page->Get(&kSheet, &bitmap, DQ_HIGH), kBadArgument);
    // A frame inside itself would make the tree a circle.
    EXPECT_EQ(frame->AddContainer(frame), kBadArgument);
}

TEST(Layers, HandOut32BitsAndNeverLeaveTheirPageReadyWithoutThem) {
    CountingStream stream(readFixture("420_640x481.jpg"));
    Scene scene;
    IPage* const page = scene.page(200, 150);
    IFileLayer* const photo = scene.photo("", kFrame);
    photo->SetStream(&stream, false);
    scene.frame(page, photo);
    const Picture before = draw(page, kSheet);

    // Reads 4 bytes per pixel into a picture that was filled with 99, which shows below what was
    // not written.
    const Picture own = draw(photo, kSheet, 4, 99);
    EXPECT_EQ(own.at(100, 75)[3], 255);
    // From one pixel of `before` to the next are 3 samples, so only the colours are compared and
    // the fourth byte of `own` is left out.
    EXPECT_TRUE(std::equal(before.at(100, 75), before.at(101, 75), own.at(100, 75)));
    // Outside the box the colours keep their 99 and only the alpha becomes 0.
    EXPECT_EQ(std::vector(own.at(0, 0), own.at(1, 0)), (std::vector<uint8_t>{99, 99, 99, 0})) << "outside its box";
    EXPECT_EQ(own.at(20, 10)[3], 0) << "in a corner of its box";
    stream.bytesRead = 0;
    // The layer's own request took nothing from the page: it draws the same again without reading
    // the stream.
    EXPECT_EQ(draw(page, kSheet), before);
    EXPECT_EQ(stream.bytesRead, 0u);

    // This region lies off the page, and the layer now holds data for it instead of those the page
    // needs. So the page must say that it is not ready, and draw the same once it is asked again.
    EXPECT_EQ(draw(photo, {300, 0, 302, 1}, 4, 99).samples, (std::vector<uint8_t>{99, 99, 99, 0, 99, 99, 99, 0}));
    EXPECT_FALSE(page->IsReady(&kSheet, DQ_HIGH, kColorRgb24));
    EXPECT_EQ(draw(page, kSheet), before);
}

TEST(Layers, TheWholePictureAndARequestCanBeSteppedInTurns) {
    for (const char* name : {"photo.jpg", "rings.png"}) {
        SCOPED_TRACE(name);
        Scene scene;
        // Runs the whole-picture calls to their end and does `between` after each step, so that
        // another job on the same layer can be mixed in.
        const auto wholePicture = [](ILayer* layer, bool fast, const std::function<void()>& between) {
            Picture picture(150, 110, 4);
            MBITMAP bitmap = viewOf(picture);
            // The bitmap is 150 wide, so a width of 151 must be refused before anything starts.
            // The call below then begins afresh.
            EXPECT_EQ(layer->GetZoomedOriginalDataStart(151, 110, &bitmap, fast), kBadArgument);
            Result result = layer->GetZoomedOriginalDataStart(150, 110, &bitmap, fast);
            for (int steps = 0; result == kOk && steps < 1000; ++steps, between())
                result = layer->GetZoomedOriginalDataDoStep();
            EXPECT_EQ(result, kFinished);
            return picture;
        };
        IFileLayer *const alone = scene.photo(fixturePath(name), kFrame), *const busy =
                                                                              scene.photo(fixturePath(name), kFrame);
        const Picture expected = wholePicture(alone, false, [] {});
        busy->Request(&kSheet, DRM_HQ_ONLY, kColorRgba32);
        // Here the layer has a request under way, and the steps of both take turns. Neither may
        // disturb the other: the whole picture must equal that of the idle layer, and so must the
        // request once it is stepped to its end.
        EXPECT_TRUE(areEqual({expected}, {wholePicture(busy, false, [&] { busy->PrepareDoStep(); })}));
        stepToEnd(busy);
        EXPECT_TRUE(areEqual({draw(alone, kSheet, 4)}, {read(busy, kSheet, 4)}));
        EXPECT_TRUE(areClose({expected}, {wholePicture(alone, true, [] {})}, {.psnr = 24}));
        // A place that fills exactly 150 by 110 pixels makes the usual drawing comparable to the
        // whole picture. They are sampled in different ways, hence a limit and not equality.
        EXPECT_TRUE(
            areClose({draw(Scene::placed(alone, {75, 55, 150, 110}), {0, 0, 150, 110}, 4)}, {expected}, {.psnr = 24}));
    }
    Scene scene;
    __tag_size fastest;
    EXPECT_EQ(
        scene.photo(fixturePath("waves.jpg"), {})->GetFastZoomedOriginalDataSizePreferred(&fastest.cx, &fastest.cy),
        kOk);
    EXPECT_EQ(fastest, (__tag_size{320, 240}));
}

TEST(Layers, AReadThatWasCutOffLeavesNothingBehind) {
    for (const char* name : {"photo.jpg", "rings.png"}) {
        Scene scene;
        constexpr Place kOther = {90.3, 70.6, 150, 110, -5};
        IFileLayer* const photo = scene.photo(fixturePath(name), kFrame);
        photo->Request(&kSheet, DRM_HQ_ONLY, kColorRgba32);
        // Two steps begin the reading, and both must leave more to do. The layer is then moved,
        // and its picture must equal that of a layer which never knew the first place.
        for (int i = 0; i < 2; ++i) ASSERT_EQ(photo->PrepareDoStep(), kOk);
        Scene::placed(photo, kOther);
        EXPECT_TRUE(areEqual({draw(scene.photo(fixturePath(name), kOther), kSheet, 4)}, {draw(photo, kSheet, 4)}))
            << name;
    }
}

TEST(Layers, ACopyHasAStreamOfItsOwn) {
    Scene scene;
    IFileLayer *const photo = scene.photo("", kFrame), *copy;
    {
        const TestStream stream(readFile(fixturePath("420.jpg")));
        // Copying has to read the stream, and the position of 7 shows whether it was put back
        // afterwards.
        MStreamSeek(stream.handle, kFromStart, 7);
        photo->SetStream(stream.handle, false);
        ASSERT_EQ(PA_FileLayerCopy(photo, &copy), kOk);
        EXPECT_EQ(MStreamTell(stream.handle), 7u);
        EXPECT_EQ(draw(photo, kSheet, 4), draw(scene.photo(fixturePath("420.jpg"), kFrame), kSheet, 4));
        // The stream still belongs to the test and closes at the end of this block, so the photo
        // lets go of it first. The copy is drawn after that, which it can do only from a stream of
        // its own.
        photo->SetStream(nullptr, false);
    }
    EXPECT_FALSE(photo->IsValid());
    EXPECT_EQ(draw(scene.keep(copy, PA_FileLayerDestroy), kSheet, 4),
              draw(scene.photo(fixturePath("420.jpg"), kFrame), kSheet, 4));
}

// Builds album, page, frame and layer by hand, without Scene, so that destroying the album is the
// only thing that can end the others.
TEST(Albums, WithChildrenDeletionOneCallEndsAll) {
    IPAContext* context;
    IDozezUvera* album;
    IPage* page;
    IContainer* frame;
    IFileLayer* photo;
    PA_ContextCreate(nullptr, &context);
    context->SetChildrenDeletion(true);
    PA_DodivCreate(context, &album);
    PA_PageCreate(context, &page);
    PA_ContainerCreate(context, &frame);
    PA_FileLayerCreate(context, &photo);
    // The layer's end shows in that of the stream that it owns.
    struct Closing final : MStreamRecord {
        explicit Closing(bool& closed) : closed(closed) {}
        ~Closing() override { closed = true; }
        uint32_t write(const uint8_t*, uint32_t) override { return 0; }
        uint32_t size() override { return 0; }
        bool setSize(uint32_t) override { return false; }
        bool flush() override { return true; }
        uint32_t readBeyondWindow(uint8_t*, uint32_t) override { return 0; }
        void moveWindow() override {}
        bool& closed;
    };
    bool closed = false;
    // With true, the layer takes the stream over and deletes it at its own end. Were it deleted
    // twice, or not at all, this test would be the one to show it.
    photo->SetStream(new Closing(closed), true);
    frame->SetLayer(photo);
    // Setting the same layer again must not count as replacing it, which would delete the layer
    // while it is still in use. `closed` is still false below.
    frame->SetLayer(photo);
    page->AddContainer(frame);
    album->AddPage(page);
    // No step follows, so the album is destroyed while a request is under way.
    page->Request(&kSheet, DRM_HQ_ONLY, kColorRgb24);
    EXPECT_FALSE(closed);
    PA_DodivDestroy(album);
    EXPECT_TRUE(closed);
    PA_ContextDestroy(context);
}

TEST(Pages, WriteTheOutputDataThatTheyHaveRead) {
    const TestFolder folder;
    Scene scene;
    IPage* const page = scene.page(1, 1);
    // With nothing read so far there is nothing to write. The failed read that follows must not
    // change the later good one.
    EXPECT_EQ(page->WritePageOutputData((folder / "out").c_str()), kNotOpen);
    EXPECT_EQ(page->ReadPageOutputData((folder / "in").c_str()), kOpenFailed);
    writeFile(folder / "in", "pixels");
    EXPECT_EQ(page->ReadPageOutputData((folder / "in").c_str()), kOk);
    EXPECT_EQ(page->WritePageOutputData((folder / "out").c_str()), kOk);
    EXPECT_EQ(readFile(folder / "out"), "pixels");
}

size_t heapBytes() {
#ifdef __SANITIZE_ADDRESS__
    return __sanitizer_get_current_allocated_bytes();
#else
    // glibc counts blocks that it maps on their own, as it does with large ones, in hblkhd and not
    // in uordblks. Without the second number, big pictures would be missed.
    const struct mallinfo2 heap = mallinfo2();
    return heap.uordblks + heap.hblkhd;
#endif
}

// Counts descriptors whose link leads into the folder. One that cannot be read gives an empty path
// through the error code instead of an exception, and is not counted.
int openFilesIn(const std::string& folder) {
    int count = 0;
    std::error_code gone;
    for (const auto& entry : std::filesystem::directory_iterator("/proc/self/fd"))
        count += std::filesystem::read_symlink(entry, gone).string().starts_with(folder);
    return count;
}

// A little larger than half of its size, this photo would take 75 MB.
TEST(Layers, AHugePhotoIsDecodedAtTheSizeThatIsShown) {
    const TestFolder folder;
    std::string photo = readFile(fixturePath("420.jpg"));
    const size_t frame = photo.find("\xFF\xC0");
    // In a JPEG frame header, 2 bytes of marker, 2 of length and 1 of precision come before height
    // and width, hence the 5. 0x1388 is 5000, as GetOriSize confirms below.
    photo.replace(frame + 5, 4, "\x13\x88\x13\x88");
    writeFile(folder / "huge.jpg", photo);
    constexpr __tag_rect kShown = {0, 0, 2600, 2600};
    Scene scene;
    IFileLayer* const layer = scene.photo(folder / "huge.jpg", over(kShown));
    __tag_size size;
    ASSERT_EQ(layer->GetOriSize(&size.cx, &size.cy), kOk);
    EXPECT_EQ(size, (__tag_size{5000, 5000}));
    const size_t before = heapBytes();
    ASSERT_EQ(layer->Request(&kShown, DRM_HQ_ONLY, kColorRgb24), kOk);
    ASSERT_EQ(layer->PrepareDoStep(), kOk);
    // 5000 * 5000 * 3 bytes are the 75 MB of the full size. The request and its first step
    // together must stay below 48 MiB.
    EXPECT_LE(heapBytes() - before, 48u << 20);
}

TEST(Pages, StaySmallWhateverNumbersAProjectHolds) {
    const std::string photo = fixturePath("420_17x17.jpg");
    const struct {
        const char* why;
        std::function<void(Scene& scene, IPage* page)> build;
    } cases[] = {
        {"shadows that fall from far away",
         [&](Scene& scene, IPage* page) {
             IContainer* const frame = scene.frame(page, scene.photo(photo, {0, 0, 1e6, 1e6}));
             for (const ShadowType type : {kDropShadow, kInnerShadow})
                 Scene::castShadow(frame, type, {9, 0, 300'000, 100, 255});
         }},
        {"a row of tiles in a frame that is squeezed into nothing",
         [&](Scene& scene, IPage* page) {
             ITileImageLayer* const tiles = scene.tiles(photo, {100, 75, 8000, 27}, {1, 800'000'000});
             tiles->SetTileStyle(kTileOneRow);
             scene.frame(page, tiles);
         }},
    };
    for (const auto& [why, build] : cases) {
        // Taken before the scene exists, so all that the scene and its page hold is counted.
        const size_t before = heapBytes();
        size_t most = before;
        Scene scene;
        IPage* const page = scene.page(200, 150);
        build(scene, page);
        ASSERT_EQ(page->Request(&kSheet, DRM_HQ_ONLY, kColorRgb24), kOk);
        while (page->PrepareDoStep() == kOk) most = std::max(most, heapBytes());
        EXPECT_TRUE(page->IsReady(&kSheet, DQ_HIGH, kColorRgb24)) << why;
        // As while the frame is edited.
        for (const ShadowType type : {kDropShadow, kInnerShadow}) {
            Picture shadow(200, 150, 1);
            MBITMAP mask = viewOf(shadow);
            dynamic_cast<IContainer*>(page->GetFirstChild())->GetShadowMask(type, &mask);
            most = std::max(most, heapBytes());
        }
        // The shift leaves whole MiB, rounded down, so the limit is reached just below 41.
        EXPECT_LE((most - before) >> 20, 40u) << why;
    }
}

// Four million pixels, on a page as decoration.
TEST(Layers, ALargePngShownSmallKeepsWhatIsShown) {
    Scene scene;
    IFileLayer* const layer = scene.photo(fixturePath("rings.png"), kFrame);
    const size_t before = heapBytes();
    const Picture first = draw(layer, kSheet, 4);
    // Four million pixels of 4 bytes would be 16 MB. What is left after drawing, the picture of
    // 200 * 150 * 4 bytes included, must fit into 2 MiB.
    EXPECT_LE(heapBytes() - before, 2u << 20);
    // Shown larger, the layer needs more than it kept. Back at the first size the picture must be
    // the same again, and not one made from something left over.
    draw(Scene::placed(layer, {100, 75, 1500, 1500}), kSheet, 4);
    EXPECT_TRUE(areEqual({first}, {draw(Scene::placed(layer, kFrame), kSheet, 4)}));
}

TEST(Albums, ALongBookStaysSmall) {
    const TestFolder folder;
    const size_t before = heapBytes();
    Scene scene;
    for (int i = 0; i < 20; ++i) {
        IPage* const page = scene.page(200, 150);
        for (const char* name : {"420_640x481.jpg", "png_rgba8.png"}) {
            // Each page gets copies of its own, so every open file can be told apart and counted
            // by its folder.
            const std::string path = folder / (std::to_string(i) + name);
            std::filesystem::copy_file(fixturePath(name), path);
            scene.frame(page, scene.photo(path, kFrame), scene.oval(kFrame));
        }
    }
    size_t afterSix = 0;
    for (IPage* page = scene.album->GetFirstPage(); page; page = scene.album->GetNextPage(page)) {
        page->Request(&kSheet, DRM_HQ_ONLY, kColorRgb24);
        ASSERT_TRUE(becomesReady(scene, page));
        if (page->GetPageIndex() == 5) afterSix = heapBytes() - before;
    }
    // 6 pages with 2 photos each: of the 20 pages, only the last six still hold their files open.
    EXPECT_EQ(openFilesIn(folder.path()), 12);
    // From the sixth page on, memory may grow by no more than a fifth, although 14 more pages were
    // drawn.
    EXPECT_LE(heapBytes() - before, afterSix * 12 / 10);

    const auto isKept = [&](int index) { return scene.album->GetPage(index)->IsReady(&kSheet, DQ_HIGH, kColorRgb24); };
    // Pages 14 to 19 are the six that are left. They are asked without a step, so nothing is drawn
    // anew.
    EXPECT_TRUE(!isKept(13) && isKept(14));
    // Asking for 14 again makes 15 the oldest. The request for 0 then needs a place and pushes out
    // 15 instead of 14.
    for (const int index : {14, 0}) scene.album->GetPage(index)->Request(&kSheet, DRM_HQ_ONLY, kColorRgb24);
    EXPECT_TRUE(isKept(14) && !isKept(15)) << "asking again makes a page the youngest";
}

}  // namespace
}  // namespace DozezUveraEngine
