#include "foundation/random.h"

#include <mutex>

#include "platform/rand48.h"

namespace {

std::mutex g_lock;
Rand48& shared() {
    static Rand48 random;
    return random;
}

}  // namespace

void SeedSharedRandom() {
    const std::lock_guard guard(g_lock);
    shared() = Rand48();
}

void SeedSharedRandom(uint32_t seed) {
    const std::lock_guard guard(g_lock);
    shared() = Rand48(seed);
}

int32_t DrawSharedRandom() {
    const std::lock_guard guard(g_lock);
    return shared().next();
}
