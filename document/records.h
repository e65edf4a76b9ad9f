#pragma once

// The numbers and records that cross the document's door. Project files hold these numbers, and may hold others than
// those named here.
//
// A record fills its own size word. Only that of the paper record is obeyed.

#include <cstdint>

#include "foundation/geometry.h"
#include "platform/types.h"

struct MBITMAP;

namespace ProjectEngine {

// --- Kinds of nodes

enum PEType : int32_t {
    kTypeNone = 0,
    kTypeImageLayer = 200,
    kTypeTextLayer = 201,
    kTypeGradientLayer = 203,
    kTypeTileLayer = 204,
    kTypeRectangleMask = 400,
    kTypeOvalMask = 401,
    kTypeRasterMask = 403,
    kTypeTileMask = 405,
    kTypeObject = 600,
    kTypePage = 601,
    kTypeProject = 602,
    kTypePLObject = 603,  // shows a whole page, its PL page, inside itself
    kTypeContext = 604,
};

enum PEObjectType : int32_t {
    kOrdinaryObject = 0,
    kPlaceholderObject = 1,  // a text that waits for input: on the screen, never in an export
    kUserImageObject = 2,    // never drawn; it only enters the animation description
};

// What a finger must touch.
enum PEObjSelectType : int32_t {
    kSelectByBounds = 0,
    kSelectByShape = 1,
    kSelectNever = 2,
    kSelectByTextBox = 3,
};
enum PE_PLOBJ_SELECTTYPE : int32_t { kSelectInsidePL = 0, kSelectWholePL = 1 };
// Whether what sticks out of a PL page can be hit.
enum PE_PLOBJ_CLIPTYPE : int32_t { kPLNotClipped = 0, kPLClipped = 1 };

// Stored, and never drawn.
enum FILTER_TYPE : int32_t { kNoFilter = 0 };

// --- Placement

// Which list of design sizes a page follows.
enum ScalMode : int32_t {
    kScaleFixed = 0,
    kScaleHorizontal = 1,  // by width / height; objects lie in page heights
    kScaleVertical = 2,    // by height / width; objects lie in page widths
};

// What stays in place while a node is zoomed. An edge zooms in one direction only.
enum PEOperateStyle : int32_t {
    kAboutCenter = 0,
    kAboutLeftTop = 1,
    kAboutRightTop = 2,
    kAboutRightBottom = 3,
    kAboutLeftBottom = 4,
    kAboutLeftEdge = 5,
    kAboutTopEdge = 6,
    kAboutRightEdge = 7,
    kAboutBottomEdge = 8,
    kAboutFreePoint = 9,  // also the pivot of a turn
};

// A matrix in parts. A node is its unit square times its matrix, so the scales of a mask or layer are its size.
struct tagTransInfo {
    // The parts that SetInfo takes.
    static constexpr uint32_t kDx = 1, kDy = 2, kRx = 4, kRy = 8, kRot = 16, kFlip = 32, kSkew = 64, kAll = 127;

    uint32_t size = 64;
    uint32_t valid = kAll;
    double dx = 0, dy = 0;
    double rx = 1, ry = 1;
    double rot = 0;  // radians, counter-clockwise on the screen
    double skew = 0;
    int32_t flip = 0;  // 1: the x axis is mirrored
};
static_assert(sizeof(tagTransInfo) == 64);

// In paper pixels.
struct tagPaperInfo_v2 {
    static constexpr uint32_t kSizeWithoutBleed = 28;

    uint32_t size = 44;
    int32_t width = 0, height = 0;
    __tag_rect layout{};  // where the objects are laid out; empty stands for the whole paper
    __tag_rect bleed{};   // the widths of the strips along the four edges
};
static_assert(sizeof(tagPaperInfo_v2) == 44);

// Design sizes of one list of a page.
struct tagPDSParam {
    uint32_t size = sizeof(tagPDSParam);
    ScalMode mode = kScaleFixed;
    int32_t count = 0;
    __tag_size* sizes = nullptr;
};

// --- Content

enum PEPathType : int32_t {
    kPathUnset = 0,
    kPathAbsolute = 1,
    kPathRelative = 2,  // stored relative to the project file, so that both can move together
};

enum USERIMAGE_STYLE : int32_t {
    kFitOut = 0,  // the photo covers its mask
    kFitIn = 1,   // the whole photo lies inside
    kPlacedByHand = 2,
};

enum PE_LAYER_STYLE : int32_t { kTileNone = 0, kTileBoth = 1, kTileHorizontal = 2, kTileVertical = 3 };

enum VERTALIGN : int32_t { kVertAlignTop = 0, kVertAlignBottom = 1, kVertAlignMiddle = 2 };

struct tagPEFont {
    static constexpr int32_t kLeft = 0, kRight = 1, kCenter = 2;  // any other value is centred too
    static constexpr int kLongestFace = 31;

    uint32_t size = 84;
    int32_t height = 0;  // the font size
    int32_t bold = 0;
    int32_t italic = 0;
    int32_t align = kLeft;
    char16_t face[kLongestFace + 1] = {};
};
static_assert(sizeof(tagPEFont) == 84);

struct tagShadowParam {
    uint32_t size = 24;
    uint32_t feather = 0;
    uint32_t color = 0;  // 0xBBGGRR
    int32_t x = 0, y = 0;
    uint32_t opacity = 255;  // only the low 8 bits count
    friend bool operator==(const tagShadowParam&, const tagShadowParam&) = default;
};
static_assert(sizeof(tagShadowParam) == 24);

struct tagGrandientParam {
    uint32_t size = 28;
    uint32_t topColor = 0, bottomColor = 0;  // 0xRRGGBB
    uint32_t reserved[2] = {};
    int32_t angle = 0;  // degrees
    uint32_t extra = 0;
    friend bool operator==(const tagGrandientParam&, const tagGrandientParam&) = default;
};
static_assert(sizeof(tagGrandientParam) == 28);

// Bytes that the rooms above hang on a node, and that are saved with it. The buffer is the caller's.
struct tagPEUserData {
    uint32_t size = sizeof(tagPEUserData);
    int32_t length = 0;
    void* data = nullptr;
};

// --- Pixels

// In display pixels.
using _tagPE_DATA_REGION = __tag_rect;

enum PEDataQuality : int32_t {
    kQualityHigh = 1,
    kQualityFast = 2,  // data of high quality serve too
};

enum PEDataRequestMode : int32_t { kRequestHigh = 1, kRequestFast = 2, kRequestFastThenHigh = 3 };

// What the display size of a page stands for.
enum PEPageDataOutputMode : int32_t { kOutputWholePaper = 0, kOutputWithoutBleed = 1 };

// --- Exports

// Where a picture comes from or goes to.
enum PEMedium : uint32_t {
    kMediumFile = 1,    // a UTF-16 path
    kMediumStream = 2,  // an MStreamHandle
    kMediumBitmap = 3,
};

// Of the three targets only the one that `kind` names counts.
struct ImageOutput {
    PEMedium kind = kMediumFile;
    uint32_t format = 0;  // a file format of the image library; 0 takes it from the file's name
    int32_t quality = 0;  // 0 to 100
    const char16_t* path = nullptr;
    MStreamHandle stream = nullptr;
    MBITMAP* bitmap = nullptr;  // is allocated; the caller frees it with MdBitmapFree
};

// Pictures of one photo for use outside its page. One is made when its flag is set and it has a target.
struct tagHeroImageInfo {
    static constexpr uint16_t kSquare = 1;  // the frame's content, slid towards the faces
    static constexpr uint16_t kFrame = 2;   // the frame's content at the photo's resolution
    static constexpr uint16_t kScreen = 4;  // the whole photo, covering the box

    uint16_t size = sizeof(tagHeroImageInfo);
    uint16_t flags = kSquare;
    const __tag_rect* faces = nullptr;  // in the photo's pixels
    int32_t faceCount = 0;
    __tag_size squareSize{480, 480};  // the width serves for both sides
    __tag_size frameBox{2048, 1536};
    __tag_size screenBox{2048, 1536};
    ImageOutput square, frame, screen;
};

enum FrameShape : int32_t { kRectangularFrame = 1, kOvalFrame = 2 };

struct tagUserImageInfo {
    uint32_t size = sizeof(tagUserImageInfo);
    // Given: the space of the placement. Its origin is the area's corner, in paper pixels.
    __tag_rect area{};
    double scale = 1;
    // Answered.
    FrameShape shape = kRectangularFrame;
    tagTransInfo placement;
    // With `exportImage` the whole photo is also written, upright and fitted into the box (1024 x 1024 for an empty
    // one).
    bool exportImage = false;
    __tag_size box{};
    ImageOutput output;
};

struct tagAnimationJsonParam {
    uint32_t size = 28;
    int32_t width = 0, height = 0;  // the space of the description
    __tag_rect area{};              // the part of the paper that it shows; empty stands for all
};
static_assert(sizeof(tagAnimationJsonParam) == 28);

}  // namespace ProjectEngine
