/*
 * Implements the bitmap functions outside Android by calling into the Java object through JNI.
 * Each function refuses null arguments, looks up the members it needs by name in the object's
 * class, and turns a Java exception into an error code. No state is kept here: the locks are
 * counted or refused by the Java object.
 */
#include "platform/android/bitmap.h"

#ifndef __ANDROID__

namespace {

constexpr int kDone = 0;
constexpr int kBadBitmap = -1;
constexpr int kJavaThrew = -2;

// Clears the exception as well as reporting it, because JNI allows few calls while one is pending.
bool threw(JNIEnv* environment) {
    if (!environment->ExceptionCheck()) return false;
    environment->ExceptionClear();
    return true;
}

// Local references would pile up in a native that handles many bitmaps.
template <class Reference>
class Local {
public:
    Local(JNIEnv* environment, Reference reference) : m_environment(environment), m_reference(reference) {}
    // Runs on every way out, early returns included. JNI allows this call even with an exception
    // pending.
    ~Local() { m_environment->DeleteLocalRef(m_reference); }
    Local(const Local&) = delete;
    Local& operator=(const Local&) = delete;
    operator Reference() const { return m_reference; }

private:
    JNIEnv* m_environment;
    Reference m_reference;
};

}  // namespace

int AndroidBitmap_getInfo(JNIEnv* environment, jobject bitmap, AndroidBitmapInfo* info) {
    if (!environment || !bitmap || !info) return kBadBitmap;
    const Local type(environment, environment->GetObjectClass(bitmap));
    jint values[4];
    constexpr const char* kNames[] = {"width", "height", "stride", "format"};
    for (int i = 0; i < 4; ++i) {
        const jfieldID field = environment->GetFieldID(type, kNames[i], "I");
        if (threw(environment)) return kJavaThrew;
        // Collected aside first, so that a missing field leaves the caller's info untouched.
        values[i] = environment->GetIntField(bitmap, field);
    }
    *info = {static_cast<uint32_t>(values[0]), static_cast<uint32_t>(values[1]), static_cast<uint32_t>(values[2]),
             values[3], 0};
    return kDone;
}

int AndroidBitmap_lockPixels(JNIEnv* environment, jobject bitmap, void** address) {
    if (!environment || !bitmap || !address) return kBadBitmap;
    const Local type(environment, environment->GetObjectClass(bitmap));
    const jmethodID lock = environment->GetMethodID(type, "lockPixels", "()Ljava/nio/ByteBuffer;");
    if (threw(environment)) return kJavaThrew;
    // This reference goes when the function returns, so it doesn't keep the buffer alive for the
    // address handed out; the Java object has to.
    const Local pixels(environment, environment->CallObjectMethod(bitmap, lock));
    if (threw(environment)) return kJavaThrew;
    if (!pixels) return kBadBitmap;
    *address = environment->GetDirectBufferAddress(pixels);
    return kDone;
}

int AndroidBitmap_unlockPixels(JNIEnv* environment, jobject bitmap) {
    if (!environment || !bitmap) return kBadBitmap;
    const Local type(environment, environment->GetObjectClass(bitmap));
    const jmethodID unlock = environment->GetMethodID(type, "unlockPixels", "()Z");
    if (threw(environment)) return kJavaThrew;
    const bool wasLocked = environment->CallBooleanMethod(bitmap, unlock);
    // Checked before wasLocked is used, as the result means nothing after an exception.
    if (threw(environment)) return kJavaThrew;
    return wasLocked ? kDone : kBadBitmap;
}

#endif
