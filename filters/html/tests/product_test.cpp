// Tests the built filter library in the framework, and its option pages.
#include <gmock/gmock.h>

#include <random>

#include "filters/filter_framework_interface.h"
#include "filters/html/option_pages.h"
#include "filters/html/tests/html_bench.h"
#include "filters/html/unescaped_text_writer.h"
#include "filters/html/web/testing/test_server.h"
#include "filters/kit/recently_imported_urls.h"
#include "filters/kit/testing/fake_option_page.h"
#include "platform/test_seed.h"

namespace html {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

// This page mixes good and sloppy markup: tags left open, a table in a table, a picture and links.
// It is also the raw material of the damaged pages, so a change here changes the pages that a seed
// gives.
const std::string kPage =
    "<html><title>Oaks &amp; ashes</title><style>.n { color: red } h2 { font-size: large }</style><body "
    "text=navy>"
    "<h1 id=top>Trees</h1><p align=right>An <b>acorn</b> <font size=+1 face=Arial>falls</font>.<img "
    "src=dot.gif alt=dot>"
    "<ul><li><p>one<li><a href='b.html#end'>two</a><ol start=3><li><span class=n>three</span></ol></ul><hr "
    "width=50%>"
    "<table border=1 width=300><caption>Sizes</caption><tr><td rowspan=2 bgcolor=#eee><i>a<td "
    "align=center><h2>b</h2>"
    "<tr><td width=20%><table><td><a href=http://example.org/>c<td>d</a><hr size=3></table>e</table>"
    "<dl><dt>term</dt><dd>text</dd></dl><center><pre>x\ty\n\xE2\x80\x94z</pre></center><small><sup>&#8364;</"
    "sup></small>";

// Each test starts the library anew and drives it through its C interface. Export and
// BuildBothWays are built on Convert and read the results back as flat files, since these are text
// and can be compared.
class Product : public HtmlBench {
 protected:
  void SetUp() override {
    ASSERT_EQ(Tav_Initialize(locale_), 0);
    ASSERT_EQ(Tav_CreateSession(&manager_), 0);
    ASSERT_EQ(TavFlt_BeginToolSession(manager_, nullptr, 0x409, &tools_), 0);
    // The lambda captures nothing, so that it can be passed as a C callback, and gets the fixture
    // as its first argument. log_ takes every message, errors_ just warnings and worse, which have
    // the lower numbers.
    const auto log = [](void* test, const char* text, FLTLOGTYPE type) {
      static_cast<Product*>(test)->log_ += flt::ToStringView(text);
      if (type <= FLTLOG_WARNING) static_cast<Product*>(test)->errors_.push_back(text);
    };
    TavFlt_RegisterLogCallBackA(tools_, log, this);
    TavFlt_RegisterLogSeverity(tools_, FLTLOG_ALL, 0);
  }
  void TearDown() override {
    TavFlt_EndToolSession(tools_);
    Tav_Terminate();
  }

  // The name of the target decides its format: .tav gives an infobase, any other ending a flat
  // file. The structures hold bare pointers, so the strings behind them must live until this call
  // returns. Temporaries in the argument do.
  int32_t Convert(tagFLTFILENODE from, const std::string& to) {
    const tagFLTFILENODE target{.file = to.c_str(),
                                .tool = to.ends_with(".tav") ? "Infobase" : "BrixaFlatFile"};
    const tagFLTFILELIST input{.kind = STEPIO_SOURCES, .first = &from}, output{.first = &target};
    return TavFlt_DoStepConvertA(tools_, nullptr, nullptr, 0, &input, &output);
  }
  // Returns the content of the infobase as a flat file.
  std::string Export(const std::string& name) {
    EXPECT_EQ(Convert({.file = (name + ".tav").c_str(), .tool = "Infobase"}, name + "_out.tmf"), 0);
    const std::string text = Get(name + "_out.tmf");
    // What comes before the first record is skipped. If there is no record, substr gets npos and
    // throws.
    return ShortenIds(text.substr(text.find("<RD")));
  }
  // Builds one infobase directly, and another one from an intermediate flat file. Checks that their contents
  // are the same, and returns the text.
  std::string BuildBothWays(const std::string& source, const char* options = nullptr) {
    const tagFLTFILENODE page{.file = source.c_str(), .tool = "HTMLRemote", .options = options};
    EXPECT_EQ(Convert(page, "direct.tav"), 0) << TavFlt_GetErrorA();
    EXPECT_EQ(Convert(page, "flat.tmf"), 0);
    EXPECT_EQ(Convert({.file = "flat.tmf", .tool = "BrixaFlatFile"}, "flat.tav"), 0);
    const std::string direct = Export("direct");
    // A flat file can end with a comment that indicates its encoding.
    const auto content = [](const std::string& text) {
      return ReplaceAll(ReplaceAll(text, "<CM>\xA9</CM>", ""), "\r\n", "");
    };
    EXPECT_EQ(content(Export("flat")), content(direct));
    return direct;
  }

  uint32_t locale_ = 0x409;
  tagTAVSESSION* manager_ = nullptr;
  tagTOOLSESSION* tools_ = nullptr;
  std::string log_;
  std::vector<std::string> errors_;
};

TEST_F(Product, BuildsSameInfobaseFromSiteAndFromFlatFile) {
  TestServer server;
  server.Serve("/", kPage);
  server.Serve("/b.html", "<h1>B</h1><a href=/#TOP>back</a><p id=end>");
  server.Serve("/dot.gif", kGif, "image/gif");
  // One letter of the password is escaped. The search at the end of the test looks for the letters
  // after it, and so finds the password both as written here and decoded.
  const std::string start = ReplaceAll(server.GetAddress("/"), "//", "//me:s%65cret@");
  const std::string text = BuildBothWays(start, "{Options:LevelsDeep=1;AnyHost=0;RequestInterval=0}");
  EXPECT_THAT(errors_, IsEmpty());
  EXPECT_THAT(text,
              testing::ContainsRegex("<RD:Title>.*<RD:.H1.><BP:[^>]*><JD:.*Trees.*<OB:FO:.*<RD:Title>.*B"));
  EXPECT_EQ(Get("flat_out.OB/TMF1.gif"), kGif);
  EXPECT_THAT(server.TakeRequests(), testing::Each(HasSubstr("Basic bWU6c2VjcmV0")));
  EXPECT_EQ(
      Convert({.file = (start + "missing").c_str(), .tool = "HTMLRemote", .options = "{Options:MaxDocs=0}"},
              "no.tmf"),
      TFERR_MEMORY);
  EXPECT_THAT(text + log_ + Get("flat.tmf"), Not(HasSubstr("cret")));
}

TEST_F(Product, LinksPagesFromSeveralSources) {
  const std::string a = WriteTestFile("a.html",
                                      "<title>A</title><a href=b.html#x>on</a> <a href=c.html>out</a>"),
                    b = WriteTestFile("b.html", "<title>B</title><a href=a.html>back</a><p id=x>there");
  const tagFLTFILENODE second{.file = b.c_str(), .tool = "HTMLLocal", .options = "{Options:UrlNote=0}"};
  // The first source links to the second, so its link must find a page that comes later in the
  // list. c.html is no source and stays an outside link.
  ASSERT_EQ(Convert({.file = a.c_str(), .tool = "HTMLLocal", .next = &second}, "both.tav"), 0);
  const std::string text = Export("both");
  for (const char* part :
       {"<JD:\"#A\">", "<JL:Jump,\"B#x\">on", "c.html\">out", "<JL:Jump,\"#A\">back", "<JD:\"B#x\">there"})
    EXPECT_THAT(text, HasSubstr(part));
}

TEST_F(Product, ImportsSharedPagesOnceWithStableIds) {
  WriteTestFile("a.html", "<a href=shared.html>1</a><a href=gone.html>2</a>");
  WriteTestFile("b.html", "<a href=alias.html>3</a><a href='shared.html#x'>4</a><a href=gone.html>5</a>");
  WriteTestFile("shared.html", "common<p id=x>end");
  // This gives the same page a second name. The call throws if that name exists already, so the
  // directory must be fresh.
  std::filesystem::create_symlink("shared.html", "alias.html");
  const char options[] = "{Options:FollowLinks=1;LevelsDeep=1;UrlNote=0;AddTitle=0}";
  const tagFLTFILENODE second{.file = "b.html", .tool = "HTMLLocal", .options = options};
  std::string texts[2];
  // The second run must give the same text, IDs included. errors_ is emptied first, since it
  // collects over the whole test. gone.html may be reported just once per run, although both pages
  // link to it.
  for (std::string& text : texts) {
    errors_.clear();
    EXPECT_EQ(
        Convert({.file = "a.html", .tool = "HTMLLocal", .options = options, .next = &second}, "all.tmf"), 0);
    EXPECT_THAT(errors_, testing::ElementsAre(HasSubstr("gone.html")));
    text = Get("all.tmf");
  }
  EXPECT_EQ(texts[0], texts[1]);
  const std::string text = ShortenIds(texts[0].substr(texts[0].find("<RD")));
  EXPECT_THAT(text, HasSubstr("<JL:Jump,\"#B\">3<EL><JL:Jump,\"B#x\">4<EL><WW:Web,\"file://"));
  EXPECT_EQ(text.find("common"), text.rfind("common"));
  EXPECT_EQ(text.find("alias"), text.npos);
}

TEST_F(Product, PageImportedAgainKeepsLinksFromOtherPages) {
  // These names are longer than the names of destinations can be, and differ only at the end.
  const std::string method = "Very" + std::string(110, 'x') + "Long(",
                    methods[] = {method + "int)", method + "long)"};
  WriteTestFile("a.html",
                "<a href='b.html#" + methods[0] + "'>1</a><a href='b.html#" + methods[1] + "'>2</a>");
  const auto writePage = [&](const std::string& text) {
    WriteTestFile("b.html", text + "<p id='" + methods[0] + "'>c<p id='" + methods[1] + "'>d");
  };
  const uikit::Key options = tool_.tools.GetSubkey("FromFlt\\HTMLLocal\\Options");
  options.Write("LevelsDeep", "1"), options.Write("AddTitle", "0");
  tagTAV* infobase = nullptr;
  ASSERT_EQ(Tav_CreateInfobaseA(manager_, "book.tav", nullptr, &infobase), 0);
  // Each import has a session of its own, so links between the pages can't rely on what an earlier
  // session remembered.
  const auto import = [&](const char* file) {
    tagFLTSESSION* session = nullptr;
    ASSERT_EQ(Tav_UpdateIndexA(infobase, nullptr, nullptr), 0);
    ASSERT_EQ(TavFlt_BeginImportSessionA(tools_, "{Options:Target=2}", infobase, nullptr, nullptr, &session),
              0);
    EXPECT_EQ(TavFlt_ImportFileA(session, "HTMLLocal", file), 0);
    TavFlt_EndFilterSession(session);
  };
  // The position stays the same while the count goes down, because the next record moves up when
  // one is destroyed. Position 1 with a count of 3 thus removes the records of b.html and leaves
  // the links of a.html.
  const auto removeRecords = [&](uint32_t first, int count) {
    constexpr const char* kAll = "[include:[universe][fulltext]]";
    tagTAVPAGE* page = nullptr;
    tagTAVBINDER* binder = nullptr;
    ASSERT_EQ(Tav_CreateBinderA(infobase, nullptr, 1, &kAll, &page, &binder), 0);
    for (tagTAVID id; count > 0; --count) {
      ASSERT_EQ(Tav_GetRecordID(page, first, &id), 0);
      ASSERT_EQ(Tav_DestroyPageRecord(page, &id), 0);
    }
    Tav_DestroyBinder(binder);
  };
  // Returns the text without the names of the two anchors.
  const auto exportText = [&] {
    // Export opens the infobase by its file name, so the changes have to be committed first.
    EXPECT_EQ(Tav_CommitA(infobase, nullptr, nullptr), 0);
    const std::string exported = Export("book");
    std::string text;
    for (std::string_view rest = exported; !rest.empty();) {
      // Skips a BP code, a line break, or Very with its row of x, and copies any other character.
      // Of a long name just the end is left, such as ~1b7dc185. If a BP code has no end, npos + 1
      // wraps to 0 and the character is copied.
      const size_t skipped = rest.starts_with("<BP:")   ? rest.find('>') + 1
                             : rest.starts_with("\r\n") ? 2
                             : rest.starts_with("Very") ? rest.find_first_not_of('x', 4)
                                                        : 0;
      if (skipped == 0) text += rest.front();
      rest.remove_prefix(std::min(std::max<size_t>(skipped, 1), rest.size()));
    }
    return text;
  };
  // X is the ID of a.html, and Y the ID of b.html.
  const std::string links = "<RD><JD:\"#X\"><JL:Jump,\"Y#~1b7dc185\">1<EL><JL:Jump,\"Y#~31727830\">2<EL>",
                    anchors = "<RD><JD:\"Y#~1b7dc185\">c<RD><JD:\"Y#~31727830\">d",
                    newPage = "<RD><JD:\"#Y\">new" + anchors;
  // IDs are shortened to letters in the order of their appearance, so the first page in the text
  // is A. The letters swap after b.html is imported again, because its new copy comes before
  // a.html.
  const auto setIds = [](const std::string& text, std::string_view x, std::string_view y) {
    return ReplaceAll(ReplaceAll(text, "X", x), "Y", y);
  };
  writePage("old"), import("a.html");
  EXPECT_EQ(exportText(), setIds(links + "<RD><JD:\"#Y\">old" + anchors, "A", "B"));
  removeRecords(1, 3);
  writePage("new"), import("b.html");
  EXPECT_EQ(exportText(), setIds(newPage + links, "B", "A"));
  // The old page has lost its first record, but the links of the new copy must not lead to the rest.
  removeRecords(0, 1);
  import("a.html");
  EXPECT_THAT(exportText(), testing::StartsWith(setIds(links + newPage, "A", "B") + "<RD><JD:\"C#"));
  Tav_CloseInfobase(infobase);
}

TEST_F(Product, LeavesNoDeadLinksAfterCancel) {
  WriteTestFile("b.html", "b<p id=x>c");
  WriteTestFile("a.html", "<a href='b.html#x'>1</a>");
  tool_.tools.GetSubkey("FromFlt\\HTMLLocal\\Options").Write("LevelsDeep", "1");
  // Stops the import as soon as a status message names b.html. By then a.html and its link have
  // been written.
  const auto stop = [](void*, uint32_t, uint32_t, const char*, const char* text) {
    return flt::ToStringView(text).find("b.html") == std::string_view::npos ? FLTSTATUS_CONTINUE
                                                                            : FLTSTATUS_STOP;
  };
  TavFlt_RegisterStatusCallBackA(tools_, stop, nullptr);
  tagTAV* infobase = nullptr;
  ASSERT_EQ(Tav_CreateInfobaseA(manager_, "stopped.tav", nullptr, &infobase), 0);
  tagFLTSESSION* session = nullptr;
  ASSERT_EQ(TavFlt_BeginImportSessionA(tools_, nullptr, infobase, nullptr, nullptr, &session), 0);
  // With no interval between messages, the one about b.html isn't held back from the callback.
  session->statusInterval = 0;
  EXPECT_EQ(TavFlt_ImportFileA(session, "HTMLLocal", "a.html"), TFERR_CANCELLED);
  TavFlt_EndFilterSession(session);
  ASSERT_EQ(Tav_CommitA(infobase, nullptr, nullptr), 0);
  Tav_CloseInfobase(infobase);
  TavFlt_RegisterStatusCallBackA(tools_, nullptr, nullptr);
  // The link in a.html has a destination although b.html was never imported: B#x now holds a web
  // link to the file. Ending the session and committing after the cancel is what saves it.
  EXPECT_THAT(Export("stopped"),
              testing::ContainsRegex("JL:Jump,\"B#x\">1<EL>.*<JD:\"B#x\"><WW:Web,\"file:.*b.html"));
}

TEST_F(Product, AddsNoSecondNormalLevelToGermanInfobase) {
  // The library is already running with the English locale. It has to be shut down before the
  // locale changes, and the usual TearDown then closes the second start.
  TearDown();
  locale_ = 0x407;
  SetUp();
  ASSERT_EQ(Convert({.file = WriteTestFile("page.html", "a").c_str(), .tool = "HTMLLocal"}, "de.tav"), 0);
  Export("de");
  EXPECT_THAT(Get("de_out.DEF"), testing::AllOf(HasSubstr("Normale Ebene"), Not(HasSubstr("Normal Level"))));
}

// Set the environment variable ROUNDS for a longer test.
TEST_F(Product, BuildsTruncatedAndDamagedPages) {
  // The seed and, further down, the page are part of each failure message, so that a failed round
  // can be repeated.
  const uint32_t seed = platform::GetTestSeed();
  SCOPED_TRACE(seed);
  std::mt19937 random(seed);
  WriteTestFile("dot.gif", kGif);
  const std::string pieces[] = {"99999999999", "-7",          "0",      "%",       "</table>",   "<td>",
                                "</font>",     "<table>",     "&#x",    "\"",      "<h3>",       "<nav>",
                                "</nav>",      "<li hidden>", "<main>", "<pre>\n", "<tr hidden>"};
  const auto mutated = [&] {
    std::string page = kPage;
    // Twelve changes remove at most 12 times 39, or 468 characters, which is less than the page
    // has. It can therefore never become empty, and the modulus is never 0.
    for (int i = 0; i < 12; ++i) {
      const size_t at = random() % page.size(), kind = random() % 4;
      if (kind == 0) page[at] = static_cast<char>(random());
      if (kind == 1) page.erase(at, random() % 40);
      if (kind == 2) page.insert(at, kPage.substr(random() % kPage.size(), random() % 120));
      // Puts the piece behind the next = or >, where a value or a text begins. If neither follows,
      // npos is reduced to the last position and the piece goes at the end.
      if (kind == 3)
        page.insert(std::min(page.find_first_of("=>", at), page.size() - 1) + 1,
                    pieces[random() % std::size(pieces)]);
    }
    // The length is drawn from twice the size, so about half of the pages stay whole. The
    // replacement closes the title even if its end tag was cut or damaged after the l.
    return ReplaceAll(page.substr(0, random() % (2 * page.size())), "</titl", "</title><");
  };
  for (int round = 0; round < (getenv("ROUNDS") ? atoi(getenv("ROUNDS")) : 6) && !HasFailure(); ++round) {
    const std::string page = mutated();
    SCOPED_TRACE(page);
    BuildBothWays(WriteTestFile("page.html", page));
    // Messages with this prefix are accepted for damaged pages. Any other warning or error fails
    // the round.
    std::erase_if(errors_, [](const std::string& error) { return error.find("HTML:") != error.npos; });
    EXPECT_THAT(errors_, IsEmpty());
    // These pages don't go through an infobase, so more of them can be tried. A negative number
    // after a code means that the code was answered with an error.
    for (int i = 0; i < 30; ++i) EXPECT_THAT(ImportPage(mutated(), "FollowLinks=1"), Not(HasSubstr("=> -")));
  }
}

TEST_F(Product, RecognizesAndDescribesPages) {
  const auto detect = [&](const std::string& file) {
    char local[] = "HTMLLocal", text[] = "Text";
    // The list ends with a null pointer. Tools that don't fit are removed and the rest move up, so
    // a second entry means that both are left.
    char* candidates[] = {text, local, nullptr};
    EXPECT_EQ(TavFlt_AutoDetectByEliminationA(tools_, file.c_str(), candidates), 0);
    return candidates[1] ? "both" : std::string(candidates[0]);
  };
  EXPECT_EQ(detect("HTTPS://host/"), "HTMLLocal");
  for (const char* page :
       {"<!doctype html>", "\xEF\xBB\xBF\r\n<?xml version='1.0'?>\n<!-- <x> --> <HTML lang=de>"})
    EXPECT_EQ(detect(WriteTestFile("page.php", page)), "HTMLLocal") << page;
  EXPECT_EQ(detect(WriteTestFile("page.mhtml", "MIME-Version: 1.0")),
            "HTMLLocal");  // The filter can't read this file, but tells the user what to do.
  // An XML declaration or the start of a comment is not enough, and neither is an html tag inside
  // a script or a name that just begins like title.
  for (const char* other : {"<?xml version='1.0'?><book>", "<?php echo '<html>'; ?>", "<titles>", "<!--"})
    EXPECT_EQ(detect(WriteTestFile("other.php", other)), "Text") << other;
  TestServer server;
  server.Serve("/dot", kGif, "image/gif");
  tagTAVFLT_FILE_INFO info;
  const auto ask = [&](const std::string& file) {
    return TavFlt_GetFileInfo(tools_, FLTTYPE_FROM, "HTMLRemote", file.c_str(), nullptr, &info);
  };
  ASSERT_EQ(ask(server.GetAddress("/dot")), 0);
  EXPECT_EQ(std::tuple(info.size, info.scheme, info.mime, info.modified.year, info.modified.month,
                       info.modified.second),
            std::tuple(kGif.size(), TAVFLT_SCHEME_HTTP, TAVFLT_MIME_IMAGE, 2001, 2, 6));
  ASSERT_EQ(ask(WriteTestFile("a.htm", "abc")), 0);
  EXPECT_EQ(std::tuple(info.size, info.scheme, info.mime),
            std::tuple(3, TAVFLT_SCHEME_OTHER, TAVFLT_MIME_TEXT));
  EXPECT_EQ(ask(server.GetAddress("/missing")), TFERR_GENERAL);
}

TEST_F(Product, LocalManualsOmitWebPagesAndOriginalLocation) {
  const auto read = [&](const std::string& tool, const char* option) {
    return tool_.tools.GetSubkey("FromFlt\\" + tool + "\\Options").Read(option);
  };
  for (const char* option : {"AnyHost", "UrlNote"}) {
    EXPECT_EQ(read("HTMLLocal", option), "0") << option;
    EXPECT_EQ(read("HTMLRemote", option), "1") << option;
  }
  EXPECT_EQ(read("HTMLLocal", "MaxDocs"), "10");
}

TEST_F(Product, WritesTextAndPassesOtherCodesOn) {
  // DISABLE nests, so two of them need two ENABLE codes: b, the tab and c are dropped, and d is
  // written again. The tag comes out unescaped, and the codes outside the disabled part that
  // aren't text are passed on.
  EXPECT_EQ(Write<HTMLToFilter>("RECORD_NEW '<p>a' DISABLE DISABLE 'b' ENABLE TAB 'c' ENABLE END_PARA 'd'"),
            "<p>ad");
  EXPECT_EQ(frameworkCodes_.TakeText(), "RECORD_NEW END_PARA");
}

TEST_F(Product, GeneralPageShortensAndErasesHistory) {
  const uikit::Key filter = tool_.tools.GetSubkey("FromFlt\\HTMLRemote");
  flt::AddToUrlHistory(filter, {"a", "b", "c"});
  const auto describe = [](tagFLTOPTDATA& data) {
    data.name = "HTMLRemote";
    data.flags = 0;
    return GetOptionPages(data);
  };
  flt::FakeOptionPage general(&tool_, describe);
  // The history is cut to the two newest entries, newest first. The click on 1027 takes effect at
  // once, without OK.
  general[1018].number = 2;
  general.ClickOk();
  EXPECT_THAT(flt::ReadUrlHistory(filter), ElementsAre("c", "b"));
  general.Click(1027);
  EXPECT_THAT(flt::ReadUrlHistory(filter), IsEmpty());
}

TEST_F(Product, OptionPages) {
  flt::FakeOptionPage general(&tool_, GetOptionPages, "{Options:Browser=a}", 0);
  EXPECT_FALSE(general[1031].enabled);
  general.Type(1012, "(Default)");
  // This is above the limit. If the user says no, OK is refused, and after a yes the value becomes
  // 50.
  general[1018].number = 80;
  general.answer = false;
  EXPECT_EQ(general.ClickOk(), "refused");
  general.answer = true;
  EXPECT_THAT(general.ClickOk(), testing::AllOf(HasSubstr("HistoryCount=50"), Not(HasSubstr("Browser=a")),
                                                Not(HasSubstr("Default"))));

  flt::FakeOptionPage automation(&tool_, GetOptionPages, "{Options:RequestInterval=3}", 1);
  // A page without changes is accepted without a question, even with an interval of 3. Once
  // something has been typed, the value is checked and raised to 15.
  EXPECT_THAT(automation.ClickOk(), Not(HasSubstr("Email")));
  EXPECT_THAT(automation.asked, IsEmpty());
  automation.Type(10163, "/kept/");
  EXPECT_THAT(automation.ClickOk(),
              testing::AllOf(HasSubstr("RequestInterval=15"), HasSubstr("BinaryDir=/kept;")));
  EXPECT_THAT(automation.asked, ElementsAre(HasSubstr("request interval")));

  tool_.tools.GetSubkey("FromFlt\\HTMLRemote").Write("URL", "1");
  const auto describeRemote = [](tagFLTOPTDATA& data) {
    data.name = "HTMLRemote";
    return GetOptionPages(data);
  };
  flt::FakeOptionPage remote(&tool_, describeRemote, "", 1);
  // The questions are checked before each address, so the empty and the complete address must pass
  // without one. Just the last address may cause it.
  for (const char* address : {"", "me@example.org", "me"}) {
    EXPECT_THAT(remote.asked, IsEmpty());
    remote.Type(1020, address);
    remote.ClickOk();
  }
  EXPECT_THAT(remote.asked, ElementsAre(HasSubstr("E-mail")));

  flt::FakeOptionPage formats(&tool_, GetOptionPages, "", 2);
  formats.chosenFont = {.face = "Mono"};
  formats.Click(1046);
  EXPECT_EQ(formats.ClickOk(), "{Options: FixedFont=Mono; DocRecord=0; } ");

  flt::FakeOptionPage proxies(&tool_, GetOptionPages, "", 3);
  // Of a number with a letter behind it the digits are kept. Text without digits leaves its
  // setting out of the result.
  proxies.Type(10149, "8080x");
  proxies.Type(10151, "none");
  EXPECT_EQ(proxies.ClickOk(), "{Options: HTTPProxyPort=8080; } ");
}

}  // namespace
}  // namespace html
