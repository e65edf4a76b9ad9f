#pragma once

// The ways to the book, its pages and its product that every tool takes. Whatever is missing on the way gives null.

#include <vector>

#include "Kv4Prj/book/book.h"
#include "Kv4Prj/framework/framework.h"
#include "Kv4Prj/objects/objects.h"
#include "products/order/order_product.h"

using BookPtr = CKVAutoPtr<IKv4BookPrj>;
using BookPagePtr = CKVAutoPtr<IKv4BookPage>;
using BookPages = std::vector<BookPagePtr>;
using ProductPtr = CKVAutoPtr<Rovenqua::IOrderProduct>;

IKv4FrameWork* frameworkOf(IKvBookModuleInternal* module);
IKv4PrjFactory* objectFactory();
CKVAutoPtr<IModulePrjCreate> hooksOf(IKvBookModuleInternal* module);

BookPtr asBook(IKv4Prj* project);
BookPtr currentBook(IKvBookModuleInternal* module);
BookPtr givenOrCurrentBook(IKv4Prj* project, IKvBookModuleInternal* module);

// Which covers a book has, told by its own pages.
enum class BookCovers {
    None,      // a calendar or a card, whose pages all show
    OnePiece,  // the first page is the whole sheet, with front and back
    Apart,     // the first page is the front, and the last one the back
};
BookCovers coversOf(IKv4BookPrj& book);

BookPages innerPagesOf(IKv4BookPrj& book);
BookPages coverPagesOf(IKv4BookPrj& book);
// The first one.
BookPagePtr coverPageOfType(IKv4BookPrj& book, uint32_t type);
BookPagePtr cloneOf(IKv4BookPage& page);

// The photo cells of a page in its order, empty ones too.
using Cells = std::vector<CKVAutoPtr<IKvPrjObjBase>>;
Cells cellsOf(IKv4PrjPage& page);
// Those that take photos: neither locked over a picture of the designer's own, nor hidden.
bool isOpen(IKvPrjObjBase& cell);
Cells openCellsOf(IKv4PrjPage& page);
// Takes over the references that a query left in the list.
Cells adoptAll(const KvObjectList& objects);
std::vector<CQuvStringW> photosOf(IKv4PrjPage& page);

// Empty when the project has none of that name.
CQuvStringW propertyOf(IKv4Prj& project, const char16_t* key);

ProductPtr productOf(IKv4FrameWork* framework, uint32_t id);
ProductPtr productOf(IKvBookModuleInternal* module, uint32_t id);
// Id 0 stands for the selected product.
ProductPtr givenOrSelectedProduct(IKvBookModuleInternal* module, uint32_t id);
// False also while the print service must not be asked.
bool isCatalogUsable(IKvBookModuleInternal* module);
// What the catalogue lists under "Calendars".
bool isCalendar(IKvBookModuleInternal* module, Rovenqua::IOrderProduct* product);
bool isLayFlat(Rovenqua::IOrderProduct* product);
// Spreads never become single pages, nor these spreads. A product that is not known may be bound in either way.
bool hasBindingOf(IKv4BookPrj& book, Rovenqua::IOrderProduct* product);
bool hasWindow(Rovenqua::IOrderProduct* product);
// Front and back are printed, each on a page of its own.
bool hasPrintedSides(Rovenqua::IOrderProduct* product);
bool isOfType(Rovenqua::IOrderProduct* product, const char16_t* type);
