#pragma once

#include <memory>

namespace TextEngine {

template <auto destroy>
struct DestroyWith {
    void operator()(auto* object) const { destroy(object); }
};

// An object of a C library, with the function that ends it.
template <class Object, auto destroy>
using Owned = std::unique_ptr<Object, DestroyWith<destroy>>;

}  // namespace TextEngine
