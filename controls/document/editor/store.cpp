#include "controls/document/editor/store.h"

#include <ranges>

#include "controls/document/changes/restyling.h"
#include "controls/document/editor/stored_text.h"
#include "controls/document/editor/texts.h"
#include "controls/errors/errors.h"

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

}  // namespace

PageMoved::PageMoved() : CException(ZRCTRL_REFUSED, controls::Ctl_Text(kChangedElsewhereText)) {}

bool Store::IsShadow() {
  char master[TAV_PATH_SIZE] = "";
  return Tav_GetMasterUILA(Tav_GetBinderPageTav(Page()), master) == TAV_OK && master[0];
}

// Only then a record's neighbour in the page is its neighbour in the infobase.
bool Store::ShowsEveryRecord() {
  const std::string description = DescriptionOf(Page());
  return description.find("[universe]") != std::string::npos &&
         description.find("[sort") == std::string::npos;
}

uint32_t Store::VersionOf(const tagTAVID& id) {
  uint32_t version = 0;
  Check(Tav_GetRecordVersion(Page(), &id, &version));
  return version;
}

void Store::Lock(uint32_t first, uint32_t last) {
  std::vector<LoadedRecord*> unlocked;
  uint32_t locked = 0;
  for (auto at = Records().Loaded().lower_bound(first); at != Records().Loaded().end() && at->first <= last;
       ++at) {
    NeedSound(at->second->layout.Text());
    at->second->is_locked ? void(++locked) : unlocked.push_back(at->second.get());
  }
  if (!Page() || locked == last - first + 1) return;

  const uint64_t upheavals = Records().Upheavals();
  if (Records().IsEmptyPage()) {
    Record record = Record::Empty();
    Create(record, {});
    if (Records().Upheavals() != upheavals) {
      surroundings_.NoteStale();
      throw PageMoved();
    }
    view_.Inserted(0, 1);
    Records().Put(0, std::move(record)).is_locked = true;
    return;
  }
  Check(Tav_LockPageRecords(Page(), first, last - first + 1));
  for (const LoadedRecord* const record : unlocked) {
    const Record& text = record->layout.Text();
    uint32_t version = 0;
    const int32_t code = Tav_GetRecordVersion(Page(), &text.id, &version);
    if (code != TAV_NOT_FOUND) Check(code);
    if (code == TAV_OK && version == text.version) continue;
    surroundings_.NoteStale();
    // A shadow goes on with what its master has now.
    if (code != TAV_OK || !IsShadow()) Fail(ZRCTRL_REFUSED, kChangedElsewhereText);
  }
  if (Records().Upheavals() != upheavals) throw PageMoved();
  for (LoadedRecord* const record : unlocked) record->is_locked = true;
}

// A save has ended its lock, and opening it would not mind another window's. The page may hold it elsewhere
// by now, or not at all.
void Store::LockAgain(LoadedRecord& record) {
  const Record& text = record.layout.Text();
  for (std::optional<uint64_t> upheavals; upheavals != Records().Upheavals();) {
    upheavals = Records().Upheavals();
    uint32_t index = 0;
    int32_t flag = 0;
    const int32_t found = Tav_FindRecordByID(Page(), &text.id, &index, &flag);
    if (found == TAV_NOT_FOUND) {
      // There is nothing left to write to, and it must not hold up every save to come.
      record.is_modified = false;
      Fail(ZRCTRL_REFUSED, 2117);
    }
    Check(found);
    if (flag == 0) Check(Tav_LockPageRecords(Page(), index, 1));
  }
  if (VersionOf(text.id) != text.version && !IsShadow()) Fail(ZRCTRL_REFUSED, kChangedElsewhereText);
  record.is_locked = true;
}

void Store::Rewrite(Record& record) {
  tagTAVRECORD* writer = nullptr;
  Check(Tav_OpenPageRecord(Page(), &record.id, &writer));
  record.version = VersionOf(WriteAndClose(writer, record));
}

uint32_t Store::Create(Record& record, const tagTAVID& after) {
  tagTAVRECORD* writer = nullptr;
  uint32_t index = 0;
  const auto begin = [&](const tagTAVID* wanted) {
    return Tav_CreatePageRecord(Page(), IsNone(after) ? nullptr : &after, wanted, &writer, &index);
  };
  if (IsNone(record.id) || begin(&record.id) != TAV_OK) Check(begin(nullptr));
  record.id = WriteAndClose(writer, record);
  record.version = VersionOf(record.id);
  record.is_tagged = record.is_reconciled = false;
  return index;
}

void Store::Write(LoadedRecord& record) {
  if (!Page() || !record.IsDirty()) return;
  surroundings_.SaveObjects(record.layout.Text());
  record.has_changed_objects = false;
  if (!record.is_modified) return;
  Record text = WithHeadingByRule(record.layout.Text());
  NeedStorable(text);
  if (!record.is_locked) LockAgain(record);
  Rewrite(text);
  record.layout.SetText(std::move(text));
  record.is_modified = record.has_failed = false;
}

void Store::Flush() {
  for (LoadedRecord* const record : Records().Dirty()) Write(*record);
}

std::optional<common::CException> Store::WriteWhatCanBe(const LoadedRecord* except) {
  std::optional<common::CException> failure;
  for (LoadedRecord* const record : Records().Dirty()) {
    if (record == except || record->has_failed) continue;
    const int32_t code = controls::Guarded([&] { Write(*record); });
    record->has_failed = code != ZRCTRL_OK;
    if (code && !failure) failure.emplace(code, controls::Ctl_ErrorText());
  }
  return failure;
}

// One record of the infobase lives on. Returns which of `made` it is, and gives that its ID.
size_t Store::ChooseKeeper(std::span<const Record> old, std::vector<Record>& made) {
  size_t keeper = 0;
  if (old.size() == 1) {
    while (keeper + 1 < made.size() && made[keeper].id != old[0].id) ++keeper;
    if (keeper > 0 && !ShowsEveryRecord()) {
      keeper = 0;
      for (Record& record : made) record.id = {};
    }
  }
  const auto named = std::ranges::find(old, made[keeper].id, &Record::id);
  const Record& kept = named == old.end() ? old[0] : *named;
  made[keeper].id = kept.id;
  made[keeper].version = kept.version;
  made[keeper].is_tagged = kept.is_tagged;
  made[keeper].is_reconciled = kept.is_reconciled;
  return keeper;
}

bool Store::StoreSplit(uint32_t first, const Record& old, std::vector<Record>& made, size_t keeper) {
  const bool was_dirty = Records().Get(first).IsDirty();
  tagTAVID after{};
  if (keeper > 0 && first > 0) Check(Tav_GetRecordID(Page(), first - 1, &after));
  bool is_in_order = true;
  size_t index = 0;
  try {
    for (; index < made.size(); after = made[index++].id)
      if (index != keeper) is_in_order &= Create(made[index], after) == first + index;
    if (was_dirty || !AreStoredAlike(WithHeadingByRule(old), made[keeper])) Rewrite(made[keeper]);
  } catch (...) {
    while (index-- > 0) {
      if (index != keeper && Tav_DestroyPageRecord(Page(), &made[index].id) != TAV_OK)
        surroundings_.NoteStale();
    }
    throw;
  }
  return is_in_order;
}

bool Store::StoreJoin(uint32_t first, std::span<const Record> old, Record& joined) {
  Rewrite(joined);
  bool has_destroyed = false;
  try {
    for (const Record& record : old | std::views::reverse) {
      if (record.id == joined.id) continue;
      Check(Tav_DestroyPageRecord(Page(), &record.id));
      has_destroyed = true;
    }
  } catch (const common::CException&) {
    // At worst some text stands twice.
    Record kept = *std::ranges::find(old, joined.id, &Record::id);
    if (!has_destroyed && controls::Guarded([&] { Rewrite(kept); }) == ZRCTRL_OK) throw;
    MarkWritten(first, old.size());
    surroundings_.NoteStale();
    throw;
  }
  uint32_t index = 0;
  int32_t flag = 0;
  return Tav_FindRecordByID(Page(), &joined.id, &index, &flag) == TAV_OK && index == first;
}

void Store::MarkWritten(uint32_t first, size_t count) {
  for (auto at = Records().Loaded().lower_bound(first);
       at != Records().Loaded().end() && at->first - first < count; ++at)
    at->second->is_modified = at->second->has_changed_objects = at->second->has_failed = false;
}

uint32_t Store::Exchange(uint32_t first, std::span<const Record> old, std::vector<Record> made) {
  const size_t keeper = ChooseKeeper(old, made);
  for (Record& record : made) {
    record = WithHeadingByRule(record);
    surroundings_.SaveObjects(record);
    NeedStorable(record);
  }
  const uint64_t upheavals = Records().Upheavals();
  const bool is_as_expected =
      old.size() == 1 ? StoreSplit(first, old[0], made, keeper) : StoreJoin(first, old, made[0]);

  if (is_as_expected && Records().Upheavals() == upheavals) {
    const uint32_t last = first + static_cast<uint32_t>(made.size() - 1);
    MarkWritten(first, old.size());
    view_.Removed(first + 1, static_cast<uint32_t>(old.size() - 1));
    view_.Inserted(first + 1, last - first);
    // Those that were created are not locked against other windows yet.
    Records().Put(last, made.back()).is_locked = false;
    Records().Put(first, made.front()).is_locked = keeper == 0;
    return last;
  }
  // A sorted page, or one that has changed meanwhile.
  for (LoadedRecord* const record : Records().Dirty()) {
    if (std::ranges::count(old, record->layout.Text().id, &Record::id))
      record->is_modified = record->has_changed_objects = false;
  }
  surroundings_.NoteStale();
  surroundings_.CatchUp();
  uint32_t index = 0;
  int32_t flag = 0;
  return Page() && Tav_FindRecordByID(Page(), &made.back().id, &index, &flag) == TAV_OK ? index : first;
}

}  // namespace document
