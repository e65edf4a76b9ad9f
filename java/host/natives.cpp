/*
 * Lets Java open, read and close a Surface. Java holds the object's address as a long and passes
 * it back with each call that needs the surface.
 */
#include <GLES2/gl2.h>
#include <jni.h>

#include "java/host/surface.h"
#include "platform/log.h"

// The natives of host.Screen. All but the first run on the thread that opened the surface.

namespace {

Surface* surfaceOf(jlong number) { return reinterpret_cast<Surface*>(number); }

}  // namespace

extern "C" {

JNIEXPORT jlong JNICALL Java_host_Screen_open(JNIEnv*, jclass, jint width, jint height) {
    ZelLog::on = true;  // as on a phone
    auto* surface = new Surface(width, height);
    // A surface that failed to open is deleted at once, and Java gets 0, which close accepts
    // because deleting null does nothing.
    if (surface->isOpen()) return reinterpret_cast<jlong>(surface);
    delete surface;
    return 0;
}

JNIEXPORT void JNICALL Java_host_Screen_close(JNIEnv*, jclass, jlong surface) { delete surfaceOf(surface); }

JNIEXPORT void JNICALL Java_host_Screen_renewContext(JNIEnv*, jclass, jlong surface) {
    surfaceOf(surface)->renewContext();
}

JNIEXPORT jintArray JNICALL Java_host_Screen_pixels(JNIEnv* java, jclass, jlong surface) {
    const std::vector<uint32_t> pixels = surfaceOf(surface)->pixels();
    const auto count = static_cast<jsize>(pixels.size());
    const jintArray array = java->NewIntArray(count);
    // When the array can't be made, null goes back with Java's exception pending.
    if (array) java->SetIntArrayRegion(array, 0, count, reinterpret_cast<const jint*>(pixels.data()));
    return array;
}

JNIEXPORT jint JNICALL Java_host_Screen_error(JNIEnv*, jclass) { return static_cast<jint>(glGetError()); }

// Names are given out from 1 upwards.
JNIEXPORT jint JNICALL Java_host_Screen_textures(JNIEnv*, jclass, jint names) {
    // Counts names that are textures now. A name that was generated but never bound doesn't count
    // yet.
    jint living = 0;
    for (jint name = 1; name <= names; ++name) living += glIsTexture(static_cast<GLuint>(name));
    return living;
}
}
