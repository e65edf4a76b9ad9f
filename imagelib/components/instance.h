#pragma once

#include <utility>

#include "imagelib/components/block.h"
#include "imagelib/components/manager.h"
#include "imagelib/components/texts.h"

// What all components begin with. They live in the memory context that their manager names.
struct ComponentInstance : MComponent {
    ZMCMHandle manager = nullptr;
    MMemContext context = nullptr;
};

// The body of a create function.
template <class Instance>
Result createInstance(ZMCMHandle manager, MComponentHandle* component, const void* table) {
    if (!manager || !component) return kBadArgument;
    const auto context = sharedValue<MMemContext>(manager, kSharedMemContext);
    auto* instance = makeIn<Instance>(context);
    *component = instance;
    if (!instance) return kNoMemory;
    instance->table = table;
    instance->manager = manager;
    instance->context = context;
    return kOk;
}

template <class Instance>
void destroyInstance(Instance* instance) {
    destroyIn(instance->context, instance);
}

// The body of GetVersionInfo.
inline Result putVersion(const uint32_t (&version)[3], const char* label, uint32_t* major, uint32_t* minor,
                         uint32_t* build, char* text, uint32_t textBytes) {
    if (major) *major = version[0];
    if (minor) *minor = version[1];
    if (build) *build = version[2];
    if (text) ZDK_FormatVersionInfo(version[0], version[1], version[2], label, text, textBytes);
    return kOk;
}

// What a component says about itself, and the two slots that answer it. These are static, since every component has a
// name of its own called `kName`: some compilers give both functions one symbol for all of them, and the linker keeps
// one.
struct ComponentName {
    uint32_t id;
    uint32_t version[3];
    const char* label;
};

template <const ComponentName& Name>
static Result getTypeID(MComponentHandle, uint32_t* id) {
    if (!id) return kBadArgument;
    *id = Name.id;
    return kOk;
}

template <const ComponentName& Name>
static Result getVersionInfo(MComponentHandle, uint32_t* major, uint32_t* minor, uint32_t* build, char* text,
                             uint32_t textBytes) {
    return putVersion(Name.version, Name.label, major, minor, build, text, textBytes);
}

// Property values: true when the caller's size is the right one.
template <class Value>
bool takeValue(Value& into, const void* value, int32_t size) {
    if (!value || size != int32_t(sizeof(Value))) return false;
    MMemCpy(&into, value, sizeof(Value));
    return true;
}

// For numbers that some callers ask for, or give, with the size of a larger record.
inline int32_t asNumber(int32_t size) { return size > 4 ? 4 : size; }

// The answer of a getter.
template <class Value>
Result giveValue(const Value& from, void* value, int32_t size) {
    if (!value || size != int32_t(sizeof(Value))) return kBadArgument;
    MMemCpy(value, &from, sizeof(Value));
    return kOk;
}
