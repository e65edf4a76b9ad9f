#include "imaging/editor/editor_internal.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "imagelib/codec/block.h"
#include "imagelib/codec/colorid.h"
#include "imagelib/codec/filetype.h"
#include "imagelib/codec/manager.h"
#include "imagelib/codec/props.h"
#include "imaging/editor/save_run.h"
#include "imaging/editor/step_read.h"

MIMGSession::MIMGSession() = default;
MIMGSession::~MIMGSession() = default;

namespace {

// While there are editing handles, JPEG decoders note where each MCU begins, so that the next region need not be
// searched from the top.
void useEditorCodecs(ZMCMHandle manager, int32_t handles) {
    struct {
        uint32_t id, saved, editors, usual;
    } constexpr kSettings[] = {
        {kSharedJpegIndexInterval, kSharedSavedIndexInterval, kSharedEditorIndexInterval, 1},
        {kSharedJpegReadBuffer, kSharedSavedReadBuffer, kSharedEditorReadBuffer, 16384},
    };
    const auto store = [&](uint32_t id, uint32_t value) { ZMCM_SetGlobalData(manager, id, &value, sizeof value); };
    const auto count = sharedValue<int32_t>(manager, kSharedEditorScopeDepth);
    for (const auto& setting : kSettings) {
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

uint32_t recordSource(MIMGSession& session, uint32_t sourceType, uint32_t fileFormat, const void* source) {
    if ((sourceType == kImageFile || sourceType == kImageStream) && fileFormat == kFormatUnknown)
        if (const uint32_t result = MUtils_GetDataSourceImgFomat(sourceType, source, &fileFormat)) return result;
    if (sourceType == kImageFile) {
        session.path = static_cast<const char*>(source);
        source = session.path.c_str();
    }
    session.sourceType = sourceType;
    session.sourceFormat = fileFormat;
    session.source = source;
    return kOk;
}

uint32_t probeJpeg(MIMGSession& session, MStreamHandle stream) {
    MIDecHandle decoder = nullptr;
    uint32_t range = 0, progressive = 0, rgb = 0, smallMcu = 0;
    uint32_t result = MIDec_Create(session.manager, stream, kFormatJpeg, &decoder);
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
uint32_t probeSource(MIMGSession& session) {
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
    const MStreamHandle stream = isFile ? MStreamOpenFromFileS(session.path.c_str(), 1)
                                        : static_cast<MStreamHandle>(const_cast<void*>(session.source));
    if (!stream) return kWriteFailed;
    const uint32_t position = MStreamTell(stream);
    MStreamSeek(stream, 0, 0);
    uint32_t fileFormat = 0;
    uint32_t result = MdUtilsGetImgInfo(stream, &fileFormat, nullptr, nullptr);
    if (result == kOk && fileFormat == kFormatJpeg)
        result = probeJpeg(session, stream);
    else if (result == kOk)
        session.colorId = kColorBgr24;
    if (isFile)
        MStreamClose(stream);
    else if (position != UINT32_MAX)
        MStreamSeek(stream, 0, static_cast<int32_t>(position));
    return result;
}

// Only a partial opacity is blended here: the photo either draws or doesn't.
void applyOpacity(MIMGSession& session) {
    session.blends = !session.photo || session.mask || session.opacity.partial;
    if (!session.photo) return;
    MOPACITYINFO opacity;
    MOpacityInfoSet(&opacity, session.blends ? 100 : session.opacity.percent);
    BaseImg_SetOpacityInfo(*session.photo, opacity);
}

// A new source goes on with the settings of the one before.
void applySettings(MIMGSession& session) {
    if (!session.photo) return;
    MBImgDO& photo = *session.photo;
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

uint32_t attach(MIMGSession& session, uint32_t sourceType, uint32_t fileFormat, const void* source) {
    if (!session.vmm) {
        if (const uint32_t result = VMM_Create(session.context, &session.vmm)) return result;
        session.ownsVmm = true;
    }
    if (const uint32_t result = recordSource(session, sourceType, fileFormat, source)) return result;
    if (const uint32_t result = probeSource(session)) return result;
    const bool isBitmap = sourceType == kImageBitmap || sourceType == kImageSwappedBitmap;
    const bool isDecodable =
        (sourceType == kImageFile || sourceType == kImageStream) && session.sourceFormat == kFormatJpeg;
    if (isBitmap || isDecodable) {
        session.isAttaching = true;
        const uint32_t result =
            MBImgDO_Create(session.context, session.vmm, session.manager, sourceType, session.source, &session.photo);
        session.isAttaching = false;
        if (result != kOk) return result;
        applySettings(session);
    }
    return session.advancedEditing ? kUnsupported : kOk;  // there is no processor
}

}  // namespace

// --- Life

uint32_t MIMG_Create(MMemContext context, ZMCMHandle manager, MIMG_HANDLE* image) {
    if (!manager || !image) return kBadArgument;
    *image = makeIn<MIMGSession>(context);
    if (!*image) return kNoMemory;
    (*image)->context = context;
    (*image)->manager = manager;
    MOpacityInfoSet(&(*image)->opacity, 100);
    useEditorCodecs(manager, 1);
    return kOk;
}

uint32_t MIMG_CreateEx(MMemContext context, VMMHandle vmm, ZMCMHandle manager, uint32_t advancedEditing,
                       MIMG_HANDLE* image) {
    if (!image) return kBadArgument;
    *image = nullptr;
    if (const uint32_t result = MIMG_Create(context, manager, image)) return result;
    (*image)->vmm = vmm;
    (*image)->advancedEditing = advancedEditing != 0;
    return kOk;
}

uint32_t MIMG_Destroy(MIMG_HANDLE image) {
    if (!image) return kBadArgument;
    uint32_t complete;
    MIMG_SaveEnd(image, &complete);
    releaseImage(*image);
    if (image->ownsVmm) VMM_Destroy(image->vmm);
    useEditorCodecs(image->manager, -1);
    destroyIn(image->context, image);
    return kOk;
}

uint32_t MIMG_Init(MIMG_HANDLE image, uint32_t sourceType, uint32_t fileFormat, const void* source) {
    if (!image || !source) return kBadArgument;
    if (image->isSaving) return kNotReady;
    if (sourceType == kImageFile && !MStreamFileExistsS(static_cast<const char*>(source))) return kNoSuchFile;
    // The caller may name the source by what the handle itself has told him.
    const std::string path = sourceType == kImageFile ? static_cast<const char*>(source) : "";
    releaseImage(*image);
    const uint32_t result = attach(*image, sourceType, fileFormat, sourceType == kImageFile ? path.c_str() : source);
    if (result != kOk)
        releaseImage(*image);
    else
        image->notify();
    return result;
}

uint32_t MIMG_Reset(MIMG_HANDLE image) {
    if (!image) return kBadArgument;
    if (image->isBusy()) return kNotReady;
    if (!image->photo) return kBadArgument;
    if (image->advancedEditing) return kUnsupported;
    MSTACK maskOperations;
    MTFM maskBefore;
    if (image->mask && image->mask->photo) {
        maskOperations = image->mask->operations;
        maskBefore = image->mask->photo->transform;
        if (const uint32_t result = MIMG_Reset(image->mask)) return result;
    }
    const MBIMG_OPINFO now = BaseImg_GetOpInfo(*image->photo);
    const uint32_t result = BaseImg_Operation(*image->photo, {0, 0, now.sourceWidth, now.sourceHeight}, 0, 0,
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

uint32_t MIMG_EnableAdvancedEditing(MIMG_HANDLE image, uint32_t enable) {
    if (!image) return kBadArgument;
    image->advancedEditing = enable != 0;
    return kOk;
}

uint32_t MIMG_SetVirtualMemoryMgr(MIMG_HANDLE image, VMMHandle vmm) {
    if (!image) return kBadArgument;
    if (image->ownsVmm) return kUnsupported;
    image->vmm = vmm;
    return kOk;
}

uint32_t MIMG_GetVirtualMemoryMgr(MIMG_HANDLE image, VMMHandle* vmm) {
    if (!image || !vmm) return kBadArgument;
    *vmm = image->vmm;
    return kOk;
}

uint32_t MIMG_SetMaxMem(MIMG_HANDLE image, uint32_t bytes) {
    if (!image) return kBadArgument;
    image->memoryLimit = bytes;
    return kOk;
}

uint32_t MIMG_GetMemoryContext(MIMG_HANDLE image, MMemContext* context) {
    if (!image || !context) return kBadArgument;
    *context = image->context;
    return kOk;
}

uint32_t MIMG_GetZMCM(MIMG_HANDLE image, ZMCMHandle* manager) {
    if (!image || !manager) return kBadArgument;
    *manager = image->manager;
    return kOk;
}

uint32_t MIMG_GetProcessor(MIMG_HANDLE image, void** processor) {
    if (!image || !processor) return kBadArgument;
    *processor = nullptr;
    return kOk;
}

// --- The source

uint32_t MIMG_GetDataSource(MIMG_HANDLE image, uint32_t* sourceType, uint32_t* fileFormat, const void** source) {
    if (!image) return kBadArgument;
    if (sourceType) *sourceType = image->sourceType;
    if (fileFormat) *fileFormat = image->sourceFormat;
    if (source) *source = image->source;
    return kOk;
}

uint32_t MIMG_GetSourceFormat(MIMG_HANDLE image, uint32_t* colorId) {
    if (!image || !colorId) return kBadArgument;
    *colorId = image->colorId;
    return kOk;
}

uint32_t MIMG_ReleaseDataSource(MIMG_HANDLE image, uint32_t) {
    return withPhoto(image, [&](MBImgDO& photo) {
        if (const uint32_t result = BaseImg_ReleaseDataSource(photo)) return result;
        image->path.clear();
        image->sourceType = UINT32_MAX;
        image->sourceFormat = 0;
        image->source = nullptr;
        image->isReleased = true;
        image->notify();
        return kOk;
    });
}

uint32_t MIMG_SetDataSource(MIMG_HANDLE image, uint32_t sourceType, uint32_t fileFormat, const void* source) {
    return withPhoto(image, [&](MBImgDO& photo) {
        if (!image->isReleased) return kUnsupported;
        if (const uint32_t result = BaseImg_SetDataSource(photo, sourceType, source)) return result;
        if (const uint32_t result = recordSource(*image, sourceType, fileFormat, source)) {
            BaseImg_ReleaseDataSource(photo);
            return result;
        }
        image->isReleased = false;
        image->notify();
        return kOk;
    });
}

uint32_t MIMG_SetExifData(MIMG_HANDLE image, const void* bytes, uint32_t size) {
    if (!image || !bytes || size < 1 || size > 65535) return kBadArgument;
    const auto* const first = static_cast<const uint8_t*>(bytes);
    image->exif.assign(first, first + size);
    image->notify();
    return kOk;
}

uint32_t MIMG_GetExifData(MIMG_HANDLE image, const void** bytes, uint32_t* size) {
    if (!image || !bytes || !size) return kBadArgument;
    *bytes = image->exif.empty() ? nullptr : image->exif.data();
    *size = static_cast<uint32_t>(image->exif.size());
    return kOk;
}

// --- Masks, opacity and colour

uint32_t MIMG_SetMask(MIMG_HANDLE image, MIMG_HANDLE mask) {
    if (!image || !mask) return kBadArgument;
    if (image->isBusy()) return kNotReady;
    if (image->sourceFormat == kFormatSwf || image->sourceFormat == kFormatSvg) return kUnsupported;
    for (MIMG_HANDLE next = mask; next; next = next->mask)
        if (next == image) return kBadArgument;
    __tag_size size, maskSize;
    if (const uint32_t result = MIMG_GetSize(image, &size.cx, &size.cy)) return result;
    if (const uint32_t result = MIMG_GetSize(mask, &maskSize.cx, &maskSize.cy)) return result;
    if (size != maskSize) return kUnsupported;
    image->mask = mask;
    image->maskMode = 0;
    image->maskCopy = nullptr;
    image->notify();
    return kOk;
}

uint32_t MIMG_SetMaskEx(MIMG_HANDLE image, MIMG_HANDLE mask, uint32_t mode) {
    const uint32_t result = MIMG_SetMask(image, mask);
    if (result == kOk) image->maskMode = mode;
    return result;
}

uint32_t MIMG_GetMask(MIMG_HANDLE image, MIMG_HANDLE* mask, uint32_t* mode) {
    if (!image) return kBadArgument;
    if (mask) *mask = image->mask;
    if (mode) *mode = image->maskMode;
    return kOk;
}

uint32_t MIMG_SetOpacity(MIMG_HANDLE image, int32_t percent) {
    if (!image || percent < 0 || percent > 100) return kBadArgument;
    MOpacityInfoSet(&image->opacity, static_cast<uint32_t>(percent));
    image->hasOpacity = true;
    applyOpacity(*image);
    if (percent != 100) {
        image->lowThreshold = 0;
        image->highThreshold = 255;
    }
    image->notify();
    return kOk;
}

uint32_t MIMG_GetOpacity(MIMG_HANDLE image, int32_t* percent) {
    if (!image || !percent) return kBadArgument;
    *percent = static_cast<int32_t>(image->opacity.percent);
    return kOk;
}

namespace {

void keepFillColor(MIMGSession& session, const uint8_t* color, const uint8_t* yuv) {
    std::copy_n(color, 4, session.fillColor);
    std::copy_n(yuv, 3, session.fillYuv);
    session.lowThreshold = kLowThreshold;
    session.highThreshold = 128;
    session.notify();
}

}  // namespace

uint32_t MIMG_SetFillColor(MIMG_HANDLE image, const uint8_t* color) {
    if (!image || !color) return kBadArgument;
    if (image->isBusy()) return kNotReady;
    if (image->sourceFormat != kFormatSwf && image->sourceFormat != kFormatSvg) return kUnsupported;
    uint8_t yuv[3];
    if (const uint32_t result = MRgb2Yuv(image->manager, color, yuv)) return result;
    if (!image->photo) return kBadArgument;
    if (const uint32_t result = BaseImg_SetFillColor(*image->photo, color)) return result;
    keepFillColor(*image, color, yuv);
    return kOk;
}

uint32_t MIMG_SetFillColorEx(MIMG_HANDLE image, const uint8_t* color, uint32_t fileFormat) {
    if (!image || !color) return kBadArgument;
    if (image->isBusy()) return kNotReady;
    const bool isVector = fileFormat == kFormatSwf || fileFormat == kFormatSvg;
    if (!isVector && fileFormat != kFormatPng) return kUnsupported;
    uint8_t yuv[3];
    if (const uint32_t result = MRgb2Yuv(image->manager, color, yuv)) return result;
    if (isVector) return image->photo ? kUnsupported : kBadArgument;
    image->isFillTransparent = color[3] == 0;
    keepFillColor(*image, color, yuv);
    return kOk;
}

uint32_t MIMG_GetFillColor(MIMG_HANDLE image, uint8_t* color) {
    if (!image || !color) return kBadArgument;
    std::copy_n(image->fillColor, 4, color);
    return kOk;
}

uint32_t MIMG_SetBorder(MIMG_HANDLE image, const __tag_rect* rect) {
    if (!image || !rect) return kBadArgument;
    if (image->isBusy()) return kNotReady;
    return withPhoto(image, [&](MBImgDO& photo) {
        if (photo.hasBorder) return kUnsupported;
        int32_t width, height;
        BaseImg_GetSize(photo, &width, &height);
        if (rect->left > 0 || rect->top > 0 || rect->right < width || rect->bottom < height) return kBadArgument;
        return BaseImg_SetBorder(photo, *rect);
    });
}

uint32_t MIMG_IsHasAlpha(MIMG_HANDLE image, uint32_t* alpha) {
    if (!image || !alpha) return kBadArgument;
    *alpha = image->mask || (image->photo && image->photo->hasBorder);
    return kOk;
}

uint32_t MIMG_IsGray(MIMG_HANDLE image, uint32_t* gray) {
    if (!image || !gray) return kBadArgument;
    *gray = colorFamily(image->colorId) == kFamilyGray;
    return kOk;
}

// --- Smaller copies

uint32_t MIMG_EnableCacheFile(MIMG_HANDLE image, uint32_t enable) {
    if (!image) return kBadArgument;
    image->hasCacheFile = enable != 0;
    return withPhoto(image, [&](MBImgDO& photo) { return BaseImg_EnableCacheFile(photo, enable != 0); });
}

uint32_t MIMG_ForbidCacheFile(MIMG_HANDLE image, uint32_t forbid) {
    return withPhoto(image, [&](MBImgDO& photo) {
        BaseImg_ForbidCacheFile(photo, forbid != 0);
        return kOk;
    });
}

uint32_t MIMG_SetScreenSize(MIMG_HANDLE image, int32_t width, int32_t height) {
    if (!image) return kBadArgument;
    image->screen = {width, height};
    return withPhoto(image, [&](MBImgDO& photo) { return BaseImg_SetScreenSize(photo, {width, height}); });
}

uint32_t MIMG_SetCacheFilePixFormat(MIMG_HANDLE image, uint32_t colorId) {
    return withPhoto(image, [&](MBImgDO& photo) { return BaseImg_SetScreenColor(photo, colorId); });
}

uint32_t MIMG_SetScreenPixFormat(MIMG_HANDLE image, uint32_t colorId) {
    if (!image) return kBadArgument;
    image->screenColor = colorId;
    image->hasScreenColor = true;
    return MIMG_SetCacheFilePixFormat(image, colorId);
}

uint32_t MIMG_SetCustomCache(MIMG_HANDLE image, uint32_t sourceType, uint32_t, const void* source) {
    return withPhoto(image, [&](MBImgDO& photo) { return BaseImg_SetCustomCache(photo, sourceType, source); });
}

uint32_t MIMG_EnableDataBackup(MIMG_HANDLE image, uint32_t enable) {
    return withPhoto(image, [&](MBImgDO& photo) {
        BaseImg_EnableDataBackup(photo, enable != 0);
        return kOk;
    });
}

uint32_t MIMG_SetDataBackupSize(MIMG_HANDLE image, int32_t width, int32_t height) {
    return withPhoto(image, [&](MBImgDO& photo) {
        if (!photo.backups.isOn) return kUnsupported;
        photo.backups.limit = {width, height};
        return kOk;
    });
}

uint32_t MIMG_SetUseDataBackup(MIMG_HANDLE image, uint32_t use, uint32_t update) {
    if (!image) return kBadArgument;
    if (!image->photo || !image->photo->backups.isOn) return kFailed;
    image->photo->backups.use = use != 0;
    image->photo->backups.update = update != 0;
    return kOk;
}

uint32_t MIMG_GetDataBackupComRect(MIMG_HANDLE image, MIMGCommonRect* common) {
    if (!image || !common) return kBadArgument;
    if (image->photo)
        BaseImg_GetCommonRect(*image->photo, common);
    else
        common->rect = {};
    return kOk;
}

uint32_t MIMG_FitInDataBackupIsNeedPrepare(MIMG_HANDLE image, uint32_t* needed) {
    if (!needed) return kBadArgument;
    return withPhoto(image, [&](MBImgDO& photo) {
        *needed = BaseImg_NeedsFitInBackup(photo);
        return kOk;
    });
}

uint32_t MIMG_GetFitInDataBackupSize(MIMG_HANDLE image, int32_t* width, int32_t* height) {
    if (!width || !height) return kBadArgument;
    *width = *height = 0;
    return withPhoto(image, [&](MBImgDO& photo) {
        const __tag_size size = BaseImg_GetFitInSize(photo);
        *width = size.cx;
        *height = size.cy;
        return kOk;
    });
}

// --- Settings

uint32_t MIMG_RegisterListener(MIMG_HANDLE image, MIMGListenerProc listener, void* user) {
    if (!image || !listener) return kBadArgument;
    image->listeners.push_back({listener, user});
    return kOk;
}

uint32_t MIMG_SetProgressFunc(MIMG_HANDLE image, MIMGProgressProc progress, void* user) {
    if (!image) return kBadArgument;
    image->progress = progress;
    image->progressUser = user;
    return withPhoto(image, [&](MBImgDO& photo) {
        if (!progress || !user) return kBadArgument;
        photo.progress = progress;
        photo.progressUser = user;
        return kOk;
    });
}

uint32_t MIMG_EnableCache(MIMG_HANDLE image, uint32_t enable) {
    if (!image || !image->photo) return kBadArgument;
    BaseImg_EnableCache(*image->photo, enable != 0);
    if (image->mask)
        if (const uint32_t result = MIMG_EnableCache(image->mask, enable)) return result;
    image->hasCache = enable != 0;
    return kOk;
}

uint32_t MIMG_IsEnableCache(MIMG_HANDLE image, uint32_t* enabled) {
    if (!image || !enabled) return kBadArgument;
    *enabled = image->hasCache;
    return kOk;
}

uint32_t MIMG_SetMaxCacheMem(MIMG_HANDLE image, uint32_t bytes) {
    if (!image || !image->photo) return kBadArgument;
    BaseImg_SetCacheMaxMem(*image->photo, bytes);
    if (image->mask)
        if (const uint32_t result = MIMG_SetMaxCacheMem(image->mask, bytes)) return result;
    image->cacheMemory = bytes;
    return kOk;
}

uint32_t MIMG_GetMaxCacheMem(MIMG_HANDLE image, uint32_t* bytes) {
    if (!image || !bytes) return kBadArgument;
    *bytes = image->cacheMemory;
    return kOk;
}

uint32_t MIMG_SetPPUsage(MIMG_HANDLE image, uint32_t usage) {
    const uint32_t result = withPhoto(image, [&](MBImgDO& photo) {
        photo.postProcessingUsage = usage;
        return kOk;
    });
    return result == kOk && image->mask ? MIMG_SetPPUsage(image->mask, usage) : result;
}

uint32_t MIMG_SetProcessMode(MIMG_HANDLE image, uint32_t mode) {
    if (!image) return kBadArgument;
    if (mode != 2 && mode != 3) return kUnsupported;
    image->processMode = mode;
    return kOk;
}

uint32_t MIMG_GetProcessMode(MIMG_HANDLE image, uint32_t* mode) {
    if (!image || !mode) return kBadArgument;
    *mode = image->processMode;
    return kOk;
}

uint32_t MIMG_SetSaveTypeDefault(MIMG_HANDLE image, uint32_t value) {
    if (!image) return kBadArgument;
    image->saveTypeDefault = value;
    return kOk;
}

namespace {

enum UserData : uint32_t {
    kUserDecoder = 1,
    kUserCacheFile = 2,
    kUserLevelSteps = 3,
    kUserMakesLevels = 5,
    kUserNothing = 16,
    kUserLowThreshold = 17,
    kUserHighThreshold = 18,
    kUserStream = 19,
    kUserIsIdle = 20,
    kUserMarks = 21,
    kUserPhotoValue = 23,
    kUserValue24 = 24,
    kUserValue25 = 25,
};

template <class Value>
uint32_t take(const void* data, uint32_t size, Value* value) {
    if (!data || size != sizeof(Value)) return kBadArgument;
    std::memcpy(value, data, sizeof(Value));
    return kOk;
}

template <class Value>
uint32_t give(void* data, uint32_t size, Value value) {
    if (!data || size < sizeof(Value)) return kBadArgument;
    std::memcpy(data, &value, sizeof(Value));
    return kOk;
}

uint32_t takeNumber(const void* data, uint32_t size, void* number) {
    if (!data || size < sizeof(uint32_t)) return kBadArgument;
    std::memcpy(number, data, sizeof(uint32_t));
    return kOk;
}

uint32_t switchStream(MIMGSession& session, const void* data, uint32_t size) {
    MStreamHandle stream = nullptr;
    if (session.sourceType != kImageStream) return kUnsupported;
    if (!session.photo) return kBadArgument;
    if (const uint32_t result = take(data, size, &stream)) return result;
    if (const uint32_t result = BaseImg_SwitchStream(*session.photo, stream)) return result;
    session.source = stream;
    return kOk;
}

}  // namespace

uint32_t MIMG_SetUserData(MIMG_HANDLE image, uint32_t id, const void* data, uint32_t size) {
    if (!image) return kBadArgument;
    uint32_t value = 0;
    switch (id) {
        case kUserCacheFile:
        case kUserMakesLevels:
        case kUserPhotoValue:
            return withPhoto(image, [&](MBImgDO& photo) {
                if (const uint32_t result = take(data, size, &value)) return result;
                if (id == kUserCacheFile) return BaseImg_EnableCacheFile(photo, value != 0);
                if (id == kUserMakesLevels) return BaseImg_SetMakesLevels(photo, static_cast<int32_t>(value));
                photo.value770 = value;
                return kOk;
            });
        case kUserNothing:
            return kOk;
        case kUserLowThreshold:
            return takeNumber(data, size, &image->lowThreshold);
        case kUserHighThreshold:
            return takeNumber(data, size, &image->highThreshold);
        case kUserStream:
            return switchStream(*image, data, size);
        case kUserValue24:
            return takeNumber(data, size, &image->value24);
        case kUserValue25:
            return takeNumber(data, size, &image->value25);
        default:
            return kUnsupported;
    }
}

uint32_t MIMG_GetUserData(MIMG_HANDLE image, uint32_t id, void* data, uint32_t size) {
    if (!image) return kBadArgument;
    switch (id) {
        case kUserDecoder:
            return withPhoto(image, [&](MBImgDO& photo) { return give(data, size, photo.decoder); });
        case kUserCacheFile:
            return withPhoto(image, [&](MBImgDO& photo) { return give(data, size, uint32_t{photo.levels.isOn}); });
        case kUserLevelSteps:
            return withPhoto(image, [&](MBImgDO& photo) {
                __tag_size level;
                if (const uint32_t result = take(data, size, &level)) return result;
                const MCacheFile* const file = photo.levels.file.get();
                return give(data, size, file ? toI32(MCacheFile_GetCFCreateSteps(*file, level.cx, level.cy) + 0.5) : 0);
            });
        case kUserMakesLevels:
            return withPhoto(image, [&](MBImgDO& photo) {
                const MCacheFile* const file = photo.levels.file.get();
                return file ? give(data, size, file->makesLevels) : kOk;
            });
        case kUserLowThreshold:
            return give(data, size, image->lowThreshold);
        case kUserHighThreshold:
            return give(data, size, image->highThreshold);
        case kUserIsIdle:
            return give(data, size, uint32_t{!image->isAttaching && !image->isCreatingSave});
        case kUserMarks:
            return data && size == 20 ? kOk : kBadArgument;
        case kUserValue24:
            return give(data, size, image->value24);
        case kUserValue25:
            return give(data, size, image->value25);
        default:
            return kUnsupported;
    }
}

uint32_t MIMG_Update(MIMG_HANDLE image, uint32_t) {
    return withPhoto(image, [&](MBImgDO& photo) {
        BaseImg_Update(photo);
        image->notify();
        return kOk;
    });
}

uint32_t MIMG_ClearMemory(MIMG_HANDLE image, uint32_t) { return withPhoto(image, BaseImg_ClearMemory); }

// --- Questions

uint32_t MIMG_GetSize(MIMG_HANDLE image, int32_t* width, int32_t* height) {
    return withPhoto(image, [&](MBImgDO& photo) {
        BaseImg_GetSize(photo, width, height);
        return kOk;
    });
}

uint32_t MIMG_GetDOFormat(MIMG_HANDLE image, uint32_t* kind) {
    if (!image || !kind) return kBadArgument;
    *kind = image->photo != nullptr;
    return kOk;
}

uint32_t MIMG_GetBaseDOFormat(MIMG_HANDLE image, uint32_t* kind) { return MIMG_GetDOFormat(image, kind); }

// --- What would need the processor

uint32_t MIMG_SetMarkState(MIMG_HANDLE image, uint32_t enable) {
    if (!image) return kBadArgument;
    return enable ? kUnsupported : kOk;
}

uint32_t MIMG_ActivateDB(MIMG_HANDLE image, uint32_t) { return image ? kOk : kBadArgument; }
uint32_t MIMG_DB2MemJPEG(MIMG_HANDLE image) { return image ? kOk : kBadArgument; }
uint32_t MIMG_SetMaxActivateDB(MIMG_HANDLE image, uint32_t) { return image ? kOk : kBadArgument; }
uint32_t MIMG_UpdateDB(MIMG_HANDLE image) { return image ? kOk : kBadArgument; }
