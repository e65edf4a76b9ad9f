#pragma once

#include "document/records.h"
#include "document/util/image_info.h"
#include "imaging/editor/mimg.h"

namespace ProjectEngine {

// Writes one bitmap into a file or a stream, in steps. Unless the last step answers kFinished, an old file is whole.
class PictureSaver {
public:
    PictureSaver() = default;
    PictureSaver(const PictureSaver&) = delete;
    PictureSaver& operator=(const PictureSaver&) = delete;
    ~PictureSaver();

    // Once. The bitmap must outlive this object.
    Result start(const MBITMAP& bitmap, const ImageOutput& output);
    // 0 while work remains, kFinished when the picture stands complete.
    Result step();

private:
    Result end();

    Codecs m_codecs;
    MIMG_HANDLE m_editor = nullptr;
    bool m_running = false;
    int32_t m_stepsLeft = 0;
};

// All steps at once.
Result savePicture(const MBITMAP& bitmap, const ImageOutput& output);

}  // namespace ProjectEngine
