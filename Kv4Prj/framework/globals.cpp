// The three objects that the book's code finds without being handed them. They stand apart from their classes, so that
// asking for one links no more than the question.

#include "Kv4Prj/framework/globals.h"

#include <atomic>
#include <mutex>
#include <vector>

namespace {

// Everybody finds the newest of its kind. When that one goes, they find the one before it again.
template <class T>
class Registry {
public:
    T* newest() const { return m_newest; }
    void add(T* object) {
        const std::lock_guard guard(m_mutex);
        m_all.push_back(object);
        m_newest = object;
    }
    void remove(T* object) {
        const std::lock_guard guard(m_mutex);
        std::erase(m_all, object);
        m_newest = m_all.empty() ? nullptr : m_all.back();
    }

private:
    std::mutex m_mutex;
    std::vector<T*> m_all;
    std::atomic<T*> m_newest = nullptr;
};

template <class T>
Registry<T>& all() {
    // Never destroyed: a thread that ends an album may outlive the process's other globals.
    static Registry<T>& registry = *new Registry<T>;
    return registry;
}

}  // namespace

IKv4FrameWork* GetAppFrameWork() { return all<IKv4FrameWork>().newest(); }
void SetAppFrameWork(IKv4FrameWork* framework) { all<IKv4FrameWork>().add(framework); }
void withdraw(IKv4FrameWork* framework) { all<IKv4FrameWork>().remove(framework); }

IKv4PrjLib* GetPrjLibImp() { return all<IKv4PrjLib>().newest(); }
void SetPrjLibImp(IKv4PrjLib* library) { all<IKv4PrjLib>().add(library); }
void withdraw(IKv4PrjLib* library) { all<IKv4PrjLib>().remove(library); }

IKvBookModuleInternal* GetModInternal() { return all<IKvBookModuleInternal>().newest(); }
void SetModInternal(IKvBookModuleInternal* module) { all<IKvBookModuleInternal>().add(module); }
void withdraw(IKvBookModuleInternal* module) { all<IKvBookModuleInternal>().remove(module); }

IDesignPrjView* IKvBookModuleInternal::GetPrjView() {
    IKv4FrameWork* framework = GetFrameWork();
    return framework ? framework->GetPrjView() : nullptr;
}

bool IKvBookModuleInternal::GetLogoPageOption(Rovenqua::_LogoDetail&) {
    IKv4FrameWork* framework = GetFrameWork();
    return framework && framework->GetPrintService();
}
