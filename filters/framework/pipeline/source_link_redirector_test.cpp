/*
 * Feeds lists of sources and link addresses to a redirector and compares the new targets as
 * strings. The first test goes through its sources in build order, because answers depend on
 * earlier calls: a link to a later source fixes a name that this source must then supply. The
 * second test creates real files and a new redirector for each link, since there the answer
 * depends on which folder contains the file.
 */
#include "filters/framework/pipeline/source_link_redirector.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "platform/test_folder.h"

namespace framework {
namespace {

class SourceLinkRedirectorTest : public platform::TestFolder {
 protected:
  // Returns the new target of a link. "->" is before the name of a destination.
  static std::string Redirect(SourceLinkRedirector& links, const std::string& address) {
    // An empty string stands for a link that stays as it is.
    const auto link = links.Redirect(address);
    return !link ? "" : (link->isJump ? "->" : "") + link->target;
  }
};

TEST_F(SourceLinkRedirectorTest, LinksToSourcesBecomeJumps) {
  const std::string url = "file://" + folder_ + "/";
  // The paths are UTF-8, where the accented letter takes two bytes; the expected destinations have
  // it as the single byte \xE9.
  SourceLinkRedirector links({{"text/C# rent.doc", true},
                              {"Caf\xC3\xA9.doc", true},
                              {"page.html", true, true},
                              {"old/caf\xC3\xA9.doc", true},
                              {"https://example.org/law.html", true, true},
                              {"notes.tmf"}},
                             "law.tav", true);
  links.BeginSource(0);
  EXPECT_EQ(links.TakeStartDestination(), "#C# rent.doc");
  EXPECT_EQ(links.TakeStartDestination(), "");
  links.AddDestination("Term", "Term (2)");
  // The current source is in "text", so "../" leads to the folder above it. A path with a drive
  // letter is matched by its file name alone, which gives no jump if two sources share the name.
  const std::pair<std::string, std::string> fromFirst[] = {
      {"C# rent.doc#term", "->Term (2)"},
      {"C:\\Users\\me\\C# rent.doc", "->#C# rent.doc"},
      {"file:///D:/page.html#a/b:c", "->#page.html#a/b:c"},
      {"D:\\caf\xE9.doc", ""},  // there are two files with this name
      {"..\\CAF\xC9.DOC#Size", "->#Caf\xE9.doc#Size"},
      {"../Caf%C3%A9.docx", "->#Caf\xE9.doc"},
      {url + "old/caf%C3%A9.doc", "->#caf\xE9.doc (2)"},
      {url + "page.html#Winter%20pears", "->#page.html#Winter pears"},
      {"../page.html", "->#page.html"},
      {"https://example.org/law.html#a", "->#law.html#a"},
      {"page.html", ""},  // another folder
      {"../notes.tmf", ""},
      {"//server/share/page.html", ""},
      {"mailto:page.html", ""},
      {"", ""},
  };
  for (const auto& [address, target] : fromFirst) EXPECT_EQ(Redirect(links, address), target) << address;

  links.BeginSource(1);
  links.TakeStartDestination();
  // The link to "#Size" above already leads to this name. No link asked for "Other", so it needs
  // no second one.
  EXPECT_EQ(links.AddDestination("Size", "Size"), "#Caf\xE9.doc#Size");
  EXPECT_EQ(links.AddDestination("Other", "Other"), "");
  links.BeginSource(2);
  EXPECT_EQ(links.TakeStartDestination(), "");
  // A web page writes its own start, so this destination gets the second name that the links above
  // use.
  EXPECT_EQ(links.AddDestination("#page.html-1", "#page.html-1"), "#page.html");
  EXPECT_EQ(links.AddDestination("page.html-1#Winter pears~01234567", "x"), "#page.html#Winter pears");
  EXPECT_EQ(links.AddDestination("next.html-2#Winter pears", "y"), "");
  links.BeginSource(3);
  // These sources have been read, so links use the stored names: "winter%20pears" finds "x"
  // despite its case, and "gone" falls back to the start.
  const std::pair<std::string, std::string> fromLast[] = {
      {"../page.html", "->#page.html-1"},
      {"../page.html#winter%20pears", "->x"},
      {"../caf\xE9.doc#size", "->Size"},
      {"../caf\xE9.doc#gone", "->#Caf\xE9.doc"},
  };
  for (const auto& [address, target] : fromLast) EXPECT_EQ(Redirect(links, address), target) << address;
}

TEST_F(SourceLinkRedirectorTest, LinksToFilesStillWorkInFolderOfInfobase) {
  std::filesystem::create_directories("book/forms");
  std::filesystem::create_directories("text");
  // "text/C" reveals a link that is wrongly cut at its "#": "C# manual.pdf" would then be found
  // beside the source and become absolute.
  for (const char* file : {"book/forms/a b.pdf", "book/www.pdf", "text/own.pdf", "text/both.pdf",
                           "book/both.pdf", "text/C", "book/C# manual.pdf"})
    std::ofstream(file) << "x";
  const std::string url = "file://" + folder_ + "/";
  const auto redirect = [&](const char* source, bool isDocument, const std::string& address,
                            bool isInfobase = true) {
    SourceLinkRedirector links({{source, isDocument}}, "book/law.tav", isInfobase);
    links.BeginSource(0);
    return Redirect(links, address);
  };
  EXPECT_EQ(redirect("text/a.doc", true, "../book/forms/A%20B.pdf#page=2"), "forms/a%20b.pdf#page=2");
  // Without "./", the name could be taken for a web address.
  EXPECT_EQ(redirect("text/a.doc", true, "..\\book\\www.pdf"), "./www.pdf");
  EXPECT_EQ(redirect("text/a.doc", true, "own.pdf"), url + "text/own.pdf");
  EXPECT_EQ(redirect("book/a.doc", true, "forms/a b.pdf"), "");
  // A bare "#" would begin a fragment, so it is written as %23.
  EXPECT_EQ(redirect("text/a.doc", true, folder_ + "/book/C# manual.pdf"), "C%23%20manual.pdf");
  for (const char* address : {"both.pdf", "gone.pdf", "C# manual.pdf", "C%23%20manual.pdf",
                              "https://example.org/own.pdf", "www.example.org"})
    EXPECT_EQ(redirect("text/a.doc", true, address), "") << address;
  for (const bool isDocument : {false, true}) {
    EXPECT_EQ(redirect("text/a", isDocument, url + "book/forms/a%20b.pdf"), "forms/a%20b.pdf");
    EXPECT_EQ(redirect("text/a", isDocument, url + "text/own.pdf"), "");
  }
  // Relative links in a flat file start in "book", which has no own.pdf, so the file beside the
  // source is used.
  EXPECT_EQ(redirect("text/a.tmf", false, "own.pdf"), url + "text/own.pdf");
  EXPECT_EQ(redirect("text/a.tmf", false, "both.pdf"), "");
  EXPECT_EQ(redirect("text/a.doc", true, url + "book/forms/a%20b.pdf", false), "");
}

}  // namespace
}  // namespace framework
