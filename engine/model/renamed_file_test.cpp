// An infobase is renamed, or its file is replaced, while somebody is editing it.
#include <fstream>

#include "common/test_message_matching.h"
#include "engine/model/api_call_locking_and_rollback.h"
#include "engine/model/test_records.h"
#include "language/enu/strings.h"
#include "platform/clock.h"
#include "platform/test_process.h"

namespace {

// Added to the real time by time() below. A test that sets it must put it back to 0, or the tests
// after it in the same process run with a shifted clock.
time_t clockOffset = 0;  // in seconds

}  // namespace

// Replaces the system clock, so that a test can set it.
time_t time(time_t* now) noexcept {
  // clock_gettime supplies the real time, because a call of time() would end up here again.
  timespec current;
  clock_gettime(CLOCK_REALTIME, &current);
  current.tv_sec += clockOffset;
  if (now) *now = current.tv_sec;
  return current.tv_sec;
}

namespace engine {
namespace {

namespace fs = std::filesystem;
using common::HasMessage;
using testing::HasSubstr;

struct Event {
  const char* what;
  std::function<void()> happens;
  // The new path of the infobase, or an empty string if nobody would find the data that is saved in its file.
  const char* newPath;
};

const Event kEvents[] = {
    {"renamed", [] { fs::rename("shelf/law.tav", "shelf/constitution.tav"); }, "shelf/constitution.tav"},
    {"renamed, with the same name for its lock file", [] { fs::rename("shelf/law.tav", "shelf/law.old"); },
     "shelf/law.old"},
    {"moved", [] { fs::rename("shelf/law.tav", "archive/law.tav"); }, "archive/law.tav"},
    {"in a renamed folder", [] { fs::rename("shelf", "board"); }, "board/law.tav"},
    {"in a renamed folder that was made anew",
     [] {
       // The old path leads to an existing folder again, but the infobase isn't in it.
       fs::rename("shelf", "board");
       fs::create_directory("shelf");
     },
     "board/law.tav"},
    {"without its link", [] { fs::remove("link.tav"); }, "shelf/law.tav"},
    {"without another hard link",
     [] {
       // The file keeps its name throughout; only its number of hard links goes up to 2 and back
       // to 1.
       fs::create_hard_link("shelf/law.tav", "shelf/twin.tav");
       fs::remove("shelf/twin.tav");
     },
     "shelf/law.tav"},
    {"deleted", [] { fs::remove("shelf/law.tav"); }, ""},
    {"thrown away",
     [] {
       // Desktop trash folders pair each entry in `files` with a .trashinfo file in `info`.
       // Without it, this would look like the move to another folder above.
       std::ofstream("Trash/info/law.tav.trashinfo") << "[Trash Info]";
       fs::rename("shelf/law.tav", "Trash/files/law.tav");
     },
     ""},
    {"thrown away with its folder",
     [] {
       std::ofstream("Trash/info/shelf.2.trashinfo") << "[Trash Info]";
       fs::rename("shelf", "Trash/files/shelf.2");
     },
     ""},
    {"replaced by another",
     [] {
       fs::rename("shelf/law.tav", "shelf/former.tav");
       fs::copy("new.tav", "shelf/law.tav");
     },
     ""},
    {"overwritten by another",
     [] { fs::copy("new.tav", "shelf/law.tav", fs::copy_options::overwrite_existing); }, ""},
    {"replaced by a copy",
     [] {
       // The contents are equal, but it is a different file. The opened one loses its only name,
       // so anything saved in it would vanish when it is closed.
       fs::copy("shelf/law.tav", "copy");
       fs::rename("copy", "shelf/law.tav");
     },
     ""},
    {"no longer behind its link",
     [] {
       fs::remove("link.tav");
       fs::create_symlink("new.tav", "link.tav");
     },
     ""},
    {"without the hard link by which it was opened",
     [] {
       // The data survive under the name twin.tav. Still, the test expects the same as for a
       // deleted file, unlike after a renaming.
       fs::create_hard_link("shelf/law.tav", "shelf/twin.tav");
       fs::remove("shelf/law.tav");
     },
     ""},
};

class RenamedFile : public RecordsTest {
 protected:
  void SetUp() override {
    RecordsTest::SetUp();
    for (const char* folder : {"shelf", "archive", "Trash", "Trash/files", "Trash/info"})
      fs::create_directory(folder);
    fs::create_symlink("shelf/law.tav", "link.tav");
    Srv_CloseInfobase(CreateSaved("new.tav"));
    tagSRVTAV* master = CreateSaved("master.tav");
    const STAVID first = Write(master, {}, "first");
    Write(master, Write(master, first, "second"), "third");
    Commit(master);
    Srv_CloseInfobase(master);
  }

  // Makes an infobase that shows "first", "second" and "third", either as a plain copy of the
  // master or as a shadow that reads them from it.
  void MakeLaw(bool isShadow) {
    tagSRVTAV* master = Open("master.tav");
    const tagTAVCREATEOPTIONSA options = CreateOptions(TAVCREATE_SHADOW);
    if (isShadow)
      Srv_CloseInfobase(CreateSaved("shelf/law.tav", &options, master));
    else
      fs::copy("master.tav", "shelf/law.tav");
    Srv_CloseInfobase(master);
  }

  // The outcome when GetOutcome finds the message that a lock file is missing. It differs from -1,
  // which stands for any other failure.
  static constexpr int kEditedByOthers = -2;
  // Returns 1 if the last call has succeeded, or 0 if its message says that the file was removed or replaced.
  int GetOutcome() {
    if (result == 0) return 1;
    for (const uint32_t gone : {msg::kRemovedOrReplaced, msg::kReplacedByAnother})
      if (common::ContainsMessage(error, gone)) return 0;
    if (common::ContainsMessage(error, msg::kMissingLockFile)) return kEditedByOthers;
    // The message is printed here because a step in another process hands back only its number.
    fprintf(stderr, "%s\n", error);
    return -1;
  }
  // Rewrites the record with the given number, counted from 0 in stored order. If the IDs can't be
  // read, the failed read decides the outcome and nothing is written.
  int Edit(size_t record, const std::string& text) {
    std::vector<STAVID> ids;
    result = RunForReading(open, &version, error, [&ids](CInfobase& infobase) {
      for (const auto& each : storage::AllItems<storage::CBRecord>(infobase.GetWorkingTransaction(), 1))
        ids.push_back(each.id);
    });
    if (result == 0) Rewrite(open, ids.at(record), text);
    return GetOutcome();
  }
  int Save() {
    result = Srv_Commit(open, nullptr, nullptr, &version, error);
    return GetOutcome();
  }
  int OpenFile(const std::string& name) {
    open = Open(folder_ + '/' + name);
    return GetOutcome();
  }
  // The 1 lets it serve as a step and be added to other outcomes, as in Edit + Save + Close == 3.
  int Close() {
    Srv_CloseInfobase(open);
    return 1;
  }
  std::vector<std::string> GetTextsInFile(const std::string& name) {
    tagSRVTAV* tav = Open(name);
    EXPECT_EQ(result, 0) << error;
    std::vector<std::string> texts = GetTexts(tav);
    Srv_CloseInfobase(tav);
    return texts;
  }
  // Searches all folders below the current one, since a lock file may have stayed behind in a
  // folder that was renamed.
  static int CountLockFiles() {
    int count = 0;
    for (const auto& file : fs::recursive_directory_iterator("."))
      count += file.path().extension().string().starts_with(".L");
    return count;
  }

  tagSRVTAV* open = nullptr;
};

// Goes through 15 events in 8 variants each, 120 cases. Data may be lost only with a refusal: when
// the file can't be found, either the edit or the save must fail, and otherwise the changes of
// both users must be in it.
TEST_F(RenamedFile, IsSavedOnlyIfItCanBeFound) {
  for (const Event& event : kEvents)
    for (const bool isShadow : {false, true})
      for (const bool wasEditedBefore : {true, false})
        for (const bool isAlone : {true, false}) {
          SCOPED_TRACE(std::string(event.what) + (isShadow ? ", a shadow" : "") +
                       (wasEditedBefore ? ", edited before" : "") + (isAlone ? "" : ", by two"));
          MakeLaw(isShadow);
          enum { kOpen, kEdit, kSave, kClose };
          // The steps use the members of this fixture, but run in another process, so its `open`
          // is not the one that is set below. The enumeration above must list the steps in the
          // same order.
          platform::TestProcess other({[&] { return OpenFile("link.tav"); },
                                       [&] { return Edit(1, "theirs"); }, [&] { return Save(); },
                                       [&] { return Close(); }});
          ASSERT_EQ(OpenFile("link.tav"), 1);
          if (!isAlone) {
            ASSERT_EQ(other.RunStep(kOpen), 1);
          }
          // Bits that are combined below: if both edits succeed, `written` is 1 | 2 = 3.
          enum { kNobody, kMe, kTheOther };
          int written = kNobody;
          const auto edit = [&] {
            written = Edit(0, "mine") * kMe | (!isAlone && other.RunStep(kEdit)) * kTheOther;
          };
          if (wasEditedBefore) edit();
          event.happens();
          if (!wasEditedBefore) edit();
          const bool isFound = *event.newPath;
          // If the edit was refused, Save isn't called and the left side is false, which is right
          // only if the file can't be found.
          EXPECT_EQ((written & kMe) && Save(), isFound);
          if (!isAlone) {
            EXPECT_EQ((written & kTheOther) && other.RunStep(kSave), isFound);
          }
          if (isFound) {
            EXPECT_THAT(GetTextsInFile(event.newPath),
                        testing::ElementsAre("mine", isAlone ? "second" : "theirs", "third"));
            EXPECT_TRUE(fs::equivalent(open->infobase->GetPath(), event.newPath));
          }
          Close();
          if (!isAlone) other.RunStep(kClose);
          if (isFound) {
            EXPECT_EQ(CountLockFiles(), 0);
          }

          // The events leave the folders in different states. The next case needs an empty shelf
          // and a link that points into it.
          for (const char* folder : {"shelf", "board", "archive", "Trash"}) fs::remove_all(folder);
          for (const char* folder : {"shelf", "archive", "Trash", "Trash/files", "Trash/info"})
            fs::create_directory(folder);
          fs::remove("link.tav");
          fs::create_symlink("shelf/law.tav", "link.tav");
        }
}

// Others must be able to edit the infobase under its new name, even if a crash has left a lock file from
// earlier edits under this name.
TEST_F(RenamedFile, CanBeEditedByOthersUnderNewName) {
  for (const bool hasOldLockFile : {false, true}) {
    SCOPED_TRACE(hasOldLockFile);
    fs::remove_all("shelf/new.tav");
    MakeLaw(false);
    enum { kOpen, kEdit, kSave, kClose };
    platform::TestProcess next({[&] { return OpenFile("shelf/new.tav"); }, [&] { return Edit(1, "theirs"); },
                                [&] { return Save(); }, [&] { return Close(); }});
    if (hasOldLockFile) {
      // Opens the infobase under its later name and is killed before it can remove its lock file.
      // The infobase then gets its old name back, but the lock file keeps the later one.
      platform::TestProcess dead({[&] { return OpenFile("shelf/new.tav") + Edit(1, "lost"); }});
      fs::rename("shelf/law.tav", "shelf/new.tav");
      EXPECT_EQ(dead.RunStep(kOpen), 2);
      dead.Kill();
      fs::rename("shelf/new.tav", "shelf/law.tav");
    }
    ASSERT_EQ(OpenFile("shelf/law.tav"), 1);
    EXPECT_EQ(Edit(0, "mine"), 1);
    fs::rename("shelf/law.tav", "shelf/new.tav");
    EXPECT_EQ(next.RunStep(kOpen), 1);
    // At first, the other process is told that a lock file is missing. Once this process has made
    // another edit, the same step succeeds, and there is a single lock file for both.
    EXPECT_EQ(next.RunStep(kEdit), kEditedByOthers);
    EXPECT_EQ(Edit(2, "mine"), 1);
    EXPECT_EQ(next.RunStep(kEdit), 1);
    EXPECT_EQ(CountLockFiles(), 1);
    EXPECT_EQ(Save(), 1);
    EXPECT_EQ(next.RunStep(kSave), 1);
    next.RunStep(kClose);
    Close();
    EXPECT_THAT(GetTextsInFile("shelf/new.tav"), testing::ElementsAre("mine", "theirs", "mine"));
    EXPECT_EQ(CountLockFiles(), 0);
  }
}

// Kills the process at the second write of a data page to an infobase, so that the file is left
// with only part of a save. Writes to other files and to the pages at its start don't count.
class CrashInSave : public FailingDisk {
 public:
  CrashInSave() : FailingDisk(0, 0) {}
  int OnWrite(const std::string& path, uint64_t offset, const void*, size_t) override {
    const bool isPage = path.ends_with(".tav") && offset >= storage::kFirstDataPage * storage::kPageSize;
    if (isPage && pages_++ > 0) raise(SIGKILL);
    return 0;
  }

 private:
  int pages_ = 0;
};

TEST_F(RenamedFile, IsRestoredAfterCrashInSave) {
  MakeLaw(false);
  enum { kEdit, kSave };
  platform::TestProcess other({[&] { return OpenFile("shelf/law.tav") + Edit(0, std::string(9000, 'x')); },
                               [&] {
                                 const CrashInSave crash;
                                 return Save();
                               }});
  EXPECT_EQ(other.RunStep(kEdit), 2);
  // The file is renamed between the two steps, so the crash happens to an infobase that was opened
  // under another name.
  fs::rename("shelf/law.tav", "shelf/new.tav");
  EXPECT_THROW(other.RunStep(kSave), std::runtime_error);
  EXPECT_THAT(GetTextsInFile("shelf/new.tav"), testing::ElementsAre("first", "second", "third"));
}

// The backup copy may have been made while somebody was editing the infobase.
TEST_F(RenamedFile, IsRestoredEvenIfBackupHasOldName) {
  for (const bool isEdited : {false, true})
    for (const char* now : {"shelf/former.tav", "archive/law.tav"}) {
      SCOPED_TRACE(std::string(now) + (isEdited ? ", copied in mid-edit" : ""));
      MakeLaw(false);
      if (!isEdited) fs::copy("shelf/law.tav", "backup");
      enum { kEdit, kSave, kDie };
      platform::TestProcess other(
          {[&] { return OpenFile("shelf/law.tav") + Edit(0, std::string(9000, 'x')); },
           [&] { return Save() + Edit(1, std::string(9000, 'y')); },
           [&] {
             const CrashInSave crash;
             return Save();
           }});
      EXPECT_EQ(other.RunStep(kEdit), 2);
      if (isEdited) fs::copy("shelf/law.tav", "backup");
      // The first edit is saved here and the second one stays pending; the crash then hits its
      // save. So restoring has to bring back the x and drop the y.
      EXPECT_EQ(other.RunStep(kSave), 2);
      EXPECT_THROW(other.RunStep(kDie), std::runtime_error);
      fs::rename("shelf/law.tav", now);
      fs::rename("backup", "shelf/law.tav");
      // Three complete edits of the backup, each with open, edit, save and close, must not destroy
      // what the crashed infobase needs for its restoration.
      for (const char* text : {"mine", "mine, later", "mine, at last"}) {
        ASSERT_EQ(OpenFile("shelf/law.tav"), 1);
        EXPECT_EQ(Edit(2, text) + Save() + Close(), 3);
      }

      // Under another name in the same folder, the crashed infobase finds its .000 file by itself.
      // In another folder, opening fails until that file has been moved there too.
      const bool isMoved = std::string(now).starts_with("archive");
      if (isMoved) {
        EXPECT_EQ(OpenFile(now), -1);
        EXPECT_THAT(error, AllOf(HasMessage(msg::kMissingBackup), HasSubstr("'.000'")));
        fs::rename("shelf/law.000", "archive/law.000");
      }
      EXPECT_THAT(GetTextsInFile(now), testing::ElementsAre(std::string(9000, 'x'), "second", "third"));
      EXPECT_THAT(GetTextsInFile("shelf/law.tav"), testing::ElementsAre("first", "second", "mine, at last"));
      for (const char* folder : {"shelf", "archive"}) fs::remove_all(folder), fs::create_directory(folder);
    }
}

// If a file is copied over another one, the file remains the same, but has new content. If somebody still has
// the old infobase open, others can open the new one, and it is not damaged.
TEST_F(RenamedFile, CanBeOpenedWhileOthersUseOverwrittenInfobase) {
  for (const bool isEditionOfIt : {false, true}) {
    SCOPED_TRACE(isEditionOfIt);
    fs::remove("shelf/law.tav");
    MakeLaw(false);
    tagSRVTAV* master = Open("master.tav");
    const tagTAVCREATEOPTIONSA options = CreateOptions(TAVCREATE_DEFINITIONS);
    tagSRVTAV* edition =
        isEditionOfIt ? CreateSaved("edition.tav", &options, master) : CreateSaved("edition.tav");
    for (int i = 0; i < 100; ++i) Write(edition, {}, "new " + std::string(500, 'x'));
    Commit(edition);
    const std::vector<std::string> texts = GetTexts(edition);
    Srv_CloseInfobase(edition);
    Srv_CloseInfobase(master);
    ASSERT_EQ(OpenFile("shelf/law.tav"), 1);
    // This edit is pending when the file is overwritten. The save must refuse it, because it
    // belongs to the old content.
    EXPECT_EQ(Edit(0, "mine"), 1);
    fs::copy("edition.tav", "shelf/law.tav", fs::copy_options::overwrite_existing);
    EXPECT_EQ(Save(), 0);
    EXPECT_THAT(error, HasMessage(msg::kRemovedOrReplaced));
    EXPECT_EQ(GetTextsInFile("shelf/law.tav"), texts);
    Close();
    tagSRVTAV* now = Open("shelf/law.tav");
    EXPECT_EQ(Srv_Confirm(now, 0, nullptr, nullptr, &version, error), 0) << error;
    EXPECT_EQ(GetTexts(now), texts);
    Srv_CloseInfobase(now);
  }
}

// The edition was created before the last correction of the infobase. Therefore, none of its pages has a
// higher version than the pages that it replaces.
TEST_F(RenamedFile, ShowsEditionThatWasCopiedOverIt) {
  enum { kPlain, kWithSameKey, kWithOtherKey };
  for (const int edition : {kPlain, kWithSameKey, kWithOtherKey})
    for (const char* opened : {"shelf/law.tav", "notes.sdw"}) {
      SCOPED_TRACE(std::to_string(edition) + opened);
      tagTAVCREATEOPTIONSA options = CreateOptions();
      const std::string phrase = edition == kPlain ? "" : "sesame";
      if (edition != kPlain) options.encryption = 2;
      phrase.copy(options.passPhrase, phrase.size());
      tagSRVTAV* law = CreateSaved("shelf/law.tav", &options);
      for (int i = 0; i < 100; ++i) Write(law, {}, std::string(500, 'x'));
      Commit(law);
      options.flags = TAVCREATE_DEFINITIONS;
      // The edition starts as a copy of `law` or, for kWithOtherKey, is created anew with `law` as
      // its master. In both cases `law` stays open, and its five further commits below raise its
      // version.
      fs::copy("shelf/law.tav", "edition.tav", fs::copy_options::overwrite_existing);
      tagSRVTAV* next = edition == kWithOtherKey ? CreateSaved("edition.tav", &options, law)
                                                 : Open("edition.tav", 2, phrase);
      for (int i = 0; i < 100; ++i) Write(next, {}, std::string(1500, 'y'));
      Commit(next);
      const std::vector<std::string> texts = GetTexts(next);
      Srv_CloseInfobase(next);
      for (int i = 0; i < 5; ++i) Write(law, {}, "corrected"), Commit(law);
      options = CreateOptions(TAVCREATE_SHADOW);
      Srv_CloseInfobase(CreateSaved("notes.sdw", &options, law));
      Srv_CloseInfobase(law);

      std::vector<std::string> read;
      const auto readAll = [&](tagSRVTAV* tav) {
        return RunForReading(tav, &version, error, [&](CInfobase&) { read = GetTexts(tav); });
      };
      tagSRVTAV* tav = Open(opened, 1, phrase);
      ASSERT_EQ(result, 0) << error;
      fs::copy("edition.tav", "shelf/law.tav", fs::copy_options::overwrite_existing);
      // A handle that was open before the copy can't show this edition and must say so, and the
      // infobase has to be opened again. In the other cases, the same handle simply shows the new
      // texts.
      if (edition == kWithOtherKey) {
        EXPECT_EQ(readAll(tav), 1);
        EXPECT_THAT(error, HasMessage(msg::kReplacedByAnother));
        Srv_CloseInfobase(tav);
        tav = Open("shelf/law.tav", 1, phrase);
      }
      EXPECT_EQ(readAll(tav), 0) << error;
      EXPECT_TRUE(read == texts);
      Srv_CloseInfobase(tav);
    }
}

// The computer's clock was once ahead, so the version numbers are higher than the current time. Both the
// infobase and its backup then continue with the same numbers. When the user refreshes, the clock may have
// caught up.
TEST_F(RenamedFile, RefreshRecognizesBackupWithSameVersion) {
  MakeLaw(false);
  ASSERT_EQ(OpenFile("shelf/law.tav"), 1);
  EXPECT_EQ(Edit(0, "mine"), 1);
  // Lets the version numbers run a million seconds ahead of the clock.
  open->infobase->GetFileTransaction().SetMinNextVersion(platform::SecondsSince2000() + 1'000'000);
  EXPECT_EQ(Save(), 1);
  Close();
  // An offset of 2,000,000 seconds exceeds the lead of 1,000,000, so the clock has overtaken the
  // versions; with 0 it is still behind. One save gives the backup as many saves as the withdrawn
  // state, two give it one more.
  for (const auto& [saves, secondsPassed] : {std::pair(1, 0), {2, 0}, {1, 2'000'000}, {2, 2'000'000}}) {
    fs::copy("shelf/law.tav", "backup", fs::copy_options::overwrite_existing);
    ASSERT_EQ(OpenFile("shelf/law.tav"), 1);
    EXPECT_EQ(Edit(1, "withdrawn") + Save(), 2);
    // The reader has seen the withdrawn text before the file is overwritten, so a refresh that
    // relied on an equal version alone would keep showing it.
    tagSRVTAV* const reader = Open("shelf/law.tav");
    EXPECT_THAT(GetTexts(reader), testing::Contains("withdrawn"));
    Close();

    ASSERT_EQ(OpenFile("backup"), 1);
    for (int i = 0; i < saves; ++i) EXPECT_EQ(Edit(1, "corrected " + std::to_string(i)) + Save(), 2);
    const std::vector<std::string> texts = GetTexts(open);
    Close();
    fs::copy("backup", "shelf/law.tav", fs::copy_options::overwrite_existing);
    clockOffset = secondsPassed;
    EXPECT_EQ(Srv_RefreshInfobase(reader, &version, error), 0) << error;
    clockOffset = 0;
    EXPECT_EQ(GetTexts(reader), texts) << saves << ' ' << secondsPassed;
    Srv_CloseInfobase(reader);
  }
}

TEST_F(RenamedFile, CanBeEditedAfterBackupWasCopiedOverIt) {
  MakeLaw(false);
  fs::copy("shelf/law.tav", "backup");
  ASSERT_EQ(OpenFile("shelf/law.tav"), 1);
  EXPECT_EQ(Edit(0, "lost") + Save(), 2);
  fs::copy("backup", "shelf/law.tav", fs::copy_options::overwrite_existing);
  // No edit was pending when the backup arrived, so the handle goes on with the backup's content:
  // "first" is back, and only this change is added.
  EXPECT_EQ(Edit(1, "mine") + Save(), 2);
  Close();
  EXPECT_THAT(GetTextsInFile("shelf/law.tav"), testing::ElementsAre("first", "mine", "third"));
}

TEST_F(RenamedFile, ShadowCanBeSavedAfterMasterWasRestored) {
  MakeLaw(true);
  ASSERT_EQ(OpenFile("shelf/law.tav"), 1);
  EXPECT_EQ(Edit(0, "mine"), 1);
  fs::copy("master.tav", "copy");
  fs::copy("new.tav", "master.tav", fs::copy_options::overwrite_existing);
  // The failed refresh must not cost the pending edit, which can be saved as soon as the right
  // master is back.
  EXPECT_NE(Srv_RefreshInfobase(open, &version, error), 0);
  EXPECT_THAT(error, HasMessage(msg::kRemovedOrReplaced));
  fs::copy("copy", "master.tav", fs::copy_options::overwrite_existing);
  EXPECT_EQ(Save(), 1);
  Close();
  EXPECT_THAT(GetTextsInFile("shelf/law.tav"), testing::ElementsAre("mine", "second", "third"));
}

TEST_F(RenamedFile, CanBeSavedAfterFileWasRestored) {
  MakeLaw(false);
  ASSERT_EQ(OpenFile("shelf/law.tav"), 1);
  EXPECT_EQ(Edit(0, "mine"), 1);
  fs::rename("shelf/law.tav", "shelf/former.tav");
  fs::copy("new.tav", "shelf/law.tav");
  EXPECT_EQ(Save(), 0);
  tagSRVTAV* other = Open("shelf/law.tav");
  EXPECT_THAT(GetTexts(other), testing::IsEmpty()) << "the new one, though the old one is still open";
  Srv_CloseInfobase(other);
  // This replaces the new infobase with the one that is still open, and so the pending edit can be
  // saved after all.
  fs::rename("shelf/former.tav", "shelf/law.tav");
  EXPECT_EQ(Save(), 1);
  EXPECT_THAT(GetTextsInFile("shelf/law.tav"), testing::ElementsAre("mine", "second", "third"));
}

// Comparing all pages with the file takes time, so this must end soon after a colleague has saved whose clock
// was a few seconds ahead.
TEST_F(RenamedFile, RefreshStopsComparingPagesWhenClockHasCaughtUp) {
  MakeLaw(false);
  // The order matters: the versions of the second round lie far in the future and would spoil a
  // later round with 30 seconds.
  for (const bool isFarAhead : {false, true}) {
    ASSERT_EQ(OpenFile("shelf/law.tav"), 1);
    const auto& view = open->infobase->GetFileTransaction().GetView();
    EXPECT_EQ(Edit(0, "mine"), 1);
    open->infobase->GetFileTransaction().SetMinNextVersion(platform::SecondsSince2000() +
                                                           (isFarAhead ? 1'000'000 : 30));
    EXPECT_EQ(Save(), 1);
    EXPECT_TRUE(view.MayVersionRepeat());
    // 2,000,000 seconds exceed both leads, 30 and 1,000,000. Even so, only the small one is
    // expected to end the comparison.
    clockOffset = 2'000'000;
    EXPECT_EQ(view.MayVersionRepeat(), isFarAhead);
    clockOffset = 0;
    Close();
  }
}

}  // namespace
}  // namespace engine
