#include "imaging/editor/mimg.h"
#include "render/pixels/halve.h"
#include "render/sources/decoder.h"

// JPEG through the image editor: fast from a small copy of the whole photo, in high quality from the file.

namespace DozezUveraEngine {
namespace {

constexpr int32_t kFastSide = 320, kBackupSide = 340;
constexpr int kCodecHalvings = 3;  // the codec reduces by 8 at most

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

    Result startRead(const Read& read) override {
        m_image = read.image;
        m_larger.reset();
        const int halvings = halvingsWithin(m_size, read.zoomed.cx, read.zoomed.cy);
        m_ownHalvings = halved(m_size, halvings) == read.zoomed ? std::max(halvings - kCodecHalvings, 0) : 0;
        if (!m_ownHalvings) return start(read.zoomed, m_image);

        const __tag_size smallest = halved(m_size, kCodecHalvings);
        const __tag_rect& place = m_image.place;
        const int n = m_ownHalvings;
        const __tag_rect larger = {place.left << n, place.top << n, place.right << n, place.bottom << n};
        ZEL_TRY(m_larger.allocate(m_image.colorId, intersect(larger, rectOf(smallest))));
        return start(smallest, m_larger);
    }

    Result start(__tag_size zoomed, const Patch& target) {
        MBITMAP bitmap = target.bitmap();
        return MIMG_GetZoomDataStart(m_editor, zoomed.cx, zoomed.cy, &target.place, &bitmap, 0, 0, nullptr);
    }

    Result stepRead() override {
        const Result result = MIMG_GetZoomDataDoStep(m_editor);
        if (result != kFinished || !m_ownHalvings) return result;
        OwnedPatch pixels = std::move(m_larger);
        for (int i = 0; i < m_ownHalvings; ++i) {
            OwnedPatch half;
            ZEL_TRY(halve(half, pixels));
            pixels = std::move(half);
        }
        convert(m_image, pixels);
        return kFinished;
    }

    MIMG_HANDLE m_editor = nullptr;
    __tag_size m_size = {};
    Patch m_image;
    OwnedPatch m_larger;  // what the codec can give, when that is still to be halved
    int m_ownHalvings = 0;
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
