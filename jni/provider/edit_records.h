#pragma once

// The objects of an edited page, so that one of them can follow a finger while the rest stays.
//
// Each object keeps its parts as pixels and, from their first frame on, as textures. The pixels come from the document,
// under the project lock; the records change hands under the texture lock. Objects of pages inside the page stand in
// one list, back to front.

#include <algorithm>
#include <memory>
#include <optional>
#include <vector>

#include <GLES2/gl2.h>

#include "document/document.h"
#include "imagelib/pixels/mbitmap.h"
#include "jni/provider/texture_store.h"
#include "platform/types.h"

// Pixels and their texture. Like all of a record it ends under the texture lock, once it has a texture.
class EditTexture {
public:
    EditTexture() = default;
    // Four bytes each, or one for a mask. Empty without memory, and for no pixels.
    EditTexture(DiscardedTextures& discarded, uint32_t colorId, int32_t width, int32_t height);
    ~EditTexture() {
        if (m_discarded) m_discarded->add(m_name);
    }
    EditTexture(EditTexture&& other) noexcept { swap(other); }
    EditTexture& operator=(EditTexture&& other) noexcept {
        swap(other);
        return *this;
    }

    explicit operator bool() const { return m_pixels != nullptr; }
    MBITMAP bitmap() const;
    // In a frame.
    GLuint name();
    // The context that knew it is gone.
    void forgetName() { m_name = 0; }

private:
    void swap(EditTexture& other) noexcept;
    size_t pixelSize() const;

    DiscardedTextures* m_discarded = nullptr;
    uint32_t m_colorId = 0;
    int32_t m_width = 0, m_height = 0;
    std::unique_ptr<uint8_t[]> m_pixels;
    GLuint m_name = 0;
};

// In display pixels of the document page, like all places here.
struct EditPart {
    __tag_rect rect{};
    EditTexture picture, mask;  // the mask may be missing, and has the picture's place
    float opacity = 1;
};

// Where a photo lies on its page.
struct PhotoPlace {
    double x = 0, y = 0;  // of its middle
    double width = 0, height = 0, degrees = 0;
    bool mirrored = false;

    // The photo reaches from 0, 0 to 1, 1.
    ProjectEngine::tagDPOINT toPhoto(ProjectEngine::tagDPOINT onPage) const;
    ProjectEngine::tagDPOINT toPage(ProjectEngine::tagDPOINT onPhoto) const;
    friend bool operator==(const PhotoPlace&, const PhotoPlace&) = default;
};

// What is drawn of an object.
struct EditParts {
    __tag_rect bounds{};
    __tag_rect content{};  // of the whole layer, also outside its frame
    float opacity = 1;
    // Back to front. A part that could not be drawn is missing.
    std::optional<EditPart> dropShadow, padding, layer, innerShadow;
    PhotoPlace place;  // of the photo in the layer
};

struct EditObject : EditParts {
    CKVAutoPtr<ProjectEngine::IObject> object;
    ProjectEngine::IObject* get() const { return object; }

    // Of a photo that fingers may move. What takes its file is drawn on the provider's thread (edit_photos.cpp).
    DrawnPhoto file;                 // as it was before any of this was read
    std::optional<PhotoPlace> held;  // where fingers have it, until its parts are drawn there
    bool isLetGo = false;            // so they are due
    EditTexture whole;               // all of the photo, small. It stays from touch to touch
    bool lacksWhole = false;         // so it is due
};

struct EditPage {
    int32_t page = -1;  // of the view; the left one of a lay-flat spread
    std::vector<EditObject> objects;
    __tag_rect shown{};  // what the view shows of the page
    int32_t spine = 0;   // where the book's fold is, from left to right
    bool isCover = false;

    bool awaitsPhotos() const {
        return std::ranges::any_of(objects, [](const EditObject& object) { return object.file.isLate; });
    }
};

// For whoever is about to read it. It is late, unless it is away: then its page awaits it.
DrawnPhoto findPhoto(const CQuvStringW& path);

// These are for whoever holds the project lock.
__tag_rect contentOf(ProjectEngine::IObject& object);
EditParts drawParts(ProjectEngine::IObject& object, const __tag_rect& shown, DiscardedTextures& discarded);
EditObject drawObject(ProjectEngine::IObject& object, const __tag_rect& shown, DiscardedTextures& discarded);
std::optional<PhotoPlace> placeOf(ProjectEngine::ILayer& photo);
// Empty when the photo has no pixels.
EditTexture drawWhole(ProjectEngine::ILayer& photo, DiscardedTextures& discarded);
// Those that are seen, back to front.
std::vector<CKVAutoPtr<ProjectEngine::IObject>> objectsOn(ProjectEngine::IPage& page);
