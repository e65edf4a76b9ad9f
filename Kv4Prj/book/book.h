#pragma once

// A document seen as a book: covers, inner pages, spreads, their paper and their backgrounds.
//
// All state lives in the document. Projects, pages and objects are light wrappers, made anew by every query; two
// wrappers of one node see each other's writes at once.
//
// Who owns what: Get... lends. Query..., Create..., Clone, Retain... and New... hand out one reference, and so does
// every entry that a query appends to a list. A page wrapper holds its document page, but neither its project nor its
// book: do not ask it for them once they are gone.
//
// Unless a line says otherwise, 1 is yes or done, 0 is no or refused. Nothing here locks: one thread at a time for a
// document, and everything works without a framework.

#include "Kv4Prj/book/page/page_interface.h"
#include "Kv4Prj/book/paper.h"
#include "Kv4Prj/book/project/file_info.h"
#include "Kv4Prj/book/project/project_interface.h"
#include "Kv4Prj/book/upkeep/logo_page.h"
#include "Kv4Prj/book/upkeep/page_helpers.h"
#include "Kv4Prj/book/upkeep/paper_change.h"
#include "Kv4Prj/book/upkeep/template_pages.h"
#include "Kv4Prj/book/upkeep/text_settings.h"
#include "Kv4Prj/book/upkeep/view_notices.h"

enum class BookBinding { Ordinary, Butterfly };

// CKv4Project without a document, and CKv4PrjPage without a page and without a project.
IKv4Prj* NewPlainProject();
IKv4PrjPage* NewPlainPage();

// CKv4BookPrj or CKv4ButterflyBookPrj, and CKv4PrjBookPage or CKv4PrjButterflyPage. They take over the caller's
// reference to the inner one. The page's book may be null.
IKv4BookPrj* NewBookProject(IKv4Prj* inner, BookBinding binding);
IKv4BookPage* NewBookPage(IKv4PrjPage* inner, IKv4BookPrj* book, BookBinding binding);
