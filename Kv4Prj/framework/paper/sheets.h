#pragma once

// From a product's inches to a page's pixels.

#include "Kv4Prj/framework/access.h"

inline constexpr double kPixelsAnInch = 300;

// The size, bleed, binding and name of the product's inner pages. The rest of the record stays.
void takePaperFrom(Rovenqua::IOrderProduct& product, KV4_PAPER& paper);

// One sheet with its bleed and binding, or two side by side.
__tag_size pixelsOf(const KV4_PAPER& paper, bool spread = false);

// The page keeps the record, and its document page gets the size.
void setSheet(IKv4PrjPage& page, const KV4_PAPER& paper, bool spread = false);
// The same, and what lies on the page counts as designed for it.
void setDesignSheet(IKv4PrjPage& page, const KV4_PAPER& paper);

// A design knows one shape of paper and one width of the spine. On others white edges would be printed beside it.
void coverSheetWithGround(IKv4BookPage& page);

// After a change of size: the holders and the photo layouts follow.
void refitToPaper(IKv4BookPage& page);

inline bool isOldFormat(IKv4Prj& project) { return project.GetProjectVersion() == 1; }
