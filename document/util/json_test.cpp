/*
 * Checks the exact text that the formatter builds and, where ZEL_ORACLES is defined, that jq reads
 * a difficult name back unchanged, both as key and as value.
 */
#include "document/util/json.h"

#include <gtest/gtest.h>

#include "platform/text.h"
#include "testing/folder.h"

namespace ProjectEngine {
namespace {

TEST(Json, QuotesEveryValueAndPartsItemsByCommas) {
    CJsonFormater json;
    json.StartObject(nullptr);
    json.StartArray(u"animationlist");
    json.StartObject(nullptr);
    json.InsertValue(u"id", -3);
    json.InsertValue(u"time", 1.5);
    json.EndObject();
    json.StartObject(nullptr);
    json.EndObject();
    // Must leave no trace: neither an item nor a second comma before "true".
    json.InsertString(nullptr, nullptr);
    json.InsertBoolean(nullptr, true);
    json.EndArray();
    json.InsertString(u"none", nullptr);
    json.EndObject();
    EXPECT_EQ(toUtf8(json.text()), R"({"animationlist": [{"id": "-3","time": "1.500000"},{},"true"],"none": ""})");
}

#ifdef ZEL_ORACLES
TEST(Json, AnyNameSurvivesOneByteForEachUnit) {
    // Covers the quote and the backslash, a control character, 0x7F, a letter beyond ASCII and a
    // surrogate pair.
    const std::u16string name = u"a\"b\\ü\t\x7F😀.jpg";
    CJsonFormater json;
    json.StartObject(nullptr);
    json.InsertString(name.c_str(), name.c_str());
    json.EndObject();

    const TestFolder folder;
    writeFile(folder / "in", std::string(json.text().begin(), json.text().end()));
    // With -j jq prints raw strings without line ends, so the key and then the value come out as
    // the name twice.
    ASSERT_EQ(std::system(("jq -j 'keys[], .[]' " + folder / "in" + " > " + folder / "out").c_str()), 0);
    EXPECT_EQ(readFile(folder / "out"), toUtf8(name + name));
}
#endif

}  // namespace
}  // namespace ProjectEngine
