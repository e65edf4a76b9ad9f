/*
 * Keeps the settings of one text and turns them into measures or pixels on demand. Setters only
 * store values; the layout is made at the first measuring or rendering that needs it and reused
 * until a setting that it depends on changes. Rendering uses the box of the last measuring, so a
 * text meant for a box has to go through MeasureInBox after its last change and before Render.
 */
#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <new>

#include "platform/text.h"
#include "textengine/normal_form.h"
#include "textengine/painting.h"
#include "textengine/shadow.h"
#include "textengine/textengine.h"

namespace TextEngine {
namespace {

bool areFinite(std::initializer_list<double> numbers) {
    return std::ranges::all_of(numbers, [](double number) { return std::isfinite(number); });
}

// Controls, and what stands for notes and pictures: fonts have boxes for them. Line ends are white space.
bool isPastedAlong(char16_t unit) {
    // Tabs and line ends are controls too, but also white space, so they stay.
    return (u_isISOControl(unit) && !u_isUWhiteSpace(unit)) || (unit >= 0xFFF9 && unit <= 0xFFFC);
}

class TextRenderer final : public ITextRenderer {
public:
    explicit TextRenderer(std::shared_ptr<Fonts> fonts) : m_fonts(std::move(fonts)) {}

    Result SetText(const char* utf8) override {
        if (!utf8) return kBadArgument;
        std::u16string text = toUtf16(utf8);
        std::ranges::replace(text, u'\t', u' ');
        // Before composing, so that a control between a letter and its accent doesn't keep them
        // apart.
        std::erase_if(text, isPastedAlong);
        return change(m_settings.text, composed(text));
    }
    // Text colour moves no letter, so the layout stays.
    Result SetFontColor(uint32_t color) override {
        m_color = color;
        return kOk;
    }
    Result SetFontFace(const char* family) override {
        return family ? change(m_settings.style.family, std::string(family)) : kBadArgument;
    }
    Result SetFontSize(int32_t size) override { return size < 1 ? kBadArgument : change(m_settings.size, size); }
    Result SetSmallestFontSize(int32_t size, int32_t lastResort) override {
        // Both are tested before either is stored, so a refused call changes nothing.
        if (size < 0 || lastResort < 0) return kBadArgument;
        change(m_settings.smallestSize, size);
        return change(m_settings.lastResortSize, lastResort);
    }
    // A negative blur counts as 0. The colour is part of the layout's settings because a shadow
    // with no opacity adds nothing to the extent.
    Result SetShadow(double blur, double offsetX, double offsetY, uint32_t color) override {
        if (!areFinite({blur, offsetX, offsetY})) return kBadArgument;
        return change(m_settings.shadow, {std::max(blur, 0.0), offsetX, offsetY, color});
    }
    Result SetBold(int32_t on) override { return change(m_settings.style.bold, on != 0); }
    Result SetItalic(int32_t on) override { return change(m_settings.style.italic, on != 0); }
    Result SetUnderline(int32_t on) override { return change(m_settings.underline, on != 0); }
    // Applied only when rendering; measures don't take it into account.
    Result SetTransform(const Transform* m) override {
        if (!m || !areFinite({m->a, m->b, m->c, m->d, m->tx, m->ty})) return kBadArgument;
        m_transform = *m;
        return kOk;
    }

    Result Measure(double* width, double* height) override { return measure(std::nullopt, width, height); }
    Result MeasureInBox(int32_t boxWidth, int32_t boxHeight, double* width, double* height) override {
        return boxWidth < 1 || boxHeight < 1 ? kBadArgument : measure(__tag_size{boxWidth, boxHeight}, width, height);
    }

    Result Render(MBITMAP* image, const __tag_rect* region, const __tag_rect* textRect, int32_t alignment) override {
        if (!image || !region || !textRect) return kBadArgument;
        return render({*image, nullptr, *region}, *textRect, alignment);
    }
    Result RenderWithMask(MBITMAP* image, MBITMAP* mask, const __tag_rect* region, const __tag_rect* textRect,
                          int32_t alignment) override {
        if (!image || !mask || !region || !textRect) return kBadArgument;
        return render({*image, mask, *region}, *textRect, alignment);
    }

private:
    // Setting the same value again keeps the layout and the box. A new value drops both, so a
    // Render right after it sets the text without a box.
    template <class Value>
    Result change(Value& setting, const Value& value) {
        if (setting == value) return kOk;
        setting = value;
        m_settings.box.reset();
        m_layout.reset();
        return kOk;
    }

    Result prepare(std::optional<__tag_size> box) {
        if (m_layout && box == m_settings.box) return kOk;
        // Stored before layOut, which reads the box from the settings.
        m_settings.box = box;
        const Result result = layOut(m_settings, *m_fonts, m_layout.emplace());
        // A half-made layout must not pass for a finished one at the next call.
        if (result != kOk) m_layout.reset();
        return result;
    }

    // The size covers overhanging ink and the shadow, so it can exceed the box. Nothing is written
    // on failure.
    Result measure(std::optional<__tag_size> box, double* width, double* height) {
        if (!width || !height) return kBadArgument;
        ZEL_TRY(prepare(box));
        *width = m_layout->extent.right - m_layout->extent.left;
        *height = m_layout->extent.bottom - m_layout->extent.top;
        return kOk;
    }

    Result render(const Canvas& canvas, const __tag_rect& textRect, int32_t alignment) {
        // Bitmaps that cannot be painted are turned away before the costly layout.
        ZEL_TRY(check(canvas));
        // The stored box matches any existing layout, so a new one is made only if there is none.
        ZEL_TRY(prepare(m_settings.box));
        const Placement placement = {
            *m_layout, m_fonts->rasteriser(), m_transform, {double(textRect.left), double(textRect.top)}, alignment};
        Ink text = {{}, m_color}, shadow = {{}, m_settings.shadow.color};
        ZEL_TRY(cover(placement, canvas.region, text.coverage));
        // Without opacity the shadow's coverage stays empty, and paint doesn't read it.
        if (m_settings.shadow.opacity() > 0)
            ZEL_TRY(coverShadow(placement, m_settings.shadow, canvas.region, shadow.coverage));
        paint(canvas, text, shadow);
        return kOk;
    }

    // Shared with the factory and its other renderers, so a renderer may outlive the factory.
    std::shared_ptr<Fonts> m_fonts;
    Settings m_settings;
    uint32_t m_color = 0;
    Transform m_transform;
    // Empty whenever the settings have changed since the last layout, or that one failed.
    std::optional<Layout> m_layout;
};

}  // namespace

// The libraries below allocate by themselves, so a memory context would hold next to nothing.
TextRendererFactory::TextRendererFactory(MMemContext) : m_fonts(std::make_shared<Fonts>()) {}

TextRendererFactory::~TextRendererFactory() = default;

Result TextRendererFactory::CreateRenderer(ITextRenderer** renderer) {
    if (!renderer) return kBadArgument;
    *renderer = new (std::nothrow) TextRenderer(m_fonts);
    return *renderer ? kOk : kNoMemory;
}

Result TextRendererFactory::DestroyRenderer(ITextRenderer* renderer) {
    if (!renderer) return kBadArgument;
    // The cast is not checked, so the pointer has to come from CreateRenderer and be passed only
    // once.
    delete static_cast<TextRenderer*>(renderer);
    return kOk;
}

}  // namespace TextEngine
