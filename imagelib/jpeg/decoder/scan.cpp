#include "imagelib/jpeg/decoder/scan.h"

#include "imagelib/jpeg/decoder/geometry.h"

namespace jpeg {

ScanPlace Scan::place() {
    ScanPlace place{data.position(), {}, expectedRestart, restartsToGo, endOfBandRun};
    for (int i = 0; i < componentCount; ++i) place.predictors[i] = components[i].coding.predictor;
    return place;
}

void Scan::goTo(const ScanPlace& place) {
    data.start(place.position);
    for (int i = 0; i < componentCount; ++i) components[i].coding.predictor = place.predictors[i];
    expectedRestart = place.expectedRestart;
    restartsToGo = place.restartsToGo;
    endOfBandRun = place.endOfBandRun;
}

void Scan::goToStart() { goTo({dataStart, {}, 0, restartInterval, 0}); }

// JPEG, B.2.1 and F.2.2: behind each interval stands the next of eight markers. When it is another one, data was lost
// or is there twice: markers a little ahead wait until their turn comes, and the blocks up to there stay empty.
void Scan::restart() {
    for (int marker = data.nextMarker();; marker = data.nextMarker()) {
        const bool isRestart = marker >= 0xD0 && marker <= 0xD7;
        const int ahead = isRestart ? (marker - 0xD0 - expectedRestart) & 7 : 1;
        if (marker >= 0xC0 && (ahead == 1 || ahead == 2)) {
            data.stop();
            break;
        }
        data.passMarker();
        if (marker >= 0xC0 && ahead < 6) break;
    }
    expectedRestart = (expectedRestart + 1) & 7;
    for (ScanComponent& component : components) component.coding.predictor = 0;
    restartsToGo = restartInterval;
    endOfBandRun = 0;
}

void layOutScan(Scan& scan, const Frame& frame) {
    for (int i = 0; i < scan.componentCount; ++i) {
        ScanComponent& component = scan.components[i];
        const FrameComponent& inFrame = frame.components[component.index];
        component.across = scan.componentCount == 1 ? 1 : inFrame.h;
        component.down = scan.componentCount == 1 ? 1 : inFrame.v;
    }
    scan.mcusPerRow = frame.mcusPerRow;
    scan.mcuRows = frame.mcuRows;
    if (scan.componentCount == 1) {
        const JpgSize size = componentSize(frame, scan.components[0].index);
        scan.mcusPerRow = ceilDivide(size.width, 8);
        scan.mcuRows = ceilDivide(size.height, 8);
    }
    scan.mcuLimit = static_cast<int64_t>(scan.mcusPerRow) * scan.mcuRows;
}

}  // namespace jpeg
