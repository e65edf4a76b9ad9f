#include "document/node/context.h"

namespace ProjectEngine {

PAE::IPAContext* CPEContext::GetPAEContext() {
    PAE::IPAContext* made = nullptr;
    if (!m_twin && PAE::PA_ContextCreate(m_memory, &made) == kOk) {
        m_twin.reset(made);
        // Every node ends its own twin.
        m_twin->SetChildrenDeletion(false);
    }
    return m_twin.get();
}

}  // namespace ProjectEngine
