#pragma once

#include "imagelib/jpeg/decoder/block.h"
#include "imagelib/jpeg/decoder/frame.h"

namespace jpeg {

struct ScanComponent {
    uint8_t index;         // in the frame
    uint8_t across, down;  // its blocks in an MCU of this scan
    BlockCoding coding;
};

// Where a scan stands at the start of a frame's MCU row. The data in between can only be read forwards.
struct ScanPlace {
    uint64_t position;
    int16_t predictors[kMaxComponents];
    uint8_t expectedRestart;
    uint32_t restartsToGo;
    uint32_t endOfBandRun;
};

// One scan: its header, its tables and its own place in the stream.
struct Scan {
    int componentCount = 0;
    ScanComponent components[kMaxComponents] = {};
    uint8_t spectralStart = 0, spectralEnd = 63;
    uint8_t approximationHigh = 0, approximationLow = 0;
    uint64_t dataStart = 0;  // in bits
    int32_t mcusPerRow = 0, mcuRows = 0;

    uint32_t restartInterval = 0;
    uint32_t restartsToGo = 0;
    uint8_t expectedRestart = 0;
    uint32_t endOfBandRun = 0;
    EntropyData data;

    // Of photos with several scans.
    Scan* next = nullptr;
    int64_t mcuLimit = 0;  // MCUs from here on are not there, or broken
    int32_t row = 0;       // the frame's MCU row that comes next
    int32_t knownRows = 0;
    Array<ScanPlace> places;

    ScanPlace place();
    void goTo(const ScanPlace& place);
    void goToStart();

    // Whatever is still to come is empty.
    bool exhausted() const { return restartInterval ? data.finished() : data.stopped(); }

    // Before every MCU.
    void countRestart() {
        if (restartInterval == 0) return;
        if (restartsToGo == 0) restart();
        --restartsToGo;
    }

private:
    void restart();
};

// Single components are scanned without interleaving: an MCU is a block, and there are only blocks that the picture
// touches (JPEG, A.2.2).
void layOutScan(Scan& scan, const Frame& frame);

}  // namespace jpeg
