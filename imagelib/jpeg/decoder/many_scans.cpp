#include <algorithm>

#include "imagelib/jpeg/decoder/output.h"
#include "imagelib/jpeg/decoder/progressive.h"

// A photo with several scans is made one MCU row at a time: every scan adds its share to a row of coefficients. Memory
// doesn't grow with the picture's height, but for a few bytes a row that let each scan go back.

namespace jpeg {

namespace {

constexpr uint32_t kScanBuffer = 16384;

// The next MCU row of the frame, from one scan.
class RowReader {
public:
    RowReader(JpgDecoder& decoder, Scan& scan)
        : m_frame(decoder.frame()),
          m_scan(scan),
          m_coefficients(decoder.coefficients.get()),
          m_detail(decoder.detail.get()),
          m_read(decoder.photo.scanType == ScanType::kProgressive ? progressiveReader(scan) : nullptr) {}

    // False when the scan has nothing to say to it.
    bool read() {
        const int32_t row = m_scan.row++;
        if (m_scan.exhausted()) return false;
        if (m_scan.componentCount > 1) {
            readMcuRow();
            return true;
        }
        const int32_t blockRow = row * m_frame.components[m_scan.components[0].index].v;
        if (static_cast<int64_t>(blockRow) * m_scan.mcusPerRow >= m_scan.mcuLimit) return false;
        readBlockRows(blockRow);
        return true;
    }

private:
    void readMcuRow() {
        for (int32_t column = 0; column < m_scan.mcusPerRow; ++column) {
            m_scan.countRestart();
            for (int i = 0; i < m_scan.componentCount; ++i) {
                ScanComponent& component = m_scan.components[i];
                const int32_t first = column * m_frame.mcuBlocks + m_frame.components[component.index].firstBlock;
                for (int k = 0; k < component.across * component.down; ++k) readBlockInto(component, first + k);
            }
        }
    }
    // The blocks of a component that is alone come in their own rows, and only those that the picture touches.
    void readBlockRows(int32_t top) {
        ScanComponent& component = m_scan.components[0];
        const FrameComponent& inFrame = m_frame.components[component.index];
        for (int y = 0; y < inFrame.v; ++y) {
            int64_t mcu = static_cast<int64_t>(top + y) * m_scan.mcusPerRow;
            for (int32_t x = 0; x < m_scan.mcusPerRow && mcu < m_scan.mcuLimit; ++x, ++mcu) {
                if (const int32_t blocks = blocksToPass(m_scan.mcusPerRow - x)) {
                    x += blocks - 1;
                    mcu += blocks - 1;
                    continue;
                }
                m_scan.countRestart();
                const int32_t block =
                    x / inFrame.h * m_frame.mcuBlocks + inFrame.firstBlock + y * inFrame.h + x % inFrame.h;
                if (!readBlockInto(component, block)) m_scan.mcuLimit = mcu + 1;
            }
        }
    }
    // A run of blocks to which a scan adds nothing. Later scans refine what is there already.
    int32_t blocksToPass(int32_t most) {
        if (m_scan.endOfBandRun == 0 || m_scan.approximationHigh || m_scan.restartInterval) return 0;
        const uint32_t blocks = std::min(m_scan.endOfBandRun, static_cast<uint32_t>(most));
        m_scan.endOfBandRun -= blocks;
        return static_cast<int32_t>(blocks);
    }
    // Blocks are counted along the whole row.
    bool readBlockInto(ScanComponent& component, int32_t block) {
        int16_t* coefficients = m_coefficients + static_cast<ptrdiff_t>(block) * 64;
        if (m_read) return m_read(m_scan, component.coding, {coefficients, m_detail[block]});
        m_detail[block] = readBlock(m_scan.data, component.coding, coefficients, 63) > 0;
        return true;
    }

    const Frame& m_frame;
    Scan& m_scan;
    int16_t* m_coefficients;
    uint64_t* m_detail;
    ProgressiveReader m_read;
};

void goToRow(Scan& scan, int32_t row) {
    if (scan.row != row) {
        scan.goTo(scan.places[static_cast<size_t>(row)]);
        scan.row = row;
    }
    if (row == scan.knownRows) scan.places[static_cast<size_t>(scan.knownRows++)] = scan.place();
}

// Fills the coefficient row with that MCU row. Scans refine what earlier ones left, so all of them walk together.
void readRow(JpgDecoder& decoder, int32_t row) {
    const bool hasData = row < decoder.rowsWithData;
    const auto contributes = [&](const Scan& scan) {
        // An eighth of the size needs the DC coefficients only. Others come for one component at a time.
        return hasData && (scan.spectralStart == 0 || decoder.scaleAcross(scan.components[0].index) < 3);
    };
    int32_t from = row;
    for (const Scan* scan = decoder.photo.scans; scan; scan = scan->next)
        if (contributes(*scan)) from = std::min(from, std::max(scan->row, scan->knownRows - 1));
    for (; from <= row; ++from) {
        if (!decoder.rowIsEmpty) {
            std::memset(decoder.coefficients.get(), 0, decoder.coefficients.size() * sizeof(int16_t));
            std::memset(decoder.detail.get(), 0, decoder.detail.size() * sizeof(uint64_t));
        }
        decoder.rowIsEmpty = true;
        for (Scan* scan = decoder.photo.scans; scan; scan = scan->next) {
            if (!contributes(*scan)) continue;
            goToRow(*scan, from);
            if (RowReader(decoder, *scan).read()) decoder.rowIsEmpty = false;
        }
    }
}

// MCUs of the row just read, to the top left of the planes or `y` MCU rows below.
void writeSamples(const JpgDecoder& decoder, int32_t column, int32_t count, int32_t y) {
    const Frame& frame = decoder.frame();
    for (int i = 0; i < frame.componentCount; ++i) {
        BlockOutput output(decoder, i);
        output.startAt(column, decoder.row - y);
        if (decoder.rowIsEmpty) {
            output.writeGreyMcus(column, decoder.row, count);
            continue;
        }
        for (int32_t mcu = column; mcu < column + count; ++mcu) {
            ptrdiff_t block = static_cast<ptrdiff_t>(mcu) * frame.mcuBlocks + frame.components[i].firstBlock;
            for (int v = 0; v < output.down(); ++v)
                for (int h = 0; h < output.across(); ++h, ++block)
                    output.write(mcu * output.across() + h, decoder.row * output.down() + v,
                                 decoder.coefficients.get() + block * 64, decoder.detail[block] ? 63 : 0);
        }
    }
    if (frame.componentCount != 2) return;
    BlockOutput missing = BlockOutput::missingPlane(decoder);
    missing.startAt(column, decoder.row - y);
    missing.writeGreyMcus(column, decoder.row, count);
}

void writeCoefficients(const JpgDecoder& decoder, int32_t column, int32_t count, int32_t y) {
    const ptrdiff_t size = static_cast<ptrdiff_t>(decoder.frame().mcuBlocks) * 64;
    std::memcpy(reinterpret_cast<int16_t*>(decoder.planes[0]) + y * decoder.pitches[0],
                decoder.coefficients.get() + column * size, static_cast<size_t>(count * size) * sizeof(int16_t));
}

}  // namespace

bool prepareScans(JpgDecoder& decoder) {
    const Frame& frame = decoder.frame();
    const auto blocks = static_cast<size_t>(frame.mcusPerRow) * static_cast<size_t>(frame.mcuBlocks);
    if (!decoder.coefficients.allocate(decoder.memory, blocks * 64)) return false;
    if (!decoder.detail.allocate(decoder.memory, blocks)) return false;
    for (Scan* scan = decoder.photo.scans; scan; scan = scan->next) {
        if (!scan->data.open(decoder.memory, decoder.stream, kScanBuffer)) return false;
        if (!scan->places.allocate(decoder.memory, static_cast<size_t>(frame.mcuRows))) return false;
        scan->goToStart();
    }
    return true;
}

JpgResult decodeRowsOfScans(JpgDecoder& decoder, int32_t rows) {
    const int32_t last = std::min(decoder.row + rows, decoder.frame().mcuRows);
    for (int32_t y = 0; decoder.row < last; ++y) {
        readRow(decoder, decoder.row);
        writeSamples(decoder, 0, decoder.frame().mcusPerRow, y);
        ++decoder.row;
        if (decoder.progress.callback && decoder.progress.callback(100 * y / rows, decoder.progress.user))
            return kJpgStopped;
    }
    return kJpgOk;
}

JpgResult readMcusOfScans(JpgDecoder& decoder, JpgMcuRequest& request) {
    if (request.kind != kJpgMcuCoefficients && request.kind != kJpgMcuSamples) return kJpgUnsupported;
    decoder.row = request.row;
    int32_t column = request.column;
    for (int32_t y = 0; request.count > 0; ++y) {
        const int32_t count = std::min(request.count, decoder.frame().mcusPerRow - column);
        readRow(decoder, decoder.row);
        if (request.kind == kJpgMcuSamples)
            writeSamples(decoder, column, count, y);
        else
            writeCoefficients(decoder, column, count, y);
        request.count -= count;
        column = 0;
        ++decoder.row;
    }
    return kJpgOk;
}

}  // namespace jpeg
