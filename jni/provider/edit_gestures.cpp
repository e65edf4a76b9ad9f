#include "jni/provider/edit_gestures.h"

#include <algorithm>
#include <cmath>
#include <string_view>
#include <utility>

#include "Kv4Prj/helpers/helpers.h"
#include "Kv4Prj/objects/objects.h"
#include "imagelib/pixels/color_id.h"
#include "jni/project_lock.h"
#include "jni/provider/rooms.h"
#include "platform/platform.h"

using namespace ProjectEngine;

namespace {

double takeWhole(double& rest, double more) {
    const double sum = rest + more, whole = std::trunc(sum);
    rest = std::isfinite(sum) ? sum - whole : 0;
    return std::isfinite(sum) ? whole : 0;
}

}  // namespace

// Null for a point beside the page, and for a page that cannot be shown.
CKVAutoPtr<IObject> CDataProvider::Rooms::objectAt(int32_t page, int32_t x, int32_t y) {
    const OpenPage open = project ? openPage(*project, PageMap::of(*project), page, sizeOfPages()) : OpenPage();
    if (!open) return {};
    const PageGeometry& geometry = open.geometry;
    const __tag_rect half = !open.isSpread()          ? geometry.shown
                            : page == open.views.left ? geometry.left()
                                                      : geometry.right();
    const __tag_point point = {half.left + x, half.top + y};
    return adopt(open.document()->FindObjByPtRetain(&point));
}

PageSize CDataProvider::Rooms::sizeOfPages() {
    const CSimpleLock guard(&lock);
    return pageSize;
}

// Under the texture lock. Null for an object of a page that is not being edited.
EditObject* CDataProvider::Rooms::recordOf(const IObject* object) {
    for (EditPage& page : sides)
        for (EditObject& record : page.objects)
            if (record.object == object) return &record;
    return nullptr;
}

// None for an object whose page was removed.
PageMap::ViewPages CDataProvider::Rooms::viewPagesOf(IObject& object) {
    if (!project) return {};
    return PageMap::of(*project).viewPagesOf(PH::GetPePageIndex(project->GetPePrj(), PH::GetPage(&object)));
}

int32_t CDataProvider::Rooms::editedPageOf(const IObject* object) {
    const CSimpleLock guard(&lock);
    for (const EditPage& edited : sides)
        if (std::ranges::find(edited.objects, object, &EditObject::get) != edited.objects.end()) return edited.page;
    return kNoPage;
}

void CDataProvider::Rooms::refresh(IObject& object) {
    // The page's thumbnail may have been drawn since the last gesture, and the page has that size now.
    const int32_t page = editedPageOf(&object);
    const OpenPage open = project ? openPage(*project, PageMap::of(*project), page, sizeOfPages()) : OpenPage();
    if (!open) return;
    EditObject drawn = drawObject(object, open.geometry.shown, discarded);
    const CSimpleLock guard(&lock);
    if (EditObject* const record = recordOf(&object)) {
        // While the file is away, what was made of it stays.
        if (drawn.file.path == record->file.path && (!drawn.file.stamp || drawn.file.stamp == record->file.stamp)) {
            std::swap(drawn.whole, record->whole);
            drawn.lacksWhole = record->lacksWhole;
        }
        std::swap(*record, drawn);
        lock.Notify();
    }
    // What was there before still has textures, which go under this lock.
    const EditObject before = std::move(drawn);
}

void CDataProvider::Rooms::refreshMoved(const PageMap::ViewPages& views) {
    std::vector<std::pair<CKVAutoPtr<IObject>, __tag_rect>> drawn;
    {
        const CSimpleLock guard(&lock);
        for (const EditPage& edited : sides)
            if (edited.page == views.left || edited.page == views.right)
                for (const EditObject& each : edited.objects)
                    // What a finger holds is drawn anew when it lets go. A photo that was away has no place yet.
                    if (!each.held || (each.object != gestures.photo && !each.isLetGo))
                        drawn.emplace_back(each.object, each.layer ? each.content : __tag_rect());
    }
    for (const auto& [object, content] : drawn)
        if (contentOf(*object) != content) refresh(*object);
}

// --- Texts

void CDataProvider::OnClick(int32_t x, int32_t y, int32_t page) {
    CQuvStringW content;
    ClickedText clicked = kPageText;
    {
        const ProjectGuard project;
        EditGestures& gestures = m_rooms->gestures;
        gestures.text = m_rooms->objectAt(page, x, y);
        IText* const text = PH::GetText(gestures.text);
        const PageMap map = m_rooms->project ? PageMap::of(*m_rooms->project) : PageMap();
        const bool isOnCover = map.hasCover() && !map.hasSpreads() && map.documentPageOf(page) == 0;
        const bool isTitle = text && isNamed(*gestures.text, "title");
        // What is typed over a locked text would be lost.
        if (!text || gestures.text->IsLocked() || (isOnCover && !isTitle && !isNamed(*gestures.text, "text"))) {
            gestures.text = {};
            return;
        }
        if (isOnCover) clicked = isTitle ? kCoverTitle : kCoverText;
        content = wholeText(*text, &IText::GetText);
    }
    raise(kEventTextClicked, clicked, content.IsEmpty() ? nullptr : content.c_str());
}

int32_t CDataProvider::SetText(const char16_t* content) {
    PageMap::ViewPages outOfSight;
    {
        const ProjectGuard project;
        const auto object = std::exchange(m_rooms->gestures.text, {});
        IText* const text = content ? PH::GetText(object) : nullptr;
        if (!text || !text->SetText(content)) return kNoPage;
        // Else another cover or template would not take the words over.
        if (const auto written = wrapOuter(object); auto* const words = as<IKvPrjObjText>(written))
            words->SetTextEdited(!object->BePlaceholder());
        if (const int32_t page = m_rooms->editedPageOf(object); page != kNoPage) {
            m_rooms->refresh(*object);
            return page;
        }
        outOfSight = m_rooms->viewPagesOf(*object);
    }
    InvalidatePage(outOfSight.left);
    InvalidatePage(outOfSight.right);
    return kNoPage;
}

// --- Photos

namespace {

// Nothing brings the old photo back, so a file without a picture must not take its place. The first step of a reading
// tells: a photo that ends early shows as far as it goes.
bool canShow(IObject& frame, const char16_t* path, DiscardedTextures& discarded) {
    constexpr int32_t kReduction = 8;
    const auto trial = adopt(frame.Copy());
    const auto photo = trial ? adopt(trial->RetainLayer()) : CKVAutoPtr<ILayer>();
    __tag_size size{};
    if (!photo || !photo->SetFSRef(path) || !photo->GetOriginSize(&size)) return false;
    const int32_t width = std::max(size.cx / kReduction, 1), height = std::max(size.cy / kReduction, 1);
    const EditTexture picture(discarded, kColorRgba32, width, height);
    MBITMAP bitmap = picture.bitmap();
    if (photo->GetZoomedOriginalDataStart(width, height, &bitmap, false) != kOk) return false;
    const Result step = photo->GetZoomedOriginalDataDoStep();
    return step == kOk || step == kFinished;
}

}  // namespace

bool CDataProvider::OnDragDrop(const char16_t* path, int32_t x, int32_t y, int32_t page) {
    if (!path) return false;
    const ProjectGuard project;
    {
        const CSimpleLock guard(&m_textureLock);
        if (m_rooms->queue.isInsideOfCover(page)) return false;
    }
    const auto object = m_rooms->objectAt(page, x, y);
    const auto frame = m_rooms->editedPageOf(object) != kNoPage ? wrapOuter(object) : CKVAutoPtr<IKvPrjObjBase>();
    const auto photo = frame && frame->IsUserImg() ? adopt(object->RetainLayer()) : CKVAutoPtr<ILayer>();
    if (!photo) return false;
    const char16_t* const shown = photo->GetFSRef();
    if ((shown && std::u16string_view(shown) == path) || !canShow(*object, path, m_rooms->discarded)) return false;
    if (!photo->SetFSRef(path)) return false;
    // The cell may have shown a picture of its template until now, which was looked for beside the book.
    PH::MarkAsUserPhoto(photo);
    markOwnPhoto(object, path);
    photo->SetPathType(kPathAbsolute);
    bool placeFaces = false;
    {
        const CSimpleLock guard(&m_textureLock);
        placeFaces = m_rooms->placeFaces;
    }
    while (placeFaces && photo->AdjustLayoutBasedonFacesDoStep() == kOk) continue;
    photo->SetLimit(true);
    m_rooms->refresh(*object);
    return true;
}

// Both points must lie on one photo, also while it moves.
bool CDataProvider::Rooms::holdsPhotoAt(int32_t pageA, int32_t xA, int32_t yA, int32_t pageB, int32_t xB, int32_t yB) {
    const auto object = objectAt(pageA, xA, yA);
    return object && object == gestures.photo && objectAt(pageB, xB, yB) == object;
}

bool CDataProvider::OnMultiTouchBegin(int32_t pageA, int32_t xA, int32_t yA, int32_t pageB, int32_t xB, int32_t yB) {
    const ProjectGuard project;
    OnMultiTouchEnd();  // a second finger begins anew, and the photo under the first one may be another
    EditGestures& gestures = m_rooms->gestures;
    gestures = {{}, 0, 0, 0, gestures.text};
    gestures.photo = m_rooms->objectAt(pageA, xA, yA);
    const bool isPhoto = m_rooms->holdsPhotoAt(pageA, xA, yA, pageB, xB, yB) && wrapOuter(gestures.photo)->IsUserImg();
    const auto photo = isPhoto ? adopt(gestures.photo->RetainLayer()) : CKVAutoPtr<ILayer>();
    const auto place = photo ? placeOf(*photo) : std::nullopt;
    const CSimpleLock guard(&m_textureLock);
    EditObject* const record = m_rooms->recordOf(gestures.photo);
    if (!place || !record || !record->layer) {
        gestures.photo = {};
        return false;
    }
    m_rooms->lastStep = MGetCurTimeStamp();
    record->held = place;
    record->isLetGo = false;
    return true;
}

void CDataProvider::Rooms::moveHeldPhoto(const std::function<void(ITransform&)>& change) {
    const auto photo = adopt(gestures.photo->RetainLayer());
    const auto transform = photo ? adopt(photo->RetainITransform()) : CKVAutoPtr<ITransform>();
    if (!transform) return;
    photo->SetLimit(true);
    change(*transform);
    const CSimpleLock guard(&lock);
    lastStep = MGetCurTimeStamp();
    EditObject* const record = recordOf(gestures.photo);
    // The page may have been prepared anew under the finger, in another size.
    if (const auto place = placeOf(*photo); place && record && record->layer) record->held = place;
}

bool CDataProvider::OnMultiTouchMove(int32_t pageA, int32_t xA, int32_t yA, int32_t pageB, int32_t xB, int32_t yB,
                                     float zoom, double angle) {
    const ProjectGuard project;
    if (!m_rooms->holdsPhotoAt(pageA, xA, yA, pageB, xB, yB)) return false;
    const int32_t degrees = toI32(takeWhole(m_rooms->gestures.restDegrees, angle));
    m_rooms->moveHeldPhoto([&](ITransform& transform) {
        transform.ZoomBy(double{zoom});
        if (degrees != 0) transform.Rotate(degrees);
    });
    return true;
}

void CDataProvider::OnMultiTouchEnd() {
    const ProjectGuard project;
    const auto object = std::exchange(m_rooms->gestures.photo, {});
    const CSimpleLock guard(&m_textureLock);
    EditObject* const record = object ? m_rooms->recordOf(object) : nullptr;
    if (!record || !record->held) return;
    // Without a content it was drawn of a file that has changed under the finger.
    if (record->held == record->place && record->content != __tag_rect()) return record->held.reset();
    record->isLetGo = true;
    m_textureLock.Notify();
}

bool CDataProvider::OnScroll(int32_t action, int32_t pageA, int32_t xA, int32_t yA, int32_t pageB, int32_t xB,
                             int32_t yB, float dx, float dy) {
    const int32_t phase = action & kGesturePhases;
    if (phase == kGestureStart) return OnMultiTouchBegin(pageA, xA, yA, pageB, xB, yB);
    if (phase != kGestureMove) {
        OnMultiTouchEnd();
        return false;
    }
    const ProjectGuard project;
    EditGestures& gestures = m_rooms->gestures;
    if (!m_rooms->holdsPhotoAt(pageA, xA, yA, pageB, xB, yB)) return false;
    // The distances are those of the page under the finger, and so the other way round.
    const __tag_point step = {toI32(takeWhole(gestures.restX, -dx)), toI32(takeWhole(gestures.restY, -dy))};
    if (step.x != 0 || step.y != 0) m_rooms->moveHeldPhoto([&](ITransform& transform) { transform.MoveBy(&step); });
    return true;
}
