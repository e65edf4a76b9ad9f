#pragma once

// The nodes of the material project that the factory copies. Each may be missing.

#include "document/document.h"

struct Seeds {
    CKVAutoPtr<ProjectEngine::IObject> line, image, text, pictureLayout;
    CKVAutoPtr<ProjectEngine::IPage> page;
    CKVAutoPtr<ProjectEngine::IProject> project;

    bool isComplete() const { return image && text && pictureLayout && page; }
    // Takes from that file what is still missing.
    void completeFrom(const char16_t* materialFile);
};

// Visible, enabled, and open to every gesture.
void makeFree(ProjectEngine::IObject* object);
