#pragma once

#include "Kv4Prj/framework/framework.h"

void SetPrjLibImp(IKv4PrjLib* library);

// For an object that goes. The application may make a second album before it lets go of the first, and end either of
// them first: whoever is left is found again.
void withdraw(IKv4FrameWork* framework);
void withdraw(IKv4PrjLib* library);
void withdraw(IKvBookModuleInternal* module);
