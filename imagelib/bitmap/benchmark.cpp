/*
 * Runs a list of tests several times and appends their times and averages to a log. Preparing
 * registers the codecs and reads the picture; tests are then added, measured in rounds and written
 * out by their index. That index is the order of adding, so the enums must list the tests in the
 * same order. Tests share m_source, m_loaded and m_encoded, and some use what an earlier one left
 * there.
 */
#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <functional>
#include <memory>
#include <numeric>
#include <string>
#include <vector>

#include "imagelib/bitmap/jpeg_bands.h"
#include "imagelib/components/file_type.h"
#include "imagelib/components/manager.h"

// Times the codecs on one file, on the device itself. Tests read the file from memory, unless they say otherwise.

namespace {

// The length of Times::slots, so the public functions refuse more runs than this.
constexpr int32_t kMostRuns = 30;

// Formats twice, first to measure and then to write. The first pass uses up its argument list,
// hence the copy. A format that fails gives an empty string.
std::string text(const char* format, ...) {
    va_list arguments, again;
    va_start(arguments, format);
    va_copy(again, arguments);
    std::string result(size_t(std::max(std::vsnprintf(nullptr, 0, format, arguments), 0)), '\0');
    std::vsnprintf(result.data(), result.size() + 1, format, again);
    va_end(again);
    va_end(arguments);
    return result;
}

std::string WriteFormatStr(uint32_t oldColor) {
    switch (oldColor) {
        case kOldRgb24:
            return "R8G8B8";
        case kOldBgr24:
            return "B8G8R8";
        case kOldRgb565:
            return "R5G6B5";
        case kOldBgr565:
            return "B5G6R5";
        case kOldYuvPlanar22:
            return "YUV420 Planar";
        case kOldYuvPlanar12:
            return "YUV422V Planar";
        case kOldYuvPlanar21:
            return "YUV422H Planar";
        case kOldYuvPlanar11:
            return "YUV444 Planar";
        case kOldRgba32:
            return "B8G8R8A8";
        case kOldBgra32:
            return "A8R8G8B8";
        case kColorNv21:
            return "NV21";
        case kColorNv12:
            return "NV12";
        default:
            // An unknown colour still gets a readable name, so a report never fails because of it.
            return text("UNKOWN ID =Hex: %x", oldColor);
    }
}

Result GetOriginalFormat(ZMCMHandle manager, MStreamHandle stream, uint32_t* oldColor) {
    CodecDecoder decoder;
    ZEL_TRY(MCodec_DecodeCreate(manager, stream, 0, &decoder.handle));
    return decoder.get(kPropSourceColor, *oldColor);
}

struct Times {
    uint32_t slots[kMostRuns] = {};  // milliseconds; 0 for a run that failed
};

// Zeros count neither in the sum nor in the number: 40, 0 and 50 give 90 / 2 = 45. If all are 0,
// the answer is 0 and nothing is divided.
uint32_t CalcTimeAverage(const Times& times, int32_t runs) {
    const uint32_t* const end = times.slots + runs;
    const auto counted = uint32_t(runs - std::count(times.slots, end, 0u));
    return counted ? std::accumulate(times.slots, end, 0u) / counted : 0;
}

// A way through the codecs. Colours are of the older numbering; what is null or 0 stays as the file has it.
struct CodecTest {
    // The picture is fitted into this box, but only if both sides are above 0.
    __tag_size box = {};
    uint32_t color = 0;
    int32_t resample = 0;
    // Null for decoding alone.
    MStreamHandle output = nullptr;
    // The colour inside the encoded file, while color is the one that passes from decoder to
    // encoder.
    uint32_t encoderColor = 0;
    const uint32_t* quality = nullptr;
};

// Sets the decoder up for the wanted size and colour, then pulls the picture through in bands,
// either to nowhere or into an encoder. Benchmark's decoding and encoding tests go through here.
Result TestCodec_JPG(ZMCMHandle manager, MStreamHandle stream, const CodecTest& test) {
    // The stream is shared by the tests, and the one before left it somewhere else.
    MStreamSeek(stream, kFromStart, 0);
    CodecDecoder decoder;
    ZEL_TRY(MCodec_DecodeCreate(manager, stream, 0, &decoder.handle));
    __tag_size size = {};
    uint32_t native = 0;
    ZEL_TRY(decoder.get(kPropImageSize, size));
    ZEL_TRY(decoder.get(kPropSourceColor, native));
    if (test.box.cx > 0 && test.box.cy > 0) MdUtilsCalcFitinSize(test.box.cx, test.box.cy, &size.cx, &size.cy, nullptr);
    const uint32_t colorId = MdUtilsOldColorID2New(test.color ? test.color : native);
    const bool exact = askForSize(decoder, kFormatJpeg, size);
    if (test.resample) decoder.set(kPropResample, test.resample);
    ZEL_TRY(askForColor(decoder, colorId));
    // Sizes the decoder can't deliver exactly end here. The colour is asked for first, so its
    // error is the one reported if both fail.
    if (!exact) return kUnsupported;

    // 640x480 goes in bands of 32 lines, because one side is above 480; 320x240 goes as a single
    // band of 240.
    const int32_t bandLines = size.cx > 480 || size.cy > 480 ? 32 : size.cy;
    CodecEncoder encoder;
    if (!test.output) return copyBands(decoder, {0, 0, size.cx, size.cy}, colorId, bandLines, nullptr);
    const uint32_t fileColor = MdUtilsOldColorID2New(test.encoderColor ? test.encoderColor : native);
    // From here on failures are kept in result and not returned at once, so that the encoder is
    // closed in every case and learns how the work ended.
    Result result = encoder.open(manager, test.output, kFormatJpeg, size, fileColor);
    if (result == kOk && test.quality) result = encoder.set(kPropQuality, *test.quality);
    // Says in which colour the bands will come, which may differ from fileColor.
    if (result == kOk) result = encoder.takeColor(colorId);
    if (result == kOk) result = copyBands(decoder, {0, 0, size.cx, size.cy}, colorId, bandLines, &encoder);
    return encoder.close(result);
}

// Appends to a text file. Without a path, or if it can't be opened, lines are dropped and the
// benchmark runs on.
class Log {
public:
    explicit Log(const char* path) : m_stream(path ? MStreamOpenFromFileS(path, kOpenToChange) : nullptr) {
        MStreamSeek(m_stream, kFromEnd, 0);
    }
    void write(const std::string& line) {
        if (m_stream) MStreamWrite(m_stream, line.data(), uint32_t(line.size()));
    }

private:
    OwnedStream m_stream;
};

// A member of Benchmark that is declared before the streams, bitmaps and tests, so the manager is
// destroyed after them.
struct Manager {
    ~Manager() { ZMCM_Destroy(handle); }
    ZMCMHandle handle = nullptr;
};

struct Test {
    // Written to the log for each run that fails.
    const char* failure;
    std::function<uint32_t()> run;
    // It has to be the index of an earlier test, since its time of the same run must be there
    // already.
    int without = -1;  // a test whose time is a part of this one's
    Times times = {};
};

class Benchmark {
public:
    Benchmark(const char* path, const uint32_t* quality, __tag_size size, uint32_t colorId, const char* logPath,
              int32_t runs)
        : m_path(path), m_quality(quality), m_size(size), m_colorId(colorId), m_runs(runs), m_log(logPath) {}

    Result runJpeg(bool saves);
    Result runAll(const char* encodePath);

private:
    Result prepare();
    Result prepareConversion();
    Result measureJpegInDetail(const char* encodePath);
    Result measureOther();

    // The new test's index is the number of tests added before it.
    void add(const char* failure, std::function<uint32_t()> run, int without = -1) {
        m_tests.push_back({failure, std::move(run), without});
    }
    // A divisor of 8 makes a box of 125x75 from 1000x600. The values are captured by copy, because
    // the test runs long after this function has returned.
    void addDecode(const char* failure, int32_t divisor, uint32_t color) {
        add(failure, [this, divisor, color] {
            return codec({{m_image.cx / divisor, m_image.cy / divisor}, color, 0, nullptr, 0, nullptr});
        });
    }
    // Adds two tests that belong together: the first makes m_loaded and fills it from memory, the
    // second fills the same bitmap from the path. Making the bitmap is part of the first one's
    // time.
    void addLoads(uint32_t colorId, __tag_size size, const char* failure, const char* failure2) {
        add(failure, [this, colorId, size] {
            ZEL_TRY(m_loaded.allocate(colorId, size.cx, size.cy));
            return MdBitmapLoad(m_manager.handle, *m_source, m_format, &m_loaded);
        });
        add(failure2, [this] { return MdBitmapLoad2(m_manager.handle, m_path, m_format, &m_loaded); });
    }
    Result codec(const CodecTest& test) { return TestCodec_JPG(m_manager.handle, *m_source, test); }
    // Decodes in full size in the file's own colour, whatever encoderColor is; 0 keeps the file's
    // colour for encoding too.
    Result encode(uint32_t encoderColor, MStreamHandle output) {
        return codec({m_image, m_fileColor, 0, output, encoderColor, m_quality});
    }
    Result encodeToMemory(uint32_t encoderColor) {
        // Emptied before each run, so that the stream ends up with one picture, that of the last
        // run.
        MStreamSeek(*m_encoded, kFromStart, 0);
        MStreamSetSize(*m_encoded, 0);
        return encode(encoderColor, *m_encoded);
    }

    void measure();
    void writeHeader();
    void writeTimes(const std::string& label, int test);

    const char* m_path;
    const uint32_t* m_quality;
    // The box or bitmap size the caller asked for; m_image is the size in the file.
    __tag_size m_size;
    uint32_t m_colorId;
    int32_t m_runs;
    Log m_log;
    Manager m_manager;
    // Declared before m_source, so that the bytes are destroyed after the stream opened on them.
    Block m_content;
    uint32_t m_bytes = 0;
    // Null until prepare has run.
    std::unique_ptr<OwnedStream> m_source, m_encoded;
    // runJpeg relies on this value; runAll replaces it with the format it finds.
    uint32_t m_format = kFormatJpeg;
    uint32_t m_fileColor = 0;  // the older numbering
    __tag_size m_image = {};
    OwnedBitmap m_fromFile, m_converted, m_loaded;
    std::vector<Test> m_tests;
};

// Comes first in both ways of running: everything else needs the manager and the two memory
// streams.
Result Benchmark::prepare() {
    constexpr struct {
        uint32_t id, type, subtype, priority;
        MComponentCreate create;
    } kCodecs[] = {{kJpegDecoder, kTypeDecoder, kSubtypeJpeg, 4, MDecoder_ZJL2Create},
                   {kJpegEncoder, kTypeEncoder, kSubtypeJpeg, 3, MEncoder_ZJL2Create},
                   {kLibpngDecoder, kTypeDecoder, kSubtypePng, 3, MDecoder_PNGCreate},
                   {kPngEncoder, kTypeEncoder, kSubtypePng, 3, MEncoder_PNGCreate}};
    ZEL_TRY(ZMCM_Create(nullptr, &m_manager.handle));
    for (const auto& codec : kCodecs)
        ZMCM_RegisterEx(m_manager.handle, codec.id, codec.type, codec.subtype, codec.priority, codec.create);

    // Closed again at the end of this function. Tests marked as I/O open files of their own.
    const OwnedStream file(MStreamOpenFromFileS(m_path, kOpenToRead));
    if (!file) return kOpenFailed;
    ZEL_TRY(readAll(file, m_content, &m_bytes));
    m_source = std::make_unique<OwnedStream>(MStreamOpenFromMemoryBlock(m_content.data(), m_bytes));
    m_encoded = std::make_unique<OwnedStream>(memoryStream());
    if (!*m_source || !*m_encoded) return kNoMemory;
    return kOk;
}

// The pictures between which the conversion alone is timed.
Result Benchmark::prepareConversion() {
    // Needs m_fileColor, so the file's colour must have been read before.
    const uint32_t fileColorId = MdUtilsOldColorID2New(m_fileColor);
    ZEL_TRY(m_fromFile.allocate(fileColorId, m_size.cx, m_size.cy));
    ZEL_TRY(MdBitmapLoad(m_manager.handle, *m_source, kFormatJpeg, &m_fromFile));
    // The same size as the source, so that only the colour differs.
    return m_converted.allocate(m_colorId, m_size.cx, m_size.cy);
}

// Each round runs all tests in order before the next round starts, so a test can subtract a time
// from its own round.
void Benchmark::measure() {
    for (int32_t run = 0; run < m_runs; ++run)
        for (Test& test : m_tests) {
            const uint32_t start = MGetCurTimeStamp();
            const Result result = test.run();
            uint32_t time = MGetCurTimeStamp() - start;
            // Encoding tests also decode: 120 ms less 90 ms of decoding leaves 30. The smaller
            // value is taken off because the times are unsigned: 80 less 90 gives 0. If the other
            // test failed, its slot is 0 and nothing is taken off.
            if (test.without >= 0) time -= std::min(time, m_tests[size_t(test.without)].times.slots[run]);
            test.times.slots[run] = result == kOk ? time : 0;
            // A failure costs only this run of this test; the others go on.
            if (result != kOk) m_log.write(test.failure);
        }
}

void Benchmark::writeHeader() {
    m_log.write(std::string("----SourceFilePath=") + m_path + "\r\n");
    m_log.write(text("----Resolution & Size: Width=%d, Height=%d.  Size= %d Bytes\r\n", m_image.cx, m_image.cy,
                     int32_t(m_bytes)));
    m_log.write("----File original PixelFormat: " + WriteFormatStr(m_fileColor) + "\r\n");
    // Other formats are loaded in their own size, so there is no second size to tell.
    if (m_format == kFormatJpeg) m_log.write(text("----Dest Size:Width=%d, Height=%d\r\n", m_size.cx, m_size.cy));
}

// Runs of 40, 0 and 50 are written as =45ms,(40ms,0ms,50ms,) after the label.
void Benchmark::writeTimes(const std::string& label, int test) {
    const Times& times = m_tests[size_t(test)].times;
    std::string line = "----   CostTime(" + label + text(") =%dms,(", int32_t(CalcTimeAverage(times, m_runs)));
    for (int32_t run = 0; run < m_runs; ++run) line += text("%dms,", int32_t(times.slots[run]));
    m_log.write(line + ")\r\n");
}

constexpr char kEnd[] = "----------------------------------------------------\r\n\r\n";

// The shorter set of tests, for JPEG only. The steps before measuring depend on each other, and an
// error in one is returned without a line in the log.
Result Benchmark::runJpeg(bool saves) {
    ZEL_TRY(prepare());
    ZEL_TRY(GetOriginalFormat(m_manager.handle, *m_source, &m_fileColor));
    ZEL_TRY(MdUtilsGetImgInfo(*m_source, nullptr, &m_image, nullptr));
    ZEL_TRY(prepareConversion());
    const uint32_t asked = MdUtilsNewColorID2Old(m_colorId);
    // The size of the file's picture fitted into the wanted box. The loads use it, while the
    // conversion uses m_size as it is.
    __tag_size fitted = m_image;
    MdUtilsCalcFitinSize(m_size.cx, m_size.cy, &fitted.cx, &fitted.cy, nullptr);

    // Must follow the calls of add below one by one; addLoads takes two places.
    enum { k8, k4, k2, k1, kEncode, kAsked, kNearest, kConvert, kNearestAsked, kLoad, kLoad2 };
    addDecode("1/8 YUV decode fail!", 8, m_fileColor);
    addDecode("1/4 YUV decode fail!", 4, m_fileColor);
    addDecode("1/2 YUV decode fail!", 2, m_fileColor);
    addDecode("1/1 YUV decode fail!", 1, m_fileColor);
    // Decodes as the test at k1 does, so taking that time off leaves the encoding.
    add(
        "1/1 YUV decode+encode fail!", [this] { return encodeToMemory(0); }, k1);
    addDecode("1/1 R8G8B8 decode fail!", 1, asked);
    add("Decode to QVGA-Nearest YUV fail!", [this] { return codec({m_size, m_fileColor, 1, nullptr, 0, nullptr}); });
    add("PP YUV to RGB fail!", [this] { return MdBitmapColorConvert(m_manager.handle, &m_fromFile, &m_converted); });
    add("Decode to QVGA-Nearest RGB fail!", [this, asked] { return codec({m_size, asked, 1, nullptr, 0, nullptr}); });
    addLoads(m_colorId, fitted, "MdBitmapLoad to RGB fail!", "MdBitmapLoad2 to RGB fail!");
    measure();
    // Once measuring is over, m_encoded holds the picture of the last run. If the file can't be
    // opened, the times are reported all the same.
    if (saves) {
        const OwnedStream file(MStreamOpenFromFileS("test_encode.jpg", kOpenEmpty));
        if (file) MdUtilCopyStream(*m_encoded, file);
    }

    const std::string name = WriteFormatStr(asked), size = text("%dx%d", m_size.cx, m_size.cy);
    writeHeader();
    writeTimes("Decode YUV1/8 NO I/O", k8);
    writeTimes("Decode YUV1/4 NO I/O", k4);
    writeTimes("Decode YUV1/2 NO I/O", k2);
    writeTimes("Decode YUV1/1 NO I/O", k1);
    writeTimes("Decode " + name + " 1/1 NO I/O", kAsked);
    writeTimes("Encode YUV1/1 NO I/O", kEncode);
    writeTimes("Decode to " + size + "-Nearest YUV    FitIn NO I/O", kNearest);
    writeTimes("Decode to " + size + "-Nearest " + name + " FitIn NO I/O", kNearestAsked);
    writeTimes("MdBitmapLoad(NO I/O) to " + size + " " + name + " FitIn", kLoad);
    writeTimes("MdBitmapLoad2(  I/O) to " + size + " " + name + " FitIn", kLoad2);
    writeTimes("PP: YUV to " + size + " " + name, kConvert);
    m_log.write(kEnd);
    // Tests that failed don't change this answer; they show in the log.
    return kOk;
}

// The longer set for JPEG. It relies on runAll having found m_fileColor and m_image.
Result Benchmark::measureJpegInDetail(const char* encodePath) {
    ZEL_TRY(prepareConversion());
    const uint32_t asked = MdUtilsNewColorID2Old(m_colorId), fileColorId = MdUtilsOldColorID2New(m_fileColor);
    __tag_size fitted = m_image;
    MdUtilsCalcFitinSize(m_size.cx, m_size.cy, &fitted.cx, &fitted.cy, nullptr);

    // In the order of adding. kEncodeFile comes last because that test may be left out, which then
    // shifts no other index.
    enum {
        k8,
        k4,
        k2,
        k1,
        kEncode,
        kAsked8,
        kAsked4,
        kAsked2,
        kAsked1,
        kEncodeAsked,
        kNearest,
        kConvert,
        kNearestAsked,
        kLoad,
        kLoad2,
        kLoadNative,
        kLoadNative2,
        kEncodeFile
    };
    addDecode("1/8 YUV decode fail!", 8, m_fileColor);
    addDecode("1/4 YUV decode fail!", 4, m_fileColor);
    addDecode("1/2 YUV decode fail!", 2, m_fileColor);
    addDecode("1/1 YUV decode fail!", 1, m_fileColor);
    add(
        "1/1 YUV decode+encode fail!", [this] { return encodeToMemory(0); }, k1);
    addDecode("1/8 Dst Format decode fail!", 8, asked);
    addDecode("1/4 Dst Format decode fail!", 4, asked);
    addDecode("1/2 Dst Format decode fail!", 2, asked);
    addDecode("1/1 dst decode fail!", 1, asked);
    // Also subtracts k1 and not kAsked1, since the decoding half works in the file's colour here
    // too.
    add(
        "1/1 Dst Format decode+encode fail!", [this, asked] { return encodeToMemory(asked); }, k1);
    add("Decode to QVGA-Nearest YUV fail!", [this] { return codec({m_size, m_fileColor, 1, nullptr, 0, nullptr}); });
    add("PP YUV to RGB fail!", [this] { return MdBitmapColorConvert(m_manager.handle, &m_fromFile, &m_converted); });
    add("Decode to QVGA-Nearest RGB fail!", [this, asked] { return codec({m_size, asked, 1, nullptr, 0, nullptr}); });
    addLoads(m_colorId, fitted, "MdBitmapLoad to RGB fail!", "MdBitmapLoad2 to RGB fail!");
    // Makes m_loaded anew in the file's colour; the next round's first load makes it again in the
    // wanted one.
    addLoads(fileColorId, fitted, "MdBitmapLoad to RGB fail!", "MdBitmapLoad2 to RGB fail!");
    // The file is opened and emptied in every run, so that time is included.
    const auto encodeToFile = [this, asked, encodePath] {
        const OwnedStream file(MStreamOpenFromFileS(encodePath, kOpenEmpty));
        return file ? encode(asked, file) : kWriteFailed;
    };
    if (encodePath) add("IO 1/1 Dst Format decode+encode fail!", encodeToFile, k1);
    measure();

    const std::string name = WriteFormatStr(asked), native = WriteFormatStr(m_fileColor);
    const std::string size = text("%dx%d", m_size.cx, m_size.cy);
    const auto title = [this](const char* part) {
        m_log.write(std::string("\r\n                  -------- ") + part + "   ------\r\n");
    };
    writeHeader();
    title("YUV");
    writeTimes("Decode YUV1/8 NO I/O", k8);
    writeTimes("Decode YUV1/4 NO I/O", k4);
    writeTimes("Decode YUV1/2 NO I/O", k2);
    writeTimes("Decode YUV 1/1 NO I/O", k1);
    title("RGB");
    writeTimes("Decode " + name + " 1/8 NO I/O", kAsked8);
    writeTimes("Decode " + name + " 1/4 NO I/O", kAsked4);
    writeTimes("Decode " + name + " 1/2 NO I/O", kAsked2);
    writeTimes("Decode " + name + " 1/1 NO I/O", kAsked1);
    title("1/1 Encode");
    writeTimes("Encode YUV 1/1 NO I/O", kEncode);
    writeTimes("Encode " + name + " 1/1 NO I/O", kEncodeAsked);
    // Without a path the test was never added, and its index would lie past the end of m_tests.
    if (encodePath) {
        title("1/1 IO Encode");
        writeTimes("Encode " + name + " 1/1 I/O", kEncodeFile);
    }
    title("other");
    writeTimes("Decode to " + size + "-Nearest YUV    NO I/O", kNearest);
    writeTimes("Decode to " + size + "-Nearest " + name + " NO I/O", kNearestAsked);
    writeTimes("MdBitmapLoad(NO I/O) to " + size + " " + native + " FitIn", kLoadNative);
    writeTimes("MdBitmapLoad2(  I/O) to " + size + " " + native + " FitIn", kLoadNative2);
    writeTimes("MdBitmapLoad(NO I/O) to " + size + " " + name + " FitIn", kLoad);
    writeTimes("MdBitmapLoad2(  I/O) to " + size + " " + name + " FitIn", kLoad2);
    writeTimes("PP: YUV to " + size + " " + name, kConvert);
    m_log.write(kEnd);
    return kOk;
}

// For formats other than JPEG: load from memory, load from the path, save. There is no scaling, so
// the bitmap has the size of the picture.
Result Benchmark::measureOther() {
    enum { kLoad, kLoad2, kSave };
    addLoads(m_colorId, m_image, "MdBitmapLoad  fail!\r\n", "MdBitmapLoad2 fail!\r\n");
    // Saves what the loads of the same round left in m_loaded, so it must be added after them.
    add("MdBitmapSave fail!\r\n", [this] { return MdBitmapSave(m_manager.handle, *m_encoded, m_format, &m_loaded); });
    measure();
    writeHeader();
    const std::string target =
        text("%dx%d ", m_image.cx, m_image.cy) + WriteFormatStr(MdUtilsNewColorID2Old(m_colorId));
    writeTimes("MdBitmapLoad(NO I/O) to " + target + " ", kLoad);
    writeTimes("MdBitmapLoad2(  I/O) to " + target + " ", kLoad2);
    writeTimes("MdBitmapSave(NO I/O) to " + target + " ", kSave);
    return kOk;
}

// Each step runs only if those before it succeeded, so the first error reaches the single log line
// at the end. The format comes first, as it decides which set of tests is run.
Result Benchmark::runAll(const char* encodePath) {
    Result result = prepare();
    if (result == kOk) result = MdGetImgFileFormat(m_manager.handle, *m_source, &m_format);
    if (result == kOk && !MdUtils_bSupportedFileFormat(m_format)) result = kUnsupported;
    if (result == kOk) result = GetOriginalFormat(m_manager.handle, *m_source, &m_fileColor);
    if (result == kOk) result = MdUtilsGetImgInfo(*m_source, nullptr, &m_image, nullptr);
    if (result == kOk) result = m_format == kFormatJpeg ? measureJpegInDetail(encodePath) : measureOther();
    if (result != kOk) m_log.write(text("Error res = %x\r\n", result));
    return result;
}

}  // namespace

// Takes the file for a JPEG without asking for its format. The limits on runs keep the slots in
// range and rule out an empty measurement.
Result MdUtilsBenchmark(const char* path, uint32_t save, const uint32_t* quality, int32_t width, int32_t height,
                        uint32_t colorId, const char* logPath, int32_t runs) {
    if (!path || runs < 1 || runs > kMostRuns) return kBadArgument;
    return Benchmark(path, quality, {width, height}, colorId, logPath, runs).runJpeg(save != 0);
}

// Finds the format itself. encodePath matters for JPEG only, and null leaves out the test that
// encodes to a file.
Result MdUtilsBenchmarkEx(const char* path, const char* encodePath, const uint32_t* quality, int32_t width,
                          int32_t height, uint32_t colorId, const char* logPath, int32_t runs) {
    if (!path || runs < 1 || runs > kMostRuns) return kBadArgument;
    return Benchmark(path, quality, {width, height}, colorId, logPath, runs).runAll(encodePath);
}
