/*
 * Carries calls of Java's stream class over to the MStream functions. Java holds a number for an
 * open stream; a native turns it into a handle, does its work and answers with a plain value.
 * Paths are converted to UTF-8 first, and bytes go through a buffer on the stack, at most kPiece
 * at a time. The table at the end ties the functions to Java's names and signatures.
 */
#include <algorithm>

#include "imagebridge/java_classes.h"
#include "imagebridge/natives.h"
#include "platform/java_handle.h"
#include "platform/platform.h"

namespace {

// Bytes cross in pieces, so that the size of a Java array costs no memory here.
constexpr jsize kPiece = 65536;

// Java's count, never more than the array has.
jsize limited(JNIEnv* java, jbyteArray bytes, jint count) { return std::clamp(count, 0, java->GetArrayLength(bytes)); }

// Copies a piece out of the Java array, then writes it: 150000 bytes go as 65536, 65536 and 18928.
// The caller has to limit count to the array's length, or GetByteArrayRegion would throw.
jsize write(JNIEnv* java, MStreamHandle stream, jbyteArray bytes, jsize count) {
    jbyte piece[kPiece];
    jsize done = 0;
    while (done < count) {
        const jsize size = std::min(count - done, kPiece);
        java->GetByteArrayRegion(bytes, done, size, piece);
        const auto written = static_cast<jsize>(MStreamWrite(stream, piece, static_cast<uint32_t>(size)));
        done += written;
        // A short write ends the loop, so the answer is the number of bytes that really went in.
        if (written < size) break;
    }
    return done;
}

jint JNI_StreamOpen(JNIEnv* java, jobject, jstring path, jint mode) {
    if (!path) return 0;
    const auto text = utf8Of(java, path);
    return text ? toJava(MStreamOpenFromFileS(text->c_str(), static_cast<uint16_t>(mode))) : 0;
}

// The stream has a copy: Java may change, move and forget the array.
jint JNI_StreamOpenFromMemoryBlock(JNIEnv* java, jobject, jbyteArray bytes, jint size) {
    // An array of 10 bytes with a size of 25 gives 10. Without an array the size alone counts, and
    // a negative one becomes 0.
    const jint count = bytes ? limited(java, bytes, size) : std::max(size, 0);
    const MStreamHandle stream = MStreamOpenFromMemoryBlock(nullptr, static_cast<uint32_t>(count));
    if (!stream || !bytes) return toJava(stream);
    // Java never gets a number for a half-filled stream, so it has to be closed here.
    if (write(java, stream, bytes, count) != count) {
        MStreamClose(stream);
        return 0;
    }
    // Writing has moved the position to the end; Java expects to read from the first byte.
    MStreamSeek(stream, kFromStart, 0);
    return toJava(stream);
}

jboolean JNI_StreamClose(JNIEnv*, jobject, jint number) {
    const auto stream = takeFromJava<MStreamHandle>(number);
    // Having nothing to close counts as success, so 0 is answered with true.
    return !stream || MStreamClose(stream) != 0;
}

jint JNI_StreamCreate(JNIEnv* java, jobject, jstring path) {
    if (!path) return 0;
    const auto text = utf8Of(java, path);
    return text ? toJava(MStreamFileCreateS(text->c_str())) : 0;
}

// The type of the answer follows from the function that is asked. A path that is null or can't be
// converted gives 0 without asking.
template <class Answer>
Answer ofFile(JNIEnv* java, jstring path, Answer (*ask)(const char*)) {
    if (!path) return 0;
    const auto text = utf8Of(java, path);
    return text ? ask(text->c_str()) : 0;
}

// act runs only when both paths were converted, and gets them in the order from, to.
template <class Do>
jboolean withTwoFiles(JNIEnv* java, jstring from, jstring to, Do act) {
    if (!from || !to) return JNI_FALSE;
    const auto first = utf8Of(java, from), second = utf8Of(java, to);
    return first && second && act(first->c_str(), second->c_str()) != 0;
}

jboolean JNI_StreamFileDelete(JNIEnv* java, jobject, jstring path) {
    return ofFile(java, path, MStreamFileDeleteS) != 0;
}

jboolean JNI_StreamFileExists(JNIEnv* java, jobject, jstring path) {
    return ofFile(java, path, MStreamFileExistsS) != 0;
}

// 0 is also the answer for a null path, so it doesn't prove that a file is there and empty.
jint JNI_StreamFileGetSize(JNIEnv* java, jobject, jstring path) {
    return static_cast<jint>(ofFile(java, path, MStreamFileGetSizeS));
}

jboolean JNI_StreamFileRename(JNIEnv* java, jobject, jstring from, jstring to) {
    return withTwoFiles(java, from, to, MStreamFileRenameS);
}

jboolean JNI_StreamFileMove(JNIEnv* java, jobject, jstring from, jstring to) {
    return withTwoFiles(java, from, to, MStreamFileMoveS);
}

jboolean JNI_StreamFileCopy(JNIEnv* java, jobject, jstring from, jstring to, jboolean failIfExists) {
    // The copying function wants the destination first, unlike renaming and moving, so the two are
    // swapped here.
    return withTwoFiles(java, from, to, [failIfExists](const char* source, const char* destination) {
        return MStreamFileCopyS(destination, source, failIfExists);
    });
}

jint JNI_StreamGetSize(JNIEnv*, jobject, jint number) {
    const auto stream = fromJava<MStreamHandle>(number);
    return stream ? static_cast<jint>(MStreamGetSize(stream)) : 0;
}

jint JNI_StreamSetSize(JNIEnv*, jobject, jint number, jint size) {
    const auto stream = fromJava<MStreamHandle>(number);
    return stream ? MStreamSetSize(stream, static_cast<uint32_t>(size)) : 0;
}

// The counterpart of write. If 100000 bytes are asked of a stream with 70000 left, the pieces are
// 65536 and 4464; the second is short, which ends the loop with 70000.
jint JNI_StreamRead(JNIEnv* java, jobject, jint number, jbyteArray bytes, jint count) {
    const auto stream = fromJava<MStreamHandle>(number);
    if (!stream || !bytes) return 0;
    // From here on no piece can reach past the array's end, and a negative count reads nothing.
    count = limited(java, bytes, count);
    jbyte piece[kPiece];
    jsize done = 0;
    while (done < count) {
        const jsize size = std::min(count - done, kPiece);
        const auto read = static_cast<jsize>(MStreamRead(stream, piece, static_cast<uint32_t>(size)));
        java->SetByteArrayRegion(bytes, done, read, piece);
        done += read;
        if (read < size) break;
    }
    return done;
}

jint JNI_StreamWrite(JNIEnv* java, jobject, jint number, jbyteArray bytes, jint count) {
    const auto stream = fromJava<MStreamHandle>(number);
    return stream && bytes ? write(java, stream, bytes, limited(java, bytes, count)) : 0;
}

jboolean JNI_StreamFlush(JNIEnv*, jobject, jint number) {
    const auto stream = fromJava<MStreamHandle>(number);
    return stream && MStreamFlush(stream) != 0;
}

jint JNI_StreamSeek(JNIEnv*, jobject, jint number, jint origin, jint offset) {
    const auto stream = fromJava<MStreamHandle>(number);
    // Only the low 16 bits of origin count, with their sign: 65537 is taken as 1. An unknown
    // stream is answered with 1, not with 0 as in reading.
    return stream ? MStreamSeek(stream, static_cast<uint32_t>(static_cast<int16_t>(origin)), offset) : 1;
}

jint JNI_StreamTell(JNIEnv*, jobject, jint number) {
    const auto stream = fromJava<MStreamHandle>(number);
    // 0 is a real position, so an unknown stream needs -1.
    return stream ? static_cast<jint>(MStreamTell(stream)) : -1;
}

}  // namespace

// native() casts the function pointers, so the compiler can't compare a signature with its
// function: the two must be changed together, and with Java's declaration. The number of entries
// must equal the 17 in natives.h.
const JNINativeMethod gStreamMethods[] = {
    native("native_StreamOpen", "(Ljava/lang/String;I)I", JNI_StreamOpen),
    native("native_StreamOpenFromMemoryBlock", "([BI)I", JNI_StreamOpenFromMemoryBlock),
    native("native_StreamClose", "(I)Z", JNI_StreamClose),
    native("native_StreamCreate", "(Ljava/lang/String;)I", JNI_StreamCreate),
    native("native_StreamFileDelete", "(Ljava/lang/String;)Z", JNI_StreamFileDelete),
    native("native_StreamFileRename", "(Ljava/lang/String;Ljava/lang/String;)Z", JNI_StreamFileRename),
    native("native_StreamFileCopy", "(Ljava/lang/String;Ljava/lang/String;Z)Z", JNI_StreamFileCopy),
    native("native_StreamFileExists", "(Ljava/lang/String;)Z", JNI_StreamFileExists),
    native("native_StreamFileGetSize", "(Ljava/lang/String;)I", JNI_StreamFileGetSize),
    native("native_StreamFileMove", "(Ljava/lang/String;Ljava/lang/String;)Z", JNI_StreamFileMove),
    native("native_StreamGetSize", "(I)I", JNI_StreamGetSize),
    native("native_StreamSetSize", "(II)I", JNI_StreamSetSize),
    native("native_StreamRead", "(I[BI)I", JNI_StreamRead),
    native("native_StreamWrite", "(I[BI)I", JNI_StreamWrite),
    native("native_StreamFlush", "(I)Z", JNI_StreamFlush),
    native("native_StreamSeek", "(III)I", JNI_StreamSeek),
    native("native_StreamTell", "(I)I", JNI_StreamTell),
};
