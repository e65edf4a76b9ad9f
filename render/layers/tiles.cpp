/*
 * Repeats a picture in tiles over a frame and fits that frame to its owner. plan() settles the
 * pixel sizes of tile and frame; make() then goes through three stages over several calls: it
 * decodes one tile, lays the copies, and places the result. m_isDecoded and m_tiled tell which
 * stage is next, so dropWork() sets both back.
 */
#include "render/layers/tiles.h"

#include "render/pixels/tiling.h"

namespace DozezUveraEngine {
namespace {

// Rounded up, but not for the last bits of a quotient.
int32_t wholePixels(double length) { return std::clamp(CUtil::DoubleToMLongCeil(length - 1e-9), 1, kFarthest); }

}  // namespace

Result CTileDataProvider::SetTileStyle(TileStyle style) {
    if (style != kTileBothWays && style != kTileOneRow && style != kTileOneColumn) return kBadArgument;
    return owner().change(m_style, style);
}

Result CTileDataProvider::SetFrameSize(int32_t width, int32_t height) {
    return width < 1 || height < 1 ? kBadArgument : owner().change(m_frame, {width, height});
}

Result CTileDataProvider::RequestData(const PixelRequest& request) {
    // Only the initial frame is empty, since SetFrameSize refuses sides below 1. plan() divides by
    // both.
    return m_frame.cx < 1 ? kNotReady : PreparedPixels::RequestData(request);
}

Result CTileDataProvider::plan() {
    ZEL_TRY(source().PrepareManagedDecoder());
    double width, height;
    ZEL_TRY(source().decoder()->GetOrigSize(&width, &height));
    const Outline outline = owner().outline();
    const double scaleX = std::min(outline.shownWidth() / m_frame.cx, 1.0);
    const double scaleY = std::min(outline.shownHeight() / m_frame.cy, 1.0);
    // Written as a negation so that NaN is refused too.
    if (!(scaleX > 0 && scaleY > 0 && width > 0 && height > 0)) return kNotReady;
    // A frame 1000 wide that is shown 300 wide gives a scale of 0.3. A tile of 105 becomes 31.5,
    // hence 32 pixels, and the frame 1000 * 32 / 105 = 304.76.
    m_scaledTile = {wholePixels(scaleX * width), wholePixels(scaleY * height)};
    // A tile has whole pixels, and the frame grows with it: so the screen shows as many tiles as the print.
    double frameWidth = m_frame.cx * (m_scaledTile.cx / width), frameHeight = m_frame.cy * (m_scaledTile.cy / height);
    // Tiles of one pixel are all alike: no more of them than are shown.
    if (m_scaledTile.cx == 1 && m_style != kTileOneColumn)
        frameWidth = std::min(frameWidth, std::ceil(outline.shownWidth()));
    // A tile 2 high in a frame of 1000, shown 100 high, becomes 1 pixel and the frame 500; it is
    // cut to 100. A single row is left out, as it would then fill a larger share of the frame.
    if (m_scaledTile.cy == 1 && m_style != kTileOneRow)
        frameHeight = std::min(frameHeight, std::ceil(outline.shownHeight()));
    m_scaledFrame = {wholePixels(frameWidth), wholePixels(frameHeight)};
    return findPlacement(frameWidth, frameHeight, m_placement);
}

Result CTileDataProvider::make(DataQuality quality, Pixels& pixels) {
    // With an empty region nothing is decoded, and place() gets an empty m_tiled.
    if (!m_tiled && !isEmpty(m_placement.region)) return m_isDecoded ? layTiles() : decodeTile(quality);
    ZEL_TRY(
        place(m_tiled, m_placement.toContext, quality == DQ_HIGH ? Sampling::kBilinear : Sampling::kNearest, pixels));
    return kFinished;
}

Result CTileDataProvider::decodeTile(DataQuality quality) {
    bool isTransparent, isFullQuality;
    ZEL_TRY(source().decoder()->HasMask(&isTransparent));
    if (!m_tile)
        ZEL_TRY(m_tile.allocate(isTransparent && !isMask() ? kColorPremultiplied : colorId(), rectOf(m_scaledTile)));
    const Result result = decode({m_scaledTile, m_tile}, quality, &isFullQuality);
    // The end of decoding is not the end of make(), so kFinished is passed on as kOk.
    m_isDecoded = result == kFinished;
    return m_isDecoded ? kOk : result;
}

Result CTileDataProvider::layTiles() {
    // Beside a single row or column the frame is transparent.
    if (m_style != kTileBothWays && is24Bit(m_tile.colorId)) {
        OwnedPatch withAlpha;
        ZEL_TRY(withAlpha.allocate(kColorPremultiplied, m_tile.place));
        convert(withAlpha, m_tile);
        m_tile = std::move(withAlpha);
    }
    ZEL_TRY(m_tiled.allocate(m_tile.colorId, m_placement.region));
    drawTiles(m_tiled, m_tile, m_scaledFrame, m_style);
    m_tile.reset();
    return kOk;
}

void CTileDataProvider::dropWork() {
    CManagedFileDataProvider::dropWork();
    m_tile.reset();
    m_tiled.reset();
    // Must go together with m_tile, or make() would lay a tile that is gone.
    m_isDecoded = false;
}

}  // namespace DozezUveraEngine
