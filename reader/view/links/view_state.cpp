#include "reader/view/links/view_state.h"

#include "controls/picture_and_object_pane.h"
#include "platform/desk/main_window.h"
#include "reader/shell/main_window_api.h"
#include "reader/view/links/destination_infobase.h"
#include "uikit/error/current_error.h"

namespace reader {

CViewState CViewState::Save(ZWND view) {
  CViewState state;
  const tagTAVVIEW* record = TavView_GetViewData(view);
  if (!record || !record->infobase) return state;
  state.infobaseId_ = record->infobaseId;
  state.locator_ = GetLocator(record->infobase.get());
  state.tab_ = TavView_GetActiveView(view);
  state.control_ = TavView_GetActiveCtlID(view, state.tab_);
  if (const uint32_t mode = Document_GetViewRecords(record->document)) state.mode_ = mode;
  Document_SaveView(record->document, &state.document_);
  Object_GetObjectID(record->object, &state.object_);
  state.fitsWindow_ = Object_GetFitWindow(record->object);
  return state;
}

CViewState CViewState::SaveWithQuery(ZWND view) {
  CViewState state = Save(view);
  state.query_ = TavView_GetLastQuery(view).value_or(Query{});
  return state;
}

bool CViewState::IsOfSameInfobase(ZWND view) const {
  return IsShowingInfobase(view, infobaseId_, locator_);
}

bool CViewState::HasDifferentQuery(ZWND view) const {
  return query_ && *query_ != TavView_GetLastQuery(view).value_or(Query{});
}

ZWND CViewState::ShowSavedInfobase(ZWND view) const {
  if (!IsOfSameInfobase(view)) view = ReopenInfobase(view, locator_, infobaseId_);
  if (view) desk::Mdi_Activate(view);
  return view;
}

ZWND CViewState::Restore(ZWND view) const {
  const RestoreScope restoring;
  view = ShowSavedInfobase(view);
  if (!view) return nullptr;

  const ZWND document = GetDocumentWindow(view);
  const DocumentUpdateLock frozen(document);
  TavView_SetActiveView(view, tab_);
  TavView_SetActiveCtlID(view, tab_, control_);
  // Show the position even if this query finds nothing. It may have found nothing before, or the text may
  // have changed since.
  if (query_ && (!query_->text.empty() || TavView_GetLastQuery(view)))
    TavView_Query(view, query_->text, query_->type);
  TavView_ViewRecords(view, static_cast<int32_t>(mode_));
  // The saved query may have become invalid, for example because a field was deleted. The view then still
  // shows the hits of another query, which may not include the saved position.
  if (HasDifferentQuery(view) && ShowsHitsOnly(document)) TavView_ViewRecords(view, kViewAllRecords);
  ShowAllRecordsIfEmpty(view);
  Document_RestoreView(document, &document_);
  // If another query has been run since, its hits may not include the saved record.
  tagDOCUMENTVIEWPOS shown{};
  Document_GetViewPos(document, &shown);
  if (ShowsHitsOnly(document) && shown.caretRecord != document_.position.caretRecord) {
    TavView_ViewRecords(view, kViewAllRecords);
    Document_RestoreView(document, &document_);
  }
  TavView_SelectCurrentRecordInHitList(view);
  const ZWND pane = TavView_GetHwnd(view, KX_CONTROL_OBJECT);
  Object_SetFitWindow(pane, fitsWindow_ || TavView_GetObjectFitToWindow(view));
  Object_SetObjectID(pane, &object_);
  uikit::Brevio_SetError({});
  return view;
}

void ShowAllRecordsIfEmpty(ZWND view) {
  const tagTAVVIEW* record = TavView_GetViewData(view);
  if (record && GetCount(record->documentPage).view == 0) TavView_ViewRecords(view, kViewAllRecords);
}

}  // namespace reader
