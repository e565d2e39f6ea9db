/*
 * Checks what program links and web links resolve to, using small files created under the current
 * working directory. Each case pairs a link with one line of text that describes the expected
 * kind, target and arguments, so a single string comparison covers the whole result. Nothing is
 * launched.
 */
#include "reader/view/launch/external_link_target.h"

#include <fstream>

#include "platform/program_launcher.h"
#include "platform/test_folder.h"

namespace reader {
namespace {

namespace fs = std::filesystem;

// The base class is constructed first, then the folder paths below, and only then the constructor
// body that creates the files in them.
class Launches : public platform::TestFolder {
 protected:
  Launches() {
    fs::create_directories(books_ + "/Docs");
    Make(books_ + "/Docs/Übung 1.txt", "text");
    // The name contains "%25" and "#" literally. Decoded as a URL, it would be cut at "#" and
    // become "100% ", so it is found only if the undecoded text is tried too.
    Make(books_ + "/Docs/100%25 #1.txt", "text");
    Make(books_ + "/manual.pdf", "%PDF");  // marked as executable, like all files on a CD
    Make(books_ + "/tool", "#!/bin/sh");
    // This file is outside both infobase folders, so a plain "nearby" must stay missing.
    Make("nearby", "#!/bin/sh");
    Make("manual.pdf", "another manual");
    fs::create_directory("notes");
    // The first name also exists in `books_`, which is searched earlier. The second exists only
    // here, so finding it proves that the search goes on to the second folder.
    for (const char* name : {"notes/manual.pdf", "notes/mine.txt"}) Make(name, "text");
  }

  static void Make(const std::string& path, const char* text) {
    std::ofstream(path) << text;
    // Every file becomes executable, so only the first bytes, such as "#!", can make one a
    // program.
    fs::permissions(path, fs::perms::owner_all);
  }

  static std::string DescribeTarget(const ExternalLinkTarget& launch) {
    // Indexed by `Kind`, so the order must match the enum: `kMissing` is 1 and gives "missing".
    constexpr const char* kKinds[] = {"refused", "missing", "program", "file", "address", "unusual"};
    std::string description = kKinds[launch.kind] + (launch.target.empty() ? "" : " " + launch.target);
    for (const std::string& argument : launch.arguments) description += "|" + argument;
    return description;
  }

  // The blanks and quotation marks would break a command line that was split after replacing "%%".
  const std::string books_ = fs::current_path() / "my \"own\" books";
  const std::string notes_ = fs::current_path() / "notes";
  const std::string library_ = fs::current_path().filename();  // contains both folders
  // Must be declared after `books_` and `notes_`, because members are initialized in the order of
  // declaration.
  const LinkFolders folders_{{books_, notes_}, "/opt/reader"};
};

TEST_F(Launches, ResolveProgramLinks) {
  // Some literals are split after "\xFC" or "\xDC" because the "b" that follows would otherwise
  // count as another hexadecimal digit.
  const std::pair<std::string, std::string> cases[] = {
      {"\"%%tool\"  -x %%new.txt \"a b\" %?x 5% %",
       "program " + books_ + "/tool|-x|" + books_ + "/new.txt|a b|/opt/reader/x|5%|%"},
      {"TOOL %%docs\\\xFC"
       "bung ; $(x)",
       "program " + books_ + "/tool|" + books_ + "/docs\\übung|;|$(x)"},
      {"tool \"%%docs\\\xDC"
       "bung 1.TXT\"",
       "program " + books_ + "/tool|" + books_ + "/Docs/Übung 1.txt"},
      {"sh -c x", "program " + platform::FindProgram("sh") + "|-c|x"},
      {"nearby", "missing nearby"},
      {"tool %%mine.txt", "program " + books_ + "/tool|" + notes_ + "/mine.txt"},
      {"./nearby", "missing ./nearby"},
      {"D:\\BOOKS\\MANUAL.PDF ignored", "file " + books_ + "/manual.pdf"},
      {"\"/home/ann/books/docs/\xDC"
       "bung 1.txt\"",
       "file " + books_ + "/Docs/Übung 1.txt"},
      {"/home/ann/none.pdf", "missing /home/ann/none.pdf"},
      {"/home/ann/" + library_ + "/notes/manual.pdf", "file " + notes_ + "/manual.pdf"},
      {"/home/ann/" + library_ + "/manual.pdf", "file " + books_ + "/manual.pdf"},
      {"/home/ann/" + library_ + "/nearby", "program " + (fs::current_path() / "nearby").string()},
      {"  ", "refused"},
      {"\"\" x", "refused"},
  };
  for (const auto& [line, description] : cases)
    EXPECT_EQ(DescribeTarget(ResolveProgramLink(line, folders_)), description) << line;
}

TEST_F(Launches, ResolveWebLinks) {
  // For relative links, the undecoded text is tried first, but a missing file is reported by its
  // decoded name: "new%20form.txt" gives "new form.txt".
  const std::pair<std::string, std::string> cases[] = {
      {" HTTPS://a.example/x y ", "address HTTPS://a.example/x y"},
      {"mailto:a@b.example", "address mailto:a@b.example"},
      {"www.a.example:80/\xE4", "address http://www.a.example:80/ä"},
      {"ssh://a.example", "unusual ssh://a.example"},
      {"--remote=x", "refused"},
      {" -x:y", "refused"},
      {"http://a.example/\n", "refused"},
      {"", "refused"},
      {"tool", "file " + books_ + "/tool"},
      {"./docs/%C3%9Cbung%201.txt#top", "file " + books_ + "/Docs/Übung 1.txt"},
      {"Docs\\100%25 #1.txt", "file " + books_ + "/Docs/100%25 #1.txt"},
      {"C:\\x\\manual.pdf", "file " + books_ + "/manual.pdf"},
      {"mine.txt", "file " + notes_ + "/mine.txt"},
      {"new%20form.txt", "missing new form.txt"},
      {"FILE://" + books_ + "/Docs/%C3%9Cbung%201.txt#top", "file " + books_ + "/Docs/Übung 1.txt"},
      {"file:///C:/x/manual.pdf", "file " + books_ + "/manual.pdf"},
      {"file:///home/ann/docs/%C3%9Cbung%201.txt#top", "file " + books_ + "/Docs/Übung 1.txt"},
      {"file:///home/ann/manual.pdf", "file " + books_ + "/manual.pdf"},
      {"/home/ann/docs/100%25 #1.txt", "file " + books_ + "/Docs/100%25 #1.txt"},
      {"file:///home/ann/" + library_ + "/notes/manual.pdf", "file " + notes_ + "/manual.pdf"},
      {"file:///home/ann/", "missing /home/ann/"},
      {"file://server/manual.pdf", "missing //server/manual.pdf"},
      {"file:/none%", "missing /none%"},
  };
  for (const auto& [address, description] : cases)
    EXPECT_EQ(DescribeTarget(ResolveWebLink(address, folders_)), description) << address;
}

}  // namespace
}  // namespace reader
