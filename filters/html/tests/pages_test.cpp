// Imports tiny pages and compares the resulting codes.
#include <gmock/gmock.h>

#include "filters/html/tests/html_bench.h"

namespace html {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// Check imports the pages of a table one after another and compares the printed codes as text. In
// this text a bar is a stronger break than END_PARA: a p element usually gives the bar, a div just
// END_PARA. Characters above 127 are printed as escapes, so the expected strings hold a real
// backslash.
class Pages : public HtmlBench {
 protected:
  struct Case {
    std::string page, codes, options;
  };
  // Each document begins with a destination and a record break, which are left out of the expected codes.
  void Check(std::initializer_list<Case> cases) {
    for (const Case& one : cases) {
      // Every occurrence is removed, not just the first. A test that cares about the place of this
      // destination has to call ImportPage itself, as the title tests do.
      const std::string codes = ReplaceAll(ImportPage(one.page, one.options), "AT('#A') ", "");
      EXPECT_EQ(codes, one.codes) << one.page;
    }
  }
};

TEST_F(Pages, ReadsMalformedMarkup) {
  // A less-than sign without a tag name after it is text, a quoted greater-than sign doesn't end a
  // tag, and a tag cut off at the end of the page vanishes. Number 0 gives nothing and 99999999999
  // a question mark. A name without semicolon is replaced in &copy 1, but not in &copy=, which
  // looks like part of an address. Characters outside the western code page switch font and
  // character set, as alpha does with 161, and CHAR({}) switches back.
  Check({
      {"<?xml a?><!DOCTYPE b>c<!-- <p> -->d<!-->e < f <3<x-y z='>'>g<b", "'cde < f <3g'"},
      {"a<br/>b</BR>c<b/>d", "'a' END_LINE 'b' END_LINE 'cd'"},
      {"<script>if (a<b) '<p></scripty>'</SCRIPT >x<script src=a />y", "'xy'"},
      {"<textarea><b>&lt;</textarea>", "'<b><'"},
      {"<a name = 'a&amp;b' NAME=c>x", "AT('A#a&b') 'x'"},
      {"&amp;&#233;&#xE9;&#150;&#8212;&euro;&#0;&AMP;&nope;&apos;&#x3B1;&#xFB01;&#99999999999;&copy 1&copy=",
       R"('&\xE9\xE9\x96\x97\x80&&nope;\'' CHAR({font='Times New Roman' family=1 charSet=161}) '\xE1' CHAR({}) )"
       R"('fi?\xA9 1&copy=')"},
      {"&ltfile&gt &copy2020 &notit; &notin; &apostle &region=2<a href='http://h/?a=1&region=2'>x",
       R"('<file> \xA92020 \xACit; ' CHAR({font='Symbol' family=1 charSet=3}) '\xCF' CHAR({}) ' &apostle &region=2' WEB('http://h/?a=1&region=2') 'x' END_LINK)",
       "FollowLinks=1"},
      {"<b>\u041F\u0440 \u044F</b> x?",
       "CHAR({bold=1 font='Times New Roman' family=1 charSet=204}) '\\xCF\\xF0 \\xFF' CHAR({}) ' x?'"},
  });
}

TEST_F(Pages, KeepsTextAroundElements) {
  Check({
      {"&check;&num;&num &lsqb;&NewLine;&ThickSpace;a", "'v#&num [ a'"},
      {"a <q>b <q>c</q></q></q> d", R"('a \x93b \x91c\x92\x94 d')"},
      {"<center>a</center>b", "PARA({alignment=1}) 'a' | 'b'"},
      {"a<applet><object>b</object><p>c", "'a' | 'c'"},
      {"<meta http-equiv=Refresh content='0; URL=new.html'>", "'new.html'"},
      {"<meta http-equiv=Refresh content='0; URL=http://h/new'>",
       "WEB('http://h/new') 'http://h/new' END_LINK", "FollowLinks=1"},
      {"<meta http-equiv=refresh content='0; url=new.html'>a<a name=end></a>", "'a' AT('A#end')"},
  });
}

TEST_F(Pages, LeavesOutMenusAndHiddenElements) {
  // Whether a menu goes depends on the rest of the page: b between a and c goes, but Roses and
  // Oaks stay where a heading is the only text outside the menus. A hidden element can stay if a
  // control or script names its ID, as show('x') does, while j with the unnamed ID w goes.
  // Destinations of omitted elements are still written at the next text, so that links can reach
  // them: AT('A#w') comes before k.
  Check({
      {"a<nav>b</nav>c <div role='navigation x'><div>d</div></div><form role=search aria-controls=' "
       "'>e</form>f",
       "'a' END_PARA 'c' END_PARA 'f'"},
      {"<nav>Home</nav><h1>Contents</h1><nav><a href=#>Roses</a> <button>x</button><a href=#>Oaks</a></nav>",
       "'Home' |('H1') 'Contents' | JUMP('#A') 'Roses' END_LINK ' ' JUMP('#A') 'Oaks' END_LINK"},
      {"<nav>a b c d e</nav><div role=main>f</div>g", "'f' END_PARA 'g'"},
      {"a<main><nav>b c</nav></main>", "'a' END_PARA 'b c'"},
      {"a <b hidden>b</b><i style='color:red; DISPLAY : none'>c</i><dialog>d</dialog><button>e</button>"
       "<select><option>f</select>g h i<ul><li hidden>k</li><li>l m</ul>",
       "'a g h i' END_PARA PARA({leftIndent=720 firstIndent=-360}) '\\x95' TAB 'l m'"},
      {"<h2><span><math>a<annotation>b</annotation></math></span><span class=katex-html>a</span></h2>"
       "<span class=katex-html>c</span>",
       "APPLY_LEVEL('H2') 'a' | 'c'"},
      {"a b c<p hidden>d<div>e</div></p><nav>f<p hidden=until-found>g</p><h2><button>h</button></h2>"
       "<a aria-controls=x>i</a><p id=x hidden>j</p><p role=tabpanel hidden>k</p>",
       "'a b c' | 'd' END_PARA 'e' | 'f' | 'g' |('H2') 'h' | 'i' | AT('A#x') 'j' | 'k'"},
      {"a b c<a href=\"JavaScript:show('x')\">d</a><i id=x hidden>e</i><b onclick=\"$('#y').toggle()\">f</b>"
       "<i id=y hidden>g</i><nav id=z hidden>h</nav><b onclick='show(\"z\")'>i</b><i id=w hidden>j</i>"
       "<table><tr hidden><td>k<td>l</table>",
       "'a b cd' AT('A#x') CHAR({italic=1}) 'e' CHAR({bold=1}) 'f' AT('A#y') CHAR({italic=1}) 'g' END_PARA "
       "AT('A#z') CHAR({bold=1}) 'i' END_PARA TABLE ROW CELL AT('A#w') CHAR({}) 'k' CELL 'l' "
       "END_TABLE({columns=[-5000 -5000]})"},
      {"a b c<h2>d</h2> <div hidden>e</div><div hidden>f</div><h2>g</h2><p hidden>h</p>i",
       "'a b c' |('H2') 'd' | 'e' |('H2') 'g' | 'h' | 'i'"},
      {"<h1>a</h1><p hidden>b</p><h2>c</h2><p hidden>d</p>e<h3>f</h3><p hidden>g</p>h<h3>i</h3><p "
       "hidden>j</p>k",
       "APPLY_LEVEL('H1') 'a' |('H2') 'c' | 'e' |('H3') 'f' | 'h' |('H3') 'i' | 'k'"},
      {"a<noscript>&lt;img height='1'&gt;</noscript><noscript>b</noscript>", "'ab'"},
      {"<h2>a<span class=mw-editsection>[edit]</span></h2>", "APPLY_LEVEL('H2') 'a'"},
      {"a<div class=dyncontent style='display:none;'>b</div>", "'a' END_PARA 'b'"},
      {"a<nobr aria-hidden=true><span>b</span></nobr><span><math><mi>b</mi></math></span>", "'ab'"},
      {"<body hidden><title>a</title><p style=display:none>b</p>", "'b'", "AddTitle=0"},
  });
}

TEST_F(Pages, WritesNamesOfTabsAboveTheirText) {
  const std::string expected =
      "'a' | CHAR({bold=1}) 'Linux' END_PARA CHAR({}) 'b' | CHAR({bold=1}) 'Mac' END_PARA CHAR({}) 'c'";
  // A name moves from the row of tabs to its panel, which is found by ID or, without IDs, by
  // position. Tabs without text don't count, so Linux and Mac match b and c although that list has
  // three tabs. Two names and one panel don't match, and the names stay where they are.
  Check({
      {"a<div role=tablist><button role=tab id=x>Linux</button><button role=tab aria-controls=y><b>Mac</b>"
       "</button></div><div role=tabpanel aria-labelledby=x>b</div><div role=tabpanel id=y hidden>c</div>",
       "'a' | AT('A#x') CHAR({bold=1}) 'Linux' END_PARA CHAR({}) 'b' | AT('A#y') CHAR({bold=1}) 'Mac' "
       "END_PARA CHAR({}) 'c'"},
      {"a<ul role=tablist><li role=tab>Linux<li role=tab></li></li><li role=tab>Mac</li></ul><div "
       "role=tabpanel>b</div><div role=tabpanel>c</div>",
       expected},
      {"a<div class=tabbed-labels><label>Linux</label><label>Mac</label></div><div class=tabbed-block>b</div>"
       "<div class=tabbed-block>c</div>",
       expected},
      {"a<div class=tabbed-labels><label>Linux</label><label>Mac</label></div><div class=tabbed-block>b<div "
       "class=tabbed-labels><label>x</label></div><div class=tabbed-block>y</div></div><div "
       "class=tabbed-block>c</div>",
       ReplaceAll(expected, "'b' | ", "'b' | CHAR({bold=1}) 'x' END_PARA CHAR({}) 'y' | ")},
      {"<h3 role=tab id=x>a</h3><div role=tabpanel aria-labelledby=x>b</div><div role=tabpanel "
       "id=y>c</div><ul "
       "role=tablist><li><button role=tab aria-controls=y>1</button></li></ul>",
       "APPLY_LEVEL('H3') AT('A#x') 'a' | 'b' END_PARA AT('A#y') 'c'"},
      {"<div role=tablist><a role=tab>Linux</a> <a role=tab>Mac</a></div><div role=tabpanel>b</div>",
       "'Linux Mac' END_PARA 'b'"},
  });
}

TEST_F(Pages, DetectsEncoding) {
  // Without a declared encoding, valid and invalid UTF-8 sequences are weighed against each other.
  // One valid pair and a stray \x93 are read as single bytes, but two valid pairs outweigh the
  // stray byte, which is then kept. A declaration beats this guess, and a byte order mark beats
  // the declaration. The UTF-16 page needs its length of 10 bytes, because the string would
  // otherwise end at its first zero byte.
  Check({
      {"\xC3\xA9\xE2\x80\x9C", R"('\xE9\x93')"},
      {"\xC3\xA9\x93", R"('\xC3\xA9\x93')"},
      {"\xC3\xA9\xC3\xA9\x93", R"('\xE9\xE9\x93')"},
      {"<meta charset=ISO-8859-1>\xC3\xA9", R"('\xC3\xA9')"},
      {"<meta http-equiv=content-type content='text/html; charset=iso-8859-2'>\xA9", R"('\x8A')"},
      {"<?xml version='1.0' encoding='iso-8859-15'?>\xA4", R"('\x80')"},
      {"\xEF\xBB\xBF<meta charset=latin1>\xC3\xA9", R"('\xE9')"},
      {std::string("\xFF\xFE<\0i\0>\0\xE9\0", 10), R"(CHAR({italic=1}) '\xE9')"},
      {"<meta charset=utf-16>a", "'a'"},
  });
}

TEST_F(Pages, MergesWhiteSpaceAndBreaks) {
  // Elements without text leave neither a break nor their alignment behind. In a pre element the
  // first and the last line break are dropped, and \r\n, \r and \n each count as one, so e and f
  // are two END_LINE apart. Line elements in a fragment div keep their spaces too, but with the
  // classes fragment and fade-in the two spaces between b and c merge.
  Check({
      {" <p> a \n b </p>\n <p> <u>c</u> <u> d</u> </p> ",
       "'a b' | CHAR({underline=1}) 'c' CHAR({}) ' ' CHAR({underline=1}) 'd'"},
      {"a <br> b", "'a' END_LINE 'b'"},
      {"<div><div>a</div> </div><section>b</section><p>c", "'a' END_PARA 'b' | 'c'"},
      {"<title>T</title><p><b></b><h2 align=RIGHT>a</h2>b",
       "APPLY_LEVEL('Title') CHAR({size=600}) 'T' |('H2') PARA({alignment=2}) 'a' | 'b'"},
      {"<h1>&nbsp;</h1>a", "'a'"},
      {"<h1><center>a</center></h1><h2><p>b</h2>c",
       "APPLY_LEVEL('H1') PARA({alignment=1}) 'a' |('H2') 'b' | 'c'"},
      {"<p align=center></p><p>a", "'a'"},
      {"<center>a<p>b</center>c", "PARA({alignment=1}) 'a' | PARA({alignment=1}) 'b' | 'c'"},
      {"<title>T</title>a", "'a'", "AddTitle=0"},
      {"a<pre>\r\n  b\t<tt>c</tt>\xE9\r\nd\re\n\nf\n</pre>g",
       R"('a' END_PARA '  b' TAB 'c\xE9' END_LINE 'd' END_LINE 'e' END_LINE END_LINE 'f' | 'g')",
       "FixedFont="},
      {"<span class=lineno> 7</span><span>a</span>", "'7 a'"},
      {"a<div class=fragment><div class=line>b {</div>\n<div class=line>  c</div><div class=line></div><div "
       "class=line>}</div><div class=ttc><div>d</div></div></div><!-- --> e",
       "'a' END_PARA 'b {' END_LINE '  c' END_LINE END_LINE '}' | 'e'", "FixedFont="},
      {"a<div class=fragment>\n<div class=foldopen><div class=line>b</div></div></div>", "'a' END_PARA 'b'",
       "FixedFont="},
      {"a<div class='fragment fade-in'> <div>b  c</div>d</div>e",
       "'a' END_PARA 'b c' END_PARA 'd' END_PARA 'e'"},
      {"a</div class=fragment> b\n c", "'a' END_PARA 'b c'"},
      {"a<object><svg><title>b</title></svg><img alt=c><p id=d></object>e</applet>f", "'aef'", "AddTitle=0"},
  });
}

TEST_F(Pages, Lists) {
  const std::string one = "PARA({leftIndent=720 firstIndent=-360}) ",
                    two = "PARA({leftIndent=1440 firstIndent=-360}) ";
  // Each level indents by 720, and the first line hangs back by 360 for the bullet or number.
  // Start 5 with letters gives e, value 10 gives j and the next item k. A reversed list counts its
  // own items first, without those of the inner list, so it starts at 2 here. The empty second
  // item isn't written but uses up its number, so 3 follows 1.
  Check({
      {"<ul><li> <p>a</p></li> <li>b<ol start=5 type=a><li>c<li value=10>d<li>e</ol></ul>f",
       one + R"('\x95' TAB 'a' | )" + one + R"('\x95' TAB 'b' END_PARA )" + two + "'e.' TAB 'c' END_PARA " +
           two + "'j.' TAB 'd' END_PARA " + two + "'k.' TAB 'e' | 'f'"},
      {"</ol><li>a", R"('\x95' TAB 'a')"},
      {"<ol reversed><li>a<ol><li>b</ol><li>c</ol>",
       one + "'2.' TAB 'a' END_PARA " + two + "'1.' TAB 'b' | " + one + "'1.' TAB 'c'"},
      {"<ol><li>a<li><img src=gone alt=' '></li><li><ul><li>b</ul></ol>c",
       one + "'1.' TAB 'a' END_PARA " + one + "'3.' TAB END_PARA " + two + R"('\x95' TAB 'b' | 'c')"},
      {"<dl><dt>a<dd>b</dd><dt>c</dt><dd>d</dl>e",
       "PARA_STYLE('<DT>,<DD>') PARA({leftIndent=720 firstIndent=-720}) 'a' END_LINE 'b' | "
       "PARA_STYLE('<DT>,<DD>') PARA({leftIndent=720 firstIndent=-720}) 'c' | "
       "PARA_STYLE('<DT>,<DD>') PARA({leftIndent=720 firstIndent=0}) 'd' | 'e'"},
  });
  // Letters go on after z with aa, as 26 and 27 show. A type on one item changes just the style,
  // so 5 follows IV. Roman numerals have no zero, so 0 is written in digits.
  Check(
      {{"<ol type=a start=26><li>a<li>b</ol><ol style='list-style-type: upper-roman'><li value=4>c<li "
        "type=1>d</ol><ol class='lower-alpha'><li value=3>e</ol><ol type=I start=0><li>f</ol>"
        "<ol style='list-style:none'><li>g</ol>",
        one + "'z.' TAB 'a' END_PARA " + one + "'aa.' TAB 'b' | " + one + "'IV.' TAB 'c' END_PARA " + one +
            "'5.' TAB 'd' | " + one + "'c.' TAB 'e' | " + one + "'0.' TAB 'f' | " + one + "TAB 'g'"}});
  // A checkbox becomes x or o. The one with a nonempty ID gets no such mark, but its ID is still a
  // destination.
  Check(
      {{"<ul><li><input type=checkbox id='' checked> a<li><label><input type=checkbox>b</label><li><input "
        "type=checkbox id=menu>c</ul>",
        one + "'\\x95' TAB 'x a' END_PARA " + one + "'\\x95' TAB 'o b' END_PARA " + one +
            "'\\x95' TAB AT('A#menu') 'c'"}});
  std::string deep;
  for (int i = 0; i < 100; ++i) deep += "<ul>";
  // A hundred levels would indent by 72000. The indent stops at 28800, which is 40 levels of 720.
  EXPECT_THAT(ImportPage(deep + "a"), HasSubstr("leftIndent=28800}"));
  Check({{"a<blockquote>b<p>c</blockquote>d",
          "'a' END_PARA PARA({leftIndent=720}) 'b' | PARA({leftIndent=720}) 'c' | 'd'"}});
}

TEST_F(Pages, AddsSpaceBetweenParagraphsExceptAtTopOfCell) {
  // This has to be set before the import. The other tests leave it alone, and their expected codes
  // contain no spaceBefore.
  hidesGaps_ = false;
  const std::string gap = "PARA({spaceBefore=180}) ";
  // The first paragraph in a cell gets no space, and neither does e, the first one after the
  // table. In the list item, space and indents share one PARA code.
  Check({
      {"a<h1>b</h1><div>c</div><div>d</div><ul><li>e</ul>f",
       "'a' |('H1') PARA({spaceBefore=280}) 'b' | " + gap +
           "'c' END_PARA 'd' END_PARA "
           "PARA({spaceBefore=180 leftIndent=720 firstIndent=-360}) '\\x95' TAB 'e' | " +
           gap + "'f'"},
      {"a<table><td><p>b<p>c</p><td><p>d</table><p>e<p>f",
       "'a' END_PARA TABLE ROW CELL 'b' END_PARA " + gap +
           "'c' CELL 'd' END_TABLE({columns=[-5000 -5000]}) | 'e' | " + gap + "'f'"},
  });
}

TEST_F(Pages, FontsColorsAndStyles) {
  // One font step is 20 units, so +2 turns 260 into 300. Subscripts and superscripts get three
  // quarters: 280 becomes 210. Sizes are held at 32767. Colors have red in the lowest byte, so
  // #0F0 is 0xFF00 and navy 0x800000, and a color of five digits is ignored. White text is kept
  // together with its dark background, but becomes black without one.
  Check({
      {"<b>a<font color=#0F0>b</font>c", "CHAR({bold=1}) 'a' CHAR({bold=1 color=0xFF00}) 'b' CHAR({}) 'c'"},
      {"<font size=3>a<font size=+2 color=#12345>b<font size=99999>c</font>d",
       "CHAR({size=260}) 'a' CHAR({size=300}) 'b' CHAR({size=32767}) 'c' CHAR({size=300}) 'd'"},
      {"<big>a</big></font><big>b", "CHAR({size=260}) 'a' CHAR({}) 'b'"},
      {"<sub>a</sub><del><ins>b", "CHAR({size=180 offset=60}) 'a' CHAR({underline=1 strikeout=1}) 'b'"},
      {"<font size=+2>a<sup>b</sup>c",
       "CHAR({size=280}) 'a' CHAR({size=210 offset=-60}) 'b' CHAR({size=280}) 'c'"},
      {"<body bgcolor=red>a", "'a'"},
      {"<body bgcolor=white text=#000000>a", "'a'"},
      {"<body text=white>a", "CHAR({color=0}) 'a'"},
      {"<body text=white bgcolor=navy>a", "CHAR({color=0xFFFFFF backColor=0x800000}) 'a'"},
      {"<style><!-- @import 'x'; @media print { h1 { color: red } } /* } */ H1, h2 { color: white; "
       "font-size: 9pt }"
       ".note{font-weight:bold} .note{font-style:italic} --></style><h2>a</h2><span "
       "class=NOTE>b<span>c</span></span>d",
       "APPLY_LEVEL('H2') CHAR({size=180 color=0}) 'a' | CHAR({bold=1}) 'bc' CHAR({}) 'd'"},
  });
  EXPECT_THAT(
      ImportPage("<style>body{font-family:'Segoe UI', sans-serif;color:black}</style><body>a<code>b</code>c"),
      HasSubstr("CHAR({font='Segoe UI' family=2}) 'a' CHAR({font='Courier New' family=3}) 'b' "
                "CHAR({font='Segoe UI' family=2}) 'c'"));
}

TEST_F(Pages, KeepsMeaningOfExponentsFractionsAndSymbols) {
  const std::string up = "CHAR({size=180 offset=-60}) ", down = "CHAR({size=180 offset=60}) ";
  // A fraction after a digit needs a space, or 1 and 1/3 would read as 11/3. This holds across
  // elements too, while a1/3 needs none. The superscript 3 stays a character after m, because the
  // code page has it, but becomes raised text after the minus sign. In the Symbol font m looks
  // like \xB5 and is written as that, but not in the inner Times New Roman span.
  Check({
      {"10\u2076 10\u207B\u00B3 m\u00B3 1\u2153 \u2153",
       "'10' " + up + "'6' CHAR({}) ' 10' " + up + "'-3' CHAR({}) ' m\\xB3 1 1/3 1/3'"},
      {"<span>1</span>\u2153 a<span>\u2153</span>", "'1 1/3 a1/3'"},
      {"<h2>CO\u2082</h2>", "APPLY_LEVEL('H2') 'CO' CHAR({offset=60}) '2'"},
      {"<b>a<span style='color:red; Vertical-Align: super'>b<i>c</i></span>d</b><span "
       "style='vertical-align:sub'>e</span><span style='text-decoration:underline line-through'>f</span>",
       "CHAR({bold=1}) 'a' CHAR({bold=1 size=180 offset=-60}) 'b' CHAR({bold=1 italic=1 size=180 "
       "offset=-60}) 'c' CHAR({bold=1}) 'd' " +
           down + "'e' CHAR({strikeout=1}) 'f'"},
      {"<style>.a{vertical-align:super} .b{vertical-align:sub} "
       ".c{text-decoration:line-through}</style>10<span "
       "class=a>6</span><span class=b>b</span><span class=c>c</span>",
       "'10' CHAR({offset=-60}) '6' CHAR({offset=60}) 'b' CHAR({strikeout=1}) 'c'"},
      {"<p>5 <span style='font-family:Symbol'>m<span style='font:7.0pt \"Times New Roman\"'>m</span></span>g"
       "<span style='font-family:\"Segoe UI Symbol\"'>m</span><span style='font:7pt Symbol'>&nbsp;m<p>m",
       "'5 \\xB5mgm\\xA0\\xB5' | 'm'"},
  });
}

TEST_F(Pages, AnchorsAndLinks) {
  // A destination name can have 92 characters. A# and 90 letters just fit. With one letter more,
  // the name is cut to 83 and gets a suffix of 9, so that names which differ only at the end stay
  // distinct.
  const std::string x(90, 'x'), cut = "A#" + std::string(81, 'x');
  // Names are compared without case, so X after x gets a suffix. Escapes in links and IDs are
  // resolved, even double ones, so that both sides give the same name. Links to unknown IDs go to
  // the start of the page. A link can run across END_PARA, but is closed before a bar and opened
  // again after it. The base address also applies to the link before it, and loses its password
  // and default port.
  Check({
      {"<a name=x></a><h1 id=X>a</h1><p id=y>",
       "APPLY_LEVEL('H1') AT('A#x') AT('A#X~2966582b') 'a' AT('A#y')"},
      {"<a href='#a%20%C3%A9'>b</a> <a href=' #'>c<a href=other.html>d</a><p id='a \xC3\xA9'>",
       R"(JUMP('A#a \xE9') 'b' END_LINK ' ' JUMP('#A') 'c' END_LINK 'd' AT('A#a \xE9'))"},
      {"<a href='#a%3Cb%3E'>1</a><a href='#a%253Cb%253E'>2</a><a href=#top>3</a><p id='a%3Cb%3E'>c",
       "JUMP('A#a<b>') '1' END_LINK JUMP('A#a<b>') '2' END_LINK JUMP('#A') '3' END_LINK | AT('A#a<b>') 'c'"},
      {"<p id=" + x + "><p id=" + x + "1><p id=" + x + "2>a<a href=#" + x + "2>b</a>",
       "AT('A#" + x + "') AT('" + cut + "~7479f31d') AT('" + cut + "~7479f324') 'a' JUMP('" + cut +
           "~7479f324') 'b' END_LINK"},
      {"<a href=#>a<p>b<h1>c</h1>d",
       "JUMP('#A') 'a' END_PARA 'b' END_LINK |('H1') JUMP('#A') 'c' END_LINK | JUMP('#A') 'd' END_LINK"},
      {"<h1>a<a href=#b> &para;</a></h1>&para;", R"(APPLY_LEVEL('H1') 'a' | '\xB6')"},
      {"<h3 id=x><a href=#x>+</a></h3><h3>&lt;&lt;<a href=#y>&para;</a></h3><h3>a<a "
       "href=#z>#</a></h3>",
       "APPLY_LEVEL('H3') AT('A#x') JUMP('A#x') '+' END_LINK |('H3') '<<' |('H3') 'a'"},
      {"<h2><a href=#b>&#9670;<i>&nbsp;</i></a>a<a href=#c>*</a><a href=#d>b<i>::</i>c</a></h2><a "
       "href=#e>&rarr;</a>",
       "APPLY_LEVEL('H2') 'a' JUMP('#A') '*' END_LINK JUMP('#A') 'b' CHAR({italic=1}) '::' CHAR({}) 'c' "
       "END_LINK | JUMP('#A') '->' END_LINK"},
      {"<a id=x href='page.html#x'>a", "AT('A#x') JUMP('A#x') 'a' END_LINK", "FollowLinks=1"},
      {"<a href=a>a<base href='http://u:p@H:80/d/'><a href='../b c#d'>b<a href='tel:+1 2'>c",
       "WEB('http://u@h/d/a') 'a' END_LINK WEB('http://u@h/b%20c#d') 'b' END_LINK WEB('tel:+1 2') 'c' "
       "END_LINK",
       "FollowLinks=1"},
  });
  EXPECT_THAT(
      ImportPage("<title>a</title><title>b</title>", "UrlNote=1"),
      testing::MatchesRegex(".*NOTE..title='URL Information' width=6480 height=1440.. 'Base URL: ' "
                            "WEB.'file:///page.html'. 'file:///page.html' END_LINK END_LINE 'URL ID: A' "
                            "END_LINE END_NOTE AT[^U]*"));
}

TEST_F(Pages, UsesFirstHeadingOrFileNameAsMissingTitle) {
  // A heading that holds just an image has no text and is passed over. In the one that is used,
  // the line break becomes a space and the link with the paragraph mark is left out. A blank title
  // counts as missing.
  const std::pair<const char*, const char*> cases[] = {
      {"<h1><img></h1>a<h2>Oak\n<i>trees</i><a href=#a>&para;</a></h2><h1>b</h1>", "Oak trees"},
      {"<title> </title>a", "page.html"}};
  for (const auto& [page, title] : cases)
    EXPECT_THAT(
        ImportPage(page, "AddTitle=1"),
        testing::StartsWith("APPLY_LEVEL('Title') AT('#A') CHAR({size=600}) '" + std::string(title) + "' |"));
  // A heading that starts the page becomes the title itself and isn't repeated below it.
  EXPECT_EQ(ImportPage("<h2>Oak</h2>a<h1>b</h1>", "AddTitle=1"),
            "APPLY_LEVEL('Title') AT('#A') 'Oak' | 'a' |('H1') 'b'");
  EXPECT_THAT(ImportPage("<h1>a</h1><title>b</title>"), testing::StartsWith("APPLY_LEVEL('H1')"));
}

TEST_F(Pages, Tables) {
  // Column widths are negative for shares, in hundredths of a percent, and positive for fixed
  // widths, at 15 per pixel. A cell of 40% gives -4000 and leaves -6000, and 200 pixels give 3000.
  // In the last case 120% leaves nothing, so the middle column gets -100, and 9999 pixels would be
  // 149985 but are held at 32767. Inner tables are written after the outer one. A cell that spans
  // rows is continued by empty cells, and the destination of an empty cell moves to the next text.
  Check({
      {"a<table> <tr><td><p>b<p>c</p><td width=40%><h1>d</h1><tr></table><td>e f",
       "'a' END_PARA TABLE ROW CELL 'b' END_PARA 'c' CELL CHAR({bold=1}) 'd' "
       "END_TABLE({columns=[-6000 -4000]}) CHAR({}) 'e f'"},
      {"<table width=100><td rowspan=3 id=x><td>a<tr><td>b<tr><td>c<tr><td>d",
       "TABLE ROW CELL CELL AT('A#x') 'a' ROW CELL CELL 'b' ROW CELL CELL 'c' ROW CELL 'd' "
       "END_TABLE({columns=[-5000 -5000]})"},
      {"<table><caption>a</caption><td width=100>b<tr><td width=200><tr><td width=300 colspan=2>",
       "TABLE ROW CELL 'a' ROW CELL 'b' ROW CELL ROW CELL END_TABLE({columns=[3000]})"},
      {"<table>a<caption><table><td>b</table>c</table><table></table>",
       "TABLE ROW CELL 'a' ROW CELL END_TABLE({columns=[-10000]}) END_PARA TABLE ROW CELL 'b' "
       "END_TABLE({columns=[-10000]}) "
       "END_PARA TABLE ROW CELL 'c' END_TABLE({columns=[-10000]})"},
      {"<table><td width=120%><td><a href=#>a<td width=9999 align=justify>b",
       "TABLE ROW CELL CELL JUMP('#A') 'a' END_LINK CELL PARA({alignment=3}) JUMP('#A') 'b' END_LINK "
       "END_TABLE({columns=[-12000 -100 32767]})"},
  });
  // The first row sets three columns. The colspan of 99 is therefore cut to two, and the rowspan
  // puts two empty cells after e. Tables without cells are not written.
  Check(
      {{"<table></table><table><td>a</table><table><td colspan=2>a<td>b<tr><td>c<td colspan=99 "
        "rowspan=2>d<tr><td>e",
        "TABLE ROW CELL 'a' END_TABLE({columns=[-10000]}) END_PARA TABLE ROW CELL({}, 0x1000000) 'a' CELL "
        "'b' ROW CELL 'c' "
        "CELL({}, 0x1000000) 'd' ROW CELL 'e' CELL CELL END_TABLE({columns=[-3300 -3300 -3300]})"}});
  Check({{"<table><caption>a</caption><tr><td colspan=2>b<td>c<tr><td>d<td>e<td>f</table>",
          "TABLE ROW CELL 'a' ROW CELL({}, 0x1000000) 'b' CELL 'c' ROW CELL 'd' CELL 'e' CELL 'f' "
          "END_TABLE({columns=[-3300 -3300 -3300]})"},
         {"<table><td width=4%>a b<td>c d<table><td>c<td>d</table></table>",
          "TABLE ROW CELL 'a b' CELL 'c d' END_TABLE({columns=[-400 -9600]}) END_PARA TABLE ROW CELL 'c' "
          "CELL 'd' END_TABLE({columns=[-5000 -5000]})"}});
  // With long texts the columns are no longer equal: the short one gets -400 and the others -4800
  // each, which makes 10000 again.
  Check({{"<table><th>a<td>" + std::string(90, 'b') + "<td>" + std::string(90, 'c'),
          "TABLE ROW CELL CHAR({bold=1}) 'a' CELL CHAR({}) '" + std::string(90, 'b') + "' CELL '" +
              std::string(90, 'c') + "' END_TABLE({columns=[-400 -4800 -4800]})"}});
  std::string full = "<table>";
  for (int i = 0; i < 40; ++i) full += "<td rowspan=2>a";
  const std::string codes = ImportPage(full + "<tr><td>b");
  // ReplaceAll shortens the text by one character for each CELL, so the difference in size is
  // their number. 62 is two rows of 31 columns, which is the limit: 30 cells keep a column of
  // their own, and the last column takes the other ten.
  EXPECT_EQ(codes.size() - ReplaceAll(codes, "CELL", "CEL").size(), 62u);
  EXPECT_THAT(codes, HasSubstr("CELL 'a a a a a a a a a a' ROW"));
  EXPECT_THAT(ImportPage("<center><table border bgcolor=blue><td valign=bottom>"),
              testing::ContainsRegex("CELL..alignment=1.*alignment=2.*columnBorder=.width=15 .*0xFF0000"));
}

TEST_F(Pages, ConvertsLayoutTablesToText) {
  // A table that looks like mere layout becomes plain text, and its headings then keep their
  // levels. In a table that stays, they are just bold. The fifth and sixth pages show the limit: a
  // heading above one row with b is layout, but with a longer text and one more row it is data. A
  // th element keeps the table. There b needs no CHAR code, because a was bold already.
  Check(
      {{"<body bgcolor=red><table border=0><td>a<td id=x><table><td>b<td>c</table><h2>d</h2>e</table>f",
        "'a' | TABLE ROW CELL AT('A#x') 'b' CELL 'c' END_TABLE({columns=[-5000 -5000]}) |('H2') 'd' | 'e' | "
        "'f'"},
       {"<table><td>a b c<td><table><td>d</table></table>",
        "TABLE ROW CELL 'a b c' CELL END_TABLE({columns=[-5000 -5000]}) END_PARA TABLE ROW CELL 'd' "
        "END_TABLE({columns=[-5000]})"},
       {"<table><tr><td colspan=2><h2>a</h2><tr><td>b<td>c<tr><td><h2>d</h2></table>",
        "TABLE ROW CELL({}, 0x1000000) CHAR({bold=1}) 'a' ROW CELL CHAR({}) 'b' CELL 'c' ROW CELL "
        "CHAR({bold=1}) 'd' END_TABLE({columns=[-5000 -5000]})"},
       {"<table><tr><td><h2>a</h2><tr><td>b<td></table>", "APPLY_LEVEL('H2') 'a' | 'b'"},
       {"<table><tr><td colspan=2><h2>a</h2><tr><td>b<td>c d e f</table>",
        "APPLY_LEVEL('H2') 'a' | 'b' | 'c d e f'"},
       {"<table><tr><td colspan=2><h2>a</h2><tr><td>b<td>c d e f g h<tr><td>i<td>j</table>",
        "TABLE ROW CELL({}, 0x1000000) CHAR({bold=1}) 'a' ROW CELL CHAR({}) 'b' CELL 'c d e f g h' ROW CELL "
        "'i' CELL 'j' END_TABLE({columns=[-5000 -5000]})"},
       {"<table><th>a<tr><td><h1>b",
        "TABLE ROW CELL CHAR({bold=1}) 'a' ROW CELL 'b' END_TABLE({columns=[-10000]})"}});
}

TEST_F(Pages, WritesFormulasAsText) {
  const std::string root = "CHAR({font='Symbol' family=1 charSet=3}) '\\xD6' CHAR({}) ";
  // On one line, an operand of several parts needs parentheses, so (a + 1)/(b^(-2)) has them and
  // b/c doesn't. A number is kept apart from a fraction, or 2 1/2 would read as 21/2. Thickness 0
  // means there is no fraction line, so n and k get just a space. Outside of math, mfrac has no
  // effect. The hidden formula and the image that repeats it give b once.
  Check({
      {"<math><mi>a</mi><mo>=</mo><mfrac><mi>b</mi><mi>c</mi></mfrac></math>", "'a=b/c'"},
      {"<math><mn>2</mn>\n<mfrac>\n<mn>1</mn>\n<mn>2</mn>\n</mfrac>\n<mi>x</mi>\n</math> b", "'2 1/2 x b'"},
      {"<math><mfrac><mrow> <mi>a</mi> <mo>+</mo> <mn>1</mn> </mrow><msup><mi>b</mi><mrow><mo>-</mo>"
       "<mn>2</mn></mrow></msup></mfrac></math>",
       "'(a + 1)/(b^(-2))'"},
      {"<math><msup><mi>f</mi><mo>'</mo></msup><msubsup><mi>x</mi><mn>1</mn><mn>2</mn></msubsup></math>",
       "'f\\'x_1^2'"},
      {"<math><msqrt><mi>a</mi></msqrt><msqrt><mi>b</mi><mo>+</mo><mi>c</mi></msqrt></math>",
       root + "'a' " + root + "'(b+c)'"},
      {"<math><msub><mi>x</mi><mn>1</mn></msub><mo>+</mo><munder><mi>lim</mi><mrow><mi>n</mi><mo>></mo>"
       "<mn>0</mn></mrow></munder></math>",
       "'x1+lim_(n>0)'"},
      {"<math><msup><mfrac><mi>a</mi><mi>b</mi></mfrac><mo>+</mo></msup><mroot><mi>x</mi><mn>3</mn></mroot>"
       "<mfrac linethickness=0px><mi>n</mi><mi>k</mi></mfrac></math>",
       "'(a/b)^+x^(1/3) n k'"},
      {"<math><mtext>a<br>b</mtext><mfrac><mn>1</mn><p>a<s> </s>b",
       "'a' END_LINE 'b 1' | 'a' CHAR({strikeout=1}) ' ' CHAR({}) 'b'"},
      {"<mfrac><p>a</p><p>b</p></mfrac>", "'a' | 'b'"},
      {"<math><mo>(</mo><mtable><mtr> <mtd><mn>1</mn></mtd> <mtd><mn>0</mn></mtd> </mtr> <mtr><mtd><mn>2"
       "</mn></mtd><mtd><mn>3</mn></mtd></mtr></mtable><mo>)</mo></math>",
       "'(1 0; 2 3)'"},
      {"a <span style='display: none;'><math><mi>b</mi></math></span><img alt='{\\\\displaystyle b}'> c <img "
       "alt=d><i hidden>e<math><mi>f</mi></math></i>",
       "'a b c [d]'"},
  });
}

TEST_F(Pages, ReplacesObjectsWithTheirText) {
  // The text of an object that shows a picture is put in brackets, like the alt text of an image.
  // An object that is never closed gets no brackets, so c is normal text.
  Check({
      {"a <object data=plan.svg><p>Floor\n<b>plan</b></p></object> b", "'a [Floor plan] b'"},
      {"<object type=image/svg+xml data='/a?b'><img src=a.png alt=plan></object>", "'[plan]'"},
      {"a<object data=plan.svg></object><object data=a.swf>b</object><object data=plan.svg>c", "'ac'"},
  });
}

TEST_F(Pages, Rules) {
  // The first of two equal attributes counts, so the width of 5 is ignored. 300% is held at
  // -25000, and a color without number sign is accepted.
  EXPECT_THAT(ImportPage("a<hr width=300% width=5 size=4 color=ff0000 align=right>b"),
              testing::ContainsRegex(
                  "'a' END_PARA TABLE..columns=.-25000. alignment=1 .*0x1000. "
                  "PARA..bottomBorder=.width=30 color=0xFF... END_PARA PARA..topBorder.* END_TABLE 'b'"));
  // In a cell the rule gets no table of its own. Just the two paragraphs with borders are written,
  // and 10 pixels become a width of 150.
  EXPECT_THAT(ImportPage("<table><td>a<hr width=10 color=#f00>b"),
              HasSubstr("'a' END_PARA PARA({width=150 bottomBorder={width=30}}) END_PARA "
                        "PARA({width=150 topBorder={width=30}}) END_PARA 'b'"));
}

TEST_F(Pages, WarnsOnlyAboutPagesWithoutTextAndFrames) {
  ImportPage("<p>a"), ImportPage("<frame src=page.html>");
  EXPECT_THAT(TakeProblems(), IsEmpty());
  // Neither the title nor the address note counts as text of the page, so the warning appears in
  // spite of both.
  ImportPage("<title>a</title><script>b</script> ", "UrlNote=1");
  EXPECT_THAT(TakeProblems(), ElementsAre(testing::MatchesRegex("Warning.*no text.*file:///page.html")));
}

TEST_F(Pages, SendsUnknownTagsUntilWriterRejectsThem) {
  printer_.hiddenCodes.erase(TFX_UNHANDLED_DATA);
  // The import has to react differently to three results. It goes on after TFERR_REFUSED for a.
  // TFERR_NOT_HANDLED for the second tag ends the sending of unknown tags, so z is missing.
  // TFERR_FILE ends the import, so b never arrives.
  printer_.getResult = [](const flt::Code& code) -> int32_t {
    if (code.code == TF_TEXT) return code.Text() == "full" ? TFERR_FILE : TFERR_REFUSED;
    return code.code == TFX_UNHANDLED_DATA && code.SecondName() == "</x>" ? TFERR_NOT_HANDLED : 0;
  };
  EXPECT_EQ(
      ImportPage("<x y></x><z>a<br>full<br>b"),
      "UNHANDLED_DATA('HTML', '<x y>') UNHANDLED_DATA('HTML', '</x>') AT('#A') 'a' END_LINE 'full' => -903");
}

TEST_F(Pages, DefinesLevelsAfterDefinitionFile) {
  printer_.hiddenCodes = {TF_STATUS_UPDATE};
  const std::string codes = ImportPage("", "DefFile=my.def;AddTitle=0;H3Size=15;PropFont=Arial");
  // The definitions have to follow the included file. [^H]* can't run past another name with an H,
  // so bold, font and size must belong to H3. Its size of 15 becomes 300.
  EXPECT_THAT(codes, testing::ContainsRegex("^0 INCLUDE_DEF.'my.def'. DEFINE_LEVEL_STYLE.'Normal "
                                            "Level'.*'H3'[^H]*bold=1[^H]*'Arial'[^H]*size=300"));
  EXPECT_THAT(codes, testing::Not(HasSubstr("Title")));
}

}  // namespace
}  // namespace html
