#pragma once

// The way from native threads back into Java. Each call attaches its thread to the virtual machine when need be, and
// lets go of it afterwards.

#include <jni.h>

#include "jni/events.h"
#include "jni/face_cache.h"

// A static method of an object's class, which takes the reference that Java gave for the object first.
class JavaCallback {
public:
    // Without a method nothing is ever called.
    JavaCallback(JNIEnv* java, jobject object, jobject reference, jmethodID method);
    ~JavaCallback();
    JavaCallback(const JavaCallback&) = delete;
    JavaCallback& operator=(const JavaCallback&) = delete;

protected:
    // Runs `call` (environment) with the thread attached.
    template <class Call>
    void withJava(Call call) const;

    JavaVM* m_machine = nullptr;
    jclass m_class = nullptr;
    jobject m_reference = nullptr;
    const jmethodID m_method;
};

// Posts events to postEventFromNative.
class CDodivListener final : public IAlbumListener, JavaCallback {
public:
    using JavaCallback::JavaCallback;
    void notify(DodivEventCode code, int32_t first, int32_t second, const char16_t* text) override;
};

// Asks DetectFaces for the faces of a photo, once for each, and keeps what others found.
class CFaceDetectListener final : public IFaceListener, JavaCallback {
public:
    using JavaCallback::JavaCallback;

    // Called under the project lock. The faces stay until the calling thread's next question.
    bool DetectFaces(const char16_t* path, const __tag_rect** faces, int32_t* count) override;
    Result AddFaceInfo(const char16_t* path, const __tag_rect* faces, int32_t count) override;
    bool IsFacesDetectDone(const char16_t* path) override;
    void ReleaseFaceInfo() { m_cache.clear(); }

private:
    std::optional<FaceCache::Faces> askJava(std::u16string_view path) const;

    FaceCache m_cache;
};
