#pragma once

#include "jni/provider/edit_records.h"
#include "jni/view/spread.h"

// One page object by object. `top` is where the page begins on the screen, and `clip` what it may cover there.
void drawEditedPage(Painter& painter, EditPage& page, Extent surface, float top, const __tag_rect& clip);
