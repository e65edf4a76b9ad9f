// The shape and place of a frame. Its photo's window keeps its distance from the frame's edge.

#include <algorithm>

#include "Kv4Prj/objects/frame.h"
#include "platform/bytes.h"

using namespace ProjectEngine;

namespace {

// A border of four corners and four edges that stretch. The document has no such layer yet.
ILayer* nineBlocksOf(IObject* object) {
    constexpr int32_t kTypeNineBlockLayer = 205;
    ILayer* layer = PH::GetLayer(object);
    // Null means that the layer is missing or of another type, and callers then leave the border
    // alone or reshape the object as usual.
    return layer && layer->GetType() == kTypeNineBlockLayer ? layer : nullptr;
}

void reshape(IObject* object, double ratio, bool withChildren) {
    tagTransInfo shape;
    if (CPETransInfoHelper::GetTransInfo(contentOf(object), shape)) {
        const double side = std::max(shape.rx, shape.ry);
        // The ratio is fitted into a square on the longer side. For 600 by 450 and a ratio of 0.5
        // the square is 600 by 600 and the result 300 by 600.
        RT::GetFitInSize(side, side, ratio, 1.0, shape.rx, shape.ry);
        place(contentOf(object), shape, kScales);
    }
    for (int32_t i = 0; withChildren && i < object->GetObjectCount(); ++i) reshape(PH::GetSub(object, i), ratio, true);
}

void setExtent(ILayer& blocks, double width, double height) {
    const __tag_size size{toI32(width), toI32(height)};
    blocks.SetFrameSize(&size);
}

}  // namespace

double CKvPrjFrameObj::GetShapeRatio() {
    tagTransInfo shape;
    // A missing placement or a height of 0 answers 0, which SetShapeRatio refuses as a ratio.
    return CPETransInfoHelper::GetTransInfo(contentOf(GetPeObj()), shape) && shape.ry != 0 ? shape.rx / shape.ry : 0;
}

// Both sides together.
__tag_size CKvPrjFrameObj::borderOfNineBlocks() {
    uint8_t corner[8];
    GetPropStruct(u"CornerSize", corner, sizeof corner);
    const double overlap = GetPropInt(u"CornerTransLen", 0);
    const auto side = [&](size_t at) {
        // The width is at byte 0 and the height at byte 4. A corner of 40 with an overlap of 5
        // gives 2 * (40 - 5) = 70.
        return toI32(2 * (loadNumber<int32_t>(corner + at, ByteOrder::Little) - overlap));
    };
    return {side(0), side(4)};
}

int32_t CKvPrjFrameObj::SetShapeRatio(double ratio) {
    // Written this way round, the test also refuses a NaN, for which every comparison is false.
    if (!(ratio > 0)) return 0;
    // With a decoration only the frame itself takes the ratio here, because the border keeps its
    // thickness and is sized below.
    reshape(GetPeObj(), ratio, !IsNineBlockFr());
    if (!IsNineBlockFr()) return 1;
    IObject* first = PH::GetSub(GetPeObj(), 0);
    if (ILayer* blocks = nineBlocksOf(first)) {
        IMask* mask = PH::GetMask(GetPeObj());
        const tagTransInfo window = mask ? placementOf(mask) : box({}, {});
        const __tag_size border = borderOfNineBlocks();
        // The border lies around the window: 600 by 450 with 70 on both axes makes an extent of
        // 670 by 520.
        setExtent(*blocks, window.rx + border.cx, window.ry + border.cy);
    } else {
        reshape(first, ratio, true);
    }
    return 1;
}

void CKvPrjFrameObj::SetRect(const tagDRECT& rect, double degrees, double zoom) {
    // placeAt divides by this zoom when there is a decoration.
    if (IsNineBlockFr() && zoom == 0) return;
    placeAt(rect, zoom);
    // Read after placeAt, so that only the angle still lacking is added.
    const double missing = degrees - CPETransInfoHelper::GetObjRotate(GetPeObj());
    if (missing == 0) return;
    ITransform* transform = CPETransInfoHelper::GetPeTrans(GetPeObj());
    const bool couldRotate = transform->CanRotate();
    // Turning is allowed for this one step, and the frame's own setting is put back afterwards.
    transform->SetCanRotate(true);
    turnAboutCenter(GetPeObj(), missing);
    transform->SetCanRotate(couldRotate);
}

void CKvPrjFrameObj::placeAt(const tagDRECT& rect, double zoom) {
    IObject* frame = GetPeObj();
    IPage* page = PH::GetFPage(frame);
    if (!page) return;
    const __tag_size paper = paperSizeOf(*page);
    const double one = CPETransInfoHelper::GetPageOnesize(page);
    // Only a frame with a decoration carries the zoom in its own scale; for others it acts on the
    // photo's gap.
    const double scale = IsNineBlockFr() ? zoom : 1;
    const tagDPOINT center = centerOf(rect);
    // Positions count from the middle of the paper, in units of the page. With a paper 2000 wide,
    // a unit of 2 and a center at 1500, x becomes (1500 - 1000) / 2 = 250.
    place(frame,
          box({(center.x - paper.cx / 2.0) / one, (center.y - paper.cy / 2.0) / one}, {scale / one, scale / one}));

    // Must be read before the next line overwrites it, as letPhotoFollow measures the old gap from
    // it.
    const tagTransInfo before = placementOf(contentOf(frame));
    // Dividing by the scale cancels the zoom set on the frame: at zoom 2 a width of 600 is stored
    // as 300 and shown twice as large.
    place(contentOf(frame), box({}, {sizeOf(rect).cx / scale, sizeOf(rect).cy / scale}));
    if (GetFrameObj() == GetImgObj() || !contentOf(frame)) return;
    if (!IsNineBlockFr())
        letPhotoFollow(before, zoom);
    else if (ILayer* blocks = nineBlocksOf(GetFrameObj()))
        stretchNineBlocks(*blocks);
}

void CKvPrjFrameObj::letPhotoFollow(const tagTransInfo& before, double zoom) {
    IObject* photo = GetImgObj();
    const tagTransInfo frame = placementOf(contentOf(GetPeObj())), own = placementOf(photo);
    // Both sides are divisors below.
    if (own.rx == 0 || own.ry == 0) return;
    tagTransInfo window = placementOf(PH::GetMask(photo));
    // The first placement fixes the gap for good.
    const auto gap = [this](const char16_t* key, double designed) {
        constexpr double kNeverStored = -8888, kLeastGap = -100;
        const double stored = GetPropDouble(key, kNeverStored);
        // Anything below -100, the default included, counts as not stored, so the gap is measured
        // now and kept.
        if (stored >= kLeastGap) return stored;
        SetPropDouble(key, designed);
        return designed;
    };
    // The window is measured in the photo's own scale. A frame height of 500 with a window of 800
    // at scale 0.5 has a gap of 500 - 400 = 100; at a height of 700 and zoom 1 the window becomes
    // (700 - 100) / 0.5 = 1200.
    window.ry = (frame.ry - gap(u"frygap", before.ry - own.ry * window.ry) * zoom) / own.ry;
    window.rx = (frame.rx - gap(u"frxgap", before.rx - own.rx * window.rx) * zoom) / own.rx;
    window.dx = frame.dx;
    window.dy = frame.dy;
    window.rot = frame.rot;
    place(PH::GetMask(photo), window);
    place(photo, frame, kOffsets);
}

void CKvPrjFrameObj::stretchNineBlocks(ILayer& blocks) {
    // The full size is taken before the content shrinks, because the border is to fill all of it.
    // With 670 and a border of 70 the content gets 600 and the blocks keep 670.
    const tagTransInfo whole = placementOf(contentOf(GetPeObj()));
    const __tag_size border = borderOfNineBlocks();
    place(contentOf(GetPeObj()), box({}, {whole.rx - border.cx, whole.ry - border.cy}), kScales);
    setExtent(blocks, whole.rx, whole.ry);
    place(GetFrameObj(), whole, kOffsets);
}

int32_t CKvPrjFrameObj::ZoomTileFrame(double factor) {
    ILayer* blocks = nineBlocksOf(GetFrameObj());
    if (!blocks) return 0;
    IMask* mask = PH::GetMask(GetImgObj());
    // Read before the mask is zoomed, since the growth is computed from the old window.
    const tagTransInfo window = placementOf(mask);
    zoom(PH::GetLayer(GetImgObj()), factor);
    __tag_size extent{};
    // The extent grows by what the window gains, so the border keeps its thickness: a window of
    // 600 at factor 1.5 adds 300, and 670 becomes 970, which is 900 + 70.
    if (zoom(mask, factor) && blocks->GetFrameSize(&extent))
        setExtent(*blocks, extent.cx + window.rx * (factor - 1), extent.cy + window.ry * (factor - 1));
    return 1;
}
