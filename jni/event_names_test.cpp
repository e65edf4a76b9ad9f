// Java compares the numbers of events, so both lists must be the same.

#include <gtest/gtest.h>

#include <fstream>
#include <map>
#include <regex>
#include <string>

namespace {

// "GRID_LEFT" for kEventGridLeft.
std::string javaName(const std::string& name) {
    std::string java;
    for (const char c : name) {
        // A capital gets an underscore unless it is the first letter, so GridLeft becomes
        // GRID_LEFT and a run of capitals is split up.
        if (std::isupper(c) && !java.empty()) java += '_';
        java += static_cast<char>(std::toupper(c));
    }
    return java;
}

using Numbers = std::map<std::string, std::string>;

// Numbers stay text, so 0x1000 in one list and 4096 in the other would differ. A line yields one
// event at most.
Numbers numbersIn(const char* file, const std::regex& event, std::string (*nameOf)(const std::string&)) {
    std::ifstream source(std::string(ZEL_SOURCES) + file);
    Numbers numbers;
    std::smatch found;
    for (std::string line; std::getline(source, line);)
        if (std::regex_search(line, found, event)) numbers[nameOf(found[1])] = found[2];
    return numbers;
}

TEST(EventNames, AreTheSameInJava) {
    const Numbers ours = numbersIn("/jni/events.h", std::regex(R"(kEvent(\w+) = (\w+))"), javaName);
    const Numbers java =
        numbersIn("/java/com/zelvora/vornaly/localengine/Dodiv.java", std::regex(R"(int EVENT_(\w+) = (\w+))"),
                  [](const std::string& name) { return name; });
    // Two empty maps are equal as well, for instance if neither file opens. The header has
    // thirteen events, so more than ten were really read.
    EXPECT_GT(ours.size(), 10u);
    EXPECT_EQ(ours, java);
}

}  // namespace
