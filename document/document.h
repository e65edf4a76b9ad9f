#pragma once

// The book in memory: a project holds pages, a page holds objects, an object holds one layer, one mask and children.
// A PL object shows a whole page, its PL page, inside itself. Every node keeps a twin in the renderer in step.
//
// Who owns what: nodes are counted, and a handle is a reference. PE_..., Copy and every name with "Retain" hand out one
// reference, or null; adopt() puts it into a smart pointer. Asking twice for the same handle gives the same pointer.
// What is inserted somewhere is held there by a reference of its own; only SetLayer and SetMask take over the caller's.
// Parents hold their children, never the other way round: a node that outlives its parent stands alone. Texts that
// Get... answers by pointer are borrowed until the node changes.
//
// Answers: true is success, and also "it was so already". A locked node refuses changes with false. Steps answer 0
// while work remains, kFinished at the end, and else an error. Getters of texts count, then fill: without a buffer they
// answer the length, with one how many units they copied before the terminator.
//
// Spaces: y points down. Objects lie in page heights from the centre of their page (widths in kScaleVertical); layers
// and masks in their object's units. "Dsp" bounds are in display pixels, tagDRECT bounds in paper pixels.
//
// Threads: one at a time for a context and all its nodes. Only counting is safe from any thread, and the last Release
// is more than counting. One thing may happen beside all else but IProject::DoStep: that a copied page or object, which
// stands nowhere, is drawn or saved on a thread of its own.

#include "document/file/stored_properties.h"
#include "document/interfaces.h"
#include "document/matrix.h"
#include "document/records.h"
#include "document/utilities.h"
