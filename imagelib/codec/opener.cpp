/*
 * Finds a decoder component for a stream by trial. The candidate ids come from the caller or the
 * manager; each candidate is created and opened in turn until one accepts. One that refuses is
 * destroyed and the stream set back for the next. On success the caller receives the open
 * component; if all refuse, *component stays untouched and the last refusal is returned.
 */
#include <algorithm>

#include "imagelib/codec/handles.h"
#include "imagelib/components/file_type.h"
#include "imagelib/components/manager.h"
#include "imagelib/components/stream_reader.h"

namespace {

constexpr int32_t kMostCandidates = 10;

Result findCandidates(ZMCMHandle manager, const DecoderChoice& choice, uint32_t (&ids)[kMostCandidates]) {
    if (choice.onlyId) {
        ids[0] = choice.onlyId;
        return kOk;
    }
    const bool anyFormat = choice.fileFormat == kFormatUnknown || choice.fileFormat == kFormatAny;
    const uint32_t subtype = anyFormat ? 0 : GetCodecSubType(choice.fileFormat);
    // Without this check, a format that has no subtype would search with 0, which is the search
    // for decoders of any format.
    if (!subtype && !anyFormat) return kUnsupported;
    return MdUtilsFindCodecComponents(manager, kTypeDecoder | subtype, ids, kMostCandidates);
}

Result open(MComponentHandle component, uint32_t id, const DecoderChoice& choice) {
    const MDecoderTable& table = decoderTable(component);
    // Only the external decoder takes options, a path and a format; the others get the stream
    // alone.
    if (id != kExternalDecoder) return table.Init(component, choice.stream);
    uint32_t options = choice.options;
    table.SetProp(component, kPropLevel, &options, sizeof(options));
    return table.Open2(component, choice.stream, choice.path, choice.fileFormat);
}

}  // namespace

Result openDecoder(ZMCMHandle manager, const DecoderChoice& choice, MComponentHandle* component) {
    uint32_t ids[kMostCandidates] = {};
    ZEL_TRY(findCandidates(manager, choice, ids));

    // For a bitmap in memory the handle isn't a stream, so it must be neither asked for its
    // position nor moved.
    const bool isStream = choice.fileFormat != kFormatBitmap;
    const uint32_t start = isStream ? MStreamTell(choice.stream) : 0;
    // A null list or a negative count gives an empty range, so nothing is excluded.
    const uint32_t* const excludedEnd =
        choice.excludedIds + (choice.excludedIds ? std::max(choice.excludedCount, 0) : 0);
    // Stays the result if no candidate was tried, for example because all were excluded.
    uint32_t refusal = kBadArgument;
    for (const uint32_t id : ids) {
        if (!id) break;
        if (std::find(choice.excludedIds, excludedEnd, id) != excludedEnd) continue;
        MComponentHandle candidate = nullptr;
        // A component that can't be created ends the search; only a refusal to open moves on to
        // the next id.
        ZEL_TRY(ZMCM_CreateComponent(manager, id, &candidate));
        if (!candidate) return kFailed;
        refusal = open(candidate, id, choice);
        if (refusal == kOk) {
            *component = candidate;
            return kOk;
        }
        decoderTable(candidate).Destroy(candidate);
        // Whoever refuses has read some of it.
        if (isStream && start <= INT32_MAX) MStreamSeek(choice.stream, kFromStart, int32_t(start));
    }
    return refusal;
}
