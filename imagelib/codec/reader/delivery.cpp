/*
 * Produces any part of the output that a Look describes. deliver widens the part to whole chroma
 * samples, then copies or converts pixels that a PixelSource fetches, and unlocks the source after
 * each run, so fetched planes are good only within that run. Conversion::plan must have been
 * called with the same Look before, unless it is a copy. decodeStraight is the shortcut around all
 * this for rectangles that the decoder can write as they are.
 */
#include "imagelib/codec/reader/delivery.h"

#include <utility>

#include "imagelib/components/block.h"

namespace {

// Planes can only be addressed where all of them have a sample of their own, so a source that begins behind such a
// place is told to post-processing as one with an origin.
tagPOINT addressOf(const Look& look) {
    // With a column step of 2, a source that begins at column 3 is addressed from column 2, and
    // plan passes the remaining 1 as srcOrgX. plan, sourceOf and convert must all use this same
    // point, or the picture shifts.
    const __tag_rect rect = grown(look.source, look.from.columnStep(), look.from.rowStep());
    return {rect.left, rect.top};
}

Result convert(const Look& look, const Conversion& conversion, PixelSource& source, const __tag_rect& part,
               const Planes& target) {
    __tag_rect wanted;
    ZEL_TRY(conversion.sourceOf(look, part, &wanted));
    // A canvas makes the source reach beyond the picture, where there is nothing to fetch. A part
    // that lies wholly on the canvas succeeds and leaves the target as it was.
    wanted = intersect(wanted, source.bounds());
    if (isEmpty(wanted)) return kOk;
    Planes origin;
    ZEL_TRY(source.fetch(wanted, &origin));
    const tagPOINT address = addressOf(look);
    const Planes from = origin.at(look.from, address.x, address.y);
    // MPProcess counts in output coordinates while target addresses the part's first pixel, so the
    // planes are moved back by the part's corner: for a part at column 10, by 10 pixels.
    const Planes to = target.at(look.to, -part.left, -part.top);
    return MPProcess(conversion.handle(), to.plane, &part, to.pitch, from.plane, from.pitch);
}

Result copy(const Look& look, PixelSource& source, const __tag_rect& part, const Planes& target) {
    // One output pixel is one source pixel here: with the source at (100, 50), the part at (10, 0)
    // is read from (110, 50).
    const __tag_rect wanted = moved(part, look.source.left, look.source.top);
    Planes origin;
    ZEL_TRY(source.fetch(wanted, &origin));
    copyPixels(look.from, target, origin.at(look.from, wanted.left, wanted.top), widthOf(part), heightOf(part));
    return kOk;
}

}  // namespace

Result decodeStraight(RegionDecoder& decoder, const __tag_rect& wanted, const Planes& target) {
    // All checks come before decoding, so kUnsupported means that the target is untouched and
    // another way can still be tried.
    if (!decoder.isWholeMcus(wanted)) return kUnsupported;
    for (int i = 0; i < decoder.layout().planes; ++i)
        if (target.pitch[i] < decoder.layout().lineBytes(i, widthOf(wanted))) return kUnsupported;
    // The decoder may answer with a larger region than wanted, which would be written outside the
    // caller's planes.
    __tag_rect region;
    ZEL_TRY(decoder.choose(wanted, &region));
    return region == wanted ? decoder.decode(target) : kUnsupported;
}

// Angles other than 90, 180 and 270 count as upright. If both flip bits are set, only the
// horizontal one takes effect.
uint32_t turnOf(int32_t rotation, int32_t flip) {
    const uint32_t turn = rotation == 90    ? kTurnBy90
                          : rotation == 180 ? kTurnBy180
                          : rotation == 270 ? kTurnBy270
                                            : kUpright;
    return turn ^ (flip & kFlipHorizontal ? kMirrorX : flip & kFlipVertical ? kMirrorY : kUpright);
}

int32_t resampleFor(int32_t mode, __tag_size output, __tag_size decoded) {
    if (mode != kResampleBySize) return mode;
    // Bilinear needs an output below 80 percent of the decoded area. From 100 x 100, 80 x 80
    // qualifies (64,000 < 80,000) but 90 x 90 doesn't (81,000). The products are 64 bits wide
    // because large sizes would overflow 32.
    return int64_t{output.cx} * output.cy * 10 < int64_t{decoded.cx} * decoded.cy * 8 ? kResampleBilinear
                                                                                      : kResampleNearest;
}

Result Conversion::plan(ZMCMHandle manager, const Look& look) {
    // The earlier conversion goes first, so a plan that fails leaves none behind.
    release();
    if (look.size.cx < 1 || look.size.cy < 1 || isEmpty(look.source)) return kBadArgument;
    const MPPFormat to = {look.to.colorId, look.size.cx, look.size.cy, nullptr};
    const MPPFormat from = {look.from.colorId, widthOf(look.source), heightOf(look.source), nullptr};
    MPPParam param = {};
    param.resample = look.resample;
    param.rotate = look.turn;
    param.dither = look.dither;
    param.alpha = look.alpha;
    const tagPOINT address = addressOf(look);
    param.srcOrgX = look.source.left - address.x;
    param.srcOrgY = look.source.top - address.y;
    const auto create = look.hostRange ? MdPPWrapperCreateEx_Plus : MdPPWrapperCreateEx;
    return create(manager, &m_wrapper, &to, &from, &param, &m_handle);
}

void Conversion::release() {
    MdPPWrapperDestroy(std::exchange(m_wrapper, nullptr));
    m_handle = nullptr;
}

Result Conversion::sourceOf(const Look& look, const __tag_rect& part, __tag_rect* source) const {
    __tag_rect output = part, found = {};
    ZEL_TRY(MPPAlign(m_handle, &output, &found));
    // MPPAlign answers relative to the address given in plan: with address 2, a found column 1 is
    // column 3 of the picture.
    const tagPOINT address = addressOf(look);
    *source = moved(found, address.x, address.y);
    return kOk;
}

Result deliver(const Look& look, const Conversion& conversion, PixelSource& source, const __tag_rect& part,
               const Planes& target) {
    const auto run = [&](const __tag_rect& area, const Planes& planes) {
        const Result result =
            look.isCopy ? copy(look, source, area, planes) : convert(look, conversion, source, area, planes);
        source.unlock();
        return result;
    };
    // Chroma samples that are cut by the part's border would be written outside the caller's planes, or not be those of
    // the whole picture. So their whole area is made, and the part taken from it.
    const __tag_rect output = {0, 0, look.size.cx, look.size.cy};
    // Clipping matters at odd edges: in an output 5 wide with a step of 2, columns 2 to 5 grow to
    // 6 and are cut back to 5, so the part counts as whole and takes the direct way.
    const __tag_rect whole = intersect(grown(part, look.to.columnStep(), look.to.rowStep()), output);
    if (whole == part) return run(part, target);
    // Pixels would have to move within the bytes that they share.
    if (look.to.bits < 8 || (look.to.planes == 1 && part.left != whole.left)) return kUnsupported;
    int32_t pitches[3] = {};
    int64_t lines[3] = {}, bytes = 0;
    for (int i = 0; i < look.to.planes; ++i) {
        pitches[i] = static_cast<int32_t>(look.to.lineBytes(i, widthOf(whole)));
        lines[i] = look.to.lines(i, heightOf(whole));
        bytes += pitches[i] * lines[i];
    }
    Block block;
    if (!block.reserve(static_cast<size_t>(bytes))) return kNoMemory;
    const Planes planes = planesIn(block.data(), look.to, pitches, lines);
    // The detour through a block of its own also means that a failed run leaves the caller's
    // planes unwritten.
    ZEL_TRY(run(whole, planes));
    copyPixels(look.to, target, planes.at(look.to, part.left - whole.left, part.top - whole.top), widthOf(part),
               heightOf(part));
    return kOk;
}
