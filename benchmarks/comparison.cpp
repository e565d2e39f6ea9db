// Asks an infobase and a full-text table of SQLite (FTS5, which keeps the texts too) to store the same
// records and to answer the same questions, and prints what the infobase needs in relation to SQLite. Each
// line is measured in new processes for either side. A question is asked
//
//   cold   with the file on the disk alone, as after the machine has started
//   first  with the file in the system's memory, but nothing read by the program
//   again  once more
//
//   comparison [MEGABYTES [RECORDS]]  words as frequent as in a language; 200, and 2500 records for each
//   comparison 580 1000000            a million records of 100 words
//   comparison book                   the King James Bible, from the program "bible"
#include <fcntl.h>
#include <sqlite3.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <functional>
#include <random>
#include <string>
#include <utility>
#include <vector>

#include "manager/tav.h"
#include "texts.h"

namespace {

constexpr int kSaves = 50, kRounds = 5, kProcesses = 5;

struct Times {  // in milliseconds
  double passed = 0, processor = 0;
};

class Clock {
 public:
  Times Lap() {
    const Times before = std::exchange(last_, Now());
    return {last_.passed - before.passed, last_.processor - before.processor};
  }

 private:
  static double Read(clockid_t clock) {
    timespec time;
    clock_gettime(clock, &time);
    return time.tv_sec * 1e3 + time.tv_nsec / 1e6;
  }
  static Times Now() { return {Read(CLOCK_MONOTONIC), Read(CLOCK_PROCESS_CPUTIME_ID)}; }

  Times last_ = Now();
};

struct Question {
  const char* what;
  std::string query, match;
  bool isRanked = false, isRead = false;  // asks for the ten best, for the text of the first ten
};

class Infobase {
 public:
  static constexpr char kFile[] = "texts.tav";

  Infobase() {
    Check(Tav_Initialize(0x409));
    Check(Tav_CreateSession(&session_));
  }

  void Build() {
    tagTAVCREATEOPTIONSA options;
    TAV_INIT(options);
    options.flags = TAVCREATE_PHRASES | TAVCREATE_HEADINGS;
    options.compression = 1;
    Check(Tav_CreateInfobaseA(session_, kFile, &options, &infobase_));
    tagTAVRECORD* record = nullptr;
    ForEachText([&](const std::string& text) {
      if (record)
        Check(Tav_WriteRecordA(record, TXR_RECORD_BREAK, 0, 0));
      else
        Check(Tav_CreateRecord(infobase_, nullptr, nullptr, &record));
      Write(record, text);
    });
    Check(Tav_CloseRecord(record, nullptr));
    Check(Tav_CommitA(infobase_, nullptr, nullptr));
    Tav_CloseInfobase(infobase_);
  }
  void Open(bool writes) {
    tagTAVOPENOPTIONSA options{};
    options.size = sizeof options;
    options.access = writes ? 2 : 1;
    Check(Tav_OpenInfobaseA(session_, kFile, &options, &infobase_));
    const char* texts = writes ? "[include:[universe]]" : "[include:[hitrecords][fulltext]]";
    Check(Tav_CreateBinderA(infobase_, "", 1, &texts, &page_, &binder_));
  }
  void Change(uint32_t index, const std::string& text) {
    tagTAVID id;
    tagTAVRECORD* record;
    Check(Tav_GetRecordID(page_, index, &id));
    Check(Tav_OpenPageRecord(page_, &id, &record));
    Write(record, text);
    Check(Tav_CloseRecord(record, nullptr));
    Check(Tav_CommitA(infobase_, nullptr, nullptr));
  }
  uint32_t Ask(const Question& question) {
    Check(Tav_ChangeQueryA(binder_, question.query.c_str(), nullptr, nullptr));
    tagTAVCOUNT count;
    TAV_INIT(count);
    Check(Tav_GetCount(page_, &count));
    const auto take = [](void*, uint32_t, uintptr_t, uintptr_t) { return 1; };
    if (question.isRead) Check(Tav_ReadPageRecordsA(page_, 0, std::min(count.view, 10u), take, nullptr));
    return count.view;
  }

 private:
  static void Check(int32_t result) {
    if (result != TAV_OK) Fail(Tav_GetErrorA());
  }
  static void Write(tagTAVRECORD* record, const std::string& text) {
    Check(Tav_WriteRecordA(record, TXR_TEXT, reinterpret_cast<uintptr_t>(text.data()), text.size()));
  }

  tagTAVSESSION* session_;
  tagTAV* infobase_;
  tagTAVBINDER* binder_;
  tagTAVPAGE* page_;
};

class Table {
 public:
  static constexpr char kFile[] = "texts.db";

  Table() { sqlite3_open(kFile, &db_); }

  void Build() {
    Run("CREATE VIRTUAL TABLE texts USING fts5(text)");
    Run("BEGIN");
    sqlite3_stmt* insert = Prepare("INSERT INTO texts VALUES (?)");
    ForEachText([&](const std::string& text) {
      Bind(insert, 1, text);
      if (sqlite3_step(insert) != SQLITE_DONE) Fail(sqlite3_errmsg(db_));
      sqlite3_reset(insert);
    });
    sqlite3_finalize(insert);
    Run("COMMIT");
    sqlite3_close(db_);
  }
  void Open(bool) { sqlite3_finalize(Prepare("SELECT rowid FROM texts")); }  // reads the definitions
  void Change(uint32_t index, const std::string& text) {
    sqlite3_stmt* update = Prepare("UPDATE texts SET text = ? WHERE rowid = ?");
    Bind(update, 1, text);
    sqlite3_bind_int64(update, 2, index + 1);
    if (sqlite3_step(update) != SQLITE_DONE) Fail(sqlite3_errmsg(db_));
    sqlite3_finalize(update);
  }
  uint32_t Ask(const Question& question) {
    const std::string match = " FROM texts WHERE texts MATCH ?";
    if (question.isRanked) return Step("SELECT rowid" + match + " ORDER BY rank LIMIT 10", question.match);
    if (question.isRead) Step("SELECT text" + match + " ORDER BY rowid LIMIT 10", question.match);
    sqlite3_stmt* ask = Prepare("SELECT count(*)" + match);
    Bind(ask, 1, question.match);
    if (sqlite3_step(ask) != SQLITE_ROW) Fail(sqlite3_errmsg(db_));
    const auto hits = static_cast<uint32_t>(sqlite3_column_int64(ask, 0));
    sqlite3_finalize(ask);
    return hits;
  }

 private:
  static void Bind(sqlite3_stmt* statement, int place, const std::string& text) {
    sqlite3_bind_text(statement, place, text.data(), static_cast<int>(text.size()), SQLITE_STATIC);
  }
  void Run(const char* sql) {
    if (sqlite3_exec(db_, sql, nullptr, nullptr, nullptr) != SQLITE_OK) Fail(sqlite3_errmsg(db_));
  }
  sqlite3_stmt* Prepare(const std::string& sql) {
    sqlite3_stmt* statement;
    if (sqlite3_prepare_v2(db_, sql.c_str(), -1, &statement, nullptr) != SQLITE_OK) Fail(sqlite3_errmsg(db_));
    return statement;
  }
  uint32_t Step(const std::string& sql, const std::string& match) {
    sqlite3_stmt* ask = Prepare(sql);
    Bind(ask, 1, match);
    uint32_t rows = 0;
    while (sqlite3_step(ask) == SQLITE_ROW) sqlite3_column_text(ask, 0), ++rows;
    sqlite3_finalize(ask);
    return rows;
  }

  sqlite3* db_;
};

struct Cost {
  Times first;
  double cold = 0, again = 0;  // of a question; again: the best of the next rounds
  uint32_t hits = 0;
  double memory = 0;  // the most that the whole process has had, in megabytes
};

// Does the work in a new process, which tells its times.
Cost Measure(const std::function<Cost()>& work) {
  int ends[2];
  if (pipe(ends) != 0) Fail("No pipe.");
  fflush(stdout);
  const pid_t child = fork();
  if (child == 0) {
    const Cost cost = work();
    _exit(write(ends[1], &cost, sizeof cost) != sizeof cost);
  }
  close(ends[1]);
  Cost cost;
  const bool isWhole = read(ends[0], &cost, sizeof cost) == sizeof cost;
  close(ends[0]);
  int status = 1;
  rusage usage{};
  wait4(child, &status, 0, &usage);
  if (status != 0 || !isWhole) Fail("It failed.");
  cost.memory = usage.ru_maxrss / 1024.0;
  return cost;
}

Cost Median(int count, const std::function<Cost(int)>& measure) {
  std::vector<Cost> costs;
  for (int i = 0; i < count; ++i) costs.push_back(measure(i));
  std::ranges::sort(costs, {}, [](const Cost& cost) { return cost.first.passed; });
  return costs[count / 2];
}

template <class Side>
Cost MeasureBuild() {
  return Measure([] {
    Clock clock;
    Side().Build();
    return Cost{clock.Lap()};
  });
}

// Records anywhere get the texts of others.
template <class Side>
Cost MeasureSaves() {
  return Measure([] {
    std::vector<std::string> texts;
    uint32_t records = 0;
    ForEachText([&](const std::string& text) {
      if (++records % 100 == 0 && texts.size() < kSaves) texts.push_back(text);
    });
    Side side;
    side.Open(true);
    std::mt19937 random(1);
    return Median(static_cast<int>(texts.size()), [&](int i) {
      Clock clock;
      side.Change(random() % records, texts[i]);
      return Cost{clock.Lap()};
    });
  });
}

void DropFromSystemCache(const char* path) {
  const int file = open(path, O_RDONLY);
  if (file < 0 || posix_fadvise(file, 0, 0, POSIX_FADV_DONTNEED) != 0) Fail("A file stays in memory.");
  close(file);
}

template <class Side>
Cost MeasureQuestion(const Question& question) {
  const auto ask = [&] {
    Side side;
    side.Open(false);
    Clock clock;
    Cost cost{.hits = side.Ask(question)};
    cost.first = clock.Lap();
    cost.again = cost.first.passed;
    for (int round = 1; round < kRounds; ++round) {
      side.Ask(question);
      cost.again = std::min(cost.again, clock.Lap().passed);
    }
    return cost;
  };
  const Cost cold = Median(kProcesses, [&](int) {
    DropFromSystemCache(Side::kFile);
    return Measure(ask);
  });
  Cost cost = Median(kProcesses, [&](int) { return Measure(ask); });
  cost.cold = cold.first.passed;
  return cost;
}

void Print(const char* what, const Cost& own, const Cost& peer) {
  printf("%-26s %8.1f %8.1f %6.2f %9.2f %6.0f %6.2f", what, own.first.passed, peer.first.passed,
         own.first.passed / peer.first.passed, own.first.processor / peer.first.processor, own.memory,
         own.memory / peer.memory);
}

std::vector<Question> MakeQuestions(const std::string& common, const std::string& other,
                                    const std::string& third, const std::string& rare) {
  const std::string three = common + ' ' + other + ' ' + third,
                    any = common + " OR " + other + " OR " + third;
  return {
      {"a common word", common, common},
      {"its first ten records", common, common, false, true},
      {"two common words", "[and:" + common + ' ' + other + ']', common + ' ' + other},
      {"a common and a rare word", "[and:" + common + ' ' + rare + ']', common + ' ' + rare},
      {"a phrase", "[orderedprox,0:" + common + ' ' + other + ']', '"' + common + ' ' + other + '"'},
      {"a word near another", "[windowprox,7:" + other + ' ' + third + ']',
       "NEAR(" + other + ' ' + third + ", 5)"},
      {"any of three words", "[or:" + three + ']', any},
      {"the ten best for them", "[rank,10:[sum:" + three + "]]", any, true},
      {"a*", "a*", "a*"},
  };
}

}  // namespace

int main(int count, char** arguments) {
  std::string folder = std::filesystem::temp_directory_path() / "comparison_XXXXXX";
  if (!mkdtemp(folder.data())) Fail("No temporary folder.");
  std::filesystem::current_path(folder);
  const bool isBook = count > 1 && std::string(arguments[1]) == "book";
  Measure([&] {  // apart, or its memory would count for every process that follows
    const uint64_t megabytes = count > 1 ? std::max(1ull, strtoull(arguments[1], nullptr, 10)) : 200;
    const uint64_t records =
        count > 2 ? std::max(100ull, strtoull(arguments[2], nullptr, 10)) : megabytes * 2500;
    isBook ? TakeBook() : MakeTexts(megabytes, records);
    return Cost{};
  });
  const std::vector<Question> questions =
      isBook ? MakeQuestions("and", "the", "lord", "bethlehem")
             : MakeQuestions(MakeWord(3), MakeWord(5), MakeWord(40), MakeWord(5000));

  printf("%-26s %8s %8s %6s %9s %6s %6s %6s %6s\n", "", "ms", "SQLite", "ratio", "processor", "MB", "ratio",
         "cold", "again");
  Print("building", MeasureBuild<Infobase>(), MeasureBuild<Table>());
  const double own = static_cast<double>(std::filesystem::file_size(Infobase::kFile)),
               peer = static_cast<double>(std::filesystem::file_size(Table::kFile));
  printf("%14s   file %.0f MB, %.2f\n", "", own / 1e6, own / peer);
  for (const Question& question : questions) {
    const Cost own = MeasureQuestion<Infobase>(question), peer = MeasureQuestion<Table>(question);
    Print(question.what, own, peer);
    printf(" %6.2f %6.2f   %u hits", own.cold / peer.cold, own.again / peer.again, own.hits);
    if (own.hits != peer.hits) printf(", SQLite finds %u", peer.hits);
    printf("\n");
  }
  Print("saving one changed record", MeasureSaves<Infobase>(), MeasureSaves<Table>());
  printf("\n");
  std::filesystem::current_path("/");
  std::filesystem::remove_all(folder);
}
