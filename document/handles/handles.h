#pragma once

// From a node to its handle, and back. A node makes each of its handles once and keeps it, so there is no registry of
// the process, no lock, and nothing left to end at exit.

#include "document/interfaces.h"

namespace ProjectEngine {

class CPEContext;
class CPELayer;
class CPEMaskLF;
class CPEObject;
class CPEPage;
class CPEProject;
class CPETransform;
class CPEWrapBase;

// With one more reference of the node, for the caller. Null for null.
IPEContext* handleOf(CPEContext* context);
IProject* handleOf(CPEProject* project);
IPage* handleOf(CPEPage* page);
IObject* handleOf(CPEObject* object);
ILayer* handleOf(CPELayer* layer);
IMask* handleOf(CPEMaskLF* mask);
// Also null for a layer that is no text.
IText* textHandleOf(CPELayer* layer);
// Both are sides of the same node.
ITransform* transformHandleOf(CPEWrapBase& node, CPETransform& transform);

// Borrowed. Null for null, and for a handle that somebody else has implemented.
CPEContext* nodeOf(IPEContext* context);
CPEPage* nodeOf(IPage* page);
CPEObject* nodeOf(IObject* object);
CPELayer* nodeOf(ILayer* layer);
CPEMaskLF* nodeOf(IMask* mask);

}  // namespace ProjectEngine
