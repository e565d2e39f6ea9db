// Simulates random editing sessions in an infobase and in a shadow, with a very simple index. After each
// step, the combined content of all layers is compared with plain maps of records.
#include <gtest/gtest.h>

#include <map>
#include <optional>
#include <random>

#include "common/exception.h"
#include "engine/storage/database_items/changed_record_sets.h"
#include "engine/storage/database_items/infobase_damage_check.h"
#include "engine/storage/database_items/item_iterator.h"
#include "engine/storage/database_items/item_lookup_and_storage.h"
#include "engine/storage/database_items/item_transaction_callbacks.h"
#include "engine/storage/database_items/record_sets_merged_with_master.h"
#include "engine/storage/encoding/record_length_code.h"
#include "engine/storage/infobase_file/in_memory_transaction.h"
#include "engine/storage/infobase_file/page_file_transaction.h"
#include "engine/storage/record_sets/record_set_storage.h"
#include "engine/storage/record_sets/test_sets.h"
#include "engine/storage/records/damaged_page_exception.h"
#include "engine/storage/records/record_stream.h"
#include "platform/file.h"
#include "platform/test_folder.h"

namespace storage {
namespace {

// Compares the storage layers with maps that predict what they must show. An Editor keeps unsaved
// changes in a memory transaction on top of a page file, and makes the same changes to its maps.
// RunSession draws random operations, many of them in a subtransaction that may be rolled back,
// and calls Check after each step. Edits only queue positions and old texts; Index turns the queue
// into index entries, and Save does this before it commits to the file. A shadow's editor starts
// from the maps that its master has saved, so the master must save first.
struct Text {
  std::string words;  // each character is a word
  uint32_t level = 0;
  friend bool operator==(const Text&, const Text&) = default;
};
using Records = std::map<CTumbler, Text>;
using Positions = std::vector<uint32_t>;  // positions that have only one part

constexpr STAVID kText{50, 0, 0, 0};
constexpr uint32_t kLevels = 2;
// Level 0 stands for a record without a level, so only levels from 1 are stored. IdOfLevel(0) is
// just the base for converting back: serial 62 minus 60 gives level 2.
constexpr STAVID IdOfLevel(uint32_t level) {
  return {60 + level, 0, 0, 0};
}
constexpr VSTREAM_PARTITION kTexts = VSTREAM_PARTITION::kRecordText;

// Only the first part of each position is kept, so the sets must contain one-part positions. Their
// order has to match the ascending order in which Where lists the keys of a map.
Positions Members(const Set& set) {
  Positions members;
  for (uint32_t i = 0; i < set.GetCount(); ++i) members.push_back(set.At(i)[0]);
  return members;
}
template <class Which>
Positions Where(const Records& records, Which which) {
  Positions positions;
  for (const auto& [position, text] : records)
    if (which(text)) positions.push_back(position[0]);
  return positions;
}

// Thrown by InLevel to force a rollback. It has a type of its own so that real storage errors
// aren't caught with it.
struct Broken {};

// Makes one change to a file fail, after `after` changes have succeeded.
class FailingDisk : public platform::FileJournal {
 public:
  explicit FailingDisk(uint32_t after) : left_(after) { platform::SetFileJournal(this); }
  ~FailingDisk() override { platform::SetFileJournal(nullptr); }

 private:
  // With after = 2, two changes succeed and the third fails. The unsigned counter then wraps
  // around to its maximum, so the changes that undo the failed save succeed again.
  int Fail() { return left_-- == 0 ? platform::kDiskFull : 0; }
  int OnCreate(const std::string&) override { return Fail(); }
  int OnWrite(const std::string&, uint64_t, const void*, size_t) override { return Fail(); }
  int OnResize(const std::string&, uint64_t) override { return Fail(); }
  int OnFlush(const std::string&) override { return Fail(); }
  int OnFlushDirectory(const std::string&) override { return Fail(); }
  int OnDelete(const std::string&) override { return Fail(); }

  uint32_t left_;
};

class Editor {
 public:
  Editor(CPageFileTransaction& file, Editor* master) : file_(file), master_(master) {
    if (master) saved_ = master->saved_;
    Start();
  }

  const Records& Shown() const { return shown_; }
  bool NeedsIndexing() { return !In(LocalSet::kToUnindex)->Empty() || !In(LocalSet::kToIndex)->Empty(); }

  void Write(const CTumbler& position, const Text& text) {
    CBRecord record = OpenRecord(position);
    record.position = position;
    // Each editor counts from 1. The third part differs between master and shadow, so that their
    // IDs can't collide.
    if (IsNone(record.id)) record.id = {++lastId_, 0, master_ ? 1u : 0u, 0};
    record.level = text.level ? IdOfLevel(text.level) : STAVID{};
    record.text = StoreText(text.words);
    Store(*work_, record);
    Sets().Add(LocalSet::kToIndex, position);
    Unmark(position);
    shown_[position] = text;
  }
  void Delete(const CTumbler& position) {
    Remove(*work_, OpenRecord(position));
    // The record may have been written since the last index update. If its position stayed in this
    // set, Index would look it up in shown_, and at() would throw.
    Sets().Remove(LocalSet::kToIndex, position);
    Unmark(position);
    shown_.erase(position);
  }
  // Removes the shadow's record from this position, so that the master's record appears there again.
  // Reconciling does this when it moves records.
  void ReturnToMaster(const CTumbler& position) {
    CBRecord record;
    if (PhysicalRetrieve(file_, CBRecord::KeyForPosition(position), &record) == EntryStatus::NotFound) return;
    if (PhysicalRetrieve(*work_, CBRecord::KeyForPosition(position)) != EntryStatus::NotFound) return;
    // This has to come before the removal, because it copies the text of the record. The flag
    // makes Index report the position as returned to the master instead of changed.
    QueueOldText(record, true);
    Remove(*work_, record, Trees::kAll, OldRecords::kFree, Removal::kHiddenInNext);
    Unmark(position);
    // The shadow may still contain a deletion marker for the ID of the master's record. This call hides the
    // marker.
    if (const auto theirs = Retrieve(master_->file_, CBRecord::KeyForPosition(position)))
      Remove(*work_, *theirs, Trees::kFirst, OldRecords::kFree, Removal::kHiddenInNext);
    auto below = master_->saved_.find(position);
    if (below == master_->saved_.end())
      shown_.erase(position);
    else
      shown_[position] = below->second;
  }
  void Mark(const CTumbler& position) {
    // Each pair consists of opposite sets, and the position is moved from one to the other. Unmark
    // does the reverse.
    for (auto [in, out] : {std::pair{LocalSet::kToReconcile, LocalSet::kNotToReconcile},
                           std::pair{LocalSet::kReconciled, LocalSet::kNotReconciled}}) {
      Sets().Add(in, position);
      Sets().Remove(out, position);
    }
    marked_[position];
  }

  template <class Work>
  void InLevel(bool fails, Work work) {
    // A rollback restores the stored data but not the maps, so they are copied first.
    const Records shown = shown_, marked = marked_;
    work_->StartSubtransaction();
    try {
      work();
      if (fails) throw Broken();
      work_->Commit();
    } catch (const Broken&) {
      work_->Rollback();
      shown_ = shown;
      marked_ = marked;
    }
  }

  // Updates the index: removes old texts and adds new ones. The first update writes the index directly. Later
  // ones create a separate index and merge it.
  void Index(bool fails) {
    int64_t words = 0;
    InLevel(fails, [&] {
      CMemTransaction layer(work_.get());
      layer.StartSubtransaction();
      CTransaction& target = isIndexed_ ? static_cast<CTransaction&>(layer) : *work_;
      words = Index(target);
      if (isIndexed_) layer.CommitToParent(&infobase_, nullptr, nullptr);
      // Index has read these old texts by now. They are collected in a vector first, because
      // removing them changes the tree that the iterator walks through.
      for (const CBUnindexRecord& old : std::vector<CBUnindexRecord>(Unindexed()))
        PhysicalRemove(*work_, old);
      Sets().Replace(LocalSet::kToUnindex, {});
      Sets().Replace(LocalSet::kToIndex, {});
    });
    // After a rollback the queues are full again, and the next update has to repeat the work. The
    // word count must not include the failed attempt.
    if (fails) return;
    isIndexed_ = true;
    // Counts only added words; removed ones are not subtracted. If a record with 3 indexed words
    // is replaced by one with 2, the sum is 5.
    work_->UpdateWordCount(words);
    words_ += words;
  }

  // Saves all changes. If a save fails, its changes must still be there for the next save.
  void Save(std::optional<uint32_t> failsAt = {}) {
    if (NeedsIndexing()) Index(false);
    if (failsAt) {
      const FailingDisk disk(*failsAt);
      try {
        work_->CommitToParent(&infobase_, nullptr, nullptr);
        failsAt.reset();
      } catch (const common::CException&) {
      }
      if (!failsAt) return Saved();
      file_.ResetVersion();  // undoing the failed save has changed the version of the file
      // Everything must still be visible through work_, and the file must be as it was before the
      // attempt. The commit below then tries again with the same layer, after the disk object is
      // gone.
      ASSERT_NO_FATAL_FAILURE(Check());
    }
    work_->CommitToParent(&infobase_, nullptr, nullptr);
    Saved();
  }
  void Saved() {
    saved_ = shown_;
    savedMarks_ = marked_;
    savedWords_ += words_;
    Start();
  }
  // Begins a new layer on top of the file. Without a save before it, this discards all changes
  // since the last one. lastId_ goes on counting, so the IDs of discarded records aren't used
  // again.
  void Start() {
    work_ = std::make_unique<CMemTransaction>(&file_);
    work_->StartSubtransaction();
    shown_ = saved_;
    marked_ = savedMarks_;
    isIndexed_ = false;
    words_ = 0;
  }

  void Check() {
    Records stored;
    Positions byId;
    for (const CBRecord& record : AllItems<CBRecord>(*work_, 1)) {
      // The text handle belongs to the layer in which the record was found, so it is read through
      // the record's source.
      const std::vector<uint8_t> text = CVRTLSession(*record.source, kTexts).Read(record.text);
      stored[record.position] = {{text.begin(), text.end()},
                                 IsNone(record.level) ? 0 : record.level.serial - IdOfLevel(0).serial};
    }
    // Lists the records through a different tree, whose order needn't be that of the positions.
    // Sorting makes the lists comparable, and a duplicate or missing entry still shows.
    for (const CBRecord& record : AllItems<CBRecord>(*work_)) byId.push_back(record.position[0]);
    std::sort(byId.begin(), byId.end());
    const Positions all = Where(shown_, [](const Text&) { return true; });
    ASSERT_EQ(stored, shown_);
    ASSERT_EQ(byId, all);
    ASSERT_EQ(Members(GetAllRecords(*work_, kText)), all);
    const Positions marked = Where(marked_, [](const Text&) { return true; });
    ASSERT_EQ(Members(GetLogicalReconcileNeededSet(*work_)), marked);
    ASSERT_EQ(Members(GetLogicalReconciledSet(*work_)), marked);
    // The file knows only saved words; those of the current layer are in words_ until Saved adds
    // them.
    ASSERT_EQ(file_.GetMyWordCount(), savedWords_);
    if (!NeedsIndexing()) CheckIndex();
    ASSERT_NO_FATAL_FAILURE(CheckPages(*work_));
    ASSERT_NO_FATAL_FAILURE(CheckPages(file_));
    if (!master_) CheckBase();
  }

 private:
  ChangedRecordSets& Sets() { return GetChangedRecordSets(*work_); }
  std::shared_ptr<const Set> In(LocalSet which) { return Sets().Get(which); }
  AllItems<CBUnindexRecord> All() { return AllItems<CBUnindexRecord>(*work_, 0, Listing::kThisLayer); }
  std::vector<CBUnindexRecord> Unindexed() {
    std::vector<CBUnindexRecord> items;
    for (const CBUnindexRecord& old : All()) items.push_back(old);
    return items;
  }

  VHANDLE StoreText(const std::string& words) {
    return CVRTLSession(*work_, kTexts).Alloc({reinterpret_cast<const uint8_t*>(words.data()), words.size()});
  }

  // Prepares a change to the record at this position: queues its old text for removal from the
  // index and returns the stored record, so that it keeps its ID. If there is none, the result is
  // an empty record, and nothing is queued.
  CBRecord OpenRecord(const CTumbler& position) {
    const auto record = Retrieve(*work_, CBRecord::KeyForPosition(position));
    if (!record) return {};
    QueueOldText(*record, false);
    return *record;
  }
  void QueueOldText(const CBRecord& record, bool givenBack) {
    Sets().Add(LocalSet::kToUnindex, record.position);
    // Only the first old text since the last update is kept, because the index can't contain the
    // later ones. If "ab" is indexed and then replaced by "c" and "d", "ab" stays in the queue.
    if (Exists(*work_, CBUnindexRecord::KeyForPosition(record.position))) return;
    CBUnindexRecord old{.position = record.position, .level = record.level, .isPositionReturned = givenBack};
    old.text = CopyBlob(CVRTLSession(*record.source, kTexts), record.text, CVRTLSession(*work_, kTexts));
    Store(*work_, old);
  }
  // Runs after each edit, because a changed record loses its mark. The position is added to the
  // opposite sets even if it was never marked.
  void Unmark(const CTumbler& position) {
    for (LocalSet which : {LocalSet::kNotToReconcile, LocalSet::kNotReconciled}) Sets().Add(which, position);
    for (LocalSet which : {LocalSet::kToReconcile, LocalSet::kReconciled}) Sets().Remove(which, position);
    marked_.erase(position);
  }

  int64_t Index(CTransaction& target) {
    std::map<char, std::map<CTumbler, uint32_t>> words;  // for each word, its frequency in each record
    std::map<uint32_t, Set> containers;                  // for each level, its records; 0 for all records
    Set touched = *In(LocalSet::kToIndex);
    for (const CBUnindexRecord& old : Unindexed()) {
      // Creates an entry without hits. If "ab" becomes "b", a term for "a" is still stored, with a
      // count of 0, so the target has an entry for each word that a record may have lost. The
      // containers below work the same way.
      for (uint8_t word : CVRTLSession(*work_, kTexts).Read(old.text)) words[static_cast<char>(word)];
      containers[0];
      if (!IsNone(old.level)) containers[old.level.serial - IdOfLevel(0).serial];
      // A returned position is kept out of the changed ones, since the master's record applies
      // there again.
      if (old.isPositionReturned)
        GetChangedRecordSets(target).Add(LocalSet::kReturnedToMaster, old.position);
      else
        touched.Add(old.position);
    }
    std::vector<uint8_t> lengths;
    int64_t count = 0;
    for (uint32_t number : Members(*In(LocalSet::kToIndex))) {
      const CTumbler position{number};
      const Text& text = shown_.at(position);
      for (char word : text.words) ++words[word][position];
      containers[0].Add(position);
      if (text.level) containers[text.level].Add(position);
      // StoreLengthCodes gets no positions, so the codes must be in the order of containers[0],
      // which is filled in the same loop.
      lengths.push_back(Log2_53(static_cast<uint32_t>(text.words.size())));
      count += static_cast<int64_t>(text.words.size());
    }
    for (const auto& [word, records] : words) {
      Set members;
      CFreqSet frequencies;
      for (const auto& [position, frequency] : records) {
        members.Add(position);
        frequencies.Append(frequency);
      }
      CBTextTerm term = CBTextTerm::KeyForTerm(kText, {&word, 1}).item;
      // Read now, because members is moved away in the next statement.
      const uint32_t found = members.GetCount();
      term.SetHits(StoreHits(target, CSmartSet(std::move(members), {true, false}, std::move(frequencies))),
                   found);
      Store(target, term);
    }
    for (const auto& [level, records] : containers)
      Store(target, CBContainer{.id = level ? IdOfLevel(level) : kText,
                                .partition = static_cast<uint32_t>(VSTREAM_PARTITION::kTumblerSet),
                                .stream = StoreSet(target, records)});
    StoreLengthCodes(target, lengths);
    GetChangedRecordSets(target).Replace(LocalSet::kChanged, std::move(touched));
    return count;
  }

  void CheckIndex() {
    // Contains odd positions only. For this subset, the restricted lookups must give the same
    // result as selecting from the full ones.
    Set some;  // half of the records
    for (const auto& [position, text] : shown_)
      if (position[0] % 2) some.Add(position);
    for (char word : std::string("abcd")) {
      std::map<CTumbler, uint32_t> expected, found;
      for (const auto& [position, text] : shown_)
        if (auto n = std::count(text.words.begin(), text.words.end(), word))
          expected[position] = static_cast<uint32_t>(n);
      const auto term = CBTextTerm::KeyForTerm(kText, {&word, 1});
      const CSmartSet hits = MergeSet(*work_, term, {true, false});
      FreqReader frequencies(hits.Frequencies());
      for (uint32_t i = 0; i < hits.GetCount(); ++i) found[hits.At(i)] = frequencies.GetFrequency(i);
      ASSERT_EQ(found, expected) << word;
      ASSERT_EQ(CountRecords(*work_, term).value_or(hits.GetCount()), hits.GetCount());
      const CSmartSet few = MergeSet(*work_, term, {true, false}, some), both = Intersect(hits, some);
      ASSERT_EQ(static_cast<const Set&>(few), both);
      ASSERT_EQ(few.Frequencies().Encode(), both.Frequencies().Encode());
    }
    for (uint32_t level = 1; level <= kLevels; ++level)
      ASSERT_EQ(Members(MergeSet(*work_, CBContainer::KeyForId(IdOfLevel(level)))),
                Where(shown_, [level](const Text& text) { return text.level == level; }));
    const RecordLengths lengths = LoadRecordLengths(*work_, kText);
    // The index stores rounded lengths, so the expected value goes through the same encoding and
    // decoding.
    for (const auto& [position, text] : shown_)
      ASSERT_EQ(lengths.GetRecordLength(position),
                TwoToLog2_53(Log2_53(static_cast<uint32_t>(text.words.size()))));
    if (const auto picked = LoadSelectedLengths(*work_, kText, some)) {
      const SelectedLengths expected = lengths.GetSelectedLengths(some);
      ASSERT_EQ(picked->lengths, expected.lengths);
      ASSERT_EQ(picked->count, expected.count);
      ASSERT_EQ(picked->total, expected.total);
    }
  }

  // Checks that every stored record belongs to an item. After an item was replaced, none of its stored
  // records must be left behind.
  static void CheckPages(CTransaction& transaction) {
    BtreeChecker checker(transaction);
    CheckItems(transaction, checker);
    ASSERT_EQ(checker.Problems(), std::vector<std::string>());
  }

  // Checks a file without a master. It must not contain anything whose only purpose is to hide data of a
  // master.
  void CheckBase() {
    // Without a master, the set of changed records must list all saved records. Deleted ones must
    // have been taken out.
    ASSERT_EQ(Members(*GetChangedRecordSets(file_).Get(LocalSet::kChanged)),
              Where(saved_, [](const Text&) { return true; }));
    for (const CBTextTerm& term : AllItems<CBTextTerm>(file_)) {
      ASSERT_NE(term.count, 0u);
    }
  }

  CPageFileTransaction& file_;
  Editor* master_;
  std::unique_ptr<CMemTransaction> work_;
  Records shown_, saved_, marked_, savedMarks_;
  int64_t words_ = 0, savedWords_ = 0;
  uint32_t lastId_ = 0;
  bool isIndexed_ = false;
  static inline int place_ = 0;
  engine::CInfobase& infobase_ = reinterpret_cast<engine::CInfobase&>(place_);
};

class Layers : public platform::TestFolder {
 protected:
  Layers() {
    // The getter ignores its argument, so all files here use kText as the container of records
    // with text.
    SetTextContainerGetter([](engine::CInfobase&) { return kText; });
  }

  static std::unique_ptr<CPageFileTransaction> Make(const std::string& name, CPageFileTransaction* master) {
    {
      CPageFileView& view = CPageFileView::Create(name, master ? kShadowFile : kInfobaseFile, "", "",
                                                  master ? &master->GetView() : nullptr);
      CPageFileTransaction first(view, master, {"maker", kOpenForCreating, false, true});
      first.StartSubtransaction();
      Store(first, CBLevel{.position = {1}, .id = IdOfLevel(1), .name = "Chapter"});
      first.Commit();
    }
    CPageFileView& view = CPageFileView::Connect(name, master ? kShadowFile : kInfobaseFile, kOpenForEditing);
    return std::make_unique<CPageFileTransaction>(
        view, master, CPageFileTransaction::Options{"editor", kOpenForEditing, false, true});
  }
};

void RunSession(Editor& editor, bool inShadow, size_t steps, std::mt19937& random) {
  const uint32_t positionCount = random() % 2 ? 5 : 15;
  for (size_t step = 0; step < steps; ++step) {
    const CTumbler position{static_cast<uint32_t>(random() % positionCount + 1)};
    Text text{std::string(random() % 4, 'a'), static_cast<uint32_t>(random() % (kLevels + 1))};
    for (char& word : text.words) word = static_cast<char>('a' + random() % 4);
    const bool fails = random() % 5 == 0;
    const bool exists = editor.Shown().contains(position);
    switch (random() % 12) {
      case 0:
        // A limit from 0 to 59 makes the save fail at different stages. Large limits may let it
        // succeed.
        editor.Save(random() % 2 ? std::optional<uint32_t>(random() % 60) : std::nullopt);
        break;
      case 1:
        if (random() % 3 == 0) editor.Start();
        break;
      case 2:
      case 3:
        if (editor.NeedsIndexing()) editor.Index(fails);
        break;
      case 4:
      case 5:
        if (exists) editor.InLevel(fails, [&] { editor.Delete(position); });
        break;
      case 6:
        if (exists && inShadow) editor.InLevel(fails, [&] { editor.Mark(position); });
        break;
      case 7:
        if (!inShadow) break;
        // ReturnToMaster looks for the shadow's record in the file and skips positions changed in
        // the layer, so everything is saved first.
        editor.Save();
        editor.ReturnToMaster(position);
        editor.ReturnToMaster({static_cast<uint32_t>(random() % positionCount + 1)});
        // QueueOldText keeps one item for each position, so the returned ones are used up before a
        // later edit can queue the same position.
        if (editor.NeedsIndexing()) editor.Index(false);
        break;
      default:
        editor.InLevel(fails, [&] { editor.Write(position, text); });
    }
    ASSERT_NO_FATAL_FAILURE(editor.Check()) << "step " << step;
  }
}

TEST_F(Layers, MatchPlainMapsThroughEditsIndexUpdatesAndSaves) {
  for (uint32_t seed = 1; seed <= 60; ++seed) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    auto base = Make("base" + std::to_string(seed) + ".tav", nullptr);
    Editor author(*base, nullptr);
    ASSERT_NO_FATAL_FAILURE(RunSession(author, false, 60, random));
    author.Save();
    auto shadow = Make("shadow" + std::to_string(seed) + ".tav", base.get());
    Editor reader(*shadow, &author);
    ASSERT_NO_FATAL_FAILURE(RunSession(reader, true, 60, random));
  }
}

// A faulty disk can keep an old version of a page, in which the space of a newer record set is still free.
TEST_F(Layers, SaveFailsIfPageOfRecordSetIsOutdated) {
  const auto file = Make("a.tav", nullptr);
  const auto save = [&](auto change) {
    file->StartSubtransaction();
    change(GetChangedRecordSets(*file));
    file->Commit();
  };
  save([](ChangedRecordSets& sets) { sets.Add(LocalSet::kChanged, {1}); });
  const VHANDLE stored = file->GetStream(static_cast<YELLOW_STREAM>(LocalSet::kChanged));
  // Frees the space of the set while the file still refers to it, as an outdated page would.
  save([&](ChangedRecordSets&) { FreeSet(*file, stored); });
  EXPECT_THROW(save([](ChangedRecordSets& sets) {
                 sets.Replace(LocalSet::kChanged, Set()), sets.Add(LocalSet::kChanged, {2});
               }),
               DamagedPageException);
}

// An outdated page can also make an item refer to the wrong record set. Here, the container that lists all
// records with text refers to the set of changed records.
TEST_F(Layers, SaveFailsIfPageOfContainersIsOutdated) {
  const auto file = Make("a.tav", nullptr);
  Editor editor(*file, nullptr);
  // Only large sets are changed in place.
  for (uint32_t position = 1; position < 500; position += 1 + position % 7) editor.Write({position}, {"a"});
  editor.Save();
  CBContainer container;
  PhysicalRetrieve(*file, CBContainer::KeyForId(kText), &container);
  // Both sets contain the same positions after the save, so the container still lists the right
  // records, but it now shares its set with the changed records.
  container.stream = file->GetStream(static_cast<YELLOW_STREAM>(LocalSet::kChanged));
  file->StartSubtransaction();
  // The container's real set is kept, so that the wrong reference is the only damage.
  Store(*file, container, Trees::kAll, OldRecords::kKeep);
  file->Commit();
  // The loop above writes 1, 3, 7, 8, 10, 14 and so on, but never 2, so this position is new to
  // the container and to the set of changed records.
  editor.Write({2}, {"b"});
  EXPECT_THROW(editor.Save(), DamagedPageException);
}

}  // namespace
}  // namespace storage
