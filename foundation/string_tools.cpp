#include "foundation/string_tools.h"

#include <algorithm>
#include <string>

#include "foundation/wide_string.h"
#include "platform/text.h"

namespace {

bool isLetterOrDigit(char c) { return quv_iswalnum(static_cast<uint8_t>(c)); }

int32_t hexDigit(char c) {
    if (c >= '0' && c <= '9') return c - '0';
    return c >= 'A' && c <= 'F' ? c - 'A' + 10 : -1;
}

// The numbers between blanks, commas and semicolons, each separator counting. Missing ones stay.
template <class Number>
void readNumbers(std::u16string_view text, Number (*read)(const char16_t*), Number* (&numbers)[4]) {
    for (Number* number : numbers) {
        if (text.empty()) return;
        const size_t end = std::min(text.find_first_of(u" ,;"), text.size());
        *number = read(std::u16string(text.substr(0, end)).c_str());
        text.remove_prefix(std::min(end + 1, text.size()));
    }
}

constexpr char16_t kScrambler[] = {0x0041, 0x0052, 0x0063, 0x0074};

}  // namespace

void url_escape_string(char* to, const char* text) {
    for (; *text; ++text) {
        if (isLetterOrDigit(*text) || std::string_view("-_.!~*'();/?:=+$,").find(*text) != std::string_view::npos) {
            *to++ = *text;
            continue;
        }
        const auto byte = static_cast<uint8_t>(*text);
        *to++ = '%';
        *to++ = "0123456789ABCDEF"[byte >> 4];
        *to++ = "0123456789ABCDEF"[byte & 15];
    }
    *to = 0;
}

void url_unescape_string(char* to, const char* text) {
    for (; *text; ++text) {
        if (*text != '%') {
            *to++ = *text;
            continue;
        }
        const int32_t high = hexDigit(text[1]);
        const int32_t low = high < 0 ? -1 : hexDigit(text[2]);
        *to++ = low < 0 ? '%' : static_cast<char>(high << 4 | low);
        // What follows a '%' goes with it, as far as there is text.
        for (int i = 0; i < 2 && text[1]; ++i) ++text;
    }
    *to = 0;
}

uint32_t s_DecodeRGB(const char16_t* text) {
    uint8_t parts[4] = {};
    int part = 0;
    for (const char16_t unit : ViewOf(text)) {
        if (unit == u',' && ++part == 3) break;
        if (quv_iswdigit(unit)) parts[part] = static_cast<uint8_t>(parts[part] * 10 + (unit - u'0'));
    }
    return uint32_t{parts[0]} | uint32_t{parts[1]} << 8 | uint32_t{parts[2]} << 16;
}

bool CKV4StrTool::Equal(const char16_t* a, const char16_t* b) { return ViewOf(a) == ViewOf(b); }
bool CKV4StrTool::Equal(const char* a, const char* b) { return MSCsCmp(a, b) == 0; }
bool CKV4StrTool::EqualI(const char16_t* a, const char16_t* b) { return quv_wcscmpi(a, b) == 0; }
bool CKV4StrTool::EqualI(const char* a, const char* b) { return quv_strcmpi(a, b) == 0; }

bool CKV4StrTool::IsStrHasPreFix(const char* text, const char* prefix) {
    return text && prefix && quv_strnicmp(text, prefix, static_cast<int32_t>(MSCsLen(prefix))) == 0;
}

bool CKV4StrTool::IsStrHasPreFix(const CQuvStringW& text, const CQuvStringW& prefix) {
    return quv_wcsnicmp(text, prefix, prefix.GetLength()) == 0;
}

bool CKV4StrTool::IsStrHasSuffix(const char* text, const char* suffix) {
    if (!text || !suffix || MSCsLen(text) < MSCsLen(suffix)) return false;
    return quv_strcmpi(text + MSCsLen(text) - MSCsLen(suffix), suffix) == 0;
}

int32_t CKV4StrTool::Find(const char16_t* text, char16_t unit) {
    const char16_t* found = quv_wcschr(text, unit);
    return found ? static_cast<int32_t>(found - text) : -1;
}

int32_t CKV4StrTool::Str2Long(const char16_t* text) { return quv_wtoi(text); }
double CKV4StrTool::Str2Double(const char16_t* text) { return quv_wcstod(text); }

bool CKV4StrTool::Str2Bool(const char16_t* text) {
    return EqualI(text, u"Yes") || EqualI(text, u"On") || EqualI(text, u"True") || EqualI(text, u"1");
}

bool CKV4StrTool::Str2ColorRef(const char16_t* text, uint32_t* colour) {
    uint32_t result;
    if (text && quv_wcschr(text, u',')) {
        result = s_DecodeRGB(text);
    } else {
        const int32_t length = quv_wcslen(text);
        if (length != 6 && length != 9) return false;
        if (*text == u'#') ++text;
        if (*text == u'-') return false;
        const uint32_t rgb = quv_wcstoul(text, nullptr, 16);
        result = (rgb & 0xFF00) | (rgb >> 16 & 0xFF) | (rgb & 0xFF) << 16;
    }
    if (colour) *colour = result;
    return true;
}

void CKV4StrTool::Str2Rect(const CQuvStringW& text, __tag_rect& rect) {
    rect = {};
    int32_t* numbers[] = {&rect.left, &rect.top, &rect.right, &rect.bottom};
    readNumbers(text.View(), Str2Long, numbers);
}

void CKV4StrTool::Str2DRect(const CQuvStringW& text, ProjectEngine::tagDRECT& rect) {
    rect = {};
    double* numbers[] = {&rect.left, &rect.top, &rect.right, &rect.bottom};
    readNumbers(text.View(), Str2Double, numbers);
}

const char16_t* CKV4StrTool::Long2Str(CQuvStringW& out, int32_t value) { return out = MWFormat(u"%d", value); }

const char16_t* CKV4StrTool::Double2Str(CQuvStringW& out, double value, bool precise) {
    return out = MWFormat(precise ? u"%.16f" : u"%f", value);
}

const char16_t* CKV4StrTool::Color2Str(CQuvStringW& out, uint32_t colour) {
    return out = MWFormat(u"#00%02x%02x%02x", colour & 0xFF, colour >> 8 & 0xFF, colour >> 16 & 0xFF);
}

const char16_t* CKV4StrTool::Rect2Str(CQuvStringW& out, const __tag_rect& rect) {
    return out = MWFormat(u"%d,%d,%d,%d", rect.left, rect.top, rect.right, rect.bottom);
}

const char16_t* CKV4StrTool::DRect2Str(CQuvStringW& out, const ProjectEngine::tagDRECT& rect) {
    return out = MWFormat(u"%f,%f,%f,%f", rect.left, rect.top, rect.right, rect.bottom);
}

const char16_t* CKV4StrTool::MakeUpper(CQuvStringW& text) { return quv_wcsupr(text.Writable()); }
void CKV4StrTool::MakeLower(CQuvStringW& text) { MWCsMakeLower(text.Writable()); }

bool CKV4StrTool::BackSlashStr(char16_t* text) {
    bool any = false;
    for (; text && *text; ++text) {
        if (*text != u'\\') continue;
        *text = u'/';
        any = true;
    }
    return any;
}

const char16_t* CKV4StrTool::Replace(CQuvStringW& text, const char16_t* from, const char16_t* to) {
    const auto old = ViewOf(from);
    const auto whole = text.View();
    size_t at = old.empty() ? whole.npos : whole.find(old);
    if (at == whole.npos) return text;
    std::u16string result;
    size_t done = 0;
    for (; at != whole.npos; at = whole.find(old, done)) {
        result += whole.substr(done, at - done);
        result += ViewOf(to);
        done = at + old.size();
    }
    result += whole.substr(done);
    return text = result.c_str();
}

int32_t CKV4StrTool::SplitString(const CQuvStringW& text, const CQuvStringW& separator,
                                 std::vector<CQuvStringW>& pieces) {
    if (text.IsEmpty()) return 0;
    const auto whole = text.View();
    const auto between = separator.View();
    for (size_t at = 0; at < whole.size();) {
        const size_t end = between.empty() ? whole.npos : whole.find(between, at);
        pieces.emplace_back(whole.substr(at, end - at));
        if (end == whole.npos) break;
        at = end + between.size();
    }
    return static_cast<int32_t>(pieces.size());
}

CQuvStringW CKV4StrTool::ContentType2Name(ContentType type) {
    switch (type) {
        case kContentEmbellishments:
            return u"Embellishments";
        case kContentFrames:
            return u"Frames";
        case kContentPapers:
            return u"Papers";
        case kContentRibbons:
            return u"Ribbons";
        case kContentBrads:
            return u"Brads";
        case kContentStamps:
            return u"Stamps";
        case kContentLayouts:
            return u"Layouts";
        case kContentCutters:
            return u"Cutters";
        case kContentPicLayout:
            return u"PicLayout";
        case kContentStyleLayout:
            return u"StyleLayout";
        case kContentPrintCover:
            return u"PrintCover";
        case kContentTheme:
            return u"Theme";
        case kContentTemplate:
            return u"Template";
    }
    return {};
}

CQuvStringW CKV4StrTool::GetMergeNameEmail(const CQuvStringW& name, const CQuvStringW& email) {
    if (name.IsEmpty()) return email;
    if (email.IsEmpty()) return name;
    const auto address = email.View();
    std::u16string shown(name.View());
    shown += u'/';
    for (const char16_t unit : address.substr(0, 2))
        if (unit != u'@') shown += unit;
    shown += u"**@****.";
    const size_t dot = address.rfind(u'.');
    if (dot != address.npos && dot > 0) shown += address.substr(dot + 1);
    return CQuvStringW(std::u16string_view(shown));
}

bool CKV4StrTool::IsValidEmail(const CQuvStringW& email) {
    const std::string address(email.View().begin(), email.View().end());
    if (address.size() < 5 || !isLetterOrDigit(address[0]) || address.back() == '.') return false;
    const auto isAllowed = [](char c) { return isLetterOrDigit(c) || (c && std::string_view("_-.@").find(c) < 4); };
    if (!std::all_of(address.begin(), address.end(), isAllowed)) return false;
    if (std::count(address.begin(), address.end(), '@') != 1) return false;
    const auto dots = std::count(address.begin() + address.find('@'), address.end(), '.');
    return dots >= 1 && dots <= 3 && address.find("@.") == address.npos && address.find(".@") == address.npos;
}

CQuvStringW CKV4StrTool::UrlEscapeTstring(const char16_t* text) {
    const std::string utf8 = toUtf8(ViewOf(text));
    std::string escaped(utf8.size() * 3 + 1, '\0');
    url_escape_string(escaped.data(), utf8.c_str());
    return toUtf16(escaped.c_str()).c_str();
}

CQuvStringW CKV4StrTool::UrlUnescapeTstring(const char16_t* text) {
    std::string utf8 = toUtf8(ViewOf(text));
    url_unescape_string(utf8.data(), utf8.c_str());
    return toUtf16(utf8.c_str()).c_str();
}

int32_t CKV4StrTool::EncryptStr(const char16_t* text, char16_t* out) {
    const auto source = ViewOf(text);
    for (const char16_t unit : source)
        for (int i = 0; i < 4; ++i) *out++ = kScrambler[i] + (unit >> (12 - 4 * i) & 15);
    *out = 0;
    return static_cast<int32_t>(source.size());
}

int32_t CKV4StrTool::DecryptStr(const char16_t* text, char16_t* out) {
    const auto source = ViewOf(text);
    for (size_t at = 0; at + 4 <= source.size(); at += 4) {
        uint32_t unit = 0;
        for (int i = 0; i < 4; ++i) unit = unit << 4 | ((source[at + i] - kScrambler[i]) & 15);
        *out++ = static_cast<char16_t>(unit);
    }
    *out = 0;
    return static_cast<int32_t>(source.size());
}
