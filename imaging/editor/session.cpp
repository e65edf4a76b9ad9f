/*
 * Gives editing handles their life and their photos, and keeps the settings that outlast a photo.
 * A new source passes through releaseImage, recordSource, probeSource, the making of the MBImgDO
 * and applySettings; if a step fails, MIMG_Init leaves the handle empty. Handles of one component
 * manager share its store, where their count decides when decoder settings are changed and put
 * back, so a created handle must be destroyed. Calls that change the photo or its source notify
 * last, once the state is complete.
 */
#include "imaging/editor/editor_internal.h"

#include <utility>

#include "imagelib/components/block.h"
#include "imagelib/components/file_type.h"
#include "imagelib/components/manager.h"
#include "imagelib/components/properties.h"
#include "imagelib/pixels/color_id.h"
#include "imaging/editor/read.h"
#include "imaging/editor/save_run.h"

MIMGSession::MIMGSession() = default;
MIMGSession::~MIMGSession() = default;

namespace {

// While there are editing handles, JPEG decoders note where each MCU begins, so that the next region need not be
// searched from the top.
void useEditorCodecs(ZMCMHandle manager, int32_t handles) {
    // Each row names a decoder setting, the slot for its former value, the slot with the value
    // wanted for editors, and what to use when that is 0.
    struct {
        uint32_t id, saved, editors, usual;
    } constexpr kSettings[] = {
        {kSharedJpegIndexInterval, kSharedSavedIndexInterval, kSharedEditorIndexInterval, 1},
        {kSharedJpegReadBuffer, kSharedSavedReadBuffer, kSharedEditorReadBuffer, 16384},
    };
    const auto store = [&](uint32_t id, uint32_t value) { ZMCM_SetGlobalData(manager, id, &value, sizeof value); };
    const auto count = sharedValue<int32_t>(manager, kSharedEditorScopeDepth);
    for (const auto& setting : kSettings) {
        // Only the first handle saves and replaces. If the second did so too, it would save the
        // editors' own value, and the last to go would restore that one.
        if (handles > 0 && count == 0) {
            store(setting.saved, sharedValue<uint32_t>(manager, setting.id));
            const auto wanted = sharedValue<uint32_t>(manager, setting.editors);
            store(setting.id, wanted != 0 ? wanted : setting.usual);
        } else if (handles < 0 && count == 1) {
            store(setting.id, sharedValue<uint32_t>(manager, setting.saved));
        }
    }
    store(kSharedEditorScopeDepth, static_cast<uint32_t>(count + handles));
}

// Back to having no source, for which the type is UINT32_MAX. Opacity, progress and screen
// settings stay for applySettings to give to the next photo, and so do the Exif bytes. The mask is
// another handle, so it is let go of but not destroyed.
void releaseImage(MIMGSession& session) {
    BaseImg_Destroy(std::exchange(session.photo, nullptr));
    session.steps = nullptr;
    session.maskCopy = nullptr;
    session.mask = nullptr;
    session.operations = {};
    session.isReleased = false;
    session.sourceType = UINT32_MAX;
    session.sourceFormat = 0;
    session.source = nullptr;
    session.path.clear();
}

// An unknown format is settled first, so a header that can't be read leaves the record as it was.
Result recordSource(MIMGSession& session, uint32_t sourceType, uint32_t fileFormat, const void* source) {
    if ((sourceType == kImageFile || sourceType == kImageStream) && fileFormat == kFormatUnknown)
        ZEL_TRY(MUtils_GetDataSourceImgFomat(sourceType, source, &fileFormat));
    if (sourceType == kImageFile) {
        // From here source points into path, so the caller's string may go. Whoever changes path
        // must renew or clear source too.
        session.path = static_cast<const char*>(source);
        source = session.path.c_str();
    }
    session.sourceType = sourceType;
    session.sourceFormat = fileFormat;
    session.source = source;
    return kOk;
}

// A short-lived decoder answers. The steps up to the colour must succeed; the three properties
// after it go unchecked and start at 0, which counts as no. A progressive file, for example, ends
// with isJpeg true and isLosslessJpeg false.
Result probeJpeg(MIMGSession& session, MStreamHandle stream) {
    MIDecHandle decoder = nullptr;
    uint32_t range = 0, progressive = 0, rgb = 0, smallMcu = 0;
    Result result = MIDec_Create(session.manager, stream, kFormatJpeg, &decoder);
    if (result == kOk) result = MUtils_GetITURMask(session.manager, &range);
    if (result == kOk) result = MIDec_SetProp(decoder, kPropYuvRange, &range, sizeof range);
    if (result == kOk) result = MIDec_GetProp(decoder, kPropSourceColor, &session.colorId, sizeof session.colorId);
    if (result == kOk) {
        MIDec_GetProp(decoder, kPropProgressive, &progressive, sizeof progressive);
        MIDec_GetProp(decoder, kPropRgbJpeg, &rgb, sizeof rgb);
        MIDec_GetProp(decoder, kPropSmallMcu, &smallMcu, sizeof smallMcu);
        session.isJpeg = true;
        session.isLosslessJpeg = !progressive && !rgb && smallMcu;
    }
    if (decoder) MIDec_Destroy(decoder);
    return result;
}

// What the file itself says, whatever the caller took it for.
Result probeSource(MIMGSession& session) {
    // Cleared first because the early returns below leave these as the answer: a bitmap adds only
    // its colour, SWF and SVG nothing.
    session.isJpeg = session.isLosslessJpeg = false;
    session.colorId = 0;
    if (session.sourceType == kImageBitmap || session.sourceType == kImageSwappedBitmap) {
        session.colorId = static_cast<const MBITMAP*>(session.source)->colorId;
        return kOk;
    }
    const bool isFile = session.sourceType == kImageFile;
    if ((!isFile && session.sourceType != kImageStream) || session.sourceFormat == kFormatSwf ||
        session.sourceFormat == kFormatSvg)
        return kOk;
    const MStreamHandle stream = isFile ? MStreamOpenFromFileS(session.path.c_str(), kOpenToRead)
                                        : static_cast<MStreamHandle>(const_cast<void*>(session.source));
    if (!stream) return kWriteFailed;
    // A stream belongs to the caller, so its position is noted here and put back at the end, also
    // after a failure. UINT32_MAX means that there is no position to go back to.
    const uint32_t position = MStreamTell(stream);
    MStreamSeek(stream, kFromStart, 0);
    uint32_t fileFormat = 0;
    Result result = MdUtilsGetImgInfo(stream, &fileFormat, nullptr, nullptr);
    if (result == kOk && fileFormat == kFormatJpeg)
        result = probeJpeg(session, stream);
    else if (result == kOk)
        session.colorId = kColorBgr24;
    if (isFile)
        MStreamClose(stream);
    else if (position != UINT32_MAX)
        MStreamSeek(stream, kFromStart, static_cast<int32_t>(position));
    return result;
}

// A new source goes on with the settings of the one before.
void applySettings(MIMGSession& session) {
    if (!session.photo) return;
    MBImgDO& photo = *session.photo;
    // Screen colour and size follow the cache file: they reach only a decoded photo for which it
    // has just been switched on.
    if (session.hasCacheFile && photo.isDecoded()) {
        BaseImg_EnableCacheFile(photo, true);
        if (session.hasScreenColor) BaseImg_SetScreenColor(photo, session.screenColor);
        BaseImg_SetScreenSize(photo, session.screen);
    }
    if (session.hasOpacity) applyOpacity(session);
    photo.progress = session.progress;
    photo.progressUser = session.progressUser;
    photo.band.isOn = session.hasCache;
    photo.band.budget = session.cacheMemory;
}

Result attach(MIMGSession& session, uint32_t sourceType, uint32_t fileFormat, const void* source) {
    // Made for the first source and kept for later ones. ownsVmm makes MIMG_Destroy free it and
    // MIMG_SetVirtualMemoryMgr refuse another.
    if (!session.vmm) {
        ZEL_TRY(VMM_Create(session.context, &session.vmm));
        session.ownsVmm = true;
    }
    ZEL_TRY(recordSource(session, sourceType, fileFormat, source));
    ZEL_TRY(probeSource(session));
    const bool isBitmap = sourceType == kImageBitmap || sourceType == kImageSwappedBitmap;
    // Files of other formats are recorded and probed but get no photo, and the answer is still
    // kOk. After a PNG file, for instance, session.photo is null and MIMG_Reset answers
    // kBadArgument.
    const bool isDecodable =
        (sourceType == kImageFile || sourceType == kImageStream) && session.sourceFormat == kFormatJpeg;
    if (isBitmap || isDecodable) {
        // Set only while the photo is being made, and cleared before the result is looked at, so
        // that a failure can't leave it on.
        session.isAttaching = true;
        const Result result =
            MBImgDO_Create(session.context, session.vmm, session.manager, sourceType, session.source, &session.photo);
        session.isAttaching = false;
        if (result != kOk) return result;
        applySettings(session);
    }
    return session.advancedEditing ? kUnsupported : kOk;  // there is no processor
}

}  // namespace

// --- Life

Result MIMG_Create(MMemContext context, ZMCMHandle manager, MIMG_HANDLE* image) {
    if (!manager || !image) return kBadArgument;
    *image = makeIn<MIMGSession>(context);
    if (!*image) return kNoMemory;
    (*image)->context = context;
    (*image)->manager = manager;
    MOpacityInfoSet(&(*image)->opacity, 100);
    // Comes after the last possible failure, so that only handles that exist are counted.
    useEditorCodecs(manager, 1);
    return kOk;
}

// The vmm may be null, since attach then makes one. The handle is cleared up front because
// MIMG_Create refuses a null manager without writing to it.
Result MIMG_CreateEx(MMemContext context, VMMHandle vmm, ZMCMHandle manager, uint32_t advancedEditing,
                     MIMG_HANDLE* image) {
    if (!image) return kBadArgument;
    *image = nullptr;
    ZEL_TRY(MIMG_Create(context, manager, image));
    (*image)->vmm = vmm;
    (*image)->advancedEditing = advancedEditing != 0;
    return kOk;
}

// The order matters: a save ends while its photo is there, and the photo goes before the virtual
// memory it was made with. A vmm from the caller is left to him.
Result MIMG_Destroy(MIMG_HANDLE image) {
    if (!image) return kBadArgument;
    uint32_t complete;
    MIMG_SaveEnd(image, &complete);
    releaseImage(*image);
    if (image->ownsVmm) VMM_Destroy(image->vmm);
    useEditorCodecs(image->manager, -1);
    destroyIn(image->context, image);
    return kOk;
}

// The refusals come before the release, so a handle that is saving, or a wrong path, keeps the
// present photo. After that the old photo is gone even if the new one fails.
Result MIMG_Init(MIMG_HANDLE image, uint32_t sourceType, uint32_t fileFormat, const void* source) {
    if (!image || !source) return kBadArgument;
    if (image->isSaving) return kNotReady;
    if (sourceType == kImageFile && !MStreamFileExistsS(static_cast<const char*>(source))) return kNoSuchFile;
    // The caller may name the source by what the handle itself has told him.
    const std::string path = sourceType == kImageFile ? static_cast<const char*>(source) : "";
    releaseImage(*image);
    const Result result = attach(*image, sourceType, fileFormat, sourceType == kImageFile ? path.c_str() : source);
    if (result != kOk)
        releaseImage(*image);
    else
        image->notify();
    return result;
}

// Resets photo and mask together or not at all. The mask goes first, and its operations and
// transform are copied so that they can be put back if the photo then fails.
Result MIMG_Reset(MIMG_HANDLE image) {
    if (!image) return kBadArgument;
    if (image->isBusy()) return kNotReady;
    if (!image->photo) return kBadArgument;
    if (image->advancedEditing) return kUnsupported;
    MSTACK maskOperations;
    MTFM maskBefore;
    if (image->mask && image->mask->photo) {
        maskOperations = image->mask->operations;
        maskBefore = image->mask->photo->transform;
        ZEL_TRY(MIMG_Reset(image->mask));
    }
    // The whole source, unturned and at its own size: a photo of 640 by 481 gets the region {0, 0,
    // 640, 481} and the size 640 by 481.
    const MBIMG_OPINFO now = BaseImg_GetOpInfo(*image->photo);
    const Result result = BaseImg_Operation(*image->photo, {0, 0, now.sourceWidth, now.sourceHeight}, 0, 0,
                                            now.sourceWidth, now.sourceHeight);
    if (result != kOk) {
        if (image->mask && image->mask->photo) {
            BaseImg_Restore(*image->mask->photo, maskBefore);
            image->mask->operations = maskOperations;
        }
        return result;
    }
    image->operations = {};
    image->notify();
    return kOk;
}

Result MIMG_EnableAdvancedEditing(MIMG_HANDLE image, uint32_t enable) {
    if (!image) return kBadArgument;
    image->advancedEditing = enable != 0;
    return kOk;
}

Result MIMG_SetVirtualMemoryMgr(MIMG_HANDLE image, VMMHandle vmm) {
    if (!image) return kBadArgument;
    // Replacing a vmm that the handle made would lose the pointer by which MIMG_Destroy frees it.
    if (image->ownsVmm) return kUnsupported;
    image->vmm = vmm;
    return kOk;
}

Result MIMG_GetVirtualMemoryMgr(MIMG_HANDLE image, VMMHandle* vmm) {
    if (!image || !vmm) return kBadArgument;
    *vmm = image->vmm;
    return kOk;
}

Result MIMG_SetMaxMem(MIMG_HANDLE image, uint32_t bytes) {
    if (!image) return kBadArgument;
    image->memoryLimit = bytes;
    return kOk;
}

Result MIMG_GetMemoryContext(MIMG_HANDLE image, MMemContext* context) {
    if (!image || !context) return kBadArgument;
    *context = image->context;
    return kOk;
}

Result MIMG_GetZMCM(MIMG_HANDLE image, ZMCMHandle* manager) {
    if (!image || !manager) return kBadArgument;
    *manager = image->manager;
    return kOk;
}

Result MIMG_GetProcessor(MIMG_HANDLE image, void** processor) {
    if (!image || !processor) return kBadArgument;
    *processor = nullptr;
    return kOk;
}

// --- The source

Result MIMG_GetDataSource(MIMG_HANDLE image, uint32_t* sourceType, uint32_t* fileFormat, const void** source) {
    // For a file, source points into the handle's own path and lasts until the source is released
    // or replaced, or the handle destroyed.
    if (!image) return kBadArgument;
    if (sourceType) *sourceType = image->sourceType;
    if (fileFormat) *fileFormat = image->sourceFormat;
    if (source) *source = image->source;
    return kOk;
}

Result MIMG_GetSourceFormat(MIMG_HANDLE image, uint32_t* colorId) {
    if (!image || !colorId) return kBadArgument;
    *colorId = image->colorId;
    return kOk;
}

// The photo stays with its edits, and so does colorId; only the source goes, until
// MIMG_SetDataSource brings one back.
Result MIMG_ReleaseDataSource(MIMG_HANDLE image, uint32_t) {
    return withPhoto(image, [&](MBImgDO& photo) {
        ZEL_TRY(BaseImg_ReleaseDataSource(photo));
        image->path.clear();
        image->sourceType = UINT32_MAX;
        image->sourceFormat = 0;
        image->source = nullptr;
        image->isReleased = true;
        image->notify();
        return kOk;
    });
}

// Works only after MIMG_ReleaseDataSource. The photo takes the source first; if it then can't be
// recorded, the photo lets go again, so that both still count as released.
Result MIMG_SetDataSource(MIMG_HANDLE image, uint32_t sourceType, uint32_t fileFormat, const void* source) {
    return withPhoto(image, [&](MBImgDO& photo) {
        if (!image->isReleased) return kUnsupported;
        ZEL_TRY(BaseImg_SetDataSource(photo, sourceType, source));
        if (const Result result = recordSource(*image, sourceType, fileFormat, source)) {
            BaseImg_ReleaseDataSource(photo);
            return result;
        }
        image->isReleased = false;
        image->notify();
        return kOk;
    });
}

// The bytes are copied, and they survive a change of source.
Result MIMG_SetExifData(MIMG_HANDLE image, const void* bytes, uint32_t size) {
    if (!image || !bytes || size < 1 || size > 65535) return kBadArgument;
    const auto* const first = static_cast<const uint8_t*>(bytes);
    image->exif.assign(first, first + size);
    image->notify();
    return kOk;
}

// Points into the handle's own copy, which the next MIMG_SetExifData may move or overwrite. With
// no data the answers are null and 0.
Result MIMG_GetExifData(MIMG_HANDLE image, const void** bytes, uint32_t* size) {
    if (!image || !bytes || !size) return kBadArgument;
    *bytes = image->exif.empty() ? nullptr : image->exif.data();
    *size = static_cast<uint32_t>(image->exif.size());
    return kOk;
}
