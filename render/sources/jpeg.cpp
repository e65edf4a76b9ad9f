#include "imaging/editor/mimg.h"
#include "render/pixels/halve.h"
#include "render/sources/reduction.h"

// JPEG through the image editor: fast from a small copy of the whole photo, in high quality from the file.

namespace DozezUveraEngine {
namespace {

constexpr int32_t kFastSide = 320, kBackupSide = 340;
constexpr int kCodecHalvings = 3;         // the codec reduces by 8 at most
constexpr int64_t kMostBytes = 24 << 20;  // of larger pixels at a time: a photo can have a hundred million

class CManagedJpegDecoder final : public CManagedDecoder {
public:
    ~CManagedJpegDecoder() override {
        if (m_editor) MIMG_Destroy(m_editor);
    }

    Result Init(const DecoderSource& source) {
        ZEL_TRY(MIMG_CreateEx(source.context.memory(), nullptr, source.context.components(), 0, &m_editor));
        ZEL_TRY(MIMG_Init(m_editor, kImageStream, kFormatJpeg, source.stream));
        ZEL_TRY(MIMG_EnableCacheFile(m_editor, 1));
        // A cached level is encoded and decoded once more, which a print would show.
        ZEL_TRY(MIMG_ForbidCacheFile(m_editor, 1));
        ZEL_TRY(MIMG_SetScreenPixFormat(m_editor, kColorRgba32));
        ZEL_TRY(MIMG_SetScreenSize(m_editor, kFastSide, kFastSide));
        ZEL_TRY(MIMG_EnableDataBackup(m_editor, 1));
        ZEL_TRY(MIMG_SetDataBackupSize(m_editor, kBackupSide, kBackupSide));
        return MIMG_GetSize(m_editor, &m_size.cx, &m_size.cy);
    }

    Result GetOrigSize(double* width, double* height) override {
        *width = m_size.cx;
        *height = m_size.cy;
        return kOk;
    }

    Result GetFastDataSizePreferred(int32_t* width, int32_t* height) override {
        endRead();
        ZEL_TRY(PrepareFastDataBackup());
        return MIMG_GetFitInDataBackupSize(m_editor, width, height);
    }

    void dropUnread() override {
        if (!m_larger) return;
        endRead();
        m_larger.reset();
    }

private:
    Result PrepareFastDataBackup() {
        uint32_t needed = 0;
        ZEL_TRY(MIMG_FitInDataBackupIsNeedPrepare(m_editor, &needed));
        if (!needed) return kOk;
        __tag_size fit;
        MGetFitInSize(m_size.cx, m_size.cy, kFastSide, kFastSide, &fit.cx, &fit.cy);
        const auto makeLevels = [this](uint32_t on) {
            return MIMG_SetUserData(m_editor, kUserMakesLevels, &on, sizeof(on));
        };
        ZEL_TRY(makeLevels(0));
        const Result result = MIMG_FitInDataBackupPrepare(m_editor, fit.cx, fit.cy, kColorRgba32);
        makeLevels(1);
        return result;
    }

    Result readFast(const Read& read, bool*) override {
        m_larger.reset();
        ZEL_TRY(PrepareFastDataBackup());
        MBITMAP bitmap = read.image.bitmap();
        return MIMG_GetZoomDataFast(m_editor, read.zoomed.cx, read.zoomed.cy, &read.image.place, &bitmap);
    }

    // The codec reduces to a half, a quarter and an eighth. What else the editor makes of that drops or doubles pixels.
    Result startRead(const Read& read) override {
        m_read = read;
        m_larger.reset();
        m_reduction = Reduction(m_size, read.zoomed);
        m_ownHalvings = std::max(m_reduction.halvings() - kCodecHalvings, 0);
        m_isDirect = m_reduction.isCopy() && !m_ownHalvings;
        return m_isDirect ? start(read.zoomed, read.image) : startBand(read.image.place.top);
    }

    Result startBand(int32_t top) {
        const __tag_rect& all = m_read.image.place;
        m_band = {all.left, top, all.right, all.bottom};
        const __tag_rect rest = largerOf(m_band);
        const int64_t bytes = int64_t{widthOf(rest)} * heightOf(rest) * bytesPerPixel(m_read.image.colorId);
        if (bytes > kMostBytes)
            m_band.bottom = top + std::max(static_cast<int32_t>(heightOf(m_band) * kMostBytes / bytes), 1);
        ZEL_TRY(m_larger.allocate(m_read.image.colorId, largerOf(m_band)));
        return start(fromCodec(), m_larger);
    }

    __tag_size fromCodec() const { return halved(m_size, m_reduction.halvings() - m_ownHalvings); }

    __tag_rect largerOf(const __tag_rect& band) const {
        const __tag_rect part = m_reduction.sourceOf(band);
        const int n = m_ownHalvings;
        return intersect({part.left << n, part.top << n, part.right << n, part.bottom << n}, rectOf(fromCodec()));
    }

    Result start(__tag_size zoomed, const Patch& target) {
        MBITMAP bitmap = target.bitmap();
        return MIMG_GetZoomDataStart(m_editor, zoomed.cx, zoomed.cy, &target.place, &bitmap, 0, 0, nullptr);
    }

    Result stepRead() override {
        const Result result = MIMG_GetZoomDataDoStep(m_editor);
        if (result != kFinished || m_isDirect) return result;
        OwnedPatch pixels = std::move(m_larger);
        for (int i = 0; i < m_ownHalvings; ++i) {
            OwnedPatch half;
            ZEL_TRY(halve(half, pixels));
            pixels = std::move(half);
        }
        ZEL_TRY(m_reduction.make({m_read.zoomed, m_read.image.part(m_band)}, pixels));
        return m_band.bottom < m_read.image.place.bottom ? startBand(m_band.bottom) : kFinished;
    }

    MIMG_HANDLE m_editor = nullptr;
    __tag_size m_size = {};
    Read m_read;
    Reduction m_reduction;
    int m_ownHalvings = 0;  // beyond the codec's
    bool m_isDirect = false;
    __tag_rect m_band = {};  // the rows of the read that come next
    OwnedPatch m_larger;     // what they are made from
};

}  // namespace

Result openJpegDecoder(const DecoderSource& source, std::unique_ptr<CManagedDecoder>& decoder) {
    auto jpeg = std::make_unique<CManagedJpegDecoder>();
    const Result result = jpeg->Init(source);
    // Where four pixels in a row share their colour, the editor gives up. A photo must not stay blank for that.
    if (result == kUnsupported) return openRasterDecoder(source, decoder);
    ZEL_TRY(result);
    decoder = std::move(jpeg);
    return kOk;
}

}  // namespace DozezUveraEngine
