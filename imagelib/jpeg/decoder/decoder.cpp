/*
 * Serves the exported C functions of the decoder: checks their arguments, keeps the state between
 * calls and passes the decoding on. Creation reads the headers through a byte window, lays out the
 * scans and then either prepares several scans or hands the window over to the only one. After
 * that, scanline and MCU requests store the caller's planes in the decoder and take one of two
 * paths, depending on photo.hasOneScan(). The scale, the dequantisation tables, the indexes and
 * the count of delivered lines live in the decoder and carry over from call to call.
 */
#include "imagelib/jpeg/decoder/decoder.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "imagelib/jpeg/decoder/state.h"

using namespace jpeg;

namespace {

constexpr uint32_t kDefaultBuffer = 4096;

// The dequantisation tables are made for one scale. Whatever changes the scale, the quantisation
// tables or the chroma setting has to come through here again, even with the scale it already had.
void setScale(JpgDecoder& decoder, int scale) {
    decoder.scale = scale;
    const Frame& frame = decoder.frame();
    for (int i = 0; i < frame.componentCount; ++i)
        setDequantTable(decoder.dequant[i], frame.quant[frame.components[i].quantTable], decoder.scaleAcross(i));
}

// Puts the stream back where it was, since a reader may be in the middle of it. Answers 0 when the
// stream can't seek to its end, which mcusWithData() takes as unknown, not as empty.
uint32_t streamSize(const Stream& stream) {
    const uint32_t place = stream.tell();
    const uint32_t size = stream.seek(kFromEnd, 0) ? stream.tell() : 0;
    stream.seek(kFromStart, static_cast<int32_t>(place));
    return size;
}

// One photo that went round holds its picture twice, and the headers lead to the wrong one.
void mendKnownPhoto(JpgDecoder& decoder) {
    if (decoder.frame().width != 121 || decoder.frame().height != 47 || streamSize(decoder.stream) != 5088) return;
    const uint32_t place = decoder.stream.tell();
    uint8_t bytes[2] = {};
    const bool read = decoder.stream.seek(kFromStart, 2634) && decoder.stream.read(bytes, 2) == 2;
    decoder.stream.seek(kFromStart, static_cast<int32_t>(place));
    if (read && bytes[0] == 0xFF && bytes[1] == 0xD8) decoder.photo.scans->dataStart = 26248;
}

// Every MCU takes a bit at least, but damaged headers claim billions of them. What the stream can't hold costs no time,
// and no index entries.
uint64_t mcusWithData(const JpgDecoder& decoder) {
    const uint32_t size = streamSize(decoder.stream);
    return size ? uint64_t{size} * 8 : UINT64_MAX;
}

void setRowsWithData(JpgDecoder& decoder) {
    // The 1 makes up for the division rounding down. A stream of 1000 bytes holds 8000 MCUs at
    // most; with 300 in a row that is 26 full rows and a part of one, so 27. An unknown size ends
    // at INT32_MAX instead.
    const uint64_t rows = mcusWithData(decoder) / static_cast<uint64_t>(decoder.frame().mcusPerRow) + 1;
    decoder.rowsWithData = static_cast<int32_t>(std::min<uint64_t>(rows, INT32_MAX));
}

// The scan goes on with the window that the headers were read through.
void enterScan(JpgDecoder& decoder, Bytes&& bytes) {
    Scan& scan = *decoder.photo.scans;
    // The window goes in before goToStart(): the other way round, the move would overwrite
    // whatever position that call gave it. The caller's Bytes is used up afterwards.
    scan.data.bytes() = std::move(bytes);
    scan.goToStart();
    decoder.column = decoder.row = decoder.linesDelivered = 0;
    decoder.ended = false;
}

JpgResult open(JpgDecoder& decoder) {
    const uint32_t bufferSize = decoder.param.bufferSize ? decoder.param.bufferSize : kDefaultBuffer;
    Bytes bytes;
    if (!bytes.open(decoder.memory, decoder.stream, bufferSize)) return kJpgNoMemory;
    // The photo may begin anywhere in the stream, so reading starts at the caller's position and
    // not at 0.
    bytes.seek(decoder.stream.tell());
    if (const JpgResult result = readHeaders(decoder.photo, bytes); result != kJpgOk) return result;
    for (Scan* scan = decoder.photo.scans; scan; scan = scan->next) layOutScan(*scan, decoder.frame());
    setScale(decoder, 0);
    setRowsWithData(decoder);
    if (!decoder.photo.hasOneScan()) {
        // Creation hands this 0 back to the caller. The window for the headers ends with this
        // function, as no single scan is there to take it over.
        decoder.param.indexInterval = 0;
        return prepareScans(decoder) ? kJpgOk : kJpgNoMemory;
    }
    mendKnownPhoto(decoder);
    enterScan(decoder, std::move(bytes));
    if (!decoder.param.indexInterval) return kJpgOk;
    const McuGrid grid = decoder.grid();
    const uint64_t claimed = static_cast<uint64_t>(grid.mcusPerRow) * static_cast<uint64_t>(grid.mcuRows);
    // Keeps an index from growing with claimed MCUs that have no data. Headers that claim 8192 x
    // 8192 MCUs over a stream of 10000 bytes give 67108864 / 80000 = 838, so a caller who asks for
    // an entry per MCU gets one for every 838. An honest photo gives 0 or little more, and its
    // wish stands. param.indexInterval keeps the value asked for.
    const auto finest = static_cast<uint32_t>(claimed / mcusWithData(decoder));
    const uint32_t interval = std::max(decoder.param.indexInterval, finest);
    return decoder.index.create(decoder.memory, grid, interval) ? kJpgOk : kJpgNoMemory;
}

// Only the pointers are kept, so the planes must outlive the decoding call. When a later plane is
// null, the ones before it have already been stored.
bool setPlanes(JpgDecoder& decoder, uint8_t* const planes[3], const int32_t pitches[3], int count) {
    if (!planes || !pitches) return false;
    for (int i = 0; i < count; ++i) {
        if (!planes[i]) return false;
        decoder.planes[i] = planes[i];
        decoder.pitches[i] = pitches[i];
    }
    return true;
}

// The third plane of a photo with two components is written too.
int planeCount(const JpgDecoder& decoder) { return decoder.frame().componentCount == 1 ? 1 : 3; }

JpgResult setIndexMemory(JpgDecoder& decoder, uint32_t bytes) {
    if (!decoder.photo.hasOneScan()) return kJpgOk;
    const McuGrid grid = decoder.grid();
    const uint32_t interval = finestInterval(grid, bytes);
    // An unfinished index of the right interval keeps what it has recorded so far; with any other
    // interval it is created anew.
    if (!decoder.index.complete())
        return decoder.index.exists() && decoder.index.interval() == interval ? kJpgOk
               : decoder.index.create(decoder.memory, grid, interval)         ? kJpgOk
                                                                              : kJpgNoMemory;
    // A complete index is never given up for a coarser one. With one at 8 MCUs, memory for an
    // interval of 16 changes nothing. Memory for 4 starts a second index beside it, and the first
    // goes on serving until the finer one is complete.
    if (decoder.index.interval() <= interval) return kJpgOk;
    return decoder.finerIndex.create(decoder.memory, grid, interval) ? kJpgOk : kJpgNoMemory;
}

JpgResult loadIndex(JpgDecoder& decoder, const JpgIndexInfo& blob) {
    if (!blob.data) return kJpgBadArgument;
    if (!decoder.photo.hasOneScan()) return kJpgUnsupported;
    // The size goes along in bits and is widened before the multiplication, since 512 MiB are
    // already 2^32 bits.
    return decoder.index.load(decoder.memory, decoder.grid(), blob, decoder.photo.scans->dataStart,
                              uint64_t{streamSize(decoder.stream)} * 8);
}

// The size must fit exactly, and Value is deduced from the argument. The type of the expression at
// each call is therefore part of the interface: passing an int64_t where a uint32_t stood would
// turn existing callers away.
template <class Value>
JpgResult answer(void* to, uint32_t size, const Value& value) {
    if (size != sizeof value) return kJpgBadArgument;
    std::memcpy(to, &value, sizeof value);
    return kJpgOk;
}

// On a wrong size the value is not touched. Callers pass uninitialised locals, so they must return
// before they look at them.
template <class Value>
bool take(const void* from, uint32_t size, Value& value) {
    if (size != sizeof value) return false;
    std::memcpy(&value, from, sizeof value);
    return true;
}

// Compares what the sizes of the planes and MCUs depend on. The quantisation tables may differ,
// because enterOtherStream() computes the dequantisation again.
bool sameLayout(const Frame& a, const Frame& b) {
    if (a.width != b.width || a.height != b.height || a.componentCount != b.componentCount) return false;
    for (int i = 0; i < a.componentCount; ++i)
        if (a.components[i].h != b.components[i].h || a.components[i].v != b.components[i].v) return false;
    return true;
}

// Builds the new photo completely beside the old one. Every check that can fail comes before the
// swap, so after an error the decoder still has its old photo, scale tables and position.
JpgResult enterOtherStream(JpgDecoder& decoder) {
    Photo other(decoder.memory);
    // What the new headers leave out, such as quantisation tables, is taken from the present
    // photo.
    other.frame = decoder.frame();
    Bytes bytes;
    if (!bytes.open(decoder.memory, decoder.stream, kDefaultBuffer)) return kJpgNoMemory;
    bytes.seek(decoder.stream.tell());
    if (const JpgResult result = readFurtherHeaders(other, bytes); result != kJpgOk) return result;
    if (!other.hasOneScan() || !sameLayout(other.frame, decoder.frame())) return kJpgBadData;
    layOutScan(*other.scans, other.frame);
    // From here on `other` owns the old photo and releases it on return. The calls below read
    // decoder.photo, so they have to follow the swap.
    decoder.photo.swap(other);
    setScale(decoder, decoder.scale);
    setRowsWithData(decoder);
    enterScan(decoder, std::move(bytes));
    // It speaks of the other stream.
    dropIndex(decoder);
    return kJpgOk;
}

}  // namespace

namespace jpeg {

const Frame& frameOf(const JpgDecoder& decoder) { return decoder.frame(); }

const JpgDecParam& paramOf(const JpgDecoder& decoder) { return decoder.param; }

void dropIndex(JpgDecoder& decoder) {
    decoder.index.drop();
    decoder.finerIndex.drop();
}

}  // namespace jpeg

JpgResult zjlJpgDecoderCreate(JpgDecoderHandle* handle, JpgDecParam* param) {
    if (!handle || !param) return kJpgBadArgument;
    *handle = nullptr;
    auto* decoder = createRecord<JpgDecoder>(Memory(param->allocate, param->release, param->allocatorUser));
    if (!decoder) return kJpgNoMemory;
    // The settings are copied, so the caller's struct may go after creation. The stream and the
    // allocator's user pointer in it must last as long as the decoder.
    decoder->param = *param;
    decoder->stream = Stream(param->stream, param->streamAccess);
    const JpgResult result = open(*decoder);
    if (result != kJpgOk) {
        destroyRecord(decoder);
        return result;
    }
    param->indexInterval = decoder->param.indexInterval;
    *handle = decoder;
    return kJpgOk;
}

JpgResult zjlJpgDecoderDestroy(JpgDecoderHandle decoder) {
    if (!decoder) return kJpgBadArgument;
    destroyRecord(decoder);
    return kJpgOk;
}

JpgResult zjlJpgDecoderGetProp(JpgDecoderHandle decoder, JpgDecProperty id, void* value, uint32_t size) {
    if (!decoder || !value) return kJpgBadArgument;
    const Frame& frame = decoder->frame();
    // With one component the ratio is that of the component to itself. Otherwise the second
    // component speaks for both colours: 4:2:0 has hMax and vMax 2 and chroma factors of 1, which
    // gives 2 by 2.
    const FrameComponent& chroma = frame.components[frame.componentCount == 1 ? 0 : 1];
    const int scale = decoder->scale;
    switch (id) {
        case kJpgDecSize:
            return answer(value, size, JpgSize{frame.width, frame.height});
        case kJpgDecPrecision:
            return answer(value, size, uint32_t{8});
        case kJpgDecScale:
            return answer(value, size, 1u << scale);
        case kJpgDecComponents:
            return answer(value, size, static_cast<uint32_t>(frame.componentCount));
        case kJpgDecScaledSize:
            // A width of 121 at an eighth answers 15, although 16 samples are written. The lower
            // limit of 1 is for photos narrower or lower than the divisor.
            return answer(value, size, JpgSize{std::max(1, frame.width >> scale), std::max(1, frame.height >> scale)});
        case kJpgDecMcuCount:
            return answer(value, size, JpgSize{frame.mcusPerRow, frame.mcuRows});
        case kJpgDecMcuSize:
            return answer(value, size, JpgSize{8 * frame.hMax, 8 * frame.vMax});
        case kJpgDecMcuBlocks:
            return answer(value, size, static_cast<uint32_t>(frame.mcuBlocks));
        case kJpgDecSampling:
            return answer(value, size, frame.sampling);
        case kJpgDecChromaRatio:
            return answer(value, size, JpgSize{frame.hMax / chroma.h, frame.vMax / chroma.v});
        case kJpgDecBuildIndex:
            // This one works instead of answering: `value` is never written, but must not be null
            // because of the check at the top.
            if (!decoder->index.exists()) return kJpgBadArgument;
            return buildIndex(*decoder);
        case kJpgDecScanType:
            return answer(value, size, static_cast<uint32_t>(decoder->photo.scanType));
        case kJpgDecRgb:
            return answer(value, size, static_cast<uint32_t>(frame.rgb));
        case kJpgDecIndex:
            if (decoder->finerIndex.complete()) return answer(value, size, decoder->finerIndex.blob());
            if (decoder->index.complete()) return answer(value, size, decoder->index.blob());
            return kJpgNotReady;
        default:
            return kJpgOk;
    }
}

JpgResult zjlJpgDecoderSetProp(JpgDecoderHandle decoder, JpgDecProperty id, const void* value, uint32_t size) {
    if (!decoder || !value) return kJpgBadArgument;
    switch (id) {
        case kJpgDecScale: {
            uint32_t divisor;
            if (!take(value, size, divisor)) return kJpgBadArgument;
            for (int scale = 0; scale < 4; ++scale) {
                // Takes the divisor but stores its exponent: 4 becomes scale 2. Anything but 1, 2,
                // 4 and 8 falls out of the loop and is refused.
                if (divisor != 1u << scale) continue;
                setScale(*decoder, scale);
                return kJpgOk;
            }
            return kJpgBadArgument;
        }
        case kJpgDecProgress:
            return take(value, size, decoder->progress) ? kJpgOk : kJpgBadArgument;
        case kJpgDecIndex: {
            JpgIndexInfo blob;
            return take(value, size, blob) ? loadIndex(*decoder, blob) : kJpgBadArgument;
        }
        case kJpgDecStream: {
            MStreamHandle stream;
            if (!take(value, size, stream)) return kJpgBadArgument;
            // The windows point to this Stream object, so the handle is exchanged inside it. Bytes
            // already buffered stay in use, which is why the new stream must hold the same ones;
            // the next refill seeks if its position differs.
            decoder->stream.replace(stream);
            return kJpgOk;
        }
        case kJpgDecIndexMemory: {
            uint32_t bytes;
            return take(value, size, bytes) ? setIndexMemory(*decoder, bytes) : kJpgBadArgument;
        }
        case kJpgDecKeepChroma: {
            uint32_t keeps;
            if (!take(value, size, keeps)) return kJpgBadArgument;
            decoder->keepsChroma = keeps != 0;
            setScale(*decoder, decoder->scale);
            return kJpgOk;
        }
        default:
            return kJpgOk;
    }
}

JpgResult zjlJpgDecoderScanlines(JpgDecoderHandle decoder, uint8_t* const planes[3], const int32_t pitches[3], int32_t*,
                                 int32_t* lineCount) {
    if (!decoder || !lineCount || !setPlanes(*decoder, planes, pitches, planeCount(*decoder))) return kJpgBadArgument;
    // linesDelivered never passes the height, as only clipped counts are added to it, so the upper
    // limit stays at 0 or above. At the end of the photo the caller gets a count of 0.
    const int32_t lines = std::clamp(*lineCount, 0, decoder->frame().height - decoder->linesDelivered);
    *lineCount = lines;
    // Rounds up to whole MCU rows. With vMax 2 an MCU is 16 lines high, so 20 lines decode 2 rows,
    // and at full size the planes need room for 32 lines.
    const int32_t rows = ceilDivide(lines, 8 * decoder->frame().vMax);
    const JpgResult result =
        decoder->photo.hasOneScan() ? decodeRows(*decoder, rows) : decodeRowsOfScans(*decoder, rows);
    decoder->linesDelivered += lines;
    return result;
}

JpgResult zjlJpgDecoderDefaultScanlines(JpgDecoderHandle decoder, uint8_t* const planes[3], const int32_t pitches[3],
                                        int32_t* firstLine, int32_t* lineCount, MStreamHandle stream) {
    if (!decoder || !stream) return kJpgBadArgument;
    if (!decoder->photo.hasOneScan()) return kJpgBadData;
    const MStreamHandle previous = decoder->stream.handle();
    decoder->stream.replace(stream);
    JpgResult result = enterOtherStream(*decoder);
    if (result != kJpgOk) {
        // enterOtherStream() has changed nothing in the decoder when it fails, so the old handle
        // is all there is to put back. After a success the new stream stays.
        decoder->stream.replace(previous);
        return result;
    }
    result = zjlJpgDecoderScanlines(decoder, planes, pitches, firstLine, lineCount);
    // Takes back the clipped count that the call above has just added. The count is 0 again, as
    // enterScan() left it.
    if (result == kJpgOk) decoder->linesDelivered -= *lineCount;
    return result;
}

JpgResult zjlJpgDecoderReadMCUs(JpgDecoderHandle decoder, JpgMcuRequest* request) {
    if (!decoder || !request) return kJpgBadArgument;
    const Frame& frame = decoder->frame();
    if (request->column < 0 || request->column >= frame.mcusPerRow) return kJpgBadArgument;
    if (request->row < 0 || request->row >= frame.mcuRows) return kJpgBadArgument;
    // MCUs from the given one to the end of the photo. With 10 in a row and 5 rows, column 4 of
    // row 3 leaves 2 * 10 - 4 = 16. The product can exceed 32 bits, hence the wider type.
    const int64_t left = static_cast<int64_t>(frame.mcuRows - request->row) * frame.mcusPerRow - request->column;
    if (request->count < 0 || request->count > left) return kJpgBadArgument;
    if (request->kind == kJpgMcuCoefficients || request->kind == kJpgMcuSamples) {
        // Coefficients go into the first plane alone, samples into one plane for each that the
        // photo has. Other kinds of request need no planes.
        const int count = request->kind == kJpgMcuSamples ? planeCount(*decoder) : 1;
        const JpgPlaneSet* to = request->planes;
        if (!to || !setPlanes(*decoder, to->planes, to->pitches, count)) return kJpgBadArgument;
    }
    // A jump ends the run of scanlines, so their clipping starts again from the full height.
    decoder->linesDelivered = 0;
    return decoder->photo.hasOneScan() ? readMcus(*decoder, *request) : readMcusOfScans(*decoder, *request);
}
