#include <algorithm>

#include "imagelib/bitmap/decoding.h"
#include "imagelib/bitmap/encoding.h"
#include "imagelib/bitmap/jpeg_metadata.h"
#include "imagelib/components/manager.h"
#include "imagelib/components/stream_reader.h"
#include "imagelib/exif/exif.h"
#include "imagelib/exif/zelm.h"
#include "platform/new_file.h"
#include "platform/stream.h"

namespace {

// By angle, then by flip.
constexpr MTransform kTransforms[4][3] = {
    {kTransformNone, kTransformMirror, kTransformFlip},
    {kTransformRotate90, kTransformTranspose, kTransformTransverse},
    {kTransformRotate180, kTransformFlip, kTransformMirror},
    {kTransformRotate270, kTransformTransverse, kTransformTranspose},
};

// Where a rectangle of the turned picture lies in the source.
__tag_rect s_GetSourceImageRect(MTransform transform, __tag_size source, const __tag_rect& turned) {
    const auto [l, t, r, b] = turned;
    const auto [w, h] = source;
    switch (transform) {
        case kTransformMirror:
            return {w - r, t, w - l, b};
        case kTransformFlip:
            return {l, h - b, r, h - t};
        case kTransformRotate90:
            return {t, h - r, b, h - l};
        case kTransformRotate180:
            return {w - r, h - b, w - l, h - t};
        case kTransformRotate270:
            return {w - b, l, w - t, r};
        case kTransformTranspose:
            return {t, l, b, r};
        case kTransformTransverse:
            return {w - b, h - r, w - t, h - l};
        default:
            return turned;
    }
}

class LosslessEditor {
public:
    LosslessEditor() = default;
    ~LosslessEditor() { close(kOk); }
    LosslessEditor(const LosslessEditor&) = delete;
    LosslessEditor& operator=(const LosslessEditor&) = delete;

    Result open(ZMCMHandle manager, MStreamHandle source, MStreamHandle output) {
        if (ZMCM_CreateComponent(manager, kJpegEditor, &m_component) != kOk || !m_component) return kBadArgument;
        MEditorCreateInfo info = {1, source, output};
        return table().Init(m_component, &info);
    }
    const MEditorTable& table() const { return editorTable(m_component); }
    MComponentHandle component() const { return m_component; }

    template <class Value>
    Result get(uint32_t id, Value& value) const {
        return table().GetProp(m_component, id, &value, sizeof(value));
    }
    template <class Value>
    Result set(uint32_t id, Value value) const {
        return table().SetProp(m_component, id, &value, sizeof(value));
    }

    // Completes the file. The answer is the first failure.
    Result close(Result result) {
        if (!m_component) return result;
        const uint32_t ended = table().Destroy(std::exchange(m_component, nullptr));
        return result == kOk ? ended : result;
    }

private:
    MComponentHandle m_component = nullptr;
};

struct Job {
    ZMCMHandle manager;
    MStreamHandle source, output;
    PhotoTurn turn;
    uint32_t colorId = 0;
    __tag_size image = {}, mcu = {};
    Block metadata = Block();
    uint32_t metadataBytes = 0;

    __tag_size turnedSize() const { return turn.exchangesSides() ? __tag_size{image.cy, image.cx} : image; }
    // Bands of the result are one MCU high.
    int32_t bandLines() const { return turn.exchangesSides() ? mcu.cx : mcu.cy; }
    bool isWhole() const { return image.cx % mcu.cx == 0 && image.cy % mcu.cy == 0; }
};

Result readFacts(const LosslessEditor& editor, Job& job) {
    uint32_t oldColor = 0;
    ZEL_TRY(editor.get(kEditorColor, oldColor));
    ZEL_TRY(editor.get(kEditorOutputSize, job.image));
    ZEL_TRY(editor.get(kEditorMcuSize, job.mcu));
    job.colorId = MdUtilsOldColorID2New(oldColor);
    return std::min({job.image.cx, job.image.cy, job.mcu.cx, job.mcu.cy}) < 1 ? kBadArgument : kOk;
}

// Moves coefficients, and never computes a pixel.
Result turnCoefficients(const LosslessEditor& editor, const Job& job) {
    const MEditorTable& table = editor.table();
    const MComponentHandle component = editor.component();
    const __tag_size size = job.turnedSize();
    const int32_t lines = job.bandLines();
    const __tag_rect first =
        s_GetSourceImageRect(job.turn.transform, job.image, {0, 0, size.cx, std::min(lines, size.cy)});
    MEditorData from = {}, to = {};
    from.kind = MEditorDataKind::kCoefficients;
    ZEL_TRY(table.GetDataInfo(component, &first, &from));
    to = from;
    if (job.turn.exchangesSides()) {
        std::swap(to.width[0], to.height[0]);
        const int64_t pitch = int64_t{from.pitch[0]} * (from.height[0] / job.mcu.cy);
        if (pitch > INT32_MAX / 2) return kNoMemory;
        to.pitch[0] = int32_t(pitch);
    }
    Block buffer;
    if (to.pitch[0] < 1 || !buffer.reserve(size_t(to.pitch[0]) * 2)) return kNoMemory;
    to.plane[0] = buffer.data();
    from.plane[0] = buffer.data() + to.pitch[0];

    if (job.metadataBytes)
        ZEL_TRY(table.SetProp(component, kEditorUserHeader, job.metadata.data(), int32_t(job.metadataBytes)));
    ZEL_TRY(editor.set(kEditorRegion, __tag_rect{0, 0, job.image.cx, job.image.cy}));
    ZEL_TRY(editor.set(kEditorTransform, uint32_t{job.turn.transform}));
    ZEL_TRY(editor.set(kEditorOutputSize, size));
    for (int32_t top = 0; top + lines <= size.cy; top += lines) {
        const __tag_rect region = s_GetSourceImageRect(job.turn.transform, job.image, {0, top, size.cx, top + lines});
        ZEL_TRY(table.ReadDataToMemory(component, &region, &from));
        const bool turns = job.turn.transform != kTransformNone;
        if (turns) ZEL_TRY(table.RotateData(component, &from, &to));
        ZEL_TRY(table.WriteDataFromMemory(component, turns ? &to : &from));
    }
    return kOk;
}

// So many whole bands that their pixels stay within some megabytes, and at least one.
int32_t windowLines(const Job& job) {
    constexpr int64_t kWindowPixels = 8 << 20;
    const int32_t lines = job.bandLines();
    return int32_t(std::max<int64_t>(kWindowPixels / (int64_t{job.turnedSize().cx} * lines), 1)) * lines;
}

// A photo with several scans costs a pass over all of them whenever columns are read, so many bands are read at once.
Result turnBands(const Job& job, CodecDecoder& decoder, CodecEncoder& encoder) {
    const __tag_size size = job.turnedSize();
    const int32_t lines = job.bandLines(), most = std::min(windowLines(job), std::max(size.cy / lines, 1) * lines);
    // A window that begins between two chroma samples may touch one more of them.
    const int32_t room = most + 2;
    OwnedBitmap from, to;
    const bool exchanges = job.turn.exchangesSides();
    ZEL_TRY(from.allocate(job.colorId, exchanges ? room : size.cx, exchanges ? size.cx : room));
    ZEL_TRY(to.allocate(turnedColor(job.colorId, job.turn), size.cx, lines + 2));
    for (int32_t start = 0; start < size.cy;) {
        // What remains below the last whole band is a window of its own: bands then begin at whole chroma samples of
        // their window, from whichever side they are counted.
        const int32_t left = size.cy - start, end = start + std::min(most, left < lines ? left : left / lines * lines);
        const __tag_rect window = s_GetSourceImageRect(job.turn.transform, job.image, {0, start, size.cx, end});
        decoder.set(kPropOutputRegion, window);
        int32_t first = window.top, count = heightOf(window);
        ZEL_TRY(decoder.lines(planesOf(from), &first, &count));
        for (int32_t top = start; top < end; top += lines) {
            const int32_t bottom = std::min(top + lines, end);
            const __tag_rect part = s_GetSourceImageRect(job.turn.transform, job.image, {0, top, size.cx, bottom});
            const __tag_rect read = {part.left - window.left, part.top - window.top, part.right - window.left,
                                     part.bottom - window.top};
            const __tag_rect written = {0, 0, size.cx, bottom - top};
            ZEL_TRY(
                MdBitmapCropRotFlipResample(job.manager, &from, &to, &read, &written, job.turn.angle, job.turn.flip));
            ZEL_TRY(encoder.encode(to, bottom - top));
        }
        start = end;
    }
    return kOk;
}

// For sizes that end within an MCU.
Result turnPixels(const Job& job) {
    MStreamSeek(job.source, kFromStart, 0);
    CodecDecoder decoder;
    ZEL_TRY(MCodec_DecodeCreate(job.manager, job.source, kJpegDecoder, &decoder.handle));
    askForSize(decoder, kFormatJpeg, job.image);
    ZEL_TRY(askForColor(decoder, job.colorId));
    const uint32_t turnedId = turnedColor(job.colorId, job.turn);
    CodecEncoder encoder;
    Result result = encoder.open(job.manager, job.output, kFormatJpeg, job.turnedSize(), turnedId);
    if (result == kOk) result = encoder.takeColor(turnedId);
    if (result == kOk && job.metadataBytes)
        result = encoder.setBytes(kPropUserHeader, job.metadata.data(), job.metadataBytes);
    if (result == kOk) result = turnBands(job, decoder, encoder);
    return encoder.close(result);
}

Result run(Job& job) {
    uint32_t format = kFormatUnknown;
    ZEL_TRY(MdGetImgFileFormat(job.manager, job.source, &format));
    if (format != kFormatJpeg) return kBadArgument;
    // The editor moves about in the file, and finds its way by an index. The setting stays for the next call.
    const uint32_t interval = 1;
    ZMCM_SetGlobalData(job.manager, kSharedJpegIndexInterval, &interval, sizeof interval);
    MStreamSeek(job.source, kFromStart, 0);
    LosslessEditor editor;
    ZEL_TRY(editor.open(job.manager, job.source, job.output));
    ZEL_TRY(readFacts(editor, job));
    ZEL_TRY(makeTurnedMetadata(job.manager, job.source, job.turn, job.colorId, job.turnedSize(), job.isWhole(),
                               job.metadata, &job.metadataBytes));
    if (job.isWhole()) return editor.close(turnCoefficients(editor, job));
    editor.close(kOk);
    MStreamSeek(job.output, kFromStart, 0);
    MStreamSetSize(job.output, 0);
    return turnPixels(job);
}

// Into an empty stream.
Result turnInto(ZMCMHandle manager, MStreamHandle source, MStreamHandle output, uint32_t angle, uint32_t flip) {
    const uint32_t known = flip > kFlipVertical ? kFlipNone : flip;
    Job job = {manager, source, output, {angle, known, kTransforms[angle / 90][known]}};
    const KeepPosition keep(source);
    ZEL_TRY(run(job));
    // The editor fills up what a cut photo lacks. Here the rest may well exist.
    return source->lostReads() ? kReadFailed : kOk;
}

// Records at the end of a stream count as those of the photo at its start.
bool endsWithRecord(MStreamHandle stream) {
    uint32_t start = 0;
    MeExtExifInfo* record = nullptr;
    const bool isFound = sGotoEOISegment(stream, &start) == kOk || MeGetExtExifInfo(stream, &record) == kOk;
    MeFreeExtExifInfo(record);
    return isFound;
}

bool isTurn(uint32_t angle, uint32_t flip) { return angle % 90 == 0 && angle <= 270 && (angle || flip); }

}  // namespace

Result MdFileRotateFlip(ZMCMHandle manager, MStreamHandle source, MStreamHandle destination, uint32_t angle,
                        uint32_t flip) {
    if (!manager || !source || !destination || !isTurn(angle, flip)) return kBadArgument;
    // In memory first: a failure must not cost the old file, which may be the source itself.
    const OwnedStream output(memoryStream());
    if (!output) return kNoMemory;
    ZEL_TRY(turnInto(manager, source, output, angle, flip));
    const KeepPosition keep(destination);
    if (MStreamSeek(destination, kFromStart, 0) != 0) return kSeekFailed;
    ZEL_TRY(MdUtilCopyStream(output, destination));
    // A record that ended the old photo would be taken for one of the new photo, and may reach into it; also where two
    // handles have one file open. Where a stream cannot be cut, the photo is whole all the same.
    if (source == destination || endsWithRecord(destination)) MStreamSetSize(destination, MStreamGetSize(output));
    return kOk;
}

Result MdFileRotateFlip2(ZMCMHandle manager, const char* source, const char* destination, uint32_t angle,
                         uint32_t flip) {
    if (!manager || !source || !destination || !isTurn(angle, flip)) return kBadArgument;
    const OwnedStream from(MStreamOpenFromFileS(source, kOpenToRead));
    if (!from) return kBadArgument;
    NewFile to(destination);
    if (!to.stream()) return kBadArgument;
    const Result result = turnInto(manager, from, to.stream(), angle, flip);
    return result == kOk && !to.commit() ? kWriteFailed : result;
}
