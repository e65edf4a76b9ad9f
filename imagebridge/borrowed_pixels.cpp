/*
 * Lends Java's pixels to MBITMAP records and keeps, in one locked list beside them, what each
 * record has borrowed. borrowArrays checks the arrays, holds global references to them and points
 * the record at zeroed memory of its own; updateFromArrays then copies Java's samples in, and
 * updateArrays copies them out. borrowLockedBitmap only notes a bitmap for later unlocking.
 * giveBack ends either kind without copying anything back, so changes need updateArrays first. The
 * list knows a record by its address, so it has to stay where it is until then.
 */
#include "imagebridge/borrowed_pixels.h"

#include <algorithm>
#include <mutex>
#include <unordered_map>

#include "imagebridge/java_classes.h"
#include "imagelib/pixels/planes.h"
#include "platform/android/bitmap.h"
#include "platform/platform.h"

namespace {

struct BorrowedPlane {
    jbyteArray array = nullptr;
    jbyte* copy = nullptr;
    jsize bytes = 0;
    int step = 1;  // 2 for a U or V array of its own: its samples lie among bytes of the other

    void read(JNIEnv* java) const {
        if (!array) return;
        if (step == 1) return java->GetByteArrayRegion(array, 0, bytes, copy);
        withElements(java, [this](const jbyte* elements) {
            for (jsize i = 0; i < bytes; i += step) copy[i] = elements[i];
        });
    }
    void write(JNIEnv* java) const {
        if (!array) return;
        if (step == 1) return java->SetByteArrayRegion(array, 0, bytes, copy);
        // Only the even offsets are written, so the bytes between them keep their values in Java's
        // array. A region call would overwrite them with what the copy holds for the other chroma.
        withElements(java, [this](jbyte* elements) {
            for (jsize i = 0; i < bytes; i += step) elements[i] = copy[i];
        });
    }

private:
    template <class Use>
    void withElements(JNIEnv* java, const Use& use) const {
        // JNI allows no other call of Java and no blocking until the release, so use may do no
        // more than move bytes. When Java gives no elements, nothing is copied.
        void* const elements = java->GetPrimitiveArrayCritical(array, nullptr);
        if (!elements) return;
        use(static_cast<jbyte*>(elements));
        java->ReleasePrimitiveArrayCritical(array, elements, 0);
    }
};

struct Borrowed {
    jobject androidBitmap = nullptr;
    BorrowedPlane planes[3];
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
    // Returns a copy, so the lock isn't held while arrays are copied. An unknown record yields an
    // entry without arrays, on which read and write do nothing.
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

// Semi-planar pictures come with one array of pairs, or with one that begins at the first U and one at the first V.
bool hasChromaApart(JNIEnv* java, const PlaneLayout& layout, jobjectArray arrays) {
    if (!layout.isSemiPlanar() || java->GetArrayLength(arrays) < 3) return false;
    const jobject second = java->GetObjectArrayElement(arrays, 1), third = java->GetObjectArrayElement(arrays, 2);
    java->DeleteLocalRef(second);
    java->DeleteLocalRef(third);
    return second && third;
}

// The arrays that the layout wants, each checked to hold its whole plane.
Result takeArrays(JNIEnv* java, const MBITMAP& record, const PlaneLayout& layout, jobjectArray arrays,
                  Borrowed& borrowed) {
    const bool isApart = hasChromaApart(java, layout, arrays);
    // The step of 2 has to meet the same chroma on each line. With a pitch of 5 the second line
    // would begin at offset 5, which the walk over 0, 2, 4 and 6 passes by.
    if (isApart && (record.pitch[1] % 2 || (record.pitch[2] && record.pitch[2] != record.pitch[1])))
        return kBadArgument;
    const int count = std::min(isApart ? 3 : layout.planes, static_cast<int>(java->GetArrayLength(arrays)));
    for (int i = 0; i < count; ++i) {
        const jobject array = java->GetObjectArrayElement(arrays, i);
        if (!array) continue;
        const int plane = std::min(i, layout.planes - 1);
        const int64_t pitch = record.pitch[plane], lineBytes = layout.lineBytes(plane, record.width);
        int64_t bytes = layout.lines(plane, record.height) * pitch;
        // Each of the two arrays covers the same pairs but needs to reach only its own last
        // sample. For 2 lines of 4 bytes at pitch 4 that makes 8 - 4 + 4 - 1 = 7 bytes, with
        // samples at 0, 2, 4 and 6. With no lines the sum would be -1, hence the limit at 0.
        if (isApart && i > 0) {
            borrowed.planes[i].step = 2;
            // Behind the last sample of one stands nothing of the other.
            bytes = std::max<int64_t>(bytes - pitch + lineBytes - 1, 0);
        }
        const bool holdsPlane = lineBytes <= pitch && bytes <= java->GetArrayLength(static_cast<jarray>(array));
        if (holdsPlane) {
            borrowed.planes[i].array = static_cast<jbyteArray>(java->NewGlobalRef(array));
            borrowed.planes[i].bytes = static_cast<jsize>(bytes);
        }
        java->DeleteLocalRef(array);
        // References taken in earlier rounds stay in borrowed, and borrowArrays releases them when
        // it sees the failure.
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
    for (int i = 0; i < layout.planes && result == kOk; ++i) {
        // A plane without an array keeps 0 lines and so takes no memory, whatever its pitch says.
        if (borrowed.planes[i].array) lines[i] = layout.lines(i, record->height);
        bytes += lines[i] * record->pitch[i];
    }
    if (result == kOk && bytes <= INT32_MAX) borrowed.memory = MMemAllocZero(nullptr, static_cast<size_t>(bytes));
    if (!borrowed.memory) {
        releaseArrays(java, borrowed);
        return result == kOk ? kNoMemory : result;
    }

    const Planes planes = planesIn(static_cast<uint8_t*>(borrowed.memory), layout, record->pitch, lines);
    for (int i = 0; i < 3; ++i) {
        BorrowedPlane& plane = borrowed.planes[i];
        // Both chroma pointers of a semi-planar picture point into one array of pairs.
        const bool isPairs = layout.isSemiPlanar() && plane.step == 1;
        // With pairs, the third pointer depends on the second array: the record shows both chromas
        // although planes[2] has no array and is skipped when copying.
        const bool isThere = borrowed.planes[isPairs ? std::min(i, 1) : i].array;
        record->plane[i] = isThere ? planes.plane[i] : nullptr;
        record->pitch[i] = planes.pitch[i];
        // The copy begins at whichever chroma comes first in memory, as the array of pairs does,
        // so both orders of U and V work.
        uint8_t* const first = isPairs && i == 1 ? std::min(planes.plane[1], planes.plane[2]) : planes.plane[i];
        plane.copy = reinterpret_cast<jbyte*>(first);
    }
    list().add(record, borrowed);
    return kOk;
}

void updateFromArrays(JNIEnv* java, const MBITMAP* record) {
    for (const BorrowedPlane& plane : list().find(record).planes) plane.read(java);
}

void updateArrays(JNIEnv* java, const MBITMAP* record) {
    for (const BorrowedPlane& plane : list().find(record).planes) plane.write(java);
}

void borrowLockedBitmap(JNIEnv* java, MBITMAP* record, jobject androidBitmap) {
    Borrowed borrowed;
    borrowed.androidBitmap = java->NewGlobalRef(androidBitmap);
    list().add(record, borrowed);
}

void giveBack(JNIEnv* java, MBITMAP* record) {
    const Borrowed borrowed = list().take(record);
    // Unknown records, and those given back already, end here with their plane pointers untouched.
    if (!borrowed.androidBitmap && !borrowed.memory) return;
    if (borrowed.androidBitmap) {
        AndroidBitmap_unlockPixels(java, borrowed.androidBitmap);
        java->DeleteGlobalRef(borrowed.androidBitmap);
    }
    releaseArrays(java, borrowed);
    std::fill_n(record->plane, 3, nullptr);
}
