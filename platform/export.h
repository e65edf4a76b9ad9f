#pragma once

// Everything is hidden by default; this marks what a library offers to others.
#define ZEL_EXPORT __attribute__((visibility("default")))
