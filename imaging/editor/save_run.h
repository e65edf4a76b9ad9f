#pragma once

#include <memory>
#include <vector>

#include "imaging/editor/bitmaps.h"
#include "imaging/editor/services.h"
#include "platform/new_file.h"

// A save on its way: bands of the edited photo, one a step, into an encoder or a bitmap.
struct SaveRun {
    __tag_size size = {};  // of the outcome
    int32_t bandHeight = 0;
    int32_t steps = 0;
    int32_t done = 0;
    PixelFormat format;

    MBITMAP bitmap = {};  // the destination, unless there is an encoder

    SharedBitmap band;
    std::unique_ptr<NewFile> file;   // beside the old one until all is written
    MStreamHandle stream = nullptr;  // of the file, or the caller's
    MIEncHandle encoder = nullptr;
    std::vector<uint8_t> exif;  // the encoder reads it until the end

    bool useBackup = false, updateBackup = false;  // as they were before

    SaveRun() = default;
    ~SaveRun() { MUtils_JPGEncodeDestory(encoder); }
    SaveRun(const SaveRun&) = delete;
    SaveRun& operator=(const SaveRun&) = delete;
};

// The edited photo at its own size, as much of it as the bitmap has room for.
Result MImgSave2Bitmap(MIMG_HANDLE image, MBITMAP* bitmap);
