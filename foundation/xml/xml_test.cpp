/*
 * Tests the XML code through CXmlDocument, which holds a text with a current position and an array
 * of elements, and through the parser and node interface of CPubXmlParser. The first tests read:
 * names, entities, numbers, length limits, positions and errors. The later ones edit, and compare
 * the element offsets kept through each edit with those of a fresh parse of the resulting text.
 * The last ones go through files in a temporary folder, where a save has to keep the data and the
 * encoding, and a failed open or save must leave the files as they were.
 */
#include <gtest/gtest.h>

#include <cstdlib>
#include <random>
#include <string>

#include "foundation/wide_string.h"
#include "foundation/xml/document.h"
#include "foundation/xml/node.h"
#include "platform/text.h"
#include "testing/folder.h"
#include "testing/full_disk.h"

// Reads the offsets of all elements, in the order of the document.
class XmlOffsets {
public:
    // Element 0 is a holder above the root, so the walk starts at its first child. A document that
    // is not well-formed gives an empty string, so a caller that compares two results has to make
    // sure first that the parse succeeded.
    static std::string of(const CXmlDocument& document) {
        std::string result;
        if (document.IsWellFormed()) append(document, document.m_elements[0].firstChild, result);
        return result;
    }
    // Gives an index from 1 to m_used - 1, which leaves out the holder at 0. With m_used at 4 the
    // remainder is 0 to 2 and the result 1 to 3. The document needs at least one element, or the
    // remainder would divide by zero.
    static int32_t random(const CXmlDocument& document, std::mt19937& random) {
        return 1 + static_cast<int32_t>(random() % (document.m_used - 1));
    }

private:
    static void append(const CXmlDocument& document, int32_t element, std::string& out) {
        // Index 0 ends a chain of siblings. It can serve as the end mark because the holder is
        // nobody's child or sibling.
        for (; element; element = document.m_elements[element].next) {
            const CXmlDocument::Element& e = document.m_elements[element];
            for (const int32_t offset : {e.startBegin, e.startEnd, e.endBegin, e.endEnd})
                out += std::to_string(offset) + ' ';
            // The brackets record the nesting, so that a wrong parent shows up even where all
            // offsets are right.
            out += '(';
            append(document, e.firstChild, out);
            out += ')';
        }
    }
};

namespace {

std::string utf8(const char16_t* text) { return toUtf8(ViewOf(text)); }
std::u16string wide(const std::string& text) { return toUtf16(text); }

// The result of GetPropValue is dropped, so a missing attribute looks like an empty one here.
// Tests that have to tell them apart ask HasAttribute.
std::string attribute(const CPubXmlNode& node, const char16_t* name) {
    CQuvStringW value;
    node.GetPropValue(name, value);
    return utf8(value);
}

std::string content(const CPubXmlNode& node) {
    CQuvStringW value;
    node.GetContentValue(value);
    return utf8(value);
}

struct Document {
    // With a second argument Open parses the given text itself. The tests that call it with one
    // argument pass the path of a file.
    explicit Document(const char16_t* text) { isGood = parser.Open(text, 0); }
    CPubXmlNode root() { return parser.GetRootNode(); }
    CPubXmlNode child(const char16_t* name) {
        CPubXmlNode node;
        root().GetFirstChildByName(name, node);
        return node;
    }
    CPubXmlParser parser;
    bool isGood;
};

}  // namespace

TEST(Xml, ReadsElementsAttributesAndText) {
    Document document(
        u"<?xml version='1.0'?><!-- a > b --><!DOCTYPE r><r a = '1 &lt; 2' b=\"\" ns:c=\"3\">"
        u"<x>p &amp; q &#65;</x><ns:y><![CDATA[<b>&amp;]]></ns:y><x id='2'/> <x/><z/></r>");
    ASSERT_TRUE(document.isGood);
    const CPubXmlNode root = document.root();
    // Entities are decoded on reading. The attribute c is found by its local name although the
    // text writes ns:c, and b counts as present although its value is empty.
    EXPECT_EQ(attribute(root, u"a"), "1 < 2");
    EXPECT_EQ(attribute(root, u"c"), "3");
    EXPECT_TRUE(root.HasAttribute(u"b"));
    EXPECT_FALSE(root.HasAttribute(u"d"));

    const CPubXmlNode x = root.GetChild();
    EXPECT_EQ(content(x), "p & q A");
    // A child is looked up by its local name, so y finds ns:y while the full name finds nothing.
    // CompareNodeName works the other way and takes the name with its prefix. Inside CDATA the
    // text &amp; stays undecoded.
    const CPubXmlNode y = document.child(u"y");
    EXPECT_EQ(content(y), "<b>&amp;");
    EXPECT_TRUE(y.CompareNodeName(u"ns:y"));
    EXPECT_FALSE(document.child(u"ns:y").IsValid());

    // GetSubDoc gives the raw text of a run of neighbours with the same name, undecoded and with
    // the space between them. The first x stands alone because ns:y follows it, while the two
    // after ns:y come back together, up to z.
    CQuvStringW markup;
    x.GetSubDoc(markup);
    EXPECT_EQ(utf8(markup), "<x>p &amp; q &#65;</x>") << "another name ends the run";
    y.NextSibling().GetSubDoc(markup);
    EXPECT_EQ(utf8(markup), "<x id='2'/> <x/>");
    y.GetSubDoc(markup);
    EXPECT_TRUE(markup.IsEmpty()) << "a prefixed name matches no local name";

    // NextSibling gives an invalid node after the last child, which ends the loop with the last
    // valid one still in hand.
    CPubXmlNode last = root.GetChild(), next;
    while ((next = last.NextSibling()).IsValid()) last = next;
    EXPECT_EQ(utf8(last.GetName()), "z");
    EXPECT_FALSE(last.GetChild().IsValid());
}

TEST(Xml, ReadsNumbers) {
    Document document(u"<r big='4294967295' small='-1'>42</r>");
    // The odd starting value shows that the getter really writes its result.
    uint32_t value = 7;
    EXPECT_TRUE(document.root().GetContentValue(value));
    EXPECT_EQ(value, 42u);
    document.root().GetPropValue(u"big", value);
    EXPECT_EQ(value, 4294967295u);
    // A negative number wraps into the unsigned range: -1 becomes 4294967295, the same value as
    // the largest number read above.
    document.root().GetPropValue(u"small", value);
    EXPECT_EQ(value, 4294967295u);
    // A missing attribute overwrites the old value with 0 instead of leaving it. Only a node that
    // is itself invalid makes the call fail.
    document.root().GetPropValue(u"missing", value);
    EXPECT_EQ(value, 0u);
    EXPECT_FALSE(CPubXmlNode().GetPropValue(u"big", value));
}

// Some programs write every letter that is not English in this way.
TEST(Xml, ReadsTheNumbersOfCharacters) {
    // Decoding runs once, so &amp;#65; ends as &#65; and not as A. In the second half, 1114112 is
    // 0x110000, one past the last character, and D83D is half of a surrogate pair. 4294967361 is
    // 2^32 + 65, which would turn into A if the sum were allowed to overflow 32 bits.
    const struct {
        const char16_t* written;
        const char* read;
    } cases[] = {
        {u"&#8364;24.95", "\u20ac24.95"},
        {u"&#x20AC;&#x20ac;", "\u20ac\u20ac"},
        {u"&#0000065;&#9;.", "A\t."},
        {u"&#128512;", "\U0001F600"},
        {u"&amp;#65;", "&#65;"},
        // These name no character, and stay as they are.
        {u"&#0;", "&#0;"},
        {u"&#xD83D;", "&#xD83D;"},
        {u"&#1114112;", "&#1114112;"},
        {u"&#4294967361;", "&#4294967361;"},
        {u"&#;&#x;&#6A;&#65 &#", "&#;&#x;&#6A;&#65 &#"},
    };
    for (const auto& [written, read] : cases) {
        // Every case is read both as an attribute and as content, since both getters have to
        // decode alike.
        Document document((u"<a n='" + std::u16string(written) + u"'>" + written + u"</a>").c_str());
        EXPECT_EQ(attribute(document.root(), u"n"), read);
        EXPECT_EQ(content(document.root()), read);
    }
}

TEST(Xml, CutsLongTextsBetweenTwoCharacters) {
    // The getters give at most 255 units of UTF-16. An emoji takes two: after 254 letters it would
    // end at 256, so it is dropped whole and 254 remain. After 253 letters it ends at exactly 255
    // and stays, and only the full stop is lost.
    const struct {
        std::u16string written;
        size_t read;
    } cases[] = {
        {std::u16string(255, u'x'), 255},
        {std::u16string(256, u'x'), 255},
        {std::u16string(254, u'x') + u"\U0001F600", 254},
        {std::u16string(253, u'x') + u"\U0001F600.", 255},
    };
    for (const auto& [written, read] : cases) {
        Document document((u"<a n='" + written + u"'>" + written + u"</a>").c_str());
        EXPECT_EQ(attribute(document.root(), u"n"), toUtf8(written.substr(0, read)));
        EXPECT_EQ(content(document.root()), toUtf8(written.substr(0, read)));
    }
    // The limit counts decoded characters. These 100 quotes take 600 units as written but only 100
    // once read.
    std::u16string quotes;
    for (int quote = 0; quote < 100; ++quote) quotes += u"&quot;";
    EXPECT_EQ(content(Document((u"<a>" + quotes + u"</a>").c_str()).root()), std::string(100, '"')) << "this one fits";
}

TEST(Xml, AGetterWithoutRoomAnswersWhatItNeeds) {
    CXmlDocument document;
    ASSERT_TRUE(document.SetDoc(u"<a x='p&lt;q'>text</a>"));
    document.FindElem(u"a");
    // The buffer starts full of marks so that a terminator written by a failing call can be seen.
    char16_t buffer[8] = u"#######";
    int32_t size = 4;
    // The four letters need five units with the terminator. The refused call puts that number into
    // size and an empty string into the buffer, so the same call can be repeated with the size it
    // answered.
    EXPECT_EQ(document.GetData(buffer, &size, false), kXmlBufferTooSmall);
    EXPECT_EQ(size, 5);
    EXPECT_EQ(buffer[0], 0);
    EXPECT_EQ(document.GetData(buffer, &size, false), kXmlOk);
    EXPECT_EQ(utf8(buffer), "text");
    // A missing attribute also empties the buffer, so the text of the call before does not linger.
    EXPECT_EQ(document.GetAttrib(buffer, &size, u"y"), kXmlNoAttribute);
    EXPECT_EQ(buffer[0], 0);
}

TEST(Xml, WalksByPositions) {
    CXmlDocument document;
    ASSERT_TRUE(document.SetDoc(u"<r><a/><b k='1' e=''><c/></b><a i='2'/></r>"));
    // Each search goes on from the child found before: the first call finds the empty a, the
    // second the one with i='2', and the third finds no more.
    EXPECT_TRUE(document.FindChildElem(u"a"));
    EXPECT_TRUE(document.FindChildElem(u"a"));
    char16_t buffer[16];
    int32_t size = 16;
    EXPECT_EQ(document.GetChildAttrib(buffer, &size, u"i"), kXmlOk);
    EXPECT_EQ(utf8(buffer), "2");
    EXPECT_FALSE(document.FindChildElem(u"a"));

    // IntoElem makes the child found last the current element. That is the last a, so no sibling
    // follows it and FindElem has nothing to find, even without a name to match.
    EXPECT_TRUE(document.IntoElem());
    EXPECT_FALSE(document.FindElem(nullptr));
    EXPECT_TRUE(document.OutOfElem());
    const char16_t* const names[] = {u"x", u"b"};
    // Position 1 is the root. The search without a name takes its first child, a, and after
    // IntoElem the search for several names goes on from there to b, writing the name that matched
    // into the buffer.
    document.ex_SetPos(1);
    ASSERT_TRUE(document.FindChildElem(nullptr));
    document.IntoElem();
    EXPECT_TRUE(document.FindMultiElem(buffer, names, 2));
    EXPECT_EQ(utf8(buffer), "b");
    const auto attributes = document.GetAllAttrib();
    ASSERT_EQ(attributes.size(), 1u) << "empty ones are left out";
    EXPECT_EQ(utf8(attributes[0].name) + utf8(attributes[0].value), "k1");
}

TEST(Xml, TellsWhatIsWrong) {
    struct Case {
        const char16_t* text;
        const char* error;
    };
    // The last two cases fail without any message, so an empty error does not mean success.
    // Callers have to look at the result of SetDoc or at IsWellFormed.
    constexpr Case kCases[] = {{u"<a></b>", "End tag does not correspond to a"},
                               {u"<a>", "Element tag not found"},
                               {u"text", "Element tag not found"},
                               {u"<", "Abrupt end within tag"},
                               {u"<'a'/>", "Tag starts with quote"},
                               {u"<a", "End of tag not found"},
                               {u"<!-- <a/>", "End of tag not found"},
                               {u"<!-", "End of tag not found"},
                               {u"<a></a", "End tag not completed for element a"},
                               {u"</a>", ""},
                               {u"", ""}};
    for (const Case& c : kCases) {
        CXmlDocument document;
        EXPECT_FALSE(document.SetDoc(c.text)) << utf8(c.text);
        EXPECT_EQ(utf8(document.GetError()), c.error);
        EXPECT_FALSE(document.IsWellFormed());
        // A refused text is not kept, so GetDoc has nothing of it to give.
        EXPECT_EQ(utf8(document.GetDoc()), "");
    }
    CXmlDocument document;
    // 255 units is the longest name allowed, in line with the limit of the getters. The first text
    // sends such a name through the error for an end tag that does not match, which includes the
    // name in its message.
    const std::u16string name(255, u'n');
    EXPECT_FALSE(document.SetDoc((u'<' + name + u"></b>").c_str()));
    EXPECT_TRUE(document.SetDoc((u'<' + name + u"/>").c_str()));
    EXPECT_FALSE(document.SetDoc((u"<n" + name + u"/>").c_str())) << "no getter could hold this name";
}

TEST(Xml, EndsAtADepthThatNoStackFears) {
    // The limit of 256 levels is inclusive. The text with a million levels shows that the parser
    // stops at the limit and does not run out of stack first.
    const auto nested = [](int depth) {
        std::u16string text;
        for (int i = 0; i < depth; ++i) text += u"<a>";
        for (int i = 0; i < depth; ++i) text += u"</a>";
        return text;
    };
    CXmlDocument document;
    EXPECT_TRUE(document.SetDoc(nested(256).c_str()));
    EXPECT_FALSE(document.SetDoc(nested(257).c_str()));
    EXPECT_FALSE(document.SetDoc(nested(1000000).c_str()));
}

TEST(Xml, PutsNewElementsOnLinesOfTheirOwn) {
    struct Case {
        const char16_t* before;
        const char* after;
    };
    // An element without content is opened up and gets a line break after its start tag. Where the
    // parent already has content, the new child goes behind it, after the text "tail" too, and
    // only the break after the new child is added.
    constexpr Case kCases[] = {{u"<a/>", "<a>\r\n<c/>\r\n</a>"},
                               {u"<a x='1' />", "<a x='1' >\r\n<c/>\r\n</a>"},
                               {u"<a></a>", "<a>\r\n<c/>\r\n</a>"},
                               {u"<a><b/></a>", "<a><b/><c/>\r\n</a>"},
                               {u"<a>\r\n<b/>\r\n</a>", "<a>\r\n<b/>\r\n<c/>\r\n</a>"},
                               {u"<a><b/>tail</a>", "<a><b/>tail<c/>\r\n</a>"}};
    for (const Case& c : kCases) {
        CXmlDocument document;
        ASSERT_TRUE(document.SetDoc(c.before));
        // Position 1 is the parent a. The last argument of x_AddElem asks for a child of the
        // current element instead of a sibling.
        document.ex_SetPos(1);
        EXPECT_TRUE(document.x_AddElem(u"c", nullptr, false, true));
        EXPECT_EQ(utf8(document.GetDoc()), c.after);
    }
    CXmlDocument document;
    document.SetDoc(u"<a><b/><c/></a>");
    // Elements are numbered in the order of the text, so 3 is c. As a sibling with the third
    // argument true, the new element lands before c, and its value is escaped on the way in.
    document.ex_SetPos(3);
    document.x_AddElem(u"n", u"1<2", true, false);
    EXPECT_EQ(utf8(document.GetDoc()), "<a><b/><n>1&lt;2</n>\r\n<c/></a>");
    // SetDoc refuses the empty text but leaves an empty document, to which a root can be added.
    // The second root is refused because a document has only one.
    document.SetDoc(u"");
    EXPECT_TRUE(document.x_AddElem(u"root", nullptr, false, false));
    EXPECT_FALSE(document.x_AddElem(u"root", nullptr, false, false));
    EXPECT_EQ(utf8(document.GetDoc()), "<root/>\r\n");
}

TEST(Xml, LeavesATagAloneThatItCannotEditSafely) {
    Document document(u"<r a='x>y' b='1'><c/></r>");
    ASSERT_TRUE(document.isGood);
    // One value with a > in it blocks changes to the whole tag: b and a new attribute are refused
    // as well. The child has a tag of its own and can still be edited.
    EXPECT_FALSE(document.root().SetPropValue(u"a", u"2"));
    EXPECT_FALSE(document.root().SetPropValue(u"b", u"2"));
    EXPECT_FALSE(document.root().SetPropValue(u"new", u"2"));
    EXPECT_TRUE(document.root().GetChild().SetPropValue(u"d", u"2"));
}

TEST(Xml, OffsetsStayThoseOfAFreshParse) {
    const char16_t* const names[] = {u"a", u"bb", u"\u4e2d\u6587"};
    const char16_t* const values[] = {u"",    u"1",  u"a longer value than before", u"<&>'\"", u" \u4e2d ", u"\r\n",
                                      u"]]>", u"x y"};
    // The fixed seed repeats the same edits on each run, so a failure can be looked into again.
    std::mt19937 random(7);
    int edits = 0;
    for (int round = 0; round < 100; ++round) {
        CXmlDocument document;
        // Odd rounds grow a document from a single empty element. Even rounds start with comments,
        // CDATA, prefixed names and spaces inside tags, where offsets are easier to get wrong.
        ASSERT_TRUE(document.SetDoc(round % 2 ? u"<a/>"
                                              : u"<?xml version='1.0'?>\n<!-- c --><a x=\"1\">text<bb/> <!-- <q/> -->\n"
                                                u"<bb a='2'></bb><a>p<![CDATA[<z>]]></a><x:bb >q</x:bb > tail</a>\n"));
        for (int i = 0; i < 40; ++i) {
            const int32_t element = XmlOffsets::random(document, random);
            const char16_t* name = names[random() % std::size(names)];
            const char16_t* value = values[random() % std::size(values)];
            document.ex_SetPos(element);
            // Of the six kinds, one sets the content, two set an attribute and three add an
            // element.
            const uint32_t kind = random() % 6;
            bool done = false;
            if (kind == 0) {
                done = document.x_SetData(element, value);
            } else if (kind < 3) {
                done = document.x_SetAttrib(element, name, value);
                char16_t buffer[64];
                int32_t size = 64;
                // Reading back at once checks the escaping too, since the values include markup
                // characters and a line break.
                EXPECT_EQ(document.GetAttrib(buffer, &size, name), kXmlOk);
                EXPECT_EQ(utf8(buffer), utf8(value));
            } else {
                // Half of the time a child is chosen first, so that elements are also added in the
                // middle of a parent's children.
                if (random() % 2) document.FindChildElem(nullptr);
                done = document.x_AddElem(name, value, random() % 2, random() % 4 != 0);
            }
            edits += done;
            CXmlDocument fresh;
            // The fresh parse has to succeed before the offsets are compared, because
            // XmlOffsets::of gives an empty string for a broken document.
            ASSERT_TRUE(fresh.SetDoc(document.GetDoc())) << utf8(document.GetDoc());
            ASSERT_EQ(XmlOffsets::of(document), XmlOffsets::of(fresh)) << utf8(document.GetDoc());
        }
    }
    // Some of the 4000 edits are refused by rule, such as a second root. The bound makes sure that
    // the comparisons above did not pass merely because nothing was changed.
    EXPECT_GT(edits, 3000);
}

namespace {

// Holds 200 products and then one empty element in each of the two ways to write it, so the root
// has 202 children.
std::string catalogue() {
    std::string text = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\r\n<products>\r\n";
    for (int i = 0; i < 200; ++i)
        text += "  <product id=\"" + std::to_string(i) + "\" name=\"\xE7\x9B\xB8\xE5\x86\x8C " + std::to_string(i) +
                "\"><size>8.5,11</size></product>\r\n";
    return text + "  <a/><b></b>\r\n</products>\r\n";
}

}  // namespace

TEST(Xml, SavesWhatItReadsBackAndOthersAccept) {
    TestFolder folder;
    const std::string path = folder / "\xE7\x9B\xB8.xml";
    writeFile(path, catalogue());
    CPubXmlParser parser;
    ASSERT_TRUE(parser.Open(wide(path).c_str()));
    CPubXmlNode first = parser.GetRootNode().GetChild();
    CPubXmlNode second = first.NextSibling();
    EXPECT_EQ(attribute(second, u"name"), "\xE7\x9B\xB8\xE5\x86\x8C 1");
    // One value gets shorter and one much longer. Both nodes were fetched before the edits, so
    // second has to stay valid after the text before it has moved.
    EXPECT_TRUE(first.SetPropValue(u"name", u"\u518c"));
    EXPECT_TRUE(second.SetPropValue(u"name", u"a much longer name \U0001F600 than <before>"));
    // 4000000000 is above the largest signed 32-bit number, so it has to be written as unsigned.
    EXPECT_TRUE(second.SetPropValue(u"count", 4000000000u));
    CPubXmlNode node;
    for (const char16_t* name : {u"a", u"b"}) {
        ASSERT_TRUE(parser.GetRootNode().GetFirstChildByName(name, node));
        CPubXmlNode child = node.AddChild(u"c");
        EXPECT_EQ(utf8(child.GetName()), "c");
        EXPECT_TRUE(child.SetContentValue(u"p & q"));
        // An element that has a child takes no content, so the c just added cannot be overwritten
        // by text.
        EXPECT_FALSE(node.SetContentValue(u"has a child"));
    }
    {
        // The 200 product lines take more than 60 bytes each, over 12000 together, so the save
        // cannot fit. The inner scope ends the full disk before the next save.
        const FullDisk full(4096);
        EXPECT_FALSE(parser.Save(wide(path).c_str()));
    }
    EXPECT_EQ(readFile(path), catalogue()) << "a full disk keeps the old file";
    ASSERT_TRUE(parser.Save(wide(path).c_str()));
    // A single entry means that saving leaves no temporary file beside the result.
    EXPECT_EQ(folder.entries(), 1u);

    CPubXmlParser again;
    ASSERT_TRUE(again.Open(wide(path).c_str()));
    CPubXmlNode one = parser.GetRootNode().GetChild(), other = again.GetRootNode().GetChild();
    int count = 0;
    // The loop stops at the end of the shorter list. The count and the check that both nodes are
    // invalid then show that neither side has children left over.
    for (; one.IsValid() && other.IsValid(); one = one.NextSibling(), other = other.NextSibling(), ++count) {
        for (const char16_t* name : {u"id", u"name", u"count"}) EXPECT_EQ(attribute(one, name), attribute(other, name));
        EXPECT_EQ(content(one.GetChild()), content(other.GetChild()));
    }
    EXPECT_EQ(count, 202);
    EXPECT_FALSE(one.IsValid() || other.IsValid());
#ifdef ZEL_ORACLES
    EXPECT_EQ(std::system(("xmllint --noout '" + path + "'").c_str()), 0);
#endif
}

TEST(Xml, KeepsTheBytesOfOlderEncodings) {
    TestFolder folder;
    const std::string path = folder / "old.xml";
    const std::u16string name = wide(path);
    // In windows-1252 the byte 80 is the euro sign, while 81 has no character of its own. It is
    // read as U+0081 so that saving can give the same byte back.
    const std::string old = "<?xml version='1.0' encoding='windows-1252'?><a n='caf\xE9 \x80 5 \x81'/>";
    writeFile(path, old);
    CPubXmlParser parser;
    ASSERT_TRUE(parser.Open(name.c_str()));
    EXPECT_EQ(attribute(parser.GetRootNode(), u"n"), "caf\u00e9 \u20ac 5 \u0081");
    ASSERT_TRUE(parser.Save(name.c_str()));
    EXPECT_EQ(readFile(path), old);
    // As bytes this would look like UTF-8.
    parser.GetRootNode().SetPropValue(u"n", u"\u00c3\u00a9");
    ASSERT_TRUE(parser.Save(name.c_str()));
    ASSERT_TRUE(parser.Open(name.c_str()));
    EXPECT_EQ(attribute(parser.GetRootNode(), u"n"), "\xC3\x83\xC2\xA9");
    // Neither character exists in windows-1252, yet both have to survive the way through the file.
    parser.GetRootNode().SetPropValue(u"n", u"\u4e2d\xD83D");
    ASSERT_TRUE(parser.Save(name.c_str()));
    ASSERT_TRUE(parser.Open(name.c_str()));
    // The values are compared as UTF-16, because half of a surrogate pair has no valid form in
    // UTF-8.
    CQuvStringW value;
    parser.GetRootNode().GetPropValue(u"n", value);
    EXPECT_TRUE(value == u"\u4e2d\xD83D") << "half a character too";
}

TEST(Xml, AFailedOpenLeavesNothingToSave) {
    TestFolder folder;
    const std::string good = folder / "good.xml", bad = folder / "bad.xml";
    writeFile(good, "<a/>");
    writeFile(bad, "<a>");
    // Three ways to fail: broken markup, a file that is not there, and a folder in place of a
    // file.
    for (const std::string& path : {bad, folder / "missing.xml", folder.path()}) {
        CPubXmlParser parser;
        // A good document is opened first, so the checks show that the failed open drops it. If it
        // stayed, the save below could write old content under a new name.
        ASSERT_TRUE(parser.Open(wide(good).c_str()));
        EXPECT_FALSE(parser.Open(wide(path).c_str()));
        EXPECT_FALSE(parser.GetRootNode().IsValid());
        EXPECT_FALSE(parser.GetRootNode().AddChild(u"x").IsValid());
        EXPECT_FALSE(parser.Save(wide(good).c_str()));
    }
    EXPECT_EQ(readFile(good), "<a/>");
    EXPECT_EQ(readFile(bad), "<a>");
}

TEST(Xml, ReadsBytesWithinTheirLength) {
    CPubXmlParser parser;
    EXPECT_TRUE(parser.Open("<a n='\xE4\xB8\xAD'/>garbage", 13));
    EXPECT_EQ(attribute(parser.GetRootNode(), u"n"), "\xE4\xB8\xAD");
    // Five bytes of this text end in the middle of the end tag. The parser has to fail there and
    // not read on to the rest that lies behind them in memory.
    EXPECT_FALSE(parser.Open("<a></a>", 5));
}

TEST(Xml, TheWriterMakesNothing) {
    CPubXmlSave* document = XMLWrapper_CreateDocument();
    CPubXmlNode root = XMLWrapper_CreateRootNode(document, u"root");
    EXPECT_FALSE(root.IsValid());
    EXPECT_FALSE(XMLWrapper_SetPropValue(root, u"a", u"1"));
    TestFolder folder;
    // Save answers true although no file appears, so its result does not tell a caller that
    // anything was written.
    EXPECT_TRUE(XMLWrapper_Save(document, wide(folder / "x.xml").c_str()));
    EXPECT_EQ(folder.entries(), 0u);
    XMLWrapper_FreeDocument(document);

    CPubXMLStringHelper text("\xE4\xB8\xAD");
    EXPECT_EQ(text.GetCount(), 4);
    EXPECT_EQ(utf8(text.GetString()), "\xE4\xB8\xAD");
    EXPECT_STREQ(static_cast<const char*>(text.GetString(1)), "\xE4\xB8\xAD");
    text.release();
    // After release the answer depends on the form asked for: 0 gives null, while 2 still gives an
    // empty string.
    EXPECT_EQ(text.GetString(0), nullptr);
    EXPECT_STREQ(static_cast<const char*>(text.GetString(2)), "");
    CPubAutoReleaseXMLChar held(static_cast<char16_t*>(MMemAlloc(nullptr, 4)));
    EXPECT_TRUE(!held);
}
