/*
 * Switches the process to a locale with a decimal comma and checks that numbers are still read and
 * written with a point.
 */
#include <gtest/gtest.h>

#include <clocale>
#include <cstdio>
#include <cstdlib>
#include <string>

#include "foundation/string_tools.h"
#include "foundation/text_ini.h"
#include "foundation/wide_string.h"
#include "platform/text.h"
#include "testing/folder.h"

// A Java virtual machine switches the process to the user's language; page sizes must not change with it.
TEST(Locale, ADecimalCommaChangesNoNumber) {
    TestFolder folder;
    // Builds the locale as plain files in the folder, where LOCPATH lets setlocale find it without
    // an installation in the system.
    const std::string make = "localedef --no-archive -i de_DE -f UTF-8 '" + folder.path() + "/de_DE.UTF-8'";
    ASSERT_EQ(std::system(make.c_str()), 0);
    ASSERT_EQ(setenv("LOCPATH", folder.path().c_str(), 1), 0);
    ASSERT_TRUE(std::setlocale(LC_ALL, "de_DE.UTF-8"));

    char theirs[20];
    std::snprintf(theirs, sizeof theirs, "%.1f", 8.5);
    const double read = CKV4StrTool::Str2Double(u"8.5");
    CQuvStringW text;
    CKV4StrTool::Double2Str(text, 8.5, false);
    CTextIniTool tool;
    tool.SetPropertyDouble(nullptr, u"size", 8.5);
    const double stored = tool.GetPropertyDouble(nullptr, u"size", 0);
    // The locale goes back before the checks, because a failing ASSERT leaves the function at
    // once.
    std::setlocale(LC_ALL, "C");

    ASSERT_STREQ(theirs, "8,5") << "the locale took no effect";
    EXPECT_EQ(read, 8.5);
    EXPECT_EQ(toUtf8(text), "8.500000");
    EXPECT_EQ(stored, 8.5);
}
