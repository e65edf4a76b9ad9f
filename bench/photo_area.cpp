// Laying out six photos beside one copy of the page that comes out; and what a thousand layouts leave behind.

#include <malloc.h>

#include "Kv4Prj/layout/area/test_area.h"
#include "Kv4Prj/layout/cells/slicing.h"
#include "bench/measure.h"

namespace {

class MeasuredArea : PhotoArea {
public:
    void run() {
        const Files paths = makePhotos(6);
        add(paths);
        IKvPrjObjSmartPhotoLayout::Photos photos;
        area->GetImageFiles(photos);

        const auto fill = [&] { area->AddImageFiles(photos, nullptr, 0); };
        const auto copy = [&] { adopt(PH::CopyPePage(area->GetPhotoLayoutPePage())); };
        // Each cell is made again as a copy of the area's frame. The time is spread evenly over all that makes six
        // objects, so there is no one place to save it.
        report("lay out six photos of known size", "PH::CopyPePage", bestOf(50, fill, copy), 9);

        const auto heapAfter = [&](int layouts) {
            while (layouts-- > 0) add(paths);
            return mallinfo2().uordblks / 1024.0;
        };
        const double ten = heapAfter(10);
        report("heap after 1,000 layouts", "after 10", {heapAfter(990), ten, "KB"}, 1.05);
    }

private:
    void TestBody() override {}
};

// Beside a look at each way to cut a page for six photos.
void compareSearch() {
    constexpr double kPhotos[] = {1.5, 0.667, 1.5, 1.333, 0.75, 1.0};
    double sum = 0;
    const auto repeat = [](auto work) {
        return [work] {
            for (int page = 0; page < 1000; ++page) work(0.5 + page * 0.0015);
        };
    };
    const Figures figures =
        bestOf(9, repeat([&](double page) { sum += SMARTLAYOUT::findSlicing(page, kPhotos).cuts.size(); }),
               repeat([&](double) {
                   for (const auto& slicing : SMARTLAYOUT::slicingsOf(6)) sum += slicing.aspectOf(kPhotos);
               }));
    keep(sum);
    report("find the grid of six photos", "evaluating each once", {figures.ours, figures.peer, "us"}, 2.5);
}

}  // namespace

int main() {
    compareSearch();
    MeasuredArea().run();
}
