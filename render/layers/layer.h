/*
 * Joins the common leaf to the layer interface and answers the calls for a zoomed original with
 * kUnsupported, so that only layers with such an original override them.
 */
#pragma once

#include "render/leaf.h"

namespace DozezUveraEngine {

class CLayer : public Leaf, public virtual ILayer {
public:
    ObjectType GetType() final { return kLayerObject; }
    Result GetFastZoomedOriginalDataSizePreferred(int32_t*, int32_t*) override { return kUnsupported; }
    Result GetZoomedOriginalDataStart(int32_t, int32_t, MBITMAP*, bool) override { return kUnsupported; }
    Result GetZoomedOriginalDataDoStep() override { return kUnsupported; }

protected:
    explicit CLayer(CGlobalContext& context) : Leaf(context) {}
};

}  // namespace DozezUveraEngine
