/*
 * Lets callers set and query the options of a photo behind an image handle. Most calls check their
 * arguments and then pass a lambda to withPhoto, whose result they return. Some options live in
 * the photo, some in the session behind the handle, and some in both; the cache and
 * post-processing settings are also passed on to the mask. The user data calls pick an option by
 * id and copy it through a sized buffer, with small helpers checking the size. The backup options
 * depend on order, because backups have to be on before their size or use can be set.
 */
#include "imaging/editor/editor_internal.h"

#include <cstring>

#include "imagelib/pixels/color_id.h"

// --- Smaller copies

Result MIMG_EnableCacheFile(MIMG_HANDLE image, uint32_t enable) {
    // The session is written to before withPhoto is called, so the null check has to come first.
    if (!image) return kBadArgument;
    // Noted before the photo is asked, so the session keeps the wish even if the photo call fails.
    image->hasCacheFile = enable != 0;
    return withPhoto(image, [&](MBImgDO& photo) { return BaseImg_EnableCacheFile(photo, enable != 0); });
}

// Leaves the session's hasCacheFile as it is, and reports kOk from the lambda whatever the call
// does.
Result MIMG_ForbidCacheFile(MIMG_HANDLE image, uint32_t forbid) {
    return withPhoto(image, [&](MBImgDO& photo) {
        BaseImg_ForbidCacheFile(photo, forbid != 0);
        return kOk;
    });
}

Result MIMG_SetScreenSize(MIMG_HANDLE image, int32_t width, int32_t height) {
    if (!image) return kBadArgument;
    // As with the cache file flag, the session keeps the size whatever the photo answers.
    image->screen = {width, height};
    return withPhoto(image, [&](MBImgDO& photo) { return BaseImg_SetScreenSize(photo, {width, height}); });
}

// Changes the photo alone; the session's screenColor keeps its old value.
Result MIMG_SetCacheFilePixFormat(MIMG_HANDLE image, uint32_t colorId) {
    return withPhoto(image, [&](MBImgDO& photo) { return BaseImg_SetScreenColor(photo, colorId); });
}

Result MIMG_SetScreenPixFormat(MIMG_HANDLE image, uint32_t colorId) {
    if (!image) return kBadArgument;
    image->screenColor = colorId;
    // Marks the colour as chosen, so that an id of 0 counts as a choice too.
    image->hasScreenColor = true;
    return MIMG_SetCacheFilePixFormat(image, colorId);
}

Result MIMG_SetCustomCache(MIMG_HANDLE image, uint32_t sourceType, uint32_t, const void* source) {
    return withPhoto(image, [&](MBImgDO& photo) { return BaseImg_SetCustomCache(photo, sourceType, source); });
}

Result MIMG_EnableDataBackup(MIMG_HANDLE image, uint32_t enable) {
    return withPhoto(image, [&](MBImgDO& photo) {
        BaseImg_EnableDataBackup(photo, enable != 0);
        return kOk;
    });
}

Result MIMG_SetDataBackupSize(MIMG_HANDLE image, int32_t width, int32_t height) {
    return withPhoto(image, [&](MBImgDO& photo) {
        // The limit can be set only while backups are on, so MIMG_EnableDataBackup has to come
        // first.
        if (!photo.backups.isOn) return kUnsupported;
        photo.backups.limit = {width, height};
        return kOk;
    });
}

Result MIMG_SetUseDataBackup(MIMG_HANDLE image, uint32_t use, uint32_t update) {
    if (!image) return kBadArgument;
    // A missing photo and switched-off backups both give kFailed here, whereas
    // MIMG_SetDataBackupSize answers kUnsupported when backups are off.
    if (!image->photo || !image->photo->backups.isOn) return kFailed;
    image->photo->backups.use = use != 0;
    image->photo->backups.update = update != 0;
    return kOk;
}

Result MIMG_GetDataBackupComRect(MIMG_HANDLE image, MIMGCommonRect* common) {
    if (!image || !common) return kBadArgument;
    // Without a photo the answer is an empty rectangle and kOk, not an error.
    if (image->photo)
        BaseImg_GetCommonRect(*image->photo, common);
    else
        common->rect = {};
    return kOk;
}

Result MIMG_FitInDataBackupIsNeedPrepare(MIMG_HANDLE image, uint32_t* needed) {
    if (!needed) return kBadArgument;
    return withPhoto(image, [&](MBImgDO& photo) {
        *needed = BaseImg_NeedsFitInBackup(photo);
        return kOk;
    });
}

Result MIMG_GetFitInDataBackupSize(MIMG_HANDLE image, int32_t* width, int32_t* height) {
    if (!width || !height) return kBadArgument;
    *width = *height = 0;
    // Both sides are already 0 at this point, so a caller gets defined values even if this call
    // fails.
    return withPhoto(image, [&](MBImgDO& photo) {
        const __tag_size size = BaseImg_GetFitInSize(photo);
        *width = size.cx;
        *height = size.cy;
        return kOk;
    });
}

// --- Settings

Result MIMG_RegisterListener(MIMG_HANDLE image, MIMGListenerProc listener, void* user) {
    if (!image || !listener) return kBadArgument;
    // Listeners add up: registering the same pair twice makes two entries.
    image->listeners.push_back({listener, user});
    return kOk;
}

Result MIMG_SetProgressFunc(MIMG_HANDLE image, MIMGProgressProc progress, void* user) {
    if (!image) return kBadArgument;
    // The session keeps both values as given, even half a pair, while the photo below gets both or
    // neither.
    image->progress = progress;
    image->progressUser = user;
    return withPhoto(image, [&](MBImgDO& photo) {
        // Half a pair is none. The old one must go all the same: its owner may be gone.
        const bool isSet = progress && user;
        photo.progress = isSet ? progress : nullptr;
        photo.progressUser = isSet ? user : nullptr;
        // Clearing the callback with nulls takes effect in the photo but still answers
        // kBadArgument.
        return isSet ? kOk : kBadArgument;
    });
}

Result MIMG_EnableCache(MIMG_HANDLE image, uint32_t enable) {
    if (!image || !image->photo) return kBadArgument;
    BaseImg_EnableCache(*image->photo, enable != 0);
    // The mask is an image handle of its own, so the same function serves it. If it fails, for
    // instance because it has no photo, the call ends here and hasCache keeps its old value.
    if (image->mask) ZEL_TRY(MIMG_EnableCache(image->mask, enable));
    image->hasCache = enable != 0;
    return kOk;
}

Result MIMG_IsEnableCache(MIMG_HANDLE image, uint32_t* enabled) {
    if (!image || !enabled) return kBadArgument;
    *enabled = image->hasCache;
    return kOk;
}

Result MIMG_SetMaxCacheMem(MIMG_HANDLE image, uint32_t bytes) {
    if (!image || !image->photo) return kBadArgument;
    BaseImg_SetCacheMaxMem(*image->photo, bytes);
    // Photo and mask each get the full number of bytes; it is not divided between them. The
    // session's figure is written last, after both have been told.
    if (image->mask) ZEL_TRY(MIMG_SetMaxCacheMem(image->mask, bytes));
    image->cacheMemory = bytes;
    return kOk;
}

Result MIMG_GetMaxCacheMem(MIMG_HANDLE image, uint32_t* bytes) {
    if (!image || !bytes) return kBadArgument;
    *bytes = image->cacheMemory;
    return kOk;
}

Result MIMG_SetPPUsage(MIMG_HANDLE image, uint32_t usage) {
    const Result result = withPhoto(image, [&](MBImgDO& photo) {
        photo.postProcessingUsage = usage;
        return kOk;
    });
    // The mask is touched only after the image's own photo took the value, and then the mask's
    // result is the answer.
    return result == kOk && image->mask ? MIMG_SetPPUsage(image->mask, usage) : result;
}

Result MIMG_SetProcessMode(MIMG_HANDLE image, uint32_t mode) {
    if (!image) return kBadArgument;
    // Any other mode is refused and the current one stays.
    if (mode != 2 && mode != 3) return kUnsupported;
    image->processMode = mode;
    return kOk;
}

Result MIMG_GetProcessMode(MIMG_HANDLE image, uint32_t* mode) {
    if (!image || !mode) return kBadArgument;
    *mode = image->processMode;
    return kOk;
}

Result MIMG_SetSaveTypeDefault(MIMG_HANDLE image, uint32_t value) {
    if (!image) return kBadArgument;
    image->saveTypeDefault = value;
    return kOk;
}

namespace {

// Copies a value out of the caller's buffer, whose size must match the type exactly. memcpy is
// used because the buffer need not be aligned for the type.
template <class Value>
Result take(const void* data, uint32_t size, Value* value) {
    if (!data || size != sizeof(Value)) return kBadArgument;
    std::memcpy(value, data, sizeof(Value));
    return kOk;
}

// Copies a value into the caller's buffer. Unlike take, it accepts a larger buffer and leaves the
// bytes after the value untouched.
template <class Value>
Result give(void* data, uint32_t size, Value value) {
    if (!data || size < sizeof(Value)) return kBadArgument;
    std::memcpy(data, &value, sizeof(Value));
    return kOk;
}

// Reads the first four bytes of a buffer that may be larger. The target is untyped, so the caller
// must pass the address of a four-byte field.
Result takeNumber(const void* data, uint32_t size, void* number) {
    if (!data || size < sizeof(uint32_t)) return kBadArgument;
    std::memcpy(number, data, sizeof(uint32_t));
    return kOk;
}

Result switchStream(MIMGSession& session, const void* data, uint32_t size) {
    MStreamHandle stream = nullptr;
    if (session.sourceType != kImageStream) return kUnsupported;
    if (!session.photo) return kBadArgument;
    ZEL_TRY(take(data, size, &stream));
    // The photo switches first, and the session records the new stream only if that worked, so the
    // two keep naming the same source.
    ZEL_TRY(BaseImg_SwitchStream(*session.photo, stream));
    session.source = stream;
    return kOk;
}

}  // namespace

Result MIMG_SetUserData(MIMG_HANDLE image, uint32_t id, const void* data, uint32_t size) {
    if (!image) return kBadArgument;
    uint32_t value = 0;
    switch (id) {
        case kUserCacheFile:
        case kUserMakesLevels:
        case kUserPhotoValue:
            return withPhoto(image, [&](MBImgDO& photo) {
                // All three ids need exactly four bytes; a larger buffer, which takeNumber would
                // accept, is refused here.
                ZEL_TRY(take(data, size, &value));
                if (id == kUserCacheFile) return BaseImg_EnableCacheFile(photo, value != 0);
                if (id == kUserMakesLevels) return BaseImg_SetMakesLevels(photo, static_cast<int32_t>(value));
                photo.value770 = value;
                return kOk;
            });
        // Accepted without looking at data or size.
        case kUserNothing:
            return kOk;
        // The thresholds and the strip and height values belong to the session, so they can be set
        // before a photo is attached.
        case kUserLowThreshold:
            return takeNumber(data, size, &image->lowThreshold);
        case kUserHighThreshold:
            return takeNumber(data, size, &image->highThreshold);
        case kUserStream:
            return switchStream(*image, data, size);
        case kUserJoinableStrips:
            return takeNumber(data, size, &image->joinableStrips);
        case kUserWholeHeight:
            return takeNumber(data, size, &image->wholeHeight);
        default:
            return kUnsupported;
    }
}

Result MIMG_GetUserData(MIMG_HANDLE image, uint32_t id, void* data, uint32_t size) {
    if (!image) return kBadArgument;
    switch (id) {
        case kUserDecoder:
            return withPhoto(image, [&](MBImgDO& photo) { return give(data, size, photo.decoder); });
        case kUserCacheFile:
            return withPhoto(image, [&](MBImgDO& photo) { return give(data, size, uint32_t{photo.levels.isOn}); });
        // The buffer works both ways: it comes in holding the level's size and goes out with the
        // step count written over its start. Its size must be exactly that of __tag_size. Without
        // a cache file the count is 0.
        case kUserLevelSteps:
            return withPhoto(image, [&](MBImgDO& photo) {
                __tag_size level;
                ZEL_TRY(take(data, size, &level));
                const MCacheFile* const file = photo.levels.file.get();
                return give(data, size, file ? toI32(MCacheFile_GetCFCreateSteps(*file, level.cx, level.cy) + 0.5) : 0);
            });
        // Without a cache file this is kOk with the buffer untouched, so the caller should fill in
        // a default beforehand.
        case kUserMakesLevels:
            return withPhoto(image, [&](MBImgDO& photo) {
                const MCacheFile* const file = photo.levels.file.get();
                return file ? give(data, size, file->makesLevels) : kOk;
            });
        case kUserLowThreshold:
            return give(data, size, image->lowThreshold);
        case kUserHighThreshold:
            return give(data, size, image->highThreshold);
        // Gives 1 when the image is neither attaching nor creating a save, else 0.
        case kUserIsIdle:
            return give(data, size, uint32_t{!image->isAttaching && !image->isCreatingSave});
        // Checks for a buffer of exactly 20 bytes and writes nothing to it.
        case kUserMarks:
            return data && size == 20 ? kOk : kBadArgument;
        case kUserReserved:
            return withPhoto(image, [](MBImgDO&) { return kUnsupported; });
        case kUserJoinableStrips:
            return give(data, size, image->joinableStrips);
        case kUserWholeHeight:
            return give(data, size, image->wholeHeight);
        default:
            return kUnsupported;
    }
}

Result MIMG_Update(MIMG_HANDLE image, uint32_t) {
    return withPhoto(image, [&](MBImgDO& photo) {
        BaseImg_Update(photo);
        // Comes after the update, so that whoever is notified finds the photo already updated.
        image->notify();
        return kOk;
    });
}

Result MIMG_ClearMemory(MIMG_HANDLE image, uint32_t) { return withPhoto(image, BaseImg_ClearMemory); }

// --- Questions

Result MIMG_GetSize(MIMG_HANDLE image, int32_t* width, int32_t* height) {
    return withPhoto(image, [&](MBImgDO& photo) {
        BaseImg_GetSize(photo, width, height);
        return kOk;
    });
}

// Gives 1 with a photo attached and 0 without, and succeeds in both cases.
Result MIMG_GetDOFormat(MIMG_HANDLE image, uint32_t* kind) {
    if (!image || !kind) return kBadArgument;
    *kind = image->photo != nullptr;
    return kOk;
}

Result MIMG_GetBaseDOFormat(MIMG_HANDLE image, uint32_t* kind) { return MIMG_GetDOFormat(image, kind); }

// --- What would need the processor

Result MIMG_SetMarkState(MIMG_HANDLE image, uint32_t enable) {
    if (!image) return kBadArgument;
    // Switching off succeeds because there is nothing to switch off; switching on is refused.
    return enable ? kUnsupported : kOk;
}

// This and the three calls after it check the handle and otherwise do nothing.
Result MIMG_ActivateDB(MIMG_HANDLE image, uint32_t) { return image ? kOk : kBadArgument; }
Result MIMG_DB2MemJPEG(MIMG_HANDLE image) { return image ? kOk : kBadArgument; }
Result MIMG_SetMaxActivateDB(MIMG_HANDLE image, uint32_t) { return image ? kOk : kBadArgument; }
Result MIMG_UpdateDB(MIMG_HANDLE image) { return image ? kOk : kBadArgument; }
