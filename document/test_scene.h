/*
 * Gives tests one loaded page and short ways to read, place, measure and render what lies on it.
 * The loaders and saveAndReopen end in show, which stores the project and its first page. The
 * getters start from that page, so a load must come first.
 */
#pragma once

// A fixture for what happens inside the frames of one page.

#include "document/test_book.h"

namespace ProjectEngine {

template <class Handle>
tagTransInfo infoOf(const Handle& handle) {
    tagTransInfo info;
    EXPECT_TRUE(transformOf(handle)->GetInfo(&info));
    return info;
}

// The record is a copy because SetInfo takes a pointer to a mutable one. Its valid flags choose
// the parts to apply: with kDx | kDy, which is 3, only the position is given.
template <class Handle>
bool place(const Handle& handle, tagTransInfo info) {
    return transformOf(handle)->SetInfo(&info);
}

template <class Handle>
tagDRECT paperBoundsOf(const Handle& handle) {
    tagDRECT bounds{};
    EXPECT_TRUE(handle->GetDRect(&bounds));
    return bounds;
}

inline testing::AssertionResult isNear(const tagDRECT& is, const tagDRECT& expected, double within = 1e-6) {
    if (std::abs(is.left - expected.left) <= within && std::abs(is.top - expected.top) <= within &&
        std::abs(is.right - expected.right) <= within && std::abs(is.bottom - expected.bottom) <= within)
        return testing::AssertionSuccess();
    return testing::AssertionFailure() << "is " << is.left << ", " << is.top << ", " << is.right << ", " << is.bottom;
}

class Scene : public testing::Test {
protected:
    void load(std::string_view source) { show(m_book.load(source)); }
    // One fixed page, with these objects.
    void loadPage(const std::string& objects, int side = 2400) {
        const std::string size = std::to_string(side);
        // In the objects, at takes paper units: at(600, 1200) on side 2400 stands for scales of
        // 1/2400 and offsets of 600/2400 and 1200/2400.
        load("@def at(x, y) tran{@m(1/" + size + ", 1/" + size + ", $x/" + size + ", $y/" + size + ")} @end " +
             "proj{subs{page{sclm{#0} size{@xy(" + size + ", " + size + ")} subs{" + objects + "}}}}");
    }
    void saveAndReopen() {
        ASSERT_TRUE(m_project->Save());
        // The name must match load's default. Handles fetched before this belong to the earlier
        // project.
        show(m_book.open("book.zui"));
    }

    void setPaper(int width, int height) {
        const tagPaperInfo_v2 paper{.width = width, .height = height};
        ASSERT_TRUE(m_page->SetPaperInfo(&paper));
        m_page->SetDisplaySize(width, height);
    }
    // Leaves the display size at side by side, no longer at the paper's size.
    Picture render(int side) { return shown(m_page, side, side); }

    CKVAutoPtr<IObject> object(int index) const { return adopt(m_page->RetainSubObject(index)); }
    CKVAutoPtr<ILayer> layer(int index) const { return adopt(object(index)->RetainLayer()); }
    CKVAutoPtr<IMask> mask(int index) const { return adopt(object(index)->RetainMask()); }
    CKVAutoPtr<IText> text(int index) const { return adopt(layer(index)->RetainIText()); }
    std::u16string path(const std::string& name) const { return m_book.path(name); }

    // For geometry alone: the head of the file tells that size, and its pixels are cut short.
    void writePhotoHead(const std::string& name, int width, int height, int orientation = 0) const {
        writePhoto(m_folder / name, plainPicture(16, 16, kGrey), orientation);
        std::string file = readFile(m_folder / name);
        // In a baseline frame header, marker, length and precision take 5 bytes; height and then
        // width follow, high byte first, so 2400 is 0x09 0x60.
        const char size[] = {char(height >> 8), char(height), char(width >> 8), char(width)};
        writeFile(m_folder / name, file.replace(file.find("\xff\xc0") + 5, 4, size, 4));
    }

    // Declared first so that it is destroyed last, after the page and the project opened from its
    // context.
    TestBook m_book;
    const TestFolder& m_folder = m_book.folder;
    CKVAutoPtr<IProject> m_project;
    CKVAutoPtr<IPage> m_page;

private:
    // Its first page, as large as its paper.
    void show(CKVAutoPtr<IProject> project) {
        m_project = std::move(project);
        ASSERT_TRUE(m_project);
        m_page = pageOf(m_project);
        tagPaperInfo_v2 paper;
        m_page->GetPaperInfo(&paper);
        setPaper(paper.width, paper.height);
    }
};

}  // namespace ProjectEngine
