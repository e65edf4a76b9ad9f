#include "foundation/quv_string.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <thread>
#include <vector>

#include "foundation/unknown.h"

namespace {

int32_t countOf(const CQuvStringW& text) {
    return (reinterpret_cast<const QuvHead*>(static_cast<const char16_t*>(text)) - 1)->count;
}

const char16_t* textOf(const CQuvStringW& text) { return text; }

}  // namespace

TEST(String, EmptyStringsShareOneLockedBlock) {
    const CQuvStringW none, null(static_cast<const char16_t*>(nullptr)), empty(u""), copy(none);
    for (const CQuvStringW* text : {&none, &null, &empty, &copy}) {
        EXPECT_EQ(textOf(*text), _quvtmpPchNilW);
        EXPECT_EQ(text->GetLength(), 0);
    }
    CQuvStringW written;
    written = u"";
    written += u"";
    written.Writable();
    EXPECT_EQ(_quvtmpDataNilW->count, -1);
    EXPECT_EQ(_quvtmpDataNilW->length, 0);
}

TEST(String, CopiesShareUntilOneChanges) {
    CQuvStringW a(u"album");
    CQuvStringW b(a);
    EXPECT_EQ(textOf(a), textOf(b));
    EXPECT_EQ(countOf(a), 2);
    b.Writable()[0] = u'A';
    EXPECT_TRUE(a == u"album");
    EXPECT_TRUE(b == u"Album");
    EXPECT_EQ(countOf(a), 1);

    b = a;
    b += u"s";
    EXPECT_TRUE(a == u"album");
    EXPECT_TRUE(b == u"albums");
    b = a;
    b = u"";
    EXPECT_EQ(textOf(b), _quvtmpPchNilW);
    EXPECT_TRUE(a == u"album");
}

TEST(String, ReusesABlockThatIsItsOwn) {
    CQuvStringW text(u"12345");
    const char16_t* block = text;
    text = u"";
    EXPECT_EQ(textOf(text), block);
    text = u"abc";
    text += u"de";
    EXPECT_EQ(textOf(text), block);
    EXPECT_TRUE(text == u"abcde");
}

TEST(String, TakesPartsOfItself) {
    CQuvStringW text(u"abc");
    text += text;
    EXPECT_TRUE(text == u"abcabc");
    text = textOf(text) + 2;
    EXPECT_TRUE(text == u"cabc");
    const CQuvStringW other(text);
    text = textOf(text) + 1;
    EXPECT_TRUE(text == u"abc");
    text += textOf(text) + 1;
    EXPECT_TRUE(text == u"abcbc");
    EXPECT_TRUE(other == u"cabc");
}

TEST(String, FindsTheFirstOccurrence) {
    const CQuvStringW text(u"abcbd"), none;
    EXPECT_EQ(text.Find(u"b"), 1);
    EXPECT_EQ(text.Find(u"bd"), 3);
    EXPECT_EQ(text.Find(u"bde"), -1);
    EXPECT_EQ(none.Find(u""), 0);
    EXPECT_EQ(none.Find(u"c"), -1);
}

TEST(String, OrdersByUnits) {
    const CQuvStringW a(u"a"), ab(u"ab"), b(u"b"), accent(u"\u00e9");
    EXPECT_TRUE(a < ab && ab < b && b < accent);
    EXPECT_FALSE(ab < ab);
    EXPECT_TRUE(a != ab && a == u"a" && u"b" != a);
}

TEST(String, GivesUtf8) {
    EXPECT_STREQ(CQuvStringA(u"\u00e9\u4e2d"), "\xC3\xA9\xE4\xB8\xAD");
    EXPECT_STREQ(CQuvStringA(u"\U0001F600"), "\xF0\x9F\x98\x80");
    EXPECT_EQ(static_cast<const char*>(CQuvStringA(u"")), _quvtmpPchNilA);

    char buffer[5] = "####";
    EXPECT_EQ(CQuvStringW(u"a\u4e2d\u4e2d").GetCString(buffer, sizeof buffer), 4);
    EXPECT_STREQ(buffer, "a\xE4\xB8\xAD");
    EXPECT_EQ(CQuvStringW(u"a\u4e2d\u4e2d").GetCString(buffer, 4), 1);
    EXPECT_STREQ(buffer, "a");
}

namespace {

struct IThing : IKvUnknown {
    virtual int32_t value() = 0;
};
constexpr OPR_GUID kThing = {1, 2, 3, {4, 5, 6, 7, 8, 9, 10, 11}};
constexpr OPR_GUID kOther = {1, 2, 3, {4, 5, 6, 7, 8, 9, 10, 12}};

class Thing : public KvObject<IThing> {
public:
    explicit Thing(bool& isGone, IThing* inner = nullptr) : m_isGone(isGone) { m_inner.Attach(inner); }
    ~Thing() override { m_isGone = true; }
    int32_t value() override { return 7; }
    IThing* inner() const { return m_inner; }

private:
    int32_t QueryInterfaceImp(const OPR_GUID& id, void** out) override {
        if (id != kThing) return 0;
        KvAddRef();
        *out = static_cast<IThing*>(this);
        return 0;
    }
    bool& m_isGone;
    CKVAutoPtr<IThing> m_inner;
};

}  // namespace

TEST(Interface, LivesAsLongAsSomebodyHoldsIt) {
    bool isGone = false;
    auto* thing = new Thing(isGone);
    EXPECT_EQ(thing->KvAddRef(), 2);
    EXPECT_EQ(thing->Release(), 1);
    {
        const auto found = KvQuery<IThing>(thing, kThing);
        ASSERT_TRUE(found);
        EXPECT_EQ(found->value(), 7);
        EXPECT_FALSE(KvQuery<IThing>(thing, kOther));
        const auto copy = found;
        EXPECT_EQ(thing->AddRef(), 4);
        thing->Release();
    }
    EXPECT_FALSE(isGone);
    std::vector<IThing*> list = {nullptr, thing, nullptr};
    SAFE_KV_RELEASE_VEC(list);
    EXPECT_TRUE(isGone);
    EXPECT_TRUE(list.empty());
}

TEST(Interface, AutoPointerTakesAnObjectThatLivesInTheOldOne) {
    bool innerIsGone = false, outerIsGone = false;
    auto* inner = new Thing(innerIsGone);
    auto* outer = new Thing(outerIsGone, inner);
    CKVAutoPtr<IThing> held;
    held.Attach(outer);
    held = outer->inner();
    EXPECT_TRUE(outerIsGone);
    EXPECT_FALSE(innerIsGone);
    EXPECT_EQ(held->value(), 7);
    held = nullptr;
    EXPECT_TRUE(innerIsGone);
}

TEST(SharedCounts, FourThreadsCopyAndDropAMillionTimes) {
    const int rounds = 1000000;
    const CQuvStringW text(u"shared");
    bool isGone = false;
    auto* thing = new Thing(isGone);
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&text, thing] {
            for (int k = 0; k < rounds; ++k) {
                CQuvStringW copy(text);
                thing->KvAddRef();
                if (k % 1024 == 0) copy += u"!";
                thing->KvRelease();
            }
        });
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(countOf(text), 1);
    EXPECT_TRUE(text == u"shared");
    EXPECT_FALSE(isGone);
    EXPECT_EQ(thing->KvRelease(), 0);
    EXPECT_TRUE(isGone);
}

TEST(String, PartsAreCutToTheText) {
    const CQuvStringW text(u"abcdefg");
    EXPECT_TRUE(text.Mid(5, 10) == u"fg");
    EXPECT_TRUE(text.Mid(-2, 3) == u"abc");
    EXPECT_TRUE(text.Mid(8, 1).IsEmpty());
    EXPECT_TRUE(text.Left(-3).IsEmpty());
    EXPECT_TRUE(text.Right(2) == u"fg");
    EXPECT_TRUE(text.Right(20) == text);
    EXPECT_TRUE(text.Right(INT32_MIN).IsEmpty());
    EXPECT_GT(text.Compare(u"ABCDEFG"), 0);
    EXPECT_EQ(text.CompareNoCase(u"ABCDEFG"), 0);
    EXPECT_TRUE('\xfc' + text.Left(1) + u'/' + CQuvStringW("\xc3\xbc") + CQuvStringW(u'x', 2) == u"\u00fca/\u00fcxx");
    EXPECT_EQ(CQuvStringW(u"a\0b", 3).GetLength(), 3);
}

TEST(String, WritingInPlaceLeavesCopiesAlone) {
    const CQuvStringW original(u"abc");
    CQuvStringW changed = original, longer = original, empty;
    changed.SetAt(0, u'x');
    std::ranges::copy(u"de", longer.GetBuffer(10) + 3);
    longer.ReleaseBuffer();
    empty.GetBuffer(0);
    empty.ReleaseBuffer(0);
    EXPECT_TRUE(original == u"abc");
    EXPECT_TRUE(changed == u"xbc");
    EXPECT_TRUE(longer == u"abcde");
    EXPECT_TRUE(empty.IsEmpty());
}
