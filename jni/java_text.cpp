/*
 * Copies texts between Java strings and C++ strings, and clears exceptions that Java calls leave
 * behind. The path functions build on textOf and pass its "nothing" on, so null stays distinct
 * from an empty text.
 */
#include "jni/java_text.h"

#include "Kv4Prj/framework/log.h"
#include "platform/text.h"

bool threw(JNIEnv* java) {
    if (!java->ExceptionCheck()) return false;
    // Describing prints the stack trace, so it is done only while the log is on. Clearing is
    // needed either way.
    if (ZelLog::on) java->ExceptionDescribe();
    java->ExceptionClear();
    return true;
}

std::optional<std::u16string> textOf(JNIEnv* java, jstring text) {
    if (!text) return std::nullopt;
    // The length counts UTF-16 units, so 😀 takes two.
    std::u16string units(static_cast<size_t>(java->GetStringLength(text)), u'\0');
    java->GetStringRegion(text, 0, static_cast<jsize>(units.size()), reinterpret_cast<jchar*>(units.data()));
    return units;
}

std::optional<std::u16string> pathOf(JNIEnv* java, jstring text) {
    auto path = textOf(java, text);
    if (path && path->find(u'\0') != path->npos) return std::nullopt;
    return path;
}

std::optional<std::string> utf8PathOf(JNIEnv* java, jstring text) {
    const auto path = pathOf(java, text);
    if (!path) return std::nullopt;
    return toUtf8(*path);
}

jstring toJavaText(JNIEnv* java, std::u16string_view text) {
    const jstring made = java->NewString(reinterpret_cast<const jchar*>(text.data()), static_cast<jsize>(text.size()));
    return threw(java) ? nullptr : made;
}
