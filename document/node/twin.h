#pragma once

// A node's twin in the renderer. One that ends leaves its parent and its children by itself.

#include <memory>

#include "document/matrix.h"
#include "render/render.h"

namespace ProjectEngine {

namespace PAE = DozezUveraEngine;

struct TwinDeleter {
    void operator()(PAE::IPAContext* twin) const { PAE::PA_ContextDestroy(twin); }
    void operator()(PAE::IDozezUvera* twin) const { PAE::PA_DodivDestroy(twin); }
    void operator()(PAE::IPage* twin) const { PAE::PA_PageDestroy(twin); }
    void operator()(PAE::IContainer* twin) const { PAE::PA_ContainerDestroy(twin); }
    void operator()(PAE::IFileLayer* twin) const { PAE::PA_FileLayerDestroy(twin); }
    void operator()(PAE::ITextLayer* twin) const { PAE::PA_TextLayerDestroy(twin); }
    void operator()(PAE::ITileImageLayer* twin) const { PAE::PA_TileImageLayerDestroy(twin); }
    void operator()(PAE::IFileMask* twin) const { PAE::PA_FileMaskDestroy(twin); }
    void operator()(PAE::IOvalMask* twin) const { PAE::PA_OvalMaskDestroy(twin); }
    void operator()(PAE::IRectangleMask* twin) const { PAE::PA_RectangleMaskDestroy(twin); }
    void operator()(PAE::ITileImageMask* twin) const { PAE::PA_TileImageMaskDestroy(twin); }
};

template <class Interface>
using Twin = std::unique_ptr<Interface, TwinDeleter>;

// Through a PA_...Create with a context, or a PA_...Copy with an original. Null when that is null, or memory is short.
template <class Interface, class From>
Twin<Interface> makeTwin(Result (*make)(From*, Interface**), std::type_identity_t<From>* from) {
    Interface* made = nullptr;
    return Twin<Interface>(from && make(from, &made) == kOk ? made : nullptr);
}

// The renderer's points are columns.
inline void setTwinMatrix(PAE::IRenderObj* twin, const Matrix& m) {
    const PAE::_tagMATRIX turned{m[0][0], m[1][0], m[2][0], m[0][1], m[1][1], m[2][1]};
    if (twin) twin->SetMatrix(&turned);
}

}  // namespace ProjectEngine
