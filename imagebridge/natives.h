#pragma once

#include <jni.h>

// The natives of each class under corvanti/utils/. None of them throws: failures are answers.
//
// An int from Java that names a native object is a number of platform/java_handle.h. One that isn't known is answered
// like 0. An object belongs to one thread at a time.

extern const JNINativeMethod gStreamMethods[17];
extern const JNINativeMethod gMDIMGFILEINFOMethods[1];
extern const JNINativeMethod gBitmapMethods[15];
extern const JNINativeMethod gBitmapFactoryMethods[7];
extern const JNINativeMethod gExifMethods[4];

// Java declares these, and nothing stands behind them: they answer 0 or null.
extern const JNINativeMethod gMPOMethods[3];
extern const JNINativeMethod gMPOToJpgMethods[4];
extern const JNINativeMethod gJPSDecoderMethods[4];
extern const JNINativeMethod gJPSEncoderMethods[3];
extern const JNINativeMethod gMAGIFDecodeMethods[9];

template <class Function>
JNINativeMethod native(const char* name, const char* signature, Function* function) {
    return {const_cast<char*>(name), const_cast<char*>(signature), reinterpret_cast<void*>(function)};
}
