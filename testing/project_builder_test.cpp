/*
 * Builds projects from short sources and compares the bytes, the layout text or the message.
 * layoutOf() gives a layout and an error as the same kind of string, so one table can expect both.
 * The example from the page for readers serves as the larger sample: for the checksum, for the way
 * back from bytes to source, and for a file cut short.
 */
#include "testing/project_builder.h"

#include <gtest/gtest.h>
#include <zlib.h>

#include "testing/folder.h"

namespace {

// The last block of code on the page that teaches the language.
std::string example() {
    const std::string page = readFile(ZEL_SOURCES "/tools/README.md");
    // The last fence closes the block. Searching from one character before it finds the opening
    // fence, whose three characters are skipped.
    const size_t end = page.rfind("```"), start = page.rfind("```", end - 1) + 3;
    return page.substr(start, end - start);
}

std::string layoutOf(const std::string& source) {
    const BuiltProject project = buildProject(source);
    if (!project.error.empty()) return project.error;
    const std::string file(project.bytes.begin(), project.bytes.end());
    // Skips the four letters of the last "lyot" and the four bytes behind them. The text then goes
    // up to the first zero byte.
    return file.c_str() + file.rfind("lyot") + 8;
}

TEST(ProjectBuilder, BuildsTheExampleToTheByte) {
    const BuiltProject project = buildProject(example());
    EXPECT_EQ(project.error + checkBraces(example()), "");
    EXPECT_EQ(project.bytes.size(), 1004u);
    EXPECT_EQ(crc32(0, project.bytes.data(), project.bytes.size()), 0xdcc59bd2);
}

TEST(ProjectBuilder, ShowsAFileAsASourceThatBuildsItAgain) {
    // A raw literal, so the builder itself gets the backslashes in \}, \" and \n.
    const std::string odd = R"(proj{ name{a\}{b} desc{@t("é\"😀\n")} usdt{@u("00ff")} colr{#00ff00} file{@p("/a")} })";
    for (const std::string& source : {example(), odd}) {
        const BuiltProject project = buildProject(source);
        // Bytes are compared, not sources, so the shown source may be written differently from the
        // first one.
        EXPECT_EQ(buildProject(showProject(project.bytes)).bytes, project.bytes) << showProject(project.bytes);
    }
    EXPECT_NE(showProject(buildProject(example()).bytes).find(R"(text{@t("Our summer")})"), std::string::npos);
    std::vector<uint8_t> cut = buildProject(example()).bytes;
    // 900 of the 1004 bytes: the end of the file is missing.
    cut.resize(900);
    EXPECT_TRUE(showProject(cut).starts_with("error: "));
}

TEST(ProjectBuilder, ExpandsMarkersAndNamesTheLineOfAFault) {
    // A source, then its layout or its message. In the fourth case 2 + 3 * (4 - 2.5) is 6.5 and
    // gives #7, and 8/3 gives #3: whole numbers are rounded, not cut.
    const std::pair<const char*, const char*> kCases[] = {
        {"a{@i(-1)} // gone\n b{\"x // y\"}", "a{#ffffffff}b{\"x // y\"}"},
        {"@d(1/2400) @d(2) @d(0)", "~4f1be8b4814e3b3f~40~0"},
        {"@m(1, 1, 0, 0)", "tm00{~f03f}"},
        {"@i(2 + 3 * (4 - 10/4)) @i(-(1 - 3) - 1) @i(8/3)", "#7#1#3"},
        {"@m(2, 1, 0, 0, -90)", "tm00{~0}tm01{~40}tm10{~f0bf}tm11{~0}"},
        {"@t(\"a\") @t(\"b,)\") @t(\"a\") @u(\"\") @u(\"\")", "#1#2#1#12c#12d"},
        {"@def in(a) k{$a$ab} @end @def two() @in(x{1,2}) @end @in( @two() )", "k{k{x{1,2}$ab}$ab}"},
        {"\n@nothing(1)", "line 2: unknown marker @nothing"},
        {"@xy(1)", "line 1: @xy does not take 1 arguments"},
        {"@def a(x) @d(1/$x) @end\n\n@a(0)", "line 3: division by 0: 1/0"},
        {"@d(1 +)", "line 1: not a number: 1 +"},
        {"@i(4294967296)", "line 1: not an integer of 32 bits: 4294967296"},
        {"@t(\"open)", "line 1: a string is not closed"},
        {"@t(1)", "line 1: not a string: 1"},
        {"@f(\"12345678901234567890123456789012\", 1)", "line 1: a face has at most 31 units"},
        {"@def a() @a() @end", "line 1: unknown marker @a"},
        {"@def m() @end", "line 1: the name @m is taken"},
    };
    for (const auto& [source, expected] : kCases) EXPECT_EQ(layoutOf(source), expected) << source;
    EXPECT_EQ(checkBraces("a{\nb{\nc{}"), "line 2: this { is never closed");
    EXPECT_EQ(checkBraces("a{\"{\"}\n}"), "line 2: this } closes nothing");
}

}  // namespace
