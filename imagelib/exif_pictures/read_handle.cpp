/*
 * Gives access to the EXIF data, thumbnail, typed streams and extended EXIF data of a photo
 * through one handle. MdExifCreate reads the record; streams and extended data are read when a
 * call first needs them. Setters change the copies in memory and raise flags, and MdExifDestroy
 * writes the flagged parts back to the photo. The stream given at creation must therefore stay
 * open until the handle is destroyed. Bitmap fields are a layer on top: they are decoded from, or
 * encoded to, the bytes of the matching data field.
 */
#include <new>
#include <vector>

#include "imagelib/bitmap/owned.h"
#include "imagelib/bitmap/streams.h"
#include "imagelib/exif/details.h"
#include "imagelib/exif/splice.h"
#include "imagelib/exif/typed_streams.h"
#include "imagelib/pixels/color_id.h"

using namespace exif;

namespace {

// One numbered stream of the photo. The reserved size is the room it keeps in the file, which may
// exceed its data so that later growth fits.
struct TypedStream {
    uint32_t type;
    Buffer data;
    uint32_t reserved;
};

MStreamHandle openBytes(ByteSpan bytes) {
    // Only read from.
    return MStreamOpenFromMemoryBlock(const_cast<uint8_t*>(bytes.data()), static_cast<uint32_t>(bytes.size()));
}

}  // namespace

// Only the record is read at once. Most callers want a single tag of it.
struct MdExifRecord {
    // Keeps both handles without taking ownership: the destructor frees just the extended data.
    MdExifRecord(ZMCMHandle givenManager, MStreamHandle givenStream) : manager(givenManager), stream(givenStream) {}
    ~MdExifRecord() { MeFreeExtExifInfo(extended); }

    const ZMCMHandle manager;
    const MStreamHandle stream;
    Details details;
    // Says that the EXIF record must be written. Streams and extended data have flags of their
    // own, so that a change to one part doesn't rewrite the others.
    bool changed = false;

    std::vector<TypedStream> streams;
    bool hasStreams = false, streamsChanged = false;

    MeExtExifInfo* extended = nullptr;
    // The first flag tells "not looked yet" from "looked and found none". The second remembers
    // whether the photo itself had such data, which decides if an emptied field must still be
    // written.
    bool lookedForExtended = false, hadExtended = false, extendedChanged = false;

    Result readStreams();
    TypedStream* findStream(uint32_t type);
    Result setStream(uint32_t type, ByteSpan data);
    Result readExtended();
    Result setExtended(uint32_t field, const void* data, int32_t size);
    Result extendedData(Buffer& data);

    Result loadBitmap(ByteSpan file, void* buffer) const;
    Result setBitmap(uint32_t field, const MBITMAP& bitmap);
    Result resizeThumbnail(const void* data, int32_t size);

    Result write();
};

Result MdExifRecord::readStreams() {
    if (hasStreams) return kOk;
    SegmentWalker walker(stream);
    // An unsupported stream counts as one without typed streams. The list stays empty and the
    // answer is kOk.
    if (const Result result = walker.begin()) return result == kUnsupported ? kOk : result;
    // What a stream reserves lies in the file as padding. A larger number is damaged, and must not make the photo grow.
    uint32_t room = 0;
    TypedHeader header;
    // Counting runs on a copy of the walker, so the original is still at its beginning when the
    // streams are read below.
    SegmentWalker all = walker;
    for (Segment segment; all.next(segment) && segment.marker != kQuantisation;)
        if (readTypedHeader(all, segment, header)) room += header.size;
    // Collected aside and moved in at the end. After a failure halfway, the list is unchanged and
    // hasStreams still false, so the next call tries again.
    std::vector<TypedStream> found;
    for (uint32_t type = 1; type <= kStreamTypes; ++type) {
        TypedStream entry = {type, {}, 0};
        const Result result = readTypedStream(walker, type, entry.data, entry.reserved);
        if (result != kOk && result != kUnsupported) return result;
        // If the headers add up to 70000 bytes and a stream claims to reserve 4000000, it is held
        // to 70000.
        entry.reserved = std::min(entry.reserved, room);
        if (result == kOk) found.push_back(std::move(entry));
    }
    streams = std::move(found);
    hasStreams = true;
    return kOk;
}

TypedStream* MdExifRecord::findStream(uint32_t type) {
    // The result is dropped, so a stream that couldn't be read looks like one that isn't there.
    // The pointer returned goes into the vector and is valid until an entry is added.
    readStreams();
    for (TypedStream& entry : streams)
        if (entry.type == type) return &entry;
    return nullptr;
}

// Needs a record in details, which MdExifSetFieldData provides through needRecord before it calls
// this.
Result MdExifRecord::setStream(uint32_t type, ByteSpan data) {
    // All of them are written together.
    ZEL_TRY(readStreams());
    Buffer copy;
    // Copied before the list is touched, so running out of memory leaves the old data in place.
    if (!copy.assign(data)) return kNoMemory;
    TypedStream* entry = findStream(type);
    if (!entry) entry = &streams.emplace_back(TypedStream{type, {}, 0});
    entry->data = std::move(copy);
    // The room grows but doesn't shrink: with 50000 reserved, data of 30000 bytes keeps 50000 and
    // data of 80000 raises it to 80000.
    entry->reserved = std::max(entry->reserved, static_cast<uint32_t>(data.size()));
    streamsChanged = true;
    // Streams follow EXIF data, so a photo without any gets some.
    changed |= asRecord(details.record())->isNew();
    return kOk;
}

Result MdExifRecord::readExtended() {
    if (lookedForExtended) return kOk;
    const Result result = MeGetExtExifInfo(stream, &extended);
    // Running out of memory is the one failure passed on, and the search is repeated next time.
    // Other failures mean that the photo has no extended data.
    if (result == kNoMemory) return result;
    lookedForExtended = true;
    hadExtended = result == kOk;
    return kOk;
}

Result MdExifRecord::setExtended(uint32_t field, const void* data, int32_t size) {
    ZEL_TRY(readExtended());
    if (!extended) ZEL_TRY(MeCreateExtExifInfo(&extended));
    ZEL_TRY(MeSetExtExifFieldData(extended, field, data, size));
    // Nothing is appended to a photo to say that there is nothing.
    int32_t left = 0;
    MeGetExtExifFieldData(extended, EXIF_FIELD_EXT_EXIF, nullptr, &left);
    // Worked out anew on each change. Data that is set and then deleted again in a photo that had
    // none leaves nothing to write, while deleting data that was there does.
    extendedChanged = hadExtended || left > 0;
    return kOk;
}

Result MdExifRecord::extendedData(Buffer& data) {
    int32_t size = 0;
    ZEL_TRY(MeGetExtExifFieldData(extended, EXIF_FIELD_EXT_EXIF, nullptr, &size));
    if (!data.resize(static_cast<size_t>(size))) return kNoMemory;
    return MeGetExtExifFieldData(extended, EXIF_FIELD_EXT_EXIF, data.data(), &size);
}

Result MdExifRecord::loadBitmap(ByteSpan file, void* buffer) const {
    const OwnedStream memory(openBytes(file));
    if (!memory) return kNoMemory;
    uint32_t format = 0;
    ZEL_TRY(MdGetImgFileFormat(manager, memory, &format));
    return MdBitmapLoad(manager, memory, format, static_cast<MBITMAP*>(buffer));
}

// Encodes the bitmap as a JPEG in memory and stores the file as the matching data field. For
// thumbnail and stream this goes back through MdExifSetFieldData, so its size limit and flags
// apply to encoded bitmaps too.
Result MdExifRecord::setBitmap(uint32_t field, const MBITMAP& bitmap) {
    const OwnedStream memory(memoryStream());
    if (!memory) return kNoMemory;
    ZEL_TRY(MdBitmapSave(manager, memory, kFormatJpeg, &bitmap));
    Buffer file;
    const uint32_t size = MStreamGetSize(memory);
    if (!file.resize(size)) return kNoMemory;
    if (MStreamSeek(memory, kFromStart, 0) != 0 || MStreamRead(memory, file.data(), size) != size) return kReadFailed;
    const uint32_t bytesField = field == EXIF_FIELD_THUMB_BITMAP          ? EXIF_FIELD_THUMB_DATA
                                : field == EXIF_FIELD_APP2_STREAM1_BITMAP ? EXIF_FIELD_APP2_STREAM1_DATA
                                                                          : EXIF_FIELD_EXT_EXIF;
    // The last one means bytes for the record and a bitmap for callers.
    if (bytesField == EXIF_FIELD_EXT_EXIF) return setExtended(bytesField, file.data(), static_cast<int32_t>(size));
    return MdExifSetFieldData(this, bytesField, file.data(), static_cast<int32_t>(size));
}

// The data is two 32-bit numbers, width and height. The thumbnail is decoded at that size and
// encoded again, which costs quality, so an unchanged size returns early.
Result MdExifRecord::resizeThumbnail(const void* data, int32_t size) {
    const ByteSpan thumbnail = details.thumbnail();
    if (thumbnail.empty() || size != 8) return kBadArgument;
    uint32_t wanted[2];
    std::memcpy(wanted, data, 8);
    const FrameSize& present = details.thumbnailSize();
    if (wanted[0] == present.width && wanted[1] == present.height) return kOk;
    // One comparison covers both ends of 1 to 65535: 0 wraps to 0xFFFFFFFF and is refused, and
    // 65536 gives 0xFFFF and is refused as well.
    if (wanted[0] - 1 >= 0xFFFF || wanted[1] - 1 >= 0xFFFF) return kBadArgument;
    const OwnedStream memory(openBytes(thumbnail));
    MImgFileInfo info;
    if (!memory) return kNoMemory;
    ZEL_TRY(MdGetImgFileInfo(manager, memory, &info));
    OwnedBitmap bitmap;
    bitmap.colorId = info.bitCount == 8 ? withYuvRange(kColorGray8, kYuvBt601Full) : kColorRgb24;
    bitmap.width = static_cast<int32_t>(wanted[0]);
    bitmap.height = static_cast<int32_t>(wanted[1]);
    // Decoding has to be finished before setBitmap replaces the thumbnail that these bytes come
    // from.
    ZEL_TRY(loadBitmap(thumbnail, &bitmap));
    return setBitmap(EXIF_FIELD_THUMB_BITMAP, bitmap);
}

// Record and streams go to the photo in a single call, the record first. If just the streams
// changed, the block holds them alone; if just the record changed, they are left out.
Result MdExifRecord::write() {
    const KeepPosition position(stream);
    Result result = kOk;
    if (changed || streamsChanged) {
        Buffer block;
        if (changed) result = details.make(block);
        for (const TypedStream& entry : streams)
            if (streamsChanged && result == kOk)
                result = appendTypedStream(entry.type, entry.data, entry.reserved, block);
        if (result == kOk && !block.empty())
            result = MeAddExifToJpegFile(stream, block.data(), static_cast<int32_t>(block.size()));
    }
    // Tried even if the first part failed, so one failure doesn't lose the other change. The
    // earlier error is the one returned.
    if (extendedChanged) {
        uint8_t* block = nullptr;
        int32_t size = 0;
        uint32_t added = MeMakeExtExifData(extended, &block, &size);
        if (added == kOk) added = MeAddExtExifToJpegFile(stream, block, size);
        MeFreeExifData(block);
        if (result == kOk) result = added;
    }
    return result;
}

Result MdExifCreate(ZMCMHandle manager, MStreamHandle stream, MdExifHandle* handle, uint32_t) {
    if (!stream || !handle) return kBadArgument;
    *handle = new (std::nothrow) MdExifRecord(manager, stream);
    if (!*handle) return kNoMemory;
    (*handle)->details.readRecord(stream);
    return kOk;
}

Result MdExifGetFieldData(MdExifHandle handle, uint32_t field, void* buffer, int32_t* size) {
    if (!handle || !size) return kBadArgument;
    Details& details = handle->details;
    const bool isBitmap =
        field == EXIF_FIELD_THUMB_BITMAP || field == EXIF_FIELD_APP2_STREAM1_BITMAP || field == EXIF_FIELD_EXT_EXIF;
    if (isBitmap) {
        // A call without a buffer asks for the size. With one, the caller passes an MBITMAP whose
        // colour says which pixels are wanted.
        if (!buffer) {
            *size = sizeof(MBITMAP);
            return kOk;
        }
        if (*size != sizeof(MBITMAP)) return kBadArgument;
        if (field != EXIF_FIELD_EXT_EXIF && static_cast<MBITMAP*>(buffer)->colorId == 0) return kNoSuchField;
    }
    const auto streamOf = [&](uint32_t type) {
        // The first request for a stream makes findStream read them all.
        const TypedStream* const found = handle->findStream(type);
        return found ? getBytes(found->data, buffer, size) : kNoSuchField;
    };
    switch (field) {
        case EXIF_FIELD_THUMB_BITMAP:
            return details.thumbnail().empty() ? kNoSuchField : handle->loadBitmap(details.thumbnail(), buffer);
        case EXIF_FIELD_APP2_STREAM1_BITMAP:
            if (const TypedStream* const found = handle->findStream(1)) return handle->loadBitmap(found->data, buffer);
            return kNoSuchField;
        case EXIF_FIELD_EXT_EXIF: {
            Buffer data;
            ZEL_TRY(handle->readExtended());
            if (!handle->extended) return kNoSuchField;
            const Result result = handle->extendedData(data);
            return result != kOk ? result : handle->loadBitmap(data, buffer);
        }
        case EXIF_FIELD_EXT_EXIF_SIZE:
            ZEL_TRY(handle->readExtended());
            return handle->extended ? MeGetExtExifFieldData(handle->extended, field, buffer, size) : kNoSuchField;
        case EXIF_FIELD_HAS_EXIF:
            // Also 1 for a record that needRecord has made and that isn't in the photo yet.
            return getWords({details.record() ? 1u : 0u}, buffer, size);
        case EXIF_FIELD_THUMB_SIZE:
            return getWords({details.thumbnailSize().width, details.thumbnailSize().height}, buffer, size);
        case EXIF_FIELD_THUMB_DATA:
            return getBytes(details.thumbnail(), buffer, size);
        case EXIF_FIELD_FPXR_STREAM:
            ZEL_TRY(details.readStream());
            return getBytes(details.stream(), buffer, size);
        case EXIF_FIELD_APP2_STREAM1_DATA:
            return streamOf(1);
        case EXIF_FIELD_APP2_STREAM2_DATA:
            return streamOf(2);
        default:
            return details.record() ? MeGetExifFieldData(details.record(), field, buffer, size) : kNotReady;
    }
}

Result MdExifSetFieldData(MdExifHandle handle, uint32_t field, const void* data, int32_t size) {
    if (!handle) return kBadArgument;
    Details& details = handle->details;
    const ByteSpan bytes = spanOf(data, size);
    // Handled before needRecord, because extended data is stored apart from the record, and
    // deleting it shouldn't create one.
    if (field == EXIF_FIELD_EXT_EXIF_SIZE || (field == EXIF_FIELD_EXT_EXIF && bytes.empty()))
        return handle->setExtended(field, data, size);
    if (field == EXIF_FIELD_HAS_EXIF) return kUnsupported;
    if (bytes.empty() && (field == EXIF_FIELD_THUMB_SIZE || field == EXIF_FIELD_APP2_STREAM1_DATA ||
                          field == EXIF_FIELD_APP2_STREAM2_DATA))
        return kUnsupported;

    // A thumbnail or a stream needs a record to travel with.
    ZEL_TRY(details.needRecord());
    Result result = kOk;
    switch (field) {
        case EXIF_FIELD_THUMB_BITMAP:
        case EXIF_FIELD_APP2_STREAM1_BITMAP:
        case EXIF_FIELD_EXT_EXIF:
            if (bytes.empty()) return kUnsupported;
            if (size != sizeof(MBITMAP)) return kBadArgument;
            return handle->setBitmap(field, *static_cast<const MBITMAP*>(data));
        case EXIF_FIELD_THUMB_SIZE:
            return handle->resizeThumbnail(data, size);
        case EXIF_FIELD_APP2_STREAM1_DATA:
            return handle->setStream(1, bytes);
        case EXIF_FIELD_APP2_STREAM2_DATA:
            return handle->setStream(2, bytes);
        case EXIF_FIELD_THUMB_DATA:
            // A negative size with data is accepted and changes nothing.
            if (data && size < 0) return kOk;
            result = size > kLongestThumbnail ? kBadArgument : details.setThumbnail(bytes);
            break;
        case EXIF_FIELD_FPXR_STREAM:
            if (data && size < 0) return kOk;
            result = details.setStream(bytes);
            break;
        default:
            result = MeSetExifFieldData(details.record(), field, data, size);
    }
    // Reached by the cases that break, which change the record itself. Those that return have
    // raised their own flags, or did so in the nested call from setBitmap.
    handle->changed |= result == kOk;
    return result;
}

// The one place where changes reach the photo. The handle is gone afterwards even if writing
// failed, so the result is the last chance to notice.
Result MdExifDestroy(MdExifHandle handle) {
    if (!handle) return kBadArgument;
    const Result result = handle->write();
    delete handle;
    return result;
}

Result MdGetExifFieldData(ZMCMHandle manager, MStreamHandle stream, const uint32_t* fields, void** buffers,
                          int32_t* sizes, int32_t count) {
    if (!fields || !sizes || count <= 0) return kBadArgument;
    MdExifHandle handle = nullptr;
    ZEL_TRY(MdExifCreate(manager, stream, &handle));
    // Results of single fields are dropped, and one missing field doesn't stop the rest. The
    // function's result tells whether the handle could be opened and closed; as nothing was set,
    // closing writes nothing.
    for (int32_t i = 0; i < count; ++i)
        MdExifGetFieldData(handle, fields[i], buffers ? buffers[i] : nullptr, &sizes[i]);
    return MdExifDestroy(handle);
}
