/*
 * Serves single EXIF fields through a handle. Creating the handle reads the whole record from the
 * stream, and later questions are answered from that record until the handle is destroyed. A photo
 * without EXIF still gets a handle, so its absence shows only when a field is asked for.
 * MdGetExifFieldData runs through all these steps in one call.
 */
#include <new>

#include "imagelib/exif/record.h"

using namespace exif;

// Only the record is read at once. Most callers want a single tag of it.
struct MdExifRecord {
    MdExifRecord(ZMCMHandle givenManager, MStreamHandle givenStream) : manager(givenManager), stream(givenStream) {}

    ZMCMHandle manager;
    MStreamHandle stream;
    OwnRecord record;
    // Why there is no record.
    Result failure = kOk;

    // The span points into the record's own TIFF data, so it must not outlive the handle. Without
    // a record it is empty.
    ByteSpan thumbnail() const {
        if (!record) return {};
        const Buffer& tiff = asRecord(record.get())->tiff;
        const Range place = TiffBlock(tiff).thumbnail();
        return ByteSpan(tiff).subspan(place.start, place.size());
    }
};

namespace {

// A null buffer asks for the size. Otherwise the size must match exactly: two words take 8 bytes,
// and 12 are refused.
uint32_t getWords(std::initializer_list<uint32_t> words, void* buffer, int32_t* size) {
    const auto bytes = static_cast<int32_t>(words.size() * 4);
    if (!buffer) {
        *size = bytes;
        return kOk;
    }
    if (*size != bytes) return kBadArgument;
    std::memcpy(buffer, words.begin(), words.size() * 4);
    return kOk;
}

// Unlike getWords, this takes a buffer larger than needed and then reports the length really used.
// An empty thumbnail answers size 0 to a null buffer but is an error when data are wanted.
uint32_t getBytes(ByteSpan bytes, void* buffer, int32_t* size) {
    const auto length = static_cast<int32_t>(bytes.size());
    if (buffer) {
        if (*size < length || length == 0) return kBadArgument;
        std::memcpy(buffer, bytes.data(), bytes.size());
    }
    *size = length;
    return kOk;
}

}  // namespace

uint32_t MdExifCreate(ZMCMHandle manager, MStreamHandle stream, MdExifHandle* handle, uint32_t) {
    if (!stream || !handle) return kBadArgument;
    *handle = new (std::nothrow) MdExifRecord(manager, stream);
    if (!*handle) return kNoMemory;
    (*handle)->failure = MeGetExifInfo(stream, (*handle)->record.out(), 1);
    return kOk;
}

uint32_t MdExifGetFieldData(MdExifHandle handle, uint32_t field, void* buffer, int32_t* size) {
    if (!handle || !size) return kBadArgument;
    switch (field) {
        case EXIF_FIELD_HAS_EXIF:
            return getWords({handle->record ? 1u : 0u}, buffer, size);
        case EXIF_FIELD_THUMB_SIZE: {
            FrameSize frame;
            readFrameSize(handle->thumbnail(), frame);
            return getWords({frame.width, frame.height}, buffer, size);
        }
        case EXIF_FIELD_THUMB_DATA:
            return getBytes(handle->thumbnail(), buffer, size);
        default:
            return handle->record ? MeGetExifFieldData(handle->record.get(), field, buffer, size) : kNotReady;
    }
}

uint32_t MdExifDestroy(MdExifHandle handle) {
    if (!handle) return kBadArgument;
    delete handle;
    return kOk;
}

// The answers for single fields are dropped, and the size of a field that fails stays as the
// caller set it. Without buffers the call only collects sizes.
uint32_t MdGetExifFieldData(ZMCMHandle manager, MStreamHandle stream, const uint32_t* fields, void** buffers,
                            int32_t* sizes, int32_t count) {
    if (!fields || !sizes || count <= 0) return kBadArgument;
    MdExifHandle handle = nullptr;
    if (const uint32_t result = MdExifCreate(manager, stream, &handle)) return result;
    for (int32_t i = 0; i < count; ++i)
        MdExifGetFieldData(handle, fields[i], buffers ? buffers[i] : nullptr, &sizes[i]);
    return MdExifDestroy(handle);
}
