#pragma once

// The rectangles of a printed sheet, in its pixels. A sheet is one page wide, or two when it is a spread.

#include "Kv4Prj/book/page/page_interface.h"

namespace sheet {

KV4_PAPER paperOf(IKv4PrjPage& page);
// A page that never got a paper has none.
bool hasSize(const KV4_PAPER& paper);

enum class Top { RoundedUp, RoundedDown };
__tag_rect withoutBinding(IKv4PrjPage& page, int32_t pagesAcross, Top top);

// What a margin in percent is taken from. A book page wants a border of equal width all round.
enum class Percent { OfEachSide, OfTheWidth };
// The widths of the four margins inside the rectangle without binding.
ProjectEngine::tagDRECT margins(IKv4PrjPage& page, const __tag_rect& cut, int32_t pagesAcross, Percent percent);
__tag_rect foreground(IKv4PrjPage& page, int32_t pagesAcross, Percent percent);
// The foreground rectangle as the objects of the foreground see it: from the centre of the page that holds them.
ProjectEngine::tagDRECT foregroundFromCentre(IKv4PrjPage& page);

// A design is scaled by the height of its page. On a sheet that is narrower in shape this would cut off its sides, so
// it gets only this share of the height there.
double shareOfHeight(ProjectEngine::IPage* design, __tag_size sheet);
// What a holder leaves free of its room in the foreground for that.
double spareHeight(IKv4PrjPage& page, ProjectEngine::IObject& holder, __tag_size room);
// How much of that lies above. A photo that reaches only one edge goes on reaching it: 0 at the top, 1 at the bottom.
double shareAbove(IKv4PrjPage& page);
// Grounds, and photos that are as large as one, fill every sheet.
bool isGround(ProjectEngine::IObject& object, __tag_size sheet);

MBITMAP* merge(IKv4PrjPage& page, double scale, const __tag_rect* clip, int32_t mode);
MBITMAP* merge(IKv4PrjPage& page, __tag_size size, bool fit);

}  // namespace sheet
