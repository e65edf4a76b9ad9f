#include <algorithm>

#include "Kv4Prj/helpers/helpers.h"
#include "Kv4Prj/objects/objects.h"
#include "Kv4Prj/tools/undo.h"

using namespace ProjectEngine;

namespace {

std::vector<CQuvStringW> photosIn(IObject* object) {
    PH::Objects parts = {object};
    PH::EnumSubObjs(object, parts, true);
    std::vector<CQuvStringW> photos;
    for (IObject* part : parts)
        if (const auto cell = wrapPlainly(part); !cell->IsUserImgDemo()) photos.push_back(layerFileOf(*cell));
    return photos;
}

}  // namespace

CKV4ObjTransUndoRedo::CKV4ObjTransUndoRedo(IObject* object, const tagTransInfo& before) : m_before(before) {
    m_object = object;
}

void CKV4ObjTransUndoRedo::End() {
    if (m_object) CPETransInfoHelper::GetTransInfo(m_object, m_after);
}

// The setter may write back what it made of the record; the recorded state must stay.
int32_t CKV4ObjTransUndoRedo::restore(tagTransInfo placement) const {
    if (m_object) CPETransInfoHelper::SetTransInfo(m_object, placement);
    return 0;
}

CKV4ObjSetLayerFileUndoRedo::CKV4ObjSetLayerFileUndoRedo(IKvPrjObjBase* object, const CQuvStringW& before) {
    m_object = object;
    m_before = present();
    if (m_before.file != before) m_before = {before, {}, {}, -1};
}

CKV4ObjSetLayerFileUndoRedo::~CKV4ObjSetLayerFileUndoRedo() = default;

void CKV4ObjSetLayerFileUndoRedo::End() { m_after = present(); }

// A copy of the layer, because the file alone says neither which part of the photo is shown nor at which design size.
CKV4ObjSetLayerFileUndoRedo::Picture CKV4ObjSetLayerFileUndoRedo::present() const {
    if (!m_object) return {};
    IObject* photo = m_object->GetUserImgObj();
    ILayer* layer = PH::GetLayer(photo);
    return {layerFileOf(*m_object), adopt(layer ? layer->Copy() : nullptr), placementOf(PH::GetMask(photo)),
            ownPhotoMark(photo)};
}

int32_t CKV4ObjSetLayerFileUndoRedo::restore(const Picture& picture) const {
    if (!m_object) return 0;
    // Nobody could bring back a photo that has come here since.
    const CQuvStringW shown = layerFileOf(*m_object);
    if (!m_object->IsUserImgDemo() && shown != m_before.file && shown != m_after.file) return 1;
    IObject* photo = m_object->GetUserImgObj();
    if (!photo || !picture.layer) {
        m_object->SetLayerFileName(picture.file);
        return 0;
    }
    if (photo->IsLocked()) return 1;
    auto layer = adopt(picture.layer->Copy());
    // The part was chosen for a cell of that shape. On other paper it might not fill it.
    const bool reshaped = !PH::operator==(placementOf(PH::GetMask(photo)), picture.cell);
    if (photo->SetLayer(layer)) layer.Detach();
    if (reshaped) PH::GetLayer(photo)->FitOut();
    setOwnPhotoMark(photo, picture.ownPhotoMark);
    return 0;
}

CKvSubObjsChangeUndoRedo::CKvSubObjsChangeUndoRedo(IElement* element) { m_element = element; }

void CKvSubObjsChangeUndoRedo::record(Objects& objects) {
    for (int32_t index = 0; m_element && index < m_element->GetObjectCount(); ++index) {
        auto object = adopt(m_element->RetainSubObject(index));
        if (!object) continue;
        std::ranges::move(photosIn(object), std::back_inserter(m_photos));
        objects.push_back({object, placementOf(object)});
    }
}

int32_t CKvSubObjsChangeUndoRedo::restore(const Objects& objects) const {
    if (!m_element) return -1;
    std::vector<IObject*> list, leaving;
    std::vector<const Child*> returning;
    for (const Child& child : objects) {
        list.push_back(child.object);
        if (m_element->GetSubObjectIndex(child.object) < 0) returning.push_back(&child);
    }
    PH::EnumSubObjs(m_element, leaving);
    std::erase_if(leaving, [&](IObject* object) { return std::ranges::count(list, object) > 0; });
    for (IObject* object : leaving)
        for (const CQuvStringW& photo : photosIn(object))
            if (std::ranges::count(m_photos, photo) == 0) return 1;
    // Away from their group, children lie in the units of the page, at each of its design sizes.
    if (auto* group = dynamic_cast<IObject*>(m_element.get())) {
        for (IObject* object : leaving) group->Detach(object);
        for (const Child* child : returning) group->Attach(child->object);
    }
    PH::ReplaceSubObjs(m_element, list);
    // There and back, a place is the same only up to its last digits.
    for (const Child* child : returning) place(child->object, child->placement);
    return 0;
}

CKvSubPageChangeUndoRedo::CKvSubPageChangeUndoRedo(IObject* object) { m_object = object; }

void CKvSubPageChangeUndoRedo::record(CKVAutoPtr<IPage>& page) const {
    if (m_object && m_object->BePLObject()) page.Attach(m_object->RetainPLPage());
}

int32_t CKvSubPageChangeUndoRedo::restore(IPage* page) const {
    if (!m_object || !m_object->BePLObject()) return 1;
    m_object->SetPLPage(page);
    return 0;
}
