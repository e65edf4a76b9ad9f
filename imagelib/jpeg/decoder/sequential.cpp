/*
 * Decodes photos with one scan, MCU by MCU, out of the entropy-coded data. readWithinRow drives
 * the work, and the type it is given decides what becomes of the MCUs: read has to take one MCU
 * out of the stream, leaveEmpty fills in for MCUs that have no data. The decoder's column and row,
 * and the scan's position, predictors and restart counters, describe the same place and have to
 * move together. goTo reaches another place through an index or by skipping forwards, and the MCUs
 * passed on any of these ways are offered to the index that still grows.
 */
#include <algorithm>

#include "imagelib/jpeg/decoder/output.h"

namespace jpeg {

namespace {

// The last coefficient that an output of 1/1, 1/2, 1/4 and 1/8 looks at.
constexpr int kKept[4] = {63, 24, 4, 0};

// What happens to each MCU: it is written as samples, copied as coefficients, or passed over.
struct Samples {
    explicit Samples(const JpgDecoder& decoder) : scan(*decoder.photo.scans) {
        for (int i = 0; i < scan.componentCount; ++i) {
            outputs[i] = BlockOutput(decoder, scan.components[i].index);
            // Asked for each component, since chrominance can be kept at a finer scale than
            // luminance. A scale of 1 needs the upper left 4x4 coefficients, and 24 is the last of
            // them in zig-zag order.
            keep[i] = kKept[decoder.scaleAcross(scan.components[i].index)];
        }
        // A scan of two components leaves one plane without data: it is filled with grey beside
        // them.
        hasMissing = scan.componentCount == 2;
        if (hasMissing) missing = BlockOutput::missingPlane(decoder);
        startAt(decoder.column, decoder.row);
    }
    void startAt(int32_t column, int32_t row) {
        for (BlockOutput& output : outputs) output.startAt(column, row);
        missing.startAt(column, row);
    }
    void read(int32_t column, int32_t row) {
        for (int i = 0; i < scan.componentCount; ++i) {
            const BlockOutput& output = outputs[i];
            BlockCoding& coding = scan.components[i].coding;
            // In blocks: with two across, MCU column 3 covers the blocks 6 and 7.
            const int32_t left = column * output.across(), top = row * output.down();
            for (int32_t y = top; y < top + output.down(); ++y)
                for (int32_t x = left; x < left + output.across(); ++x) {
                    const int last = readBlock(scan.data, coding, block, keep[i]);
                    if (scan.data.stopped()) {
                        // The data may have ended in the middle of the block, and the array serves
                        // the next block too.
                        std::memset(block, 0, sizeof block);
                        output.writeGrey(x, y);
                    } else {
                        output.write(x, y, block, last);
                    }
                }
        }
        if (hasMissing) missing.writeGreyMcus(column, row, 1);
    }
    void leaveEmpty(int32_t column, int32_t row, int32_t count) const {
        for (int i = 0; i < scan.componentCount; ++i) outputs[i].writeGreyMcus(column, row, count);
        if (hasMissing) missing.writeGreyMcus(column, row, count);
    }

    Scan& scan;
    int keep[kMaxComponents];
    BlockOutput outputs[kMaxComponents];
    BlockOutput missing;
    bool hasMissing;
    alignas(32) int16_t block[64] = {};
};

// Clears the whole MCU by the frame's count of blocks, then puts each component where the frame
// has it, whatever its order in the scan. Components that the scan lacks stay zero.
void readCoefficients(const JpgDecoder& decoder, int16_t* to) {
    Scan& scan = *decoder.photo.scans;
    std::memset(to, 0, static_cast<size_t>(decoder.frame().mcuBlocks) * 64 * sizeof *to);
    for (int i = 0; i < scan.componentCount; ++i) {
        ScanComponent& component = scan.components[i];
        int16_t* block = to + decoder.frame().components[component.index].firstBlock * 64;
        for (int k = 0; k < component.across * component.down; ++k, block += 64)
            readBlock(scan.data, component.coding, block, 63);
    }
}

struct Coefficients {
    explicit Coefficients(const JpgDecoder& decoder) : decoder(decoder) { startAt(decoder.column, decoder.row); }
    // The MCU that lies at the start of the plane: address counts from it.
    void startAt(int32_t column, int32_t row) {
        left = column;
        top = row;
    }
    void read(int32_t column, int32_t row) { readCoefficients(decoder, address(column, row)); }
    void leaveEmpty(int32_t column, int32_t row, int32_t count) const {
        std::memset(address(column, row), 0, static_cast<size_t>(count * mcuSize()) * sizeof(int16_t));
    }
    int16_t* address(int32_t column, int32_t row) const {
        // The pitch is added to an int16_t pointer, so it counts coefficients, not bytes. With six
        // blocks in an MCU, the next one lies 384 coefficients further.
        return reinterpret_cast<int16_t*>(decoder.planes[0]) + (row - top) * decoder.pitches[0] +
               (column - left) * mcuSize();
    }
    ptrdiff_t mcuSize() const { return ptrdiff_t{64} * decoder.frame().mcuBlocks; }

    const JpgDecoder& decoder;
    int32_t left = 0, top = 0;
};

// Passes over MCUs. Their codes are still gone through, for their lengths vary and each predictor
// builds on the one before.
struct Nothing {
    explicit Nothing(const JpgDecoder& decoder) : scan(*decoder.photo.scans) {}
    void startAt(int32_t, int32_t) {}
    void read(int32_t, int32_t) {
        for (int i = 0; i < scan.componentCount; ++i) {
            ScanComponent& component = scan.components[i];
            for (int k = 0; k < component.across * component.down; ++k) skipBlock(scan.data, component.coding);
        }
    }
    void leaveEmpty(int32_t, int32_t, int32_t) {}

    Scan& scan;
};

// Where the next MCU begins, when the index still lacks it.
void note(McuIndex& index, Scan& scan, int32_t column, int32_t row) {
    if (!index.wants(column, row)) return;
    int16_t predictors[kMaxComponents] = {};
    for (int i = 0; i < scan.componentCount; ++i) predictors[i] = scan.components[i].coding.predictor;
    index.record(column, row, scan.data.position(), predictors);
}

// The same for a run of MCUs that hold nothing.
void noteEmpty(McuIndex& index, Scan& scan, int32_t column, int32_t row, int32_t count) {
    if (!index.exists() || index.complete()) return;
    const auto interval = static_cast<int32_t>(index.interval());
    // Only multiples of the interval are offered: from column 5 with an interval of 4, the first
    // is 8.
    for (int32_t x = ceilDivide(column, interval) * interval; x < column + count; x += interval)
        note(index, scan, x, row);
}

// So many MCUs, all of the current row. Those behind the end of the data cost next to nothing: a damaged header can
// claim millions of them.
template <class Use>
void readWithinRow(JpgDecoder& decoder, Use& use, int32_t count) {
    Scan& scan = *decoder.photo.scans;
    // A finer index stands beside a complete one, so it is the one that still has places to note.
    McuIndex& index = decoder.finerIndex.exists() ? decoder.finerIndex : decoder.index;
    const bool hasData = decoder.row < decoder.rowsWithData;
    // With restart intervals, a stop is not the end: data can come back behind the next marker, so
    // MCUs are read one by one until the data is finished.
    for (; count > 0 && hasData && !scan.exhausted(); --count, ++decoder.column) {
        // Before countRestart, so that the place noted lies in front of a restart marker. placeOf
        // counts on that.
        note(index, scan, decoder.column, decoder.row);
        scan.countRestart();
        use.read(decoder.column, decoder.row);
    }
    if (count > 0) {
        noteEmpty(index, scan, decoder.column, decoder.row, count);
        use.leaveEmpty(decoder.column, decoder.row, count);
        decoder.column += count;
    }
    if (decoder.column < scan.mcusPerRow) return;
    decoder.column = 0;
    ++decoder.row;
}

int32_t leftInRow(const JpgDecoder& decoder) { return decoder.photo.scans->mcusPerRow - decoder.column; }

// Each row but the first starts at the left of the output.
template <class Use>
void readRun(JpgDecoder& decoder, int64_t count) {
    // A run can span rows: with 10 MCUs in a row, 15 from column 7 on are read as 3, 10 and 2. It
    // must not reach beyond the photo.
    Use use(decoder);
    const int32_t top = decoder.row;
    while (count > 0) {
        const auto part = static_cast<int32_t>(std::min<int64_t>(count, leftInRow(decoder)));
        readWithinRow(decoder, use, part);
        count -= part;
        use.startAt(0, top);
    }
}

template <class Use>
JpgResult readRows(JpgDecoder& decoder, int32_t rows) {
    const Scan& scan = *decoder.photo.scans;
    Use use(decoder);
    for (int32_t y = 1; y <= rows; ++y) {
        readWithinRow(decoder, use, leftInRow(decoder));
        // The row has moved on by y, so this is the row of the first call again: started at row 5,
        // it is 6 - 1, then 7 - 2.
        use.startAt(0, decoder.row - y);
        if (decoder.row == scan.mcuRows) {
            // Whatever follows the data has nothing more to say: every line is delivered.
            decoder.ended = true;
            return kJpgOk;
        }
        // Not called behind the photo's last row. After a stop, the place is the start of the row
        // that follows, and decoding can go on there.
        if (decoder.progress.callback && decoder.progress.callback(100 * y / rows, decoder.progress.user))
            return kJpgStopped;
    }
    return kJpgOk;
}

void goToStart(JpgDecoder& decoder) {
    decoder.photo.scans->goToStart();
    decoder.column = decoder.row = 0;
}

ScanPlace placeOf(const Scan& scan, const McuIndex::Entry& entry, int32_t row) {
    ScanPlace place = {};
    place.position = entry.position;
    std::copy_n(entry.predictors, kMaxComponents, place.predictors);
    // The marker of an interval is met by the first MCU of the next one.
    const uint32_t interval = scan.restartInterval;
    const int64_t before = static_cast<int64_t>(row) * scan.mcusPerRow + entry.column;
    place.restartsToGo = interval;
    // With an interval of 4 and 8 MCUs before, marker 1 is expected and 0 MCUs are left, so the
    // next countRestart looks for it. With 5 before, it is marker 1 too, but 3 MCUs come first. At
    // the very start there is no marker to meet, so the whole interval is left.
    if (interval && before) {
        place.expectedRestart = static_cast<uint8_t>((before - 1) / interval % 8);
        place.restartsToGo = static_cast<uint32_t>((interval - before % interval) % interval);
    }
    return place;
}

// From the nearest place that is known, forwards.
void goTo(JpgDecoder& decoder, int32_t column, int32_t row) {
    if (column == decoder.column && row == decoder.row) return;
    Scan& scan = *decoder.photo.scans;
    McuIndex::Entry entry;
    if (decoder.finerIndex.find(column, row, entry) || decoder.index.find(column, row, entry)) {
        // Going on is shorter than jumping back: with an entry at column 8, the decoder at 10 and
        // the target at 12, only two MCUs are skipped.
        const bool alreadyBehind = row == decoder.row && decoder.column >= entry.column && decoder.column <= column;
        if (!alreadyBehind) {
            scan.goTo(placeOf(scan, entry, row));
            decoder.column = entry.column;
            decoder.row = row;
        }
    } else if (row < decoder.row || (row == decoder.row && column < decoder.column)) {
        // Without an entry, a place further back can only be reached from the beginning.
        goToStart(decoder);
    }
    Nothing nothing(decoder);
    while (decoder.row < row) readWithinRow(decoder, nothing, leftInRow(decoder));
    readWithinRow(decoder, nothing, column - decoder.column);
}

}  // namespace

JpgResult decodeRows(JpgDecoder& decoder, int32_t rows) {
    // MCU reads can have gone to the end too.
    const bool ended = decoder.ended || decoder.row == decoder.photo.scans->mcuRows;
    return ended ? kJpgOk : readRows<Samples>(decoder, rows);
}

// Moves the decoder's place: when it gets through, row is mcuRows and ended is set.
JpgResult buildIndex(JpgDecoder& decoder) {
    goToStart(decoder);
    return readRows<Nothing>(decoder, decoder.photo.scans->mcuRows);
}

JpgResult readMcus(JpgDecoder& decoder, JpgMcuRequest& request) {
    goTo(decoder, request.column, request.row);
    const int64_t count = request.count;
    // The caller gets the count back as 0, whatever the kind.
    request.count = 0;
    switch (request.kind) {
        case kJpgMcuStream:
            // Nothing is read yet: readNextMcu goes on from the place that goTo has set.
            request.decoder = &decoder;
            break;
        case kJpgMcuCoefficients:
            readRun<Coefficients>(decoder, count);
            break;
        case kJpgMcuSamples:
            readRun<Samples>(decoder, count);
            break;
        default:
            readRun<Nothing>(decoder, count);
    }
    return kJpgOk;
}

JpgResult readNextMcu(JpgDecoder& decoder, int16_t* blocks) {
    if (!decoder.photo.hasOneScan()) return kJpgUnsupported;
    if (decoder.row == decoder.photo.scans->mcuRows) return kJpgBadEntropyData;
    // With a count of 1, readWithinRow calls either read or leaveEmpty, once. Both fill the same
    // blocks, so no startAt is needed.
    struct Blocks {
        void read(int32_t, int32_t) { readCoefficients(decoder, blocks); }
        void leaveEmpty(int32_t, int32_t, int32_t) { readCoefficients(decoder, blocks); }
        const JpgDecoder& decoder;
        int16_t* blocks;
    } use{decoder, blocks};
    readWithinRow(decoder, use, 1);
    return kJpgOk;
}

}  // namespace jpeg
