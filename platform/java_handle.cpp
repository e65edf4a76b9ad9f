#include "platform/java_handle.h"

#include <mutex>
#include <unordered_map>

namespace {

constexpr bool kAddressFits = sizeof(void*) == sizeof(int32_t);

struct Table {
    std::mutex lock;
    std::unordered_map<int32_t, void*> objects;
    // Negative from the start, as many addresses are on phones: whoever asks for "above 0" learns it early. An old
    // number comes back only after all others.
    uint32_t next = 0x80000000;

    int32_t add(void* object) {
        const std::lock_guard guard(lock);
        while (next == 0 || !objects.try_emplace(static_cast<int32_t>(next), object).second) ++next;
        return static_cast<int32_t>(next++);
    }
    void* find(int32_t number, bool remove) {
        const std::lock_guard guard(lock);
        const auto found = objects.find(number);
        if (found == objects.end()) return nullptr;
        void* const object = found->second;
        if (remove) objects.erase(found);
        return object;
    }
};

// Java's threads may still call while the process ends, so it stays.
Table& table() {
    static Table& only = *new Table;
    return only;
}

void* lookUp(int32_t number, bool remove) {
    if constexpr (kAddressFits) return reinterpret_cast<void*>(static_cast<uintptr_t>(static_cast<uint32_t>(number)));
    return number ? table().find(number, remove) : nullptr;
}

}  // namespace

int32_t toJava(void* object) {
    if constexpr (kAddressFits) return static_cast<int32_t>(reinterpret_cast<uintptr_t>(object));
    return object ? table().add(object) : 0;
}

void* fromJava(int32_t number) { return lookUp(number, false); }

void* takeFromJava(int32_t number) { return lookUp(number, true); }
