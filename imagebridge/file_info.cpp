/*
 * Fills the calling Java object with what MdGetImgFileInfo finds out about a stream; its fields
 * change only once the query and the class check have succeeded.
 */
#include "imagebridge/bitmap_object.h"
#include "imagebridge/java_classes.h"
#include "imagebridge/natives.h"
#include "platform/java_handle.h"

namespace {

jint JNI_GetImgFileInfo(JNIEnv* java, jobject caller, jint number) {
    const ComponentManager manager;
    if (!manager) return kBadArgument;
    MImgFileInfo info = {};
    const Result result = MdGetImgFileInfo(manager, fromJava<MStreamHandle>(number), &info);
    if (result != kOk) return static_cast<jint>(result);
    const auto& type = g_classes.imgFileInfo;
    if (const Result missing = type.check(java, caller)) return static_cast<jint>(missing);
    // The order has to match the field names in JavaClasses::find, as both are joined by index
    // alone: width is 2 in each.
    const uint32_t values[] = {info.fileFormat, info.subFormat, info.width, info.height, info.bitCount};
    for (int i = 0; i < 5; ++i) java->SetIntField(caller, type.values[i], static_cast<jint>(values[i]));
    return kOk;
}

}  // namespace

const JNINativeMethod gMDIMGFILEINFOMethods[] = {
    native("native_GetImgFileInfo", "(I)I", JNI_GetImgFileInfo),
};
