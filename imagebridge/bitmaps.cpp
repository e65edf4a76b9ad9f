/*
 * Answers Java's questions about a bitmap's record, saves it, changes it in place, or edits it
 * into a new bitmap. Java passes the record's number rather than the object. Natives that need
 * pixels get the record through pictureOf, which first brings in changes Java made to its arrays;
 * those that change pixels in place write them back with updateArrays. The edits share one path,
 * edited, which makes the outcome, lets a library function fill it and discards it on failure.
 */
#include "imagebridge/bitmap_object.h"
#include "imagebridge/borrowed_pixels.h"
#include "imagebridge/data_source.h"
#include "imagebridge/java_classes.h"
#include "imagebridge/natives.h"
#include "platform/java_handle.h"

namespace {

// --- What a record says. Java expects 2 where there is none.

jint JNI_GetBitmapWidth(JNIEnv*, jobject, jint number) {
    // The plain lookup is enough for the getters that read only the struct: Java's arrays hold
    // pixels, not sizes.
    const auto* const record = fromJava<MBITMAP*>(number);
    return record ? record->width : jint{kBadArgument};
}

jint JNI_GetBitmapHeight(JNIEnv*, jobject, jint number) {
    const auto* const record = fromJava<MBITMAP*>(number);
    return record ? record->height : jint{kBadArgument};
}

jint JNI_GetBitmapColorSpace(JNIEnv*, jobject, jint number) {
    const auto* const record = fromJava<MBITMAP*>(number);
    return record ? static_cast<jint>(record->colorId) : jint{kBadArgument};
}

jobject JNI_GetBitmapLineBytes(JNIEnv* java, jobject, jint number) {
    const auto* const record = fromJava<MBITMAP*>(number);
    // The size is in bytes and covers the whole pitch array, so Java gets the entries of planes
    // that aren't used as well.
    return record ? SetDataSourceNew(java, kSourceInts, record->pitch, sizeof record->pitch) : nullptr;
}

jobject JNI_GetBitmapRowBytes(JNIEnv* java, jobject, jint number) {
    const MBITMAP* const record = pictureOf(java, number);
    if (!record) return nullptr;
    // Multiplied in 64 bits, for 50000 rows of 50000 bytes are 2500000000, more than an int32_t
    // holds. Such a size gives null, as does a negative one from a negative height or pitch. Only
    // the first plane is returned.
    const int64_t bytes = int64_t{record->height} * record->pitch[0];
    if (bytes < 0 || bytes > INT32_MAX || (bytes > 0 && !record->plane[0])) return nullptr;
    // An empty record has no plane, and an array without elements.
    const void* const pixels = bytes ? static_cast<const void*>(record->plane[0]) : record;
    return SetDataSourceNew(java, kSourceInts, pixels, static_cast<int32_t>(bytes));
}

// --- Changing and saving it

jint JNI_BitmapSave(JNIEnv* java, jobject, jint number, jint sourceType, jint fileFormat, jobject target,
                    jint quality) {
    const ComponentManager manager;
    const MBITMAP* const record = pictureOf(java, number);
    if (!manager || !record || !target) return kBadArgument;
    // Must outlive the save, which uses the path or stream it holds; both returns below call the
    // save before it is destroyed.
    const DataSource to(java, kindOfSourceType(sourceType), target);
    if (to.result() != kOk) return static_cast<jint>(to.result());
    const auto format = static_cast<uint32_t>(fileFormat), wanted = static_cast<uint32_t>(quality);
    // Other kinds of source may convert well, but only a path or a stream can be written to.
    switch (sourceType) {
        case kSourcePath:
            return static_cast<jint>(
                MdBitmapSaveEx2(manager, to.as<const char*>(), format, record, wanted, record->colorId));
        case kSourceStream:
            return static_cast<jint>(
                MdBitmapSaveEx(manager, to.as<MStreamHandle>(), format, record, wanted, record->colorId));
        default:
            return kBadArgument;
    }
}

jint JNI_BitmapMerge(JNIEnv* java, jobject, jint number, jint picture, jobject position, jint mask,
                     jobject maskPosition, jint opacity) {
    const ComponentManager manager;
    if (!manager) return kBadArgument;
    MBITMAP* const record = pictureOf(java, number);
    __tag_point at, maskAt;
    GetMPoint(java, position, &at);
    GetMPoint(java, maskPosition, &maskAt);
    const Result result =
        MdBitmapMerge(manager, record, pictureOf(java, picture), &at, pictureOf(java, mask), &maskAt, opacity);
    // Runs whatever the result, so Java's arrays also show what a failed merge may have changed.
    // The picture and the mask are only read and need no writing back.
    updateArrays(java, record);
    return static_cast<jint>(result);
}

jint JNI_BitmapFillColor(JNIEnv* java, jobject, jint number, jint color, jobject rect, jint mask, jint opacity) {
    const ComponentManager manager;
    if (!manager) return kBadArgument;
    MBITMAP* const record = pictureOf(java, number);
    __tag_rect area;
    GetMRect(java, rect, &area);
    // The mask is fetched with pictureOf too, so that its latest pixels from Java count.
    const Result result =
        MdBitmapFillColor(manager, record, static_cast<uint32_t>(color), &area, pictureOf(java, mask), opacity);
    // As in the merge, Java's arrays are brought up to date even when the fill fails.
    updateArrays(java, record);
    return static_cast<jint>(result);
}

// --- Edits, each into a new MBitmap

struct Shape {
    jint colorId;
    // 64 bits, because the difference of two 32-bit edges may not fit in 32. With left at
    // -2000000000 and right at 2000000000 the width is 4000000000, which s_CreateBlankMBitmap
    // refuses.
    int64_t width, height;
};

// `shapeOf` tells the outcome's shape from the source's record, `edit` fills it.
template <class ShapeOf, class Edit>
jobject edited(JNIEnv* java, jint number, ShapeOf shapeOf, Edit edit) {
    // Both functions run before this returns, so lambdas may capture the caller's locals by
    // reference. The manager lives just as long and serves the edit.
    const ComponentManager manager;
    const MBITMAP* const source = pictureOf(java, number);
    if (!manager || !source) return nullptr;
    const Shape shape = shapeOf(*source);
    // Null for a side below 1 or above INT32_MAX, so an edit is given a record with allocated
    // pixels and a positive size.
    const jobject outcome = s_CreateBlankMBitmap(java, shape.colorId, shape.width, shape.height);
    if (!outcome) return nullptr;
    MBITMAP* const record = fromJava<MBITMAP*>(s_GetNativeMBitmap(java, outcome));
    if (edit(manager, source, record) == kOk) return outcome;
    // Java never sees this object, so its record and pixels are freed now and not left to the
    // garbage collector.
    discard(java, outcome);
    return nullptr;
}

jint colorOf(const MBITMAP& bitmap) { return static_cast<jint>(bitmap.colorId); }
Shape sameShape(const MBITMAP& source) { return {colorOf(source), source.width, source.height}; }

jobject JNI_BitmapResample(JNIEnv* java, jobject, jint number, jint width, jint height, jint) {
    return edited(
        java, number,
        [=](const MBITMAP& source) {
            // The size is the one asked for; just the colour comes from the source.
            return Shape{colorOf(source), width, height};
        },
        MdBitmapResample);
}

jobject JNI_BitmapCrop(JNIEnv* java, jobject, jint number, jobject rect) {
    __tag_rect area;
    GetMRect(java, rect, &area);
    return edited(
        java, number,
        [&](const MBITMAP& source) {
            // The right and bottom edges lie outside the crop: left 10 and right 110 give a width
            // of 100. An empty or reversed rectangle has a side below 1 and ends in null.
            return Shape{colorOf(source), int64_t{area.right} - area.left, int64_t{area.bottom} - area.top};
        },
        [&](ZMCMHandle manager, const MBITMAP* source, MBITMAP* outcome) {
            return MdBitmapCrop(manager, source, outcome, &area);
        });
}

jobject JNI_BitmapRotate(JNIEnv* java, jobject, jint number, jint degrees) {
    return edited(
        java, number,
        [=](const MBITMAP& source) {
            // A quarter turn swaps the sides, so 640 by 480 becomes 480 by 640. Any other angle
            // keeps the shape, and whether it is allowed is up to MdBitmapRotate.
            const bool lies = degrees == 90 || degrees == 270;
            return lies ? Shape{colorOf(source), source.height, source.width} : sameShape(source);
        },
        [=](ZMCMHandle manager, const MBITMAP* source, MBITMAP* outcome) {
            return MdBitmapRotate(manager, source, outcome, static_cast<uint32_t>(degrees));
        });
}

jobject JNI_BitmapFlip(JNIEnv* java, jobject, jint number, jint flip) {
    return edited(java, number, sameShape, [=](ZMCMHandle manager, const MBITMAP* source, MBITMAP* outcome) {
        return MdBitmapFlip(manager, source, outcome, static_cast<uint32_t>(flip));
    });
}

jobject JNI_BitmapColorConvert(JNIEnv* java, jobject, jint number, jint colorId) {
    return edited(
        java, number,
        [=](const MBITMAP& source) {
            // Here the size is kept and the colour changes, the reverse of resampling.
            return Shape{colorId, source.width, source.height};
        },
        MdBitmapColorConvert);
}

jobject JNI_BitmapCropRotFlipResample(JNIEnv* java, jobject, jint number, jobject rect, jint width, jint height,
                                      jint degrees, jint flip) {
    __tag_rect area;
    GetMRect(java, rect, &area);
    return edited(
        java, number,
        [=](const MBITMAP& source) {
            // The width and height are those of the finished picture. They aren't swapped for a
            // quarter turn, so the caller must give them as they are after it.
            return Shape{colorOf(source), width, height};
        },
        [&](ZMCMHandle manager, const MBITMAP* source, MBITMAP* outcome) {
            // The outcome is filled from corner to corner; the rectangle from Java picks the part
            // of the source.
            const __tag_rect whole = {0, 0, width, height};
            return MdBitmapCropRotFlipResample(manager, source, outcome, &area, &whole, static_cast<uint32_t>(degrees),
                                               static_cast<uint32_t>(flip));
        });
}

}  // namespace

const JNINativeMethod gBitmapMethods[] = {
    native("native_GetBitmapWidth", "(I)I", JNI_GetBitmapWidth),
    native("native_GetBitmapHeight", "(I)I", JNI_GetBitmapHeight),
    native("native_GetBitmapLineBytes", "(I)[I", JNI_GetBitmapLineBytes),
    native("native_GetBitmapColorSpace", "(I)I", JNI_GetBitmapColorSpace),
    native("native_GetBitmapRowBytes", "(I)[I", JNI_GetBitmapRowBytes),
    native("native_BitmapFree", "(Ljava/lang/Object;)I", JNI_BitmapFree),
    native("native_BitmapSave", "(IIILjava/lang/Object;I)I", JNI_BitmapSave),
    native("native_BitmapMerge", "(IILjava/lang/Object;ILjava/lang/Object;I)I", JNI_BitmapMerge),
    native("native_BitmapFillColor", "(IILjava/lang/Object;II)I", JNI_BitmapFillColor),
    native("native_BitmapResample", "(IIII)Ljava/lang/Object;", JNI_BitmapResample),
    native("native_BitmapCrop", "(ILjava/lang/Object;)Ljava/lang/Object;", JNI_BitmapCrop),
    native("native_BitmapRotate", "(II)Ljava/lang/Object;", JNI_BitmapRotate),
    native("native_BitmapFlip", "(II)Ljava/lang/Object;", JNI_BitmapFlip),
    native("native_BitmapColorConvert", "(II)Ljava/lang/Object;", JNI_BitmapColorConvert),
    native("native_BitmapCropRotFlipResample", "(ILjava/lang/Object;IIII)Ljava/lang/Object;",
           JNI_BitmapCropRotFlipResample),
};
