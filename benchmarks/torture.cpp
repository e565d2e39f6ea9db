// Usage: torture [SECONDS [SEED [INFOBASE]]]
//
// Tries to damage infobases. The default is 60 seconds and a random seed, which is printed.
//
// In the first half of the time, several processes edit, search, save and roll back the same infobase, and
// are killed at random times. Sometimes, the infobase is renamed while it is open, and an earlier copy
// temporarily takes its place. After each round, the infobase must be undamaged and contain everything that
// was saved. The index must return the same results as a new index of the same texts.
//
// In the second half, damaged copies of an infobase are opened, searched, edited, saved and checked. This may
// fail, but must neither crash nor hang. If INFOBASE is given, only this second test runs, with copies of
// that infobase. Files that caused errors are kept in the folder that is printed at the beginning.
#include <signal.h>
#include <sys/mman.h>
#include <sys/time.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <list>
#include <random>
#include <string>
#include <utility>
#include <vector>

#include "manager/tav.h"
#include "page_forging.h"

namespace {

namespace fs = std::filesystem;

// These names are relative to the temporary folder that `main` makes current. `kEmpty` has a level
// and a field but no records, and is the start of `kGood` and of each `kFresh`. The writers work
// on `kShared`, which begins as a copy of `kGood`. `kDamaged` is made from `kGood` for each test
// of the second half.
constexpr char kEmpty[] = "empty.tav", kFresh[] = "fresh.tav", kShared[] = "shared.tav", kGood[] = "good.tav",
               kDamaged[] = "damaged.tav", kRenamed[] = "renamed.tav", kBackup[] = "backup";
constexpr size_t kWriters = 4, kWords = 300;
// These limits are in seconds. The second one is for processes that wait forever, and therefore use no
// processor time.
constexpr uint32_t kMaxProcessorSeconds = 120, kMaxElapsedSeconds = 600;

using Random = std::mt19937_64;

// Returns a number from 0 to `below` - 1. `below` must not be 0, so callers check for empty lists
// and pages first. Used as a condition, Pick(random, 4) is true in three of four cases.
uint32_t Pick(Random& random, size_t below) {
  return static_cast<uint32_t>(random() % below);
}

// Makes up to 59 words, or in one of 20 cases a hundred times as many, up to 5,900. The text can
// also be empty. The inner Pick chooses the limit for the outer one, so low numbers are much more
// frequent than high ones, and queries find both common and rare words.
std::string MakeText(Random& random) {
  std::string text;
  for (uint32_t i = Pick(random, 60) * (Pick(random, 20) ? 1 : 100); i-- > 0;)
    text += "word" + std::to_string(Pick(random, 1 + Pick(random, kWords))) + (Pick(random, 9) ? " " : ". ");
  return text;
}

// ---- Access to the infobase, in a process that may crash ----

bool isTold = false;  // whether errors are printed
// Errors are an expected result in most child processes, so they are printed only in those that
// set `isTold`.
bool Works(int32_t result, const char* what) {
  if (result != TAV_OK && isTold) fprintf(stderr, "  %s: %d %s\n", what, result, Tav_GetErrorA());
  return result == TAV_OK;
}
// Passes the source text of the call along, so that a printed error shows which call has failed.
#define WORKS(call) Works(call, #call)

// A session with at most one open infobase. `binder`, `all` and `hits` belong to the infobase in
// `tav`, and are made again by `ShowPages` whenever another one is opened.
struct Infobase {
  tagTAVSESSION* session = nullptr;
  tagTAV* tav = nullptr;
  tagTAVBINDER* binder = nullptr;
  tagTAVPAGE *all = nullptr, *hits = nullptr;

  Infobase() {
    WORKS(Tav_Initialize(0x409));
    WORKS(Tav_CreateSession(&session));
  }
  ~Infobase() { Tav_Terminate(); }

  // Closes the current infobase first. `WriteOn` uses this to discard changes that it hasn't
  // saved. `tav` is cleared before the attempt, so that after a failure the next call doesn't
  // close the old infobase again.
  bool Open(const char* path, uint32_t access) {
    if (tav) Tav_CloseInfobase(tav);
    tav = nullptr;
    tagTAVOPENOPTIONSA options{};
    options.size = sizeof options;
    options.access = access;
    return WORKS(Tav_OpenInfobaseA(session, path, &options, &tav)) && ShowPages();
  }
  // Must be called while no infobase is open, because it overwrites `tav`. The level "Chapter" and
  // the field "Note" are what `Write` looks up and what the queries refer to.
  bool Create(const char* path) {
    tagTAVCREATEOPTIONSA options;
    TAV_INIT(options);
    options.flags = TAVCREATE_PHRASES | TAVCREATE_HEADINGS;
    options.compression = 1;
    if (!WORKS(Tav_CreateInfobaseA(session, path, &options, &tav))) return false;
    tagTAVSTYLE style;
    tagTAVPARA para;
    tagTAVCHARA format;
    TAV_INIT(style), TAV_INIT(para), TAV_INIT(format);
    para.mask = format.mask = 0xFFFFFFFF;
    return WORKS(Tav_AddLevelA(tav, "Chapter", "Normal Level", &style, &para, &format, nullptr, nullptr)) &&
           WORKS(Tav_AddFieldA(tav, "Note", 1, TAVFIELD_WORDS | TAVFIELD_OUTSIDE, &format, 0, nullptr,
                               nullptr)) &&
           ShowPages();
  }
  // Creates both pages in one binder. `hits` follows the query that `Ask` sets on this binder,
  // while `all` is used to reach any record by its index.
  bool ShowPages() {
    const char* pages[] = {"[include:[universe][fulltext]]",
                           "[include:[hitrecords][fullheading][fulltext][highlight]]"};
    tagTAVPAGE* made[2];
    if (!WORKS(Tav_CreateBinderA(tav, "", 2, pages, made, &binder))) return false;
    all = made[0], hits = made[1];
    return true;
  }

  // Returns 0 on failure, so callers treat a page that can't be counted like an empty one.
  uint32_t Count(tagTAVPAGE* page) {
    tagTAVCOUNT count;
    TAV_INIT(count);
    return WORKS(Tav_GetCount(page, &count)) ? count.view : 0;
  }
  // Returns -1 if the query fails, which callers can tell from a query without hits.
  int64_t Ask(const std::string& query) {
    return WORKS(Tav_ChangeQueryA(binder, query.c_str(), nullptr, nullptr)) ? Count(hits) : -1;
  }
  // Discards the content. Only whether it can be read matters here.
  bool Read(tagTAVPAGE* page, uint32_t first, uint32_t count) {
    const auto take = [](void*, uint32_t, uintptr_t, uintptr_t) { return 1; };
    return WORKS(Tav_ReadPageRecordsA(page, first, count, take, nullptr));
  }
  bool GetRecord(uint32_t index, tagTAVID* id) { return WORKS(Tav_GetRecordID(all, index, id)); }

  // Writes the text with a note in a field. If `isHeading` is true, a heading is written first.
  bool Write(tagTAVRECORD* record, const std::string& text, const std::string& note, bool isHeading) {
    const auto write = [&](uint32_t token, uintptr_t a, uintptr_t b) {
      return WORKS(Tav_WriteRecordA(record, token, a, b));
    };
    const auto writeText = [&](const std::string& text) {
      return write(TXR_TEXT, reinterpret_cast<uintptr_t>(text.data()), text.size());
    };
    tagTAVID chapter, field;
    // Looks up both IDs before the first write, so nothing is written if one of them is missing.
    if (!WORKS(Tav_GetLevelIDA(tav, "Chapter", &chapter)) || !WORKS(Tav_GetFieldIDA(tav, "Note", &field)))
      return false;
    if (isHeading &&
        !(write(TXR_LEVEL_ID, reinterpret_cast<uintptr_t>(&chapter), 0) && write(TXR_CUSTOM_HEADING, 1, 0) &&
          writeText("Chapter " + note) && write(TXR_CUSTOM_HEADING, 0, 0)))
      return false;
    // The note is enclosed by the beginning and end of the field, so a query such as
    // [field,Note:pair7] finds the record by its name. The space keeps the note and the first word
    // of the text apart.
    return write(TXR_FIELD, 1, reinterpret_cast<uintptr_t>(&field)) && writeText(note) &&
           write(TXR_FIELD, 0, reinterpret_cast<uintptr_t>(&field)) && writeText(" " + text);
  }
  bool Add(const tagTAVID* after, const std::string& text, const std::string& note, bool isHeading,
           tagTAVID* id) {
    tagTAVRECORD* record;
    if (!WORKS(Tav_CreateRecord(tav, after, nullptr, &record))) return false;
    // The record is closed even if writing has failed. This is why the result is kept, and tested
    // only after the call that closes the record.
    const bool isWritten = Write(record, text, note, isHeading);
    return WORKS(Tav_CloseRecord(record, id)) && isWritten;
  }
  // Replaces the note as well as the text, so the caller must pass the old name again if the
  // record is to keep it.
  bool Replace(const tagTAVID& id, const std::string& text, const std::string& note) {
    tagTAVRECORD* record;
    if (!WORKS(Tav_OpenPageRecord(all, &id, &record))) return false;
    const bool isWritten = Write(record, text, note, false);
    return WORKS(Tav_CloseRecord(record, nullptr)) && isWritten;
  }
  bool Save() { return WORKS(Tav_CommitA(tav, nullptr, nullptr)); }
  bool Confirm() { return WORKS(Tav_Confirm(tav, 0, nullptr, nullptr)); }
};

const std::string kQueries[] = {"word1",
                                "word*",
                                "[and:word2 word3]",
                                "[or:word4[not:word1]]",
                                "[orderedprox,0:word1 word2]",
                                "[windowprox,5:word1 word3]",
                                "[field,Note:pair*]",
                                "[rank,10:[sum:word5 word6 word7]]",
                                "[headings,Chapter]",
                                "[recordprox,2:word1 word9]"};

// ---- Processes ----

// Runs the work in a new process. `End` returns its exit code, or 1000 plus the signal that ended the
// process.
pid_t Start(const std::function<int()>& work) {
  // The child gets a copy of the output buffers and writes them when it calls `exit`. Without this
  // line, pending output would appear twice.
  fflush(nullptr);
  const pid_t child = fork();
  if (child == 0) {
    // The timers are set in the child, because a child doesn't inherit them. Their signals end the
    // process by default, so `End` returns more than 1000 for a process that hangs.
    const itimerval time{{}, {kMaxProcessorSeconds, 0}};
    setitimer(ITIMER_PROF, &time, nullptr);
    alarm(kMaxElapsedSeconds);
    // The child ends here and doesn't return into the code of the caller.
    exit(work());
  }
  return child;
}
// SIGKILL is signal 9 and gives 1009. Exit codes are at most 255, so the two kinds of results
// can't be confused.
int End(pid_t child) {
  int status;
  waitpid(child, &status, 0);
  return WIFSIGNALED(status) ? 1000 + WTERMSIG(status) : WEXITSTATUS(status);
}

int findings = 0;
// Copies the file at once, because later rounds change or replace it. This is called only in the
// parent process, since a child would count in its own copy of `findings`.
void Report(const std::string& what, const char* file) {
  ++findings;
  const std::string kept = "finding" + std::to_string(findings) + ".tav";
  fs::copy_file(file, kept);
  printf("\n%s: %s\n", kept.c_str(), what.c_str());
}

// ---- Several writers ----

// Writers always add and remove two records with the same name together, so a query for this name must find
// both or none. Before and after each save, each writer stores in `pairs` which of its pairs must exist.
enum State : uint8_t { kUnused, kUnknown, kThere, kGone };
// Writer 1, for example, owns the numbers from 65,536 to 131,071. Writers can therefore store
// states without locking, as no two of them use the same entry.
constexpr size_t kPairs = 1 << 16;  // for each writer
State* pairs;                       // in memory that all writers share

struct Pair {
  size_t number;
  tagTAVID ids[2];
};

// Works until it is killed, and returns only if the infobase can't be opened, for example while it
// is renamed. `own` contains only pairs that this process has saved. Pairs of earlier writers stay
// in the infobase untouched.
int WriteOn(size_t writer, uint64_t seed) {
  Random random(seed);
  Infobase infobase;
  if (!infobase.Open(kShared, 2)) return 0;
  std::vector<Pair> own;
  // Finds the number after the last one that earlier rounds have used. The search starts at the
  // end of the writer's range, because pairs that were discarded before a save leave unused
  // numbers in between. If 65,536 and 65,538 are used, writer 1 continues with 65,539.
  size_t next = (writer + 1) * kPairs;
  while (next > writer * kPairs && pairs[next - 1] == kUnused) --next;
  for (;;) {
    std::vector<std::pair<size_t, State>> changes;
    // The changes are made to a copy, which replaces `own` only after they have been saved.
    std::vector<Pair> after = own;
    bool isWhole = true;
    // Makes 1 to 6 changes, or in one of eight cases up to 250, so that saves of very different
    // sizes are interrupted. A failed change ends the loop, and `isWhole` then prevents saving
    // half a pair.
    for (uint32_t i = Pick(random, Pick(random, 8) ? 6 : 250) + 1; i-- > 0 && isWhole;) {
      if (after.empty() || Pick(random, 3)) {
        Pair pair{next++, {}};
        const std::string name = "pair" + std::to_string(pair.number);
        for (tagTAVID& id : pair.ids) {
          tagTAVID place;
          const uint32_t count = infobase.Count(infobase.all);
          // An empty infobase has no record to insert behind, and Pick must not be called with 0.
          const bool isBehind = count > 0 && infobase.GetRecord(Pick(random, count), &place);
          isWhole &=
              infobase.Add(isBehind ? &place : nullptr, MakeText(random), name, !Pick(random, 10), &id);
        }
        after.push_back(pair);
        changes.emplace_back(pair.number, kThere);
      } else {
        const size_t which = Pick(random, after.size());
        const Pair pair = after[which];
        // Half of these changes replace the texts and half remove the pair. Replacing keeps the
        // name, so the state of the pair stays the same and nothing is added to `changes`.
        if (Pick(random, 2)) {
          for (const tagTAVID& id : pair.ids)
            isWhole &= infobase.Replace(id, MakeText(random), "pair" + std::to_string(pair.number));
        } else {
          for (const tagTAVID& id : pair.ids) isWhole &= WORKS(Tav_DestroyPageRecord(infobase.all, &id));
          after.erase(after.begin() + which);
          changes.emplace_back(pair.number, kGone);
        }
      }
    }
    // Searches while the changes are not saved yet, so the index is also used in this condition.
    const int64_t hits = infobase.Ask(kQueries[Pick(random, std::size(kQueries))]);
    if (hits > 0) infobase.Read(infobase.hits, Pick(random, hits), 1);
    if (isWhole && Pick(random, 4)) {
      // The order matters. A writer that is killed during the save leaves its pairs saved or not
      // saved, and `kUnknown` allows both. The final state is stored only after the save has
      // succeeded. If a pair was added and removed in the same round, the later entry in `changes`
      // wins.
      for (const auto& [number, state] : changes) pairs[number] = kUnknown;
      if (infobase.Save()) {
        for (const auto& [number, state] : changes) pairs[number] = state;
        own = std::move(after);
        continue;
      }
    }
    // Saving has failed or was skipped, so discard the changes by opening the infobase again.
    if (!infobase.Open(kShared, 2)) return 0;
  }
}

// A piece of text or formatting that the writers have created, or the beginning or end of a hit
struct Token {
  // `kind` is the token that the callback received. `begins` is its first argument if that is a
  // flag, and `data` is a copy of the bytes that it pointed to.
  uint32_t kind;
  uintptr_t begins;
  std::string data;
};
std::vector<Token> ReadTokens(Infobase& infobase, tagTAVPAGE* page) {
  std::vector<Token> tokens;
  const auto take = [](void* user, uint32_t kind, uintptr_t a, uintptr_t b) {
    const auto add = [&](uintptr_t begins, uintptr_t data, size_t size) {
      static_cast<std::vector<Token>*>(user)->push_back(
          {kind, begins, std::string(reinterpret_cast<const char*>(data), size)});
    };
    if (kind == TXR_TEXT) add(0, a, b);
    if (kind == TXR_FIELD) add(a, b, sizeof(tagTAVID));
    if (kind == TXR_LEVEL_ID) add(0, a, sizeof(tagTAVID));
    if (kind == TXR_RECORD_BREAK || kind == TXR_CUSTOM_HEADING) add(a, 0, 0);
    // Marks the beginning and end of a hit in the text, so that `FindHits` also notices a hit in
    // the wrong place.
    if (kind == TXR_SPAN_A) add(a, reinterpret_cast<uintptr_t>(a ? "<" : ">"), 1);
    return 1;
  };
  WORKS(Tav_ReadPageRecordsA(page, 0, infobase.Count(page), take, &tokens));
  return tokens;
}
// Returns the number of hits and the marked text as one string, which makes two infobases easy to
// compare. `Ask` must come first, because it decides what the page `hits` contains.
std::string FindHits(Infobase& infobase, const std::string& query) {
  std::string found = std::to_string(infobase.Ask(query)) + ' ';
  for (const Token& token : ReadTokens(infobase, infobase.hits)) found += token.data;
  return found;
}

// Writes the content of the infobase into a new one and compares the answers to many queries.
// Level and field IDs are copied as they are. This works for infobases that began as copies of
// `kEmpty`, as the new one does.
bool AnswersAsNew(Infobase& infobase) {
  fs::copy_file(kEmpty, kFresh, fs::copy_options::overwrite_existing);
  Infobase fresh;
  tagTAVRECORD* record;
  if (!fresh.Open(kFresh, 2) || !WORKS(Tav_CreateRecord(fresh.tav, nullptr, nullptr, &record))) return false;
  for (const auto& [kind, begins, data] : ReadTokens(infobase, infobase.all)) {
    const auto at = reinterpret_cast<uintptr_t>(data.data());
    // The arguments must have the order in which `ReadTokens` took them apart: text has its
    // address and size, a level has its address first, and the other tokens have the flag first.
    const bool isText = kind == TXR_TEXT, isLevel = kind == TXR_LEVEL_ID;
    if (!WORKS(Tav_WriteRecordA(record, kind, isText || isLevel ? at : begins, isText ? data.size() : at)))
      return false;
  }
  if (!WORKS(Tav_CloseRecord(record, nullptr)) || !fresh.Save()) return false;
  std::vector<std::string> queries(std::begin(kQueries), std::end(kQueries));
  // Adds two queries for every seventh word, from word0 to word294. These are 86 queries in
  // addition to those in `kQueries`.
  for (size_t i = 0; i < kWords; i += 7) {
    const std::string word = "word" + std::to_string(i);
    queries.insert(queries.end(), {word, "[orderedprox,0:" + word + " word1]"});
  }
  for (const std::string& query : queries) {
    if (FindHits(infobase, query) == FindHits(fresh, query)) continue;
    fprintf(stderr, "  other hits of %s\n", query.c_str());
    return false;
  }
  return true;
}

// The exit code tells what was wrong: 2 for opening, 3 for the consistency check, 4 for a pair, 5
// for reading and 6 for the index. A wrong pair doesn't end the loop, so all wrong pairs are
// printed.
int CheckPairs() {
  isTold = true;
  Infobase infobase;
  if (!infobase.Open(kShared, 1)) return 2;
  if (!infobase.Confirm()) return 3;
  int result = 0;
  for (size_t i = 0; i < kWriters * kPairs; ++i) {
    if (pairs[i] == kUnused) continue;
    const int64_t hits = infobase.Ask("[field,Note:pair" + std::to_string(i) + ']');
    // No hits are wrong only if the pair must exist, and two hits only if it must be gone. One hit
    // means half a pair and is wrong in any state, as is -1 for a failed query.
    const bool isRight = hits == 0 ? pairs[i] != kThere : hits == 2 && pairs[i] != kGone;
    if (!isRight) fprintf(stderr, "  pair %zu: %d hits, state %d\n", i, static_cast<int>(hits), pairs[i]);
    if (!isRight) result = 4;
    // Settles what the interrupted save has done. From now on, the pair must stay as it was found.
    // The state is in shared memory, so the next rounds see it.
    if (pairs[i] == kUnknown) pairs[i] = hits == 2 ? kThere : kGone;
  }
  const uint32_t count = infobase.Count(infobase.all);
  if (!infobase.Read(infobase.all, 0, count)) return 5;
  return result ? result : AnswersAsNew(infobase) ? 0 : 6;
}

// Opens the backup with as many users as there were writers. This way, each user may find an undo file that a
// killed writer has left. If the backup was copied during a save, it may be impossible to open.
int EditBackup(uint64_t seed) {
  Random random(seed);
  std::list<Infobase> users(kWriters);
  for (Infobase& user : users)
    if (!user.Open(kShared, 2) || !user.Add(nullptr, MakeText(random), "backup", false, nullptr)) return 0;
  // The first save begins when all users have the infobase open and have added a record. Failures
  // are accepted, so only a crash or a time limit gives a result other than 0.
  for (Infobase& user : users) user.Save();
  return 0;
}

// The real infobase gets its name back at the end, which replaces the edited copy. The edits
// therefore don't affect the pairs that are checked later.
void PutBackupInPlace(Random& random) {
  fs::rename(kShared, kRenamed);
  fs::copy_file(kBackup, kShared);
  const uint64_t seed = random();
  if (const int result = End(Start([=] { return EditBackup(seed); })))
    Report("editing the backup ended with " + std::to_string(result), kShared);
  if (Pick(random, 2)) {
    const auto open = [] {
      isTold = true;
      return Infobase().Open(kRenamed, 1) ? 0 : 1;
    };
    if (End(Start(open)) != 0) Report("can't be opened beside its backup", kRenamed);
  }
  fs::rename(kRenamed, kShared);
}

void WriteTogether(Random& random) {
  std::vector<pid_t> writers;
  for (size_t writer = 0; writer < kWriters; ++writer) {
    // Drawn in the parent, because each child has only a copy of `random`. If the children used
    // their copies, they would all make the same changes.
    const uint64_t seed = random();
    writers.push_back(Start([=] { return WriteOn(writer, seed); }));
  }
  // The writers are ended one after the other, so those that are left go on working beside the
  // undo data of the killed ones.
  for (const pid_t writer : writers) {
    usleep(Pick(random, 1000000));
    // The other writers may be saving during this copy, so the backup can contain half a save.
    if (Pick(random, 3) == 0) fs::copy_file(kShared, kBackup, fs::copy_options::overwrite_existing);
    if (Pick(random, 3) == 0) {
      fs::rename(kShared, kRenamed);
      usleep(Pick(random, 500000));
      if (Pick(random, 2) == 0) kill(writer, SIGKILL);
      fs::rename(kRenamed, kShared);
    }
    usleep(Pick(random, 500000));
    // The writer may have been killed above already. Its process ID can't belong to another
    // process yet, because `End` hasn't waited for it.
    kill(writer, SIGKILL);
    const int result = End(writer);
    if (result != 0 && result != 1000 + SIGKILL)
      Report("a writer ended with " + std::to_string(result), kShared);
  }
  if (Pick(random, 2) && fs::exists(kBackup)) PutBackupInPlace(random);
  // `Report` has to copy the file before it is removed. `main` notices that it is missing, and
  // begins again with a copy of `kGood` and with unused pairs.
  if (const int result = End(Start(CheckPairs)))
    Report("the check ended with " + std::to_string(result), kShared), fs::remove(kShared);
}

// ---- Damaged files ----

constexpr uint64_t kPage = 4096;

// Damages the file like a faulty disk. Most of this is detected when the page is read.
std::string Damage(Random& random, std::string& file) {
  const uint64_t size = file.size();
  if (Pick(random, 8) == 0) {
    // The new length is between 0 and almost 5/4 of the old one. If the file grows, zeros are
    // appended.
    file.resize(random() % (size * 5 / 4));
    return "length " + std::to_string(file.size());
  }
  const bool isPage = Pick(random, 4) == 0;
  std::string what = isPage ? "page" : "byte";
  for (uint32_t i = Pick(random, 3) + 1; i-- > 0;) {
    // Damage the first pages more often, because they contain the positions of all others.
    uint64_t at = random() % (Pick(random, 3) ? size : std::min<uint64_t>(size, 4 * kPage));
    // Moves the position to the start of its page, for example from 10,000 to 8,192.
    if (isPage) at -= at % kPage;
    const char byte = Pick(random, 2) ? static_cast<char>(random()) : 0;
    file.replace(at, isPage ? kPage : 1, isPage ? kPage : 1, byte);
    what += ' ' + std::to_string(at);
  }
  return what;
}

std::string Forge(Random& random, std::string& file) {
  std::string what = "forged";
  for (uint32_t i = Pick(random, 4) + 1; i-- > 0;) what += ' ' + ForgePage(random, file);
  return what;
}

std::string MakeDamagedFile(Random& random) {
  std::ifstream in(kGood, std::ios::binary);
  std::string file{std::istreambuf_iterator<char>(in), {}};
  // Two of three files get forged pages. The file is changed in memory, so `kGood` remains as it
  // was for the next test.
  const std::string what = Pick(random, 3) ? Forge(random, file) : Damage(random, file);
  std::ofstream(kDamaged, std::ios::binary).write(file.data(), static_cast<std::streamsize>(file.size()));
  return what;
}

// Returns 0 even if calls fail, since errors are allowed for a damaged file. Any other result that
// `End` reports comes from a crash or a time limit.
int UseDamaged(uint64_t seed) {
  Random random(seed);
  Infobase infobase;
  if (!infobase.Open(kDamaged, 1 + Pick(random, 3))) return 0;
  for (const std::string& query : kQueries) {
    const int64_t hits = infobase.Ask(query);
    // At most 20 records are read, because a damaged file may claim any number of hits.
    if (hits > 0) infobase.Read(infobase.hits, 0, std::min<uint32_t>(hits, 20));
  }
  for (const char* description : {"[include:[toc,2][heading][branchinfo]]", "[include:[hittoc,1][hitcount]]",
                                  "[sort:[fieldsort,Note,DESC]][include:[hitrecords][field,Note][kwic,3]]"}) {
    tagTAVPAGE* page;
    if (!WORKS(Tav_AddPageA(infobase.binder, description, &page))) continue;
    if (const uint32_t shown = infobase.Count(page)) infobase.Read(page, 0, std::min(shown, 20u));
  }
  const uint32_t count = infobase.Count(infobase.all);
  for (uint32_t i = 0; i < std::min(count, 50u); ++i) infobase.Read(infobase.all, Pick(random, count), 1);
  for (int i = 0; i < 10; ++i) {
    tagTAVID id, made;
    if (count == 0 || !infobase.GetRecord(Pick(random, count), &id)) continue;
    // The three choices are independent, so the same record can be replaced and then removed.
    if (Pick(random, 3) == 0) infobase.Add(&id, MakeText(random), "new", Pick(random, 2), &made);
    if (Pick(random, 3) == 0) infobase.Replace(id, MakeText(random), "changed");
    if (Pick(random, 3) == 0) WORKS(Tav_DestroyRecord(infobase.tav, &id));
  }
  infobase.Save();
  // Opens the file again to use what was just saved on top of the damage.
  if (!infobase.Open(kDamaged, 1)) return 0;
  infobase.Confirm();
  // All children work in the same folder, so the copy of an earlier one may still be there.
  fs::remove("copy.tav");
  WORKS(Tav_OptimizeA(infobase.tav, "copy.tav", nullptr, nullptr, nullptr));
  return 0;
}

int MakeGood() {
  isTold = true;
  // The fixed seed makes the texts of `kGood` independent of the SEED argument.
  Random random(1);
  Infobase infobase;
  if (!infobase.Create(kEmpty) || !infobase.Save()) return 1;
  // Clears `tav` while closing, so that `Open` doesn't close the infobase a second time.
  Tav_CloseInfobase(std::exchange(infobase.tav, nullptr));
  fs::copy_file(kEmpty, kGood);
  if (!infobase.Open(kGood, 2)) return 1;
  for (int i = 0; i < 400; ++i)
    if (!infobase.Add(nullptr, MakeText(random), "good" + std::to_string(i), i % 10 == 0, nullptr)) return 1;
  if (!infobase.Save()) return 1;
  // The first 400 records are saved together, but these 20 are saved one by one, so the file has
  // also been changed by many small saves.
  for (int i = 0; i < 20; ++i)
    if (!infobase.Add(nullptr, MakeText(random), "later", false, nullptr) || !infobase.Save()) return 1;
  return 0;
}

void UseDamagedFile(Random& random) {
  const std::string what = MakeDamagedFile(random);
  const uint64_t seed = random();
  // `UseDamaged` may save changes to `kDamaged`. This copy keeps the file as it was at the
  // beginning, which is what a report needs together with the seed.
  fs::copy_file(kDamaged, "before.tav", fs::copy_options::overwrite_existing);
  if (const int result = End(Start([=] { return UseDamaged(seed); })))
    Report(what + ", seed " + std::to_string(seed) + ", ended with " + std::to_string(result), "before.tav");
}

}  // namespace

int main(int count, char** arguments) {
  const int seconds = count > 1 ? atoi(arguments[1]) : 60;
  const uint64_t seed = count > 2 ? strtoull(arguments[2], nullptr, 10) : std::random_device()();
  // Has to be made absolute before the current folder changes.
  const fs::path given = count > 3 ? fs::absolute(arguments[3]) : "";
  // mkdtemp replaces the six X in the string itself, so `folder` holds the real name afterwards.
  std::string folder = fs::temp_directory_path() / "torture_XXXXXX";
  if (!mkdtemp(folder.data())) return 2;
  fs::current_path(folder);
  printf("Seed %llu, folder %s\n", static_cast<unsigned long long>(seed), folder.c_str());
  // Must be mapped as shared before the first child starts. Children then write to the same memory
  // as the parent, and the states survive when a writer is killed.
  pairs = static_cast<State*>(
      mmap(nullptr, kWriters * kPairs, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
  if (pairs == MAP_FAILED) return 2;
  if (given.empty() ? End(Start(MakeGood)) != 0 : !fs::copy_file(given, kGood)) return 2;

  Random random(seed);
  const auto start = std::chrono::steady_clock::now();
  // With 60 seconds, isBefore(0.5) is true for the first 30. The time is checked only between
  // rounds, so the last round may end later.
  const auto isBefore = [&](double part) {
    return std::chrono::steady_clock::now() - start < std::chrono::duration<double>(seconds * part);
  };
  int rounds = 0, files = 0;
  for (; given.empty() && isBefore(0.5); ++rounds) {
    // True at the start and after a failed check. The states and the backup belong to the old
    // file, so they must be reset together with it.
    if (!fs::exists(kShared)) {
      fs::copy_file(kGood, kShared);
      fs::remove(kBackup);
      std::fill_n(pairs, kWriters * kPairs, kUnused);
    }
    WriteTogether(random);
  }
  for (; isBefore(1); ++files) UseDamagedFile(random);
  printf("%d rounds of writers, %d damaged files, %d findings\n", rounds, files, findings);
  // Leaves the folder before deleting it. If there are findings, the folder is kept with their
  // files.
  if (findings == 0) fs::current_path("/"), fs::remove_all(folder);
  return findings ? 1 : 0;
}
