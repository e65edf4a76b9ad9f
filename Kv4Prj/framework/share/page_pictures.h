#pragma once

// Pictures of pages, described first and drawn later: on threads of their own, while the book may change.

#include <pthread.h>

#include <functional>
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

// How many pages of an export are drawn at once. Each needs the memory of its page and of one photo.
size_t pagesAtOnce();

// Work on a thread of its own, from its construction on.
class WorkAside {
public:
    explicit WorkAside(std::function<Result()> work);
    ~WorkAside() { wait(); }
    WorkAside(const WorkAside&) = delete;
    WorkAside& operator=(const WorkAside&) = delete;

    Result wait();

private:
    const std::function<Result()> m_work;
    Result m_result = kOk;
    pthread_t m_thread = {};
    bool m_isRunning;
};

// These save pictures aside, from copies of what they show. They belong to the thread that works on the book, since
// that one has to make and release the copies.
class SavingPictures {
public:
    explicit SavingPictures(PagePictures pictures);
    Result wait() { return m_saving.wait(); }

private:
    const PagePictures m_pictures;
    WorkAside m_saving;
};

class SavingFirstPhoto {
public:
    // The paths in `images` are lent.
    SavingFirstPhoto(IKv4Prj& project, const ProjectEngine::tagHeroImageInfo& images);
    // kFailed when there is none.
    Result wait() { return m_saving.wait(); }

private:
    const std::vector<CKVAutoPtr<ProjectEngine::IObject>> m_photos;
    WorkAside m_saving;
};
