/*
 * Keeps one entry for each view page, with its bitmap, its texture name and the state of its
 * drawing. A drawing starts with begin() and ends with put(), and upload() later turns the bitmap
 * into a texture within a frame. An invalidation in between makes put() refuse the result. Names
 * are not deleted here but handed to the discarded ones, which go in deleteAll(), so pages can be
 * dropped without a GL context.
 */
#include "jni/provider/texture_store.h"

#include <algorithm>
#include <new>
#include <utility>

#include "imagelib/pixels/color_id.h"

// --- Pixels

PagePixels::PagePixels(int32_t width, int32_t height) {
    if (width < 1 || height < 1) return;
    // The size_t comes first, so the whole product is worked out in that type and not in int32_t.
    const size_t size = size_t{3} * width * height;
    m_bytes.reset(new (std::nothrow) uint8_t[size]);
    if (!m_bytes) return;
    m_width = width;
    m_height = height;
    // All bytes at 255 make the page white before anything is drawn on it.
    std::fill_n(m_bytes.get(), size, uint8_t{255});
}

MBITMAP PagePixels::bitmap() const {
    return {kColorRgb24, m_width, m_height, {static_cast<int32_t>(pitch())}, {m_bytes.get()}};
}

// --- Textures

void DiscardedTextures::deleteAll() {
    if (!m_names.empty()) glDeleteTextures(static_cast<GLsizei>(m_names.size()), m_names.data());
    m_names.clear();
}

void uploadTexture(GLuint& name, GLenum format, int32_t width, int32_t height, const uint8_t* pixels, GLint minifying) {
    if (name == 0) glGenTextures(1, &name);
    glBindTexture(GL_TEXTURE_2D, name);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, minifying);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    // Rows of three bytes a pixel follow each other without a gap. At a width of 213 a row has 639
    // bytes, and with GL's default alignment of 4 it would be read as 640, which shifts each
    // following row.
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glTexImage2D(GL_TEXTURE_2D, 0, static_cast<GLint>(format), width, height, 0, format, GL_UNSIGNED_BYTE, pixels);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 4);
}

// --- Pages

void TextureStore::setCount(int32_t count) {
    const size_t wanted = static_cast<size_t>(std::max(count, 0));
    // Dropped one by one, since resize() alone would lose their texture names without deleting
    // them.
    while (m_pages.size() > wanted) {
        drop(m_pages.back());
        m_pages.pop_back();
    }
    m_pages.resize(wanted);
}

void TextureStore::drop(PageTexture& texture) {
    m_discarded.add(texture.name);
    texture = {};
}

void TextureStore::invalidate(int32_t page) {
    PageTexture* texture = find(page);
    if (!texture) return;
    // Only a page that has a picture can be stale. The picture and its name stay, so the old page
    // is shown until put() brings the new one.
    if (texture->pixels) texture->stale = true;
    texture->drawing = texture->failed = false;
}

void TextureStore::invalidateAll() {
    for (int32_t page = 0; page < count(); ++page) invalidate(page);
}

void TextureStore::retryFailed() {
    for (PageTexture& texture : m_pages) texture.failed = false;
}

GLuint TextureStore::nameOf(int32_t page) {
    const PageTexture* texture = find(page);
    return texture ? texture->name : 0;
}

void TextureStore::findLatePhotos(uint32_t now, std::map<int32_t, DrawnPhotos>& late) {
    for (int32_t page = 0; page < count(); ++page) {
        PageTexture& texture = *find(page);
        if (!texture.awaitsPhotos()) continue;
        DrawnPhotos& found = late[page];
        // Copied before the erasure, so a photo that has rested is still handed out this one last
        // time.
        found.insert(found.end(), texture.late.begin(), texture.late.end());
        std::erase_if(texture.late, [&](const DrawnPhoto& photo) { return photo.hasRested(now); });
    }
}

DrawnPhotos TextureStore::begin(int32_t page) {
    PageTexture* texture = find(page);
    if (!texture) return {};
    texture->drawing = true;
    return texture->late;
}

bool TextureStore::put(int32_t page, PagePixels pixels, const DrawnPhotos& late) {
    PageTexture* texture = find(page);
    // False when the page is gone or was invalidated since begin(): the picture shows an old state
    // and is thrown away.
    if (!texture || !std::exchange(texture->drawing, false)) return false;
    // Empty pixels count as a failure. An older picture stays then, and the mark lasts until
    // retryFailed() or an invalidation.
    texture->failed = !pixels;
    if (!pixels) return true;
    texture->pixels = std::move(pixels);
    texture->late = late;
    texture->uploaded = texture->stale = false;
    return true;
}

void TextureStore::insert(int32_t page, int32_t count) {
    // Textures can't be copied, which an insertion of equal ones would ask for.
    m_pages.resize(m_pages.size() + static_cast<size_t>(count));
    // The new entries are made at the end and rotated into place. With 5 pages, 2 more at page 1
    // give 7: the empty ones become 1 and 2, and the old 1 to 4 become 3 to 6.
    std::rotate(m_pages.begin() + page, m_pages.end() - count, m_pages.end());
}

void TextureStore::remove(int32_t page, int32_t count) {
    const auto first = m_pages.begin() + page;
    std::for_each(first, first + count, [this](PageTexture& texture) { drop(texture); });
    m_pages.erase(first, first + count);
}

// `to` is where the block begins afterwards, so `to + count` must not exceed the number of pages.
// Of 0 1 2 3 4 5, moving 2 pages from 1 to 3 gives 0 3 4 1 2 5, and so does moving 2 from 3 to 1.
void TextureStore::move(int32_t from, int32_t to, int32_t count) {
    const auto pages = m_pages.begin();
    if (from < to)
        std::rotate(pages + from, pages + from + count, pages + to + count);
    else
        std::rotate(pages + to, pages + from, pages + from + count);
}

void TextureStore::upload(bool all) {
    for (PageTexture& texture : m_pages) {
        if (!texture.pixels || texture.uploaded) continue;
        const PagePixels& pixels = texture.pixels;
        uploadTexture(texture.name, GL_RGB, pixels.width(), pixels.height(), pixels.row(0));
        texture.uploaded = true;
        if (!all) return;
    }
}

void TextureStore::forgetNames() {
    for (PageTexture& texture : m_pages) {
        // The bitmaps stay. A name of 0 makes uploadTexture() generate a new one.
        texture.name = 0;
        texture.uploaded = false;
    }
}
