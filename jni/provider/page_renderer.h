#pragma once

// A page's pixels, and the cover file.

#include <functional>
#include <string>

#include "jni/provider/page_geometry.h"
#include "jni/provider/task_queue.h"
#include "jni/provider/texture_store.h"

// Has a page, layer or mask make its pixels ready. False when they are not ready then.
bool preparePixels(ProjectEngine::IDataProvider& source, const __tag_rect& region, uint32_t colorId);

// Of the view pages that an open page shows. Empty where drawing failed or was stopped.
struct DrawnPages {
    PagePixels left, right;
};

// Under the project lock, for as long as the page takes or until `stops` answers true, which is asked every few
// milliseconds. With `goesOn` it begins where it stopped the last time. With `placeFaces` the photos are first placed
// around their faces, for which the document asks its detector.
DrawnPages drawPage(const OpenPage& open, bool placeFaces, bool goesOn, const std::function<bool()>& stops);

// Only the pages that were asked for last keep their pixels, from which their objects are drawn too. Has these be as
// many as the view draws around the visible ones, and asks once more for those. Under the project lock.
void keepPixels(IKv4Prj& project, const PageRange& visible, const PageSize& size);

// The front of the book as a JPEG at the size of its page: the cover, or the first photo of a lay-flat book, which has
// none. Under the project lock. The path is UTF-8.
void saveFront(IKv4Prj& project, const PageSize& size, const std::string& path);
