#pragma once

// The stopwatch and the row of figures that all measurements share. bench.sh prints the head and counts the verdicts.

#include <sched.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <limits>
#include <string_view>

template <class Work>
double milliseconds(Work&& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

// The best run was disturbed least.
template <class Work>
double bestOf(int runs, Work&& work) {
    double best = std::numeric_limits<double>::infinity();
    while (runs-- > 0) best = std::min(best, milliseconds(work));
    return best;
}

struct Figures {
    double ours, peer;
    const char* unit = "ms";
};

// In turns, so that both see the same machine.
template <class Ours, class Peer>
Figures bestOf(int runs, Ours&& ours, Peer&& peer) {
    Figures best = {std::numeric_limits<double>::infinity(), std::numeric_limits<double>::infinity()};
    while (runs-- > 0) {
        best.ours = std::min(best.ours, milliseconds(ours));
        best.peer = std::min(best.peer, milliseconds(peer));
    }
    return best;
}

// For this process and its children, where one side of a row would use more threads than the other.
inline void stayOnOneCore() {
    cpu_set_t cores;
    CPU_ZERO(&cores);
    CPU_SET(sched_getcpu(), &cores);
    sched_setaffinity(0, sizeof cores, &cores);
}

// For a row that is only there to be seen.
inline constexpr double kNoLimit = 0;

// `limit` is the most that ours / peer may be.
inline void report(std::string_view work, std::string_view peer, Figures figures, double limit) {
    const double ratio = figures.ours / figures.peer;
    std::printf("%-58.*s %-22.*s %10.3f %10.3f %-3s %7.2f", int(work.size()), work.data(), int(peer.size()),
                peer.data(), figures.ours, figures.peer, figures.unit, ratio);
    if (limit != kNoLimit) std::printf(" %6.2f %s", limit, ratio <= limit ? "ok" : "over");
    std::putchar('\n');
    std::fflush(stdout);
}

// Keeps the compiler from dropping work whose result nobody reads.
template <class Value>
void keep(const Value& value) {
    asm volatile("" : : "g"(&value) : "memory");
}
