#include "Kv4Prj/framework/share/page_pictures.h"

#include <utility>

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

SavingPictures::SavingPictures(PagePictures pictures) : m_pictures(std::move(pictures)) {
    for (PagePicture& picture : m_pictures) picture.page = adopt(picture.page->Copy());
    const auto work = [](void* self) -> void* {
        auto& saving = *static_cast<SavingPictures*>(self);
        saving.m_result = saveAll(saving.m_pictures);
        return nullptr;
    };
    m_isRunning = Zel_CreateThread(work, this, &m_thread);
    if (!m_isRunning) work(this);
}

Result SavingPictures::wait() {
    if (std::exchange(m_isRunning, false)) pthread_join(m_thread, nullptr);
    return m_result;
}
