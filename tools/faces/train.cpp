// train_faces FACES PICTURES TABLES VIEW
// Trains the tables of one head view, and those of its mirror. README.md beside this file says where the folders of
// faces and of pictures come from.

#include <chrono>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "tools/faces/boosting.h"
#include "tools/faces/mining.h"
#include "tools/faces/writing.h"

namespace {

using namespace training;

// Table names, which also serve as file names. A null name means that no table gets written.
struct Names {
    const char *sparse, *full;
};

// One line of settings for each view. Losses are shares, so 0.01 is one face in a hundred. The
// tiles for a rolled view are the upright ones, turned by `roll` when windows are drawn.
struct View {
    const char* name;
    const char* sheets;
    bool mirrorAtRandom;
    double roll;
    double looseLoss, loss;  // of faces, in an early sparse stage and in a later one
    double fullLoss;         // in a full one
    int fillers;
    Names tables, mirrorTables;  // without the latter, the view is its own mirror
};

// clang-format off
constexpr View kViews[] = {
    {"frontal", "frontal-train", true, 0, 0.0072, 0.0132, 0.01, 4, {"zfFaceSparseModelTable", "zfFaceModelTable"}, {}},
    {"roll30", "frontal-train", true, 30, 0.0096, 0.0176, 0.01, 0,
     {"zfFaceSparseModelTableRoll30", "zfFaceModelTableRoll30"},
     {"zfFaceSparseModelTableRolln30", "zfFaceModelTableRolln30"}},
    {"yaw60", "half-train", false, 0, 0.0108, 0.0198, 0.014, 2,
     {"zfFaceSparseModelTableyaw60", "zfFaceModelTableyaw60"},
     {"zfFaceSparseModelTableyawn60", "zfFaceModelTableyawn60"}},
    {"yaw_roll30", "half-train", false, 30, 0.0132, 0.0242, 0.014, 0,
     {"zfFaceModelTable_YAW_Roll_30_sparse", "zfFaceModelTable_YAW_Roll_30"},
     {"zfFaceModelTable_YAW_Roll_30_Mirror_sparse", "zfFaceModelTable_YAW_Roll_30_Mirror"}},
    {"yaw90", "profile-train", false, 0, 0.015, 0.0375, 0.02, 0,
     {"zfFaceModelTable_sparse_YAW_90_smallface", "zfFaceModelTable_YAW_90_smallface"},
     {"zfFaceModelTable_sparse_YAW_90_Mirror_smallface", "zfFaceModelTable_YAW_90_Mirror_smallface"}},
};
// clang-format on

// Nearly all of the search's time goes into the first stages, so these are small, and their features too.
struct SparseSize {
    int features, mostGranules;
};
// One entry for each stage, in order. Training may stop before the last when too few other windows
// pass.
constexpr SparseSize kSparseStages[] = {{3, 4},   {4, 4},   {6, 4},   {8, 4},   {10, 8},  {13, 8},  {16, 8},
                                        {20, 8},  {25, 8},  {32, 8},  {40, 8},  {100, 8}, {140, 8}, {180, 8},
                                        {220, 8}, {260, 8}, {300, 8}, {300, 8}, {300, 8}};
constexpr int kFullStages[] = {12, 20, 30, 40, 60, 80, 100, 120, 140, 160, 180, 200};
// Each sparse stage asks for kSamples faces and as many others, and sets its threshold with
// kMeasured further faces. With fewer than kFewest others, training of the cascade ends.
constexpr int kSamples = 24000, kMeasured = 5000, kFewest = 1200;
// Faces for one full stage, spread evenly over the scales, and the same number of others.
constexpr int kFullSamples = 16000;
// Up to this stage a window may still be 1.2 times too large for its face: the search then goes on one level below.
constexpr int kLooseStages = 11;

// Time counts from the first call, not from the program's start. Flushing shows progress at once
// even when the output goes to a file.
void say(const char* format, ...) {
    static const auto start = std::chrono::steady_clock::now();
    std::printf("%6.0f s  ", std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    va_list arguments;
    va_start(arguments, format);
    std::vprintf(format, arguments);
    va_end(arguments);
    std::putchar('\n');
    std::fflush(stdout);
}

// The order of the members matters: m_mining is built from m_faces and m_random, so both must be
// declared before it. The view is held by reference and has to outlive the trainer.
class Trainer {
public:
    Trainer(const View& view, const std::vector<Grey>& pictures, const std::string& faces, std::string tables)
        : m_view(view),
          m_tables(std::move(tables)),
          m_faces(loadTiles(faces, view.sheets), view.mirrorAtRandom, view.roll),
          m_random(std::hash<std::string_view>{}(view.name)),
          m_mining(pictures, m_faces, m_random) {}

    // Each round finds other windows that pass the cascade so far, adds faces that pass it too,
    // boosts one stage on both, and sets its threshold with faces from tiles not learnt from. The
    // stage then joins the cascade, which makes the next round's windows harder.
    void trainSparse() {
        constexpr facedetect::WindowScale kScale = facedetect::windowScale(1);
        Cascade<SparseFeature> cascade;
        const auto addFaces = [&](SparseSamples& samples, Faces::Part part, int wanted) {
            // The cascade's size is the number of the stage in training, so stages 0 to 10 get
            // loose faces and the later ones strict faces.
            const bool loose = static_cast<int>(cascade.size()) < kLooseStages;
            for (int added = 0; added < wanted;) {
                const Window window = drawFace(m_faces, part, loose ? kLoose : kStrict, facedetect::kWindow, m_random);
                // Every other level keeps the deviation of the level before.
                const auto inverse =
                    static_cast<int32_t>(inverseDeviationOf(window, kScale) * m_random.factor(0.9, 1 / 0.9));
                // A face that an earlier stage rejects would not reach this one, so it is dropped
                // and another is drawn. The loop therefore runs until enough pass, and takes
                // longer the more faces the cascade loses.
                if (passedStages(cascade, granulesOf(window), inverse) < static_cast<int>(cascade.size())) continue;
                samples.add(window, inverse, true);
                ++added;
            }
        };
        for (const auto& [features, mostGranules] : kSparseStages) {
            const int number = static_cast<int>(cascade.size());
            const auto others = m_mining.find(cascade, kSamples);
            say("%s, sparse stage %d: %zu others, of fresh windows %.3g pass", m_view.name, number, others.size(),
                m_mining.passedShare());
            // Stopping here loses nothing, since the tables were written after the stage before.
            if (static_cast<int>(others.size()) < kFewest) break;
            // Room for faces and others together in the first. The second gets faces alone, as the
            // threshold is set by how many of them may be lost.
            SparseSamples samples(2 * kSamples, mostGranules), measured(kMeasured, mostGranules);
            addFaces(samples, Faces::kToLearn, kSamples);
            for (const auto& other : others) samples.add(other.window, other.inverseDeviation, false);
            // Comes after the last add() and before boosting; the measured samples are finished in
            // the same way before the threshold is set.
            samples.finish();
            Stage<SparseFeature> stage = Boosting(samples, number < 6 ? 4 : 1, m_random).stage(features);
            addFaces(measured, Faces::kToMeasure, kMeasured);
            measured.finish();
            // With 5000 measured faces, a loss of 0.0072 is 36 of them.
            stage.threshold = thresholdFor(stage, measured, number < kLooseStages ? m_view.looseLoss : m_view.loss);
            say("%s, sparse stage %d: %d features, threshold %d", m_view.name, number, features, stage.threshold);
            cascade.push_back(std::move(stage));
            // Written anew after each stage, so a run that is stopped leaves the stages finished
            // so far. The mirrored table comes from the same cascade, without training of its own.
            write(m_view.tables.sparse, tableOf(cascade, Side::kBase, m_view.fillers));
            write(m_view.mirrorTables.sparse, tableOf(cascade, Side::kMirror, m_view.fillers));
        }
    }

    // Learns from what fooled the sparse cascade.
    void trainFull() {
        // Starts empty: faces here are tested against the full stages alone, not against the
        // sparse cascade.
        Cascade<FullFeature> cascade;
        // Unlike in trainSparse, faces are strict from the first stage on, come at the window size
        // of the given scale, and keep their exact deviation.
        const auto addFaces = [&](FullSamples& samples, Faces::Part part, int index, int wanted) {
            const facedetect::WindowScale scale = facedetect::windowScaleAt(index);
            for (int added = 0; added < wanted;) {
                const Window window = drawFace(m_faces, part, kStrict, scale.window, m_random);
                const int32_t inverse = inverseDeviationOf(window, scale);
                if (passedStages(cascade, window, index, inverse) < static_cast<int>(cascade.size())) continue;
                samples.add(window, index, inverse, true);
                ++added;
            }
        };
        for (const int features : kFullStages) {
            const int number = static_cast<int>(cascade.size());
            FullSamples samples, measured;
            size_t others = 0;
            // Every scale puts the same share into one set of samples, so that a stage and its
            // threshold have to serve all window sizes at once.
            for (int index = 0; index < facedetect::kScales; ++index) {
                addFaces(samples, Faces::kToLearn, index, kFullSamples / facedetect::kScales);
                for (const auto& other : m_mining.find(cascade, index, kFullSamples / facedetect::kScales)) {
                    samples.add(other.window, index, other.inverseDeviation, false);
                    ++others;
                }
                addFaces(measured, Faces::kToMeasure, index, kMeasured / facedetect::kScales);
            }
            say("%s, full stage %d: %zu others", m_view.name, number, others);
            // Counts the others of all scales together, so a single scale may run dry without
            // ending the training.
            if (static_cast<int>(others) < kFewest) break;
            samples.finish();
            measured.finish();
            Stage<FullFeature> stage = Boosting(samples, 1, m_random).stage(features);
            stage.threshold = thresholdFor(stage, measured, m_view.fullLoss);
            say("%s, full stage %d: %d features, threshold %d", m_view.name, number, features, stage.threshold);
            cascade.push_back(std::move(stage));
            write(m_view.tables.full, tableOf(cascade, Side::kBase));
            write(m_view.mirrorTables.full, tableOf(cascade, Side::kMirror));
        }
    }

private:
    void write(const char* name, const std::vector<uint8_t>& table) const {
        // The frontal view has no mirrored tables, and its calls for them end here.
        if (!name) return;
        const std::string path = m_tables + "/" + name + ".bin";
        if (writeTable(path, table)) return;
        std::fprintf(stderr, "Cannot write %s\n", path.c_str());
        std::exit(1);
    }

    const View& m_view;
    const std::string m_tables;
    const Faces m_faces;
    Random m_random;
    Mining m_mining;
};

// Searches subfolders too, and takes files whose extension is exactly ".jpg". Those that cannot be
// loaded are skipped, and show in the counts that are printed.
std::vector<Grey> loadPictures(const std::string& folder) {
    std::vector<std::string> paths;
    for (const auto& file : std::filesystem::recursive_directory_iterator(folder))
        if (file.path().extension() == ".jpg") paths.push_back(file.path());
    // Directories are listed in no fixed order. Without sorting, the same random numbers could
    // pick different pictures on another machine.
    std::sort(paths.begin(), paths.end());
    std::vector<Grey> pictures;
    for (const auto& path : paths)
        if (Grey picture = loadGrey(path, 2600); picture.width) pictures.push_back(std::move(picture));
    say("%zu of %zu pictures loaded", pictures.size(), paths.size());
    // A generator of its own with a fixed seed, so the drawn pictures are the same for every view.
    Random random(16);
    for (int i = 0; i < 16; ++i) pictures.push_back(drawShapes(1500, random));
    return pictures;
}

}  // namespace

int main(int count, char** arguments) {
    const View* view = nullptr;
    // Five arguments are the program's name and the four of the usage line. With any other count
    // no view is found, and the usage is printed.
    for (const View& known : kViews)
        if (count == 5 && arguments[4] == std::string_view(known.name)) view = &known;
    if (!view) {
        std::fprintf(stderr, "train_faces FACES PICTURES TABLES VIEW\nViews:");
        for (const View& known : kViews) std::fprintf(stderr, " %s", known.name);
        std::fprintf(stderr, "\n");
        return 1;
    }
    // The trainer takes the pictures before the faces, the other way round than the command line.
    Trainer trainer(*view, loadPictures(arguments[2]), arguments[1], arguments[3]);
    say("%s: ready", view->name);
    // The sparse cascade goes first: both share one Mining, and the full cascade's windows come
    // mostly from places where the sparse one was wrong.
    trainer.trainSparse();
    trainer.trainFull();
    say("%s: done", view->name);
}
