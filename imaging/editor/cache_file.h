#pragma once

#include <memory>
#include <vector>

#include "imaging/editor/services.h"

// Smaller copies of a photo, so that small zooms need not decode all of it again: each level has half the size of the
// one before, down to one that fits the screen. Levels are made when a read first needs them, and live in memory: as
// JPEG, and the smallest one as a bitmap.

class CacheLevel {
public:
    enum class Kind {
        kDecoder,  // somebody's decoder: the photo itself
        kJpeg,     // encoded bytes
        kBitmap,
    };

    CacheLevel(VMMHandle vmm, Kind kind, __tag_size size, uint32_t colorId)
        : kind(kind), size(size), colorId(colorId), m_vmm(vmm) {}
    ~CacheLevel();
    CacheLevel(const CacheLevel&) = delete;
    CacheLevel& operator=(const CacheLevel&) = delete;

    bool hasData() const { return decoderSlot || m_block || bitmap; }
    // Lets a reader read the level, until close(). The bitmap has to be locked whenever it reads.
    Result open(ZMCMHandle manager, MIDRHandle reader);
    void close();
    // All bytes of a stream become the level's data.
    Result keepJpeg(MStreamHandle stream);

    const Kind kind;
    const __tag_size size;
    const uint32_t colorId;
    // The slot, and not the decoder: its owner may release the decoder and make another one.
    MComponentHandle* decoderSlot = nullptr;
    SharedBitmap bitmap;
    bool isDamaged = false;                 // it could not be made, and every new attempt would decode the whole photo
    MComponentHandle ownDecoder = nullptr;  // what the slot points at when nobody else has the decoder

private:
    VMMHandle m_vmm;
    VMMBlockHandle m_block = nullptr;
    uint32_t m_bytes = 0;
    MStreamHandle m_stream = nullptr;  // over the locked block
    MComponentHandle m_decoder = nullptr;
};
using CacheLevelHandle = std::shared_ptr<CacheLevel>;

// What a ready-made copy can be given as.
inline constexpr uint32_t kImageDecoder = 0x10000004;  // the address of a decoder's handle

struct MCacheFile {
    VMMHandle vmm = nullptr;
    ZMCMHandle manager = nullptr;
    __tag_size full = {};
    __tag_size screen = {};
    __tag_size smallest = {};
    uint32_t screenColor = 0;
    MIMGProgressProc progress = nullptr;
    void* progressUser = nullptr;
    CacheLevelHandle source;               // the photo itself; null until the first read
    std::vector<CacheLevelHandle> levels;  // from the photo down to the smallest one
    CacheLevelHandle custom;
    int32_t makesLevels = 1;  // 0: reads only use levels that are there
};

Result MCacheFile_Create(VMMHandle vmm, ZMCMHandle manager, int32_t fullWidth, int32_t fullHeight,
                         std::unique_ptr<MCacheFile>* cache);
void MCacheFile_SetFitInfo(MCacheFile& cache, __tag_size screen, uint32_t colorId);
// Kind and data as for a custom cache. Nothing happens the second time.
Result MCacheFile_InitFromData(MCacheFile& cache, uint32_t kind, const void* data, MIMGProgressProc progress,
                               void* progressUser);
bool MCacheFile_IsInited(const MCacheFile& cache);

// The level for a zoom of the whole photo, made if it isn't there; the photo itself if that fails. 3 before the photo
// is known, kStopped when the progress function wants to stop.
Result MCacheFile_GetCFData(MCacheFile& cache, int32_t width, int32_t height, CacheLevelHandle* level);
Result MCacheFile_GetCFDataEx(MCacheFile& cache, int32_t width, int32_t height, bool create, CacheLevelHandle* level);
// How much work it would be to make that level, in blocks of 16384 pixels.
double MCacheFile_GetCFCreateSteps(const MCacheFile& cache, int32_t width, int32_t height);
double MUtilsGetCachePerfData(__tag_size full, __tag_size screen, int32_t width, int32_t height);
// A ready-made copy: a stream, an MBITMAP_VMM or a decoder. One that is too small to help is ignored.
Result MCacheFile_SetCustomCache(MCacheFile& cache, uint32_t kind, const void* data);
