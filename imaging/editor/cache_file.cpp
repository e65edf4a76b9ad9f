/*
 * Keeps smaller copies of one image, so that a view can be drawn from a copy near its size instead
 * of the full source. Setting the source lays out a list of empty levels, each half the one
 * before, ending in a size fitted to the screen. A request picks a level by size and fills it on
 * first use, reading the source through a scaling reader in strips. Middle levels are kept as JPEG
 * data and the last one as a bitmap; a custom copy given by the caller can stand in for small
 * sizes. If a level cannot be made, the source is handed out instead.
 */
#include "imaging/editor/cache_file.h"

#include <algorithm>
#include <utility>

#include "imagelib/components/file_type.h"
#include "imagelib/components/manager.h"
#include "imagelib/components/properties.h"
#include "imagelib/pixels/color_id.h"
#include "imaging/editor/bitmaps.h"
#include "imaging/editor/geometry.h"
#include "platform/platform.h"

namespace {

constexpr double kTolerance = 1.1;  // a level may be enlarged so much
constexpr int32_t kStrip = 16;
constexpr uint32_t kQuality = 90;
// Progress is counted in steps of this many pixels: a level of 1024 by 768 is 48 steps.
constexpr double kPixelsOfStep = 16384;

// Returns the full size, one of its halvings or the smallest size, and nothing else, so that sizes
// can be matched by equality. With 4000x3000 and a smallest of 320x240, a request for 1000x750
// passes over 4000 and 2000, since 1000 is not above 1.1 times the next half, and stops at
// 1000x750, because 1000 is above 1.1 * 500.
__tag_size levelSizeFor(__tag_size full, __tag_size smallest, int32_t width, int32_t height) {
    const auto isSmall = [&](int32_t w, int32_t h) {
        return w < kTolerance * smallest.cx || h < kTolerance * smallest.cy;
    };
    // One side below the limit is enough, so a request of zero also gets the smallest size.
    if (isSmall(width, height)) return smallest;
    for (__tag_size level = full;;) {
        const __tag_size half = {level.cx / 2, level.cy / 2};
        if (width > kTolerance * half.cx && height > kTolerance * half.cy) return level;
        if (isSmall(half.cx, half.cy)) return smallest;
        level = half;
    }
}

double stepsFor(__tag_size level) { return double(level.cx) * level.cy / kPixelsOfStep; }

// For 4000x3000 and a smallest of 320x240 the list is the source, 2000x1500, 1000x750, 500x375 and
// 320x240. Going through levelSizeFor gives the very sizes that findLevel will look for. A rebuild
// drops copies already made, though handles given out keep theirs alive.
void buildLevels(MCacheFile& cache) {
    cache.levels = {cache.source};
    for (__tag_size size = cache.full;;) {
        size = {size.cx / 2, size.cy / 2};
        const __tag_size level = levelSizeFor(cache.full, cache.smallest, size.cx, size.cy);
        // Happens when the smallest size is the full size: the source is then the only level.
        if (level == cache.full) return;
        const bool isLast = level == cache.smallest;
        cache.levels.push_back(
            std::make_shared<CacheLevel>(cache.vmm, isLast ? CacheLevel::Kind::kBitmap : CacheLevel::Kind::kJpeg, level,
                                         isLast ? withoutAlpha(cache.screenColor) : cache.source->colorId));
        if (isLast) return;
    }
}

Result describeDecoder(const MCacheFile& cache, MComponentHandle decoder, __tag_size* size, uint32_t* colorId) {
    const MDecoderTable& table = decoderTable(decoder);
    uint32_t oldColorId = 0;
    ZEL_TRY(table.GetProp(decoder, kPropSourceColor, &oldColorId, sizeof oldColorId));
    *colorId = MUtilsColorIDOld2New(cache.manager, oldColorId);
    return table.GetProp(decoder, kPropImageSize, size, sizeof *size);
}

// What the data points to depends on the kind: a bitmap, a slot holding a decoder, or a stream. It
// stays the caller's in each case and must outlive the level.
Result levelFromData(const MCacheFile& cache, uint32_t kind, const void* data, CacheLevelHandle* level) {
    __tag_size size = {};
    uint32_t colorId = 0;
    if (kind == kImageSwappedBitmap) {
        const auto& bitmap = *static_cast<const MBITMAP_VMM*>(data);
        *level = std::make_shared<CacheLevel>(cache.vmm, CacheLevel::Kind::kBitmap,
                                              __tag_size{bitmap.width, bitmap.height}, bitmap.colorId);
        (*level)->bitmap = std::make_shared<MBITMAP_VMM>(bitmap);  // the pixels stay the caller's
        return kOk;
    }
    if (kind == kImageDecoder) {
        // The level keeps the address of the slot, not the decoder in it, so open() uses whichever
        // decoder the slot holds at that time.
        auto* const slot = static_cast<MComponentHandle*>(const_cast<void*>(data));
        if (!*slot) return kBadArgument;
        ZEL_TRY(describeDecoder(cache, *slot, &size, &colorId));
        *level = std::make_shared<CacheLevel>(cache.vmm, CacheLevel::Kind::kDecoder, size, colorId);
        (*level)->decoderSlot = slot;
        return kOk;
    }
    if (kind != kImageStream) return kBadArgument;
    const auto stream = static_cast<MStreamHandle>(const_cast<void*>(data));
    uint32_t format = 0;
    MComponentHandle decoder = nullptr;
    MStreamSeek(stream, kFromStart, 0);
    ZEL_TRY(MdUtilsGetImgInfo(stream, &format, nullptr, nullptr));
    ZEL_TRY(MUtils_DecodeInit(cache.manager, stream, format, &decoder));
    // No level owns the decoder yet, so it has to be released here.
    if (const Result result = describeDecoder(cache, decoder, &size, &colorId)) {
        releaseDecoder(&decoder);
        return result;
    }
    *level = std::make_shared<CacheLevel>(cache.vmm, CacheLevel::Kind::kDecoder, size, colorId);
    (*level)->ownDecoder = decoder;
    (*level)->decoderSlot = &(*level)->ownDecoder;
    return kOk;
}

// Reports how far the making of a level has come. Work that is already reporting goes on as one.
class LevelProgress {
public:
    LevelProgress(const MCacheFile& cache, __tag_size level) : m_cache(cache), m_total(stepsFor(level)) {
        if (!cache.progress) return;
        double total = 0, done = 0;
        MProgressPerfDataGet(cache.manager, &total, &done);
        // Figures from a larger job are already there, so this level adds to them: with a total of
        // 100 and 40 done, 12 more steps report 52 percent. Only the object that started the
        // reporting ends it.
        if (total >= 1e-7 || done >= 1e-7) {
            m_total = total;
            m_done = done;
            return;
        }
        m_started = true;
        MProgressInit(cache.manager);
        MProgressPerfDataSet(cache.manager, &m_total, nullptr);
    }
    ~LevelProgress() {
        if (m_started) MProgressUninit(m_cache.manager, m_cache.progress, m_cache.progressUser);
    }
    LevelProgress(const LevelProgress&) = delete;
    LevelProgress& operator=(const LevelProgress&) = delete;

    Result add(double steps) {
        if (!m_cache.progress) return kOk;
        m_done += steps;
        const int32_t percent = m_total > 0 ? toI32(m_done / m_total * 100) : 0;
        // The answer goes back through readStrips and makeLevel, so that anything but kOk ends the
        // work.
        return MProgressNotify(m_cache.manager, m_cache.progress, percent, m_cache.progressUser);
    }
    // Stores the count for the next piece of work under the same total, which reads it in its
    // constructor.
    void keep() {
        if (m_cache.progress) MProgressPerfDataSet(m_cache.manager, nullptr, &m_done);
    }

private:
    const MCacheFile& m_cache;
    double m_total, m_done = 0;
    bool m_started = false;
};

// Reads the whole level in strips; `take` gets each one, and says where the next one goes.
template <class Take>
Result readStrips(MIDRHandle reader, const CacheLevel& level, LevelProgress& progress, Take take) {
    const __tag_size size = level.size;
    ZEL_TRY(MIDR_BeginGetData(reader, nullptr, 0, kFlipNone, kResampleBilinear, size.cx, size.cy));
    // The last strip may be shorter: 750 lines make 46 strips of 16 and one of 14. Its real height
    // is counted, so the steps add up to the level's total.
    for (int32_t top = 0; top < size.cy; top += kStrip) {
        const __tag_rect strip = {0, top, size.cx, std::min(top + kStrip, size.cy)};
        ZEL_TRY(take(strip));
        ZEL_TRY(progress.add(stepsFor({size.cx, heightOf(strip)})));
    }
    // An error returns before this point, leaving the reader to be destroyed by makeLevel.
    progress.keep();
    return MIDR_EndGetData(reader);
}

Result makeBitmap(const MCacheFile& cache, CacheLevel& level, MIDRHandle reader, LevelProgress& progress) {
    SharedBitmap bitmap;
    PixelFormat format;
    ZEL_TRY(PixelFormat::of(level.colorId, &format));
    ZEL_TRY(makeSharedBitmap(cache.vmm, level.colorId, level.size.cx, level.size.cy, 2, &bitmap));
    // Declared after the bitmap, so the lock goes before the pixels do on each way out.
    BitmapLock lock(bitmap.get());
    if (lock.result != kOk) return lock.result;
    lock.modified = true;
    const Result result = readStrips(reader, level, progress, [&](const __tag_rect& strip) {
        // Each strip is a window into the one bitmap, so the reader writes it straight into place.
        const MBITMAP part = MUtilsGetRectBmp({0, 0, level.size.cx, level.size.cy}, *bitmap, strip, format);
        return MIDR_GetData(reader, &strip, &part);
    });
    // The level takes the bitmap only when it is complete; a stopped run leaves no half-filled
    // pixels behind.
    if (result == kOk) level.bitmap = bitmap;
    return result;
}

// One band of 16 lines is filled and encoded again and again, so the level is never held
// uncompressed as a whole.
Result makeJpeg(const MCacheFile& cache, CacheLevel& level, MIDRHandle reader, LevelProgress& progress) {
    SharedBitmap band;
    ZEL_TRY(makeSharedBitmap(cache.vmm, level.colorId, level.size.cx, kStrip, 3, &band));
    const BitmapLock lock(band.get());
    if (lock.result != kOk) return lock.result;
    const MStreamHandle stream = MStreamOpenFromMemoryBlock(nullptr, 4096);
    if (!stream) return kNoMemory;

    MIEncHandle encoder = nullptr;
    Result result = MUtils_JPGEncodeCreate(cache.manager, &encoder, stream, kFormatJpeg, level.size.cx, level.size.cy,
                                           level.colorId, kQuality, level.colorId);
    if (result == kOk) {
        result = readStrips(reader, level, progress, [&](const __tag_rect& strip) {
            MBITMAP part = *band;
            // The last strip may fill only part of the band, and the encoder must not get the
            // lines left over from the strip before.
            part.height = heightOf(strip);
            const uint32_t read = MIDR_GetData(reader, &strip, &part);
            return read == kOk ? MUtils_JPGEncodeScanlines(encoder, part) : read;
        });
        // The encoder must be closed before the stream is copied, and closed after a failure too.
        // Its own result counts only if nothing failed earlier.
        const uint32_t completed = MUtils_JPGEncodeDestory(encoder);
        if (result == kOk) result = completed;
    }
    if (result == kOk) result = level.keepJpeg(stream);
    MStreamClose(stream);
    return result;
}

Result makeLevel(const MCacheFile& cache, CacheLevel& level) {
    const CacheLevelHandle& custom = cache.custom;
    // The custom copy serves only the smallest level, and only if it need not be enlarged by 1.1
    // or more. Other levels are made from the source and not from each other, so JPEG losses do
    // not pile up.
    const bool fromCustom = custom && level.size == cache.smallest && custom->size.cx * kTolerance > level.size.cx &&
                            custom->size.cy * kTolerance > level.size.cy;
    CacheLevel& from = fromCustom ? *custom : *cache.source;
    // With equal size and colour the pixels are shared instead of copied.
    if (from.bitmap && from.size == level.size && from.colorId == level.colorId) {
        level.bitmap = from.bitmap;
        return kOk;
    }
    LevelProgress progress(cache, level.size);
    // Reports before any work, so that a stop is noticed at once.
    ZEL_TRY(progress.add(0));

    const BitmapLock lock(from.bitmap.get());
    if (lock.result != kOk) return lock.result;
    MIDRHandle reader = nullptr;
    ZEL_TRY(MIDR_CreateEx(nullptr, cache.vmm, cache.manager, 0, &reader));
    MSetDrDefProp(reader);
    Result result = from.open(cache.manager, reader);
    if (result == kOk)
        result = level.kind == CacheLevel::Kind::kBitmap ? makeBitmap(cache, level, reader, progress)
                                                         : makeJpeg(cache, level, reader, progress);
    // The reader goes first, since it is still attached to the decoder that close() releases.
    MIDR_Destroy(reader);
    from.close();
    return result;
}

// The custom copy serves sizes around its own.
bool isNear(double wanted, int32_t present) { return wanted > 0.5 * present && wanted < kTolerance * present; }

const CacheLevelHandle& findLevel(const MCacheFile& cache, int32_t width, int32_t height) {
    const __tag_size wanted = levelSizeFor(cache.full, cache.smallest, width, height);
    const CacheLevelHandle& custom = cache.custom;
    // Compares the level size chosen for the request, not the request itself. Only a bitmap is
    // handed out directly; a custom decoder serves just as a source for makeLevel.
    if (custom && custom->kind == CacheLevel::Kind::kBitmap && isNear(wanted.cx, custom->size.cx) &&
        isNear(wanted.cy, custom->size.cy))
        return custom;
    for (const CacheLevelHandle& level : cache.levels)
        if (level->size == wanted && (cache.makesLevels || level->hasData())) return level;
    return cache.source;
}

}  // namespace

// --- A level

CacheLevel::~CacheLevel() {
    // The decoder and stream read from the block, so they must be gone before it is freed.
    close();
    releaseDecoder(&ownDecoder);
    if (m_block) VMM_Free(m_vmm, m_block);
}

// For JPEG data this sets up a chain: the locked block, a stream over it and a decoder over the
// stream. All three must last while the reader draws, so they are kept until close().
Result CacheLevel::open(ZMCMHandle manager, MIDRHandle reader) {
    if (decoderSlot) return MIDR_AttachDecoder(reader, *decoderSlot);
    if (bitmap) return MIDR_AttachBitmap(reader, bitmap.get());
    if (!m_block) return kUnsupported;
    close();
    void* memory = nullptr;
    ZEL_TRY(VMM_Lock(m_vmm, m_block, &memory));
    m_stream = MStreamOpenFromMemoryBlock(memory, m_bytes);
    uint32_t result = m_stream ? MUtils_DecodeInit(manager, m_stream, kFormatJpeg, &m_decoder) : kNoMemory;
    if (result == kOk) result = MIDR_AttachDecoder(reader, m_decoder);
    if (result != kOk) close();
    return result;
}

// Undoes open() in reverse order. The stream is set to null as it is closed, so a second call
// cannot close it again.
void CacheLevel::close() {
    releaseDecoder(&m_decoder);
    if (m_stream) MStreamClose(std::exchange(m_stream, nullptr));
    if (m_block) VMM_Unlock(m_vmm, m_block, 0);
}

Result CacheLevel::keepJpeg(MStreamHandle stream) {
    const uint32_t bytes = MStreamGetSize(stream);
    if (bytes == 0) return kNoMemory;
    VMMBlockHandle block = nullptr;
    void* memory = nullptr;
    ZEL_TRY(VMM_Alloc(m_vmm, bytes, 1, &block));
    Result result = VMM_Lock(m_vmm, block, &memory);
    if (result == kOk) {
        // Writing left the stream at its end, so it must be rewound before it is read.
        const bool complete = MStreamSeek(stream, kFromStart, 0) == 0 && MStreamRead(stream, memory, bytes) == bytes;
        VMM_Unlock(m_vmm, block, 1);
        if (!complete) result = kNoMemory;
    }
    if (result != kOk) {
        VMM_Free(m_vmm, block);
        return result;
    }
    // Set only after a full copy, so a failure leaves the level without data. The stream still
    // belongs to the caller.
    m_block = block;
    m_bytes = bytes;
    return kOk;
}

// --- The cache file

Result MCacheFile_Create(VMMHandle vmm, ZMCMHandle manager, int32_t fullWidth, int32_t fullHeight,
                         std::unique_ptr<MCacheFile>* cache) {
    if (!manager || !cache) return kBadArgument;
    *cache = std::make_unique<MCacheFile>();
    (*cache)->vmm = vmm;
    (*cache)->manager = manager;
    (*cache)->full = {fullWidth, fullHeight};
    // The empty screen size becomes 320 by 240, so a smallest size is present before any source
    // is.
    MCacheFile_SetFitInfo(**cache, {}, kColorRgb24);
    return kOk;
}

void MCacheFile_SetFitInfo(MCacheFile& cache, __tag_size screen, uint32_t colorId) {
    if (screen.cx < 1 || screen.cy < 1) screen = {320, 240};
    // Leaving early matters: a rebuild would throw away the levels already made.
    if (screen == cache.screen && colorId == cache.screenColor) return;
    cache.screen = screen;
    cache.screenColor = colorId;
    // Also replaces a smallest size that MCacheFile_SetCustomCache had lowered.
    MGetFitInSize(cache.full.cx, cache.full.cy, screen.cx, screen.cy, &cache.smallest.cx, &cache.smallest.cy);
    if (cache.source) buildLevels(cache);
}

Result MCacheFile_InitFromData(MCacheFile& cache, uint32_t kind, const void* data, MIMGProgressProc progress,
                               void* progressUser) {
    // The first source stays: later calls succeed without looking at their data.
    if (cache.source) return kOk;
    if (!data) return kBadArgument;
    cache.progress = progress;
    cache.progressUser = progressUser;
    CacheLevelHandle source;
    ZEL_TRY(levelFromData(cache, kind, data, &source));
    // Halvings are worked out from the full size, so the source must match it exactly. It is
    // stored only after this test, and a failed call can be repeated with other data.
    if (source->size != cache.full) return kUnsupported;
    cache.source = source;
    buildLevels(cache);
    return kOk;
}

bool MCacheFile_IsInited(const MCacheFile& cache) { return cache.source != nullptr; }

Result MCacheFile_GetCFData(MCacheFile& cache, int32_t width, int32_t height, CacheLevelHandle* level) {
    return MCacheFile_GetCFDataEx(cache, width, height, true, level);
}

Result MCacheFile_GetCFDataEx(MCacheFile& cache, int32_t width, int32_t height, bool create, CacheLevelHandle* level) {
    if (width < 0 || height < 0 || !level) return kBadArgument;
    if (!cache.source) return kUnsupported;
    // Copies the handle out of the cache, which keeps the level alive if the list is rebuilt.
    CacheLevelHandle found = findLevel(cache, width, height);
    if (create && !found->hasData()) {
        // A level that failed once is not tried again, and its requests go to the source. A stop
        // by the user is returned before the mark is set, so the next request starts afresh.
        const uint32_t result = found->isDamaged ? kFailed : makeLevel(cache, *found);
        if (result == kStopped) return result;
        if (result != kOk) {
            found->isDamaged = true;
            found = cache.source;
        }
    }
    // Reached with an empty level when create is false.
    if (!found->hasData()) return kUnsupported;
    *level = found;
    return kOk;
}

double MCacheFile_GetCFCreateSteps(const MCacheFile& cache, int32_t width, int32_t height) {
    const __tag_size wanted = levelSizeFor(cache.full, cache.smallest, width, height);
    // The list begins with the source, so a request that needs the full size costs nothing.
    for (const CacheLevelHandle& level : cache.levels)
        if (level->size == wanted && level->hasData()) return 0;
    return stepsFor(wanted);
}

double MUtilsGetCachePerfData(__tag_size full, __tag_size screen, int32_t width, int32_t height) {
    __tag_size smallest;
    MGetFitInSize(full.cx, full.cy, screen.cx, screen.cy, &smallest.cx, &smallest.cy);
    const __tag_size level = levelSizeFor(full, smallest, width, height);
    return level == full ? 0 : stepsFor(level);
}

Result MCacheFile_SetCustomCache(MCacheFile& cache, uint32_t kind, const void* data) {
    if (!data) return kBadArgument;
    // The old copy goes first, so a failure below leaves none.
    cache.custom = nullptr;
    CacheLevelHandle made;
    ZEL_TRY(levelFromData(cache, kind, data, &made));
    const __tag_size size = made->size, smallest = cache.smallest;
    // An unsuitable copy is dropped and still counts as success. With a smallest size of 320x240,
    // 300x225 passes because 1.1 * 300 is 330, while 280x210 reaches only 308.
    if (size.cx > cache.full.cx || size.cy > cache.full.cy || kTolerance * size.cx < smallest.cx ||
        kTolerance * size.cy < smallest.cy)
        return kOk;
    cache.custom = made;
    if (size.cx >= smallest.cx && size.cy >= smallest.cy) return kOk;
    // A copy slightly too small becomes the new smallest size, so that the last level matches it
    // and can be made from it.
    cache.smallest = size;
    if (cache.source) buildLevels(cache);
    return kOk;
}
