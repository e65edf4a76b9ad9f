/*
 * Keeps the single control manager and passes layout requests to the control that is bound to an
 * object. GetInst makes the manager on demand and ReleaseInst deletes it, both under one mutex
 * that ControlCBKFunc also takes. Requests for an object without a control answer 0.
 */
#include "Kv4Prj/objects/controls.h"

#include <mutex>

#include "Kv4Prj/helpers/helpers.h"

using namespace ProjectEngine;

namespace {

std::mutex s_cri;
CKVControlMgr* s_manager = nullptr;

}  // namespace

CKVControlMgr* CKVControlMgr::GetInst() {
    const std::lock_guard lock(s_cri);
    if (!s_manager) s_manager = new CKVControlMgr;
    return s_manager;
}

void CKVControlMgr::ReleaseInst() {
    const std::lock_guard lock(s_cri);
    // The pointer is cleared before the delete, so a later GetInst makes a new manager. The
    // destructor runs under the lock and must not call back into GetInst.
    delete std::exchange(s_manager, nullptr);
}

int32_t CKVControlMgr::ControlCBKFunc(uint32_t message, uint32_t, intptr_t) {
    constexpr int32_t kUnknownMessage = -100001;
    const std::lock_guard lock(s_cri);
    // Without a manager every message answers 0; with one, only messages 1 and 2 do.
    return !s_manager || message == 1 || message == 2 ? 0 : kUnknownMessage;
}

int32_t CKVControlMgr::UnInitialize() {
    SAFE_KV_RELEASE_VEC(m_controls);
    return 1;
}

IKvBaseControl* CKVControlMgr::QueryBindingCtrl(IObject* object, int32_t, uint32_t) {
    for (IKvBaseControl* control : m_controls)
        if (object && control->GetBoundObject() == object) return share(control).Detach();
    return nullptr;
}

int32_t CKVControlMgr::AutoLayoutControl(IObject* object, uint32_t message, intptr_t data) {
    // The query adds a reference, and adopt gives it back when this method ends.
    const auto control = adopt(QueryBindingCtrl(object, 0, 1));
    return control ? control->AutoLayout(message, data) : 0;
}

int32_t CKVControlMgr::DoSetup(IKvBaseControl* control, uint32_t message, intptr_t data) {
    return control ? control->Setup(message, data) : 0;
}
