/*
 * Decides whether an export can be made from what its caller gives. checkOrder looks at the places
 * first, then at the files, then at the needed photos, and last at whether a shown photo lies
 * where the export would write; the first of these steps that fails decides the result.
 * SharedPhotos has to be built from the project beforehand, since it says whether a last cover is
 * demanded and which photos are looked at. ShareOrder only refers to the caller's sounds, so that
 * vector must outlive it.
 */
#include "Kv4Prj/framework/share/share_order.h"

#include <algorithm>

#include "Kv4Prj/framework/access.h"
#include "Kv4Prj/framework/log.h"
#include "Kv4Prj/framework/share/share_folder.h"
#include "Kv4Prj/tools/kept_photos.h"
#include "platform/bytes.h"
#include "platform/platform.h"
#include "platform/text.h"

namespace {

// Looks at the size and the first two bytes only, so a picture that is damaged further on still
// passes.
bool isJpeg(const std::string& file) {
    constexpr uint32_t kSmallest = 200;
    uint8_t start[2] = {};
    const MStreamHandle stream = MStreamOpenFromFileS(file.c_str(), kOpenToRead);
    if (!stream) return false;
    // The result is kept in a variable so that the stream is closed on success and on failure
    // alike.
    const bool isRead = MStreamGetSize(stream) >= kSmallest && MStreamRead(stream, start, 2) == 2;
    MStreamClose(stream);
    return isRead && loadBig16(start) == 0xFFD8;
}

Result checkPlaces(const ShareOrder& order) {
    const std::string& target = order.target;
    // Without a slash rfind gives npos, and adding 1 wraps to 0, so the whole target is compared
    // with the pack's name.
    if (toUtf16(target).size() >= kPathUnits || target.substr(target.rfind('/') + 1) == kPackName) return kBadArgument;
    const char* fault = !MIsDirectoryS(order.folder.c_str()) ? "CreateShareFile: hMini == MNull"
                        : !isJpeg(target)                    ? "CreateShareFile: no target"
                        : ShareFolder(order.folder, {}).holds(target)
                            ? "CreateShareFile: the target lies in the work folder"
                            : nullptr;
    if (fault) logFailure(fault);
    return fault ? kFailed : kOk;
}

bool isMissing(const std::string& file) {
    const bool missing = !file.empty() && !MStreamFileExistsS(file.c_str());
    if (missing) ZEL_LOG(LogPriority::Error, kFrameworkTag, "CreateShareFile: %s is missing", file.c_str());
    return missing;
}

Result checkSources(const ShareOrder& order, bool layFlat) {
    const auto soundIsMissing = [](const PageSound& sound) { return isMissing(sound.path); };
    // An empty path doesn't count as missing. The search stops at the first missing file, so the
    // log names just one.
    if (isMissing(order.intro) || isMissing(order.music) || std::ranges::any_of(order.sounds, soundIsMissing))
        return kFailed;
    // Such a book has no cover of its own.
    if (!layFlat || (!order.lastCover.empty() && !isMissing(order.lastCover))) return kOk;
    logFailure("Create font cover failed");
    return kNotReady;
}

// A page without its photo may be what the user wants to show. A book without any of them is not: the memory card is
// out, or the photos are still in the cloud.
Result checkPhotos(const std::vector<CQuvStringW>& photos, IKVFileInfoCache& info) {
    size_t missing = 0;
    for (const CQuvStringW& photo : photos) {
        info.RefreshFile(photo);
        if (info.GetOrgImgFileDimension(photo).cx > 0) continue;
        ++missing;
        ZEL_LOG(LogPriority::Error, kFrameworkTag, "CreateShareFile: the photo %s cannot be read",
                CQuvStringA(photo).View().data());
    }
    // Of three needed photos one or two may be missing, but three give kNotReady. An empty list
    // passes, because then nothing is missing.
    return missing > 0 && missing == photos.size() ? kNotReady : kOk;
}

// Somebody may put the pictures of one export into his next book.
bool wouldReplace(const ShareOrder& order, const std::vector<CQuvStringW>& photos) {
    const ShareFolder folder(order.folder, {});
    return std::ranges::any_of(photos, [&](const CQuvStringW& photo) { return folder.wouldReplace(toUtf8(photo)); });
}

}  // namespace

std::vector<std::string> ShareOrder::handedOver() const {
    std::vector<std::string> files = {intro, music, extra};
    for (const PageSound& sound : sounds) files.push_back(sound.path);
    return files;
}

std::vector<std::string> ShareOrder::sources() const {
    std::vector<std::string> files = handedOver();
    files.push_back(lastCover);
    return files;
}

SharedPhotos::SharedPhotos(IKv4Prj& project) {
    const BookPtr book = asBook(&project);
    // Without a book no last cover is demanded and the list of needed photos stays empty.
    isLayFlat = book && book->IsButterflyBinding();
    if (book) needed = userPhotosIn(*book);
    project.GetUserImgFiles(shown, kShownPhotos);
}

Result checkOrder(const ShareOrder& order, const SharedPhotos& photos, IKVFileInfoCache& photoInfo) {
    ZEL_TRY(checkPlaces(order));
    ZEL_TRY(checkSources(order, photos.isLayFlat));
    ZEL_TRY(checkPhotos(photos.needed, photoInfo));
    if (!wouldReplace(order, photos.shown)) return kOk;
    logFailure("CreateShareFile: a photo of the book would be replaced");
    return kFailed;
}
