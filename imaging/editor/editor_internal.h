#pragma once

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "imaging/editor/data_object.h"
#include "imaging/editor/mimg.h"
#include "imaging/editor/services.h"

// An editing handle: the photo, and what callers have set around it.

struct StepRead;
struct SaveRun;

struct MaskCopy {
    __tag_size zoom;
    __tag_rect rect;
    SharedBitmap pixels;
    uint32_t changes;  // of the mask until then
};

struct MIMGSession {
    MMemContext context = nullptr;
    ZMCMHandle manager = nullptr;
    VMMHandle vmm = nullptr;
    bool ownsVmm = false;
    uint32_t memoryLimit = 0;
    bool advancedEditing = true;

    MBImgDO* photo = nullptr;  // null: no source, or one that has to be decoded elsewhere
    MSTACK operations;         // MBIMG_OPINFO before each edit
    bool isAttaching = false;
    bool isReleased = false;

    uint32_t sourceType = UINT32_MAX;
    uint32_t sourceFormat = 0;
    const void* source = nullptr;
    std::string path;  // what `source` points at for files
    bool isJpeg = false;
    bool isLosslessJpeg = false;  // its blocks could be moved without decoding
    uint32_t colorId = 0;

    MIMG_HANDLE mask = nullptr;
    uint32_t maskMode = 0;
    std::unique_ptr<MaskCopy> maskCopy;  // what the last marks were made from
    bool hasOpacity = false;
    MOPACITYINFO opacity = {};
    bool blends = false;  // opacity is the handle's business, not the photo's
    int32_t lowThreshold = kLowThreshold;
    int32_t highThreshold = kHighThreshold;
    uint8_t fillColor[4] = {255, 255, 255, 255};
    uint8_t fillYuv[3] = {};
    bool isFillTransparent = false;

    std::unique_ptr<StepRead> steps;
    std::unique_ptr<SaveRun> save;
    bool isSaving = false;
    bool isCreatingSave = false;
    uint32_t saveTypeDefault = 0;
    std::vector<uint8_t> exif;

    // Settings that outlive a source.
    bool hasCacheFile = false;
    __tag_size screen = {};
    uint32_t screenColor = 0x16000777;
    bool hasScreenColor = false;
    bool hasCache = false;
    uint32_t cacheMemory = 0;
    uint32_t processMode = 3;  // bit 0: reads into YUV are allowed
    MIMGProgressProc progress = nullptr;
    void* progressUser = nullptr;
    uint32_t joinableStrips = 0;  // a save writes a strip of a larger picture,
    uint32_t wholeHeight = 0;     // which is this high

    struct Listener {
        MIMGListenerProc call;
        void* user;
    };
    std::vector<Listener> listeners;
    uint32_t changes = 0;

    // Edits have to wait.
    bool isBusy() const { return isReleased || isSaving; }
    void notify() {
        ++changes;
        for (const Listener& listener : listeners)
            if (listener.call(1, 0, listener.user) != 0) return;
    }

    MIMGSession();
    ~MIMGSession();
};

// Calls what needs the photo; without one the answer is 2.
template <class Call>
Result withPhoto(MIMG_HANDLE image, Call call) {
    return image && image->photo ? call(*image->photo) : kBadArgument;
}

// Only a partial opacity is blended by the handle: the photo either draws or doesn't.
void applyOpacity(MIMGSession& session);

// Lies on its side: work goes by columns then.
bool isOnItsSide(const MBImgDO& photo);

// The screen-size copies as one piece of work may use them. Afterwards they are as they were.
class BackupUse {
public:
    BackupUse(MBImgDO* photo, bool use, bool update) : m_photo(photo) {
        if (!photo) return;
        m_use = std::exchange(photo->backups.use, use);
        m_update = std::exchange(photo->backups.update, update);
    }
    ~BackupUse() {
        if (!m_photo) return;
        m_photo->backups.use = m_use;
        m_photo->backups.update = m_update;
    }
    BackupUse(const BackupUse&) = delete;
    BackupUse& operator=(const BackupUse&) = delete;

private:
    MBImgDO* m_photo;
    bool m_use = true, m_update = true;
};
