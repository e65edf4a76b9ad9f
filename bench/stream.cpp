// Streams beside libc's: what a parser does all day.

#include "platform/platform.h"
#include "testing/folder.h"

#include <benchmark/benchmark.h>

#include <cstdio>

namespace {

constexpr uint32_t kFileBytes = 64 << 20;

const std::string& file() {
    static const TestFolder folder;
    static const std::string path = [] {
        writeFile(folder / "data", std::string(kFileBytes, 'x'));
        return folder / "data";
    }();
    return path;
}

void readBy4(benchmark::State& state) {
    for (auto _ : state) {
        const MStreamHandle stream = MStreamOpenFromFileS(file().c_str(), kOpenToRead);
        uint32_t word, words = 0;
        while (MStreamRead(stream, &word, 4) == 4) ++words;
        if (words != kFileBytes / 4) state.SkipWithError("bytes are missing");
        MStreamClose(stream);
    }
}

void readBy4Libc(benchmark::State& state) {
    for (auto _ : state) {
        FILE* stream = std::fopen(file().c_str(), "rb");
        uint32_t word, words = 0;
        while (fread_unlocked(&word, 1, 4, stream) == 4) ++words;
        if (words != kFileBytes / 4) state.SkipWithError("bytes are missing");
        std::fclose(stream);
    }
}

constexpr int kSteps = 2'000'000;

void read4Back2(benchmark::State& state) {
    for (auto _ : state) {
        const MStreamHandle stream = MStreamOpenFromFileS(file().c_str(), kOpenToRead);
        uint32_t word;
        for (int i = 0; i < kSteps; ++i) {
            MStreamRead(stream, &word, 4);
            MStreamSeek(stream, kFromHere, -2);
        }
        if (MStreamTell(stream) != kSteps * 2) state.SkipWithError("lost the way");
        MStreamClose(stream);
    }
}

void read4Back2Libc(benchmark::State& state) {
    for (auto _ : state) {
        FILE* stream = std::fopen(file().c_str(), "rb");
        uint32_t word;
        for (int i = 0; i < kSteps; ++i) {
            if (std::fread(&word, 1, 4, stream) != 4) break;
            std::fseek(stream, -2, SEEK_CUR);
        }
        if (std::ftell(stream) != kSteps * 2) state.SkipWithError("lost the way");
        std::fclose(stream);
    }
}

// The rows of an image whose scans lie far apart in the file.
void jumpBetweenScans(benchmark::State& state) {
    constexpr int kScans = 10, kRows = 375, kRowBytes = 1000;
    for (auto _ : state) {
        const MStreamHandle stream = MStreamOpenFromFileS(file().c_str(), kOpenToRead);
        uint8_t row[kRowBytes];
        for (int y = 0; y < kRows; ++y)
            for (int scan = 0; scan < kScans; ++scan) {
                MStreamSeek(stream, kFromStart, scan * 1'000'000 + y * kRowBytes);
                MStreamRead(stream, row, kRowBytes);
            }
        MStreamClose(stream);
    }
}

BENCHMARK(readBy4)->Unit(benchmark::kMillisecond);
BENCHMARK(readBy4Libc)->Unit(benchmark::kMillisecond);
BENCHMARK(read4Back2)->Unit(benchmark::kMillisecond);
BENCHMARK(read4Back2Libc)->Unit(benchmark::kMillisecond);
BENCHMARK(jumpBetweenScans)->Unit(benchmark::kMillisecond);

}  // namespace
