// Opening, saving and describing projects.

#include "Kv4Prj/book/project/export.h"
#include "foundation/text_ini.h"
#include "platform/bytes.h"
#include "testing/plain_book.h"

using namespace ProjectEngine;

namespace {

// Checks projects through the files they write and read: books made from a theme file are saved,
// reopened, inspected and copied, and raw projects are built from short page texts where exact
// objects matter. PlainBook supplies the folder, the paths and the books, and the fixture is built
// anew for each test. Within a test the steps depend on each other, since later checks read the
// files or properties that earlier ones left.
class Projects : public testing::Test {
protected:
    const PlainBook files;
    // Must stay below files, as members are initialised in the order of their declaration and this
    // one calls it.
    const CQuvStringW theme = files.themeFile();
};

TEST_F(Projects, FromATemplateGetAnIdentityAndNoFile) {
    const auto book = files.bookFrom(theme);
    CPEPropertyWrapper& properties = *book->GetPEPropWrapper();
    EXPECT_EQ(properties.GetPropertyText(u"TemplatePath"), theme);
    EXPECT_EQ(properties.GetPropertyInt(u"Type", 0), 10002);
    EXPECT_EQ(properties.GetPropertyInt(u"kv4FileVersion", 0), 1);
    EXPECT_EQ(properties.GetPropertyInt(u"SubType", -1), 0);
    // The usual text form of a GUID without braces: 32 hexadecimal digits and 4 hyphens.
    EXPECT_EQ(properties.GetPropertyText(u"Guid").GetLength(), 36);
    const CQuvStringW number = properties.GetPropertyText(u"SignNum");
    // Twelve digits of date and time, then four random ones.
    EXPECT_EQ(number.GetLength(), 16);
    EXPECT_EQ(number.View().find_first_not_of(u"0123456789"), number.View().npos);
    CQuvStringW name;
    EXPECT_EQ(book->GetProjectName(name), 1);
    EXPECT_TRUE(name.IsEmpty() && book->GetProjectFile().IsEmpty());
    EXPECT_EQ(book->GetTemplatePeFile(), theme);
    // The placeholder name has no slash, so it is returned whole instead of a folder.
    EXPECT_EQ(book->GetKvPrjTmpPath(), u"RodadEvur");
    EXPECT_EQ(book->GetCurPageIndex(), 0);
    EXPECT_EQ(std::pair(book->GetPrjCreateFlag(), book->GetPrjTitleSyncFlag()), std::pair(1, 1));

    const CQuvStringW saved = files.path("saved.qrv");
    ASSERT_EQ(book->SavePeProject(saved), 1);
    const auto reloaded = files.emptyBook();
    // The pages come from the saved file, while the theme is only noted as TemplatePath.
    ASSERT_EQ(reloaded->CreateFromPePrj(theme, saved), 1);
    EXPECT_EQ(reloaded->GetPEPropWrapper()->GetPropertyText(u"SignNum"), number) << "it stays the same book";
    EXPECT_NE(reloaded->GetPEPropWrapper()->GetPropertyText(u"Guid"), properties.GetPropertyText(u"Guid"));
    const auto layFlat = files.emptyBook(BookBinding::Butterfly);
    // The same file has just opened in another book, so the refusal comes from the binding and not
    // from the file.
    EXPECT_EQ(layFlat->CreateFromPePrj(theme, saved), 0) << "pages never become spreads";
    EXPECT_EQ(layFlat->GetPePrj(), nullptr);
}

TEST_F(Projects, OpenOnlyByTheirOwnExtension) {
    const auto book = files.bookFrom(theme);
    setPaper(*book, paperOf(8, 10));
    book->SetPropInt(u"activepage", 3);
    // The same book goes under each name, so a refusal below can only be due to the extension.
    for (const char* name : {"saved.qrv", "saved.QRV", "saved.prj", "saved.zqrv", "saved"})
        ASSERT_EQ(book->SavePeProject(files.path(name)), 1);
    const auto project = adopt(NewPlainProject());
    // The last name has the right extension but no file behind it, which covers the failure after
    // the extension test.
    for (const char* name : {"saved.QRV", "saved.prj", "saved.zqrv", "saved", "missing.qrv"})
        EXPECT_EQ(project->OpenProject(files.path(name)), 0) << name;
    EXPECT_EQ(project->OpenProject(nullptr), 0);
    ASSERT_EQ(project->OpenProject(files.path("saved.qrv")), 1);
    EXPECT_EQ(project->GetCurPageIndex(), 3);
    // Paper of 8 by 10 at 300 to the unit: 8 * 300 = 2400 and 10 * 300 = 3000.
    EXPECT_EQ(adopt(project->QueryKvPage(5))->GetFullSize(), (__tag_size{2400, 3000})) << "pages keep their paper";
    EXPECT_EQ(project->GetKvPrjTmpPath(), files.path(""));
    CQuvStringW name;
    project->GetProjectName(name);
    EXPECT_EQ(name, u"saved.qrv");
}

TEST_F(Projects, NoteTheShapesThatTheirObjectsWereSavedWith) {
    const auto raw = files.rawProject("@page(Page1, @cell(0, 0, 600, 400) @cell(0, 0, 600, 400))");
    IPage* page = PH::GetSubPage(raw->GetPePrj(), 0);
    const auto own = wrapPlainly(PH::GetSub(page, 0)), ofTemplate = wrapPlainly(PH::GetSub(page, 1));
    // Marks the second cell as the template's, which recordPageShape passes over.
    ofTemplate->SetPropInt(u"tplObj", 1);
    // The wider shape has to come first. 3000 / 2000 sets both ends to 1.5, then 2000 / 2000
    // lowers the minimum to 1.0 and leaves the maximum, so 1.5 holds in both rounds.
    for (const int32_t width : {3000, 2000}) {
        tagPaperInfo_v2 paper;
        PH::InitPaperInfo(width, 2000, paper);
        page->SetPaperInfo(&paper);
        ASSERT_EQ(raw->SavePeProject(files.path("saved.qrv")), 1);
        EXPECT_DOUBLE_EQ(own->GetPropDouble(u"minppratio", 0), width / 2000.0);
        EXPECT_DOUBLE_EQ(own->GetPropDouble(u"maxppratio", 0), 1.5);
    }
    // The 0 is the fallback given here: two savings have written no range to this object.
    EXPECT_EQ(ofTemplate->GetPropDouble(u"minppratio", 0), 0);
}

TEST_F(Projects, KeepPaperAndMargin) {
    const auto project = files.rawProject("@page(Page1, )");
    KV4_PAPER paper = paperOf(8.25, 10.5, 0.125, 0.25), back;
    paper.setName(std::u16string(150, u'n').c_str());
    // Above the largest signed value, so it only survives if the casts on the way in and out
    // match.
    paper.specId = 0xFFFFFFF0;
    paper.orientationFixed = 1;
    const auto page = adopt(project->QueryKvPage(0));
    EXPECT_TRUE(project->SetPaper(paper) && page->SetPaper(paper));
    for (const bool ofPage : {false, true}) {
        EXPECT_EQ(ofPage ? page->GetPaper(back) : project->GetPaper(back), 1);
        // Compares whole records byte for byte, so even the units after the end of the name have
        // to agree.
        EXPECT_EQ(std::memcmp(&back, &paper, sizeof paper), 0) << ofPage;
    }
    project->SetLocked(1);
    EXPECT_EQ(project->GetLocked(), 1);
}

TEST_F(Projects, FindTheFirstPhotoThatIsNoVideo) {
    const auto project = files.rawProject("@page(Page1, @cell(0, 0, 9, 9) @cell(0, 0, 9, 9) @cell(0, 0, 9, 9))");
    HeldObjects cells;
    adopt(project->QueryKvPage(0))->QueryUserImgObjs(cells);
    ASSERT_EQ(cells.size(), 3u);
    CQuvStringW path;
    // The cells have no pictures yet, so there is nothing to find.
    EXPECT_FALSE(project->FindFirstUserImage(path));
    // The first two are there to be passed over: a video, with its extension in capitals, and the
    // demo picture. Only the third is a photo of the user's.
    cells[0]->SetLayerFileName(u"/a.MP4");
    cells[1]->SetLayerFileName(CKvPath::GetDemoPicFile());
    cells[2]->SetLayerFileName(u"/a.jpg");
    EXPECT_EQ(project->FindFirstUserImage(path), cells[2]->GetPeObj());
    EXPECT_EQ(path, u"/a.jpg");
}

TEST_F(Projects, AnswerFromTheirFilesWithoutBeingOpened) {
    const auto book = files.bookFrom(theme);
    const CQuvStringW saved = files.path("saved.QRV"), other = files.path("other.txt");
    ASSERT_EQ(book->SavePeProject(saved), 1);
    auto info = adopt(NewProjectFileInfo(saved));
    CQuvStringW text;
    info->GetTemplatePathFile(text);
    EXPECT_EQ(text, theme);
    info->GetPrjName(text);
    EXPECT_EQ(text, u"saved.QRV");
    EXPECT_EQ(info->SetLocked(1), 1);
    // A second reader goes to the file again, so it shows that SetLocked changed only what info
    // holds in memory.
    EXPECT_EQ(adopt(NewProjectFileInfo(saved))->GetLocked(), 0) << "not before it is saved";
    EXPECT_EQ(info->Save(), 1);
    EXPECT_EQ(adopt(NewProjectFileInfo(saved))->GetLocked(), 1);
    EXPECT_EQ(std::pair(info->SetPrjName(u"x"), info->SetPrjName(nullptr)), std::pair(-1, 0));

    // Nothing was written under this name. Such an info still takes and returns values and calls
    // itself valid, but Save yields 0 and creates no file.
    info = adopt(NewProjectFileInfo(other));
    EXPECT_TRUE(info->SetLocked(1) && info->GetLocked() == 1 && info->IsValid());
    EXPECT_EQ(info->GetModuleID(), 0);
    EXPECT_EQ(info->Save(), 0);
    EXPECT_FALSE(PathFileExists(other));
}

TEST_F(Projects, TellTheirPropertiesInOneBlock) {
    const auto book = files.bookFrom(theme);
    book->SetPropInt(u"orderprintprodid", 77);
    const CQuvStringW saved = files.path("saved.qrv");
    ASSERT_EQ(book->SavePeProject(saved), 1);
    const CPePrjProp2JpegHeader header(saved);
    const uint8_t* block = header.GetHeader();
    // The block opens with its whole size, little-endian, then a 1, then zeros up to byte 1704,
    // where the text starts. The size counts those 1704 bytes: 1804 would leave 100 bytes, or 50
    // units.
    const uint32_t size = loadLittle32(block);
    EXPECT_EQ(loadLittle32(block + 4), 1u);
    EXPECT_TRUE(std::all_of(block + 8, block + 1704, [](uint8_t byte) { return byte == 0; }));
    std::u16string text((size - 1704) / 2, u'\0');
    std::memcpy(text.data(), block + 1704, size - 1704);
    // The terminator is part of the counted text.
    EXPECT_EQ(text.back(), u'\0');
    EXPECT_TRUE(text.starts_with(u"[a]\nModuleID=0\nPrjLocked=0\nTemplatePath=")) << toUtf8(text);
    EXPECT_NE(text.find(u"\norderprintprodid=77\n"), text.npos);
}

TEST_F(Projects, CopyEachOfTheirFilesOnce) {
    // Both names are taken beforehand, so the copy of a.jpg has to become a_2.jpg.
    for (const char* name : {"a.jpg", "a_1.jpg"}) writeFile(files.folder / ("PETemplate/" + std::string(name)), "");
    const CQuvStringW source = files.photo("a.jpg"), folder = files.path("PETemplate");
    char16_t out[kPathUnits] = {}, again[kPathUnits] = {};
    std::vector<_tagCopyFileName> copied;
    EXPECT_EQ(CopyUniqueFile(copied, source, folder, nullptr), 1);
    // The first call copied without reporting a name. This one finds the source in the list and
    // returns the name chosen then, rather than copying again.
    EXPECT_EQ(CopyUniqueFile(copied, source, folder, out), 1);
    EXPECT_EQ(CQuvStringW(out), files.path("PETemplate/a_2.jpg"));
    // No such file was made; the list matches sources without regard to case, so a.jpg's entry
    // answers.
    EXPECT_EQ(CopyUniqueFile(copied, files.path("A.JPG"), folder, again), 1);
    EXPECT_EQ(CQuvStringW(again), CQuvStringW(out));
    EXPECT_EQ(copied.size(), 1u);
    EXPECT_EQ(CopyUniqueFile(copied, files.path("missing.jpg"), folder, again), 0);
    // 250 units with the slash. Even "/Untitled.jpg" brings that to 263, which is too long.
    const std::u16string deep(u'/' + std::u16string(249, u'd'));
    EXPECT_EQ(MakeUniqueFName(deep.c_str(), u"123456789.jpg", out), 0) << "not even the short name fits";
    // 240 units of folder and 21 of slash and name make 261, too long as well, but with
    // "/Untitled.jpg" it is 253 and fits.
    EXPECT_EQ(MakeUniqueFName(deep.substr(0, 240).c_str(), u"1234567890123456.jpg", out), 1);
    EXPECT_EQ(CQuvStringW(out), (deep.substr(0, 240) + u"/Untitled.jpg").c_str());
    EXPECT_EQ(files.bookFrom(theme)->Export(folder, 0), 1) << "there is never room enough";
}

TEST_F(Projects, ReadWhereBookTextsSit) {
    std::vector<TextPropSet> settings;
    EXPECT_EQ(CKv4BookSettingXmlParse().GetTextSetting(settings), 1);
    ASSERT_EQ(settings.size(), 2u);
    EXPECT_EQ(settings[0].textHeight, 0.25);
    EXPECT_EQ(settings[1].paperHeight, 10.5);
    EXPECT_EQ(settings[1].textPosition, 0);
    writeFile(files.folder / "Modules/photobook/Setting.xml", "");
    // An empty settings file gives 0 and leaves the caller's list alone, so the two entries read
    // before are still there.
    EXPECT_EQ(CKv4BookSettingXmlParse().GetTextSetting(settings), 0);
    EXPECT_EQ(settings.size(), 2u);
}

}  // namespace
