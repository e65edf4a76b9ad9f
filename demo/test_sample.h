#pragma once

// Runs the sample application.

#include <cstdlib>
#include <string>

#include "demo/test_theme.h"
#include "testing/quoted.h"

struct SampleRun {
    int exit;
    std::string said;

    // What Java found in our native calls. It also finds something in its own, and tells by the line below.
    std::string warnings() const {
        std::string found;
        for (size_t at = said.find("WARNING"); at != said.npos; at = said.find("WARNING", at + 1)) {
            const size_t below = said.find('\n', at) + 1;
            const std::string caller = said.substr(below, said.find('\n', below) - below);
            if (!caller.starts_with("\tat sun.") && !caller.starts_with("\tat java."))
                found += said.substr(at, below - at) + caller + "\n";
        }
        return found;
    }
};

// Java watches every native call.
inline SampleRun runSample(const std::string& product, const std::string& title, const std::string& photos,
                           const std::string& out, const std::string& before = "", const std::string& theme = "") {
    static const TestTheme usual;
    const TestFolder folder;
    const std::string said = folder / "said";
    const std::string command = before + " " + quoted(ZEL_RUN_JAVA) +
                                " -Xcheck:jni -Ddemo.theme=" + quoted(theme.empty() ? usual.path : theme) +
                                " demo.Main " + product + " " + quoted(title) + " " + quoted(photos) + " " +
                                quoted(out) + " > " + quoted(said) + " 2>&1";
    const int status = std::system(command.c_str());
    return {WEXITSTATUS(status), readFile(said)};
}
