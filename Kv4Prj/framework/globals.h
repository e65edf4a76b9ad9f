#pragma once

#include "Kv4Prj/framework/framework.h"

void SetPrjLibImp(IKv4PrjLib* library);

// For an object that goes. Whoever is left of its kind is found again.
void withdraw(IKv4FrameWork* framework);
void withdraw(IKv4PrjLib* library);
void withdraw(IKvBookModuleInternal* module);
