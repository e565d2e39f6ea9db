#include "engine/reconcile/record_ids_from_previous_edition.h"

#include <algorithm>
#include <array>

#include "common/exception.h"
#include "common/message.h"
#include "common/record_text_iterator.h"
#include "common/unique_id_compression.h"
#include "engine/model/heading_levels.h"
#include "engine/model/headings.h"
#include "engine/model/record_text_loading.h"
#include "engine/model/records.h"
#include "engine/reconcile/record_matching.h"
#include "engine/storage/database_items/changed_record_sets.h"
#include "engine/storage/database_items/item_iterator.h"
#include "language/enu/strings.h"
#include "platform/clock.h"

namespace engine {

using common::CException;
using storage::CBHeading;
using storage::CBRecord;
using storage::CBUnindexRecord;
using storage::CTransaction;
using storage::CTumbler;
using storage::LocalSet;
using storage::Set;

namespace {

// Maximum number of positions that are left free between an old record and the new records after it. Readers
// may have added paragraphs at these positions.
constexpr uint32_t kFreePositions = 1024;
// A number at the beginning of a text is an item number only if at least this many words follow it. For
// example, "100 euros" isn't an item.
constexpr uint32_t kMinItemWords = 4;
constexpr uint32_t kBetweenReports = 1000;
constexpr uint32_t kNotice = UINT32_MAX, kWarning = UINT32_MAX - 1;  // see `TavProgressProc`

// ---- Reading.

// Calculates hashes of the words in a record. Formats, and characters between words, are ignored.
class WordHasher {
 public:
  explicit WordHasher(const LanguageInfo& language) {
    for (unsigned c = 1; c < letters_.size(); ++c) {
      const auto character = static_cast<uint8_t>(c);
      if (IsDigit(character) || language.NL_IsAlpha(character)) letters_[c] = language.NL_ToLower(character);
    }
  }

  // Calculates the hashes of a text and stores them in `record`.
  void Hash(common::Bytes text, EditionRecord& record) const {
    bool hasNumbers = false;
    uint32_t itemWords = 0;
    ForEachWord(text, [&](uint64_t word, uint64_t capitals, bool isNumber) {
      Add(record.words, word ^ capitals);
      if (!isNumber) Add(record.plainWords, word);
      if (!isNumber || itemWords) Add(record.itemWords, word), ++itemWords;
      hasNumbers |= isNumber;
    });
    if (itemWords < kMinItemWords) record.itemWords = record.words;
    if (hasNumbers && !record.plainWords) record.plainWords = 1;
    if (!record.words) HashPictures(text, record);
  }
  std::vector<uint32_t> HashEach(common::Bytes text) const {
    std::vector<uint32_t> words;
    ForEachWord(text, [&](uint64_t word, uint64_t, bool) {
      words.push_back(static_cast<uint32_t>(word ^ word >> 32));
    });
    std::ranges::sort(words);
    return words;
  }

 private:
  static constexpr uint8_t kSoftHyphen = 0xAD;

  static bool IsDigit(uint8_t character) { return character >= '0' && character <= '9'; }
  static void Add(uint64_t& hash, uint64_t word) {
    hash = (hash ^ word) * 0x9E3779B97F4A7C15;
    hash ^= hash >> 32;
  }
  // If a record contains no words, it is identified by its pictures.
  static void HashPictures(common::Bytes text, EditionRecord& record) {
    constexpr uint8_t kPicture = 0;
    common::RecordTextIterator walk(text);
    for (common::SifItem item; walk.Next(item);) {
      STAVID id;
      if (item.code != common::kSifSpecial || item.kind != kPicture) continue;
      if (!common::Srv_DecompressID(item.content, id)) continue;
      for (const uint32_t part : {id.serial, id.second, id.replicaLow, id.replicaHigh})
        Add(record.words, part);
    }
  }

  // Calls `take` for each word. The arguments are the hash of its lowercase letters, a number with one bit
  // for each letter (1 if it is a capital), and whether the word contains only digits.
  template <class Take>
  void ForEachWord(common::Bytes text, Take&& take) const {
    constexpr uint64_t kStart = 0xCBF29CE484222325, kFactor = 0x100000001B3;
    uint64_t word = kStart, capitals = 0;
    bool isNumber = true;
    const auto end = [&] {
      if (word != kStart) take(word, capitals, isNumber);
      word = kStart;
      capitals = 0;
      isNumber = true;
    };
    common::RecordTextIterator walk(text);
    for (common::SifItem item; walk.Next(item);) {
      if (item.code < common::kSifAttribute) end();
      if (item.code != common::kSifText) continue;
      for (const uint8_t character : item.content) {
        if (const uint8_t letter = letters_[character]) {
          word = (word ^ letter) * kFactor;
          capitals = capitals << 1 | (letter != character);
          isNumber &= IsDigit(letter);
        } else if (character != kSoftHyphen) {
          end();
        }
      }
    }
    end();
  }

  // For each character, the lowercase letter or digit. 0 if the character isn't part of a word.
  std::array<uint8_t, 256> letters_{};
};

// Reports progress to the caller of a save. Throws an exception if the caller cancels.
class Reporter {
 public:
  Reporter(common::CompletionProc progress, void* user) : progress_(progress), user_(user) {}

  void operator()(uint32_t done, uint64_t all) const {
    if (!progress_ || done % kBetweenReports) return;
    const auto percent = static_cast<uint32_t>(all ? uint64_t{done} * 100 / all : 100);
    if (!progress_(user_, std::min(percent, 100u), "CE-01"))
      CException::Throw(TAV_FAILED, msg::kProcessCanceled);
  }

 private:
  common::CompletionProc progress_;
  void* user_;
};

// All records of an infobase and their positions. `edition` contains the records in the form that
// `MatchRecords` requires.
struct StoredEdition {
  StoredEdition(CInfobase& infobase, const WordHasher& words, const std::vector<STAVID>& chosen,
                const Reporter& report);

  Set positions;
  Edition edition;
};

StoredEdition::StoredEdition(CInfobase& infobase, const WordHasher& words, const std::vector<STAVID>& chosen,
                             const Reporter& report) {
  LevelList& levels = infobase.Get<LevelList>();
  edition.textDepth = levels.GetMaxLevelDepth();
  edition.loadWords = [this, &infobase, &words](uint32_t record) {
    return words.HashEach(LoadText(infobase, GetRecord(infobase, positions.At(record))));
  };
  storage::SetWriter add(positions);
  for (const CBRecord& record : storage::AllItems<CBRecord>(infobase.GetWorkingTransaction(), 1)) {
    report(positions.GetCount(), 0);
    add.Append(record.position);
    edition.records.push_back({.id = record.id,
                               .depth = levels.LevelIdInUse(record.level)
                                            ? levels.GetDepthOfLevel(record.level)
                                            : edition.textDepth,
                               .isChosen = std::ranges::binary_search(chosen, record.id)});
    words.Hash(LoadText(infobase, record), edition.records.back());
  }
}

// ---- Positions.

// `partners` contains the number of an old record for each new one. Keeps the longest subsequence in which
// these numbers ascend, and sets all others to kNoRecord.
void KeepLongestSequence(std::vector<uint32_t>& partners) {
  std::vector<uint32_t> ends;  // for each length, the last record of the best sequence found so far
  std::vector<uint32_t> previous(partners.size(), kNoRecord);
  const auto partnerOf = [&partners](uint32_t record) { return partners[record]; };
  for (uint32_t i = 0; i < partners.size(); ++i) {
    if (partners[i] == kNoRecord) continue;
    const auto end = std::ranges::lower_bound(ends, partners[i], {}, partnerOf);
    if (end != ends.begin()) previous[i] = end[-1];
    if (end == ends.end())
      ends.push_back(i);
    else
      *end = i;
  }
  uint32_t kept = ends.empty() ? kNoRecord : ends.back();
  for (auto i = static_cast<uint32_t>(partners.size()); i-- != 0;) {
    if (i == kept)
      kept = previous[i];
    else
      partners[i] = kNoRecord;
  }
}

// Finds `count` consecutive positions between `low` and `high`, and returns the first. An empty `low` stands
// for the start of the infobase, and an empty `high` for its end.
CTumbler FindFreePositions(const CTumbler& low, const CTumbler& high, uint32_t count) {
  CTumbler first;
  for (bool isBelowHigh = !high.Empty();;) {
    const uint32_t i = first.Count();
    const uint32_t above = i < low.Count() ? low[i] : 0;
    const uint32_t limit = isBelowHigh && i < high.Count() ? high[i] : CTumbler::kMaxPart;
    if (limit > above && limit - above > count) {
      first.Tumble(above + std::min(kFreePositions, (limit - above - count + 1) / 2));
      return first;
    }
    first.Tumble(above);
    isBelowHigh &= above == limit;
  }
}

// Returns the positions for the records of a new edition. For each of them, `partners` contains the number of
// the old record whose position it keeps, or kNoRecord. These numbers must ascend.
Set AssignPositions(const std::vector<uint32_t>& partners, const Set& old) {
  Set positions;
  storage::SetWriter add(positions);
  CTumbler low;
  uint32_t next = 0;  // the old record that follows the last one whose position was kept
  for (uint32_t i = 0; i < partners.size();) {
    uint32_t end = i;
    while (end < partners.size() && partners[end] == kNoRecord) ++end;
    const uint32_t kept = end < partners.size() ? partners[end] : old.GetCount();
    const CTumbler high = kept < old.GetCount() ? old.At(kept) : CTumbler();
    if (end != i) {
      if (kept != next) low = old.At(kept - 1);
      add.Append(storage::PackedPosition(FindFreePositions(low, high, end - i)), end - i);
    }
    if (!high.Empty()) add.Append(high);
    low = high;
    next = kept + 1;
    i = end + 1;
  }
  return positions;
}

// ---- Writing.

// Creates new trees for a kind of item under temporary names, because the old trees are still being read.
// `ReplaceOldTrees` then replaces the old trees.
template <class Item>
class NewTrees {
 public:
  explicit NewTrees(CTransaction& layer) : layer_(layer) { Clear(kTemporary); }

  void Add(const Item& item) {
    for (const storage::BITEMDESCRIPTOR& tree : Item::kKind.trees)
      storage::TypedBtree<Item>(layer_, {GetName(tree, kTemporary), tree.elements}).Add(item);
  }
  void ReplaceOldTrees() {
    Clear(0);
    for (const storage::BITEMDESCRIPTOR& tree : Item::kKind.trees) {
      layer_.SetAddress(tree.root, layer_.GetAddress(GetName(tree, kTemporary)));
      layer_.SetAddress(GetName(tree, kTemporary), 0);
    }
  }

 private:
  static constexpr storage::YELLOW_NAME kTemporary = 128;

  static storage::YELLOW_NAME GetName(const storage::BITEMDESCRIPTOR& tree, storage::YELLOW_NAME offset) {
    return static_cast<storage::YELLOW_NAME>(tree.root + offset);
  }
  void Clear(storage::YELLOW_NAME offset) {
    for (const storage::BITEMDESCRIPTOR& tree : Item::kKind.trees)
      storage::CBPlusTree(layer_, GetName(tree, offset), tree.elements).DeletePages();
  }

  CTransaction& layer_;
};

class Continuation {
 public:
  Continuation(CInfobase& infobase, CInfobase& master, const Reporter& report)
      : infobase_(infobase),
        work_(infobase.GetWorkingTransaction()),
        hasher_(infobase.GetLanguageInfo()),
        newEdition_(infobase, hasher_, infobase.Get<OpenRecords>().GetRequestedIds(), report),
        oldEdition_(master, hasher_, {}, report),
        partners_(MatchRecords(oldEdition_.edition, newEdition_.edition,
                               [&](uint32_t done) { report(done, newEdition_.edition.records.size()); })) {
    // Throws an exception if somebody has saved the master since it was read. The save then starts again.
    master.CheckStampdate();
    // Readers may have an optimized copy of the master, whose version is higher by 1. The new version must be
    // higher than that of the copy, too.
    infobase.GetFileTransaction().SetVersion(
        std::max({infobase.GetVersion(), master.GetVersion() + 2, platform::SecondsSince2000()}));
    AssignIds(master);
    StoreRecords();
  }
  void ReportResult(common::CompletionProc progress, void* user) const {
    const size_t all = partners_.size(), masters = oldEdition_.edition.records.size();
    const size_t continued = all - static_cast<size_t>(std::ranges::count(partners_, kNoRecord));
    const common::Insert counts[] = {continued, all};
    const bool areFew = 2 * continued < masters;
    const std::string format =
        common::GetMessageText(areFew ? msg::kFewRecordsContinue : msg::kRecordsContinue);
    progress(user, areFew ? kWarning : kNotice, common::FormatText(format, counts).c_str());
  }

 private:
  void AssignIds(CInfobase& master);
  void StoreRecords();
  void FreeReplacedTexts();

  CInfobase& infobase_;
  CTransaction& work_;
  const WordHasher hasher_;
  StoredEdition newEdition_;
  const StoredEdition oldEdition_;
  const std::vector<uint32_t> partners_;
};

// Gives each record the ID of the old record that it continues, or a new ID. New serial numbers must be
// higher than all those that any earlier edition may have used, even for records that have been deleted
// since.
void Continuation::AssignIds(CInfobase& master) {
  storage::CPageFileView& view = infobase_.GetView();
  STAVID last = view.PeekNextUniqueID(storage::kRecordIds);
  const auto raise = [&last](const STAVID& id) {
    if (id == STAVID{id.serial, last.second, last.replicaLow, last.replicaHigh})
      last.serial = std::max(last.serial, id.serial);
  };
  raise(master.GetView().PeekNextUniqueID(storage::kRecordIds));
  for (const EditionRecord& record : oldEdition_.edition.records) raise(record.id);
  last.serial = std::max(last.serial, platform::SecondsSince2000());
  view.SetNextUniqueID(storage::kRecordIds, last);

  std::vector<EditionRecord>& records = newEdition_.edition.records;
  for (uint32_t i = 0; i < records.size(); ++i)
    if (!records[i].isChosen)
      records[i].id = partners_[i] != kNoRecord ? oldEdition_.edition.records[partners_[i]].id
                                                : view.GetNextUniqueID(storage::kRecordIds);
}

// Stores all records and headings with their new positions and IDs. Nothing else in the infobase refers to
// them yet, because the index is created later during the same save.
void Continuation::StoreRecords() {
  std::vector<uint32_t> keptPartners = partners_;
  KeepLongestSequence(keptPartners);
  Set positions = AssignPositions(keptPartners, oldEdition_.positions);
  uint32_t depth = 1;
  {
    NewTrees<CBRecord> records(work_);
    NewTrees<CBHeading> headings(work_);
    storage::SetCursor position(positions);
    for (CBRecord record : storage::AllItems<CBRecord>(work_, 1)) {
      record.id = newEdition_.edition.records[position.Ordinal()].id;
      record.position = position.Position();
      record.version = infobase_.GetFileTransaction().GetNextVersion();
      records.Add(record);
      if (!IsNone(record.level))
        headings.Add({.position = record.position, .record = record.id, .level = record.level});
      depth = std::max(depth, record.position.Count());
      position.Next();
    }
    records.ReplaceOldTrees();
    headings.ReplaceOldTrees();
  }
  FreeReplacedTexts();
  storage::GetChangedRecordSets(work_).Replace(LocalSet::kToIndex, std::move(positions));
  infobase_.RaiseMaxTumbler(depth);
  infobase_.ClearCaches(Change::kRefreshed);
  infobase_.Get<Headings>().InvalidateStoredHeadings();
  infobase_.RefreshBinders();
}

// Deletes old texts that are still waiting to be removed from the index. The index of a new infobase has
// never contained them.
void Continuation::FreeReplacedTexts() {
  const storage::CVRTLSession texts(work_, storage::VSTREAM_PARTITION::kRecordText);
  std::vector<storage::VHANDLE> replaced;
  for (const CBUnindexRecord& old : storage::AllItems<CBUnindexRecord>(work_)) replaced.push_back(old.text);
  for (const storage::VHANDLE text : replaced) texts.Free(text);
  const storage::BITEMDESCRIPTOR& tree = CBUnindexRecord::kKind.trees[0];
  storage::CBPlusTree(work_, tree.root, tree.elements).DeletePages();
  storage::GetChangedRecordSets(work_).Replace(LocalSet::kToUnindex, {});
}

class ContinueEdition final : public EditionService {
 public:
  void ContinueFromTemplate(CInfobase& infobase, common::CompletionProc progress, void* user) override {
    if (!storage::GetChangedRecordSets(infobase.GetWorkingTransaction()).Get(LocalSet::kChanged)->Empty())
      return;
    CInfobase& master = *infobase.GetTemplate();
    master.Refresh();
    const Continuation continuation(infobase, master, {progress, user});
    if (progress) continuation.ReportResult(progress, user);
  }
};

[[maybe_unused]] const bool registered = [] {
  GetServiceRegistry().editions = &GetEditionService();
  return true;
}();

}  // namespace

EditionService& GetEditionService() {
  // Never deleted, because threads may still use it when the process exits.
  static auto* const service = new ContinueEdition;
  return *service;
}

}  // namespace engine
