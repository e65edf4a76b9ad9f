#pragma once

// Runs the sample application.

#include <cstdlib>
#include <string>

#include "testing/photo_file.h"

struct SampleRun {
    int exit;
    std::string said;
};

// Java watches every native call, and its warnings are part of what the sample says.
inline SampleRun runSample(const std::string& product, const std::string& title, const std::string& photos,
                           const std::string& out, const std::string& before = "") {
    const TestFolder folder;
    const std::string said = folder / "said";
    const std::string command = before + " " + ZEL_RUN_JAVA " -Xcheck:jni demo.Main " + product + " '" + title + "' '" +
                                photos + "' '" + out + "' > " + said + " 2>&1";
    const int status = std::system(command.c_str());
    return {WEXITSTATUS(status), readFile(said)};
}
