/*
 * Supplies row layouts through a weak NewLayoutManager, which gives way to a strong definition at
 * link time.
 */
#include "Kv4Prj/layout/area/test_row_layouts.h"

__attribute__((weak)) IKVDesignLayoutMgr* NewLayoutManager() { return new RowLayouts; }
