#pragma once

#include <cstdint>

#include "platform/export.h"

// Native objects as Java keeps them: in an int, 0 for none. Any thread may call these.
//
// Where addresses have 32 bits the number is the address, and other native code may read it as such. Above 2 GB it is
// negative, so compare it with 0 only. Elsewhere the number stands in a table: a number that Java made up, or kept
// after the object's end, is answered with null.

// Each call gives a number of its own, so ask once for an object.
ZEL_EXPORT int32_t toJava(void* object);
ZEL_EXPORT void* fromJava(int32_t number);
// For who ends the object. Of two threads that try, one gets it.
ZEL_EXPORT void* takeFromJava(int32_t number);

template <class Handle>
Handle fromJava(int32_t number) {
    return static_cast<Handle>(fromJava(number));
}

template <class Handle>
Handle takeFromJava(int32_t number) {
    return static_cast<Handle>(takeFromJava(number));
}
