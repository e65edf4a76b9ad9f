#pragma once

#include "platform/export.h"
#include "platform/types.h"

// Turns a text into an SVG picture that carries its own letters, so that it needs no installed font. Nothing inside the
// libraries calls this; it is for hosts.
//
//  - The documents are for the host's own SVG reader: the svg element has no namespace, a template's start tag loses
//    its other attributes, and the text stands in the order in which it is drawn.
//  - MDVTextAutoMultiLine answers 2 also when it has wrapped the text but had to give a letter a line of its own. It
//    hands back shaped text. Making a document of that shapes it again, which parts some Urdu letters: whoever is going
//    to do so wraps with kTextUnshaped.
//
// Every call stands for itself, and different calls may run at the same time. A font and a bidirectional handle belong
// to one thread at a time.

enum TextFlag : uint32_t {
    kTextAlignRight = 0x2,
    kTextUnshaped = 0x20,       // for MDVTextAutoMultiLine only
    kTextInVisualOrder = 0x40,  // it stands as it is drawn, from left to right
    kTextItalic = 0x80,
    kTextWeight = 0xF00,       // 1 to 9 for 100 to 900
    kTextDecoration = 0x7000,  // the sum of underline 0x1000, overline 0x2000 and line-through 0x4000
};

inline constexpr uint32_t kTrueTypeFiles = 1;
inline constexpr uint32_t kSvgDocument = 512;
inline constexpr uint32_t kBubbleFromPath = 1;
inline constexpr uint32_t kBubbleFromStream = 2;  // which the call closes
inline constexpr uint32_t kKeepBubbleColors = 0xFF000000;

// Colours have red in the lowest byte, then green and blue.
struct MDVTextParam {
    MWChar* text;    // CR, LF or both of them end a line
    uint32_t color;  // the highest byte is its transparency, 0 for none
    int32_t fontSize;
    const char* fontFiles;  // paths with '|' between them; the first font that has a letter supplies it
    uint32_t fontType;      // kTrueTypeFiles
    uint32_t outputKind;    // kSvgDocument
    // An SVG picture that is scaled around the text. Its innermost rect says where that goes.
    const void* bubbleSource;
    uint32_t bubbleSourceKind;  // any other number: no bubble
    uint32_t reserved1;
    uint32_t bubbleColor;  // kKeepBubbleColors, or one for the whole picture
    uint32_t reserved2;
    uint32_t reserved3;
    uint32_t flags;  // TextFlag
};

struct MDVTextParamEx : MDVTextParam {
    uint32_t extension;  // not read
};

// The values that hold for a whole font, in its own units where they are lengths.
struct TTFFontInfo {
    uint32_t glyfOffset;
    uint32_t locaOffset;
    uint32_t numberOfHMetrics;
    uint32_t hmtxOffset;
    uint16_t unitsPerEm;
    uint16_t numGlyphs;
    int16_t xMin, xMax, yMin, yMax;
    int16_t indexToLocFormat;
    int16_t ascender, descender;
    MStreamHandle stream;
    uint32_t cmapEncoding;  // one of the numbers below
    uint16_t maxComponentElements;
    uint8_t panose[10];
};

inline constexpr uint32_t kSymbolMap = 0;
inline constexpr uint32_t kUnicodeMap = 1;  // up to U+FFFF
inline constexpr uint32_t kWholeUnicodeMap = 10;

struct TTFFontFile {
    TTFFontInfo* info;
    struct TTFFontTables* tables;
};

// One letter. The last entry of endPtsOfContours is the number of its last point. A letter without an outline, such as
// a blank, has no arrays.
struct GlyphOutline {
    int16_t numberOfContours;
    int16_t xMin, yMin, xMax, yMax;
    int16_t* endPtsOfContours;
    uint32_t advanceWidth;
    int32_t leftSideBearing;
    uint8_t* flags;  // bit 0: the point lies on the curve
    int16_t* xCoordinates;
    int16_t* yCoordinates;
};

using MUBIDIHandle = struct MUBIDIRecord*;

struct FileBuffer;
struct CharBuffer;
using CharBufferRelease = void (*)(void* data);

// What a full CharBuffer does with a new block.
inline constexpr uint32_t kReplaceFirst = 1;
inline constexpr uint32_t kRefuse = 2;
inline constexpr uint32_t kRefuseToo = 3;

extern "C" {

// --- Documents

// Write a document to an empty stream, and leave it at its start. A failure leaves it empty, unless it was the stream's
// own.
ZEL_EXPORT uint32_t MdVTextLoadAndInit(const MDVTextParam* parameters, MStreamHandle output);
ZEL_EXPORT uint32_t MdVTextLoadAndInitEx(const MDVTextParamEx* parameters, MStreamHandle output);
// With an outline around the letters, if `hasStroke` is not 0.
ZEL_EXPORT uint32_t MdVTextLoadAndInitEx2(const MDVTextParamEx* parameters, uint32_t hasStroke, uint32_t strokeColor,
                                          MStreamHandle output);

// Breaks the text into lines of that many pixels at most, in place. There must be room for three times the text.
ZEL_EXPORT uint32_t MDVTextAutoMultiLine(MDVTextParam* parameters, int32_t maxWidth);

// What a finished document says of itself. The stream's position stays.
ZEL_EXPORT uint32_t MDVTextImgGetSize(MStreamHandle document, __tag_size* size);
ZEL_EXPORT uint32_t MDVTextFontGetSize(MStreamHandle document, int32_t* fontSize);
ZEL_EXPORT uint32_t MDVTextBubTxtRtSize(MStreamHandle document, __tag_size* size);
// Copies a document without its bubble.
ZEL_EXPORT uint32_t MDVTextBubble2Text(MStreamHandle document, uint32_t* hadBubble, MStreamHandle output);

// Where the first attribute or style property of that name lies, the end exclusive. `canRemove` may be null; when it
// says 0, the place is empty.
ZEL_EXPORT uint32_t s_FindAttrib(const char* text, const char* name, int32_t* start, int32_t* end,
                                 uint32_t (*canRemove)(const char* attribute, uint32_t* answer));

// One unit as UTF-8, 1 to 3 bytes, also half of a surrogate pair. -1 for the code 0.
ZEL_EXPORT int32_t MVTEnc_Cy_wctou8(uint8_t* bytes, uint32_t code);

// --- Fonts

// On success a font that was in the slot is closed first; after a failure the slot is as it was.
ZEL_EXPORT uint32_t OpenTTFFileEx(TTFFontFile** font, const char* path);
ZEL_EXPORT void CloseTTFFileEx(TTFFontFile* font);
// Only the record and its stream. For callers that have taken `info` out of the font.
ZEL_EXPORT void CloseTTFFile(TTFFontInfo* info);

// The outline of a character, or null. A character that the font lacks clears `found`, which may be null, and gets the
// font's fallback, glyph 0. The two numbers in the middle are not read.
ZEL_EXPORT GlyphOutline* ZMTE_Core_LoadCoords(TTFFontFile* font, uint32_t character, uint32_t, uint32_t,
                                              uint32_t* found);
// Also after the font was closed.
ZEL_EXPORT void ZMTE_Core_FreeCoords(GlyphOutline* outline);

// --- Scripts

// Puts a text into the order in which it is drawn from left to right. One thread at a time for each handle.
//
// The text is one paragraph, and its own lines end only behind U+0015: whoever has others gives them one by one. Units
// are moved one by one, brackets are not mirrored. A failed set leaves the handle empty.
ZEL_EXPORT uint32_t MUBIDI_Create(MMemContext memory, MUBIDIHandle* handle);
ZEL_EXPORT uint32_t MUBIDI_SetText(MUBIDIHandle handle, const MWChar* text);
// With 0 for a text that runs to the right, and 1 for one that runs to the left. SetText takes that from the text.
ZEL_EXPORT uint32_t MUBIDI_SetTextEx(MUBIDIHandle handle, const MWChar* text, uint32_t baseLevel);
// The text lives in the handle. To be asked for once: every further call turns it round again.
ZEL_EXPORT uint32_t MUBIDI_GetReorderText(MUBIDIHandle handle, MWChar** text);
ZEL_EXPORT void MUBIDI_Destroy(MUBIDIHandle handle);

// Gives Arabic letters the forms that fit their neighbours, in a text in the order of reading. A length of -1 is the
// whole text. Options 9 shape; 0x19 does so too, but leaves vowel signs off the strokes between letters. The text keeps
// its length, so lam with alef leaves a blank.
ZEL_EXPORT uint32_t ShapeArabic(const MWChar* source, int32_t length, MWChar* destination, int32_t capacity,
                                uint32_t options);

// 1 for the characters that Windows code page 1252 has at 0x80 to 0x9F.
ZEL_EXPORT uint32_t FindInUnicodeArray(uint32_t character);

// --- Containers. One thread at a time.

// Reads a stream ahead by up to `size` bytes. The stream stays the caller's.
ZEL_EXPORT FileBuffer* FileBuffer_Create(MStreamHandle stream, uint32_t size);
// At most as many bytes as it reads ahead, else 3.
ZEL_EXPORT uint32_t FileBuffer_Read(FileBuffer* buffer, void* destination, uint32_t bytes);
ZEL_EXPORT void FileBuffer_Destroy(FileBuffer* buffer);

// Keeps blocks by character, fewer than `maxSize` bytes in all. A block that was taken is given to `release` when it is
// dropped; one that was refused stays the caller's.
ZEL_EXPORT CharBuffer* ZMTE_Core_CreateCharBuffer(int32_t maxCount, uint32_t maxSize, uint32_t policy,
                                                  CharBufferRelease release);
ZEL_EXPORT uint32_t ZMTE_Core_AddCharIntoBuffer(CharBuffer* buffer, void* data, uint16_t key, uint32_t size);
// Null when it isn't there, and always without an `error`.
ZEL_EXPORT void* ZMTE_Core_GetCharBufInfo(CharBuffer* buffer, uint32_t key, uint32_t* error);
ZEL_EXPORT uint32_t ZMTE_Core_DestroyCharBuffer(CharBuffer* buffer);
}
