/*
 * Has the codec draw every band afresh, with no picture kept between reads. A band first sets the
 * colour and either the matrix or the output size, then the region; the codec draws into a patch
 * of the band's own, which is converted into the caller's image and mask. One codec handle serves
 * all of this, so Init has to succeed first, and openVectorDecoder hands out no decoder otherwise.
 */
#include "imagelib/bitmap/matrix.h"
#include "render/pixels/transform.h"
#include "render/sources/codec_handle.h"
#include "render/sources/decoder.h"

// SVG and SWF: the codec draws any rectangle, at any size or under a matrix, in premultiplied colours.

namespace DozezUveraEngine {
namespace {

class CManagedVectorDecoder final : public BandDecoder {
public:
    Result Init(const DecoderSource& source) {
        return m_codec.open(source.context.components(), source.stream, source.format);
    }

    Result GetOrigSize(double* width, double* height) override {
        MVectorSize size = {};
        ZEL_TRY(m_codec.get(kPropPictureSize, &size));
        *width = size.width;
        *height = size.height;
        return kOk;
    }
    Result HasMask(bool* has) override { return *has = true, kOk; }
    bool IsSupportTransform() const override { return true; }

private:
    Result PrepareForDecodingVector(const Read& read) {
        // The codec is set to kColorRgba32, but readBand takes what it draws as
        // kColorPremultiplied; the two belong together.
        ZEL_TRY(m_codec.set(kPropColor, kColorRgba32));
        if (read.matrix) {
            DMatrix matrix;
            MVectorMatrix rows;
            CTransformHelper::TransMatrix2DMatrix(&*read.matrix, &matrix);
            ZEL_TRY(DMatrix2DArray(&matrix, rows.row));
            return m_codec.set(kPropMatrix, rows);
        }
        __tag_size size = {};
        ZEL_TRY(m_codec.get(kPropOutputSize, &size));
        // Later bands of the same read find their size already there.
        return size == read.zoomed ? kOk : m_codec.set(kPropOutputSize, read.zoomed);
    }

    Result readBand(const Read& band) override {
        ZEL_TRY(PrepareForDecodingVector(band));
        ZEL_TRY(m_codec.set(kPropOutputRegion, band.image.place));
        OwnedPatch drawn;
        ZEL_TRY(drawn.allocate(kColorPremultiplied, band.image.place));
        int32_t top = drawn.place.top;
        ZEL_TRY(m_codec.decode(drawn, &top));
        convert(band.image, drawn, band.mask);
        return kOk;
    }

    CodecHandle m_codec;
};

}  // namespace

Result openVectorDecoder(const DecoderSource& source, std::unique_ptr<CManagedDecoder>& decoder) {
    auto vector = std::make_unique<CManagedVectorDecoder>();
    ZEL_TRY(vector->Init(source));
    decoder = std::move(vector);
    return kOk;
}

}  // namespace DozezUveraEngine
