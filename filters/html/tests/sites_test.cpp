// Imports sites with several documents, pictures and other files, from disk and from a server.
#include <gmock/gmock.h>
#include <sys/stat.h>

#include <ctime>

#include "filters/html/html.enu.h"
#include "filters/html/reading/saved_page_link_resolver.h"
#include "filters/html/tests/html_bench.h"
#include "filters/html/web/testing/test_server.h"
#include "filters/kit/file_overwrite_protection.h"
#include "filters/kit/strings.enu.h"

namespace html {
namespace {

namespace fs = std::filesystem;
using flt::GetMessageText;
using std::string_literals::operator""s;
using testing::AllOf;
using testing::ContainsRegex;
using testing::Each;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

// The tests put their input in the working folder or on server_, import a start page and compare
// the returned codes as text. In that text, '#A', '#B' and so on name documents by the order in
// which they are first mentioned, which can differ from the order in which they are written.
// TakeProblems is checked separately, so a fallback in the codes and its message are both covered.
class Sites : public HtmlBench {
 protected:
  Sites() {
    // The folder has to exist before the import uses TEMP. The variable gets an absolute path, so
    // it doesn't depend on the working folder.
    fs::create_directory("temp");
    setenv("TEMP", (folder_ + "/temp").c_str(), 1);
  }
  ~Sites() override {
    // Holds for each test of the class: also after a cancelled or failed import, no temporary file
    // may remain.
    EXPECT_TRUE(fs::is_empty("temp"));
    unsetenv("TEMP");
  }

  // Follows links one level deep unless `options` says more. The server's address becomes "~", so
  // that the expected texts don't depend on its port.
  std::string Fetch(const std::string& path, const std::string& options = "") {
    // Without a pause between requests the tests run quickly. A test that is about the pause
    // passes its own RequestInterval, which suppresses this default.
    const std::string interval = options.find("RequestInterval") == options.npos ? "RequestInterval=0;" : "";
    return ReplaceAll(Import(server_.GetAddress(path), interval + "FollowLinks=1;LevelsDeep=1;" + options),
                      server_.GetAddress(""), "~");
  }
  // Cancels the import when a status text begins with `text`, as a user could.
  void CancelAt(std::string text) {
    // A result other than 0 is the output's answer to a code. The code is compared first because
    // the data is a tagFLTPOSINFO just for status updates. `text` is captured by value since the
    // function outlives this call, and it stays installed until a test sets another one.
    printer_.getResult = [text](const flt::Code& code) {
      return code.code == TF_STATUS_UPDATE &&
                     std::string(code.DataAs<tagFLTPOSINFO>()->text).starts_with(text)
                 ? TFERR_CANCELLED
                 : 0;
    };
  }

  // Google Test creates a new fixture for each test, so pages, redirects and recorded requests
  // don't carry over to the next test.
  TestServer server_;
};

TEST_F(Sites, ImportsManualFromDisk) {
  fs::create_directory("a b");
  // Opening a named pipe without a writer would block the import. The pipe has to be recognized as
  // something other than a regular file, reported as a problem and left as a plain web link.
  mkfifo("pipe.html", 0600);
  // The name is "ü" in UTF-8. The elements are left open on purpose, so the table and the jump
  // have to be ended by the import. deeper.html is two levels from the start page, so at
  // LevelsDeep=1 it stays a web link and isn't reported as missing.
  WriteTestFile(
      "a b/\xC3\xBC.htm",
      "<a href=../index.html>up</a><a href=deeper.html#x>down</a><b><a href=''><table><td><pre>open");
  WriteTestFile("notes.txt", "plain\n  <https://\xC3\xA9>\r\n\nmore\n");
  // Links 1 and 2 write the same file name with an entity and with percent escapes, the second
  // with "./" and a query, and both must lead to '#B'. source.html doesn't exist, but the word
  // noFollow in `rel`, in any case and among other words, keeps it from being requested, so no
  // problem is expected for it.
  WriteTestFile("index.html",
                "<a href='a b/&uuml;.htm'>1</a><a href=./a%20b/%c3%bc.htm?q>2</a><a href=pipe.html#x>3</a><a "
                "href=notes.txt>4</a><a rel='external noFollow' href=source.html>5</a>");
  EXPECT_EQ(
      Import("index.html", "FollowLinks=1;LevelsDeep=1;FixedFont="),
      "AT('#A') JUMP('#B') '1' END_LINK JUMP('#B') '2' END_LINK WEB('file:///pipe.html#x') '3' END_LINK "
      "JUMP('#C') '4' END_LINK WEB('file:///source.html') '5' END_LINK | "
      "AT('#B') JUMP('#A') 'up' END_LINK WEB('file:///a%20b/deeper.html#x') 'down' END_LINK END_PARA "
      "TABLE ROW CELL JUMP('#B') 'open' END_LINK END_TABLE({columns=[-10000]}) | "
      "AT('#C') 'plain' END_LINE "
      "'  <https://\\xE9>' | 'more'");
  EXPECT_THAT(TakeProblems(), ElementsAre(HasSubstr("Unable to retrieve URL: file:///pipe.html")));
}

TEST_F(Sites, IncludesNoFilesFromHiddenFolders) {
  for (const char* folder : {"home/.ssh", "home/.app/book/.git", "home/saved/book", "home/images"})
    fs::create_directories(folder);
  // The word "secret" makes a leak easy to find: it must not occur anywhere in the codes.
  for (const char* file : {"home/.ssh/key", "home/.netrc", "home/.app/book/.git/key"})
    WriteTestFile(file, "secret");
  for (const char* file : {"home/images/a.gif", "home/images/b.gif", "home/.ssh/a.gif"})
    WriteTestFile(file, kGif);
  WriteTestFile("home/letter.txt", "letter"), WriteTestFile("home/.app/own.txt", "own");
  // The target is relative to the folder of the link, so home/saved/book/more leads to home/.ssh.
  // Neither `more/key` nor `more/a.gif` shows a hidden folder in its own path.
  fs::create_directory_symlink("../../.ssh", "home/saved/book/more");
  // This gives the third start page below a path through a link, from which "../../" has to lead
  // to the same files as from home/saved/book.
  fs::create_directory_symlink("home/saved/book", "way");
  const std::string page =
      "a<iframe src=../../.ssh/key></iframe><iframe src=more/key></iframe><a href=../../.netrc>b</a>"
      "<img src=../../.ssh/a.gif><img src='file://" +
      folder_ + "/home/.ssh/a.gif'><img src=more/a.gif><img src=../../images/a.gif>";
  WriteTestFile("home/saved/book/index.html", page + "<img src=../../images/b.gif><iframe src='file://" +
                                                  folder_ + "/home/letter.txt'></iframe>");
  for (const char* start : {"home/saved/book/index.html", "home/saved/book", "way/index.html"}) {
    // Several imports run in one test, so the files and documents of the previous round have to be
    // cleared first.
    flt::GetInputAndOutputFiles(&tool_) = {};
    session_.documents.clear();
    const std::string codes = Import(start, "FollowLinks=1;LevelsDeep=1");
    EXPECT_EQ(codes.find("secret"), codes.npos) << codes;
    EXPECT_NE(codes.find("'letter'"), codes.npos) << codes;
    // These lists are the same for all three start paths. The key is named in two ways and
    // .ssh/a.gif in three, but each appears once, under its real path. The two pictures from one
    // folder are summed up as "(2 files)".
    const std::string imported = "/home/images (2 files), /home/letter.txt",
                      leftOut = "/home/.netrc, /home/.ssh/a.gif, /home/.ssh/key";
    EXPECT_THAT(TakeProblems(), ElementsAre(EndsWith(GetMessageText(msg::kTakenFromElsewhere, {imported})),
                                            EndsWith(GetMessageText(msg::kHiddenLeftOut, {leftOut}))))
        << start;
  }
  // Here the start page itself lies below the hidden folder .app. Files of that folder may then be
  // included, such as own.txt, but .git is another hidden folder further down and stays excluded.
  WriteTestFile("home/.app/book/index.html",
                "a<iframe src=../own.txt></iframe><iframe src=.git/key></iframe>");
  EXPECT_THAT(Import("home/.app/book/index.html"), EndsWith("'own'"));
  EXPECT_THAT(TakeProblems(),
              ElementsAre(EndsWith(GetMessageText(msg::kTakenFromElsewhere, {"/home/.app/own.txt"})),
                          EndsWith(GetMessageText(msg::kHiddenLeftOut, {"/home/.app/book/.git/key"}))));
}

TEST_F(Sites, FailsIfStartPageCannotBeRetrieved) {
  server_.ServeTruncated("/cut");
  server_.Redirect("/loop", "/loop");
  // The target exists and could be read, so the failure shows that a redirect from a server to a
  // local file is refused.
  server_.Redirect("/local", "file://" + folder_ + '/' + WriteTestFile("secret.html", "secret"));
  server_.Serve("/zip", "PK", "application/zip");
  // Each source is paired with a part of the message that it must cause. The ELF literal is split
  // because "\x7FE" would be read as one longer hexadecimal escape. The programs and archives are
  // refused with the same number whether they come from disk or from the server.
  for (const auto& [source, reason] : std::initializer_list<std::pair<std::string, std::string>>{
           {"missing.html", GetMessageText(msg::kNoSuchFile)},
           {WriteTestFile("program",
                          "\x7F"
                          "ELF"),
            "HTML:1102"},
           {WriteTestFile("page.MHTML", "<html>a"), "HTML:1103"},
           {server_.GetAddress("/missing"), "(404 Not Found)"},
           {server_.GetAddress("/cut"), GetMessageText(msg::kResponseIncomplete)},
           {server_.GetAddress("/loop"), GetMessageText(msg::kRedirectNotFollowed)},
           {server_.GetAddress("/local"), GetMessageText(msg::kRedirectNotFollowed)},
           {server_.GetAddress("/zip"), "HTML:1102"},
           {"FTP://127.0.0.1:1/a.html", "HTML:1104"},
           {folder_, GetMessageText(msg::kFolderWithoutPage)},
           {"http://127.0.0.1:1/", GetMessageText(msg::kServerNotReachable)}}) {
    EXPECT_EQ(Trim(Import(source)), "=> -903") << source;
    // The reason may be accompanied by other messages, so one matching failure is enough.
    EXPECT_THAT(TakeProblems(), testing::Contains(AllOf(HasSubstr("Failure"), HasSubstr(reason))));
  }
  // The address has a user and a password but no host. The message must repeat it without the
  // password.
  EXPECT_THAT(Import("http://u:secret@/"), EndsWith("=> -901"));
  EXPECT_THAT(TakeProblems(), ElementsAre(EndsWith("Invalid URL: http://u@/")));
  // secret.html can be read, so these two results come from the option values alone.
  EXPECT_THAT(Import("secret.html", "MaxDocs=0"), EndsWith("=> -904"));
  EXPECT_THAT(Import("secret.html", "Source=3"), EndsWith("=> -901"));
}

TEST_F(Sites, HandlesRedirectsFramesAndMissingPages) {
  // The redirect target is relative. After it, the page's address ends in "docs/", so `frame`,
  // `gone` and `old` are resolved below /docs/ and not below the root.
  server_.Redirect("/docs", "docs/");
  server_.Redirect("/docs/old", "/docs/");
  server_.Serve("/docs/",
                "<iframe src=frame></iframe><iframe src=gone></iframe><a href=gone>1</a><a href=old>2</a><a "
                "href=.>3</a>");
  // The byte A4 is the euro sign in ISO-8859-15, and the output has it as 80, its place in
  // Windows-1252. This shows that the charset sent by the server is applied.
  server_.Serve("/docs/frame", "\xA4", "text/html; charset=ISO-8859-15");
  // A frame that can't be retrieved is replaced by a link with its address as text. Links 2 and 3
  // both end at /docs/, the first through a redirect, so they jump to the start page itself.
  EXPECT_EQ(Fetch("/docs", "Email=me@example.org"),
            "AT('#A') WEB('~/docs/gone') 'gone' END_LINK | WEB('~/docs/gone') '1' END_LINK JUMP('#A') '2' "
            "END_LINK JUMP('#A') '3' END_LINK | "
            "AT('#B') '\\x80'");
  EXPECT_THAT(TakeProblems(),
              ElementsAre(HasSubstr("Request status returned: 404 (Not Found)"), HasSubstr("/docs/gone")));
  // The address from the Email option has to be sent with every request, including those for
  // redirects and frames.
  EXPECT_THAT(server_.TakeRequests(), Each(HasSubstr("From: me@example.org")));
}

TEST_F(Sites, ImportsPagesThatOnlyMenusLinkTo) {
  std::string shown;
  // Keeps the file text of the latest status update, so that it can be checked after the import.
  // The result 0 lets the import go on.
  printer_.getResult = [&](const flt::Code& code) {
    if (code.code == TF_STATUS_UPDATE) shown = code.DataAs<tagFLTPOSINFO>()->file;
    return 0;
  };
  WriteTestFile(
      "index.html",
      "<nav id=menu>1 <a href=b.html>2</a> <a href=gone.html>3</a></nav>a <a href=#menu>b</a> c d e");
  WriteTestFile("b.html", "f");
  // The text of the menu is dropped, but b.html is still imported through it. The target 'A#menu'
  // is kept at the place of the menu, because link b leads there.
  EXPECT_EQ(Import("index.html", "FollowLinks=1;LevelsDeep=1"),
            "AT('#A') AT('A#menu') 'a ' JUMP('A#menu') 'b' END_LINK ' c d e' | AT('#B') 'f'");
  // gone.html is missing and isn't counted, neither as a page nor in the total of 2.
  EXPECT_THAT(shown, EndsWith("/b.html (page 2 of 2)"));
}

// A next page is taken when it leaves out no pages below the current one. In the first case, page
// 2 names 5 and 3. Going to 5 at once would skip 3 and 4, so 3 follows, then 4, 5 and 6. Page 7
// comes after them although page 1 links to it first, and page 9, which 6 names, doesn't exist.
TEST_F(Sites, FollowsNextPageUnlessItSkipsLowerPages) {
  struct Page {
    std::string name, nextPages, up, links;
  };
  // Writes pages that are named by one digit, imports them from page 1 and returns the digits in
  // output order. In a Page, each character of `nextPages` and `links` is one target, so "53"
  // means two next links, to 5 and then to 3.
  const auto order = [&](std::initializer_list<Page> pages) {
    for (const auto& [name, nextPages, up, links] : pages) {
      std::string text;
      // The capital letters and the second word test that `rel` is read as a list of words
      // regardless of case.
      for (const char next : nextPages) text += std::string("<link rel='NEXT x' href=") + next + ">";
      // The next link to another host is on each page and must not influence the order.
      text += "<link rel=next href=http://a.example/><link rel=up href=" + up + ">" + name;
      for (const char link : links) text += std::string("<a href=") + link + "></a>";
      // The files have no extension, so the leading tag shows that they are HTML.
      WriteTestFile(name, "<html>" + text);
    }
    session_.documents.clear();
    std::string found;
    const std::string codes = Import("1", "FollowLinks=1;LevelsDeep=9");
    // A page's text follows its AT code, as in "AT('#A') '1'", and the digit is 3 characters after
    // the parenthesis. The links between the pages have no text, so their codes don't match.
    for (size_t at = 0; (at = codes.find(") '", at)) != codes.npos; ++at) found += codes[at + 3];
    return found;
  };
  // The start page 1 links to the chapters 2 and 5, which contain the pages 3, 4 and 6. As in manuals made
  // with LaTeX2HTML, chapter 2 names both the next chapter and the next page.
  EXPECT_EQ(order({{"1", "2", "", "725"},
                   {"2", "53", "", "34"},
                   {"3", "4", "", ""},
                   {"4", "5", "", ""},
                   {"5", "6", "", "6"},
                   {"6", "9", "", ""},
                   {"7", "", "", "8"},
                   {"8", "1", "", ""}}),
            "12345678");
  // As in manuals made with Texinfo, the chapters 2, 5 and 7 name only the next chapter. Page 6 belongs to
  // chapter 5, but doesn't name it.
  EXPECT_EQ(order({{"1", "2", "", "2567"},
                   {"2", "5", "1", "34"},
                   {"3", "4", "2", ""},
                   {"4", "", "2", ""},
                   {"5", "7", "1", ""},
                   {"6", "", "", ""},
                   {"7", "", "1", ""}}),
            "1234567");
  // In LilyPond's manuals, all pages name the last page as their next page. Here, it is page 2, and the
  // chapters are 3 and 5.
  EXPECT_EQ(order({{"1", "2", "", "352"},
                   {"2", "", "1", ""},
                   {"3", "2", "1", "4"},
                   {"4", "2", "3", ""},
                   {"5", "2", "1", "6"},
                   {"6", "2", "5", ""}}),
            "134562");
  // The last page names the first chapter.
  EXPECT_EQ(order({{"1", "2", "", "423"}, {"2", "3", "", ""}, {"3", "2", "", ""}, {"4", "", "", ""}}),
            "1234");
  // Page 1 names itself, and 3 and 4 name each other, so the next links give no start for either.
  // The order of the links on page 1 remains, with 4 before 3. The circle must not make the import
  // loop or repeat a page.
  EXPECT_EQ(order({{"1", "1", "", "43"}, {"3", "4", "", ""}, {"4", "3", "", ""}}), "143");
}

TEST_F(Sites, LeavesOutPagesWithLevelsThatOutputRejects) {
  WriteTestFile("index.html", "<h2>a</h2><a href=b.html>1</a><a href=c.html>2</a>");
  WriteTestFile("b.html", "<h1>b</h1><h2>bb</h2>");
  WriteTestFile("c.html", "c<table><td><h3>d</h3></table>");
  const auto importWithout = [&](std::string levels) {
    session_.documents.clear();
    // A level is rejected if its name occurs in `levels`. The string is captured by value because
    // session_ keeps the function after importWithout returns.
    session_.acceptsLevel = [levels](const char* level) { return levels.find(level) == levels.npos; };
    return Import("index.html", "FollowLinks=1;LevelsDeep=1");
  };
  // b.html needs H1 as a level, so the whole page is left out and its link becomes a web link. In
  // c.html the H3 is inside a table, where it is written as bold text instead of a level, so
  // rejecting H3 doesn't cost that page.
  EXPECT_EQ(importWithout("H1,H3"),
            "APPLY_LEVEL('H2') AT('#A') 'a' | WEB('file:///b.html') '1' END_LINK JUMP('#B') '2' END_LINK | "
            "AT('#B') 'c' END_PARA TABLE ROW CELL CHAR({bold=1}) 'd' END_TABLE({columns=[-10000]})");
  EXPECT_THAT(TakeProblems(),
              ElementsAre(EndsWith(GetMessageText(msg::kPageNeedsNewLevel, {"file:///b.html"})),
                          EndsWith(GetMessageText(msg::kNewLevelsNotAccepted))));
  // The start page is never left out, so that the writer reports the error.
  EXPECT_THAT(importWithout("H2"), testing::StartsWith("APPLY_LEVEL('H2') AT('#A') 'a'"));
}

// The output creates the levels when it is first asked about them. After that, nobody else can edit the
// infobase.
TEST_F(Sites, AsksForLevelsAfterLastDownload) {
  server_.Serve("/", "<a href=heading>1</a><a href=fine>2</a><a href=slow>3</a>");
  server_.Serve("/heading", "<h1>a</h1>"), server_.Serve("/fine", "fine"), server_.ServeStalled("/slow");
  std::vector<std::string> requests;
  // The first question about a level takes the list of requests made so far. Later questions leave
  // it alone, as it is no longer empty.
  session_.acceptsLevel = [&](const std::string& level) {
    if (requests.empty()) requests = server_.TakeRequests();
    return level != "H1";
  };
  // The stalled page is the last link, so the cancellation comes when the other two pages have
  // already arrived. These are still judged and written: /heading is left out because of H1, and
  // /fine is kept.
  CancelAt("Received 7 bytes");
  EXPECT_EQ(
      Fetch("/"),
      "ENABLE AT('#A') WEB('~/heading') '1' END_LINK JUMP('#B') '2' END_LINK WEB('~/slow') '3' END_LINK "
      "| AT('#B') 'fine' => -906");
  // If the output were asked before the last download, /slow would be missing from this list.
  EXPECT_THAT(requests, testing::Contains(HasSubstr("/slow")));
}

TEST_F(Sites, ChecksLevelsOfStartPageBeforeOtherDownloads) {
  server_.Serve("/", "<h2>a</h2><a href=next>1</a>"), server_.Serve("/next", "<h1>b</h1>");
  // Unlike acceptsLevel, checkLevel gives an error code. An error for H2, a level of the start
  // page, ends the import with no codes written.
  session_.checkLevel = [](const std::string& level) { return level == "H2" ? TFERR_IN_USE : 0; };
  EXPECT_EQ(Fetch("/"), "=> -920");
  // The start page's levels are checked before any link is followed, so a refused import doesn't
  // download the rest of the site first.
  EXPECT_THAT(server_.TakeRequests(), testing::Not(testing::Contains(HasSubstr("/next"))));
}

TEST_F(Sites, ImportsPagesFromScriptedMenus) {
  // Both scripts break off with open brackets, and they contain quotes in a comment and escaped
  // quotes in strings. The menu reader has to cope with this and take just the addresses:
  // "no.html" is a title here, and "no" in the second script is a third value, not a page.
  const std::string menu = R"(/* "AS IS" */ var menudata={children:[{text:"\"A\"",url:"index.html"},)"
                           R"({text:"B",url:"b.html#x",children:[{text:"no.html",url:""}]})",
                    tree =
                        R"(var NAVTREE = [ [ "A", "index.html", [ [ "C \"", "c.html", "no" ], [ "D", null)";
  // The entries of navtreedata.js are relative to the folder of the script, so its index.html is
  // a/index.html with the text 'e', not the start page.
  fs::create_directory("a");
  WriteTestFile("menudata.js", menu), WriteTestFile("a/navtreedata.js", tree);
  WriteTestFile(
      "index.html",
      "<script src=menudata.js></script><script src=a/navtreedata.js></script>a<a href=d.html>d</a>");
  WriteTestFile("b.html", "b"), WriteTestFile("a/c.html", "c"), WriteTestFile("d.html", "d"),
      WriteTestFile("a/index.html", "e");
  // The pages follow the menus, b.html and then the two from folder a. d.html, which no menu
  // names, comes last, though its id '#B' was given first by the link on the start page.
  EXPECT_EQ(
      Import("index.html", "FollowLinks=1;LevelsDeep=1"),
      "AT('#A') 'a' JUMP('#B') 'd' END_LINK | AT('#C') 'b' | AT('#D') 'e' | AT('#E') 'c' | AT('#B') 'd'");
  // A request for "no" or "no.html" would show up here as a missing file.
  EXPECT_THAT(TakeProblems(), IsEmpty());

  server_.Serve("/menudata.js", menu, "text/javascript"), server_.Serve("/b.html", "b");
  server_.Serve("/", "<script src=/menudata.js></script>a");
  EXPECT_EQ(Fetch("/"), "AT('#A') 'a' | AT('#B') 'b'");
  // Discards the messages of this import, so that the check below sees just those of /alone.
  TakeProblems();
  server_.Serve("/alone", "<script src=other.js></script>a");
  EXPECT_EQ(Fetch("/alone"), "AT('#A') 'a'");
  // A script that can't be retrieved is reported, but the page is imported without it.
  EXPECT_THAT(TakeProblems(), ElementsAre(HasSubstr("HTML:3107")));
}

TEST_F(Sites, LinkToFolderOpensIndexPage) {
  fs::create_directory("a"), fs::create_directory("empty");
  // Link 1 has no slash at the end, yet it must reach the same document as link 2. A folder
  // without an index page can't be opened and stays a web link.
  WriteTestFile("index.html", "<a href=a>1</a><a href=a/index.html>2</a><a href=empty/>3</a>");
  WriteTestFile("a/index.html", "<a href=b.html>4</a>");
  EXPECT_EQ(Import("index.html", "FollowLinks=1;LevelsDeep=1"),
            "AT('#A') JUMP('#B') '1' END_LINK JUMP('#B') '2' END_LINK WEB('file:///empty/') '3' END_LINK | "
            "AT('#B') WEB('file:///a/b.html') '4' END_LINK");
}

TEST_F(Sites, ResolvesRootRelativeLinksInSavedSites) {
  fs::create_directories("site/guide/install");
  // secret.html lies above the site, so that any link that climbs out of it would find something.
  WriteTestFile("secret.html", "secret"), WriteTestFile("site/dot.gif", kGif);
  WriteTestFile("site/index.html", "<a href=/guide/install.html#x>1</a><a href='/index.html'>2</a>");
  // The folder guide/install and the page install.html exist side by side, and the slash at the
  // end of link 3 selects the folder's index page. For link 4, ".." stops at the root of the site,
  // which gives site/secret.html, a missing file.
  WriteTestFile("site/guide/install.html",
                "<p id=x><img src=/dot.gif><a href=/guide/install/>3</a><a href=/../secret.html>4</a>");
  // The base is itself relative to the root of the site, so link 5 leads back to
  // guide/install.html. "//host/a" names a host and isn't searched for in the site.
  WriteTestFile("site/guide/install/index.html",
                "<base href=/guide/><a href=install.html>5</a><a href=//host/a>6</a>");
  EXPECT_EQ(Import("site/index.html", "FollowLinks=1;LevelsDeep=9"),
            "AT('#A') JUMP('B#x') '1' END_LINK JUMP('#A') '2' END_LINK "
            "DEFINE_OBJECT('Obj:C', {file='/site/dot.gif' originalFile='/site/dot.gif' type='gif' "
            "handler='Picture') | AT('#B') AT('B#x') OBJECT('Obj:C', {}) JUMP('#D') '3' END_LINK "
            "WEB('file:///site/secret.html') '4' END_LINK | "
            "AT('#D') JUMP('#B') '5' END_LINK WEB('file://host/a') '6' END_LINK");
  EXPECT_THAT(TakeProblems(),
              ElementsAre(HasSubstr("/site/secret.html (" + GetMessageText(msg::kNoSuchFile))));
}

TEST_F(Sites, ResolvesRootRelativeLinksOnlyInFolderOfStartPage) {
  fs::create_directories("site/guide");
  WriteTestFile("site/dot.gif", kGif), WriteTestFile("site/index.html", "home"),
      WriteTestFile("site/guide/a.html", "a");
  // The root is found one folder up, where guide/a.html exists, but what is taken from there must
  // lie in the folder of the start page. a.html does. The home page and the picture exist too but
  // are outside, so they leave the plain text '2' and the alternative text '[3]'.
  WriteTestFile("site/guide/index.html",
                "<a href=/guide/a.html>1</a><a href=/>2</a><img src=/dot.gif alt=3>");
  EXPECT_EQ(Import("site/guide/index.html", "FollowLinks=1;LevelsDeep=9"),
            "AT('#A') JUMP('#B') '1' END_LINK '2[3]' | AT('#B') 'a'");
  EXPECT_THAT(TakeProblems(), ElementsAre(EndsWith(GetMessageText(msg::kNotInFolder, {"/"})),
                                          EndsWith(GetMessageText(msg::kNotInFolder, {"/dot.gif"}))));
  // If links aren't followed, missing pages don't matter. Scripts never do.
  WriteTestFile("site/guide/single.html",
                "<script src=/math.js></script><a href=/b.html>1</a><img src=/dot.gif>");
  Import("site/guide/single.html", "FollowLinks=1");
  EXPECT_THAT(TakeProblems(), ElementsAre(EndsWith(GetMessageText(msg::kNotInFolder, {"/dot.gif"}))));
}

TEST_F(Sites, SavedPageFoldersContainSubfoldersButNotSiblings) {
  std::vector<Url> pages;
  // The characters "-" and "." sort before "/", so the folders a-b and a.b come between a and a/b
  // in a list sorted by bytes. This catches a search that looks just at the neighbouring entry.
  for (const char* page : {"/m/a/index.html", "/m/a/b/c.html", "/m/a-b/d.html", "/m/a.b/e.html"})
    pages.push_back(Url::FromFilePath(page));
  const SavedPageFolders folders(pages);
  for (const char* path : {"/m/a/b/c/x", "/m/a/z", "/m/a-b/x", "/m/a.b/x"})
    EXPECT_TRUE(folders.Contain(Url::FromFilePath(path))) << path;
  // "/m/a" without a slash is a file in /m, not something inside the folder. "/m/ab/x" merely
  // begins with the same letters as a page folder.
  for (const char* path : {"/", "/m/x", "/m/a", "/m/ab/x", "/m/z/x"})
    EXPECT_FALSE(folders.Contain(Url::FromFilePath(path))) << path;
  // Without pages there are no folders, so nothing is contained.
  EXPECT_FALSE(SavedPageFolders().Contain(pages[0]));
}

TEST_F(Sites, LinksWithinPageSavedByChromeLeadToSavedPage) {
  // A comment can't contain two hyphens in a row, so the saved address has "-%2D" for "--". Once
  // that is undone and the fragment #e is ignored, it equals the address of link 1, query
  // included. Link 2 differs in its path.
  const std::string
      comment = "<!doctype html>\n<!-- saved from url=(0031)http://h/a-%2Db?c=1&d=2#e -->\n",
      links = "<a href=\"http://h/a--b?c=1&amp;d=2#x\">1</a><a href=\"http://h/a#x\">2</a><p id=x>3";
  EXPECT_EQ(ImportPage(comment + links, "FollowLinks=1"),
            "AT('#A') JUMP('A#x') '1' END_LINK WEB('http://h/a#x') '2' END_LINK | AT('A#x') '3'");
  // Jumps within the page don't depend on FollowLinks, whereas the link to another page becomes
  // plain text.
  EXPECT_THAT(ImportPage(comment + links), HasSubstr("JUMP('A#x') '1' END_LINK '2'"));
  EXPECT_THAT(ImportPage(links, "FollowLinks=1"), HasSubstr("WEB('http://h/a--b?c=1&d=2#x') '1'"));
}

TEST_F(Sites, SearchesOnlyInnermostFoldersForRoot) {
  // `below` is the number of folders between the site's root and the page. With 19, the page's own
  // folder and 19 parents are searched, 20 folders in all, and the last is the root. With 20, the
  // root would be the 21st folder, and the link isn't resolved.
  for (const auto& [below, link] : {std::pair(19, "JUMP('#A') '1'"), std::pair(20, "'1'")}) {
    const std::string site = "site" + std::to_string(below) + '/';
    std::string way;
    for (int i = 0; i < below; ++i) way += "a/";
    fs::create_directories(site + way);
    WriteTestFile(site + "index.html", "<a href=" + way + "deep.html>0</a>");
    WriteTestFile(site + way + "deep.html", "<a href=/index.html>1</a>");
    EXPECT_THAT(Import(site + "index.html", "FollowLinks=1;LevelsDeep=1"),
                HasSubstr("AT('#B') " + std::string(link)));
    TakeProblems();
  }
}

TEST_F(Sites, ReportsNumberOfPagesLeftOut) {
  WriteTestFile("index.html", "<a href=b.html>1</a><a href=c.html>2</a>");
  // Neither b.html nor c.html exists, and yet the message about the limit is the only one, so
  // pages beyond MaxDocs aren't even tried.
  Import("index.html", "FollowLinks=1;LevelsDeep=1;MaxDocs=1");
  EXPECT_THAT(TakeProblems(), ElementsAre(EndsWith(GetMessageText(msg::kPagesLeftOut, {2, 1}))));
}

TEST_F(Sites, ImportsPageWithSeveralAddressesOnce) {
  const std::string start =
      "<a href=old#end>1</a><a href=new>2</a><a href=home>3</a><a href=index.html>4</a>";
  // No redirect connects these two addresses, but both must give document '#A'. The address /home
  // reaches it through a redirect to /index.html.
  server_.Serve("/", start), server_.Serve("/index.html", start);
  server_.Redirect("/old", "/new"), server_.Redirect("/home", "/index.html");
  // The fragment of old#end has to survive the redirect and be found on the new page. The link
  // from that page to its own old address becomes a jump to itself.
  server_.Serve("/new", "<a href=old>5</a><p id=end>new");
  EXPECT_EQ(Fetch("/", "LevelsDeep=9"),
            "AT('#A') JUMP('B#end') '1' END_LINK JUMP('#B') '2' END_LINK JUMP('#A') '3' END_LINK "
            "JUMP('#A') '4' END_LINK | AT('#B') JUMP('#B') '5' END_LINK | AT('B#end') 'new'");
}

TEST_F(Sites, WarnsIfManyAddressesLeadToSamePage) {
  // Makes a start page whose numbered links all end at /login, as happens on sites that require
  // signing in. The page /b is reached directly and doesn't count.
  const auto importWith = [&](int redirects) {
    std::string page;
    for (int i = 0; i < redirects; ++i) {
      server_.Redirect("/" + std::to_string(i), "/login");
      page += "<a href=" + std::to_string(i) + ">a</a>";
    }
    server_.Serve("/", page + "<a href=b>b</a>"), server_.Serve("/b", "b"),
        server_.Serve("/login", "Sign in");
    session_.documents.clear();
    Fetch("/");
    return TakeProblems();
  };
  // Four addresses for one page are accepted silently, and the warning starts with the fifth.
  EXPECT_THAT(importWith(4), IsEmpty());
  EXPECT_THAT(importWith(5),
              ElementsAre(EndsWith(GetMessageText(msg::kSamePage, {5, server_.GetAddress("/login")}))));
}

TEST_F(Sites, RejectsFeedsAndRedirectsToOtherHosts) {
  // It is the same server under another name, so just the host in the address makes the redirect
  // foreign.
  const std::string far = ReplaceAll(server_.GetAddress("/far"), "127.0.0.1", "localhost");
  server_.Serve("/", "<a href=away>1</a><a href=news.xml>2</a>");
  server_.Redirect("/away", far);
  server_.Serve("/far", "far");
  // The feed is sent as general XML, and a comment stands before its root element, so it has to be
  // recognized by the element <rss>.
  server_.Serve("/news.xml", "<?xml version='1.0'?><!-- --><rss><title>news", "text/xml");
  EXPECT_THAT(Fetch("/"), EndsWith("WEB('~/away') '1' END_LINK WEB('~/news.xml') '2' END_LINK"));
}

TEST_F(Sites, WebPagesCannotIncludeLocalFiles) {
  WriteTestFile("dot.gif", kGif), WriteTestFile("secret.html", "secret");
  const std::string here = "file://" + folder_;
  // The base address turns the frame and the link into local files. They exist, so a missing text
  // and the '[a]' in place of the picture show that they weren't read, even with AnyHost=1.
  server_.Serve("/", "<base href=" + here +
                         "/><frame src=secret.html><a href=secret.html><img alt=a src=" + here + "/dot.gif>");
  EXPECT_EQ(Fetch("/", "AnyHost=1"), "AT('#A') WEB('file:///secret.html') '[a]' END_LINK");
}

TEST_F(Sites, LocalPagesAccessWebOnlyIfAnyHostIsAllowed) {
  // The address uses the port of the test server, so a connection would appear among its requests.
  // The escapes stand for spaces and line ends, which Gopher would pass on as raw text.
  const std::string gopher =
      "gopher://127.0.0.1:" + std::to_string(server_.GetPort()) + "/_SET%20a%20b%0D%0A%0D%0A";
  server_.Serve("/dot.gif", kGif, "image/gif");
  WriteTestFile("page.html", "<img alt=a src=" + server_.GetAddress("/dot.gif") + "><img alt=b src='" +
                                 gopher + "'><iframe src='" + gopher + "'></iframe><a href='" + gopher +
                                 "'>c</a>");
  const std::string options = "FollowLinks=1;LevelsDeep=1;RequestInterval=0;AnyHost=";
  EXPECT_THAT(Import("page.html", options + "0"), HasSubstr("'[a][b]' WEB('gopher:"));
  // With AnyHost=0 the local page makes no request at all, not even for the ordinary picture.
  EXPECT_THAT(TakeProblems(), ElementsAre(HasSubstr("HTML:3102")));
  EXPECT_THAT(server_.TakeRequests(), IsEmpty());
  EXPECT_THAT(Import("page.html", options + "1"), HasSubstr("OBJECT('Obj:A', {}) '[b]' WEB('gopher:"));
  // AnyHost=1 permits the web picture but doesn't lift the restriction on Gopher ports.
  EXPECT_THAT(server_.TakeRequests(), ElementsAre(HasSubstr("GET /dot.gif")));

  // The port is also refused when the address is the source itself.
  EXPECT_THAT(Import(gopher), EndsWith("=> -903"));
  EXPECT_THAT(TakeProblems(), testing::Contains(HasSubstr(GetMessageText(msg::kGopherPortNotAllowed))));
  EXPECT_THAT(server_.TakeRequests(), IsEmpty());
}

TEST_F(Sites, CancelStopsTransfersPicturesAndPauses) {
  server_.ServeStalled("/slow");
  server_.Serve("/picture", "<a href=#end>a</a><table><td>b<img src=slow>c<p id=end>");
  server_.Serve("/link", "<a href=picture>a</a>");
  server_.Serve("/two", "<a href=fine>1</a><a href=slow>2</a>"), server_.Serve("/fine", "fine");
  CancelAt("Received 7 bytes");
  // The start page is still incomplete, so there is nothing to write.
  EXPECT_EQ(Fetch("/slow"), " => -906");
  // The import stops at the picture, and 'c' is lost. The open table is still ended and the target
  // 'A#end' is still written, because the jump at the top already refers to it.
  EXPECT_EQ(Fetch("/picture"),
            "AT('#A') JUMP('A#end') 'a' END_LINK END_PARA TABLE ROW CELL 'b' ENABLE "
            "END_TABLE({columns=[-10000]}) AT('A#end') => -906");
  // Pages that have arrived completely are written, and the link to the unfinished one becomes a
  // web link.
  EXPECT_EQ(Fetch("/two"),
            "ENABLE AT('#A') JUMP('#B') '1' END_LINK WEB('~/slow') '2' END_LINK | AT('#B') 'fine' => -906");
  CancelAt("Waiting for");
  // The pause of 900 must be interrupted while it lasts. If cancelling took effect only
  // afterwards, this test would hang.
  EXPECT_EQ(Fetch("/link", "RequestInterval=900"), "ENABLE AT('#A') WEB('~/picture') 'a' END_LINK => -906");
}

TEST_F(Sites, WarnsAboutReplacedCharacters) {
  // Neither character can be represented in the output. Each becomes one question mark, also the
  // emoji, which needs two units in UTF-16, and the message gives their number, 2.
  EXPECT_EQ(ImportPage("中a&#x1F600;"), "AT('#A') '?a?'");
  EXPECT_THAT(TakeProblems(), ElementsAre(HasSubstr("HTML:3108 2 ")));
}

TEST_F(Sites, WarnsOnlyAboutSkippedDrawingsWithText) {
  EXPECT_EQ(ImportPage("a<svg><path d='M0 0'/></svg><svg><text x=1>word</text></svg>b"), "AT('#A') 'ab'");
  EXPECT_THAT(TakeProblems(), ElementsAre(HasSubstr("HTML:3104")));
  // The inner </svg> doesn't end the outer drawing, so the word after it still belongs to a
  // drawing and causes the warning.
  ImportPage("a<svg><svg><path/></svg><text>word</text></svg>");
  EXPECT_THAT(TakeProblems(), ElementsAre(HasSubstr("HTML:3104")));
  // The drawing is closed before <text>, so that element is outside and no text was skipped.
  ImportPage("a<svg><path/></svg>b <text>");
  EXPECT_THAT(TakeProblems(), IsEmpty());
  std::string endless;
  while (endless.size() < 400'000) endless += "<svg>";
  // The page has 80,000 nested drawings without an end tag. If every start tag caused a search
  // through the rest of the page, the time would grow with the square of the length. clock()
  // measures processor time, so waiting doesn't count.
  const clock_t start = clock();
  ImportPage(endless);
  EXPECT_LT(clock() - start, 15 * CLOCKS_PER_SEC);
}

TEST_F(Sites, AppliesSizeLimits) {
  server_.Serve("/", "<a href=large>1</a><a href=small>2</a><a href=last>3</a>");
  // The three linked pages have 3000, 1001 and 1000 bytes, and just the second is imported. /last
  // is left out although it is the shortest download, so its size as received isn't what decides.
  server_.Serve("/large", std::string(3000, 'a'));
  server_.Serve("/small", "b" + std::string(1000, ' '));
  server_.Serve("/last", std::string(1000, 'c'));
  EXPECT_THAT(
      Fetch("/", "CheckFileSize=1;MaxObject=2;MaxOutput=2"),
      EndsWith(
          "WEB('~/large') '1' END_LINK JUMP('#B') '2' END_LINK WEB('~/last') '3' END_LINK | AT('#B') 'b'"));
  EXPECT_THAT(TakeProblems(), testing::Contains(HasSubstr("HTML:3101")));
}

TEST_F(Sites, DefinesSupportedPicturesOnce) {
  WriteTestFile("dot.gif", kGif), WriteTestFile("fake.png", "<svg>");
  // The first two addresses name one file and must share one object. A usemap without a matching
  // map is ignored. fake.png is judged by its content, not by its extension. The last two have no
  // usable picture and no alternative text, so they leave nothing.
  const std::string page =
      "<img src=dot.gif><img src=./dot.gif usemap=#none width=20> <img src=fake.png alt='a  b'>"
      "<img src=missing.gif alt=c><img src='data:image/gif,x' alt=''><img>";
  // A width of 20 pixels gives 300, which is 15 units per pixel. The missing height follows from
  // the shape of the picture, which is as high as it is wide. Spaces in the alternative text are
  // reduced to one.
  EXPECT_EQ(ImportPage(page),
            "DEFINE_OBJECT('Obj:A', {file='/dot.gif' originalFile='/dot.gif' type='gif' handler='Picture') "
            "AT('#B') OBJECT('Obj:A', {}) OBJECT('Obj:A', {width=300 height=300}) ' [a b][c]'");
  const std::vector<std::string> complaints = TakeProblems();
  for (const std::string& picture : {"/missing.gif (" + GetMessageText(msg::kNoSuchFile),
                                     "/fake.png (" + GetMessageText(msg::kUnreadablePictureFormat)})
    EXPECT_THAT(complaints, testing::Contains(AllOf(HasSubstr("Warning"), HasSubstr(picture))));
  ImportPage(page);
  // The missing picture has already been reported.
  EXPECT_THAT(TakeProblems(), Each(testing::Not(HasSubstr("HTML:3105"))));
  EXPECT_EQ(ImportPage("<img src=dot.gif alt=a>", "InlineImages=0"), "AT('#A') '[a]'");
  // This answer means that the object can be used as it is: the expected codes refer to it without
  // a DEFINE_OBJECT. A picture as the source gives a document that contains just the picture.
  printer_.getResult = [](const flt::Code& code) {
    return code.code == TF_OK_BRIXA_OBJECT ? TFERR_TAKEN_WITHOUT_DATA : 0;
  };
  EXPECT_EQ(Import("dot.gif"), "AT('#A') OBJECT('Obj:B', {})");
  // If the definition fails, the import must not refer to the object and uses the alternative
  // text.
  printer_.getResult = [](const flt::Code& code) {
    return code.code == TF_DEFINE_BRIXA_OBJECT ? TFERR_NOT_MADE : 0;
  };
  EXPECT_THAT(ImportPage("<img src=dot.gif alt=a>"), EndsWith("'[a]'"));
}

TEST_F(Sites, FindsPicturesAndTheirSizes) {
  fs::create_directory("d");
  // the first bytes of a picture with 4000 x 2000 pixels
  WriteTestFile("d/photo.jpg", std::string("\xFF\xD8\xFF\xE0\0\2\xFF\xC0\0\x11\x08\x07\xD0\x0F\xA0\3", 16));
  WriteTestFile("d/dot.gif", kGif), WriteTestFile("other.gif", kGif + ' ');
  // The first `src` is a placeholder, so `data-src` is used, and its copy in <noscript> isn't
  // shown a second time. The second picture has a usable `src`, so gone.gif is ignored.
  const std::string codes = ImportPage(
      "<base href=d/><img src='data:image/gif,x' data-src=photo.jpg height=100><noscript><img src=photo.jpg>"
      "</noscript><img src=dot.gif data-src=gone.gif style='width:2em;height:auto' height=9><img src=dot.gif "
      "style='width:50%'>");
  // A height of 100 for 4000 x 2000 pixels gives 200 x 100, or 3000 x 1500 units. The style wins
  // over the attribute: 2em are 32 pixels or 480 units, and the automatic height follows. A width
  // in percent gives no fixed size.
  EXPECT_THAT(codes, ContainsRegex("OBJECT.'Obj:.', .width=3000 height=1500.. .*OBJECT.'Obj:.', .width=480 "
                                   "height=480.. OBJECT.'Obj:.', ...$"));
  // gone.jpg and blank.gif don't exist. With densities, 1x is preferred to 2x. With widths, 900w
  // is chosen over the small 300w and the very large 9000w.
  for (const char* attributes : {"src=blank.gif data-src=photo.jpg", "srcset='photo.jpg 1x, gone.jpg 2x'",
                                 "src='data:,' data-srcset='gone.jpg 300w,photo.jpg 900w, gone.jpg 9000w'"}) {
    const std::string page =
        "<base href=d/><img " + std::string(attributes) + "><noscript><img src=photo.jpg>";
    // The pattern ends with a single OBJECT, so the picture in <noscript> must not be added again.
    EXPECT_THAT(ImportPage(page), ContainsRegex("'[^']*/photo.jpg'.* AT[^ ]* OBJECT[^)]*\\)$")) << attributes;
  }
  // In a saved page, `data-src` can be outdated.
  EXPECT_THAT(ImportPage("<base href=d/><img src=photo.jpg#pixel data-src=gone.jpg>"),
              HasSubstr("/photo.jpg'"));
  // The base address leads to a server that doesn't answer, but the picture is found on disk.
  EXPECT_THAT(ImportPage("<base href=http://127.0.0.1:1/><img src=other.gif>"), HasSubstr("/other.gif"));

  // The camera was held upright, so the photo is 2000 pixels wide.
  std::string upright = Get("d/photo.jpg");
  // The block has to follow the first two bytes, which open the file. The suffix s is needed
  // because the block contains zero bytes, at which an ordinary literal would end.
  upright.insert(2,
                 "\xFF\xE1\0\x22"
                 "Exif\0\0MM\0*\0\0\0\x08\0\1\x01\x12\0\3\0\0\0\1\0\6\0\0\0\0\0\0"s);
  WriteTestFile("upright.jpg", upright);
  // The width of 100 gives a height of 200, or 1500 x 3000 units. When both sizes are given, they
  // are used even if they distort the picture. The full size would be 30000 x 60000 units, which
  // is reduced to 11520 x 23040 in the same proportion.
  for (const auto& [size, expected] : {std::pair("width=100", "width=1500 height=3000"),
                                       {"width=1000 height=500", "width=15000 height=7500"},
                                       {"", "width=11520 height=23040"},
                                       {"width=2000 height=4000", "width=11520 height=23040"}})
    EXPECT_THAT(ImportPage("<img src=upright.jpg " + std::string(size) + '>'), HasSubstr(expected));
}

TEST_F(Sites, DefinesEmbeddedPicturesOnce) {
  const std::string dot =
      "<img src='data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///ywAAAAAAQABAAACAkQBADs='>";
  // The file is compared while the object is being defined, because temporary files are gone after
  // the import. The destructor checks that.
  printer_.getResult = [](const flt::Code& code) {
    if (code.code == TF_DEFINE_BRIXA_OBJECT) {
      EXPECT_EQ(Get(code.NumberAs<FLTOBJECTDEF>()->file), kGif);
    }
    return 0;
  };
  // The same data twice gives one definition and two uses. An embedded picture has no file name,
  // so it is called picture.gif after its type.
  EXPECT_THAT(ImportPage(dot + dot + "b<img alt=a src='data:image/svg+xml,<svg/>'>"),
              ContainsRegex("^DEFINE_OBJECT..Obj:A', .file='[^']*' originalFile='picture.gif' type='gif' "
                            "handler='Picture'. AT..#B.. OBJECT..Obj:A', ... OBJECT..Obj:A', ... 'b.a.'$"));
  EXPECT_THAT(TakeProblems(),
              ElementsAre(HasSubstr("data:image/svg+xml (" + GetMessageText(msg::kUnreadablePictureFormat))));
}

TEST_F(Sites, ConvertsImageMapsToHypergraphics) {
  server_.Serve("/dot.gif", kGif, "image/gif");
  server_.Serve(
      "/",
      "<a id=x href=#x>a<img src=dot.gif usemap=#M>b</a><map name=m><area shape=circle coords='10, 20 15' "
      "href='#x'>"
      "<area coords=1,2,3,4><area shape=oval coords=1,2,3,4 href=#><area coords=1,2,3 href=#>"
      "<area shape=POLY coords=1,2,3,4,5,6,7 href='http://h:8/?a#b'><area coords=1,2,3,4 href=/></map>");
  // When asked about the object, the output chooses the file, which is empty until then. The
  // import writes the hypergraphic to that path and the picture beside it, as map.hgx.gif.
  printer_.getResult = [](const flt::Code& code) {
    if (code.code != TF_OK_BRIXA_OBJECT) return 0;
    EXPECT_EQ(flt::ToStringView(code.NumberAs<FLTOBJECTDEF>()->file), "");
    code.NumberAs<FLTOBJECTDEF>()->file = "map.hgx";
    return 0;
  };
  // The jump ends before the picture, since the picture's areas have links of their own.
  EXPECT_THAT(Fetch("/"), EndsWith("{file='map.hgx' originalFile='dot.gif' type='hgx' "
                                   "handler='HyperGraphic') END_LINK OBJECT('Obj:B', {}) 'b'"));
  // The circle at 10, 20 with radius 15 becomes its bounding box -5,5,25,35. The polygon loses its
  // unpaired seventh number. Areas without an address, with an unknown shape or with too few
  // numbers are left out. The name of the map is found although its case differs.
  EXPECT_EQ(ShortenIds(Get("map.hgx")),
            "BRIXAHG2\r\n<IMG SRC=\"map.hgx.gif\">\r\n"
            "<AREA SHAPE=ELLIPSE COORDS=\"-5,5,25,35\" HREF=\"Jump?A\\#x\">\r\n"
            "<AREA SHAPE=POLYGON COORDS=\"1,2,3,4,5,6\" HREF=\"Web?http\\://h\\:8/\\?a\\#b\">\r\n"
            "<AREA SHAPE=RECT COORDS=\"1,2,3,4\" HREF=\"Jump?\\#A\">\r\n");
  EXPECT_EQ(Get("map.hgx.gif"), kGif);

  const std::string map =
      " usemap=#m width=200 height=100><map name=m><area coords=-10,0,100,5 href=#></map>";
  server_.Serve("/reduced", "<img src=dot.gif" + map);
  EXPECT_THAT(Fetch("/reduced"), HasSubstr("{width=3000 height=1500}"));
  // The map is drawn for 200 x 100 pixels and not for the picture's own size, so the areas are
  // written in percent: -10 of 200 is -5%, 100 of 200 is 50%, and 5 of 100 is 5%.
  EXPECT_THAT(Get("map.hgx"), HasSubstr("COORDS=\"-5.00%,0.00%,50.00%,5.00%\""));

  std::string sizes;
  // Each width would need a hypergraphic of its own. The additional picture at the end repeats
  // width 1.
  for (int width = 1; width <= 52; ++width)
    sizes += "<img src=dot.gif usemap=#m width=" + std::to_string(width) + '>';
  server_.Serve("/sizes",
                sizes + "<img src=dot.gif usemap=#m width=1><map name=m><area coords=1,2,3,4 href=#></map>");
  const std::string codes = Fetch("/sizes");
  size_t mapCount = 0;
  for (size_t at = 0; (at = codes.find("'HyperGraphic'", at)) != codes.npos; ++at) ++mapCount;
  // At most 50 hypergraphics are made from one picture here, although 52 sizes occur. Width 52 is
  // still shown at its size, 52 * 15 = 780.
  EXPECT_EQ(mapCount, 50u);
  EXPECT_THAT(codes, HasSubstr("{width=780 height=780}"));

  // the first bytes of a picture with 65,536 x 65,536 pixels
  server_.Serve("/huge.png", "\x89PNG\r\n\x1A\n\0\0\0\x0DIHDR\0\1\0\0\0\1\0\0"s, "image/png");
  // The number of pixels is 2 to the power of 32, one more than fits into 32 bits. Such a picture
  // is imported as an ordinary one, without its map.
  server_.Serve("/large", "<img src=huge.png" + map);
  EXPECT_THAT(Fetch("/large"), HasSubstr("handler='Picture'"));
}

TEST_F(Sites, CopiesOtherFilesWithoutReplacingExistingOnes) {
  // Decoded, the name contains "../", "..\", a dot, a line feed and a quotation mark. All of these
  // have to disappear, so that the file stays in BinaryDir and the quoted command isn't broken.
  // What remains is ab.pdf.
  const std::string path = "/..%2F..%5C.a%0A%22b.pdf";
  server_.Serve(path, "%PDF", "application/pdf");
  server_.Serve("/tune", "la", "audio/basic");
  EXPECT_EQ(Fetch(path, "BinaryLinks=1;BinaryDir=kept"),
            "AT('#A') PROGRAM_LINK({style='Program' command='\"/kept/ab.pdf\"') 'ab.pdf' END_LINK");
  EXPECT_EQ(Get("kept/ab.pdf"), "%PDF");
  // A copied file must not be executable.
  EXPECT_NE(access("kept/ab.pdf", X_OK), 0);
  WriteTestFile("kept/ab.pdf", "mine");
  // The name is taken by another file, which must keep its content. The data goes into the output
  // instead of the folder.
  EXPECT_THAT(Fetch(path, "BinaryLinks=1;BinaryDir=kept"), HasSubstr("DATA_LINK"));
  EXPECT_EQ(Get("kept/ab.pdf"), "mine");
  // The address has no extension, so the type sent by the server becomes the handler. UrlNote=1
  // adds a note before the document.
  EXPECT_THAT(
      Fetch("/tune", "BinaryLinks=1;BinaryDir=kept;UrlNote=1"),
      ContainsRegex(
          "className='Data'.*handler='audio/basic'.*END_NOTE AT.'#A'. DATA_LINK.'Obj:A'. '~/tune' END_LINK"));
}

}  // namespace
}  // namespace html
