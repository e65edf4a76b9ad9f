/*
 * Registers the GIF decoder and encoder with a component manager. A repeated call still succeeds,
 * since kNotReady is passed over; the first other failure ends the loop, so the encoder may go
 * untried.
 */
#include <initializer_list>

#include "gifcodec/gifcodec.h"
#include "imagelib/components/manager.h"

Result MGifCodec_Register(ZMCMHandle manager) {
    struct Codec {
        uint32_t id, type;
        MComponentCreate create;
    };
    for (const Codec& codec :
         {Codec{kGifDecoder, kTypeDecoder, MDecoder_GIFCreate}, {kGifEncoder, kTypeEncoder, MEncoder_GIFCreate}}) {
        const Result result =
            ZMCM_RegisterEx(manager, codec.id, codec.type, kSubtypeGif, kPriorityBuiltIn, codec.create);
        // Not ready: it is there already.
        if (result != kOk && result != kNotReady) return result;
    }
    return kOk;
}
