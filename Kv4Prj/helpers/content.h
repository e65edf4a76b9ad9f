#pragma once

// What nodes hold: files, texts, papers and design sizes; and whether two of them hold the same.

#include "Kv4Prj/helpers/nodes.h"

namespace ProjectEngine {
enum pe_obj_file_type : int32_t;
struct tagPreActModelParam;
}  // namespace ProjectEngine

namespace PH {

using ProjectEngine::ITransform;
using ProjectEngine::pe_obj_file_type;
using ProjectEngine::ScalMode;

// The getters answer the string's text. The setters answer false also when the file is that one already.
const char16_t* GetPeLayerFileName(ILayer* layer, CQuvStringW& name);
const char16_t* GetPeLayerFileName(IObject* object, CQuvStringW& name);
// The bare name of the placeholder picture becomes its path in the content folder, when it lies there.
bool SetPeLayerFileName(ILayer* layer, const char16_t* path, bool fitOut, int32_t unused = 0);
bool SetPeLayerFileName(IObject* object, const char16_t* path, bool fitOut, int32_t unused = 0);
// What the layer shows is the user's, and stands as the camera was held.
void MarkAsUserPhoto(ILayer* layer);
const char16_t* GetPEObjMaskFileName(IMask* mask, CQuvStringW& name);
const char16_t* GetPEObjMaskFileName(IObject* object, CQuvStringW& name);
bool SetPEObjMaskFileName(IMask* mask, const char16_t* path, int32_t unused = 0);
bool SetPEObjMaskFileName(IObject* object, const char16_t* path, int32_t unused = 0);
void ClearPeLayerFile(ILayer* layer);

// Without a text, or with an empty one, the string stays.
const char16_t* GetPeTextStr(IText* text, CQuvStringW& string);
bool IsPeObjText(IObject* object);
void CopyPeObjUserData(IObject* from, IObject* to);
inline uint32_t InvertColor(uint32_t color) { return ~color & 0xFFFFFF; }

// One of each row, or'ed together.
// clang-format off
enum LayerAlignment : uint32_t {
    kAlignLeft = 0x10, kAlignCenter = 0x20, kAlignRight = 0x30,
    kAlignTop = 0x1, kAlignMiddle = 0x2, kAlignBottom = 0x3,
};
// clang-format on
// Only under a rectangle or a picture mask.
bool AlignLayer2Mask(IObject* object, uint32_t alignment);

// Objects are laid out on the whole paper.
void InitPaperInfo(int32_t width, int32_t height, ProjectEngine::tagPaperInfo_v2& paper);
inline void InitPaperInfo(__tag_size size, ProjectEngine::tagPaperInfo_v2& paper) {
    InitPaperInfo(size.cx, size.cy, paper);
}
// False also when the size is there already, and on a page of fixed size.
bool SetCurPaperAsDesign(IPage* page);
void SetCurPaperAsDesign(IProject* project);
bool InsertDesignSize(IPage* page, __tag_size size, ScalMode list);
bool RemoveDesignSize(IPage* page, __tag_size size, ScalMode list);
// Of the list that the page follows.
void RemoveAllDesignSize(IPage* page);
int32_t GetPageDesignSize(IPage* page, ScalMode list, std::vector<__tag_size>& sizes);
// Width over height, of the sizes of both lists.
bool CalPageMinMaxRatio(IPage* page, double& min, double& max);

// Placements within 1e-6; files, names and faces without regard to case. An object's children do not count.
bool operator==(const ProjectEngine::tagTransInfo& a, const ProjectEngine::tagTransInfo& b);
bool operator==(const ProjectEngine::tagPEFont& a, const ProjectEngine::tagPEFont& b);
bool EqualPeTrans(ITransform* a, ITransform* b);
bool EqualPEMask(IMask* a, IMask* b);
bool EqualPEText(IText* a, IText* b);
bool EqualPeLayer(ILayer* a, ILayer* b);
bool EqualPeObj(IObject* a, IObject* b);
bool EqualPePage(IPage* a, IPage* b);

// The document has no corner and edge pictures, no rich text, and makes no page bitmap here. These change nothing.
inline const char16_t* GetPeLayerCornerFileName(ILayer*, CQuvStringW& name, pe_obj_file_type) { return name; }
inline const char16_t* GetPeLayerEdgeFileName(ILayer*, CQuvStringW& name, pe_obj_file_type) { return name; }
inline const char16_t* GetPeMaskCornerFileName(IMask*, CQuvStringW& name, pe_obj_file_type) { return name; }
inline const char16_t* GetPeMaskEdgeFileName(IMask*, CQuvStringW& name, pe_obj_file_type) { return name; }
inline bool SetPeLayerCornerFileName(ILayer*, const char16_t*, pe_obj_file_type, int32_t) { return false; }
inline bool SetPeLayerEdgeFileName(ILayer*, const char16_t*, pe_obj_file_type, int32_t) { return false; }
inline bool SetPeMaskCornerFileName(IMask*, const char16_t*, pe_obj_file_type, int32_t) { return false; }
inline bool SetPeMaskEdgeFileName(IMask*, const char16_t*, pe_obj_file_type, int32_t) { return false; }
inline bool ClearPEObjAllFileName(IObject*) { return false; }
inline void SetRichText(IText*, const CQuvStringW&) {}
inline void CopyText(IText*, IText*) {}
inline void InitPreMoveParam(ProjectEngine::tagPreActModelParam&) {}
inline MBITMAP* CreatePePageDib(IPage*, double, __tag_rect*) { return nullptr; }
inline MBITMAP* CreatePePageDib(IPage*, double, double, __tag_rect*) { return nullptr; }

}  // namespace PH
