#pragma once

// The common part of all catalogue objects.

#include <atomic>
#include <string>

#include "foundation/quv_string.h"
#include "products/catalog/catalog.h"

namespace OrderProducts {

// The text copy behind every getter. The capacity is the buffer's size in units; it receives what the text needs, with
// its terminator. 0 when the text was copied. Without a source or a capacity nothing happens.
Result CopyWString(const char16_t* source, char16_t* to, uint32_t* capacity);

class COprUnknown {
public:
    virtual ~COprUnknown() = default;
    virtual int32_t DefaultAddRef() { return m_references.fetch_add(1, std::memory_order_relaxed) + 1; }
    virtual int32_t DefaultRelease() {
        const int32_t left = m_references.fetch_sub(1, std::memory_order_acq_rel) - 1;
        if (left == 0) delete this;
        return left;
    }
    virtual Result DefaultQueryInterface(const OPR_GUID&, void**) { return kOprNoInterface; }

private:
    std::atomic<int32_t> m_references{0};
};

// Counting and queries for a class that implements Interface. It answers the interface's own identifier and that of
// IOprUnknown.
template <class Interface>
class OprObject : public Interface, public COprUnknown {
public:
    OprObject() = default;
    OprObject(const OprObject&) = delete;
    OprObject& operator=(const OprObject&) = delete;

    int32_t AddRef() override { return DefaultAddRef(); }
    int32_t Release() override { return DefaultRelease(); }
    Result QueryInterface(const OPR_GUID& id, void** out) override { return DefaultQueryInterface(id, out); }
    Result DefaultQueryInterface(const OPR_GUID& id, void** out) override {
        if (!out) return kOprBadArgument;
        if (!(id == Interface::kId) && !(id == IID_IOprUnknown)) return kOprNoInterface;
        AddRef();
        *out = static_cast<Interface*>(this);
        return kOprOk;
    }

protected:
    ~OprObject() = default;
};

// Stores an object with a reference for the receiver; null is an answer too.
template <class Asked>
Result HandOut(Asked* object, Asked** out) {
    if (!out) return kOprFailed;
    if (object) object->AddRef();
    *out = object;
    return object ? kOprOk : kOprFailed;
}

// The whole text that a getter gives; empty when there is none.
template <class Object, class Record>
CQuvStringW TextOf(Object& record, uint32_t (Record::*getter)(char16_t*, uint32_t*)) {
    constexpr uint32_t kUsual = 260;
    char16_t usual[kUsual];
    uint32_t units = kUsual;
    if ((record.*getter)(usual, &units) == kOprOk) return usual;
    if (units <= kUsual) return {};
    std::u16string text(units, u'\0');
    return (record.*getter)(text.data(), &units) == kOprOk ? CQuvStringW(text.c_str()) : CQuvStringW();
}

template <class T, class... Arguments>
CKVAutoPtr<T> MakeOpr(Arguments&&... arguments) {
    CKVAutoPtr<T> object;
    object = new T(std::forward<Arguments>(arguments)...);
    return object;
}

}  // namespace OrderProducts
