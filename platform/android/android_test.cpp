/*
 * Checks what the log writes to standard error and how the bitmap functions answer null arguments,
 * which takes no Java. With ZEL_JAVA defined, further tests create bitmaps through JNI, write
 * through the locked address and look at the result from the Java side. Those tests go on only
 * when startedJava and makeBitmap gave them something.
 */
#include "platform/android/bitmap.h"
#include "platform/android/log.h"
#include "testing/java.h"

#include <gtest/gtest.h>

#include <cstring>

namespace {

TEST(AndroidLog, IsALineOnStandardError) {
    testing::internal::CaptureStderr();
    EXPECT_GE(__android_log_print(6, "album", "%d of %s", 3, "four"), 0);
    // A priority outside the table becomes a question mark, and a null tag an empty one.
    EXPECT_GE(__android_log_print(99, nullptr, "odd"), 0);
    EXPECT_LT(__android_log_print(6, "album", nullptr), 0);
    // Only two lines: the call without a format failed before it wrote anything.
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "E/album: 3 of four\n?/: odd\n");
}

TEST(AndroidBitmap, RefusesWhatIsNoBitmap) {
    AndroidBitmapInfo info;
    void* address;
    // The environment is null too, so the arguments must be refused before any call into Java.
    EXPECT_LT(AndroidBitmap_getInfo(nullptr, nullptr, &info), 0);
    EXPECT_LT(AndroidBitmap_lockPixels(nullptr, nullptr, &address), 0);
    EXPECT_LT(AndroidBitmap_unlockPixels(nullptr, nullptr), 0);
}

#ifdef ZEL_JAVA

jobject makeBitmap(JNIEnv* java, jint width, jint height, const char* config) {
    const jclass configs = java->FindClass("android/graphics/Bitmap$Config");
    const jclass bitmaps = java->FindClass("android/graphics/Bitmap");
    if (!configs || !bitmaps) return nullptr;
    const jfieldID field = java->GetStaticFieldID(configs, config, "Landroid/graphics/Bitmap$Config;");
    const jmethodID create = java->GetStaticMethodID(bitmaps, "createBitmap",
                                                     "(IILandroid/graphics/Bitmap$Config;)Landroid/graphics/Bitmap;");
    const jobject bitmap =
        java->CallStaticObjectMethod(bitmaps, create, width, height, java->GetStaticObjectField(configs, field));
    // When createBitmap threw, the exception stays pending and the caller gets null.
    return java->ExceptionCheck() ? nullptr : bitmap;
}

TEST(AndroidBitmap, PixelsWrittenWhileLockedAreInItsBuffer) {
    JNIEnv* const java = startedJava();
    ASSERT_TRUE(java);
    const jobject bitmap = makeBitmap(java, 5, 3, "RGB_565");
    ASSERT_TRUE(bitmap);

    AndroidBitmapInfo info;
    ASSERT_EQ(AndroidBitmap_getInfo(java, bitmap, &info), 0);
    EXPECT_EQ(info.width, 5u);
    EXPECT_EQ(info.height, 3u);
    // Five pixels of 2 bytes are 10, and rows are padded to a multiple of 4: 12.
    EXPECT_EQ(info.stride, 12u);
    EXPECT_EQ(info.format, ANDROID_BITMAP_FORMAT_RGB_565);

    void* pixels = nullptr;
    ASSERT_EQ(AndroidBitmap_lockPixels(java, bitmap, &pixels), 0);
    // All 3 rows of 12 bytes, padding included. Values from 1 to 36 differ from zeroed memory and
    // fit a signed Java byte.
    for (int i = 0; i < 36; ++i) static_cast<uint8_t*>(pixels)[i] = static_cast<uint8_t>(i + 1);
    EXPECT_EQ(AndroidBitmap_unlockPixels(java, bitmap), 0);
    EXPECT_LT(AndroidBitmap_unlockPixels(java, bitmap), 0) << "nothing is locked any more";

    const jclass type = java->GetObjectClass(bitmap);
    const jobject buffer = java->GetObjectField(bitmap, java->GetFieldID(type, "pixels", "Ljava/nio/ByteBuffer;"));
    const jmethodID get = java->GetMethodID(java->GetObjectClass(buffer), "get", "(I)B");
    for (jint i = 0; i < 36; ++i) {
        const jbyte byte = java->CallByteMethod(buffer, get, i);
        ASSERT_FALSE(java->ExceptionCheck());
        ASSERT_EQ(byte, i + 1);
    }
}

TEST(AndroidBitmap, PixelsOutliveARecycleWhileLocked) {
    JNIEnv* const java = startedJava();
    ASSERT_TRUE(java);
    const jobject bitmap = makeBitmap(java, 100, 100, "ARGB_8888");
    ASSERT_TRUE(bitmap);
    void* pixels = nullptr;
    ASSERT_EQ(AndroidBitmap_lockPixels(java, bitmap, &pixels), 0);
    java->CallVoidMethod(bitmap, java->GetMethodID(java->GetObjectClass(bitmap), "recycle", "()V"));
    ASSERT_FALSE(java->ExceptionCheck());
    // 100 rows of 100 pixels with 4 bytes each. The write would hit freed memory if recycling took
    // the pixels from under the lock.
    std::memset(pixels, 1, 40'000);
    EXPECT_EQ(AndroidBitmap_unlockPixels(java, bitmap), 0);
    // With the last lock gone, the recycled bitmap has no pixels to offer.
    EXPECT_LT(AndroidBitmap_lockPixels(java, bitmap, &pixels), 0);

    const jobject text = java->NewStringUTF("no bitmap");
    AndroidBitmapInfo info;
    // A String has neither the fields nor the methods looked up, so Java throws; the last check
    // shows that the exception was cleared.
    EXPECT_LT(AndroidBitmap_getInfo(java, text, &info), 0);
    EXPECT_LT(AndroidBitmap_lockPixels(java, text, &pixels), 0);
    EXPECT_FALSE(java->ExceptionCheck());
}

#endif

}  // namespace
