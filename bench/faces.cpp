// Finding faces, beside libjpeg-turbo decoding the photo of 12 megapixels in full. One thread.
// bench_faces [FOLDER]
// FOLDER holds photos without people: in them every size and turn is searched. Without one, a cat stands in for them.

#include <cstdio>

#include <jpeglib.h>

#include <filesystem>
#include <string>
#include <vector>

#include "bench/measure.h"
#include "document/document.h"
#include "facedetect/test_photo.h"
#include "platform/text.h"
#include "testing/photo_file.h"

namespace {

using Path = std::filesystem::path;

// Row by row, since the memory for a whole picture would cost more time than its decoding.
void decodeFully(const std::string& file) {
    jpeg_decompress_struct info;
    jpeg_error_mgr errors;
    info.err = jpeg_std_error(&errors);
    jpeg_create_decompress(&info);
    jpeg_mem_src(&info, reinterpret_cast<const unsigned char*>(file.data()), file.size());
    jpeg_read_header(&info, TRUE);
    jpeg_start_decompress(&info);
    std::vector<uint8_t> row(static_cast<size_t>(info.output_width) * 3);
    for (uint8_t* line = row.data(); info.output_scanline < info.output_height;) jpeg_read_scanlines(&info, &line, 1);
    jpeg_finish_decompress(&info);
    jpeg_destroy_decompress(&info);
}

int findIn(const Path& photo) {
    __tag_rect faces[5];
    return ProjectEngine::PE_FaceDetect(toUtf16(photo.string()).c_str(), faces, 5);
}

// Of the calls that the driver's steps are made of.
double longestCall(const Picture& picture) {
    if (std::max(picture.width, picture.height) > 640) return 0;  // the driver would hand over a smaller one
    FacePhoto photo(picture, kFaceYuv420);
    FaceFinder finder;
    __tag_rect rects[5];
    int32_t orients[5], answer = kFaceCallAgain;
    ZFD_FACERES result = {rects, 0, orients};
    double longest = 0;
    while (answer == kFaceCallAgain)
        longest = std::max(longest, milliseconds([&] {
                               answer = ZFD_StillImageFaceDetection(nullptr, finder.handle, &photo.image(), &result,
                                                                    nullptr, nullptr);
                           }));
    return longest;
}

}  // namespace

int main(int count, char** arguments) {
    const Path fixtures = std::filesystem::canonical("/proc/self/exe").parent_path().parent_path() / "fixtures";
    std::vector<Path> photos;
    if (count > 1)
        for (const auto& file : std::filesystem::directory_iterator(arguments[1]))
            if (file.path().extension() == ".jpg") photos.push_back(file.path());
    // The limit is for everyday photos: the cat, all texture, takes longer than most.
    const double limit = photos.empty() ? kNoLimit : 1.5;
    if (photos.empty()) photos = {fixtures / "cat.png"};

    const std::string large = readFile(fixtures / "photo.jpg");
    const auto decode = [&] { decodeFully(large); };
    Figures total = {0, 0}, slowest = {0, 0};
    double call = 0;
    for (const Path& photo : photos) {
        const Figures times = bestOf(
            5, [&] { keep(findIn(photo)); }, decode);
        total.ours += times.ours / static_cast<double>(photos.size());
        total.peer += times.peer / static_cast<double>(photos.size());
        if (times.ours > slowest.ours) slowest = times;
        call = std::max(call, longestCall(readPhoto(photo)));
    }
    const std::string peer = "libjpeg-turbo, 12 MP";
    report("photos without people, on average", peer, total, limit);
    report("the slowest of them", peer, slowest, kNoLimit);
    report("a portrait", peer,
           bestOf(
               5, [&] { keep(findIn(fixtures / "portrait.jpg")); }, decode),
           kNoLimit);
    report("the longest call of the detector", "wished for", {call, 10}, kNoLimit);
}
