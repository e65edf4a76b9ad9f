#pragma once

// A book and a provider for it, with a surface to upload to.

#include <chrono>
#include <functional>
#include <thread>

#include "jni/project_lock.h"
#include "jni/provider/provider.h"
#include "jni/test_surface.h"
#include "testing/book.h"

// What a texture holds: the context only reads what it can draw on.
inline Picture pictureOf(GLuint texture, int width, int height, int left = 0, int top = 0) {
    Picture pixels(width, height, 4), picture(width, height);
    GLuint target = 0;
    glGenFramebuffers(1, &target);
    glBindFramebuffer(GL_FRAMEBUFFER, target);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, texture, 0);
    EXPECT_EQ(glCheckFramebufferStatus(GL_FRAMEBUFFER), GLenum(GL_FRAMEBUFFER_COMPLETE));
    glReadPixels(left, top, width, height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.samples.data());
    glBindFramebuffer(GL_FRAMEBUFFER, 0);
    glDeleteFramebuffers(1, &target);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) std::copy_n(pixels.at(x, y), 3, picture.at(x, y));
    return picture;
}

inline Rgb pixelOf(GLuint texture, int x, int y) {
    const Picture pixel = pictureOf(texture, 1, 1, x, y);
    return {pixel.samples[0], pixel.samples[1], pixel.samples[2]};
}

class ProvidedBook : public BookShop {
public:
    static constexpr GLuint kMissing = 0;

    // With other photos, if they are exchanged before the book is made, and somebody who knows their faces.
    explicit ProvidedBook(BookSetup setup, const std::function<void(BookFiles&)>& exchangePhotos = nullptr,
                          FaceListenerPtr faces = nullptr)
        : BookShop(std::move(setup)), m_faces(std::move(faces)) {
        if (exchangePhotos) exchangePhotos(*this);
        provider->SetFaceDetectListener(m_faces);
        show(create());
    }
    ~ProvidedBook() {
        provider.reset();
        const ProjectGuard guard;
        framework.reset();
    }

    // As the album does it, for a display area of 1280 x 800.
    void show(IKv4BookPrj* book) {
        const ProjectGuard guard;
        provider->CloseBook();
        book->GetPePrj()->SetFaceDetector(m_faces.get());
        butterfly = book->IsButterflyBinding();
        __tag_size size{}, distance{};
        EXPECT_TRUE(framework->GetDisplaySize(1280, 800, &size, &distance, butterfly));
        width = size.cx / 2;
        height = size.cy;
        provider->SetButterflyFlag(butterfly);
        provider->SetCoverDist(distance.cx, distance.cy);
        provider->SetPageSize(width, height);
        provider->SetThumbnailSize(213, 266);
        provider->SetProject(book);
        provider->SetPageNum(butterfly ? 2 * book->GetKvPageCount() : book->GetKvPageCount() + 1);
    }

    // Frames, until it is so.
    bool eventually(const std::function<bool()>& isSo) {
        using namespace std::chrono_literals;
        // Pages come within a second, but not under the sanitizers on a busy machine.
        for (const auto end = std::chrono::steady_clock::now() + 120s; std::chrono::steady_clock::now() < end;) {
            provider->ProcessTextures(true);
            if (isSo()) return true;
            std::this_thread::sleep_for(2ms);
        }
        return false;
    }
    bool arrives(int32_t page) {
        return eventually([&] { return provider->GetTexture(page, kMissing) != kMissing; });
    }
    Picture pageAt(int32_t page) { return pictureOf(provider->GetTexture(page, kMissing), width, height); }

    Surface surface{1280, 800};
    std::unique_ptr<CDataProvider> provider = std::make_unique<CDataProvider>(&ProvidedBook::hear, nullptr);
    bool butterfly = false;
    int width = 0, height = 0;

private:
    static void hear(const ProviderReport&, void*) { EXPECT_FALSE(projectLock().isMine()); }

    FaceListenerPtr m_faces;
};
