#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/files.h"
#include "platform/text.h"
#include "platform/types.h"

// The faces of each photo that was searched, until another picture takes its path. Any thread may ask.
class FaceCache {
public:
    using Faces = std::vector<__tag_rect>;

    // Nothing for a photo that was not searched.
    std::optional<Faces> find(std::u16string_view photo) const {
        const std::lock_guard guard(m_mutex);
        const auto known = m_photos.find(photo);
        if (known == m_photos.end() || known->second.file != stampOf(toUtf8(photo))) return std::nullopt;
        return known->second.faces;
    }

    // Faces that are known are not forgotten because another search found none.
    void add(std::u16string_view photo, Faces faces) {
        const std::lock_guard guard(m_mutex);
        Found& known = m_photos[std::u16string(photo)];
        const std::optional<FileStamp> file = stampOf(toUtf8(photo));
        if (!faces.empty() || known.file != file) known = {file, std::move(faces)};
    }

    void clear() {
        const std::lock_guard guard(m_mutex);
        m_photos.clear();
    }

private:
    struct Found {
        std::optional<FileStamp> file;
        Faces faces;
    };

    mutable std::mutex m_mutex;
    std::map<std::u16string, Found, std::less<>> m_photos;
};
