#pragma once

// Real titles, and how both the text engine and its oracle are asked to draw them.

#include <cmath>
#include <numbers>

struct Title {
    const char* shows;
    const char* text;
    int boxWidth;  // 0: no box
    bool bold = false;
};

inline constexpr Title kTitles[] = {
    {"kerning, ligatures", "Our Wedding, AVATAR office 2026", 0},
    {"three alphabets", "Grüße aus Köln – Ελλάδα, Москва", 0},
    {"joining, digits in right-to-left text", "رحلتنا إلى مصر 2026", 0},
    {"both directions, mirrored brackets", "החתונה שלנו (Tel Aviv) 2026", 0},
    {"fallback", "我们的婚礼", 0},
    {"two fonts on one baseline", "Tokyo 東京の思い出", 0},
    {"wrapping", "The summer when we drove along the coast and found the well-hidden bay", 330},
    {"no line starts with a closing mark", "私たちの結婚式、そして「新しい旅」の始まり。ありがとう。", 200},
    {"wrapping before reordering", "رحلتنا الجميلة إلى مصر في صيف هذا العام مع العائلة", 300},
    {"the family's own bold", "Our Wedding, AVATAR office 2026", 0, true},
};

inline constexpr const char* kTitleFace = "DejaVu Sans";
inline constexpr int kTitleSize = 36;
inline constexpr int kTitleCanvasWidth = 2100, kTitleCanvasHeight = 1000;

// Three times as large, turned by 7 degrees; as {a, b, c, d, tx, ty}.
template <class Matrix>
Matrix titleTransform() {
    const double angle = 7 * std::numbers::pi / 180, cosine = 3 * std::cos(angle), sine = 3 * std::sin(angle);
    return {cosine, sine, -sine, cosine, 120.3, 10.6};
}
