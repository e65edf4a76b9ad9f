/*
 * Draws pages and first photos into picture files, at once through saveAll() or on a thread that
 * WorkAside starts. The two saving classes copy their pages or photos on the constructing thread,
 * and the new thread reads only those copies. The copies are declared before the WorkAside member,
 * so they exist when the thread starts and outlive it, since the WorkAside destructor waits.
 */
#include "Kv4Prj/framework/share/page_pictures.h"

#include <algorithm>
#include <thread>
#include <utility>

#include "Kv4Prj/framework/share/exports.h"
#include "foundation/locks.h"
#include "imagelib/components/component.h"

using namespace ProjectEngine;

Result PagePicture::save() const {
    const bool saved = page && page->Save(sheet.cx, sheet.cy, &part, kMediumFile, kFormatJpeg, path.c_str(), quality);
    return saved ? kOk : kFailed;
}

Result saveAll(const PagePictures& pictures) {
    if (pictures.empty()) return kNotReady;
    for (const PagePicture& picture : pictures) ZEL_TRY(picture.save());
    return kOk;
}

size_t pagesAtOnce() { return std::clamp(std::thread::hardware_concurrency(), 1u, 3u); }

WorkAside::WorkAside(std::function<Result()> work) : m_work(std::move(work)) {
    const auto run = [](void* self) -> void* {
        auto& aside = *static_cast<WorkAside*>(self);
        aside.m_result = aside.m_work();
        return nullptr;
    };
    m_isRunning = Zel_CreateThread(run, this, &m_thread);
    // Without a thread the work runs here, before the constructor returns. m_isRunning stays
    // false, so wait() just hands out the result.
    if (!m_isRunning) run(this);
}

Result WorkAside::wait() {
    // The flag is cleared on the first call, so the destructor's later wait() does not join the
    // same thread twice.
    if (std::exchange(m_isRunning, false)) pthread_join(m_thread, nullptr);
    return m_result;
}

namespace {

PagePictures ofCopies(PagePictures pictures) {
    for (PagePicture& picture : pictures) picture.page = adopt(picture.page->Copy());
    return pictures;
}

std::vector<CKVAutoPtr<IObject>> copiesOf(std::vector<CKVAutoPtr<IObject>> objects) {
    for (auto& object : objects) object = adopt(object->Copy());
    return objects;
}

}  // namespace

SavingPictures::SavingPictures(PagePictures pictures)
    : m_pictures(ofCopies(std::move(pictures))), m_saving([this] { return saveAll(m_pictures); }) {}

SavingFirstPhoto::SavingFirstPhoto(IKv4Prj& project, const tagHeroImageInfo& images)
    : m_photos(copiesOf(firstPhotosOf(&project))),
      m_saving([this, images] { return saveFirst(m_photos, images) ? kOk : kFailed; }) {}
