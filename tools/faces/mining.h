#pragma once

// Windows that are no faces, and that a cascade takes for one.

#include <deque>

#include "tools/faces/features.h"

namespace training {

// A window in one of the pictures.
struct Place {
    int picture;
    bool inverted;
    Pose pose;  // of a 20-pixel window
};

class Mining {
public:
    Mining(const std::vector<Grey>& pictures, const Faces& faces, Random& random);

    struct Find {
        Window window;
        int32_t inverseDeviation;
    };
    // What passes all stages, from three sources; fewer when they run dry.
    std::vector<Find> find(const Cascade<SparseFeature>& cascade, int wanted);
    // The same for windows of one size and the full cascade, mostly from where the sparse cascade was wrong.
    std::vector<Find> find(const Cascade<FullFeature>& cascade, int scaleIndex, int wanted);

    double passedShare() const { return m_passedShare; }  // of fresh windows, the last time

private:
    Place randomPlace(double largestSide);
    Place near(const Place& place, double size, double shift);
    struct Search {
        int tries;
        double size, shift;  // how far from a place
    };
    template <class Keep>
    void revisit(Search search, const std::vector<Find>& finds, int wanted, const Keep& keepIfPassing);
    Window windowAt(const Place& place, int side);
    const Grey& reduced(const Place& place, Pose& pose);

    std::vector<std::vector<Grey>> m_pictures;  // each in halves of halves
    const Faces& m_faces;
    Random& m_random;
    std::deque<Place> m_places;
    double m_passedShare = 1;
};

}  // namespace training
