// Writes sample documents, to look at what texts become:
//
//     text_sheet FOLDER FONT.ttf OTHER.ttf
//
// NAME.svg is what a host gets. NAME-view.svg is the same for common viewers: with a namespace, without the document
// type, and told that the letters stand in the order of drawing. Take one that draws embedded SVG fonts, such as Batik;
// others show the machine's own letters, which look right whatever was written.

#include <iostream>
#include <string>

#include "imagelib/text/text.h"
#include "platform/platform.h"

namespace {

struct Sample {
    const char* name;
    std::u16string text;
    uint32_t flags = 0;
    uint32_t color = 0;
    bool hasStroke = false;
    // 0 leaves the text unwrapped.
    int32_t wrapAt = 0;
    bool hasBubble = false;
};

const Sample kSamples[] = {
    {"latin", u"Été à Évora, Ærø & Łódź"},
    {"two-fonts", u"Mono שלום sans"},
    {"right", u"A long first line\nand a short one\nq", kTextAlignRight},
    {"stroke", u"Summer 2012", 0x700, 0x0033AAFF, true},
    {"hebrew", u"שלום 123 עולם!\nabc שלום def"},
    {"arabic", u"السلام عليكم 2012\nكتاب الصور"},
    {"wrapped", u"A caption that is much too long for its place is broken into lines of the same width.", 0, 0, false,
     420},
    {"bubble", u"What a\nlovely day!", 0, 0, false, 0, true},
};

constexpr std::string_view kBubble =
    "<svg width=\"240\" height=\"160\"><rect x=\"0\" y=\"0\" width=\"240\" height=\"160\" fill=\"none\"/>"
    "<path fill=\"red\" d=\"M120 5C260 5 260 125 120 125L60 155L80 122C-20 115 -20 5 120 5Z\"/>"
    "<rect x=\"45\" y=\"30\" width=\"150\" height=\"70\" fill=\"none\"/></svg>";

// Fills an empty memory stream, so that the bubble needs no file on disk.
MStreamHandle bubbleStream() {
    const MStreamHandle stream = MStreamOpenFromMemoryBlock(nullptr, 0);
    MStreamWrite(stream, kBubble.data(), static_cast<uint32_t>(kBubble.size()));
    return stream;
}

bool writeDocument(const Sample& sample, const std::string& fonts, std::string& document) {
    std::u16string text = sample.text;
    // The wrapping call gets a bare pointer without a size, so the room must be there beforehand:
    // 10 letters get 31 units. The added ones are zeros, which still end the text. Resizing later
    // could move the buffer away from parameters.text.
    text.resize(3 * text.size() + 1);
    MDVTextParam parameters{};
    parameters.text = text.data();
    parameters.color = sample.color;
    parameters.fontSize = 40;
    parameters.fontFiles = fonts.c_str();
    parameters.fontType = kTrueTypeFiles;
    parameters.outputKind = kSvgDocument;
    parameters.flags = sample.flags;
    // Wrapping and bubble must be settled before `whole` copies the parameters. A failure here
    // leaves `document` untouched.
    if (sample.wrapAt && MDVTextAutoMultiLine(&parameters, sample.wrapAt) != 0) return false;
    if (sample.hasBubble) {
        parameters.bubbleSource = bubbleStream();
        parameters.bubbleSourceKind = kBubbleFromStream;
        parameters.bubbleColor = 0x0080E0FF;
    }
    const MStreamHandle stream = MStreamOpenFromMemoryBlock(nullptr, 0);
    const MDVTextParamEx whole{parameters, 0};
    // 0 means success. The stream is read and closed in either case, and the caller learns of a
    // failure only from the result.
    const bool good = MdVTextLoadAndInitEx2(&whole, sample.hasStroke, 0x00800000, stream) == 0;
    document.resize(MStreamGetSize(stream));
    MStreamRead(stream, document.data(), static_cast<uint32_t>(document.size()));
    MStreamClose(stream);
    return good;
}

void replaceAll(std::string& text, std::string_view from, std::string_view to) {
    // Going on behind the inserted text is what ends the loop when `to` contains `from`, as "<text
    // unicode-bidi..." contains "<text ". `from` must not be empty.
    for (size_t at = 0; (at = text.find(from, at)) != text.npos; at += to.size()) text.replace(at, from.size(), to);
}

std::string forViewers(std::string document) {
    // Drops all that stands before the root element. The next line relies on it, because it
    // replaces the first four characters, "<svg", whatever they are.
    document.erase(0, document.find("<svg "));
    document.replace(0, 4, "<svg xmlns=\"http://www.w3.org/2000/svg\"");
    replaceAll(document, "<text ", "<text unicode-bidi=\"bidi-override\" ");
    return document;
}

bool save(const std::string& path, const std::string& content) {
    const MStreamHandle file = MStreamFileCreateS(path.c_str());
    if (!file) return false;
    const auto size = static_cast<uint32_t>(content.size());
    // A short write counts as a failure.
    const bool isWritten = MStreamWrite(file, content.data(), size) == size;
    // Closing comes first in the condition, so that the file is closed even after a failed write.
    return MStreamClose(file) && isWritten;
}

}  // namespace

int main(int count, char** arguments) {
    if (count != 4) {
        std::cerr << "text_sheet FOLDER FONT.ttf OTHER.ttf\n";
        return 2;
    }
    const std::string folder = arguments[1], first = arguments[2], second = arguments[3];
    for (const Sample& sample : kSamples) {
        // Compares the letters, not the pointers. The sample with two fonts names OTHER first and
        // FONT after the bar; the rest use FONT alone.
        const std::string fonts = sample.name == std::string("two-fonts") ? second + "|" + first : first;
        std::string document;
        // Each step runs only if the one before it succeeded. The first failure ends the run with
        // 1, and files of earlier samples stay.
        if (!writeDocument(sample, fonts, document) || !save(folder + "/" + sample.name + ".svg", document) ||
            !save(folder + "/" + sample.name + "-view.svg", forViewers(document))) {
            std::cerr << sample.name << " failed\n";
            return 1;
        }
    }
}
