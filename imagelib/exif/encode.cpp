#include "imagelib/exif/encode.h"

namespace exif {

namespace {

bool isZero(const Tag& tag, const Value& value) {
    switch (tag.form) {
        case Form::Byte:
        case Form::Date:
            return value.fixed[0] == 0;
        case Form::Short:
        case Form::Quad:
            return value.number<uint16_t>() == 0;
        case Form::Pair:
            return value.number<uint16_t>(1) == 0;
        case Form::Ratio:
            return value.number<uint32_t>(1) == 0;
        default:
            return value.number<uint32_t>() == 0;
    }
}

bool goesIntoFiles(const Tag& tag, const Value& value) {
    switch (tag.when) {
        case When::Never:
            return false;
        case When::Always:
            return true;
        case When::NotZero:
            return !isZero(tag, value);
        case When::Set:
            return value.present || !isZero(tag, value);
        case When::Present:
            return value.present;
        case When::HasData:
            return !value.data.empty();
        case When::NotEmpty:
            return value.textLength() > 0;
    }
    return false;
}

// The bytes of a whole number in the type that the file has, or 0 when that doesn't suit.
uint32_t numberSize(uint16_t type, uint32_t number) {
    if (type == kByte) return number <= 0xFF ? 1 : 0;
    if (type == kShort) return number <= 0xFFFF ? 2 : 0;
    return type == kLong ? 4 : 0;
}

}  // namespace

void Encoded::head(const void* bytes, uint32_t size) {
    std::memcpy(m_head + m_headSize, bytes, size);
    m_headSize += size;
}

void Encoded::number(uint32_t number, uint32_t bytes, ByteOrder order) {
    uint8_t stored[4];
    storeNumber(stored, number, order);
    head(order == ByteOrder::Big ? stored + 4 - bytes : stored, bytes);
}

void Encoded::write(uint8_t* to) const {
    std::memcpy(to, m_head, m_headSize);
    to += m_headSize;
    if (!m_shorts) {
        if (!m_body.empty()) std::memcpy(to, m_body.data(), m_body.size());
        return;
    }
    for (size_t i = 0; i + 2 <= m_body.size(); i += 2) {
        uint16_t number;
        std::memcpy(&number, &m_body[i], 2);
        storeNumber(to + i, number, *m_shorts);
    }
}

std::optional<Encoded> encode(const Tag& tag, const Value& value, ByteOrder order, uint16_t presentType) {
    if (!goesIntoFiles(tag, value)) return std::nullopt;
    Encoded out;
    out.type = tag.type;
    out.count = 1;
    switch (tag.form) {
        case Form::Byte:
            out.head(value.fixed, 1);
            // A letter with its terminator.
            if (tag.type == kAscii) out.head("", 1);
            out.count = out.size();
            break;
        case Form::Short:
        case Form::Long: {
            const uint32_t number = tag.form == Form::Short ? value.number<uint16_t>() : value.number<uint32_t>();
            const uint32_t bytes = numberSize(presentType, number);
            if (bytes != 0) out.type = presentType;
            out.number(number, bytes != 0 ? bytes : 2, order);
            break;
        }
        case Form::Pair:
            for (const uint32_t i : {0, 1}) out.number(value.number<uint16_t>(i), 2, order);
            out.count = 2;
            break;
        case Form::Ratio:
        case Form::Place:
            out.count = tag.form == Form::Place ? 3 : 1;
            for (uint32_t i = 0; i < out.count * 2; ++i) out.number(value.number<uint32_t>(i), 4, order);
            break;
        case Form::Quad:
        case Form::Date:
            out.count = fixedSize(tag.form);
            out.head(value.fixed, out.count);
            break;
        case Form::Text:
        case Form::Bytes:
            out.text(value.data);
            out.count = out.size();
            break;
        case Form::PrefixedText:
            out.head("ASCII\0\0\0", 8);
            out.text(ByteSpan(value.data).first(value.textLength()));
            out.count = out.size();
            break;
        case Form::Shorts:
            out.shorts(value.data, order);
            out.count = out.size() / 2;
            break;
        case Form::Offset:
            return std::nullopt;
    }
    return out;
}

}  // namespace exif
