/*
 * Ties a view to an infobase and a page through event handlers that only note what changed,
 * because they run inside the manager. An event passes through `Note`, which calls `onNews_` for
 * the first piece of news, and `CatchUp` later takes the collected news and updates the view.
 * `Bind` and `LetGo` begin and end the tie. `LetGo` leaves the old text on view and notes that it
 * must be emptied, so that it can run inside an event.
 */
#include "controls/document/window/binding.h"

#include "controls/errors/answering.h"
#include "controls/errors/errors.h"

namespace document {
namespace {

constexpr uint32_t kEveryEvent = 0xFFFFFFFF, kEveryRecord = 0xFFFFFFFF;

}  // namespace

// A mode beyond the table adds no record filter, just like mode 0. Mode 3, for example, gives
// "[include:[partition][tagged][fulltext]..." and so on. The sort prefix depends on the two sorted
// modes, not on the table.
std::string PageDescription(uint32_t mode) {
  constexpr const char* kRecords[] = {"",           "[universe]",   "[hitrecords]", "[tagged]",
                                      "[hitparts]", "[reconciled]", "[toctagged]",  "[hitrecords]",
                                      "[hitparts]"};
  const bool isSorted = mode == DOCUMENT_VIEW_HITS_SORTED || mode == DOCUMENT_VIEW_HITPARTS_SORTED;
  return std::string(isSorted ? "[sort,1000:[relevance]]" : "") + "[include:[partition]" +
         (mode < std::size(kRecords) ? kRecords[mode] : "") + "[fulltext][highlight][tag][isreconciled]]";
}

void Binding::Bind(tagTAV* infobase, tagTAVPAGE* page) {
  // The order matters: `LetGo` notes `isUnbound`, and `ShowNothing` clears that note. The other
  // way round, the next `CatchUp` would empty the text that is bound here.
  LetGo();
  ShowNothing();
  if (!infobase) return;
  try {
    // Set before `Register`, which uses it. If a later step throws, `LetGo` undoes whatever has
    // been registered by then.
    infobase_ = infobase;
    Register(page);
    objects_.Bind(infobase);
    Setting setting = view_.GetTypesetter().GetSetting();
    setting.infobase = infobase;
    view_.Change(setting);
    if (page) view_.Show(page);
  } catch (...) {
    LetGo();
    ShowNothing();
    throw;
  }
}

void Binding::Register(tagTAVPAGE* page) {
  // The handlers capture nothing, so they convert to plain function pointers, and the binding
  // arrives as `self`. It must therefore stay at its address until both handlers are unregistered.
  const auto onInfobase = [](void* self, uint32_t event, uintptr_t first, uintptr_t) {
    controls::Guarded([&] { static_cast<Binding*>(self)->OnInfobaseEvent(event, first); });
  };
  const auto onPage = [](void* self, uint32_t event, uint32_t first, uint32_t count) {
    controls::Guarded([&] { static_cast<Binding*>(self)->OnPageEvent(event, first, count); });
  };
  controls::Check(Tav_RegisterEventHandler(infobase_, kEveryEvent, onInfobase, this, &infobaseEvents_));
  if (page) controls::Check(Tav_RegPageEventHandler(page, onPage, this, &pageEvents_));
}

void Binding::LeavePage() {
  // The member is null before the manager is called, so a nested call can't unregister the same
  // handler twice.
  if (pageEvents_) Tav_UnregPageEventHandler(std::exchange(pageEvents_, nullptr));
  view_.Records().Detach();
}

void Binding::LetGo() {
  LeavePage();
  if (infobaseEvents_) Tav_UnregisterEventHandler(std::exchange(infobaseEvents_, nullptr));
  infobase_ = nullptr;
  objects_.Bind(nullptr);
  view_.GetTypesetter().Detach();
  // Replaces all earlier news, which was about the old infobase. `onNews_` isn't called here, so a
  // caller that needs it must do so itself.
  news_ = News{.isUnbound = true};
}

void Binding::ShowNothing() {
  news_.reset();
  view_.GetTypesetter().Forget();
  view_.Show(Record::Empty());
}

void Binding::SetMode(uint32_t mode) {
  if (!Page() || mode == mode_) return;
  ChangePage(mode);
  // The page tells nobody of a new description.
  NoteNewRecords();
}

void Binding::ChangePage(uint32_t mode) {
  // `mode_` follows only after the check, so a failure leaves it matching the page.
  controls::Check(Tav_ChangePageA(Page(), PageDescription(mode).c_str()));
  mode_ = mode;
}

bool Binding::HasLostCaret() {
  const tagTAVID record = view_.GetPlace().caretRecord;
  uint32_t index = 0;
  int32_t side = 0;
  return mode_ > DOCUMENT_VIEW_ALL && Tav_FindRecordByID(Page(), &record, &index, &side) == TAV_OK && side;
}

void Binding::NoteNewRecords(LoadedRecords::Upheaval kind) {
  view_.Records().NoteUpheaval(kind);
  // The upheaval is recorded at once, but the records are read again only when `CatchUp` reloads
  // the view.
  Note().hasNewRecords = true;
}

Binding::News& Binding::Note() {
  // Three events in a row call `onNews_` once, and the other two only add to the same news. After
  // `CatchUp` has taken it, the next event calls again.
  if (!news_) {
    news_.emplace();
    onNews_();
  }
  return *news_;
}

void Binding::OnInfobaseEvent(uint32_t event, uintptr_t first) {
  // Call this only for events whose `first` points to an ID. The ID is copied into the news, so
  // the pointer isn't needed after the event.
  const auto id = [first] { return first ? *reinterpret_cast<const tagTAVID*>(first) : tagTAVID{}; };
  if (event == TAV_EVENT_COMMITTED) {
    for (const auto& [index, record] : view_.Records().Loaded()) record->isLocked = false;
    for (LoadedRecord* const record : view_.Records().Dirty()) record->isLocked = false;
    view_.Records().NoteUpheaval(LoadedRecords::kSave);
    // Records that came into view during the save could not be read, and show an error.
    const auto isError = [](const auto& entry) { return entry.second->layout.Text().isError; };
    if (std::ranges::any_of(view_.Records().Loaded(), isError)) NoteNewRecords(LoadedRecords::kReload);
    if (news_) onNews_();  // it could not be read during the save
    onSaved_();
  } else if (event == TAV_EVENT_REFRESHED) {
    Note().isRefreshed = Note().hasNewLooks = true;
    NoteNewRecords(LoadedRecords::kSave);
  } else if (event == TAV_EVENT_OBJECT + TAV_EVENT_REMOVED) {
    Note().removedObjects.push_back(id());
    Note().hasNewLooks = true;
  } else if (IsDefinitionChange(event)) {
    Note().definitions.push_back({event, id()});
    Note().hasNewLooks = true;
  }
}

void Binding::OnPageEvent(uint32_t event, uint32_t first, uint32_t count) {
  if (event == TAV_PAGE_DESTROYED) {
    // This also drops the infobase, not just the page. `LetGo` sets the news without `Note`, hence
    // the explicit call of `onNews_`.
    LetGo();
    return onNews_();
  }
  // A change with this count concerns the whole page rather than a range of records.
  const bool isOfQuery = event == TAV_PAGE_CHANGED && count == kEveryRecord;
  view_.Records().NoteUpheaval(isOfQuery                   ? LoadedRecords::kSearch
                               : event == TAV_PAGE_REBUILT ? LoadedRecords::kSave
                                                           : LoadedRecords::kAnything);
  const bool isCounted = event == TAV_PAGE_INSERTED || event == TAV_PAGE_REMOVED;
  // Whoever is reading at this moment goes on with numbers from before.
  (isCounted && !view_.Records().IsReading() ? Note().hasNewCount : Note().hasNewRecords) = true;
  // The range is passed on now because the news keeps only flags, not which records came or went.
  if (event == TAV_PAGE_INSERTED) view_.Inserted(first, count);
  if (event == TAV_PAGE_REMOVED) view_.Removed(first, count);
}

bool Binding::CanCatchUp() const {
  // Without an infobase, nothing has to be read to catch up, so that is possible even when the
  // manager doesn't answer.
  return !news_ || !infobase_ || controls::IsAnswering(infobase_);
}

bool Binding::CatchUp() {
  if (!news_) return false;
  // The news is taken out before any work, so events that arrive during the work start fresh news
  // instead of being lost.
  const News news = *std::exchange(news_, std::nullopt);
  if (news.isUnbound) return ShowNothing(), true;
  if (news.isRefreshed) objects_.Refresh();
  for (const tagTAVID& id : news.removedObjects) objects_.Remove(id);
  if (Page() && news.hasNewRecords) {
    if (news.hasNewLooks) view_.GetTypesetter().Forget();
    // This must come before the reload, which then reads the page in its wider mode and finds the
    // caret's record again.
    if (news.isRefreshed && HasLostCaret()) ChangePage(DOCUMENT_VIEW_ALL);
    view_.Reload();
  } else if (Page() && news.hasNewCount) {
    view_.CatchUp();
  }
  if (news.hasNewLooks) ApplyDefinitionChanges(view_, news.definitions);
  return true;
}

}  // namespace document
