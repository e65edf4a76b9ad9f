/*
 * Turns a text and a list of font files into one SVG document in an empty stream. The exported
 * calls differ only in the stroke they hand to writeDocument, which checks the parameters, has
 * makeDocument build everything in memory and then writes it out in one piece. makeDocument first
 * shapes, orders and measures the text, and only then puts together the start, the fonts and the
 * placed runs.
 */
#include <memory>

#include "imagelib/text/bubble.h"
#include "imagelib/text/characters.h"
#include "imagelib/text/svg_text.h"
#include "imagelib/text/template_text.h"
#include "imagelib/text/visual_order.h"
#include "platform/platform.h"

namespace {

constexpr std::string_view kProlog =
    "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"no\"?>\n"
    "<!DOCTYPE svg PUBLIC \"-//W3C//DTD SVG 1.1 Tiny//EN\"\n"
    "\"http://www.w3.org/Graphics/SVG/1.1/DTD/svg11-tiny.dtd\">\n";
constexpr std::string_view kEnd = "\n</svg>";

// A blank at the end of a line would push right-aligned text from its edge. A soft hyphen is seen there alone.
std::u16string withoutHangingBlanks(std::u16string_view text) {
    constexpr std::u16string_view kBreaks = u"\r\n", kBlanks = u" \t";
    std::u16string lines;
    for (size_t start = 0; start < text.size();) {
        const size_t end = std::min(text.find_first_of(kBreaks, start), text.size());
        // A run of breaks is taken at once and copied unchanged, so empty lines survive.
        const size_t next = std::min(text.find_first_not_of(kBreaks, end), text.size());
        // In "ab  " the last letter is at 1, so two characters stay. In a line without letters
        // npos is cut down to the line's size, and substr takes it whole.
        const std::u16string_view line = text.substr(start, end - start);
        // A line of blanks alone keeps them: a text may consist of it.
        lines += line.substr(0, std::min(line.size(), line.find_last_not_of(kBlanks)) + 1);
        // The blanks are gone by now, so a soft hyphen with a blank behind it is caught too. One
        // at the very end of the text has no break after it and stays.
        if (next > end && lines.ends_with(kSoftHyphen)) lines.back() = '-';
        lines += text.substr(end, next - end);
        start = next;
    }
    return lines;
}

Result writePlainStart(const TextLayout& layout, SvgWriter& svg) {
    if (layout.width > kLargestPicture || layout.height > kLargestPicture) return kTooLarge;
    svg << kProlog;
    const size_t start = svg.text().size();
    svg << "\n<svg width=\"" << layout.width << "\" height=\"" << layout.height << "\" viewBox=\"0 0 " << layout.width
        << " " << layout.height << "\" >\n";
    // Readers of old documents know the tag in a room of this size.
    constexpr size_t kTagRoom = 100;
    // The limit on the sides keeps this subtraction from wrapping: with five digits in each number
    // the tag takes 63 characters and gets 37 blanks.
    svg << std::string(kTagRoom - (svg.text().size() - start), ' ');
    return kOk;
}

Result makeDocument(const MDVTextParam& parameters, bool hasStroke, uint32_t strokeColor, SvgWriter& svg) {
    // Has to come before putIntoVisualOrder, which may move the blanks away from the end of their
    // line.
    std::u16string text = withoutHangingBlanks(parameters.text);
    FontList files(parameters.fontFiles);
    if (parameters.flags & kTextInVisualOrder) {
        ZEL_TRY(shapeInVisualOrder(files, text));
    } else {
        ZEL_TRY(shapeFor(files, text));
        putIntoVisualOrder(text);
    }
    Ttf2SvgContext context;
    ZEL_TRY(analyseText(text, context));
    // Written aside, because the document's start stands before the fonts but needs the measured
    // size, and measureText in turn needs what writeFonts stores in the context.
    SvgWriter fonts;
    ZEL_TRY(writeFonts(context, files, fonts));
    TextLayout layout;
    ZEL_TRY(measureText(context, parameters.fontSize, layout));

    // Without a bubble the text has the whole picture, so right-aligned lines end at its width.
    // writeBubble gets the place to set its own.
    TextPlace place = {0, 0, layout.width};
    if (const auto bubble = readTemplate(parameters))
        ZEL_TRY(writeBubble(*bubble, parameters.bubbleColor, parameters.fontSize, layout, place, svg));
    else
        ZEL_TRY(writePlainStart(layout, svg));
    svg << fonts.text();
    const TextStyle style = {parameters.fontSize, parameters.color, parameters.flags, hasStroke, strokeColor};
    writeRuns(context, placeRuns(context, layout, place, parameters.flags & kTextAlignRight), style, svg);
    svg << kEnd;
    return svg.result();
}

// A template's stream belongs to the call, whatever comes of it.
class TemplateCloser {
public:
    explicit TemplateCloser(const MDVTextParam& parameters) {
        if (parameters.bubbleSourceKind == kBubbleFromStream)
            m_stream = static_cast<MStreamHandle>(const_cast<void*>(parameters.bubbleSource));
    }
    ~TemplateCloser() {
        if (m_stream) MStreamClose(m_stream);
    }
    // A copy would close the same stream a second time.
    TemplateCloser(const TemplateCloser&) = delete;
    TemplateCloser& operator=(const TemplateCloser&) = delete;

private:
    MStreamHandle m_stream = nullptr;
};

Result writeDocument(const MDVTextParam* parameters, bool hasStroke, uint32_t strokeColor, MStreamHandle output) {
    if (!parameters) return kBadArgument;
    // Stands before the other checks, so that a refused call closes the template's stream too.
    const TemplateCloser closer(*parameters);
    if (!parameters->text || !parameters->fontFiles || !*parameters->text) return kBadArgument;
    if (parameters->fontType != kTrueTypeFiles) return kUnsupported;
    // Only an empty output is accepted, so the document is all that the stream holds afterwards.
    if (parameters->outputKind != kSvgDocument || !output || MStreamGetSize(output) != 0) return kBadArgument;

    // Made in memory first, so that a failure leaves nothing behind.
    SvgWriter svg;
    ZEL_TRY(makeDocument(*parameters, hasStroke, strokeColor, svg));
    const std::string_view document = svg.text();
    const auto size = static_cast<uint32_t>(document.size());
    if (MStreamWrite(output, document.data(), size) != size || !MStreamFlush(output)) return kWriteFailed;
    // Rewound, so that the host can read the document from its beginning.
    return MStreamSeek(output, kFromStart, 0) == 0 ? kOk : kSeekFailed;
}

}  // namespace

extern "C" {

uint32_t MdVTextLoadAndInit(const MDVTextParam* parameters, MStreamHandle output) {
    return writeDocument(parameters, false, 0, output);
}

uint32_t MdVTextLoadAndInitEx(const MDVTextParamEx* parameters, MStreamHandle output) {
    return writeDocument(parameters, false, 0, output);
}

uint32_t MdVTextLoadAndInitEx2(const MDVTextParamEx* parameters, uint32_t hasStroke, uint32_t strokeColor,
                               MStreamHandle output) {
    return writeDocument(parameters, hasStroke != 0, strokeColor, output);
}
}
