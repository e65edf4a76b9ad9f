#pragma once

// Plug-ins that lay out one document object by rules of their own. None is ever loaded, so nothing is ever found.

#include <cstdint>
#include <vector>

#include "document/document.h"

struct IKvBaseControl : IKvUnknown {
    virtual ProjectEngine::IObject* GetBoundObject() = 0;
    virtual int32_t AutoLayout(uint32_t message, intptr_t data) = 0;
    virtual int32_t Setup(uint32_t message, intptr_t data) = 0;

protected:
    ~IKvBaseControl() = default;
};

struct IKVControlMgr : IKvUnknown {
    virtual int32_t AutoLayoutControl(ProjectEngine::IObject* object, uint32_t message, intptr_t data) = 0;
    virtual int32_t DoSetup(IKvBaseControl* control, uint32_t message, intptr_t data) = 0;
    virtual void CommitCtrlSetting() = 0;
    virtual int32_t IsControl(ProjectEngine::IObject* object, OPR_GUID& id) = 0;
    virtual IKvBaseControl* QueryBindingCtrl(ProjectEngine::IObject* object, int32_t, uint32_t) = 0;
    // Its reference passes to the caller.
    virtual void RemoveFromCach(IKvBaseControl* control) = 0;

protected:
    ~IKVControlMgr() = default;
};

struct _tagKVControlModule;

// Any thread may make or delete the one manager; it is used by the thread that edits the book.
class CKVControlMgr final : public KvObject<IKVControlMgr> {
public:
    // Lent.
    static CKVControlMgr* GetInst();
    static void ReleaseInst();
    static int32_t ControlCBKFunc(uint32_t message, uint32_t, intptr_t);

    ~CKVControlMgr() override { UnInitialize(); }
    int32_t Initialize() { return 0; }
    int32_t LoadModule(_tagKVControlModule&) { return 0; }
    int32_t UnInitialize();
    int32_t GetControlIndex(ProjectEngine::IObject*, OPR_GUID&) { return -1; }

    int32_t AutoLayoutControl(ProjectEngine::IObject* object, uint32_t message, intptr_t data) override;
    int32_t DoSetup(IKvBaseControl* control, uint32_t message, intptr_t data) override;
    void CommitCtrlSetting() override {}
    int32_t IsControl(ProjectEngine::IObject* object, OPR_GUID& id) override {
        return GetControlIndex(object, id) >= 0;
    }
    IKvBaseControl* QueryBindingCtrl(ProjectEngine::IObject* object, int32_t, uint32_t) override;
    void RemoveFromCach(IKvBaseControl* control) override { std::erase(m_controls, control); }

private:
    std::vector<IKvBaseControl*> m_controls;
};

inline IKVControlMgr* GetKVControlMgr() { return CKVControlMgr::GetInst(); }
