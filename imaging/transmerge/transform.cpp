/*
 * Redraws a layer through a matrix, alone or together with its mask. An identity only copies;
 * otherwise a placement settles the destination area and the inverse matrix, a missing destination
 * is made, and the nearest or bilinear drawing goes over the area and looks back into the source.
 * A mask with the picture's rectangle shares one placement with it, another mask is transformed by
 * itself, and for a missing one the outline of the picture is rastered. Layers made here pass to
 * the caller.
 */
#include "imaging/transmerge/walk.h"

using TRANSMERGE::INTER_MODE;
using TRANSMERGE::LAYER;
using TRANSMERGE::TMATRIX;

namespace {

using namespace TRANSMERGE;

bool isIdentity(const TMATRIX* matrix) { return !matrix || IsMatrixIdentity(matrix); }

// A transformed area: the clip, or all that the source becomes.
struct Placement {
    __tag_rect area = {};
    TMATRIX inverse = {};
    bool isEmpty;

    Placement(const LAYER& source, const TMATRIX& matrix, const __tag_rect* clip) {
        TMATRIX fixed;
        FixMatrix(&fixed, &matrix);
        MatrixInvert(&inverse, &fixed);
        if (clip) area = *clip;
        // The member hides the function of the same name, hence the colons. A given clip is taken
        // as it is, even where the transformed source doesn't reach.
        isEmpty = clip ? ::isEmpty(area) : !TransformRect(&source.rect, &fixed, &area, nullptr);
    }
};

bool takesNearest(INTER_MODE mode) { return mode == kNearest || mode == kNearestFill; }

bool canDraw(const LAYER& source, INTER_MODE mode) {
    const uint32_t bits = source.bitsPerPixel;
    // Leans on the order of the enumeration: a mode that isn't bound to 32 bits must stand before
    // kBilinearAlpha.
    return mode == kBilinearAlpha ? bits == 32 : mode < kBilinearAlpha && (bits == 8 || bits == 24 || bits == 32);
}

void draw(const LAYER& to, __tag_rect area, const LAYER& from, const TMATRIX& inverse, const uint8_t* background,
          INTER_MODE mode) {
    // An unsupported mode or format draws nothing and isn't reported. An empty source must be
    // turned away here, since continuing its edge needs at least one pixel.
    if (!canDraw(from, mode) || isEmpty(from.rect) || !RectIntersect(&area, &area, &to.rect)) return;
    (takesNearest(mode) ? drawNearest : drawBilinear)(to, area, from, Walk(inverse), background, mode);
}

// Makes the layer when there is none. False: no memory, or the given layer has other pixels.
bool provide(LAYER** layer, const LAYER& model, const __tag_rect& area) {
    if (!*layer) *layer = createLike(model, area);
    return *layer && (*layer)->bitsPerPixel == model.bitsPerPixel;
}

LAYER* copy(LAYER* destination, const LAYER* source, const __tag_rect* clip) {
    if (!destination) return CopyLayer(source, clip);
    CopyLayerData(destination, source, clip);
    return destination;
}

}  // namespace

LAYER* Transform(LAYER* destination, const LAYER* source, const __tag_rect* clip, const TMATRIX* matrix,
                 const uint8_t* background, INTER_MODE mode) {
    if (!source || (destination && destination->bitsPerPixel != source->bitsPerPixel)) return nullptr;
    if (isIdentity(matrix)) return copy(destination, source, clip);
    const Placement placement(*source, *matrix, clip);
    if (placement.isEmpty) return nullptr;
    // The formats were compared above, so a given destination passes and only a failed creation
    // ends here.
    if (!provide(&destination, *source, placement.area)) return nullptr;
    draw(*destination, placement.area, *source, placement.inverse, background, mode);
    return destination;
}

LAYER* TransformByTable(LAYER* destination, const LAYER* source, const __tag_rect* clip, const TMATRIX* matrix,
                        const uint8_t* background, INTER_MODE mode, const int32_t*) {
    return Transform(destination, source, clip, matrix, background, mode);
}

bool TransformWithMask(LAYER** destination, LAYER** destinationMask, const LAYER* source, const LAYER* sourceMask,
                       const __tag_rect* clip, const TMATRIX* matrix, const uint8_t* background, INTER_MODE mode) {
    if (!destination || !source) return false;
    if (!sourceMask) {
        *destination = Transform(*destination, source, clip, matrix, background, mode);
        if (*destination && destinationMask)
            *destinationMask = RasterPoly4(*destinationMask, &source->rect, matrix, clip);
        return *destination;
    }
    const bool nearest = takesNearest(mode);
    const INTER_MODE maskMode = nearest ? kNearest : kBilinearBackground;
    // These cases go through Transform once for each layer. kBilinearBackground becomes kBilinear
    // for the picture, so that its edge keeps its colour and the mask alone fades.
    if (sourceMask->rect != source->rect || isIdentity(matrix)) {
        *destination =
            Transform(*destination, source, clip, matrix, background, mode == kBilinearBackground ? kBilinear : mode);
        if (*destination && destinationMask)
            *destinationMask = Transform(*destinationMask, sourceMask, clip, matrix, background, maskMode);
        return *destination;
    }

    // Both lie on one place: the picture's edge goes on while the mask fades out over it.
    const Placement placement(*source, *matrix, clip);
    if (placement.isEmpty || !provide(destination, *source, placement.area)) return false;
    // Every bilinear mode becomes kBilinear here, so kBilinearAlpha draws pictures of 8 and 24
    // bits too.
    draw(**destination, placement.area, *source, placement.inverse, background, nearest ? kNearest : kBilinear);
    if (!destinationMask) return true;
    if (!provide(destinationMask, *sourceMask, placement.area)) return false;
    // Zeros overwrite old mask values around the source; a null background would keep them or mix
    // them in.
    constexpr uint8_t kOutside[4] = {};
    __tag_rect area;
    // The mask changes only where the picture's layer has pixels as well.
    if (RectIntersect(&area, &placement.area, &(*destination)->rect))
        draw(**destinationMask, area, *sourceMask, placement.inverse, kOutside, maskMode);
    return true;
}
