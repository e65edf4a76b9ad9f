#pragma once

// Texts to and from Java. Java's own 8-bit functions speak a dialect of UTF-8 that no file system knows, so only UTF-16
// crosses here.

#include <jni.h>

#include <optional>
#include <string>
#include <string_view>

// Whether the last call of Java threw. The exception is logged and gone then: no native throws.
bool threw(JNIEnv* java);

// Nothing for null.
std::optional<std::u16string> textOf(JNIEnv* java, jstring text);
// Nothing also for a text with a zero inside: a path would end there.
std::optional<std::u16string> pathOf(JNIEnv* java, jstring text);
std::optional<std::string> utf8PathOf(JNIEnv* java, jstring text);

jstring toJavaText(JNIEnv* java, std::u16string_view text);
