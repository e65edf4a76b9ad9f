/*
 * Collects windows without faces that a cascade still takes for faces, as examples for its next
 * stage. The search for sparse features draws on altered faces, then scans random squares of the
 * pictures and remembers where its hits lay, and last tries small variations of those places. The
 * search for full features starts from the remembered places and fills up with random ones, so it
 * profits from a sparse search having run before. Each window is kept only if it passes the whole
 * cascade on its own, and limits on the tries mean that fewer than wanted may come back.
 */
#include "tools/faces/mining.h"

#include <algorithm>
#include <cmath>

#include "tools/faces/field.h"

namespace training {

namespace {

constexpr size_t kRemembered = 40000;
// With 96 * 96 = 9216 windows in a square, this is reached after about 108500 squares.
constexpr double kFreshWindows = 1e9;
constexpr int kFromOneSquare = 3, kFromOnePlace = 4;
constexpr int kSmallestPicture = 100;
constexpr float kDegree = 3.14159265f / 180;

}  // namespace

Mining::Mining(const std::vector<Grey>& pictures, const Faces& faces, Random& random)
    : m_faces(faces), m_random(random) {
    for (const Grey& picture : pictures) {
        std::vector<Grey> sizes = {picture};
        // The shorter side must be at least 200 to be halved, so a side of 900 is kept at about
        // 900, 450, 225 and 112. Entry 0 is the full picture.
        while (std::min(sizes.back().width, sizes.back().height) >= 2 * kSmallestPicture)
            sizes.push_back(halved(sizes.back()));
        m_pictures.push_back(std::move(sizes));
    }
}

// The search reaches its levels with one bilinear step, so some grain of the larger picture has to stay.
const Grey& Mining::reduced(const Place& place, Pose& pose) {
    const auto& sizes = m_pictures[place.picture];
    // Each level halves the picture, so the logarithm of the step tells how many halvings fit. A
    // step of 5 gives level 2, which leaves a step of 1.25, or half the time level 1, which leaves
    // 2.5.
    int level = static_cast<int>(std::log2(std::max(pose.step, 1.f)));
    if (m_random.oneIn(2)) --level;
    level = std::clamp(level, 0, static_cast<int>(sizes.size()) - 1);
    const float factor = 1 / static_cast<float>(1 << level);
    // The caller's pose is rewritten to the units of the picture returned. It only fits that
    // picture, so callers hand over a copy.
    pose.x *= factor;
    pose.y *= factor;
    pose.step *= factor;
    return sizes[level];
}

Place Mining::randomPlace(double largestSide) {
    Place place = {};
    place.picture = m_random.below(static_cast<int>(m_pictures.size()));
    const Grey& picture = m_pictures[place.picture][0];
    place.inverted = m_random.oneIn(4);
    place.pose.x = static_cast<float>(m_random.between(0, picture.width));
    place.pose.y = static_cast<float>(m_random.between(0, picture.height));
    // At this step a patch of largestSide pixels spans the shorter side: 10 for a side of 1150 and
    // a patch of 115. In small pictures it falls below 0.9, and the minimum keeps the lower bound
    // from exceeding the upper.
    const double largest = std::min(picture.width, picture.height) / largestSide;
    place.pose.step = static_cast<float>(m_random.factor(std::min(0.9, largest), largest));
    place.pose.angle = static_cast<float>(m_random.between(0, 360)) * kDegree;
    place.pose.mirrored = m_random.oneIn(2);
    return place;
}

Place Mining::near(const Place& place, double size, double shift) {
    Place other = place;
    other.pose.step *= static_cast<float>(m_random.factor(1 / size, size));
    other.pose.angle += static_cast<float>(m_random.between(-11, 11)) * kDegree;
    // The shift counts in pixels of the original place, before its step was varied: at step 2, a
    // shift of 0.5 moves by at most one picture pixel.
    other.pose.x += static_cast<float>(m_random.between(-shift, shift)) * place.pose.step;
    other.pose.y += static_cast<float>(m_random.between(-shift, shift)) * place.pose.step;
    return other;
}

Window Mining::windowAt(const Place& place, int side) {
    Pose pose = place.pose;
    // The step of a place is meant for a window kWindow wide. A window of twice that side gets
    // half the step and so covers the same area in more detail.
    pose.step *= static_cast<float>(facedetect::kWindow) / static_cast<float>(side);
    const Grey& picture = reduced(place, pose);
    Window window = {side, {}};
    cut(picture, pose, side, window.pixels.data(), side);
    if (place.inverted)
        for (uint8_t& pixel : window.pixels) pixel = static_cast<uint8_t>(255 - pixel);
    return window;
}

std::vector<Mining::Find> Mining::find(const Cascade<SparseFeature>& cascade, int wanted) {
    constexpr facedetect::WindowScale kScale = facedetect::windowScale(1);
    std::vector<Find> finds;
    const auto keepIfPassing = [&](const Window& window) {
        const int32_t inverse = inverseDeviationOf(window, kScale);
        if (passedStages(cascade, granulesOf(window), inverse) < static_cast<int>(cascade.size())) return false;
        finds.push_back({window, inverse});
        return true;
    };
    // At most an eighth of the wanted finds comes from altered faces.
    for (int tries = 0; tries < 1000000 && static_cast<int>(finds.size()) < wanted / 8; ++tries)
        keepIfPassing(drawWrongFace(m_faces, facedetect::kWindow, m_random));

    const Scan scan(cascade);
    Field field;
    double tried = 0, passed = 0;
    std::vector<std::pair<int, int>> hits;
    while (tried < kFreshWindows && static_cast<int>(finds.size()) < wanted) {
        const Place square = randomPlace(Field::kSide);
        // The copy takes the change of units; square stays in units of the full picture, which the
        // remembered places below rely on.
        Pose pose = square.pose;
        cut(reduced(square, pose), pose, Field::kSide, field.pixels(), Field::kPitch);
        if (square.inverted)
            for (int i = 0; i < Field::kSide * Field::kPitch; ++i)
                field.pixels()[i] = static_cast<uint8_t>(255 - field.pixels()[i]);
        hits.clear();
        field.search(scan, [&](int x, int y) { hits.emplace_back(x, y); });
        tried += Field::kWindows * Field::kWindows;
        passed += static_cast<double>(hits.size());
        for (int i = 0; i < kFromOneSquare && !hits.empty(); ++i) {
            const int chosen = m_random.below(static_cast<int>(hits.size()));
            const auto [x, y] = hits[chosen];
            // Filling the gap with the last hit draws without repeats and without moving the rest.
            // The coordinates were copied before.
            hits[chosen] = hits.back();
            hits.pop_back();
            Window window = {facedetect::kWindow, {}};
            for (int row = 0; row < window.side; ++row)
                std::copy_n(field.pixels() + (y + row) * Field::kPitch + x, window.side,
                            &window.pixels[row * window.side]);
            // A hit has to pass again as a single window, which also yields the inverse deviation
            // stored with it. One that fails still uses up one of the square's three draws.
            if (!keepIfPassing(window)) continue;
            Place place = square;
            // The distance between the centres of window and square: x + 9.5 - 57 is the same as x
            // - 47.5. It is then turned, mirrored and scaled like the square to give the window's
            // place in the picture.
            const float right = static_cast<float>(x) - (Field::kWindows - 1) / 2.f;
            const float down = static_cast<float>(y) - (Field::kWindows - 1) / 2.f;
            const float cosine = std::cos(place.pose.angle), sine = std::sin(place.pose.angle);
            const float across = right * cosine - down * sine;
            place.pose.x += (place.pose.mirrored ? -across : across) * place.pose.step;
            place.pose.y += (right * sine + down * cosine) * place.pose.step;
            m_places.push_back(place);
            // The oldest place goes first, so the memory follows the more recent cascades.
            if (m_places.size() > kRemembered) m_places.pop_front();
        }
    }
    m_passedShare = passed / std::max(tried, 1.0);

    const int tries = 80 * static_cast<int>(m_places.size());
    // The callback appends to the same finds that revisit watches through its reference; that is
    // how the loop notices when enough are there.
    revisit({tries, 1.18, 0.5}, finds, wanted,
            [&](const Place& place) { return keepIfPassing(windowAt(place, facedetect::kWindow)); });
    return finds;
}

// No place is taken more than a few times, or the hardest few would be all that a stage learns from.
template <class Keep>
void Mining::revisit(Search search, const std::vector<Find>& finds, int wanted, const Keep& keepIfPassing) {
    const int places = static_cast<int>(m_places.size());
    std::vector<int> taken(places);
    for (int tries = 0; places && tries < search.tries && static_cast<int>(finds.size()) < wanted; ++tries) {
        const int chosen = m_random.below(places);
        // Only a kept window counts against its place. A place already used up still costs a try,
        // so the loop ends even when all are exhausted.
        if (taken[chosen] < kFromOnePlace && keepIfPassing(near(m_places[chosen], search.size, search.shift)))
            ++taken[chosen];
    }
}

std::vector<Mining::Find> Mining::find(const Cascade<FullFeature>& cascade, int scaleIndex, int wanted) {
    const facedetect::WindowScale scale = facedetect::windowScaleAt(scaleIndex);
    std::vector<Find> finds;
    const auto keepIfPassing = [&](const Window& window) {
        const int32_t inverse = inverseDeviationOf(window, scale);
        if (!inverse || passedStages(cascade, window, scaleIndex, inverse) < static_cast<int>(cascade.size()))
            return false;
        finds.push_back({window, inverse});
        return true;
    };
    // Stops at two thirds of the wanted number, 200 of 300, to leave room for fresh places. With
    // no places remembered it adds nothing, and the random ones below have to supply everything.
    revisit({1000000, 1.3, 3}, finds, wanted * 2 / 3,
            [&](const Place& place) { return keepIfPassing(windowAt(place, scale.window)); });
    for (int tries = 0; tries < 300000 && static_cast<int>(finds.size()) < wanted; ++tries)
        keepIfPassing(windowAt(randomPlace(facedetect::kWindow), scale.window));
    return finds;
}

}  // namespace training
