#pragma once

#include "render/leaf.h"

namespace DozezUveraEngine {

class CMask : public Leaf, public virtual IMask {
public:
    ObjectType GetType() final { return kMaskObject; }
    // It shows when the mask is drawn the next time.
    Result SetBorder(double border) override { return give(&m_border, border); }
    double border() const { return m_border; }

protected:
    explicit CMask(CGlobalContext& context) : Leaf(context) {}

private:
    double m_border = 0;
};

}  // namespace DozezUveraEngine
