/*
 * Reports the fixed version 4.2.0 through whichever pointers aren't null; the numbers are already
 * written when a too short text buffer is refused.
 */
#include <cstring>

#include "imagelib/jpeg/encoder/encoder.h"

JpgResult zjlJpgGetVersionInfo(uint32_t* major, uint32_t* minor, uint32_t* build, char* text, uint32_t textSize) {
    constexpr char kLabel[] = "09172010";
    if (major) *major = 4;
    if (minor) *minor = 2;
    if (build) *build = 0;
    if (!text) return kJpgOk;
    if (textSize < sizeof kLabel) return kJpgBadArgument;
    std::memcpy(text, kLabel, sizeof kLabel);
    return kJpgOk;
}
