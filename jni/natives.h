#pragma once

// What Java calls. None of these throws. A Java object keeps a number for its native peer in its field mNativeContext;
// whoever works with a peer holds it, so that another thread may let go of it meanwhile.

#include <jni.h>

#include <memory>
#include <utility>

#include "foundation/locks.h"
#include "jni/java_text.h"
#include "platform/java_handle.h"

// A static method of both classes.
inline constexpr char kPostEvent[] = "postEventFromNative";
inline constexpr char kPostEventSignature[] = "(Ljava/lang/Object;IIILjava/lang/Object;)V";

extern const JNINativeMethod gDodivMethods[66];
extern const JNINativeMethod gPreviewMethods[2];

template <class Function>
JNINativeMethod native(const char* name, const char* signature, Function* function) {
    return {const_cast<char*>(name), const_cast<char*>(signature), reinterpret_cast<void*>(function)};
}

// The way from the objects of a Java class to their peers, once its field is found.
template <class Peer>
class PeerField {
public:
    bool find(JNIEnv* java, jclass type) {
        const jfieldID field = java->GetFieldID(type, "mNativeContext", "I");
        if (threw(java)) return false;
        const CSimpleLock guard(&m_lock);
        m_field = field;
        return true;
    }

    std::shared_ptr<Peer> get(JNIEnv* java, jobject object) {
        const CSimpleLock guard(&m_lock);
        const Holder* const holder = m_field ? fromJava<Holder*>(java->GetIntField(object, m_field)) : nullptr;
        return holder ? *holder : nullptr;
    }

    // The old peer ends here, unless somebody still works with it.
    void set(JNIEnv* java, jobject object, std::shared_ptr<Peer> peer) {
        std::unique_ptr<Holder> old;  // for after the lock
        const CSimpleLock guard(&m_lock);
        if (!m_field) return;
        old.reset(takeFromJava<Holder*>(java->GetIntField(object, m_field)));
        java->SetIntField(object, m_field, peer ? toJava(new Holder(std::move(peer))) : 0);
    }

private:
    using Holder = std::shared_ptr<Peer>;
    CSimpleMutex m_lock;
    jfieldID m_field = nullptr;
};
