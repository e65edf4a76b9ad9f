// Pictures of one photo for use outside its page.

#include <algorithm>
#include <cmath>

#include "document/content/mask.h"
#include "document/content/photo_layer.h"
#include "document/export/hero_page.h"
#include "document/node/object.h"

namespace ProjectEngine {
namespace {

// A photo and its mask in one space.
struct FramedPhoto {
    __tag_size pixels;
    // Each matrix takes the unit square to the place of the photo or the mask. In a product the
    // left factor is applied first.
    Matrix photo, mask;

    // Photo and mask go through the same step, so they keep their position to each other.
    FramedPhoto through(const Matrix& m) const { return {pixels, photo * m, mask * m}; }
    // This is the upright box around the mask, so for a turned mask it is larger than the mask
    // itself.
    tagDSIZE frame() const {
        const tagDRECT box = boundsOf(mask);
        return {box.right - box.left, box.bottom - box.top};
    }
};

// Kinds other than stream and bitmap are judged by their path.
bool hasTarget(const ImageOutput& output) {
    if (output.kind == kMediumStream) return output.stream != nullptr;
    return output.kind == kMediumBitmap ? output.bitmap != nullptr : output.path != nullptr;
}

__tag_size orElse(__tag_size box, __tag_size usual) { return hasArea(box) ? box : usual; }

// A side that was scaled to the box may miss it by a rounding error.
__tag_size cutTo(__tag_size box, tagDSIZE size) {
    // The box must have an area, since clamp needs its lower bound of 1 not to exceed the upper
    // one.
    return {std::clamp(toI32(size.cx + kNextToNothing), 1, box.cx),
            std::clamp(toI32(size.cy + kNextToNothing), 1, box.cy)};
}

// The whole photo, upright and never enlarged: covering the box, or inside it.
HeroView wholeView(const UprightPhoto& photo, __tag_size box, bool covering) {
    const __tag_size size = photo.size();
    const double across = static_cast<double>(box.cx) / size.cx, down = static_cast<double>(box.cy) / size.cy;
    // Covering takes the larger ratio and cutTo trims what sticks out. Inside takes the smaller
    // one: 4000 x 3000 in 1024 x 1024 gives min(0.256, 0.341) and so 1024 x 768.
    const double scale = std::min(1.0, covering ? std::max(across, down) : std::min(across, down));
    return {cutTo(box, {size.cx * scale, size.cy * scale}), photo.matrix(scale)};
}

// The frame's content, one pixel for each of the photo's unless that is more than covers the box.
HeroView frameView(FramedPhoto framed, __tag_size box) {
    const Matrix fromPixels = pixelsToUnitSquare(framed.pixels) * framed.photo;
    const auto toPixels = inverseOf(fromPixels);
    // Without an inverse the view stays empty, and HeroPage::save refuses it for its size.
    if (!toPixels) return {};
    tagTransInfo unscaled = partsOf(fromPixels);
    unscaled.rx = unscaled.ry = 1;
    // Going back to the photo's pixels and forward again with both scales at 1 keeps the turn, but
    // makes one pixel one unit.
    framed = framed.through(*toPixels * matrixOf(unscaled));
    // It shrinks only if both sides are over the box by more than a pixel. The larger ratio keeps
    // the box covered: a frame of 3000 x 2000 for a box of 2048 x 1536 is scaled by max(0.683,
    // 0.768) to 2304 x 1536, and cutTo takes off the rest of the width.
    if (const tagDSIZE frame = framed.frame(); frame.cx > box.cx + 1.0 && frame.cy > box.cy + 1.0) {
        const double scale = std::max(box.cx / frame.cx, box.cy / frame.cy);
        framed = framed.through(scaling(scale, scale));
    }
    // A view is counted from the centre of the picture, so the mask's centre has to become the
    // origin.
    const tagDPOINT center = centerOf(framed.mask);
    return {cutTo(box, framed.frame()), framed.photo * translation(-center.x, -center.y)};
}

// In the photo's pixels.
std::optional<tagDPOINT> middleOf(const tagHeroImageInfo& info) {
    tagDRECT all{};
    for (int32_t i = 0; info.faces && i < info.faceCount; ++i) {
        const __tag_rect& face = info.faces[i];
        tagDRECT rect;
        RT::SetRect(&rect, face.left, face.top, face.right, face.bottom);
        // An empty rectangle adds nothing to a union. So the empty start does not pull in the
        // corner at 0, 0, and a face without area does not count.
        RT::UnionRect(&all, &all, &rect);
    }
    if (RT::IsRectEmpty(&all)) return std::nullopt;
    return tagDPOINT{(all.left + all.right) / 2, (all.top + all.bottom) / 2};
}

// The frame upright, its shorter side filling the square, which is slid towards the faces but never out of the frame.
HeroView squareView(FramedPhoto framed, int32_t side, std::optional<tagDPOINT> faces) {
    const tagTransInfo mask = partsOf(framed.mask);
    // The move comes before the turn, because the turn goes around the origin and would otherwise
    // swing the frame away.
    framed = framed.through(translation(-mask.dx, -mask.dy) * matrixOf({.rot = -mask.rot}));
    // A frame of 3 to 2 with a side of 200 becomes 300 x 200, which leaves 100 of its width to
    // slide in.
    const double scale = side / std::min(framed.frame().cx, framed.frame().cy);
    framed = framed.through(scaling(scale, scale));
    HeroView view{{side, side}, framed.photo};
    if (!faces) return view;

    const tagDSIZE frame = framed.frame();
    // The faces take the photo's own way, from its stored pixels through the unit square, so their
    // middle is counted from the centre of the square.
    const tagDPOINT middle = *faces * pixelsToUnitSquare(framed.pixels) * framed.photo;
    const auto slide = [side](double to, double extent) {
        // This is how far the frame sticks out at either side. With an extent of 300 and a side of
        // 200 it is 50, so faces 130 to the right move the photo by -50 instead of -130.
        const double room = std::max(extent - side, 0.0) / 2;
        return std::clamp(-to, -room, room);
    };
    // Faces whose middle lies outside the frame are not followed, and the square stays centred.
    if (std::abs(middle.x) < frame.cx / 2 && std::abs(middle.y) < frame.cy / 2)
        Offset(view.photo, slide(middle.x, frame.cx), slide(middle.y, frame.cy));
    return view;
}

}  // namespace

bool CPEImageLayer::CreateHeroImage(const tagHeroImageInfo& info) {
    CPEMaskLF* mask = owner() ? owner()->GetMask() : nullptr;
    if (!mask) return false;
    // A flag without a target is passed over and is no failure.
    const bool screen = info.flags & tagHeroImageInfo::kScreen && hasTarget(info.screen);
    const bool square = info.flags & tagHeroImageInfo::kSquare && hasTarget(info.square);
    const bool frame = info.flags & tagHeroImageInfo::kFrame && hasTarget(info.frame);
    // With nothing to make it succeeds before the photo is looked at, so a missing file does not
    // matter here.
    if (!screen && !square && !frame) return true;

    const auto photo = upright();
    const auto onPaper = GetRTTransform(false), maskOnPaper = mask->GetRTTransform(false);
    if (!photo || !onPaper || !maskOnPaper || !m_twin->GetFilePath()) return false;
    const FramedPhoto framed{photo->stored, *onPaper, *maskOnPaper};
    const tagHeroImageInfo usual;
    // Only the width of squareSize counts; its height is ignored.
    const int32_t side = info.squareSize.cx > 0 ? info.squareSize.cx : usual.squareSize.cx;

    HeroPage page(m_twin->GetFilePath());
    // One page serves up to three views. The first failure ends the chain: later pictures are not
    // tried, and earlier ones are not taken back.
    return (!screen ||
            page.save(wholeView(*photo, orElse(info.screenBox, usual.screenBox), true), info.screen) == kOk) &&
           (!square || page.save(squareView(framed, side, middleOf(info)), info.square) == kOk) &&
           (!frame || page.save(frameView(framed, orElse(info.frameBox, usual.frameBox)), info.frame) == kOk);
}

bool CPEImageLayer::ExportUserImage(const tagUserImageInfo& info) {
    constexpr __tag_size kUsualBox{1024, 1024};
    const auto photo = upright();
    if (!photo || !m_twin->GetFilePath() || !hasTarget(info.output)) return false;
    const HeroView view = wholeView(*photo, orElse(info.box, kUsualBox), false);
    return HeroPage(m_twin->GetFilePath()).save(view, info.output) == kOk;
}

}  // namespace ProjectEngine
