/*
 * Turns the visible objects of a document page into separate pixel parts, and fills, clears and
 * resets the two edited pages that hold them. PrepareEditPageData lists the objects with objectsOn
 * and draws each through drawObject under the project lock, then swaps the finished page in under
 * the texture lock. Pixels become textures when name() is first asked for, and a texture's name
 * goes to DiscardedTextures when its EditTexture ends. A page that is replaced or cleared passes
 * its document objects to the project lock for later release.
 */
#include "jni/provider/edit_records.h"

#include <algorithm>
#include <cmath>
#include <new>
#include <numbers>
#include <utility>

#include "Kv4Prj/helpers/helpers.h"
#include "Kv4Prj/objects/objects.h"
#include "imagelib/pixels/color_id.h"
#include "jni/project_lock.h"
#include "jni/provider/page_renderer.h"
#include "jni/provider/rooms.h"
#include "platform/platform.h"
#include "platform/rect.h"
#include "platform/text.h"

using namespace ProjectEngine;

// --- Pixels

namespace {

constexpr uint32_t kColorMask8 = kColorGray8 | kYuvBt601Full;

}  // namespace

EditTexture::EditTexture(DiscardedTextures& discarded, uint32_t colorId, int32_t width, int32_t height)
    : m_discarded(&discarded), m_colorId(colorId) {
    if (width < 1 || height < 1) return;
    // The trailing parentheses zero the pixels, so whatever a drawing leaves untouched stays
    // transparent. The size members are set after this has worked, so a failed texture keeps 0 by
    // 0 and tests false.
    m_pixels.reset(new (std::nothrow) uint8_t[pixelSize() * width * height]());
    if (!m_pixels) return;
    m_width = width;
    m_height = height;
}

size_t EditTexture::pixelSize() const { return m_colorId == kColorMask8 ? 1 : 4; }

// Both moves go through here. After a move assignment the source holds the old pixels and texture
// until it ends itself, so it too must end under the texture lock. m_discarded travels with
// m_name, since the destructor needs the two together.
void EditTexture::swap(EditTexture& other) noexcept {
    std::swap(m_discarded, other.m_discarded);
    std::swap(m_colorId, other.m_colorId);
    std::swap(m_width, other.m_width);
    std::swap(m_height, other.m_height);
    std::swap(m_pixels, other.m_pixels);
    std::swap(m_name, other.m_name);
}

// The bitmap borrows the pixels and must not outlive them. Rows follow each other without a gap:
// 100 pixels take 400 bytes in colour and 100 in a mask.
MBITMAP EditTexture::bitmap() const {
    return {m_colorId, m_width, m_height, {static_cast<int32_t>(pixelSize() * m_width)}, {m_pixels.get()}};
}

GLuint EditTexture::name() {
    // The pixels are kept after the upload, so a call after forgetName() uploads them again. An
    // empty texture stays at name 0.
    if (m_name == 0 && m_pixels)
        uploadTexture(m_name, m_colorId == kColorMask8 ? GL_ALPHA : GL_RGBA, m_width, m_height, m_pixels.get());
    return m_name;
}

// --- Parts

namespace {

// One colour for any place. The document's colours have red in the lowest byte where they fill.
EditTexture plain(uint32_t color, DiscardedTextures& discarded) {
    EditTexture texture(discarded, kColorRgba32, 1, 1);
    if (!texture) return texture;
    uint8_t* const pixel = texture.bitmap().plane[0];
    // Multiplication binds before the shift, so the channels take bits 0, 8 and 16: 0x00112233
    // gives red 0x33, green 0x22, blue 0x11. The top byte is dropped, as opacity is kept in the
    // EditPart.
    for (int channel = 0; channel < 3; ++channel) pixel[channel] = static_cast<uint8_t>(color >> 8 * channel);
    pixel[3] = 255;
    return texture;
}

// Gives an empty texture on any failure, whether of memory, of preparing or of reading, so callers
// need just one test. An empty rect ends before the source is asked.
EditTexture draw(IDataProvider& source, uint32_t colorId, const __tag_rect& rect, DiscardedTextures& discarded) {
    EditTexture texture(discarded, colorId, widthOf(rect), heightOf(rect));
    if (!texture || !preparePixels(source, rect, colorId)) return {};
    MBITMAP bitmap = texture.bitmap();
    return source.Get(&rect, &bitmap, kQualityHigh) ? std::move(texture) : EditTexture();
}

// Where there is a mask it must be drawn too, else the part would cover more than it may.
std::optional<EditPart> cut(EditPart part, IMask* mask, DiscardedTextures& discarded) {
    if (!part.picture) return {};
    if (mask) {
        part.mask = draw(*mask, kColorMask8, part.rect, discarded);
        if (!part.mask) return {};
    }
    return part;
}

// A shadow is one pixel of colour behind a mask that carries its shape. The mask getters take no
// rect, so the bitmap has the size of the shadow's full bounds, which are not cut to what the page
// shows.
std::optional<EditPart> drawShadow(IObject& object, bool inner, DiscardedTextures& discarded) {
    tagShadowParam shadow;
    __tag_rect rect{};
    const bool known =
        inner ? object.BeInnerShadow() && object.GetInnerShadow(&shadow) && object.GetInnerShadowDspBounds(&rect)
              : object.BeDropShadow() && object.GetDropShadow(&shadow) && object.GetDropShadowDspBounds(&rect);
    if (!known || isEmpty(rect)) return {};
    // Only the low byte of the opacity counts: 255 gives 1, and 51 gives 0.2.
    EditPart part{rect, plain(shadow.color, discarded),
                  EditTexture(discarded, kColorMask8, widthOf(rect), heightOf(rect)),
                  static_cast<float>(shadow.opacity & 0xFF) / 255};
    if (!part.picture || !part.mask) return {};
    MBITMAP mask = part.mask.bitmap();
    if (!(inner ? object.GetInnerShadowMask(&mask) : object.GetDropShadowMask(&mask))) return {};
    return part;
}

}  // namespace

__tag_rect contentOf(IObject& object) {
    __tag_rect bounds{};
    if (const auto layer = adopt(object.RetainLayer())) layer->GetDspBoundsNoLimitation(&bounds);
    return bounds;
}

// The drawn bounds and the layer's rect are cut to what is shown, while content keeps its full
// reach. The object's opacity and the layer's stay apart, the one in the record and the other in
// its layer part.
EditParts drawParts(IObject& object, const __tag_rect& shown, DiscardedTextures& discarded) {
    EditParts record;
    record.content = contentOf(object);
    record.opacity = static_cast<float>(object.GetOpacity()) / 255;
    object.GetExactDspBounds(&record.bounds);
    record.bounds = intersect(record.bounds, shown);

    const auto mask = adopt(object.RetainMask());
    const auto layer = adopt(object.RetainLayer());
    record.dropShadow = drawShadow(object, false, discarded);
    // Without a mask a page has no padding, either: a text would stand in a coloured box.
    if (mask && object.IsUsePadding() && !isEmpty(record.bounds))
        record.padding = cut({record.bounds, plain(object.GetPadding(), discarded), {}}, mask, discarded);
    // A layer that lies wholly outside the shown area leaves its part missing, as does one that
    // cannot be drawn.
    if (__tag_rect rect{}; layer && layer->GetDspBounds(&rect) && !isEmpty(rect = intersect(rect, shown)))
        record.layer =
            cut({rect, draw(*layer, kColorRgba32, rect, discarded), {}, static_cast<float>(layer->GetOpacity()) / 255},
                mask, discarded);
    record.innerShadow = drawShadow(object, true, discarded);
    if (layer) record.place = placeOf(*layer).value_or(PhotoPlace());
    return record;
}

DrawnPhoto findPhoto(const CQuvStringW& path) {
    const std::optional<FileStamp> stamp = stampOf(toUtf8(path.View()));
    return {path, stamp, stamp.has_value(), MGetCurTimeStamp()};
}

EditObject drawObject(IObject& object, const __tag_rect& shown, DiscardedTextures& discarded) {
    EditObject record;
    const auto layer = adopt(object.RetainLayer());
    const auto frame = layer ? wrapOuter(&object) : CKVAutoPtr<IKvPrjObjBase>();
    const bool isPhoto = frame && frame->IsUserImg();
    // The file's stamp is taken before drawParts reads the photo. The other way round, a file that
    // changed during the drawing would carry the new stamp beside old pixels.
    if (isPhoto) record.file = findPhoto(layer->GetFSRef());
    static_cast<EditParts&>(record) = drawParts(object, shown, discarded);
    record.object = share(&object);
    // The small whole picture is not drawn here. This flag makes photoInNeed() find the record,
    // and the provider's thread draws it later.
    record.lacksWhole = isPhoto && record.layer;
    return record;
}

// --- A photo under the finger

tagDPOINT PhotoPlace::toPhoto(tagDPOINT onPage) const {
    // Undoes the turn about the photo's middle, then scales to its size. Positive degrees turn it
    // counterclockwise, as y grows downwards. With the middle at 100, 100, a size of 200 by 100
    // and 90 degrees, the page point 100, 0 becomes 1, 0.5, the middle of the right edge;
    // mirrored, it becomes 0, 0.5.
    const double angle = degrees * std::numbers::pi / 180, cosine = std::cos(angle), sine = std::sin(angle);
    const double right = onPage.x - x, down = onPage.y - y;
    const double across = (right * cosine - down * sine) / width + 0.5;
    return {mirrored ? 1 - across : across, (right * sine + down * cosine) / height + 0.5};
}

// The exact inverse of toPhoto, so mirroring comes before the turn here and after it there. In the
// same example 1, 0.5 leads back to 100, 0. A change to one needs the same change in the other.
tagDPOINT PhotoPlace::toPage(tagDPOINT onPhoto) const {
    const double angle = degrees * std::numbers::pi / 180, cosine = std::cos(angle), sine = std::sin(angle);
    const double right = ((mirrored ? 1 - onPhoto.x : onPhoto.x) - 0.5) * width, down = (onPhoto.y - 0.5) * height;
    return {x + right * cosine + down * sine, y + down * cosine - right * sine};
}

std::optional<PhotoPlace> placeOf(ILayer& photo) {
    const auto transform = adopt(photo.RetainITransform());
    tagTransInfo place;
    __tag_size size{};
    __tag_rect bounds{};
    if (!transform || !transform->GetInfoToContext(&place) || !photo.GetOriginSize(&size) ||
        !photo.GetDspBoundsNoLimitation(&bounds))
        return {};
    // A turned rectangle and its bounding box share their middle, so the bounds give the position
    // at any angle. Their size would grow with the turn, so width and height come from the
    // original size and the scale instead. Doubles keep half pixels: 0 and 101 give 50.5.
    return PhotoPlace{(static_cast<double>(bounds.left) + bounds.right) / 2,
                      (static_cast<double>(bounds.top) + bounds.bottom) / 2,
                      size.cx * place.rx,
                      size.cy * place.ry,
                      place.rot * 180 / std::numbers::pi,
                      place.flip != 0};
}

EditTexture drawWhole(ILayer& photo, DiscardedTextures& discarded) {
    int32_t width = 0, height = 0;
    if (photo.GetFastZoomedOriginalDataSizePreferred(&width, &height) != kOk || width < 1 || height < 1) {
        __tag_size size{};
        if (!photo.GetOriginSize(&size)) return {};
        width = size.cx / 2;
        height = size.cy / 2;
    }
    // It is only seen while it moves, and there is one for each photo.
    constexpr double kLongestSide = 1024;
    // Shrinks but does not enlarge: 4096 by 3000 has a scale of 0.25 and becomes 1024 by 750,
    // while 800 by 600 stays. The lower limit of 1 keeps a very narrow photo from losing a side.
    const double scale = std::min(kLongestSide / std::max(width, height), 1.0);
    width = std::max(static_cast<int32_t>(width * scale), 1);
    height = std::max(static_cast<int32_t>(height * scale), 1);
    EditTexture picture(discarded, kColorRgba32, width, height);
    if (!picture) return {};
    MBITMAP bitmap = picture.bitmap();
    Result step = photo.GetZoomedOriginalDataStart(width, height, &bitmap, true);
    while (step == kOk) step = photo.GetZoomedOriginalDataDoStep();
    // The steps go on while they return kOk. Any other end than kFinished drops the picture, so a
    // half-filled one is not shown.
    return step == kFinished ? std::move(picture) : EditTexture();
}

// --- A page

namespace {

// A page inside the page is replaced by its objects, while any other object stands before its own
// children. A holding B, followed by an inner page holding C, gives A, B, C. An invisible object
// hides its children too. copyPhotoInNeed() pairs an object with its copy by the position in this
// list, so the order must depend on the document alone.
void flatten(IElement& parent, std::vector<CKVAutoPtr<IObject>>& objects) {
    for (int32_t index = 0; index < parent.GetObjectCount(); ++index) {
        auto object = adopt(parent.RetainSubObject(index));
        if (!object || !object->IsVisible()) continue;
        if (const auto page = adopt(object->RetainPLPage())) {
            flatten(*page, objects);
            continue;
        }
        objects.push_back(object);
        flatten(*object, objects);
    }
}

}  // namespace

std::vector<CKVAutoPtr<IObject>> objectsOn(IPage& page) {
    std::vector<CKVAutoPtr<IObject>> objects;
    flatten(page, objects);
    return objects;
}

namespace {

// The document's objects may only be released under the project lock, which a frame does not have.
void letGo(EditPage& page) {
    for (EditObject& each : page.objects) projectLock().releaseLater(std::move(each.object));
    page = {};
}

}  // namespace

void CDataProvider::PrepareEditPageData(int32_t page, EditSide side) {
    const ProjectGuard project;
    IKv4Prj* book = nullptr;
    PageSize size;
    {
        // Held just for reading these two and again for the swap below, so that frames are not
        // kept waiting while the objects are drawn.
        const CSimpleLock guard(&m_textureLock);
        book = m_rooms->project;
        size = m_rooms->pageSize;
    }
    EditPage edited;
    if (const OpenPage open = book ? openPage(*book, PageMap::of(*book), page, size) : OpenPage()) {
        const __tag_rect& shown = open.geometry.shown;
        edited.page = page;
        edited.shown = shown;
        edited.isCover = open.page->GetPageType() != kPageTypeInner;
        // A spread folds where its right half begins. A single page has the fold at its inner
        // edge, which is the left one for a right page.
        edited.spine = open.isSpread() ? open.geometry.right().left : side == kRightSide ? shown.left : shown.right;
        for (const auto& object : objectsOn(*open.document()))
            edited.objects.push_back(drawObject(*object, shown, m_rooms->discarded));
    }
    const CSimpleLock guard(&m_textureLock);
    // If the page could not be opened, an empty one takes its place. The old page is now in
    // edited, which outlives the guard, so letGo must empty it here while the texture lock is
    // still held.
    std::swap(editPage(side), edited);
    letGo(edited);
    m_textureLock.Notify();
}

void CDataProvider::ClearEditPageData(EditSide side) {
    const CSimpleLock guard(&m_textureLock);
    letGo(editPage(side));
}

void CDataProvider::deleteEditTexture() {
    ClearEditPageData(kLeftSide);
    ClearEditPageData(kRightSide);
}

// Names are forgotten rather than discarded, because they mean nothing in a new context and could
// hit textures that belong to it. The pixels stay, and the next frame uploads them again.
void CDataProvider::ResetEditTexture() {
    const CSimpleLock guard(&m_textureLock);
    for (EditPage& page : m_rooms->sides)
        for (EditObject& object : page.objects) {
            for (std::optional<EditPart>* part :
                 {&object.dropShadow, &object.padding, &object.layer, &object.innerShadow})
                if (*part) {
                    (*part)->picture.forgetName();
                    (*part)->mask.forgetName();
                }
            object.whole.forgetName();
        }
}
