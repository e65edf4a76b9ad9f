#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <functional>
#include <memory>
#include <string>

#include "imagelib/codec/handles.h"
#include "imagelib/codec/kept_pixels.h"
#include "imagelib/codec/manager.h"
#include "imagelib/codec/reader.h"
#include "platform/platform.h"
#include "testing/exact_bitmap.h"
#include "testing/fixture.h"

// Real photos on the three roads to a caller's bitmap.

namespace {

// A JPEG file behind an open decoder component.
class Photo {
public:
    Photo(ZMCMHandle manager, const std::string& name) : m_file(readFixture(name)) {
        m_stream = MStreamOpenFromMemoryBlock(m_file.data(), static_cast<uint32_t>(m_file.size()));
        EXPECT_EQ(MDecoder_ZJL2Create(manager, &component), kOk);
        EXPECT_EQ(decoderTable(component).Init(component, m_stream), kOk);
    }
    ~Photo() {
        decoderTable(component).Destroy(component);
        MStreamClose(m_stream);
    }
    Photo(const Photo&) = delete;

    MComponentHandle component = nullptr;

private:
    std::vector<uint8_t> m_file;
    MStreamHandle m_stream;
};

class Photos : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_EQ(ZMCM_Create(nullptr, &manager), kOk);
        ASSERT_EQ(MIDR_Create(nullptr, manager, 0, &reader), kOk);
    }
    void TearDown() override {
        MIDR_Destroy(reader);
        ZMCM_Destroy(manager);
    }
    ZMCMHandle manager = nullptr;
    MIDRHandle reader = nullptr;
};

}  // namespace

TEST_F(Photos, PartsEqualTheWhole) {
    for (const char* name : {"420", "422", "440", "444", "411", "gray", "420_progressive", "420_17x17", "422_17x17"}) {
        Photo photo(manager, std::string(name) + ".jpg");
        ASSERT_EQ(MIDR_AttachDecoder(reader, photo.component), kOk);
        __tag_size image = {};
        decoderTable(photo.component).GetProp(photo.component, kPropImageSize, &image, sizeof image);
        for (const int32_t divisor : {1, 2, 4, 8, 3}) {
            const int32_t width = (image.cx + divisor - 1) / divisor, height = (image.cy + divisor - 1) / divisor;
            SCOPED_TRACE(std::string(name) + " / " + std::to_string(divisor));
            MIDR_SetPriority(reader, 1);
            ASSERT_EQ(MIDR_BeginGetData(reader, nullptr, 0, 0, 2, width, height), kOk);
            const ExactBitmap whole(kColorBgr24, width, height);
            ASSERT_EQ(MIDR_GetData(reader, nullptr, &whole.bitmap), kOk);
            // From above, from below, and from the middle: what was read before must not show.
            for (const int32_t lines : {1, 7, 16}) {
                ASSERT_EQ(MIDR_AttachDecoder(reader, photo.component), kOk) << "drops what is kept";
                ASSERT_EQ(MIDR_BeginGetData(reader, nullptr, 0, 0, 2, width, height), kOk);
                const int32_t bands = (height + lines - 1) / lines;
                for (int i = 0; i < 2 * bands; ++i) {
                    const int32_t y = (i < bands ? i : 2 * bands - 1 - i) * lines, count = std::min(lines, height - y);
                    const ExactBitmap band(kColorBgr24, width, count);
                    const __tag_rect part = {0, y, width, y + count};
                    ASSERT_EQ(MIDR_GetData(reader, &part, &band.bitmap), kOk);
                    ASSERT_EQ(std::memcmp(band.bitmap.plane[0],
                                          whole.bitmap.plane[0] + static_cast<ptrdiff_t>(y) * whole.bitmap.pitch[0],
                                          static_cast<size_t>(band.bitmap.pitch[0]) * count),
                              0)
                        << lines << " lines from " << y;
                }
            }
        }
    }
}
