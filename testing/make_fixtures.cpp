// Writes the files that tests read, into the folder that its argument names. Always a program of the build machine.

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <thread>

#include "testing/fixtures/fixtures.h"

namespace {

// Built at the first call, so a FixtureMaker constructed before main finds the list ready,
// whatever the order of static initialization.
std::vector<void (*)(const FixtureFolder&)>& makers() {
    static std::vector<void (*)(const FixtureFolder&)> list;
    return list;
}

Bytes readFile(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    return Bytes(std::istreambuf_iterator<char>(file), {});
}

}  // namespace

FixtureMaker::FixtureMaker(void (*make)(const FixtureFolder&)) { makers().push_back(make); }

void failFixtures(std::string_view reason) {
    std::fprintf(stderr, "make_fixtures: %.*s\n", static_cast<int>(reason.size()), reason.data());
    // Skips destructors and exit handlers, because other maker threads may still be running.
    std::_Exit(1);
}

void FixtureFolder::write(std::string_view name, std::span<const uint8_t> bytes) const {
    const std::string path = m_path + "/" + std::string(name);
    std::error_code missing;
    // This overload reports a missing file through the error code and doesn't throw. A file that
    // already holds the same bytes stays untouched, with its old modification time.
    if (std::filesystem::file_size(path, missing) == bytes.size() && !missing) {
        const Bytes present = readFile(path);
        if (std::equal(present.begin(), present.end(), bytes.begin(), bytes.end())) return;
    }
    std::ofstream file(path, std::ios::binary);
    file.write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
    // Closing flushes the buffer, so the check below also sees a write that fails only then.
    file.close();
    if (!file) failFixtures("cannot write " + path);
}

int main(int count, char** arguments) {
    if (count != 2) failFixtures("needs the output folder");
    const FixtureFolder folder(arguments[1]);
    std::filesystem::create_directories(arguments[1]);
    std::vector<std::thread> threads;
    // The makers run at the same time, so no two may write the same name.
    for (const auto make : makers()) threads.emplace_back(make, std::cref(folder));
    for (std::thread& thread : threads) thread.join();
}
