#pragma once

#include "document/records.h"

namespace ProjectEngine {

class CPEProject;

// The description of a share file's animation: where the objects of type kUserImageObject lie, page by page. Null
// without any, and for a null space. To be freed with UtilStrFree.
char16_t* GetAnimationJson(CPEProject& project, const tagAnimationJsonParam* space);

}  // namespace ProjectEngine
