/*
 * Counts how often the folder's JPEG files are opened while a scene is loaded, resized, copied,
 * saved, drawn and moved, and how often for two buffers on one path. The counter drains the
 * system's event queue at each question, so a check covers only the work since the check before.
 * The second test goes through buffer references to the process-wide file facts, which live as
 * long as a path has users.
 */
#include "document/content/image_files.h"

#include <sys/inotify.h>
#include <unistd.h>

#include "document/content/buffers.h"
#include "document/node/context.h"
#include "document/test_scene.h"

using namespace ProjectEngine;

namespace {

// Counts how often the JPEG files of a folder are opened.
class Opens {
public:
    // The system merges equal events that follow each other, so closing is watched too.
    explicit Opens(const TestFolder& folder) : m_events(inotify_init1(IN_NONBLOCK)) {
        EXPECT_GE(inotify_add_watch(m_events, folder.path().c_str(), IN_OPEN | IN_CLOSE), 0);
    }
    ~Opens() { close(m_events); }

    // Since the last call.
    int count() {
        int opens = 0;
        alignas(inotify_event) char buffer[4096];
        // The descriptor does not block: once the queue is empty, read answers -1 and the loop
        // ends.
        for (ssize_t bytes; (bytes = read(m_events, buffer, sizeof buffer)) > 0;)
            for (ssize_t at = 0; at < bytes;) {
                const auto* event = reinterpret_cast<const inotify_event*>(buffer + at);
                // Events on the folder itself carry no name, so the length is tested before the
                // name is read.
                opens += event->mask & IN_OPEN && event->len && std::string_view(event->name).ends_with(".jpg");
                // Records differ in length: the name's padded size is in len, and the next record
                // follows it.
                at += sizeof *event + event->len;
            }
        return opens;
    }

private:
    int m_events;
};

using ImageFiles = Scene;

}  // namespace

TEST_F(ImageFiles, APhotoIsOpenedOnlyToBeShown) {
    constexpr int kLayers = 4;
    for (const char* name : {"bg.jpg", "photo0.jpg", "photo1.jpg", "photo2.jpg"})
        writePhoto(m_folder / name, quartersPicture(320, 240), 6);
    std::string source = modelBookSource(2, 3);
    source.insert(source.find("uimg{#1}"), "eort{#1} ilim{#1} ");
    // The watch starts after the photos are written, so that writing them is not counted.
    Opens opens(m_folder);

    load(source);
    setPaper(2000, 2000);
    m_page->SetDisplaySize(100, 100);
    adopt(m_page->Copy());
    adopt(m_project->Copy());
    saveAndReopen();
    EXPECT_EQ(opens.count(), 0);

    const Picture first = render(200);
    const int showing = opens.count();
    RecordProperty("opens", showing);
    EXPECT_GE(showing, kLayers);
    EXPECT_LE(showing, 4 * kLayers);

    EXPECT_EQ(render(200), first);
    const auto transform = transformOf(adopt(objectAt(m_page, {1, 1, 0})->RetainLayer()));
    // The offsets alternate between -2 and 3, so fifty steps add up to 25 across and 50 down, and
    // the zoom to about 1.64. The last picture must therefore differ.
    for (int i = 0; i < 50; ++i) {
        const tagPOINT offset{i % 2 ? 3 : -2, 1};
        transform->MoveBy(&offset);
        transform->ZoomBy(1.01);
    }
    EXPECT_EQ(opens.count(), 0);
    EXPECT_NE(render(200), first);
}

TEST_F(ImageFiles, AFileIsReadOnceForAllItsUsers) {
    writePhoto(m_folder / "a.jpg", plainPicture(24, 16, kRed));
    writePhoto(m_folder / "alpha.png", Picture(4, 4, 4));
    const CQuvStringW file(path("a.jpg")), alpha(path("alpha.png"));
    const auto owner = adopt(new CPEContext);
    CImageFileManage& files = CImageFileManage::GetInstance();
    Opens opens(m_folder);
    __tag_size size{};
    {
        CBufferRef first(owner);
        EXPECT_EQ(first.SetFSRef(file, kBufferUnknown), 1u);
        EXPECT_EQ(first.GetBufferType(), kBufferImageFile);
        CBufferRef second(first, owner);
        EXPECT_EQ(opens.count(), 0);
        EXPECT_TRUE(first.GetBuffer()->GetImageSize(&size));

        first.SetFSRef(alpha, kBufferUnknown);
        EXPECT_TRUE(files.HasAlpha(alpha));
        EXPECT_FALSE(files.HasAlpha(file));
        EXPECT_TRUE(second.GetBuffer()->GetImageSize(&size));
        EXPECT_EQ(size, (__tag_size{24, 16}));
        // One open serves both buffers' questions and HasAlpha(file); the PNG does not match the
        // counted ending.
        EXPECT_EQ(opens.count(), 1);

        first.SetFSRef(CQuvStringW(path("A.jpg")), kBufferUnknown);
        EXPECT_EQ(first.GetBufferType(), kBufferUnknown) << "there is no such file";
    }
    EXPECT_FALSE(files.GetImageSize(file, &size)) << "its last user is gone";
}
