/*
 * Keeps size, orientation and time of change for each photo path, so that a file is opened once
 * and later questions are answered from memory. The getters go through factsOf(), which calls
 * read() when the map has no size for the path; RefreshFile() reads in any case. One lock guards
 * the map and is held during the reading. The component manager made in the constructor supplies
 * the JPEG and PNG decoders that read() needs.
 */
#include "Kv4Prj/framework/file_info.h"

#include <ctime>

#include "Kv4Prj/framework/log.h"
#include "foundation/wide_string.h"
#include "imagelib/bitmap/bitmap.h"
#include "imagelib/components/manager.h"
#include "imagelib/exif/exif.h"

namespace {

constexpr uint32_t kOrientationTag = 274;
constexpr int32_t kTurnedRight = 6, kTurnedLeft = 8;

// The C library counts years from 1900 and months from 0, so 113 and 2 become 2013 and 3. A time
// that can't be converted gives all zeros.
_SYSTEMTIME localTime(time_t seconds) {
    tm local;
    if (!localtime_r(&seconds, &local)) return {};
    const auto field = [](int value) { return static_cast<uint16_t>(value); };
    return {field(local.tm_year + 1900), field(local.tm_mon + 1), field(local.tm_wday), field(local.tm_mday),
            field(local.tm_hour),        field(local.tm_min),     field(local.tm_sec),  0};
}

// Gives 0 both when there is no Exif data and when it lacks the tag.
int32_t readOrientation(ZMCMHandle components, MStreamHandle stream) {
    MdExifHandle exif = nullptr;
    if (MdExifCreate(components, stream, &exif) != kOk || !exif) return 0;
    uint16_t orientation = 0;
    int32_t size = sizeof orientation;
    const bool found = MdExifGetFieldData(exif, kOrientationTag, &orientation, &size) == kOk;
    MdExifDestroy(exif);
    return found ? orientation : 0;
}

}  // namespace

CFileInfoCacheImp::CFileInfoCacheImp() {
    ZMCM_Create(nullptr, &m_components);
    ZMCM_RegisterEx(m_components, kJpegDecoder, kTypeDecoder, kSubtypeJpeg, kPriorityBuiltIn, MDecoder_ZJL2Create);
    ZMCM_RegisterEx(m_components, kPngDecoder, kTypeDecoder, kSubtypePng, kPriorityBuiltIn, MDecoder_PNGCreate2);
    ZMCM_RegisterEx(m_components, kJpegEncoder, kTypeEncoder, kSubtypeJpeg, kPriorityBuiltIn, MEncoder_ZJL2Create);
}

CFileInfoCacheImp::~CFileInfoCacheImp() { ZMCM_Destroy(m_components); }

CFileInfoCacheImp::Facts CFileInfoCacheImp::read(const char16_t* path) const {
    Facts facts;
    if (MFileInfo file; MGetFileInfoW(&file, path)) facts.modified = localTime(file.modified);

    const MStreamHandle stream = MStreamOpenFromFileW(path, kOpenToRead);
    if (!stream) return facts;
    if (MImgFileInfo picture; MdGetImgFileInfo(m_components, stream, &picture) == kOk)
        facts.size = {static_cast<int32_t>(picture.width), static_cast<int32_t>(picture.height)};
    // Reading the size has moved the stream, and the Exif reader has to start from the beginning.
    MStreamSeek(stream, kFromStart, 0);
    facts.orientation = readOrientation(m_components, stream);
    MStreamClose(stream);
    return facts;
}

CFileInfoCacheImp::Facts CFileInfoCacheImp::factsOf(const char16_t* path) {
    if (!path) return {};
    const CSimpleLock guard(&m_lock);
    // Adds an entry even when the file turns out to be unreadable. The caller gets a copy, which
    // stays valid when another thread changes the map.
    Facts& facts = m_files[path];
    // Also a file that was unreadable before: it may have been on its way from the cloud.
    if (facts.size == __tag_size{}) facts = read(path);
    return facts;
}

bool CFileInfoCacheImp::IsFileNameInCache(const char16_t* path) {
    const CSimpleLock guard(&m_lock);
    return path && m_files.contains(path);
}

// IsFileNameInCache() and RefreshFile() take the lock again on the same thread, so m_lock must
// allow that. The result is true even for an unreadable file, since its path is stored.
bool CFileInfoCacheImp::AddFile(const char16_t* path) {
    const CSimpleLock guard(&m_lock);
    return IsFileNameInCache(path) || RefreshFile(path);
}

bool CFileInfoCacheImp::RefreshFile(const char16_t* path) {
    if (!path) return false;
    const CSimpleLock guard(&m_lock);
    m_files[path] = read(path);
    return true;
}

bool CFileInfoCacheImp::RemoveFile(const char16_t* path) {
    const CSimpleLock guard(&m_lock);
    return path && m_files.erase(path) > 0;
}

__tag_size CFileInfoCacheImp::GetImgFileDimensionAfterExifRotate(const char16_t* path) {
    const Facts facts = factsOf(path);
    ZEL_LOG(LogPriority::Debug, kFrameworkTag, "Orientation = %d", facts.orientation);
    const bool turned = facts.orientation == kTurnedRight || facts.orientation == kTurnedLeft;
    // A photo stored as 40 x 30 with orientation 6 is shown as 30 x 40.
    return turned ? __tag_size{facts.size.cy, facts.size.cx} : facts.size;
}

double CFileInfoCacheImp::GetImgFileRatio(const char16_t* path) {
    const __tag_size size = GetImgFileDimensionAfterExifRotate(path);
    // An unreadable file has size 0 x 0, and the 1.0 avoids dividing by it.
    return size.cx > 0 && size.cy > 0 ? static_cast<double>(size.cx) / size.cy : 1.0;
}

bool CFileInfoCacheImp::GetCreateTime(const char16_t* path, _SYSTEMTIME& time) {
    if (!path) return false;
    // This is the time of the last change, as read() stores it.
    time = factsOf(path).modified;
    return true;
}
