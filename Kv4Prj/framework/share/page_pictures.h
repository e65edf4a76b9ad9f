#pragma once

// Pictures of pages, described first and drawn later: on threads of their own, while the book may change.

#include <pthread.h>

#include <string>
#include <vector>

#include "document/document.h"
#include "platform/result.h"

struct IKv4Prj;

// The whole sheet is drawn, and a part of it kept.
struct PagePicture {
    CKVAutoPtr<ProjectEngine::IPage> page;
    __tag_size sheet = {};
    __tag_rect part = {};
    std::u16string path;
    int32_t quality = 0;

    Result save() const;
};

// Those of one page; none when it is not there, or has no size.
using PagePictures = std::vector<PagePicture>;
PagePictures pictureOfPage(IKv4Prj* project, int32_t index, __tag_size size, const char16_t* path, int32_t quality);
PagePictures pictureOfCover(IKv4Prj* project, int32_t index, __tag_size size, const char16_t* path, int32_t quality);
PagePictures picturesOfSpread(IKv4Prj* project, int32_t index, __tag_size size, const char16_t* leftPath,
                              const char16_t* rightPath, int32_t quality);
// kNotReady without any.
Result saveAll(const PagePictures& pictures);

// Saves them on another thread, from copies of their pages, from its construction on. It belongs to the thread that
// works on the book, since that one has to make and release the copies.
class SavingPictures {
public:
    explicit SavingPictures(PagePictures pictures);
    ~SavingPictures() { wait(); }
    SavingPictures(const SavingPictures&) = delete;
    SavingPictures& operator=(const SavingPictures&) = delete;

    Result wait();

private:
    PagePictures m_pictures;
    Result m_result = kOk;
    pthread_t m_thread = {};
    bool m_isRunning;
};
