#pragma once

#include <optional>

#include "document/content/layer.h"

namespace ProjectEngine {

class CPEFontList;

// What a text has for each design size.
struct tagPELIText {
    int32_t wrapWidth = 0;
    int32_t limitHeight = 0;
    int32_t minFontHeight = 0;
    int32_t fontSize = 0;
    friend bool operator==(const tagPELIText&, const tagPELIText&) = default;
};
tagPELIText interpolate(const tagPELIText& low, const tagPELIText& high, const Between& between);

// Where a text's font differs from the one that its id names in the project's list.
struct FontOverrides {
    std::optional<CQuvStringW> face;
    std::optional<int32_t> height, align;
    std::optional<bool> bold, italic;
};

// Stands for an empty text, which would take no room otherwise.
inline constexpr char16_t kNoText[] = u"\r\n";

// What is stored of a text.
struct TextValues {
    CQuvStringW text{kNoText};
    // These two describe the font while the file is read, and after prepareFontForSaving.
    int32_t fontId = -1;
    FontOverrides overrides;
    uint32_t color = 0;
    uint32_t backColor = 0;
    bool autoWrap = false;
    bool boundsText = false;
    VERTALIGN vertAlign = kVertAlignMiddle;
    bool shadowOn = false;
    bool gradientOn = false;
    tagShadowParam shadow;
    tagGrandientParam gradient;
    int32_t wrapWidth = 0;
    int32_t limitHeight = 0;
    int32_t minFontHeight = 0;
    CPELNVector<tagPELIText> layouts;
};

// A text in a box. It cannot be placed: its matrix follows from the extent that the twin measures, when somebody asks.
// The layer holds its whole font, so it looks the same in whatever project it comes to stand.
class CPETextLayer final : public CPELayer {
public:
    explicit CPETextLayer(CPEContext* context);

    PEType GetPEType() const override { return kTypeTextLayer; }
    CPETextLayer* clone() const override { return new CPETextLayer(*this); }
    TextValues& textValues() { return m_values; }
    const TextValues& textValues() const { return m_values; }
    void ZUIParseEnd() override;
    // Null while the context has no text factory.
    PAE::ITextLayer* renderTwin() const override { return m_twin.get(); }

    int32_t GetText(char16_t* buffer, int32_t units) const;
    bool SetText(const char16_t* text);
    bool SetPlaceholderText(const char16_t* sample);

    bool SetColor(uint32_t color) { return change(m_values.color, color); }
    bool UseAutoWrap(bool on) { return change(m_values.autoWrap, on); }
    bool UseBoundsText(bool on) { return change(m_values.boundsText, on); }
    bool SetWrapWidth(int32_t width) { return changeLayout(m_values.wrapWidth, width); }
    bool SetLimitHeight(int32_t height) { return changeLayout(m_values.limitHeight, height); }

    bool GetFont(tagPEFont* font) const;
    bool SetPEFont(const tagPEFont* font);
    // What agreed with the list's font goes on agreeing.
    void FontUpdated(int32_t id, const tagPEFont& before, const tagPEFont& after) override;
    // Enters the font into the project's list unless its id is there, and works out the overrides.
    void prepareFontForSaving();

    // Whether a point of the display lies in the box of wrap width by limit height.
    bool BoundsContainPt(tagPOINT point) const;

    bool SetInfo(tagTransInfo*) override { return false; }
    bool BeSupportMRR() const override { return false; }
    void InsertDesignSize(const tagPELayoutInfo& at) override { m_values.layouts.insert(at, layout()); }
    void RemoveDesignSize(const tagPELayoutInfo& at) override { m_values.layouts.remove(at); }
    void SetLayoutSize(const tagPELayoutInfo& at) override;
    void InsertLytInfo() override;
    void keepPresentLayout() override { m_values.layouts.correct(GetLayoutInfo(), layout()); }

private:
    CPETextLayer(const CPETextLayer& other);

    bool isEmpty() const { return m_values.text == kNoText; }
    bool isPlaceholder() const;
    bool showText(const char16_t* text);
    CPEFontList* GetFontList() const;
    void ParsePrepareFont();

    template <class Value>
    bool change(Value& stored, Value value) {
        const bool differs = stored != value;
        if (!setUnlessLocked(stored, value)) return false;
        if (differs) updateTwin();
        return true;
    }
    bool changeLayout(int32_t& stored, int32_t value);
    tagPELIText layout() const;
    void takeLayout(const tagPELIText& layout);
    void recordLayout();

    // The box is placed anew afterwards.
    void updateTwin() override;
    void PrepareTransformPri() override;

    TextValues m_values;
    tagPEFont m_font;
    CQuvStringW m_sample;  // comes back when the user empties the text
    Twin<PAE::ITextLayer> m_twin;
};

}  // namespace ProjectEngine
