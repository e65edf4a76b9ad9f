#pragma once

// The document without its plumbing: walking, finding, copying and comparing nodes (PH), measuring and placing them
// (CPETransInfoHelper), taking them out for a moment, and a project's properties by type.
//
// Get... and Find... lend; Copy... and Create... hand out one reference. Lists are appended to, hold no references
// unless a line says so, and the answer is how many were added. Null arguments change nothing and answer null, false, 0
// or, for an index, -1. Nothing here keeps state or locks.

#include "Kv4Prj/helpers/content.h"
#include "Kv4Prj/helpers/guards.h"
#include "Kv4Prj/helpers/nodes.h"
#include "Kv4Prj/helpers/placement.h"
#include "Kv4Prj/helpers/project_properties.h"
#include "Kv4Prj/helpers/words.h"
