/*
 * Runs `Draft` on real files and compares the whole folder tree before and after. Files are
 * written where `Place` says, and then `Commit` or `Keep` decides where they end up. `Everything`
 * turns the tree into one line of text, so a leftover draft folder fails a test just as wrong
 * content does. Paths are relative, so the tests need the test folder as the current directory.
 */
#include "platform/draft.h"

#include <gtest/gtest.h>

#include <fstream>

#include "platform/file.h"
#include "platform/test_folder.h"

namespace platform {
namespace {

namespace fs = std::filesystem;

class DraftTest : public TestFolder {
 protected:
  static void Put(const std::string& path, const std::string& word) { std::ofstream(path) << word; }
  static void Write(Draft& draft, const std::string& path) {
    std::string place;
    ASSERT_EQ(draft.Place(path, &place), 0);
    // A different place means that the old file stays untouched until `Commit`.
    ASSERT_NE(place, path);
    Put(place, "new");
  }
  static std::string Everything() {
    // The map sorts the names, because the iterator's order is unspecified. Folders yield no word
    // and so appear without "=".
    std::map<std::string, std::string> files;
    for (const auto& entry : fs::recursive_directory_iterator(".")) {
      std::string word;
      std::ifstream(entry.path()) >> word;
      files[entry.path().string().substr(2)] = word;
    }
    std::string text;
    for (const auto& [name, word] : files) text += name + (word.empty() ? "" : '=' + word) + ' ';
    return text;
  }
};

TEST_F(DraftTest, AllFilesTakeTheirPlacesOrNone) {
  fs::create_directory("pictures");
  for (const char* old : {"book", "notes", "pictures/1", "pictures/2"}) Put(old, "old");
  fs::permissions("notes", fs::perms(0640));
  const std::string before = Everything();
  const auto write = [&](Draft& draft) {
    // "pictures/1" is replaced and "pictures/3" is new, while "pictures/2" is left out and must
    // survive.
    for (const char* file : {"book", "notes", "pictures/1", "pictures/3"}) Write(draft, file);
    std::string place;
    // Placing a file twice is allowed. Here it serves to find the draft folder, whose further
    // contents `Commit` must move as well.
    ASSERT_EQ(draft.Place("book", &place), 0);
    fs::create_directories(fs::path(place).parent_path() / "more/data");
    Put(fs::path(place).parent_path() / "more/data/x", "new");
  };
  // Covers both the first file, which `Commit` puts in place last, and a later one.
  for (const char* busy : {"book", "notes"}) {
    Draft draft;
    write(draft);
    CFile reader;
    ASSERT_EQ(reader.TryOpen(kOpenShared, busy), 0);
    EXPECT_EQ(draft.Commit(), kSharingViolation);
    EXPECT_EQ(Everything(), before);
    std::string place;
    // The reader is still open, so now `Place` itself refuses; in `write` nobody had the file open
    // yet.
    EXPECT_EQ(draft.Place(busy, &place), kSharingViolation);
  }
  Draft draft;
  write(draft);
  EXPECT_EQ(draft.Commit(), 0);
  EXPECT_EQ(Everything(),
            "book=new more more/data more/data/x=new notes=new pictures pictures/1=new pictures/2=old "
            "pictures/3=new ");
  EXPECT_EQ(fs::status("notes").permissions(), fs::perms(0640));
}

TEST_F(DraftTest, WhatAKilledProgramHasLeftGoesAfterADayButNoOldFile) {
  const auto leave = [](const std::string& folder, const char* file, int hours) {
    fs::create_directory(folder);
    fs::permissions(folder, folder == "~newspaper" ? fs::perms(0755) : fs::perms::owner_all);
    Put(folder + "/" + file, "x");
    // The times are set after `Put`, since creating a file renews the time of its folder.
    for (const std::string& path : {folder + "/" + file, folder})
      fs::last_write_time(path, fs::file_time_type::clock::now() - std::chrono::hours(hours));
  };
  leave("~newAbCd12", "book", 48);
  leave("~newAbCd13", "book", 12);
  leave("~newAbCd14", "book~old", 48);
  // The name has as many characters as the drafts' names, but the folder is open to others (0755),
  // so it must stay despite its age.
  leave("~newspaper", "book", 48);
  Draft draft;
  Write(draft, "book");
  EXPECT_EQ(draft.Commit(), 0);
  EXPECT_EQ(Everything(),
            "book=new ~newAbCd13 ~newAbCd13/book=x ~newAbCd14 ~newAbCd14/book~old=x ~newspaper "
            "~newspaper/book=x ");
}

TEST_F(DraftTest, WhatIsKeptTakesNothingsPlace) {
  Put("book", "old");
  Put("rest", "old");
  Draft draft;
  Write(draft, "book");
  // "rest" is taken, so the folder gets a number. Afterwards the draft is empty, and a second
  // `Keep` gives an empty path.
  EXPECT_EQ(draft.Keep("rest"), folder_ + "/rest 2");
  EXPECT_EQ(Everything(), "book=old rest=old rest 2 rest 2/book=new ");
  EXPECT_EQ(draft.Keep("rest"), "");
  std::string place;
  EXPECT_EQ(draft.Place("missing/book", &place), 0);
  EXPECT_EQ(place, "missing/book");
}

}  // namespace
}  // namespace platform
