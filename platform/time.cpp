/*
 * Gives the steady clock's milliseconds cut to 32 bits, which wrap after about 49.7 days.
 */
#include <chrono>

#include "platform/platform.h"

uint32_t MGetCurTimeStamp() {
    using namespace std::chrono;
    const auto now = duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
    // Callers keep 0 for "not yet".
    const auto stamp = static_cast<uint32_t>(now);
    return stamp ? stamp : 1;
}
