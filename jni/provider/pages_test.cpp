#include <gtest/gtest.h>

#include "jni/provider/test_pages.h"

#ifdef ZEL_SCREEN

namespace {

constexpr int kBlank = -1, kPaper = -2;

struct ShownBook {
    BookKind kind;
    std::vector<int> photos;  // of each view page
};

const ShownBook kBooks[] = {
    {BookKind::Printed, {0, kBlank, 1, 2, 3, 4, 5, 6, kBlank, kPaper}},
    {BookKind::LayFlat, {0, 0, 1, 1, 2, 2, 3, 3, 4, 4, 5, 5, 6, 6}},
};

testing::AssertionResult shows(const Picture& page, int photo) {
    const Rgb color = photo == kBlank ? kWhite : photo == kPaper ? kPaperColor : BookFiles::colorOf(photo);
    return hasColor(page, page.width * 3 / 4, page.height * 3 / 4, color);
}

}  // namespace

TEST(ProvidedPages, ShowTheBookWhereverItIsOpen) {
    for (const auto& [kind, photos] : kBooks) {
        SCOPED_TRACE(static_cast<int>(kind));
        ProvidedBook book({.kind = kind, .photos = 7, .cellsFillPage = true, .markedPhotos = true});
        const int count = std::ssize(photos);
        ASSERT_EQ(book.provider->GetPageNum(), count);
        for (int open = 0; open <= count; open += 2) {
            book.provider->SetVisiblePages(open - 1, open + 1);
            for (int page = std::max(open - 1, 0); page < std::min(open + 1, count); ++page) {
                ASSERT_TRUE(book.arrives(page)) << page;
                EXPECT_TRUE(shows(book.pageAt(page), photos[page])) << page;
                // A spread's mark is on its left page.
                const bool marked = photos[page] >= 0 && (kind != BookKind::LayFlat || page % 2 == 0);
                const int mark = book.width / (kind == BookKind::LayFlat ? 2 : 4);
                if (marked) {
                    EXPECT_TRUE(hasColor(book.pageAt(page), mark, book.height / 4, kWhite)) << page;
                }
            }
        }
        EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
    }
}

#endif
