#include <gtest/gtest.h>

#include <cstdlib>

int main(int count, char** arguments) {
    // No result may depend on the fonts that this machine happens to have.
    setenv("FONTCONFIG_FILE", ZEL_FONTS, 1);
    testing::InitGoogleTest(&count, arguments);
    return RUN_ALL_TESTS();
}

// fontconfig links its records by offsets, which the leak check cannot follow.
extern "C" __attribute__((visibility("default"))) const char* __lsan_default_suppressions() {
    return "leak:libfontconfig\n";
}

// The OpenGL driver is compiled without the thread sanitizer, which so sees half of its locking.
extern "C" __attribute__((visibility("default"))) const char* __tsan_default_suppressions() {
    return "race:swrast_dri.so\n";
}
