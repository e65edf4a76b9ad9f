/*
 * Applies crops, turns, flips and sizes to a session's photo and passes the same request on to its
 * mask, so that both keep matching geometry. Single edits go through edit, which records the state
 * before the change on the operations stack and hands over to editBoth. MIMG_Operation goes
 * straight to editBoth and leaves no record, while MIMG_RemoveLastOperation pops one record and
 * applies it again. The mask is a session with a stack of its own, so a recorded edit has to reach
 * it through the same public call for undo to stay in step.
 */
#include "imaging/editor/editor_internal.h"

namespace {

// Maps everything but a single horizontal or vertical flip to none, so flips can be compared after
// it without stray values making a difference.
uint32_t knownFlip(uint32_t flip) { return flip == kFlipHorizontal || flip == kFlipVertical ? flip : kFlipNone; }

// The mask goes along with every edit. When it cannot, neither does the photo.
template <class OnPhoto, class OnMask>
Result editBoth(MIMGSession& session, OnPhoto onPhoto, OnMask onMask) {
    MBImgDO& photo = *session.photo;
    // Taken before the photo changes, so that the photo can be put back if the mask refuses. If
    // the photo itself refuses, the call returns before the mask or the listeners are reached.
    const MTFM before = photo.transform;
    ZEL_TRY(onPhoto(photo));
    if (session.mask) {
        if (const uint32_t result = onMask(session.mask)) {
            BaseImg_Restore(photo, before);
            return result;
        }
    }
    session.notify();
    return kOk;
}

template <class OnPhoto, class OnMask>
Result edit(MIMG_HANDLE image, OnPhoto onPhoto, OnMask onMask) {
    if (!image) return kBadArgument;
    if (image->isBusy() || !image->photo) return kNotReady;
    // The entry is the state before the edit. After a crop and then a turn by 90, the top entry is
    // the cropped picture without the turn, which is what one undo has to bring back.
    const MBIMG_OPINFO now = BaseImg_GetOpInfo(*image->photo);
    MStack_Push(image->operations, &now, sizeof now);
    return editBoth(*image, onPhoto, [&](MIMG_HANDLE mask) {
        const uint32_t result = onMask(mask);
        MBIMG_OPINFO dropped;
        // editBoth puts the photo back when the mask fails, so this edit's entry has to go too;
        // otherwise the next undo would set the state the photo already has.
        if (result != kOk) MStack_Pop(image->operations, &dropped, sizeof dropped);
        return result;
    });
}

}  // namespace

Result MIMG_Crop(MIMG_HANDLE image, const __tag_rect* rect) {
    if (!rect) return kBadArgument;
    return edit(
        image, [&](MBImgDO& photo) { return BaseImg_Crop(photo, *rect); },
        [&](MIMG_HANDLE mask) { return MIMG_Crop(mask, rect); });
}

Result MIMG_Rotate(MIMG_HANDLE image, int32_t degrees) {
    return edit(
        image, [&](MBImgDO& photo) { return BaseImg_Rotate(photo, degrees); },
        [&](MIMG_HANDLE mask) { return MIMG_Rotate(mask, degrees); });
}

Result MIMG_Flip(MIMG_HANDLE image, uint32_t flip) {
    if (!image) return kBadArgument;
    if (image->isBusy()) return kNotReady;
    // Succeeds without an undo entry or a notification, but only after the busy check.
    if (flip == kFlipNone) return kOk;
    if (flip > kFlipVertical) return kBadArgument;
    return edit(
        image, [&](MBImgDO& photo) { return BaseImg_Flip(photo, flip); },
        [&](MIMG_HANDLE mask) { return MIMG_Flip(mask, flip); });
}

Result MIMG_Resize(MIMG_HANDLE image, int32_t width, int32_t height) {
    if (!image) return kBadArgument;
    if (image->isBusy()) return kNotReady;
    int32_t nowWidth, nowHeight;
    ZEL_TRY(MIMG_GetSize(image, &nowWidth, &nowHeight));
    // Asking for the present size must not add an undo step that changes nothing.
    if (nowWidth == width && nowHeight == height) return kOk;
    return edit(
        image, [&](MBImgDO& photo) { return BaseImg_Resize(photo, width, height); },
        [&](MIMG_HANDLE mask) { return MIMG_Resize(mask, width, height); });
}

Result MIMG_ResizeCalcSize(MIMG_HANDLE image, int32_t* width, int32_t* height) {
    return withPhoto(image, [&](MBImgDO& photo) { return BaseImg_ResizeCalcSize(photo, width, height); });
}

Result MIMG_Operation(MIMG_HANDLE image, const __tag_rect* crop, int32_t rotation, uint32_t flip,
                      int32_t destinationWidth, int32_t destinationHeight) {
    if (!image || !image->photo || !crop) return kBadArgument;
    flip = knownFlip(flip);
    return editBoth(
        *image,
        [&](MBImgDO& photo) {
            return BaseImg_Operation(photo, *crop, rotation, flip, destinationWidth, destinationHeight);
        },
        [&](MIMG_HANDLE mask) {
            return MIMG_Operation(mask, crop, rotation, flip, destinationWidth, destinationHeight);
        });
}

Result MIMG_RemoveLastOperation(MIMG_HANDLE image, uint32_t value) {
    if (!image) return kBadArgument;
    if (image->isBusy()) return kNotReady;
    if (!image->photo) return kUnsupported;
    MBIMG_OPINFO last;
    // A failed pop ends the call with nothing changed. The work below uses editBoth and not edit,
    // because an undo recorded as an edit would itself be the next thing undone.
    ZEL_TRY(MStack_Pop(image->operations, &last, sizeof last));
    const Result result = editBoth(
        *image,
        [&](MBImgDO& photo) {
            return BaseImg_Operation(photo, last.crop, last.rotation, last.flip, last.destinationWidth,
                                     last.destinationHeight);
        },
        [&](MIMG_HANDLE mask) { return MIMG_RemoveLastOperation(mask, value); });
    // The photo is still in, or back in, its later state, so the entry returns to the stack and
    // the undo can be tried again.
    if (result != kOk) MStack_Push(image->operations, &last, sizeof last);
    return result;
}

Result MIMG_GetOpInfo(MIMG_HANDLE image, int32_t* sourceWidth, int32_t* sourceHeight, __tag_rect* crop,
                      int32_t* rotation, uint32_t* flip) {
    return withPhoto(image, [&](MBImgDO& photo) {
        const MBIMG_OPINFO info = BaseImg_GetOpInfo(photo);
        if (sourceWidth) *sourceWidth = info.sourceWidth;
        if (sourceHeight) *sourceHeight = info.sourceHeight;
        if (crop) *crop = info.crop;
        if (rotation) *rotation = info.rotation;
        if (flip) *flip = knownFlip(info.flip);
        return kOk;
    });
}

Result MIMG_IsModified(MIMG_HANDLE image, uint32_t* modified) {
    return MIMG_IsModified_ForExifOrien(image, 0, kFlipNone, modified);
}

Result MIMG_IsModified_ForExifOrien(MIMG_HANDLE image, int32_t rotation, uint32_t flip, uint32_t* modified) {
    if (!image || !modified) return kBadArgument;
    // A mask alone counts as a change, whatever the geometry, and is tested before the photo is
    // needed.
    if (image->mask) {
        *modified = 1;
        return kOk;
    }
    return withPhoto(image, [&](MBImgDO& photo) {
        const MBIMG_OPINFO info = BaseImg_GetOpInfo(photo);
        __tag_size expected = {info.sourceWidth, info.sourceHeight};
        // The expected size is the source's as seen after the given rotation: a 4000x3000 source
        // with rotation 90 is unmodified at 3000x4000.
        if (const int32_t angle = rotation % 360; angle == 90 || angle == 270) std::swap(expected.cx, expected.cy);
        *modified = info.crop != __tag_rect{0, 0, info.sourceWidth, info.sourceHeight} || info.rotation != rotation ||
                    knownFlip(info.flip) != knownFlip(flip) ||
                    expected != __tag_size{info.destinationWidth, info.destinationHeight};
        return kOk;
    });
}

Result MIMG_IsFreeRotated(MIMG_HANDLE image, uint32_t* rotated) {
    if (!rotated) return kBadArgument;
    return withPhoto(image, [&](MBImgDO& photo) {
        *rotated = BaseImg_IsFreeRotated(photo);
        return kOk;
    });
}

Result MIMG_GetPower(MIMG_HANDLE image, int32_t zoomWidth, int32_t zoomHeight, const __tag_rect* rect, uint32_t colorId,
                     double* cost) {
    if (!image || !rect || !cost) return kBadArgument;
    double photoCost = 0, maskCost = 0;
    // With blends set, the photo adds nothing to the cost and may even be absent.
    if (!image->blends) {
        if (!image->photo) return kBadArgument;
        ZEL_TRY(BaseImg_GetPower(*image->photo, zoomWidth, zoomHeight, *rect, colorId, &photoCost));
    }
    if (image->mask) ZEL_TRY(MIMG_GetPower(image->mask, zoomWidth, zoomHeight, rect, 0x64001000, &maskCost));
    *cost = photoCost + maskCost;
    return kOk;
}
