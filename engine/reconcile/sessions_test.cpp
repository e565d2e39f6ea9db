// Random changes are made to a master and its shadow. After each reconciliation, the contents of both are
// compared with simple lists of records.
#include <algorithm>
#include <map>
#include <random>
#include <set>

#include "engine/model/heading_levels.h"
#include "engine/model/headings.h"
#include "engine/reconcile/test_shadow.h"
#include "engine/retrieval/infobase_query_backend.h"
#include "engine/retrieval/query_tree.h"

namespace engine {
namespace {

struct Record {
  STAVID id;
  Words words;
  STAVID level;
  std::string text;  // stored text, including codes
  // Leaves out `text`, because Expect() changes the words and the level of a record without
  // updating its stored text.
  friend bool operator==(const Record& a, const Record& b) {
    return a.id == b.id && a.words == b.words && a.level == b.level;
  }
};
using Records = std::vector<Record>;

// Each word is followed by a space: {"ax", "bx"} becomes "ax bx ", and no words give an empty
// text.
std::string Join(const Words& words) {
  std::string text;
  for (const std::string& word : words) text += word + ' ';
  return text;
}
std::string Show(const Records& records) {
  std::string text;
  // A record with replicaLow 103, serial 7, a level with serial 2 and the word "ax" is shown as
  // "3:7[2] ax ".
  for (const Record& record : records)
    text += std::to_string(record.id.replicaLow % 100) + ':' + std::to_string(record.id.serial) + '[' +
            std::to_string(record.level.serial) + "] " + Join(record.words) + "\n";
  return text;
}
Words operator+(Words a, const Words& b) {
  a.insert(a.end(), b.begin(), b.end());
  return a;
}
// The result points into `records`. DeleteAndUndo() relies on this to get the index and the
// predecessor of a record.
const Record* Find(const Records& records, const STAVID& id) {
  const auto found = std::find_if(records.begin(), records.end(), [&](auto& each) { return each.id == id; });
  return found == records.end() ? nullptr : &*found;
}

// Keeps a simple model beside the two real infobases. Edits change an infobase and also the sets
// and maps at the end of the class. PublishAndReconcile() changes the master, lets Expect() work
// out the result from the model, reconciles, and compares. Then it updates the model for the next
// round. A failed ASSERT only leaves the current function, so callers wrap these methods in
// ASSERT_NO_FATAL_FAILURE.
class Sessions : public ShadowTest {
 protected:
  // Until a shadow has been reconciled with a new edition, it may contain a moved record twice. In this case,
  // the reader's own record is the valid one.
  static Records Load(tagSRVTAV* tav) {
    Records records;
    CInfobase& infobase = *tav->infobase;
    storage::CTransaction& work = infobase.GetWorkingTransaction();
    for (const auto& record : storage::AllItems<storage::CBRecord>(work, 1)) {
      // The ID leads to one position. A record found at another position is the second copy of a
      // moved record, which is only acceptable while the infobase still has to be reconciled.
      const auto known = storage::Retrieve(work, storage::CBRecord::KeyForId(record.id));
      if (known && known->position == record.position)
        records.push_back(
            {record.id, GetWords(infobase, record), record.level, GetStoredText(infobase, record)});
      else
        EXPECT_TRUE(infobase.IsReconcileNeeded());
    }
    return records;
  }

  static std::string GetStoredText(CInfobase& infobase, const storage::CBRecord& record) {
    const std::vector<uint8_t> text = LoadText(infobase, record);
    return {text.begin(), text.end()};
  }

  // Returns 0 to count - 1, so `count` must not be zero. All choices come from one generator: an
  // additional call, or a different order of calls, changes everything that follows for a seed.
  uint32_t Pick(size_t count) { return static_cast<uint32_t>(random() % count); }
  STAVID PickRecord(const Records& records) { return records[Pick(records.size())].id; }
  // There is one more choice than there are records. With three records, 0 means the start (zero
  // ID), and 1 to 3 mean records[0] to records[2].
  STAVID PickAnchor(const Records& records) {
    const uint32_t i = Pick(records.size() + 1);
    return i ? records[i - 1].id : STAVID{};
  }
  // Gives zero to three words from "ax" to "ex". With so few words, the master and the reader
  // sometimes write the same text, and CompareIndex() can search for every word.
  Words PickWords() {
    Words words(Pick(4));
    for (std::string& word : words) word = std::string(1, static_cast<char>('a' + Pick(5))) + "x";
    return words;
  }
  STAVID PickLevel() { return levels.empty() || Pick(2) ? STAVID{} : levels[Pick(levels.size())]; }

  void EditMaster() {
    const Records records = Load(master);
    const STAVID level = PickLevel();
    const std::string text = Join(PickWords());
    // An empty master only allows a new record. Otherwise, creating and rewriting are twice as
    // likely as deleting or moving.
    switch (records.empty() ? 0 : Pick(6)) {
      case 0:
      case 1:
        written.insert(Write(master, PickAnchor(records), text, level));
        break;
      case 2:
      case 3: {
        const STAVID id = PickRecord(records);
        Rewrite(master, id, text, level);
        written.insert(id);
        break;
      }
      case 4:
        Destroy(master, PickRecord(records));
        break;
      case 5: {  // moves a record
        const Record moved = *Find(records, PickRecord(records));
        Destroy(master, moved.id);
        // The master is loaded again after the deletion, so that the record can't be chosen as its
        // own anchor.
        WriteWithId(moved.id, master, PickAnchor(Load(master)), Join(moved.words), moved.level);
        written.insert(moved.id);
      }
    }
    ASSERT_EQ(result, 0) << error;
  }
  // Adds levels until there are three, and then removes one, so that later calls can add again.
  // The number in the name only goes up, so a new level doesn't get the name of a removed one.
  void EditLevels() {
    if (levels.size() < 3) {
      levels.insert(levels.begin() + Pick(levels.size() + 1),
                    AddLevel(master, "Level" + std::to_string(++names)));
      return;
    }
    const size_t gone = Pick(levels.size());
    // The master's headings of this level become ordinary text before the level is removed.
    // Records in the shadow may still use it; Expect() deals with them.
    for (const Record& record : Load(master))
      if (record.level == levels[gone]) {
        Rewrite(master, record.id, Join(record.words));
        written.insert(record.id);
      }
    const std::string name = GetLevelName(*master->infobase, levels[gone]);
    ASSERT_EQ(Srv_RemoveItem(master, SRV_LEVEL, name.c_str(), nullptr, &version, error), 0) << error;
    levels.erase(levels.begin() + gone);
  }

  // Set `mayFail` if the shadow has not been reconciled with the current edition. In this case, it may be
  // impossible to change a record that the master has moved.
  void EditShadow(bool mayFail = false) {
    const Records records = Load(shadow);
    const STAVID level = PickLevel();
    const std::string text = Join(PickWords());
    // 0 and 1 create a record, 2 and 3 rewrite one, 4 deletes one, and 5 deletes one and restores
    // it.
    const uint32_t action = records.empty() ? 0 : Pick(mayFail ? 5 : 6);
    // For a new record, this is the record before it. For other actions, it is the record to
    // change.
    const STAVID id = action < 2 ? PickAnchor(records) : PickRecord(records);
    // This is the ID of the record that the action stores. It hides the member `written`, which is
    // about the master.
    STAVID written = id;
    if (action < 2)
      written = Write(shadow, id, text, level);
    else if (action < 4)
      Rewrite(shadow, id, text, level);
    else if (action < 5)
      Destroy(shadow, id);
    else
      DeleteAndUndo(records, id);
    // A change that was refused must not reach the model.
    if (result != 0 && mayFail) return;
    ASSERT_EQ(result, 0) << error;
    if (action < 2) follows[written] = id;
    // The insertion must come first, because new records also have to get into `stored`. Only the
    // first change of an existing record keeps the original, taken from the list that was loaded
    // before the edit.
    if (stored.insert(written).second && action > 1) originals[id] = *Find(records, id);
    const bool isChanged = action < 2 || Find(records, id)->level != level;
    // Restoring a deleted heading stores its level as the reader's own, even though it is the same
    // as before. Restoring ordinary text doesn't.
    if (action == 5 ? !IsNone(Find(records, id)->level) : isChanged) hasOwnLevel.insert(written);
    // A new text replaces the reader's words from an earlier merge. Undoing a deletion brings back
    // the merged text, so these words are still needed.
    if (action < 5) ownWords.erase(written);
    toReconcile.erase(written);
    reconciled.erase(written);
  }

  // Deletes a record and restores it in the same way as "Undo" in a window.
  void DeleteAndUndo(const Records& records, const STAVID& id) {
    const char* const all = "[include:[universe]]";
    tagSRVBINDER* binder;
    tagSRVPAGE* page;
    tagSRVRECORD* record;
    const Record& gone = *Find(records, id);
    // The first record has no predecessor, so it is restored at the start, which is the zero ID.
    const STAVID before = &gone == records.data() ? STAVID{} : (&gone - 1)->id;
    ASSERT_EQ(Srv_CreateBinder(shadow, "", 1, &all, nullptr, nullptr, &page, &binder, &version, error), 0)
        << error;
    // Half of the time, the deletion is committed before it is undone, so that both cases are
    // tested.
    const bool isSaved = Pick(2);
    if (isSaved) {
      // The query finds all records, so the index in `records` is used as the index on the page.
      const auto index = static_cast<uint32_t>(&gone - records.data());
      ASSERT_EQ(Srv_LockPageRecords(page, index, 1, &version, error), 0) << error;
    }
    ASSERT_EQ(Srv_DestroyRecord(shadow, page, &id, &version, error), 0) << error;
    if (isSaved) Commit(shadow);
    ASSERT_EQ(Srv_CreateRecord(shadow, page, &before, &id, nullptr, &record, &version, error), 0) << error;
    // The stored text with its codes is written, not the joined words. Otherwise, Expect()
    // couldn't recognize the record as unchanged by comparing the texts.
    WriteAndClose(record, gone.text, gone.level);
    Srv_DestroyBinder(binder);
    ASSERT_EQ(Load(shadow), records);
  }

  // Follows the anchors of records created in the shadow. If B was written after A, and A after
  // the master's record M, the root of both is M. Deleted anchors stay in `follows`, so the chain
  // doesn't break. A record that isn't in the map is its own root.
  STAVID GetRoot(STAVID id) {
    while (follows.contains(id)) id = follows[id];
    return id;
  }

  // The contents that the shadow should have after reconciling.
  struct Expected {
    std::map<STAVID, Record> records;
    // Records that were created in the shadow after a record of the master, or at the start (zero ID).
    std::map<STAVID, std::vector<STAVID>> createdAfter;
    std::set<STAVID> toReconcile, reconciled;
    std::map<STAVID, Record> merged;  // the master's versions of merged records
    std::map<STAVID, Words> own;      // the reader's words in merged records
    std::vector<STAVID> undone;       // records whose changes the reader has undone
  };
  // Works out the result from the lists and the model alone. Records that the shadow hasn't stored
  // are taken from the master. Stored records that are missing from `mine` have been deleted by
  // the reader and must not come back.
  Expected Expect(const Records& mine, const Records& theirs, bool isMerged) {
    Expected expected{.toReconcile = toReconcile, .reconciled = reconciled};
    for (const Record& record : theirs)
      if (!stored.contains(record.id)) expected.records[record.id] = record;
    for (Record record : mine) {
      // Such a record was already added from the master's list, or the master has removed it.
      if (!stored.contains(record.id)) continue;
      const Record* master = Find(theirs, record.id);
      const auto before = originals.find(record.id);
      // A record created in the shadow has no original, so its old text counts as empty.
      const Words old = before == originals.end() ? Words{} : before->second.words;
      // The master may be an older copy, and the only difference may be that it has a heading where the
      // shadow has text. It is then unknown who has changed this, so the reader's version remains.
      const bool isUnclear =
          isOlderCopy && master && master->words == old && IsNone(record.level) && !IsNone(master->level);
      const bool isOwnLevel = isUnclear || hasOwnLevel.contains(record.id);
      // The reader's text is the original again, and no level of the reader's own differs from the
      // master's. The master's current version then applies, or nothing if the master has removed
      // the record. For example, if "ax" was restored after a deletion and the master now has
      // "bx", "bx" is expected.
      if (before != originals.end() && before->second.text == record.text &&
          (!isOwnLevel || (master && master->level == record.level))) {
        if (master) expected.records[record.id] = *master;
        expected.undone.push_back(record.id);
        expected.toReconcile.erase(record.id);
        expected.reconciled.erase(record.id);
        continue;
      }
      const bool isLevel = IsNone(record.level) || std::ranges::count(levels, record.level);
      // A level that no longer exists can't be kept. Otherwise, a reader who only changed the
      // words gets the master's new level, but a level that the reader chose remains. If the
      // master has removed the record, an existing level stays.
      if (!isLevel || (master && !isOwnLevel)) record.level = master ? master->level : STAVID{};
      const bool hasOtherLevel = master && !IsNone(master->level) && master->level != record.level;
      // A removed record counts as empty. If its original was "ax", the removal is a change to
      // reconcile; if the original had no words, it isn't. A different heading level only matters
      // if the master wrote the record since the last edition.
      if ((master ? master->words : Words{}) != old || (written.contains(record.id) && hasOtherLevel))
        expected.toReconcile.insert(record.id);
      // Records left over from earlier rounds are merged too, because the set started as a copy of
      // the member.
      if (isMerged && expected.toReconcile.erase(record.id)) {
        const Words now = master ? master->words : Words{"<Master", "Record", "Removed>"};
        const auto own = ownWords.find(record.id);
        // After an earlier merge, the record contains all three versions. Only the reader's part
        // may go into the next merge, so it is taken from ownWords. The name hides the parameter
        // `mine`.
        const Words& mine = expected.own[record.id] = own == ownWords.end() ? record.words : own->second;
        // Equal texts aren't merged.
        const bool isSame = master && mine == master->words;
        // If the reader has "ax", the original was "bx" and the master now has "cx", the merged
        // text is "ax bx cx".
        record.words = isSame ? mine : mine + old + now;
        if (isSame)
          expected.reconciled.erase(record.id);
        else
          expected.reconciled.insert(record.id);
        expected.merged[record.id] = master ? *master : Record{};
      }
      // The order of `mine` is kept, so records with the same root stay in the order in which the
      // reader saw them.
      if (GetRoot(record.id) != record.id) expected.createdAfter[GetRoot(record.id)].push_back(record.id);
      expected.records[record.id] = std::move(record);
    }
    return expected;
  }

  // Each shown record must be expected, and the numbers must be equal, so no expected record can
  // be missing.
  void Compare(const Expected& expected, const Records& theirs) {
    const Records shown = Load(shadow);
    for (const Record& record : shown) {
      ASSERT_TRUE(expected.records.contains(record.id)) << Show(shown);
      ASSERT_EQ(record, expected.records.at(record.id)) << Show(shown) << "expected\n"
                                                        << Show({expected.records.at(record.id)}) << "shown\n"
                                                        << Show({record}) << "master\n"
                                                        << Show(theirs);
    }
    ASSERT_EQ(shown.size(), expected.records.size()) << Show(shown);

    std::vector<STAVID> order, found;
    const auto add = [&](const STAVID& root) {
      // The reader may have deleted the root. The records created after it must still appear in
      // its place.
      if (Find(shown, root)) order.push_back(root);
      if (const auto createdAfter = expected.createdAfter.find(root);
          createdAfter != expected.createdAfter.end())
        order.insert(order.end(), createdAfter->second.begin(), createdAfter->second.end());
    };
    // Records created at the start come before all of the master's records.
    add({});
    for (const Record& record : theirs) add(record.id);
    // Records whose root is neither the start nor in the master's list have no defined place. They
    // are left out here, so their position isn't tested.
    for (const Record& record : shown)
      if (std::find(order.begin(), order.end(), record.id) != order.end()) found.push_back(record.id);
    ASSERT_EQ(found, order) << Show(shown) << "master\n" << Show(theirs);

    const auto asSet = [](const std::vector<STAVID>& ids) { return std::set(ids.begin(), ids.end()); };
    ASSERT_EQ(asSet(GetIdsToReconcile(shadow)), expected.toReconcile);
    ASSERT_EQ(asSet(GetReconciledIds(shadow)), expected.reconciled);
    CompareIndex(shown);
    CompareHeadings(shown);
  }

  // The IDs are compared as lists in the order of the records, so a hit at a wrong position fails
  // as well as a missing one.
  void CompareIndex(const Records& shown) {
    auto& searched = shadow->infobase->Get<retrieval::InfobaseQueryBackend>();
    const auto idsWith = [&](auto which) {
      std::vector<STAVID> ids;
      for (const Record& record : shown)
        if (which(record)) ids.push_back(record.id);
      return ids;
    };
    for (const std::string word : {"ax", "bx", "cx", "dx", "ex"}) {
      const auto tree = retrieval::CreateQueryTree(searched, word);
      const auto hits = tree->DoQuery(searched, searched.GetSecuritySet()).hits;
      ASSERT_EQ(GetIds(shadow, hits->GetOrderedSet()), idsWith([&](const Record& record) {
                  return std::find(record.words.begin(), record.words.end(), word) != record.words.end();
                }))
          << word << '\n'
          << Show(shown);
    }
    ASSERT_EQ(GetIds(shadow, *searched.GetUniverseSet()), idsWith([](const Record&) { return true; }));
    for (const STAVID& level : levels) {
      const uint32_t depth = searched.GetDepthOfLevel(level);
      ASSERT_EQ(GetIds(shadow, searched.GetHeadingsOfLevel(level)),
                idsWith([&](const Record& record) { return record.level == level; }));
      // Ordinary text has no level and must not be included. Headings of the same depth or nearer
      // to the top must be.
      ASSERT_EQ(GetIds(shadow, searched.GetHeadingsDownToLevel(level)), idsWith([&](const Record& record) {
                  return !IsNone(record.level) && searched.GetDepthOfLevel(record.level) <= depth;
                }));
    }
  }

  void CompareHeadings(const Records& shown) {
    CInfobase& infobase = *shadow->infobase;
    Headings& headings = infobase.Get<Headings>();
    const auto depthOf = [&](const Record& record) {
      return infobase.Get<LevelList>().GetDepthOfLevel(record.level);
    };
    size_t count = 0;
    for (const auto& heading : storage::AllItems<storage::CBHeading>(infobase.GetWorkingTransaction())) {
      const STAVID id = GetRecord(infobase, heading.position).id;
      const auto at = std::find_if(shown.begin(), shown.end(), [&](auto& each) { return each.id == id; });
      ASSERT_EQ(heading.level, at->level);
      ASSERT_EQ(heading.record, id);
      // The parent is the nearest earlier heading with a smaller depth, and the branch ends at the
      // next heading with the same or a smaller depth. With the depths 1, 2, 2, 1, the second
      // heading has the first as parent and ends at the third; the first ends at the fourth.
      STAVID parent{}, end{};
      for (auto above = at; above != shown.begin() && IsNone(parent);)
        if (--above; !IsNone(above->level) && depthOf(*above) < depthOf(*at)) parent = above->id;
      for (auto next = at + 1; next != shown.end() && IsNone(end); ++next)
        if (!IsNone(next->level) && depthOf(*next) <= depthOf(*at)) end = next->id;
      // A missing parent and a branch that reaches the end of the infobase both become the zero
      // ID, like the initial values above.
      const auto idAt = [&](const storage::CTumbler& position) {
        return position.Empty() || position == storage::CTumbler::AfterAllRecords()
                   ? STAVID{}
                   : GetRecord(infobase, position).id;
      };
      ASSERT_EQ(idAt(headings.GetParentHeading(heading)), parent) << Show(shown);
      ASSERT_EQ(idAt(headings.GetBranchEnd(heading)), end) << Show(shown);
      ++count;
    }
    // The loop only checks headings that are stored. The count shows whether one is missing.
    ASSERT_EQ(count,
              std::count_if(shown.begin(), shown.end(), [](auto& each) { return !IsNone(each.level); }));
  }

  // Makes the master look like a copy that was changed before the last edition. None of its records is newer
  // than this edition.
  void MakeMasterLookOlder() {
    shadow->infobase->PrepareWriteOperation();
    storage::CTransaction& file = shadow->infobase->GetFileTransaction();
    storage::ShadowInfo info = *storage::CPageFileView::GetShadowInfo(file);
    // The shadow now records a version that is one higher than the master's real one.
    info.masterVersion = master->infobase->GetVersion() + 1;
    storage::CPageFileView::UpdateShadowInfo(shadow->infobase->GetWorkingTransaction(), info);
    Commit(shadow);
    // Expect() must not regard any record as written since the last edition. Otherwise, it would
    // demand reconciling because of a different level.
    written.clear();
  }

  void PublishAndReconcile() {
    // The contents are loaded before the shadow is closed. They are only loaded again if the
    // reader edits the shadow after it is reopened.
    Records mine = Load(shadow);
    Commit(shadow);
    Srv_CloseInfobase(shadow);
    // Only the master's edits of this round may count as written since the last edition.
    written.clear();
    for (uint32_t edits = Pick(6); edits > 0; --edits) ASSERT_NO_FATAL_FAILURE(EditMaster());
    if (Pick(3) == 0) {
      ASSERT_NO_FATAL_FAILURE(EditLevels());
    }
    Commit(master);
    if (Pick(3) == 0) {
      ASSERT_NO_FATAL_FAILURE(Optimize());
    }
    OpenShadow();
    // In a quarter of the rounds, the reader continues to work before reconciling. Some of these
    // edits may be refused.
    if (Pick(4) == 0) {
      for (uint32_t edits = 1 + Pick(4); edits > 0; --edits) ASSERT_NO_FATAL_FAILURE(EditShadow(true));
      mine = Load(shadow);
      Commit(shadow);
    }

    // This must be decided before Expect() is called, because it reads isOlderCopy and `written`.
    isOlderCopy = Pick(3) == 0;
    if (isOlderCopy) MakeMasterLookOlder();
    const Records theirs = Load(master);
    const uint32_t kind = Pick(2), options = Pick(6) ? kAllVersions : 0;
    // A merge is only expected if `kind` is 1 and the versions are included. Otherwise, the
    // records stay in the list of those to reconcile.
    const Expected expected = Expect(mine, theirs, kind && options);
    // Runs once, or twice in a quarter of the rounds. The first of two runs is rolled back, and
    // the second must give the same result.
    for (int repeats = Pick(4) == 0; repeats >= 0; --repeats) {
      Reconcile(kind, options);
      ASSERT_EQ(result, 0) << error;
      ASSERT_NO_FATAL_FAILURE(Compare(expected, theirs));
      if (repeats) {
        ASSERT_EQ(Srv_Rollback(shadow, &version, error), 0) << error;
      }
    }
    Commit(shadow);
    // The same contents must still be there after the commit.
    ASSERT_NO_FATAL_FAILURE(Compare(expected, theirs));
    ASSERT_EQ(Confirm(shadow), "");

    // The next merge starts from the master's version that went into this one. For a record that
    // the master has removed, this is an empty record.
    for (const auto& [id, masters] : expected.merged) originals[id] = masters;
    for (const auto& [id, words] : expected.own) ownWords[id] = words;
    // These records follow the master again, as if the shadow had not stored them.
    for (const STAVID& id : expected.undone) stored.erase(id), originals.erase(id), ownWords.erase(id);
    // The reader's own levels are worked out again from the result: each level that differs from
    // the master's, or any level at all if the master doesn't have the record.
    hasOwnLevel.clear();
    for (const Record& record : Load(shadow)) {
      const Record* masters = Find(theirs, record.id);
      if (record.level != (masters ? masters->level : STAVID{})) hasOwnLevel.insert(record.id);
    }
    toReconcile = expected.toReconcile;
    reconciled = expected.reconciled;
  }

  std::mt19937 random;
  std::vector<STAVID> levels;  // in any order
  uint32_t names = 0;
  // chosen in each round before Expect() reads it
  bool isOlderCopy = false;
  std::set<STAVID> written;                  // records written in the master since the last edition
  std::set<STAVID> stored;                   // records stored in the shadow, including deleted ones
  std::set<STAVID> toReconcile, reconciled;  // records to reconcile, and reconciled ones
  std::map<STAVID, Record> originals;  // the master's records when the shadow first stored its own version
  // records whose level the reader has set, so that the master's level doesn't replace it
  std::set<STAVID> hasOwnLevel;
  std::map<STAVID, Words> ownWords;  // the reader's words in merged texts
  // records created in the shadow, and the record (or zero ID) after which each was written
  std::map<STAVID, STAVID> follows;
};

TEST_F(Sessions, LoseNoChanges) {
  // The trace shows the seed and the round of a failure. The generator is seeded again each time,
  // so a failing seed can be run without the ones before it.
  for (uint32_t seed = 41; seed <= 80; ++seed) {
    SCOPED_TRACE(seed);
    random.seed(seed);
    // There is no shadow yet for the first seed, so the master from the fixture is used. Later
    // seeds start with a new master.
    if (shadow) {
      Srv_CloseInfobase(shadow);
      Srv_CloseInfobase(master);
      master = Create("Law.tav");
      shadow = nullptr;
    }
    // The model must be emptied together with the infobases. `written` isn't cleared here, because
    // PublishAndReconcile() does this before the master's next edits.
    levels.clear();
    stored.clear();
    toReconcile.clear();
    reconciled.clear();
    originals.clear();
    hasOwnLevel.clear();
    ownWords.clear();
    follows.clear();
    for (uint32_t i = Pick(12); i > 0; --i) ASSERT_NO_FATAL_FAILURE(EditMaster());
    PublishEdition();
    for (int round = 0; round < 6; ++round) {
      SCOPED_TRACE(round);
      for (uint32_t edits = Pick(10); edits > 0; --edits) {
        ASSERT_NO_FATAL_FAILURE(EditShadow());
        // Updating the index and committing at random times lets later edits meet both indexed and
        // new, and both saved and unsaved changes.
        if (Pick(8) == 0) Srv_UpdateIndex(shadow, nullptr, nullptr, &version, error);
        if (Pick(8) == 0) Commit(shadow);
      }
      ASSERT_NO_FATAL_FAILURE(PublishAndReconcile());
    }
  }
}

}  // namespace
}  // namespace engine
