#pragma once

#include "Kv4Prj/framework/module.h"

namespace KVMC {

// The modules are lent. For the two look-ups 0 is success.
struct IKvModuleMgr : IKvUnknown {
    virtual int32_t GetModuleCount() = 0;
    virtual int32_t GetModule(int32_t index, IKv4Module** module) = 0;
    virtual int32_t GetModuleByID(MODULE_ID id, IKv4Module** module) = 0;
    virtual IKv4Module* GetActiveModule() = 0;

protected:
    ~IKvModuleMgr() = default;
};

}  // namespace KVMC

// One module file describes one module. While it cannot be read the list is empty, and every count tries again.
class CKVModuleList : public KvObject<KVMC::IKvModuleMgr> {
public:
    explicit CKVModuleList(const char16_t* moduleFile);
    ~CKVModuleList() override;
    // The list that was made last.
    static CKVModuleList* GetInst() { return m_pModuleMgr; }

    int32_t GetModuleCount() override;
    int32_t GetModule(int32_t index, IKv4Module** module) override;
    int32_t GetModuleByID(MODULE_ID id, IKv4Module** module) override;
    IKv4Module* GetActiveModule() override { return m_active; }
    void SetActiveModule(IKv4Module* module) { m_active = module; }

private:
    static inline CKVModuleList* m_pModuleMgr = nullptr;

    CQuvStringW m_file;
    CKVAutoPtr<IKv4Module> m_module;
    IKv4Module* m_active = nullptr;
};
