/*
 * Cuts a patch around each face that is valid but not yet verified, scales it to a common face
 * size and runs the full cascade of the face's view over windows near its middle. Hits are mapped
 * back to the working image, counted over all sizes tried, and paired by FDGroupSeqElement. A pair
 * together with enough hits confirms the face and gives it a new box. The patch, its sums and the
 * scratch sequence belong to the engine and are used anew for each face, so faces must be taken
 * one after another.
 */
#include "facedetect/verification.h"

#include <algorithm>

#include "facedetect/full_window.h"
#include "facedetect/grouping.h"
#include "facedetect/integral.h"
#include "facedetect/scaling.h"
#include "facedetect/skin.h"

using namespace facedetect;

namespace {

constexpr float kFaceOnPatch = 29;         // pixels
constexpr int kSizes[] = {2, 1, 3, 0, 4};  // scale indices, the likeliest first

struct Patch {
    int32_t centreX, centreY;  // in the working image
    int32_t zoom;              // in 1/1024
};

Patch samplePatch(const TrackedFace& face, FaceEngine& engine) {
    // Faces narrower than 29 pixels are not enlarged. One of 58 pixels has zoom 2, kept in the
    // patch as 2048.
    const float zoom = std::max(static_cast<float>(face.width()) / kFaceOnPatch, 1.f);
    const Patch patch = {(face.box.left + face.box.right + 1) >> 1, (face.box.top + face.box.bottom + 1) >> 1,
                         static_cast<int32_t>(zoom * 1024)};
    const ZFImage& grey = *engine.grey;
    ZoomFDYUV420Y_bilinear_rect(engine.patch->data, engine.patch->pitch, grey.data, grey.pitch, grey.width, grey.height,
                                kPatch, kPatch, zoom, patch.centreX, patch.centreY);
    // Has to follow the zooming, since the sums are taken from the finished patch.
    gvrt_zfIntegral_smallrect(engine.patch, engine.patchSum, engine.patchSquares);
    return patch;
}

Candidate hitAt(const Patch& patch, int32_t column, int32_t row, int32_t window, int32_t score, int32_t code,
                const ZFImage& grey) {
    const auto moved = [&patch](int32_t centre, int32_t place) {
        // With zoom 2048 and centre 100, a place 10 pixels right of the patch's middle becomes
        // 120.
        return std::max(centre + ((patch.zoom * (place - kPatch / 2) + 512) >> 10), 0);
    };
    Candidate hit = {score, code, moved(patch.centreX, column), moved(patch.centreY, row), 0, 0, 1};
    // Cut at the right and lower edges, so that the square stays inside the image.
    hit.width = std::min({(patch.zoom * window + 512) >> 10, grey.width - hit.x, grey.height - hit.y});
    return hit;
}

// Dozens of windows around a face see one, and few around what only looks like a face.
int32_t wantedHits(const TrackedFace& face, const FaceEngine& engine) { return engine.isSmall(face.width()) ? 20 : 6; }

struct Evidence {
    int32_t wanted;
    int32_t hits = 0;
    Candidate place = {};  // of the first two hits that agree, which have neighbours
    // Hits alone are not enough: they may be scattered, without two that agree.
    bool isEnough() const { return place.neighbours && hits >= wanted; }
};

// Windows of one size whose middle is near the patch's.
bool confirmAtSize(const Patch& patch, int32_t code, int index, FaceEngine& engine, MMemContext memory,
                   Evidence& evidence) {
    ZFFullCascade& cascade = *engine.full[viewOfCode(code)];
    const WindowScale scale = windowScaleAt(index);
    // Strides are in 1/1024 pixel. 1536 is a pixel and a half, so from 10 the rounded places are
    // 10, 12, 13 and 15.
    const int32_t window = scale.window, reach = window / 4, stride = index < 2 ? 1536 : 1024;
    // For a window of 20 the reach is 5, so window middles run from 4 pixels before the patch's
    // middle to 5 after it, unless the patch ends sooner.
    const int32_t first = std::max(kPatch / 2 - reach - window / 2 + 1, 0);
    const int32_t last = std::min(reach + kPatch / 2 - window / 2, kPatch - window);
    const auto pixel = [](int32_t position) { return (position + 512) >> 10; };
    zfSetImagesForHaarClassifierCascade(&cascade, scale.factor);
    for (int32_t down = first * 1024; pixel(down) <= last; down += stride)
        for (int32_t across = first * 1024; pixel(across) <= last; across += stride) {
            const int32_t x = pixel(across), y = pixel(down);
            int32_t score;
            if (zfRunLUTHaarClassifierCascade(&cascade, x, y, engine.rotation, index, &score) <= 0) continue;
            ++evidence.hits;
            const Candidate hit = hitAt(patch, x, y, window, score, code, *engine.grey);
            // Once there is a pair, hits are only counted. One that could not be stored counts as
            // well, but cannot pair.
            if (!evidence.place.neighbours && gvrt_zfSeqPush(engine.scratch, &hit, memory))
                FDGroupSeqElement(memory, engine.scratch, &engine, &evidence.place);
            if (evidence.isEnough()) return true;
        }
    return false;
}

}  // namespace

// Expects at least one hit. A lone one finds no partner, and then the outcome is left untouched.
int32_t FDGroupSeqElement(MMemContext, ZFSeq* hits, FaceEngine* engine, Candidate* outcome) {
    auto& newest = *static_cast<Candidate*>(gvrt_zfGetSeqElem(hits, -1, nullptr));
    for (int32_t i = hits->total - 2; i >= 0; --i) {
        auto& earlier = *static_cast<Candidate*>(gvrt_zfGetSeqElem(hits, i, nullptr));
        // The height serves as a mark here, not as a size; a hit that already has a partner is
        // passed over.
        if (earlier.height == kPairedHit || !is_equal(&newest, &earlier, nullptr)) continue;
        // The mean of two, with halves rounded up: 10 and 13 give 12.
        const auto mean = [](int32_t a, int32_t b) { return (2 * (a + b) + 2) >> 2; };
        const int32_t size = mean(earlier.width, newest.width);
        *outcome = {std::max(earlier.confidence, newest.confidence),
                    earlier.code,
                    mean(earlier.x, newest.x),
                    mean(earlier.y, newest.y),
                    size,
                    size,
                    2};
        newest.height = earlier.height = kPairedHit;
        return 1;
    }
    newest.height = engine->groupNumber++;
    return 0;
}

void verifyOutputRectangle(MMemContext memory, TrackedFaces* tracked, FaceEngine* engine) {
    gvrt_zfClearSeq(engine->groupsOfRotation());
    for (TrackedFace& face : *tracked) {
        if (!face.valid || face.verified) continue;
        const Patch patch = samplePatch(face, *engine);
        const int32_t code = codeOfFace(engine->rotation, viewOfCode(face.code));
        Evidence evidence = {wantedHits(face, *engine)};
        // Sizes are tried until one completes the evidence, which goes on from size to size.
        const bool isFace = std::ranges::any_of(
            kSizes, [&](int index) { return confirmAtSize(patch, code, index, *engine, memory, evidence); });
        // Otherwise hits of this face could pair with those of the next.
        gvrt_zfClearSeq(engine->scratch);
        face.verified = true;
        face.valid = isFace;
        if (!isFace) continue;
        const Candidate& found = evidence.place;
        coverFace(*engine->skin, found.x, found.y, found.width, found.height);
        // The side is made even: a width of 51 gives a box of 50.
        const int32_t size = 2 * (found.width >> 1);
        face.box = {std::max(found.x, 0), std::max(found.y, 0), found.x + size, found.y + size};
    }
    // Or they would take the places of faces that are still to be found.
    tracked->dropInvalid();
}
