/*
 * Builds one animated GIF from frames that several threads may encode at the same time, while a
 * single caller steps the output forward. Each frame becomes a complete GIF in memory, loses the
 * bytes that may stand in the result just once, and waits in its slot. Stepping writes the slots
 * in order of their numbers, whatever order they were encoded in, then optionally the frames of
 * the way back, then the trailer. Properties and the goal palette are read without the lock, so
 * they have to be set before encoding starts.
 */
#include <algorithm>
#include <mutex>

#include "imagelib/bitmap/owned.h"
#include "imagelib/bitmap/streams.h"
#include "imagelib/components/block.h"
#include "imagelib/gif/gif.h"

namespace {

constexpr int32_t kSlots = 500;
constexpr uint32_t kPrologueBytes = 32;  // what every file begins with: only the first frame's is kept
constexpr uint8_t kTrailer = 0x3B;

// The state goes from empty to taken, ready and written; a failed encode puts it back to empty.
// Bytes and size outlive the writing, because the way back writes the same slots again.
struct Slot {
    enum { kEmpty, kTaken, kReady, kWritten } state = kEmpty;
    Block bytes;
    uint32_t size = 0;
};

}  // namespace

// Owns the goal palette and the slots' bytes. The destructor leaves the manager and the stream
// alone, so they stay the caller's to close.
struct AGIFStepEncoder {
    ~AGIFStepEncoder() { MdUtilsAGIFEncode_DestoryPalette(goal); }

    ZMCMHandle manager = nullptr;
    MStreamHandle stream = nullptr;
    int32_t width = 0, height = 0;
    uint32_t delay = 10;  // 1/100 s
    int32_t loopCount = -1;
    int32_t algorithm = kQuantMedianCut;
    bool usesGoal = false;
    bool runsBack = false;
    AGIFPalette* goal = nullptr;

    // The lock holds the slots' states, the count and the end together. Nobody encodes or writes under it.
    std::mutex lock;
    Slot slots[kSlots];
    // Counts encoded frames, not the highest slot: with slots 0 and 2 ready it is 2 while the
    // cursor waits at 1.
    int32_t frameCount = 0;
    bool ended = false;

    // Only of whoever steps.
    int32_t cursor = 0;
    int32_t backStep = 2;  // how far from the end the next frame of the way back lies
    Result result = kOk;   // once the file is finished or broken
};

namespace {

// A copy of the goal palette may note what it likes: the palette itself is shared by all threads.
Result choosePalette(const AGIFStepEncoder& encoder, const MBITMAP& bitmap, const MBITMAP* mask, void* workArea,
                     AGIFPalette& palette) {
    // The copy still points to the goal's quantiser. The caller made none of its own in this case,
    // so cleaning up after the frame leaves the shared one in place.
    if (encoder.usesGoal) {
        if (!encoder.goal || !encoder.goal->quantiser) return kBadArgument;
        palette = *encoder.goal;
        return kOk;
    }
    if (!palette.quantiser) return kNoMemory;
    // Without a mask the transparency fields keep the zeros that encode() gave them.
    if (!mask)
        return ZMQuant_AsynGetPalette(palette.quantiser, bitmap.plane[0], bitmap.pitch[0], bitmap.width, bitmap.height,
                                      256, palette.palette, workArea);
    return ZMQuant_AsynGetPaletteMask(palette.quantiser, bitmap.plane[0], bitmap.pitch[0], mask->plane[0],
                                      mask->pitch[0], bitmap.width, bitmap.height, 256, palette.palette,
                                      &palette.transparentIndex, &palette.hasTransparency, workArea);
}

// A file of its own, in memory.
Result writeAlone(const AGIFStepEncoder& encoder, MStreamHandle stream, const AGIFPalette& palette,
                  const uint8_t* indices, const MBITMAP& bitmap, int32_t left, int32_t top) {
    AGIFEncoderHandle alone = nullptr;
    ZEL_TRY(MdUtilsAGIFEncode_Create(encoder.manager, stream, encoder.width, encoder.height, &alone));
    MdUtilsAGIFEncode_SetLoopNum(alone, encoder.loopCount);
    // Back to milliseconds: a delay of 10 becomes 100. The limit is what the 16-bit delay field of
    // a GIF can hold.
    MdUtilsAGIFEncode_SetDurationTime(alone, int32_t(std::min(encoder.delay, 65535u)) * 10);
    const Result added =
        MdUtilsAGIFEncode_AddFrameWithData(alone, &palette, indices, 0, bitmap.width, bitmap.height, left, top);
    // Runs even if adding failed, so that the encoder is released; the earlier error wins over the
    // one from closing.
    const Result finished = MdUtilsAGIFEncode_Destroy(alone);
    return added ? added : finished;
}

Result encode(const AGIFStepEncoder& encoder, const MBITMAP& bitmap, const MBITMAP* mask, int32_t left, int32_t top,
              void* workArea, bool isFirst, Slot& slot) {
    if (bitmap.width < 1 || bitmap.height < 1 || bitmap.width > 65535 || bitmap.height > 65535) return kBadArgument;
    // Rows of indices are padded to four bytes: a width of 5 gives a pitch of 8.
    const int32_t pitch = (bitmap.width + 3) & ~3;
    Block indices;
    // Multiplied as size_t because 65536 by 65535 doesn't fit in 32 signed bits.
    if (!indices.reserve(size_t(pitch) * size_t(bitmap.height))) return kNoMemory;
    AGIFPalette palette = {};
    // Only Wu's algorithm works in the caller's area.
    const ZMQuantHandle own = encoder.usesGoal ? nullptr : ZMQuant_CreatePalette(kQuantWu);
    palette.quantiser = own;
    Result result = choosePalette(encoder, bitmap, mask, workArea, palette);
    if (result == kOk)
        result = mask ? MdUtilsAGIFEncode_GetFrameDataByPaletteWithMask(&palette, &bitmap, mask, indices.data(), pitch)
                      : MdUtilsAGIFEncode_GetFrameDataByPalette(&palette, &bitmap, indices.data(), pitch);
    // Comes before the result is looked at, or a failed frame would leak its quantiser.
    ZMQuant_DestroyPalette(own);
    ZEL_TRY(result);

    const OwnedStream stream(memoryStream());
    if (!stream) return kNoMemory;
    ZEL_TRY(writeAlone(encoder, stream, palette, indices.data(), bitmap, left, top));
    // The last byte, the trailer, is cut from every frame, since finish() writes a single one. Of
    // a file of 1000 bytes slot 0 keeps 999, a later slot 1000 - 32 - 1 = 967.
    const uint32_t size = MStreamGetSize(stream), start = isFirst ? 0 : kPrologueBytes;
    // Keeps the unsigned subtraction below from wrapping and leaves at least one byte, so a size
    // of 0 can mean a slot that was not filled.
    if (size <= kPrologueBytes + 1) return kReadFailed;
    slot.size = size - start - 1;
    if (!slot.bytes.reserve(slot.size)) return kNoMemory;
    MStreamSeek(stream, kFromStart, int32_t(start));
    return MStreamRead(stream, slot.bytes.data(), slot.size) == slot.size ? kOk : kReadFailed;
}

Result writeSlot(const AGIFStepEncoder& encoder, const Slot& slot) {
    return MStreamWrite(encoder.stream, slot.bytes.data(), slot.size) == slot.size ? kOk : kWriteFailed;
}

// Must run without the lock, which the steps of the way back take themselves. Success is reported
// as kFinished, not kOk.
Result finish(AGIFStepEncoder& encoder) {
    if (encoder.runsBack) {
        Result result = kOk;
        while (result == kOk) result = MdUtilsAGIFEncode_LoopDataDostep(&encoder, nullptr);
        if (result != kFinished) return result;
    }
    const bool isWhole = MStreamWrite(encoder.stream, &kTrailer, 1) == 1 && MStreamFlush(encoder.stream);
    return isWhole ? kFinished : kWriteFailed;
}

}  // namespace

Result MdMultiThread_CreateGifEncoder(ZMCMHandle manager, MStreamHandle stream, int32_t width, int32_t height,
                                      AGIFStepEncoderHandle* encoder) {
    if (!encoder) return kBadArgument;
    *encoder = nullptr;
    if (!manager || !stream || width < 1 || height < 1 || width > 65535 || height > 65535) return kBadArgument;
    auto* const made = makeIn<AGIFStepEncoder>(nullptr);
    if (!made) return kNoMemory;
    made->manager = manager;
    made->stream = stream;
    made->width = width;
    made->height = height;
    *encoder = made;
    return kOk;
}

Result MdMultiThread_DestoryGifEncoder(AGIFStepEncoderHandle encoder) {
    destroyIn(nullptr, encoder);
    return kOk;
}

Result MdMultiThread_SetGifProp(AGIFStepEncoderHandle encoder, uint32_t id, const void* value, int32_t size) {
    // Ids inside this range that have no case of their own end up in the default branch below.
    if (!encoder || !value || id < kAGIFDuration || id > kAGIFRunsBack) return kBadArgument;
    if (size != 4) return id == kAGIFLoopCount ? kOk : kBadArgument;
    uint32_t number = 0;
    MMemCpy(&number, value, sizeof(number));
    switch (id) {
        case kAGIFDuration:
            // Milliseconds become hundredths, rounded down: 105 gives 10.
            encoder->delay = number / 10;
            break;
        case kAGIFAlgorithm:
            encoder->algorithm = int32_t(number);
            break;
        case kAGIFUsesGoalPalette:
            encoder->usesGoal = number != 0;
            break;
        case kAGIFLoopCount:
            encoder->loopCount = int32_t(number);
            break;
        default:
            encoder->runsBack = number != 0;
            break;
    }
    return kOk;
}

// The property for using a goal palette has to be set first; without it this call just drops the
// palette there was. No frame may be encoding meanwhile, since encoders read the palette without
// the lock.
Result MdMultiThread_SetGoalPaltteInfo(AGIFStepEncoderHandle encoder, const MBITMAP* bitmap, const MBITMAP* mask) {
    if (!encoder || !bitmap || (mask && sizeOf(*bitmap) != sizeOf(*mask))) return kBadArgument;
    AGIFPalette* goal = nullptr;
    Result result = kOk;
    if (encoder->usesGoal) {
        result = mask ? MdUtilsAGIFEncode_CreatePaletteWithMask(bitmap, mask, &goal, encoder->algorithm)
                      : MdUtilsAGIFEncode_CreatePalette(bitmap, &goal, encoder->algorithm);
        // The old palette stays in use if no new one could be made.
        if (!goal) return result;
    }
    MdUtilsAGIFEncode_DestoryPalette(std::exchange(encoder->goal, goal));
    return result;
}

Result MdMultiThread_EncodeGifFrame(AGIFStepEncoderHandle encoder, const MBITMAP* bitmap, const MBITMAP* mask,
                                    int32_t left, int32_t top, int32_t slot, void* workArea, uint32_t last) {
    if (!encoder || !bitmap || slot < 0 || slot >= kSlots || (mask && sizeOf(*bitmap) != sizeOf(*mask)))
        return kBadArgument;
    Slot& own = encoder->slots[slot];
    {
        // Claiming the slot under the lock lets the slow encoding run outside it: a second thread
        // that asks for the same slot is refused.
        const std::lock_guard guard(encoder->lock);
        if (own.state != Slot::kEmpty) return kBadArgument;
        own.state = Slot::kTaken;
    }
    const Result result = encode(*encoder, *bitmap, mask, left, top, workArea, slot == 0, own);
    const std::lock_guard guard(encoder->lock);
    // An empty slot can be tried again after a failure. State, count and end change under one
    // lock, so a stepping thread sees them agree.
    own.state = result == kOk ? Slot::kReady : Slot::kEmpty;
    if (result != kOk) return result;
    ++encoder->frameCount;
    if (last) encoder->ended = true;
    return kOk;
}

// Writes at most one slot a call. kOk also comes back when the next slot isn't ready yet; the
// number in written tells the two apart.
Result MdMultiThread_DoStep(AGIFStepEncoderHandle encoder, int32_t* written) {
    if (!encoder || !written) return kBadArgument;
    *written = encoder->cursor;
    ZEL_TRY(encoder->result);
    if (encoder->cursor >= kSlots) return kBadArgument;
    Slot& slot = encoder->slots[encoder->cursor];
    bool isReady = false;
    {
        const std::lock_guard guard(encoder->lock);
        isReady = slot.state == Slot::kReady;
        // Marked before the bytes go out. A write that fails isn't repeated, as its error is kept
        // and returned by later calls.
        if (isReady) slot.state = Slot::kWritten;
    }
    if (isReady) {
        ZEL_TRY(encoder->result = writeSlot(*encoder, slot));
        *written = ++encoder->cursor;
    }
    {
        const std::lock_guard guard(encoder->lock);
        // The last frame may be announced while earlier ones are still being encoded; the count
        // then exceeds the cursor and the file stays open.
        if (encoder->cursor != encoder->frameCount || !encoder->ended) return kOk;
    }
    return encoder->result = finish(*encoder);
}

Result MdUtilsAGIFEncode_LoopDataDostep(AGIFStepEncoderHandle encoder, int32_t* remaining) {
    if (!encoder) return kBadArgument;
    int32_t count = 0;
    {
        const std::lock_guard guard(encoder->lock);
        count = encoder->frameCount;
    }
    // The position survives between calls, so finish() goes on from where a caller's own steps
    // ended.
    int32_t& step = encoder->backStep;
    // Three frames a call. The first and the last one of the animation aren't repeated.
    for (bool pauses = false; step < count && !pauses; pauses = (step + 1) % 3 == 0) {
        // With 7 frames the first call writes slots 5, 4 and 3 and leaves 2 remaining; the second
        // writes 2 and 1 and returns kFinished. With two frames or fewer nothing is written.
        const Slot& slot = encoder->slots[count - step];
        if (!slot.size) return kBadArgument;
        ZEL_TRY(writeSlot(*encoder, slot));
        // Advances after a successful write, so a failed frame is the next one again.
        ++step;
    }
    if (remaining) *remaining = std::max(count - step, 0);
    return step < count ? kOk : kFinished;
}
