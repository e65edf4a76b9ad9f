#include "testing/mutate.h"

#include <gtest/gtest.h>
#include <sys/time.h>
#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>

#include "platform/bytes.h"
#include "platform/rand48.h"

#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/common_interface_defs.h>

// The sanitizer of undefined behaviour tells nobody that it ends the process, unless it aborts.
extern "C" __attribute__((visibility("default"))) const char* __ubsan_default_options() { return "abort_on_error=1"; }
#endif

namespace {

class Damage {
public:
    Damage(std::vector<uint8_t>& bytes, uint32_t seed) : m_bytes(bytes), m_random(seed) {}

    void inflict() {
        for (uint32_t blows = 1 + below(4); blows > 0 && !m_bytes.empty(); --blows) inflictOne();
    }

private:
    void inflictOne() {
        switch (below(8)) {
            case 0:
                m_bytes[place()] ^= 1 << below(8);
                break;
            case 1:
                setExtreme<uint8_t>();
                break;
            case 2:
            case 3:
                setExtreme<uint16_t>();
                break;
            case 4:
                setExtreme<uint32_t>();
                break;
            case 5:
                cut();
                break;
            case 6:
                repeat();
                break;
            case 7:
                exchange();
                break;
        }
    }

    template <class Number>
    void setExtreme() {
        constexpr Number kFull = static_cast<Number>(~Number{0}), kHalf = kFull / 2;
        constexpr Number kExtremes[] = {0, 1, kHalf, kHalf + 1, kFull};
        const size_t at = place();
        if (m_bytes.size() - at < sizeof(Number)) return;
        // One call in each line: compilers choose the order of arguments.
        const Number extreme = kExtremes[below(5)];
        const ByteOrder order = below(2) ? ByteOrder::Big : ByteOrder::Little;
        storeNumber(&m_bytes[at], extreme, order);
    }

    void cut() {
        const size_t at = place();
        const size_t length = below(4) == 0 ? m_bytes.size() - at : piece(at);
        m_bytes.erase(m_bytes.begin() + at, m_bytes.begin() + at + length);
    }

    void repeat() {
        const size_t at = place();
        const std::vector<uint8_t> copy(m_bytes.begin() + at, m_bytes.begin() + at + piece(at));
        m_bytes.insert(m_bytes.begin() + at, copy.begin(), copy.end());
    }

    void exchange() {
        const size_t first = place(), second = place();
        const size_t left = std::min(first, second), right = std::max(first, second);
        const size_t length = std::min(piece(right), right - left);
        std::swap_ranges(m_bytes.begin() + left, m_bytes.begin() + left + length, m_bytes.begin() + right);
    }

    uint32_t below(size_t limit) { return static_cast<uint32_t>(m_random.next() % limit); }
    // More often in front: there stand the headers that decide about everything behind them.
    size_t place() { return below(1 + below(m_bytes.size())); }
    // Short ones more often than long ones, never past the end.
    size_t piece(size_t at) { return std::min<size_t>(1 + below(size_t{1} << below(12)), m_bytes.size() - at); }

    std::vector<uint8_t>& m_bytes;
    Rand48 m_random;
};

// What a dying process still says, and where: a test may just be collecting what goes to the standard place.
char g_current[80];
int g_errors = STDERR_FILENO;

void nameCurrent() {
    if (write(g_errors, g_current, std::strlen(g_current)) < 0) _exit(1);
}

void dieNamingCurrent(int signal) {
    nameCurrent();
    std::signal(signal, SIG_DFL);
    std::raise(signal);
}

// Names the seed if the process ends inside.
class LastWords {
public:
    LastWords() {
        g_errors = dup(STDERR_FILENO);
#ifdef __SANITIZE_ADDRESS__
        // The sanitizer sees to the other signals and reports them in more detail.
        __sanitizer_set_death_callback(nameCurrent);
        m_signals = {SIGABRT, SIGPROF};
#else
        m_signals = {SIGABRT, SIGPROF, SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGTRAP};
#endif
        for (const int signal : m_signals) std::signal(signal, dieNamingCurrent);
    }
    ~LastWords() {
        setLimit(0);
        for (const int signal : m_signals) std::signal(signal, SIG_DFL);
        g_current[0] = '\0';
        close(g_errors);
    }
    LastWords(const LastWords&) = delete;
    LastWords& operator=(const LastWords&) = delete;

    void prepare(uint32_t seed) {
        std::snprintf(g_current, sizeof g_current, "\nended by ZEL_MUTATION=%u\n", seed);
        constexpr int kEndless = 60;  // seconds of processor time
        setLimit(kEndless);
    }

private:
    static void setLimit(int seconds) {
        const itimerval limit = {{0, 0}, {seconds, 0}};
        setitimer(ITIMER_PROF, &limit, nullptr);
    }

    std::vector<int> m_signals;
};

double processorSeconds() {
    timespec time;
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) / 1e9;
}

}  // namespace

std::vector<uint8_t> mutated(std::span<const uint8_t> sample, uint32_t seed) {
    std::vector<uint8_t> bytes(sample.begin(), sample.end());
    Damage(bytes, seed).inflict();
    bytes.shrink_to_fit();  // so that a sanitizer sees the first byte behind it
    return bytes;
}

void forEachSeed(int count, const std::function<void(uint32_t seed)>& check) {
    uint32_t first = 0;
    if (const char* wanted = std::getenv("ZEL_MUTATIONS")) count = std::atoi(wanted);
    if (const char* only = std::getenv("ZEL_MUTATION")) {
        first = static_cast<uint32_t>(std::strtoul(only, nullptr, 10));
        count = 1;
    }
    ASSERT_GT(count, 0);

    LastWords lastWords;
    for (uint32_t seed = first; seed - first < static_cast<uint32_t>(count); ++seed) {
        SCOPED_TRACE("ZEL_MUTATION=" + std::to_string(seed));
        lastWords.prepare(seed);
        check(seed);
        if (testing::Test::HasFailure()) return;  // the next thousand would say the same
    }
}

void forEachMutation(const std::vector<std::vector<uint8_t>>& samples, int count,
                     const std::function<void(std::vector<uint8_t>& bytes)>& check) {
    ASSERT_FALSE(samples.empty());
    forEachSeed(count, [&](uint32_t seed) {
        std::vector<uint8_t> bytes = mutated(samples[seed % samples.size()], seed);
        const double start = processorSeconds();
        check(bytes);
#ifdef __SANITIZE_ADDRESS__
        // Its allocator gives memory back in bursts, which count for whichever file comes next.
        constexpr double kLongest = 10;
#else
        constexpr double kLongest = 1;
#endif
#ifndef __arm__
        EXPECT_LT(processorSeconds() - start, kLongest);
#else
        (void)start, (void)kLongest;
#endif
    });
}
