/*
 * Creates, copies and destroys the renderer's objects for callers that know only their interfaces.
 * Three templates do the work, and a macro turns them into named functions for each kind. Failures
 * come back as results: allocation does not throw, and an object that is not of the expected class
 * is refused or left alone.
 */
#include <new>

#include "render/album.h"
#include "render/composite.h"
#include "render/container.h"
#include "render/layers/photo.h"
#include "render/layers/text.h"
#include "render/layers/tiles.h"
#include "render/masks/drawn.h"
#include "render/masks/file.h"
#include "render/page.h"

namespace DozezUveraEngine {
namespace {

template <class Class, class Interface>
Result create(IPAContext* context, Interface** out) {
    // A null context and one of another class both end up null here.
    auto* const own = dynamic_cast<CGlobalContext*>(context);
    if (!own || !out) return kBadArgument;
    *out = new (std::nothrow) Class(*own);
    return *out ? kOk : kNoMemory;
}

template <class Class, class Interface>
Result copy(Interface* source, Interface** out) {
    const auto* const own = dynamic_cast<Class*>(source);
    if (!own || !out) return kBadArgument;
    *out = nullptr;
    // Owned until the end, so the early return below deletes an incomplete copy.
    std::unique_ptr<Class> made(new (std::nothrow) Class(*own));
    if (!made) return kNoMemory;
    // A copy constructor cannot return an error, so the copy is asked afterwards whether it is
    // complete.
    if constexpr (std::is_base_of_v<CRenderObj, Class>)
        if (!made->isWhole()) return kNoMemory;
    *out = made.release();
    return kOk;
}

// What somebody else has made is left alone.
template <class Class, class Interface>
Result destroy(Interface* object) {
    if (!object) return kBadArgument;
    // For a foreign object the cast gives null, which delete ignores; the answer is kOk all the
    // same.
    delete dynamic_cast<Class*>(object);
    return kOk;
}

}  // namespace

Result PA_ContextCreate(MMemContext memory, IPAContext** context) {
    if (!context) return kBadArgument;
    *context = nullptr;
    std::unique_ptr<CGlobalContext> made(new (std::nothrow) CGlobalContext(memory));
    if (!made) return kNoMemory;
    // If this fails, the half-made context is destroyed and the caller is left with null.
    ZEL_TRY(made->Init());
    *context = made.release();
    return kOk;
}

Result PA_ContextDestroy(IPAContext* context) { return destroy<CGlobalContext>(context); }

// The three functions of a kind. Only a macro can spell their names.
#define ZEL_RENDER_KIND(Name, Interface, Class)                                                            \
    Result PA_##Name##Create(IPAContext* context, Interface** out) { return create<Class>(context, out); } \
    Result PA_##Name##Copy(Interface* source, Interface** out) { return copy<Class>(source, out); }        \
    Result PA_##Name##Destroy(Interface* object) { return destroy<Class>(object); }

// This line, for example, defines PA_DodivCreate, PA_DodivCopy and PA_DodivDestroy.
ZEL_RENDER_KIND(Dodiv, IDozezUvera, CDozezUvera)
ZEL_RENDER_KIND(Page, IPage, CPage)
ZEL_RENDER_KIND(Container, IContainer, CContainer)
ZEL_RENDER_KIND(FileLayer, IFileLayer, CFileLayer)
ZEL_RENDER_KIND(TextLayer, ITextLayer, CTextLayer)
ZEL_RENDER_KIND(CompositeLayer, ICompositeLayer, CCompositeLayer)
ZEL_RENDER_KIND(TileImageLayer, ITileImageLayer, CTileImagelayer)
ZEL_RENDER_KIND(FileMask, IFileMask, CFileMask)
ZEL_RENDER_KIND(RectangleMask, IRectangleMask, CRectangleMask)
ZEL_RENDER_KIND(OvalMask, IOvalMask, COvalMask)
ZEL_RENDER_KIND(TileImageMask, ITileImageMask, CTileImageMask)
ZEL_RENDER_KIND(CompositeMask, ICompositeMask, CCompositeMask)

}  // namespace DozezUveraEngine
