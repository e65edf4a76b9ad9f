#include "imagebridge/borrowed_pixels.h"

#include <algorithm>
#include <mutex>
#include <unordered_map>

#include "imagebridge/java_classes.h"
#include "imagelib/pixels/planes.h"
#include "platform/android/bitmap.h"
#include "platform/platform.h"

namespace {

struct Borrowed {
    jobject androidBitmap = nullptr;
    struct {
        jbyteArray array = nullptr;
        jbyte* copy = nullptr;
        jsize bytes = 0;
    } planes[3];
    void* memory = nullptr;
};

// A list beside the records: their layout is known to others. Few records are in it.
struct List {
    std::mutex lock;
    std::unordered_map<const MBITMAP*, Borrowed> records;

    void add(const MBITMAP* record, const Borrowed& borrowed) {
        const std::lock_guard guard(lock);
        records[record] = borrowed;
    }
    Borrowed find(const MBITMAP* record) {
        const std::lock_guard guard(lock);
        const auto found = records.find(record);
        return found == records.end() ? Borrowed{} : found->second;
    }
    Borrowed take(const MBITMAP* record) {
        const std::lock_guard guard(lock);
        const auto found = records.extract(record);
        return found ? found.mapped() : Borrowed{};
    }
};

// Java's threads may still call while the process ends, so it stays.
List& list() {
    static List& only = *new List;
    return only;
}

void releaseArrays(JNIEnv* java, const Borrowed& borrowed) {
    for (const auto& plane : borrowed.planes)
        if (plane.array) java->DeleteGlobalRef(plane.array);
    MMemFree(nullptr, borrowed.memory);
}

// The arrays that the layout wants, each checked to hold its whole plane.
Result takeArrays(JNIEnv* java, const MBITMAP& record, const PlaneLayout& layout, jobjectArray arrays,
                  Borrowed& borrowed) {
    const int count = std::min(layout.planes, static_cast<int>(java->GetArrayLength(arrays)));
    for (int i = 0; i < count; ++i) {
        const jobject array = java->GetObjectArrayElement(arrays, i);
        if (!array) continue;
        const int64_t bytes = layout.lines(i, record.height) * record.pitch[i];
        const bool holdsPlane = layout.lineBytes(i, record.width) <= record.pitch[i] &&
                                bytes <= java->GetArrayLength(static_cast<jarray>(array));
        if (holdsPlane) {
            borrowed.planes[i].array = static_cast<jbyteArray>(java->NewGlobalRef(array));
            borrowed.planes[i].bytes = static_cast<jsize>(bytes);
        }
        java->DeleteLocalRef(array);
        if (!borrowed.planes[i].array) return kBadArgument;
    }
    return kOk;
}

}  // namespace

Result borrowArrays(JNIEnv* java, MBITMAP* record, jobjectArray arrays) {
    PlaneLayout layout;
    if (record->width < 0 || record->height < 0 || PlaneLayout::of(record->colorId, &layout) != kOk)
        return kBadArgument;
    Borrowed borrowed;
    Result result = takeArrays(java, *record, layout, arrays, borrowed);
    int64_t lines[3] = {}, bytes = 0;
    for (int i = 0; i < layout.planes; ++i) {
        if (borrowed.planes[i].array) lines[i] = layout.lines(i, record->height);
        bytes += borrowed.planes[i].bytes;
    }
    if (result == kOk && bytes <= INT32_MAX) borrowed.memory = MMemAlloc(nullptr, static_cast<size_t>(bytes));
    if (!borrowed.memory) {
        releaseArrays(java, borrowed);
        return result == kOk ? kNoMemory : result;
    }

    const Planes planes = planesIn(static_cast<uint8_t*>(borrowed.memory), layout, record->pitch, lines);
    auto* copy = static_cast<jbyte*>(borrowed.memory);
    for (int i = 0; i < 3; ++i) {
        // Both chroma pointers of a semi-planar picture point into one array.
        const bool isThere = borrowed.planes[layout.isSemiPlanar() ? std::min(i, 1) : i].array;
        record->plane[i] = isThere ? planes.plane[i] : nullptr;
        record->pitch[i] = planes.pitch[i];
        borrowed.planes[i].copy = copy;
        copy += borrowed.planes[i].bytes;
    }
    list().add(record, borrowed);
    return kOk;
}

void updateFromArrays(JNIEnv* java, const MBITMAP* record) {
    for (const auto& plane : list().find(record).planes)
        if (plane.array) java->GetByteArrayRegion(plane.array, 0, plane.bytes, plane.copy);
}

void updateArrays(JNIEnv* java, const MBITMAP* record) {
    for (const auto& plane : list().find(record).planes)
        if (plane.array) java->SetByteArrayRegion(plane.array, 0, plane.bytes, plane.copy);
}

void borrowLockedBitmap(JNIEnv* java, MBITMAP* record, jobject androidBitmap) {
    Borrowed borrowed;
    borrowed.androidBitmap = java->NewGlobalRef(androidBitmap);
    list().add(record, borrowed);
}

void giveBack(JNIEnv* java, MBITMAP* record) {
    const Borrowed borrowed = list().take(record);
    if (!borrowed.androidBitmap && !borrowed.memory) return;
    if (borrowed.androidBitmap) {
        AndroidBitmap_unlockPixels(java, borrowed.androidBitmap);
        java->DeleteGlobalRef(borrowed.androidBitmap);
    }
    releaseArrays(java, borrowed);
    std::fill_n(record->plane, 3, nullptr);
}
