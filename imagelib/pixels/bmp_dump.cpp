/*
 * Writes pixels to a BMP file: the headers are put together in memory, then go out ahead of the
 * pixels, which are written as they come.
 */
#include "imagelib/pixels/bmp_dump.h"

#include <initializer_list>

#include "platform/platform.h"

namespace {

// File header, information header and what may follow them: masks or colours.
class Header {
public:
    // Low byte first on every platform, as BMP wants it.
    void put16(uint32_t value) {
        m_bytes[m_size++] = uint8_t(value);
        m_bytes[m_size++] = uint8_t(value >> 8);
    }
    void put32(uint32_t value) {
        put16(value);
        put16(value >> 16);
    }
    const uint8_t* data() const { return m_bytes; }
    uint32_t size() const { return m_size; }

private:
    // Room for the largest case, 8 bits with 256 colours.
    uint8_t m_bytes[54 + 256 * 4];
    uint32_t m_size = 0;
};

// Must match what the loops below append, since the pixel offset is worked out from it.
uint32_t colorBytes(int32_t bitsPerPixel) {
    switch (bitsPerPixel) {
        case 16:
            return 4 * 4;
        case 8:
            return 256 * 4;
        case 1:
            return 2 * 4;
        default:
            return 0;
    }
}

}  // namespace

int32_t MdUtilsSaveAsBmp(const char* path, const void* pixels, int32_t width, int32_t height, int32_t bitsPerPixel) {
    if (!path || !pixels || width < 1 || height < 1 || bitsPerPixel < 1 || bitsPerPixel > 32) return 0;
    // Lines are padded to 32 bits: 3 pixels of 24 bits are 72 bits, so 3 words or 12 bytes. Even
    // the largest sizes fit 64 bits.
    const uint64_t imageBytes = (uint64_t(width) * uint32_t(bitsPerPixel) + 31) / 32 * 4 * uint32_t(height);
    const uint32_t offset = 54 + colorBytes(bitsPerPixel);
    if (imageBytes + offset > INT32_MAX) return 0;

    Header header;
    header.put16(0x4D42);  // "BM"
    header.put32(uint32_t(imageBytes) + offset);
    header.put32(0);
    header.put32(offset);
    header.put32(40);
    header.put32(uint32_t(width));
    header.put32(uint32_t(height));
    header.put16(1);
    header.put16(uint32_t(bitsPerPixel));
    header.put32(bitsPerPixel == 16 ? 3 : 0);  // 3: the masks below
    // Image size, two resolutions and two colour counts, which may all be 0 here.
    for (int i = 0; i < 5; ++i) header.put32(0);

    if (bitsPerPixel == 16)
        for (const uint32_t mask : {0xF800, 0x07E0, 0x001F, 0}) header.put32(mask);
    // Equal bytes make a gray: 128 becomes 0x808080.
    if (bitsPerPixel == 8)
        for (uint32_t gray = 0; gray < 256; ++gray) header.put32(gray * 0x010101);
    if (bitsPerPixel == 1)
        for (const uint32_t color : {0x000000, 0xFFFFFF}) header.put32(color);

    const MStreamHandle file = MStreamOpenFromFileS(path, kOpenEmpty);
    if (!file) return 0;
    const bool written = MStreamWrite(file, header.data(), header.size()) == header.size() &&
                         MStreamWrite(file, pixels, uint32_t(imageBytes)) == imageBytes;
    // Close comes first, so that the file is closed after a failed write too.
    return MStreamClose(file) && written;
}
