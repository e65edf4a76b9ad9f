/*
 * Makes the JPEG encoder core available as a component. The factory creates an instance without a
 * core; then either Create or CreateFromDecoder makes one, and both switch its quality mode before
 * they return. The other calls look up the core in the instance and forward to it, and Destroy
 * ends core and instance together.
 */
#include "imagelib/components/instance.h"
#include "imagelib/jpeg/jpeg.h"

namespace {

struct InnerEncoder : ComponentInstance {
    JpgEncoderHandle core = nullptr;
};

// Gives null for a null component as well as for one that has no core yet, and the forwarding
// calls pass that on.
JpgEncoderHandle coreOf(MComponentHandle component) {
    return component ? static_cast<InnerEncoder*>(component)->core : nullptr;
}

// Both ways to make a core end here, so they start with the same quality mode. If setting it
// fails, the caller of Create sees that error while the core stays in the instance: another Create
// is refused, and Destroy is still needed.
JpgResult roundCoefficients(JpgEncoderHandle core) {
    constexpr uint32_t kRounded = 1;
    return zjlJpgEncoderSetProp(core, kJpgEncQualityMode, &kRounded, sizeof kRounded);
}

constexpr JpgEncoderInnerTable kTable = {
    .Create =
        [](MComponentHandle component, const JpgEncCreateParam* param) {
            // One instance holds one core. Without this check a second Create would lose the
            // handle of the first.
            if (!component || coreOf(component)) return kJpgBadArgument;
            // A reference, so that the new handle lands in the instance itself.
            JpgEncoderHandle& core = static_cast<InnerEncoder*>(component)->core;
            const JpgResult result = zjlJpgEncoderCreate(&core, param);
            return result == kJpgOk ? roundCoefficients(core) : result;
        },
    .Destroy =
        [](MComponentHandle component) {
            if (!component) return kJpgBadArgument;
            auto* encoder = static_cast<InnerEncoder*>(component);
            // The handle is read from the instance, so the core must be destroyed before it.
            const JpgResult result = zjlJpgEncoderDestroy(encoder->core);
            destroyInstance(encoder);
            return result;
        },
    .reserved = nullptr,
    .GetVersionInfo = zjlJpgGetVersionInfo,
    .GetProp = [](MComponentHandle component, JpgEncProperty id, void* value,
                  uint32_t size) { return zjlJpgEncoderGetProp(coreOf(component), id, value, size); },
    .SetProp = [](MComponentHandle component, JpgEncProperty id, const void* value,
                  uint32_t size) { return zjlJpgEncoderSetProp(coreOf(component), id, value, size); },
    .EncScanlines =
        [](MComponentHandle component, uint8_t* const planes[3], const int32_t pitches[3], const int32_t* firstLine,
           const int32_t* lineCount) {
            return zjlJpgEncoderScanlines(coreOf(component), planes, pitches, firstLine, lineCount);
        },
    .WriteMCUs = [](MComponentHandle component,
                    JpgEncWriteParam* run) { return zjlJpgEncoderWriteMCUs(coreOf(component), run); },
    .CreateFromDecoder =
        [](MComponentHandle component, JpgDecoderHandle decoder, MStreamHandle stream, uint32_t huffmanMode) {
            // The same rule as in Create: an instance that got its core either way takes no other.
            if (!component || coreOf(component)) return kJpgBadArgument;
            JpgEncoderHandle& core = static_cast<InnerEncoder*>(component)->core;
            const JpgResult result = zjlJpgEncoderCreateFromDecoder(&core, decoder, stream, huffmanMode);
            return result == kJpgOk ? roundCoefficients(core) : result;
        },
    .DefaultScanlines =
        [](MComponentHandle component, uint8_t* const planes[3], const int32_t pitches[3], const int32_t* firstLine,
           const int32_t* lineCount, MStreamHandle stream) {
            return zjlJpgEncoderDefaultScanlines(coreOf(component), planes, pitches, firstLine, lineCount, stream);
        },
};

}  // namespace

Result MEncoderInner_ZJL2Create(ZMCMHandle manager, MComponentHandle* component) {
    return createInstance<InnerEncoder>(manager, component, &kTable);
}
