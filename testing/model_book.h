#pragma once

// Sources for the project builder that tests and measurements share. Pictures lie beside the project file.

#include <fstream>
#include <string>
#include <string_view>

#include "testing/project_builder.h"

// One page of 2400 x 2400: the background "bg.jpg", two empty photo cells, and a title that waits for input.
inline constexpr std::string_view kExampleProject = R"(
@def cell(x, y, w, h)
  objt{ name{fr} tran{@m(1/2400, 1/2400, $x/2400, $y/2400)}
        subs{ imgi{} rctm{ tran{@m($w, $h, 0, 0)} } } }
@end
@props("EnableFrame=0")
proj{ vrsn{#1} subs{
  page{ name{Page01} sclm{#0} size{@xy(2400, 2400)} subs{
    objt{ name{bg} tran{@m(1/2400, 1/2400, 0, 0)}
          subs{ imgi{ file{@p("bg.jpg")} phtp{#2} } rctm{ tran{@m(2400, 2400, 0, 0)} } } }
    @cell(-600, 0, 1100, 1800)
    @cell(600, 0, 1100, 1800)
    objt{ name{title} tran{@m(1/2400, 1/2400, 0, 1050/2400)} otyp{#1} plch{#1}
          subs{ txti{ text{@t("Our summer")} font{@f("DejaVu Sans", 96, bold, center)}
                      bdtx{#1} mnfh{#0} wrpw{@i(2000)} limh{@i(200)} } } }
  } }
} }
)";

// A book in the shape of a real one. Each page of 2400 x 2400 is two PL objects: one shows the picture "bg.jpg", the
// other a text and a third PL object with three photo cells. Every page and object carries 1,200 bytes of user data.
// The photos are "photo0.jpg", "photo1.jpg" and so on, and begin anew after so many; 0 gives each cell its own.
inline std::string modelBookSource(int pages = 160, int photos = 0) {
    std::string source = "@def data() usdt{@u(\"" + std::string(2 * 1200, 'a') + "\")} @end" + R"(
@def shows(name, page, w, h)
  pobj{ name{$name} @data() catt{#0} tran{@m(1/2400, 1/2400, 0, 0)} pgid{@i($page)} osiz{@xy($w, $h)} }
@end
@def cell(x, photo)
  objt{ name{fr} @data() tran{@m(1/1600, 1/1600, $x/1600, 0)}
        subs{ imgi{ file{@p("photo$photo.jpg")} phtp{#2} uimg{#1} } rctm{ tran{@m(700, 1500, 0, 0)} } } }
@end
@def page(number, back, front)
  page{ name{Page$number} @data() sclm{#0} size{@xy(2400, 2400)}
        subs{ @shows(background, $back, 2400, 2400) @shows(foreground, $front, 2400, 2400) } }
@end
@def inner(number, cells)
  plpg{ @data() sclm{#0} size{@xy(2400, 2400)} subs{
    objt{ name{bg} @data() tran{@m(1/2400, 1/2400, 0, 0)}
          subs{ imgi{ file{@p("bg.jpg")} phtp{#2} } rctm{ tran{@m(2400, 2400, 0, 0)} } } } } }
  plpg{ @data() sclm{#0} size{@xy(2400, 2400)} subs{
    objt{ name{title} @data() tran{@m(1/2400, 1/2400, 0, 1050/2400)}
          subs{ txti{ text{@t("Day $number")} font{@f("DejaVu Sans", 96, bold, center)}
                      bdtx{#1} mnfh{#0} wrpw{@i(2000)} limh{@i(200)} } } }
    @shows(photoslayout, $cells, 2300, 1600) } }
@end
@def cells(a, b, c)
  plpg{ @data() sclm{#0} size{@xy(2300, 1600)} subs{ @cell(-750, $a) @cell(0, $b) @cell(750, $c) } }
@end
@props("PrjName=Our summer", "EnableFrame=0")
proj{ vrsn{#1} subs{
)";
    const auto use = [&source](const std::string& macro, std::initializer_list<int> arguments) {
        source += '@' + macro + '(';
        for (const int argument : arguments) source += std::to_string(argument) + ',';
        source.back() = ')';
        source += '\n';
    };
    const auto photo = [photos](int cell) { return photos > 0 ? cell % photos : cell; };
    for (int i = 0; i < pages; ++i) use("page", {i + 1, 2 * i, 2 * i + 1});
    for (int i = 0; i < pages; ++i) use("inner", {i + 1, 2 * pages + i});
    for (int i = 0; i < pages; ++i) use("cells", {photo(3 * i), photo(3 * i + 1), photo(3 * i + 2)});
    return source + "} }\n";
}

// Builds a source into a file. Answers what went wrong, or nothing.
inline std::string writeProject(const std::string& path, std::string_view source) {
    const BuiltProject built = buildProject(source);
    if (!built.error.empty()) return built.error;
    std::ofstream file(path, std::ios::binary);
    file.write(reinterpret_cast<const char*>(built.bytes.data()), static_cast<std::streamsize>(built.bytes.size()));
    return file.flush() ? "" : "cannot write " + path;
}
