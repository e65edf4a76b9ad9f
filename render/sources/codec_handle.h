#pragma once

#include "imagelib/codec/decode.h"
#include "platform/platform.h"
#include "render/pixels/patch.h"

namespace DozezUveraEngine {

// A decode handle of the image library that ends itself.
class CodecHandle {
public:
    CodecHandle() = default;
    CodecHandle(const CodecHandle&) = delete;
    CodecHandle& operator=(const CodecHandle&) = delete;
    ~CodecHandle() {
        if (m_handle) MIDec_Destroy(m_handle);
    }

    // Once.
    Result open(ZMCMHandle manager, MStreamHandle stream, uint32_t format) {
        MStreamSeek(stream, kFromStart, 0);
        return MIDec_Create(manager, stream, format, &m_handle);
    }
    template <class Value>
    Result get(CodecPropID id, Value* value) const {
        return MIDec_GetProp(m_handle, id, value, sizeof(Value));
    }
    template <class Value>
    Result set(CodecPropID id, Value value) const {
        return MIDec_SetProp(m_handle, id, &value, sizeof(Value));
    }
    // As many lines as the patch has. Codecs that go line by line say in `firstLine` which one it was.
    Result decode(const Patch& lines, int32_t* firstLine) const {
        const MBITMAP bitmap = lines.bitmap();
        int32_t count = bitmap.height;
        return MIDec_Scanlines(m_handle, bitmap.plane, bitmap.pitch, firstLine, &count);
    }

private:
    MIDecHandle m_handle = nullptr;
};

}  // namespace DozezUveraEngine
