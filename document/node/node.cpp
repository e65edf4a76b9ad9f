#include "document/node/node.h"

#include <algorithm>

#include "document/node/context.h"

namespace ProjectEngine {

CPEWrapBase::CPEWrapBase(CPEContext* context) : m_context(share<CPEWrapBase>(context)) {}

CPEWrapBase::CPEWrapBase(const CPEWrapBase& other) : m_context(other.m_context), m_userData(other.m_userData) {}

CPEWrapBase::~CPEWrapBase() = default;

int32_t CPEWrapBase::Release() {
    const int32_t left = m_references.fetch_sub(1, std::memory_order_acq_rel) - 1;
    if (left == 0) delete this;
    return left;
}

CPEContext* CPEWrapBase::GetPEContext() const { return static_cast<CPEContext*>(m_context.get()); }

int32_t CPEWrapBase::GetUserData(tagPEUserData* data) const {
    const auto stored = static_cast<int32_t>(m_userData.size());
    if (!data || !data->data) return stored;
    const int32_t copied = std::clamp(data->length, 0, stored);
    std::copy_n(m_userData.begin(), copied, static_cast<uint8_t*>(data->data));
    return copied;
}

void CPEWrapBase::SetUserData(const tagPEUserData* data) {
    if (data && data->data && data->length > 0)
        setUserData({static_cast<const uint8_t*>(data->data), static_cast<size_t>(data->length)});
    else
        m_userData = {};
}

}  // namespace ProjectEngine
