/*
 * Runs the sample application through the shell and hands back its exit code with what it printed,
 * both streams together, so tests can check the two side by side.
 */
#pragma once

// Runs the sample application.

#include <cstdlib>
#include <string>

#include "demo/test_theme.h"
#include "testing/run_java.h"

struct SampleRun {
    int exit;
    std::string said;
};

inline SampleRun runSample(const std::string& product, const std::string& title, const std::string& photos,
                           const std::string& out, const std::string& before = "", const std::string& theme = "") {
    // Made on the first call and shared by later ones; a caller's own theme replaces it.
    static const TestTheme usual;
    const TestFolder folder;
    const std::string said = folder / "said";
    const std::string command =
        before + " " + watchfulJava() + "-Ddemo.theme=" + quoted(theme.empty() ? usual.path : theme) + " demo.Main " +
        product + " " + quoted(title) + " " + quoted(photos) + " " + quoted(out) + " > " + quoted(said) + " 2>&1";
    const int status = std::system(command.c_str());
    return {WEXITSTATUS(status), readFile(said)};
}
