#pragma once

// The pictures of all view pages, and their textures. Everything here is under the texture lock.

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include <GLES2/gl2.h>

#include "foundation/quv_string.h"
#include "imagelib/pixels/mbitmap.h"
#include "platform/files.h"

// R, G, B without gaps between the lines: OpenGL ES 2 knows no line length.
class PagePixels {
public:
    PagePixels() = default;
    // Of paper, white. Empty when there is no memory for it.
    PagePixels(int32_t width, int32_t height);

    explicit operator bool() const { return m_bytes != nullptr; }
    int32_t width() const { return m_width; }
    int32_t height() const { return m_height; }
    size_t pitch() const { return size_t{3} * m_width; }
    uint8_t* row(int32_t y) const { return m_bytes.get() + y * pitch(); }
    MBITMAP bitmap() const;

private:
    int32_t m_width = 0, m_height = 0;
    std::unique_ptr<uint8_t[]> m_bytes;
};

// Names that nobody needs any more. Any thread may add some; the next frame deletes them.
class DiscardedTextures {
public:
    // Enough for what a frame discards, which should not have to allocate.
    DiscardedTextures() { m_names.reserve(64); }
    void add(GLuint& name) {
        if (name != 0) m_names.push_back(name);
        name = 0;
    }
    void deleteAll();
    // Hands them to whoever has their context next.
    std::vector<GLuint> take() { return std::exchange(m_names, {}); }
    // The context that knew them is gone.
    void forget() { m_names.clear(); }

private:
    std::vector<GLuint> m_names;
};

// Into the texture of that name, which is made for 0. The lines have no gaps.
void uploadTexture(GLuint& name, GLenum format, int32_t width, int32_t height, const uint8_t* pixels,
                   GLint minifying = GL_LINEAR);

// A photo that nobody has written to for so long is whole.
inline constexpr uint32_t kSecondsUntilWhole = 30;

// As a drawing found it.
struct DrawnPhoto {
    CQuvStringW path;
    std::optional<FileStamp> stamp;  // none while it is away
    bool isLate = false;             // away, or perhaps not whole yet
    uint32_t seen = 0;               // when that was, in milliseconds

    // By our own clock, since a file's time may lie years ahead.
    bool hasRested(uint32_t now) const { return stamp && now - seen >= 1000 * kSecondsUntilWhole; }
};
using DrawnPhotos = std::vector<DrawnPhoto>;

struct PageTexture {
    PagePixels pixels;  // kept, so that a new context needs no drawing
    GLuint name = 0;    // shows the pixels, or older ones until the next frame
    bool uploaded = false;
    bool drawing = false;  // taken away from a drawing that will be out of date
    bool stale = false;    // the page has changed since
    bool failed = false;   // not tried again before something is asked for anew
    DrawnPhotos late;      // that it awaits

    bool isDue() const { return !drawing && !failed && (stale || !pixels); }
    bool isShown() const { return name != 0 && uploaded && !stale; }
    bool awaitsPhotos() const { return !stale && !late.empty(); }
};

class TextureStore {
public:
    explicit TextureStore(DiscardedTextures& discarded) : m_discarded(discarded) {}

    int32_t count() const { return static_cast<int32_t>(m_pages.size()); }
    // New pages come at the end.
    void setCount(int32_t count);
    // Null for a number that is none.
    PageTexture* find(int32_t page) {
        return page >= 0 && page < count() ? &m_pages[static_cast<size_t>(page)] : nullptr;
    }

    void invalidate(int32_t page);
    void invalidateAll();
    void retryFailed();
    bool awaitsPhotos() const { return std::ranges::any_of(m_pages, &PageTexture::awaitsPhotos); }
    // Adds those of each page. What is whole by now is named for the last time.
    void findLatePhotos(uint32_t now, std::map<int32_t, DrawnPhotos>& late);
    // 0 without a texture, and for a number that is no page.
    GLuint nameOf(int32_t page);

    // A drawing begins. Answers the photos that the picture until now awaits.
    DrawnPhotos begin(int32_t page);
    // It brings its result, which is empty when it failed, and the photos that it awaits. False when the picture was
    // out of date before it was done.
    bool put(int32_t page, PagePixels pixels, const DrawnPhotos& late = {});
    template <class IsKept>
    void keepOnly(IsKept isKept) {
        for (int32_t page = 0; page < count(); ++page)
            if (!isKept(page)) drop(m_pages[static_cast<size_t>(page)]);
    }

    // The book's pages have moved, and their textures move along.
    void insert(int32_t page, int32_t count);
    void remove(int32_t page, int32_t count);
    void move(int32_t from, int32_t to, int32_t count);

    // In a frame. With `all` off it stops after one upload.
    void upload(bool all);
    void forgetNames();

private:
    void drop(PageTexture& texture);

    DiscardedTextures& m_discarded;
    std::vector<PageTexture> m_pages;
};
