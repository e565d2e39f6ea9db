// Infobases in a network folder that hides locks, caches file sizes, and can lose its connection.
#include <list>
#include <set>

#include "common/test_message_matching.h"
#include "engine/model/api_call_locking_and_rollback.h"
#include "engine/model/test_records.h"
#include "engine/storage/infobase_file/writer_lease.h"
#include "language/enu/strings.h"
#include "platform/test_network_folder.h"
#include "platform/test_process.h"

namespace engine {
namespace {

namespace fs = std::filesystem;
using common::HasMessage;
using storage::WriterLease;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;

// Two ways to the same file: directly in the folder of the server, and through the mounted network
// folder. Using the local path has the effect of another computer that changes the file behind the
// back of the network folder.
constexpr char kLocalPath[] = "server/law.tav", kNetworkPath[] = "far/law.tav";

// Suspends the program immediately before a certain write operation of a save.
class StopInSave : public FailingDisk {
 public:
  StopInSave() : FailingDisk(0, 0) {}
  int OnWrite(const std::string& path, uint64_t, const void*, size_t) override {
    // Counts only writes to the infobase itself, so that additional files don't shift the number.
    // The signal stops the whole process before the data is written. The write is done when the
    // process is resumed.
    if (path.ends_with(".tav") && ++writes_ == at) raise(SIGSTOP);
    return 0;
  }
  // Is static, because the tests choose the number before a process creates its StopInSave object.
  static inline int at;

 private:
  int writes_ = 0;
};

// Each test starts with an infobase on the server that contains one saved record, "first", and
// with a network folder that shows it. Functions such as Open and Write leave their outcome in
// `result` and `error`, which the tests check afterwards.
class NetworkFolder : public RecordsTest {
 protected:
  void SetUp() override {
    RecordsTest::SetUp();
    StopInSave::at = 8;
    fs::create_directory("server");
    tagSRVTAV* law = CreateSaved(kLocalPath);
    Write(law, {}, "first");
    Commit(law);
    Srv_CloseInfobase(law);
    WriterLease::times = {5, 20, 3000, 100};
    network.emplace("server", "far");
    // Mounting needs special rights. TearDown is also called for a skipped test.
    if (!network->IsPossible()) GTEST_SKIP() << "this user cannot mount";
    network->DenyDeletingOpenFiles();
  }
  void TearDown() override {
    RecordsTest::TearDown();
    // The times are static and would otherwise also apply to the tests that follow.
    WriterLease::times = {};
  }

  // Simulates plugging in a USB drive again. The drive contains the same files as the server.
  static void PlugIn() {
    // Each call mounts a new, empty file system, so the copied files are different files with the
    // same content. The previous one must have been unmounted, because this one would only cover
    // it.
    ASSERT_EQ(mount("stick", "stick", "tmpfs", 0, nullptr), 0);
    fs::copy("server", "stick");
  }

  // The steps of a program that keeps the infobase open until it ends.
  enum Step { kEdit, kSave, kClose, kRead, kStopInSave };
  // These steps run in a separate process, which has its own copy of this object and thus its own
  // `open`. They must have the same order as the values of Step, because the tests use these
  // values as indexes.
  platform::TestProcess::Steps StepsAt(const std::string& name, uint8_t machine = 0) {
    const auto save = [this] {
      result = Srv_Commit(open, nullptr, nullptr, &version, error);
      return result;
    };
    return {[this, name, machine] {
              platform::SetTestMachineId(machine);
              // A repeated kEdit continues with the infobase that is already open, so that one
              // program can save several times.
              if (!open) open = Open(name.c_str());
              // The text depends on the machine, so that kRead can count the record of this
              // program among those of others.
              if (open) Write(open, {}, LongText(machine));
              return result;
            },
            save,
            [this] {
              Srv_CloseInfobase(open);
              return 0;
            },
            [this, machine] { return static_cast<int>(std::ranges::count(Read(open), LongText(machine))); },
            [save] {
              // Is static, because the journal is still used after this step has returned.
              static StopInSave stop;
              platform::SetFileJournal(&stop);
              return save();
            }};
  }
  std::vector<std::string> Read(tagSRVTAV* tav) {
    std::vector<std::string> texts;
    result = RunForReading(tav, &version, error, [&](CInfobase&) { texts = GetTexts(tav); });
    return texts;
  }
  static std::set<std::string> Files() {
    std::set<std::string> files;
    for (const auto& file : fs::directory_iterator("server")) files.insert(file.path().filename());
    return files;
  }
  static std::string LongText(uint32_t first = 0) {
    std::string text;
    // The product wraps around at 32 bits, which is defined for unsigned numbers. Texts with a
    // different `first` begin differently: 0 gives "0 2654435761 ...", and 1 gives "2654435761
    // ...".
    for (uint32_t i = first; text.size() < 60000; ++i) text += std::to_string(i * 2654435761u) + ' ';
    return text;
  }

  std::optional<platform::TestNetworkFolder> network;
  tagSRVTAV* open = nullptr;
};

TEST_F(NetworkFolder, ReadsNewPagesImmediately) {
  platform::TestProcess editor(StepsAt(kLocalPath));
  // In the first round, the reader reads without a refresh. In the second one, it refreshes first,
  // while the network folder still has outdated information about the file.
  for (const bool isKnown : {false, true}) {
    tagSRVTAV* reader = Open(kNetworkPath);
    ASSERT_EQ(result, 0) << error;
    const int pages = ::open(kNetworkPath, O_RDONLY);
    EXPECT_EQ(editor.RunStep(kEdit) | editor.RunStep(kSave), 0);
    if (isKnown) {  // the reader notices the save, but still sees the old length of the file
      // Drops the cached content of the file, but keeps the file open.
      posix_fadvise(pages, 0, 0, POSIX_FADV_DONTNEED);
      EXPECT_EQ(Srv_RefreshInfobase(reader, &version, error), 0) << error;
    }
    // The editor stays open and adds one record in each round: 1 + 1 = 2, then 3.
    EXPECT_EQ(Read(reader).size(), isKnown ? 3u : 2u);
    close(pages);
    Srv_CloseInfobase(reader);
  }
}

TEST_F(NetworkFolder, NoticesEditionThatWasCopiedOnServer) {
  fs::copy_file(kLocalPath, "edition.tav");
  tagSRVTAV* law = Open(kLocalPath);
  Write(law, {}, "second");
  Commit(law);
  Srv_CloseInfobase(law);
  tagSRVTAV* reader = Open(kNetworkPath);
  ASSERT_EQ(Read(reader).size(), 2u);
  fs::copy_file("edition.tav", kLocalPath, fs::copy_options::overwrite_existing);
  // The network folder may show the old file for a while, so this is repeated until the second
  // record disappears or the timer gives up. The next line decides whether the test has passed.
  for (storage::RetryTimer timer; Read(reader).size() == 2 && timer.WaitForRetry();)
    RunForReading(reader, &version, error, [](CInfobase& open) { open.CheckEditionNotReplaced(); });
  EXPECT_THAT(Read(reader), ElementsAre("first"));
  Srv_CloseInfobase(reader);
}

// After a file was replaced, the network folder continues to write to the old file. It reports the same inode
// number for both files.
TEST_F(NetworkFolder, DoesntSaveInReplacedFile) {
  fs::copy_file(kLocalPath, "edition.tav");
  open = Open(kNetworkPath);
  Write(open, {}, "mine");
  fs::copy_file(kLocalPath, "copy.tav");
  // One copy was made before the editing started, and the other one during it. The second
  // replacement checks that saving is still refused after the first refusal.
  for (const char* next : {"copy.tav", "edition.tav"}) {
    SCOPED_TRACE(next);
    fs::rename(next, kLocalPath);
    EXPECT_NE(Srv_Commit(open, nullptr, nullptr, &version, error), 0);
    EXPECT_THAT(error, HasMessage(msg::kRemovedOrReplaced));
    // The changes can't be saved any more, but they must remain readable, so that the user can
    // copy them: "mine" and "first".
    EXPECT_EQ(Read(open).size(), 2u);
  }
  Srv_CloseInfobase(open);
}

TEST_F(NetworkFolder, InterruptedSaveDoesntChangeNewEdition) {
  fs::copy_file(kLocalPath, "edition.tav");
  tagSRVTAV* edition = Open("edition.tav");
  // Makes the new edition much longer than the old one. Pages of the interrupted save that ended
  // up in it would damage its records.
  for (uint32_t i = 0; i < 9; ++i) Write(edition, {}, LongText(i)), Commit(edition);
  const std::vector<std::string> texts = Read(edition);
  Srv_CloseInfobase(edition);
  open = Open(kNetworkPath);
  Write(open, {}, "mine");
  const auto come = [](void* far, uint32_t, const char* step) {
    // The callback is called at many steps. The file is replaced only once, because "edition.tav"
    // no longer exists after that.
    if (!std::string_view(step).starts_with("PF-") || !fs::exists("edition.tav")) return 1;
    fs::rename("edition.tav", kLocalPath);
    // Without a connection, the program can't clean up after its interrupted save either. The next
    // one that opens the file must cope with what is left.
    static_cast<platform::TestNetworkFolder*>(far)->Break();
    return 1;
  };
  EXPECT_NE(Srv_Commit(open, come, &*network, &version, error), 0);
  Srv_CloseInfobase(open);
  edition = Open(kLocalPath);
  EXPECT_EQ(result, 0) << error;
  // Comparing with == keeps a failure from printing nine texts of 60000 characters.
  EXPECT_TRUE(Read(edition) == texts);
  EXPECT_EQ(Confirm(edition), "");
  Srv_CloseInfobase(edition);
}

TEST_F(NetworkFolder, ReadingDoesntCauseUploads) {
  network.emplace("server", "far", "fuse", "https://server/");
  network->UploadFilesOnClose();
  // The editor has unsaved changes, and the other program has created an infobase without ever
  // saving it. Both are killed, so that neither can tidy up.
  platform::TestProcess editor(StepsAt(kNetworkPath, 1)),
      maker({[this] { return Create("far/new.tav"), result; }});
  ASSERT_EQ(editor.RunStep(kEdit) | maker.RunStep(0), 0);
  editor.Kill();
  maker.Kill();
  const auto sent = [] {
    static_cast<void>(fs::space("far"));  // returns when all closed files have been uploaded
    return fs::last_write_time(kLocalPath);
  };
  // Must be taken after the programs have ended, because their files are closed, and thus
  // uploaded, only then.
  const auto before = sent();

  open = Open(kNetworkPath);
  for (const uint32_t wait : {0u, WriterLease::times.expirationTime + 100}) {
    // Try this twice: first while the other program may still be running, and then after it is considered
    // crashed.
    usleep(1000 * wait);
    EXPECT_EQ(Srv_RefreshInfobase(open, &version, error), 0) << error;
    EXPECT_EQ(Open("far/new.tav"), nullptr);
    EXPECT_THAT(error, HasMessage(msg::kMayBeUnfinished));
  }
  EXPECT_EQ(Confirm(open), "");
  // Creating a shadow opens its master as well, which must not upload the master either.
  const tagTAVCREATEOPTIONSA shadow = CreateOptions(TAVCREATE_SHADOW);
  Srv_CloseInfobase(CreateSaved("notes.tav", &shadow, open));
  Srv_CloseInfobase(open);
  // An upload would have given the file on the server a new time, even with unchanged content.
  EXPECT_EQ(sent(), before);
  EXPECT_TRUE(Files().contains("new.tav")) << "somebody may have finished it by now";

  open = Open(kNetworkPath);
  Write(open, {}, "second");
  EXPECT_EQ(result, 0) << error;
  Commit(open);
  const auto saved = sent();
  EXPECT_NE(saved, before) << "is sent before the infobase is closed";
  EXPECT_EQ(Confirm(open), "");
  Srv_CloseInfobase(open);
  // Closing must not upload the file a second time, because the save has already sent everything.
  EXPECT_EQ(sent(), saved);
}

// Some servers store the time of a change only in whole seconds. If two versions have the same time, KDE
// continues to use the older one.
TEST_F(NetworkFolder, ConsecutiveSavesHaveDifferentTimes) {
  network.emplace("server", "far", "fuse", "https://server/");
  network->UploadFilesOnClose();
  open = Open(kNetworkPath);
  fs::file_time_type sent[2];
  for (auto& time : sent) {
    Write(open, {}, "more");
    Commit(open);
    static_cast<void>(fs::space("far"));
    time = fs::last_write_time(kLocalPath);
  }
  // The saves follow each other immediately, so this difference arises only if the second one
  // takes care of it. Slightly less than a second is accepted.
  EXPECT_GT(sent[1] - sent[0], std::chrono::milliseconds(900));
  Srv_CloseInfobase(open);
}

TEST_F(NetworkFolder, ReportsMissingFileWhenEditingStarts) {
  network.emplace("server", "far", "fuse", "https://server/");
  // The network folder continues to list the file after it was moved away, so its existence can't
  // be concluded from the name.
  network->CacheNames();
  open = Open(kNetworkPath);
  fs::rename(kLocalPath, "law.tav");
  Write(open, {}, "mine");
  EXPECT_THAT(error, HasMessage(msg::kRemovedOrReplaced));
  EXPECT_THAT(Read(open), ElementsAre("first"));
  // A page with an error message in place of the infobase must be treated like a missing file.
  std::ofstream(kLocalPath) << "404 Not Found";
  Write(open, {}, "mine");
  EXPECT_THAT(error, HasMessage(msg::kRemovedOrReplaced));
  // When the original file is back, the same open infobase can be edited without being opened
  // again.
  fs::rename("law.tav", kLocalPath);
  Write(open, {}, "mine");
  EXPECT_EQ(result, 0) << error;
  Commit(open);
  EXPECT_EQ(Read(open).size(), 2u);
  Srv_CloseInfobase(open);
}

// If the cache of "rclone mount" is turned off, files that were opened for writing can't be read.
TEST_F(NetworkFolder, ReportsFolderThatDoesntSupportEditing) {
  network.emplace("server", "far", "fuse.rclone", "cloud:");
  // The infobase can still be opened and read, because this happens without write access. Only the
  // start of editing fails.
  network->DenyReadingWritableFiles();
  open = Open(kNetworkPath);
  Write(open, {}, "mine");
  EXPECT_THAT(error, HasMessage(msg::kCannotOpenToWrite));
  EXPECT_THAT(Read(open), ElementsAre("first"));
  Srv_CloseInfobase(open);
}

TEST_F(NetworkFolder, ReportsErrorIfFileIsReplacedDuringSave) {
  // The same replacement is reported differently, depending on whether the program works with the
  // local file or through the network folder.
  for (const auto& [name, message] :
       {std::pair(kLocalPath, msg::kRemovedOrReplaced), {kNetworkPath, msg::kNoLongerEdited}}) {
    fs::copy_file(kLocalPath, "edition.tav");
    open = Open(name);
    Write(open, {}, "mine");
    const auto come = [](void*, uint32_t, const char* step) {
      if (std::string_view(step).starts_with("PF-") && fs::exists("edition.tav"))
        fs::rename("edition.tav", kLocalPath);
      return 1;
    };
    EXPECT_NE(Srv_Commit(open, come, nullptr, &version, error), 0);
    EXPECT_THAT(error, HasMessage(message));
    EXPECT_EQ(Read(open).size(), 2u);
    Srv_CloseInfobase(open);
    open = Open(kLocalPath);
    // The new edition must not contain "mine". It also is the initial state for the second round.
    EXPECT_THAT(Read(open), ElementsAre("first"));
    EXPECT_EQ(Confirm(open), "");
    Srv_CloseInfobase(open);
  }
}

// The connection is lost at each step of editing and saving. All data that is being transferred at that
// moment is lost.
TEST_F(NetworkFolder, KeepsChangesIfConnectionIsLost) {
  WriterLease::times.expirationTime = 60000;  // nothing in this test waits until a lease expires
  size_t records = 1;
  const std::string text = LongText().substr(0, 9000);
  bool hasBroken = true;
  // Each round lets the connection survive one more change than the previous one. The loop ends
  // when a whole round is finished before the connection breaks. It also ends at the first
  // failure, because the rounds build on each other.
  for (int changes = 0; hasBroken && !HasFailure(); ++changes) {
    SCOPED_TRACE(changes);
    open = Open(kNetworkPath, 2);
    ASSERT_EQ(result, 0) << error;
    network->BreakConnectionAfter(changes);
    const STAVID id = Write(open, {}, "between");
    // Replaces the short text with a long one before it was saved, so that the connection can also
    // break between two changes to the same record.
    Rewrite(open, id, text);
    EXPECT_EQ(result, 0) << error;
    EXPECT_EQ(Srv_Commit(open, nullptr, nullptr, &version, error), 0) << error;
    Srv_CloseInfobase(open);
    EXPECT_EQ(storage::CPageFileView::Find(kNetworkPath), nullptr) << "is still open";
    hasBroken = network->HasBroken();
    open = Open(kNetworkPath);
    // Each round adds one record at the beginning of the infobase. It must be there exactly once,
    // even if parts of the save had to be repeated.
    EXPECT_EQ(Read(open).size(), ++records);
    EXPECT_EQ(Read(open).front(), text);
    Srv_CloseInfobase(open);
  }
  // The many interruptions must not leave any auxiliary files on the server.
  EXPECT_THAT(Files(), ElementsAre("law.tav"));
  open = Open(kLocalPath);
  EXPECT_EQ(Read(open).size(), records);
  EXPECT_EQ(Confirm(open), "");
  Srv_CloseInfobase(open);
}

// Data that is written between two saves, such as the IDs of new items, may not have reached the USB drive
// when it is removed.
TEST_F(NetworkFolder, DoesntDamageDriveThatWasReconnected) {
  const std::string stick = fs::absolute("stick"), name = stick + "/law.tav";
  const auto plugIn = [&](const char* content) {
    ASSERT_EQ(mount("stick", stick.c_str(), "tmpfs", 0, nullptr), 0);
    fs::copy(content, stick);
  };
  const auto unplug = [&] { ASSERT_EQ(umount2(stick.c_str(), MNT_DETACH), 0); };
  const auto addBookmark = [&](const char* bookmark) {
    STAVID id;
    return Srv_AddItem(open, SRV_BOOKMARK, bookmark, nullptr, &id, &version, error);
  };
  fs::create_directory(stick);
  plugIn("server");
  open = Open(name);
  Write(open, {}, "saved");
  Commit(open);
  Write(open, {}, "kept");
  // This is the state of the drive before the bookmark is added. Plugging in this copy later
  // simulates that the data written for the bookmark never reached the drive.
  fs::copy(stick, "content");
  EXPECT_EQ(addBookmark("first"), 0) << error;
  // MNT_DETACH removes the folder although the program still has a file open in it, as if the
  // drive was pulled out.
  unplug();
  EXPECT_NE(addBookmark("second"), 0);
  EXPECT_THAT(error, HasMessage(msg::kRemovedOrReplaced));
  plugIn("content");
  // Tried twice, because the first refusal must not make the program accept the reconnected drive
  // afterwards.
  for (const char* bookmark : {"third", "fourth"}) {
    EXPECT_NE(Srv_Commit(open, nullptr, nullptr, &version, error), 0);
    EXPECT_THAT(error, HasMessage(msg::kRemovedOrReplaced));
    EXPECT_NE(addBookmark(bookmark), 0);
  }
  Srv_CloseInfobase(open);
  open = Open(name);
  EXPECT_EQ(result, 0) << error;
  // These are "first" and "saved". The record "kept" was never saved, so it is gone after closing.
  EXPECT_EQ(Read(open).size(), 2u);
  EXPECT_EQ(Confirm(open), "");
  Srv_CloseInfobase(open);
  unplug();
}

// After the drive was removed, reading from the open file always fails, although flushing it may succeed.
TEST_F(NetworkFolder, ShowsUnsavedChangesAfterDriveWasReconnected) {
  enum { kAsBefore, kNotYetReadable, kProtected };
  for (const auto back : {kAsBefore, kNotYetReadable, kProtected}) {
    SCOPED_TRACE(back);
    std::optional<platform::TestNetworkFolder> stick(std::in_place, "server", "stick", "fuse.glusterfs");
    stick->IgnoreFlushes();
    open = Open("stick/law.tav");
    Commit(open);
    Write(open, {}, "unsaved");
    // The old folder must be unmounted before PlugIn mounts the new one in the same place.
    stick.reset();
    PlugIn();
    if (back == kNotYetReadable) {
      // The file is cut off, as if the drive wasn't ready yet. The refresh must fail, but must not
      // give up the unsaved changes: after the file is complete again, the next refresh succeeds.
      fs::resize_file("stick/law.tav", 500);
      EXPECT_NE(Srv_RefreshInfobase(open, &version, error), 0);
      fs::copy_file(kLocalPath, "stick/law.tav", fs::copy_options::overwrite_existing);
    }
    if (back == kProtected) {
      ASSERT_EQ(mount(nullptr, "stick", nullptr, MS_REMOUNT | MS_RDONLY, nullptr), 0);
    }
    EXPECT_EQ(Srv_RefreshInfobase(open, &version, error), 0) << error;
    EXPECT_THAT(Read(open), ElementsAre("unsaved", "first"));
    EXPECT_NE(Srv_Commit(open, nullptr, nullptr, &version, error), 0);
    // The message depends on the state in which the drive came back, so both are accepted.
    EXPECT_THAT(error, testing::AnyOf(HasMessage(msg::kRemovedOrReplaced), HasMessage(msg::kNoLongerEdited)));
    Srv_CloseInfobase(open);
    open = Open("stick/law.tav");
    EXPECT_THAT(Read(open), ElementsAre("first"));
    EXPECT_EQ(Confirm(open), "");
    Srv_CloseInfobase(open);
    // Unmounts the drive of this round, because the next one mounts its own in the same place.
    umount2("stick", MNT_DETACH);
  }
}

// A user must be able to open the infobase again, and edit it, while the first window still shows changes
// that can't be saved any more.
TEST_F(NetworkFolder, CanEditAgainAfterDriveWasReconnected) {
  std::optional<platform::TestNetworkFolder> stick(std::in_place, "server", "stick", "fuse.glusterfs");
  open = Open("stick/law.tav");
  Write(open, {}, "unsaved");
  stick.reset();
  PlugIn();
  EXPECT_EQ(Srv_RefreshInfobase(open, &version, error), 0) << error;
  constexpr uint32_t kShared = 2;
  tagSRVTAV* again = Open("stick/law.tav", kShared);
  ASSERT_EQ(result, 0) << error;
  Write(again, {}, "second");
  Commit(again);
  // Both windows refer to the same path, but show different content: the new one shows what is on
  // the drive, and the old one keeps its unsaved record until it is closed.
  EXPECT_THAT(Read(again), ElementsAre("second", "first"));
  EXPECT_THAT(Read(open), Contains("unsaved"));
  for (tagSRVTAV* tav : {open, again}) Srv_CloseInfobase(tav);
  umount2("stick", MNT_DETACH);
}

// Each refresh of an infobase also makes its open shadows read their own files.
TEST_F(NetworkFolder, ReadsMasterAndShadowAfterDriveWasReconnected) {
  std::optional<platform::TestNetworkFolder> stick(std::in_place, "server", "stick", "fuse.glusterfs");
  open = Open("stick/law.tav");
  const tagTAVCREATEOPTIONSA shadow = CreateOptions(TAVCREATE_SHADOW);
  tagSRVTAV* notes = CreateSaved("stick/notes.tav", &shadow, open);
  Write(notes, {}, "note");
  Commit(notes);
  stick.reset();
  PlugIn();
  // Only the master is refreshed here. The shadow must find its own file again as a result of
  // this.
  EXPECT_EQ(Srv_RefreshInfobase(open, &version, error), 0) << error;
  EXPECT_THAT(Read(open), ElementsAre("first"));
  EXPECT_THAT(Read(notes), ElementsAre("note", "first"));
  for (tagSRVTAV* tav : {notes, open}) Srv_CloseInfobase(tav);
  umount2("stick", MNT_DETACH);
}

TEST_F(NetworkFolder, CanEditAfterWriteProtectionWasRemoved) {
  // No TestNetworkFolder is used for this drive, so the test creates the directory itself.
  fs::create_directory("stick");
  PlugIn();
  ASSERT_EQ(mount(nullptr, "stick", nullptr, MS_REMOUNT | MS_RDONLY, nullptr), 0);
  open = Open("stick/law.tav");
  EXPECT_THAT(Read(open), ElementsAre("first"));
  umount2("stick", MNT_DETACH);
  // The drive comes back without write protection. The infobase was opened while writing was
  // impossible, and must not remember this as permanent.
  PlugIn();
  Write(open, {}, "second");
  EXPECT_EQ(result, 0) << error;
  Commit(open);
  EXPECT_THAT(Read(open), ElementsAre("second", "first"));
  Srv_CloseInfobase(open);
  umount2("stick", MNT_DETACH);
}

TEST_F(NetworkFolder, RespectsExclusiveAccessAfterDriveWasReconnected) {
  std::optional<platform::TestNetworkFolder> stick(std::in_place, "server", "stick", "fuse.glusterfs");
  // The first step opens the infobase when the new drive is already there, and claims it
  // exclusively. The second step saves a record and gives up the claim by closing.
  platform::TestProcess alone({[this] {
                                 open = Open("stick/law.tav");
                                 return RunExclusively(open, &version, error, [](CInfobase&) {});
                               },
                               [this] {
                                 Write(open, {}, LongText());
                                 Commit(open);
                                 Srv_CloseInfobase(open);
                                 return result;
                               }});
  open = Open("stick/law.tav");
  EXPECT_THAT(Read(open), ElementsAre("first"));
  stick.reset();
  PlugIn();
  ASSERT_EQ(alone.RunStep(0), 0);
  EXPECT_EQ(Srv_RefreshInfobase(open, &version, error), 0) << error;
  // The claim exists only on the new drive. If this program still relied on its old file, it would
  // not notice the claim, and the write would succeed.
  Write(open, {}, "second");
  EXPECT_NE(result, 0);
  ASSERT_EQ(alone.RunStep(1), 0);
  Write(open, {}, "second");
  EXPECT_EQ(result, 0) << error;
  Commit(open);
  // The records are "first", the long text of the other program, and "second".
  EXPECT_EQ(Read(open).size(), 3u);
  EXPECT_EQ(Confirm(open), "");
  Srv_CloseInfobase(open);
  umount2("stick", MNT_DETACH);
}

TEST_F(NetworkFolder, UnreachableServerDoesntAffectOthers) {
  fs::copy("server", "other server");
  platform::TestNetworkFolder other("other server", "elsewhere");
  tagSRVTAV *away = Open(fs::absolute(kNetworkPath)), *there = Open("elsewhere/law.tav");
  Write(away, {}, "kept");
  Write(there, {}, "more");
  network->SetReachable(false);
  // One connection is unreachable and the other one is broken. The second infobase must recover
  // and save without waiting for the first one.
  other.Break();
  Write(there, {}, "still more");
  EXPECT_EQ(result, 0) << error;
  Commit(there);
  EXPECT_EQ(Read(there).size(), 3u);
  EXPECT_NE(Srv_Commit(away, nullptr, nullptr, &version, error), 0);
  EXPECT_THAT(error, HasMessage(msg::kUnreachable));
  network->SetReachable(true);
  // The changes survived the failed save, so the same call succeeds once the server can be
  // reached.
  Commit(away);
  EXPECT_EQ(Read(away).size(), 2u);
  for (tagSRVTAV* tav : {away, there}) Srv_CloseInfobase(tav);
}

TEST_F(NetworkFolder, CanCancelWaitingForSaveOfOtherComputer) {
  // The suspended program must not be considered crashed during this test. Otherwise, the reader
  // would stop waiting for it, and the callback would be asked less often.
  WriterLease::times.expirationTime = 60000;
  platform::TestProcess suspendedProgram(StepsAt(kLocalPath, 1));
  tagSRVTAV* reader = Open(kNetworkPath);
  ASSERT_EQ(suspendedProgram.RunStep(kEdit), 0);
  suspendedProgram.StartStep(kStopInSave);
  int asked = 0;
  // Returns 1 for the first four questions and 0 for the fifth one, which cancels the waiting.
  const auto mayWait = [](void* user, const char*) { return int32_t{++*static_cast<int*>(user) < 5}; };
  Srv_SetWaitProc(mayWait, &asked);
  while (Srv_RefreshInfobase(reader, &version, error) == 0) usleep(1000);
  EXPECT_EQ(asked, 5);
  Srv_CloseInfobase(reader);
  // The comma ensures that the infobase is opened before `result` is read. The callback still
  // returns 0, because its counter only grows, so this doesn't wait either.
  EXPECT_EQ((Open(kNetworkPath), result), TAV_BEING_SAVED) << error;
  suspendedProgram.Resume();
  EXPECT_EQ(suspendedProgram.WaitForResult(), 0);
  reader = Open(kNetworkPath);
  EXPECT_EQ(Read(reader).size(), 2u);
  // The callback uses the local variable `asked`, so it must be removed before the test ends.
  Srv_SetWaitProc(nullptr, nullptr);
  Srv_CloseInfobase(reader);
  EXPECT_EQ(suspendedProgram.RunStep(kClose), 0);
}

TEST_F(NetworkFolder, LeavesNoEditorIfConnectionIsLost) {
  open = Open(kNetworkPath);
  network->SetReachable(false);
  Write(open, {}, "never there");
  EXPECT_THAT(error, HasMessage(msg::kUnreachable));
  // The changes are given up in two ways: in the first round with a rollback while the server is
  // unreachable, and in the second one by closing after the connection has broken.
  for (const bool isClosed : {false, true}) {
    network->SetReachable(true);
    Write(open, {}, "given up");
    EXPECT_EQ(result, 0) << error;
    network->Break();
    if (isClosed) break;
    network->SetReachable(false);
    EXPECT_EQ(Srv_Rollback(open, &version, error), 0) << error;
  }
  Srv_CloseInfobase(open);
  EXPECT_EQ(storage::CPageFileView::Find(kNetworkPath), nullptr);
  // If this file remained, others would believe that somebody is still editing.
  EXPECT_FALSE(Files().contains(".law.tav.editor"));
}

TEST_F(NetworkFolder, KeepsChangesIfServerIsLostDuringSave) {
  open = Open(kNetworkPath);
  Write(open, {}, "kept");
  const auto goAway = [](void* far, uint32_t, const char* step) {
    const bool isWriting = std::string_view(step).starts_with("PC-");
    // The server disappears when the save has reached a step whose name starts with "PC-", and
    // thus not before the save has begun.
    if (isWriting) static_cast<platform::TestNetworkFolder*>(far)->SetReachable(false);
    return 1;
  };
  EXPECT_NE(Srv_Commit(open, goAway, &*network, &version, error), 0);
  EXPECT_THAT(error, HasMessage(msg::kUnreachable));
  network->SetReachable(true);
  EXPECT_EQ(Read(open).size(), 2u);
  // The same changes are saved again, without writing them anew.
  Commit(open);
  Srv_CloseInfobase(open);
}

// sshfs unmounts its folder if the connection is lost.
TEST_F(NetworkFolder, CanSaveAfterFolderWasMountedAgain) {
  open = Open(fs::absolute(kNetworkPath));
  Write(open, {}, "kept");
  network.reset();
  // The path is the same, but it now belongs to a new mount. The file that the program has opened
  // through the old one is of no use any more.
  network.emplace("server", "far");
  Commit(open);
  Srv_CloseInfobase(open);
  open = Open(kLocalPath);
  EXPECT_THAT(Read(open), ElementsAre("kept", "first"));
  EXPECT_EQ(Confirm(open), "");
  Srv_CloseInfobase(open);
}

TEST_F(NetworkFolder, ReportsReasonIfNewInfobaseIsLost) {
  open = Create("far/new.tav");
  Write(open, {}, "lost");
  network->Break();
  EXPECT_NE(Srv_Commit(open, nullptr, nullptr, &version, error), 0);
  // The client must get the reason from the operating system, not just the information that the
  // file is missing.
  EXPECT_THAT(error, HasSubstr("Input/output error"));
  Srv_CloseInfobase(open);
  EXPECT_THAT(Files(), ElementsAre("law.tav"));
}

TEST_F(NetworkFolder, CanReadChangesAfterTakeover) {
  platform::TestProcess suspendedProgram(StepsAt(kLocalPath, 1)), other(StepsAt(kLocalPath, 2));
  ASSERT_EQ(suspendedProgram.RunStep(kEdit), 0);
  suspendedProgram.StartStep(kStopInSave);
  // The other program is refused until the suspended one is considered crashed, and then takes
  // over.
  for (storage::RetryTimer timer; other.RunStep(kEdit) != 0;) ASSERT_TRUE(timer.WaitForRetry());
  EXPECT_EQ(other.RunStep(kSave), 0);
  suspendedProgram.Resume();
  EXPECT_NE(suspendedProgram.WaitForResult(), 0);
  // The program has lost its right to save, but its own record must still be readable exactly
  // once. Further editing is refused, see the next line.
  EXPECT_EQ(suspendedProgram.RunStep(kRead), 1);
  EXPECT_NE(suspendedProgram.RunStep(kEdit), 0);
  EXPECT_EQ(suspendedProgram.RunStep(kClose) | other.RunStep(kClose), 0);
  EXPECT_THAT(Files(), ElementsAre("law.tav"));
}

// A write is delayed because the machine is suspended. It reaches the file after others have undone the
// interrupted save and closed the infobase.
TEST_F(NetworkFolder, UndoesDelayedWrite) {
  constexpr int kWritesUntilItCounts = 10;
  std::list<platform::TestProcess> suspendedPrograms, others;
  const auto nameAt = [](int write) { return "server/" + std::to_string(write) + ".tav"; };
  // Each write of the save gets its own copy of the infobase and its own program. A program keeps
  // the value that `at` has when its process is created, so the process must be created within
  // this loop.
  for (StopInSave::at = 1; StopInSave::at <= kWritesUntilItCounts; ++StopInSave::at) {
    fs::copy(kLocalPath, nameAt(StopInSave::at));
    suspendedPrograms.emplace_back(StepsAt(nameAt(StopInSave::at), 1));
    ASSERT_EQ(suspendedPrograms.back().RunStep(kEdit), 0);
  }
  // All programs are suspended before the others start, so that the test has to wait for the
  // expiration only once, not ten times.
  for (platform::TestProcess& suspendedProgram : suspendedPrograms) suspendedProgram.StartStep(kStopInSave);
  for (int write = 1; write <= kWritesUntilItCounts; ++write) {
    platform::TestProcess::Steps steps = StepsAt(nameAt(write), 2);
    // The original step is copied into the lambda expression before it is replaced, so `edit`
    // doesn't call itself.
    steps[kEdit] = [edit = steps[kEdit]] {
      for (storage::RetryTimer timer; edit() != 0;)
        if (!timer.WaitForRetry()) return 1;
      return 0;
    };
    // Start all of these processes at once, so that they wait at the same time until the suspended ones are
    // considered crashed.
    others.emplace_back(steps).StartStep(kEdit);
  }
  for (int write = 1; platform::TestProcess & suspendedProgram : suspendedPrograms) {
    SCOPED_TRACE(write);
    const std::string name = nameAt(write++);
    platform::TestProcess& other = others.front();
    EXPECT_EQ(other.WaitForResult(), 0);
    // The other program must have closed the infobase before the suspended one is resumed. The
    // delayed write then reaches a file that nobody has open, and only the next one to open it can
    // undo the write.
    EXPECT_EQ(other.RunStep(kClose), 0);
    others.pop_front();
    suspendedProgram.Resume();
    EXPECT_NE(suspendedProgram.WaitForResult(), 0);
    EXPECT_EQ(suspendedProgram.RunStep(kClose), 0);
    tagSRVTAV* const law = Open(name.c_str());
    EXPECT_EQ(result, 0) << error;
    // Only "first" may be left: the save of the suspended program was interrupted, and the other
    // program closed the infobase without saving.
    EXPECT_EQ(Read(law).size(), 1u);
    EXPECT_EQ(Confirm(law), "");
    Srv_CloseInfobase(law);
  }
}

}  // namespace
}  // namespace engine
