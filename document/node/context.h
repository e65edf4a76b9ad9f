#pragma once

#include "document/node/node.h"
#include "document/node/twin.h"

namespace ProjectEngine {

// What all nodes of a document share: the renderer's context. Each of them keeps it alive.
class CPEContext final : public CPEWrapBase {
public:
    CPEContext() : CPEWrapBase(nullptr) {}

    PEType GetPEType() const override { return kTypeContext; }
    CPEContext* clone() const override { return new CPEContext(*this); }

    void SetMemContext(MMemContext memory) { m_memory = memory; }
    // Made on first use. Null when memory is short; the next call tries again.
    PAE::IPAContext* GetPAEContext();

private:
    CPEContext(const CPEContext& other) : CPEWrapBase(other), m_memory(other.m_memory) {}

    MMemContext m_memory = nullptr;
    Twin<PAE::IPAContext> m_twin;
};

}  // namespace ProjectEngine
