/*
 * Takes a mask from a picture file, or from a plain rectangle as long as there is no file.
 * provider() chooses anew at each call.
 */
#include "render/masks/file.h"

namespace DozezUveraEngine {

PixelProvider& CFileMask::provider() {
    if (hasFile()) return m_file;
    return m_rectangle;
}

bool CFileMask::IsValid() {
    uint32_t format;
    return !hasFile() || (m_file.source().GetFileFormat(&format) == kOk && !isVectorFormat(format));
}

Result CFileMask::SetFilePath(const char* path) {
    if (!MStreamFileExistsS(path)) return kOk;
    // Once the file is set, provider() no longer leads to the rectangle, so its pixels have to go
    // now.
    m_rectangle.Release();
    return m_file.SetFilePath(path);
}

Result CFileMask::GetOriSize(int32_t* width, int32_t* height) {
    if (hasFile()) return m_file.source().GetOrigSize(width, height);
    if (!width || !height) return kBadArgument;
    const __tag_rect box = boundingBox();
    *width = widthOf(box);
    *height = heightOf(box);
    return kOk;
}

// The rectangle is drawn anew for each request.
Result CFileMask::RequestInternally(const PixelRequest& request) {
    if (request.maskColorId || !IsSupported(request.colorId)) return kUnsupported;
    m_rectangle.Release();
    return CMask::RequestInternally(request);
}

void CFileMask::CancelInternally() {
    // The base class reaches just the current provider; this also clears the rectangle's request.
    m_rectangle.Release();
    CMask::CancelInternally();
}

}  // namespace DozezUveraEngine
