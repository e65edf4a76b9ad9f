#pragma once

#include <bit>
#include <cstring>
#include <type_traits>

#include "imagelib/jpeg/decoder/bytes.h"

namespace jpeg {

// The entropy-coded data of one scan, up to its next marker, without the zeros stuffed behind 0xFF. A marker counts as
// met only when somebody needs bits beyond it: looking ahead does no harm.
class EntropyData {
public:
    // No block is longer: 64 codes of 16 bits, each with a value of 15 bits, come to 248 bytes.
    static constexpr uint32_t kLongestBlock = 256;

    [[nodiscard]] bool open(Memory& memory, const Stream& stream, uint32_t bufferSize) {
        return m_bytes.open(memory, stream, bufferSize);
    }
    Bytes& bytes() { return m_bytes; }

    // Places in the stream are counted in bits. One recorded by somebody else can name the zero stuffed behind a 0xFF
    // that was just used up: it is passed over.
    void start(uint64_t position);
    uint64_t position();

    // Whether a whole block is certainly there. If not, its reader has to watch the end.
    bool holdsBlock() { return m_end - m_at >= kLongestBlock * 8 || (!m_closed && refill()); }

    const uint8_t* data() const { return m_data; }
    uint32_t at() const { return m_at; }
    uint32_t end() const { return m_end; }
    void moveTo(uint32_t at) { m_at = at; }

    // A block needed bits behind the data. The marker there stays until a restart takes it.
    void stop() {
        m_at = m_end;
        m_stopped = true;
    }
    bool stopped() const { return m_stopped; }
    // Stopped where no restart can go on.
    bool finished() const { return m_stopped && m_marker >= 0xC0 && (m_marker & 0xF8) != 0xD0; }

    // The marker behind the data, passing over what is left of it. The end of the stream counts as EOI.
    uint8_t nextMarker();
    // Goes on behind that marker.
    void passMarker();

private:
    static constexpr uint32_t kRoom = 4096;

    bool refill();
    void findStuffed(uint32_t from);
    void close(int marker);

    Bytes m_bytes;
    uint32_t m_at = 0;   // in bits
    uint32_t m_end = 0;  // in bits
    bool m_closed = false;
    bool m_stopped = false;
    uint8_t m_marker = 0;
    uint32_t m_start = 0;        // stream offset of the first byte
    uint32_t m_stuffed = 0;      // zeros behind the bytes that were used
    uint32_t m_nextStuffed = 0;  // the next 0xFF, or the end of the bytes
    uint8_t m_data[kRoom + 64];  // bits behind the end are read before they are refused
};

inline uint64_t bigEndian64(const uint8_t* bytes) {
    uint64_t value;
    std::memcpy(&value, bytes, sizeof value);
    return std::endian::native == std::endian::little ? __builtin_bswap64(value) : value;
}

// The next bits, kept in a register while a block is read.
struct LongBits {
    uint64_t next;  // from the top
    uint32_t count;
    const uint8_t* source;

    explicit LongBits(const EntropyData& data) : next(0), count(0), source(data.data() + data.at() / 8) {
        fill();
        drop(data.at() % 8);
    }
    // 56 bits or more afterwards.
    void fill() {
        next |= bigEndian64(source) >> count;
        source += (63 - count) >> 3;
        count |= 56;
    }
    void renew() {}
    void drop(uint32_t bits) {
        next <<= bits;
        count -= bits;
    }
    uint32_t first32() const { return static_cast<uint32_t>(next >> 32); }
    uint32_t at(const EntropyData& data) const { return static_cast<uint32_t>(source - data.data()) * 8 - count; }
};

// The same for registers of 32 bits, which hold one code and its value: renew() comes before the next one.
struct ShortBits {
    const uint8_t* bytes;
    uint32_t place;  // in bits
    uint32_t next;
    static constexpr uint32_t count = 32;

    explicit ShortBits(const EntropyData& data) : bytes(data.data()), place(data.at()) { renew(); }
    void fill() { renew(); }
    // 25 bits or more afterwards.
    void renew() {
        uint32_t word;
        std::memcpy(&word, bytes + place / 8, sizeof word);
        next = (std::endian::native == std::endian::little ? __builtin_bswap32(word) : word) << place % 8;
    }
    void drop(uint32_t bits) {
        next <<= bits;
        place += bits;
    }
    uint32_t first32() const { return next; }
    uint32_t at(const EntropyData&) const { return place; }
};

inline constexpr bool kHasLongRegisters = sizeof(void*) == 8;
using Bits = std::conditional_t<kHasLongRegisters, LongBits, ShortBits>;

// JPEG, F.2.2.1: the value in the first `size` bits, 15 at most. Those that begin with 0 are negative.
inline int32_t extend(uint32_t next, uint32_t size) {
    const auto flip = static_cast<uint32_t>(~(static_cast<int32_t>(next) >> 31));
    const uint32_t magnitude = (next ^ flip) >> 1 >> (31 - size);
    return static_cast<int32_t>((magnitude ^ flip) - flip);
}

}  // namespace jpeg
