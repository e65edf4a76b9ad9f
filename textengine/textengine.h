#pragma once

// The text engine: measures a text and draws it under a matrix, in any script that an installed font has.
//
// Sizes are "text pixels": the font size is the em in them. The layout never looks at the matrix, so lines break alike
// on the screen and in print. Every operation answers 2 for a null argument, and 1 when there is no usable font.

#include <memory>

#include "imagelib/pixels/mbitmap.h"
#include "platform/export.h"
#include "platform/result.h"
#include "platform/types.h"

namespace TextEngine {

// Lines are aligned within the widest one. Left is left in every script; any other value centres.
inline constexpr int32_t kAlignLeft = 0;
inline constexpr int32_t kAlignCenter = 1;
inline constexpr int32_t kAlignRight = 2;

// From text pixels to the target's: x' = a x + c y + tx, y' = b x + d y + ty.
struct Transform {
    double a = 1, b = 0, c = 0, d = 1, tx = 0, ty = 0;
};

// Belongs to one thread at a time. A setter that is given the present value changes nothing.
class ITextRenderer {
public:
    virtual Result SetText(const char* utf8) = 0;
    // 0xRRGGBB.
    virtual Result SetFontColor(uint32_t color) = 0;
    // A family name. Empty or unknown: the system's default.
    virtual Result SetFontFace(const char* family) = 0;
    // 36 at first; 2 below 1.
    virtual Result SetFontSize(int32_t size) = 0;
    // A text that would lose or cut words in its box is set as large as it keeps them, down to this size; where words
    // would be lost all the same, down to the last resort. 0 at first: it loses and cuts them.
    virtual Result SetSmallestFontSize(int32_t size, int32_t lastResort) = 0;
    // In text pixels; the colour is 0xAARRGGBB, and opacity 0 means no shadow.
    virtual Result SetShadow(double blur, double offsetX, double offsetY, uint32_t color) = 0;
    virtual Result SetBold(int32_t on) = 0;
    virtual Result SetItalic(int32_t on) = 0;
    virtual Result SetUnderline(int32_t on) = 0;
    // 2 for numbers that are not finite.
    virtual Result SetTransform(const Transform* transform) = 0;

    // The extent: the size of the lines, widened by whatever ink, underline or shadow sticks out. An empty text is
    // 0 wide and one line high.
    virtual Result Measure(double* width, double* height) = 0;
    // The same for the text wrapped at the box's width, of the lines that fit its height, at least one.
    virtual Result MeasureInBox(int32_t boxWidth, int32_t boxHeight, double* width, double* height) = 0;

    // Draws the layout of the last measure, with the extent's corner at the corner of `textRect`. The bitmap's first
    // pixel is the corner of `region`, which is in the target's pixels.
    // 24 bits (0x16001777, 0x16000777): the text is blended over what the bitmap holds. 32 bits (0x37001777): every
    // pixel of the region gets the plain colour, and its alpha the coverage. 3 for another colour id.
    virtual Result Render(MBITMAP* image, const __tag_rect* region, const __tag_rect* textRect, int32_t alignment) = 0;
    // Every pixel of the region gets the plain colour, and the mask (0x64001000) the coverage.
    virtual Result RenderWithMask(MBITMAP* image, MBITMAP* mask, const __tag_rect* region, const __tag_rect* textRect,
                                  int32_t alignment) = 0;

protected:
    ~ITextRenderer() = default;
};

// Any thread may call it.
class ITextRendererFactory {
public:
    virtual ~ITextRendererFactory() = default;
    virtual Result CreateRenderer(ITextRenderer** renderer) = 0;
    virtual Result DestroyRenderer(ITextRenderer* renderer) = 0;
};

class Fonts;

// Owns the fonts, and loads none until the first text is measured. One serves the whole process.
class ZEL_EXPORT TextRendererFactory final : public ITextRendererFactory {
public:
    explicit TextRendererFactory(MMemContext memory);
    ~TextRendererFactory() override;

    Result CreateRenderer(ITextRenderer** renderer) override;
    Result DestroyRenderer(ITextRenderer* renderer) override;

private:
    std::shared_ptr<Fonts> m_fonts;
};

}  // namespace TextEngine
