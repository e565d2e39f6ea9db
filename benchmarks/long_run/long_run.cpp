// Usage: long_run [EDITS [SEED]] or long_run views [EDITS [SEED]]
//
// Three users edit the same infobase with the complete reader, and the result is compared with a simple list.
// The default is 10,000 edits and a random seed, which is printed. The same number of edits is made in views
// that show only some records (view_edits.cpp), and between the hits of searches (random_searches.cpp). With
// "views", only these two tests run.
//
// Each user is a separate process that types, splits, joins, deletes, cuts and pastes text, adds notes,
// popups, bookmarks and highlighters, undoes changes, saves, and closes and reopens the infobase. Sometimes,
// a user optimizes the infobase in place. Sometimes, a user process is killed, usually while saving; then the
// infobase is renamed for a moment while the others continue.
//
// After each round, the infobase must be undamaged and contain what was reported to the users as saved
// (journal_checker.h), and each query for a word must find the records that contain it. The program stops at
// the first error. It then keeps the folder with the infobase, a copy from before the last round, and the
// journal.
#include <signal.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/wait.h>

#include <iostream>
#include <random>
#include <thread>

#include "controls/document/testing/sample_infobase.h"
#include "controls/document/text/token_to_record_converter.h"
#include "platform/test_folder.h"
#include "text_marks.h"
#include "user_process.h"

namespace long_run {
namespace {

namespace fs = std::filesystem;
using document::RequireSuccess;

constexpr int kEditsInARound = 200, kRecords = 30, kWordsInARecord = 3;

// ---- Checks before and after the users' work, each in a separate process

class Infobase : public platform::TestFolder {
 protected:
  Infobase() { RequireSuccess(Tav_Initialize(0x409)); }
  ~Infobase() override { Tav_Terminate(); }
};

TEST_F(Infobase, IsMade) {
  document::SampleInfobase infobase(thisProcess.infobase);
  for (const char* field : {"Note", "Popup"}) infobase.AddField(field, "");
  infobase.AddHighlighter("Pen", "underline=1");
  std::ofstream journal(thisProcess.journal);
  std::vector<std::string> records;
  for (int record = 0, number = 1000; record < kRecords; ++record) {
    records.emplace_back();
    for (int word = 0; word < kWordsInARecord; ++word) {
      const std::string mark = thisProcess.name + std::to_string(number++);
      records.back() += mark + ' ';
      journal << thisProcess.name << " types " << mark << " - -\n";
    }
  }
  records.push_back("The end.");
  infobase.SetRecords(records);
  journal << thisProcess.name << " saved\n";
}

TEST_F(Infobase, IsSound) {
  tagTAVSESSION* session = nullptr;
  tagTAV* infobase = nullptr;
  RequireSuccess(Tav_CreateSession(&session));
  RequireSuccess(Tav_OpenInfobaseA(session, thisProcess.infobase.c_str(), nullptr, &infobase));
  EXPECT_EQ(Tav_Confirm(infobase, 0, nullptr, nullptr), TAV_OK) << Tav_GetErrorA();
  Tav_DestroySession(session);
}

TEST_F(Infobase, HoldsWhatWasSaved) {
  document::SampleInfobase infobase(thisProcess.infobase, document::SampleInfobase::Existing{});
  tagTAVCOUNT count{.size = sizeof count};
  RequireSuccess(Tav_GetCount(infobase.page, &count));
  document::Fragment records;
  for (uint32_t index = 0; index < count.view; ++index) {
    document::TokenToRecordConverter builder;
    RequireSuccess(
        Tav_ReadPageRecordsA(infobase.page, index, 1, document::TokenToRecordConverter::OnToken, &builder));
    records.push_back(builder.FinishFragment().value().front());
    EXPECT_FALSE(records.back().isError) << "record " << index;
  }

  std::vector<std::string> stored;
  std::map<std::string, std::set<uint32_t>> recordsWith;
  for (const TextMark& mark : FindTextMarks(records, infobase.infobase)) {
    stored.push_back(mark.name);
    if (mark.kind != TextMark::Kind::kBookmark) recordsWith[mark.name].insert(mark.position.record);
  }
  for (const std::string& fault : JournalChecker(thisProcess.journal).Compare(stored)) ADD_FAILURE() << fault;
  for (const auto& [mark, places] : recordsWith) {
    infobase.RunQuery(mark.c_str());
    RequireSuccess(Tav_GetCount(infobase.page, &count));
    EXPECT_EQ(count.hits, places.size()) << "records for the query " << mark;
  }
}

// ---- Starting and watching the processes

pid_t Begin(const char* test) {
  std::cout << std::flush;
  const pid_t process = fork();
  if (process != 0) return process;
  prctl(PR_SET_PDEATHSIG, SIGKILL);
  GTEST_FLAG_SET(brief, true);
  GTEST_FLAG_SET(filter, test);
  testing::InitGoogleTest();
  exit(RUN_ALL_TESTS());
}

bool Succeeds(const char* test) {
  int status = 0;
  waitpid(Begin(test), &status, 0);
  return status == 0;
}

bool EditViews(int edits, uint32_t seed) {
  thisProcess.edits = edits;
  thisProcess.seed = seed;
  return Succeeds("Views.*:Searches.*");
}

class LongRun {
 public:
  LongRun(fs::path folder, uint32_t seed, Shared* shared) : folder_(std::move(folder)), random_(seed) {
    thisProcess = {
        kUsers[0] + std::string("0"), folder_ / "book.tav", folder_ / "journal.txt", seed, 0, shared};
  }

  bool Run(int edits) {
    bool isWell = Succeeds("Infobase.IsMade");
    for (int left = edits; left > 0 && isWell; left -= kEditsInARound) {
      fs::copy_file(thisProcess.infobase, folder_ / "before.tav", fs::copy_options::overwrite_existing);
      isWell = Work(std::min(left, kEditsInARound)) &&
               Succeeds("Infobase.IsSound:Infobase.HoldsWhatWasSaved") &&
               EditViews(std::min(left, kEditsInARound), static_cast<uint32_t>(random_()));
      std::cout << edits - left + kEditsInARound << " edits, " << lives_ << " lives, " << deaths_
                << " killed\n";
    }
    return isWell;
  }

 private:
  void BeginUser(size_t user) {
    thisProcess.name = kUsers[user] + std::to_string(++lives_);
    thisProcess.seed = static_cast<uint32_t>(random_());
    ++thisProcess.shared->starting;
    users_[Begin("User.Works")] = {user, thisProcess.name};
  }

  void RemoveFolderOf(const std::string& life) const {
    std::error_code missing;
    const std::string own = fs::read_symlink(folder_ / life, missing);
    for (const std::string& path : {own, own + ".settings", std::string(folder_ / life)})
      if (!own.empty()) fs::remove_all(path);
  }

  void RenameForAMoment() {
    Shared& shared = *thisProcess.shared;
    shared.isRenamed = true;
    if (!shared.isOptimizing && shared.starting == 0) {
      const fs::path renamed = folder_ / "renamed.tav";
      fs::rename(thisProcess.infobase, renamed);
      std::this_thread::sleep_for(std::chrono::milliseconds(random_() % 300));
      fs::rename(renamed, thisProcess.infobase);
    }
    shared.isRenamed = false;
  }

  // Runs the three users until all edits are made. A user whose process was killed is started again.
  bool Work(int edits) {
    bool isWell = true;
    thisProcess.shared->editsLeft = edits;
    for (size_t user = 0; user < std::size(kUsers); ++user) BeginUser(user);
    while (!users_.empty()) {
      int status = 0;
      const auto [user, life] = users_.extract(wait(&status)).mapped();
      RemoveFolderOf(life);
      if (status == 0) continue;
      std::ofstream(thisProcess.journal, std::ios::app) << life << " dies\n";
      thisProcess.shared->isOptimizing = false;
      if (!WIFSIGNALED(status) || WTERMSIG(status) != SIGKILL) {
        std::cout << life << " ended with " << status << '\n';
        isWell = false;
        thisProcess.shared->editsLeft = 0;
      } else {
        ++deaths_;
        RenameForAMoment();
        BeginUser(user);
      }
    }
    return isWell;
  }

  const fs::path folder_;
  std::mt19937 random_;
  std::map<pid_t, std::pair<size_t, std::string>> users_;
  int lives_ = 0, deaths_ = 0;
};

}  // namespace
}  // namespace long_run

int main(int count, char** arguments) {
  using namespace long_run;
  const bool hasOnlyViews = count > 1 && std::string_view(arguments[1]) == "views";
  if (hasOnlyViews) --count, ++arguments;
  const int edits = count > 1 ? atoi(arguments[1]) : 10'000;
  const uint32_t seed =
      count > 2 ? static_cast<uint32_t>(strtoul(arguments[2], nullptr, 10)) : std::random_device()();
  if (hasOnlyViews) {
    std::cout << "Seed " << seed << std::endl;
    return !EditViews(edits, seed);
  }
  std::string folder = fs::temp_directory_path() / "long_run_XXXXXX";
  void* const memory =
      mmap(nullptr, sizeof(Shared), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  if (!mkdtemp(folder.data()) || memory == MAP_FAILED) return 2;
  std::cout << "Seed " << seed << ", folder " << folder << std::endl;
  if (!LongRun(folder, seed, new (memory) Shared).Run(edits)) return 1;
  fs::remove_all(folder);
}
