/*
 * Builds a content folder on disk and runs a framework on it. The constructor of BookFiles writes
 * the pictures, the catalog and the project files, then points the content path at the folder.
 * BookShop derives from it, so the files are complete before start() makes a framework that loads
 * them. Project files go through write(), which puts shared macro definitions before the pages, so
 * the page texts stay short. The free functions at the end help tests to read photo lists, print
 * strings and catch log output.
 */
#pragma once

// A whole application for tests: a content folder with products, templates, covers and photos, and a framework on it.
//
//     BookShop shop({.kind = BookKind::Window, .cells = {1, 2, 3, 2}, .photos = 20});
//     IKv4BookPrj* book = shop.create();
//
// Whoever makes a framework of his own takes only the files:  BookFiles files({...});

#include <utime.h>

#include <memory>

#include "Kv4Prj/framework/access.h"
#include "Kv4Prj/tools/tools.h"
#include "foundation/paths.h"
#include "platform/log.h"
#include "platform/text.h"
#include "testing/catalog_files.h"
#include "testing/model_book.h"
#include "testing/photo_file.h"

// The numbers are the products' ids. All but the last two have pages of 8 x 8 inches.
enum class BookKind : uint32_t { Printed = 1, Hard, Window, LayFlat, PrintedFront, PrintedSides, Tall, WithoutSize };

// Stays an aggregate, because callers name just the fields they change, as in {.kind = ...,
// .photos = 20}. Such names must follow the order of declaration, so moving a field can break
// callers.
struct BookSetup {
    BookKind kind = BookKind::Printed;
    std::vector<int> cells = {1, 1, 1, 1};  // of each page of the templates
    int photos = 7;
    int minPages = 4, maxPages = 40;
    bool isCalendar = false;
    bool cellsFillPage = false;  // also the front cover; else a ground of kPaperColor shows around them
    bool markedPhotos = false;   // white in the middle of the top left quarter, so that a mirrored page shows
    int coverCells = 1, backCells = 0;
    const char* onEveryPage = "";  // further objects, in the project builder's language
};

inline constexpr Rgb kPaperColor{240, 232, 210}, kTextureColor{90, 50, 30};

// The UTF-16 temporary lives until the end of the return statement, long enough for the result to
// be built from its pointer.
inline CQuvStringW wide(const std::string& text) { return toUtf16(text).c_str(); }

class BookFiles {
public:
    // The directories have to come first, as the pictures and covers are written into them. Photo
    // names follow the index, so photos[3] is Photos/3.jpg.
    explicit BookFiles(BookSetup wanted = {}) : setup(std::move(wanted)) {
        for (const char* name :
             {"Themes/cover", "Photos", "Modules/RodadEvur/BookHardCoverPrj", "Modules/photobook/CoverTexture"})
            std::filesystem::create_directories(folder / name);
        writePhoto(folder / "paper.jpg", plainPicture(32, 32, kPaperColor));
        writePhoto(folder / "demo.jpg", plainPicture(48, 32, kGrey));
        writePhoto(folder / "Modules/photobook/CoverTexture/DefTexture.jpg", plainPicture(32, 32, kTextureColor));
        writeFile(moduleFile(), kModuleXml);
        writeProducts();
        writeMaterial();
        writeCover(coverFile(), setup.coverCells);
        writeHardCover();
        for (int index = 0; index < setup.photos; ++index)
            photos.push_back(addPhoto(std::to_string(index) + ".jpg", index));
        // Set through a static call and not on a framework: of two BookFiles alive together, the
        // one built last has set the path.
        CKvPath::SetContentPath(wide(folder.path()));
    }

    std::string catalogFile() const { return folder / "catalog.xml"; }
    std::string productsFile() const { return folder / "products.xml"; }
    std::string moduleFile() const { return folder / "module.xml"; }
    std::string materialFile() const { return folder / "material.prj"; }
    std::string coverFile() const { return folder / "Themes/cover/plain.cover"; }
    std::string hardCoverFile() const { return folder / "Modules/RodadEvur/BookHardCoverPrj/cover.prj"; }
    std::string templateFile() const { return templateFile(setup.kind); }
    // The number in the name is the product's id, so Window gives Themes/Theme3.prj. The template
    // list in writeProducts() spells the same name and must change with it.
    std::string templateFile(BookKind kind) const {
        return folder / ("Themes/Theme" + std::to_string(uint32_t(kind)) + ".prj");
    }

    // One of its own for each of 216 photos, far from those of its neighbours.
    static Rgb colorOf(int photo) {
        // 79 shares no factor with 216, so the numbers 0 to 215 are merely shuffled and none comes
        // twice. The three base 6 digits of the result then choose the levels: photo 0 gives 4 and
        // the colour 169, 25, 25; photo 1 gives 83 and 205, 61, 97. Photo 216 has the colour of
        // photo 0 again.
        const int mixed = (photo * 79 + 4) % 216;
        const auto level = [](int step) { return static_cast<uint8_t>(25 + 36 * (step % 6)); };
        return {level(mixed), level(mixed / 6), level(mixed / 36)};
    }

    // Of 160 x 120 pixels, and a minute younger than the number before it.
    CQuvStringW addPhoto(const std::string& name, int number) const {
        const std::string path = folder / ("Photos/" + name);
        Picture picture = plainPicture(160, 120, colorOf(number));
        // Fills 32 pixels of three samples from x = 32, in rows 16 to 47.
        for (int y = 16; setup.markedPhotos && y < 48; ++y) std::fill_n(picture.at(32, y), 3 * 32, 255);
        writePhoto(path, picture);
        const time_t taken = 1'500'000'000 + 60 * number;
        // Access and modification time are both set, so the order by date follows the numbers
        // however quickly the files were written.
        const utimbuf times = {taken, taken};
        utime(path.c_str(), &times);
        return wide(path);
    }

    // Inner pages only, each with its cells side by side.
    void writeTemplate(const std::string& path, const std::vector<int>& cells, bool spreads = false) const {
        std::vector<std::string> pages;
        // A spread is one page of double width, and its cells are spread over all of it, not over
        // each half.
        for (const int count : cells) pages.push_back(rowOfCells(count, 0, spreads ? 4800 : 2400));
        writeDesign(path, pages, spreads);
    }
    // The same with any objects on them.
    void writeDesign(const std::string& path, const std::vector<std::string>& objects, bool spreads = false) const {
        const std::string width = spreads ? "4800" : "2400";
        std::string pages;
        // Pages are named from 1: two entries give Page1 and Page2. The ground precedes the
        // objects, and onEveryPage comes last.
        for (size_t page = 0; page < objects.size(); ++page)
            pages += "@page(Page" + std::to_string(page + 1) + "," + width + ", @ground(bg," + width + ")" +
                     objects[page] + setup.onEveryPage + ")";
        write(path, pages);
    }

    // The cover is 4848 wide with 0 in its middle. The front row is laid out around 1224, from 24
    // to 2424, and the back row around -1224, which leaves a strip of 48 between them. With no
    // back cells the second row is an empty text.
    void writeCover(const std::string& path, int cells) const {
        writeCoverDesign(path, rowOfCells(cells, 1224, 2400) + rowOfCells(setup.backCells, -1224, 2400));
    }
    // The objects go on the second of two equally wide pages; the first has nothing but its
    // ground.
    void writeCoverDesign(const std::string& path, const std::string& objects) const {
        write(path, "@page(CoverPage-background, 4848, @ground(bg, 4848)) @page(CoverPage-ground, 4848, " + objects +
                        "@text(Copyright, -1224) @text(title, -600))");
    }

    TestFolder folder;
    const BookSetup setup;
    std::vector<CQuvStringW> photos;

private:
    std::string rowOfCells(int count, int centre, int width) const {
        // Three cells around 0 on a width of 2400 with the border of 300 are 600 wide each and
        // stand at -600, 0 and 600; their height is 1200. The maximum avoids a division by zero
        // for a count of 0, for which the loop adds nothing.
        const int border = setup.cellsFillPage ? 0 : 300, each = (width - 2 * border) / std::max(count, 1);
        std::string cells;
        for (int cell = 0; cell < count; ++cell)
            cells += "@cell(" + std::to_string(centre + (2 * cell + 1 - count) * each / 2) + "," +
                     std::to_string(each) + "," + std::to_string(2400 - 4 * border) + ")";
        return cells;
    }

    // Positions and sizes are in units of 1/2400, the height of a page; the macros divide by it.
    // The full path of paper.jpg is spliced into the ground macro, so a project file belongs to
    // this folder.
    void write(const std::string& path, const std::string& pages) const {
        const std::string words = R"(
@def page(name, width, objects) page{ name{$name} sclm{#0} size{@xy($width, 2400)} subs{ $objects } } @end
@def picture(name, x, width, height, file)
  objt{ name{$name} tran{@m(1/2400, 1/2400, $x/2400, 0)} subs{ imgi{$file} rctm{ tran{@m($width, $height, 0, 0)} } } }
@end
@def ground(name, width) @picture($name, 0, $width, 2400, file{@p(")" +
                                  folder / "paper.jpg" + R"(")}) @end
@def cell(x, width, height) @picture(fr, $x, $width, $height, phtp{#1}) @end
@def text(name, x)
  objt{ name{$name} tran{@m(1/2400, 1/2400, $x/2400, 1050/2400)}
        subs{ txti{ text{@t("$name")} font{@f("DejaVu Sans", 72, center)} } } }
@end
)";
        // An empty answer counts as success. Any other text is reported with the path, and the
        // set-up goes on.
        EXPECT_EQ(writeProject(path, words + "proj{ vrsn{#1} subs{" + pages + "} }"), "") << path;
    }

    void writeMaterial() const {
        write(materialFile(), R"(
@page(seedPage, 2400, @picture(Rectangle, 0, 600, 600, phtp{#1}) @text(Text, 0)
  pobj{ name{picturelayout} tran{@m(1/2400, 1/2400, 0, 0)} pgid{@i(0)} osiz{@xy(2400, 2400)} })
plpg{ sclm{#0} size{@xy(2400, 2400)} })");
    }

    void writeHardCover() const {
        // The inner covers pass an empty last argument and so have no objects.
        write(hardCoverFile(), R"(
@page(outFrontCover, 2400, @ground(objCover, 2400) @picture(coverShadow, 0, 2400, 2400, phtp{#1})
                           @picture(coverwhole, 0, 900, 600, phtp{#1}))
@page(innerFrontCover, 2400, ) @page(innerBackCover, 2400, )
@page(outBackCover, 2400, @ground(objCover, 2400)))");
    }

    void writeProducts() const {
        const std::string square = "<width>8</width><height>8</height>";
        const std::string hard = square +
                                 "<coverwidthsingle>8.5</coverwidthsingle><coverheightsingle>8.5</coverheightsingle>"
                                 "<insidecovercolor>#00FFFFFF</insidecovercolor>";
        // The place in this list becomes the product's id and so its BookKind: classicwindow is
        // third, as Window is 3. Rows must keep the order of the enum.
        const std::pair<const char*, std::string> products[] = {
            {"perfect", square + "<bodywidth>8.25</bodywidth><bodyheight>8.25</bodyheight>"
                                 "<coverbleed>0.125</coverbleed><spine>0.02:0.1</spine>"},
            {"classichard", hard},
            {"classicwindow", hard + "<hole right='2.5' top='2.5' width='3' height='2'/>"
                                     "<image right='2' top='2' width='4' height='3'/>"},
            {"layflat", square + "<bindingtype>K5301</bindingtype>"},
            {"customhardE", hard},
            {"customhardF", hard},
            {"perfect", "<width>8</width><height>10</height><maxphoto>99.9</maxphoto>"},
            {"perfect", ""},
        };
        std::string catalog, templates;
        for (uint32_t id = 1; const auto& [type, spec] : products) {
            const std::string number = std::to_string(id);
            const auto kind = static_cast<BookKind>(id++);
            // The id also serves as venderskuid, here and in the template entry below, and so ties
            // a product to its template across the two files.
            catalog += "<product id='" + number + "' venderskuid='" + number + "' type='" + type + "' pagemin='" +
                       std::to_string(setup.minPages) + "' pagemax='" + std::to_string(setup.maxPages) + "'><spec>" +
                       spec + "</spec></product>";
            templates += "<template name='Our book' theme='Theme" + number + "' file='%contents%/Themes/Theme" +
                         number + ".prj' venderskuid='" + number + "'/>";
            // A template is written for each kind, not just for setup.kind, all with the same
            // cells. Only LayFlat gets spreads.
            writeTemplate(templateFile(kind), setup.cells, kind == BookKind::LayFlat);
        }
        const std::string list = setup.isCalendar ? "<catalog code='Calendars'>" : "<catalog>";
        writeFile(catalogFile(), "<c><vendors/><setting/><catalogs>" + list + catalog + "</catalog></catalogs></c>");
        writeFile(productsFile(), "<p><product name='Books'><templates>" + templates + "</templates></product></p>");
    }
};

// The books are lent: they are the framework's, and go with the next one.
class BookShop : public BookFiles {
public:
    explicit BookShop(BookSetup wanted = {}) : BookFiles(std::move(wanted)) { start(); }

    // A new framework, in place of the old one.
    void start() {
        // Without this the old framework would still be alive while the new one is built, since
        // the assignment destroys it only afterwards.
        framework.reset();
        framework = newFramework();
    }
    // The caller owns the result, and the shop's own framework is left alone. The three files are
    // named before InitFramework(), and the theme list is made after it.
    std::unique_ptr<CKv4FrameWork> newFramework() const {
        auto started = std::make_unique<CKv4FrameWork>();
        started->SetCatalog(wide(catalogFile()));
        started->SetModuleFile(wide(moduleFile()));
        started->SetMaterialFile(wide(materialFile()));
        started->InitFramework();
        started->CreateThemeItemList(wide(productsFile()));
        return started;
    }

    IKv4BookPrj* book() const { return asBook(framework->GetCurPrj()); }
    IKv4BookPrj* create() {
        framework->CreateBook(wide(templateFile()), photos);
        return book();
    }
    // Through a file, and in a new framework.
    IKv4BookPrj* reload() {
        // Saving has to come before start(), which destroys the framework that lent the book.
        // Pointers from an earlier create() or book() must not be used after this; take the
        // returned one.
        EXPECT_TRUE(book()->GetPePrj()->SaveAs(wide(savedFile())));
        start();
        framework->ReloadBook(wide(templateFile()), wide(savedFile()));
        return book();
    }
    std::string savedFile() const { return folder / "saved.qrv"; }

    template <class Interface>
    CKVAutoPtr<Interface> tool(const OPR_GUID& id) const {
        // Asks the active module of the present framework, so fetch a tool again after start() or
        // reload().
        return KvQuery<Interface>(framework->GetPrjLib()->GetActiveModule(), id);
    }

    // A member of the derived class, it is destroyed before the base part, so the folder outlives
    // the framework.
    std::unique_ptr<CKv4FrameWork> framework;
};

inline std::vector<CQuvStringW> photosOf(IKv4Prj& book) {
    std::vector<CQuvStringW> photos;
    book.GetUserImgFiles(photos, kShownPhotos);
    return photos;
}

// GoogleTest finds this overload by the argument's type when it prints a value in a failure
// message.
inline void PrintTo(const CQuvStringW& text, std::ostream* out) { *out << toUtf8(text); }

// What the engine logs while it does this.
template <class Work>
std::string logOf(Work&& work) {
    // GoogleTest allows one capture of stderr at a time, so the work must not call logOf() itself.
    // The former state of the log switch is put back before the text is fetched.
    testing::internal::CaptureStderr();
    const bool before = ZelLog::on.exchange(true);
    work();
    ZelLog::on = before;
    return testing::internal::GetCapturedStderr();
}
