#pragma once

#include "imagelib/codec/reader/pixel_cache.h"
#include "imagelib/convert/pool.h"
#include "imagelib/postprocess/mpp.h"

// Where pixels come from: a decoder with its cache, or a bitmap.
class PixelSource {
public:
    virtual ~PixelSource() = default;
    // Planes that address pixel (0, 0) of the picture; only the wanted rectangle has to be there.
    virtual Result fetch(const __tag_rect& wanted, Planes* origin) = 0;
    virtual void unlock() {}
    virtual __tag_rect bounds() const = 0;
};

class DecodedSource : public PixelSource {
public:
    DecodedSource(RegionDecoder& decoder, PixelCache& cache) : m_decoder(decoder), m_cache(cache) {}
    Result fetch(const __tag_rect& wanted, Planes* origin) override { return m_cache.fetch(m_decoder, wanted, origin); }
    void unlock() override { m_cache.unlock(); }
    __tag_rect bounds() const override { return m_decoder.bounds(); }

private:
    RegionDecoder& m_decoder;
    PixelCache& m_cache;
};

// Decodes into the caller's planes, which address the first wanted pixel. 3 when the decoder would write anything else.
Result decodeStraight(RegionDecoder& decoder, const __tag_rect& wanted, const Planes& target);

// How a picture is to look as a whole. Any part of it can then be delivered, and parts fit together to the byte.
struct Look {
    PlaneLayout from, to;
    // In pixels of the (reduced) source; it may reach beyond the source where a canvas surrounds it.
    __tag_rect source = {};
    __tag_size size = {};  // of the output, after turning
    uint32_t turn = 0;     // MPPParam::rotate
    // The source's pixels are the output's: nothing is scaled, turned or converted.
    bool isCopy = false;
    int32_t resample = kResampleBilinear;
    int32_t dither = 0;
    uint32_t alpha = 255;
    bool hostRange = false;  // the YUV standard that the host chose for its manager
};

// MPPParam::rotate for 0, 90, 180 or 270 degrees and a flip after it.
uint32_t turnOf(int32_t rotation, int32_t flip);
// Mode 8 leaves the choice to the sizes: only pictures that clearly shrink are worth the smoother sampling.
int32_t resampleFor(int32_t mode, __tag_size output, __tag_size decoded);
inline bool swapsAxes(uint32_t turn) { return turn & 1; }

// A planned conversion, given back to the manager's pool in the end.
class Conversion {
public:
    Conversion() = default;
    ~Conversion() { release(); }
    Conversion(const Conversion&) = delete;
    Conversion& operator=(const Conversion&) = delete;

    Result plan(ZMCMHandle manager, const Look& look);
    void release();
    // The part of the source, in its own pixels, that a part of the output reads.
    Result sourceOf(const Look& look, const __tag_rect& part, __tag_rect* source) const;
    MPPHandle handle() const { return m_handle; }

private:
    MdPPWrapperHandle m_wrapper = nullptr;
    MPPHandle m_handle = nullptr;
};

// Writes a part of the output into planes that address the part's first pixel. The conversion is planned unless the
// look is a copy.
Result deliver(const Look& look, const Conversion& conversion, PixelSource& source, const __tag_rect& part,
               const Planes& target);
