/*
 * Binds the native methods of two Java classes when the virtual machine loads the library, and
 * unbinds them when the library goes. The tables are registered one after the other, and the first
 * failure skips the rest, so loading answers either the JNI version or -1.
 */
#include <cstdio>
#include <iterator>

#include "jni/natives.h"
#include "jni/worker.h"

namespace {

constexpr jint kVersion = JNI_VERSION_1_4;
constexpr char kDodivClass[] = "com/zelvora/vornaly/localengine/Dodiv";
constexpr char kPreviewClass[] = "com/zelvora/vornaly/PreviewActivity";

// Null when the calling thread is not attached to the machine, or when the machine does not know
// this JNI version.
JNIEnv* environmentOf(JavaVM* machine) {
    void* java = nullptr;
    return machine->GetEnv(&java, kVersion) == JNI_OK ? static_cast<JNIEnv*>(java) : nullptr;
}

// Java's exception stays: it names what is missing.
bool registerNativeMethods(JNIEnv* java, const char* name, const JNINativeMethod* methods, size_t count) {
    const jclass type = java->FindClass(name);
    // FindClass answers null with an exception pending; the && then keeps RegisterNatives from
    // being called with it.
    return type && java->RegisterNatives(type, methods, static_cast<jint>(count)) >= 0;
}

bool registerDodivNatives(JNIEnv* java) {
    return registerNativeMethods(java, kDodivClass, gDodivMethods, std::size(gDodivMethods));
}

bool registerVornalyNatives(JNIEnv* java) {
    return registerNativeMethods(java, kPreviewClass, gPreviewMethods, std::size(gPreviewMethods));
}

void UnregisterNativeMethods(JNIEnv* java, const char* name) {
    const jclass type = java->FindClass(name);
    // When their loader is gone, so are the classes.
    if (!threw(java)) java->UnregisterNatives(type);
}

}  // namespace

extern "C" JNIEXPORT jint JNICALL JNI_OnLoad(JavaVM* machine, void*) {
    std::printf("Entering JNI_OnLoad\n");
    JNIEnv* const java = environmentOf(machine);
    // -1 is no JNI version, so the machine refuses to load the library.
    const jint result = java && registerDodivNatives(java) && registerVornalyNatives(java) ? kVersion : -1;
    std::printf("Leaving JNI_OnLoad (result=0x%x)\n", static_cast<unsigned>(result));
    std::fflush(stdout);
    return result;
}

extern "C" JNIEXPORT void JNICALL JNI_OnUnload(JavaVM* machine, void*) {
    JNIEnv* const java = environmentOf(machine);
    if (!java) return;
    UnregisterNativeMethods(java, kDodivClass);
    UnregisterNativeMethods(java, kPreviewClass);
    waitForEnds();  // their code is about to go
}
