/*
 * Compares the functions declared in the platform header with the symbols its built library
 * exports, so that neither a missing nor a stray export goes unnoticed.
 */
#include <gtest/gtest.h>

#include <cstdio>
#include <fstream>
#include <regex>
#include <set>
#include <string>

#include "testing/quoted.h"

namespace {

std::set<std::string> declaredFunctions() {
    std::set<std::string> names;
    std::ifstream header(ZEL_SOURCES "/platform/platform.h");
    const std::regex declaration(R"(^ZEL_EXPORT .*?\b(M\w+)\()");
    // Works line by line: a name must stand on the same line as its ZEL_EXPORT.
    for (std::string line; std::getline(header, line);)
        if (std::smatch found; std::regex_search(line, found, declaration)) names.insert(found[1]);
    return names;
}

// Names without C++ decoration; the linker's own marks begin with an underscore.
std::set<std::string> exportedFunctions() {
    std::set<std::string> names;
    FILE* list = popen(("nm -D --defined-only " + quoted(ZEL_LIBRARIES "/libzelplatform.so")).c_str(), "r");
    if (!list) return names;
    char address[64], kind[8], name[1024];
    // The widths leave room for the closing zero in each array.
    while (std::fscanf(list, "%63s %7s %1023s", address, kind, name) == 3)
        if (name[0] != '_') names.insert(name);
    pclose(list);
    return names;
}

}  // namespace

TEST(Exports, AreTheDeclaredFunctionsAndNoOther) {
    // Without the count, two empty sets would pass as equal if neither source could be read.
    EXPECT_EQ(declaredFunctions().size(), 75u);
    EXPECT_EQ(exportedFunctions(), declaredFunctions());
}
