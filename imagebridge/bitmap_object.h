#pragma once

#include <jni.h>

#include "imagelib/bitmap/bitmap.h"
#include "imagelib/components/manager.h"

// Java's MBitmap objects and their records.

// The codecs, for one native.
class ComponentManager {
public:
    ComponentManager() : m_manager(MdUtils_CreateZMCM()) {}
    ~ComponentManager() { MdUtils_DestroyZMCM(); }
    ComponentManager(const ComponentManager&) = delete;
    ComponentManager& operator=(const ComponentManager&) = delete;
    operator ZMCMHandle() const { return m_manager; }

private:
    const ZMCMHandle m_manager;
};

// The bitmap's number of its record; 0 for anything that is no MBitmap.
jint s_GetNativeMBitmap(JNIEnv* java, jobject bitmap);
// A record from Java's number with the pixels as Java sees them now, or null.
MBITMAP* pictureOf(JNIEnv* java, jint number);

// A zeroed record, or null.
MBITMAP* newRecord();
// From now on the bitmap has this record. Borrowed pixels belong to Java.
void attach(JNIEnv* java, jobject bitmap, MBITMAP* record, bool borrowed);
// Leaves the bitmap's record all zero. Pixels of others are only let go.
void clearRecord(JNIEnv* java, jobject bitmap, MBITMAP* record);

jint JNI_BitmapAlloc(JNIEnv* java, jobject, jobject bitmap, jint colorId, jint width, jint height);
jint JNI_BitmapFree(JNIEnv* java, jobject, jobject bitmap);

// A new MBitmap with blank pixels, or null. Its end, when Java is not to see it.
jobject s_CreateBlankMBitmap(JNIEnv* java, jint colorId, int64_t width, int64_t height);
void discard(JNIEnv* java, jobject bitmap);
