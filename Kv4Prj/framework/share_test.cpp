// What a book gives to others: its share file, its thumbnail, its pages as pictures.

#include <linux/capability.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cstring>

#include "Kv4Prj/framework/test_pages.h"
#include "foundation/file_in_jpeg.h"
#include "foundation/pack_file.h"
#include "platform/bytes.h"
#include "testing/exiftool.h"
#include "testing/fixture.h"
#include "testing/full_disk.h"

namespace {

// The caller's files around one export.
struct Export : IShareListener {
    // The folder and a real JPEG as the target have to exist before run(), as the export refuses
    // to begin without them.
    explicit Export(BookShop& shop) : shop(shop) {
        std::filesystem::create_directories(folder);
        writePhoto(target, photoPicture(200, 150));
        before = readFile(target);
    }
    void OnShareProgress(int32_t done, int32_t total) override { progress.emplace_back(done, total); }

    // The content names the file it was written to, so a test can tell which recording arrived
    // under which new name.
    std::string sound(const std::string& name) const {
        writeFile(shop.folder / name, "sound of " + name);
        return shop.folder / name;
    }
    // An empty path is passed as null, so a test leaves a file out by leaving its string empty.
    Result run() {
        const auto text = [](const std::string& path) { return path.empty() ? nullptr : path.c_str(); };
        return shop.framework->CreateShareFile(text(target), text(folder), 95, kShare320, this, text(intro),
                                               text(music), text(extra), text(lastCover), sounds);
    }
    // Sorted, because a directory is listed in no particular order and the tests compare whole
    // lists.
    std::vector<std::string> files() const {
        std::vector<std::string> names;
        for (const auto& entry : std::filesystem::directory_iterator(folder)) names.push_back(entry.path().filename());
        std::ranges::sort(names);
        return names;
    }

    // Has to stay before the folder and the target: members are initialised in the order of their
    // declaration, and both are made from the shop.
    BookShop& shop;
    std::string folder = shop.folder / "work", target = shop.folder / "share.jpg";
    std::string intro, music, extra, lastCover;
    std::vector<PageSound> sounds;
    std::string before;
    std::vector<std::pair<int32_t, int32_t>> progress;
};

}  // namespace

// Each case starts from a complete export and spoils one thing. Afterwards the target and the
// recordings must have the bytes that they had before the run.
TEST(ShareFile, OfAFailedExportLosesNothing) {
    struct Case {
        const char* why;
        Result result;
        void (*spoil)(Export& share);
        BookKind kind = BookKind::Printed;
        // The limit that is in force while the export runs. RLIM_INFINITY, the default, means that
        // there is none.
        rlim_t disk = RLIM_INFINITY;
    };
    // Enough for each page image but too little for the pack that holds them together. The count
    // of progress reports below notices when this number no longer fits the pages.
    constexpr rlim_t kRoomForPages = 12000;
    const Case cases[] = {
        {"no target", kFailed, [](Export& e) { std::filesystem::remove(e.target); }},
        {"a target that is no JPEG", kFailed, [](Export& e) { writeFile(e.target, std::string(500, 'x')); }},
        {"a target of a few bytes", kFailed, [](Export& e) { writeFile(e.target, "\xff\xd8\xff"); }},
        {"no work folder", kFailed, [](Export& e) { std::filesystem::remove(e.folder); }},
        {"the target in the work folder", kFailed,
         [](Export& e) {
             std::filesystem::rename(e.target, e.folder + "/share.jpg");
             e.target = e.folder + "/share.jpg";
         }},
        {"a target named as the pack", kBadArgument,
         [](Export& e) {
             std::filesystem::rename(e.target, e.shop.folder / "share_temp.jpg");
             e.target = e.shop.folder / "share_temp.jpg";
         }},
        {"a missing page sound", kFailed,
         [](Export& e) {
             e.sounds.push_back({e.shop.folder / "gone.aac", 3, 5});
         }},
        {"a missing music", kFailed, [](Export& e) { e.music = e.shop.folder / "gone.mp3"; }},
        {"no photo that can be read", kNotReady,
         [](Export& e) {
             for (const CQuvStringW& photo : e.shop.photos) std::filesystem::remove(toUtf8(photo));
         }},
        {"a disk without room for a page", kFailed, [](Export&) {}, BookKind::Printed, 1000},
        {"a disk without room for the pack", kFailed, [](Export&) {}, BookKind::Printed, kRoomForPages},
        {"no last cover", kNotReady, [](Export&) {}, BookKind::LayFlat},
        {"a missing last cover", kNotReady, [](Export& e) { e.lastCover = e.shop.folder / "gone.jpg"; },
         BookKind::LayFlat},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.why);
        // A new shop for each case, so that nothing spoiled in one is left for the next.
        BookShop shop({.kind = c.kind, .cells = {1, 1}, .photos = 2});
        ASSERT_NE(shop.create(), nullptr);
        Export share(shop);
        share.intro = share.sound("intro.wav");
        share.music = share.sound("music.wav");
        share.extra = share.sound("extra");
        share.sounds = {{share.sound("page.aac"), 2, 7}};
        // Listed before the spoiling, because a case may point the order at another file. The real
        // recordings must survive then too.
        const std::vector<std::string> recordings = {share.intro, share.music, share.extra, share.sounds[0].path};
        // Comes after the order is filled, since some cases replace the music or add to the
        // sounds, and a later assignment would undo that.
        c.spoil(share);
        // Read only now, because some cases overwrite, move or delete the target. It has to stay
        // as the export found it, not as it was first written.
        const std::string target = readFile(share.target), earlierPage = share.folder + "/ScrapBook_009.jpg";
        writeFile(earlierPage, "of the last export");
        // Asked and not assumed: in the case without a work folder there is no place for this
        // page.
        const bool hadEarlierPage = std::filesystem::exists(earlierPage);
        {
            // The limit ends with this block, so that the checks after it run without one.
            const FullDisk limit(c.disk);
            EXPECT_EQ(share.run(), c.result);
        }
        EXPECT_EQ(readFile(share.target), target);
        // An order that is refused at the start leaves the earlier page alone. A full disk shows
        // only later, when the earlier export has already been removed.
        EXPECT_EQ(std::filesystem::exists(earlierPage), hadEarlierPage && c.disk == RLIM_INFINITY);
        for (const std::string& recording : recordings)
            EXPECT_EQ(readFile(recording), "sound of " + recording.substr(recording.rfind('/') + 1));
        if (c.disk == kRoomForPages) {
            // One report for each page and one more: the images were finished, so it was the pack
            // that failed.
            EXPECT_EQ(share.progress.size(), size_t(shop.book()->GetKvPageCount()) + 1) << "the pages did not fit";
        }
        // In one case the target itself has this name and rightly still exists.
        if (share.target != shop.folder / "share_temp.jpg") {
            EXPECT_FALSE(std::filesystem::exists(shop.folder / "share_temp.jpg"));
        }
    }
}

namespace {

// The picture's middle shows the photo of that number; -1 is any other.
int photoAtCentre(const Picture& picture, int photos) {
    // Takes the first photo whose colour matches, so it tells photos apart only as long as their
    // colours differ.
    for (int photo = 0; photo < photos; ++photo)
        if (hasColor(picture, picture.width / 2, picture.height / 2, BookFiles::colorOf(photo))) return photo;
    return -1;
}

// The buffer holds 39 characters and the terminator; snprintf cuts longer text, and the names used
// here are shorter.
std::string numbered(const char* format, int number) {
    char text[40];
    std::snprintf(text, sizeof text, format, number);
    return text;
}

// Decodes the picture so that pixels can be compared: the share file gets a pack put into it,
// which changes its bytes but must not change what it shows. The path stands in single quotes and
// so may not contain one.
std::string pixelsOfJpeg(const std::string& path) { return outputOf("djpeg -ppm '" + path + "'"); }

// Room for the header that is read back from the share file: 4 bytes of size and 1700 others make
// the 1704 that the first field states. The test reads it by offsets and needs no field names.
struct ShareRecord {
    uint32_t size = 1704;
    uint8_t rest[1700] = {};
};

struct SharedBook {
    BookKind kind;
    std::vector<int> photos;  // at the middle of each page image
    // Left at zero for the lay-flat book, whose first and last image are not measured.
    __tag_size outside;       // the first and the last image
    std::pair<int32_t, int32_t> lastProgress;
    bool heroes;
};

}  // namespace

// Exports a book of each kind, then checks the images, the description and the header, and unpacks
// the share file to compare it with the work folder.
TEST(ShareFile, CarriesTheWholeBook) {
    // The position in the list is the number of the image, and -1 stands for one whose middle
    // shows no photo. The lay-flat book has two images for each of its seven photos, one in front
    // and one at the end, which makes 16, while its progress still ends at 10.
    const SharedBook cases[] = {
        {BookKind::Printed, {0, -1, 1, 2, 3, 4, 5, 6, -1, -1}, {320, 320}, {10, 10}, true},
        {BookKind::Hard, {-1, -1, 0, 1, 2, 3, 4, 5, 6, -1, -1, -1, -1}, {310, 320}, {13, 13}, false},
        {BookKind::Window, {-1, -1, 0, 1, 2, 3, 4, 5, 6, -1, -1, -1, -1}, {310, 320}, {13, 13}, false},
        {BookKind::LayFlat, {0, 0, 0, 1, 1, 2, 2, 3, 3, 4, 4, 5, 5, 6, 6, -1}, {}, {10, 10}, true},
    };
    for (const SharedBook& c : cases) {
        SCOPED_TRACE(uint32_t(c.kind));
        BookShop shop({.kind = c.kind, .cellsFillPage = true});
        ASSERT_NE(shop.create(), nullptr);
        const int32_t pages = shop.book()->GetKvPageCount();
        Export share(shop);
        share.lastCover = shop.folder / "last.jpg";
        writePhoto(share.lastCover, plainPicture(64, 64, kWhite));
        // Decoded before the run, which rewrites the target.
        const std::string pixels = pixelsOfJpeg(share.target);
        ASSERT_EQ(share.run(), kOk);

        EXPECT_EQ(pixelsOfJpeg(share.target), pixels);
        EXPECT_FALSE(std::filesystem::exists(shop.folder / "share_temp.jpg"));
        EXPECT_EQ(share.progress.back(), c.lastProgress);
        for (size_t index = 0; index < c.photos.size(); ++index) {
            const Picture picture = readPhoto(share.folder + numbered("/ScrapBook_%03d.jpg", int(index)));
            EXPECT_EQ(photoAtCentre(picture, int(shop.photos.size())), c.photos[index]) << "image " << index;
            // Of a hard cover the back shows twice. A lay-flat book's first and last image are copies of other files.
            const bool ends = index == 0 || index + 1 == c.photos.size(), hard = c.outside.cx == 310;
            if (ends && c.kind == BookKind::LayFlat) continue;
            // Of the 13 images of a hard cover, numbers 0, 11 and 12 are 310 wide and the others
            // 320. For the printed book both sizes are the same.
            const __tag_size expected =
                ends || (hard && index + 2 == c.photos.size()) ? c.outside : __tag_size{320, 320};
            EXPECT_EQ((__tag_size{picture.width, picture.height}), expected) << "image " << index;
        }
        const std::string info = readFile(share.folder + "/info.ini");
        // The line break belongs to the search: without it a count of 1 would also be found in
        // FileCount=10.
        EXPECT_NE(info.find(numbered("FileCount=%d\n", int(c.photos.size()))), info.npos) << info;
        EXPECT_EQ(info.find("hero3=HeroImage3.jpg") != info.npos, c.heroes);
        EXPECT_EQ(std::filesystem::exists(share.folder + "/HeroImage3.jpg"), c.heroes);

        // The pack inside is the folder, byte for byte.
        alignas(FOJ::_tagInsertHeader) ShareRecord record;
        // The pack is first taken out of the picture into a file of its own and then unpacked into
        // an empty folder, so that whatever lies there came from the pack.
        const std::string pack = shop.folder / "pack", unpacked = shop.folder / "unpacked";
        std::filesystem::create_directories(unpacked);
        ASSERT_TRUE(
            FOJ::GetFileOnJpg(wide(share.target), wide(pack), reinterpret_cast<FOJ::_tagInsertHeader*>(&record)));
        ASSERT_EQ(CKVPackFile().UnPack(wide(pack), wide(unpacked)), 0);
        for (const std::string& name : share.files())
            EXPECT_EQ(readFile(unpacked + "/" + name), readFile(share.folder + "/" + name)) << name;
        // The loop finds files that the pack lacks or has changed; the count finds those that it
        // has too many.
        EXPECT_EQ(std::distance(std::filesystem::directory_iterator(unpacked), {}), std::ssize(share.files()));
        // Read byte by byte as little-endian numbers, so the check pins the layout in the file and
        // not that of a struct in memory.
        const auto* bytes = reinterpret_cast<const uint8_t*>(&record);
        EXPECT_EQ(loadLittle32(bytes), 1704u);
        EXPECT_EQ(loadLittle32(bytes + 12), uint32_t(pages) + 1);
        std::u16string path;
        // The path is stored from byte 536 on in UTF-16, two bytes a unit, and ends at a unit of
        // zero.
        for (size_t at = 536; loadLittle16(bytes + at) != 0; at += 2) path += char16_t(loadLittle16(bytes + at));
        EXPECT_EQ(toUtf8(path), share.target);
    }
}

// With two pages and no cover file there are just two images: number 0 shows photo 0, number 1
// shows photo 1, and the total reported is 2 instead of the page count plus one.
TEST(ShareFile, HasEachPageOfACardOnce) {
    BookShop shop({.cells = {1, 1}, .photos = 2, .minPages = 2, .maxPages = 2, .cellsFillPage = true});
    // Has to go before create(), so that the book is made without it.
    std::filesystem::remove(shop.coverFile());
    ASSERT_NE(shop.create(), nullptr);
    Export share(shop);
    ASSERT_EQ(share.run(), kOk);
    EXPECT_EQ(share.progress, (std::vector<std::pair<int32_t, int32_t>>{{1, 2}, {2, 2}}));
    for (const int page : {0, 1})
        EXPECT_EQ(photoAtCentre(readPhoto(share.folder + numbered("/ScrapBook_%03d.jpg", page)), 2), page);
}

// Its first photo stands for the cover that it doesn't have.
TEST(ShareFile, OfALayFlatBookBeginsWithAnyPhotoThatItHas) {
    // The photos are taken away from the first on. With one gone or taken out, photo 1 moves to
    // the front and the image is 160 x 45; with none of the three left it shows no photo and is
    // 320 x 160.
    const struct {
        const char* why;
        int gone, taken;  // photos whose files are gone, and that were taken out of the book, from the first on
        int front;
        __tag_size size;
    } cases[] = {
        {"the first file is gone", 1, 0, 1, {160, 45}},
        {"its first spread is a title page", 0, 1, 1, {160, 45}},
        {"it has no photo at all", 0, 3, -1, {320, 160}},
    };
    for (const auto& [why, gone, taken, front, size] : cases) {
        SCOPED_TRACE(why);
        BookShop shop({.kind = BookKind::LayFlat, .photos = 3});
        ASSERT_NE(shop.create(), nullptr);
        // Deleted after the book was made, so the book still refers to a file that is no longer
        // there.
        for (int photo = 0; photo < gone; ++photo) std::filesystem::remove(toUtf8(shop.photos[photo]));
        // Here the file stays, but the cell gets the demo picture, which must not be taken for a
        // photo of the user.
        for (int photo = 0; photo < taken; ++photo)
            cellsOf(*pageAt(*shop.book(), photo))[0]->SetLayerFileName(CKvPath::GetDemoPicFile());
        Export share(shop);
        // A lay-flat book is refused without a last cover that exists. Any picture does, and the
        // target is at hand.
        share.lastCover = share.target;
        ASSERT_EQ(share.run(), kOk);
        const Picture picture = readPhoto(share.folder + "/ScrapBook_000.jpg");
        EXPECT_EQ(photoAtCentre(picture, 3), front);
        EXPECT_EQ((__tag_size{picture.width, picture.height}), size);
    }
}

TEST(ShareFile, NamesThePhotosThatAreMissing) {
    BookShop shop({.photos = 3});
    ASSERT_NE(shop.create(), nullptr);
    std::filesystem::remove(toUtf8(shop.photos[1]));
    Export share(shop);
    // One missing photo of three is no reason to fail, so the export succeeds and only the log
    // tells of it.
    const std::string log = logOf([&] { EXPECT_EQ(share.run(), kOk); });
    EXPECT_NE(log.find("the photo " + toUtf8(shop.photos[1]) + " cannot be read"), log.npos);
    // A photo that can be read must not be named as well.
    EXPECT_EQ(log.find("the photo " + toUtf8(shop.photos[0])), log.npos);
}

// Several pages are drawn at the same time, from copies.
TEST(ShareFile, ShowsEachPageAsItLooksAlone) {
    BookShop shop({.photos = 12});
    ASSERT_NE(shop.create(), nullptr);
    Export share(shop);
    ASSERT_EQ(share.run(), kOk);
    const std::string alone = shop.folder / "alone.jpg";
    for (int index = 1; index < shop.book()->GetKvPageCount(); ++index) {
        // Size and quality have to be those that the export uses, 320 x 320 and 95, because the
        // files are compared byte for byte.
        ASSERT_EQ(shop.framework->SaveToFile(index, {320, 320}, wide(alone), 95), kOk);
        EXPECT_EQ(readFile(share.folder + numbered("/ScrapBook_%03d.jpg", index)), readFile(alone)) << index;
    }
}

TEST(ShareFile, ReportsThePagesBeforeOneThatFails) {
    BookShop shop({.photos = 12});
    ASSERT_NE(shop.create(), nullptr);
    Export share(shop);
    // A folder under this name keeps the fourth image from being written.
    std::filesystem::create_directory(share.folder + "/ScrapBook_003.jpg");
    EXPECT_EQ(share.run(), kFailed);
    const int32_t images = shop.book()->GetKvPageCount() + 1;
    // Images 0, 1 and 2 are reported as 1, 2 and 3, in order and without gaps, even though pages
    // are drawn at the same time. Nothing is reported after the one that fails.
    EXPECT_EQ(share.progress, (std::vector<std::pair<int32_t, int32_t>>{{1, images}, {2, images}, {3, images}}));
}

TEST(ShareFile, IsDescribed) {
    // Cells that the template leaves to the application, which animates them.
    BookShop shop({.cells = {0, 0, 0, 0}, .onEveryPage = R"(objt{ name{walk} otyp{#2} tran{@m(1/2400, 1/2400, 0, 0)}
        subs{ imgi{} rctm{ tran{@m(900, 600, 0, 0)} } } })"});
    // A name outside ASCII, written as UTF-8 bytes, to see that it comes through to animation.json
    // whole. It is set before create(), as the book is made from this list.
    shop.photos[1] = shop.addPhoto("\xE6\xB5\xB7\xE8\xBE\xB9.jpg", 1);
    ASSERT_NE(shop.create(), nullptr);
    Export share(shop);
    share.intro = share.sound("intro.wav");
    share.music = share.sound("music.wav");
    share.extra = share.sound("extra");
    // The second sound has a duration but no file, so the description below has no lines for page
    // 4.
    share.sounds = {{share.sound("page.aac"), 3, 7}, {"", 4, 8}};
    ASSERT_EQ(share.run(), kOk);

    // Compared as a whole, so the order of sections and keys counts too. The keys count from 1 and
    // the images from 0: File001 is ScrapBook_000.jpg.
    EXPECT_EQ(readFile(share.folder + "/info.ini"), R"([FileInfo]
ModuleID=91
HasSpeadCover=1
HasChangeCover2Page=1
HasInCover=1
IsButterfly=0
IsCardForMergeFullOnePage=0
CardCoverW=0.000000
CardCoverH=0
IsQBook=0
[FileList]
SoundFile=intro.mp3
MusicFile=music.mp3
File001=ScrapBook_000.jpg
File002=ScrapBook_001.jpg
File003=ScrapBook_002.jpg
File004=ScrapBook_003.jpg
File005=ScrapBook_004.jpg
File006=ScrapBook_005.jpg
File007=ScrapBook_006.jpg
File008=ScrapBook_007.jpg
File009=ScrapBook_008.jpg
File010=ScrapBook_009.jpg
FileCount=10
hero1=HeroImage1.jpg
hero2=HeroImage2.jpg
hero3=HeroImage3.jpg
[PageSound]
SoundFile_3=sound_3.aac
SoundDuration_3=7
)");
    // Only the name changes, not the content: intro.wav is copied as intro.mp3 without being
    // converted, and the page sound takes the number of its page.
    EXPECT_EQ(readFile(share.folder + "/intro.mp3"), "sound of intro.wav");
    EXPECT_EQ(readFile(share.folder + "/sound_3.aac"), "sound of page.aac");
    // After a success the files that were handed over are gone, also the extra one. The failing
    // exports above keep theirs.
    for (const std::string& handedOver : {share.intro, share.music, share.extra, share.sounds[0].path})
        EXPECT_FALSE(std::filesystem::exists(handedOver)) << handedOver;

    const std::string json = share.folder + "/animation.json";
    // jq picks the first id of each entry and prints them on one line, so this checks both how
    // many entries there are and their order.
    EXPECT_EQ(outputOf("jq -c '[.animationlist[].pidlist[0]]' '" + json + "'"),
              "[\"5\",\"7\",\"9\",\"11\",\"13\",\"15\"]\n");
    // jq prints characters outside ASCII as they are, so the name is found whether the file has it
    // plain or escaped.
    EXPECT_NE(outputOf("jq '.' '" + json + "'").find("\xE6\xB5\xB7\xE8\xBE\xB9.jpg"), std::string::npos);
}

TEST(ShareFile, HoldsNothingOfAnEarlierExport) {
    BookShop shop({.photos = 12});
    ASSERT_NE(shop.create(), nullptr);
    Export first(shop);
    first.music = first.sound("music.wav");
    // Page 11 exists only in the first, longer book, so the second export has no sound of its own
    // that would replace this one.
    first.sounds = {{first.sound("page.aac"), 11, 7}};
    ASSERT_EQ(first.run(), kOk);
    // A leftover with a name of the export's own has to go, while notes.txt, which no export
    // writes, has to stay.
    writeFile(first.folder + "/.new-left", "by a killed export");
    writeFile(first.folder + "/notes.txt", "the user's own");

    // The smaller book is made in the same shop and therefore exports to the same work folder,
    // where the pages of the larger one still lie.
    shop.photos.resize(2);
    ASSERT_NE(shop.create(), nullptr);
    Export second(shop);
    ASSERT_EQ(second.run(), kOk);
    std::vector<std::string> expected = {"HeroImage1.jpg", "HeroImage2.jpg", "HeroImage3.jpg", "info.ini", "notes.txt"};
    // Runs up to and including the page count, as there is one image more than pages.
    for (int32_t image = 0; image <= shop.book()->GetKvPageCount(); ++image)
        expected.push_back(numbered("ScrapBook_%03d.jpg", image));
    std::ranges::sort(expected);
    EXPECT_EQ(second.files(), expected);
}

TEST(ShareFile, ReplacesNoPhotoOfItsBook) {
    BookShop shop({.photos = 3});
    // Made before the book, because it creates the work folder that the photo is moved into.
    Export share(shop);
    const std::string picture = share.folder + "/ScrapBook_001.jpg";
    std::filesystem::rename(toUtf8(shop.photos[2]), picture);
    // The list has to follow the move before create(), so that the book refers to the picture in
    // the work folder.
    shop.photos[2] = wide(picture);
    ASSERT_NE(shop.create(), nullptr);
    const std::string before = readFile(picture);
    // The export would write its own ScrapBook_001.jpg over the photo, so it has to refuse before
    // it removes or draws anything.
    EXPECT_EQ(share.run(), kFailed);
    EXPECT_EQ(readFile(picture), before);
}

// The recordings may lie in the work folder already, under the names that they shall have there.
TEST(ShareFile, TakesSoundsFromTheWorkFolder) {
    BookShop shop({.photos = 2});
    ASSERT_NE(shop.create(), nullptr);
    Export share(shop);
    share.intro = share.folder + "/intro.mp3";
    // The first sound already has its final name and must not be lost by being copied onto itself
    // or cleared away as a leftover. The second one still has to become sound_2.aac.
    share.sounds = {{share.folder + "/sound_1.aac", 1, 5}, {share.folder + "/recorded.aac", 2, 5}};
    writeFile(share.intro, "intro");
    writeFile(share.sounds[0].path, "first");
    writeFile(share.sounds[1].path, "second");
    ASSERT_EQ(share.run(), kOk);
    // Joined into one string, so that an emptied, missing or exchanged recording shows at once.
    EXPECT_EQ(readFile(share.intro) + readFile(share.sounds[0].path) + readFile(share.folder + "/sound_2.aac"),
              "introfirstsecond");
}

namespace {

// As root a process opens every file; here it may open only what its rights allow. So may threads that it starts.
class OwnRightsOnly {
public:
    OwnRightsOnly() {
        syscall(SYS_capget, &m_header, m_before);
        // Version 3 of the interface splits the capabilities over two structs of 32 bits each.
        // Both that are cleared here have numbers below 32 and so are in the first.
        __user_cap_data_struct less[] = {m_before[0], m_before[1]};
        // Only the effective set is reduced. The permitted set keeps both rights, without which
        // the destructor could not take them back.
        less[0].effective &= ~(1u << CAP_DAC_OVERRIDE | 1u << CAP_DAC_READ_SEARCH);
        syscall(SYS_capset, &m_header, less);
    }
    ~OwnRightsOnly() { syscall(SYS_capset, &m_header, m_before); }

private:
    // The 0 means the calling thread.
    __user_cap_header_struct m_header = {_LINUX_CAPABILITY_VERSION_3, 0};
    __user_cap_data_struct m_before[2] = {};
};

// What spoil gets is the path of a good photo that exists; the function replaces, cuts, locks or
// deletes it.
struct BadPhoto {
    const char* why;
    void (*spoil)(const std::string& path);
};

const BadPhoto kBadPhotos[] = {
    {"too large",
     [](const std::string& path) {
         // Its header claims 16384 x 16384 pixels. The checksum is that of these numbers.
         const std::string small = path + ".png";
         writePhoto(small, plainPicture(4, 4, kRed));
         // The length is given because the text contains zero bytes, which would end it early.
         const std::string size("\0\0\x40\0\0\0\x40\0\x08\x02\0\0\0\x26\xaa\x87\xd3", 17);
         // In a PNG the width begins at byte 16, after 8 bytes of signature, 4 of length and 4 of
         // chunk type. Width, height, five bytes of format and the checksum make the 17 that are
         // replaced; with a wrong checksum the file would be refused for that and not for its
         // size.
         writeFile(path, readFile(small).replace(16, size.size(), size));
     }},
    {"4:1:1", [](const std::string& path) { writeFile(path, readFile(fixturePath("411.jpg"))); }},
    {"coded arithmetically", [](const std::string& path) { writeFile(path, readFile(fixturePath("arithmetic.jpg"))); }},
    {"CMYK", [](const std::string& path) { writeFile(path, readFile(fixturePath("cmyk_header.jpg"))); }},
    {"empty", [](const std::string& path) { writeFile(path, ""); }},
    {"cut after the header",
     [](const std::string& path) {
         const std::string photo = readFile(path);
         // FF DA begins the scan. Twenty bytes from there keep its header and hardly any picture
         // data, so the size can still be read but the picture cannot.
         writeFile(path, photo.substr(0, photo.find("\xFF\xDA") + 20));
     }},
    {"deleted", [](const std::string& path) { std::filesystem::remove(path); }},
    {"a folder",
     [](const std::string& path) {
         // Removed first, since a folder cannot be created where a file of that name exists.
         std::filesystem::remove(path);
         std::filesystem::create_directory(path);
     }},
    {"without rights", [](const std::string& path) { chmod(path.c_str(), 0); }},
    {"a text", [](const std::string& path) { writeFile(path, "Dear all, what a day it was"); }},
};

}  // namespace

// Every second photo goes bad after the book was made.
TEST(ShareFile, ShowsEachGoodPhotoAmongBadOnes) {
    // Ten ways to go bad make 20 photos: photo 0 is spoiled in the first way, photo 2 in the
    // second, and those with odd numbers stay good.
    constexpr int kPhotos = 2 * std::size(kBadPhotos);
    for (const BookKind kind : {BookKind::Printed, BookKind::LayFlat}) {
        SCOPED_TRACE(uint32_t(kind));
        BookShop shop({.kind = kind, .photos = kPhotos, .cellsFillPage = true});
        ASSERT_NE(shop.create(), nullptr);
        for (int photo = 0; photo < kPhotos; photo += 2) kBadPhotos[photo / 2].spoil(toUtf8(shop.photos[photo]));
        // For root a file without rights would still open, and that case would test nothing. It
        // lasts until the end of this round, so it covers the thumbnail too.
        const OwnRightsOnly rights;
        Export share(shop);
        share.lastCover = share.target;
        ASSERT_EQ(share.run(), kOk);
        const int sides = kind == BookKind::LayFlat ? 2 : 1;
        for (int photo = 1; photo < kPhotos; photo += 2)
            for (int side = 1; side <= sides; ++side) {
                // Photo 3 is image 4 of the printed book, and images 7 and 8 of the lay-flat one,
                // where it covers two sides.
                const std::string image = share.folder + numbered("/ScrapBook_%03d.jpg", sides * photo + side);
                EXPECT_EQ(photoAtCentre(readPhoto(image), kPhotos), photo)
                    << "after one that is " << kBadPhotos[photo / 2].why;
            }
        // The first photo is a bad one here, and still a thumbnail of full width has to come out.
        shop.framework->SaveThumbnail(wide(shop.folder / "thumb.jpg"));
        EXPECT_EQ(readPhoto(shop.folder / "thumb.jpg").width, 320);
    }
}

TEST(Thumbnail, ShowsTheFirstPhotoOrTheCover) {
    // Printed and lay-flat books show their first photo, those with a hard or window cover the
    // texture of the cover.
    const std::pair<BookKind, Rgb> cases[] = {{BookKind::Printed, BookFiles::colorOf(0)},
                                              {BookKind::Hard, kTextureColor},
                                              {BookKind::Window, kTextureColor},
                                              {BookKind::LayFlat, BookFiles::colorOf(0)}};
    for (const auto& [kind, color] : cases) {
        BookShop shop({.kind = kind, .photos = 3});
        ASSERT_NE(shop.create(), nullptr);
        shop.framework->SaveThumbnail(wide(shop.folder / "thumb.jpg"));
        const Picture thumb = readPhoto(shop.folder / "thumb.jpg");
        EXPECT_LE(std::max(thumb.width, thumb.height), 320);
        EXPECT_EQ(thumb.height, 320) << uint32_t(kind);
        // Looks an eighth of the way in from the top left corner, which is row 40 of 320.
        EXPECT_TRUE(hasColor(thumb, thumb.width / 8, thumb.height / 8, color)) << uint32_t(kind);
    }
}

TEST(DisplaySize, StaysWhenABookLosesItsPages) {
    for (const BookKind kind : {BookKind::Printed, BookKind::Hard, BookKind::LayFlat}) {
        SCOPED_TRACE(uint32_t(kind));
        BookShop shop({.kind = kind});
        ASSERT_NE(shop.create(), nullptr);
        // Asks for the sizes anew at each call, so that the same questions are put to the full
        // book, to one page and to none.
        const auto sizes = [&] {
            __tag_size open{}, distance{}, page{};
            EXPECT_TRUE(shop.framework->GetDisplaySize(1280, 800, &open, &distance, kind == BookKind::LayFlat));
            EXPECT_TRUE(shop.framework->GetThumbnailDisplaySize(300, 200, &page));
            return std::vector{open, distance, page};
        };
        // Taken while the book still has its pages, as the measure for both later states.
        const auto before = sizes();
        while (shop.book()->GetInnerPagesCount() > 1) shop.book()->RemoveInnerpage(0);
        EXPECT_EQ(sizes(), before) << "one page";
        shop.book()->RemoveInnerpage(0);
        EXPECT_EQ(sizes(), before) << "none";
    }
}

TEST(FitInSize, KeepsTheRatioInsideTheBox) {
    // The ratio is kept and fractions are cut: 1001 x 1000 in a box of 640 gives a height of
    // 639.36, so 639. A side that would become 0 is raised to 1, as for 100000 x 1, but a source
    // without a positive width gives 0 x 0. The last case has a product of 4.2 billion, more than
    // a signed 32-bit number holds.
    const struct {
        __tag_size box, source, expected;
    } cases[] = {
        {{320, 320}, {2000, 1000}, {320, 160}},
        {{640, 640}, {1001, 1000}, {640, 639}},
        {{100, 50}, {30, 60}, {25, 50}},
        {{100, 100}, {0, 5}, {0, 0}},
        {{100, 100}, {-1, 5}, {0, 0}},
        {{100, 100}, {100000, 1}, {100, 1}},
        {{60000, 70000}, {60000, 70000}, {60000, 70000}},
    };
    for (const auto& [box, source, expected] : cases) {
        // Starts at -1, so that a result of 0 has to be written and cannot be left over.
        __tag_size fit = {-1, -1};
        CKv4FrameWork::getFitInSize(box.cx, box.cy, source.cx, source.cy, fit.cx, fit.cy);
        EXPECT_EQ(fit, expected) << source.cx << " x " << source.cy;
    }
}
