#pragma once

#include "imagelib/components/component.h"
#include "imagelib/jpeg/decoder/decoder.h"
#include "imagelib/jpeg/encoder/encoder.h"

// The door of the JPEG codec. Nearly everybody reaches it through the component manager (kJpegDecoder, kJpegEncoder,
// kJpegEditor). The two create functions here hand out the bare cores: their tables convert no result codes.

// For the component manager's store, beside the other shared values: four bytes. With 1, a reduced 4:2:0 or 4:2:2 photo
// keeps the colour detail of its file, and kJpegDecoder delivers planes of one size. Else its colours are as fine as
// half of its light, which shows at every coloured edge.
inline constexpr uint32_t kSharedJpegKeepChroma = 0x92000008;

struct JpgDecoderInnerTable {
    JpgResult (*Create)(MComponentHandle component, JpgDecParam* param);
    JpgResult (*Destroy)(MComponentHandle component);  // the component as well
    void* reserved;
    JpgResult (*GetVersionInfo)(uint32_t* major, uint32_t* minor, uint32_t* build, char* text, uint32_t textSize);
    JpgResult (*GetProp)(MComponentHandle component, JpgDecProperty id, void* value, uint32_t size);
    JpgResult (*SetProp)(MComponentHandle component, JpgDecProperty id, const void* value, uint32_t size);
    JpgResult (*DecScanlines)(MComponentHandle component, uint8_t* const planes[3], const int32_t pitches[3],
                              int32_t* firstLine, int32_t* lineCount);
    JpgResult (*ReadMCUs)(MComponentHandle component, JpgMcuRequest* request);
    JpgResult (*DefaultScanlines)(MComponentHandle component, uint8_t* const planes[3], const int32_t pitches[3],
                                  int32_t* firstLine, int32_t* lineCount, MStreamHandle stream);
};

struct JpgEncoderInnerTable {
    JpgResult (*Create)(MComponentHandle component, const JpgEncCreateParam* param);
    JpgResult (*Destroy)(MComponentHandle component);  // the component as well
    void* reserved;
    JpgResult (*GetVersionInfo)(uint32_t* major, uint32_t* minor, uint32_t* build, char* text, uint32_t textSize);
    JpgResult (*GetProp)(MComponentHandle component, JpgEncProperty id, void* value, uint32_t size);
    JpgResult (*SetProp)(MComponentHandle component, JpgEncProperty id, const void* value, uint32_t size);
    JpgResult (*EncScanlines)(MComponentHandle component, uint8_t* const planes[3], const int32_t pitches[3],
                              const int32_t* firstLine, const int32_t* lineCount);
    JpgResult (*WriteMCUs)(MComponentHandle component, JpgEncWriteParam* run);
    JpgResult (*CreateFromDecoder)(MComponentHandle component, JpgDecoderHandle decoder, MStreamHandle stream,
                                   uint32_t huffmanMode);
    JpgResult (*DefaultScanlines)(MComponentHandle component, uint8_t* const planes[3], const int32_t pitches[3],
                                  const int32_t* firstLine, const int32_t* lineCount, MStreamHandle stream);
};

extern "C" {

ZEL_EXPORT Result MDecoderInner_ZJL2Create(ZMCMHandle manager, MComponentHandle* component);
ZEL_EXPORT Result MEncoderInner_ZJL2Create(ZMCMHandle manager, MComponentHandle* component);

}  // extern "C"
