/*
 * Builds pages, containers, layers and masks for tests and draws them into plain pictures. Scene
 * owns what it makes: every object passes through keep, which notes how to destroy it, and the
 * destructor runs those notes before the context goes. Place gives a thing its position, size and
 * turn in a single matrix. To see a result, draw requests a region, steps the provider until it
 * stops answering kOk, and reads the pixels back; a failed request or read gives an empty Picture.
 */
#pragma once

#include <cmath>
#include <functional>
#include <numbers>
#include <string>
#include <vector>

#include "imagelib/pixels/color_id.h"
#include "render/render.h"
#include "testing/picture.h"

// Scenes for tests and measurements, built through the door as the document builds them: everything 1 x 1 but pages.

namespace DozezUveraEngine {

inline constexpr uint32_t kMaskColor = 0x64001000;

// A size, turned clockwise around its centre.
struct Place {
    double x, y, width, height, degrees = 0;

    // Maps the unit square around the origin onto the place. With 200 x 100 at (50, 60) turned by
    // 90 degrees, the middle of the right edge, (0.5, 0), goes to (50, 160): straight below the
    // centre, since y grows downwards.
    _tagMATRIX matrix() const {
        const double angle = degrees * std::numbers::pi / 180, c = std::cos(angle), s = std::sin(angle);
        return {c * width, -s * height, x, s * width, c * height, y};
    }
};

// Divides by 2.0 so that an odd side keeps its half: from 0 to 5 the centre is 2.5.
inline Place over(const __tag_rect& r) {
    return {(r.left + r.right) / 2.0, (r.top + r.bottom) / 2.0, double(r.right - r.left), double(r.bottom - r.top)};
}

// The bitmap only points into the picture's samples, so the picture must outlive it and keep its
// size.
inline MBITMAP viewOf(Picture& picture) {
    const uint32_t colorId = picture.channels == 1 ? kMaskColor : picture.channels == 3 ? kColorRgb24 : kColorRgba32;
    return {colorId, picture.width, picture.height, {int32_t(picture.pitch())}, {picture.samples.data()}};
}

// Returns the first answer other than kOk, be it the end or a failure.
inline Result stepToEnd(IDataProvider* provider) {
    Result result;
    while ((result = provider->PrepareDoStep()) == kOk) continue;
    return result;
}

// What the provider hands out over grey; nothing when it fails.
inline Picture read(IDataProvider* provider, const __tag_rect& region, int channels = 3, DataQuality quality = DQ_HIGH,
                    uint8_t grey = 0) {
    Picture picture(region.right - region.left, region.bottom - region.top, channels);
    // With four channels the grey fills alpha as well, so 0 starts out fully transparent.
    std::fill(picture.samples.begin(), picture.samples.end(), grey);
    MBITMAP bitmap = viewOf(picture);
    return provider->Get(&region, &bitmap, quality) == kOk ? picture : Picture();
}

inline Picture draw(IDataProvider* provider, const __tag_rect& region, int channels = 3, uint8_t grey = 0) {
    // Without pixels, it serves only to request the same colour format that read will ask for.
    Picture kind(0, 0, channels);
    if (provider->Request(&region, DRM_HQ_ONLY, viewOf(kind).colorId) != kOk) return {};
    stepToEnd(provider);
    return read(provider, region, channels, DQ_HIGH, grey);
}

// A context and an album, which own all that is made here.
class Scene {
public:
    // The context comes first because make hands it to each create function.
    Scene() {
        PA_ContextCreate(nullptr, &context);
        album = make(PA_DodivCreate, PA_DodivDestroy);
        album->PrepareForDoStep();
    }
    ~Scene() {
        // Objects go in the order they were made, so the album is destroyed while its pages still
        // exist.
        for (const auto& destroy : m_destroyers) destroy();
        PA_ContextDestroy(context);
    }
    Scene(const Scene&) = delete;
    Scene& operator=(const Scene&) = delete;

    template <class Interface>
    Interface* make(Result (*create)(IPAContext*, Interface**), Result (*destroy)(Interface*)) {
        Interface* object = nullptr;
        create(context, &object);
        return keep(object, destroy);
    }
    // Takes over an object made elsewhere too. Keep it once only, or it is destroyed twice.
    template <class Interface>
    Interface* keep(Interface* object, Result (*destroy)(Interface*)) {
        m_destroyers.push_back([=] { destroy(object); });
        return object;
    }

    // In the album, with its corner at (0, 0).
    IPage* page(int width, int height, uint32_t padding = 0xFFFFFF) {
        // Scale 1, unlike for layers and masks: the size of a page comes from SetSize. The centre
        // lies at half the size, which puts the corner at (0, 0).
        IPage* const page = placed(make(PA_PageCreate, PA_PageDestroy), {width / 2.0, height / 2.0, 1, 1});
        page->SetSize(width, height);
        page->SetPadding(true, padding);
        album->AddPage(page);
        return page;
    }

    // The places of its layer and mask count in the context's pixels, as long as nobody moves what is above them.
    template <class Parent>
    IContainer* frame(Parent* parent, ILayer* layer = nullptr, IMask* mask = nullptr) {
        IContainer* const container = make(PA_ContainerCreate, PA_ContainerDestroy);
        _tagMATRIX back;
        // Undoes all that lies above the container: if the parent shifts by (100, 50), the
        // container shifts by (-100, -50). The inverse is taken once, at this moment, so the
        // parent must already hang where it will stay; page and frame attach what they make before
        // returning it.
        parent->GetMatrixToContext(&back);
        CMatrix::Inverse(&back);
        container->SetMatrix(&back);
        container->SetLayer(layer);
        container->SetMask(mask);
        parent->AddContainer(container);
        return container;
    }

    IFileLayer* photo(const std::string& path, const Place& place) {
        IFileLayer* const layer = placed(make(PA_FileLayerCreate, PA_FileLayerDestroy), place);
        layer->SetFilePath(path.c_str());
        return layer;
    }
    ITextLayer* text(const char* text, const Place& place) {
        ITextLayer* const layer = placed(make(PA_TextLayerCreate, PA_TextLayerDestroy), place);
        layer->SetText(text);
        return layer;
    }
    ITileImageLayer* tiles(const std::string& path, const Place& place, __tag_size frame) {
        return tiled(placed(make(PA_TileImageLayerCreate, PA_TileImageLayerDestroy), place), path, frame);
    }
    ITileImageMask* tiledMask(const std::string& path, const Place& place, __tag_size frame) {
        return tiled(placed(make(PA_TileImageMaskCreate, PA_TileImageMaskDestroy), place), path, frame);
    }
    IRectangleMask* rectangle(const Place& place) {
        return placed(make(PA_RectangleMaskCreate, PA_RectangleMaskDestroy), place);
    }
    IOvalMask* oval(const Place& place) { return placed(make(PA_OvalMaskCreate, PA_OvalMaskDestroy), place); }
    IFileMask* fileMask(const std::string& path, const Place& place) {
        IFileMask* const mask = placed(make(PA_FileMaskCreate, PA_FileMaskDestroy), place);
        mask->SetFilePath(path.c_str());
        return mask;
    }

    template <class Object>
    static Object* placed(Object* object, const Place& place) {
        const _tagMATRIX matrix = place.matrix();
        object->SetMatrix(&matrix);
        return object;
    }
    static void castShadow(IContainer* container, ShadowType type, const _tagSHADOW_PARAM& shadow) {
        container->SetShadowParam(type, &shadow);
        container->EnableShadow(type, true);
    }

    IPAContext* context = nullptr;
    IDozezUvera* album = nullptr;

private:
    template <class Object>
    static Object* tiled(Object* object, const std::string& path, __tag_size frame) {
        object->SetFilePath(path.c_str());
        object->SetFrameSize(frame.cx, frame.cy);
        return object;
    }

    std::vector<std::function<void()>> m_destroyers;
};

}  // namespace DozezUveraEngine
