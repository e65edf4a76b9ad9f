#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "document/interfaces.h"

namespace ProjectEngine {

class CPEContext;

// One reference of a node. adopt(new Node(...)) takes the first; share() takes another.
template <class Node>
using Ref = CKVAutoPtr<Node>;

template <class Node>
Ref<Node> share(Node* node) {
    if (node) node->Retain();
    return adopt(node);
}

// What a node knows of its handles: that they end with it.
class CPEIBase {
public:
    virtual ~CPEIBase() = default;
};
enum class HandleSlot { kMain, kTransform, kText, kCount };

// The base of all nodes: the count, the user's data, and the context, which it keeps alive.
// The count is safe from any thread; all else belongs to one thread at a time.
class CPEWrapBase {
public:
    CPEWrapBase& operator=(const CPEWrapBase&) = delete;

    int32_t Retain() { return m_references.fetch_add(1, std::memory_order_relaxed) + 1; }
    int32_t AddRef() { return Retain(); }
    int32_t Release();

    virtual PEType GetPEType() const = 0;
    // A deep copy that stands nowhere, with one reference for the caller. copyOf() is the typed way.
    virtual CPEWrapBase* clone() const = 0;
    // The file's reader fills the stored values and calls this once on the project: every node then derives what
    // follows from them, and tells its twin.
    virtual void ZUIParseEnd() {}

    // Null for a context itself.
    CPEContext* GetPEContext() const;

    int32_t GetUserData(tagPEUserData* data) const;
    void SetUserData(const tagPEUserData* data);
    std::span<const uint8_t> userData() const { return m_userData; }
    void setUserData(std::span<const uint8_t> bytes) { m_userData.assign(bytes.begin(), bytes.end()); }

    std::unique_ptr<CPEIBase>& handle(HandleSlot slot) { return m_handles[static_cast<size_t>(slot)]; }

protected:
    explicit CPEWrapBase(CPEContext* context);
    CPEWrapBase(const CPEWrapBase& other);
    virtual ~CPEWrapBase();

private:
    std::atomic<int32_t> m_references{1};
    Ref<CPEWrapBase> m_context;
    std::vector<uint8_t> m_userData;
    std::array<std::unique_ptr<CPEIBase>, static_cast<size_t>(HandleSlot::kCount)> m_handles;
};

inline CPEWrapBase* CopyPEObject(const CPEWrapBase* node) { return node ? node->clone() : nullptr; }

template <class Node>
Ref<Node> copyOf(const Node* node) {
    return adopt(static_cast<Node*>(CopyPEObject(node)));
}

}  // namespace ProjectEngine
