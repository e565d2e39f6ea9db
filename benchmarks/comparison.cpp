// Compares an infobase with two other search engines: a full-text table of SQLite (FTS5) and a database of
// Xapian. All three store the same records including their texts, and answer the same queries. The program
// prints the times and memory of the infobase relative to the other two. Each line of the output is measured
// in new processes. The three search engines take turns, and only the best result of each one counts. Queries
// run in three situations:
//
//   cold   the file is only on the disk, as after the computer was started
//   first  the file is in the system's cache, but the program hasn't read anything yet
//   again  the query is repeated
//
//   comparison [MEGABYTES [RECORDS]]  random words; default: 200 MB with 2500 records per MB
//   comparison 580 1000000            a million records with 100 words each
//   comparison book                   the King James Bible, from the program "bible"
//   comparison FILE                   the lines of a text file
#include <fcntl.h>
#include <sqlite3.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>
#include <xapian.h>

#include <algorithm>
#include <array>
#include <cctype>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <filesystem>
#include <functional>
#include <random>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "manager/tav.h"
#include "sample_texts.h"

namespace {

constexpr int kRounds = 5, kProcesses = 3;
constexpr size_t kSaves = 50, kMinSaves = 5;  // number of saves if each changes one record, and minimum if
                                              // each changes more
constexpr size_t kMaxChanged = 100;
constexpr double kLongQuestion = 1000;  // milliseconds; slower queries are repeated only once
constexpr uint32_t kRecordsOfChapter = 100, kRecordsOfNote = 4;

// The first record of each chapter is its heading, and every fourth record is a note.
bool IsHeading(uint32_t index) {
  return index % kRecordsOfChapter == 0;
}
bool IsNote(uint32_t index) {
  return index % kRecordsOfNote == 1;
}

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

constexpr char kNote[] = "XNOTE";  // the term that marks notes in Xapian

// The same query in the query languages of the infobase, SQLite and Xapian
struct Wording {
  std::string query, match;
  Xapian::Query xapian;
};

struct Question {
  const char* what;
  std::vector<Wording> wordings;  // queries that run one after another
  // `isRanked` queries return only the ten best records. `isRead` queries also read the text of the first ten
  // records.
  bool isRanked = false, isRead = false;
  bool countsChapters = false;
};

struct Change {  // the new text of a record
  uint32_t index;
  std::string text;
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
    tagTAVSTYLE style;
    tagTAVPARA para;
    tagTAVCHARA format;
    TAV_INIT(style), TAV_INIT(para), TAV_INIT(format);
    para.mask = format.mask = 0xFFFFFFFF;
    strcpy(format.fontName, "Times New Roman");
    format.fontSize = 240;
    Check(Tav_AddLevelA(infobase_, "Chapter", "Normal Level", &style, &para, &format, nullptr, &chapter_));
    Check(
        Tav_AddFieldA(infobase_, "Note", 1, TAVFIELD_WORDS | TAVFIELD_OUTSIDE, &format, 0, nullptr, &note_));
    tagTAVRECORD* record = nullptr;
    uint32_t index = 0;
    ForEachText([&](const std::string& text) {
      if (record)
        Check(Tav_WriteRecordA(record, TXR_RECORD_BREAK, 0, 0));
      else
        Check(Tav_CreateRecord(infobase_, nullptr, nullptr, &record));
      Write(record, {index++, text});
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
    Check(Tav_GetLevelIDA(infobase_, "Chapter", &chapter_));
    Check(Tav_GetFieldIDA(infobase_, "Note", &note_));
    const char* texts = writes ? "[include:[universe]]" : "[include:[hitrecords][fulltext]]";
    Check(Tav_CreateBinderA(infobase_, "", 1, &texts, &page_, &binder_));
  }
  void Save(std::span<const Change> changes) {
    for (const Change& change : changes) {
      tagTAVID id;
      tagTAVRECORD* record;
      Check(Tav_GetRecordID(page_, change.index, &id));
      Check(Tav_OpenPageRecord(page_, &id, &record));
      Write(record, change);
      Check(Tav_CloseRecord(record, nullptr));
    }
    Check(Tav_CommitA(infobase_, nullptr, nullptr));
  }
  uint32_t Ask(const Question& question, const Wording& wording) {
    Check(Tav_ChangeQueryA(binder_, wording.query.c_str(), nullptr, nullptr));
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
  static uintptr_t At(const void* data) { return reinterpret_cast<uintptr_t>(data); }
  void Write(tagTAVRECORD* record, const Change& change) const {
    const auto& [index, text] = change;
    if (IsHeading(index)) Check(Tav_WriteRecordA(record, TXR_LEVEL_ID, At(&chapter_), 0));
    if (IsNote(index)) Check(Tav_WriteRecordA(record, TXR_FIELD, 1, At(&note_)));
    Check(Tav_WriteRecordA(record, TXR_TEXT, At(text.data()), text.size()));
    if (IsNote(index)) Check(Tav_WriteRecordA(record, TXR_FIELD, 0, At(&note_)));
  }

  tagTAVSESSION* session_;
  tagTAV* infobase_;
  tagTAVBINDER* binder_;
  tagTAVPAGE* page_;
  tagTAVID chapter_, note_;
};

class Table {
 public:
  static constexpr char kFile[] = "texts.db";

  Table() { sqlite3_open(kFile, &db_); }

  void Build() {
    Run("CREATE VIRTUAL TABLE texts USING fts5(text, note)");
    Run("BEGIN");
    sqlite3_stmt* insert = Prepare("INSERT INTO texts VALUES (?, ?)");
    uint32_t index = 0;
    ForEachText([&](const std::string& text) {
      const Change record{index++, text};
      Bind(insert, record);
      if (sqlite3_step(insert) != SQLITE_DONE) Fail(sqlite3_errmsg(db_));
      sqlite3_reset(insert);
    });
    sqlite3_finalize(insert);
    Run("COMMIT");
    sqlite3_close(db_);
  }
  // SQLite reads the table definitions when the first query is prepared. This prepares a query that isn't
  // needed, so that the reading isn't included in the measured times.
  void Open(bool) { sqlite3_finalize(Prepare("SELECT rowid FROM texts")); }
  void Save(std::span<const Change> changes) {
    Run("BEGIN");
    sqlite3_stmt* update = Prepare("UPDATE texts SET text = ?, note = ? WHERE rowid = ?");
    for (const Change& change : changes) {
      Bind(update, change);
      sqlite3_bind_int64(update, 3, change.index + 1);
      if (sqlite3_step(update) != SQLITE_DONE) Fail(sqlite3_errmsg(db_));
      sqlite3_reset(update);
    }
    sqlite3_finalize(update);
    Run("COMMIT");
  }
  uint32_t Ask(const Question& question, const Wording& wording) {
    const std::string match = " FROM texts WHERE texts MATCH ?";
    if (question.isRanked) return Step("SELECT rowid" + match + " ORDER BY rank LIMIT 10", wording.match);
    if (question.isRead) Step("SELECT text || note" + match + " ORDER BY rowid LIMIT 10", wording.match);
    const std::string chapter = "(rowid - 1) / " + std::to_string(kRecordsOfChapter);
    sqlite3_stmt* ask =
        Prepare("SELECT count(" + (question.countsChapters ? "DISTINCT " + chapter : "*") + ")" + match);
    Bind(ask, 1, wording.match);
    if (sqlite3_step(ask) != SQLITE_ROW) Fail(sqlite3_errmsg(db_));
    const auto hits = static_cast<uint32_t>(sqlite3_column_int64(ask, 0));
    sqlite3_finalize(ask);
    return hits;
  }

 private:
  static void Bind(sqlite3_stmt* statement, int place, const std::string& text) {
    sqlite3_bind_text(statement, place, text.data(), static_cast<int>(text.size()), SQLITE_STATIC);
  }
  static void Bind(sqlite3_stmt* statement, const Change& change) {
    static const std::string none;
    Bind(statement, 1, IsNote(change.index) ? none : change.text);
    Bind(statement, 2, IsNote(change.index) ? change.text : none);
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

class Database {
 public:
  static constexpr char kFile[] = "texts.xapian";  // this is a folder

  void Build() {
    Xapian::WritableDatabase database(kFile, Xapian::DB_CREATE);
    uint32_t index = 0;
    ForEachText([&](const std::string& text) { database.add_document(MakeDocument({index++, text})); });
    database.commit();
  }
  void Open(bool writes) {
    if (writes)
      writable_ = Xapian::WritableDatabase(kFile, Xapian::DB_OPEN);
    else
      database_ = Xapian::Database(kFile);
  }
  void Save(std::span<const Change> changes) {
    for (const Change& change : changes) writable_.replace_document(change.index + 1, MakeDocument(change));
    writable_.commit();
  }
  uint32_t Ask(const Question& question, const Wording& wording) {
    Xapian::Enquire enquire(database_);
    enquire.set_query(wording.xapian);
    if (question.isRanked) return enquire.get_mset(0, 10).size();
    if (question.countsChapters) enquire.set_collapse_key(kChapter);
    enquire.set_weighting_scheme(Xapian::BoolWeight());
    const Xapian::MSet found = enquire.get_mset(0, question.isRead ? 10 : 0, database_.get_doccount());
    for (auto hit = found.begin(); hit != found.end(); ++hit) hit.get_document().get_data();
    return found.get_matches_estimated();  // exact, because Xapian checks all documents here
  }

 private:
  static constexpr Xapian::valueno kChapter = 0;

  static Xapian::Document MakeDocument(const Change& record) {
    const auto& [index, text] = record;
    Xapian::Document document;
    document.add_value(kChapter, std::to_string(index / kRecordsOfChapter));
    if (IsNote(index)) document.add_boolean_term(kNote);
    document.set_data(text);
    Xapian::TermGenerator words;
    words.set_document(document);
    words.index_text(text);
    return document;
  }

  Xapian::Database database_;
  Xapian::WritableDatabase writable_;
};

struct Cost {
  Times first;
  double cold = 0, again = 0;  // milliseconds; `again` is the best of the repeated queries
  uint32_t hits = 0;
  double memory = 0;  // peak memory of the process, in megabytes
};

// Runs the work in a new process, which returns its times through a pipe.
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

void TakeBest(Cost& best, const Cost& cost) {
  const auto take = [](double& least, double time) { least = least == 0 ? time : std::min(least, time); };
  take(best.first.passed, cost.first.passed);
  take(best.first.processor, cost.first.processor);
  take(best.cold, cost.cold);
  take(best.again, cost.again);
  take(best.memory, cost.memory);
  best.hits = cost.hits;
}

using Costs = std::array<Cost, 3>;  // for the infobase, SQLite and Xapian, in this order

template <class Side>
Cost MeasureBuild() {
  return Measure([] {
    Clock clock;
    Side().Build();
    return Cost{clock.Lap()};
  });
}

// Returns the median time of several saves. Each save replaces the text of `changed` random records with the
// text of other records.
template <class Side>
Cost MeasureSaves(size_t changed) {
  return Measure([changed] {
    std::vector<std::string> texts;
    uint32_t records = 0;
    ForEachText([&](const std::string& text) {
      if (++records % 100 == 0 && texts.size() < kMaxChanged) texts.push_back(text);
    });
    Side side;
    side.Open(true);
    // Use `changed` as the seed, so that each number of changes affects different records.
    std::mt19937 random(static_cast<uint32_t>(changed));
    std::vector<Cost> costs;
    for (size_t i = std::max(kSaves / changed, kMinSaves); i > 0; --i) {
      std::vector<Change> changes(changed);
      for (Change& change : changes)
        change = {static_cast<uint32_t>(random() % records), texts[random() % texts.size()]};
      Clock clock;
      side.Save(changes);
      costs.push_back({clock.Lap()});
    }
    std::ranges::sort(costs, {}, [](const Cost& cost) { return cost.first.passed; });
    return costs[costs.size() / 2];
  });
}

std::vector<std::filesystem::path> FindFiles(const char* path) {
  if (!std::filesystem::is_directory(path)) return {path};
  std::vector<std::filesystem::path> files;
  for (const auto& file : std::filesystem::directory_iterator(path)) files.push_back(file.path());
  return files;
}

double GetTotalSize(const char* path) {
  double size = 0;
  for (const auto& file : FindFiles(path)) size += static_cast<double>(std::filesystem::file_size(file));
  return size;
}

void DropFromSystemCache(const char* path) {
  for (const auto& name : FindFiles(path)) {
    const int file = open(name.c_str(), O_RDONLY);
    if (file < 0 || posix_fadvise(file, 0, 0, POSIX_FADV_DONTNEED) != 0) Fail("A file stays in memory.");
    close(file);
  }
}

template <class Side>
void MeasureQuestion(const Question& question, Cost& best) {
  const auto ask = [&] {
    Side side;
    side.Open(false);
    const auto askAll = [&] {
      uint32_t hits = 0;
      for (const Wording& wording : question.wordings) hits += side.Ask(question, wording);
      return hits;
    };
    Clock clock;
    Cost cost{.hits = askAll()};
    cost.first = clock.Lap();
    cost.again = cost.first.passed;
    for (int round = 1; round < (cost.again < kLongQuestion ? kRounds : 2); ++round) {
      askAll();
      cost.again = std::min(cost.again, clock.Lap().passed);
    }
    return cost;
  };
  DropFromSystemCache(Side::kFile);
  const double cold = Measure(ask).first.passed;
  Cost cost = Measure(ask);
  cost.cold = cold;
  TakeBest(best, cost);
}

Costs MeasureQuestion(const Question& question) {
  Costs best{};
  for (int i = 0; i < kProcesses; ++i) {
    MeasureQuestion<Infobase>(question, best[0]);
    MeasureQuestion<Table>(question, best[1]);
    MeasureQuestion<Database>(question, best[2]);
  }
  return best;
}

void Print(const char* what, const Costs& costs) {
  const Cost& own = costs[0];
  printf("%-26s %8.1f %5.0f", what, own.first.passed, own.memory);
  for (const Cost& peer : std::span(costs).subspan(1)) {
    const auto print = [](double own, double peer) {
      if (own == 0)
        printf(" %6s", "");
      else
        printf(" %6.2f", own / peer);
    };
    printf("  ");
    print(own.cold, peer.cold);
    print(own.first.passed, peer.first.passed);
    print(own.again, peer.again);
    print(own.first.processor, peer.first.processor);
    print(own.memory, peer.memory);
  }
}

std::string Join(const std::vector<std::string>& words, const std::string& between) {
  std::string joined;
  for (const std::string& word : words) joined += (joined.empty() ? "" : between) + word;
  return joined;
}

Wording MakeWording(const std::string& begin, const std::string& end, const std::string& match,
                    Xapian::Query::op how, const std::vector<std::string>& words, uint32_t window = 0) {
  return {begin + Join(words, " ") + end, match, Xapian::Query(how, words.begin(), words.end(), window)};
}
Wording AskForBest(const std::vector<std::string>& words) {
  return MakeWording("[rank,10:[sum:", "]]", Join(words, " OR "), Xapian::Query::OP_OR, words);
}

// Returns queries with three words each. The words are taken from random positions in the text, so frequent
// words are also frequent in the queries.
std::vector<Wording> DrawWords() {
  constexpr size_t kDrawn = 10 * 3;
  size_t records = 0, at = 0;
  ForEachText([&](const std::string&) { ++records; });
  std::mt19937 random(1);
  std::vector<std::string> words;
  ForEachText([&](const std::string& text) {
    if (at++ < words.size() * records / kDrawn || words.size() == kDrawn || text.empty()) return;
    // Take the word after the next blank. If there is no blank, npos + 1 is 0, which selects the first word.
    const size_t begin = text.find(' ', random() % text.size()) + 1;
    const auto isLetter = [](char c) { return std::islower(static_cast<unsigned char>(c)) != 0; };
    const std::string word(text.begin() + begin,
                           std::find_if_not(text.begin() + begin, text.end(), isLetter));
    if (!word.empty()) words.push_back(word);
  });
  std::ranges::shuffle(words, random);
  std::vector<Wording> drawn;
  for (size_t i = 0; i + 3 <= words.size(); i += 3) drawn.push_back(AskForBest({&words[i], &words[i] + 3}));
  return drawn;
}

std::vector<Question> MakeQuestions(const std::string& common, const std::string& other,
                                    const std::string& third, const std::string& rare) {
  using Xapian::Query;
  const std::vector<std::string> three{common, other, third};
  const Wording word{common, common, Query(common)};
  return {
      {"a common word", {word}},
      {"a rare word", {{rare, rare, Query(rare)}}},
      {"its first ten records", {word}, false, true},
      {"two common words", {MakeWording("[and:", "]", common + ' ' + other, Query::OP_AND, {common, other})}},
      {"a common and a rare word",
       {MakeWording("[and:", "]", common + ' ' + rare, Query::OP_AND, {common, rare})}},
      {"a phrase",
       {MakeWording("[orderedprox,0:", "]", '"' + common + ' ' + other + '"', Query::OP_PHRASE,
                    {common, other}, 2)}},
      {"a phrase of three",
       {MakeWording("[orderedprox,0:", "]", '"' + Join(three, " ") + '"', Query::OP_PHRASE, three, 3)}},
      {"a word near another",
       {MakeWording("[windowprox,7:", "]", "NEAR(" + other + ' ' + third + ", 5)", Query::OP_NEAR,
                    {other, third}, 7)}},
      {"any of three words", {MakeWording("[or:", "]", Join(three, " OR "), Query::OP_OR, three)}},
      {"the ten best for them", {AskForBest(three)}, true},
      {"for words of the text, 10x", DrawWords(), true},
      {"a*", {{"a*", "a*", Query(Query::OP_WILDCARD, "a")}}},
      {"a common word in notes",
       {{"[field,Note:" + common + "]", "note : " + common, Query(common) & Query(kNote)}}},
      {"the chapters that have it",
       {{"[parents,Chapter:" + common + "]", common, Query(common)}},
       false,
       false,
       true},
  };
}

}  // namespace

int main(int count, char** arguments) {
  const std::string text = count > 1 ? arguments[1] : "200";
  const std::filesystem::path source = std::filesystem::absolute(text);
  const bool isBook = text == "book", isFile = !isBook && std::filesystem::is_regular_file(source);
  if (!isBook && !isFile && text.find_first_not_of("0123456789") != text.npos) Fail("There is no such file.");
  std::string folder = std::filesystem::temp_directory_path() / "comparison_XXXXXX";
  if (!mkdtemp(folder.data())) Fail("No temporary folder.");
  std::filesystem::current_path(folder);
  // Create the texts in a separate process. Otherwise, this memory would be counted for all processes that
  // are started later.
  Measure([&] {
    const uint64_t megabytes = std::max(1ull, strtoull(text.c_str(), nullptr, 10));
    const uint64_t records =
        count > 2 ? std::max(100ull, strtoull(arguments[2], nullptr, 10)) : megabytes * 2500;
    if (isBook)
      WriteBibleTexts();
    else if (isFile)
      std::filesystem::copy_file(source, kTextsFile);
    else
      WriteRandomTexts(megabytes, records);
    return Cost{};
  });
  const std::vector<Question> questions =
      isBook   ? MakeQuestions("and", "the", "lord", "bethlehem")
      : isFile ? MakeQuestions("of", "the", "first", "ocean")
               : MakeQuestions(MakeWord(3), MakeWord(5), MakeWord(40), MakeWord(5000));

  printf("%-26s %8s %5s", "", "ms", "MB");
  for (const char* peer : {"SQLite", "Xapian"})
    printf("  %6s %6s %6s %6s %6s", "cold", peer, "again", "CPU", "MB");
  printf("\n");
  Print("building", {MeasureBuild<Infobase>(), MeasureBuild<Table>(), MeasureBuild<Database>()});
  const double own = GetTotalSize(Infobase::kFile);
  printf("   file %.0f MB, %.2f and %.2f\n", own / 1e6, own / GetTotalSize(Table::kFile),
         own / GetTotalSize(Database::kFile));
  for (const Question& question : questions) {
    const Costs costs = MeasureQuestion(question);
    Print(question.what, costs);
    printf("   %u hits", costs[0].hits);
    if (costs[0].hits != costs[1].hits) printf(", SQLite finds %u", costs[1].hits);
    if (costs[0].hits != costs[2].hits) printf(", Xapian finds %u", costs[2].hits);
    printf("\n");
  }
  for (const auto& [what, changed] : {std::pair("saving one changed record", size_t{1}),
                                      {"saving ten of them", 10},
                                      {"saving a hundred", kMaxChanged}}) {
    Print(what,
          {MeasureSaves<Infobase>(changed), MeasureSaves<Table>(changed), MeasureSaves<Database>(changed)});
    printf("\n");
  }
  std::filesystem::current_path("/");
  std::filesystem::remove_all(folder);
}
