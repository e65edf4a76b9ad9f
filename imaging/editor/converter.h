#pragma once

#include "imagelib/convert/pool.h"
#include "imagelib/postprocess/mpp.h"

// A conversion between two pictures, lent from the component manager's pool. An equal request gets the same plan again,
// so making one for each band costs little.
class PooledConverter {
public:
    struct Side {
        uint32_t colorId;
        __tag_size size;
    };

    PooledConverter() = default;
    ~PooledConverter() { MdPPWrapperDestroy(m_wrapper); }
    PooledConverter(const PooledConverter&) = delete;
    PooledConverter& operator=(const PooledConverter&) = delete;

    // The turn is MPPParam::rotate.
    Result open(ZMCMHandle manager, const Side& destination, const Side& source, uint32_t turn = 0,
                bool smooth = false) {
        const MPPFormat to = {destination.colorId, destination.size.cx, destination.size.cy, nullptr};
        const MPPFormat from = {source.colorId, source.size.cx, source.size.cy, nullptr};
        MPPParam param = {};
        param.resample = smooth ? kResampleBilinear : kResampleNearest;
        param.rotate = turn;
        return MdPPWrapperCreateEx_Plus(manager, &m_wrapper, &to, &from, &param, &m_handle);
    }
    MPPHandle handle() const { return m_handle; }

private:
    MdPPWrapperHandle m_wrapper = nullptr;
    MPPHandle m_handle = nullptr;
};
