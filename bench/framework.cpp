// What photos say about themselves, beside the public libraries that read the same; and the export of a book with a
// large photo on each page, beside decoding and encoding those photos alone.

#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <libexif/exif-data.h>

#include "Kv4Prj/framework/file_info.h"
#include "bench/large_photos.h"
#include "bench/measure.h"
#include "testing/book.h"
#include "testing/fixture.h"
#include "testing/jpeg_oracle.h"

namespace {

// Measures reading the facts of photos and exporting a book of large ones. For 1,000 photos, the
// file info cache and a mix of stat, libjpeg-turbo and libexif each add up widths and years, so
// one sum compares their answers. The export builds a book through BookShop and is timed beside
// decoding and encoding the same photo once for each page. Its peak memory is taken in child
// processes, for 80 pages and for 20.
int64_t askOurCache(const std::vector<CQuvStringW>& photos) {
    const auto cache = adopt(new CFileInfoCacheImp);
    int64_t sum = 0;
    for (const CQuvStringW& photo : photos) {
        _SYSTEMTIME time;
        cache->GetCreateTime(photo, time);
        sum += cache->GetImgFileDimensionAfterExifRotate(photo).cx + time.wYear;
    }
    return sum;
}

int64_t askPublicLibraries(const std::vector<std::string>& photos) {
    int64_t sum = 0;
    for (const std::string& photo : photos) {
        struct stat info;
        stat(photo.c_str(), &info);
        // localtime returns a record that its next call overwrites, so the year is used within
        // this round.
        const tm* time = localtime(&info.st_mtime);
        const File file = openFile(photo);
        jpeg_error_mgr errors;
        jpeg_decompress_struct jpeg;
        jpeg.err = jpeg_std_error(&errors);
        jpeg_create_decompress(&jpeg);
        jpeg_stdio_src(&jpeg, file.get());
        // Just the header is read: it gives the stored size without decoding pixels.
        jpeg_read_header(&jpeg, TRUE);
        ExifData* const data = exif_data_new_from_file(photo.c_str());
        ExifEntry* const entry = data ? exif_content_get_entry(data->ifd[EXIF_IFD_0], EXIF_TAG_ORIENTATION) : nullptr;
        const int orientation = entry ? exif_get_short(entry->data, exif_data_get_byte_order(data)) : 0;
        // Orientations 6 and 8 are quarter turns, so the width as shown is the stored height: 4000
        // x 3000 with orientation 6 adds 3000. tm_year counts from 1900, so 125 stands for 2025.
        sum += (orientation == 6 || orientation == 8 ? jpeg.image_height : jpeg.image_width) + time->tm_year + 1900;
        if (data) exif_data_unref(data);
        jpeg_destroy_decompress(&jpeg);
    }
    return sum;
}

void compareFileInfo() {
    const TestFolder folder;
    const std::vector<std::string> names = namesOf(fixturePath("full_little_endian.jpg"), folder, 1000);
    std::vector<CQuvStringW> photos;
    for (const std::string& name : names) photos.push_back(wide(name));
    if (askOurCache(photos) != askPublicLibraries(names)) std::puts("the answers differ");
    report("size, orientation and time of 1,000 photos", "libjpeg-turbo, libexif",
           bestOf(
               15, [&] { askOurCache(photos); }, [&] { askPublicLibraries(names); }),
           0.8);
}

// A book whose every page shows a photo of 12 megapixels.
class LargeBook {
public:
    LargeBook(const std::string& photo, int pages) : m_shop({.photos = 0, .maxPages = 160, .cellsFillPage = true}) {
        // The photos must be listed before create, which makes the book. The check below then
        // expects as many photos in the book as were listed.
        for (const std::string& name : namesOf(photo, m_shop.folder, pages)) m_shop.photos.push_back(wide(name));
        if (!m_shop.create() || photosOf(*m_shop.book()).size() != m_shop.photos.size()) std::puts("no such book");
        std::filesystem::create_directories(m_shop.folder / "work");
    }
    void share() {
        const std::string target = m_shop.folder / "share.jpg";
        // Written anew on each call, so an export starts from the same small file and not from the
        // result of the run before. This is part of the measured time.
        writePhoto(target, plainPicture(64, 64, kBlue));
        if (m_shop.framework->CreateShareFile(target.c_str(), (m_shop.folder / "work").c_str(), 85, kShare1024, nullptr,
                                              nullptr, nullptr, nullptr, nullptr, {}) != kOk)
            std::puts("the export failed");
    }

private:
    BookShop m_shop;
};

void decodeHalfAndEncode(const std::string& path) {
    constexpr int kSide = 1024;
    std::vector<uint8_t> pixels;
    const size_t width = decodeHalf(path, pixels);

    OracleEncoder encoder(kSide, kSide, 3, JCS_RGB);
    jpeg_set_quality(&encoder.info, 85, TRUE);
    encoder.start();
    // The row pitch is that of the decoded picture, while the encoder takes 1024 pixels of 1024
    // rows. From 2000 x 1500 it therefore encodes the upper left corner, with 6000 bytes from row
    // to row.
    encoder.write(pixels.data(), 3 * width);
    jpeg_finish_compress(&encoder.info);
}

void compareExport(const std::string& photo) {
    constexpr int kPages = 20;
    LargeBook book(photo, kPages);
    report("export of 20 pages at 1024, 12 megapixels each", "libjpeg-turbo",
           bestOf(
               3, [&] { book.share(); },
               [&] {
                   for (int page = 0; page < kPages; ++page) decodeHalfAndEncode(photo);
               }),
           3);
}

// In a process of its own, in megabytes.
double peakOfExport(const std::string& photo, int pages) {
    // The peak of a process never falls again, so each size of book needs a fresh process. The
    // child starts with a copy of what the parent holds.
    const pid_t child = fork();
    if (child == 0) {
        LargeBook(photo, pages).share();
        // The book is a temporary and is already destroyed here. _exit skips the exit handlers and
        // the output buffers inherited from the parent, which would otherwise be written twice.
        _exit(0);
    }
    int status;
    rusage used = {};
    wait4(child, &status, 0, &used);
    // Linux gives ru_maxrss in kilobytes: 204800 becomes 200 MB.
    return used.ru_maxrss / 1024.0;
}

}  // namespace

int main() {
    const TestFolder folder;
    const std::string photo = folder / "large.jpg";
    writePhoto(photo, photoPicture(4000, 3000));
    report("peak memory of an export of 80 pages", "the same for 20",
           {peakOfExport(photo, 80), peakOfExport(photo, 20), "MB"}, 1.5);
    compareFileInfo();
    // Comes after the memory and file info measurements, which run without it.
    stayOnOneCore();
    compareExport(photo);
}
