#pragma once

#include "imagelib/exif/exif.h"
#include "imagelib/exif/segments.h"
#include "imagelib/exif/tags.h"
#include "imagelib/exif/tiff.h"

struct MeExifInfo {
    uint32_t kind;
};

namespace exif {

struct Value {
    bool present = false;
    bool changed = false;    // set or deleted since it was read
    uint8_t fixed[24] = {};  // as callers exchange it
    Buffer data;             // of any length: texts with their terminator, numbers in the host's order

    template <class Number>
    Number number(uint32_t index = 0) const {
        Number result;
        std::memcpy(&result, fixed + index * sizeof result, sizeof result);
        return result;
    }
    template <class Number>
    void setNumber(Number number, uint32_t index = 0) {
        std::memcpy(fixed + index * sizeof number, &number, sizeof number);
    }
    // Without the terminator.
    uint32_t textLength() const;
};

struct Record : MeExifInfo {
    Value values[kTagCount];
    // The block that the record was read from. It holds more than the table knows, so a writer changes a copy of it.
    Buffer tiff;

    bool isNew() const { return tiff.empty(); }
    Value& value(uint32_t field) { return values[findField(field)]; }
};

inline Record* asRecord(MeExifInfo* info) { return info && info->kind == 1 ? static_cast<Record*>(info) : nullptr; }
inline const Record* asRecord(const MeExifInfo* info) { return asRecord(const_cast<MeExifInfo*>(info)); }

// Frees itself.
class OwnRecord {
public:
    OwnRecord() = default;
    ~OwnRecord() { MeFreeExifInfo(m_info); }
    OwnRecord(const OwnRecord&) = delete;
    OwnRecord& operator=(const OwnRecord&) = delete;

    MeExifInfo** out() {
        reset();
        return &m_info;
    }
    void reset() { MeFreeExifInfo(std::exchange(m_info, nullptr)); }
    MeExifInfo* get() const { return m_info; }
    explicit operator bool() const { return m_info != nullptr; }

private:
    MeExifInfo* m_info = nullptr;
};

// The content of the EXIF segment behind its signature. kNoExif without one, or when it is empty.
Result readTiff(SegmentWalker& walker, Buffer& tiff);

}  // namespace exif
