/*
 * Takes a layout page's description apart into photo count, style, side and whole-page mark, where
 * a part that is absent keeps its default.
 */
#include "Kv4Prj/layout/pages/layout_style.h"

#include "foundation/string_tools.h"

tagLAYOUT_STYLE_PROP s_ParseLayoutStyle(const CQuvStringW& text) {
    const std::u16string_view all = text.View();
    const auto numberAt = [&](size_t at) {
        return at < all.size() ? CKV4StrTool::Str2Long(CQuvStringW(all.substr(at))) : 0;
    };
    tagLAYOUT_STYLE_PROP style = {.photos = numberAt(0)};
    const size_t first = all.find(u'_'), comma = all.find(u',');
    if (first != all.npos) {
        style.style = numberAt(first + 1);
        const size_t second = all.find(u'_', first + 1);
        // A missing second underscore gives npos, which fails this test just as one at the very
        // end does. The text holds an underscore here, so size() - 1 cannot wrap.
        const char16_t side = second < all.size() - 1 ? all[second + 1] : u' ';
        if (side == u'l' || side == u'L') style.side = style.kLeft;
        if (side == u'r' || side == u'R') style.side = style.kRight;
    }
    style.wholePage = comma != all.npos && CKV4StrTool::EqualI(CQuvStringW(all.substr(comma + 1)), u"Page");
    return style;
}

CQuvStringW descriptionOf(ProjectEngine::IPage& page) { return wholeText(page, &ProjectEngine::IPage::GetDescription); }
