/*
 * Checks the photo cache against real files written to a test folder, and the sorting of photos by
 * their time. Each test gets a new folder and an empty cache. The order of steps matters
 * throughout: a file is written, then given its time, and only then asked about, because the cache
 * keeps its first successful answer.
 */
#include "Kv4Prj/framework/file_info.h"

#include <gtest/gtest.h>

#include <utime.h>

#include "Kv4Prj/framework/book_tools.h"
#include "testing/book.h"

namespace {

struct PhotoFolder : testing::Test {
    // Writing the same name again replaces the file without telling the cache, which is how the
    // tests make an entry stale.
    CQuvStringW photo(const std::string& name, int width, int height, int orientation = 0) const {
        writePhoto(folder / name, plainPicture(width, height, kBlue), orientation);
        return wide(folder / name);
    }
    static void setTime(const CQuvStringW& path, time_t seconds) {
        const utimbuf times = {seconds, seconds};
        ASSERT_EQ(utime(toUtf8(path).c_str(), &times), 0);
    }

    TestFolder folder;
    CKVAutoPtr<CFileInfoCacheImp> cache = adopt(new CFileInfoCacheImp);
};

}  // namespace

TEST_F(PhotoFolder, TurnsTheSizeOnlyForQuarterTurnsWithoutMirroring) {
    // Covers 0, which stands for no orientation, and the eight Exif values. Only 6 and 8 swap the
    // sides, giving a ratio of 0.75 in place of 40 / 30.
    for (int orientation = 0; orientation <= 8; ++orientation) {
        const CQuvStringW file = photo(std::to_string(orientation) + ".jpg", 40, 30, orientation);
        const bool turned = orientation == 6 || orientation == 8;
        EXPECT_EQ(cache->GetExifOri(file), orientation);
        EXPECT_EQ(cache->GetOrgImgFileDimension(file), (__tag_size{40, 30})) << orientation;
        EXPECT_EQ(cache->GetImgFileDimensionAfterExifRotate(file), (turned ? __tag_size{30, 40} : __tag_size{40, 30}));
        EXPECT_DOUBLE_EQ(cache->GetImgFileRatio(file), turned ? 0.75 : 40 / 30.0) << orientation;
    }
    EXPECT_EQ(cache->GetOrgImgFileDimension(photo("flat.png", 21, 11)), (__tag_size{21, 11}));
}

TEST_F(PhotoFolder, ReadsAFileOnceUntilToldOtherwise) {
    const CQuvStringW file = photo("a.jpg", 40, 30);
    // Nothing is known yet, so there is nothing to remove.
    EXPECT_FALSE(cache->RemoveFile(file));
    EXPECT_TRUE(cache->AddFile(file));
    EXPECT_TRUE(cache->AddFile(file));
    photo("a.jpg", 20, 10);
    // Still the old size, although the file now holds 20 x 10: only RefreshFile() reads it again.
    EXPECT_EQ(cache->GetOrgImgFileDimension(file), (__tag_size{40, 30}));
    EXPECT_TRUE(cache->RefreshFile(file));
    EXPECT_EQ(cache->GetOrgImgFileDimension(file), (__tag_size{20, 10}));
    EXPECT_FALSE(cache->IsFileNameInCache(wide(folder / "A.jpg"))) << "names differ in case";
    EXPECT_TRUE(cache->RemoveFile(file));
    EXPECT_FALSE(cache->IsFileNameInCache(file));
}

// A size of 0 x 0 is not taken as final, so the file is found once it has been written, without a
// call to RefreshFile().
TEST_F(PhotoFolder, TriesAnUnreadableFileAgain) {
    const CQuvStringW late = wide(folder / "late.jpg");
    EXPECT_EQ(cache->GetOrgImgFileDimension(late), __tag_size{});
    EXPECT_DOUBLE_EQ(cache->GetImgFileRatio(late), 1.0);
    photo("late.jpg", 40, 30);
    EXPECT_EQ(cache->GetOrgImgFileDimension(late), (__tag_size{40, 30}));

    _SYSTEMTIME time;
    // Each call has to return false for the whole to be false; the first true would end the chain.
    EXPECT_FALSE(cache->AddFile(nullptr) || cache->RefreshFile(nullptr) || cache->RemoveFile(nullptr) ||
                 cache->GetCreateTime(nullptr, time));
    EXPECT_EQ(cache->GetImgFileDimensionAfterExifRotate(nullptr), __tag_size{});
}

TEST_F(PhotoFolder, ReadsPhotosWithLongNames) {
    std::string name;
    // With ".jpg" the name takes 244 bytes, close to the 255 that common file systems allow.
    for (int letter = 0; letter < 80; ++letter) name += "\xE7\x85\xA7";  // 240 bytes
    EXPECT_EQ(cache->GetOrgImgFileDimension(photo(name + ".jpg", 40, 30)), (__tag_size{40, 30}));
}

TEST_F(PhotoFolder, KnowsWhenAFileWasWrittenInLocalTime) {
    const CQuvStringW file = photo("march.jpg", 40, 30);
    tm local = {};
    ASSERT_NE(strptime("2013-03-09 14:07:05", "%Y-%m-%d %H:%M:%S", &local), nullptr);
    // Lets mktime() find out whether summer time applied on that day.
    local.tm_isdst = -1;
    setTime(file, mktime(&local));
    _SYSTEMTIME time = {};
    ASSERT_TRUE(cache->GetCreateTime(file, time));
    // The 6 is the day of the week counted from Sunday as 0: that day was a Saturday.
    EXPECT_EQ(std::tie(time.wYear, time.wMonth, time.wDay, time.wDayOfWeek, time.wHour, time.wMinute, time.wSecond),
              std::make_tuple(2013, 3, 9, 6, 14, 7, 5));
}

TEST_F(PhotoFolder, SortsPhotosFromTheOldestOn) {
    CKv4FrameWork framework;
    ASSERT_NE(framework.GetPrjLib(), nullptr);
    // The names run against the expected order, so sorting by name would fail. Two files get the
    // same time and must stay in the order in which they were given.
    const CQuvStringW young = photo("1.jpg", 8, 8), old = photo("2.jpg", 8, 8), same = photo("0.jpg", 8, 8);
    // Set after all the files are written, since writing gives a file a new time.
    setTime(young, 1'400'000'000);
    setTime(old, 1'300'000'000);
    setTime(same, 1'400'000'000);
    writeFile(folder / "module.xml", kModuleXml);
    framework.GetPrjLib()->SetModuleXml(wide(folder / "module.xml"));
    ASSERT_TRUE(framework.GetPrjLib()->ActivateModule(BOOK_MODULE_ID));
    std::vector<CQuvStringW> files = {young, old, same};
    CSortVecFile(GetModInternal()).sort(files);
    EXPECT_EQ(files, (std::vector{old, young, same}));
}
