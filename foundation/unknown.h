#pragma once

// What every book-level object is reached through: counted interfaces that are found by identifier.
//
// An object lives as long as somebody holds a reference. Counts are atomic, so any thread may add and drop
// references; everything else about an object follows its own class's rules.

#include <atomic>
#include <cstdint>
#include <cstring>
#include <utility>
#include <vector>

struct OPR_GUID {
    uint32_t Data1;
    uint16_t Data2;
    uint16_t Data3;
    uint8_t Data4[8];
};
static_assert(sizeof(OPR_GUID) == 16);

namespace OrderProducts {
inline bool operator==(const OPR_GUID& a, const OPR_GUID& b) { return std::memcmp(&a, &b, sizeof a) == 0; }
}  // namespace OrderProducts
using OrderProducts::operator==;

// A query stores a pointer with a reference of its own, or leaves the out pointer alone. The result says nothing
// about the hit, so callers clear the pointer and test it afterwards; KvQuery does both.
struct IKvUnknown {
    virtual int32_t KvQueryInterfaceEx(const OPR_GUID& id, void** out, uint32_t flags, int32_t reserved) = 0;
    virtual int32_t KvQueryInterface(const OPR_GUID& id, void** out) = 0;
    virtual int32_t KvAddRef() = 0;
    virtual int32_t KvRelease() = 0;
    virtual int32_t AddRef() = 0;
    virtual int32_t Release() = 0;

protected:
    // Objects go through their last KvRelease, never through delete on an interface.
    ~IKvUnknown() = default;
};

// The implementation's side of a query, and the only base through which objects are deleted.
class CKvUnknownImp {
public:
    virtual ~CKvUnknownImp() = default;
    virtual int32_t QueryInterfaceImp(const OPR_GUID&, void**) { return 0; }
    virtual int32_t QueryInterfaceExImp(const OPR_GUID& id, void** out, uint32_t, int32_t) {
        return QueryInterfaceImp(id, out);
    }
};

// The six operations of IKvUnknown for a class that implements Interface:
//
//     class CLayoutTool : public KvObject<ILayoutTool> { ... };
//
// The creator holds the first reference.
template <class Interface>
class KvObject : public Interface, public CKvUnknownImp {
public:
    KvObject() = default;
    KvObject(const KvObject&) = delete;
    KvObject& operator=(const KvObject&) = delete;

    int32_t KvQueryInterfaceEx(const OPR_GUID& id, void** out, uint32_t flags, int32_t reserved) override {
        return QueryInterfaceExImp(id, out, flags, reserved);
    }
    int32_t KvQueryInterface(const OPR_GUID& id, void** out) override { return QueryInterfaceImp(id, out); }
    int32_t KvAddRef() override { return m_references.fetch_add(1, std::memory_order_relaxed) + 1; }
    int32_t KvRelease() override {
        const int32_t left = m_references.fetch_sub(1, std::memory_order_acq_rel) - 1;
        if (left == 0) delete static_cast<CKvUnknownImp*>(this);
        return left;
    }
    int32_t AddRef() override { return KvAddRef(); }
    int32_t Release() override { return KvRelease(); }

private:
    std::atomic<int32_t> m_references{1};
};

// Holds one reference of anything that has AddRef and Release.
template <class T>
class CKVAutoPtr {
public:
    CKVAutoPtr() = default;
    CKVAutoPtr(const CKVAutoPtr& other) : m_held(other.m_held) {
        if (m_held) m_held->AddRef();
    }
    CKVAutoPtr(CKVAutoPtr&& other) noexcept : m_held(std::exchange(other.m_held, nullptr)) {}
    ~CKVAutoPtr() { release(); }

    CKVAutoPtr& operator=(const CKVAutoPtr& other) { return *this = other.m_held; }
    CKVAutoPtr& operator=(CKVAutoPtr&& other) noexcept {
        if (this != &other) Attach(std::exchange(other.m_held, nullptr));
        return *this;
    }
    CKVAutoPtr& operator=(T* p) {
        if (p == m_held) return *this;
        // The new object may live only through the old one.
        if (p) p->AddRef();
        Attach(p);
        return *this;
    }

    // Takes over the caller's reference.
    void Attach(T* p) {
        if (T* old = std::exchange(m_held, p)) old->Release();
    }
    void release() { Attach(nullptr); }
    // Hands the reference to the caller.
    T* Detach() { return std::exchange(m_held, nullptr); }

    T* get() const { return m_held; }
    T* operator->() const { return m_held; }
    operator T*() const { return m_held; }

private:
    T* m_held = nullptr;
};

// Asks an object, which may be null, for another of its interfaces; null when it has none.
template <class T, class From>
CKVAutoPtr<T> KvQuery(From* from, const OPR_GUID& id) {
    void* found = nullptr;
    if (from) from->KvQueryInterface(id, &found);
    CKVAutoPtr<T> result;
    result.Attach(static_cast<T*>(found));
    return result;
}

template <class T>
void SAFE_KV_RELEASE_VEC(std::vector<T*>& objects) {
    while (!objects.empty()) {
        T* last = objects.back();
        objects.pop_back();
        if (last) last->KvRelease();
    }
}
