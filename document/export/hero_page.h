#pragma once

#include "document/matrix.h"
#include "document/node/twin.h"

namespace ProjectEngine {

// One picture of a photo: its size, and where the photo lies, counted from its centre.
struct HeroView {
    __tag_size size{};
    Matrix photo;
};

// A page of the renderer that holds one photo and belongs to no document. It serves any number of views.
class HeroPage {
public:
    // The path is in UTF-8.
    explicit HeroPage(const char* path);

    // A bitmap as the target becomes the caller's.
    Result save(const HeroView& view, const ImageOutput& output);

private:
    Result render(const HeroView& view, MBITMAP& pixels);

    Twin<PAE::IPAContext> m_context;
    Twin<PAE::IDozezUvera> m_album;
    Twin<PAE::IPage> m_page;
    Twin<PAE::IContainer> m_container;
    Twin<PAE::IRectangleMask> m_mask;
    Twin<PAE::IFileLayer> m_layer;
    bool m_whole = false;
};

}  // namespace ProjectEngine
