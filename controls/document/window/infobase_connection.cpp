/*
 * Connects the view to an infobase and a page, and turns their events into work that is done
 * later. Event handlers mostly just note what changed, and the first note calls onChange_.
 * ApplyPendingChanges then takes the collected notes and updates objects, records and formats in
 * that order. Unbinding leaves a note of its own, which makes the next application show an empty
 * record.
 */
#include "controls/document/window/infobase_connection.h"

#include "controls/errors/exceptions_and_error_codes.h"
#include "controls/errors/infobase_busy_check.h"

namespace document {
namespace {

constexpr uint32_t kEveryEvent = 0xFFFFFFFF, kEveryRecord = 0xFFFFFFFF;

}  // namespace

// The mode is an index into the table, so the table's order must match the DOCUMENT_VIEW_ values.
// Mode 3 adds "[tagged]", for example, while 9 or more adds nothing, just like mode 0.
std::string MakePageDescription(uint32_t mode) {
  constexpr const char* kRecords[] = {"",           "[universe]",   "[hitrecords]", "[tagged]",
                                      "[hitparts]", "[reconciled]", "[toctagged]",  "[hitrecords]",
                                      "[hitparts]"};
  const bool isSorted = mode == DOCUMENT_VIEW_HITS_SORTED || mode == DOCUMENT_VIEW_HITPARTS_SORTED;
  return std::string(isSorted ? "[sort,1000:[relevance]]" : "") + "[include:[partition]" +
         (mode < std::size(kRecords) ? kRecords[mode] : "") + "[fulltext][highlight][tag][isreconciled]]";
}

void InfobaseConnection::Bind(tagTAV* infobase, tagTAVPAGE* page) {
  Unbind();
  // Also discards the isUnbound note that Unbind has just left; otherwise the next
  // ApplyPendingChanges would replace the newly bound page with an empty record.
  ShowNothing();
  if (!infobase) return;
  try {
    infobase_ = infobase;
    trackedInfobase_ = std::make_shared<tagTAV* const>(infobase);
    Register(page);
    objects_.BindInfobase(infobase);
    LayoutSettings setting = view_.GetTypesetter().GetSettings();
    setting.infobase = infobase;
    view_.ApplySettings(setting);
    if (page) view_.ShowPage(page);
  } catch (...) {
    // Undoes a partial binding too: each event handle is released only if it was set.
    Unbind();
    ShowNothing();
    throw;
  }
}

// Both registrations pass this object's address, so it must stay in place until Unbind. Expects
// infobase_ to be set already.
void InfobaseConnection::Register(tagTAVPAGE* page) {
  const auto onInfobase = [](void* self, uint32_t event, uintptr_t first, uintptr_t) {
    controls::Guarded([&] { static_cast<InfobaseConnection*>(self)->OnInfobaseEvent(event, first); });
  };
  const auto onPage = [](void* self, uint32_t event, uint32_t first, uint32_t count) {
    controls::Guarded([&] { static_cast<InfobaseConnection*>(self)->OnPageEvent(event, first, count); });
  };
  controls::Check(Tav_RegisterEventHandler(infobase_, kEveryEvent, onInfobase, this, &infobaseEvents_));
  if (page) controls::Check(Tav_RegPageEventHandler(page, onPage, this, &pageEvents_));
}

void InfobaseConnection::UnbindPage() {
  if (pageEvents_) Tav_UnregPageEventHandler(std::exchange(pageEvents_, nullptr));
  view_.Records().Detach();
}

void InfobaseConnection::Unbind() {
  UnbindPage();
  if (infobaseEvents_) Tav_UnregisterEventHandler(std::exchange(infobaseEvents_, nullptr));
  infobase_ = nullptr;
  trackedInfobase_.reset();
  objects_.BindInfobase(nullptr);
  view_.GetTypesetter().Detach();
  // Overwrites earlier notes, since they concern the old infobase. This bypasses Note, so
  // onChange_ isn't called here.
  pendingChanges_ = PendingChanges{.isUnbound = true};
}

void InfobaseConnection::ShowNothing() {
  pendingChanges_.reset();
  view_.GetTypesetter().ClearCache();
  view_.ShowSingleRecord(Record::MakeEmpty());
}

void InfobaseConnection::SetViewMode(uint32_t mode) {
  if (!Page() || mode == mode_) return;
  ChangePage(mode);
  // Changing a page's description doesn't cause an event, so mark its records as outdated here.
  MarkRecordsOutdated();
}

void InfobaseConnection::ChangePage(uint32_t mode) {
  controls::Check(Tav_ChangePageA(Page(), MakePageDescription(mode).c_str()));
  // Stored after the check, so that if the check throws, mode_ still matches the page's
  // description.
  mode_ = mode;
}

// A nonzero side counts as the record not being in the page. If the search itself fails, the
// result is false and the view mode stays as it is.
bool InfobaseConnection::HasLostCaretRecord() {
  const tagTAVID record = view_.GetViewPosition().caretRecord;
  uint32_t index = 0;
  int32_t side = 0;
  return mode_ > DOCUMENT_VIEW_ALL && Tav_FindRecordByID(Page(), &record, &index, &side) == TAV_OK && side;
}

void InfobaseConnection::MarkRecordsOutdated(LoadedRecords::ExternalChange kind) {
  view_.Records().CountExternalChange(kind);
  Note().hasNewRecords = true;
}

// Calls onChange_ only for the first note, before the caller has filled it in. onChange_ must
// therefore postpone the work: applying it immediately would empty pendingChanges_ before the
// return reads it.
InfobaseConnection::PendingChanges& InfobaseConnection::Note() {
  if (!pendingChanges_) {
    pendingChanges_.emplace();
    onChange_();
  }
  return *pendingChanges_;
}

void InfobaseConnection::OnInfobaseEvent(uint32_t event, uintptr_t first) {
  const auto id = [first] { return first ? *reinterpret_cast<const tagTAVID*>(first) : tagTAVID{}; };
  if (event == TAV_EVENT_COMMITTED) {
    for (const auto& [index, record] : view_.Records().Loaded()) record->isLocked = false;
    // Dirty records are unlocked separately, so that this doesn't depend on their being among the
    // loaded ones.
    for (LoadedRecord* const record : view_.Records().GetDirtyRecords()) record->isLocked = false;
    view_.Records().CountExternalChange(LoadedRecords::kSave);
    // Records that scrolled into view during the save could not be read, and show an error message. Read them
    // again.
    const auto isError = [](const auto& entry) { return entry.second->layout.Text().isError; };
    if (std::ranges::any_of(view_.Records().Loaded(), isError)) MarkRecordsOutdated(LoadedRecords::kReload);
    if (pendingChanges_) onChange_();  // apply the changes that were postponed during the save
    onSaved_();
  } else if (event == TAV_EVENT_REFRESHED) {
    Note().isRefreshed = Note().hasNewFormats = true;
    MarkRecordsOutdated(LoadedRecords::kSave);
  } else if (event == TAV_EVENT_OBJECT + TAV_EVENT_REMOVED) {
    Note().removedObjects.push_back(id());
    Note().hasNewFormats = true;
  } else if (IsDefinitionChange(event)) {
    Note().definitions.push_back({event, id()});
    Note().hasNewFormats = true;
  }
}

void InfobaseConnection::OnPageEvent(uint32_t event, uint32_t first, uint32_t count) {
  if (event == TAV_PAGE_DESTROYED) {
    Unbind();
    // Unbind has left its note without announcing it, so announce it here.
    return onChange_();
  }
  const bool isOfQuery = event == TAV_PAGE_CHANGED && count == kEveryRecord;
  // The first match wins: a rebuilt page counts as a save even if one record is reported, while
  // inserting one record gives kRecord and inserting three gives kAnything.
  view_.Records().CountExternalChange(isOfQuery                   ? LoadedRecords::kSearch
                                      : event == TAV_PAGE_REBUILT ? LoadedRecords::kSave
                                      : count == 1                ? LoadedRecords::kRecord
                                                                  : LoadedRecords::kAnything);
  const bool isWritten = event == TAV_PAGE_CHANGED || event == TAV_PAGE_INSERTED;
  tagTAVID record{};
  if (isWritten && count == 1 && Tav_GetRecordID(Page(), first, &record) == TAV_OK) onRecordWritten_(record);
  const bool isCounted = event == TAV_PAGE_INSERTED || event == TAV_PAGE_REMOVED;
  // If a record is being read right now, it will be stored under its old index, which is then wrong. In that
  // case, read all records again instead of only counting them.
  (isCounted && !view_.Records().IsReadingRecord() ? Note().hasNewCount : Note().hasNewRecords) = true;
  if (event == TAV_PAGE_INSERTED) view_.OnRecordsInserted(first, count);
  if (event == TAV_PAGE_REMOVED) view_.OnRecordsRemoved(first, count);
}

// Without an infobase nothing has to be read, so the note left by Unbind can be applied at any
// time.
bool InfobaseConnection::CanApplyPendingChanges() const {
  return !pendingChanges_ || !infobase_ || controls::CanReadInfobase(infobase_);
}

bool InfobaseConnection::ApplyPendingChanges() {
  if (!pendingChanges_) return false;
  // Takes the notes out first, so that events raised while they are applied start a new set and
  // call onChange_ again.
  const PendingChanges changes = *std::exchange(pendingChanges_, std::nullopt);
  if (changes.isUnbound) return ShowNothing(), true;
  // Must precede the removals, because Refresh also clears the list of removed ids.
  if (changes.isRefreshed) objects_.Refresh();
  for (const tagTAVID& id : changes.removedObjects) objects_.Remove(id);
  if (Page() && changes.hasNewRecords) {
    if (changes.hasNewFormats) view_.GetTypesetter().ClearCache();
    // Widens the view before reloading if the refresh has dropped the caret's record from a
    // restricted view.
    if (changes.isRefreshed && HasLostCaretRecord()) ChangePage(DOCUMENT_VIEW_ALL);
    // Rereading the records takes precedence over a new count, which is handled only when no
    // reread was noted.
    view_.ReloadRecords();
  } else if (Page() && changes.hasNewCount) {
    view_.UpdateRecordCount();
  }
  if (changes.hasNewFormats) ApplyDefinitionChanges(view_, changes.definitions);
  return true;
}

}  // namespace document
