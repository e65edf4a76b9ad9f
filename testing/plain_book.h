#pragma once

// A small book in one call, without a framework: a content folder with all that the book model reads, and the object
// factory set to it.
//
//     PlainBook files;
//     auto book = files.theme();                                           // six pages
//     auto one = files.bookOf("@page(Page1, @paper() @cell(0, 0, 600, 400))");
//     setPaper(*adopt(one->QueryInnerPage(0)), paperOf(8, 8, 0.125));
//
// One at a time: the factory and the content path belong to the process.

#include <cmath>

#include "Kv4Prj/book/book.h"
#include "Kv4Prj/helpers/helpers.h"
#include "Kv4Prj/objects/objects.h"
#include "foundation/paths.h"
#include "platform/text.h"
#include "testing/book_words.h"
#include "testing/model_book.h"
#include "testing/photo_file.h"

class PlainBook {
public:
    static constexpr Rgb kPaper{240, 232, 210};

    PlainBook() {
        std::filesystem::create_directories(folder / "PETemplate");
        std::filesystem::create_directories(folder / "Modules/photobook");
        writePhoto(folder / "paper.jpg", plainPicture(32, 32, kPaper));
        writeFile(folder / "Modules/photobook/Setting.xml",
                  R"(<Setting><Size PaperW="8" PaperH="8" TextType="1" TextHeight="0.25" TextPosition="0.5"/>
                     <size PaperW="1"/><Size PaperW="8" PaperH="10.5" TextType="2" TextHeight="0.3"/></Setting>)");
        write("PETemplate/Material.tlb", R"(@page(frames, @cell(0, 0, 1, 1) @cell(0, 0, 1, 1) @cell(0, 0, 1, 1)
            @cell(0, 0, 1, 1) @cell(0, 0, 1, 1) @parent(general, @child(image, 0, 900, 700))))");
        CKvPath::SetContentPath(toUtf16(folder.path()).c_str());
        CKv4PrjFactory::UnInit();
        CKv4PrjFactory::GetInst()->SetMaterialPrjFile(write("material.prj", std::string(kMaterialPages)));
    }
    ~PlainBook() {
        CKv4PrjFactory::UnInit();
        CKvPath::SetContentPath(u"");
    }

    CQuvStringW path(const std::string& name) const { return toUtf16(folder / name).c_str(); }
    // A project of these pages, in the words of book_words.h.
    CQuvStringW write(const std::string& name, const std::string& pages) const {
        EXPECT_EQ(writeProject(folder / name, bookSource(pages)), "");
        return path(name);
    }
    CQuvStringW photo(const std::string& name, Picture picture = quartersPicture(64, 48), int orientation = 0) const {
        writePhoto(folder / name, std::move(picture), orientation);
        return path(name);
    }

    // With 1, 2, 3, 1, 2 and no cells. The fourth and fifth page have two design sizes.
    CQuvStringW themeFile() const {
        return write("theme.prj", R"(
            @page(Page1, @paper() @cell(0, 0, 1800, 1200) @text(title, 900))
            @page(Page2, @paper() @cell(-600, 0, 1000, 1500) @cell(600, 0, 1000, 1500))
            @page(Page3, @paper() @cell(-750, 0, 700, 700) @cell(0, 0, 700, 700) @cell(750, 0, 700, 700))
            @scaledPage(Page4, @scaledPaper() @scaledCell(0, 1800, 0, 3000, 1200))
            @scaledPage(Page5, @scaledPaper() @scaledCell(-600, 1000, -900, 1600, 1500)
                               @scaledCell(600, 1000, 900, 1600, 1500))
            @page(Page6, @paper() @text(note, 0)))");
    }

    static CKVAutoPtr<IKv4BookPrj> emptyBook(BookBinding binding = BookBinding::Ordinary) {
        return adopt(NewBookProject(NewPlainProject(), binding));
    }
    static CKVAutoPtr<IKv4BookPrj> bookFrom(const CQuvStringW& file, BookBinding binding = BookBinding::Ordinary) {
        auto book = emptyBook(binding);
        EXPECT_EQ(book->CreateFromTemplate(file), 1);
        return book;
    }
    CKVAutoPtr<IKv4BookPrj> theme(BookBinding binding = BookBinding::Ordinary) const {
        return bookFrom(themeFile(), binding);
    }
    CKVAutoPtr<IKv4BookPrj> bookOf(const std::string& pages, BookBinding binding = BookBinding::Ordinary) const {
        return bookFrom(write("template.prj", pages), binding);
    }
    // As it is written, without holders.
    CKVAutoPtr<IKv4Prj> rawProject(const std::string& pages) const {
        auto project = adopt(NewPlainProject());
        const CQuvStringW file = write("raw.prj", pages);
        EXPECT_EQ(project->OpenPeProject(file, file), 1);
        return project;
    }

    TestFolder folder;
};

// In pixels of the outermost page. The document gives a text no bounds: its box stands for them.
inline ProjectEngine::tagDRECT rectOf(ProjectEngine::IObject* object) {
    ProjectEngine::Matrix map;
    if (PH::IsPeObjText(object) && CPETransInfoHelper::CalPeObjTransMapInPage2(object, true, true, map))
        return boundsOf(map);
    ProjectEngine::tagDRECT rect{};
    EXPECT_TRUE(object && object->GetDBoundRect(&rect));
    return rect;
}

inline testing::AssertionResult isAbout(const ProjectEngine::tagDRECT& is, const ProjectEngine::tagDRECT& expected,
                                        double within) {
    if (std::abs(is.left - expected.left) <= within && std::abs(is.top - expected.top) <= within &&
        std::abs(is.right - expected.right) <= within && std::abs(is.bottom - expected.bottom) <= within)
        return testing::AssertionSuccess();
    return testing::AssertionFailure() << "is " << is.left << ", " << is.top << ", " << is.right << ", " << is.bottom
                                       << ", not " << expected.left << ", " << expected.top << ", " << expected.right
                                       << ", " << expected.bottom;
}

// The identifiers from the bottom up, what lies inside in brackets: "background(bgSpread) foreground(fr title)".
inline std::string outlineOf(ProjectEngine::IElement* parent) {
    std::string outline;
    for (int32_t i = 0; parent && i < parent->GetObjectCount(); ++i) {
        ProjectEngine::IObject* object = PH::GetSub(parent, i);
        outline.append(i ? " " : "").append(object->GetIdentifier());
        if (object->BePLObject())
            outline += "(" + outlineOf(PH::GetPlPage(object)) + ")";
        else if (object->GetObjectCount())
            outline += "(" + outlineOf(object) + ")";
    }
    return outline;
}

inline ProjectEngine::IObject* objectNamed(IKv4Prj* project, const char* name, int32_t pageIndex = 0) {
    return PH::FindObjInProject(project->GetPePrj(), pageIndex, name);
}
