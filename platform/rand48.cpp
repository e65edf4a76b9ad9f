/*
 * Holds the process-wide seed source in an atomic pointer, never null, so any thread may swap or
 * call it.
 */
#include "platform/rand48.h"

#include <atomic>
#include <ctime>

namespace {

uint32_t clockInSeconds() { return static_cast<uint32_t>(std::time(nullptr)); }

std::atomic<Rand48::SeedSource> g_seedSource = clockInSeconds;

}  // namespace

Rand48::SeedSource Rand48::seedSource() { return g_seedSource; }

void Rand48::setSeedSource(SeedSource source) { g_seedSource = source ? source : clockInSeconds; }
