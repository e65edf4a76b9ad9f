/*
 * Loads document files through one context, which is created on first use and shared by later
 * loads. OpenPeprj does the work and returns null for a null path or when there is no context;
 * LoadPeTempatePrj only adds a log line.
 */
#include "Kv4Prj/framework/log.h"
#include "Kv4Prj/framework/module.h"
#include "document/document.h"
#include "textengine/textengine.h"

using namespace ProjectEngine;

namespace {

// Never released: projects that are still open when the process ends draw their texts with its factory.
IPEContext* sharedContext() {
    static IPEContext* context = nullptr;
    // A failed creation leaves the pointer null, so the next call tries again.
    if (context) return context;
    context = PE_CreateContext();
    if (context) context->SetITextRendererFactory(new TextEngine::TextRendererFactory(nullptr));
    return context;
}

}  // namespace

IProject* OpenPeprj(const char16_t* path) {
    logStep("OpenPeprj");
    IPEContext* context = path ? sharedContext() : nullptr;
    if (!context) return nullptr;
    context->EnableExifOrientation(true);
    context->SetMemContext(nullptr);
    IProject* project = PE_LoadProject(context, path);
    logStep("OpenPeprj end ");
    return project;
}

IProject* LoadPeTempatePrj(const char16_t* path) {
    logStep("LoadPeTempatePrj");
    return OpenPeprj(path);
}
