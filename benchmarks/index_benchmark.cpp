// Builds an infobase and a full-text table of SQLite (FTS5, which keeps the texts too) from the same records,
// each in a process of its own, and prints the ratios. Then saves single records in the infobase.
//
//   index_benchmark [SAVES [MEGABYTES [RECORDS]]]  words as frequent as in a language; 1000 200 500000
//   index_benchmark SAVES book                     the King James Bible, from the program "bible"
#include <sqlite3.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <string>
#include <vector>

#include "engine/index/index_update.h"
#include "engine/srv.h"
#include "platform/clock.h"
#include "texts.h"

namespace {

// Both names are relative. `main` makes a new temporary folder the current one before the forks,
// so the child processes and the parent, which reads the file sizes, all find the same files.
constexpr char kInfobase[] = "texts.tav", kTable[] = "texts.db";

// ---- The two sides.

class Clock {
 public:
  // Returns the seconds since the previous call, or since construction for the first one, and
  // starts the next lap at the same moment. Successive laps therefore leave no gap between them.
  double Lap() {
    const uint64_t before = last_;
    last_ = platform::Microseconds();
    return static_cast<double>(last_ - before) / 1e6;
  }

 private:
  uint64_t last_ = platform::Microseconds();
};

char error[SRV_ERROR_SIZE];
uint32_t version;
// Prints the text in the shared buffer `error`, so it must directly enclose a call that was given
// this buffer.
void Check(int32_t result) {
  if (result != 0) Fail(error);
}

// Passes the id of the previous record to `Srv_CreateRecord` and then puts the new id in `last`.
// Callers start with an empty id and keep the same variable for the whole series.
void WriteRecord(tagSRVTAV* tav, STAVID& last, const std::string& text) {
  tagSRVRECORD* record;
  Check(Srv_CreateRecord(tav, nullptr, &last, nullptr, nullptr, &record, &version, error));
  Check(Srv_WriteRecord(record, text.data(), static_cast<uint32_t>(text.size()), &version, error));
  STAVID level{}, id{};
  Check(Srv_CloseRecord(record, &level, &id, 1, error));
  last = id;
}

// Runs only in the child processes. The parent never starts the engine, so each child begins with
// a fresh one.
tagSRVSESSION* StartEngine() {
  engine::GetServices().index = &engine::GetIndexService();
  tagSRVSESSION* session;
  Check(Srv_Initialize(1033, error));
  Check(Srv_CreateSession("", nullptr, nullptr, &session, error));
  return session;
}

void BuildInfobase() {
  tagSRVSESSION* session = StartEngine();
  Clock clock;
  tagSRVTAV* tav;
  Check(Srv_CreateInfobase(session, kInfobase, nullptr, nullptr, nullptr, nullptr, &tav, &version, error));
  STAVID last{};
  ForEachText([&](const std::string& text) { WriteRecord(tav, last, text); });
  printf("  records written    %8.2f s\n", clock.Lap());
  // A separate call before the commit gives the index a lap of its own.
  Check(Srv_UpdateIndex(tav, nullptr, nullptr, &version, error));
  printf("  index updated      %8.2f s\n", clock.Lap());
  Check(Srv_Commit(tav, nullptr, nullptr, &version, error));
  printf("  saved              %8.2f s\n", clock.Lap());
  Srv_CloseInfobase(tav);
}

void BuildTable() {
  sqlite3* db;
  sqlite3_stmt* insert;
  const auto run = [&](const char* sql) {
    if (sqlite3_exec(db, sql, nullptr, nullptr, nullptr) != SQLITE_OK) Fail(sqlite3_errmsg(db));
  };
  sqlite3_open(kTable, &db);
  run("CREATE VIRTUAL TABLE texts USING fts5(text)");
  // One transaction encloses all inserts. Without it, SQLite would commit after each row, and the
  // benchmark would mainly measure these commits.
  run("BEGIN");
  sqlite3_prepare_v2(db, "INSERT INTO texts VALUES (?)", -1, &insert, nullptr);
  ForEachText([&](const std::string& text) {
    // SQLITE_STATIC means that SQLite doesn't copy the text, which is enough because `text`
    // outlives the step below. The reset must follow before the next text, because a statement
    // that is still active accepts no new binding.
    sqlite3_bind_text(insert, 1, text.data(), static_cast<int>(text.size()), SQLITE_STATIC);
    if (sqlite3_step(insert) != SQLITE_DONE) Fail(sqlite3_errmsg(db));
    sqlite3_reset(insert);
  });
  sqlite3_finalize(insert);
  run("COMMIT");
  sqlite3_close(db);
}

// Needs the infobase that `BuildInfobase` has left in the current folder.
void SaveSingleRecords(size_t saves) {
  tagSRVSESSION* session = StartEngine();
  tagTAVOPENOPTIONSA options{};
  options.size = sizeof options;
  options.access = 2;
  tagSRVTAV* tav;
  Check(Srv_OpenInfobase(session, kInfobase, &options, nullptr, nullptr, nullptr, nullptr, &tav, &version,
                         error));
  std::vector<std::string> texts;
  // The texts are collected before the clock starts, so that producing them isn't measured. If
  // there are fewer texts than `saves`, fewer records are saved.
  ForEachText([&](const std::string& text) {
    if (texts.size() < saves) texts.push_back(text);
  });
  std::vector<double> times;
  STAVID last{};
  Clock clock;
  for (const std::string& text : texts) {
    WriteRecord(tav, last, text);
    Check(Srv_Commit(tav, nullptr, nullptr, &version, error));
    times.push_back(clock.Lap() * 1000);
  }
  // Takes a copy, because `nth_element` reorders the values and `times` must stay in the order of
  // the saves. For an even count it returns the upper of the two middle values. The vector must
  // not be empty.
  const auto median = [](std::vector<double> some) {
    std::nth_element(some.begin(), some.begin() + some.size() / 2, some.end());
    return some[some.size() / 2];
  };
  // Rounds up, so that even a single save leaves one value for the median: 1000 saves give 100, 15
  // give 2, and 1 gives 1.
  const size_t tenth = (times.size() + 9) / 10;
  printf("%zu saves of one record: median %.1f ms, of the first tenth %.1f ms, of the last %.1f ms\n",
         times.size(), median(times), median({times.begin(), times.begin() + tenth}),
         median({times.end() - tenth, times.end()}));
  Srv_CloseInfobase(tav);
}

// Seconds for the two times, megabytes for the peak memory and for the file.
struct Cost {
  double time, processor, memory, size;
};

Cost Measure(const char* name, const std::function<void()>& build, const char* file) {
  printf("%s\n", name);
  // The child inherits a copy of the output buffer. Without this flush, it could print the name a
  // second time.
  fflush(stdout);
  Clock clock;
  const pid_t child = fork();
  if (child == 0) {
    build();
    fflush(stdout);
    // Skips the exit handlers and static destructors that the child has inherited from the parent.
    // It doesn't flush the output either, hence the flush before it.
    _exit(0);
  }
  // The initial 1 stays if `wait4` fails, for example because `fork` has created no child, so that
  // this also counts as a failure.
  int status = 1;
  rusage usage{};
  wait4(child, &status, 0, &usage);
  if (status != 0) Fail("It failed.");
  const auto seconds = [](const timeval& time) { return time.tv_sec + time.tv_usec / 1e6; };
  // Linux reports `ru_maxrss` in kilobytes. The usage is that of this one child, so the peak of
  // one build can't hide that of the other.
  const Cost cost{clock.Lap(), seconds(usage.ru_utime) + seconds(usage.ru_stime), usage.ru_maxrss / 1024.0,
                  file ? std::filesystem::file_size(file) / 1e6 : 0};
  if (file)
    printf("  %.2f s, processor %.2f s, memory %.0f MB, file %.0f MB\n", cost.time, cost.processor,
           cost.memory, cost.size);
  return cost;
}

}  // namespace

int main(int count, char** arguments) {
  std::string folder = std::filesystem::temp_directory_path() / "index_benchmark_XXXXXX";
  if (!mkdtemp(folder.data())) Fail("No temporary folder.");
  std::filesystem::current_path(folder);
  // Zero and text that isn't a number become 1.
  const auto number = [&](int i, uint64_t usual) {
    return count > i ? std::max<uint64_t>(1, strtoull(arguments[i], nullptr, 10)) : usual;
  };
  // Without a number of records, there are 2500 for each megabyte: 10 megabytes give 25,000
  // records.
  if (count > 2 && std::string(arguments[2]) == "book")
    TakeBook();
  else
    MakeTexts(number(2, 200), number(3, number(2, 200) * 2500));
  const Cost own = Measure("Infobase", BuildInfobase, kInfobase);
  const Cost peer = Measure("SQLite FTS5", BuildTable, kTable);
  printf("Infobase / SQLite: time %.2f, processor %.2f, memory %.2f, file %.2f\n", own.time / peer.time,
         own.processor / peer.processor, own.memory / peer.memory, own.size / peer.size);
  // Comes last because it adds to the infobase whose size has been measured above.
  Measure(
      "Saving", [&] { SaveSingleRecords(number(1, 1000)); }, nullptr);
  std::filesystem::current_path("/");
  std::filesystem::remove_all(folder);
  return 0;
}
