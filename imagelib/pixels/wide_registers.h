#pragma once

// For short loops over runs of pixels: the compiler makes one more version for the wider registers of newer x86-64
// processors, and the program takes the best one when it starts. The bytes are the same. Sanitizers are not ready when
// that choice is made, so they go without.
#if defined(__x86_64__) && defined(__GNUC__) && !defined(__clang__) && !defined(__SANITIZE_ADDRESS__) && \
    !defined(__SANITIZE_THREAD__)
#define ZEL_WIDE __attribute__((target_clones("default", "sse4.1", "avx2")))
// Groups of three bytes gain nothing from the widest registers.
#define ZEL_WIDE_3 __attribute__((target_clones("default", "sse4.1")))
#else
#define ZEL_WIDE
#define ZEL_WIDE_3
#endif

// 32-bit ARM has one kind of vectors, and the compiler is told that they are there: a twin for them takes the place of
// its plain loop.
#if defined(__arm__) && defined(__ARM_NEON)
#define ZEL_NEON 1
#endif
