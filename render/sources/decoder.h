#pragma once

#include <memory>
#include <optional>

#include "render/context.h"
#include "render/pixels/patch.h"

namespace DozezUveraEngine {

// A rectangle of a picture that is wanted: the one where `image` lies.
struct Read {
    __tag_size zoomed = {};                 // of the whole picture
    Patch image;                            // in any of the renderer's colour ids
    Patch mask = {};                        // receives the picture's transparency, if it has any
    std::optional<_tagMATRIX> matrix = {};  // in place of the zoom, for decoders that draw under one
};

// One picture behind one interface, whatever its format. It does one read at a time.
class CManagedDecoder {
public:
    virtual ~CManagedDecoder() = default;

    virtual Result GetOrigSize(double* width, double* height) = 0;
    // Whether the picture has transparency. That can take all the decoding.
    virtual Result HasMask(bool* has) { return *has = false, kOk; }
    virtual bool IsSupportTransform() const { return false; }
    // The size that a fast read costs least at; 0 x 0 when there is none.
    virtual Result GetFastDataSizePreferred(int32_t* width, int32_t* height) { return *width = *height = 0, kOk; }

    // After a read: lets go of what it did not need.
    virtual void dropUnread() {}

    // At once. It ends a read in steps.
    Result GetFastData(const Read& read, bool* isFullQuality);

protected:
    // For whatever else disturbs a read in steps: its reader starts again.
    void endRead() { m_reader = nullptr; }

private:
    friend class SteppedRead;
    virtual Result readFast(const Read& read, bool* isFullQuality) = 0;
    virtual Result startRead(const Read& read) = 0;
    // 0 while steps remain, then kFinished.
    virtual Result stepRead() = 0;

    const class SteppedRead* m_reader = nullptr;  // only compared
};

// A read of high quality. A decoder writes only while its own reader steps it, so whoever drops the pixels has nothing
// to do but `abandon`.
class SteppedRead {
public:
    // The same read each time: 0 while steps remain, then kFinished.
    Result step(CManagedDecoder& decoder, const Read& read);
    void abandon() { m_started = false; }

private:
    bool m_started = false;
};

// For decoders that can make any rows of a read at full quality.
class BandDecoder : public CManagedDecoder {
private:
    // Of the read's image and mask only a band.
    virtual Result readBand(const Read& band) = 0;

    Result readFast(const Read& read, bool* isFullQuality) final;
    Result startRead(const Read& read) final;
    Result stepRead() final;

    Read m_read;
    int32_t m_nextRow = 0;
};

// The stream is not owned, and must outlive the decoder.
struct DecoderSource {
    const CGlobalContext& context;
    MStreamHandle stream;
    uint32_t format;
    __tag_size size;
    bool greyOnly;  // a mask: the grey of the stored colours, whatever their transparency
};

Result openJpegDecoder(const DecoderSource& source, std::unique_ptr<CManagedDecoder>& decoder);
// PNG, JPEG photos that the decoder above cannot read, and GIF and BMP where the context has a component for them.
Result openRasterDecoder(const DecoderSource& source, std::unique_ptr<CManagedDecoder>& decoder);
// SVG and SWF, likewise.
Result openVectorDecoder(const DecoderSource& source, std::unique_ptr<CManagedDecoder>& decoder);

}  // namespace DozezUveraEngine
