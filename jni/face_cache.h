#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/types.h"

// The faces of each photo that was searched. Any thread may ask.
class FaceCache {
public:
    using Faces = std::vector<__tag_rect>;

    // Nothing for a photo that was not searched.
    std::optional<Faces> find(std::u16string_view photo) const {
        const std::lock_guard guard(m_mutex);
        const auto known = m_photos.find(photo);
        if (known == m_photos.end()) return std::nullopt;
        return known->second;
    }

    // Faces that are known are not forgotten because another search found none.
    void add(std::u16string_view photo, Faces faces) {
        const std::lock_guard guard(m_mutex);
        Faces& known = m_photos.try_emplace(std::u16string(photo)).first->second;
        if (!faces.empty()) known = std::move(faces);
    }

    void clear() {
        const std::lock_guard guard(m_mutex);
        m_photos.clear();
    }

private:
    mutable std::mutex m_mutex;
    std::map<std::u16string, Faces, std::less<>> m_photos;
};
