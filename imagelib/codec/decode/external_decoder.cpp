/*
 * Passes properties and decoding on to a decoder that the host supplies as a set of functions.
 * Opening goes through the host's entries in the manager's store and keeps the first that accepts
 * format and options and also opens the stream. Init is such an opening too, with an unknown
 * format. Options count only during this search, so they have to be set before it. Without an open
 * decoder, reading properties and decoding answer kNotReady.
 */
#include <initializer_list>

#include "imagelib/components/file_type.h"
#include "imagelib/components/instance.h"
#include "imagelib/components/properties.h"
#include "imagelib/pixels/color_id.h"

// Decodes what only the host can: it looks for a decoder among those that the host left in the manager's store.

namespace {

struct ExternalDecoder : ComponentInstance {
    // A copy of the entry that opened the stream, so later changes in the store don't reach a
    // decoder in use. It stays behind after closing, which is why isOpen is asked first.
    MHostDecoder host = {};
    void* decoder = nullptr;  // the host's; null while nothing is open
    bool isOpen = false;
    uint32_t options = 0;
    bool optionsSet = false;
};

ExternalDecoder& self(MComponentHandle component) { return *static_cast<ExternalDecoder*>(component); }

// An entry without a handles function is passed over. For an unknown or arbitrary format that
// function isn't asked, and the attempt to open decides.
bool accepts(const MHostDecoder& host, const ExternalDecoder& decoder, uint32_t fileFormat) {
    if (!host.handles) return false;
    const bool known = fileFormat != kFormatUnknown && fileFormat != kFormatAny;
    if (known && !host.handles(fileFormat, host.user)) return false;
    // Each requested option must be supported. Options of 12 ask for 8 and then 4, and one refusal
    // rules the host out. A host without a supports function isn't ruled out.
    if (decoder.optionsSet && host.supports)
        for (const uint32_t option : {8, 4, 2})
            if (decoder.options & option && !host.supports(option, host.user)) return false;
    return true;
}

// Can be called again without harm to the host's decoder, since isOpen falls with the first call.
void close(ExternalDecoder& decoder) {
    if (decoder.isOpen && decoder.host.close) decoder.host.close(decoder.decoder);
    decoder.isOpen = false;
    decoder.decoder = nullptr;
}

Result open2(MComponentHandle component, MStreamHandle stream, const char* path, uint32_t fileFormat) {
    if (!component) return kBadArgument;
    ExternalDecoder& decoder = self(component);
    // A component can be opened repeatedly. The former decoder is closed even if the search then
    // finds no other.
    close(decoder);
    // The header is asked first, and then the name has its say. The path is null when the call
    // comes through open or init.
    if (fileFormat == kFormatUnknown) {
        MdUtilsGetImgInfo(stream, &fileFormat, nullptr, nullptr);
        fileFormat = formatWithName(fileFormat, path);
    }
    for (uint32_t i = 0; i < kSharedHostDecoderCount; ++i) {
        const auto host = sharedValue<MHostDecoder>(decoder.manager, kSharedHostDecoders + i);
        if (!host.open || !accepts(host, decoder, fileFormat)) continue;
        // An entry that accepts the format may still fail on this stream, and then the next one
        // gets its turn. The entry is stored only after success, so that closing goes to the host
        // that opened.
        if (host.open(stream, path, fileFormat, host.user, &decoder.decoder) != kOk) continue;
        decoder.host = host;
        decoder.isOpen = true;
        return kOk;
    }
    // A failed attempt may have written something here, and the pointer has to be null while
    // nothing is open.
    decoder.decoder = nullptr;
    return kUnsupported;
}

Result open(MComponentHandle component, MStreamHandle stream, uint32_t fileFormat) {
    return open2(component, stream, nullptr, fileFormat);
}

Result init(MComponentHandle component, void* stream) {
    return open(component, static_cast<MStreamHandle>(stream), kFormatUnknown);
}

Result destroy(MComponentHandle component) {
    if (!component) return kBadArgument;
    // Closing needs the host's functions and pointer, which are gone once the instance is
    // destroyed.
    close(self(component));
    destroyInstance(&self(component));
    return kOk;
}

// Hosts speak colour ids, components the older numbers.
bool isColor(uint32_t id) { return id == kPropColor || id == kPropSourceColor; }

Result getProp(MComponentHandle component, uint32_t id, void* value, int32_t size) {
    if (!component || !value) return kBadArgument;
    const ExternalDecoder& decoder = self(component);
    const MHostDecoder& host = decoder.host;
    if (!decoder.isOpen || !host.getProp) return kNotReady;
    // Worked out from the host's options and not passed on to it: 4 wins over 2, and a host that
    // supports neither, or has no supports function, gives 1.
    if (id == kPropLevel) {
        const auto supports = [&](uint32_t option) { return host.supports && host.supports(option, host.user); };
        return giveValue(supports(4) ? 4u : supports(2) ? 2u : 1u, value, size);
    }
    if (!isColor(id)) return host.getProp(decoder.decoder, id, value, size);
    // The host writes its colour id into a local variable, so the caller's value isn't touched if
    // the host refuses.
    uint32_t colorId = 0;
    const Result result = host.getProp(decoder.decoder, id, &colorId, sizeof(colorId));
    return result ? result : giveValue(MdUtilsNewColorID2Old(colorId), value, size);
}

Result setProp(MComponentHandle component, uint32_t id, void* value, int32_t size) {
    if (!component || !value) return kBadArgument;
    ExternalDecoder& decoder = self(component);
    // Handled before the check for an open decoder, because the options must be in place when the
    // search begins. An open decoder isn't affected.
    if (id == kPropLevel) {
        if (!takeValue(decoder.options, value, size)) return kBadArgument;
        decoder.optionsSet = true;
        return kOk;
    }
    if (!decoder.isOpen || !decoder.host.setProp) return kNotReady;
    if (!isColor(id)) return decoder.host.setProp(decoder.decoder, id, value, size);
    uint32_t color = 0;
    if (!takeValue(color, value, size)) return kBadArgument;
    // Gray is mapped directly and bypasses the general conversion. The host receives the local
    // variable, so the caller's number stays as it was.
    color = color == kOldGray8 ? kColorGray8 : MdUtilsOldColorID2New(color);
    return decoder.host.setProp(decoder.decoder, id, &color, sizeof(color));
}

// The pitches and both line arguments go on unchecked, and their meaning is up to the host's
// function.
Result decScanlines(MComponentHandle component, uint8_t* const* planes, const int32_t* pitches, int32_t* firstLine,
                    int32_t* lineCount) {
    if (!component || !planes) return kBadArgument;
    const ExternalDecoder& decoder = self(component);
    if (!decoder.isOpen || !decoder.host.decodeLines) return kNotReady;
    return decoder.host.decodeLines(decoder.decoder, planes, pitches, firstLine, lineCount);
}

constexpr ComponentName kName = {kExternalDecoder, {3, 5, 0}, "07162008"};
constexpr MDecoderTable kTable = {
    init, destroy, getTypeID<kName>, getVersionInfo<kName>, getProp, setProp, decScanlines, open, open2};

}  // namespace

Result MDecoder_ExtImgCreate(ZMCMHandle manager, MComponentHandle* component) {
    return createInstance<ExternalDecoder>(manager, component, &kTable);
}
