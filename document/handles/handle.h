/*
 * Templates that turn interface calls into calls on a node, each layer adding more methods to the
 * one below. TryCreateInter makes a handle inside its node and gives the caller a counted
 * reference; FindNode leads from a handle that comes in as an argument back to the node. Retain
 * and Release on a handle change the node's count. A getter that returns a handle goes through
 * handleOf or one of its siblings, so the caller owes a Release.
 */
#pragma once

// What the handles share, in the order in which their interfaces build on each other. A handle has no count of its
// own and lives as long as its node, so it never stands without one.

#include "document/handles/handles.h"
#include "document/node/object.h"

namespace ProjectEngine {

struct CPEInterMan {
    // The handle in that slot of the node, made if there is none yet, with one reference for the caller.
    template <class Wrapper, class Node, class... More>
    static Wrapper* TryCreateInter(HandleSlot slot, Node* node, More&... more) {
        if (!node) return nullptr;
        // A reference to the slot itself, so the handle made below stays with the node and the
        // next call finds it.
        std::unique_ptr<CPEIBase>& kept = node->handle(slot);
        if (!kept) kept = std::make_unique<Wrapper>(*node, more...);
        // Follows the making, so that a throw there leaves the count as it was.
        node->Retain();
        // The cast is unchecked: a slot must be used with one wrapper class only.
        return static_cast<Wrapper*>(kept.get());
    }

    template <class Wrapper, class Interface>
    static auto* FindNode(Interface* handle) {
        // Null and handles of another class both come out as null, so one test covers the two.
        auto* ours = dynamic_cast<Wrapper*>(handle);
        return ours ? &ours->node() : nullptr;
    }
};

// For the getters that answer through a pointer.
template <class Value>
bool handOut(Value* out, const Value& value) {
    // A null pointer writes nothing and answers false.
    if (out) *out = value;
    return out != nullptr;
}

template <class Interface, class Node>
class CountedHandle : public Interface, public CPEIBase {
public:
    explicit CountedHandle(Node& node) : m_node(node) {}
    Node& node() const { return m_node; }

    int32_t Retain() final { return m_node.Retain(); }
    int32_t AddRef() final { return m_node.Retain(); }
    // The last release may end the node and this handle with it, so nothing may touch a member
    // afterwards.
    int32_t Release() final { return m_node.Release(); }

private:
    // Not counted: the node owns the handle, and a counted reference back would keep both alive
    // for ever.
    Node& m_node;
};

// Names from a base that depends on template parameters are not found by plain lookup, hence the
// using line for node.
template <class Interface, class Node>
class Handle : public CountedHandle<Interface, Node> {
public:
    using CountedHandle<Interface, Node>::CountedHandle;
    using CountedHandle<Interface, Node>::node;

    // What copyOf returns lasts until the end of the statement. handleOf takes the caller's
    // reference before that, so the copy outlives it; a null copy gives null.
    auto Copy() -> decltype(handleOf(&node())) final { return handleOf(copyOf(&node()).get()); }
    int32_t GetUserData(tagPEUserData* data) final { return node().GetUserData(data); }
    void SetUserData(const tagPEUserData* data) final { node().SetUserData(data); }
    PEType GetType() final { return node().GetPEType(); }
};

template <class Interface, class Node>
class PixelHandle : public Handle<Interface, Node> {
public:
    using Handle<Interface, Node>::Handle;
    using Handle<Interface, Node>::node;

    // The node gets this handle beside the observer, and removal names the same pair.
    bool AddObserver(IDataObserver* observer) final { return node().AddDataObserver(observer, this); }
    bool RemoveObserver(IDataObserver* observer) final { return node().RemoveDataObserver(observer, this); }
    int32_t IsReady(const _tagPE_DATA_REGION* region, PEDataQuality quality, uint32_t colorId) final {
        return node().IsDataReady(region, quality, colorId);
    }
    bool Request(const _tagPE_DATA_REGION* region, PEDataRequestMode mode, uint32_t colorId) final {
        return node().RequestData(region, mode, colorId);
    }
    bool CancelRequest() final { return node().CancelRequestData(); }
    Result PrepareDoStep() final { return node().PrepareDataDoStep(); }
    bool Get(const _tagPE_DATA_REGION* region, MBITMAP* bitmap, PEDataQuality quality) final {
        return node().GetData(region, bitmap, quality);
    }
};

// The name and the properties: of the project, of pages and of objects.
template <class Base>
class NamedHandle : public Base {
public:
    using Base::Base;
    using Base::node;

    const char* GetIdentifier() final { return node().GetIdentifier(); }
    bool SetIdentifier(const char* name) final { return node().SetIdentifier(name); }
    int32_t GetPropertyString(const char16_t* key, char16_t* buffer, int32_t units) final {
        return node().GetPropertyString(key, buffer, units);
    }
    bool SetPropertyString(const char16_t* key, const char16_t* value) final {
        return node().SetPropertyString(key, value);
    }
    int32_t GetPropertySection(char16_t* buffer, int32_t units) final {
        return node().GetPropertySection(buffer, units);
    }
    bool SetPropertySection(const char16_t* lines) final { return node().SetPropertySection(lines); }
};

// Objects that come in go through nodeOf, so a foreign handle reaches the node as null.
template <class Interface, class Node>
class ElementHandle : public NamedHandle<PixelHandle<Interface, Node>> {
public:
    using NamedHandle<PixelHandle<Interface, Node>>::NamedHandle;
    using NamedHandle<PixelHandle<Interface, Node>>::node;

    int32_t GetObjectCount() final { return node().GetElementCount(); }
    IObject* RetainSubObject(int32_t index) final { return handleOf(node().GetElement(index)); }
    IObject* RetainSubObject(const __tag_point* point) final {
        // The point is dereferenced, so null is caught first.
        return point ? handleOf(node().FindEleByPtNonRecursively(*point)) : nullptr;
    }
    int32_t GetSubObjectIndex(IObject* object) final { return node().FindElement(nodeOf(object)); }
    bool InsertObject(int32_t index, IObject* object) final { return node().InsertElement(nodeOf(object), index); }
    // As in Copy, the caller's reference is taken before the one that RemoveElement returned ends.
    IObject* RemoveObjectRetain(int32_t index) final { return handleOf(node().RemoveElement(index).get()); }
    // Finds the index first, then removes by it. What RemoveElement returns ends with the
    // statement, so no reference goes to the caller.
    bool RemoveObject(IObject* object) final { return node().RemoveElement(GetSubObjectIndex(object)); }
    bool ChangeSubObjectZOrder(int32_t from, int32_t to) final { return node().ChangeSubElementZOrder(from, to); }

    bool IsLocked() final { return node().IsLocked(); }
    // The stored flag alone, while IsLocked leaves the answer to the node.
    bool IsLockFlagOn() final { return node().elementValues().locked; }
    void Lock(bool on) final { node().Lock(on); }
};

// What layers and masks share.
template <class Interface, class Node>
class ContentHandle : public PixelHandle<Interface, Node> {
public:
    using PixelHandle<Interface, Node>::PixelHandle;
    using PixelHandle<Interface, Node>::node;

    // Passed twice: once as the node that is counted, once as the transform.
    ITransform* RetainITransform() final { return transformHandleOf(node(), node()); }
    IObject* RetainParentObj() final { return handleOf(node().owner()); }
    const char16_t* GetFSRef() final { return node().GetFSRef(); }
    bool SetFSRef(const char16_t* path) final { return node().SetFSRef(path); }
    PEPathType GetPathType() final { return node().GetPathType(); }
    bool SetPathType(PEPathType type) final { return node().SetPathType(type); }
    bool GetOriginSize(__tag_size* size) final { return node().GetOriginSize(size); }
    bool GetDspBounds(__tag_rect* bounds) final { return node().GetDspBounds(bounds); }
    bool GetFrameSize(__tag_size* size) final { return node().GetFrameSize(size); }
    bool SetFrameSize(const __tag_size* size) final { return node().SetFrameSize(size); }
};

}  // namespace ProjectEngine
