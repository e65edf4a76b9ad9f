/*
 * A photo layer that passes its file, stream and size calls on to one pixel provider, which holds
 * the source and makes the pixels. Beside it the layer keeps the state of a second job, the
 * stepped read of the zoomed original, which shares that source.
 */
#pragma once

#include "render/layers/file_pixels.h"
#include "render/layers/layer.h"

namespace DozezUveraEngine {

class CFileLayer final : public CLayer, public virtual IFileLayer {
public:
    explicit CFileLayer(CGlobalContext& context) : CLayer(context), m_pixels(*this, PreparedPixels::Kind::kLayer) {}
    // The copy starts without a zoomed read, since that bitmap was given to the other layer.
    CFileLayer(const CFileLayer& other) : CLayer(other), m_pixels(other.m_pixels, *this) {}

    LayerType GetLayerType() override { return kPhotoLayer; }
    bool IsValid() override { return m_pixels.source().exists(); }
    Result SetFilePath(const char* path) override {
        // A path without a file leaves the present picture in place and still returns kOk.
        return MStreamFileExistsS(path) ? m_pixels.SetFilePath(path) : kOk;
    }
    const char* GetFilePath() override { return m_pixels.source().GetFilePath(); }
    Result SetStream(MStreamHandle stream, bool owned) override { return m_pixels.SetStream(stream, owned); }
    Result GetOriSize(int32_t* width, int32_t* height) override { return m_pixels.source().GetOrigSize(width, height); }

    Result GetFastZoomedOriginalDataSizePreferred(int32_t* width, int32_t* height) override;
    Result GetZoomedOriginalDataStart(int32_t width, int32_t height, MBITMAP* bitmap, bool fast) override;
    Result GetZoomedOriginalDataDoStep() override;

    void Release() override;
    bool isWhole() const override { return !m_pixels.source().lostInCopying(); }

private:
    // The whole picture, on its way into a caller's bitmap.
    struct ZoomedOriginal {
        // Refers to the caller's memory, which must last until the read ends. A set target also
        // marks a read as under way.
        Patch target;
        bool fast = false;
        SteppedRead read = {};
    };

    PixelProvider& provider() override { return m_pixels; }

    CFileDataProvider m_pixels;
    ZoomedOriginal m_zoomed;
};

}  // namespace DozezUveraEngine
