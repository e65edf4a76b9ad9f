#pragma once

// Algorithms that lay out photos on a page: one cell for each, in the photo's own shape. Numbers only, no document.
//
//     ZP2::IBaseLayout* grid = KVSMART::GetLayoutPtr(kGridLayoutId);
//     grid->SetParamPageSize({.width = 1000, .height = 800});
//     grid->SetParamVecPicSize(photos.data(), count);
//     grid->SetParamCellSpace(gap, gap);
//     std::vector<ZP2::_tagTCELL> cells(count);
//     grid->GetLayout(cells.data(), count, unused);
//
// Parameters stay until they are replaced. All algorithms stand behind one object, which every look-up points
// elsewhere: look up once for each request. One thread at a time.

#include <cstdint>

#include "foundation/unknown.h"

namespace ZP2 {

// A page, or a photo, of which only the proportions count.
struct _tagTSize {
    uint32_t size = 32;
    uint32_t reserved = 0;
    double width = 0;
    double height = 0;
    uint32_t reserved2 = 0;
    int32_t position = 0;  // an algorithm's own mark
};
static_assert(sizeof(_tagTSize) == 32);

struct _tagTCELL {
    uint32_t size = 64;
    uint32_t reserved = 0;
    double left = 0, top = 0, right = 0, bottom = 0;
    double reserved2 = 0;
    int32_t number = 0;  // by which the algorithm counts its cells
    uint8_t reserved3[12] = {};
};
static_assert(sizeof(_tagTCELL) == 64);

enum LayoutCommand : uint32_t {
    kAskPhotoCount = 1,    // LayoutRequest*: whether so many photos can be laid out
    kSetFitOut = 2,        // LayoutRequest*: whether the cells shall fill the page, or stand in a corner of it
    kSetFrameSize = 10,    // _tagTSize*: room around each photo, as shares of the page's shorter side
    kSetBasicLayout = 11,  // the value itself: the grid shall not try other orders of the photos
};

struct LayoutRequest {
    int32_t value;
    int32_t acknowledged;
};

struct IBaseLayout : IKvUnknown {
    virtual const char* GetVersion() = 0;
    virtual const char* GetID() = 0;
    virtual const char16_t* GetName() = 0;
    virtual const char16_t* GetDescription() = 0;
    virtual int32_t GetMaxSupportCellNum() = 0;
    virtual void SetParamPageSize(_tagTSize page) = 0;
    virtual void SetParamVecPicSize(const _tagTSize* photos, int32_t count) = 0;
    // Between cells, as shares of the page's width and height.
    virtual void SetParamCellSpace(double horizontal, double vertical) = 0;
    // Cell i belongs to photo i. 0, and no cell is written, when the photos cannot be laid out. The count comes back
    // as 0, or as it was.
    virtual int32_t GetLayout(_tagTCELL* cells, int32_t capacity, int32_t& count) = 0;
    // No algorithm has alternatives or configurations.
    virtual int32_t NextLayout(_tagTCELL*, int32_t, int32_t& count) { return count = 0; }
    virtual int32_t IsSupportConfig() { return 0; }
    virtual int32_t GetRecommendCellsNum() = 0;
    virtual int32_t Reserve(uint32_t command, intptr_t data) = 0;

protected:
    ~IBaseLayout() = default;
};

}  // namespace ZP2

namespace KVSMART {

int32_t GetLayoutCount();
// Lent. Null for an identifier, a name or an index that no algorithm has. Texts are compared without regard to case.
ZP2::IBaseLayout* GetLayoutPtr(const char16_t* id);
ZP2::IBaseLayout* GetLayoutPtr(int32_t index);
ZP2::IBaseLayout* GetLayoutPtrByName(const char16_t* name);
// The usual space between so many cells.
double GetCellsGap(int32_t photos);

}  // namespace KVSMART
