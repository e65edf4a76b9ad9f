// A fitted photo is placed around its faces, once for each picture.

#include "document/content/face_placement.h"
#include "document/content/mask.h"
#include "document/content/photo_layer.h"
#include "document/node/object.h"
#include "document/node/project.h"

namespace ProjectEngine {

void CPEImageLayer::AdjustLayoutBasedonFD(const __tag_rect* faces, int32_t count) {
    // Only kOk settles the matter; after any other result the faces stay due for a later call.
    if (facesAreDue()) m_facesDone = AdjustMatrixBasedonFaces(faces, count) == kOk;
}

Result CPEImageLayer::AdjustLayoutBasedonFacesDoStep() {
    followFiles();
    const CPEProject* project = facesAreDue() && owner() ? owner()->GetProject() : nullptr;
    IFileFaceDetector* detector = project ? project->faceDetector() : nullptr;
    const __tag_rect* faces = nullptr;
    int32_t count = 0;
    // Without a detector, a file or an answer the step is finished, but the faces stay due.
    if (!detector || !GetFSRef() || !detector->DetectFaces(GetFSRef(), &faces, &count)) return kFinished;
    ZEL_TRY(AdjustMatrixBasedonFaces(faces, count));
    m_facesDone = true;
    return kFinished;
}

Result CPEImageLayer::AdjustMatrixBasedonFaces(const __tag_rect* faces, int32_t count) {
    // No faces is a success: the callers then count the picture as done.
    if (!faces || count < 1) return kOk;
    const auto photo = upright();
    if (!photo) return kNotReady;
    CPEMaskLF* mask = owner() ? owner()->GetMask() : nullptr;
    const auto shape = mask ? mask->GetTransform() : std::nullopt;
    tagTransInfo parts;
    if (!GetFSRef() || !shape || !GetInfo(&parts)) return kBadArgument;

    const tagDRECT box = boundsOf(*shape);
    const double width = box.right - box.left, height = box.bottom - box.top;
    // The faces are placed in the stored picture's axes. For a photo on its side a frame of 300 by
    // 200 is therefore passed as 200 by 300.
    const tagDSIZE frame = photo->isOnItsSide() ? tagDSIZE{height, width} : tagDSIZE{width, height};
    const auto placed = placeAroundFaces({faces, static_cast<size_t>(count)}, photo->stored, exifTurn(), frame);
    if (!placed) return kOk;

    // The fit has turned and mirrored the photo's axes.
    const tagTransInfo frameParts = partsOf(*shape);
    // The offset is in the photo's axes. This matrix turns and mirrors it like the photo and moves
    // it to the mask's centre.
    const Matrix axes = matrixOf({.dx = frameParts.dx, .dy = frameParts.dy, .rot = parts.rot, .flip = parts.flip});
    const tagDPOINT center = placed->offset * axes;
    parts.dx = center.x;
    parts.dy = center.y;
    // A stored width of 4000 at a scale of 0.1 gives 400.
    parts.rx = photo->stored.cx * placed->scale;
    parts.ry = photo->stored.cy * placed->scale;
    parts.skew = frameParts.skew;
    // SetInfo marks the layer as placed by hand; the flag remembers that it was the faces.
    m_placedByFaces = SetInfo(&parts);
    return kOk;
}

}  // namespace ProjectEngine
