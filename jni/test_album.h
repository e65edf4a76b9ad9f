#pragma once

// An album for tests, on a folder with templates and photos.

#include <condition_variable>
#include <mutex>
#include <sstream>
#include <string>
#include <vector>

#include "jni/album.h"
#include "jni/worker.h"
#include "testing/book.h"

// Keeps what it hears, but for the plain wishes to redraw.
class HeardEvents : public IAlbumListener {
public:
    void notify(DodivEventCode code, int32_t first, int32_t second, const char16_t* text) override {
        if (code == kEventRedraw) return;
        std::ostringstream line;
        line << std::hex << code << std::dec << " (" << first << ", " << second << ")";
        if (text) line << " " << toUtf8(text);
        const std::lock_guard guard(m_mutex);
        m_lines.push_back(line.str());
        m_changed.notify_all();
    }

    // All since the last question.
    std::vector<std::string> take() {
        const std::lock_guard guard(m_mutex);
        return std::exchange(m_lines, {});
    }

private:
    std::mutex m_mutex;
    std::condition_variable m_changed;
    std::vector<std::string> m_lines;
};

// One photo on each page and on the front cover; each fills its page, has a colour of its own, and shows by a white
// mark when it is mirrored.
inline BookSetup plainAlbum(BookKind kind = BookKind::Printed, int photos = 21) {
    return {.kind = kind, .photos = photos, .cellsFillPage = true, .markedPhotos = true};
}

class TestAlbum : public BookFiles {
public:
    explicit TestAlbum(BookSetup wanted = plainAlbum()) : BookFiles(std::move(wanted)) { start(); }

    // As Java sets an album up. An earlier one ends first.
    void start() {
        album.reset();
        album = makeShared<CDodiv>(wide(catalogFile()), wide(moduleFile()), wide(materialFile()), u"");
        album->SetListener(events);
        album->LoadThemes(wide(productsFile()));
        album->SetFiles(photos);
    }
    int32_t create(const std::string& cover = "") { return album->CreateBook(wide(templateFile()), cover.c_str()); }
    int32_t reload(const std::string& file) { return album->ReloadBook(wide(templateFile()), wide(file), ""); }

    const std::shared_ptr<HeardEvents> events = std::make_shared<HeardEvents>();
    std::shared_ptr<CDodiv> album;
};
