// Files, texts and user data of objects.

#include "Kv4Prj/helpers/helpers.h"
#include "foundation/paths.h"

using namespace ProjectEngine;

namespace {

// Without a part the name stays as it was. The overloads that take an object therefore empty it
// first, or a missing layer or mask would answer the name of an earlier call.
template <class Part>
const char16_t* readFile(Part* part, CQuvStringW& name) {
    if (part) name = part->GetFSRef();
    return name;
}

// False for a missing part, for the file it has already in any case of letters, and when the part
// refuses. A null path skips the comparison, so clearing reaches the part.
template <class Part>
bool changeFile(Part* part, const char16_t* path) {
    return part && !(path && CKV4StrTool::EqualI(path, part->GetFSRef())) && part->SetFSRef(path);
}

// What lines up in one direction: the edges on one side, or the centres.
enum Alignment : uint32_t { kNearEdges = 1, kCentres = 2, kFarEdges = 3 };

// Where the layer's centre goes.
double aligned(uint32_t alignment, double now, double maskCenter, double overhang) {
    if (alignment < kNearEdges || alignment > kFarEdges) return now;
    // The overhang is how much larger the photo is than the mask. With 40 and a mask centred at 0,
    // the near edges meet at 20, the centres at 0 and the far edges at -20. The signed casts
    // matter, since 2 - 3 has to give -1.
    return maskCenter + (int32_t{kCentres} - static_cast<int32_t>(alignment)) * overhang / 2;
}

}  // namespace

const char16_t* PH::GetPeLayerFileName(ILayer* layer, CQuvStringW& name) { return readFile(layer, name); }

const char16_t* PH::GetPeLayerFileName(IObject* object, CQuvStringW& name) {
    name.Release();
    return readFile(GetLayer(object), name);
}

bool PH::SetPeLayerFileName(ILayer* layer, const char16_t* path, bool fitOut, int32_t) {
    BOOK_LOG("PH::SetPeLayerFileName");
    CQuvStringW placeholder = CKvPath::GetDemoPicFile();
    if (placeholder == path) path = CKvPath::BuildExePath(placeholder);
    // Setting the same file again ends here, so the photo is not fitted anew and keeps its
    // placement.
    if (!changeFile(layer, path)) return false;
    layer->SetPathType(kPathAbsolute);
    if (fitOut) layer->FitOut();
    return true;
}

bool PH::SetPeLayerFileName(IObject* object, const char16_t* path, bool fitOut, int32_t) {
    return SetPeLayerFileName(GetLayer(object), path, fitOut);
}

void PH::MarkAsUserPhoto(ILayer* layer) {
    if (!layer) return;
    layer->SetExifOrientation(true);
    layer->SetUserImage(true);
}

const char16_t* PH::GetPEObjMaskFileName(IMask* mask, CQuvStringW& name) { return readFile(mask, name); }

const char16_t* PH::GetPEObjMaskFileName(IObject* object, CQuvStringW& name) {
    name.Release();
    return readFile(GetMask(object), name);
}

bool PH::SetPEObjMaskFileName(IMask* mask, const char16_t* path, int32_t) { return changeFile(mask, path); }

bool PH::SetPEObjMaskFileName(IObject* object, const char16_t* path, int32_t) {
    return changeFile(GetMask(object), path);
}

void PH::ClearPeLayerFile(ILayer* layer) { changeFile(layer, nullptr); }

const char16_t* PH::GetPeTextStr(IText* text, CQuvStringW& string) {
    if (const CQuvStringW whole = text ? wholeText(*text, &IText::GetText) : nullptr; !whole.IsEmpty()) string = whole;
    return string;
}

bool PH::IsPeObjText(IObject* object) {
    ILayer* layer = GetLayer(object);
    return layer && layer->GetType() == kTypeTextLayer;
}

void PH::CopyPeObjUserData(IObject* from, IObject* to) {
    if (!from || !to) return;
    // The first call asks for the length alone, the second fills the buffer. The parentheses make
    // that many bytes, where braces would make a list of one.
    std::vector<uint8_t> bytes(from->GetUserData(nullptr));
    tagPEUserData data{.length = countOf(bytes), .data = bytes.data()};
    from->GetUserData(&data);
    to->SetUserData(&data);
}

// The higher four bits align across, the lower four down: 0x12 is left and middle. A direction
// whose bits are 0 keeps its offset, and with both 0 the answer is false.
bool PH::AlignLayer2Mask(IObject* object, uint32_t alignment) {
    IMask* mask = GetMask(object);
    if (!mask || (mask->GetType() != kTypeRectangleMask && mask->GetType() != kTypeRasterMask)) return false;
    tagTransInfo window, photo;
    if (!CPETransInfoHelper::GetTransInfo(mask, window) || !CPETransInfoHelper::GetTransInfo(GetLayer(object), photo) ||
        !(alignment & 0xFF))
        return false;
    photo.dx = aligned(alignment >> 4 & 0xF, photo.dx, window.dx, photo.rx - window.rx);
    photo.dy = aligned(alignment & 0xF, photo.dy, window.dy, photo.ry - window.ry);
    // The offsets alone are written, so the photo's size and turn stay.
    return place(GetLayer(object), photo, kOffsets);
}
