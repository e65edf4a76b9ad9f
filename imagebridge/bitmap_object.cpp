/*
 * Looks after the tie between an MBitmap object and its native record: making, attaching, clearing
 * and freeing. Two flags in the object steer this. mShared tells whether the pixels belong to
 * someone else, and mNeedFree whether the struct is to be freed with the bitmap.
 */
#include "imagebridge/bitmap_object.h"

#include <cstdint>

#include "imagebridge/borrowed_pixels.h"
#include "imagebridge/java_classes.h"
#include "platform/java_handle.h"
#include "platform/platform.h"

jint s_GetNativeMBitmap(JNIEnv* java, jobject bitmap) {
    const auto& type = g_classes.bitmap;
    return type.check(java, bitmap) == kOk ? java->GetIntField(bitmap, type.mNativeBitmap) : 0;
}

MBITMAP* pictureOf(JNIEnv* java, jint number) {
    MBITMAP* const record = fromJava<MBITMAP*>(number);
    if (record) updateFromArrays(java, record);
    return record;
}

MBITMAP* newRecord() { return static_cast<MBITMAP*>(MMemAllocZero(nullptr, sizeof(MBITMAP))); }

void attach(JNIEnv* java, jobject bitmap, MBITMAP* record, bool borrowed) {
    const auto& type = g_classes.bitmap;
    // A reused record keeps its number.
    if (fromJava(java->GetIntField(bitmap, type.mNativeBitmap)) != record)
        java->SetIntField(bitmap, type.mNativeBitmap, toJava(record));
    // Written for a reused record too, since borrowed pixels may have given way to its own.
    java->SetBooleanField(bitmap, type.mShared, borrowed);
}

void clearRecord(JNIEnv* java, jobject bitmap, MBITMAP* record) {
    // Comes first, while the record still shows which pixels were borrowed. The flag read next
    // must be the one of the old pixels, so callers clear before they attach.
    giveBack(java, record);
    if (java->GetBooleanField(bitmap, g_classes.bitmap.mShared))
        *record = {};
    else
        MdBitmapFree(record);
}

jint JNI_BitmapAlloc(JNIEnv* java, jobject, jobject bitmap, jint colorId, jint width, jint height) {
    // Every failure here is kNoMemory, even an object of the wrong class.
    if (g_classes.bitmap.check(java, bitmap) != kOk) return kNoMemory;
    MBITMAP* const record = newRecord();
    if (!record) return kNoMemory;
    *record = {static_cast<uint32_t>(colorId), width, height, {}, {}};
    if (MdBitmapAlloc(record) != kOk) {
        MMemFree(nullptr, record);
        return kNoMemory;
    }
    attach(java, bitmap, record, false);
    return kOk;
}

jint JNI_BitmapFree(JNIEnv* java, jobject, jobject bitmap) {
    const jint number = s_GetNativeMBitmap(java, bitmap);
    const bool ours = number && java->GetBooleanField(bitmap, g_classes.bitmap.mNeedFree);
    MBITMAP* const record = ours ? takeFromJava<MBITMAP*>(number) : fromJava<MBITMAP*>(number);
    if (!record) return kOk;
    clearRecord(java, bitmap, record);
    // A struct that isn't ours is emptied but stays with its owner.
    if (ours) MMemFree(nullptr, record);
    return kOk;
}

jobject s_CreateBlankMBitmap(JNIEnv* java, jint colorId, int64_t width, int64_t height) {
    const auto& type = g_classes.bitmap;
    // The sizes are 64 bits wide so that too large ones are refused here and not cut off by the
    // casts below.
    if (!type.exists() || width > INT32_MAX || height > INT32_MAX || width < 1 || height < 1) return nullptr;
    const jobject bitmap = java->NewObject(type.get(), type.create, 0, JNI_TRUE, JNI_FALSE);
    if (threw(java)) return nullptr;
    if (JNI_BitmapAlloc(java, nullptr, bitmap, colorId, static_cast<jint>(width), static_cast<jint>(height)) == kOk)
        return bitmap;
    java->DeleteLocalRef(bitmap);
    return nullptr;
}

void discard(JNIEnv* java, jobject bitmap) {
    JNI_BitmapFree(java, nullptr, bitmap);
    // JNI_BitmapFree leaves the number in the object, so it is cleared here.
    java->SetIntField(bitmap, g_classes.bitmap.mNativeBitmap, 0);
    java->DeleteLocalRef(bitmap);
}
