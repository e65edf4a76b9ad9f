#pragma once

#include "Kv4Prj/framework/framework.h"

void SetPrjLibImp(IKv4PrjLib* library);

// For an object that goes. The application makes its new album before it lets go of the old one, so the process-wide
// pointer may be the successor's already: then it stays.
void withdraw(IKv4FrameWork* framework);
void withdraw(IKv4PrjLib* library);
void withdraw(IKvBookModuleInternal* module);
