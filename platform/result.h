#pragma once

#include <cstdint>

// The codes of all three libraries. They are plain numbers at the doors, because callers and stored settings
// compare them as such.
using Result = uint32_t;

inline constexpr Result kOk = 0;
inline constexpr Result kFailed = 1;
inline constexpr Result kBadArgument = 2;
inline constexpr Result kUnsupported = 3;
inline constexpr Result kNoMemory = 4;
inline constexpr Result kNotReady = 5;
inline constexpr Result kBufferTooSmall = 9;
inline constexpr Result kNotFound = 12;

inline constexpr Result kNoSuchFile = 0x1001;
inline constexpr Result kSeekFailed = 0x1005;
inline constexpr Result kReadFailed = 0x1006;
inline constexpr Result kWriteFailed = 0x1007;
inline constexpr Result kOpenFailed = 0x1008;
inline constexpr Result kDeleteFailed = 0x1009;

inline constexpr Result kNoCodec = 0x80000;
inline constexpr Result kNotOpen = 0x80001;  // also: not implemented
inline constexpr Result kFinished = 0x80002;
inline constexpr Result kTooLarge = 0x80007;  // also: full
inline constexpr Result kNoSuchField = 0x80008;

// Passes a failure up to the caller. The one macro of its kind.
#define ZEL_TRY(...)                                                    \
    do {                                                                \
        if (const Result zelFailure = (__VA_ARGS__)) return zelFailure; \
    } while (false)
