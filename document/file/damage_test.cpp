// Project files are outside input: whatever they hold ends in a project or in null.

#include <pthread.h>

#include "document/file/limits.h"
#include "document/file/test_every_key.h"
#include "document/file/test_projects.h"
#include "testing/mutate.h"

namespace ProjectEngine {
namespace {

// Fixture for books whose bytes are damaged or stretched to extremes. A test hands bytes to
// loadFile and can run whatever opens through use, which draws the pages, copies, saves and loads
// again. How a page looks is not compared: what fails a test here is a crash, a refused save or a
// changed page count.
class DamagedFile : public LoadedBook {
protected:
    void writePictures() const {
        // The folder has to exist before photos/a.jpg is written into it.
        std::filesystem::create_directory(m_folder / "photos");
        for (const char* name : {"bg.jpg", "photos/a.jpg", "mask.png", "tile.png"})
            writePhoto(m_folder / name, quartersPicture(32, 24));
    }

    // It need not come out.
    static void render(IPage* page) {
        constexpr __tag_rect kRegion = {0, 0, 64, 64};
        page->SetDisplaySize(kRegion.right, kRegion.bottom);
        Picture picture(kRegion.right, kRegion.bottom);
        MBITMAP bitmap = bitmapOf(picture);
        // Region and bitmap are both 64 by 64, so the drawing has room for the whole region. A
        // page that cannot be prepared is skipped, and what Get answers is ignored.
        if (prepare(page, kRegion)) page->Get(&kRegion, &bitmap, kQualityHigh);
    }

    // All that is done with a book that opens.
    void use(IProject* project) const {
        for (int32_t i = 0; i < project->GetPageCount(); ++i) render(pageOf(project, i));
        const auto copy = adopt(project->Copy());
        // The copy is saved, not the project itself, so the page count below compares the original
        // with a copy that went through writer and reader. A failed ASSERT leaves only this
        // method; the calling test goes on.
        ASSERT_TRUE(copy->Save());
        const auto reloaded = load();
        ASSERT_TRUE(reloaded);
        EXPECT_EQ(reloaded->GetPageCount(), project->GetPageCount());
    }
};

TEST_F(DamagedFile, ACutFileIsRefused) {
    const std::string example = built(kExampleProject);
    // Tries each proper prefix, from no bytes at all to all but the last one. The whole file is
    // left out, since that one is expected to load.
    for (size_t size = 0; size < example.size(); ++size) {
        EXPECT_FALSE(loadFile(example.substr(0, size))) << size;
        // The property reader opens the book's path by itself, without a project, so it has to
        // cope with the same cuts. It must report an empty section for each of them.
        EXPECT_EQ(CPrjProperty(m_widePath.c_str()).GetPropertySection(nullptr, 0), 0) << size;
    }
}

TEST_F(DamagedFile, WhatLoadsCanBeShownCopiedAndSaved) {
    writePictures();
    const std::vector samples = {buildProject(kExampleProject).bytes, buildProject(kEveryKey).bytes};
    forEachMutation(samples, 1500, [&](std::vector<uint8_t>& bytes) {
        const auto project = loadFile({bytes.begin(), bytes.end()});
        CPrjProperty properties(m_widePath.c_str());
        // Set before the check for null, so that the property code also runs on bytes that no
        // project came out of.
        properties.SetPropertyString(u"A", u"1");
        if (!project) return;
        // Save may refuse damaged bytes. If it answers true, what it wrote must still open as a
        // project.
        if (properties.Save()) {
            EXPECT_TRUE(load());
        }
        use(project);
    });
}

// Damaged bytes seldom get past the reader. Here the text stays well formed: each damaged byte of a list of zeros puts
// an extreme number in the place of one value.
TEST_F(DamagedFile, AnyNumberCanBeShownCopiedAndSaved) {
    writePictures();
    // Hexadecimal digits without the mark, which is already copied from the layout. As 32 bits,
    // 80000000 is the least integer, ffffffff is -1 and fffff000 is -4096. This list and the next
    // must stay equally long, because one modulus serves both.
    const char* integers[] = {"0",     "1",        "2",        "3",        "ff",      "7fff",
                              "10000", "7fffffff", "80000000", "ffffffff", "fffff000"};
    // 0, 1, -1, 1e4, 2^31, 1e300, -1e300, 1e-5, the least and the largest number, and none.
    const char* doubles[] = {"0",
                             "f03f",
                             "f0bf",
                             "88c340",
                             "e041",
                             "9c7500883ce4377e",
                             "9c7500883ce437fe",
                             "f168e388b5f8e43e",
                             "100000000000000",
                             "ffffffffffffef7f",
                             "f87f"};
    TestSections sections = sectionsOf(built(kEveryKey));
    // Drops the section's head of 8 bytes; layoutSection puts one around the changed text again.
    const std::string layout = sections[0].bytes.substr(8);
    // One choice byte for each marked value, integers and doubles together.
    const size_t values = std::ranges::count(layout, '#') + std::ranges::count(layout, '~');

    forEachMutation({std::vector<uint8_t>(values)}, 300, [&](std::vector<uint8_t>& choices) {
        // A mutation may change the length. Bringing it back keeps choices[value++] in range, and
        // the added zeros mean "leave this value alone".
        choices.resize(values);
        std::string text;
        for (size_t at = 0, value = 0; at < layout.size(); ++at) {
            text += layout[at];
            if (layout[at] != '#' && layout[at] != '~') continue;
            const size_t choice = choices[value++];
            if (choice == 0) continue;
            // value has already moved on by one, so it varies the pick from place to place. For
            // the first value of a layout, choice 7 gives index (7 + 1) % 11 = 8, and x{#9}
            // becomes x{#80000000}.
            text += (layout[at] == '#' ? integers : doubles)[(choice + value) % std::size(integers)];
            // Skips the old digits: the loop's ++at then lands on the closing brace, which is
            // copied as usual.
            at = layout.find('}', at) - 1;
        }
        sections[0].bytes = layoutSection(text);
        const auto project = loadFile(fileOf(sections));
        // The text is still well formed, so an odd number alone is no reason to refuse the book.
        ASSERT_TRUE(project);
        use(project);
    });
}

std::string repeated(const std::string& text, size_t times) {
    std::string all;
    while (times-- > 0) all += text;
    return all;
}

std::string hex(size_t number) {
    char digits[20];
    // snprintf fills the buffer and returns the length before the string is built from both.
    // hex(1000) gives "#3e8"; a 64-bit number needs at most 18 bytes with its mark and NUL.
    return {digits, static_cast<size_t>(std::snprintf(digits, sizeof digits, "#%zx", number))};
}

std::string projectOf(const std::string& pages, TestSections resources = {}) {
    // The layout goes in front of the other sections.
    resources.insert(resources.begin(), {"lyot", layoutSection("proj{subs{" + pages + "}}")});
    return fileOf(resources);
}
std::string pageWith(const std::string& objects, const std::string& key = "page") {
    return key + "{size{x{#9}y{#9}}subs{" + objects + "}}";
}
// nestedObjects(2) is objt{subs{objt{subs{}}}}, which is two levels deep.
std::string nestedObjects(size_t depth) { return repeated("objt{subs{", depth) + repeated("}}", depth); }
std::string shows(size_t page) { return "pobj{osiz{x{#9}y{#9}}pgid{" + hex(page) + "}}"; }

// Each PL page shows the next so many times; the last one names page `last`.
std::string chain(size_t pages, size_t last, size_t times = 1) {
    std::string text;
    // PL pages are named from 0, so the i-th one shows number i, its successor. chain(3, 0) makes
    // a ring 0, 1, 2, 0, while in chain(3, 3) the last one names a page that does not exist.
    for (size_t i = 1; i <= pages; ++i) text += pageWith(repeated(shows(i < pages ? i : last), times), "plpg");
    return text;
}

std::string withCount(const char* tag, size_t at) {
    TestSections sections = sectionsOf(built(kExampleProject));
    // Overwrites one big number in a section's head. At 16 in the fonts, for example, it is the
    // record count, and readFontSection then stops at the first entry the bytes cannot fill.
    sectionIn(sections, tag).replace(at, 4, words({0xFFFFFFFF}));
    return fileOf(sections);
}

// The phone's threads have small stacks. The sanitizers' frames are larger than ours.
void onSmallStack(std::function<void()> work) {
    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
#ifndef __SANITIZE_ADDRESS__
    // 512 << 10 is 524,288 bytes, so deep recursion on a nested file would show up as a crash.
    pthread_attr_setstacksize(&attributes, 512 << 10);
#endif
    pthread_t thread;
    // A lambda without captures converts to the plain function pointer that pthread_create takes;
    // the work travels through the void pointer.
    const auto run = [](void* function) -> void* { return (*static_cast<decltype(work)*>(function))(), nullptr; };
    ASSERT_EQ(pthread_create(&thread, &attributes, run, &work), 0);
    // work lives in this frame and refers to the caller's variables, so the thread must end before
    // this returns.
    pthread_join(thread, nullptr);
    pthread_attr_destroy(&attributes);
}

TEST_F(DamagedFile, IllWillEndsWithinTheLimits) {
    std::string designSizes;
    std::u16string properties = u"[ProjectEngine]\r\n";
    // Widths run from 100 to 1,000,000 in steps of 100, so no two sizes are equal and none can be
    // merged as a duplicate.
    for (size_t i = 1; i <= 10'000; ++i) designSizes += "lipg{size{x{" + hex(100 * i) + "}y{#3e8}}}";
    for (size_t i = 0; i < 100'000; ++i) properties += toUtf16("key" + std::to_string(i) + "=1\r\n");
    const std::string layout = layoutSection("proj{subs{page{}}}");

    // Of what loads, a second save shows how much was taken.
    const struct {
        const char* why;
        std::string file;
        bool loads;
        // Text to look for in the saved bytes, and how often it must occur there. The defaults
        // suit a book with a single page.
        std::string counted = "page{";
        size_t count = 1;
    } cases[] = {
        {"a table without end", built(kExampleProject).replace(28, 4, words({0xFFFFFFFF})), false},
        {"a layout without end", withCount("lyot", 4), false},
        {"a layout outside the file", built(kExampleProject).replace(36, 4, words({0xFFFFFFFF})), false},
        {"texts without end", withCount("text", 16), true},
        {"paths without end", withCount("path", 16), true, "file{", 0},
        {"fonts without end", withCount("font", 16), true},
        {"blobs without end", withCount("data", 12), true},
        {"100,000 nested objects", projectOf(pageWith(nestedObjects(100'000))), false},
        {"as deep as may be", projectOf(pageWith(nestedObjects(63))), true, "objt{", 63},
        {"one deeper", projectOf(pageWith(nestedObjects(64))), false},
        {"as deep across PL pages", projectOf(pageWith(shows(0)) + chain(31, 99)), true, "plpg{", 31},
        {"one deeper across them", projectOf(pageWith("objt{subs{" + shows(0) + "}}") + chain(31, 99)), false},
        {"100,000 nested unknown keys", projectOf(pageWith(repeated("what{", 100'000) + repeated("}", 100'000))), true},
        {"a chain of 1,000 PL pages", projectOf(pageWith(shows(0)) + chain(1000, 1000)), false},
        {"a ring of them", projectOf(pageWith(shows(0)) + chain(1000, 0)), false},
        {"a ring that no page reaches", projectOf(pageWith("") + chain(1000, 0)), true, "plpg{", 0},
        {"30 that each show the next twice", projectOf(pageWith(shows(0)) + chain(30, 30, 2)), true, "plpg{", 30},
        {"one megabyte named by 1,000 nodes",
         projectOf(pageWith(repeated("objt{usdt{#12c}}", 1000)),
                   {{"data", blobSection(300, 1, std::string(1 << 20, 'x'))}}),
         false},
        {"1,000 blobs over the same megabyte",
         projectOf(pageWith("objt{usdt{#200}}"), {{"data", blobSection(300, 1000, std::string(1 << 20, 'x'))}}), true,
         "usdt{"},
        {"1,000 sections over the same bytes", fileHead(1000) + repeated("lyot" + words({0}), 1000) + layout, true},
        {"10,000 design sizes", projectOf("page{sclm{#1}hlyt{" + designSizes + "}}"), true, "lipg{", kMostDesignSizes},
        {"100,000 properties", projectOf(pageWith(""), {{"data", blobSection(1, 1, utf16Bytes(properties))}}), true,
         utf16Bytes(u"=1\r\n"), 100'000},
    };
    for (const auto& c : cases) {
        // Each case gets its own thread, and a failed ASSERT in the lambda ends just that case. On
        // depth, the limit is 63 levels below a page: one pobj plus 31 pairs of plpg and pobj
        // makes 63, and one more object around them is refused.
        onSmallStack([&] {
            const auto project = loadFile(c.file);
            ASSERT_EQ(project != nullptr, c.loads) << c.why;
            if (!project) return;
            // The value is 2 so that this property is not counted among the 100,000 that end in
            // =1.
            EXPECT_TRUE(project->SetPropertyString(u"new", u"2")) << c.why;
            // Only the case that counts usdt{ may have this save refused.
            EXPECT_TRUE(CPrjProperty(m_widePath.c_str()).Save() || c.counted == "usdt{") << c.why;
            use(project);

            // Has to follow use, whose saved copy is what gets counted.
            const std::string saved = stored();
            size_t count = 0;
            for (size_t at = saved.find(c.counted); at != saved.npos; at = saved.find(c.counted, at + 1)) ++count;
            EXPECT_EQ(count, c.count) << c.why;
        });
    }
}

// Else a save would answer true, and the book would never open again.
TEST_F(DamagedFile, TheWriterStopsWhereTheReaderDoes) {
    const auto addObject = [this](IElement* parent) {
        parent->InsertObject(-1, adopt(PE_CreateObject(m_book.context)));
    };
    // Follows first children down to an object that has none. A PL object goes on in the PL page
    // it shows; for other objects RetainPLPage gives null and the walk takes their own first
    // child.
    const auto deepest = [](IProject* project) {
        auto object = objectOf(project);
        while (object->GetObjectCount() > 0 || object->BePLObject()) {
            const auto plPage = adopt(object->RetainPLPage());
            object = adopt(plPage ? plPage->RetainSubObject(0) : object->RetainSubObject(0));
        }
        return object;
    };
    const std::string megabyte = utf16Bytes(std::u16string(1 << 19, u'x'));
    // 28 is the head of 20 bytes plus the two words after it. The pages name this one text with
    // desc{#1}, so 64 pages count as 64 megabytes although it is stored once.
    const std::string texts = words({20}) + "text" + words({28 + megabyte.size(), 1, 1, 1, 0}) + megabyte;
    const struct {
        const char* why;
        // The two files differ by as little as the limit allows where nodes and depth are counted:
        // one node, or one level (61 against 62 nested objects).
        std::string atTheLimit, beyond;
        std::function<void(IProject*)> grow;
    } cases[] = {
        {"nodes", projectOf(pageWith(repeated("objt{subs{gndi{}}}", kMostNodes / 2 - 1) + "objt{}")),
         projectOf(pageWith(repeated("objt{subs{gndi{}}}", kMostNodes / 2))),
         [&](IProject* project) { addObject(objectOf(project)); }},
        {"depth", projectOf(pageWith(shows(0)) + pageWith(nestedObjects(61), "plpg")),
         projectOf(pageWith(shows(0)) + pageWith(nestedObjects(62), "plpg")),
         [&](IProject* project) { addObject(deepest(project)); }},
        {"bytes in nodes", projectOf(repeated("page{desc{#1}}", 64), {{"text", texts}}),
         projectOf(repeated("page{desc{#1}}", 65), {{"text", texts}}),
         [](IProject* project) { project->SetDescription(u"x"); }},
        {"bytes in the file", projectOf(pageWith("")),
         projectOf(pageWith(""), {{"ptch", std::string(kMostFileBytes, 0)}}),
         [](IProject* project) {
             // The user data alone is as large as a whole file may be, so the head and the layout
             // push the save past the limit. The cast below needs that limit to fit in an int32_t.
             std::vector<uint8_t> bytes(kMostFileBytes);
             const tagPEUserData data{.length = static_cast<int32_t>(bytes.size()), .data = bytes.data()};
             project->SetUserData(&data);
         }},
    };
    for (const auto& c : cases) {
        EXPECT_FALSE(loadFile(c.beyond)) << c.why;
        const auto project = loadFile(c.atTheLimit);
        ASSERT_TRUE(project) << c.why;
        EXPECT_TRUE(project->Save()) << c.why;
        // Taken after the save at the limit and before growing, to show that a refused save leaves
        // the stored bytes as they were.
        const std::string saved = stored();
        c.grow(project);
        EXPECT_FALSE(project->Save()) << c.why;
        // Compared inside EXPECT_TRUE, because EXPECT_EQ would print both files on a mismatch.
        EXPECT_TRUE(stored() == saved) << c.why;
    }
}

}  // namespace
}  // namespace ProjectEngine
