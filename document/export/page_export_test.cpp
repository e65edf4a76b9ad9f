/*
 * Tests saving a page as a picture, in one call and in steps, and the description of user images
 * for the animation. The fixture loads the example project, puts a red and a blue photo into two
 * of its cells and saves to page.jpg in the test's folder. The tests then read single pixels to
 * see which photo, background or title is there. They also check what a save must leave as it was:
 * the display size, the old file and the number of files in the folder.
 */
#include "document/test_scene.h"
#include "testing/full_disk.h"
#include "testing/public_codecs.h"
#include "testing/stream.h"

using namespace ProjectEngine;

namespace {

// The example, with a red and a blue photo.
class Export : public Scene {
protected:
    void SetUp() override {
        writePhoto(m_folder / "bg.jpg", plainPicture(64, 64, kGrey));
        writePhoto(m_folder / "red.jpg", plainPicture(320, 240, kRed));
        writePhoto(m_folder / "blue.jpg", plainPicture(320, 240, kBlue));
        load(kExampleProject);
        ASSERT_TRUE(layer(1)->SetFSRef(path("red.jpg").c_str()) && layer(2)->SetFSRef(path("blue.jpg").c_str()));
    }

    // The side serves as width and height. The name is the same each time, so a second save
    // replaces the first.
    bool save(const __tag_rect* part = nullptr, int side = 600, uint32_t format = kFormatJpeg) {
        return m_page->Save(side, side, part, kMediumFile, format, path("page.jpg").c_str(), 90);
    }
    Picture saved() const {
#ifdef ZEL_ORACLES
        // Here a decoder other than the program's own reads the file, so an error shared by its
        // reader and writer would show.
        return readWithLibjpeg(readFile(m_folder / "page.jpg"));
#else
        return readPhoto(m_folder / "page.jpg");
#endif
    }
};

// Looks for anything but the grey background along one row: for a height of 600 that is row 562.
bool hasTitle(const Picture& page) {
    for (int x = 0; x < page.width; ++x)
        if (!hasColor(page, x, page.height * 2250 / 2400, kGrey)) return true;
    return false;
}

struct Counter final : IDataObserver {
    void OnDataReady(IDataProvider*) override { ++calls; }
    int calls = 0;
};

}  // namespace

TEST_F(Export, WritesThePageWithoutItsPlaceholders) {
    const Picture onScreen = render(300);
    // On screen the title's placeholder is visible although no text was set. The saved page must
    // lack it.
    ASSERT_TRUE(hasTitle(onScreen));
    Counter observer;
    m_page->AddObserver(&observer);
    // The second round starts from what the first one left behind.
    for (int round = 0; round < 2; ++round) {
        ASSERT_TRUE(save());
        const Picture page = saved();
        ASSERT_EQ(std::pair(page.width, page.height), std::pair(600, 600));
        EXPECT_TRUE(hasColor(page, 150, 300, kRed));
        EXPECT_TRUE(hasColor(page, 450, 300, kBlue));
        EXPECT_FALSE(hasTitle(page));
    }
    // The observer of the page is not told of the pixels that are made for a save.
    EXPECT_EQ(observer.calls, 0);
    m_page->RemoveObserver(&observer);

    __tag_size display;
    m_page->GetDisplaySize(&display.cx, &display.cy);
    // The save was made at 600, and afterwards the page shows itself at 300 as before, down to the
    // pixel.
    EXPECT_EQ(display, (__tag_size{300, 300}));
    EXPECT_EQ(render(300), onScreen);

    // With a text of its own the title is no placeholder any more and is saved too.
    ASSERT_TRUE(text(3)->SetText(u"Our wedding") && save());
    EXPECT_TRUE(hasTitle(saved()));
}

TEST_F(Export, EndsWhenThePixelsAreThereAlready) {
    ASSERT_TRUE(m_page->RemoveObject(object(3)));
    // The page is rendered at the very size of the save, so its first step may find the pixels
    // ready.
    render(600);
    EXPECT_TRUE(save());
    EXPECT_TRUE(save());
}

TEST_F(Export, APartGoesIntoAStreamInSteps) {
    const TestStream stream;
    // It reaches over the page at the top and at the right, and what remains is 300 x 600.
    const __tag_rect rightHalf{300, -20, 900, 600};
    // Nothing has been started, so there is nothing to step.
    EXPECT_EQ(m_page->SaveDostep(), kNotReady);
    ASSERT_TRUE(m_page->SaveStart(600, 600, &rightHalf, kMediumStream, kFormatJpeg, stream.handle, 90));
    Result step = kOk;
    while (step == kOk) step = m_page->SaveDostep();
    EXPECT_EQ(step, kFinished);
    // A finished save keeps saying so until SaveEnd; after that it is as if none had been started.
    EXPECT_EQ(m_page->SaveDostep(), kFinished);
    m_page->SaveEnd();
    EXPECT_EQ(m_page->SaveDostep(), kNotReady);

    writeFile(m_folder / "page.jpg", stream.content());
    const Picture half = saved();
    ASSERT_EQ(std::pair(half.width, half.height), std::pair(300, 600));
    // This is the point 450, 300 of the whole page, in the blue photo.
    EXPECT_TRUE(hasColor(half, 150, 300, kBlue));
}

TEST_F(Export, LeavesOutTheBleedWhenAskedTo) {
    // The bleed takes 1200 of the 2400, so the half with the blue photo is left, and both points
    // must be blue.
    const tagPaperInfo_v2 paper{.width = 2400, .height = 2400, .bleed = {1200, 0, 0, 0}};
    ASSERT_TRUE(m_page->SetPaperInfo(&paper) && m_page->SetDataOutputMode(kOutputWithoutBleed) && save(nullptr, 200));
    EXPECT_TRUE(hasColor(saved(), 30, 100, kBlue));
    EXPECT_TRUE(hasColor(saved(), 170, 100, kBlue));
}

TEST_F(Export, AFailureLeavesTheOldImageWhole) {
    ASSERT_TRUE(save(nullptr, 100));
    const std::string old = readFile(m_folder / "page.jpg");
    const size_t files = m_folder.entries();
    // It begins at 700, beyond the page's 600, so nothing of it is left after the cut.
    const __tag_rect outside{700, 0, 800, 100};
    MBITMAP bitmap{};
    const auto abandon = [this] {
        EXPECT_TRUE(m_page->SaveStart(600, 600, nullptr, kMediumFile, kFormatJpeg, path("page.jpg").c_str(), 90));
        // Steps until the folder has a new entry, so that the save is ended while its own file is
        // there. Ending it has to remove that file and keep the old one. The attempt returns
        // false, like the failures it shares the table with.
        for (const size_t before = m_folder.entries(); m_folder.entries() == before && m_page->SaveDostep() == kOk;) {
        }
        m_page->SaveEnd();
        return false;
    };
    // The temporary FullDisk lives until the end of the whole return expression, so it still holds
    // while save runs.
    const std::pair<const char*, std::function<bool()>> kCases[] = {
        {"a full disk", [&] { return FullDisk(2000), save(); }},
        {"another format", [&] { return save(nullptr, 600, kFormatPng); }},
        {"an empty part", [&] { return save(&outside); }},
        {"no size", [&] { return save(nullptr, 0); }},
        {"another kind", [&] { return m_page->Save(600, 600, nullptr, kMediumBitmap, kFormatJpeg, &bitmap, 90); }},
        {"an empty path", [&] { return m_page->Save(600, 600, nullptr, kMediumFile, kFormatJpeg, u"", 90); }},
        {"ended while it writes", abandon},
    };
    // After each attempt the old file has the same bytes, no file is left over, and the page has
    // its display size back. So the cases do not depend on one another.
    for (const auto& [why, attempt] : kCases) {
        EXPECT_FALSE(attempt()) << why;
        EXPECT_EQ(readFile(m_folder / "page.jpg"), old) << why;
        EXPECT_EQ(m_folder.entries(), files) << why;
        __tag_size display;
        m_page->GetDisplaySize(&display.cx, &display.cy);
        EXPECT_EQ(display, (__tag_size{2400, 2400})) << why;
    }
}

TEST_F(Export, ACancelledRequestEndsIt) {
    ASSERT_TRUE(m_page->SaveStart(600, 600, nullptr, kMediumFile, kFormatJpeg, path("page.jpg").c_str(), 90));
    // Cancelling through the page drops the save as well, so the next step finds none.
    m_page->CancelRequest();
    EXPECT_EQ(m_page->SaveDostep(), kNotReady);
}

TEST_F(Export, ACutOrMissingPhotoLeavesItsCellEmpty) {
    // The first 300 bytes are kept. Unlike the picture of a single photo, a page is still saved
    // when a photo cannot be read, and the grey background shows in its cell.
    writeFile(m_folder / "red.jpg", readFile(m_folder / "red.jpg").substr(0, 300));
    std::filesystem::remove(m_folder / "blue.jpg");
    ASSERT_TRUE(save());
    EXPECT_TRUE(hasColor(saved(), 150, 300, kGrey));
    EXPECT_TRUE(hasColor(saved(), 450, 300, kGrey));
}

TEST_F(Export, DescribesUserImagesForTheAnimation) {
    // The area is the right half of the paper, 1200 x 2400, so the scale is min(300 / 1200, 1000 /
    // 2400) = 0.25.
    const tagAnimationJsonParam space{.width = 300, .height = 1000, .area = {1200, 0, 2400, 2400}};
    EXPECT_EQ(m_project->GetAnimationJson(&space), nullptr);
    // The copy goes in front before any object has the type, so it gets no entry, and the page
    // itself moves to index 1 with the numbers 3 and 4.
    ASSERT_TRUE(m_project->InsertPage(0, adopt(m_page->Copy())));
    object(2)->SetObjectType(kUserImageObject);
    transformOf(object(2))->Rotate(-90);
    char16_t* json = m_project->GetAnimationJson(&space);
    std::string compact = toUtf8(ViewOf(json));
    UtilStrFree(json);
    // Quotes and white space are dropped, so the comparison does not depend on the layout of the
    // text.
    std::erase_if(compact, [](char c) { return c == '"' || std::isspace(c); });
    // At 0.25 the centre 150, 300 stands for 600, 1200 counted from the area's corner, and 275 x
    // 450 for 1100 x 1800. The turn by -90 comes out as 270.
    EXPECT_EQ(compact,
              "{animationlist:[{pidlist:[3,4],pw:300,ph:1000,animation:"
              "[{t:0,w:275.000000,h:450.000000,a:270,dx:150.000000,dy:300.000000,file:blue.jpg}]}]}");
}

#ifdef ZEL_ORACLES
TEST_F(Export, TheAnimationNamesAPhotoWhateverItIsCalled) {
    // A quote and a backslash have a meaning in JSON, and the third character is not ASCII.
    const std::string name = "a\"b\\ü.jpg";
    std::filesystem::rename(m_folder / "blue.jpg", m_folder / name);
    ASSERT_TRUE(adopt(object(2)->RetainLayer())->SetFSRef(toUtf16(m_folder / name).c_str()));
    object(2)->SetObjectType(kUserImageObject);
    const tagAnimationJsonParam space{.width = 300, .height = 300};
    char16_t* json = m_project->GetAnimationJson(&space);
    // A share file gets one byte for each unit.
    writeFile(m_folder / "in", std::string(ViewOf(json).begin(), ViewOf(json).end()));
    UtilStrFree(json);
    // With -j jq prints the bare string without a line end, so its output can be compared with the
    // name byte by byte.
    const std::string command = "jq -j '.animationlist[].animation[].file' " + m_folder / "in > " + m_folder / "out";
    ASSERT_EQ(std::system(command.c_str()), 0);
    EXPECT_EQ(readFile(m_folder / "out"), name);
}
#endif
