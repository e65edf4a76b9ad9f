#pragma once

// Text helpers of the book-level code: comparing, numbers, rectangles and colours as text, splitting, replacing.

#include <cstdint>
#include <vector>

#include "foundation/geometry.h"
#include "foundation/quv_string.h"

// Folders of the material library.
enum ContentType {
    kContentEmbellishments = 1,
    kContentFrames = 2,
    kContentPapers = 3,
    kContentRibbons = 4,
    kContentBrads = 5,
    kContentStamps = 6,
    kContentLayouts = 7,
    kContentCutters = 8,
    kContentPicLayout = 9,
    kContentStyleLayout = 10,
    kContentPrintCover = 12,
    kContentTheme = 14,
    kContentTemplate = 16,
};

struct stBasicframeinfo;

// The escaped text needs three bytes for each byte and a terminator, the unescaped one never more than the text.
void url_escape_string(char* to, const char* text);
void url_unescape_string(char* to, const char* text);
// "red,green,blue" to 0x00BBGGRR, each number modulo 256.
uint32_t s_DecodeRGB(const char16_t* text);

class CKV4StrTool {
public:
    // Letter case means ASCII letters. Null counts as empty.
    static bool Equal(const char16_t* a, const char16_t* b);
    static bool Equal(const char* a, const char* b);
    static bool EqualI(const char16_t* a, const char16_t* b);
    static bool EqualI(const char* a, const char* b);
    // These ignore case too.
    static bool IsStrHasPreFix(const char* text, const char* prefix);
    static bool IsStrHasPreFix(const CQuvStringW& text, const CQuvStringW& prefix);
    static bool IsStrHasSuffix(const char* text, const char* suffix);
    // Index of the first occurrence, or -1.
    static int32_t Find(const char16_t* text, char16_t unit);

    // 0 for null, and for a text without a number.
    static int32_t Str2Long(const char16_t* text);
    static double Str2Double(const char16_t* text);
    // Yes, On, True and 1 are true.
    static bool Str2Bool(const char16_t* text);
    // "red,green,blue", or '#00rrggbb' and 'rrggbb' in hexadecimal, to 0x00BBGGRR. False for anything else.
    static bool Str2ColorRef(const char16_t* text, uint32_t* colour);
    // Up to four numbers between blanks, commas or semicolons; missing ones are 0.
    static void Str2Rect(const CQuvStringW& text, __tag_rect& rect);
    static void Str2DRect(const CQuvStringW& text, ProjectEngine::tagDRECT& rect);

    // Each answers the string's text.
    static const char16_t* Long2Str(CQuvStringW& out, int32_t value);
    // 16 decimals when precise, else 6.
    static const char16_t* Double2Str(CQuvStringW& out, double value, bool precise);
    static const char16_t* Color2Str(CQuvStringW& out, uint32_t colour);
    static const char16_t* Rect2Str(CQuvStringW& out, const __tag_rect& rect);
    static const char16_t* DRect2Str(CQuvStringW& out, const ProjectEngine::tagDRECT& rect);

    static bool Trim(CQuvStringW&) { return false; }
    static const char16_t* MakeUpper(CQuvStringW& text);  // changes nothing
    static void MakeLower(CQuvStringW& text);
    // Turns '\' into '/'. True when there was one.
    static bool BackSlashStr(char16_t* text);
    static const char16_t* Replace(CQuvStringW& text, const char16_t* from, const char16_t* to);
    // Appends the pieces between the separators and answers the list's size. A separator at the very end adds no
    // empty piece.
    static int32_t SplitString(const CQuvStringW& text, const CQuvStringW& separator, std::vector<CQuvStringW>& pieces);

    static CQuvStringW ContentType2Name(ContentType type);
    // "name/ab**@****.com"
    static CQuvStringW GetMergeNameEmail(const CQuvStringW& name, const CQuvStringW& email);
    static bool IsValidEmail(const CQuvStringW& email);
    static CQuvStringW UrlEscapeTstring(const char16_t* text);
    static CQuvStringW UrlUnescapeTstring(const char16_t* text);

    // Scrambles a text so that it cannot be read at a glance; it protects nothing. The output needs four units for
    // each unit and a terminator. Both answer the length of the text given.
    static int32_t EncryptStr(const char16_t* text, char16_t* out);
    static int32_t DecryptStr(const char16_t* text, char16_t* out);

    static bool ParseBasicframeinfo(const CQuvStringW&, stBasicframeinfo&) { return false; }
    static bool UnicodeWiter2File(const char16_t*, const char16_t*) { return false; }
};
