// After any crash, an infobase must contain either the state before the save or the one after it. This must
// also be true if the recovery crashes.
#include <gmock/gmock.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <random>
#include <unordered_set>

#include "common/exception.h"
#include "engine/storage/infobase_file/page_file_transaction.h"
#include "engine/storage/infobase_file/test_disk_recorder.h"
#include "engine/storage/infobase_file/test_values.h"
#include "platform/test_folder.h"

namespace storage {
namespace {

constexpr YELLOW_NAME kRoot = 1;
constexpr char kName[] = "a.tav";

// The test data consists of the title, several pages that are each filled with one number, and a root page
// that lists these pages and their numbers.
struct Content {
  static uint32_t Fill(CTransaction& transaction, uint32_t page, uint32_t value) {
    PageHandle handle = page ? transaction.GetPage(page, Intent::kWrite) : transaction.NewPage();
    common::StoreLittleEndian<uint16_t>(handle.WritableBytes(), 7);
    for (size_t at = 8; at < kPageSize; at += 4)
      common::StoreLittleEndian(handle.WritableBytes() + at, value);
    return handle.PageNumber();
  }
  static void SetList(CTransaction& transaction, const std::vector<std::pair<uint32_t, uint32_t>>& pages) {
    const uint32_t address = transaction.GetAddress(kRoot);
    PageHandle root = address ? transaction.GetPage(address, Intent::kWrite) : transaction.NewPage();
    if (!address) transaction.SetAddress(kRoot, root.PageNumber());
    common::StoreLittleEndian<uint16_t>(root.WritableBytes(), 7);
    uint8_t* at = root.WritableBytes() + 8;
    for (auto [page, value] : pages) {
      common::StoreLittleEndian(at, page);
      common::StoreLittleEndian(at + 4, value);
      at += 8;
    }
    common::StoreLittleEndian(at, 0u);
  }
  static std::vector<std::pair<uint32_t, uint32_t>> GetList(CTransaction& transaction) {
    std::vector<std::pair<uint32_t, uint32_t>> pages;
    const PageHandle root = transaction.GetPage(transaction.GetAddress(kRoot), Intent::kRead);
    for (const uint8_t* at = root.Bytes() + 8; common::LoadLittleEndian<uint32_t>(at) != 0; at += 8)
      pages.emplace_back(common::LoadLittleEndian<uint32_t>(at), common::LoadLittleEndian<uint32_t>(at + 4));
    return pages;
  }
  static std::string Read(CTransaction& transaction) {
    std::string text = transaction.GetTitle();
    for (auto [page, value] : GetList(transaction)) {
      const PageHandle handle = transaction.GetPage(page, Intent::kRead);
      for (size_t at = 8; at < kPageSize; at += 4)
        if (common::LoadLittleEndian<uint32_t>(handle.Bytes() + at) != value)
          return "page " + std::to_string(page) + " is mixed";
      text += " " + std::to_string(page) + ":" + std::to_string(value);
    }
    return text;
  }
};

struct Kind {
  const char* name;
  bool isEncrypted;
  bool shrinksFile;  // the save frees the last page and adds none
};

class CrashTest : public platform::TestFolder, public testing::WithParamInterface<Kind> {
 protected:
  CrashTest() {
    TestValues::Install();
    security_.mode = GetParam().isEncrypted ? 2 : 0;
    security_.passPhrase = "secret";
  }
  ~CrashTest() override { SetTransactionCallbacksFactory(nullptr); }

  // The environment variable TEST_LENGTH multiplies the number of random states that are tested.
  static size_t GetLengthFactor() {
    const char* length = getenv("TEST_LENGTH");
    return length ? std::strtoul(length, nullptr, 10) : 1;
  }
  static bool IsOurs(const std::string& path) { return std::filesystem::path(path).stem() == "a"; }
  DiskFiles ReadDisk() const {
    DiskFiles files;
    for (auto& file : std::filesystem::directory_iterator(folder_)) {
      if (!IsOurs(file.path())) continue;
      std::ifstream in(file.path(), std::ios::binary);
      files[file.path()] = std::string(std::istreambuf_iterator<char>(in), {});
    }
    return files;
  }
  void WriteDisk(const DiskFiles& files) const {
    for (auto& [path, bytes] : ReadDisk()) std::filesystem::remove(path);
    for (auto& [path, bytes] : files) {
      std::ofstream out(path, std::ios::binary);
      out.write(bytes.data(), static_cast<std::streamsize>(bytes.size()));
      out.close();
      if (!out) ADD_FAILURE() << "The test could not write " << path;
    }
  }

  ViewOptions GetOptions() const {
    ViewOptions options;
    if (GetParam().isEncrypted) options.security = &security_;
    return options;
  }
  struct Session {
    explicit Session(const CrashTest& test, const char* name = kName)
        : view(CPageFileView::Connect(name, kInfobaseFile, kOpenForEditing, test.GetOptions())) {}
    CPageFileView& view;
    CPageFileTransaction transaction{view, nullptr, {"User", kOpenForEditing, false, true}};
  };

  void MakeNew() const {
    auto disconnect = [](CPageFileView* view) { view->Disconnect(kOpenForCreating); };
    const std::unique_ptr<CPageFileView, decltype(disconnect)> view(
        &CPageFileView::Create(kName, kInfobaseFile, "Old", "ENU", nullptr, GetOptions()));
    CPageFileTransaction first(*view, nullptr, {"Maker", kOpenForCreating, false, false});
    first.StartSubtransaction();
    first.SetStream(3, {});
    std::vector<std::pair<uint32_t, uint32_t>> pages;
    for (uint32_t value = 1; value <= 4; ++value) pages.emplace_back(Content::Fill(first, 0, value), value);
    Content::SetList(first, pages);
    first.Commit();
  }
  // Creates an infobase in which one page is free, and pages after it are in use.
  void Make() const {
    MakeNew();
    Session session(*this);
    session.transaction.StartSubtransaction();
    auto pages = Content::GetList(session.transaction);
    session.transaction.DeletePage(session.transaction.GetPage(pages[0].first, Intent::kWrite));
    pages.erase(pages.begin());
    Content::SetList(session.transaction, pages);
    session.transaction.Commit();
  }
  // Changes a page and the title, frees a page, and adds one page that was free and one that is new. Before
  // that, changes all pages in a nested subtransaction, and rolls it back.
  void Change(CTransaction& transaction) const {
    transaction.StartSubtransaction();
    transaction.StartSubtransaction();
    for (auto [page, value] : Content::GetList(transaction)) Content::Fill(transaction, page, 99);
    transaction.Rollback();
    auto pages = Content::GetList(transaction);
    Content::Fill(transaction, pages[0].first, pages[0].second = 10);
    const auto freed =
        GetParam().shrinksFile ? std::max_element(pages.begin(), pages.end()) : pages.begin() + 1;
    const uint32_t number = freed->first;
    pages.erase(freed);
    for (uint32_t value = 20; value < (GetParam().shrinksFile ? 20 : 22); ++value)
      pages.emplace_back(Content::Fill(transaction, 0, value), value);
    transaction.DeletePage(transaction.GetPage(number, Intent::kWrite));
    Content::SetList(transaction, pages);
    transaction.SetTitle("New");
  }

  struct RecordedSave {
    std::string before, after;
    std::vector<DiskRecorder::Event> events;
  };
  RecordedSave RecordSave(const std::function<void(Session&)>& prepare) const {
    DiskRecorder recorder(IsOurs);
    Session session(*this);
    RecordedSave save{.before = Content::Read(session.transaction)};
    prepare(session);
    Change(session.transaction);
    session.transaction.Commit();
    save.events = recorder.GetEvents();
    save.after = Content::Read(session.transaction);
    return save;
  }

  // Opens the infobase and returns its content. Also saves it once more, to show that files left behind by
  // the crash cause no problems.
  std::string OpenAndSave(size_t* opened, const DiskRecorder* recorder, const char* name = kName) const {
    Session session(*this, name);
    const std::string text = Content::Read(session.transaction);
    if (opened) *opened = recorder->GetEvents().size();
    session.transaction.StartSubtransaction();
    auto pages = Content::GetList(session.transaction);
    for (uint32_t value = 100; value < 104; ++value)
      pages.emplace_back(Content::Fill(session.transaction, 0, value), value);
    Content::SetList(session.transaction, pages);
    session.transaction.Commit();
    session.view.FlushCache(true);
    std::string expected = text;
    for (size_t i = pages.size() - 4; i < pages.size(); ++i)
      expected += " " + std::to_string(pages[i].first) + ":" + std::to_string(pages[i].second);
    EXPECT_EQ(Content::Read(session.transaction), expected);
    return text;
  }

 private:
  ENCRYPTIONINFO security_;
};

INSTANTIATE_TEST_SUITE_P(, CrashTest,
                         testing::Values(Kind{"Plain", false, false}, Kind{"Cut", false, true},
                                         Kind{"Encrypted", true, false}),
                         [](auto& info) { return info.param.name; });

TEST_P(CrashTest, LeavesOldOrNewState) {
  std::mt19937 random(1);
  Make();
  std::string before, after;
  const DiskFiles start = ReadDisk();
  std::vector<DiskRecorder::Event> events;
  size_t reported;
  {
    DiskRecorder recorder(IsOurs);
    Session session(*this);
    before = Content::Read(session.transaction);
    Change(session.transaction);
    session.transaction.Commit();
    reported = recorder.GetEvents().size();
    after = Content::Read(session.transaction);
    events = recorder.GetEvents();
  }
  ASSERT_NE(before, after);

  std::unordered_set<size_t> seen;
  size_t recoveries = 0;
  auto isNew = [&seen](const DiskFiles& disk, bool isReported) {
    size_t hash = isReported;
    for (auto& [path, bytes] : disk) hash = hash * 31 + std::hash<std::string>()(path + bytes);
    return seen.insert(hash).second;
  };
  for (size_t count = 0; count <= events.size() && !HasFailure(); ++count) {
    const bool isReported = count >= reported;
    CrashedDisk(start, events, count)
        .ForEachState(200 * GetLengthFactor(), random, [&](const DiskFiles& disk) {
          if (HasFailure() || !isNew(disk, isReported)) return;
          SCOPED_TRACE("after event " + std::to_string(count) + " of " + std::to_string(events.size()));
          WriteDisk(disk);
          std::vector<DiskRecorder::Event> secondEvents;
          size_t opened = 0;
          std::string found;
          {
            DiskRecorder recorder(IsOurs);
            ASSERT_NO_THROW(found = OpenAndSave(&opened, &recorder));
            secondEvents = recorder.GetEvents();
          }
          ++recoveries;
          if (isReported)
            ASSERT_EQ(found, after);
          else
            ASSERT_TRUE(found == before || found == after) << found;

          // Let the recovery crash, too. If it crashes only after the infobase was opened, the state that the
          // user has seen must be kept.
          for (size_t n = 0; n < GetLengthFactor() && !HasFailure(); ++n) {
            const size_t again = random() % (opened + 1);
            CrashedDisk(disk, secondEvents, again).ForEachState(4, random, [&](const DiskFiles& secondDisk) {
              if (HasFailure() || !isNew(secondDisk, isReported)) return;
              SCOPED_TRACE("then after event " + std::to_string(again) + " of the recovery");
              WriteDisk(secondDisk);
              std::string last;
              ASSERT_NO_THROW(last = OpenAndSave(nullptr, nullptr));
              ++recoveries;
              if (isReported || again == opened)
                ASSERT_EQ(last, found);
              else
                ASSERT_TRUE(last == before || last == after) << last;
            });
          }
        });
  }
  RecordProperty("recoveries", static_cast<int>(recoveries));
}

// If an infobase is renamed after a crash, it must be recovered with the undo file that has the old name. An
// undo file with the new name, which belongs to an earlier save, must not be used. If a copy was made after
// the crash, opening the copy must not delete either of these undo files.
TEST_P(CrashTest, RecoversRenamedInfobase) {
  std::mt19937 random(5);
  Make();
  const DiskFiles start = ReadDisk();
  const auto [before, after, events] = RecordSave([](Session& session) {
    // The undo file of an earlier save that has failed.
    CBackupFile earlier;
    earlier.Create("law.???", {session.view.GetIdentity(), 2, HashFileName("law.tav")},
                   {kName, [](uint8_t) { return false; }, [] {}});
    session.view.BackUpTransData(earlier);
    earlier.WriteBufferedRecords();
  });
  std::filesystem::rename("law.000", "earlier");
  std::filesystem::last_write_time("earlier",
                                   std::filesystem::last_write_time("earlier") - std::chrono::hours(1));
  size_t rejected = 0;
  for (size_t count = 0; count <= events.size(); ++count) {
    SCOPED_TRACE("after event " + std::to_string(count) + " of " + std::to_string(events.size()));
    CrashedDisk(start, events, count).ForEachState(4, random, [&](const DiskFiles& disk) {
      if (HasFailure()) return;
      WriteDisk(disk);
      std::filesystem::copy(kName, "copy.tav");
      try {
        OpenAndSave(nullptr, nullptr, "copy.tav");
      } catch (const common::CException&) {
        ++rejected;
      }
      std::filesystem::remove("copy.tav");
      std::filesystem::rename(kName, "law.tav");
      std::filesystem::copy("earlier", "law.000");
      std::filesystem::last_write_time("law.000", std::filesystem::last_write_time("earlier"));
      std::string found;
      ASSERT_NO_THROW(found = OpenAndSave(nullptr, nullptr, "law.tav"));
      ASSERT_TRUE(found == before || found == after) << found;
      std::filesystem::remove("law.tav");
      std::filesystem::remove("law.000");
    });
  }
  EXPECT_GT(rejected, 10u);
}

// The power fails during a save, the infobase is renamed, and the next save is interrupted, too. Both undo
// files are then in the folder. The times of the files may be wrong.
TEST_P(CrashTest, FindsUndoFileOfLastSave) {
  std::mt19937 random(8);
  Make();
  const DiskFiles start = ReadDisk();
  const auto crash = [&](const DiskFiles& disk, const auto& events, size_t minCount) {
    CrashedDisk(disk, events, minCount + random() % (events.size() + 1 - minCount))
        .ForEachState(1, random, [&](const DiskFiles& crashed) { WriteDisk(crashed); });
    return std::filesystem::exists("a.000");
  };
  std::vector<DiskRecorder::Event> firstSave;
  {
    DiskRecorder recorder(IsOurs);
    OpenAndSave(nullptr, nullptr);
    firstSave = recorder.GetEvents();
  }
  for (size_t tested = 0; tested < 40 * GetLengthFactor() && !HasFailure();) {
    if (!crash(start, firstSave, 0)) continue;
    std::filesystem::rename("a.000", "former.000");
    const DiskFiles renamed = ReadDisk();
    DiskRecorder recorder(IsOurs);
    std::optional<Session> session(std::in_place, *this);
    const size_t opened = recorder.GetEvents().size();
    const std::string before = Content::Read(session->transaction);
    Change(session->transaction);
    session->transaction.Commit();
    const std::string after = Content::Read(session->transaction);
    const auto events = recorder.GetEvents();
    session.reset();
    if (std::filesystem::exists("former.000") && crash(renamed, events, opened)) {
      ++tested;
      std::filesystem::last_write_time(random() % 2 ? "a.000" : "former.000", {});
      std::string found;
      ASSERT_NO_THROW(found = OpenAndSave(nullptr, nullptr));
      ASSERT_TRUE(found == before || found == after) << found;
    }
    std::filesystem::remove("former.000");
  }
}

// While a user is editing, somebody copies a backup over the infobase. The backup was made after the user had
// opened the infobase, but before the undo file was created.
TEST_P(CrashTest, RecoversBackupThatWasCopiedOverInfobase) {
  std::mt19937 random(9);
  Make();
  std::optional<Session> session(std::in_place, *this);
  const std::string before = Content::Read(session->transaction);
  std::filesystem::copy(kName, "backup");
  session->transaction.BackUpItemLocks({{kFirstItemLock, 0, {1, 2, 3}}});
  std::filesystem::copy("backup", kName, std::filesystem::copy_options::overwrite_existing);
  const DiskFiles start = ReadDisk();
  std::optional<DiskRecorder> recorder(IsOurs);
  Change(session->transaction);
  session->transaction.Commit();
  const std::string after = Content::Read(session->transaction);
  const auto events = recorder->GetEvents();
  recorder.reset();
  session.reset();
  for (size_t count = 0; count <= events.size(); ++count) {
    SCOPED_TRACE("after event " + std::to_string(count) + " of " + std::to_string(events.size()));
    CrashedDisk(start, events, count).ForEachState(8 * GetLengthFactor(), random, [&](const DiskFiles& disk) {
      if (HasFailure()) return;
      WriteDisk(disk);
      std::string found;
      ASSERT_NO_THROW(found = OpenAndSave(nullptr, nullptr));
      ASSERT_TRUE(found == before || found == after) << found;
    });
  }
}

// If only the owner may write to an infobase, undo files that other users have put next to it must be
// ignored.
TEST_P(CrashTest, IgnoresUndoFileOfAnotherUser) {
  if (geteuid() != 0) GTEST_SKIP() << "only root can give files away";
  constexpr uid_t kAuthor = 12345, kStranger = 12346;
  Make();
  const DiskFiles start = ReadDisk();
  const auto [before, after, events] = RecordSave([](Session&) {});
  std::mt19937 random(7);
  size_t rejected = 0;
  for (const auto& [maker, mode] :
       {std::pair(kAuthor, 0644), {0, 0644}, {kStranger, 0666}, {kStranger, 0644}}) {
    const bool isPlanted = maker == kStranger && mode == 0644;  // this undo file must be ignored
    for (size_t count = 0; count <= events.size(); ++count)
      CrashedDisk(start, events, count).ForEachState(1, random, [&](const DiskFiles& disk) {
        WriteDisk(disk);
        if (chown(kName, kAuthor, 0) != 0 || chmod(kName, mode) != 0) FAIL();
        if (std::filesystem::exists("a.000") && chown("a.000", maker, 0) != 0) FAIL();
        try {
          const std::string found = OpenAndSave(nullptr, nullptr);
          EXPECT_TRUE(isPlanted || found == before || found == after) << found;
        } catch (const common::CException& error) {
          EXPECT_TRUE(isPlanted) << error.GetText();
          ++rejected;
        }
      });
  }
  EXPECT_GT(rejected, 0);
}

// When an infobase is renamed, an undo file with the old name may be left behind. It must do no harm if the
// infobase gets its old name back.
TEST_P(CrashTest, IgnoresUndoFileOfEarlierSave) {
  std::mt19937 random(6);
  Make();
  {
    Session session(*this);
    session.transaction.BackUpItemLocks({{kFirstItemLock, 0, {1, 2, 3}}});
    std::filesystem::create_hard_link("a.000", "earlier");
    Change(session.transaction);
    session.transaction.Commit();
  }
  const DiskFiles start = ReadDisk();
  const auto [before, after, events] = RecordSave([](Session&) {});
  size_t opened = 0, rejected = 0;
  for (size_t count = 0; count <= events.size(); ++count) {
    SCOPED_TRACE("after event " + std::to_string(count) + " of " + std::to_string(events.size()));
    CrashedDisk(start, events, count).ForEachState(16, random, [&](const DiskFiles& disk) {
      if (HasFailure()) return;
      WriteDisk(disk);
      std::filesystem::copy("earlier", "a.000", std::filesystem::copy_options::overwrite_existing);
      try {
        const std::string found = OpenAndSave(nullptr, nullptr);
        ASSERT_TRUE(found == before || found == after) << found;
        ++opened;
      } catch (const common::CException& error) {
        ASSERT_THAT(error.GetText(), testing::HasSubstr("could not be found"));
        ++rejected;
      }
    });
  }
  EXPECT_GT(opened, 10u);
  EXPECT_GT(rejected, 10u);
}

// When the first save of a new infobase has returned, the infobase must survive any crash. After an earlier
// crash, it must either be complete or be rejected.
TEST_P(CrashTest, NewFileIsCompleteOrRejected) {
  std::mt19937 random(3);
  std::vector<DiskRecorder::Event> events;
  {
    DiskRecorder recorder(IsOurs);
    MakeNew();
    events = recorder.GetEvents();
  }
  const std::string whole = OpenAndSave(nullptr, nullptr);
  size_t rejected = 0;
  for (size_t count = 1; count <= events.size(); ++count) {
    SCOPED_TRACE("after event " + std::to_string(count) + " of " + std::to_string(events.size()));
    CrashedDisk({}, events, count).ForEachState(8 * GetLengthFactor(), random, [&](const DiskFiles& disk) {
      if (HasFailure()) return;
      WriteDisk(disk);
      try {
        ASSERT_EQ(OpenAndSave(nullptr, nullptr), whole);
      } catch (const common::CException& error) {
        ASSERT_LT(count, events.size()) << error.GetText();
        ++rejected;
      }
    });
  }
  EXPECT_GT(rejected, 10u);
}

// If an error occurs while an infobase is being created, the caller must get an exception, and no file may be
// left behind. Otherwise, the infobase must be complete.
TEST_P(CrashTest, DeletesNewFileAfterError) {
  size_t steps = SIZE_MAX, rejected = 0;
  for (size_t failing = 0; failing < steps; ++failing) {
    SCOPED_TRACE("event " + std::to_string(failing) + " fails");
    WriteDisk({});
    try {
      DiskRecorder recorder(IsOurs);
      recorder.FailEvents(failing);
      MakeNew();
      steps = recorder.GetEvents().size();
    } catch (const common::CException&) {
      ASSERT_TRUE(ReadDisk().empty());
      ++rejected;
      continue;
    }
    ASSERT_NO_THROW(OpenAndSave(nullptr, nullptr));
  }
  EXPECT_GT(rejected, 30u);
}

// Every write, flush, change of size and deletion during a save may fail, once or several times in a row. The
// next program that opens the infobase must find the state that was reported to the user. If the power fails
// as well, even while the save is being undone, it must find either the old or the new state.
TEST_P(CrashTest, DiskErrorLeavesOldOrNewState) {
  std::mt19937 random(2);
  Make();
  const DiskFiles start = ReadDisk();
  const auto [before, after, all] = RecordSave([](Session&) {});
  for (const size_t failures : {1, 2, 1000}) {
    for (size_t failing = 0;; ++failing) {
      SCOPED_TRACE("event " + std::to_string(failing) + " and " + std::to_string(failures - 1) +
                   " more fail");
      WriteDisk(start);
      std::vector<DiskRecorder::Event> events;
      bool saved = false;
      size_t first;
      {
        DiskRecorder recorder(IsOurs);
        Session session(*this);
        first = recorder.GetEvents().size() + failing;
        recorder.FailEvents(first, failures);
        try {
          Change(session.transaction);
          session.transaction.Commit();
          saved = true;
        } catch (const common::CException&) {
          session.transaction.Rollback(true);
        }
        recorder.FailEvents(SIZE_MAX);
        events = recorder.GetEvents();
      }
      std::string found;
      ASSERT_NO_THROW(found = OpenAndSave(nullptr, nullptr));
      // If the save can't be marked as undone either, the next program may find the new state although the
      // user got an error.
      ASSERT_TRUE(found == (saved ? after : before) || (!saved && failures > 1 && found == after)) << found;
      if (first >= events.size()) break;
      for (const size_t count : {events.size(), first + random() % (events.size() - first)}) {
        SCOPED_TRACE("then a crash after event " + std::to_string(count) + " of " +
                     std::to_string(events.size()));
        CrashedDisk(start, events, count)
            .ForEachState(8 * GetLengthFactor(), random, [&](const DiskFiles& disk) {
              if (HasFailure()) return;
              WriteDisk(disk);
              ASSERT_NO_THROW(found = OpenAndSave(nullptr, nullptr));
              ASSERT_TRUE(found == after || (found == before && !(saved && count == events.size()))) << found;
            });
      }
      if (HasFailure()) return;
    }
  }
}

// After a failed save, another user may save. If the first user then commits the same changes again, this
// must succeed, and must survive a power loss at any time, like every other save.
TEST_P(CrashTest, SaveAfterFailedSaveIsSafe) {
  std::mt19937 random(4);
  Make();
  const DiskFiles start = ReadDisk();
  size_t rejected = 0;
  bool hasFailed = true;
  for (size_t failing = 0; hasFailed && !HasFailure(); ++failing) {
    SCOPED_TRACE("event " + std::to_string(failing) + " fails");
    WriteDisk(start);
    std::vector<DiskRecorder::Event> events;
    std::string before, after;
    size_t failed = 0;
    {
      DiskRecorder recorder(IsOurs);
      Session session(*this);
      CPageFileTransaction& file = session.transaction;
      file.BackUpItemLocks({{kFirstItemLock, 0, {1, 2, 3}}});
      recorder.FailEvents(recorder.GetEvents().size() + failing);
      const auto save = [&] {
        file.GetWriteControl();
        Change(file);
        file.Commit();
        file.Commit();
      };
      file.StartSubtransaction();
      try {
        save();
      } catch (const common::CException&) {
        recorder.FailEvents(SIZE_MAX);
        for (uint16_t depth = file.StartSubtransaction(); depth > 1;) depth = file.Rollback();
        file.ReleaseWriteControl();
        {
          Session other(*this);
          other.transaction.StartSubtransaction();
          auto pages = Content::GetList(other.transaction);
          Content::Fill(other.transaction, pages[0].first, pages[0].second = 55);
          Content::SetList(other.transaction, pages);
          other.transaction.Commit();
          before = Content::Read(other.transaction);
        }
        failed = recorder.GetEvents().size();
        save();
      }
      events = recorder.GetEvents();
      hasFailed = std::any_of(events.begin(), events.end(), [](auto& event) { return event.failed; });
      after = Content::Read(file);
    }
    if (failed == 0) continue;
    ++rejected;
    for (int i = 0; i < 12; ++i) {
      const size_t count = i == 0 ? events.size() : failed + random() % (events.size() - failed);
      CrashedDisk(start, events, count)
          .ForEachState(4 * GetLengthFactor(), random, [&](const DiskFiles& disk) {
            if (HasFailure()) return;
            SCOPED_TRACE("then a crash after event " + std::to_string(count) + " of " +
                         std::to_string(events.size()));
            WriteDisk(disk);
            std::string found;
            ASSERT_NO_THROW(found = OpenAndSave(nullptr, nullptr));
            ASSERT_TRUE(found == after || (found == before && i != 0)) << found;
          });
    }
  }
  EXPECT_GT(rejected, 15u);
}

}  // namespace
}  // namespace storage
