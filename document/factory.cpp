// The ways into the document. Each node's first reference ends here, so the handle holds the only one.

#include "document/content/photo_layer.h"
#include "document/content/raster_mask.h"
#include "document/file/project_file.h"
#include "document/handles/handles.h"
#include "document/node/context.h"
#include "document/node/object.h"
#include "document/node/project.h"

namespace ProjectEngine {

IPEContext* PE_CreateContext() { return handleOf(adopt(new CPEContext).get()); }

// The one function here that accepts a null context: the project then gets a new one. A null path
// answers null.
IProject* PE_LoadProject(IPEContext* context, const char16_t* path) {
    const Ref<CPEContext> node = context ? share(nodeOf(context)) : adopt(new CPEContext);
    return node && path ? handleOf(adopt(loadProject(node, path)).get()) : nullptr;
}

IObject* PE_CreateObject(IPEContext* context) {
    CPEContext* node = nodeOf(context);
    return node ? handleOf(adopt(new CPEObject(node)).get()) : nullptr;
}

// The kind alone tells whether source is taken as a stream handle or as a UTF-16 path, so a wrong
// kind would misread the pointer.
ILayer* PE_CreateImageLayer(IPEContext* context, PEMedium kind, const void* source) {
    if (!nodeOf(context) || !source || (kind != kMediumFile && kind != kMediumStream)) return nullptr;
    const auto layer = adopt(new CPEImageLayer(nodeOf(context)));
    if (kind == kMediumStream)
        layer->SetStream(static_cast<MStreamHandle>(const_cast<void*>(source)));
    else if (!layer->SetFSRef(static_cast<const char16_t*>(source)))
        return nullptr;
    return handleOf(layer.get());
}

// Masks come from files alone; a stream is refused. When the path is not accepted, the new mask
// goes with its last reference on return.
IMask* PE_CreateImageMask(IPEContext* context, PEMedium kind, const void* source) {
    if (!nodeOf(context) || !source || kind != kMediumFile) return nullptr;
    const auto mask = adopt(new CPERasterMask(nodeOf(context)));
    return mask->SetFSRef(static_cast<const char16_t*>(source)) ? handleOf(mask.get()) : nullptr;
}

}  // namespace ProjectEngine
