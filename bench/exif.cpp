// Orientations of photos beside libexif, and changes that move the picture data beside a copy of the file.

#include <sys/stat.h>
#include <unistd.h>

#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

#include <libexif/exif-data.h>

#include "bench/measure.h"
#include "imagelib/exif/exif.h"
#include "platform/new_file.h"
#include "platform/platform.h"

namespace {

// Times two kinds of work on a JPEG's EXIF data. The orientation of three photos is read through
// MdExif and through libexif, where both sides open the file by its path in each run. Then a
// temporary photo of 20 MB gets a longer text field in each run, timed beside rewriting the file
// through NewFile. Both of these work on the same path, so a run finds the file as the run before
// left it. Their results gather in one flag, which is looked at after the timing.
int orientation(const char* path) {
    const MStreamHandle stream = MStreamOpenFromFileS(path, kOpenToRead);
    MdExifHandle handle = nullptr;
    uint16_t value = 0;
    int32_t size = 2;
    // Field 274 is the orientation, a 16-bit number, hence the two bytes of size. If the handle
    // can't be created, value keeps its 0, the same answer that libexif's side gives for a photo
    // without the entry.
    if (MdExifCreate(nullptr, stream, &handle) == kOk) MdExifGetFieldData(handle, 274, &value, &size);
    MdExifDestroy(handle);
    MStreamClose(stream);
    return value;
}

int orientationOfLibexif(const char* path) {
    ExifData* const data = exif_data_new_from_file(path);
    ExifEntry* const entry = exif_content_get_entry(data->ifd[EXIF_IFD_0], EXIF_TAG_ORIENTATION);
    // The short lies in the byte order of the photo's own EXIF block, so that order has to be
    // asked for. The entry belongs to data and must be read before the unref.
    const int value = entry ? exif_get_short(entry->data, exif_data_get_byte_order(data)) : 0;
    exif_data_unref(data);
    return value;
}

void compareOrientations(const std::string& path) {
    const char* const file = path.c_str();
    // Compared once, outside the timing. A difference is printed and the timing still runs.
    if (orientation(file) != orientationOfLibexif(file)) std::puts("the orientations differ");
    const Figures best = bestOf(
        2000, [&] { orientation(file); }, [&] { orientationOfLibexif(file); });
    // The figures are in milliseconds, so 0.05 is shown as 50 us.
    report("orientation of " + std::filesystem::path(path).filename().string(), "libexif",
           {best.ours * 1000, best.peer * 1000, "us"}, 1);
}

bool copyThroughNewFile(const std::string& path) {
    const MStreamHandle from = MStreamOpenFromFileS(path.c_str(), kOpenToRead);
    NewFile file(path);
    const std::string buffer(512 * 1024, '\0');
    // Ends when a read returns 0 bytes. A file of 20 MB takes 40 blocks of 512 KB, and a last,
    // shorter block is written with its own length.
    while (const uint32_t got = MStreamRead(from, const_cast<char*>(buffer.data()), uint32_t(buffer.size())))
        MStreamWrite(file.stream(), buffer.data(), got);
    MStreamClose(from);
    return file.commit();
}

bool growText(const std::string& path, size_t length) {
    const MStreamHandle stream = MStreamOpenFromFileS(path.c_str(), kOpenToChange);
    MdExifHandle handle = nullptr;
    const std::string text(length, 't');
    bool done = MdExifCreate(nullptr, stream, &handle) == kOk;
    // The &= doesn't short-circuit: the calls run even after a failure, so the handle is still
    // destroyed. The result of destroying it counts as well.
    done &= MdExifSetFieldData(handle, 0x0131, text.data(), static_cast<int32_t>(text.size())) == kOk;
    done &= MdExifDestroy(handle) == kOk;
    // Closing stands before done in the condition, so the stream is closed even when a step has
    // failed.
    return MStreamClose(stream) && done;
}

}  // namespace

int main(int argc, char** argv) {
    // The tests' photos lie beside the folder of the benchmarks.
    const std::string folder =
        argc > 1 ? argv[1] : std::filesystem::canonical("/proc/self/exe").parent_path().parent_path() / "fixtures";
    for (const char* name : {"orientation_6.jpg", "exif_big_endian.jpg", "full_little_endian.jpg"})
        compareOrientations(folder + "/" + name);

    // A photo of 20 MB: what follows the picture moves as well.
    const std::string path = std::filesystem::temp_directory_path() / ("bench-" + std::to_string(getpid()) + ".jpg");
    {
        std::ifstream photo(folder + "/full_little_endian.jpg", std::ios::binary);
        std::string content(std::istreambuf_iterator<char>(photo), {});
        content.resize(20 << 20, 'x');
        // The stream is a temporary: it is flushed and closed at the end of this statement, before
        // the first change opens the file.
        std::ofstream(path, std::ios::binary) << content;
    }
    bool done = true;
    size_t length = 100;
    // The length rises before the call, so the first run writes 200 bytes, the next 300. Each text
    // is longer than the last, and the field has to grow every time.
    const auto change = [&] { done &= growText(path, length += 100); };
    const auto copy = [&] { done &= copyThroughNewFile(path); };
    report("lengthen a field in a photo of 20 MB", "a copy of the file", bestOf(15, change, copy), 1.3);
    if (!done) std::puts("changing or copying failed");
    unlink(path.c_str());
}
