/*
 * Loads, edits and saves whole project files and compares the results. Sources in a short notation
 * become files through built, and savedAgain loads and saves them, so expectSameFile can ask for
 * the same bytes or for a stated plainer form. Other tests set a value through the interfaces and
 * read it back after a save, or check a single key against its getter. The last ones follow a book
 * through moved folders, failed saves and two writers of one file.
 */
#include <zlib.h>

#include <cmath>
#include <fstream>
#include <regex>

#include "document/file/string_section.h"
#include "document/file/test_every_key.h"
#include "document/file/test_projects.h"

namespace ProjectEngine {
namespace {

using ProjectFile = LoadedBook;

// As text first, so that a difference can be read.
void expectSameFile(const std::string& actual, const std::string& expected, const std::string& why = "") {
    EXPECT_EQ(readable(actual), readable(expected)) << why;
    // Compared outside EXPECT_EQ so that a failure does not print the raw bytes. It still catches
    // a difference that the readable form does not show.
    EXPECT_TRUE(actual == expected) << why;
}

TEST_F(ProjectFile, ComesBackByteForByte) {
    const std::string example = savedAgain(built(kExampleProject));
    EXPECT_EQ(example.size(), 1004u);
    // Size and checksum pin the exact bytes. The comparisons below would not notice a change that
    // alters built and the saver in the same way.
    EXPECT_EQ(crc32(0, reinterpret_cast<const Bytef*>(example.data()), example.size()), 0xdcc59bd2);

    // From a book with every key down to a project that has nothing but its version.
    for (const std::string& source :
         {std::string(kExampleProject), std::string(kEveryKey), modelBookSource(3), std::string("proj{vrsn{#1}}")})
        expectSameFile(savedAgain(built(source)), built(source));
}

// Or nobody would see whether a new one is saved.
TEST(EveryKey, HasAValueInTheBookOfThatName) {
    std::ifstream keys(ZEL_SOURCES "/document/file/keys.h");
    const std::regex key(R"re(packKey\("(\w+)"\))re");
    int found = 0;
    for (std::string line; std::getline(keys, line);) {
        std::smatch match;
        if (!std::regex_search(line, match, key)) continue;
        ++found;
        const std::string name = match[1];
        if (name == "nloc") continue;  // it is only read
        // The word boundaries keep a short key from being found inside a longer word.
        EXPECT_TRUE(std::regex_search(std::string(kEveryKey), std::regex("\\b" + name + "\\b"))) << name;
    }
    // Without this the test would pass if keys.h could not be opened or its lines no longer
    // matched the pattern, since the loop would then check nothing.
    EXPECT_GT(found, 50);
}

TEST_F(ProjectFile, ACopySavesTheSameBytes) {
    // A path that led nowhere stays with the original.
    std::string everyKey(kEveryKey);
    const std::string nowhere = R"(file{@rawpath("Q\\nowhere")} )";
    // If the text were no longer in the source, find would return npos and erase would throw, so
    // the exception cannot go stale unnoticed.
    everyKey.erase(everyKey.find(nowhere), nowhere.size());
    for (const std::string& source : {modelBookSource(3), everyKey}) {
        const std::string file = built(source);
        const auto copy = adopt(loadFile(file)->Copy());
        // The file is emptied before the copy is saved, so the bytes compared below must come from
        // the copy and not from the book that was loaded.
        store("");
        ASSERT_TRUE(copy->Save());
        expectSameFile(stored(), file);
    }
}

TEST(StringSection, HoldsEqualTextsOnce) {
    StringTable texts;
    EXPECT_EQ(texts.add(u"ab"), 1);
    EXPECT_EQ(texts.add(u"c"), 2);
    EXPECT_EQ(texts.add(u"ab"), 1);
    std::vector<uint8_t> bytes;
    texts.appendSection(bytes, SectionTag::Texts);
    // Equal texts share number 1, so two entries remain. In UTF-16 "ab" takes 6 bytes with its
    // closing zero, which is why "c" starts at 6. It ends at 10, and two zero bytes fill the
    // section up to 12.
    EXPECT_EQ(std::string(bytes.begin(), bytes.end()),
              words({20}) + "text" + words({48, 1, 2, 1, 0, 2, 6}) + std::string("a\0b\0\0\0c\0\0\0\0\0", 12));
}

// Saving what was read cannot show two keys that were exchanged.
TEST_F(ProjectFile, EachSwitchReachesItsOwnValue) {
    // These helpers bring getters of three interfaces to one signature, so that one table can hold
    // them. RetainLayer hands out a reference, which adopt takes over.
    const auto on = [](auto getter) { return [getter](IObject* object) -> bool { return (object->*getter)(); }; };
    const auto onLayer = [](auto getter) {
        return [getter](IObject* object) -> bool { return (adopt(object->RetainLayer()).get()->*getter)(); };
    };
    const auto onPlace = [](auto getter) {
        return [getter](IObject* object) -> bool { return (transformOf(object).get()->*getter)(); };
    };
    // Each case sets one key, either in the object or in its image layer, and names the getter
    // that must notice it.
    const struct {
        std::string objectKey, layerKey;
        std::function<bool(IObject*)> value;
    } cases[] = {
        {"visi{#0}", "", on(&IObject::IsVisible)},         {"enab{#0}", "", on(&IObject::IsEnable)},
        {"lock{#2}", "", on(&IObject::IsLockFlagOn)},      {"ccvs{#0}", "", on(&IObject::CanShowHide)},
        {"ccop{#0}", "", on(&IObject::CanChgOpacity)},     {"catt{#0}", "", on(&IObject::CanAttach)},
        {"cczo{#0}", "", on(&IObject::CanChgZorder)},      {"ccpd{#0}", "", on(&IObject::CanChgPadding)},
        {"padd{#0}", "", on(&IObject::IsUsePadding)},      {"shdw{}", "", on(&IObject::BeDropShadow)},
        {"plch{#7}", "", on(&IObject::BePlaceholder)},     {"cnmv{#0}", "", onPlace(&ITransform::CanMove)},
        {"cnrz{#0}", "", onPlace(&ITransform::CanResize)}, {"cnrt{#0}", "", onPlace(&ITransform::CanRotate)},
        {"", "arot{#1}", onLayer(&ILayer::AutoRotate)},    {"", "ilim{#1}", onLayer(&ILayer::IsLimited)},
        {"", "zoom{#1}", onLayer(&ILayer::IsFitIn)},       {"", "ccop{#0}", onLayer(&ILayer::CanChgOpacity)},
        {"", "uimg{#1}", onLayer(&ILayer::IsUserImage)},   {"", "eort{#1}", onLayer(&ILayer::UseExifOrientation)},
    };
    for (const auto& c : cases) {
        // The first object is plain and the second has the one key, so their answers differ only
        // if the key reached the value behind this getter. A key that was swapped with another
        // would still be saved back unchanged.
        const auto project =
            loadFile(built(onePage("objt{subs{imgi{}}} objt{" + c.objectKey + "subs{imgi{" + c.layerKey + "}}}")));
        ASSERT_TRUE(project);
        EXPECT_NE(c.value(objectOf(project, 0)), c.value(objectOf(project, 1))) << c.objectKey << c.layerKey;
    }
}

std::string stringSection(const std::string& tag, size_t encoding, const std::string& string) {
    // The section states its own length: eight words make 32 bytes, and the string follows. The
    // single entry has number 1 and starts at 0.
    return words({24}) + tag + words({32 + string.size(), encoding, 1, 0xABCD, 1, 0}) + string;
}

TEST_F(ProjectFile, OtherPeoplesContainersHoldTheSameProject) {
    const std::string example = built(kExampleProject);
    // Puts other bytes in place of one section and leaves the rest of the example as it was.
    const auto with = [&](const std::string& tag, const std::string& bytes) {
        TestSections sections = sectionsOf(example);
        sectionIn(sections, tag) = bytes;
        return fileOf(sections);
    };
    TestSections backwards = sectionsOf(example);
    std::reverse(backwards.begin(), backwards.end());
    std::string spaced;
    // Each character is followed by one white space, in turn a blank, a tab, a return and a line
    // feed. The text grows by two per step, so half its length counts the characters done so far.
    for (const char c : sectionsOf(example)[0].bytes.substr(8)) spaced += {c, " \t\r\n"[spaced.size() / 2 % 4]};
    // The name has 11 bytes and is filled up to 32. With the four words before it that makes the
    // 48 of the record, and with the first word and the 20 bytes in front the section comes to 72.
    const std::string narrowFont = words({1, 96, 0, 0x01000000, 0x02000000}) + "DejaVu Sans" + std::string(21, 0);

    const std::pair<const char*, std::string> cases[] = {
        {"sections in another order", fileOf(backwards)},
        {"an unknown section", with("ptch", "whatever")},
        {"another version", std::string(example).replace(4, 4, "\7\7\7\7")},
        {"white space inside every word", with("lyot", layoutSection(spaced))},
        {"big-endian texts", with("text", stringSection("text", 2, utf16Bytes(u"Our summer", ByteOrder::Big)))},
        {"8-bit paths", with("path", stringSection("path", 0, "$$CZUI\\bg.jpg"))},
        {"fonts of 48 bytes", with("font", words({20}) + "font" + words({72, 48, 1}) + narrowFont)},
    };
    // Differences of the container must not survive: whichever way the file was packed, a save
    // gives the bytes of the example.
    for (const auto& [why, file] : cases) expectSameFile(savedAgain(file), example, why);
}

// Both texts are in the notation that built understands: what is loaded, and what a save must make
// of it.
struct Rewrite {
    const char* why;
    std::string source, saved;
};

TEST_F(ProjectFile, OddKeysAreSavedInTheirPlainForm) {
    const auto object = [](const std::string& keys) { return onePage("objt{" + keys + "}"); };
    const auto content = [&](const std::string& node) { return object("subs{" + node + "}"); };
    // A page in scale mode 1 with the given sizes. The list of objects is left out when it is
    // empty, as a save would do.
    const auto scaled = [](const std::string& sizes, const std::string& objects) {
        return "proj{vrsn{#1} subs{page{sclm{#1}" + sizes + (objects.empty() ? "" : "subs{" + objects + "}") + "}}}";
    };
    // The height is fixed at 1000, so the width alone decides the ratio.
    const auto item = [](const std::string& key, int width, const std::string& rest = "") {
        return key + "{size{@xy(" + std::to_string(width) + ", 1000)}" + rest + "}";
    };
    const std::string square = "hlyt{" + item("lipg", 1000) + "}";
    const std::string text = R"(text{@t("a")} font{@f("DejaVu Sans", 9)})";
    const std::string plain = "objt{tran{@m(2, 2, 0, 0)} subs{txti{" + text + "hght{#7} mnfh{#1} wrpw{#2} limh{#3}}" +
                              "tilm{styl{#1} osiz{@xy(4, 5)}}}} pobj{catt{#0} osiz{@xy(6, 7)}}";
    // In the design sizes, 2000 by 1000 and 4000 by 2000 share the ratio 2, so the later one goes,
    // as does the one without a size, and 1000 by 1000 moves to the front. In the frame,
    // osiz{x{#2}} replaces 1 by 1 with 2 by 0, because a size starts from zero. The second text
    // box matches the first by its ratio: it changes limh from 2 to 3 and leaves wrpw at 1.
    const Rewrite cases[] = {
        {"unknown keys", object("abcd{e{f{#1}}g{#2}} lang{#1} name{'m'y\" page\"}"), object("name{\"my page\"}")},
        {"children where they may not stand",
         "proj{subs{objt{} page{size{y{#64}z{#5}x{#64}} subs{txti{} page{} objt{subs{polm{}}}}}}}", object("")},
        {"PL keys of an ordinary object", object("pgid{?} osiz{?}"), object("")},
        {"a later layer and mask replace the first", content("gndi{} rctm{} imgi{} ovlm{}"), content("imgi{} ovlm{}")},
        {"numbers that mean nothing",
         content("imgi{flip{#5} zoom{#3} buft{#3} nloc{#1} opct{#1ff}} rctm{grdt{gang{@i(720)}} zilv{?}}"),
         content("imgi{} rctm{}")},
        {"a 0 that changes nothing", object("otyp{#2} plch{#0} subs{imgi{arot{#1} arot{#0}}}"),
         object("otyp{#2} subs{imgi{arot{#1}}}")},
        {"the top byte of a colour", object("padd{#ff123456}"), object("padd{#123456}")},
        {"any other clip type", onePage("pobj{plct{#5}}"), onePage("pobj{catt{#0} plct{#0} osiz{@xy(0, 0)}}")},
        {"any other tile style", content("tili{styl{#0}}"), content("tili{styl{#1} osiz{@xy(0, 0)}}")},
        {"numbers that are not finite", object("zilv{~f07f} tran{tm00{~40} tm11{~f87f} tm22{~40}}"),
         object("tran{tm00{~40}}")},
        {"ids that name nothing", object("prid{#9} usdt{#9} subs{imgi{file{#9}}}"), content("imgi{}")},
        {"a fitted photo has no matrix", content("imgi{tran{@m(2, 2, 0, 0)}}"), content("imgi{}")},
        {"only masks and placed photos keep the identity",
         object("tran{tm11{~f03f}} subs{imgi{zoom{#2} tran{tm11{~f03f}}} rctm{tran{tm11{~f03f}}}}"),
         content("imgi{zoom{#2} tran{tm00{~f03f}}} rctm{tran{tm00{~f03f}}}")},
        {"a path that leads nowhere makes a user's photo", content(R"(imgi{file{@rawpath("x")} uimg{#0}})"),
         content(R"(imgi{file{@rawpath("x")} uimg{#1}})")},
        {"design sizes are sorted, and of one ratio the first stays",
         scaled("hlyt{" + item("lipg", 2000) + "what{}" + item("lipg", 1000) + "lipg{size{@xy(4000, 2000)}} lipg{}}",
                ""),
         scaled("hlyt{" + item("lipg", 1000) + item("lipg", 2000) + "}", "")},
        {"a later frame replaces, a later text box adds",
         scaled(square, "pobj{hlpl{" + item("lnpl", 1000, "osiz{@xy(1, 1)}") + item("litl", 1000, "osiz{x{#2}}") +
                            "} subs{txti{" + text + "hlyt{" + item("litx", 1000, "wrpw{#1} limh{#2}") +
                            "litx{limh{#3} size{@xy(500, 500)}}}}}}"),
         scaled(square, "pobj{catt{#0} hlpl{" + item("lnpl", 1000, "osiz{@xy(2, 0)}") + "} subs{txti{" + text +
                            "hlyt{" + item("litx", 1000, "wrpw{#1} limh{#3} mnfh{#0} hght{#9}") + "}}}}")},
        {"nodes without a list keep their plain keys", scaled(square, plain), scaled(square, plain)},
        {"and so does a page", scaled("size{@xy(8, 9)}", plain), scaled("size{@xy(8, 9)}", plain)},
    };
    for (const Rewrite& c : cases) expectSameFile(savedAgain(built(c.source)), built(c.saved), c.why);
}

TEST_F(ProjectFile, APLPageBelongsToTheFirstObjectThatNamesIt) {
    // A PL object that names the given page, or none for a negative number. This is also the form
    // in which a refused claim is saved.
    const auto shows = [](int page) {
        return "pobj{catt{#0}" + (page < 0 ? "" : "pgid{@i(" + std::to_string(page) + ")}") + "osiz{@xy(9, 9)}}";
    };
    const auto plPage = [](const std::string& name, const std::string& objects = "") {
        return "plpg{name{" + name + "} sclm{#0} size{@xy(9, 9)}" + (objects.empty() ? "" : "subs{" + objects + "}") +
               "}";
    };
    const std::string page = "page{sclm{#0} size{@xy(100, 100)} subs{" + shows(0) + "}}";
    // PL pages are numbered in the order of the text. In the ring, page 0 gets page 1 first, so
    // the claim of page 1 on page 0 is refused, while the ordinary page may still show page 0. In
    // the last case page 0 is not shown by anyone, so it goes together with page 1, and page 2 is
    // saved as number 0.
    const Rewrite cases[] = {
        {"a later claim", onePage(shows(0) + shows(0), plPage("a")), onePage(shows(0) + shows(-1), plPage("a"))},
        {"no such page", onePage(shows(1), plPage("a")), onePage(shows(-1))},
        {"a ring, before the page that reaches it",
         "proj{subs{" + plPage("a", shows(1)) + plPage("b", shows(0)) + page + "}}",
         onePage(shows(0), plPage("a", shows(1)) + plPage("b", shows(-1)))},
        {"pages that only an unused page shows", onePage(shows(2), plPage("a", shows(1)) + plPage("b") + plPage("c")),
         onePage(shows(0), plPage("c"))},
    };
    for (const Rewrite& c : cases) expectSameFile(savedAgain(built(c.source)), built(c.saved), c.why);
}

// Sets something in the example, saves and loads, and reads it again.
class ComesBack : public LoadedBook {
protected:
    // Places of two objects in the example project, counted from 0.
    static constexpr int32_t kCell = 1, kTitle = 3;

    // Besides the edit itself this checks that the saved file is readable without an error and
    // that a second save repeats it. The project returned is loaded afresh, so what a test reads
    // from it has been through the file.
    CKVAutoPtr<IProject> after(const std::function<void(IProject*)>& edit) {
        const auto project = loadFile(built(kExampleProject));
        edit(project);
        EXPECT_TRUE(project->Save());
        const std::string first = stored();
        EXPECT_EQ(readable(first).find("error: "), std::string::npos) << readable(first);
        expectSameFile(savedAgain(first), first);
        return load();
    }
    static CKVAutoPtr<IText> titleOf(IProject* project) { return adopt(layerOf(project, kTitle)->RetainIText()); }
};

TEST_F(ComesBack, Names) {
    // Names made of the characters that the notation itself uses, such as quotes, braces and
    // backslashes, along with white space and a letter beyond ASCII. The long one repeats them, so
    // that escaping has to hold for whole runs.
    for (const std::string name : {"{", "}", "\\", "\"", "'", " ", "a\tb\r\n", "}{\\\"' \\", "\\ '", "ü",
                                   "\\\\\\\\\\\\\\\\}}}}}}}}''''''''       "}) {
        const auto project = after([&](IProject* book) { objectOf(book)->SetIdentifier(name.c_str()); });
        ASSERT_TRUE(project) << name;
        EXPECT_EQ(objectOf(project)->GetIdentifier(), name);
    }
}

TEST_F(ComesBack, Texts) {
    // Line ends of both kinds, a character outside the basic plane, text that looks like a key,
    // half a surrogate pair and no text at all. Each has to return unit for unit.
    for (const std::u16string text : {u"two\r\nlines\n", u"😀 {#1}", u"half \xD83D a pair", u""}) {
        const auto project = after([&](IProject* book) {
            objectOf(book, kTitle)->SetPlaceholder(false);
            titleOf(book)->SetText(text.c_str());
            book->SetDescription(text.c_str());
        });
        char16_t buffer[32] = {};
        // The length comes without the closing zero, and an empty text is reported as -1. The
        // buffer starts out as zeros, so the comparison below also holds if nothing is written to
        // it.
        EXPECT_EQ(titleOf(project)->GetText(buffer, 32), text.empty() ? -1 : static_cast<int32_t>(text.size()));
        EXPECT_EQ(buffer, text);
        project->GetDescription(buffer, 32);
        EXPECT_EQ(buffer, text);
    }
}

TEST_F(ComesBack, Paths) {
    // Three names of 100 characters and two slashes, 302 in all.
    const std::string deep = std::string(100, 'a') + "/" + std::string(100, 'b') + "/" + std::string(100, 'c');
    for (const std::string& path : {m_folder / "Wait....jpg", m_folder / ".../a.jpg", m_folder / "etc...",
                                    m_folder / "a\\b.jpg", m_folder / deep, "/" + deep, std::string("demo.jpg")})
        for (const PEPathType type : {kPathAbsolute, kPathRelative}) {
            // Each path is tried with both types. Those that have no relative form leading back,
            // such as a name with a backslash or a path that is not absolute, must return
            // unchanged through the other form.
            const auto project = after([&](IProject* book) {
                layerOf(book, kCell)->SetFSRef(toUtf16(path).c_str());
                layerOf(book, kCell)->SetPathType(type);
            });
            EXPECT_EQ(toUtf8(ViewOf(layerOf(project, kCell)->GetFSRef())), path);
        }
}

TEST_F(ComesBack, AMaskOfOneByOne) {
    const auto placeOfMask = [](IProject* book) { return transformOf(adopt(objectOf(book)->RetainMask())); };
    tagTransInfo info;
    const auto project = after([&](IProject* book) { EXPECT_TRUE(placeOfMask(book)->SetInfo(&info)); });
    // Spoiled on purpose, so that the 1 below can come only from the loaded mask. A mask that is
    // exactly the identity has to be stored, or it would return as a mask without a matrix.
    info.rx = 0;
    EXPECT_TRUE(placeOfMask(project)->GetInfo(&info));
    EXPECT_EQ(info.rx, 1);
}

TEST_F(ComesBack, PropertiesWithLineBreaksAndNumbersThatAreNotFinite) {
    const auto project = after([](IProject* book) {
        // The value tries to start a section and a further property. Each return and line feed
        // becomes a blank, so it stays a single line and PrjLocked remains part of the name.
        book->SetPropertyString(u"PrjName", u"Us\r\n[two]\nPrjLocked=1");
        book->SetPropertyString(u"last", u"1");
        objectOf(book)->SetPropertyString(u"role", u"a\nb=c");
        transformOf(objectOf(book))->SetZoomInLevel(INFINITY);
    });
    char16_t lines[80];
    project->GetPropertySection(lines, 80);
    EXPECT_EQ(toUtf8(lines), "EnableFrame=0\r\nPrjName=Us  [two] PrjLocked=1\r\nlast=1\r\n");
    objectOf(project)->GetPropertySection(lines, 80);
    EXPECT_EQ(toUtf8(lines), "role=a b=c\r\n");
    // The infinity that was set is not stored, and the loaded object answers with a finite zoom.
    EXPECT_EQ(transformOf(objectOf(project))->GetZoomInLevel(), 1.2);
}

TEST_F(ProjectFile, RelativePicturesMoveWithTheBookAndStayWhenItIsSavedElsewhere) {
    // Loads the book afresh and joins the paths of its two pictures, so that one comparison covers
    // both.
    const auto picturesOf = [this](const std::string& book) {
        const auto project = load(m_folder / book);
        return toUtf8(layerOf(project, 0)->GetFSRef()) + " " + toUtf8(layerOf(project, 1)->GetFSRef());
    };
    for (const char* folder : {"first", "other/deeper"}) std::filesystem::create_directories(m_folder / folder);
    // Path type 2 asks for the relative form. One picture will lie beside the book and the other
    // in a folder below it.
    const auto project = loadFile(built(onePage(R"(objt{subs{imgi{file{@p("first/a.jpg")} phtp{#2}}}}
                                                   objt{subs{imgi{file{@p("first/below/b.jpg")} phtp{#2}}}})")));
    ASSERT_TRUE(project->SaveAs(toUtf16(m_folder / "first/book.zui").c_str()));

    // The pictures are named relative to the book, so renaming the folder around them must change
    // both resolved paths.
    std::filesystem::rename(m_folder / "first", m_folder / "renamed");
    const std::string moved = m_folder / "renamed/a.jpg " + m_folder / "renamed/below/b.jpg";
    EXPECT_EQ(picturesOf("renamed/book.zui"), moved);
    // Now the book moves and the pictures do not. The stored form has to climb out of two folders,
    // as in ../../renamed/a.jpg, and still name the same files.
    ASSERT_TRUE(load(m_folder / "renamed/book.zui")->SaveAs(toUtf16(m_folder / "other/deeper/book.zui").c_str()));
    EXPECT_EQ(picturesOf("other/deeper/book.zui"), moved);
}

TEST_F(ProjectFile, AFailedSaveLeavesTheOldBookWhole) {
    const std::string example = built(kExampleProject);
    const auto project = loadFile(example);
    // The file on disk holds a different book from the one in memory, so the old content and the
    // new can be told apart after each attempt.
    store(built(modelBookSource(1)));
    expectSavesWholeOrNotAtAll([&] { return project->Save(); }, example);
    // Saving does not create the folder: a missing one makes SaveAs fail.
    EXPECT_FALSE(project->SaveAs(toUtf16(m_folder / "missing/book.zui").c_str()));
}

TEST_F(ProjectFile, TheLoaderAndThePropertyHandleSeeEachOthersChanges) {
    const auto project = loadFile(built(modelBookSource(2)));
    // Opened while the file still has two pages. Its later save must not bring back the page that
    // the project has removed by then.
    CPrjProperty properties(m_widePath.c_str());
    // The removed page comes with a reference, which adopt takes over and releases at once.
    adopt(project->RemovePageRetain(0));
    ASSERT_TRUE(project->Save());
    properties.SetPropertyString(u"PrjName", u"Winter");
    ASSERT_TRUE(properties.Save());

    const auto reloaded = load();
    char16_t name[16] = {};
    reloaded->GetPropertyString(u"PrjName", name, 16);
    EXPECT_EQ(toUtf8(name), "Winter");
    // One page of two is left and the new name is there, so neither save has undone the other.
    EXPECT_EQ(reloaded->GetPageCount(), 1);
}

}  // namespace
}  // namespace ProjectEngine
