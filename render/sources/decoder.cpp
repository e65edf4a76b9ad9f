/*
 * Reads a picture either at once through GetFastData or piecemeal through SteppedRead. The decoder
 * notes which reader is at work; a read by anybody else clears or replaces that note, and the
 * disturbed reader begins again at its next step. BandDecoder serves both ways with one readBand,
 * moving a row cursor down the image.
 */
#include "render/sources/decoder.h"

namespace DozezUveraEngine {
namespace {

Result check(const CManagedDecoder& decoder, const Read& read) {
    if (!read.image || (read.mask && read.mask.place != read.image.place)) return kBadArgument;
    if (read.matrix) return decoder.IsSupportTransform() ? kOk : kUnsupported;
    return contains(rectOf(read.zoomed), read.image.place) ? kOk : kBadArgument;
}

}  // namespace

Result CManagedDecoder::GetFastData(const Read& read, bool* isFullQuality) {
    *isFullQuality = false;
    ZEL_TRY(check(*this, read));
    endRead();
    return readFast(read, isFullQuality);
}

Result SteppedRead::step(CManagedDecoder& decoder, const Read& read) {
    const bool wasInterrupted = m_started && decoder.m_reader != this;
    if (!m_started || wasInterrupted) {
        // Cleared first, so that after a failed check or start the next call starts afresh and
        // does not step a read that never began.
        m_started = false;
        decoder.endRead();
        ZEL_TRY(check(decoder, read));
        ZEL_TRY(decoder.startRead(read));
        decoder.m_reader = this;
    }
    Result result = decoder.stepRead();
    // Two readers that take turns would start each other again for ever.
    while (wasInterrupted && result == kOk) result = decoder.stepRead();
    m_started = result == kOk;
    return result;
}

Result BandDecoder::readFast(const Read& read, bool* isFullQuality) {
    Result result = startRead(read);
    while (result == kOk) result = stepRead();
    *isFullQuality = result == kFinished;
    // kFinished is the good end of the steps, which a fast read reports as kOk.
    return *isFullQuality ? kOk : result;
}

Result BandDecoder::startRead(const Read& read) {
    m_read = read;
    m_nextRow = read.image.place.top;
    return kOk;
}

Result BandDecoder::stepRead() {
    const __tag_rect band = bandAt(m_read.image.place, m_nextRow);
    ZEL_TRY(readBand({m_read.zoomed, m_read.image.part(band), m_read.mask.part(band), m_read.matrix}));
    m_nextRow = band.bottom;
    return m_nextRow < m_read.image.place.bottom ? kOk : kFinished;
}

}  // namespace DozezUveraEngine
