/*
 * Looks up the Java classes, fields and methods that the natives use and keeps them in g_classes.
 * JavaClasses::find takes each class first and its members after it; whatever is missing clears
 * the exception and marks that one class as missing, while the others stay usable. Natives then
 * call check before they use a stored id on an object. JavaClasses::forget drops the weak
 * references, and utf8Of turns Java text into UTF-8 by way of its UTF-16 units.
 */
#include "imagebridge/java_classes.h"

#include "platform/text.h"

// Read without a lock, so find has to be done before the first native runs.
JavaClasses g_classes;

bool threw(JNIEnv* java) {
    if (!java->ExceptionCheck()) return false;
    java->ExceptionClear();
    return true;
}

void JavaClass::find(JNIEnv* java, const char* name) {
    const jclass found = java->FindClass(name);
    // The class stays null then, and the member lookups that follow return null without asking
    // Java.
    if (threw(java)) return;
    m_class = java->NewWeakGlobalRef(found);
    java->DeleteLocalRef(found);
}

void JavaClass::forget(JNIEnv* java) {
    if (m_class) java->DeleteWeakGlobalRef(m_class);
    m_class = nullptr;
}

template <class Id>
Id JavaClass::orMissing(JNIEnv* java, Id id) {
    // The id was looked up while the argument was evaluated, so its exception is still pending
    // here. It has to be cleared before the next JNI lookup. Ids found earlier stay stored, but
    // check refuses the class from now on.
    if (threw(java)) forget(java);
    return id;
}

jfieldID JavaClass::field(JNIEnv* java, const char* name, const char* type) {
    return m_class ? orMissing(java, java->GetFieldID(get(), name, type)) : nullptr;
}

jfieldID JavaClass::staticField(JNIEnv* java, const char* name, const char* type) {
    return m_class ? orMissing(java, java->GetStaticFieldID(get(), name, type)) : nullptr;
}

jmethodID JavaClass::method(JNIEnv* java, const char* name, const char* signature) {
    return m_class ? orMissing(java, java->GetMethodID(get(), name, signature)) : nullptr;
}

jmethodID JavaClass::staticMethod(JNIEnv* java, const char* name, const char* signature) {
    return m_class ? orMissing(java, java->GetStaticMethodID(get(), name, signature)) : nullptr;
}

Result JavaClass::check(JNIEnv* java, jobject object) const {
    if (!object) return kBadArgument;
    if (!m_class) return kFailed;
    // Objects of derived classes pass as well.
    return java->IsInstanceOf(object, get()) ? kOk : kBadArgument;
}

void JavaClasses::find(JNIEnv* java) {
    stream.find(java, "corvanti/utils/MStream");
    stream.mNativeStream = stream.field(java, "mNativeStream", "I");
    exif.find(java, "corvanti/utils/MExif");
    exif.mNativeStream = exif.field(java, "mNativeStream", "I");

    bitmap.find(java, "corvanti/utils/MBitmap");
    bitmap.mNativeBitmap = bitmap.field(java, "mNativeBitmap", "I");
    bitmap.mShared = bitmap.field(java, "mShared", "Z");
    bitmap.mNeedFree = bitmap.field(java, "mNeedFree", "Z");
    bitmap.create = bitmap.method(java, "<init>", "(IZZ)V");

    imgFileInfo.find(java, "corvanti/utils/MImgFileInfo");
    // JNI_GetImgFileInfo writes its values by the same index, so a change of order has to be made
    // in both places.
    constexpr const char* kValues[] = {"mFileFormat", "mFileSubformat", "mWidth", "mHeight", "mBitCounts"};
    for (int i = 0; i < 5; ++i) imgFileInfo.values[i] = imgFileInfo.field(java, kValues[i], "I");

    point.find(java, "corvanti/utils/MPoint");
    point.x = point.field(java, "x", "I");
    point.y = point.field(java, "y", "I");
    rect.find(java, "corvanti/utils/MRect");
    rect.left = rect.field(java, "left", "I");
    rect.top = rect.field(java, "top", "I");
    rect.right = rect.field(java, "right", "I");
    rect.bottom = rect.field(java, "bottom", "I");

    // JNI pays no heed to private, so the boxed value is read straight from its field.
    integer.find(java, "java/lang/Integer");
    integer.value = integer.field(java, "value", "I");
    boolean.find(java, "java/lang/Boolean");
    boolean.value = boolean.field(java, "value", "Z");
    bytes.find(java, "[B");
    ints.find(java, "[I");
    string.find(java, "java/lang/String");

    androidBitmap.find(java, "android/graphics/Bitmap");
    androidBitmap.createBitmap = androidBitmap.staticMethod(
        java, "createBitmap", "(IILandroid/graphics/Bitmap$Config;)Landroid/graphics/Bitmap;");
    androidBitmap.recycle = androidBitmap.method(java, "recycle", "()V");
    androidConfig.find(java, "android/graphics/Bitmap$Config");
    constexpr const char* kConfig = "Landroid/graphics/Bitmap$Config;";
    androidConfig.argb8888 = androidConfig.staticField(java, "ARGB_8888", kConfig);
    androidConfig.rgb565 = androidConfig.staticField(java, "RGB_565", kConfig);
    androidConfig.alpha8 = androidConfig.staticField(java, "ALPHA_8", kConfig);
}

void JavaClasses::forget(JNIEnv* java) {
    // A class added to JavaClasses has to be added here too, or its weak reference would never be
    // deleted.
    JavaClass* const all[] = {&stream,  &exif,  &bitmap, &imgFileInfo, &point,         &rect,         &integer,
                              &boolean, &bytes, &ints,   &string,      &androidBitmap, &androidConfig};
    for (JavaClass* each : all) each->forget(java);
}

std::optional<std::string> utf8Of(JNIEnv* java, jstring text) {
    // The text must not be null; takePath makes sure of that with its class check. The buffer has
    // one unit for each of Java's, so a character outside the basic plane takes two.
    std::u16string units(static_cast<size_t>(java->GetStringLength(text)), u'\0');
    java->GetStringRegion(text, 0, static_cast<jsize>(units.size()), reinterpret_cast<jchar*>(units.data()));
    if (units.find(u'\0') != units.npos) return std::nullopt;
    return toUtf8(units);
}
