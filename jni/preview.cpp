/*
 * Gives a Java preview object a native peer that holds its listener: setup finds the field that
 * g_previews writes, builds the listener and stores the peer, while destroy empties the field and
 * does nothing before a first setup.
 */
#include "Kv4Prj/framework/log.h"
#include "jni/java_listeners.h"
#include "jni/natives.h"

namespace {

// The native peer of the preview screen. Nothing tells it anything yet.
class CPreview {
public:
    virtual ~CPreview() = default;
    void SetListener(AlbumListenerPtr listener) { m_listener = std::move(listener); }
    int32_t Pause() { return 0; }
    int32_t Resume() { return 0; }

private:
    AlbumListenerPtr m_listener;
};

PeerField<CPreview> g_previews;

void nativeDestroy(JNIEnv* java, jobject self) { g_previews.set(java, self, nullptr); }

void nativeSetup(JNIEnv* java, jobject self, jobject reference) {
    const jclass type = java->GetObjectClass(self);
    if (!g_previews.find(java, type)) return logFailure("Can't find Dodiv.mNativeContext");
    jmethodID postEvent = java->GetStaticMethodID(type, kPostEvent, kPostEventSignature);
    if (threw(java)) {
        logFailure("Can't find Dodiv.postEventFromNative");
        // Setup goes on without the method: the peer is still made, and its listener gets a null
        // method ID.
        postEvent = nullptr;
    }
    const auto preview = std::make_shared<CPreview>();
    preview->SetListener(std::make_shared<CDodivListener>(java, self, reference, postEvent));
    // A repeated setup replaces the former peer here.
    g_previews.set(java, self, preview);
}

}  // namespace

const JNINativeMethod gPreviewMethods[] = {
    native("nativeSetup", "(Ljava/lang/Object;)V", nativeSetup),
    native("nativeDestroy", "()V", nativeDestroy),
};
