/*
 * Walks through the blocks of a GIF and notes where things are, without unpacking any pixels.
 * Contents::read takes the header and the global colour table, then goes from block to block:
 * extensions fill in the settings for the next image, and each image adds a Frame with its place,
 * its table and the position of its data. Running out of data after the header keeps the frames
 * found so far.
 */
#include "gifcodec/blocks.h"

#include <new>

#include "imagelib/components/stream_reader.h"
#include "platform/bytes.h"

namespace gif {

namespace {

constexpr uint8_t kExtension = 0x21, kImage = 0x2C;
constexpr uint8_t kGraphicControl = 0xF9, kApplication = 0xFF, kPlainText = 0x01;

void skipSubBlocks(StreamReader& reader) {
    while (const uint8_t size = reader.u8()) reader.skip(size);
}

// The low bits of a packed field say how long the table is that follows the record, the highest one whether it is
// there.
ColorTable passTable(StreamReader& reader, uint8_t packed) {
    // A packed byte of 0x87 has the highest bit set and 7 in the low bits, so the table has 2 << 7
    // = 256 entries and 768 bytes are skipped.
    if (!(packed & 0x80)) return {};
    const ColorTable table = {reader.position(), 2u << (packed & 7)};
    reader.skip(3 * table.entries);
    return table;
}

// GIF89a, 23. It holds for the next frame only.
void takeGraphicControl(const uint8_t* data, GIFFrameInfo& next) {
    // A first byte of 0x09 gives disposal 2 with transparency.
    next.disposal = data[0] >> 2 & 7;
    next.hasTransparency = data[0] & 1;
    next.delay = loadLittle16(data + 1);
    next.transparentIndex = data[3];
}

void readExtension(StreamReader& reader, GIFFrameInfo& next, int32_t& loopCount) {
    const uint8_t label = reader.u8();
    uint8_t data[255];
    bool isLooping = false;
    for (int block = 0; const uint8_t size = reader.u8(); ++block) {
        // Blocks of unknown extensions are read as well, so that the reader ends up behind the
        // extension.
        if (!reader.bytes(data, size)) return;
        if (label == kGraphicControl && block == 0 && size >= 4) takeGraphicControl(data, next);
        if (label == kApplication && block == 0)
            isLooping = size == 11 && (!std::memcmp(data, "NETSCAPE2.0", 11) || !std::memcmp(data, "ANIMEXTS1.0", 11));
        if (isLooping && block == 1 && size >= 3 && data[0] == 1) {
            const uint16_t count = loadLittle16(data + 1);
            // A stored 0 means endless and becomes -1.
            loopCount = count ? count : -1;
        }
    }
    // A plain text block uses up the graphic control before it, which must not reach the next
    // image.
    if (label == kPlainText) next = {};
}

void cutToScreen(GIFFrameInfo& info, int32_t width, int32_t height) {
    // On a screen 61 wide, an image at 50 with a width of 20 is cut to 11. One at 70 gets 0, and
    // then both sides become 0.
    info.width = uint16_t(std::clamp<int32_t>(width - info.left, 0, info.width));
    info.height = uint16_t(std::clamp<int32_t>(height - info.top, 0, info.height));
    if (!info.width || !info.height) info.width = info.height = 0;
}

}  // namespace

bool Contents::add(const Frame& frame) {
    const size_t used = m_frameCount * sizeof(Frame);
    if (!growBlock(m_frames, used, used + sizeof(Frame))) return false;
    new (m_frames.data() + used) Frame(frame);
    ++m_frameCount;
    return true;
}

Result Contents::read(MStreamHandle stream) {
    StreamReader reader(stream);
    char signature[6];
    reader.bytes(signature, sizeof(signature));
    if (reader.failure()) return reader.failure();
    if (std::memcmp(signature, "GIF87a", 6) != 0 && std::memcmp(signature, "GIF89a", 6) != 0) return kUnsupported;
    width = reader.u16();
    height = reader.u16();
    const uint8_t packed = reader.u8();
    reader.skip(2);  // background colour and the shape of pixels
    table = passTable(reader, packed);
    if (reader.failure()) return reader.failure();

    GIFFrameInfo next = {};
    for (;;) {
        const uint8_t kind = reader.u8();
        if (kind == kExtension) {
            readExtension(reader, next, loopCount);
        } else if (kind == kImage) {
            Frame frame;
            frame.info = next;
            frame.info.left = reader.u16();
            frame.info.top = reader.u16();
            // The size of the data stays uncut, because the packed rows still have their full
            // width.
            frame.dataWidth = frame.info.width = reader.u16();
            frame.dataHeight = frame.info.height = reader.u16();
            const uint8_t flags = reader.u8();
            frame.info.interlaced = flags >> 6 & 1;
            frame.table = passTable(reader, flags);
            frame.info.hasPalette = frame.table.entries != 0;
            // Without a table of its own the image takes its bits from the global one.
            frame.info.bitsPerIndex = uint16_t(((frame.table.entries ? flags : packed) & 7) + 1);
            cutToScreen(frame.info, width, height);
            frame.data = reader.position();
            if (reader.failure()) return kOk;
            if (!add(frame)) return kNoMemory;
            reader.u8();
            skipSubBlocks(reader);
            next = {};
        } else {
            // The trailer ends the walk, and so does any unknown byte.
            return kOk;
        }
    }
}

}  // namespace gif
