#pragma once

// What lies left and right where the book is open.
//
// An ordinary book opens at 0 (the front cover alone), at even numbers, and at its number of pages (the back cover
// alone). The insides of the covers stay white. With an odd number of pages there is one place too many at its end,
// which is white as well. A calendar or a card may have no cover: it opens at even numbers, too, but shows all of its
// pages, and ends with the last one. A lay-flat book opens at odd numbers; it has no covers.

#include <cstdint>

#include "jni/view/layout.h"

struct Book {
    int32_t pages = 0;
    bool butterfly = false;
    bool covered = true;

    bool hasCover() const { return covered && !butterfly; }
    // Also the insides.
    bool isCover(int32_t page) const { return hasCover() && (page < 2 || page >= pages - 2); }
    int32_t first() const { return butterfly ? 1 : 0; }
    int32_t last() const { return butterfly ? pages - 1 : covered ? pages : pages & ~1; }
    int32_t after(int32_t position) const;
    int32_t before(int32_t position) const;
    // Where a page shows. -1 is the end.
    int32_t positionOf(int32_t page) const;
    // What the application is told: both ends of a lay-flat book have the numbers that covers would have.
    int32_t reported(int32_t position) const;
};

struct Place {
    enum Kind { kNothing, kWhite, kPage, kCover } kind = kNothing;
    int32_t page = -1;
};

struct Spread {
    Place left, right;
};
Spread spreadAt(const Book& book, int32_t position);

// The provider's pictures, for those who draw.
struct IPageTextures {
    virtual GLuint of(int32_t page, GLuint missing) = 0;

protected:
    ~IPageTextures() = default;
};

struct Canvas {
    Painter& painter;
    const BookLayout& layout;
    const Book& book;
    IPageTextures& textures;

    GLuint textureOf(const Place& place) const {
        return place.kind == Place::kWhite ? painter.white() : textures.of(place.page, painter.white());
    }
};

enum HalfOfSpread { kLeftHalf = -1, kRightHalf = 1 };
void drawPlace(const Canvas& canvas, const Place& place, HalfOfSpread half);
void drawSpread(const Canvas& canvas, int32_t position);
void drawGutter(const Canvas& canvas, int32_t position);
