#pragma once

// Programs of java/ and demo/, each in a Java virtual machine of its own that watches every native call.
#ifdef ZEL_RUN_JAVA

#include "testing/exiftool.h"

// To be followed by a class and its arguments.
inline std::string watchfulJava() { return quoted(ZEL_RUN_JAVA) + " -Xcheck:jni "; }

// What Java found in our native calls. It also finds something in its own, and tells by the line below.
inline std::string warningsIn(const std::string& said) {
    std::string found;
    for (size_t at = said.find("WARNING"); at != said.npos; at = said.find("WARNING", at + 1)) {
        const size_t below = said.find('\n', at) + 1;
        const std::string caller = said.substr(below, said.find('\n', below) - below);
        if (!caller.starts_with("\tat sun.") && !caller.starts_with("\tat com.sun.") &&
            !caller.starts_with("\tat java."))
            found += said.substr(at, below - at) + caller + "\n";
    }
    return found;
}

// A program ends with a failure when something is not as it should be, and says what on standard error.
inline void runJava(const std::string& program, const std::string& arguments) {
    EXPECT_EQ(warningsIn(outputOf(watchfulJava() + program + " " + arguments)), "");
}

#endif
