/*
 * Puts the context node behind its interface. The memory context goes to the node itself, while
 * the page cache and the text renderer factory are passed on to the twin that the node holds;
 * without a twin those calls answer false or null.
 */
#include "document/handles/handle.h"
#include "document/node/context.h"

namespace ProjectEngine {
namespace {

class CPEIContext final : public Handle<IPEContext, CPEContext> {
public:
    using Handle::Handle;

    bool SetMemContext(MMemContext memory) override {
        node().SetMemContext(memory);
        return true;
    }
    bool GetPageCacheNum(int32_t* count) override {
        // A count below 1 also answers false and leaves the caller's number untouched.
        return twin() && twin()->GetPageCacheNum() >= 1 && handOut(count, twin()->GetPageCacheNum());
    }
    // Any result other than kOk becomes false.
    bool SetPageCacheNum(int32_t count) override { return twin() && twin()->SetPageCacheNum(count) == kOk; }
    bool SetITextRendererFactory(TextEngine::ITextRendererFactory* factory) override {
        return twin() && twin()->SetITextRendererFactory(factory) == kOk;
    }
    TextEngine::ITextRendererFactory* GetITextRendererFactory() override {
        return twin() ? twin()->GetITextRendererFactory() : nullptr;
    }

private:
    PAE::IPAContext* twin() const { return node().GetPAEContext(); }
};

}  // namespace

IPEContext* handleOf(CPEContext* context) {
    return CPEInterMan::TryCreateInter<CPEIContext>(HandleSlot::kMain, context);
}
CPEContext* nodeOf(IPEContext* context) { return CPEInterMan::FindNode<CPEIContext>(context); }

}  // namespace ProjectEngine
