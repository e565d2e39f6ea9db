/*
 * Switches display settings, filters the records, tags records and sets the caption of a popup.
 * The settings share Toggle and UpdateToggle, and the filters share ViewRecords and UpdateFilter,
 * so most commands here only supply a mode, a member or a pair of functions. An execute procedure
 * returns success if no suitable view is active. An update procedure returns whether the command
 * is enabled and, for settings, filters and tagging, also sets the mark on the menu item.
 */
#include "reader/editing/commands/document_view_option_commands.h"

#include "controls/document_editing_api.h"
#include "dialogs/rename_dialog.h"
#include "reader/editing/commands/commands.enu.h"
#include "reader/view/link_navigation.h"
#include "uikit/base/locale_resources.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

// Tagging acts on records, which popups don't contain. Write access isn't asked for.
constexpr uint32_t kTagNeeds = kNeedsDocumentFocus | kNeedsNoPopup;

// Turns a setting of the active view on or off. `setInPopup` changes the same setting in each open popup. It
// is null if the setting doesn't affect popups.
int32_t Toggle(bool (*get)(ZWND view), void (*set)(ZWND view, bool on),
               int32_t (*setInPopup)(ZWND, int32_t)) {
  const tagTAVVIEW* view = TavView_GetActive();
  if (!view) return 1;
  // The new value is computed once, from the view, and then applied to the popups as well. If the
  // view shows codes but a popup doesn't, `on` is false and both end up without codes, instead of
  // swapping states.
  const bool on = !get(view->window);
  // The comma operator discards the result of `setInPopup`, so the callback returns true even if
  // the change fails in one popup.
  if (setInPopup) Popup_EnumDocumentWindows([&](ZWND document) { return setInPopup(document, on), true; });
  set(view->window, on);
  return 1;
}

// Reads the check mark from the preferences of the view, whereas Toggle asks a getter function.
// The two have to agree, or the menu would show the wrong state. Without a view, the mark is
// cleared and the command is disabled.
int32_t UpdateToggle(tagCMDUI* ui, int32_t tagINFOBASEPREF::*preference) {
  const tagTAVVIEW* view = TavView_GetActive();
  ui->SetCheck(ui, view && view->preferences.*preference);
  return view != nullptr;
}

// Filters apply to the records of the main document, so nothing happens while a popup is open.
int32_t ViewRecords(uint32_t mode) {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsNoPopup);
  return !view || TavView_ViewRecords(view->window, static_cast<int32_t>(mode));
}

// Updates the menu item for a command that filters the records. `records` is the member that contains the
// number of records that the filter would display. If this number is 0, the command is disabled. If `records`
// is null, the number doesn't matter.
int32_t UpdateFilter(tagCMDUI* ui, uint32_t mode, uint32_t tagTAVCOUNT::*records) {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsNoPopup);
  // The mark and the enabled state are independent. If the filter for hits is on and the number of
  // hits drops to 0, its item is still marked but is disabled.
  ui->SetRadio(ui, view && GetRecordViewMode(view->document) == mode);
  return view && (!records || GetCount(view->documentPage).*records != 0);
}

}  // namespace

EXECUTE_PROC(Doc_DoViewRuler) {
  return Toggle(TavView_IsRulerVisible, TavView_ShowRuler, nullptr);
}
UPDATE_PROC(Doc_DoViewRulerUI) {
  return UpdateToggle(ui, &tagINFOBASEPREF::ruler);
}

// Codes and hidden text can also occur in popups, so these two commands pass a function for them,
// unlike the ruler.
EXECUTE_PROC(Doc_DoViewCodes) {
  return Toggle(TavView_AreCodesVisible, TavView_ShowCodes, Document_SetShowCodes);
}
UPDATE_PROC(Doc_DoViewCodesUI) {
  return UpdateToggle(ui, &tagINFOBASEPREF::codes);
}

EXECUTE_PROC(Doc_DoViewHidden) {
  return Toggle(TavView_IsHiddenTextVisible, TavView_ShowHiddenText, Document_SetShowHidden);
}
UPDATE_PROC(Doc_DoViewHiddenUI) {
  return UpdateToggle(ui, &tagINFOBASEPREF::hiddenText);
}

EXECUTE_PROC(Doc_DoViewAllRecords) {
  return ViewRecords(DOCUMENT_VIEW_ALL);
}
// Passes no count, so that users can return to all records whatever the counts are.
UPDATE_PROC(Doc_DoViewAllRecordsUI) {
  return UpdateFilter(ui, DOCUMENT_VIEW_ALL, nullptr);
}

EXECUTE_PROC(Doc_DoViewRecordsWithHits) {
  const tagTAVVIEW* view = TavView_GetActive();
  // Checks the hits itself, so that running the command with 0 hits leaves the current display as
  // it is instead of filtering down to nothing.
  return !view || GetCount(view->documentPage).hits == 0 || ViewRecords(DOCUMENT_VIEW_HITS);
}
UPDATE_PROC(Doc_DoViewRecordsWithHitsUI) {
  return UpdateFilter(ui, DOCUMENT_VIEW_HITS, &tagTAVCOUNT::hits);
}

EXECUTE_PROC(Doc_DoViewTaggedRecords) {
  return ViewRecords(DOCUMENT_VIEW_TAGGED);
}
UPDATE_PROC(Doc_DoViewTaggedRecordsUI) {
  return UpdateFilter(ui, DOCUMENT_VIEW_TAGGED, &tagTAVCOUNT::tagged);
}

EXECUTE_PROC(Doc_DoViewPartitionsWithHits) {
  return ViewRecords(DOCUMENT_VIEW_HITPARTS);
}
UPDATE_PROC(Doc_DoViewPartitionsWithHitsUI) {
  tagTAVID level{};
  // Hits in partitions aren't enough: a partition level must be set too. The view can be
  // dereferenced without a check, because `&&` gets this far only if UpdateFilter found an active
  // view. Keep this order.
  return UpdateFilter(ui, DOCUMENT_VIEW_HITPARTS, &tagTAVCOUNT::partitionHits) &&
         Tav_GetPagePartition(TavView_GetActive()->documentPage, &level) == TAV_OK && !IsNone(level);
}

EXECUTE_PROC(Doc_DoViewReconciledRecords) {
  return ViewRecords(DOCUMENT_VIEW_RECONCILED);
}
UPDATE_PROC(Doc_DoViewReconciledRecordsUI) {
  return UpdateFilter(ui, DOCUMENT_VIEW_RECONCILED, &tagTAVCOUNT::reconciled);
}

EXECUTE_PROC(Doc_DoViewCheckedBranches) {
  return ViewRecords(DOCUMENT_VIEW_CHECKED);
}
UPDATE_PROC(Doc_DoViewCheckedBranchesUI) {
  // The number of checked branches is in the member named `selected`.
  return UpdateFilter(ui, DOCUMENT_VIEW_CHECKED, &tagTAVCOUNT::selected);
}

EXECUTE_PROC(Doc_DoTagRecord) {
  const tagTAVVIEW* view = TavView_GetActive(kTagNeeds);
  if (!view) return 1;
  // Only state 1 counts as tagged. For every other state the command sets the tag, so it takes a
  // second call to remove it.
  const bool wasTagged = Document_GetTagRecordState(view->activeDocument) == 1;
  // On failure, the message names the action that was attempted, which follows from the state
  // before the call.
  return Document_SetTagRecord(view->activeDocument, !wasTagged) == ZRCTRL_OK ||
         uikit::Brevio_Fail(wasTagged ? msg::kCannotUntagRecords : msg::kCannotTagRecords,
                            {ZrCtrl_GetErrorA()});
}

UPDATE_PROC(Doc_DoTagRecordUI) {
  const tagTAVVIEW* view = TavView_GetActive(kTagNeeds);
  // The mark is set before the return, so that it is also cleared when no view meets the
  // requirements.
  ui->SetCheck(ui, view && Document_GetTagRecordState(view->document) == 1);
  return view && view->activeDocument == view->document;
}

EXECUTE_PROC(Doc_DoClearAllTags) {
  const tagTAVVIEW* view = TavView_GetActive(kTagNeeds);
  if (!view) return 1;
  // Remember the position first, because displaying all records can move the view. It is restored
  // only at the end, when the records are displayed again.
  tagDOCUMENTVIEWPOS position{};
  Document_GetViewPos(view->document, &position);
  // Switching to all records is needed because a filter for tagged records would have nothing left
  // to display. If either step fails, the command fails and the position isn't restored.
  if (!ControlSucceeded(Document_ClearAllTagRecords(view->document)) || !ViewRecords(DOCUMENT_VIEW_ALL))
    return 0;
  Document_SetViewPos(view->document, &position);
  return 1;
}

UPDATE_PROC(Doc_DoClearAllTagsUI) {
  const tagTAVVIEW* view = TavView_GetActive(kTagNeeds);
  return view && GetCount(view->documentPage).tagged != 0;
}

// Acts on the popup window itself and not on a document. Without a popup, it does nothing and
// returns success. The dialog starts with the current caption and receives the limit of 127
// characters.
EXECUTE_PROC(Doc_DoSetCaption) {
  constexpr size_t kMaxCaptionLength = 127;
  const ZWND popup = Popup_GetHwnd();
  if (!popup) return 1;
  const auto caption = dialogs::RenameDialog(popup, nullptr, uikit::FastString(msg::kPopupCaption),
                                             Popup_GetCaption(popup), kMaxCaptionLength);
  // Canceling the dialog gives no value, which leaves the caption unchanged.
  if (caption) Popup_SetCaption(popup, *caption);
  return 1;
}

// Two things are required: the popup must accept a caption, and the active view must be writeable.
// Document focus isn't needed.
UPDATE_PROC(Doc_DoSetCaptionUI) {
  return Popup_CanSetCaption(Popup_GetHwnd()) && TavView_GetActive(kNeedsWriteable);
}

}  // namespace reader
