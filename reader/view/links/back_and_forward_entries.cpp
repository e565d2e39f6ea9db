#include "reader/view/links/back_and_forward_entries.h"

#include "reader/view/links/link.h"
#include "reader/view/links/strings.enu.h"
#include "uikit/base/infobase_title_and_path.h"
#include "uikit/base/locale_resources.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

constexpr int32_t kDone = 0, kNotDone = -1, kCancelled = 1;

// Repeats a step, and then restores what the view showed after this step. Returns the view in which the step
// was repeated, or null if it failed.
ZWND Redo(CLink& link, const CViewState& after, ZWND view) {
  const RestoreScope restoring;
  if (!ClosePopups()) return nullptr;
  view = after.ShowSavedInfobase(view);
  return view && link.RepeatInView(view) ? after.Restore(view) : nullptr;
}

std::string GetTitleFromInfobase(tagTAV* infobase) {
  const std::string title = infobase ? uikit::Tav_GetTitleLineA(infobase) : "";
  return title.empty() ? uikit::FastString(msg::kUnknownInfobase) : title.c_str();
}

class CHistory : public tagKXHISTORYNODEA {
 public:
  CHistory(std::shared_ptr<CLink> link, const CLink::Description& step)
      : tagKXHISTORYNODEA{sizeof(tagKXHISTORYNODEA), FreeHistory, DoHistory, nullptr},
        link_(std::move(link)),
        view_(link_->Destination()),
        state_(CViewState::Save(view_)),
        description_(std::string(uikit::FastString(step.kind)) + '\0' + step.target + '\0' +
                     GetTitleFromInfobase(TavView_GetTav(view_))) {
    description = description_.c_str();
  }

 private:
  static void FreeHistory(tagKXHISTORYNODEA* node) { delete static_cast<CHistory*>(node); }

  static int32_t DoHistory(tagKXHISTORYNODEA* node) {
    const CHistory& entry = *static_cast<CHistory*>(node);
    if (Redo(*entry.link_, entry.state_, entry.view_)) return kDone;
    return *uikit::Brevio_GetError() ? kNotDone : kCancelled;
  }

  const std::shared_ptr<CLink> link_;
  const ZWND view_;
  const CViewState state_;
  const std::string description_;
};

// An entry in a view's list for Go Back and Go Forward. If the step leads to another window, the functions of
// the entry return kNotDone even if they succeed. This keeps the current position in the list unchanged.
class CBackTrack : public tagKXBACKTRACKNODE {
 public:
  CBackTrack(std::shared_ptr<CLink> link, std::optional<CViewState> before, std::optional<CViewState> after)
      : tagKXBACKTRACKNODE{sizeof(tagKXBACKTRACKNODE), FreeBackTrack, after ? GoForward : nullptr,
                           before ? GoBack : nullptr},
        link_(std::move(link)),
        source_(link_->GetSourceView()),
        destination_(link_->Destination()),
        before_(std::move(before)),
        after_(std::move(after)) {}

 private:
  static void FreeBackTrack(tagKXBACKTRACKNODE* node) { delete static_cast<CBackTrack*>(node); }

  static int32_t GoBack(tagKXBACKTRACKNODE* node) {
    CBackTrack& entry = *static_cast<CBackTrack*>(node);
    // Remember what the user sees now, so that Go Forward returns to this position and not to where the step
    // originally ended. The user sees it in `destination_`. An earlier Go Back may have set `source_` to
    // another window.
    std::optional<CViewState> left;
    if (entry.after_ && entry.after_->IsOfSameInfobase(entry.destination_))
      left = CViewState::Save(entry.destination_);
    const ZWND view = entry.before_->Restore(Either(entry.source_, entry.destination_));
    if (view && left) entry.after_ = std::move(left);
    return entry.Arrived(view, &entry.source_);
  }

  static int32_t GoForward(tagKXBACKTRACKNODE* node) {
    CBackTrack& entry = *static_cast<CBackTrack*>(node);
    const ZWND view = Redo(*entry.link_, *entry.after_, Either(entry.destination_, entry.source_));
    return entry.Arrived(view, &entry.destination_);
  }

  static ZWND Either(ZWND view, ZWND fallback) { return TavView_GetViewData(view) ? view : fallback; }

  int32_t Arrived(ZWND view, ZWND* end) {
    if (view) *end = view;
    return view && source_ == destination_ ? kDone : kNotDone;
  }

  const std::shared_ptr<CLink> link_;
  ZWND source_, destination_;
  const std::optional<CViewState> before_;
  std::optional<CViewState> after_;
};

void AddBackTrack(ZWND view, std::unique_ptr<CBackTrack> entry) {
  if (TavView_AddToBackTrack(view, entry.get())) entry.release();
}

void AddBackTrackEntry(const std::shared_ptr<CLink>& link, const CViewState& before,
                       const std::optional<CViewState>& after) {
  if (link->GetSourceView() == link->Destination())
    return AddBackTrack(link->GetSourceView(), std::make_unique<CBackTrack>(link, before, after));
  AddBackTrack(link->Destination(), std::make_unique<CBackTrack>(link, before, std::nullopt));
  if (after) AddBackTrack(link->GetSourceView(), std::make_unique<CBackTrack>(link, std::nullopt, after));
}

void AddHistoryEntry(const std::shared_ptr<CLink>& link) {
  const std::optional<CLink::Description> step = link->DescribeForHistory();
  if (!step) return;
  auto entry = std::make_unique<CHistory>(link, *step);
  if (TavView_AddToHistory(link->GetSourceView(), entry.get())) entry.release();
}

}  // namespace

bool TavView_DoLink(const std::shared_ptr<CLink>& link) {
  const std::optional<CViewState> before = link->SaveStateBefore();
  const bool done = link->Execute();
  if (!TavView_GetTav(link->Destination())) return done;
  if (done) {
    AddHistoryEntry(link);
    if (before) AddBackTrackEntry(link, *before, CViewState::Save(link->Destination()));
  } else if (before && (!before->IsOfSameInfobase(link->Destination()) ||
                        before->HasDifferentQuery(link->Destination()))) {
    // The link has failed. But the view already shows another infobase or the hits of another query, so the
    // user must be able to go back.
    AddBackTrackEntry(link, *before, std::nullopt);
  }
  return done;
}

std::shared_ptr<NavigationHistory> GetNavigationHistory(ZWND view) {
  tagTAVVIEW* record = TavView_GetViewData(view);
  if (record && !record->trail) record->trail = std::make_shared<NavigationHistory>();
  return record ? record->trail : nullptr;
}

bool TavView_AddToHistory(ZWND view, tagKXHISTORYNODEA* node) {
  const std::shared_ptr<NavigationHistory> trail = node ? GetNavigationHistory(view) : nullptr;
  if (trail) trail->history.Add(node);
  return trail != nullptr;
}

bool TavView_AddToBackTrack(ZWND view, tagKXBACKTRACKNODE* node) {
  const std::shared_ptr<NavigationHistory> trail = node ? GetNavigationHistory(view) : nullptr;
  if (trail) trail->backTrack.Add(node);
  return trail != nullptr;
}

}  // namespace reader
