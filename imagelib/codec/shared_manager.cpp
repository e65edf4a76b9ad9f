/*
 * Keeps one component manager for all callers, counted under a mutex. The first
 * MdUtils_CreateZMCM() makes it and registers the built-in codecs, later calls return the same
 * handle, and the MdUtils_DestroyZMCM() that brings the count to 0 destroys it.
 */
#include <algorithm>
#include <mutex>

#include "imagelib/components/manager.h"

namespace {

// Guards the count and the handle together, so nobody can get a manager that is just being
// destroyed.
std::mutex lock;
int32_t g_lUtilsZMCMCount = 0;
ZMCMHandle g_hUtilsZMCM = nullptr;

constexpr struct {
    uint32_t id, type, subtype, priority;
    MComponentCreate create;
} kBuiltIn[] = {
    {kJpegDecoder, kTypeDecoder, kSubtypeJpeg, kPriorityBuiltIn, MDecoder_ZJL2Create},
    {kJpegEncoder, kTypeEncoder, kSubtypeJpeg, kPriorityBuiltIn, MEncoder_ZJL2Create},
    {kJpegEditor, kTypeEditor, kSubtypeJpeg, kPriorityBuiltIn, MEditor_ZJL2Create},
    {kPngDecoder, kTypeDecoder, kSubtypePng, kPriorityBuiltIn, MDecoder_PNGCreate2},
    {kPngEncoder, kTypeEncoder, kSubtypePng, kPriorityBuiltIn, MEncoder_PNGCreate},
    {kExternalDecoder, kTypeDecoder, kSubtypeAny, kPriorityExternal, MDecoder_ExtImgCreate},
};

}  // namespace

ZMCMHandle MdUtils_CreateZMCM() {
    const std::lock_guard guard(lock);
    // The count falls below 0 when somebody destroys more than was created.
    g_lUtilsZMCMCount = std::max(g_lUtilsZMCMCount, 0) + 1;
    // An existing manager returns here, before the loop could register its codecs twice.
    if (g_hUtilsZMCM || ZMCM_Create(nullptr, &g_hUtilsZMCM) != kOk) return g_hUtilsZMCM;
    for (const auto& codec : kBuiltIn)
        ZMCM_RegisterEx(g_hUtilsZMCM, codec.id, codec.type, codec.subtype, codec.priority, codec.create);
    return g_hUtilsZMCM;
}

Result MdUtils_DestroyZMCM() {
    const std::lock_guard guard(lock);
    if (--g_lUtilsZMCMCount > 0) return kOk;
    ZMCM_Destroy(g_hUtilsZMCM);
    // Without this the next creation would hand out the destroyed manager.
    g_hUtilsZMCM = nullptr;
    return kOk;
}
