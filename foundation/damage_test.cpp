#include <gtest/gtest.h>

#include <filesystem>
#include <string>
#include <vector>

#include "foundation/file_in_jpeg.h"
#include "foundation/pack_file.h"
#include "foundation/text_ini.h"
#include "foundation/wide_string.h"
#include "foundation/xml/node.h"
#include "platform/text.h"
#include "testing/fixture.h"
#include "testing/folder.h"
#include "testing/mutate.h"

// Files come from cards, mails and shops. Whatever they hold, a reader answers, and stays in its memory.

namespace {

using Bytes = std::vector<uint8_t>;

Bytes bytesOf(const std::string& text) { return {text.begin(), text.end()}; }
std::string textOf(const Bytes& bytes) { return {bytes.begin(), bytes.end()}; }

// The check for damaged copies, and for every beginning of a small sample.
void forAllDamage(const Bytes& sample, int count, const std::function<void(Bytes&)>& check) {
    for (size_t size = 0; size < sample.size(); ++size) {
        Bytes cut(sample.begin(), sample.begin() + size);
        check(cut);
    }
    forEachMutation({sample}, count, check);
}

// Thousands of files that each wait for the disk would take minutes.
std::string memoryFolder() {
    return std::filesystem::is_directory("/dev/shm") ? "/dev/shm" : std::filesystem::temp_directory_path().string();
}

const char kXml[] =
    "<?xml version='1.0'?><!-- c --><r a='1' b=\"x&lt;\"><x>text<y/></x><x i='2'><![CDATA[<z>]]></x><n:w> 7 </n:w></r>";

}  // namespace

TEST(Damage, Xml) {
    int good = 0;
    forAllDamage(bytesOf(kXml), 20000, [&](Bytes& bytes) {
        CPubXmlParser parser;
        const bool isGood =
            parser.Open(reinterpret_cast<const char*>(bytes.data()), static_cast<int32_t>(bytes.size()));
        CPubXmlNode root = parser.GetRootNode();
        ASSERT_EQ(root.IsValid(), isGood);
        good += isGood;
        for (CPubXmlNode node = root.GetChild(); node.IsValid(); node = node.NextSibling()) {
            CQuvStringW text;
            uint32_t number;
            node.GetSubDoc(text);
            node.GetContentValue(number);
            for (const char16_t* name : {u"i", u"b", u"a"}) {
                node.GetPropValue(name, text);
                ASSERT_EQ(XmlAttributes(node).text(name), text);
                ASSERT_EQ(XmlAttributes(node).has(name), node.HasAttribute(name));
            }
            node.GetPropValue(u"i", text);
            node.SetPropValue(u"i", u"a longer value");
            node.SetPropValue(u"new", u"");
            node.SetContentValue(u"<>");
            node.AddChild(u"child").SetContentValue(5u);
        }
        root.GetFirstChildByName(u"w", root);
        root.AddChild(u"last");
    });
    EXPECT_GT(good, 100);
}

TEST(Damage, Ini) {
    forAllDamage(bytesOf("[Property]\nName=Tom\n; note\nsize = 5\nrect=01abff\n[Page]\nk=\n"), 20000, [](Bytes& bytes) {
        const std::u16string text = toUtf16(textOf(bytes));
        CTextIniTool tool;
        tool.Parse(0, text.c_str());
        std::u16string written(tool.GetIniStrData(nullptr, 0), u'\0');
        ASSERT_EQ(tool.GetIniStrData(written.data(), static_cast<int32_t>(written.size())), 1);
        char16_t name[4];
        uint8_t record[5];
        tool.GetPropertyString(nullptr, u"Name", nullptr, name, 4);
        tool.GetPropertyStruct(nullptr, u"rect", record, 5);
    });
}

TEST(Damage, PackFile) {
    TestFolder folder(memoryFolder());
    std::filesystem::create_directories(folder / "a/b/in");
    writeFile(folder / "a/b/in/x", "123");
    writeFile(folder / "a/b/in/y", "45678");
    const std::u16string in = toUtf16(folder / "a/b/in"), out = toUtf16(folder / "a/b/out"),
                         pack = toUtf16(folder / "p");
    CKVPackFile packer;
    ASSERT_EQ(packer.Pack(in.c_str(), pack.c_str()), 0);
    forAllDamage(bytesOf(readFile(folder / "p")), 2000, [&](Bytes& bytes) {
        writeFile(folder / "p", textOf(bytes));
        const int32_t result = packer.UnPack(pack.c_str(), out.c_str());
        ASSERT_TRUE(result >= 0 && result <= 12 && result != 4 && result != 7) << result;
        std::filesystem::remove_all(folder / "a/b/out");
    });
    std::filesystem::remove_all(folder / "a/b/in");
    EXPECT_TRUE(std::filesystem::is_empty(folder / "a/b"));
    EXPECT_EQ(folder.entries(), 2u) << "nothing left the folder";
}

TEST(Damage, FileInJpeg) {
    TestFolder folder(memoryFolder());
    const std::string path = folder / "share.jpg";
    const std::u16string jpeg = toUtf16(path), file = toUtf16(folder / "file"), out = toUtf16(folder / "out");
    writeFile(path, readFile(fixturePath("420.jpg")).substr(0, 700));
    writeFile(folder / "file", "12345");
    struct {
        FOJ::_tagInsertHeader head = {24};
        char rest[20] = "record";
    } record;
    ASSERT_TRUE(FOJ::InsertFileOnJpg(jpeg.c_str(), file.c_str(), &record.head));
    forAllDamage(bytesOf(readFile(path)), 2000, [&](Bytes& bytes) {
        writeFile(path, textOf(bytes));
        auto read = record;
        FOJ::GetInsertHead(jpeg.c_str(), &read.head);
        int32_t length;
        FOJ::GetFileToMemOnJpg(jpeg.c_str(), length);
        read = record;
        FOJ::GetFileOnJpg(jpeg.c_str(), out.c_str(), &read.head);
        if (!FOJ::InsertFileOnJpg(jpeg.c_str(), file.c_str(), &record.head)) {
            ASSERT_EQ(readFile(path), textOf(bytes));
        }
    });
}
