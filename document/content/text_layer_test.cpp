/*
 * Checks texts from the outside: a test loads the example project or a page written out in the
 * file format, changes a text through its interface, and then compares rendered pictures or the
 * answers of getters. Many go through saveAndReopen as well, so that what is stored has to yield
 * the same as what was shown. Where a text lies in a picture is read by inkOf, which counts dark
 * pixels.
 */
#include "document/content/text_layer.h"

#include "document/file/project_file.h"
#include "document/node/context.h"
#include "document/node/object.h"
#include "document/node/page.h"
#include "document/node/project.h"
#include "document/test_scene.h"

using namespace ProjectEngine;

namespace {

constexpr int kTitle = 3;  // in the example

// GetText answers below 0 for a placeholder or an emptied text, and the buffer is then not read.
std::string textOf(IText* text) {
    char16_t buffer[300];
    return text->GetText(buffer, 300) < 0 ? "(none)" : toUtf8(buffer);
}

tagPEFont fontOf(IText* text) {
    tagPEFont font;
    EXPECT_TRUE(text->GetFont(&font));
    return font;
}

// Around all that is not white.
__tag_rect inkOf(const Picture& page) {
    // Starts as an empty rectangle, which a union leaves out, so a white page gives back the empty
    // one.
    __tag_rect ink{};
    for (int y = 0; y < page.height; ++y)
        for (int x = 0; x < page.width; ++x)
            if (const __tag_rect pixel{x, y, x + 1, y + 1}; page.at(x, y)[2] < 200) Zel_UnionRect(&ink, &ink, &pixel);
    return ink;
}

using Text = Scene;

}  // namespace

TEST_F(Text, TheSampleComesBackWhenTheUserEmptiesTheText) {
    load(kExampleProject);
    std::u16string longSample;
    while (longSample.size() < 200) longSample += u"Our summer";
    const auto title = text(kTitle);
    for (const std::u16string& sample : {std::u16string(u"Our summer"), longSample}) {
        // Only the second round sets a sample of its own, while the text is waiting; its leading
        // white space has to go.
        if (sample == longSample) {
            ASSERT_TRUE(title->SetPlaceholderText((u" \t" + sample).c_str()));
        }
        const Picture waiting = render(300);
        EXPECT_EQ(textOf(title), "(none)");

        ASSERT_TRUE(title->SetText(u"  Hello"));
        EXPECT_FALSE(object(kTitle)->BePlaceholder());
        EXPECT_EQ(textOf(title), "Hello");
        EXPECT_NE(render(300), waiting);

        ASSERT_TRUE(title->SetText(u" \r\n "));
        EXPECT_TRUE(object(kTitle)->BePlaceholder());
        EXPECT_EQ(render(300), waiting);
        // Only a text that is no placeholder answers its words, so the flag is lifted for a moment
        // to read the sample.
        object(kTitle)->SetPlaceholder(false);
        EXPECT_EQ(textOf(title), toUtf8(sample));
        object(kTitle)->SetPlaceholder(true);
    }
    EXPECT_FALSE(title->SetPlaceholderText(u"\t\r\n "));
}

TEST_F(Text, AnswersWordsThatEqualItsSample) {
    load(kExampleProject);
    const auto title = text(kTitle);
    EXPECT_EQ(textOf(title), "(none)");
    // The same words count as typed here, because the text is still a placeholder; SetText must
    // not return early.
    ASSERT_TRUE(title->SetText(u"Our summer"));
    EXPECT_EQ(textOf(title), "Our summer");
    ASSERT_TRUE(title->SetText(u""));
    EXPECT_TRUE(object(kTitle)->BePlaceholder());
}

TEST_F(Text, ShrinksUntilAllWordsFitItsBox) {
    const auto pageWith = [&](const std::string& words) {
        loadPage(R"(objt{ @at(0, 0) subs{ txti{ text{@t(")" + words +
                 R"(")} font{@f("DejaVu Sans", 200)} bdtx{#1} awrp{#1} wrpw{@i(1200)} limh{@i(300)} } } })");
        return render(300);
    };
    std::string tooManyForAThird;
    for (int i = 0; i < 40; ++i) tooManyForAThird += "Xyz ";
    // The pictures can differ only if the last word is drawn, so the text has to shrink below 66,
    // a third of its 200.
    EXPECT_NE(pageWith(tooManyForAThird + "last"), pageWith(tooManyForAThird));
    const __tag_rect one = inkOf(pageWith("Xyz")), many = inkOf(pageWith("Xyz Xyz Xyz Xyz Xyz Xyz Xyz Xyz"));
    EXPECT_LT(many.bottom - many.top, 1.5 * (one.bottom - one.top));
    EXPECT_GT(many.right - many.left, 2 * (one.right - one.left));
    saveAndReopen();
    tagPEFont font;
    ASSERT_TRUE(text(0)->GetFont(&font));
    EXPECT_EQ(font.height, 200);
}

TEST_F(Text, WithoutASampleItStaysEmpty) {
    loadPage(R"(objt{ @at(0, 0) subs{ txti{ text{@t("Hello")} font{@f("DejaVu Sans", 200)} } } })");
    char16_t buffer[3];
    // Without a buffer the full length is answered; three units hold two letters and the
    // terminator.
    EXPECT_EQ(text(0)->GetText(nullptr, 0), 5);
    EXPECT_EQ(text(0)->GetText(buffer, 3), 2);
    EXPECT_TRUE(ViewOf(buffer) == u"He");
    ASSERT_TRUE(text(0)->SetText(nullptr));
    saveAndReopen();
    EXPECT_EQ(textOf(text(0)), "(none)");
    EXPECT_FALSE(object(0)->BePlaceholder());
    EXPECT_EQ(inkOf(render(100)), __tag_rect{});
}

TEST_F(Text, CanBeTappedWhereItWasEmptied) {
    // Once a text that begins at the origin, once one in a bounded box around it.
    for (const char* keys : {"", "bdtx{#1} wrpw{@i(2000)}"}) {
        loadPage(R"(objt{ @at(0, 0) subs{ txti{ text{@t("Hello")} font{@f("DejaVu Sans", 200, center)} )" +
                 std::string(keys) + "} } }");
        ASSERT_TRUE(text(0)->SetText(nullptr));
        // Each round ends with saveAndReopen, so the second one taps the page as it was stored.
        for (const char* when : {"now", "opened again"}) {
            m_page->SetDisplaySize(600, 600);
            const auto isHit = [&](__tag_point point) { return adopt(m_page->FindObjByPtRetain(&point)) != nullptr; };
            EXPECT_TRUE(isHit({315, 310})) << when << ' ' << keys;
            EXPECT_FALSE(isHit({0, 0})) << when << ' ' << keys;
            saveAndReopen();
        }
    }
}

TEST_F(Text, ItsBoxIsPlacedByItsSwitches) {
    // Where the text's left, top, right or bottom edge lies, or its middle, as a share of its extent.
    constexpr struct {
        const char* keys;
        tagDPOINT share, at;
    } kCases[] = {
        {"bdtx{#1} valg{#0}", {0, 0}, {-1000, -500}},
        {"bdtx{#1} valg{#1} algn{#1}", {1, 1}, {1000, 500}},
        {"bdtx{#1} algn{#2}", {0.5, 0.5}, {0, 0}},
        {"awrp{#1} valg{#1} algn{#1}", {0.5, 0.5}, {1000, 500}},
        {"algn{#1}", {0, 0}, {0, 0}},
    };
    for (const auto& c : kCases) {
        loadPage(R"(objt{ @at(0, 0) subs{ txti{ text{@t("Hello")} font{@f("DejaVu Sans", 200)}
                                                wrpw{@i(2000)} limh{@i(1000)})" +
                 std::string(c.keys) + "} } }");
        const tagTransInfo box = infoOf(layer(0));
        // With an extent of 0 the two checks below could pass by themselves, so the text must have
        // been measured.
        EXPECT_GT(box.rx, 400);
        // dx and dy are the middle of the box: a share of 0 goes back by half the extent to the
        // left or top edge.
        EXPECT_NEAR(box.dx + (c.share.x - 0.5) * box.rx, c.at.x, 1e-9) << c.keys;
        EXPECT_NEAR(box.dy + (c.share.y - 0.5) * box.ry, c.at.y, 1e-9) << c.keys;
    }
}

TEST_F(Text, ANewAlignmentShowsAtOnce) {
    loadPage(R"(objt{ @at(0, 0) subs{ txti{ text{@t("A long first line\nend")} font{@f("DejaVu Sans", 200)}
                                            bdtx{#1} wrpw{@i(2200)} limh{@i(1000)} } } })");
    // The box of 2200 fills pixels 10 to 230 of 240, so the text first touches its left edge and
    // later its right.
    EXPECT_NEAR(inkOf(render(240)).left, 10, 2);
    tagPEFont font = fontOf(text(0));
    font.align = tagPEFont::kRight;
    ASSERT_TRUE(text(0)->SetFont(&font));
    const Picture shown = render(240);
    EXPECT_NEAR(inkOf(shown).right, 230, 2);
    // inkOf sees the longest line alone; comparing with the reopened page covers the short one.
    saveAndReopen();
    EXPECT_EQ(render(240), shown) << "also the short line has moved";
}

TEST_F(Text, WithoutABoxOrASizeShowsWhatItWillShowWhenOpenedAgain) {
    loadPage(R"(objt{ @at(0, 0) subs{ txti{ text{@t("Some words that wrap")} font{@f("DejaVu Sans", 200)}
                                            bdtx{#1} wrpw{@i(900)} limh{@i(1000)} } } })");
    // The twin has drawn with a real box and size before they are taken away, so anything left
    // over would show in the comparison.
    render(240);
    tagPEFont font = fontOf(text(0));
    font.height = 0;
    ASSERT_TRUE(text(0)->SetWrapWidth(0) && text(0)->SetFont(&font));
    const Picture shown = render(240);
    saveAndReopen();
    EXPECT_EQ(render(240), shown);
}

TEST_F(Text, WithoutAFactoryAllIsStoredAndNothingDrawn) {
    // Fetched before the context is replaced by one without it.
    const auto factory = m_book.context->GetITextRendererFactory();
    m_book.context = adopt(PE_CreateContext());
    load(kExampleProject);
    tagPEFont font = fontOf(text(kTitle));
    font.italic = 1;
    // False because nothing can be drawn; the words are stored all the same, as the reopened
    // project shows.
    EXPECT_FALSE(text(kTitle)->SetText(u"Hello"));
    EXPECT_TRUE(text(kTitle)->SetColor(0x102030) && text(kTitle)->SetFont(&font) && text(kTitle)->SetWrapWidth(900));
    EXPECT_EQ(inkOf(render(200)), __tag_rect{});

    m_book.context->SetITextRendererFactory(factory);
    // A twin is made only when the layer is constructed, so the factory takes effect on reopening.
    saveAndReopen();
    EXPECT_EQ(textOf(text(kTitle)), "Hello");
    EXPECT_EQ(text(kTitle)->GetColor(), 0x102030u);
    EXPECT_EQ(text(kTitle)->GetWrapWidth(), 900);
    EXPECT_EQ(fontOf(text(kTitle)).italic, 1);
    EXPECT_NE(inkOf(render(200)), __tag_rect{});
}

TEST_F(Text, KeepsItsFontInAnotherProject) {
    loadPage(R"(objt{ @at(0, 0) subs{ txti{ text{@t("Guest")} font{@f("DejaVu Serif", 50, italic, right)} } } })");
    const auto copied = adopt(object(0)->Copy());
    const auto moved = adopt(m_page->RemoveObjectRetain(0));
    load(kExampleProject);
    ASSERT_TRUE(m_page->InsertObject(-1, copied) && m_page->InsertObject(-1, moved));
    saveAndReopen();
    for (const int index : {kTitle + 1, kTitle + 2}) {
        const tagPEFont font = fontOf(text(index));
        EXPECT_EQ(toUtf8(font.face), "DejaVu Serif");
        EXPECT_EQ(std::tuple(font.height, font.bold, font.italic, font.align), std::tuple(50, 0, 1, tagPEFont::kRight));
    }
    EXPECT_EQ(toUtf8(fontOf(text(kTitle)).face), "DejaVu Sans");
}

TEST_F(Text, TakesNoFaceFromAnotherTextThatNamesTheSameLostFont) {
    // Both texts name an id that the list lacks. Once saving the first enters a face, the second,
    // which names none, must not pick it up under that id.
    loadPage("objt{ subs{ txti{ font{#5} } } } objt{ subs{ txti{ font{#5} } } }");
    const tagPEFont font{.height = 50, .face = u"DejaVu Serif"};
    ASSERT_TRUE(text(0)->SetFont(&font));
    saveAndReopen();
    EXPECT_EQ(toUtf8(fontOf(text(0)).face), "DejaVu Serif");
    EXPECT_EQ(toUtf8(fontOf(text(1)).face), "");
}

TEST_F(Text, FollowsTheProjectsFontWhereItHasNoneOfItsOwn) {
    loadPage(R"(objt{ subs{ txti{ text{@t("Hello")} font{@f("DejaVu Sans", 50)} hght{@i(70)} } } })");
    const auto project = adopt(loadProject(adopt(new CPEContext), path("book.zui").c_str()));
    tagPEFont font{.height = 20, .bold = 1, .face = u"DejaVu Serif"};
    // The text overrides the height alone: its 70 stays, while face and bold follow the list.
    ASSERT_TRUE(project->GetFontList().SetPEFont(1, &font));
    static_cast<CPETextLayer*>(project->GetPage(0)->GetElement(0)->GetImage())->GetFont(&font);
    EXPECT_EQ(std::tuple(toUtf8(font.face), font.height, font.bold), std::tuple("DejaVu Serif", 70, 1));
}
