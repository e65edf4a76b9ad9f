#pragma once

#include "document/content/layer.h"
#include "document/util/image_info.h"

namespace ProjectEngine {

// What is stored of a photo.
struct PhotoValues {
    bool autoRotate = false;
    bool imageLimit = false;
    FILTER_TYPE filter = kNoFilter;
};

// A picture as it must be laid down to stand upright.
struct UprightPhoto {
    __tag_size stored{};
    int32_t degrees = 0;  // counter-clockwise

    bool isOnItsSide() const { return degrees % 180 != 0; }
    __tag_size size() const { return isOnItsSide() ? __tag_size{stored.cy, stored.cx} : stored; }
    // Around the origin, one of its pixels being so many units.
    Matrix matrix(double scale) const { return scaling(stored.cx * scale, stored.cy * scale) * turning(degrees); }
};

// A picture from a file or a stream. It is fitted to its object's mask, and follows it, until somebody places it by
// hand. A fitted photo has no layouts: its matrix is computed for whatever size is asked for, and only then is its file
// opened.
class CPEImageLayer final : public CPELayer {
public:
    explicit CPEImageLayer(CPEContext* context);

    PEType GetPEType() const override { return kTypeImageLayer; }
    CPEImageLayer* clone() const override { return new CPEImageLayer(*this); }
    PhotoValues& photoValues() { return m_values; }
    const PhotoValues& photoValues() const { return m_values; }
    void ZUIParseEnd() override;
    PAE::IFileLayer* renderTwin() const override { return m_twin.get(); }

    bool UseFile() const override { return true; }
    void followFiles() override;
    bool GetOriginSize(__tag_size* size) override;
    bool SetDesignedUserImageOrigSize(int32_t width, int32_t height) override;
    // Nothing without a size.
    std::optional<UprightPhoto> upright();

    void MaskUpdated() override { refit(); }
    bool FitIn() override { return !IsLocked() && SetUIStylePri(kFitIn); }
    bool FitOut() override { return !IsLocked() && SetUIStylePri(kFitOut); }
    bool FlipHorizontal() override { return flip(layerValues().flipHorizontal, true); }
    bool FlipVertical() override { return flip(layerValues().flipVertical, false); }
    bool FlipClear() override;
    bool UseExifOrientation() const override { return layerValues().useExifOrientation; }
    bool SetExifOrientation(bool on) override { return setAndRefit(layerValues().useExifOrientation, on); }
    bool AutoRotate() const override { return m_values.autoRotate; }
    bool SetAutoRotate(bool on) override { return setAndRefit(m_values.autoRotate, on); }
    void SetLimit(bool on) override;
    bool BeSupportSkew() const override;

    FILTER_TYPE GetFilter() const override { return m_values.filter; }
    void SetFilter(FILTER_TYPE filter) override;
    // A user's photo without a filter of its own takes the project's.
    FILTER_TYPE GetRTFilter() const;
    void PRJFilterUpdated() override;

    void InsertDesignSize(const tagPELayoutInfo& at) override;
    void SetLayoutSize(const tagPELayoutInfo& at) override;
    void InsertLytInfo() override;

    Result GetFastZoomedOriginalDataSizePreferred(int32_t* width, int32_t* height) override;
    Result GetZoomedOriginalDataStart(int32_t width, int32_t height, MBITMAP* bitmap, bool fast) override;
    Result GetZoomedOriginalDataDoStep() override;

    void AdjustLayoutBasedonFD(const __tag_rect* faces, int32_t count) override;
    Result AdjustLayoutBasedonFacesDoStep() override;
    bool CreateHeroImage(const tagHeroImageInfo& info) override;
    bool ExportUserImage(const tagUserImageInfo& info) override;

private:
    CPEImageLayer(const CPEImageLayer& other);

    void UpdatePAEFile() override;
    void UpdatePAEStream() override;
    void sourceChanged() override;
    // Of the file that the twin shows.
    std::optional<ImageFacts> fileFacts() const;
    // What makes the file upright, clockwise; 0 for one that would have to be mirrored.
    int32_t exifTurn() const;
    bool standsInForAPicture() const override { return hasArea(m_designedSize); }

    bool isDistorted();
    bool isFitted() const { return layerValues().style != kPlacedByHand; }
    void refit();
    bool setAndRefit(bool& stored, bool on);
    bool SetUIStylePri(USERIMAGE_STYLE style);
    bool flip(bool& flipped, bool horizontally);
    // Without a frame, at its own size.
    std::optional<Matrix> fittedTo(const std::optional<tagDRECT>& frame);
    void PrepareTransformPri() override;
    std::optional<Matrix> PrepareTransBySizePri(const tagPELayoutInfo& at) override;
    // The fits become layouts, to be edited from now on.
    void UpdateLayoutTransform();
    bool placeByHand(const std::optional<Matrix>& m) override;
    bool MoveByPri(tagPOINT offset) override;

    bool imageLimit() const override { return m_values.imageLimit; }
    // What the limit makes of a matrix.
    Matrix CheckImageLimit(const Matrix& m);
    void enforceLimit();

    void forgetFaces();
    bool facesAreDue() const { return !m_facesDone && isFitted(); }
    Result AdjustMatrixBasedonFaces(const __tag_rect* faces, int32_t count);

    PhotoValues m_values;
    __tag_size m_designedSize{};
    uint32_t m_edition = 0;  // of the file that the twin shows
    bool m_facesDone = false;
    bool m_placedByFaces = false;  // and by nobody since
    Twin<PAE::IFileLayer> m_twin;
};

}  // namespace ProjectEngine
