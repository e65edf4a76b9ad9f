/*
 * Chooses the next page at the few points where this wizard leaves the usual order: 18 leads to 4,
 * and 3 leads to 5. Elsewhere it answers false and leaves next as it was.
 */
#include "Kv4Prj/framework/framework.h"
#include "Kv4Prj/tools/tools.h"

namespace {

// Where the way through the wizard is another one for a photo book.
class CModuleCreatePrjStep : public KvObject<IModuleCreatePrjStep> {
public:
    explicit CModuleCreatePrjStep(IKv4FrameWork* framework) : m_framework(framework) {}

    bool CreatePrjStep_GetNext(KV_PAGE_ID current, KV_PAGE_ID& next) override {
        // Without a framework, pages 0 and 2 don't skip.
        const bool skips = (current == 0 || current == 2) && m_framework && m_framework->IsWizardOpenPage(4);
        if (current == 18)
            next = 4;
        else if (current == 3 || skips)
            next = 5;
        else
            return false;
        return true;
    }

private:
    IKv4FrameWork* m_framework;
};

}  // namespace

IModuleCreatePrjStep* createWizardStep(IKv4FrameWork* framework) { return new CModuleCreatePrjStep(framework); }
