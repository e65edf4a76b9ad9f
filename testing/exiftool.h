#pragma once

#include <gtest/gtest.h>

#include <sys/wait.h>

#include <cstdio>
#include <string>

#include "testing/quoted.h"

// What a program of the build machine says; the test fails when the program does.
inline std::string outputOf(const std::string& command) {
    std::string output;
    FILE* const pipe = popen(command.c_str(), "r");
    if (!pipe) return output;
    char part[4096];
    while (const size_t got = fread(part, 1, sizeof part, pipe)) output.append(part, got);
    EXPECT_EQ(WEXITSTATUS(pclose(pipe)), 0) << command;
    return output;
}

// All tags of a file by their numbers' values, one a line. Not those of the file system, and not the places of things
// in the file.
inline std::string exiftoolTags(const std::string& path) {
    return outputOf("exiftool -a -G1 -s -u -n --System:all --ExifTool:all --MPImageStart --MPImageLength " +
                    quoted(path));
}
