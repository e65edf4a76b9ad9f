/*
 * Copies the sample's theme into a test folder and replaces its two project files there. Each new
 * project is put together from a paper text and the common words, both read from the sources, and
 * from the pages below. The rest of the theme stays as the sample has it, so an application can
 * open the copy through its path.
 */
#pragma once

// The sample's theme with pages of its own, so that designers may change those of the sample.

#include <filesystem>
#include <string>

#include "testing/model_book.h"
#include "testing/photo_file.h"

// The exact page counts in the tests rest on these layouts. Adding or removing a picture shape
// changes how many photos one round of pages takes.
inline constexpr char kPrintedPages[] = R"(
proj{ vrsn{#1} subs{

@page(Page01, cream, @oval(1.2, 1.4, 5.6, 4.2) @caption("Days to remember", 4, 6.4))
@page(Page02, cream, @bleeding(-0.125, -0.125, 8.25, 8.25))
@page(Page03, cream, @cell(1.6, 0.7, 4.8, 3.2) @cell(1.6, 4.1, 4.8, 3.2))
@page(Page04, sage,
  @rounded(0.6, 1.2, 3.7, 5.6, 0.15) @rounded(4.5, 1.2, 2.9, 2.7, 0.15) @rounded(4.5, 4.1, 2.9, 2.7, 0.15))
@page(Page05, slate, @cell(0.8, 1.3, 6.4, 4.3) @lightCaption("The light that day", 4, 6.4))
@page(Page06, cream, @print(0.8, 0.9, 4.2, 3, 4) @print(3, 4.2, 4.2, 3, -3))
@page(Page07, cream, @rounded(1.9, 0.85, 4.2, 6.3, 0.3))
@page(Page08, sage,
  @rounded(0.7, 0.7, 3.2, 3.2, 0.15) @rounded(4.1, 0.7, 3.2, 3.2, 0.15)
  @rounded(0.7, 4.1, 3.2, 3.2, 0.15) @rounded(4.1, 4.1, 3.2, 3.2, 0.15))
@page(Page09, cream, @bleeding(-0.125, -0.125, 8.25, 5.725) @caption("Along the way", 4, 6.7))
@page(Page10, slate, @oval(1.8, 1.3, 4.4, 4.4) @lightCaption("To be continued", 4, 6.5))

} }
)";

// Coordinates run over the whole spread: the last one centres its oval at 1.8 + 4.4 / 2 = 4 and
// its caption at 12, the middles of two halves that are 8 wide.
inline constexpr char kLayFlatSpreads[] = R"(
proj{ vrsn{#1} subs{

@page(Page01, slate,
  @input(title, "Your title", 4, 3.7, 1, 54) @input(text, "A line below it", 4, 4.6, 0.5, 20)
  @cell(9, 1, 6, 6))
@page(Page02, cream, @bleeding(-0.25, -0.125, 16.5, 8.25))
@page(Page03, cream, @rounded(0.9, 1.9, 6.2, 4.2, 0.15) @rounded(9.9, 0.85, 4.2, 6.3, 0.15))
@page(Page04, sage,
  @rounded(0.9, 1, 6.2, 6, 0.15) @rounded(9.9, 1, 4.2, 2.9, 0.15) @rounded(9.9, 4.1, 4.2, 2.9, 0.15))
@page(Page05, cream,
  @print(0.9, 0.8, 4.2, 3, 3) @print(2.9, 4.2, 4.2, 3, -3) @print(8.9, 0.8, 4.2, 3, -2) @print(10.9, 4.2, 4.2, 3, 4))
@page(Page06, slate, @oval(1.8, 1.8, 4.4, 4.4) @lightCaption("To be continued", 12, 4))

} }
)";

class TestTheme {
    const TestFolder m_folder;

public:
    // Must stay below m_folder, from which it is initialised.
    const std::string path = m_folder / "theme";

    TestTheme() {
        // Has to come before the writes: without an option to overwrite, copying onto a file that
        // exists throws.
        std::filesystem::copy(ZEL_THEME, path, std::filesystem::copy_options::recursive);
        write("/printed/printed.prj", "page.txt", kPrintedPages);
        write("/layflat/layflat.prj", "spread.txt", kLayFlatSpreads);
    }

private:
    void write(const std::string& project, const std::string& paper, const char* pages) const {
        const std::string words = ZEL_SOURCES "/demo/theme/";
        const std::string source = readFile(words + paper) + readFile(words + "words.txt") + pages;
        EXPECT_EQ(writeProject(path + project, source), "");
    }
};
