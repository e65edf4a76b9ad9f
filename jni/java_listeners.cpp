/*
 * Carries events and face questions from native code to static Java methods, and remembers the
 * faces that come back. Calls to Java go through withJava, which finds or makes the environment of
 * the calling thread, and an exception thrown by the Java method is cleared before the thread goes
 * on. Face questions try m_cache first, so Java is asked just for photos without a kept answer.
 */
#include "jni/java_listeners.h"

#include <utility>

#include "Kv4Prj/framework/log.h"
#include "foundation/quv_string.h"
#include "jni/java_text.h"
#include "jni/project_lock.h"

namespace {

constexpr jint kVersion = JNI_VERSION_1_4;

}  // namespace

JavaCallback::JavaCallback(JNIEnv* java, jobject object, jobject reference, jmethodID method) : m_method(method) {
    const jclass type = java->GetObjectClass(object);
    if (!type || java->GetJavaVM(&m_machine) != JNI_OK) {
        logFailure("Can't find com/zelvora/dodiv/DodivActivity");
        return;
    }
    // Local references end with the native call that made them and belong to one thread. This
    // object may outlive the call and be used on other threads, so it needs global ones.
    m_class = static_cast<jclass>(java->NewGlobalRef(type));
    m_reference = java->NewGlobalRef(reference);
    java->DeleteLocalRef(type);
}

JavaCallback::~JavaCallback() {
    withJava([this](JNIEnv* java) {
        java->DeleteGlobalRef(m_reference);
        java->DeleteGlobalRef(m_class);
    });
}

template <class Call>
void JavaCallback::withJava(Call call) const {
    if (!m_machine) return;
    void* found = nullptr;
    const jint state = m_machine->GetEnv(&found, kVersion);
    // A thread that was attached already must stay so, because its callers still use the
    // environment. Only an attachment made below is undone.
    if (state == JNI_OK) return call(static_cast<JNIEnv*>(found));
    const bool isDetached = state == JNI_EDETACHED;
    const jint attached = isDetached ? m_machine->AttachCurrentThread(&found, nullptr) : state;
    if (attached != JNI_OK) {
        ZEL_LOG(LogPriority::Error, kFrameworkTag, "%s ret=%d", isDetached ? "AttachCurrentThread" : "GetEnv",
                attached);
        return;
    }
    call(static_cast<JNIEnv*>(found));
    m_machine->DetachCurrentThread();
}

void CDodivListener::notify(DodivEventCode code, int32_t first, int32_t second, const char16_t* text) {
    if (!m_method) return;
    withJava([&](JNIEnv* java) {
        const jstring object = text ? toJavaText(java, text) : nullptr;
        java->CallStaticVoidMethod(m_class, m_method, m_reference, code, first, second, object);
        threw(java);
        if (object) java->DeleteLocalRef(object);
    });
}

bool CFaceDetectListener::DetectFaces(const char16_t* path, const __tag_rect** faces, int32_t* count) {
    // Each thread has its own copy, so the pointers handed out survive changes to the cache. A new
    // question empties it at once, even if that question then fails.
    thread_local FaceCache::Faces handedOut;
    handedOut.clear();
    const std::u16string_view photo = ViewOf(path);
    std::optional<FaceCache::Faces> found = m_cache.find(photo);
    if (!found) {
        found = askJava(photo);
        if (!found) return false;
        // Java may find faces at another time, so only those are kept.
        if (!found->empty()) m_cache.add(photo, *found);
    }
    handedOut = std::move(*found);
    *faces = handedOut.data();
    *count = static_cast<int32_t>(handedOut.size());
    return true;
}

std::optional<FaceCache::Faces> CFaceDetectListener::askJava(std::u16string_view path) const {
    std::optional<FaceCache::Faces> faces;
    if (!m_method) return faces;
    const BookKept kept;
    withJava([&](JNIEnv* java) {
        const jstring photo = toJavaText(java, path);
        jobject answer = java->CallStaticObjectMethod(m_class, m_method, m_reference, photo);
        // After an exception the result means nothing, and FindClass may not be called while one
        // is pending, so this check comes first.
        if (threw(java)) answer = nullptr;
        const jclass numbers = java->FindClass("[I");
        if (answer && numbers && java->IsInstanceOf(answer, numbers)) {
            const auto array = static_cast<jintArray>(answer);
            // Four numbers make a face. Of nine numbers the division leaves two faces, and the
            // last number is dropped.
            faces.emplace(static_cast<size_t>(java->GetArrayLength(array) / 4));
            jsize at = 0;
            for (__tag_rect& face : *faces) {
                jint edges[4];
                java->GetIntArrayRegion(array, at, 4, edges);
                at += 4;
                // The middle two change places: 10, 50, 20, 80 from Java becomes {10, 20, 50, 80}.
                face = {edges[0], edges[2], edges[1], edges[3]};
            }
        }
        for (const jobject used : {jobject(photo), answer, jobject(numbers)})
            if (used) java->DeleteLocalRef(used);
    });
    return faces;
}

// Null faces or a count of 0 are stored too, as an empty list. DetectFaces then answers true with
// no faces and doesn't ask Java.
Result CFaceDetectListener::AddFaceInfo(const char16_t* path, const __tag_rect* faces, int32_t count) {
    if (!ViewOf(path).empty())
        m_cache.add(path, faces && count > 0 ? FaceCache::Faces(faces, faces + count) : FaceCache::Faces());
    return kOk;
}

bool CFaceDetectListener::IsFacesDetectDone(const char16_t* path) {
    return !ViewOf(path).empty() && m_cache.find(path).has_value();
}
