/*
 * Turns one Java argument into the pointer that the image library takes, and frees afterwards what
 * that needed. GetDataSourceNew picks the way by kind: the object's class is checked before
 * anything is read from it, and the record is filled only when nothing can fail any more.
 * ReleaseDataSource goes by the stored kind, which is set on success alone. SetDataSourceNew goes
 * the other way, from native bytes to a new Java array, while GetMPoint and GetMRect read small
 * Java objects into structs. The class checks need g_classes, so JavaClasses::find has to run
 * before.
 */
#include "imagebridge/data_source.h"

#include "imagebridge/java_classes.h"
#include "platform/java_handle.h"
#include "platform/platform.h"

namespace {

Result takeBytes(JNIEnv* java, jobject object, _tagDataSource* source) {
    ZEL_TRY(g_classes.bytes.check(java, object));
    const auto array = static_cast<jbyteArray>(object);
    jbyte* const elements = java->GetByteArrayElements(array, nullptr);
    if (threw(java) || !elements) return kBadArgument;
    // No new reference is made: the caller's has to live until ReleaseDataSource, which needs it
    // to hand the elements back.
    source->array = array;
    source->length = java->GetArrayLength(array);
    source->data = source->byteElements = elements;
    return kOk;
}

Result takeInts(JNIEnv* java, jobject object, _tagDataSource* source) {
    ZEL_TRY(g_classes.ints.check(java, object));
    const auto array = static_cast<jintArray>(object);
    jint* const elements = java->GetIntArrayElements(array, nullptr);
    if (threw(java) || !elements) return kBadArgument;
    source->array = array;
    source->length = java->GetArrayLength(array);
    source->data = source->intElements = elements;
    return kOk;
}

Result takePath(JNIEnv* java, jobject object, _tagDataSource* source) {
    ZEL_TRY(g_classes.string.check(java, object));
    const auto string = static_cast<jstring>(object);
    const auto text = utf8Of(java, string);
    if (!text) return kBadArgument;
    // The converted text ends with this function, so the record gets its own copy, one byte longer
    // for the closing zero. ReleaseDataSource frees it through utfChars.
    auto* const characters = static_cast<char*>(MMemAlloc(nullptr, text->size() + 1));
    if (!characters) return kBadArgument;
    MMemCpy(characters, text->c_str(), text->size() + 1);
    source->string = string;
    source->data = source->utfChars = characters;
    return kOk;
}

Result take(JNIEnv* java, int32_t kind, jobject object, _tagDataSource* source) {
    switch (kind) {
        case kSourceBytes:
            return takeBytes(java, object, source);
        case kSourcePath:
            return takePath(java, object, source);
        case kSourceStream:
            ZEL_TRY(g_classes.stream.check(java, object));
            source->data = fromJava(java->GetIntField(object, g_classes.stream.mNativeStream));
            return kOk;
        case kSourceBitmap:
            ZEL_TRY(g_classes.bitmap.check(java, object));
            source->data = source->bitmap =
                fromJava<MBITMAP*>(java->GetIntField(object, g_classes.bitmap.mNativeBitmap));
            return kOk;
        case kSourceInts:
            return takeInts(java, object, source);
        case kSourceInteger:
            ZEL_TRY(g_classes.integer.check(java, object));
            source->intValue = java->GetIntField(object, g_classes.integer.value);
            // This points into the record itself, so a copy of the record would still point at the
            // old one. The same holds for boolValue below.
            source->data = &source->intValue;
            return kOk;
        case kSourceBoolean:
            ZEL_TRY(g_classes.boolean.check(java, object));
            source->boolValue = java->GetBooleanField(object, g_classes.boolean.value);
            source->data = &source->boolValue;
            return kOk;
        default:
            return kBadArgument;
    }
}

}  // namespace

Result GetDataSourceNew(JNIEnv* java, int32_t kind, jobject object, _tagDataSource* source) {
    if (!java || !object || !source) return kBadArgument;
    const Result result = take(java, kind, object, source);
    // After a failure kind stays 0, which is kSourceBytes, and byteElements is still null, so a
    // release finds nothing to do. That lets the destructor of DataSource release without asking
    // for the result.
    if (result == kOk) source->kind = kind;
    return result;
}

Result ReleaseDataSource(JNIEnv* java, _tagDataSource* source) {
    if (!java || !source) return kBadArgument;
    switch (source->kind) {
        case kSourceBytes:
            // JNI_ABORT frees the elements without copying them back, so the array must not be
            // used to return results.
            if (source->byteElements)
                java->ReleaseByteArrayElements(static_cast<jbyteArray>(source->array), source->byteElements, JNI_ABORT);
            return kOk;
        case kSourceInts:
            if (source->intElements)
                java->ReleaseIntArrayElements(static_cast<jintArray>(source->array), source->intElements, JNI_ABORT);
            return kOk;
        case kSourcePath:
            MMemFree(nullptr, source->utfChars);
            return kOk;
        // These handles were read from fields of Java objects and belong to them, so nothing is
        // freed here.
        case kSourceStream:
        case kSourceBitmap:
            return kOk;
        default:
            return kBadArgument;
    }
}

jobject SetDataSourceNew(JNIEnv* java, int32_t kind, const void* bytes, int32_t length) {
    if (!java || !bytes || length < 0) return nullptr;
    if (kind == kSourceBytes) {
        const jbyteArray array = java->NewByteArray(length);
        // A failed allocation throws in Java; threw clears that, and the caller sees only the
        // null.
        if (threw(java)) return nullptr;
        java->SetByteArrayRegion(array, 0, length, static_cast<const jbyte*>(bytes));
        return array;
    }
    if (kind == kSourceInts) {
        // The length counts bytes for both kinds: 24 make an int[6], and of 10 the last 2 are left
        // out.
        const jintArray array = java->NewIntArray(length / 4);
        if (threw(java)) return nullptr;
        java->SetIntArrayRegion(array, 0, length / 4, static_cast<const jint*>(bytes));
        return array;
    }
    return nullptr;
}

void GetMPoint(JNIEnv* java, jobject point, __tag_point* out) {
    if (!out) return;
    *out = {};
    const auto& type = g_classes.point;
    // The zeros are in place already, so a null or foreign object needs no more than the return.
    if (!java || type.check(java, point) != kOk) return;
    *out = {java->GetIntField(point, type.x), java->GetIntField(point, type.y)};
}

void GetMRect(JNIEnv* java, jobject rect, __tag_rect* out) {
    if (!out) return;
    *out = {};
    const auto& type = g_classes.rect;
    if (!java || type.check(java, rect) != kOk) return;
    *out = {java->GetIntField(rect, type.left), java->GetIntField(rect, type.top), java->GetIntField(rect, type.right),
            java->GetIntField(rect, type.bottom)};
}
