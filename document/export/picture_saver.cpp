/*
 * Encodes one bitmap into a file or a stream through an editor handle that is kept between calls.
 * The start sets source and destination and learns the number of steps; later calls spend one
 * each, and the call that spends the last also closes the save. Stepping before a start that
 * succeeded answers kNotReady, as does stepping again after the end.
 */
#include "document/export/picture_saver.h"

#include "document/util/texts.h"

namespace ProjectEngine {

PictureSaver::~PictureSaver() {
    // A save left halfway is closed before its editor goes.
    if (m_running) end();
    if (m_editor) MIMG_Destroy(m_editor);
}

Result PictureSaver::start(const MBITMAP& bitmap, const ImageOutput& output) {
    if (output.kind != kMediumFile && output.kind != kMediumStream) return kUnsupported;
    if (!m_codecs) return kNoMemory;
    ZEL_TRY(MIMG_CreateEx(nullptr, nullptr, m_codecs, 0, &m_editor));
    ZEL_TRY(MIMG_Init(m_editor, kImageBitmap, kFormatBitmap, &bitmap));
    const bool toFile = output.kind == kMediumFile;
    const CQuvStringA path(toFile ? output.path : nullptr);
    const void* destination = toFile ? static_cast<const void*>(path.c_str()) : output.stream;
    ZEL_TRY(MIMG_SaveStart(m_editor, toFile ? kImageFile : kImageStream, output.format, destination,
                           static_cast<uint32_t>(output.quality), &m_stepsLeft));
    m_running = true;
    return kOk;
}

Result PictureSaver::step() {
    if (!m_running) return kNotReady;
    if (m_stepsLeft > 0) {
        const Result result = MIMG_SaveDoStep(m_editor);
        if (result != kOk && result != kFinished) return result;
        // With three steps left, two calls answer kOk and the third goes on to end().
        if (--m_stepsLeft > 0) return kOk;
    }
    ZEL_TRY(end());
    return kFinished;
}

// A full disk may show only here: the steps write into a buffer.
Result PictureSaver::end() {
    // Cleared before the close can fail, so that the destructor does not close a second time.
    m_running = false;
    uint32_t complete = 0;
    ZEL_TRY(MIMG_SaveEnd(m_editor, &complete));
    return complete ? kOk : kFailed;
}

Result savePicture(const MBITMAP& bitmap, const ImageOutput& output) {
    PictureSaver saver;
    Result result = saver.start(bitmap, output);
    while (result == kOk) result = saver.step();
    return result == kFinished ? kOk : result;
}

}  // namespace ProjectEngine
