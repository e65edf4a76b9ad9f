#pragma once

#include "imagelib/components/component.h"
#include "imagelib/palette/palette.h"
#include "imagelib/pixels/mbitmap.h"

// Animated GIF files out of bitmaps, and back. The host registers components for GIF files first; without them nothing
// can be made.
//
// Bitmaps have 24 bits a pixel, blue first, whatever their colour id says. A mask is a bitmap of one byte a pixel: 0
// where nothing changed since the frame before, which then shows through.
//
// An encoder belongs to one thread at a time. Palettes are independent of it and of each other, but those of one call
// (MdUtilsAGIFEncode_CreatePalette and ...WithMask) must not be built side by side with Wu's algorithm.

using AGIFEncoderHandle = struct AGIFEncoder*;
using AGIFStepEncoderHandle = struct AGIFStepEncoder*;
using AGIFDecoderHandle = struct AGIFDecoder*;
using GIFFrameDecoderHandle = struct GIFFrameDecoder*;

struct AGIFPalette {
    ZMQuantHandle quantiser;
    uint8_t palette[1024];
    const uint8_t* pixels;  // of the bitmap that the second step works on: it must live as long
    void* workArea;         // between the two steps
    int32_t width;
    int32_t height;
    int32_t pitch;
    uint8_t transparentIndex;
    uint32_t hasTransparency;
};

// Settings of the encoder in steps: four bytes each. Another size is refused, but for the loop count silently ignored.
enum AGIFSetting : uint32_t {
    kAGIFDuration = 240,  // milliseconds
    kAGIFAlgorithm = 241,
    kAGIFUsesGoalPalette = 242,
    kAGIFLoopCount = 243,
    kAGIFRunsBack = 244,  // from the last frame but one back to the second: for frames without masks
};

extern "C" {

// The stream stays the caller's. 2 when a side is beyond 65,535.
ZEL_EXPORT Result MdUtilsAGIFEncode_Create(ZMCMHandle manager, MStreamHandle stream, int32_t width, int32_t height,
                                           AGIFEncoderHandle* encoder);
// Completes the file, and tells when some of it could not be written.
ZEL_EXPORT Result MdUtilsAGIFEncode_Destroy(AGIFEncoderHandle encoder);
// For the frames that follow. Counted in steps of 10 ms, rounded down.
ZEL_EXPORT Result MdUtilsAGIFEncode_SetDurationTime(AGIFEncoderHandle encoder, int32_t milliseconds);
// -1 is for ever, 0 once. Only before the first frame.
ZEL_EXPORT Result MdUtilsAGIFEncode_SetLoopNum(AGIFEncoderHandle encoder, int32_t count);
ZEL_EXPORT Result MdUtilsAGIFEncode_SetAlgorithmType(AGIFEncoderHandle encoder, int32_t algorithm);
ZEL_EXPORT Result MdUtilsAGIFEncode_UsePalette(AGIFEncoderHandle encoder, int32_t value);

// Up to 500 frames, of any size and at any place on the screen.
ZEL_EXPORT Result MdUtilsAGIFEncode_AddFrame(AGIFEncoderHandle encoder, const MBITMAP* bitmap, int32_t left,
                                             int32_t top);
// Indices in rows that are padded to a multiple of 4 bytes. The fourth argument isn't read.
ZEL_EXPORT Result MdUtilsAGIFEncode_AddFrameWithData(AGIFEncoderHandle encoder, const AGIFPalette* palette,
                                                     const uint8_t* indices, uint32_t unused, int32_t width,
                                                     int32_t height, int32_t left, int32_t top);

// Palettes under a mask or in two steps are Wu's, whatever algorithm is asked for: no other can do that.
ZEL_EXPORT Result MdUtilsAGIFEncode_CreatePalette(const MBITMAP* bitmap, AGIFPalette** palette, int32_t algorithm);
ZEL_EXPORT Result MdUtilsAGIFEncode_CreatePaletteWithMask(const MBITMAP* bitmap, const MBITMAP* mask,
                                                          AGIFPalette** palette, int32_t algorithm);
ZEL_EXPORT Result MdUtilsAGIFEncode_CreateAsynPalette(const MBITMAP* bitmap, AGIFPalette** palette, int32_t algorithm);
ZEL_EXPORT Result MdUtilsAGIFEncode_CreateAsynPaletteWithMask(const MBITMAP* bitmap, const MBITMAP* mask,
                                                              AGIFPalette** palette, int32_t algorithm);
ZEL_EXPORT Result MdUtilsAGIFEncode_AsynPaletteProcess(AGIFPalette* palette);
ZEL_EXPORT Result MdUtilsAGIFEncode_AsynPaletteProcessWithMask(AGIFPalette* palette);
ZEL_EXPORT Result MdUtilsAGIFEncode_DestoryPalette(AGIFPalette* palette);

ZEL_EXPORT Result MdUtilsAGIFEncode_GetFrameDataByPalette(const AGIFPalette* palette, const MBITMAP* bitmap,
                                                          uint8_t* indices, int32_t indexPitch);
// Notes in the palette that its first index is transparent.
ZEL_EXPORT Result MdUtilsAGIFEncode_GetFrameDataByPaletteWithMask(AGIFPalette* palette, const MBITMAP* bitmap,
                                                                  const MBITMAP* mask, uint8_t* indices,
                                                                  int32_t indexPitch);
// Clears the mask where the first bitmap is at most 3 levels lighter than the second. 2 when their sizes differ.
ZEL_EXPORT Result MdUtilsMASK_MMBD(const MBITMAP* first, const MBITMAP* second, const MBITMAP* mask);

// Encodes each frame by itself, in any order and on several threads, while one thread steps: it writes them in the
// order of their slots, 0 to 499 without gaps. Settings and goal palette are made before the frames.
ZEL_EXPORT Result MdMultiThread_CreateGifEncoder(ZMCMHandle manager, MStreamHandle stream, int32_t width,
                                                 int32_t height, AGIFStepEncoderHandle* encoder);
ZEL_EXPORT Result MdMultiThread_SetGifProp(AGIFStepEncoderHandle encoder, uint32_t id, const void* value, int32_t size);
// One palette for all frames, once kAGIFUsesGoalPalette is set. The mask may be null, here and below.
ZEL_EXPORT Result MdMultiThread_SetGoalPaltteInfo(AGIFStepEncoderHandle encoder, const MBITMAP* bitmap,
                                                  const MBITMAP* mask);
// The work area has kWuWorkBytes and is cleared by the caller before each frame; each thread needs its own. Without a
// goal palette only. 2 for a slot that has its frame already.
ZEL_EXPORT Result MdMultiThread_EncodeGifFrame(AGIFStepEncoderHandle encoder, const MBITMAP* bitmap,
                                               const MBITMAP* mask, int32_t left, int32_t top, int32_t slot,
                                               void* workArea, uint32_t last);
// 0x80002 when the file is finished. After a failed write all further steps fail.
ZEL_EXPORT Result MdMultiThread_DoStep(AGIFStepEncoderHandle encoder, int32_t* written);
// Up to three frames of the way back; the step above does it by itself. 0x80002 after the last one.
ZEL_EXPORT Result MdUtilsAGIFEncode_LoopDataDostep(AGIFStepEncoderHandle encoder, int32_t* remaining);
ZEL_EXPORT Result MdMultiThread_DestoryGifEncoder(AGIFStepEncoderHandle encoder);

// Reads frame after frame. The frame count may be null, and the output size: our own component keeps the file's.
ZEL_EXPORT Result MdUtilsAGIFDecode_Create(ZMCMHandle manager, MStreamHandle stream, uint32_t colorId,
                                           const __tag_size* outputSize, uint32_t* frameCount,
                                           AGIFDecoderHandle* decoder);
// Draws the next frame over what the bitmap shows; after the last one it fails and changes nothing. The bitmap keeps
// its size and the colour id that was given. A frame that is disposed of to the background leaves zeros in its place.
ZEL_EXPORT Result MdUtilsAGIFDecode_DecodeFrame(AGIFDecoderHandle decoder, const MBITMAP* bitmap);
ZEL_EXPORT Result MdUtilsAGIFDecode_Destroy(AGIFDecoderHandle decoder);

// Plays a file as a viewer shows it, in bitmaps of 24 or 16 bits a pixel. Smaller bitmaps show all of it.
ZEL_EXPORT Result MUtilsGIFDec_Create(ZMCMHandle manager, MStreamHandle stream, GIFFrameDecoderHandle* decoder);
ZEL_EXPORT Result MUtilsGIFDec_Destroy(GIFFrameDecoderHandle decoder);
// From the first frame again.
ZEL_EXPORT Result MUtilsGIFDec_ReSet(GIFFrameDecoderHandle decoder);
// Each output may be null. The loop count is -1 for ever.
ZEL_EXPORT Result MUtilsGIFDec_GetGlobalInfo(GIFFrameDecoderHandle decoder, __tag_size* size, int32_t* loopCount,
                                             uint32_t* frameCount);
// The bitmap is the background and the output, with one size for all calls: put the background back before each of
// them, as frames that are disposed of to the background show it again. 1 means that this call brought no frame: the
// animation begins again, or has ended, or a small frame isn't visible at this size.
ZEL_EXPORT Result MUtilsGIFDec_GetFrameData(GIFFrameDecoderHandle decoder, const MBITMAP* bitmap);
ZEL_EXPORT Result MUtilsGIFDec_GetDelayTime(GIFFrameDecoderHandle decoder, int32_t* milliseconds);
// Shrinks a size into a box. The scale may be null.
ZEL_EXPORT Result MUtilsCalcGIFFitinSize(int32_t mostWidth, int32_t mostHeight, int32_t* width, int32_t* height,
                                         double* scale);

}  // extern "C"
