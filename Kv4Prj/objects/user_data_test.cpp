// The blocks behind the properties of objects and pages. Their bytes are in files.

#include "Kv4Prj/objects/user_data.h"

#include "testing/plain_book.h"

using namespace ProjectEngine;
using namespace std::string_literals;

namespace {

// The raw block, header included. The first call asks for the size, the second fills the string.
std::string blockOf(IPEType* node) {
    std::string bytes(node->GetUserData(nullptr), '\0');
    tagPEUserData data{.length = static_cast<int32_t>(bytes.size()), .data = bytes.data()};
    node->GetUserData(&data);
    return bytes;
}

// Goes past the property classes, so that a test can plant blocks which they would not write.
void setBlock(IPEType* node, std::string bytes) {
    const tagPEUserData data{.length = static_cast<int32_t>(bytes.size()), .data = bytes.data()};
    node->SetUserData(&data);
}

// As it is stored, with its terminator.
std::string stored(const std::u16string& text) {
    return {reinterpret_cast<const char*>(text.c_str()), 2 * (text.size() + 1)};
}

// The machine's own byte order, which user_data.cpp requires to be little-endian. The explicit
// length keeps the zero bytes.
std::string number(uint32_t value) { return {reinterpret_cast<const char*>(&value), 4}; }

// The order of the members matters: the project is made from files, and page and object are looked
// up in the project.
class UserData : public testing::Test {
protected:
    PlainBook files;
    CKVAutoPtr<IKv4Prj> project = files.rawProject("@page(Page1, @cell(0, 0, 600, 400))");
    IPage* page = PH::GetSubPage(project->GetPePrj(), 0);
    IObject* object = PH::GetSub(page, 0);
};

TEST_F(UserData, OfAnObjectIsALongHeaderAndTheText) {
    EXPECT_EQ(CObjUserData(object).GetPropertyInt(u"sec", u"tplObj", -7), -7);
    EXPECT_TRUE(wrapPlainly(object)->SetPropInt(u"tplObj", 1));
    // 0x542c is 21,548, the greatest size and not the actual one. The header is 8 + 1060 bytes,
    // the text 15 units and a terminator, in all 1068 + 32 = 1100. The s suffix keeps the zeros
    // inside the literal.
    EXPECT_EQ(blockOf(object), "\x2c\x54\0\0\1\0\0\0"s + std::string(1060, '\0') + stored(u"[sec]\ntplObj=1\n"));
    EXPECT_EQ(blockOf(object).size(), 1100u);
}

TEST_F(UserData, OfAPageIsAShortHeaderTheLengthAndTheText) {
    EXPECT_TRUE(adopt(project->QueryKvPage(0))->SetPropInt(u"themepage", 1));
    // Both flags start as 1, at bytes 12 and 16. The text has 18 units, so its length is 2 * 19 =
    // 38, and the block has 28 + 4 + 38 = 70 bytes.
    EXPECT_EQ(blockOf(page), "\x1c\0\0\0\0\0\0\0\0\0\0\0\1\0\0\0\1\0\0\0\0\0\0\0\0\0\0\0"s + number(38) +
                                 stored(u"[sec]\nthemepage=1\n"));
    EXPECT_EQ(blockOf(page).size(), 70u);
}

TEST_F(UserData, KeepsTheOrderInWhichKeysWereFirstSet) {
    const auto wrapper = wrapPlainly(object);
    // "b" and "B" are two keys, since the case of a key counts.
    for (const char16_t* key : {u"b", u"a", u"B"}) wrapper->SetPropInt(key, 1);
    // A longer value stays on the line of the old one, and the lines behind it move.
    wrapper->SetPropString(u"b", u"new and longer");
    wrapper->SetPropString(u"a", {});
    CObjUserData(object).SetPropertyString(nullptr, u"x", u"1");
    // "SEC" finds the section "sec", so c joins it in front of "[Property]", though that section
    // was added earlier.
    CObjUserData(object).SetPropertyString(u"SEC", u"c", u"2");
    EXPECT_EQ(blockOf(object).substr(1068), stored(u"[sec]\nb=new and longer\na=\nB=1\nc=2\n[Property]\nx=1\n"));
    EXPECT_EQ(wrapper->GetPropInt(u"a", 5), 5) << "an empty value is no number";
    EXPECT_EQ(wrapper->GetPropString(u"a", u"default"), u"");
    EXPECT_EQ(wrapper->GetPropString(u"absent", u"default"), u"default");
    EXPECT_TRUE(CObjUserData(object).Delete(u"sec", u"b"));
    EXPECT_EQ(blockOf(object).substr(1068), stored(u"[sec]\na=\nB=1\nc=2\n[Property]\nx=1\n"));
}

TEST_F(UserData, OfAPageHasNoLinesForEmptyValues) {
    const auto wrapper = adopt(project->QueryKvPage(0));
    wrapper->SetPropInt(u"a", 1);
    wrapper->SetPropInt(u"b", 2);
    wrapper->SetPropString(u"a", {});
    // The text starts at 32, behind the 28 bytes of the header and the 4 of the length.
    EXPECT_EQ(blockOf(page).substr(32), stored(u"[sec]\nb=2\n"));
}

TEST_F(UserData, ReadsTheOlderPageHeaderAndWritesThePresentOne) {
    // The filler would show up in the new block if any word but the flags were taken over.
    std::string header(288, '\x55');
    header.replace(0, 4, number(288)).replace(12, 8, number(0) + number(9));
    // 9 units and a terminator make 20 bytes. The text has no last line feed, so the next write
    // has to add one before b.
    setBlock(page, header + number(20) + stored(u"[sec]\na=1"));
    const auto wrapper = adopt(project->QueryKvPage(0));
    EXPECT_EQ(wrapper->GetPropInt(u"a", 0), 1);
    EXPECT_FALSE(CPePageUserData(page).IsCanPePageBeCopied());
    EXPECT_TRUE(wrapper->SetPropInt(u"b", 2));
    // The flags 0 and 9 survive, the other words become 0, and the length is 2 * (14 + 1) = 30.
    EXPECT_EQ(blockOf(page), number(28) + std::string(8, '\0') + number(0) + number(9) + std::string(8, '\0') +
                                 number(30) + stored(u"[sec]\na=1\nb=2\n"));
}

TEST_F(UserData, OfTwoWrappersKeepsTheKeysOfBoth) {
    for (const char time : {'\0', '\x11'}) {
        // The text is a lone terminator, hence the length of 2. The second round gives the time
        // words a value, to see that writes carry them over.
        setBlock(page, number(28) + std::string(8, '\0') + number(1) + number(1) + std::string(8, time) + number(2) +
                           std::string(2, '\0'));
        const auto first = adopt(project->QueryKvPage(0)), second = adopt(project->QueryKvPage(0));
        first->SetPropInt(u"a", 1);
        second->SetPropInt(u"b", 2);
        first->SetPropInt(u"c", 3);
        // The writes alternate, so a wrapper that kept the block from its first use would lose the
        // other's key.
        EXPECT_EQ(first->GetPropInt(u"b", 0), 2);
        EXPECT_EQ(second->GetPropInt(u"a", 0) + second->GetPropInt(u"c", 0), 4);
        FILETIME kept{};
        CPePageUserData(page).GetLastModifed(kept);
        // Four bytes of 0x11 read as one number are 0x11111111, which is 0x11 * 0x01010101.
        EXPECT_EQ(kept.dwHighDateTime, time * 0x01010101u) << "nobody changes the time";
    }
}

TEST_F(UserData, RefusesWhatItCouldNotReadBack) {
    const auto wrapper = wrapPlainly(object);
    ASSERT_TRUE(wrapper->SetPropString(u"file", u"a.jpg"));
    const std::string before = blockOf(object);
    // If this were accepted, the rest of the value would be read as a second key.
    EXPECT_FALSE(wrapper->SetPropString(u"file", u"a.jpg\ntplObj=1"));
    EXPECT_FALSE(wrapper->SetPropString(u"file", u"a\r.jpg"));
    // The value alone would fill the text, leaving no room for the section and the key.
    EXPECT_FALSE(wrapper->SetPropString(u"file", std::u16string(10239, u'x').c_str()));
    EXPECT_FALSE(adopt(project->QueryKvPage(0))->SetPropString(u"a", u"1\nb=2"));
    EXPECT_EQ(blockOf(object), before);
    // "[sec]\n" takes 6 units, "file=" 5 and the line feed 1, so the text has exactly 10,239 units
    // and the block its greatest size.
    const std::u16string longest(10239 - 12, u'x');  // the section, the key and the line feed take the rest
    EXPECT_TRUE(wrapper->SetPropString(u"file", longest.c_str()));
    EXPECT_EQ(wrapper->GetPropString(u"file").View(), longest);
    EXPECT_EQ(blockOf(object).size(), 21548u);
}

TEST_F(UserData, GivesTextsBackAsTheyWere) {
    // Blanks at both ends, signs that have a meaning in INI text, a right-to-left mark, and half
    // of a surrogate pair at the end: units must be stored as they are, with no conversion that
    // could replace them.
    for (const char16_t* text :
         {u" Tom ", u"\t", u"   ", u"a=b;[c]", u"\"'\\", u"\u05D0 1\u200F", u"\xD83D\xDE00\xD800"}) {
        SCOPED_TRACE(CQuvStringA(text));
        const auto ofObject = wrapPlainly(object);
        const auto ofPage = adopt(project->QueryKvPage(0));
        EXPECT_TRUE(ofObject->SetPropString(u"name", text));
        EXPECT_TRUE(ofPage->SetPropString(u"name", text));
        EXPECT_EQ(ofObject->GetPropString(u"name", u""), text);
        EXPECT_EQ(ofPage->GetPropString(u"name", u""), text);
    }
}

TEST_F(UserData, KeepsFractionsAndRecordsAsText) {
    const auto wrapper = wrapPlainly(object);
    const uint8_t record[] = {0x01, 0xab, 0xff};
    // The absent record starts with other numbers, so the zeros below must come from the getter.
    uint8_t back[3] = {}, absent[3] = {1, 2, 3};
    EXPECT_TRUE(wrapper->SetPropStruct(u"r", record, 3) && wrapper->GetPropStruct(u"r", back, 3));
    EXPECT_EQ(wrapper->GetPropString(u"r"), u"01abff");
    EXPECT_EQ(std::memcmp(record, back, 3), 0);
    EXPECT_TRUE(wrapper->GetPropStruct(u"absent", absent, 3));
    EXPECT_EQ(absent[0] + absent[1] + absent[2], 0);
    EXPECT_TRUE(wrapper->SetPropDouble(u"d", 0.5));
    EXPECT_EQ(wrapper->GetPropString(u"d"), u"0.500000");
    // Its text has 308 characters, far more than the buffer for whole numbers holds.
    EXPECT_TRUE(wrapper->SetPropDouble(u"huge", 1e300));
    EXPECT_EQ(wrapper->GetPropDouble(u"huge", 0), 1e300);
    EXPECT_EQ(wrapper->GetPropDouble(u"absent", 2.5), 2.5);
}

TEST_F(UserData, HasAHeaderWithFieldsOfItsOwn) {
    CObjUserData data(object);
    int32_t flag = 3;
    // Each buffer has the size of its field: 9 characters and a terminator, 519 units and a
    // terminator.
    char id[10] = {};
    char16_t name[520] = {};
    EXPECT_TRUE(data.SetProperty(u"lockflag", &flag));
    EXPECT_TRUE(data.SetProperty(u"MYID", "123456789"));
    // The answer is true although the identifier is not stored; the read below still finds the
    // nine digits.
    EXPECT_TRUE(data.SetProperty(u"MYID", "1234567890")) << "too long: it changes nothing";
    EXPECT_TRUE(data.SetProperty(u"QW2_BK_ORG_NAME", std::u16string(600, u'n').c_str()));
    EXPECT_FALSE(data.SetProperty(u"other", "1"));
    flag = 0;
    // A new object reads the block from the node, so the checks do not rest on the copy that data
    // holds.
    const CObjUserData stored(object);
    EXPECT_EQ(stored.GetProperty(u"LOCKFLAG", &flag), 4);
    EXPECT_EQ(flag, 3);
    EXPECT_EQ(stored.GetProperty(u"MYID", id), 9);
    EXPECT_STREQ(id, "123456789");
    EXPECT_EQ(stored.GetProperty(u"QW2_BK_ORG_NAME", name), 519);
}

TEST_F(UserData, OfAStrangerHasNoTextWhereItDoesNotFit) {
    const std::string header = number(28) + std::string(24, '\0');
    // In turn: a length past the end, no length at all, only the size word, a size far too great,
    // an odd size, the greatest length, and a single byte. None may yield a text, and each must
    // accept a write that can be read back.
    for (const std::string& block : {header + number(1000) + stored(u"[sec]\na=1"), header, number(28), number(~0u),
                                     number(3) + stored(u"[sec]\na=1"), header + number(~0u) + "ab", "\x1c"s}) {
        setBlock(page, block);
        const auto wrapper = adopt(project->QueryKvPage(0));
        EXPECT_EQ(wrapper->GetPropInt(u"a", 5), 5) << block.size();
        EXPECT_TRUE(wrapper->SetPropInt(u"a", 6));
        EXPECT_EQ(wrapper->GetPropInt(u"a", 5), 6) << block.size();
    }
    // Sizes on both sides of the 1068 bytes of the header, some of them odd, and one beyond the
    // limit of 21,548. Two "[" bytes form the one unit 0x5B5B, so the filler is not read as a
    // section header.
    for (const size_t size : {1u, 500u, 1067u, 1068u, 1069u, 1071u, 30001u}) {
        setBlock(object, std::string(size, '['));
        EXPECT_EQ(wrapPlainly(object)->GetPropInt(u"a", 5), 5) << size;
        wrapPlainly(object)->SetPropInt(u"a", 6);
    }
}

}  // namespace
