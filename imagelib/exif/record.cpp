/*
 * Creates, frees, reads and changes EXIF records in memory. A field number is looked up in the tag
 * table, and the tag's form then decides whether the value sits in a fixed array or in a buffer of
 * its own and how its size is checked. Each value also carries two marks: present decides whether
 * callers can read it, and changed notes that it was set here. A null buffer in the reading calls
 * asks for the size alone.
 */
#include "imagelib/exif/record.h"

#include <new>

using namespace exif;

// Ends at the first zero, or with the data if there is none, so a text without a terminator is
// never read past its end.
uint32_t Value::textLength() const {
    return data.empty() ? 0 : static_cast<uint32_t>(strnlen(reinterpret_cast<const char*>(data.data()), data.size()));
}

namespace {

// The other kind of record has no tags. asRecord gives null for it, so the field functions refuse
// it.
struct SmallRecord : MeExifInfo {
    uint32_t words[6];
};

bool isText(Form form) { return form == Form::Text || form == Form::PrefixedText; }

// What is called present when nobody says so.
bool holdsSomething(const Tag& tag, const Value& value) {
    if (isText(tag.form)) return value.textLength() > 0;
    // A value of fixed size has no empty state, so it counts as something even when all its bytes
    // are zero.
    return fixedSize(tag.form) > 0 || !value.data.empty();
}

// The size must match exactly, because the forms of fixed size have only one right answer.
Result getFixed(const void* from, uint32_t bytes, void* buffer, int32_t* size) {
    if (!buffer) {
        *size = static_cast<int32_t>(bytes);
        return kOk;
    }
    if (*size < 0 || static_cast<uint32_t>(*size) != bytes) return kBadArgument;
    std::memcpy(buffer, from, bytes);
    return kOk;
}

// The size told includes the terminator: "Maker" needs 6 bytes, and a buffer of 5 is refused. An
// empty text answers size 0 and leaves the buffer untouched.
Result getText(const Value& value, void* buffer, int32_t* size) {
    const uint32_t length = value.textLength();
    if (length == 0) {
        *size = 0;
    } else if (!buffer) {
        *size = static_cast<int32_t>(length + 1);
    } else {
        if (*size < 0 || static_cast<uint32_t>(*size) <= length) return kBadArgument;
        std::memcpy(buffer, value.data.data(), length);
        static_cast<char*>(buffer)[length] = 0;
    }
    return kOk;
}

Result getShorts(const Value& value, void* buffer, int32_t* size) {
    const size_t bytes = value.data.size();
    // At most two numbers can be handed out. Three of them, 6 bytes, are refused even when only
    // the size is asked.
    if (bytes > 4) return kBadArgument;
    if (!buffer || bytes == 0) {
        *size = static_cast<int32_t>(bytes);
        return kOk;
    }
    if (*size < static_cast<int32_t>(bytes)) return kBadArgument;
    std::memcpy(buffer, value.data.data(), bytes);
    return kOk;
}

// Builds the new value aside, so that running out of memory while copying leaves the old one in
// place. For a text, no bytes means deleting it; the other forms insist on a pointer.
Result setData(const Tag& tag, Value& value, const void* data, int32_t size) {
    const ByteSpan bytes = spanOf(data, size);
    Buffer fresh;
    if (isText(tag.form)) {
        // The extra zero makes sure that there is an end to find. "Maker" with two zeros of its
        // own grows to 8 bytes here and is cut back to 6 below.
        if (!bytes.empty() && (!fresh.append(bytes) || !fresh.append(1, 0))) return kNoMemory;
        value.data = std::move(fresh);
        // One terminator is enough, wherever the caller has put it.
        if (!value.data.empty() && !value.data.resize(value.textLength() + 1)) return kNoMemory;
    } else {
        if (!data || size < 0) return kBadArgument;
        // Numbers have two bytes each, so an odd last byte is dropped: of 5 bytes, 4 are kept.
        if (!fresh.append(tag.form == Form::Shorts ? bytes.first(bytes.size() & ~size_t{1}) : bytes)) return kNoMemory;
        value.data = std::move(fresh);
    }
    value.present = holdsSomething(tag, value);
    value.changed = true;
    return kOk;
}

// Fills in a version only where none is present, so one from the file or the caller stays.
void setQuad(Value& value, const char* bytes) {
    if (value.present) return;
    std::memcpy(value.fixed, bytes, 4);
    value.present = value.changed = true;
}

}  // namespace

Result MeCreateExifInfo(MeExifInfo** info, uint32_t kind) {
    if (!info) return kBadArgument;
    *info = nullptr;
    if (kind == 0) {
        auto* const small = new (std::nothrow) SmallRecord{{0}, {0, 0, 0, 300, 300, 2}};
        *info = small;
        return small ? kOk : kNoMemory;
    }
    if (kind != 1) return kNoMemory;
    auto* const record = new (std::nothrow) Record{};
    if (!record) return kNoMemory;
    record->kind = 1;
    // What every file of our own tells; the tags count as absent until somebody sets them.
    std::memcpy(record->value(0x9000).fixed, "0210", 4);
    std::memcpy(record->value(0x9101).fixed, "0021", 4);
    std::memcpy(record->value(0xA000).fixed, "0100", 4);
    record->value(0xA001).setNumber<uint16_t>(1);
    record->value(kTagPixelWidth).setNumber<uint16_t>(1);
    record->value(kTagPixelHeight).setNumber<uint16_t>(1);
    *info = record;
    return kOk;
}

void MeFreeExifInfo(MeExifInfo* info) {
    if (!info) return;
    // The two kinds were allocated as different types, and each has to be deleted as the type it
    // was created with.
    if (Record* const record = asRecord(info))
        delete record;
    else
        delete static_cast<SmallRecord*>(info);
}

uint32_t MeIsTagHas(const MeExifInfo* info, uint32_t field) {
    const Record* const record = asRecord(info);
    if (!record) return 0;
    const int index = findField(field);
    return index < 0 || record->values[index].present;
}

// Tells two kinds of absence apart: kUnsupported for a field that the table doesn't know, and
// kNoSuchField for a known one without a value.
Result MeGetExifFieldData(const MeExifInfo* info, uint32_t field, void* buffer, int32_t* size) {
    const Record* const record = asRecord(info);
    if (!record || !size) return kBadArgument;
    const int index = findField(field);
    if (index < 0) return kUnsupported;
    const Value& value = record->values[index];
    if (!value.present) return kNoSuchField;
    const Form form = allTags()[index].form;
    if (isText(form)) return getText(value, buffer, size);
    if (form == Form::Shorts) return getShorts(value, buffer, size);
    if (form == Form::Bytes) return getFixed(value.data.data(), static_cast<uint32_t>(value.data.size()), buffer, size);
    return getFixed(value.fixed, fixedSize(form), buffer, size);
}

// Offsets are refused, since they say where a directory lies and not what a caller wants to store.
// A fixed form takes exactly its own size, so four bytes for an orientation change nothing.
Result MeSetExifFieldData(MeExifInfo* info, uint32_t field, const void* data, int32_t size) {
    Record* const record = asRecord(info);
    if (!record) return kBadArgument;
    const int index = findField(field);
    if (index < 0 || allTags()[index].form == Form::Offset) return kUnsupported;
    const Tag& tag = allTags()[index];
    Value& value = record->values[index];
    if (const uint32_t bytes = fixedSize(tag.form)) {
        if (!data || size < 0 || static_cast<uint32_t>(size) != bytes) return kBadArgument;
        std::memcpy(value.fixed, data, bytes);
        value.present = value.changed = true;
    } else if (const Result result = setData(tag, value, data, size)) {
        return result;
    }
    // Both directories begin with the version of their standard.
    if (!value.present) return kOk;
    // Runs only after a value was really set; a deletion has returned above. If the caller set the
    // version itself, it is already present and stays.
    if (tag.ifd == Ifd::Gps) setQuad(record->value(kTagGpsVersion), "\2\2\0\0");
    if (field == EXIF_FIELD_INTEROP_INDEX) setQuad(record->value(EXIF_FIELD_INTEROP_VERSION), "0100");
    return kOk;
}

// Works out anew from the content whether a tag is present. The changed mark is only ever added
// here, so an earlier change isn't forgotten.
Result MeUpdateTagLength(MeExifInfo* info, uint32_t field) {
    Record* const record = asRecord(info);
    if (!record) return kBadArgument;
    const int index = findField(field);
    if (index < 0) return kUnsupported;
    Value& value = record->values[index];
    const bool present = holdsSomething(allTags()[index], value);
    value.changed |= present != value.present;
    value.present = present;
    return kOk;
}

Result MeUpdateTagLengthAll(MeExifInfo* info) {
    if (!asRecord(info)) return kBadArgument;
    // A value of fixed size becomes present here even if nobody has set it, and the defaults of a
    // new record with it. The tags left out below keep the state they have.
    for (const Tag& tag : allTags())
        if (tag.form != Form::Offset && tag.field != 0xA407 && tag.field != EXIF_FIELD_INTEROP_VERSION)
            MeUpdateTagLength(info, tag.field);
    return kOk;
}

uint32_t Label_exif_4_0_42_02162011(uint32_t word) { return word; }
