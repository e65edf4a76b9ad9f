#pragma once

// What the fingers hold between two gestures. Under the project lock.

#include <cstdint>

#include "document/document.h"
#include "jni/provider/page_geometry.h"

struct EditGestures {
    CKVAutoPtr<ProjectEngine::IObject> photo;
    // Photos move by whole pixels and turn by whole degrees. What is left goes into the next step, so that slow fingers
    // get somewhere.
    double restX = 0, restY = 0, restDegrees = 0;

    CKVAutoPtr<ProjectEngine::IObject> text;  // the last one that was tapped
};
