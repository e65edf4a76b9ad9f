#pragma once

// Another cover, product or template may take a photo's place away. The photo stays in the book while that has room.

#include "Kv4Prj/framework/access.h"

// Those that the user gave, each once and in the order of the pages. A designer's own pictures are none.
std::vector<CQuvStringW> userPhotosOn(const BookPages& pages);
std::vector<CQuvStringW> userPhotosIn(IKv4BookPrj& book);

// Photos that the book no longer shows go into free cells inside, and then onto new pages before the last one. The log
// names those for which the product has no more pages, or which a calendar has no cell for.
void keepPhotos(IKvBookModuleInternal& module, IKv4BookPrj& book, const std::vector<CQuvStringW>& photos,
                int32_t pagesBefore = 0);
