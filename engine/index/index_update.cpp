#include "engine/index/index_update.h"

#include <array>
#include <cstdio>
#include <map>
#include <memory>

#include "common/exception.h"
#include "common/progress_callbacks.h"
#include "engine/index/debug_log.h"
#include "engine/index/index_options.h"
#include "engine/index/index_session.h"
#include "engine/index/term_writer.h"
#include "engine/index/text_indexer.h"
#include "engine/model/heading_levels.h"
#include "engine/model/index_tokenizer_version.h"
#include "engine/storage/database_items/changed_record_sets.h"
#include "engine/storage/database_items/infobase_property_storage.h"
#include "engine/storage/database_items/item_commit.h"
#include "engine/storage/database_items/item_iterator.h"
#include "engine/storage/database_items/record_sets_merged_with_master.h"
#include "engine/storage/infobase_file/share_time.h"
#include "language/enu/strings.h"
#include "platform/clock.h"

namespace engine {

using common::CException;
using storage::CBContainer;
using storage::CBRecord;
using storage::CBUnindexRecord;
using storage::CTransaction;
using storage::CTumbler;
using storage::CVRTLSession;
using storage::LocalSet;
using storage::NextId;
using storage::Set;
using storage::VSTREAM_PARTITION;

namespace {

// Reports the progress of the update to the caller. Throws if the caller cancels the update.
class UpdateProgress {
 public:
  UpdateProgress(common::CompletionProc progress, void* user) : job_{progress, user} {}

  void SetWeights(uint64_t total) { job_.totalWeight = total; }
  void BeginStep(uint64_t weight) {
    job_.weightDone = next_;
    job_.stepWeight = weight;
    next_ += weight;
  }
  void Report(uint32_t percent, const char* step) {
    if (!common::MultiCompletionProc(&job_, percent, step))
      CException::Throw(TAV_FAILED, msg::kProcessCanceled);
  }
  // Reports how many records are left in a step. If there are many records, this function saves time by
  // reporting only once per percent, or every `maxInterval` records if that is more often.
  void ReportRemaining(const char* step, uint64_t remaining, uint64_t all, uint64_t maxInterval) {
    const uint64_t interval = all > 100 ? std::min(all / 100, maxInterval) : 1;
    if (remaining % interval) return;
    char tag[32];
    snprintf(tag, sizeof tag, "%s-%07lu", step, static_cast<unsigned long>(remaining));
    Report(static_cast<uint32_t>((all - remaining) * 100 / all), tag);
  }
  // Reports the start of the entire update as 0 percent, regardless of the weights of the steps.
  void ReportStart(const char* step) {
    if (job_.proc && !job_.proc(job_.user, 0, step)) CException::Throw(TAV_FAILED, msg::kProcessCanceled);
  }
  void ReportEnd(const char* step) {
    if (job_.proc) job_.proc(job_.user, 100, step);
  }
  common::MultiCompletion* GetJob() { return &job_; }

 private:
  common::MultiCompletion job_;
  uint64_t next_ = 5;
};

// Returns true if there is no layer below this transaction: neither a parent transaction nor the master of a
// shadow. In this case, the index needs no entries that only hide data in a lower layer, such as terms
// without records and the positions of deleted records.
bool HasNoMaster(const CTransaction& layer) {
  return !layer.IsMemory() && !layer.IsShadow();
}

// Remembers whether the last index update of a new infobase failed. Changes to a new infobase can't be
// undone, so the next update must start from scratch.
class FailedUpdate final : public InfobasePart {
 public:
  explicit FailedUpdate(CInfobase&) {}
  bool hasFailed = false;
};

// Where a word occurs: the set of records, the frequencies and the positions in each record, encoded as in
// the index.
using WordPositions = std::array<std::vector<uint8_t>, 3>;
WordPositions CopyPositions(const IndexedTerm& word) {
  const auto copy = [](common::Bytes bytes) { return std::vector<uint8_t>(bytes.begin(), bytes.end()); };
  return {copy(word.set), copy(word.frequencies), copy(word.offsets)};
}

class IndexUpdate {
 public:
  IndexUpdate(CInfobase& infobase, common::CompletionProc progress, void* user)
      : infobase_(infobase),
        work_(infobase.GetWorkingTransaction()),
        sets_(storage::GetChangedRecordSets(work_)),
        progress_(progress, user) {}

  ~IndexUpdate() {
    if (!isDone_) Log("Session Aborted\n");
  }
  void Run();

 private:
  void Log(const char* text) noexcept;
  bool ContainsIndex();
  void ClearIndex();
  uint64_t Build(const Set& waiting, uint64_t oldTexts);
  void AddOldTexts(TextIndexer& texts, uint64_t count);
  void AddRecords(TextIndexer& texts, const Set& waiting);
  void FindOldPositions(uint64_t memory);
  void WriteTerms(CIndexSession& session);
  void WriteHeadingSets();
  void MergeIntoWorkingTransaction(const Set& deleted);
  void ClearQueue();

  CInfobase& infobase_;
  CTransaction& work_;
  storage::ChangedRecordSets& sets_;
  UpdateProgress progress_;
  std::unique_ptr<CIndexLogFile> log_ = CIndexLogFile::Open();
  bool isDone_ = false;
  CTransaction* target_ = nullptr;  // the transaction in which the new index is created
  Set old_;                         // positions of changed and deleted records
  Set returnedPositions_;           // positions at which a shadow shows the master's record again
  // Where each word occurred in the old versions of the changed texts. Empty if this is unknown or would need
  // too much memory.
  std::map<std::pair<STAVID, std::string>, WordPositions> oldPositions_;
};

// If the log can't be written, the update continues without it.
void IndexUpdate::Log(const char* text) noexcept {
  try {
    if (log_) log_->Write(text);
  } catch (const CException&) {
    log_.reset();
  }
}

// Reports whether the working transaction already contains a part of the index, with which the new part must
// be merged. This is the case if some records have already been indexed. It is also the case if a level was
// inserted below one that has headings, because the new level starts with a copy of the set of these
// headings.
bool IndexUpdate::ContainsIndex() {
  if (!sets_.Get(LocalSet::kChanged)->Empty()) return true;
  for (const storage::CBLevel& level : infobase_.Get<LevelList>().GetLevels()) {
    CBContainer headings;
    const auto key = CBContainer::KeyForId(NextId(NextId(level.id)));
    if (!storage::IsDeletionMarker(storage::PhysicalRetrieve(work_, key, &headings)) &&
        !headings.stream.IsNull())
      return true;
  }
  return false;
}

// Deletes the incomplete index that a failed update has left in a new infobase, and marks all records as not
// indexed.
void IndexUpdate::ClearIndex() {
  const auto clear = [this]<class Term>() {
    for (const Term& term : storage::AllItems<Term>(work_, 0, storage::Listing::kThisLayer))
      storage::FreeHits(work_, term.Hits());
    storage::CBPlusTree(work_, Term::kKind.trees[0].root, Term::kKind.trees[0].elements).DeletePages();
  };
  clear.operator()<storage::CBDoubleTerm>();
  clear.operator()<storage::CBLongTerm>();
  clear.operator()<storage::CBUserTerm>();
  clear.operator()<storage::CBTextTerm>();

  std::vector<STAVID> containers;
  for (const CBContainer& set : storage::AllItems<CBContainer>(work_, 0, storage::Listing::kThisLayer))
    if (set.IsSet()) containers.push_back(set.id);
  for (const STAVID& id : containers) infobase_.CreateContainer(id, VSTREAM_PARTITION::kTumblerSet);

  Set records;
  storage::SetWriter all(records), gone(old_);
  for (storage::CInfoItemIterator<CBRecord> record(work_, 1, storage::Listing::kThisLayerWithMarkers);
       record.Next();)
    (storage::IsDeletionMarker(record.GetStatus()) ? gone : all).Append(record->position);
  sets_.Replace(LocalSet::kToIndex, std::move(records));
  sets_.Replace(LocalSet::kChanged, {});
  work_.UpdateWordCount(-work_.GetMyWordCount());
}

void IndexUpdate::AddOldTexts(TextIndexer& texts, uint64_t count) {
  uint64_t remaining = count;
  LevelList& levels = infobase_.Get<LevelList>();
  const CVRTLSession stored(work_, VSTREAM_PARTITION::kRecordText);
  for (const CBUnindexRecord& old :
       storage::AllItems<CBUnindexRecord>(work_, 0, storage::Listing::kThisLayer)) {
    if (remaining) progress_.ReportRemaining("UP-01", remaining--, count, 10);
    const bool hasLevel = !IsNone(old.level) && levels.LevelIdInUse(old.level);
    texts.Remove(hasLevel ? old.level : STAVID{},
                 {stored.Read(old.text), static_cast<storage::TextMode>(old.compression)});
    (old.isPositionReturned ? returnedPositions_ : old_).Add(old.position);
  }
}

void IndexUpdate::AddRecords(TextIndexer& texts, const Set& waiting) {
  storage::CInfoItemIterator<CBRecord> record(work_, 1);
  for (storage::SetCursor at(waiting); !at.AtEnd(); at.Next()) {
    const CTumbler position = at.Position();
    progress_.ReportRemaining("PA-01", waiting.GetCount() - at.Ordinal(), waiting.GetCount(), 100);
    // Usually, the required record is the next one in the tree.
    if (!record.Next() || record->position != position)
      if (!record.SkipTo(CBRecord::KeyForPosition(position))) continue;
    const CVRTLSession stored(*record->source, VSTREAM_PARTITION::kRecordText);
    texts.Add(position, record->level,
              {stored.Read(record->text), static_cast<storage::TextMode>(record->compression)});
  }
}

// If a record is changed only slightly, most of its words keep their positions. This function finds out where
// the words were before, so that the save can skip those that haven't moved. Otherwise, the save would have
// to read the complete record sets of these words.
void IndexUpdate::FindOldPositions(uint64_t memory) {
  CTransaction* const master = work_.GetMaster();
  if (target_ != &work_ || !master || master->IsMemory() || master->IsShadow() || !returnedPositions_.Empty())
    return;
  const WordRule rule = infobase_.GetLanguageInfo().GetWordRule();
  if (storage::RegistryLongRetrieve(work_, kParserValue) != GetParserVersion(rule)) return;
  for (LocalSet waiting : {LocalSet::kToUnindex, LocalSet::kToIndex})
    if (!storage::GetChangedRecordSets(*master).Get(waiting)->Empty()) return;
  if (old_.Empty()) return;
  const Set indexed = MergeSet(*master, CBContainer::KeyForId(NextId(infobase_.GetTextField())));
  CIndexSession session(memory);
  try {
    TextIndexer texts(infobase_, session, old_.GetCount(), memory);
    const CVRTLSession stored(work_, VSTREAM_PARTITION::kRecordText);
    uint64_t size = 0;
    for (const CBUnindexRecord& old :
         storage::AllItems<CBUnindexRecord>(work_, 0, storage::Listing::kThisLayer)) {
      // Skip records that were added after the last save and then changed. The saved index doesn't contain
      // them.
      if (!indexed.Contains(old.position)) continue;
      const std::vector<uint8_t> text = stored.Read(old.text);
      if ((size += text.size()) > memory) return;  // give up, because the words would need even more memory
      texts.Add(old.position, old.level, {text, static_cast<storage::TextMode>(old.compression)});
    }
    texts.FinishIndexing();
  } catch (const common::DamagedBytes&) {
    return;  // a damaged text must not prevent users from replacing it and saving
  }
  session.Merge([this](const IndexedTerm& term) {
    if (term.kind == TermKind::kText && term.hasSet)
      oldPositions_.emplace(std::pair(term.field, std::string(term.value.begin(), term.value.end())),
                            CopyPositions(term));
  });
}

void IndexUpdate::WriteTerms(CIndexSession& session) {
  constexpr uint64_t kBetweenReports = 100;  // in milliseconds
  TermWriter writer(*target_, HasNoMaster(*target_));
  uint64_t last = platform::GetMonotonicMilliseconds(), terms = 0;
  storage::UnchangedWords unchanged;
  session.Merge([&](const IndexedTerm& term) {
    writer.Write(term);
    if (term.kind == TermKind::kText && !oldPositions_.empty()) {
      std::pair word(term.field, std::string(term.value.begin(), term.value.end()));
      const auto old = oldPositions_.find(word);
      if (old != oldPositions_.end() && old->second == CopyPositions(term)) unchanged.insert(std::move(word));
    }
    if (++terms % 256 || platform::GetMonotonicMilliseconds() - last < kBetweenReports) return;
    last = platform::GetMonotonicMilliseconds();
    char tag[32];
    snprintf(tag, sizeof tag, "MW-01-%06lu", static_cast<unsigned long>(terms));
    progress_.Report(static_cast<uint32_t>(session.GetMergedSize() * 100 / session.GetSize()), tag);
  });
  writer.FinishTrees();
  storage::SetUnchangedWords(work_, std::move(unchanged));
}

// For each level, stores the set of all headings that have this level or a higher one.
void IndexUpdate::WriteHeadingSets() {
  Set headings;
  for (const storage::CBLevel& level : infobase_.Get<LevelList>().GetLevels()) {
    CBContainer records;
    const STAVID id = NextId(level.id);
    const auto status = storage::PhysicalRetrieve(*target_, CBContainer::KeyForId(id), &records);
    if (!storage::IsDeletionMarker(status) && !records.stream.IsNull())
      headings = Union(headings, storage::LoadSet(*target_, records.stream));
    CBContainer all;
    all.id = NextId(id);
    all.partition = static_cast<uint32_t>(VSTREAM_PARTITION::kTumblerSet);
    if (!headings.Empty()) all.stream = storage::StoreSet(*target_, headings);
    storage::Store(*target_, all);
  }
}

// Merges the new index with the one that the working transaction already contains.
void IndexUpdate::MergeIntoWorkingTransaction(const Set& deleted) {
  if (target_ != &work_) target_->CommitToParent(&infobase_, common::MultiCompletionProc, progress_.GetJob());
  for (storage::SetCursor at(returnedPositions_); !at.AtEnd(); at.Next())
    sets_.Add(LocalSet::kReturnedToMaster, at.Position());
  if (HasNoMaster(work_) && !deleted.Empty())
    sets_.Replace(LocalSet::kChanged, Difference(*sets_.Get(LocalSet::kChanged), deleted));
}

void IndexUpdate::ClearQueue() {
  for (const Set* queued : {&old_, &returnedPositions_})
    for (storage::SetCursor at(*queued); !at.AtEnd(); at.Next())
      storage::PhysicalRemove(work_, CBUnindexRecord::KeyForPosition(at.Position()).item);
  for (LocalSet waiting : {LocalSet::kToUnindex, LocalSet::kToIndex}) sets_.Replace(waiting, {});
}

// Creates the index entries for the records in `waiting`, and stores them in `target_`. Also updates the
// entries of all words in the old texts of changed and deleted records, because some of these words may not
// occur any more. `oldTexts` is the number of these texts. Returns the number of words in the new texts.
uint64_t IndexUpdate::Build(const Set& waiting, uint64_t oldTexts) {
  const uint64_t memory = GetIndexMemoryLimit();
  CIndexSession session(memory / 8);  // small, because writing to a temporary file takes hardly any time
  session.ReserveRecords(waiting.GetCount());
  TextIndexer texts(infobase_, session, oldTexts + waiting.GetCount(), memory / 2);
  progress_.BeginStep(2 * oldTexts + 2);
  AddOldTexts(texts, oldTexts);
  progress_.Report(100, "UP-100");

  progress_.BeginStep(2 * uint64_t{waiting.GetCount()} + 2);
  progress_.Report(0, "PA-00");
  progress_.Report(0, "PA-01");
  AddRecords(texts, waiting);
  texts.FinishIndexing();
  progress_.Report(100, "PA-100");

  progress_.BeginStep(oldTexts + waiting.GetCount() + 2);
  progress_.Report(0, "AMU-00");
  progress_.Report(0, "AMU-100");
  FindOldPositions(memory / 8);
  Log("Start Writing Terms\n");
  WriteTerms(session);
  storage::StoreLengthCodes(*target_, texts.GetLengthCodes());
  storage::GetChangedRecordSets(*target_).Replace(LocalSet::kChanged, Union(waiting, old_));
  progress_.Report(100, "GFS-00");
  WriteHeadingSets();
  progress_.Report(100, "GFS-100");
  return texts.GetWordCount();
}

void IndexUpdate::Run() {
  const storage::DisableTimeSharing off(work_);
  Log("Session Started\n");
  infobase_.GetSetCache().Flush();
  progress_.ReportStart("UI-01");
  storage::SetUnchangedWords(work_, {});
  bool& hasFailed = infobase_.Get<FailedUpdate>().hasFailed;
  SubTransaction level(work_);
  if (hasFailed) ClearIndex();
  hasFailed = infobase_.IsNew();

  std::unique_ptr<storage::CMemTransaction> separateLayer;
  target_ = &work_;
  if (ContainsIndex()) {
    separateLayer = std::make_unique<storage::CMemTransaction>(&work_);
    separateLayer->StartSubtransaction();
    target_ = separateLayer.get();
  }
  const std::shared_ptr<const Set> waiting = sets_.Get(LocalSet::kToIndex);
  const uint64_t oldTexts = sets_.Get(LocalSet::kToUnindex)->GetCount();
  const uint64_t texts = oldTexts + waiting->GetCount(), merging = separateLayer ? texts + 2 : 1;
  // In the progress reports, parsing or removing a text has a weight of 2, and writing its terms has a weight
  // of 1.
  progress_.SetWeights(merging + 3 * texts + 6 + 7);

  const uint64_t words = Build(*waiting, oldTexts);

  progress_.BeginStep(merging);
  progress_.Report(0, "MRG-00");
  MergeIntoWorkingTransaction(Difference(old_, *waiting));
  progress_.Report(100, "MRG-100");

  progress_.BeginStep(1);
  progress_.Report(100, "CF-100");
  progress_.BeginStep(1);
  progress_.Report(0, "CM-00");
  ClearQueue();
  level.Commit();
  work_.UpdateWordCount(static_cast<int64_t>(words));  // this can't be rolled back, so it is done last
  hasFailed = false;
  isDone_ = true;
  Log("DONE!!\n");
  infobase_.GetSetCache().Flush();
  progress_.ReportEnd("UI-Complete");
}

class UpdateService final : public IndexService {
 public:
  void UpdateIndex(CInfobase& infobase, common::CompletionProc progress, void* user) override {
    IndexUpdate(infobase, progress, user).Run();
  }
};

[[maybe_unused]] const bool registered = [] {
  GetServiceRegistry().index = &GetIndexService();
  return true;
}();

}  // namespace

IndexService& GetIndexService() {
  // Never destroyed, because threads may still be working when the program ends.
  static auto* const service = new UpdateService;
  return *service;
}

}  // namespace engine
