#pragma once

#include "testing/folder.h"

// The smallest set of files with which the products, the framework and the book tools work together: one product of
// 8 x 8 inches with 4 to 40 pages, and one template for it. The texts have nothing to spare; each test adds what it
// needs. The folder is the content root.

inline constexpr char kCatalogXml[] =
    R"(<c><vendors/><setting/><catalogs><catalog><product id="1" pagemin="4" pagemax="40" venderskuid="A"><spec><width>8</width><height>8</height></spec></product></catalog></catalogs></c>)";

inline constexpr char kProductsXml[] =
    R"(<p><product><templates><template file="%contents%/t.prj" venderskuid="A"/></templates></product></p>)";

inline constexpr char kModuleXml[] = R"(<m><ModID>91</ModID></m>)";

// For the version manager only.
inline constexpr char kVersionXml[] =
    R"(<s><catalog serverversion="1" site="x"/><resource><product id="7" resversion="1"/></resource></s>)";

inline void writeCatalogFiles(const TestFolder& folder) {
    writeFile(folder / "catalog.xml", kCatalogXml);
    writeFile(folder / "products.xml", kProductsXml);
    writeFile(folder / "module.xml", kModuleXml);
}
