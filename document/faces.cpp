// Where the faces are in a photo file. The detector works on a copy of at most 600 x 600 pixels, in memory of its own
// that is given back with it.

#include <algorithm>
#include <memory>
#include <new>
#include <string>

#include "document/interfaces.h"
#include "document/utilities.h"
#include "facedetect/facedetect.h"
#include "imagelib/bitmap/bitmap.h"
#include "imagelib/bitmap/owned.h"
#include "imagelib/components/file_type.h"
#include "imagelib/pixels/color_id.h"
#include "imaging/editor/mimg.h"
#include "platform/platform.h"
#include "platform/text.h"

namespace ProjectEngine {
namespace {

constexpr int32_t kWorkSide = 600, kMostFaces = 5;
constexpr int32_t kScale = 30;  // faces from 1/30 of the longer side on
// 10 x 1,048,576 bytes, or 10 MiB.
constexpr size_t kPoolBytes = 0xA00000;

// The engine and the block that all its memory comes from.
class Detector {
public:
    // Taken down in the reverse order of prepare(): the engine was made with the manager, and the
    // manager sits in the pool.
    ~Detector() {
        ZFD_UninitialFaceEngine(m_memory, m_engine);
        if (m_memory) MMemMgrDestroy(m_memory);
        MMemFree(nullptr, m_pool);
    }
    Detector() = default;
    Detector(const Detector&) = delete;
    Detector& operator=(const Detector&) = delete;

    bool isReady() const { return m_engine; }
    // The image descriptor borrows the planes of the photo, which must therefore stay until the
    // last step. On a failure the caller drops the whole Work, so this does not run twice, and the
    // destructor gives back what was taken.
    Result prepare(const MBITMAP& photo, int32_t maxFaces) {
        m_pool = MMemAlloc(nullptr, kPoolBytes);
        m_memory = m_pool ? MMemMgrCreate(m_pool, kPoolBytes) : nullptr;
        if (!m_memory) return kNoMemory;
        m_image = {kFaceYuv420,
                   photo.width,
                   photo.height,
                   {photo.plane[0], photo.plane[1], photo.plane[2], nullptr},
                   {photo.pitch[0], photo.pitch[1], photo.pitch[2], 0}};
        return ZFD_InitialFaceEngine(m_memory, &m_engine, kFacesUprightOrSideways, kScale, maxFaces);
    }
    Result step(ZFD_FACERES& faces) {
        // Starting from kFaceCallAgain makes the loop run at least once. After two calls without
        // an end that value goes back, so the caller regains control between pairs of calls.
        Result result = kFaceCallAgain;
        for (int calls = 0; calls < 2 && result == kFaceCallAgain; ++calls)
            result = ZFD_StillImageFaceDetection(m_memory, m_engine, &m_image, &faces, nullptr, nullptr);
        return result;
    }

private:
    void* m_pool = nullptr;
    MMemContext m_memory = nullptr;
    ZFD_HANDLE m_engine = nullptr;
    ZFD_IMAGE m_image = {};
};

// What is needed until the faces are known, or a step has failed.
class Work {
public:
    // Room for 10 faces becomes 5, room for 2 stays 2.
    Work(std::string path, __tag_rect* faces, int32_t capacity)
        : m_path(std::move(path)), m_faces(faces), m_maxFaces(std::min(capacity, kMostFaces)) {}
    // The body runs before the members go, so the editor ends while the bitmaps and codecs it was
    // given still exist.
    ~Work() {
        if (m_editor) MIMG_Destroy(m_editor);
    }
    Work(const Work&) = delete;
    Work& operator=(const Work&) = delete;

    bool hasCodecs() const { return m_codecs; }
    int32_t count() const { return m_count; }
    Result step() {
        switch (m_step) {
            case Step::kNew:
                return start();
            case Step::kDecoding:
                return decode();
            default:
                return detect();
        }
    }

private:
    enum class Step { kNew, kDecoding, kDetecting };

    Result start() {
        const uint32_t named = MdUtilsGetFileType(m_path.c_str());
        // Judged by the name: a JPEG called photo.gif finishes with the count still 0. The format
        // used for reading comes from the file below.
        if (named != kFormatBmp && named != kFormatJpeg && named != kFormatPng) return kFinished;
        uint32_t format = kFormatUnknown;
        ZEL_TRY(UtilGetImgInfo(m_path.c_str(), &format, &m_size.cx, &m_size.cy, nullptr));
        if (m_size.cx <= 0 || m_size.cy <= 0) return kFinished;
        __tag_size work{};
        UtilGetFitinSize(m_size.cx, m_size.cy, kWorkSide, kWorkSide, &work.cx, &work.cy);
        ZEL_TRY(m_photo.allocate(kColorYuvPlanar22, work.cx, work.cy));
        ZEL_TRY(MIMG_CreateEx(nullptr, nullptr, m_codecs, 0, &m_editor));
        ZEL_TRY(attach(format));
        const __tag_rect all = boundsOf(m_photo);
        ZEL_TRY(MIMG_GetZoomDataStart(m_editor, m_photo.width, m_photo.height, &all, &m_photo, 0, 0, nullptr));
        // Set once everything before has succeeded; the first decoding step still belongs to this
        // call.
        m_step = Step::kDecoding;
        return decode();
    }

    // The editor reads JPEG files alone, and not every sampling; of all others it gets a small copy.
    Result attach(uint32_t format) {
        if (format == kFormatJpeg) {
            // Only kUnsupported leads on to the copy; success and other failures go straight back.
            const Result result = MIMG_Init(m_editor, kImageFile, format, m_path.c_str());
            if (result != kUnsupported) return result;
        }
        m_copy.colorId = kColorRgb24;
        m_copy.width = m_photo.width;
        m_copy.height = m_photo.height;
        ZEL_TRY(MdBitmapLoad2(m_codecs, m_path.c_str(), format, &m_copy));
        return MIMG_Init(m_editor, kImageBitmap, kFormatBitmap, &m_copy);
    }

    Result decode() {
        const Result result = MIMG_GetZoomDataDoStep(m_editor);
        // Passes on kOk and failures. The editor's kFinished becomes kOk, since the caller would
        // take kFinished as the end of the whole detection.
        if (result != kFinished) return result;
        m_step = Step::kDetecting;
        return kOk;
    }

    Result detect() {
        if (!m_detector.isReady()) ZEL_TRY(m_detector.prepare(m_photo, m_maxFaces));
        __tag_rect rects[kMostFaces];
        int32_t orients[kMostFaces];
        ZFD_FACERES found = {rects, 0, orients};
        const Result result = m_detector.step(found);
        if (result == kFaceCallAgain) return kOk;
        ZEL_TRY(result);
        // One factor serves both axes, which relies on the copy keeping the photo's proportions.
        // With a photo 3000 wide and a copy 600 wide it is 5, and a left edge at 120 becomes 600.
        const double scale = static_cast<double>(m_size.cx) / m_photo.width;
        const auto inPhoto = [scale](int32_t coordinate) { return toI32(coordinate * scale); };
        m_count = std::min(found.count, m_maxFaces);
        for (int32_t i = 0; i < m_count; ++i)
            m_faces[i] = {inPhoto(rects[i].left), inPhoto(rects[i].top), inPhoto(rects[i].right),
                          inPhoto(rects[i].bottom)};
        return kFinished;
    }

    const std::string m_path;
    __tag_rect* const m_faces;
    const int32_t m_maxFaces;
    int32_t m_count = 0;
    Step m_step = Step::kNew;
    Codecs m_codecs;
    __tag_size m_size = {};
    // Declared before the detector, so they are destroyed after it; its image points into m_photo.
    OwnedBitmap m_photo, m_copy;
    MIMG_HANDLE m_editor = nullptr;
    Detector m_detector;
};

}  // namespace

struct _tagFD_DOSTEP_INFO {
    std::unique_ptr<Work> work;  // null at the end
    int32_t* count;
    Result result;
};

// Checks arguments and takes memory, but does not open the file: a missing one shows in the first
// step. The faces and the count are written later, so both must stay valid until the detection
// ends.
FaceDetectHandle PE_FaceDetectStart(const char16_t* path, __tag_rect* faces, int32_t capacity, int32_t* count) {
    if (!path || !faces || !count || capacity <= 0) return nullptr;
    std::unique_ptr<Work> work(new (std::nothrow) Work(toUtf8(path), faces, capacity));
    if (!work || !work->hasCodecs()) return nullptr;
    return new (std::nothrow) _tagFD_DOSTEP_INFO{std::move(work), count, kOk};
}

Result PE_FaceDetectDostep(FaceDetectHandle detection) {
    if (!detection) return kBadArgument;
    if (!detection->work) return detection->result;
    detection->result = detection->work->step();
    // On a failure the caller's count keeps its old value.
    if (detection->result == kFinished) *detection->count = detection->work->count();
    // Any answer but kOk is final. The memory goes now, and further calls repeat the stored
    // result.
    if (detection->result != kOk) detection->work.reset();
    return detection->result;
}

void PE_FaceDetectEnd(FaceDetectHandle detection) { delete detection; }

// Answers 0 for refused arguments and for failures as well as for no faces, since the count starts
// at 0 and is written on kFinished alone.
int32_t PE_FaceDetect(const char16_t* path, __tag_rect* faces, int32_t capacity) {
    int32_t count = 0;
    FaceDetectHandle detection = PE_FaceDetectStart(path, faces, capacity, &count);
    if (!detection) return 0;
    while (PE_FaceDetectDostep(detection) == kOk) continue;
    PE_FaceDetectEnd(detection);
    return count;
}

}  // namespace ProjectEngine
