#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

namespace DozezUveraEngine {

// Objects in an order, which it does not own. Places outside the list hold null.
template <class Object>
class CObjList {
public:
    int32_t Count() const { return static_cast<int32_t>(m_objects.size()); }
    Object* GetAt(int32_t index) const { return index >= 0 && index < Count() ? m_objects[index] : nullptr; }
    Object* Head() const { return GetAt(0); }
    Object* Tail() const { return GetAt(Count() - 1); }
    // -1 for a stranger.
    int32_t Index(const Object* object) const {
        const auto found = std::find(begin(), end(), object);
        return found == end() ? -1 : static_cast<int32_t>(found - begin());
    }
    Object* Beside(const Object* object, int32_t distance) const {
        const int32_t index = Index(object);
        return index < 0 ? nullptr : GetAt(index + distance);
    }

    void Add(Object* object) { m_objects.push_back(object); }
    // A place outside the list is its nearer end.
    void Insert(int32_t index, Object* object) { m_objects.insert(begin() + std::clamp(index, 0, Count()), object); }
    void Remove(const Object* object) { std::erase(m_objects, object); }
    // A move out of the list changes nothing.
    void ChangeIndex(int32_t index, int32_t delta) {
        Object* const object = GetAt(index);
        const int64_t target = int64_t{index} + delta;
        if (!object || target < 0 || target >= Count()) return;
        Remove(object);
        Insert(static_cast<int32_t>(target), object);
    }

    auto begin() const { return m_objects.begin(); }
    auto end() const { return m_objects.end(); }

private:
    std::vector<Object*> m_objects;
};

// Tells each of the listed who is still there when its turn comes: those who are told may leave, or send others away.
template <class Listener, class Tell>
void tellAll(const std::vector<Listener*>& listeners, Tell tell) {
    for (Listener* listener : std::vector(listeners))
        if (std::find(listeners.begin(), listeners.end(), listener) != listeners.end()) tell(*listener);
}

}  // namespace DozezUveraEngine
