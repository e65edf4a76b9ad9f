#pragma once

// What the products file needs of the application around it.

#include "foundation/quv_string.h"

namespace Rovenqua {
struct IProductMgr;
}

struct IProductsHost {
    virtual CQuvStringW GetContentPath() = 0;              // takes the place of "%contents%"
    virtual Rovenqua::IProductMgr* GetPrintService() = 0;  // lent; null: ids 0, no items

protected:
    ~IProductsHost() = default;
};
