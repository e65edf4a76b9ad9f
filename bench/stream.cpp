// Streams beside libc's: what a parser does all day.

#include <cstdio>
#include <string>

#include "bench/measure.h"
#include "platform/platform.h"
#include "testing/folder.h"

namespace {

// 67,108,864 bytes, a multiple of 4, so a complete pass counts 16,777,216 words and no short read
// is left at the end.
constexpr uint32_t kFileBytes = 64 << 20;

// The first read that doesn't return 4 ends the loop, at the end of the file or on an error. The
// count tells the two apart.
void readBy4(const char* path) {
    const MStreamHandle stream = MStreamOpenFromFileS(path, kOpenToRead);
    uint32_t word, words = 0;
    while (MStreamRead(stream, &word, 4) == 4) ++words;
    if (words != kFileBytes / 4) std::puts("bytes are missing");
    MStreamClose(stream);
}

// fread_unlocked takes no lock for each call. With an item size of 1 it returns bytes, so the loop
// ends by the same test as readBy4.
void readBy4Libc(const char* path) {
    FILE* stream = std::fopen(path, "rb");
    uint32_t word, words = 0;
    while (fread_unlocked(&word, 1, 4, stream) == 4) ++words;
    if (words != kFileBytes / 4) std::puts("bytes are missing");
    std::fclose(stream);
}

constexpr int kSteps = 2'000'000;

// Each step gains 2 bytes, so the position ends at 4,000,000, far inside the file. The final check
// shows whether reads and seeks stayed in step.
void read4Back2(const char* path) {
    const MStreamHandle stream = MStreamOpenFromFileS(path, kOpenToRead);
    uint32_t word;
    for (int i = 0; i < kSteps; ++i) {
        MStreamRead(stream, &word, 4);
        MStreamSeek(stream, kFromHere, -2);
    }
    if (MStreamTell(stream) != kSteps * 2) std::puts("lost the way");
    MStreamClose(stream);
}

void read4Back2Libc(const char* path) {
    FILE* stream = std::fopen(path, "rb");
    uint32_t word;
    for (int i = 0; i < kSteps; ++i) {
        // Leaving early makes the position check below fail, so a failed read is reported.
        if (std::fread(&word, 1, 4, stream) != 4) break;
        std::fseek(stream, -2, SEEK_CUR);
    }
    if (std::ftell(stream) != kSteps * 2) std::puts("lost the way");
    std::fclose(stream);
}

// The rows of an image whose scans lie far apart in the file.
constexpr int kScans = 10, kScanBytes = 1'000'000, kRows = 375, kRowBytes = 1000;

// Takes one row from each scan before going on to the next row, so successive reads lie about 1 MB
// apart, and 9 MB back after the last scan.
void jumpBetweenScans(const char* path) {
    const MStreamHandle stream = MStreamOpenFromFileS(path, kOpenToRead);
    uint8_t row[kRowBytes];
    for (int y = 0; y < kRows; ++y)
        for (int scan = 0; scan < kScans; ++scan) {
            // Row 2 of scan 3 lies at 3,002,000. The last read ends at 9,375,000, well within the
            // file.
            MStreamSeek(stream, kFromStart, scan * kScanBytes + y * kRowBytes);
            if (MStreamRead(stream, row, kRowBytes) != kRowBytes) std::puts("bytes are missing");
        }
    MStreamClose(stream);
}

void jumpBetweenScansLibc(const char* path) {
    FILE* stream = std::fopen(path, "rb");
    uint8_t row[kRowBytes];
    for (int y = 0; y < kRows; ++y)
        for (int scan = 0; scan < kScans; ++scan) {
            std::fseek(stream, scan * kScanBytes + y * kRowBytes, SEEK_SET);
            if (std::fread(row, 1, kRowBytes, stream) != kRowBytes) std::puts("bytes are missing");
        }
    std::fclose(stream);
}

}  // namespace

int main() {
    const TestFolder folder;
    const std::string path = folder / "data";
    writeFile(path, std::string(kFileBytes, 'x'));
    // The lambda keeps a bare pointer into path, so path has to outlive the comparisons. All of
    // them read this one file.
    const auto compare = [file = path.c_str()](const char* work, auto ours, auto libc) {
        report(work, "libc",
               bestOf(
                   5, [&] { ours(file); }, [&] { libc(file); }),
               kNoLimit);
    };
    compare("read 64 MB by 4 bytes", readBy4, readBy4Libc);
    compare("read 4 bytes and go back 2, two million times", read4Back2, read4Back2Libc);
    compare("jump between the 10 scans of a photo", jumpBetweenScans, jumpBetweenScansLibc);
}
