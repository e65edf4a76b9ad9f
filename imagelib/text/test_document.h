/*
 * Builds the parameters for a text and runs the conversion to SVG on them. The object is itself
 * the parameter structure, so a test sets its fields directly before it calls document(), which
 * uses a new output stream each time.
 */
#pragma once

#include "imagelib/text/test_font.h"
#include "imagelib/text/text.h"
#include "platform/result.h"
#include "testing/stream.h"

// A text in DejaVu Sans at 40 pixels, black, and whatever a test changes of that.
struct TestText : MDVTextParamEx {
    explicit TestText(std::u16string content, std::string fontList = typeface("DejaVuSans"))
        : MDVTextParamEx{}, words(std::move(content)), fonts(std::move(fontList)) {
        // These pointers lead into the object's own strings. A copy would still point into the
        // object it was made from, which is why copying is deleted.
        text = words.data();
        fontFiles = fonts.c_str();
        fontSize = 40;
        fontType = kTrueTypeFiles;
        outputKind = kSvgDocument;
    }
    TestText(const TestText&) = delete;
    TestText& operator=(const TestText&) = delete;

    // The document, or "failure " and the code.
    std::string document() const {
        const TestStream output;
        const Result result = MdVTextLoadAndInitEx2(this, hasStroke, strokeColor, output.handle);
        return result == kOk ? output.content() : "failure " + std::to_string(result);
    }
    void useBubble(const std::string& content) {
        // The content goes through a memory stream, which then takes the place of a bubble file.
        const MStreamHandle stream = MStreamOpenFromMemoryBlock(nullptr, 0);
        MStreamWrite(stream, content.data(), static_cast<uint32_t>(content.size()));
        bubbleSource = stream;
        bubbleSourceKind = kBubbleFromStream;
        bubbleColor = kKeepBubbleColors;
    }

    std::u16string words;
    std::string fonts;
    uint32_t hasStroke = 0;
    uint32_t strokeColor = 0;
};
