#pragma once

#include <bit>

#include "imagelib/jpeg/memory.h"
#include "imagelib/jpeg/stream.h"

namespace jpeg {

// Bits and bytes on their way into a file. Entropy-coded bits are collected as they come; the zeros that a JPEG wants
// behind each 0xFF are put in later, many bytes at a time.
class BitWriter {
public:
    [[nodiscard]] bool open(Memory& memory, uint32_t bufferSize);
    // A new file, at the stream's position.
    void start(const Stream& stream);
    // In the middle of a file: so many bits of it exist, and `lastByte` holds the last ones.
    void resume(uint64_t position, uint8_t lastByte);

    // The bits' state in registers, for the length of a block. All of it has the size of an address: the conversions
    // would cost a tenth of the time.
    struct Bits {
        uint64_t value;
        uint64_t count;  // that are not yet in memory, less than 8
        uint8_t* at;

        // `length` is 1 to 32.
        void put(uint64_t bits, uint64_t length) {
            value = value << length | bits;
            count += length;
            uint64_t word = value << (64 - count);
            if constexpr (std::endian::native == std::endian::little) word = __builtin_bswap64(word);
            std::memcpy(at, &word, sizeof word);
            at += count >> 3;
            count &= 7;
        }
    };
    static constexpr int kBlockRoom = 512;  // more than the largest block takes
    Bits bits() const { return m_bits; }
    void setBits(const Bits& bits) {
        m_bits = bits;
        if (m_bits.at >= m_collected + sizeof m_collected - kBlockRoom) settle();
    }

    // Fills the last byte with ones.
    void align();
    // Whole bytes, as they are. The bits must be aligned.
    void bytes(const void* from, size_t count);
    void byte(int value) {
        const auto narrow = static_cast<uint8_t>(value);
        bytes(&narrow, 1);
    }
    void word(int value) {
        byte(value >> 8);
        byte(value);
    }
    void marker(int code) { word(0xFF00 | code); }

    // In bits, from the start of the file.
    uint64_t position();
    // Hands everything to the stream.
    JpgResult flush();
    // Whether the stream has taken all it was given.
    JpgResult result() const { return m_lost ? kJpgShortWrite : kJpgOk; }

    const Stream& stream() const { return m_stream; }
    // Where the file begins in its stream.
    uint32_t origin() const { return m_origin; }

private:
    void settle();
    void append(const uint8_t* from, size_t count);
    void writeOut();

    Stream m_stream;
    uint32_t m_origin = 0;
    Array<uint8_t> m_buffer;
    size_t m_filled = 0;
    uint64_t m_written = 0;
    bool m_lost = false;
    Bits m_bits = {0, 0, m_collected};
    uint8_t m_collected[4096];
};

}  // namespace jpeg
