/*
 * Lets Java create, read, change and apply EXIF data through a handle that it keeps as an int.
 * JNI_ExifCreate fills the handle from a stream, the two field functions work on it, and
 * JNI_ExifApply writes its whole block into the JPEG of the caller's own stream and then destroys
 * it. Latitude and longitude cross as int[], orientation comes in as an Integer, and other values
 * are byte[].
 */
#include "imagelib/exif/exif.h"

#include "imagebridge/data_source.h"
#include "imagebridge/java_classes.h"
#include "imagebridge/natives.h"
#include "platform/java_handle.h"
#include "platform/platform.h"

namespace {

constexpr jint kLatitude = 2, kLongitude = 4;  // three rationals each, an int[6] in Java
constexpr int32_t kPlaceInts = 6;
constexpr jint kOrientation = 274;  // set as an Integer, read as two bytes

bool isPlace(jint field) { return field == kLatitude || field == kLongitude; }

jint JNI_ExifCreate(JNIEnv*, jobject, jint stream) {
    MExifHandle handle = nullptr;
    if (MExif_Create(nullptr, &handle) != kOk) return 0;
    if (MExif_InitFromStream(handle, fromJava<MStreamHandle>(stream)) == kOk) return toJava(handle);
    // The handle exists by now, but Java will never learn its number, so it has to go here.
    MExif_Destroy(handle);
    return 0;
}

jobject JNI_ExifGetFieldData(JNIEnv* java, jobject, jint number, jint field) {
    const auto handle = fromJava<MExifHandle>(number);
    const auto id = static_cast<uint32_t>(field);
    int32_t size = 0;
    // Without a buffer the call only tells the size; the second one below fills a buffer of that
    // size.
    if (!handle || MExif_GetFieldData(handle, id, nullptr, &size) != kOk || size < 0) return nullptr;
    void* const value = MMemAllocZero(nullptr, static_cast<size_t>(size));
    if (!value) return nullptr;
    jobject array = nullptr;
    if (MExif_GetFieldData(handle, id, value, &size) == kOk)
        array = SetDataSourceNew(java, isPlace(field) ? kSourceInts : kSourceBytes, value, size);
    MMemFree(nullptr, value);
    return array;
}

jint JNI_ExifSetFieldData(JNIEnv* java, jobject, jint number, jint field, jobject value) {
    const auto handle = fromJava<MExifHandle>(number);
    if (!handle || !value) return kBadArgument;
    const DataSource from(java,
                          isPlace(field)          ? kSourceInts
                          : field == kOrientation ? kSourceInteger
                                                  : kSourceBytes,
                          value);
    // Without data the field would be deleted.
    if (from.result() != kOk) return static_cast<jint>(from.result());
    // The set below reads 24 bytes, so an int[] with fewer than six elements would be read past
    // its end. Of a longer one only the first six count.
    if (isPlace(field) && from.length < kPlaceInts) return kBadArgument;
    // Orientation passes only the first two bytes of intValue, which on Android's little-endian
    // processors are its low half: 6 lies there as 06 00 00 00 and goes over as 06 00.
    const int32_t size = isPlace(field)          ? kPlaceInts * int32_t{sizeof(jint)}
                         : field == kOrientation ? int32_t{sizeof(uint16_t)}
                                                 : from.length;
    return static_cast<jint>(MExif_SetFieldData(handle, static_cast<uint32_t>(field), from.data, size));
}

// The handle ends with the first photo that it could be written into.
jint JNI_ExifApply(JNIEnv* java, jobject caller, jint number) {
    const auto handle = fromJava<MExifHandle>(number);
    if (!handle) return kBadArgument;
    const auto& type = g_classes.exif;
    if (const Result result = type.check(java, caller)) return static_cast<jint>(result);
    const auto stream = fromJava<MStreamHandle>(java->GetIntField(caller, type.mNativeStream));
    uint8_t* block = nullptr;
    int32_t size = 0;
    if (const Result result = MExif_LockExifData(handle, &block, &size)) return static_cast<jint>(result);
    const uint32_t added = MExif_AddExifToJpegFile(stream, block, size);
    // Unlocked even when adding failed, and the error of adding is reported first. After either
    // error the handle lives on, so Java can use the same number again.
    const uint32_t unlocked = MExif_UnLockExifData(handle);
    if (added != kOk || unlocked != kOk) return static_cast<jint>(added != kOk ? added : unlocked);
    return static_cast<jint>(MExif_Destroy(takeFromJava<MExifHandle>(number)));
}

}  // namespace

const JNINativeMethod gExifMethods[] = {
    native("native_ExifCreate", "(I)I", JNI_ExifCreate),
    native("native_ExifGetFieldData", "(II)Ljava/lang/Object;", JNI_ExifGetFieldData),
    native("native_ExifSetFieldData", "(IILjava/lang/Object;)I", JNI_ExifSetFieldData),
    native("native_ExifApply", "(I)I", JNI_ExifApply),
};
