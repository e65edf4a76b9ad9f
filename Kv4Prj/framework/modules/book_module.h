#pragma once

#include "Kv4Prj/framework/module.h"

// The active photo-book module, with one reference. Its queries hand out the tools, and GetModInternal answers it.
IKvUnknown* createBookModule(IKv4FrameWork* framework);
