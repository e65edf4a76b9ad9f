#pragma once

#include "jni/view/grid.h"

// The grid as it stands, also on its way from and to the open book. The textures are thumbnails.
void drawGrid(const Canvas& canvas, Extent surface, const Grid& grid);
