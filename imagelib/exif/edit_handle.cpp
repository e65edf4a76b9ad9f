/*
 * Gives callers a handle on one photo's EXIF data: fill it from a stream or blank, read and set
 * fields, lock a finished block, and write that with one of the add functions. Fields are passed
 * by number to the thumbnail, the stream, the trailer's record or the EXIF record. Setting changes
 * only the handle; a file changes when a block is added to it. Locked blocks belong to the handle
 * and stay readable until they are unlocked or the handle is destroyed.
 */
#include <vector>

#include "imagelib/components/block.h"
#include "imagelib/exif/details.h"

using namespace exif;

namespace {

struct ExtExif {
    ~ExtExif() { MeFreeExtExifInfo(record); }

    MeExtExifInfo* record = nullptr;
};

}  // namespace

struct MExifRecord {
    explicit MExifRecord(MMemContext givenContext) : context(givenContext) {}

    // Kept because MExif_Destroy must give the memory back to the context it came from.
    const MMemContext context;
    Details details;
    ExtExif extended;
    // Callers may still read an older block when they ask for a new one.
    std::vector<Buffer> lent, lentExtended;

    // Starts the details anew in place. The lent blocks are left alone, so a block locked earlier
    // survives a new init and MExif_UnInit.
    void clear() {
        std::destroy_at(&details);
        std::construct_at(&details);
        MeFreeExtExifInfo(std::exchange(extended.record, nullptr));
    }
};

namespace {

// A null block asks for the size alone, yet what was made is kept all the same. The pointer is
// taken before the move, which relies on a moved Buffer keeping its memory at the same address.
Result lend(Buffer&& made, std::vector<Buffer>& lent, uint8_t** block, int32_t* size) {
    if (block) *block = made.data();
    *size = static_cast<int32_t>(made.size());
    if (!made.empty()) lent.push_back(std::move(made));
    return kOk;
}

// The newest block goes first; without one nothing happens.
void takeBack(std::vector<Buffer>& lent) {
    if (!lent.empty()) lent.pop_back();
}

}  // namespace

Result MExif_Create(MMemContext context, MExifHandle* handle) {
    if (!handle) return kBadArgument;
    *handle = makeIn<MExifRecord>(context, context);
    return *handle ? kOk : kNoMemory;
}

Result MExif_InitFromStream(MExifHandle handle, MStreamHandle stream) {
    if (!handle || !stream) return kBadArgument;
    // This drops the trailer's record too, so MExif_InitExtExifFromStream has to come after this
    // call, not before it.
    handle->clear();
    handle->details.readRecord(stream);
    // Nobody promises that the file lives as long as this handle.
    handle->details.readStream();
    // Unreadable EXIF data are not reported here. The failure is remembered and comes back from
    // needRecord() when a field is to be set.
    return kOk;
}

Result MExif_InitExtExifFromStream(MExifHandle handle, MStreamHandle stream) {
    if (!handle || !stream) return kBadArgument;
    // Of the photo before, which has nothing to do with this one.
    MeFreeExtExifInfo(std::exchange(handle->extended.record, nullptr));
    MeExtExifInfo* fresh = nullptr;
    ZEL_TRY(MeGetExtExifInfo(stream, &fresh));
    handle->extended.record = fresh;
    return kOk;
}

Result MExif_InitBlank(MExifHandle handle) { return handle ? handle->details.makeRecord() : kBadArgument; }

Result MExif_GetFieldData(MExifHandle handle, uint32_t field, void* buffer, int32_t* size) {
    if (!handle || !size) return kBadArgument;
    Details& details = handle->details;
    switch (field) {
        case EXIF_FIELD_HAS_EXIF:
            return getWords({details.record() ? 1u : 0u}, buffer, size);
        case EXIF_FIELD_THUMB_SIZE:
            return getWords({details.thumbnailSize().width, details.thumbnailSize().height}, buffer, size);
        case EXIF_FIELD_THUMB_DATA:
            return getBytes(details.thumbnail(), buffer, size);
        case EXIF_FIELD_APP2_STREAM1_DATA:
        case EXIF_FIELD_FPXR_STREAM:
            return getBytes(details.stream(), buffer, size);
        case EXIF_FIELD_EXT_EXIF:
        case EXIF_FIELD_EXT_EXIF_SIZE:
            return MeGetExtExifFieldData(handle->extended.record, field, buffer, size);
        default:
            return details.record() ? MeGetExifFieldData(details.record(), field, buffer, size) : kNotReady;
    }
}

Result MExif_SetFieldData(MExifHandle handle, uint32_t field, const void* data, int32_t size) {
    if (!handle) return kBadArgument;
    Details& details = handle->details;
    // Runs before the field is looked at, so even a call that ends in kUnsupported leaves a record
    // in the handle.
    ZEL_TRY(details.needRecord());
    if (!handle->extended.record) ZEL_TRY(MeCreateExtExifInfo(&handle->extended.record));
    // Data with a negative size leave the thumbnail or the stream as it is and count as success.
    // Null data do go on to the setters.
    const bool nothingToDo = data && size < 0;
    switch (field) {
        case EXIF_FIELD_HAS_EXIF:
        case EXIF_FIELD_THUMB_SIZE:
        // Can be read under this number, but is set through EXIF_FIELD_FPXR_STREAM, which fills
        // the same stream.
        case EXIF_FIELD_APP2_STREAM1_DATA:
            return kUnsupported;
        case EXIF_FIELD_THUMB_DATA:
            if (data && size > kLongestThumbnail) return kBadArgument;
            return nothingToDo ? kOk : details.setThumbnail(spanOf(data, size));
        case EXIF_FIELD_FPXR_STREAM:
            return nothingToDo ? kOk : details.setStream(spanOf(data, size));
        case EXIF_FIELD_EXT_EXIF:
        case EXIF_FIELD_EXT_EXIF_SIZE:
            return MeSetExtExifFieldData(handle->extended.record, field, data, size);
        default:
            return MeSetExifFieldData(details.record(), field, data, size);
    }
}

Result MExif_LockExifData(MExifHandle handle, uint8_t** block, int32_t* size) {
    if (!handle || !size) return kBadArgument;
    // Filled here first, so a failure lends nothing and leaves block and size untouched. Without a
    // record the lock succeeds with size 0.
    Buffer made;
    ZEL_TRY(handle->details.make(made));
    return lend(std::move(made), handle->lent, block, size);
}

Result MExif_UnLockExifData(MExifHandle handle) {
    if (handle) takeBack(handle->lent);
    return kOk;
}

Result MExif_LockExtExifData(MExifHandle handle, uint8_t** block, int32_t* size) {
    if (!handle || !size) return kBadArgument;
    uint8_t* data = nullptr;
    int32_t bytes = 0;
    // Without a record data and bytes keep their zeros, and the lock succeeds with size 0.
    if (handle->extended.record) ZEL_TRY(MeMakeExtExifData(handle->extended.record, &data, &bytes));
    return lend(Buffer(data, static_cast<size_t>(bytes)), handle->lentExtended, block, size);
}

Result MExif_UnLockExtExifData(MExifHandle handle) {
    if (handle) takeBack(handle->lentExtended);
    return kOk;
}

Result MExif_AddExifToJpegFile(MStreamHandle stream, const uint8_t* block, int32_t size) {
    return MeAddExifToJpegFile(stream, block, size);
}

Result MExif_AddExifToReservedSpaceInJpegFile(MStreamHandle stream, const uint8_t* block, int32_t size) {
    return MeAddExifToReservedSpaceInJpegFile(stream, block, size);
}

Result MExif_AddExtExifToJpegFile(MStreamHandle stream, const uint8_t* block, int32_t size) {
    return MeAddExtExifToJpegFile(stream, block, size);
}

Result MExif_UnInit(MExifHandle handle) {
    if (!handle) return kBadArgument;
    handle->clear();
    return kOk;
}

Result MExif_Destroy(MExifHandle handle) {
    if (handle) destroyIn(handle->context, handle);
    return kOk;
}
