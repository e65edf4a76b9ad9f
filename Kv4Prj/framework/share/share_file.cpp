// The share file: a JPEG that carries a packed folder of page images, sounds and their description.

#include <algorithm>
#include <array>
#include <cstring>
#include <functional>
#include <list>
#include <memory>
#include <mutex>

#include "Kv4Prj/framework/share/exports.h"
#include "Kv4Prj/framework/share/page_pictures.h"
#include "Kv4Prj/framework/share/share_folder.h"
#include "Kv4Prj/framework/share/share_order.h"
#include "foundation/file_in_jpeg.h"
#include "foundation/pack_file.h"
#include "platform/bytes.h"
#include "platform/new_file.h"
#include "platform/platform.h"
#include "platform/rect.h"
#include "platform/text.h"

using namespace ProjectEngine;

namespace {

constexpr char kFileList[] = "FileList";

// The same for every kind of book.
constexpr std::pair<const char*, const char*> kFileInfo[] = {
    {"ModuleID", "91"},         {"HasSpeadCover", "1"}, {"HasChangeCover2Page", "1"},
    {"HasInCover", "1"},        {"IsButterfly", "0"},   {"IsCardForMergeFullOnePage", "0"},
    {"CardCoverW", "0.000000"}, {"CardCoverH", "0"},    {"IsQBook", "0"},
};

// The longest texts made here, such as ScrapBook_%03d.jpg with an 11-character number, take 25
// characters and a terminator. A longer format needs a larger buffer.
std::string numbered(const char* format, int32_t number) {
    char text[40];
    MSSprintf(text, format, number);
    return text;
}

std::string textOf(const char* path) { return path ? path : ""; }

// kNotFound when no page is animated.
Result writeAnimation(IKv4Prj* project, const std::string& path) {
    // A null project, a missing document and missing JSON all end as kNotFound. CreateShareFile
    // goes on after that and stops only on kFailed, while SaveAnimationJson answers false to both.
    IProject* document = project ? project->GetPePrj() : nullptr;
    const tagAnimationJsonParam space = {.width = 2048, .height = 1024};
    char16_t* json = document ? document->GetAnimationJson(&space) : nullptr;
    if (!json) {
        logFailure("jsonString null");
        return kNotFound;
    }
    const std::string text = toUtf8(json);
    UtilStrFree(json);
    NewFile file(path);
    MStreamWrite(file.stream(), text.data(), static_cast<uint32_t>(text.size()));
    if (file.commit()) return kOk;
    logFailure("SaveAnimationJson: cannot write the file");
    return kFailed;
}

// Even sides, as video encoders want them.
__tag_size shareSizeOf(IKv4PrjPage& page, int32_t sizeKind) {
    // Every kind other than the two named ones gets the 1024 box.
    const int32_t box = sizeKind == kShare640 ? 640 : sizeKind == kShare320 ? 320 : 1024;
    const __tag_rect cut = page.GetRectWithoutBinding();
    __tag_size size;
    CKv4FrameWork::getFitInSize(box, box, widthOf(cut), heightOf(cut), size.cx, size.cy);
    // An odd side grows by one: a fitted 640 by 427 becomes 640 by 428.
    return {size.cx + size.cx % 2, size.cy + size.cy % 2};
}

// Runs the work through the listener if there is one, and its result becomes ours. The work given
// here must not touch the book: it uses copies, files and values taken beforehand. It also refers
// to the caller's locals, so it has to be finished when OnShareWork returns.
Result withoutBook(IShareListener* listener, const std::function<Result()>& work) {
    return listener ? listener->OnShareWork(work) : work();
}

// The cover's back is one more than the pages, whether or not it has a page of its own.
int32_t sidesOf(IKv4Prj& project) {
    const BookPtr book = asBook(&project);
    // Only a book that is not lay-flat and has no covers goes without the extra side: 20 pages
    // then give 20 sides, otherwise 21.
    const bool isBare = book && !book->IsButterflyBinding() && coversOf(*book) == BookCovers::None;
    return project.GetKvPageCount() + !isBare;
}

// The pictures of one export, and their entries in the description.
class ShareImages {
public:
    ShareImages(ShareFolder& folder, IShareListener* listener, __tag_size size, int32_t quality)
        : m_folder(folder), m_listener(listener), m_size(size), m_quality(quality) {}

    Result save(IKv4Prj& project, const std::string& lastCover) {
        // The three paths are lent to the thread that saves the first photo. Being declared before
        // `saving`, they are destroyed after it, so an early return still joins the thread while
        // they exist.
        const std::u16string square = widePath(heroName(1)), frame = widePath(heroName(2)),
                             screen = widePath(heroName(3));
        SavingFirstPhoto saving(
            project, {.flags = tagHeroImageInfo::kSquare | tagHeroImageInfo::kFrame | tagHeroImageInfo::kScreen,
                      .squareSize = {640, 640},
                      .frameBox = {1024, 1024},
                      .screenBox = {1024, 768},
                      .square = heroFile(square.c_str()),
                      .frame = heroFile(frame.c_str()),
                      .screen = heroFile(screen.c_str())});
        const BookPtr book = asBook(&project);
        const bool isLayFlat = book && book->IsButterflyBinding();
        // Ordinary pages do not depend on the hero images, so they are drawn while the first photo
        // is still being saved. A lay-flat book has to wait first, because its front is a copy of
        // HeroImage2.jpg.
        if (!isLayFlat) ZEL_TRY(savePages(project));
        // A failure here does not fail the export. It leaves the hero entries out of the
        // description and gives a lay-flat book another front.
        const bool heroes = waitFor(saving) == kOk;
        if (isLayFlat) ZEL_TRY(saveSpreads(project, heroes, lastCover));
        // The count is final only now, after the pages or spreads have been listed.
        m_folder.describe(kFileList, "FileCount", numbered("%d", m_listed));
        if (!heroes) logFailure("CreateHeroImage failed");
        for (int32_t hero = 1; heroes && hero <= 3; ++hero)
            m_folder.describe(kFileList, numbered("hero%d", hero), heroName(hero));
        return kOk;
    }

private:
    static std::string heroName(int32_t number) { return numbered("HeroImage%d.jpg", number); }
    static std::string imageName(int32_t number) { return numbered("ScrapBook_%03d.jpg", number); }
    std::u16string widePath(const std::string& name) const { return toUtf16(m_folder.pathOf(name)); }

    template <class Saving>
    Result waitFor(Saving& saving) const {
        return withoutBook(m_listener, [&] { return saving.wait(); });
    }

    // Calls `PagePictures picturesOf(step)` for each step, a few of them ahead of the one that is saved, and
    // `saved(step)` in their order.
    template <class PicturesOf, class Saved>
    Result saveInSteps(int32_t steps, const char* name, PicturesOf picturesOf, Saved saved) {
        // A running thread holds a pointer into its SavingPictures, which therefore can't move. A
        // list builds each one in place and leaves it there when others are added or removed.
        std::list<SavingPictures> saving;
        for (int32_t step = 0, next = 0; step < steps; ++step) {
            // The front of the list is the picture set of `step`. With 3 at once and 5 steps, step
            // 0 starts 0, 1 and 2 and waits for 0; step 1 starts 3, step 2 starts 4, and the last
            // two only wait.
            for (; next < steps && saving.size() < pagesAtOnce(); ++next) {
                if (m_listener) m_listener->OnSharePage(next);
                saving.emplace_back(picturesOf(next));
            }
            // On failure the return destroys the list, which waits for the threads still drawing.
            // A step without pictures fails too, as saveAll() gives kNotReady for it.
            ZEL_TRY(logged(name, waitFor(saving.front())));
            saving.pop_front();
            saved(step);
        }
        return kOk;
    }

    // The front, the pages behind the first, the back.
    Result savePages(IKv4Prj& project) {
        const int32_t pages = project.GetKvPageCount(), sides = sidesOf(project);
        const auto pictureOf = [&](int32_t index) {
            // Index `pages` is the back, one past the last page. It comes up only if sidesOf() has
            // added a side; a bare book stops at pages - 1.
            const bool isCover = index == 0 || index == pages;
            return (isCover ? pictureOfCover : pictureOfPage)(&project, index, m_size,
                                                              widePath(imageName(index)).c_str(), m_quality);
        };
        return saveInSteps(sides, "SaveFile", pictureOf, [&](int32_t index) { list(1, index + 1, sides); });
    }

    // A lay-flat book has no cover: its first photo and a picture of the caller's stand in. Without photos its first
    // spread does.
    Result saveSpreads(IKv4Prj& project, bool heroes, const std::string& lastCover) {
        const int32_t spreads = project.GetKvPageCount(), steps = spreads + 3;
        // save() has already waited for the hero images, so HeroImage2.jpg is complete when it is
        // copied to ScrapBook_000.jpg. Without heroes, spread 0 is drawn right here, on the
        // calling thread.
        const Result front =
            heroes ? m_folder.copyIn(m_folder.pathOf(heroName(2)), imageName(0))
                   : saveAll(pictureOfPage(&project, 0, m_size, widePath(imageName(0)).c_str(), m_quality));
        if (front != kOk) return coverFailed();
        list(1, 1, steps);
        // Half a spread is half as wide at the same height, so the full width needs double the
        // height. A spread fitted to 1024 by 512 has halves of 512 by 512, asked for here at 1024
        // by 1024.
        const __tag_size half = {m_size.cx, 2 * m_size.cy};
        const auto picturesOf = [&](int32_t index) {
            // Number 0 is the front, so spread 0 takes images 1 and 2, spread 1 takes 3 and 4.
            const std::u16string left = widePath(imageName(2 * index + 1)), right = widePath(imageName(2 * index + 2));
            return picturesOfSpread(&project, index, half, left.c_str(), right.c_str(), m_quality);
        };
        ZEL_TRY(saveInSteps(spreads, "Save cross File", picturesOf, [&](int32_t index) { list(2, index + 2, steps); }));
        // m_listed is now the first free number: with 10 spreads, the front and 20 halves are
        // listed and the last cover becomes ScrapBook_021.jpg.
        if (m_folder.copyIn(lastCover, imageName(m_listed)) != kOk) return coverFailed();
        list(1, steps, steps);
        return kOk;
    }

    // Enters the next images in the description and reports progress. Keys count from 1 and file
    // names from 0, so File001 stands for ScrapBook_000.jpg. It relies on being called in image
    // order, after the files are saved.
    void list(int32_t images, int32_t done, int32_t total) {
        for (; images > 0; --images, ++m_listed)
            m_folder.describe(kFileList, numbered("File%03d", m_listed + 1), imageName(m_listed));
        if (m_listener) m_listener->OnShareProgress(done, total);
    }

    Result logged(const char* step, Result result) const {
        // m_listed moves on only after a step has succeeded, so the path logged is that of the
        // failed step's first image.
        if (result != kOk)
            ZEL_LOG(LogPriority::Error, kFrameworkTag, "%s(%s) failed!", step,
                    m_folder.pathOf(imageName(m_listed)).c_str());
        return result;
    }

    static Result coverFailed() {
        logFailure("Create font cover failed");
        return kNotReady;
    }

    ShareFolder& m_folder;
    IShareListener* m_listener;
    __tag_size m_size;
    int32_t m_quality;
    // Both the number of images listed so far and the file number of the next one.
    int32_t m_listed = 0;
};

// A track that was not given is no failure; its key is simply left out of the description.
Result addTrack(ShareFolder& folder, const std::string& source, const char* key, const char* name) {
    if (source.empty()) return kOk;
    folder.describe(kFileList, key, name);
    return folder.copyIn(source, name);
}

Result addPageSounds(ShareFolder& folder, const std::vector<PageSound>& sounds) {
    for (const PageSound& sound : sounds) {
        // A sound without a path is skipped, along with its duration.
        if (sound.path.empty()) continue;
        const std::string name = numbered("sound_%d.aac", sound.page);
        ZEL_TRY(folder.copyIn(sound.path, name));
        folder.describe("PageSound", numbered("SoundFile_%d", sound.page), name);
        folder.describe("PageSound", numbered("SoundDuration_%d", sound.page), numbered("%d", sound.duration));
    }
    return kOk;
}

// The record before the pack: its size, the number of images, the target's path. All else is 0.
struct alignas(FOJ::_tagInsertHeader) ShareRecord {
    ShareRecord(int32_t images, const std::u16string& target) {
        // The path is stored as little-endian UTF-16 from byte 536 up to the end at 1704, which
        // gives room for 584 units. That bounds the length of the target.
        constexpr size_t kImagesAt = 12, kPathAt = 536;
        storeLittle32(bytes, sizeof bytes);
        storeLittle32(bytes + kImagesAt, images);
        for (size_t unit = 0; unit < target.size(); ++unit) storeLittle16(bytes + kPathAt + 2 * unit, target[unit]);
    }
    uint8_t bytes[1704] = {};
};

Result packInto(const std::string& target, const char* folder, int32_t images) {
    // The pack has the same name for all albums that share into one folder.
    static std::mutex oneAtATime;
    // Held until the pack is deleted, so that a second export can't overwrite or remove a pack
    // that is still being inserted.
    const std::lock_guard guard(oneAtATime);
    // The pack goes beside the target: /a/b.jpg gives /a/ and the pack's name. Without a slash,
    // rfind() gives npos, npos + 1 wraps to 0, and the name stands alone.
    const std::string pack = target.substr(0, target.rfind('/') + 1) + kPackName;
    const std::u16string widePack = toUtf16(pack), wideTarget = toUtf16(target);
    if (const int32_t failure = CKVPackFile().Pack(toUtf16(folder).c_str(), widePack.c_str())) {
        ZEL_LOG(LogPriority::Error, kFrameworkTag, "CreateShareFile: Pack error!, ret=%d, %s, %s", failure,
                pack.c_str(), folder);
        return kFailed;
    }
    const ShareRecord record(images, wideTarget);
    const bool inserted = FOJ::InsertFileOnJpg(wideTarget.c_str(), widePack.c_str(),
                                               reinterpret_cast<const FOJ::_tagInsertHeader*>(record.bytes));
    // The pack is only a step on the way, so it goes whether or not the insertion worked.
    MStreamFileDeleteS(pack.c_str());
    if (!inserted) logFailure("CreateShareFile: InsertFileOnJpg error!");
    return inserted ? kOk : kFailed;
}

}  // namespace

bool CKv4FrameWork::SaveAnimationJson(const char* path) { return path && writeAnimation(m_current, path) == kOk; }

Result CKv4FrameWork::CreateShareFile(const char* target, const char* folder, int32_t quality, int32_t sizeKind,
                                      IShareListener* listener, const char* intro, const char* music, const char* extra,
                                      const char* lastCover, const std::vector<PageSound>& sounds) {
    if (!hasBookAndProducts(*this)) return kNotReady;
    const auto book = share(m_current);
    // The image size comes from the page at index 2 when there are at least 3 pages, otherwise
    // from the first.
    const auto sizePage = adopt(book->QueryKvPage(book->GetKvPageCount() > 2 ? 2 : 0));
    if (!productOf(this, book->GetProductID()) || !sizePage) {
        logFailure(sizePage ? "CreateShareFile: pProduct == MNull" : "CreateShareFile: pBookPage == MNull");
        return kNotReady;
    }
    if (!target || !folder) return kBadArgument;
    // Held until this function returns, so the folder stays claimed through packing and the
    // removal of sources.
    const FolderClaim claim(folder);
    if (!claim) {
        logFailure("CreateShareFile: another book is being shared from this folder");
        return kNotReady;
    }
    const ShareOrder order = {target, folder, textOf(intro), textOf(music), textOf(extra), textOf(lastCover), sounds};
    // Gathered while the book may be used, since checkOrder() runs inside withoutBook().
    const SharedPhotos photos(*book);
    ShareFolder work(folder, order.sources());
    for (const auto& [key, value] : kFileInfo) work.describe("FileInfo", key, value);
    ZEL_TRY(withoutBook(listener, [&] {
        // The order is checked before anything is deleted, so a refused one leaves the earlier
        // export in place. The removal in turn comes before the first copy, as it goes by name and
        // would take the new files too.
        ZEL_TRY(checkOrder(order, photos, *GetKvFileInfoCache()));
        work.removeEarlierExport();
        ZEL_TRY(addTrack(work, order.intro, "SoundFile", "intro.mp3"));
        return addTrack(work, order.music, "MusicFile", "music.mp3");
    }));
    ZEL_TRY(ShareImages(work, listener, shareSizeOf(*sizePage, sizeKind), quality).save(*book, order.lastCover));
    if (writeAnimation(book, work.pathOf("animation.json")) == kFailed) return kFailed;
    // `sides` is worked out in the capture, before the listener gets the work, because it needs
    // the book.
    return withoutBook(listener, [&, sides = sidesOf(*book)] {
        ZEL_TRY(addPageSounds(work, sounds));
        // Has to follow the last describe() call and precede packing, which takes the folder as it
        // is then.
        ZEL_TRY(work.writeDescription());
        ZEL_TRY(packInto(target, folder, sides));
        // Sources handed over are deleted only once the share file is complete; after any earlier
        // failure they are still there.
        for (const std::string& source : order.handedOver()) work.dropSource(source);
        return kOk;
    });
}
