#pragma once

// What tests and measurements of the book model share: a few words to write pages in, and a paper for a book.

#include <string>

#include "Kv4Prj/book/book.h"
#include "Kv4Prj/helpers/helpers.h"

// Words for sources. Pages are 2400 x 2400, and objects are placed in pixels from the centre. A scaled page also has
// the design size 3600 x 2400, at which a scaled cell has a second place and width.
inline constexpr std::string_view kBookWords = R"(
@def at(x, y) tran{@m(1/2400, 1/2400, $x/2400, $y/2400)} @end
@def parts(file, w, h) imgi{$file} rctm{ tran{@m($w, $h, 0, 0)} } @end
@def picture(name, x, y, w, h, file) objt{ name{$name} @at($x, $y) subs{ @parts(file{@p("$file")} phtp{#2}, $w, $h) } } @end
@def empty(name, x, y, w, h) objt{ name{$name} @at($x, $y) subs{ @parts(, $w, $h) } } @end
@def cell(x, y, w, h) @empty(fr, $x, $y, $w, $h) @end
@def paper() @picture(bg, 0, 0, 2400, 2400, paper.jpg) @end
@def text(name, y)
  objt{ name{$name} @at(0, $y) otyp{#1} plch{#1}
        subs{ txti{ text{@t("Our summer")} font{@f("DejaVu Sans", 96, center)} bdtx{#1} wrpw{@i(2000)} limh{@i(200)} } } }
@end
@def child(name, x, w, h) objt{ name{$name} tran{@m(1, 1, $x, 0)} subs{ @parts(, $w, $h) } } @end
@def parent(name, children) objt{ name{$name} @at(0, 0) subs{ @parts(, 1000, 800) $children } } @end
@def holder(name, page) pobj{ name{$name} @at(0, 0) pgid{@i($page)} osiz{@xy(2400, 2400)} } @end
@def page(name, objects) page{ name{$name} sclm{#0} size{@xy(2400, 2400)} subs{ $objects } } @end
@def inside(objects) plpg{ sclm{#0} size{@xy(2400, 2400)} subs{ $objects } } @end
@def blankInside() plpg{ sclm{#0} size{@xy(2400, 2400)} } @end
@def both(item, a, b) hlyt{ $item{size{@xy(2400, 2400)} $a} $item{size{@xy(3600, 2400)} $b} } @end
@def scaledPage(name, objects) page{ name{$name} sclm{#1} @both(lipg, , ) subs{ $objects } } @end
@def scaled(name, x, w, wideX, wideW, h, file)
  objt{ name{$name} @both(litn, @at($x, 0), @at($wideX, 0))
        subs{ imgi{$file} rctm{ @both(litn, tran{@m($w, $h, 0, 0)}, tran{@m($wideW, $h, 0, 0)}) } } }
@end
@def scaledCell(x, w, wideX, wideW, h) @scaled(fr, $x, $w, $wideX, $wideW, $h, ) @end
@def scaledPaper() @scaled(bg, 0, 2400, 0, 3600, 2400, file{@p("paper.jpg")} phtp{#2}) @end
)";

inline std::string bookSource(const std::string& pages) {
    return std::string(kBookWords) + "proj{ vrsn{#1} subs{" + pages + "} }";
}

// The seeds of the object factory.
inline constexpr std::string_view kMaterialPages = R"(
@page(seed, @empty(Rectangle, 0, 0, 600, 600) @text(Text, 0)
            pobj{ name{picturelayout} @at(0, 0) pgid{@i(0)} osiz{@xy(800, 600)} })
@blankInside()
)";

inline KV4_PAPER paperOf(double width, double height, double bleed = 0, double binding = 0) {
    KV4_PAPER paper;
    paper.width = width;
    paper.height = height;
    paper.bleed = {bleed, bleed, bleed, bleed};
    paper.bindingWidth = binding;
    return paper;
}

// As the paper tool does it, at 300 pixels a unit.
inline void setPaper(IKv4PrjPage& page, const KV4_PAPER& paper, int pagesAcross = 1) {
    const double width = paper.width + paper.bleed.left + paper.bleed.right + paper.bindingWidth;
    const double height = paper.height + paper.bleed.top + paper.bleed.bottom;
    ProjectEngine::tagPaperInfo_v2 pixels;
    PH::InitPaperInfo(toI32(pagesAcross * width * 300 + 0.5), toI32(height * 300 + 0.5), pixels);
    PH::CPrePostSetPaper keeper(&page);
    keeper.Begin();
    page.SetPaper(paper);
    page.GetPePage()->SetPaperInfo(&pixels);
    keeper.End();
}

inline void setPaper(IKv4Prj& book, const KV4_PAPER& paper, int pagesAcross = 1) {
    book.SetPaper(paper);
    for (int32_t i = 0; i < book.GetKvPageCount(); ++i) setPaper(*adopt(book.QueryKvPage(i)), paper, pagesAcross);
}
