// A whole catalogue: whichever way a book comes to a product, it gets that product's cover.

#include <set>
#include <sstream>

#include "Kv4Prj/framework/book_tools.h"
#include "Kv4Prj/framework/paper/sheets.h"
#include "Kv4Prj/framework/test_pages.h"
#include "Kv4Prj/tools/test_changes.h"

namespace {

// One row of the test catalogue. The measures are pasted unchanged into the product's spec, so
// they have to be well-formed XML.
struct Product {
    const char* type;
    const char* measures;
    // Serves twice: it is handed to the template writer, and the tests read from it which changes
    // of product have to be refused.
    bool layFlat = false;
};

constexpr char kSquare[] = "<width>8</width><height>8</height>";
// A row's place is its identity: row 0 becomes product 1 with the design Themes/P1.prj, and row 11
// becomes product 12. The tests below pick rows by number (0, 5, 7, 11, 12 and others), so a new
// row belongs at the end, or those lists have to be adapted.
constexpr Product kProducts[] = {
    {"perfect",
     "<width>8</width><height>8</height><bodywidth>8.25</bodywidth><bodyheight>8.25</bodyheight>"
     "<coverbleed>0.125</coverbleed><spine>0.005:0.1</spine>"},
    {"perfectAC", "<width>6</width><height>8</height><coverbleed>0.125</coverbleed><spine>1</spine>"},
    {"customhardBPS",
     "<unit>cm</unit><width>21</width><height>21</height><coverbleed>0.3</coverbleed>"
     "<coverHbleed>0.5</coverHbleed><spine>0.02:0.3</spine>"},
    {"customhard",
     "<unit>mm</unit><width>297</width><height>210</height><bodywidth>303</bodywidth>"
     "<bodyheight>216</bodyheight><coverwidthsingle>301</coverwidthsingle>"
     "<coverheightsingle>216</coverheightsingle><coverbleed>15</coverbleed>"
     "<coverflap>4</coverflap><coverthickness>2.5</coverthickness><spine>0.2:6</spine>"},
    {"customhardBE",
     "<width>11</width><height>8.5</height><coverwidthsingle>11.25</coverwidthsingle>"
     "<coverheightsingle>8.75</coverheightsingle><coverbleed>0.75</coverbleed><spine>0.25</spine>"},
    {"classichard",
     "<width>8</width><height>8</height><coverwidthsingle>8.5</coverwidthsingle>"
     "<coverheightsingle>8.5</coverheightsingle><insidecovercolor>#00FFFFFF</insidecovercolor>"},
    {"classichard",
     "<unit>mm</unit><width>210</width><height>297</height><coverwidthsingle>216</coverwidthsingle>"
     "<coverheightsingle>303</coverheightsingle><insidecovercolor>black</insidecovercolor>"},
    {"classicwindow",
     "<width>8</width><height>8</height><coverwidthsingle>8.5</coverwidthsingle>"
     "<coverheightsingle>8.5</coverheightsingle><hole right='2.5' top='2.5' width='3' height='2'/>"
     "<image right='2' top='2' width='4' height='3'/>"},
    {"customhardE",
     "<width>8</width><height>8</height><coverwidthsingle>8.5</coverwidthsingle>"
     "<coverheightsingle>8.5</coverheightsingle><coverbleed>0.5</coverbleed>"},
    {"customhardF",
     "<unit>cm</unit><width>20</width><height>20</height><coverwidthsingle>21</coverwidthsingle>"
     "<coverheightsingle>21</coverheightsingle><coverbleed>1.5</coverbleed>"},
    {"customhardBF", "<width>8</width><height>10</height><coverbleed>0.5</coverbleed>"},
    {"layflat",
     "<width>8</width><height>8</height><bodywidth>8.25</bodywidth><bodyheight>8.25</bodyheight>"
     "<bindingtype>K5301</bindingtype><coverbleed>0.125</coverbleed><spine>0.01:0.2</spine>",
     true},
    {"layflat", "<unit>mm</unit><width>297</width><height>210</height><bindingtype>K5302</bindingtype>", true},
    {"thumbcopies", "<width>6</width><height>6</height>"},
};
// Signed, so that the loops can compare it with their int counters.
constexpr int kCount = std::size(kProducts);

// A shop whose catalogue and product list are written from the table above, with one design for
// each row. Its methods take the row, counted from 0, except product(), which takes the
// catalogue's id, one higher.
class Catalogue : public BookShop {
public:
    explicit Catalogue(BookSetup wanted = {}) : BookShop(std::move(wanted)) {
        std::string catalog, templates;
        for (int product = 0; product < kCount; ++product) {
            // The same text is the product's id and its venderskuid. The template names the
            // latter, and that ties each design to its product.
            const std::string id = std::to_string(product + 1);
            catalog += "<product id='" + id + "' venderskuid='" + id + "' type='" + kProducts[product].type +
                       "' pagemin='" + std::to_string(setup.minPages) + "' pagemax='" + std::to_string(setup.maxPages) +
                       "'><spec>" + kProducts[product].measures + "</spec></product>";
            templates +=
                "<template name='Our book' theme='T' file='" + design(product) + "' venderskuid='" + id + "'/>";
            writeTemplate(design(product), setup.cells, kProducts[product].layFlat);
        }
        writeFile(catalogFile(), "<c><vendors/><setting/><catalogs><catalog>" + catalog + "</catalog></catalogs></c>");
        writeFile(productsFile(), "<p><product name='Books'><templates>" + templates + "</templates></product></p>");
        // Comes last, when the designs and both lists are on disk, so that the framework starts
        // with this catalogue.
        start();
    }
    std::string design(int product) const { return folder / ("Themes/P" + std::to_string(product + 1) + ".prj"); }
    // Makes a new book from the row's own design with the shop's photos. The callers check the
    // answer, as there may be no book.
    IKv4BookPrj* make(int product) {
        framework->CreateBook(wide(design(product)), photos);
        return book();
    }
    ProductPtr product(uint32_t id) const { return productOf(framework.get(), id); }
    // The design given here need not be the one that the file was saved with; that is how a book
    // comes to another product by being opened.
    IKv4BookPrj* open(int product, const std::string& file) {
        framework->ReloadBook(wide(design(product)), wide(file));
        return book();
    }
};

// Opened saves the book and reloads it with the other design, NewTemplate selects the product and
// then changes the template, and NewProduct hands the paper tool a new id.
enum class Way { Opened, NewTemplate, NewProduct };

// Brings the first product's book to the second product. Whether that was done.
bool bring(Catalogue& shop, Way way, int product) {
    if (way == Way::Opened) {
        const std::string saved = shop.folder / "first.qrv";
        EXPECT_TRUE(shop.book()->GetPePrj()->SaveAs(wide(saved)));
        // The pointer turns into the answer: no book after loading means that it was not done.
        return shop.open(product, saved);
    }
    // From the row to the catalogue's id, as in the constructor.
    const auto id = static_cast<uint32_t>(product) + 1;
    shop.framework->SetSelProduct(id);
    if (way == Way::NewTemplate) return changeTemplate(shop, shop.design(product), true);
    // Only the id is filled in. The tool gets the address as a number, so the paper has to live
    // until Do returns.
    KV4_PAPER paper;
    paper.specId = id;
    return shop.tool<IDoToolBase>(IID_Kv4DoSetPaper)->Do(reinterpret_cast<uintptr_t>(&paper), 0, nullptr);
}

// What the catalogue says of the whole cover for this number of pages, in pixels.
__tag_size wholeCoverOf(Catalogue& shop, int32_t pages) {
    // The catalogue answers in inches, and pages are measured in whole pixels, hence the factor
    // and the rounding. The product is the one that the book has now, so after a change this
    // speaks of the new one.
    ProjectEngine::tagDSIZE whole{};
    shop.product(shop.book()->GetProductID())->GetWholeCoverSize(whole, pages);
    return {static_cast<int32_t>(std::lround(whole.cx * kPixelsAnInch)),
            static_cast<int32_t>(std::lround(whole.cy * kPixelsAnInch))};
}

// The cover pages with their sizes and photos.
std::string coverOf(Catalogue& shop) {
    // Gives one line for each cover page: its type, its size and its photos. A sheet as large as
    // the whole cover is written as "whole", so that books of different page counts can still be
    // compared.
    std::ostringstream words;
    for (const BookPagePtr& page : coverPagesOf(*shop.book())) {
        const __tag_size sheet = page->GetFullSize();
        words << page->GetPageType() << ": ";
        // The spine is as thick as the book.
        if (sheet == wholeCoverOf(shop, shop.book()->GetInnerPagesCount(1)))
            words << "whole";
        else
            words << sheet.cx << " x " << sheet.cy;
        // The file name alone, so that the folder of a photo makes no difference.
        for (const CQuvStringW& photo : photosOf(*page)) words << " " << toUtf8(PathFindFileName(photo));
        words << "\n";
    }
    return words.str();
}

// A set of full paths: a photo that stands on the cover and inside too counts once.
std::set<std::string> photosIn(IKv4BookPrj& book) {
    std::set<std::string> photos;
    for (const CQuvStringW& photo : photosOf(book)) photos.insert(toUtf8(photo));
    return photos;
}

Result share(Catalogue& shop) {
    const std::string folder = shop.folder / "work", target = shop.folder / "share.jpg",
                      back = shop.folder / "back.jpg";
    // Does no harm when the folder exists already, which matters because the first test shares
    // from the same shop many times.
    std::filesystem::create_directories(folder);
    for (const std::string& file : {target, back}) writePhoto(file, photoPicture(64, 64));
    return shop.framework->CreateShareFile(target.c_str(), folder.c_str(), 80, kShare320, nullptr, nullptr, nullptr,
                                           nullptr, back.c_str(), {});
}

}  // namespace

// First notes the cover of a new book of each product, then takes each product to each other one,
// and to itself, in all three ways: 3 x 14 x 14 = 588 changes. A book that was changed must have
// the same cover as one that was made new.
TEST(Catalogue, GivesABookItsProductsCoverWhicheverWayItCame) {
    Catalogue shop;
    std::vector<std::string> covers;
    for (int product = 0; product < kCount; ++product) {
        ASSERT_TRUE(shop.make(product));
        covers.push_back(coverOf(shop));
    }
    for (const Way way : {Way::Opened, Way::NewTemplate, Way::NewProduct})
        for (int from = 0; from < kCount; ++from)
            for (int to = 0; to < kCount; ++to) {
                SCOPED_TRACE(testing::Message() << "way " << int(way) << ", " << kProducts[from].type << " (" << from
                                                << ") to " << kProducts[to].type << " (" << to << ")");
                ASSERT_TRUE(shop.make(from));
                // Taken before the change, to compare with when the change is refused.
                const std::string before = outlineOf(*shop.book()) + coverOf(shop);
                const bool done = bring(shop, way, to);
                // A change works just when both products are lay-flat or neither is: from row 11
                // to row 12 it does, from row 0 to row 11 it does not.
                EXPECT_EQ(done, kProducts[from].layFlat == kProducts[to].layFlat);
                if (done) {
                    EXPECT_EQ(coverOf(shop), covers[to]);
                    // No photo may get lost on the way, even when the new cover has fewer places.
                    EXPECT_EQ(photosIn(*shop.book()).size(), shop.photos.size());
                    // Only opened books are shared, because the right side is not evaluated for
                    // the other ways.
                    EXPECT_TRUE(way != Way::Opened || share(shop) == kOk);
                } else if (way != Way::Opened) {
                    // A refused change must leave the book as it was. An opened book is left out,
                    // since a refusal there means that there is no book to look at.
                    EXPECT_EQ(outlineOf(*shop.book()) + coverOf(shop), before);
                }
            }
}

TEST(Catalogue, LeavesABookItsProductWhenTheDesignChanges) {
    Catalogue shop;
    for (int from = 0; from < kCount; ++from)
        for (const int to : {0, 5, 7, 11, 12}) {
            ASSERT_TRUE(shop.make(from));
            // Products that the book cannot change to, lay-flat against the others, are passed
            // over.
            if (!bring(shop, Way::NewProduct, to)) continue;
            // The design belongs to the product that the book has just got, so the id must still
            // be that one afterwards.
            ASSERT_TRUE(changeTemplate(shop, shop.design(to)));
            EXPECT_EQ(shop.book()->GetProductID(), to + 1u) << kProducts[from].type << " (" << from << ")";
        }
}

TEST(Catalogue, SaysHowWideASpreadCoverIs) {
    // Lets the books grow to the largest page count tried below.
    Catalogue shop({.maxPages = 100});
    for (int product = 0; product < kCount; ++product) {
        ASSERT_TRUE(shop.make(product));
        IKv4BookPrj& book = *shop.book();
        CQuvStringW name;
        // A lay-flat book has a cover only when it is given one, so it is asked for here.
        if (kProducts[product].layFlat) shop.tool<IKv4ChangeCover>(IID_Kv4ChangeCover)->ChangeCustomCover(name, false);
        if (!book.IsCoverPrintable()) continue;
        for (const int pages : {20, 40, 100}) {
            SCOPED_TRACE(testing::Message()
                         << kProducts[product].type << " (" << product << "), " << pages << " pages");
            // The page count has to be set before the spine is fitted, because FitSpine takes the
            // thickness from the pages that the book has by then.
            ASSERT_TRUE(CDoChangeBookInnerPagesNum(GetModInternal()).SetBookNewInnerNum(&book, pages, false));
            BKT(GetModInternal()).FitSpine(&book);
            EXPECT_EQ(pageAt(book, 0)->GetFullSize(), wholeCoverOf(shop, pages));
        }
    }
}

TEST(Catalogue, SharesPicturesOfOneSize) {
    Catalogue shop({.photos = 3});
    for (const int product : {0, 2, 3, 4, 11, 12}) {
        SCOPED_TRACE(kProducts[product].type + std::to_string(product));
        ASSERT_TRUE(shop.make(product));
        ASSERT_EQ(share(shop), kOk);
        const auto sizeOf = [&](int image) {
            char name[32];
            std::snprintf(name, sizeof name, "/work/ScrapBook_%03d.jpg", image);
            // Skipping the first character drops the slash and leaves a path within the shop's
            // folder, such as work/ScrapBook_001.jpg.
            const Picture picture = readPhoto(shop.folder / (name + 1));
            return __tag_size{picture.width, picture.height};
        };
        // The first of a lay-flat book is its first photo, and the last one the caller's.
        const __tag_size size = sizeOf(1);
        for (int image = 1; image < 4; ++image) EXPECT_EQ(sizeOf(image), size) << image;
        // Picture 0 of a lay-flat book is a plain photo with a shape of its own, so it is compared
        // only for the other books.
        if (!kProducts[product].layFlat) {
            EXPECT_EQ(sizeOf(0), size);
        }
        // Rows 0 and 11 are 8 x 8 inches and row 2 is 21 x 21 cm; rows 3, 4 and 12 are wider than
        // high. The pictures must keep that difference.
        const bool square = product == 0 || product == 2 || product == 11;
        EXPECT_EQ(size.cx == size.cy, square);
    }
}
