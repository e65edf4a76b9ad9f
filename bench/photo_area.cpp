// Laying out six photos beside one copy of the page that comes out; and what a thousand layouts leave behind.

#include <malloc.h>

#include "Kv4Prj/layout/area/test_area.h"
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
        report("lay out six photos of known size", "PH::CopyPePage", bestOf(50, fill, copy), 8);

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

}  // namespace

int main() { MeasuredArea().run(); }
