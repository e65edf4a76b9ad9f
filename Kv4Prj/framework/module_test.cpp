// The module file, and what the module makes of it.

#include <gtest/gtest.h>

#include "Kv4Prj/framework/modules/module_file.h"
#include "Kv4Prj/framework/modules/module_list.h"
#include "testing/book.h"
#include "testing/mutate.h"

namespace {

// Writes a module file into a test folder and opens a list on it. Each read drops the list before
// it, so a test should use a module only until its next read.
struct ModuleFile : testing::Test {
    IKv4Module* read(const std::string& elements) {
        writeFile(folder / "module.xml", "<module>" + elements + "</module>");
        list.release();
        list.Attach(new CKVModuleList(wide(folder / "module.xml")));
        IKv4Module* module = nullptr;
        EXPECT_EQ(list->GetModule(0, &module), 0) << elements;
        return module;
    }
    // Also checks, at each use, that the answered length is that of the stored text. "none" shows
    // that the fallback was taken.
    static std::string property(IKv4Module& module, const char16_t* name) {
        CQuvStringW value;
        const int32_t length = module.GetPropString(name, value, u"none");
        EXPECT_EQ(length, value.GetLength());
        return toUtf8(value);
    }

    TestFolder folder;
    CKVAutoPtr<CKVModuleList> list;
};

}  // namespace

TEST_F(ModuleFile, NamesTheModule) {
    // An empty or absent id means 91, while a text that is no number gives 0. The element's name
    // may be in either case, and the last of two elements wins.
    for (const auto& [text, id] : {std::pair("<ModID></ModID>", 91),
                                   {"<modid>12</modid>", 12},
                                   {"<ModID>x</ModID>", 0},
                                   {"", 91},
                                   {"<ModID>3</ModID><ModID>4</ModID>", 4}})
        EXPECT_EQ(read(text)->GetID(), id) << text;
    IKv4Module* module = read("<ModName>Book</ModName><Description>d</Description><THUMB>t.png</THUMB><paperlist/>");
    EXPECT_EQ(toUtf8(module->GetName()) + toUtf8(module->GetDescription()) + toUtf8(module->GetThumb()), "Bookdt.png");
    // These calls answer 0 for success and 1 for failure, and a null out pointer counts as a
    // failure.
    IKv4Module* found = nullptr;
    EXPECT_EQ(list->GetModuleByID(91, &found), 0);
    EXPECT_EQ(found, module);
    EXPECT_EQ(list->GetModuleByID(92, &found), 1);
    EXPECT_EQ(list->GetModule(1, &found), 1);
    EXPECT_EQ(list->GetModule(0, nullptr), 1);
}

// An element with "prop_" in its name is kept under that name less its first five characters:
// "prop_x" becomes "x", and "myprop_x" becomes "p_x". Of two with one name the later wins, so x is
// 12. Lookups mind the case, so "X" finds nothing, and "prop_" leaves no name to ask for.
TEST_F(ModuleFile, KeepsPropertiesByTheirNames) {
    IKv4Module& module = *read(
        "<prop_>nothing</prop_><prop_x>1</prop_x><prop_x>12</prop_x><myprop_x>2.5</myprop_x><prop_word>abc</prop_word>"
        "<other>3</other><prop_long>" +
        std::string(256, 'a') + "</prop_long>");
    EXPECT_EQ(property(module, u"x") + property(module, u"p_x") + property(module, u"X"), "122.5none");
    EXPECT_EQ(property(module, u""), "none");
    EXPECT_EQ(property(module, u"long"), std::string(255, 'a')) << "as much as a value may hold";
    // The fallback is for missing names alone. A property that is there but holds no number reads
    // as 0, not 7.
    EXPECT_EQ(module.GetPropInt(u"x", 7), 12);
    EXPECT_EQ(module.GetPropInt(u"word", 7), 0) << "a text, but no number";
    EXPECT_EQ(module.GetPropInt(u"missing", 7), 7);
    EXPECT_DOUBLE_EQ(module.GetPropDouble(u"p_x", 7), 2.5);
}

// Catalogs are numbered from 0, and those without a code or with a capital in the element's name
// take no number. The seven fields are joined by '/' in the order code, type, smallimg, bigimg,
// ptimg, text, sort. An empty field keeps its slash, so "a/t/////9" has four empty ones between
// type and sort.
TEST_F(ModuleFile, NumbersThePrintServicesCatalogs) {
    IKv4Module* module = read(
        "<prop_printservice printflag='2'><catalog code='a' type='t' sort='9'/><catalog type='no code'/>"
        "<Catalog code='wrong name'/><catalog code='b' smallimg='s' bigimg='b' ptimg='p' "
        "text='x'/></prop_printservice>");
    EXPECT_EQ(property(*module, u"printservice"), "2");
    EXPECT_EQ(property(*module, u"printservice0"), "a/t/////9");
    EXPECT_EQ(property(*module, u"printservice1"), "b//s/b/p/x/");
    EXPECT_EQ(property(*module, u"printservice2"), "none");
    // When no catalog has a code, flag 1 turns into 0 and flag 2 into -1, while 3 stays. With
    // catalogs, as above, 2 stays 2.
    for (const auto& [flag, without] : {std::pair("1", "0"), {"2", "-1"}, {"3", "3"}})
        EXPECT_EQ(
            property(*read("<prop_printservice printflag='" + std::string(flag) + "'><catalog/></prop_printservice>"),
                     u"printservice"),
            without);
}

TEST_F(ModuleFile, RecommendsTheFirstTemplateWhoseRangeHoldsTheScale) {
    IKv4Module& module = *read(
        "<RecommendTemplate subtype='1' ScalMin='1' ScalMax='2'>10</RecommendTemplate>"
        "<RecommendTemplate subtype='1' ScalMin='0.5' ScalMax='3'>20</RecommendTemplate>");
    for (const auto& [scale, id] : {std::pair(1.5, 10), {1.0, 20}, {2.0, 20}, {1.0000005, 20}, {0.5, 0}, {3.1, 0}})
        EXPECT_EQ(module.GetRecommendTemplateID(1, scale), id) << scale;
    EXPECT_EQ(module.GetRecommendTemplateID(2, 1.5), 0);
}

// Steps are parted by ",;". After the last comes the first again, and a page that isn't listed
// also leads to the first. "2;5" lacks the comma and so counts as the single step 2. Without steps
// the order is 3, then 5, then the end, where the call answers false.
TEST_F(ModuleFile, OrdersTheWizardsPages) {
    const struct {
        const char* steps;
        std::vector<std::pair<KV_PAGE_ID, KV_PAGE_ID>> order;
    } cases[] = {{"2,;5,;7", {{5, 7}, {7, 2}, {9, 2}, {2, 5}}},
                 {"2;5", {{2, 2}, {5, 2}}},
                 {"", {{0, 3}, {2, 3}, {3, 5}, {4, 3}, {5, -1}}}};
    for (const auto& [steps, order] : cases)
        for (const auto& [current, expected] : order) {
            // Starts at -1, so the last case also holds when the call leaves `next` alone.
            KV_PAGE_ID next = -1;
            IKv4Module* module = read("<prop_createprjstep>" + std::string(steps) + "</prop_createprjstep>");
            EXPECT_EQ(module->GetWzCreatePrjNextStep(current, next), expected >= 0);
            EXPECT_EQ(next, expected) << steps << " after " << current;
        }
}

// A list that found no file must not remember that as its final state: the same object sees the
// module once the file is there.
TEST_F(ModuleFile, IsReadAgainWhileItIsMissing) {
    const CKVAutoPtr<CKVModuleList> early = adopt(new CKVModuleList(wide(folder / "late.xml")));
    EXPECT_EQ(early->GetModuleCount(), 0);
    writeFile(folder / "late.xml", kModuleXml);
    EXPECT_EQ(early->GetModuleCount(), 1);
}

// Nothing is asserted about what is read. Damaged bytes may give any module or none, as long as
// the reader comes back.
TEST_F(ModuleFile, SurvivesDamage) {
    const std::string good =
        "<m><ModID>91</ModID><ModName>n</ModName><prop_a>b</prop_a><prop_printservice printflag='1'><catalog code='c' "
        "type='t'/></prop_printservice><RecommendTemplate subtype='1' ScalMin='1' "
        "ScalMax='2'>3</RecommendTemplate></m>";
    forEachMutation({{good.begin(), good.end()}}, 400, [&](std::vector<uint8_t>& bytes) {
        writeFile(folder / "damaged.xml", {bytes.begin(), bytes.end()});
        readModuleFile(wide(folder / "damaged.xml"));
    });
}

namespace {

// Lays each word out with its lowest byte first: 0x9990 becomes 90 99 00 00.
std::vector<uint8_t> tagBlock(std::initializer_list<uint32_t> words) {
    std::vector<uint8_t> bytes;
    for (const uint32_t word : words)
        for (int shift = 0; shift < 32; shift += 8) bytes.push_back(static_cast<uint8_t>(word >> shift));
    return bytes;
}

// Thirteen lines of UTF-16, 16 bytes each with "\n\r" at the end, then nine 32-bit numbers and six
// doubles: 208 + 36 + 48 = 292 bytes. The last two words, 0 and 0x3FF80000, are the low and high
// halves of the double 1.5.
std::vector<uint8_t> descriptionText() {
    std::vector<uint8_t> bytes;
    for (char line = 'a'; line <= 'm'; ++line)
        for (const char unit : {'l', 'i', 'n', 'e', ' ', line, '\n', '\r'})
            bytes.insert(bytes.end(), {uint8_t(unit), 0});
    const auto numbers = tagBlock({1, 2, 3, 4, 5, 6, 7, 8, 9, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0x3FF80000});
    bytes.insert(bytes.end(), numbers.begin(), numbers.end());
    return bytes;
}

}  // namespace

// The ending has to be in lower case, come last and have its dot.
TEST(PackedProject, IsToldByItsName) {
    for (const auto& [path, packed] :
         {std::pair(u"/a/b.zqrv", true), {u"b.ZQRV", false}, {u"b.zqrv.prj", false}, {u"zqrv", false}, {u"", false}})
        EXPECT_EQ(IsV3File(path), packed) << toUtf8(path);
}

// After the magic number and one more word comes the count of records, each with a tag, a length
// and its data. A value of 5 under tag 0x9990 gives flag 1. A flag read before the block turns out
// too short stays set, though the answer is false. The length 0xFFFFFFF8 matters because 20 +
// 0xFFFFFFF8 wraps to 12 in 32 bits, which would look like a place inside the block.
TEST(PackedProject, ReadsItsFlagAndNothingBeyondTheBlock) {
    const struct {
        const char* why;
        std::vector<uint8_t> block;
        bool readable;
        int32_t flag;
    } cases[] = {
        {"one record", tagBlock({0xF0FFFFFF, 0, 1, 0x9990, 4, 5}), true, 1},
        {"a flag of 0", tagBlock({0xF0FFFFFF, 0, 1, 0x9990, 4, 0}), true, 0},
        {"another tag before it", tagBlock({0xF0FFFFFF, 0, 2, 0x9991, 4, 7, 0x9990, 4, 1}), true, 1},
        {"too short to look at", tagBlock({0xF0FFFFFF, 0, 1, 0x9990, 4}), true, 0},
        {"another magic number", tagBlock({0xF0FFFFFE, 0, 1, 0x9990, 4, 5}), false, 0},
        {"no records", tagBlock({0xF0FFFFFF, 0, 0xFFFFFFFF, 0x9990, 4, 5}), true, 0},
        {"more records than the block holds", tagBlock({0xF0FFFFFF, 0, 2, 0x9990, 4, 5}), false, 1},
        {"a length beyond the end", tagBlock({0xF0FFFFFF, 0, 1, 0x9990, 0xFFFFFFF8, 5}), false, 0},
    };
    for (const auto& [why, block, readable, flag] : cases) {
        tagProjectInfo info;
        EXPECT_EQ(info.UnArchiveTagData(block.data(), static_cast<uint32_t>(block.size())), readable) << why;
        EXPECT_EQ(info.flag, flag) << why;
    }
    EXPECT_TRUE(tagProjectInfo().UnArchiveTagData(nullptr, 100));
}

// The stored texts don't include their line ends. One byte less cuts into the last double, and
// that is enough for a refusal.
TEST(PackedProject, ReadsThirteenLinesAndTheNumbersBehindThem) {
    std::vector<uint8_t> text = descriptionText();
    tagProjectInfo info;
    ASSERT_TRUE(info.UnArchiveSerialize(text.data(), static_cast<uint32_t>(text.size())));
    EXPECT_EQ(info.texts[0], u"line a");
    EXPECT_EQ(info.texts[12], u"line m");
    EXPECT_EQ(info.words[8], 9);
    EXPECT_DOUBLE_EQ(info.numbers[5], 1.5);
    EXPECT_FALSE(info.UnArchiveSerialize(text.data(), static_cast<uint32_t>(text.size() - 1)));
}

// Both readers get each damaged input, so each also meets data laid out for the other.
TEST(PackedProject, SurvivesDamage) {
    const std::vector<uint8_t> text = descriptionText();
    const std::vector<uint8_t> block = tagBlock({0xF0FFFFFF, 0, 3, 0x9991, 4, 7, 0x9990, 4, 1, 0x12, 0});
    forEachMutation({text, block}, 1000, [](std::vector<uint8_t>& bytes) {
        tagProjectInfo info;
        info.UnArchiveTagData(bytes.data(), static_cast<uint32_t>(bytes.size()));
        info.UnArchiveSerialize(bytes.data(), static_cast<uint32_t>(bytes.size()));
    });
}
