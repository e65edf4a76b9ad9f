#pragma once

#include <jni.h>

#include <optional>
#include <string>

#include "platform/result.h"

// Whether the last call of Java threw. The exception is gone then.
bool threw(JNIEnv* java);

// A class with the members that natives use. Held weakly: otherwise Java could never unload this library.
class JavaClass {
public:
    void find(JNIEnv* java, const char* name);
    void forget(JNIEnv* java);
    // A class without one of its members counts as missing.
    jfieldID field(JNIEnv* java, const char* name, const char* type);
    jfieldID staticField(JNIEnv* java, const char* name, const char* type);
    jmethodID method(JNIEnv* java, const char* name, const char* signature);
    jmethodID staticMethod(JNIEnv* java, const char* name, const char* signature);

    bool exists() const { return m_class; }
    // 1 when the class is missing, 2 when the object is null or of another class.
    Result check(JNIEnv* java, jobject object) const;
    // Good while one of its natives runs, or an object of it lives.
    jclass get() const { return static_cast<jclass>(m_class); }

private:
    template <class Id>
    Id orMissing(JNIEnv* java, Id id);

    jweak m_class = nullptr;
};

// Looked up once, when Java loads the library.
struct JavaClasses {
    void find(JNIEnv* java);
    void forget(JNIEnv* java);

    struct : JavaClass {
        jfieldID mNativeStream;
    } stream, exif;
    struct : JavaClass {
        jfieldID mNativeBitmap, mShared, mNeedFree;
        jmethodID create;
    } bitmap;
    struct : JavaClass {
        jfieldID values[5];  // mFileFormat, mFileSubformat, mWidth, mHeight, mBitCounts
    } imgFileInfo;
    struct : JavaClass {
        jfieldID x, y;
    } point;
    struct : JavaClass {
        jfieldID left, top, right, bottom;
    } rect;
    struct : JavaClass {
        jfieldID value;
    } integer, boolean;
    JavaClass bytes, ints, string;
    struct : JavaClass {
        jmethodID createBitmap, recycle;
    } androidBitmap;
    struct : JavaClass {
        jfieldID argb8888, rgb565, alpha8;
    } androidConfig;
};
extern JavaClasses g_classes;

// In real UTF-8, which Java's own functions don't give. Nothing for a text with a zero inside: a path would end there.
std::optional<std::string> utf8Of(JNIEnv* java, jstring text);
