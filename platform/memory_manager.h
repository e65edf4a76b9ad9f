#pragma once

#include <cstddef>

#include "platform/types.h"

// The heap inside a caller's block that a context of MMemMgrCreate stands for.
void* managerAlloc(MMemContext manager, size_t bytes);
void* managerRealloc(MMemContext manager, void* block, size_t bytes);
void managerFree(MMemContext manager, void* block);
