#pragma once

#include <string_view>

// Every key that is ever written, with a value other than that of a new node, in writing order: once on a fixed page,
// and once on a page with design sizes.
inline constexpr std::string_view kEveryKey = R"(
@def sizes(h, v, item, a, b, c)
  $h{ $item{size{@xy(1000, 1000)} $a} $item{size{@xy(2000, 1000)} $b} } $v{ $item{size{@xy(1000, 1500)} $c} }
@end
@def placed(w, h)
  @sizes(hlyt, vlyt, litn, tran{@m($w, $h, 0, 0)}, tran{@m($w, $h, 1/4, 0, 30)}, )
@end
@def frames(h, v, item)
  @sizes($h, $v, $item, osiz{@xy(300, 200)}, osiz{@xy(600, 200)}, osiz{@xy(300, 400)})
@end
@def permissions() cnmv{#0} cnrz{#0} cnrt{#0} @end
@def shadow(n) feth{#$n} colr{#00000$n} x{@i(-$n)} y{#1$n} opct{#8$n} @end

@props("ModuleID=91", "PrjName=Every key")
proj{ vrsn{#1} name{book} usdt{@u("01")} lock{#1} filt{#3} desc{@t("All of it")} subs{
  page{ name{fixed} prid{@t("role=cover\r\n")} usdt{@u("0203")} lock{#1} sclm{#0} size{@xy(1200, 1000)}
        desc{@t("A page")} subs{
    objt{ name{photo} prid{@t("a=1\r\nb=2\r\n")} usdt{@u("040506")}
          visi{#0} enab{#0} lock{#1} ccvs{#0} ccop{#0} opct{#80} catt{#0} cczo{#0}
          @permissions() zilv{@d(3)} zolv{@d(1/2)} tran{@m(1/1000, 1/1000, 1/10, -1/10, 30)}
          ccpd{#0} padd{#0a0b0c} selt{#1} bisd{#1} otyp{#2} insd{@shadow(1)} shdw{@shadow(2)} subs{
      imgi{ arot{#1} ilim{#1} filt{#2} file{@p("photos/a.jpg")} phtp{#2} buft{#1} zoom{#2} flip{#3} ccop{#0} opct{#40}
            eort{#1} uimg{#1} usdt{@u("07")} @permissions() zilv{@d(4)} zolv{@d(1/4)} tran{@m(-800, -600, 5, 6)} }
      rctm{ x{@d(10)} y{@d(20)} bgnd{#1} grdt{gang{#2d}} bord{@d(5/2)} feth{#3} usdt{@u("08")} @permissions()
            tran{@m(400, 300, 0, 0)} }
      objt{ tran{@m(1, 1, 50, 50)} subs{
        imgi{ file{@p("/elsewhere/b.png")} zoom{#1} flip{#1} }
        ovlm{ bord{@d(1)} feth{#4} tran{@m(100, 80, 0, 0)} } } } } }
    objt{ tran{@m(1/1000, 1/1000, 0, 0)} padd{#ff8000} bisd{#1} insd{@shadow(3)} shdw{@shadow(4)} subs{
      imgi{ file{@rawpath("Q\\nowhere")} flip{#2} uimg{#1} }
      rstm{ alpc{#1} file{@p("mask.png")} phtp{#2} buft{#1} tran{@m(200, 200, 0, 0)} } } }
    objt{ tran{@m(1/1000, 1/1000, 0, 1/4)} otyp{#1} plch{#1} subs{
      txti{ text{@t("Your title")} font{@f("DejaVu Sans", 40, bold, center)} fcnm{@t("DejaVu Serif")} algn{#1} bold{#0}
            itlc{#1} colr{#102030} bkcl{#ff405060} awrp{#1} bdtx{#1} valg{#0} bshd{#1} bgnd{#1}
            grdt{gctp{#000001} gclw{#020000} gang{#5a}} shdw{@shadow(5)} opct{#c0}
            hght{#30} mnfh{#8} wrpw{@i(800)} limh{@i(100)} } } }
    objt{ subs{ gndi{ grdt{gctp{#ff0000} gclw{#0000ff} gang{@i(-45)}} opct{#10} } } }
    objt{ tran{@m(1/1000, 1/1000, 0, 0)} subs{
      tili{ styl{#2} osiz{@xy(300, 200)} file{@p("tile.png")} phtp{#2} }
      tilm{ alpc{#1} styl{#3} osiz{@xy(300, 200)} file{@p("mask.png")} phtp{#2} } } }
    pobj{ catt{#0} tran{@m(1/1000, 1/1000, 0, 0)} pgid{#0} plot{#1} plst{#1} plct{#0} osiz{@xy(500, 400)}
          subs{ objt{name{child}} } } } }

  page{ name{scaled} sclm{#1} @sizes(hlyt, vlyt, lipg, , , ) subs{
    objt{ @placed(1/1000, 1/1000) subs{
      imgi{ file{@p("photos/a.jpg")} phtp{#2} zoom{#2} @placed(800, 600) }
      rctm{ @placed(400, 300) } } }
    objt{ @placed(1/1000, 1/1000) subs{
      txti{ text{@t("A page")} font{@f("DejaVu Sans Mono", 20, italic, right)}
            @sizes(hlyt, vlyt, litx, wrpw{#100} limh{#40} mnfh{#4} hght{#14}, wrpw{#200} limh{#41} mnfh{#5} hght{#18},
                   wrpw{#101} limh{#80} mnfh{#6} hght{#1c}) } } }
    objt{ @placed(1/1000, 1/1000) subs{ tili{ styl{#1} @frames(hlyt, vlyt, litl) } } }
    objt{ @placed(1/1000, 1/1000) subs{ tilm{ styl{#1} @frames(hlyt, vlyt, litl) } } }
    pobj{ catt{#0} @placed(1/1000, 1/1000) pgid{#1} @frames(hlpl, vlpl, lnpl) } } }

  plpg{ name{inner} sclm{#0} size{@xy(500, 400)} }
  plpg{ sclm{#1} @sizes(hlyt, vlyt, lipg, , , ) subs{ objt{ @placed(1/200, 1/200) } } }
} }
)";
