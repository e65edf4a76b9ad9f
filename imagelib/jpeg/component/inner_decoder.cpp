/*
 * Makes the JPEG decoder core available as a component. The factory at the end creates an instance
 * that carries the function table but no core yet; the table's Create then makes the core, and the
 * other calls look it up in the instance and pass their arguments on. Destroy ends both.
 */
#include "imagelib/components/instance.h"
#include "imagelib/jpeg/jpeg.h"

namespace {

struct InnerDecoder : ComponentInstance {
    // Null until Create fills it, which is also how a second Create is noticed.
    JpgDecoderHandle core = nullptr;
};

// A null component and one without a core both give null. The forwarding calls check nothing
// themselves and hand that null to the core functions.
JpgDecoderHandle coreOf(MComponentHandle component) {
    return component ? static_cast<InnerDecoder*>(component)->core : nullptr;
}

constexpr JpgDecoderInnerTable kTable = {
    .Create =
        [](MComponentHandle component, JpgDecParam* param) {
            // A second Create would overwrite the handle of the first core, which nobody could
            // destroy then.
            if (!component || coreOf(component)) return kJpgBadArgument;
            return zjlJpgDecoderCreate(&static_cast<InnerDecoder*>(component)->core, param);
        },
    .Destroy =
        [](MComponentHandle component) {
            if (!component) return kJpgBadArgument;
            auto* decoder = static_cast<InnerDecoder*>(component);
            // The core goes first, because its handle lives in the instance. The result is kept
            // until the instance is gone too.
            const JpgResult result = zjlJpgDecoderDestroy(decoder->core);
            destroyInstance(decoder);
            return result;
        },
    .reserved = nullptr,
    .GetVersionInfo = zjlJpgGetVersionInfo,
    .GetProp = [](MComponentHandle component, JpgDecProperty id, void* value,
                  uint32_t size) { return zjlJpgDecoderGetProp(coreOf(component), id, value, size); },
    .SetProp = [](MComponentHandle component, JpgDecProperty id, const void* value,
                  uint32_t size) { return zjlJpgDecoderSetProp(coreOf(component), id, value, size); },
    .DecScanlines =
        [](MComponentHandle component, uint8_t* const planes[3], const int32_t pitches[3], int32_t* firstLine,
           int32_t* lineCount) {
            return zjlJpgDecoderScanlines(coreOf(component), planes, pitches, firstLine, lineCount);
        },
    .ReadMCUs = [](MComponentHandle component,
                   JpgMcuRequest* request) { return zjlJpgDecoderReadMCUs(coreOf(component), request); },
    .DefaultScanlines =
        [](MComponentHandle component, uint8_t* const planes[3], const int32_t pitches[3], int32_t* firstLine,
           int32_t* lineCount, MStreamHandle stream) {
            return zjlJpgDecoderDefaultScanlines(coreOf(component), planes, pitches, firstLine, lineCount, stream);
        },
};

}  // namespace

Result MDecoderInner_ZJL2Create(ZMCMHandle manager, MComponentHandle* component) {
    return createInstance<InnerDecoder>(manager, component, &kTable);
}
