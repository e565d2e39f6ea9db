#include "controls/document/editor/store.h"

#include <algorithm>

#include "controls/document/changes/heading.h"
#include "controls/document/editor/stored_text.h"
#include "controls/document/editor/strings.enu.h"
#include "controls/document/view/reading.h"
#include "controls/errors/errors.h"
#include "manager/tav_rollback.h"

namespace document {

using controls::Check;
using controls::Fail;

namespace {

bool AreStoredAlike(const Record& a, const Record& b) {
  const auto bytes = [](const Record& record) {
    return StoredBytes([&](TokenSink& sink) { WriteStored(record, sink); });
  };
  return a.Length() == b.Length() && a.level == b.level && bytes(a) == bytes(b);
}

// Makes it the same record for the infobase.
void Identify(Record& record, const Record& kept) {
  record.id = kept.id;
  record.version = kept.version;
  record.isTagged = kept.isTagged;
  record.isReconciled = kept.isReconciled;
}

// Another user has the record behind which a new one is to stand.
class PlaceInUse : public common::CException {
 public:
  using CException::CException;
};

// A heading whose marked text was deleted takes the first paragraph for it. What is hidden at the end of that
// may be an older version of the heading.
Record TextToStore(const RecordLayout& layout) {
  const Record& text = layout.Text();
  HeadingText heading = HeadingOf(text);
  uint32_t shownEnd = 0;
  const bool isUnmarked = text.ForEachRun(heading.from, heading.to, [&](const Place& place) {
    if (!layout.IsHidden(place)) shownEnd = place.RunEnd();
    return !place.run->isHeading;
  });
  if (isUnmarked && shownEnd > 0) heading.to = std::min(heading.to, shownEnd);
  return WithHeading(text, heading);
}

}  // namespace

PageMoved::PageMoved() : CException(ZRCTRL_REFUSED, controls::Ctl_Text(msg::kChangedByOtherUser)) {}

bool Store::ShowsEveryRecord() {
  const std::string description = DescriptionOf(Page());
  return description.find("[universe]") != std::string::npos &&
         description.find("[sort") == std::string::npos;
}

std::optional<uint32_t> Store::VersionOf(const tagTAVID& id) {
  uint32_t version = 0;
  const int32_t code = Tav_GetRecordVersion(Page(), &id, &version);
  if (code == TAV_NOT_FOUND) return std::nullopt;
  Check(code);
  return version;
}

tagTAVID Store::IdAt(uint32_t index) {
  tagTAVID id{};
  Check(Tav_GetRecordID(Page(), index, &id));
  return id;
}

tagTAVID Store::IdBefore(uint32_t index) {
  for (tagTAVID id{}; index > 0; --index) {
    const int32_t code = Tav_GetRecordID(Page(), index - 1, &id);
    if (code == TAV_OK) return id;
    if (code != TAV_NOT_FOUND) Check(code);
  }
  return {};
}

std::optional<uint32_t> Store::IndexOf(const tagTAVID& id) {
  uint32_t index = 0;
  int32_t side = 0;
  if (Tav_FindRecordByID(Page(), &id, &index, &side) != TAV_OK || side != 0) return std::nullopt;
  return index;
}

void Store::NeedCurrent(const std::vector<LoadedRecord*>& records) {
  for (const LoadedRecord* const record : records) {
    const Record& text = record->layout.Text();
    if (VersionOf(text.id) != text.version) RefuseOutdated();
  }
}

void Store::RefuseOutdated() {
  TakeInOthers();
  Fail(ZRCTRL_REFUSED, msg::kChangedByOtherUser);
}

// They may have moved words into records that the page does not know yet. When the user cancels it, hits stay
// as they were found.
void Store::TakeInOthers() {
  surroundings_.NoteStaleHits();
  const auto follow = [](void* work, uint32_t, uintptr_t) -> int32_t {
    constexpr int32_t kGoOn = 0, kCancel = -1;
    return controls::Guarded([&] { static_cast<LongWork*>(work)->Tell(); }) == ZRCTRL_OK ? kGoOn : kCancel;
  };
  Tav_RefreshInfobaseEx(Tav_GetBinderPageTav(Page()), follow, &work_);
}

void Store::Lock(uint32_t first, uint32_t last) {
  const auto loaded = [&](bool isLocked) {
    std::vector<LoadedRecord*> records;
    const auto& all = Records().Loaded();
    for (auto at = all.lower_bound(first); at != all.end() && at->first <= last; ++at)
      if (at->second->isLocked == isLocked) records.push_back(at->second.get());
    return records;
  };
  for (const bool isLocked : {false, true}) {
    for (const LoadedRecord* const record : loaded(isLocked)) {
      const Record& text = record->layout.Text();
      if (text.isError && Page() && !VersionOf(text.id)) RefuseOutdated();
      NeedSound(text);
    }
  }
  if (!Page() || loaded(true).size() == last - first + 1) return;

  const uint64_t upheavals = Records().Upheavals();
  if (Records().IsEmptyPage()) {
    Record record = Record::Empty();
    Create(record, {});
    if (Records().Upheavals() != upheavals) {
      surroundings_.NoteStale();
      throw PageMoved();
    }
    view_.Inserted(0, 1);
    Records().Put(0, std::move(record)).isLocked = LockInPage(0, 1) == TAV_OK;
    return;
  }
  // A refusal must leave no lock behind, since that would keep everybody else out until the next save.
  NeedCurrent(loaded(false));
  if (Records().Upheavals() != upheavals) throw PageMoved();
  LockRun(first, last, upheavals);
  NeedCurrent(loaded(false));
  if (Records().Upheavals() != upheavals) throw PageMoved();
  for (LoadedRecord* const record : loaded(false)) record->isLocked = true;
}

// Locks long runs in parts, so that the host can show progress and the user can cancel. Only where nothing
// else is locked can a part be let go again. Each part begins with the last record of the one before, or
// nobody would see what others have put between them.
void Store::LockRun(uint32_t first, uint32_t last, uint64_t upheavals) {
  constexpr uint32_t kAtOnce = 100'000;
  const auto lock = [&](uint32_t end) {
    const int32_t result = LockInPage(first, end - first + 1);
    if (Records().Upheavals() != upheavals) throw PageMoved();  // others have put records between these
    Check(result);
  };
  if (last - first <= kAtOnce || !IsSaved()) return lock(last);
  try {
    for (; last - first > kAtOnce; first += kAtOnce) {
      lock(first + kAtOnce);
      work_.Tell();
    }
    lock(last);
  } catch (...) {
    const LongWork::WayBack wayBack(work_, 0);
    work_.Tell();  // nobody is told while so many locks end
    EndLocks();
    throw;
  }
}

int32_t Store::LockInPage(uint32_t first, uint32_t count) {
  const int32_t result = Tav_LockPageRecords(Page(), first, count);
  hasLocks_ |= result == TAV_OK;
  return result;
}

// A save has ended its lock, and opening it would not mind another window's. The page may hold it elsewhere
// by now, or not at all.
void Store::LockAgain(LoadedRecord& record) {
  const Record& text = record.layout.Text();
  record.isContested = true;
  for (std::optional<uint64_t> upheavals; upheavals != Records().Upheavals();) {
    upheavals = Records().Upheavals();
    if (const std::optional<uint32_t> index = IndexOf(text.id)) Check(LockInPage(*index, 1));
  }
  const std::optional<uint32_t> version = VersionOf(text.id);
  if (!version) Fail(ZRCTRL_REFUSED, msg::kDeletedByOtherUser);
  if (version != text.version) Fail(ZRCTRL_REFUSED, msg::kChangedByOtherUser);
  record.isContested = false;
  record.isLocked = true;
}

void Store::Rewrite(Record& record) {
  tagTAVRECORD* writer = nullptr;
  Check(Tav_OpenPageRecord(Page(), &record.id, &writer));
  record.version = VersionOf(WriteAndClose(writer, record)).value_or(0);
  ownEdits_.NoteWritten(record);
}

uint32_t Store::Create(Record& record, const tagTAVID& after) {
  ++pageChanges_;
  tagTAVRECORD* writer = nullptr;
  uint32_t index = 0;
  const auto begin = [&](const tagTAVID* wanted) {
    return Tav_CreatePageRecord(Page(), IsNone(after) ? nullptr : &after, wanted, &writer, &index);
  };
  if (IsNone(record.id) || begin(&record.id) != TAV_OK) {
    const int32_t code = begin(nullptr);
    const int32_t own = controls::Ctl_SetManagerError(code);
    if (code == TAV_IN_USE) throw PlaceInUse(own, controls::Ctl_ErrorText());
    controls::CheckOwn(own);
  }
  record.id = WriteAndClose(writer, record);
  record.version = VersionOf(record.id).value_or(0);
  ownEdits_.NoteWritten(record);
  record.isTagged = record.isTagged && Tav_TagRecord(Page(), 1, index, 1) == TAV_OK;
  record.isReconciled = false;
  return index;
}

int32_t Store::Destroy(const tagTAVID& id) {
  const int32_t result = Tav_DestroyPageRecord(Page(), &id);
  if (result == TAV_OK) ownEdits_.Drop(id);
  return result;
}

Store::Start Store::Begin() {
  ownEdits_.BeginCommand();
  return {IsSaved(), Records().Upheavals(LoadedRecords::kAnything)};
}

void Store::EndEdit(const Start& start) {
  const bool isAlone = Records().Upheavals(LoadedRecords::kAnything) == start.upheavals;
  if (!start.wasSaved || !isAlone || !Records().Dirty().empty() || IsSaved()) return;
  if (Tav_Rollback(Tav_GetBinderPageTav(Page())) == TAV_OK) ownEdits_.TakeBackCommand();
}

bool Store::IsSaved() {
  return Page() && Records().Dirty().empty() && !Tav_IsModified(Tav_GetBinderPageTav(Page()));
}

// What the window shows of its own changes is still as stored, though with another version. Once others have
// saved too, a version may be theirs.
void Store::NoteSave() {
  if (!Page()) return;
  std::vector<LoadedRecord*> own;
  for (const auto& [index, record] : Records().Loaded())
    if (ownEdits_.VersionOf(record->layout.Text().id) == record->layout.Text().version)
      own.push_back(record.get());
  ownEdits_.NoteSave([&](const tagTAVID& id) {
    const std::optional<uint32_t> version = VersionOf(id);
    return Tav_IsAsSaved(Tav_GetBinderPageTav(Page())) ? version : std::nullopt;
  });
  for (LoadedRecord* const record : own) {
    Record text = record->layout.Text();
    const uint32_t version = ownEdits_.VersionOf(text.id).value_or(text.version);
    if (std::exchange(text.version, version) != version) record->layout.SetText(std::move(text));
  }
}

bool Store::IsAsStored(const LoadedRecord& record) {
  return !record.hasChangedObjects && record.stored &&
         AreStoredAlike(AsStored(*record.stored), AsStored(record.layout.Text()));
}

// A handler may run events while it saves, after which the record may be gone.
void Store::Write(LoadedRecord& record) {
  if (!Page() || !record.IsDirty()) return;
  surroundings_.SaveObjects(Record(record.layout.Text()));
  if (!Records().IsDirty(&record)) return;
  record.hasChangedObjects = false;
  if (!record.isModified) return;
  Record text = TextToStore(record.layout);
  if (IsAsStored(record)) {
    if (VersionOf(text.id) != text.version) surroundings_.NoteStale();
    // With the mark that typing has taken from a found word.
    Record marked = *record.stored;
    Identify(marked, record.layout.Text());
    record.layout.SetText(std::move(marked));
    surroundings_.RepaintText();
    return record.MarkWritten();
  }
  NeedStorable(text);
  // The master of a shadow may have deleted it, which no lock prevents.
  if (!record.isLocked || !VersionOf(text.id)) LockAgain(record);
  Rewrite(text);
  record.layout.SetText(std::move(text));
  record.MarkWritten();
  record.isLocked = false;
  // One that could not be found again has left the window, which may show what was stored before.
  const auto isIt = [&record](const auto& loaded) { return loaded.second.get() == &record; };
  if (std::ranges::none_of(Records().Loaded(), isIt)) surroundings_.NoteStaleHits();
}

void Store::EndLocks() {
  if (!Page() || !Records().Dirty().empty()) return;
  for (const auto& [index, record] : Records().Loaded()) record->isLocked = false;
  if (std::exchange(hasLocks_, false)) Tav_LockPageRecords(Page(), 0, 0);
}

void Store::Flush() {
  for (LoadedRecord* const record : Records().Dirty())
    if (Records().IsDirty(record)) Write(*record);
}

std::optional<common::CException> Store::WriteWhatCanBe(const LoadedRecord* except) {
  std::optional<common::CException> failure;
  for (LoadedRecord* const record : Records().Dirty()) {
    if (record == except || !Records().IsDirty(record) || record->hasFailed) continue;
    const int32_t code = controls::Guarded([&] { Write(*record); });
    if (code != ZRCTRL_OK && Records().IsDirty(record)) record->hasFailed = true;
    if (code && !failure) failure.emplace(code, controls::Ctl_ErrorText());
  }
  return failure;
}

void Store::ForgetFailures() {
  for (LoadedRecord* const record : Records().Dirty()) record->hasFailed = false;
}

LoadedRecord* Store::FirstContested() {
  const std::vector<LoadedRecord*> dirty = Records().Dirty();
  const auto found = std::ranges::find_if(dirty, &LoadedRecord::isContested);
  return Page() && found != dirty.end() ? *found : nullptr;
}

void Store::KeepBeside(LoadedRecord& record) {
  const Record& text = record.layout.Text();
  uint32_t place = record.formerIndex;
  for (const auto& [index, loaded] : Records().Loaded())
    if (loaded.get() == &record) place = index;  // the page does not know yet that it is gone
  AddBeside(text, text.id, place);
  GiveUp(record);
}

// Whoever puts a record behind another locks that one. Where others have it, one further up will do.
void Store::AddBeside(Record text, const tagTAVID& other, uint32_t formerIndex) {
  text = AsStored(text);
  NeedStorable(text);
  const bool isThere = VersionOf(other).has_value();
  tagTAVID after = isThere ? other : IdBefore(std::min(formerIndex, CountsOf(Page()).view));
  if (isThere) text.id = {};
  std::optional<AllRecords> all;  // the page may show only some, from anywhere
  for (uint32_t step = 1;; step *= 2) {
    const int32_t code = controls::Guarded([&] { Create(text, after); });
    if (code == ZRCTRL_OK) return surroundings_.NoteStale();
    if (IsNone(after)) controls::CheckOwn(code);
    if (!all) all.emplace(Tav_GetPageBinder(Page()));
    after = all->Above(after, step);
  }
}

void Store::GiveUp(LoadedRecord& record) {
  record.MarkWritten();
  surroundings_.NoteStale();
  TakeInOthers();
}

size_t Store::ChooseKeeper(const Neighbours& old, Neighbours& made) {
  // The old record lives on as the last of `made` when those above it are new, or come back from a join.
  const bool isLast = old.size() == 1 && made.ends.front().id != old.ends[0].id;
  const size_t keeper = isLast ? made.ends.size() - 1 : 0;
  Record& record = made.ends[keeper];
  Identify(record, old.At(old.IndexOf(record.id).value_or(0)));
  return keeper;
}

// Others may have put a record above that one, and what is put there now goes below theirs. Each lock takes
// in what they have saved, also of a record that is locked already.
void Store::NeedNeighbourAbove(uint32_t first) {
  const uint64_t upheavals = Records().Upheavals();
  const uint32_t above = first > 0 && ShowsEveryRecord() ? 1 : 0;
  LockInPage(first - above, above + 1);
  if (Records().Upheavals() != upheavals) throw PageMoved();
}

// What comes back finds its place among those that the page shows. A new record could get into another
// chapter that way.
tagTAVID Store::PlaceAbove(uint32_t first, bool comesBack) {
  if (ShowsEveryRecord() ? first > 0 : comesBack) return IdBefore(first);
  return AllRecords(Tav_GetPageBinder(Page())).Above(IdAt(first), 1);
}

bool Store::StoreSplit(uint32_t first, const Record& old, Neighbours& made, size_t keeper, bool comesBack) {
  const LoadedRecord& shown = Records().Get(first);
  const std::optional<Record> stored = shown.IsDirty() ? shown.stored : old;
  tagTAVID after{};
  if (keeper > 0) {
    NeedNeighbourAbove(first);
    after = PlaceAbove(first, comesBack);
  }
  bool isInOrder = true;
  std::vector<tagTAVID> written;
  const auto store = [&](Record& record) {
    work_.Step();
    if (&record != &made.ends[keeper]) isInOrder &= Create(record, after) == first + written.size();
    written.push_back(after = record.id);
  };
  const auto takeBack = [&] {
    const LongWork::WayBack wayBack(work_, written.size());
    for (; !written.empty(); written.pop_back()) {
      work_.Step();
      if (written.back() != made.ends[keeper].id && Destroy(written.back()) != TAV_OK)
        surroundings_.NoteStale();
    }
  };
  try {
    store(made.ends.front());
    for (size_t index = 1; index + 1 < made.size(); ++index) {
      Record record = made.At(index);
      store(record);
    }
    store(made.ends.back());
    const bool isStored = stored && AreStoredAlike(AsStored(*stored), made.ends[keeper]);
    isStored ? ownEdits_.Note(made.ends[keeper]) : Rewrite(made.ends[keeper]);  // Undo needs it as it is now
  } catch (const PlaceInUse&) {
    if (keeper == 0 || comesBack || !written.empty()) {
      takeBack();
      throw;
    }
    // Others hold the record above: the first piece keeps the old ID, and the new ones go behind it.
    Identify(made.ends.front(), made.ends.back());
    made.ends.back().id = {};
    return StoreSplit(first, old, made, 0, comesBack);
  } catch (...) {
    takeBack();
    throw;
  }
  return isInOrder;
}

bool Store::StoreJoin(uint32_t first, const Neighbours& old, Record& joined) {
  ++pageChanges_;
  Rewrite(joined);
  size_t left = old.size();
  try {
    for (; left > 0; --left) {
      work_.Step();
      const tagTAVID& id = old.IdAt(left - 1);
      if (id != joined.id) Check(Destroy(id));
    }
  } catch (const common::CException&) {
    if (PutBack(first, old, left, joined.id)) throw;
    // At worst some text stands twice.
    MarkWritten(first, old.size());
    surroundings_.NoteStale();
    throw;
  }
  return IndexOf(joined.id) == first;
}

// The joined record comes last, since it may hold the only copy of what the others had. Loaded records get
// their new versions too, or the next lock would take these writes for another user's.
bool Store::PutBack(uint32_t first, const Neighbours& old, size_t left, const tagTAVID& joined) {
  const auto loadedAt = [&](size_t at) {
    LoadedRecord* const loaded = Records().Find(first + static_cast<uint32_t>(at));
    return loaded && loaded->layout.Text().id == old.IdAt(at) ? loaded : nullptr;
  };
  const auto put = [&](size_t at, const tagTAVID& before) {
    // Only what is loaded knows its hits.
    const LoadedRecord* const shown = loadedAt(at);
    Record record = AsStored(shown ? shown->layout.Text() : old.At(at));
    const bool wasJoined = record.id == joined;
    if (wasJoined) {
      Rewrite(record);
    } else if (Create(record, before) != first + at) {
      surroundings_.NoteStale();
    }
    const tagTAVID id = record.id;
    if (LoadedRecord* const loaded = loadedAt(at)) {
      loaded->isLocked = false;
      loaded->stored.reset();
      loaded->layout.SetText(std::move(record));
    }
    return id;
  };
  const LongWork::WayBack wayBack(work_, old.size() - left);
  const int32_t code = controls::Guarded([&] {
    tagTAVID before = old.IdAt(left - 1);
    for (size_t at = left; at < old.size(); ++at) {
      work_.Step();
      if (old.IdAt(at) != joined) before = put(at, before);
    }
    put(old.IndexOf(joined).value(), {});
  });
  return code == ZRCTRL_OK;
}

void Store::MarkWritten(uint32_t first, size_t count) {
  for (auto at = Records().Loaded().lower_bound(first);
       at != Records().Loaded().end() && at->first - first < count; ++at)
    at->second->MarkWritten();
}

uint32_t Store::Exchange(uint32_t first, const Neighbours& old, Neighbours made, bool comesBack) {
  const uint64_t upheavals = Records().Upheavals();
  const size_t keeper = ChooseKeeper(old, made);
  for (Record& record : made.ends) {
    record = AsStored(record);
    surroundings_.SaveObjects(record);
    NeedStorable(record);
  }
  if (made.middle) made.middle->NeedStorable();
  for (size_t index = 1; index + 1 < made.size() && surroundings_.HasChangedObjects(); ++index)
    surroundings_.SaveObjects(made.At(index));
  if (Records().Upheavals() != upheavals) throw PageMoved();
  const bool isAsExpected = old.size() == 1 ? StoreSplit(first, old.ends[0], made, keeper, comesBack)
                                            : StoreJoin(first, old, made.ends[0]);

  if (isAsExpected && Records().Upheavals() == upheavals) {
    const uint32_t last = first + static_cast<uint32_t>(made.size() - 1);
    MarkWritten(first, old.size());
    view_.Removed(first + 1, static_cast<uint32_t>(old.size() - 1));
    view_.Inserted(first + 1, last - first);
    // What has been written is no longer locked against other windows.
    Records().Put(last, made.ends.back()).isLocked = false;
    Records().Put(first, made.ends.front()).isLocked = false;
    return last;
  }
  // A sorted page, or one that has changed meanwhile.
  for (LoadedRecord* const record : Records().Dirty()) {
    if (old.IndexOf(record->layout.Text().id)) record->MarkWritten();
  }
  surroundings_.NoteStale();
  surroundings_.CatchUp();
  return Page() ? IndexOf(made.ends.back().id).value_or(first) : first;
}

void Store::Restore(const Record& before) {
  // Other windows may have changed the record since this one wrote it.
  const std::optional<uint32_t> version = ownEdits_.VersionOf(before.id);
  if (version && VersionOf(before.id) != version) Fail(ZRCTRL_REFUSED, msg::kChangedByOtherUser);
  const auto& loaded = Records().Loaded();
  const auto shown = std::ranges::find_if(
      loaded, [&](const auto& entry) { return entry.second->layout.Text().id == before.id; });
  if (shown == loaded.end()) {
    Record text = AsStored(before);
    return Rewrite(text);
  }
  shown->second->layout.SetText(before);
  shown->second->isLocked = LockInPage(shown->first, 1) == TAV_OK;
  shown->second->isModified = true;
  Write(*shown->second);
}

}  // namespace document
