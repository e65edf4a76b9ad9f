/*
 * Reads a product's property XML into a map of named texts and derives page, body, cover and spine
 * measures in inches. The constructor stores the entries first and derives the sizes last, because
 * conversion depends on the unit, which may stand anywhere among the elements. Later lookups go to
 * the same map, and inches converts the stored text again at each call.
 */
#include "products/order/document.h"

#include <algorithm>
#include <cmath>

#include "products/xml.h"

namespace Rovenqua {

namespace {

// The position plus one is the unit code, "cm" giving 3, so the order here must match the
// constants that toInch switches on.
int32_t unitOf(const CQuvStringW& text) {
    constexpr const char16_t* kUnits[] = {u"inch", u"mm", u"cm"};
    for (int32_t i = 0; i < 3; ++i)
        if (quv_wcscmpi(text, kUnits[i]) == 0) return i + 1;
    return 0;
}

}  // namespace

PropertyDocument::PropertyDocument(const CQuvStringW& markup) {
    CPubXmlParser parser;
    parser.Open(markup, static_cast<uint32_t>(markup.GetLength()));
    for (CPubXmlNode node = parser.GetRootNode().GetChild(); node.IsValid(); node = node.NextSibling()) {
        const CQuvStringW name = node.GetName();
        if (name == u"hole" || name == u"image") {
            for (const char16_t* side : {u"right", u"top", u"width", u"height"}) {
                // The side is joined to the element name, so the top of a hole is stored as
                // "holetop", the key areaRect looks up.
                CQuvStringW key(name);
                key += side;
                m_values[key] = AttributeText(node, side);
            }
            continue;
        }
        const CQuvStringW text = ContentText(node);
        if (name == u"DPI") dpi = quv_wtoi(text);
        if (name == u"DisplayDPI") displayDpi = quv_wtoi(text);
        if (name == u"unit") unit = unitOf(text);
        m_values[name] = text;
    }
    if (m_values.empty()) m_values[u"max"] = u"0";
    deriveSizes();
}

const CQuvStringW* PropertyDocument::find(const char16_t* name) const {
    const auto found = m_values.find(name);
    return found == m_values.end() ? nullptr : &found->second;
}

double PropertyDocument::toInch(double length) const {
    if (!std::isfinite(length)) return 0;
    switch (unit) {
        case UNIT_INCH:
            return length;
        case UNIT_MILLIMETRE:
            return length / 25.4;
        case UNIT_CENTIMETRE:
            return length / 2.54;
        default:
            return 0;
    }
}

double PropertyDocument::inches(const char16_t* name) const {
    const CQuvStringW* text = find(name);
    return text ? toInch(*text) : 0;
}

// Body and cover are never smaller than the page.
void PropertyDocument::deriveSizes() {
    // Presence decides, not value: a first name that is there with 0 still wins over the other.
    const auto either = [this](const char16_t* name, const char16_t* other) {
        return inches(find(name) ? name : other);
    };
    page = {inches(u"width"), inches(u"height")};
    body = {std::max(inches(u"bodywidth"), page.cx), std::max(inches(u"bodyheight"), page.cy)};
    cover = {std::max(either(u"cpreviewwidth", u"coverwidthsingle"), page.cx),
             std::max(either(u"cpreviewheight", u"coverheightsingle"), page.cy)};

    // "per sheet:base", or the base alone.
    const CQuvStringW* text = find(u"spine");
    if (!text) return;
    const char16_t* colon = quv_wcschr(*text, u':');
    // Number parsing stops at the colon: "0.01:0.2" in inches gives 0.01 per sheet and a base of
    // 0.2.
    if (colon) spinePerSheet = toInch(*text);
    spineBase = toInch(colon ? colon + 1 : static_cast<const char16_t*>(*text));
}

double PropertyDocument::spine(int32_t pages) const {
    if (!(spineBase > kNoLength)) return 0;
    // With base 0.2 and 0.01 per sheet, 21 pages are 11 sheets and give 0.31. Widening first keeps
    // the added 1 from overflowing.
    if (!(spinePerSheet > kNoLength)) return spineBase;
    // Two pages are one sheet.
    return spineBase + spinePerSheet * static_cast<double>((int64_t{pages} + 1) / 2);
}

}  // namespace Rovenqua
