// Asks an infobase and a full-text table of SQLite (FTS5) the same questions over the same records, first
// with nothing read and then again, and prints times and ratios.
//
//   query_benchmark [MEGABYTES [RECORDS]]  200 500000
#include <sqlite3.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "engine/index/index_update.h"
#include "engine/model/entry_frame.h"
#include "engine/retrieval/open_infobase.h"
#include "engine/retrieval/query_tree.h"
#include "platform/clock.h"
#include "texts.h"

namespace {

// Infobase and Table offer the same three steps, Build, Open and Ask, so that the template Measure
// can time either of them. main first moves to a new temporary folder and has the texts made
// there; both Build methods then go through them with ForEachText. Build must come before Measure,
// which reopens its side for each question and then asks it several times. Calls to the engine
// leave their message in the shared error buffer, which Check prints before it ends the program,
// while Table asks SQLite for the message.
constexpr char kInfobase[] = "texts.tav", kTable[] = "texts.db";
// The first question counts as a round, so four repeats follow it.
constexpr int kRounds = 5;

char error[SRV_ERROR_SIZE];
uint32_t version;
void Check(int32_t result) {
  if (result != 0) Fail(error);
}

class Clock {
 public:
  double Milliseconds() const { return static_cast<double>(platform::Microseconds() - begin_) / 1e3; }

 private:
  const uint64_t begin_ = platform::Microseconds();
};

class Infobase {
 public:
  Infobase() {
    // Set before Srv_Initialize, so that the index service is in place when the engine starts.
    engine::GetServices().index = &engine::GetIndexService();
    Check(Srv_Initialize(1033, error));
    Check(Srv_CreateSession("", nullptr, nullptr, &session_, error));
  }
  void Build() {
    tagSRVTAV* tav;
    Check(Srv_CreateInfobase(session_, kInfobase, nullptr, nullptr, nullptr, nullptr, &tav, &version, error));
    // Declared outside the callback because its address goes to Srv_CloseRecord and then to the
    // next Srv_CreateRecord.
    STAVID last{};
    ForEachText([&](const std::string& text) {
      tagSRVRECORD* record;
      Check(Srv_CreateRecord(tav, nullptr, &last, nullptr, nullptr, &record, &version, error));
      Check(Srv_WriteRecord(record, text.data(), static_cast<uint32_t>(text.size()), &version, error));
      STAVID level{};
      Check(Srv_CloseRecord(record, &level, &last, 1, error));
    });
    Check(Srv_UpdateIndex(tav, nullptr, nullptr, &version, error));
    Check(Srv_Commit(tav, nullptr, nullptr, &version, error));
    Srv_CloseInfobase(tav);
  }
  void Open() {
    // tav_ is still null at the first call, because Build uses and closes a handle of its own.
    if (tav_) Srv_CloseInfobase(tav_);
    tagTAVOPENOPTIONSA options{};
    options.size = sizeof options;
    options.access = 1;
    Check(Srv_OpenInfobase(session_, kInfobase, &options, nullptr, nullptr, nullptr, nullptr, &tav_, &version,
                           error));
  }
  uint32_t Ask(const std::string& question) {
    uint32_t hits = 0;
    // The callback hands its result out through the reference to hits. A question with an error
    // ends the program before DoQuery runs.
    Check(engine::ReadEntry(tav_, &version, error, [&](engine::CInfobase& infobase) {
      auto& searched = infobase.Get<retrieval::OpenInfobase>();
      const auto tree = retrieval::CreateQueryTree(searched, question);
      if (!tree->GetError().empty()) Fail(tree->GetError());
      tree->DoQuery(searched, searched.GetSecuritySet());
      hits = tree->GetHitCount();
    }));
    return hits;
  }

 private:
  tagSRVSESSION* session_ = nullptr;
  tagSRVTAV* tav_ = nullptr;
};

class Table {
 public:
  void Build() {
    Open();
    Run("CREATE VIRTUAL TABLE texts USING fts5(text)");
    // Without this transaction, each insert would be committed on its own.
    Run("BEGIN");
    sqlite3_stmt* insert = Prepare("INSERT INTO texts VALUES (?)");
    ForEachText([&](const std::string& text) {
      // SQLITE_STATIC means that SQLite makes no copy, so text must stay unchanged until the step
      // is done.
      sqlite3_bind_text(insert, 1, text.data(), static_cast<int>(text.size()), SQLITE_STATIC);
      sqlite3_step(insert);
      sqlite3_reset(insert);
    });
    sqlite3_finalize(insert);
    Run("COMMIT");
    // This FTS5 command merges the pieces of the index into one, so that questions don't have to
    // search several.
    Run("INSERT INTO texts(texts) VALUES ('optimize')");
  }
  void Open() {
    // Closing a null connection does nothing. Statements must be finalized before this, or SQLite
    // refuses to close.
    sqlite3_close(db_);
    sqlite3_open(kTable, &db_);
    // A negative size is in KiB, so this is about 1 GB. It applies to one connection and must be
    // repeated after each opening.
    Run("PRAGMA cache_size = -1000000");
  }
  uint32_t Ask(const std::string& question) {
    sqlite3_stmt* ask = Prepare("SELECT count(*) FROM texts WHERE texts MATCH ?");
    sqlite3_bind_text(ask, 1, question.data(), static_cast<int>(question.size()), SQLITE_STATIC);
    // A count returns one row even if nothing matches, so any other result is an error.
    if (sqlite3_step(ask) != SQLITE_ROW) Fail(sqlite3_errmsg(db_));
    const uint32_t hits = static_cast<uint32_t>(sqlite3_column_int64(ask, 0));
    sqlite3_finalize(ask);
    return hits;
  }

 private:
  void Run(const char* sql) {
    if (sqlite3_exec(db_, sql, nullptr, nullptr, nullptr) != SQLITE_OK) Fail(sqlite3_errmsg(db_));
  }
  // The caller must finalize the statement.
  sqlite3_stmt* Prepare(const char* sql) {
    sqlite3_stmt* statement;
    if (sqlite3_prepare_v2(db_, sql, -1, &statement, nullptr) != SQLITE_OK) Fail(sqlite3_errmsg(db_));
    return statement;
  }

  sqlite3* db_ = nullptr;
};

struct Times {
  double first, again;
  uint32_t hits;
};

template <class Side>
Times Measure(Side& side, const std::string& question) {
  side.Open();
  // Starts after Open, so opening isn't part of the first time.
  const Clock clock;
  Times times{.hits = side.Ask(question)};
  // The first time is also the starting value of the minimum. If the rounds take 9, 4, 3, 5 and 4
  // ms, first is 9 and again is 3.
  times.first = times.again = clock.Milliseconds();
  for (int round = 1; round < kRounds; ++round) {
    const Clock clock;
    side.Ask(question);
    times.again = std::min(times.again, clock.Milliseconds());
  }
  return times;
}

}  // namespace

int main(int count, char** arguments) {
  // mkdtemp replaces the six X in place, so folder then holds the real name.
  std::string folder = std::filesystem::temp_directory_path() / "query_benchmark_XXXXXX";
  if (!mkdtemp(folder.data())) Fail("No temporary folder.");
  std::filesystem::current_path(folder);
  const uint64_t megabytes = count > 1 ? strtoull(arguments[1], nullptr, 10) : 200;
  MakeTexts(megabytes, count > 2 ? strtoull(arguments[2], nullptr, 10) : megabytes * 2500);

  Infobase infobase;
  infobase.Build();
  Table table;
  table.Build();

  const std::string common = MakeWord(3), other = MakeWord(5), third = MakeWord(40), rare = MakeWord(5000);
  // FTS5 counts the words between the two in NEAR: at most 5 between them makes a span of at most
  // 7, the number in the infobase's query.
  const struct {
    const char* what;
    std::string query, match;
  } kQuestions[] = {
      {"a common word", common, common},
      {"two common words", "[and:" + common + ' ' + other + ']', common + ' ' + other},
      {"a common and a rare word", "[and:" + common + ' ' + rare + ']', common + ' ' + rare},
      {"a phrase", "[orderedprox,0:" + common + ' ' + other + ']', '"' + common + ' ' + other + '"'},
      {"a phrase with a rare word", "[orderedprox,0:" + common + ' ' + rare + ']',
       '"' + common + ' ' + rare + '"'},
      {"a word near another", "[windowprox,7:" + other + ' ' + third + ']',
       "NEAR(" + other + ' ' + third + ", 5)"},
      {"a*", "a*", "a*"},
      {"three words, any", "[or:" + common + ' ' + other + ' ' + third + ']',
       common + " OR " + other + " OR " + third},
  };
  printf("%-28s %10s   %21s   %21s\n", "", "hits", "first ms  SQLite ratio", "again ms  SQLite ratio");
  for (const auto& [what, query, match] : kQuestions) {
    const Times own = Measure(infobase, query), peer = Measure(table, match);
    // Ratios below 1 mean that the infobase is faster: 2 ms against 4 ms gives 0.50. Only the
    // numbers of hits are compared, not the records.
    printf("%-28s %10u   %7.1f %7.1f %5.2f   %7.1f %7.1f %5.2f%s\n", what, own.hits, own.first, peer.first,
           own.first / peer.first, own.again, peer.again, own.again / peer.again,
           own.hits == peer.hits ? "" : "  SQLite finds others");
  }
  std::filesystem::current_path("/");
  std::filesystem::remove_all(folder);
  return 0;
}
