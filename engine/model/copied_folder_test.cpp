// A folder with an infobase (the book) and its shadow (a reader's notes) is copied. Then the book in one of
// the two folders is replaced by a different edition.
#include <fstream>

#include "engine/model/test_records.h"

namespace engine {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;

// The tests work with relative paths in the current folder. Each one calls `MakeFolders` or builds
// its own folders, then moves or copies files and checks which book the notes open with. The text
// of the single record tells the editions apart.
class CopiedFolder : public RecordsTest {
 protected:
  // Creates a book and its notes in the folder "2026". The folder "editions" contains other editions of the
  // book, one with a lower and one with a higher version.
  void MakeFolders(const std::string& passPhrase = "") {
    // Deleting the folders first lets a test call this repeatedly. "2027" stays empty until a test
    // copies something into it.
    for (const char* folder : {"2026", "2027", "editions"}) {
      fs::remove_all(folder);
      fs::create_directory(folder);
    }
    tagTAVCREATEOPTIONSA options = CreateOptions();
    options.encryption = passPhrase.empty() ? 0 : 2;
    // `copy` adds no terminating zero. The limit leaves the last byte of the field untouched.
    passPhrase.copy(options.passPhrase, sizeof options.passPhrase - 1);
    tagSRVTAV* book = CreateSaved("2026/law.tav", &options);
    id = Write(book, {}, "first");
    Commit(book);
    Srv_CloseInfobase(book);
    // The copy is made after the first commit. One more commit gives "lower" two in total, while
    // the book in "2026" gets four and "higher", copied from that, five. This is what makes their
    // versions lower and higher.
    fs::copy_file("2026/law.tav", "editions/lower.tav");
    Edit("editions/lower.tav", {"lower"}, passPhrase);
    Edit("2026/law.tav", {"1", "2", "2026"}, passPhrase);
    fs::copy_file("2026/law.tav", "editions/higher.tav");
    Edit("editions/higher.tav", {"higher"}, passPhrase);

    book = Open("2026/law.tav", 1, passPhrase);
    options = CreateOptions(TAVCREATE_SHADOW);
    // The notes are created when the book has the text "2026", and next to it, so this is the book
    // they belong to.
    Srv_CloseInfobase(CreateSaved("2026/notes.sdw", &options, book));
    Srv_CloseInfobase(book);
  }
  // Rewrites the record `id`, which exists in every edition because all are copies of one file.
  // Each text is committed separately, so that each raises the version.
  void Edit(const char* file, const std::vector<std::string>& texts, const std::string& passPhrase) {
    tagSRVTAV* book = Open(file, 2, passPhrase);
    ASSERT_EQ(result, 0) << error;
    for (const std::string& text : texts) {
      Rewrite(book, id, text);
      Commit(book);
    }
    Srv_CloseInfobase(book);
  }
  // Fails if the target exists, so "2027" must not contain notes yet.
  static void CopyNotes() { fs::copy_file("2026/notes.sdw", "2027/notes.sdw"); }
  static void CopyEdition(const std::string& edition) {
    fs::copy_file("editions/" + edition, "2027/law.tav", fs::copy_options::overwrite_existing);
  }
  std::string FindMaster(tagSRVTAV* tav) {
    tagBRIXASRVINFO info{};
    info.size = sizeof info;
    EXPECT_EQ(Srv_GetInfo(tav, &info, &version, error), 0) << error;
    return info.masterLocator;
  }
  // Returns an empty string for a missing file. The test of the cases below relies on this.
  static std::string ReadFile(const char* path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
  }

  STAVID id{};
};

TEST_F(CopiedFolder, UsesBookInSameFolder) {
  // Each case changes the folders after `MakeFolders` and names the text that the notes must show.
  // "an older one" and the last case both put the lower edition beside the notes, but in the last
  // one the notes were moved, not copied, and must keep using the book in "2026".
  const struct {
    const char* name;
    std::function<void()> prepare;
    const char* text;
    const char* notes = "2027/notes.sdw";
  } cases[] = {
      {"a newer edition", [] { CopyNotes(), CopyEdition("higher.tav"); }, "higher"},
      {"an older one", [] { CopyNotes(), CopyEdition("lower.tav"); }, "lower"},
      {"a copy on another computer", [] { CopyNotes(), CopyEdition("higher.tav"), fs::remove_all("2026"); },
       "higher"},
      {"a link to the notes",
       [] {
         // The target of the link is relative to the folder of the link. There is no "law.tav" in
         // "editions", so the book must be looked for beside the file that the link leads to.
         CopyNotes(), CopyEdition("higher.tav"), fs::create_symlink("../2027/notes.sdw", "editions/link.sdw");
       },
       "higher", "editions/link.sdw"},
      {"another book",
       [this] {
         CopyNotes();
         // This book was created separately, so it has the right name but is no edition of the
         // other one.
         Srv_CloseInfobase(CreateSaved("2027/law.tav"));
       },
       "2026"},
      {"an empty file", [] { CopyNotes(), std::ofstream("2027/law.tav"); }, "2026"},
      {"half a download",
       [] {
         CopyNotes(), CopyEdition("higher.tav");
         fs::resize_file("2027/law.tav", fs::file_size("2027/law.tav") / 2);
       },
       "2026"},
      {"no book", CopyNotes, "2026"},
      {"notes of one's own, and an old copy of the book",
       [] { fs::rename("2026/notes.sdw", "2027/notes.sdw"), CopyEdition("lower.tav"); }, "2026"},
  };
  for (const auto& [name, prepare, text, notes] : cases) {
    SCOPED_TRACE(name);
    MakeFolders();
    prepare();
    // Empty if the case has removed or moved the original notes. Then there is nothing to delete
    // below.
    const std::string original = ReadFile("2026/notes.sdw");
    tagSRVTAV* tav = Open(notes, 2);
    ASSERT_EQ(result, 0) << error;
    EXPECT_THAT(GetTexts(tav), ElementsAre(text));
    // The text also tells which file is expected: only "2026" starts with a 2, and the other texts
    // come from the book in "2027".
    EXPECT_THAT(FindMaster(tav), HasSubstr(*text == '2' ? "2026/law.tav" : "2027/law.tav"));

    // Changes must go to the opened copy and leave the original notes as they were, byte for byte.
    Rewrite(tav, id, "mine");
    Commit(tav);
    EXPECT_EQ(ReadFile("2026/notes.sdw"), original);
    if (!original.empty()) {
      EXPECT_EQ(platform::DeleteFile("2026/notes.sdw"), 0) << "nobody has it open";
    }
    Srv_CloseInfobase(tav);
  }
}

// On a new computer, the user's home folder often has a different name.
TEST_F(CopiedFolder, FindsBookThatWasMovedWithItsNotes) {
  // The book is in a folder below the notes, in one above them, and in a folder beside theirs.
  const std::pair<fs::path, fs::path> cases[] = {{"books/law.tav", "notes.sdw"},
                                                 {"law.tav", "my/notes/law.sdw"},
                                                 {"my/books/law.tav", "my/notes/law.sdw"}};
  for (const auto& [book, notes] : cases) {
    SCOPED_TRACE(book);
    for (const char* home : {"old", "new"}) fs::remove_all(home);
    for (const fs::path& file : {book, notes}) fs::create_directories(("old" / file).parent_path());
    tagSRVTAV* master = CreateSaved("old" / book);
    Write(master, {}, "text");
    Commit(master);
    const tagTAVCREATEOPTIONSA options = CreateOptions(TAVCREATE_SHADOW);
    Srv_CloseInfobase(CreateSaved("old" / notes, &options, master));
    Srv_CloseInfobase(master);
    // From now on no path that starts with "old" exists, but the way from the notes to the book is
    // unchanged.
    fs::rename("old", "new");

    tagSRVTAV* tav = Open("new" / notes);
    ASSERT_EQ(result, 0) << error;
    EXPECT_THAT(GetTexts(tav), ElementsAre("text"));
    EXPECT_THAT(FindMaster(tav), HasSubstr(("new" / book).string()));
    Srv_CloseInfobase(tav);
  }
}

TEST_F(CopiedFolder, DoesNotUseOldCopyInsteadOfMissingBook) {
  MakeFolders();
  fs::create_directories("home/notes");
  fs::rename("2026/notes.sdw", "home/notes/notes.sdw");
  // An older edition now stands one folder above the notes, where a search for the book could come
  // across it.
  fs::copy_file("editions/lower.tav", "home/law.tav");
  fs::rename("2026", "drive that is not plugged in");
  Open("home/notes/notes.sdw");
  EXPECT_NE(result, 0);
  // The message must name the book that is missing, not the old copy.
  EXPECT_THAT(error, HasSubstr("2026/law.tav"));

  // The right book is now within "home", in a folder with its former name, and must be preferred
  // to "home/law.tav".
  fs::rename("drive that is not plugged in", "home/2026");
  tagSRVTAV* notes = Open("home/notes/notes.sdw");
  ASSERT_EQ(result, 0) << error;
  EXPECT_THAT(GetTexts(notes), ElementsAre("2026"));
  Srv_CloseInfobase(notes);
}

// The user must be asked for the pass phrase of the book in the same folder, even while the book in the other
// folder is open.
TEST_F(CopiedFolder, AsksForPassPhraseOfBookInSameFolder) {
  MakeFolders("secret");
  CopyNotes();
  CopyEdition("higher.tav");
  tagSRVTAV* book = Open("2027/law.tav", 3, "secret");
  ASSERT_EQ(Srv_ChangePassPhrase(book, "secret", "new", &version, error), 0) << error;
  Commit(book);
  Srv_CloseInfobase(book);
  // This handle stays open during the rest of the test. "secret" still fits this book, but no
  // longer the one in "2027".
  Open("2026/law.tav", 1, "secret");
  ASSERT_EQ(result, 0) << error;

  Open("2027/notes.sdw", 1, "secret");
  EXPECT_NE(result, 0);
  EXPECT_THAT(error, HasSubstr("2027/law.tav"));
  // With the last argument, the notes open in spite of the wrong pass phrase, so that the test can
  // ask which book they need.
  tagSRVTAV* alone = Open("2027/notes.sdw", 1, "secret", 1);
  EXPECT_THAT(FindMaster(alone), HasSubstr("2027/law.tav"));
  Srv_CloseInfobase(alone);
  // Once the book in "2027" is open with its new pass phrase, the notes open with "secret".
  Open("2027/law.tav", 1, "new");
  tagSRVTAV* notes = Open("2027/notes.sdw", 1, "secret");
  ASSERT_EQ(result, 0) << error;
  EXPECT_THAT(GetTexts(notes), ElementsAre("higher"));
}

}  // namespace
}  // namespace engine
