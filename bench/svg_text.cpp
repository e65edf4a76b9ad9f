// Texts as SVG documents: the font reader beside FreeType, reordering beside FriBidi, and how long texts grow.

#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <string>
#include <vector>

#include <fribidi.h>
#include <ft2build.h>
#include FT_FREETYPE_H

#include "bench/measure.h"
#include "imagelib/text/text.h"
#include "platform/platform.h"

namespace {

constexpr const char* kFont = "/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf";
constexpr int kRuns = 15;

// Codes come in ascending order. FreeType sets glyph to 0 after the last one, which ends the loop,
// as does the first code above 0xFFFF. A font that can't be opened gives an empty list.
std::vector<uint32_t> charactersOfFont(FT_Library library) {
    std::vector<uint32_t> characters;
    FT_Face face;
    if (FT_New_Face(library, kFont, 0, &face) != 0) return characters;
    FT_UInt glyph;
    for (FT_ULong code = FT_Get_First_Char(face, &glyph); glyph && code <= 0xFFFF;
         code = FT_Get_Next_Char(face, code, &glyph))
        characters.push_back(static_cast<uint32_t>(code));
    FT_Done_Face(face);
    return characters;
}

// Opening and closing belong to the measured work. Each letter is freed as soon as it is loaded,
// so memory doesn't grow with the list.
void loadLetters(const std::vector<uint32_t>& characters) {
    TTFFontFile* font = nullptr;
    if (OpenTTFFileEx(&font, kFont) != 0) return;
    for (const uint32_t character : characters)
        ZMTE_Core_FreeCoords(ZMTE_Core_LoadCoords(font, character, 80, 32, nullptr));
    CloseTTFFileEx(font);
}

void loadLettersOfFreeType(FT_Library library, const std::vector<uint32_t>& characters) {
    FT_Face face;
    if (FT_New_Face(library, kFont, 0, &face) != 0) return;
    // FT_LOAD_NO_SCALE leaves outlines in font units, so no pixel size has to be set first. Each
    // load replaces the previous letter in the face's glyph slot.
    for (const uint32_t character : characters) FT_Load_Char(face, character, FT_LOAD_NO_SCALE);
    FT_Done_Face(face);
}

void compareFonts() {
    FT_Library library;
    if (FT_Init_FreeType(&library) != 0) return;
    const std::vector<uint32_t> all = charactersOfFont(library);
    std::vector<uint32_t> few;
    // Each byte becomes one code. In UTF-8 the É takes two bytes, so the string gives 22 codes and
    // the resize drops the last two. Without the cast to uint8_t, a signed char would turn bytes
    // from 0x80 up into huge codes.
    for (const char letter : std::string("Summer in Évora, 2012")) few.push_back(static_cast<uint8_t>(letter));
    few.resize(20);
    report("open a font, load 20 letters, close", "FreeType",
           bestOf(
               kRuns, [&] { loadLetters(few); }, [&] { loadLettersOfFreeType(library, few); }),
           0.7);
    report("load all its " + std::to_string(all.size()) + " letters", "FreeType",
           bestOf(
               kRuns, [&] { loadLetters(all); }, [&] { loadLettersOfFreeType(library, all); }),
           2.5);
    FT_Done_FreeType(library);
}

void compareReordering() {
    const std::u16string line =
        u"Photos (2012) of \u05E9\u05DC\u05D5\u05DD \u05E2\u05D5\u05DC\u05DD 123, and of "
        u"\u0627\u0644\u0633\u0644\u0627\u0645 \u0661\u0662 with \u05D0\u05D1 at the very end of it";
    const auto length = static_cast<FriBidiStrIndex>(line.size());
    // FriBidi wants 32-bit characters. Widening unit by unit is enough here because the line has
    // no surrogate pairs, so both sides count the same length.
    const std::vector<FriBidiChar> text(line.begin(), line.end());
    std::vector<FriBidiCharType> types(line.size());
    std::vector<FriBidiLevel> levels(line.size());
    MUBIDIHandle handle = nullptr;
    MUBIDI_Create(nullptr, &handle);
    constexpr int kTimes = 1000;
    const Figures best = bestOf(
        kRuns,
        [&] {
            for (int i = 0; i < kTimes; ++i) {
                MWChar* result = nullptr;
                MUBIDI_SetText(handle, line.c_str());
                MUBIDI_GetReorderText(handle, &result);
                keep(result);
            }
        },
        [&] {
            for (int i = 0; i < kTimes; ++i) {
                // fribidi_reorder_line rearranges this string in place, so each round needs a
                // fresh copy of the logical order.
                std::vector<FriBidiChar> result = text;
                // Both input and output: the levels call replaces it with the direction it finds,
                // so it has to be neutral again in each round. The types must be known before the
                // levels, and the levels before the reordering.
                FriBidiParType base = FRIBIDI_PAR_ON;
                fribidi_get_bidi_types(text.data(), length, types.data());
                keep(fribidi_get_par_embedding_levels_ex(types.data(), nullptr, length, &base, levels.data()));
                keep(fribidi_reorder_line(FRIBIDI_FLAGS_DEFAULT, types.data(), length, 0, base, levels.data(),
                                          result.data(), nullptr));
                keep(result);
            }
        });
    MUBIDI_Destroy(handle);
    // The best times are milliseconds for kTimes lines. Times 1000 and divided by kTimes they are
    // microseconds for one line: 5 ms for 1000 lines is 5 us.
    report("reorder a mixed line of " + std::to_string(line.size()) + " units", "FriBidi",
           {best.ours * 1000 / kTimes, best.peer * 1000 / kTimes, "us"}, 1);
}

// In a process of its own, so that its peak is seen.
void measureDocument(size_t units) {
    // Text still in the buffer would be copied into the child by fork and printed twice.
    std::fflush(stdout);
    const pid_t child = fork();
    if (child != 0) {
        waitpid(child, nullptr, 0);
        return;
    }
    std::u16string text;
    // Lines of 99 letters, from A to r and round again, each ended by a line feed at index 99, 199
    // and so on.
    for (size_t i = 0; i < units; ++i) text += i % 100 == 99 ? u'\n' : static_cast<char16_t>('A' + i % 50);
    MDVTextParam parameters{};
    parameters.text = text.data();
    parameters.fontSize = 20;
    parameters.fontFiles = kFont;
    parameters.fontType = kTrueTypeFiles;
    parameters.outputKind = kSvgDocument;
    const auto memory = [] {
        rusage used = {};
        getrusage(RUSAGE_SELF, &used);
        return used.ru_maxrss;
    };
    // ru_maxrss is a high-water mark in KB that doesn't fall again. It is taken after the text is
    // built, so the difference shows what the rendering adds to the peak over all its runs.
    const long before = memory();
    uint32_t result = 0;
    const double time = bestOf(5, [&] {
        const MStreamHandle stream = MStreamOpenFromMemoryBlock(nullptr, 0);
        // Results are joined with |= so that a failure in one run isn't hidden by a later success.
        result |= MdVTextLoadAndInit(&parameters, stream);
        MStreamClose(stream);
    });
    std::printf("a document of %zu units: %.2f ms, %ld KB more at its peak%s\n", units, time, memory() - before,
                result ? ", and failed" : "");
    std::fflush(stdout);
    // _exit skips the exit handlers and the flushing of stdio that belong to the parent, which is
    // why the child flushes by itself just before.
    _exit(0);
}

}  // namespace

int main() {
    // Documents come before the other comparisons because a forked child starts with a copy of the
    // parent's memory, and a larger parent would raise the starting mark.
    measureDocument(1000);
    measureDocument(100'000);
    compareFonts();
    compareReordering();
}
