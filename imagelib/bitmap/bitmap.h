#pragma once

#include "imagelib/bitmap/matrix.h"
#include "imagelib/components/component.h"
#include "imagelib/pixels/mbitmap.h"
#include "imagelib/pixels/sampling.h"

// Photos as bitmaps: allocate, load, edit, save.
//
// Every function answers a result code. The component manager is the one that knows the codecs (MdUtils_CreateZMCM).
// Names that end in 2 take a path in UTF-8 in place of a stream. Streams are put back where they stood.
//
// The bitmap tells a load what to make: its colour id, and its size or 0 x 0 for the picture's own. A null plane 0 is
// allocated, and freed again when the load fails: then the record is all zero. A record that describes memory of
// somebody else is filled in place and never freed.
//
// Colour ids are those of imagelib/pixels/color_id.h, file formats those of component.h; format 0 reads the header.
//
// Without range bits a YUV or grey id means studio range to all conversions, but a JPEG's samples are loaded into it as
// they are. A photo that will be converted or saved is loaded as 0x50001811 or 0x64001000, or its greys change.

struct MImgFileInfo {
    uint32_t fileFormat;
    uint32_t subFormat;  // kSubFormatGifAnimated and its neighbours
    uint32_t width;
    uint32_t height;
    uint32_t bitCount;
};
static_assert(sizeof(MImgFileInfo) == 20);

// How a picture meets a box of another shape. Pictures inside the box keep their size in every mode, except in previews
// from a thumbnail: only kFitInside keeps them small there.
enum MFitMode : int32_t {
    kFitInsideEnlarging = -15,  // all of it, centred
    kFitFill = -14,             // all of the box, the middle of the picture
    kFitPortraitInside = -13,   // portraits as -15, all others as -14
    kFitLandscapeInside = -12,
    kFitInside = -11,
};

enum MThumbnailMode : uint32_t {
    kThumbnailIfLargeEnough = 0,
    kThumbnailNever = 1,
    kThumbnailPreview = 2,  // also a smaller one, enlarged
};

struct MPPFormat;  // imagelib/postprocess/mpp.h
struct MPPParam;

using MdStepLoadHandle = struct MdStepLoadRecord*;
using MdDecoderHandle = struct MdDecoderRecord*;
using MdEncoderHandle = struct MdEncoderRecord*;
using MdBandEncoderHandle = struct MdBandEncoderRecord*;
using MdMagicWandHandle = struct MdMagicWandRecord*;

// Steps 1, 2, ... and at last 100. The answer doesn't matter.
using MdShadowProgress = int32_t (*)(int32_t step, void* user);

extern "C" {

// --- The record

// Zeroed planes in one block, which plane 0 owns. Pitches that are set already are kept. A block that plane 0 held
// before is freed, so clear a record that describes foreign memory first.
ZEL_EXPORT Result MdBitmapAlloc(MBITMAP* bitmap);
// Leaves the record all zero. Not for foreign memory.
ZEL_EXPORT Result MdBitmapFree(MBITMAP* bitmap);

// Colour 0xHHMMLL: HH goes into byte 0 of 0x16000777, into byte 2 of 0x16001777. Under a mask byte of 255 pixels stay
// as they are; the mask begins at the bitmap's corner. Opacity in percent.
ZEL_EXPORT Result MdBitmapFillColor(ZMCMHandle manager, MBITMAP* bitmap, uint32_t color, const __tag_rect* rect,
                                    const MBITMAP* mask, int32_t opacity);
// One colour, given as the bytes 2, 1 and 0 of a 0x16000777 pixel. The second one means JPEG's full range.
ZEL_EXPORT Result MdUtilRGB2YUV(ZMCMHandle manager, uint8_t byte2, uint8_t byte1, uint8_t byte0, uint8_t* y, uint8_t* u,
                                uint8_t* v);
ZEL_EXPORT Result MdUtilRGB2YUV_YCbCr(ZMCMHandle manager, uint8_t byte2, uint8_t byte1, uint8_t byte0, uint8_t* y,
                                      uint8_t* u, uint8_t* v);

// --- Loading

ZEL_EXPORT Result MdBitmapLoad(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, MBITMAP* bitmap);
ZEL_EXPORT Result MdBitmapLoad2(ZMCMHandle manager, const char* path, uint32_t fileFormat, MBITMAP* bitmap);
// The alpha goes into pixels that bring none of their own.
ZEL_EXPORT Result MdBitmapLoadWithAlphaTrans(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat,
                                             MBITMAP* bitmap, uint32_t alpha);
// Only 0 or 255.
ZEL_EXPORT Result MdBitmapLoad2WithAlphaTrans(ZMCMHandle manager, const char* path, uint32_t fileFormat,
                                              MBITMAP* bitmap, uint32_t alpha);
// `fast` takes a shorter way from JPEG to 16 bits.
ZEL_EXPORT Result MdBitmapLoadEx(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, MBITMAP* bitmap,
                                 uint32_t fast);
ZEL_EXPORT Result MdBitmapLoadEx2(ZMCMHandle manager, const char* path, uint32_t fileFormat, MBITMAP* bitmap,
                                  uint32_t fast);
// A rectangle of the picture as it looks at the given size. Packed RGB without alpha only. The stream is put back only
// after a failure.
ZEL_EXPORT Result MdBitmapLoadFilewithCrop(ZMCMHandle manager, MStreamHandle stream, int32_t width, int32_t height,
                                           const __tag_rect* rect, MBITMAP* bitmap);
ZEL_EXPORT Result MdBitmapLoadFilewithCrop2(ZMCMHandle manager, const char* path, int32_t width, int32_t height,
                                            const __tag_rect* rect, MBITMAP* bitmap);
ZEL_EXPORT Result MdBitmapLoadFilewithCropEx(ZMCMHandle manager, MStreamHandle stream, int32_t width, int32_t height,
                                             const __tag_rect* rect, MBITMAP* bitmap);
// Through a decode handle; takes SVG and SWF too, where a host brings a decoder.
ZEL_EXPORT Result MdUtilsLoad(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, MBITMAP* bitmap);
ZEL_EXPORT Result MdUtilsLoad2(ZMCMHandle manager, const char* path, uint32_t fileFormat, MBITMAP* bitmap);

// Transparent pictures are blended over what a 16- or 24-bit bitmap holds; they replace what a 32-bit one holds.
ZEL_EXPORT Result MdBitmapLoadWithTransColor(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat,
                                             MBITMAP* bitmap);
ZEL_EXPORT Result MdBitmapLoadWithTransColor2(ZMCMHandle manager, const char* path, uint32_t fileFormat,
                                              MBITMAP* bitmap);

// The thumbnail in the EXIF data when it is at least as large as the bitmap and has the picture's shape, else the
// picture itself.
ZEL_EXPORT Result MdBitmapLoadFast(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, MBITMAP* bitmap);
ZEL_EXPORT Result MdBitmapLoadFast2(ZMCMHandle manager, const char* path, uint32_t fileFormat, MBITMAP* bitmap);
ZEL_EXPORT Result MdBitmapLoadFastEx(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, MBITMAP* bitmap,
                                     uint32_t fast);
ZEL_EXPORT Result MdBitmapLoadFastEx2(ZMCMHandle manager, const char* path, uint32_t fileFormat, MBITMAP* bitmap,
                                      uint32_t fast);
// The bitmap's size is the box. Packed RGB without alpha only.
ZEL_EXPORT Result MdBitmapLoadWithFitMode(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat,
                                          MBITMAP* bitmap, int32_t fitMode, uint32_t thumbnailMode);
ZEL_EXPORT Result MdBitmapLoadWithFitMode2(ZMCMHandle manager, const char* path, uint32_t fileFormat, MBITMAP* bitmap,
                                           int32_t fitMode, uint32_t thumbnailMode);

// The thumbnail alone; 3 when there is none.
ZEL_EXPORT Result MdBitmapLoadJPEGThumb(ZMCMHandle manager, MStreamHandle stream, MBITMAP* bitmap);
ZEL_EXPORT Result MdBitmapLoadJPEGThumb2(ZMCMHandle manager, const char* path, MBITMAP* bitmap);
ZEL_EXPORT Result MdBitmapLoadJPEGThumbEx(ZMCMHandle manager, MStreamHandle stream, MBITMAP* bitmap, uint32_t fast);
ZEL_EXPORT Result MdBitmapLoadJPEGThumbEx2(ZMCMHandle manager, const char* path, MBITMAP* bitmap, uint32_t fast);
ZEL_EXPORT Result MdImgGetJPEGThumbSize(ZMCMHandle manager, MStreamHandle stream, int32_t* width, int32_t* height);
// The bitmap's size is the box and becomes the size of the outcome; a block that it owns is freed. Any failure leaves
// the record all zero. Reads the stream where it stands. kFitInside is refused.
ZEL_EXPORT Result MdImgGetJPEGThumb(ZMCMHandle manager, MStreamHandle stream, MBITMAP* bitmap, int32_t fitMode,
                                    uint32_t shrink);

// --- Loading in steps, for JPEG

// Each step brings 16 lines. The scale is 1, 2, 4 or 8, the resampling 0 to 2. A step that fails has ended the load:
// its handle is gone. Ending early leaves the bitmap as it was.
ZEL_EXPORT Result MdBitmapLoadStart(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, MBITMAP* bitmap,
                                    uint32_t scale, uint32_t resample, MdStepLoadHandle* load, uint32_t* steps);
// Straight into the bitmap; ending early leaves the rest of it as it was.
ZEL_EXPORT Result MdBitmapLoadStartEx(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, MBITMAP* bitmap,
                                      uint32_t scale, uint32_t resample, MdStepLoadHandle* load, uint32_t* steps,
                                      uint32_t throughYuv);
// The tables have 256 offsets for chroma, by luma. Either may be null.
ZEL_EXPORT Result MdBitmapLoadStartExWithUVOffsetTable(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat,
                                                       MBITMAP* bitmap, uint32_t scale, uint32_t resample,
                                                       MdStepLoadHandle* load, uint32_t* steps, uint32_t throughYuv,
                                                       const int32_t* tableU, const int32_t* tableV);
ZEL_EXPORT Result MdBitmapLoadDoStep(MdStepLoadHandle load);
ZEL_EXPORT Result MdBitmapLoadEnd(MdStepLoadHandle load);

// The scaled picture band by band, from the top. Without a size it keeps its own.
ZEL_EXPORT Result MdDecoder_Create(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat,
                                   const __tag_size* size, uint32_t colorId, MdDecoderHandle* decoder);
ZEL_EXPORT Result MdDecoder_Scanlines(MdDecoderHandle decoder, MBITMAP* band);
ZEL_EXPORT Result MdDecoder_Destroy(MdDecoderHandle decoder);

// --- Saving. BMP needs an encoder that the host registers. A path's old file stays until the new one is complete.

// JPEG quality 90.
ZEL_EXPORT Result MdBitmapSave(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, const MBITMAP* bitmap);
ZEL_EXPORT Result MdBitmapSave2(ZMCMHandle manager, const char* path, uint32_t fileFormat, const MBITMAP* bitmap);
// The colour id is what the file holds, as far as its format can.
ZEL_EXPORT Result MdBitmapSaveEx(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat, const MBITMAP* bitmap,
                                 uint32_t quality, uint32_t colorId);
ZEL_EXPORT Result MdBitmapSaveEx2(ZMCMHandle manager, const char* path, uint32_t fileFormat, const MBITMAP* bitmap,
                                  uint32_t quality, uint32_t colorId);

// A JPEG band by band, from the top; all but the last have a multiple of 16 lines.
ZEL_EXPORT Result MdEncoder_Create(ZMCMHandle manager, MStreamHandle stream, uint32_t fileFormat,
                                   const __tag_size* size, uint32_t colorId, MdEncoderHandle* encoder);
ZEL_EXPORT Result MdEncoder_Scanlines(MdEncoderHandle encoder, const MBITMAP* band);
// Completes the file; a failure to write it is the answer.
ZEL_EXPORT Result MdEncoder_Destroy(MdEncoderHandle encoder);

// Bands of one JPEG in streams of their own, which threads can make side by side, and which are then joined.
ZEL_EXPORT Result MdMultiThread_CreateEncoder(int32_t width, int32_t height, uint32_t fileFormat, int32_t quality,
                                              MdBandEncoderHandle* encoder);
ZEL_EXPORT Result MdMultiThread_Encode(ZMCMHandle manager, MdBandEncoderHandle encoder, MStreamHandle stream,
                                       const MBITMAP* bitmap, const int32_t* firstLine, const int32_t* lineCount);
ZEL_EXPORT Result MdMultiThread_AttachStream(MdBandEncoderHandle encoder, MStreamHandle output, MStreamHandle first,
                                             MStreamHandle second);
ZEL_EXPORT Result MdMultiThread_DestoryEncoder(MdBandEncoderHandle encoder);

// --- Editing. One pass from a rectangle into a rectangle: turned, mirrored, resampled, in the other's colour id.

// First the rotation (0, 90, 180, 270 clockwise), then the flip (kFlip...).
ZEL_EXPORT Result MdBitmapCropRotFlipResample(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination,
                                              const __tag_rect* sourceRect, const __tag_rect* destinationRect,
                                              uint32_t rotation, uint32_t flip);
ZEL_EXPORT Result MdBitmapCropResample(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination,
                                       const __tag_rect* sourceRect, const __tag_rect* destinationRect);
ZEL_EXPORT Result MdBitmapCropRotFlipResampleEx_Dither(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination,
                                                       const __tag_rect* sourceRect, const __tag_rect* destinationRect,
                                                       uint32_t rotation, uint32_t flip, uint32_t dither);
ZEL_EXPORT Result MdBitmapCropRotFlipResampleEx(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination,
                                                const __tag_rect* sourceRect, const __tag_rect* destinationRect,
                                                uint32_t rotation, uint32_t flip, uint32_t dither);
ZEL_EXPORT Result MdBitmapFlip(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination, uint32_t flip);
ZEL_EXPORT Result MdBitmapRotate(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination, uint32_t rotation);
ZEL_EXPORT Result MdBitmapCrop(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination, const __tag_rect* rect);
ZEL_EXPORT Result MdBitmapResample(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination);
ZEL_EXPORT Result MdBitmapResampleEx(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination, uint32_t dither);
// As the two above, for bitmaps of equal size only.
ZEL_EXPORT Result MdBitmapColorConvert(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination);
ZEL_EXPORT Result MdBitmapColorConvertEx(ZMCMHandle manager, const MBITMAP* source, MBITMAP* destination,
                                         uint32_t dither);

// Blends a picture of the same colour id over the bitmap, opacity in percent. A mask byte of 255 leaves a pixel alone.
// Both positions are in the bitmap's pixels; a mask without one begins at the bitmap's corner.
ZEL_EXPORT Result MdBitmapMerge(ZMCMHandle manager, MBITMAP* bitmap, const MBITMAP* picture, const tagPOINT* position,
                                const MBITMAP* mask, const tagPOINT* maskPosition, int32_t opacity);

// --- Masks: 8 bits a pixel

// How close each pixel of a 0x16000777 image is to colour B (255) and to colour A (0).
ZEL_EXPORT Result MdGetMaskBuffer(const MBITMAP* image, uint32_t colorA, uint32_t colorB, MBITMAP* mask);

// `select` draws the shape with 255 on 0, else with 0 on 255.
ZEL_EXPORT Result MdEllipse2Mask(ZMCMHandle manager, int32_t width, int32_t height, const __tag_rect* ellipse,
                                 MBITMAP* mask, uint32_t select);
// The mask is a region of the width x height area.
ZEL_EXPORT Result MdEllipse2Mask2(ZMCMHandle manager, int32_t width, int32_t height, const __tag_rect* ellipse,
                                  MBITMAP* mask, const __tag_rect* region, uint32_t select);
// A polygon, in a space of the given size that is scaled to the mask.
ZEL_EXPORT Result MdPoint2Mask(ZMCMHandle manager, int32_t width, int32_t height, const tagPOINT* points, int32_t count,
                               MBITMAP* mask, uint32_t select);

// Blends the pattern (0x16000777, repeated; null is black) into the image: where the mask is above 128, or inside or
// around the rectangle.
ZEL_EXPORT Result MdDrawShadowWithMask(MBITMAP* image, const MBITMAP* mask, const MBITMAP* pattern, int32_t opacity,
                                       MdShadowProgress progress, void* user);
ZEL_EXPORT Result MdDrawShadowWithRect(MBITMAP* image, const __tag_rect* rect, const MBITMAP* pattern, int32_t opacity,
                                       uint32_t inside, MdShadowProgress progress, void* user);

// Selects the connected pixels whose colour is like that of a seed. Mask and edge points belong to the wand; the next
// selection replaces them. *wand must be null before.
ZEL_EXPORT Result MdCreateMagicWand(ZMCMHandle manager, const MBITMAP* image, MdMagicWandHandle* wand);
ZEL_EXPORT Result MdGetMagicMask(MdMagicWandHandle wand, const tagPOINT* seed, int32_t tolerance, uint32_t select,
                                 MBITMAP** mask, tagPOINT** edge, void* reserved, int32_t* edgeCount);
ZEL_EXPORT Result MdDestroyMagicWand(MdMagicWandHandle wand);

// --- Files

ZEL_EXPORT Result MdGetImgFileFormat(ZMCMHandle manager, MStreamHandle stream, uint32_t* fileFormat);
ZEL_EXPORT Result MdGetImgFileInfo(ZMCMHandle manager, MStreamHandle stream, MImgFileInfo* info);
// MImgGetFileInfo under a second name.
ZEL_EXPORT Result MdUtilsImgGetFileInfo(ZMCMHandle manager, MStreamHandle stream, uint32_t* format, __tag_size* size,
                                        uint32_t* subFormat, int32_t* bitCount);
ZEL_EXPORT uint32_t MdUtils_bSupportedFileFormat(uint32_t fileFormat);  // 1 or 0
ZEL_EXPORT Result MdUtilsImgIsTransparent(ZMCMHandle manager, MStreamHandle stream, uint32_t* transparent);

// Writes a JPEG anew at another size. With a budget in bytes above 0 it finds the highest quality that keeps it.
ZEL_EXPORT Result MdFileResize(ZMCMHandle manager, const char* source, int32_t width, int32_t height, int32_t budget,
                               const char* destination);
ZEL_EXPORT Result MdFileResizeStream(ZMCMHandle manager, MStreamHandle source, int32_t width, int32_t height,
                                     int32_t budget, MStreamHandle destination);
// Cuts a rectangle out of a JPEG, seen at the given size, into a JPEG, PNG or BMP.
ZEL_EXPORT Result MdBitmapJpgFileCrop(ZMCMHandle manager, MStreamHandle source, int32_t width, int32_t height,
                                      const __tag_rect* rect, uint32_t fileFormat, MStreamHandle destination);
ZEL_EXPORT Result MdBitmapJpgFileCrop2(ZMCMHandle manager, const char* source, int32_t width, int32_t height,
                                       const __tag_rect* rect, uint32_t fileFormat, const char* destination);
// Turns a JPEG clockwise (0, 90, 180, 270), then mirrors it (1 left to right, 2 top to bottom): without loss when its
// size is a multiple of its MCUs, else it is encoded anew at quality 85. Metadata go along, but not what stands behind
// the picture's end: further pictures, and records in a trailer. Only the manager of MdUtils_CreateZMCM has the editor
// for it. The destination may be the source. Another one keeps what it has behind the new picture, unless that ends
// with a record of the photo that stood there. An open file is exchanged for a new one as a whole; only where none can
// be made beside it is it written over, and then must not be interrupted.
ZEL_EXPORT Result MdFileRotateFlip(ZMCMHandle manager, MStreamHandle source, MStreamHandle destination, uint32_t angle,
                                   uint32_t flip);
ZEL_EXPORT Result MdFileRotateFlip2(ZMCMHandle manager, const char* source, const char* destination, uint32_t angle,
                                    uint32_t flip);

// Where the scaled copy of an image file is cached; makes no file. With both roots the image's folder is moved from the
// old one to the new one.
ZEL_EXPORT Result MdGetCacheFile(const char* path, const char* oldRoot, const char* newRoot, int32_t width,
                                 int32_t height, char* cachePath, int32_t bytes);
// Cuts a path back to its folder, in place. Answers where the last separator was, or -1.
ZEL_EXPORT int32_t TransFolderPath(char* path);

// Times the codecs on a file, 1 to 30 runs each, and adds a report to the log. Log and encode path may be null.
ZEL_EXPORT Result MdUtilsBenchmark(const char* path, uint32_t save, const uint32_t* quality, int32_t width,
                                   int32_t height, uint32_t colorId, const char* logPath, int32_t runs);
ZEL_EXPORT Result MdUtilsBenchmarkEx(const char* path, const char* encodePath, const uint32_t* quality, int32_t width,
                                     int32_t height, uint32_t colorId, const char* logPath, int32_t runs);

// --- Helpers

// A code that isn't in the list becomes the list's first.
ZEL_EXPORT Result MdUtilConvertErrorCode(uint32_t code, const uint32_t* list, int32_t count);
ZEL_EXPORT uint32_t MdUtilIsRectValid(const __tag_rect* rect, int32_t width, int32_t height);  // 1 or 0
ZEL_EXPORT void MdUtilFlipUpDownRect(int32_t height, __tag_rect* rect);
// What a conversion between two rectangles is planned with; a null rectangle is the whole bitmap.
ZEL_EXPORT Result MdUtilInitPPPara(const MBITMAP* source, const MBITMAP* destination, const __tag_rect* sourceRect,
                                   const __tag_rect* destinationRect, MPPParam* param, MPPFormat* sourceFormat,
                                   MPPFormat* destinationFormat);
// All of the source, from its start, to where the destination stands. Without a destination it is only read.
ZEL_EXPORT Result MdUtilCopyStream(MStreamHandle source, MStreamHandle destination);

ZEL_EXPORT Result MdUtilsAddLogo(MBITMAP* bitmap, int32_t x, int32_t y);
ZEL_EXPORT Result MdUtilsGetLogoSize(int32_t* width, int32_t* height);
ZEL_EXPORT Result MdUtilAddLogoEx(const MBITMAP* bitmap);  // draws nothing: tells whether the colour id is known

// Second names of MdUtilsNewColorID2Old and MdUtilsJpgEncoderAttachStream.
ZEL_EXPORT uint32_t MdUtilPixelFormatNew2Old(uint32_t colorId);
ZEL_EXPORT Result MdUtilsJpgAttachStream(void* first, uint32_t* firstBytes, uint32_t joinable, const void* second,
                                         uint32_t secondBytes, uint32_t capacity);

// Its name carries the version of the bitmap functions.
ZEL_EXPORT void Label_mdutils_4_0_48_05122011();

}  // extern "C"
