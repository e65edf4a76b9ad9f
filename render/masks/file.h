#pragma once

#include "render/layers/file_pixels.h"
#include "render/masks/drawn.h"

namespace DozezUveraEngine {

class CFileMask final : public CMask, public virtual IFileMask {
public:
    explicit CFileMask(CGlobalContext& context) : CMask(context), m_file(*this, PreparedPixels::Kind::kMask) {}
    CFileMask(const CFileMask& other) : CMask(other), m_file(other.m_file, *this) {}

    MaskType GetMaskType() override { return kFileMask; }
    // Not with a file that cannot be probed, or a drawing: then the layer stays uncut.
    bool IsValid() override;
    Result SetFilePath(const char* path) override;
    Result GetOriSize(int32_t* width, int32_t* height) override;

    Result RequestInternally(const PixelRequest& request) override;
    void CancelInternally() override;

private:
    bool hasFile() const { return m_file.source().exists(); }
    PixelProvider& provider() override;

    CFileDataProvider m_file;
    DrawnCoverage m_rectangle{*this, {}};
};

}  // namespace DozezUveraEngine
