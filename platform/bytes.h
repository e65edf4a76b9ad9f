#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <optional>
#include <span>
#include <type_traits>

// Numbers in the bytes of files, and a reader that cannot run past their end.

enum class ByteOrder { Big, Little };

template <class Number>
inline Number loadNumber(const void* from, ByteOrder order) {
    static_assert(std::is_integral_v<Number>);
    uint8_t bytes[sizeof(Number)];
    std::memcpy(bytes, from, sizeof bytes);
    uint64_t value = 0;
    for (size_t i = 0; i < sizeof bytes; ++i)
        value = value << 8 | bytes[order == ByteOrder::Big ? i : sizeof bytes - 1 - i];
    return static_cast<Number>(value);
}

template <class Number>
inline void storeNumber(void* to, Number number, ByteOrder order) {
    static_assert(std::is_integral_v<Number>);
    uint8_t bytes[sizeof(Number)];
    auto value = static_cast<uint64_t>(number);
    for (size_t i = 0; i < sizeof bytes; ++i, value >>= 8)
        bytes[order == ByteOrder::Little ? i : sizeof bytes - 1 - i] = static_cast<uint8_t>(value);
    std::memcpy(to, bytes, sizeof bytes);
}

inline uint16_t loadBig16(const void* from) { return loadNumber<uint16_t>(from, ByteOrder::Big); }
inline uint32_t loadBig32(const void* from) { return loadNumber<uint32_t>(from, ByteOrder::Big); }
inline uint64_t loadBig64(const void* from) { return loadNumber<uint64_t>(from, ByteOrder::Big); }
inline uint16_t loadLittle16(const void* from) { return loadNumber<uint16_t>(from, ByteOrder::Little); }
inline uint32_t loadLittle32(const void* from) { return loadNumber<uint32_t>(from, ByteOrder::Little); }
inline uint64_t loadLittle64(const void* from) { return loadNumber<uint64_t>(from, ByteOrder::Little); }

inline void storeBig16(void* to, uint16_t number) { storeNumber(to, number, ByteOrder::Big); }
inline void storeBig32(void* to, uint32_t number) { storeNumber(to, number, ByteOrder::Big); }
inline void storeBig64(void* to, uint64_t number) { storeNumber(to, number, ByteOrder::Big); }
inline void storeLittle16(void* to, uint16_t number) { storeNumber(to, number, ByteOrder::Little); }
inline void storeLittle32(void* to, uint32_t number) { storeNumber(to, number, ByteOrder::Little); }
inline void storeLittle64(void* to, uint64_t number) { storeNumber(to, number, ByteOrder::Little); }

// Walks over bytes that somebody else wrote. Whatever doesn't fit into what is left answers nothing and leaves the
// position where it was, so a parser checks once, where it can still refuse.
class ByteReader {
public:
    ByteReader() = default;
    ByteReader(const void* bytes, size_t size, ByteOrder order = ByteOrder::Big)
        : m_bytes(static_cast<const uint8_t*>(bytes)), m_size(bytes ? size : 0), m_order(order) {}
    explicit ByteReader(std::span<const uint8_t> bytes, ByteOrder order = ByteOrder::Big)
        : ByteReader(bytes.data(), bytes.size(), order) {}

    ByteOrder order() const { return m_order; }
    void setOrder(ByteOrder order) { m_order = order; }

    size_t size() const { return m_size; }
    size_t position() const { return m_position; }
    size_t left() const { return m_size - m_position; }

    [[nodiscard]] bool seek(size_t position) {
        if (position > m_size) return false;
        m_position = position;
        return true;
    }
    [[nodiscard]] bool skip(size_t bytes) {
        if (bytes > left()) return false;
        m_position += bytes;
        return true;
    }

    std::optional<uint8_t> u8() { return number<uint8_t>(); }
    std::optional<uint16_t> u16() { return number<uint16_t>(); }
    std::optional<uint32_t> u32() { return number<uint32_t>(); }
    std::optional<uint64_t> u64() { return number<uint64_t>(); }
    std::optional<int16_t> i16() { return number<int16_t>(); }
    std::optional<int32_t> i32() { return number<int32_t>(); }

    // The next bytes in place. They live as long as the bytes that the reader was given.
    std::optional<std::span<const uint8_t>> bytes(size_t count) {
        if (count > left()) return std::nullopt;
        const std::span<const uint8_t> result(m_bytes + m_position, count);
        m_position += count;
        return result;
    }

    // A reader of its own for a part, in the same byte order: what the part says can't lead out of it.
    std::optional<ByteReader> part(size_t count) {
        const auto inner = bytes(count);
        if (!inner) return std::nullopt;
        return ByteReader(*inner, m_order);
    }

private:
    template <class Number>
    std::optional<Number> number() {
        if (left() < sizeof(Number)) return std::nullopt;
        const Number result = loadNumber<Number>(m_bytes + m_position, m_order);
        m_position += sizeof(Number);
        return result;
    }

    const uint8_t* m_bytes = nullptr;
    size_t m_size = 0;
    size_t m_position = 0;
    ByteOrder m_order = ByteOrder::Big;
};
