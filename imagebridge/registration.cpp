/*
 * Binds the tables of natives to their Java classes when the library is loaded and unbinds them
 * when it is unloaded. Both entry points walk kClasses, and g_classes is filled after the last
 * registration and emptied after the last removal.
 */
#include <iterator>

#include "imagebridge/java_classes.h"
#include "imagebridge/natives.h"

namespace {

constexpr jint kVersion = JNI_VERSION_1_4;

struct Natives {
    // Count is deduced from the array's type, so a table must be declared with its length, as
    // natives.h does.
    template <jint Count>
    constexpr Natives(const char* name, const JNINativeMethod (&table)[Count])
        : className(name), methods(table), count(Count) {}

    const char* className;
    const JNINativeMethod* methods;
    jint count;
};

constexpr Natives kClasses[] = {
    {"corvanti/utils/MStream", gStreamMethods},
    {"corvanti/utils/MImgFileInfo", gMDIMGFILEINFOMethods},
    {"corvanti/utils/MBitmap", gBitmapMethods},
    {"corvanti/utils/MBitmapFactory", gBitmapFactoryMethods},
    {"corvanti/utils/MExif", gExifMethods},
    {"corvanti/utils/MMPO", gMPOMethods},
    {"corvanti/utils/MMPOToJpg", gMPOToJpgMethods},
    {"corvanti/utils/MJpsDecoder", gJPSDecoderMethods},
    {"corvanti/utils/MJpsEncoder", gJPSEncoderMethods},
    {"corvanti/utils/MAGIFDecoder", gMAGIFDecodeMethods},
};

// Null if the calling thread isn't attached to the machine or the machine doesn't know kVersion.
JNIEnv* environmentOf(JavaVM* machine) {
    void* java = nullptr;
    return machine->GetEnv(&java, kVersion) == JNI_OK ? static_cast<JNIEnv*>(java) : nullptr;
}

}  // namespace

extern "C" JNIEXPORT jint JNICALL JNI_OnLoad(JavaVM* machine, void*) {
    JNIEnv* const java = environmentOf(machine);
    // -1 is no JNI version, so the machine refuses to load the library.
    if (!java) return -1;
    for (const Natives& natives : kClasses) {
        // Java's exception stays: it names what is missing.
        const jclass type = java->FindClass(natives.className);
        if (!type || java->RegisterNatives(type, natives.methods, natives.count) != JNI_OK) return -1;
        java->DeleteLocalRef(type);
    }
    g_classes.find(java);
    return kVersion;
}

extern "C" JNIEXPORT void JNICALL JNI_OnUnload(JavaVM* machine, void*) {
    JNIEnv* const java = environmentOf(machine);
    if (!java) return;
    for (const Natives& natives : kClasses) {
        // When their loader is gone, so are the classes.
        const jclass type = java->FindClass(natives.className);
        // A class that can't be found is passed over, so that the remaining ones are still
        // unregistered.
        if (threw(java)) continue;
        java->UnregisterNatives(type);
        java->DeleteLocalRef(type);
    }
    g_classes.forget(java);
}
