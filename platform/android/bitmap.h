#pragma once

// Native access to the pixels of an android.graphics.Bitmap. Elsewhere it works on the class of that name in java/.
#ifdef __ANDROID__
#include <android/bitmap.h>
#else

#include <jni.h>

#include <cstdint>

#include "platform/export.h"

enum {
    ANDROID_BITMAP_FORMAT_NONE = 0,
    ANDROID_BITMAP_FORMAT_RGBA_8888 = 1,
    ANDROID_BITMAP_FORMAT_RGB_565 = 4,
    ANDROID_BITMAP_FORMAT_A_8 = 8,
};

struct AndroidBitmapInfo {
    uint32_t width;
    uint32_t height;
    uint32_t stride;  // bytes from one row to the next
    int32_t format;
    uint32_t flags;
};
static_assert(sizeof(AndroidBitmapInfo) == 20);

// All three answer 0 on success, else a negative number: -1 for a bad argument or a bitmap without pixels, -2 when
// Java threw. No exception is left behind.
extern "C" {
ZEL_EXPORT int AndroidBitmap_getInfo(JNIEnv* environment, jobject bitmap, AndroidBitmapInfo* info);
// The address holds until the same number of unlocks, also when Java recycles the bitmap.
ZEL_EXPORT int AndroidBitmap_lockPixels(JNIEnv* environment, jobject bitmap, void** address);
ZEL_EXPORT int AndroidBitmap_unlockPixels(JNIEnv* environment, jobject bitmap);
}

#endif
