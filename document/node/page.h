#pragma once

#include "document/node/element.h"
#include "foundation/quv_string.h"

namespace ProjectEngine {

// What is stored of a page.
struct PageValues {
    ScalMode mode = kScaleFixed;
    __tag_size designSize{};
    DesignSizes designSizes;
    CQuvStringW description;
};

// The root of a tree of objects, with its paper and its size on the display. It stands in the page list of a project,
// or is shown by a PL object; for a moment it may do both.
class CPEPage final : public CPEElement {
public:
    explicit CPEPage(CPEContext* context);

    PEType GetPEType() const override { return kTypePage; }
    CPEPage* clone() const override { return new CPEPage(*this); }
    PageValues& pageValues() { return m_values; }
    const PageValues& pageValues() const { return m_values; }
    void ZUIParseEnd() override;

    // --- Where it stands

    CPEObject* GetPLObject() const { return m_plObject; }
    // The project whose page list holds it.
    CPEProject* listedIn() const { return m_listedIn; }
    CPEProject* GetProject() const override;
    CPEElement* GetParentFRoot() const override;
    CPEPage* GetFirstPage() override { return this; }
    CPEPage* GetRootPage() override;
    bool IsLocked() const override;
    // For the object and the project alone.
    void SetPLObject(CPEObject* object);
    void setListedIn(CPEProject* project) { m_listedIn = project; }

    // --- Paper and display

    bool SetDesignSize(const __tag_size* size);
    __tag_size GetPaperSize() const { return m_paper; }
    bool GetPaperInfo(tagPaperInfo_v2* paper) const;
    bool SetPaperInfo(const tagPaperInfo_v2* paper);
    // The whole paper, unless a part of it was given.
    __tag_rect GetLayoutRect() const;
    __tag_size GetLayoutSize() const;
    __tag_rect GetBleedingRect() const;
    // The factor that fits the paper into a box, or fills the box with it.
    double CalculateZoomScale(__tag_size box, bool fill) const;
    __tag_size GetScaledSize(double scale) const;
    // For the PL object. A page without design sizes stays fixed, whatever mode is asked for.
    void SetPLInfo(const tagPELayoutInfo& frame);

    __tag_size GetDspSize() const { return m_display; }
    void SetDspSize(__tag_size size);
    void SetDataOutputMode(PEPageDataOutputMode mode);
    std::optional<__tag_rect> GetDspBounds();

    // From the space of the objects to the paper.
    Matrix pageMatrix() const;
    // To the display; of a PL page, into its object. Computed, never stored.
    std::optional<Matrix> GetTransform() override;
    bool SetInfo(tagTransInfo*) override { return false; }
    std::optional<Matrix> GetRTTransform(bool toDisplay) override;
    std::optional<Matrix> GetEleTransformBySize(const tagPELayoutInfo& at) override;

    // --- Design sizes

    bool SetScalableMode(ScalMode mode);
    int32_t GetDesignSizeInfo(tagPDSParam* sizes) const;
    bool insertDesignSizes(const tagPDSParam* sizes);
    bool removeDesignSizes(const tagPDSParam* sizes);

    // --- Selection and hit tests

    // Null clears the selection. Only a root page has one.
    void SetCurObject(CPEObject* object);
    CPEObject* FindEleByPt(tagPOINT point);
    CPEObject* PLPFindEleByPt(tagPOINT point);

    // --- Pixels

    PAE::IPage* renderTwin() const override { return m_twin.get(); }
    bool GetDisplayMode() const { return m_placeholdersShown; }
    void ChangeDisplayMode(bool showPlaceholders);
    // Between these two the page belongs to an export: it has that display size, shows no placeholders, and its
    // observers hear nothing. PostSave without PreSave does nothing.
    void PreSave(__tag_size output);
    void PostSave();

private:
    CPEPage(const CPEPage& other);
    ~CPEPage() override;

    void updateTwin() override;
    void updatePadding();
    // The layout's part of the paper is cut to the new one.
    void setPaper(__tag_size size);
    // After every change of paper, mode or display.
    void updateGeometry();
    bool showsPlaceholders() const override;
    void appendToTwin(PAE::IContainer* child) override;
    void removeFromTwin(PAE::IContainer* child) override;
    __tag_rect regionInTwin(const __tag_rect& region) const override;
    void OnDataReady(PAE::IDataProvider* provider) override;

    bool mayEditDesignSizes(const tagPDSParam* sizes) const;
    bool CheckSizeRelatedToCurrLayout(const tagPELayoutInfo& size) const;
    void SetElesLayoutSize();
    void followFrame();

    PageValues m_values;
    Twin<PAE::IPage> m_twin;
    CPEProject* m_listedIn = nullptr;
    CPEObject* m_plObject = nullptr;

    __tag_size m_paper{};
    __tag_rect m_layout{};
    __tag_rect m_bleed{};
    __tag_size m_display{};
    PEPageDataOutputMode m_outputMode = kOutputWholePaper;
    bool m_placeholdersShown = true;
    std::optional<__tag_size> m_displayBeforeSave;
};

}  // namespace ProjectEngine
