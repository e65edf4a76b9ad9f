/*
 * Fills Java's MBitmap objects with pixels from arrays, Android bitmaps, files, streams or other
 * MBitmaps, and copies them out to Android bitmaps. Each object holds a number that stands for a
 * native record, and attach ties the two together. The shared flag set there decides later whether
 * clearing the record frees its pixels or merely forgets them, so it must match where the pixels
 * came from. An old record is therefore cleared while its old flag still stands, and attached
 * again afterwards.
 */
#include <algorithm>

#include "imagebridge/bitmap_object.h"
#include "imagebridge/borrowed_pixels.h"
#include "imagebridge/data_source.h"
#include "imagebridge/java_classes.h"
#include "imagebridge/natives.h"
#include "imagelib/pixels/color_id.h"
#include "imagelib/pixels/planes.h"
#include "platform/android/bitmap.h"
#include "platform/java_handle.h"
#include "platform/platform.h"

namespace {

// The pixels that both sides know.
struct AndroidPixels {
    // The colour is looked up when pixels go to Android, the format when they come from there.
    // Both must be unique in the table, as the search takes the first match.
    uint32_t colorId;
    int32_t format;
    int32_t bytes;
    // Names a field of androidConfig rather than holding its ID, so the table can be constexpr
    // although the IDs are known only at run time.
    jfieldID decltype(JavaClasses::androidConfig)::*config;
};
constexpr AndroidPixels kAndroidPixels[] = {
    {kColorRgba32, ANDROID_BITMAP_FORMAT_RGBA_8888, 4, &decltype(JavaClasses::androidConfig)::argb8888},
    {kColorRgb565, ANDROID_BITMAP_FORMAT_RGB_565, 2, &decltype(JavaClasses::androidConfig)::rgb565},
    {kColorGray8, ANDROID_BITMAP_FORMAT_A_8, 1, &decltype(JavaClasses::androidConfig)::alpha8},
};

// Searches by whichever column the member pointer names and returns null when no row fits.
template <class Key>
const AndroidPixels* androidPixels(Key AndroidPixels::*member, Key wanted) {
    const auto* const found = std::find_if(std::begin(kAndroidPixels), std::end(kAndroidPixels),
                                           [&](const AndroidPixels& pixels) { return pixels.*member == wanted; });
    return found == std::end(kAndroidPixels) ? nullptr : found;
}

// A record that isn't an object's yet.
class NewRecord {
public:
    NewRecord() : m_record(newRecord()) {}
    // Frees the struct alone, not its planes. This suits takeAndroidPixels, which fails only while
    // the record has no pixels of its own.
    ~NewRecord() { MMemFree(nullptr, m_record); }
    NewRecord(const NewRecord&) = delete;
    NewRecord& operator=(const NewRecord&) = delete;

    explicit operator bool() const { return m_record; }
    MBITMAP* operator->() const { return m_record; }
    MBITMAP* get() const { return m_record; }
    // Hands ownership to the Java object. Without the null afterwards the destructor would free a
    // record that Java still refers to.
    void attachTo(JNIEnv* java, jobject bitmap, bool borrowed) {
        attach(java, bitmap, m_record, borrowed);
        m_record = nullptr;
    }

private:
    MBITMAP* m_record;
};

jint JNI_BitmapInit(JNIEnv* java, jobject, jobject bitmap, jint colorId, jint width, jint height, jintArray pitches,
                    jobjectArray planes) {
    if (g_classes.bitmap.check(java, bitmap) != kOk || !pitches || !planes) return kBadArgument;
    // Pitches past the third are ignored. With fewer, the rest stay 0 from the initialisation of
    // the record below.
    const jsize pitchCount = std::min(java->GetArrayLength(pitches), 3);
    if (pitchCount < 1 || java->GetArrayLength(planes) < 1) return kBadArgument;
    NewRecord record;
    if (!record) return kNoMemory;
    *record.get() = {static_cast<uint32_t>(colorId), width, height, {}, {}};
    java->GetIntArrayRegion(pitches, 0, pitchCount, record->pitch);
    if (const Result result = borrowArrays(java, record.get(), planes)) return static_cast<jint>(result);
    // Marked as borrowed, so that clearRecord zeroes the record and doesn't free planes that
    // belong to Java's arrays.
    record.attachTo(java, bitmap, true);
    return kOk;
}

// The record shows the locked pixels, or has a copy.
Result takeAndroidPixels(JNIEnv* java, jobject androidBitmap, const AndroidBitmapInfo& info, void* pixels, bool share,
                         MBITMAP* record) {
    // Formats outside the table are refused before the record is touched.
    const AndroidPixels* const known = androidPixels(&AndroidPixels::format, static_cast<int32_t>(info.format));
    if (!known) return kUnsupported;
    *record = {known->colorId,
               static_cast<int32_t>(info.width),
               static_cast<int32_t>(info.height),
               {static_cast<int32_t>(info.stride)},
               {}};
    if (share) {
        record->plane[0] = static_cast<uint8_t*>(pixels);
        // Ties the record to the Android bitmap whose pixels it shows; clearRecord later calls
        // giveBack before it forgets them.
        borrowLockedBitmap(java, record, androidBitmap);
        return kOk;
    }
    // Copies rows with their padding, because the stride was taken over as the pitch. A stride of
    // 416 and 50 rows make 20800 bytes, even if a row has just 100 pixels of 4 bytes. The cast
    // makes the product a size_t.
    const size_t bytes = size_t{info.stride} * info.height;
    record->plane[0] = static_cast<uint8_t*>(MMemAlloc(nullptr, bytes));
    if (!record->plane[0]) return kNoMemory;
    MMemCpy(record->plane[0], pixels, bytes);
    return kOk;
}

jint JNI_BitmapInitEx(JNIEnv* java, jobject, jobject bitmap, jobject androidBitmap, jboolean share) {
    if (g_classes.bitmap.check(java, bitmap) != kOk) return kBadArgument;
    if (const Result result = g_classes.androidBitmap.check(java, androidBitmap)) return static_cast<jint>(result);
    NewRecord record;
    if (!record) return kNoMemory;
    AndroidBitmapInfo info = {};
    void* pixels = nullptr;
    // When the lock fails there is nothing to unlock, so this return skips the unlock below.
    if (AndroidBitmap_getInfo(java, androidBitmap, &info) != 0 ||
        AndroidBitmap_lockPixels(java, androidBitmap, &pixels) != 0)
        return kBadArgument;
    const Result result =
        pixels ? takeAndroidPixels(java, androidBitmap, info, pixels, share, record.get()) : kBadArgument;
    // Shared pixels stay locked, for they must stay in place.
    if (result != kOk || !share) AndroidBitmap_unlockPixels(java, androidBitmap);
    // A copy is attached as the record's own, shared pixels as borrowed. On failure the Java
    // object keeps what it had and NewRecord frees the struct.
    if (result == kOk) record.attachTo(java, bitmap, share);
    return static_cast<jint>(result);
}

using LoadStream = uint32_t (*)(ZMCMHandle, MStreamHandle, uint32_t, MBITMAP*);
using LoadPath = uint32_t (*)(ZMCMHandle, const char*, uint32_t, MBITMAP*);

// Loads a picture into the object's existing record, or into a new one if it has none. Whether the
// source is a path or a stream decides which of the two loaders runs. Arguments are checked before
// the old picture is dropped, but a failed load leaves the object empty, with the number 0.
jint load(JNIEnv* java, jobject bitmap, jint sourceType, const MBITMAP& wanted, jobject source, LoadStream loadStream,
          LoadPath loadPath) {
    const auto& type = g_classes.bitmap;
    if (type.check(java, bitmap) != kOk || !source) return kBadArgument;
    const DataSource from(java, kindOfSourceType(sourceType), source);
    if (from.result() != kOk) return static_cast<jint>(from.result());
    const ComponentManager manager;
    if (!manager || (sourceType != kSourcePath && sourceType != kSourceStream)) return kBadArgument;

    // The old picture goes first: there may not be memory for two.
    const jint number = java->GetIntField(bitmap, type.mNativeBitmap);
    MBITMAP* record = fromJava<MBITMAP*>(number);
    // Tells whether the struct may be freed on failure: yes if it is made here, or if the object's
    // mNeedFree is set.
    const bool ours = !record || java->GetBooleanField(bitmap, type.mNeedFree);
    if (record)
        clearRecord(java, bitmap, record);
    else
        record = newRecord();
    if (!record) return kNoMemory;
    *record = wanted;
    const uint32_t result = sourceType == kSourcePath ? loadPath(manager, from.as<const char*>(), 0, record)
                                                      : loadStream(manager, from.as<MStreamHandle>(), 0, record);
    if (result == kOk) {
        attach(java, bitmap, record, false);
        return kOk;
    }
    // Releases pixels the loader may have left. A struct that isn't ours stays allocated for its
    // owner, and only the object's number is cleared.
    MdBitmapFree(record);
    if (ours) {
        takeFromJava(number);
        MMemFree(nullptr, record);
    }
    java->SetIntField(bitmap, type.mNativeBitmap, 0);
    return static_cast<jint>(result);
}

MBITMAP wantedBitmap(jint width, jint height, jint colorId) {
    return {static_cast<uint32_t>(colorId), width, height, {}, {}};
}

// Differs from the fast variant only in the pair of loaders it hands to load.
jint JNI_BitmapLoad(JNIEnv* java, jobject, jobject bitmap, jint sourceType, jint width, jint height, jint colorId,
                    jobject source) {
    return load(java, bitmap, sourceType, wantedBitmap(width, height, colorId), source, MdBitmapLoad, MdBitmapLoad2);
}

jint JNI_BitmapLoadFast(JNIEnv* java, jobject, jobject bitmap, jint sourceType, jint width, jint height, jint colorId,
                        jobject source) {
    return load(java, bitmap, sourceType, wantedBitmap(width, height, colorId), source, MdBitmapLoadFast,
                MdBitmapLoadFast2);
}

bool copyToAndroid(JNIEnv* java, const MBITMAP& record, int32_t pixelBytes, jobject androidBitmap) {
    AndroidBitmapInfo info = {};
    void* pixels = nullptr;
    if (AndroidBitmap_getInfo(java, androidBitmap, &info) != 0 ||
        AndroidBitmap_lockPixels(java, androidBitmap, &pixels) != 0)
        return false;
    // The two sides may have different row lengths, so rows go one by one and only their pixels
    // are copied: 100 pixels of 2 bytes are 200 bytes, whatever the pitch or stride. Without
    // pixels the loop is skipped, but the lock is still undone.
    for (int32_t y = 0; y < record.height && pixels; ++y)
        MMemCpy(static_cast<uint8_t*>(pixels) + size_t{info.stride} * y,
                record.plane[0] + ptrdiff_t{record.pitch[0]} * y, size_t(record.width) * pixelBytes);
    AndroidBitmap_unlockPixels(java, androidBitmap);
    return pixels;
}

// A copy, also when Java asks for a bitmap over the record's own pixels: that one would die with the record.
jobject JNI_GetBitmapFromMBitmap(JNIEnv* java, jobject, jobject bitmap, jboolean) {
    const MBITMAP* const record = pictureOf(java, s_GetNativeMBitmap(java, bitmap));
    const auto& configs = g_classes.androidConfig;
    const auto& bitmaps = g_classes.androidBitmap;
    if (!record || !record->plane[0] || !configs.exists() || !bitmaps.exists()) return nullptr;
    // Only the colours in the table can be shown; others give null, without conversion.
    const AndroidPixels* const known = androidPixels(&AndroidPixels::colorId, record->colorId);
    if (!known) return nullptr;
    const jobject config = java->GetStaticObjectField(configs.get(), configs.*known->config);
    const jobject androidBitmap =
        java->CallStaticObjectMethod(bitmaps.get(), bitmaps.createBitmap, record->width, record->height, config);
    if (threw(java) || !androidBitmap) return nullptr;
    if (copyToAndroid(java, *record, known->bytes, androidBitmap)) return androidBitmap;
    // After a failed copy nobody gets this bitmap, so its pixels are released at once.
    java->CallVoidMethod(androidBitmap, bitmaps.recycle);
    threw(java);
    return nullptr;
}

// Copies the source's picture into the destination, or with onlyEmpty just gives the destination
// an empty record.
jint JNI_GetMBitmapFromMBitmap(JNIEnv* java, jobject, jobject destination, jobject source, jboolean onlyEmpty) {
    const auto& type = g_classes.bitmap;
    if (!type.exists()) return kOk;
    const MBITMAP* const from = pictureOf(java, s_GetNativeMBitmap(java, source));
    if (!from || type.check(java, destination) != kOk) return kBadArgument;
    MBITMAP* to = fromJava<MBITMAP*>(java->GetIntField(destination, type.mNativeBitmap));
    // Must come before the clearing below, which would otherwise wipe the source as well.
    if (to == from) return kOk;
    PlaneLayout layout;
    // Checked before the destination is cleared, so a source with an unknown colour or a missing
    // plane leaves the old picture alone. Each plane of the layout must be there, since copyPixels
    // reads them all.
    if (!onlyEmpty) {
        if (const Result result = PlaneLayout::of(from->colorId, &layout)) return static_cast<jint>(result);
        if (!std::all_of(from->plane, from->plane + layout.planes, [](const void* plane) { return plane; }))
            return kBadArgument;
    }
    if (to)
        clearRecord(java, destination, to);
    else
        to = newRecord();
    if (!to) return kNoMemory;
    // Attached before the allocation. If that fails, the destination keeps the record but has no
    // pixels, unlike load, which drops it.
    attach(java, destination, to, false);
    if (onlyEmpty) return kOk;

    *to = {from->colorId, from->width, from->height, {}, {}};
    if (const Result result = MdBitmapAlloc(to)) {
        MdBitmapFree(to);
        return static_cast<jint>(result);
    }
    // Each side brings its own planes and pitches, so the source's padding need not match the new
    // allocation.
    copyPixels(layout, planesOf(*to), planesOf(*from), from->width, from->height);
    return kOk;
}

}  // namespace

// Each signature must agree with its function's parameters after the first two; JNI calls by it
// unchecked.
const JNINativeMethod gBitmapFactoryMethods[] = {
    native("native_BitmapInit", "(Ljava/lang/Object;III[I[[B)I", JNI_BitmapInit),
    native("native_BitmapInitEx", "(Ljava/lang/Object;Landroid/graphics/Bitmap;Z)I", JNI_BitmapInitEx),
    native("native_BitmapAlloc", "(Ljava/lang/Object;III)I", JNI_BitmapAlloc),
    native("native_BitmapLoad", "(Ljava/lang/Object;IIIILjava/lang/Object;)I", JNI_BitmapLoad),
    native("native_BitmapLoadFast", "(Ljava/lang/Object;IIIILjava/lang/Object;)I", JNI_BitmapLoadFast),
    native("native_GetBitmapFromMBitmap", "(Ljava/lang/Object;Z)Ljava/lang/Object;", JNI_GetBitmapFromMBitmap),
    native("native_GetMBitmapFromMBitmap", "(Ljava/lang/Object;Ljava/lang/Object;Z)I", JNI_GetMBitmapFromMBitmap),
};
