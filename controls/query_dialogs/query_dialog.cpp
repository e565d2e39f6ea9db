/*
 * Lets the user type a query with the help of a word list, and shows its hit count and query map.
 * The exported functions pack the caller's values into a tagQUERYDLGA, connect a query component
 * to the binder, and run the dialog inside Guarded. Keys, clicks and commands lead to a posted
 * kCaretMovedMessage, which makes the word helper look at the field again; its callback tells
 * search_ that the query changed, and OnSearchFinished shows what was found. The word helper
 * exists only between StartWordList and StopWordList, so FilterKey, OnCommand, OnMessage and
 * OnRestored test for it first.
 */
#include "controls/query_dialogs/query_dialog.h"

#include "controls/errors/exceptions_and_error_codes.h"
#include "controls/queries/strings.enu.h"
#include "controls/query_dialogs/query_tree_diagram_window.h"
#include "controls/rows/strings.enu.h"
#include "controls/templates/control_kinds.h"
#include "platform/desk/window.h"
#include "query/conversion/query_plugin_prefix.h"
#include "uikit/base/locale_resources.h"

namespace controls {
namespace {

using namespace desk;
using namespace templates;

constexpr uint32_t kQueryDialog = 101;
// Posted to the dialog when the user has done something that may have moved the caret.
constexpr uint32_t kCaretMovedMessage = WM_USER + 100;

// Removes the "&" that marks the keyboard shortcut of a button. If a blank or nothing follows, the "&" is an
// operator of the query language and isn't removed.
std::string RemoveMnemonic(std::string caption) {
  // After an erasure, the loop steps over the character that followed the "&". So "&And" becomes
  // "And", "&&" becomes "&", and "A & B" stays as it is.
  for (size_t at = 0; (at = caption.find('&', at)) != caption.npos; ++at)
    if (at + 1 < caption.size() && caption[at + 1] != ' ') caption.erase(at, 1);
  return caption;
}

std::string GetLevelName(tagTAV* infobase, const tagTAVID& level) {
  if (IsNone(level)) return Ctl_Text(msg::kRecords);
  char name[TAV_NAME_SIZE];
  // A level whose name can't be read gets the general title for partitions.
  return Tav_GetLevelNameA(infobase, &level, name) == TAV_OK ? name : Ctl_Text(msg::kPartitionTitle);
}

}  // namespace

QueryDialog::QueryDialog(uint32_t dialogId, ZWND parent, tagQUERYDLGA& parameters,
                         LoadedQueryPlugin component, std::string query)
    : SearchDialog(dialogId, parent, parameters, std::move(component), TAVQUERY_COUNT_PARTITIONS),
      firstQuery_(std::move(query)) {
  // The size comes from the caller, and OnDestroy stores the final one in the same two fields.
  SetSize({parameters.width, parameters.height});
}

std::string QueryDialog::GetQuery() {
  return component_.ConvertToCurrentSyntax(Dlg_Text(Window(), kFirstField));
}

bool QueryDialog::UpdateData(bool) {
  // This only fills the field. Nothing is saved here, because GetQuery reads the control itself.
  Dlg_SetText(Window(), kFirstField, firstQuery_);
  return true;
}

void QueryDialog::OnInitDialog() {
  // The text of the results control in the dialog template serves as the format for the hit count,
  // so it must be read before the control is cleared. A text without "%" has no place for values
  // and is replaced by the default format.
  hitsFormat_ = Dlg_Text(Window(), kResultsText);
  if (hitsFormat_.find('%') == hitsFormat_.npos) hitsFormat_ = uikit::FastString(msg::kPartitionWithHits);
  Dlg_SetText(Window(), kResultsText, "");
  Wnd_Enable(GetControl(kResultsMap), component_.HasQueryMap());
  for (const int id : {kWordList, kResultsMap})
    if (parameters_.font) Wnd_SetFont(GetControl(id), *parameters_.font);
  SearchDialog::OnInitDialog();

  StartWordList();
  // Both filters capture `this`, so OnDestroy has to remove them while the object still exists.
  keyFilter_ = Loop_FilterKeys([this](ZWND target, Keystroke stroke) { return FilterKey(target, stroke); });
  mouseFilter_ = Loop_FilterMouse([this](ZWND target, uint32_t message, ZPOINT) {
    // The message is posted, so the field handles the click and moves its caret first. The filter
    // returns false to let the click through.
    if (message == WM_LBUTTONUP && Wnd_IsWithin(target, GetControl(CurrentField())))
      Wnd_Post(Window(), kCaretMovedMessage);
    return false;
  });
}

void QueryDialog::StartWordList() {
  // Calling this again replaces the previous helper, so the new one starts without a current field
  // and is given it below.
  wordHelper_.emplace(
      Window(), component_, [this](int field) { return GetFieldContext(field); },
      [this] { search_.OnQueryChanged(); });
  wordHelper_->SetCurrentField(CurrentField());
}

void QueryDialog::OnDestroy() {
  // The filters go first, so that no key or click reaches them while the rest is being taken down.
  // The size is read before the base class finishes the work.
  keyFilter_ = {};
  mouseFilter_ = {};
  StopWordList();
  // For a dialog of fixed size, the caller's width and height stay unchanged.
  if (Dlg_IsResizable(Window())) {
    parameters_.width = GetSize().width;
    parameters_.height = GetSize().height;
  }
  SearchDialog::OnDestroy();
}

// --- Input

bool QueryDialog::FilterKey(ZWND target, Keystroke stroke) {
  const bool isInField = Wnd_IsWithin(target, GetControl(CurrentField()));
  if (!wordHelper_ || (!isInField && !Wnd_IsWithin(target, GetControl(kWordList)))) return false;
  // Process the previous key first. Its kCaretMovedMessage was only posted, and may not have arrived yet.
  Wnd_Send(Window(), kCaretMovedMessage);
  // This one is for the current key. It arrives after the field has processed the key, when the
  // text and caret are up to date.
  Wnd_Post(Window(), kCaretMovedMessage);
  // Ctrl+Enter acts like a double-click in the word list and then moves the selection down, so
  // pressing it repeatedly inserts successive entries.
  if (stroke == Keystroke{VK_RETURN, kCtrlModifier}) {
    Wnd_Send(Window(), WM_COMMAND, MakeCommandParam(kWordList, VLBN_DBLCLK));
    Wnd_Send(GetControl(kWordList), WM_KEYDOWN, VK_DOWN);
    return true;
  }
  if (!isInField || stroke.modifiers != 0) return false;
  // The command is posted, not sent, so that this filter returns first. Accepting the dialog may show a
  // message box or run a search, and both need to receive keys.
  if (stroke.key == VK_RETURN) Wnd_Post(Window(), WM_COMMAND, MakeCommandParam(kIdOk, kClicked));
  const bool movesList =
      stroke.key == VK_UP || stroke.key == VK_DOWN || stroke.key == VK_PRIOR || stroke.key == VK_NEXT;
  if (movesList) Wnd_Send(GetControl(kWordList), WM_KEYDOWN, stroke.key);
  // True keeps the key from the field. In a dialog without a word list, the arrow and page keys
  // still go to the field.
  return stroke.key == VK_RETURN || (movesList && GetControl(kWordList));
}

intptr_t QueryDialog::OnMessage(uint32_t message, uintptr_t, intptr_t) {
  if (message == kCaretMovedMessage && wordHelper_) wordHelper_->ProcessUserEdit();
  return 0;
}

void QueryDialog::OnCommand(int id, int code) {
  // The base class may change the current field while it handles the command, so the old one is
  // noted first and compared afterward.
  const int fieldBefore = CurrentField();
  const ZWND sender = CommandSender();
  SearchDialog::OnCommand(id, code);
  if (!wordHelper_) return;
  if (CurrentField() != fieldBefore) wordHelper_->SetCurrentField(CurrentField());
  if (IsField(id)) Wnd_Post(Window(), kCaretMovedMessage);

  if (id == kWordList && code == VLBN_DBLCLK) {
    // The command that FilterKey sends for Ctrl+Enter passes no control, so the focus then stays
    // where it is, and the user can go on in the list.
    if (sender) Wnd_SetFocus(GetControl(CurrentField()));
    wordHelper_->InsertSelectedEntry();
  } else if ((id == kInsertButton || id == kSecondInsertButton) && code == kClicked) {
    Wnd_SetFocus(GetControl(CurrentField()));
    // The button's caption is also the text to insert: a button labeled "&And" inserts "And".
    wordHelper_->Insert(RemoveMnemonic(Dlg_Text(sender, kSelf)));
  } else if (id == kApplyButton && code == kClicked) {
    AcceptUnlessCompleting(true);
  }
}

void QueryDialog::OnOK() {
  AcceptUnlessCompleting(false);
}

void QueryDialog::AcceptUnlessCompleting(bool appliesToAll) {
  // A posted kCaretMovedMessage may still be waiting, so the helper is brought up to date before
  // it is asked for a completion. If the focus is in the field and a completion is accepted, the
  // dialog stays open, and the next Enter can accept the query. The word helper must exist here.
  wordHelper_->ProcessUserEdit();
  if (Dlg_FocusedControlId(Window()) != CurrentField() || !wordHelper_->AcceptCompletion())
    Accept(appliesToAll);
}

void QueryDialog::OnRestored() {
  if (wordHelper_) wordHelper_->SetCurrentField(CurrentField());
}

// --- Results

std::string QueryDialog::GetHitCountText() const {
  return Ctl_Text(IsNone(partition_) ? msg::kRecordsWithHits : msg::kPartitionsWithHits);
}

void QueryDialog::ShowSearching(bool isSearching) {
  SearchDialog::ShowSearching(isSearching);
  // The map of an earlier result stays visible during a new search; it is emptied only if there is
  // no result yet. When the search ends, status_ replaces the "searching" text.
  if (isSearching && !search_.HasResult()) ShowMapNodes(GetControl(kResultsMap), {});
  Dlg_SetText(Window(), kResultsText, isSearching ? Ctl_Text(msg::kSearching, {GetHitCountText()}) : status_);
}

void QueryDialog::OnSearchFinished(const LiveSearch::SearchResult& found) {
  const char* serverText = Tav_GetBinderQueryA(component_.Binder());
  // GetHitCountText reads partition_, so this must be set before the texts are made.
  partition_ = found.partition;
  const std::string counted = GetHitCountText(), level = GetLevelName(component_.Infobase(), partition_);
  // The format refers to these values by position: what is counted, the number of hits, and the
  // name of the level.
  const common::Insert inserts[] = {counted, found.hits, level};
  // An empty query shows no count at all, rather than a number of hits.
  status_ = *serverText ? common::FormatText(hitsFormat_, inserts) : "";
  Dlg_SetText(Window(), kResultsText, status_);

  MapNodes nodes;
  // The callback collects the nodes in `nodes`. Without a map control, there is no need to ask for
  // them.
  if (GetControl(kResultsMap)) QueryMapCreateMap(&component_, serverText, QueryMapGetCallback, &nodes);
  ShowMapNodes(GetControl(kResultsMap), std::move(nodes));
}

LoadedQueryPlugin ComponentFor(std::string_view query, const tagQUERYDLGA& parameters) {
  const std::string_view name = parameters.component ? parameters.component : query::kAdvancedComponent;
  return {query::SplitPrefix(query, name).component, query::kAdvancedComponent};
}

LoadedQueryPlugin ConnectToBinder(LoadedQueryPlugin component, const tagQUERYDLGA& parameters) {
  // Checked before the binder is used, and before a dialog is constructed with the component.
  if (!parameters.binder) Fail(ZRCTRL_FAILED, msg::kDialogNotShown);
  component.SetInfobase(Tav_GetBinderTav(parameters.binder), parameters.binder);
  return component;
}

tagQUERYDLGA MakeDialogParameters(tagTAVBINDER* binder, tagQUERYHISTORY* history, char* query, uint32_t size,
                                  const int32_t* checkedBranches, const int32_t* applyToAll) {
  // A flag is set only if the caller passed a pointer for the value. The checked-branches value is
  // also passed in, while applyToAll starts at zero and is only returned.
  return {
      .binder = binder,
      .history = history,
      .flags = (checkedBranches ? QUERYDLG_CHECKED_BRANCHES : 0u) | (applyToAll ? QUERYDLG_APPLY_TO_ALL : 0u),
      .query = query,
      .querySize = size,
      .checkedBranches = checkedBranches ? *checkedBranches : 0};
}

}  // namespace controls

using namespace controls;

int32_t Query_DialogExA(ZWND parent, tagQUERYDLGA* dialog) {
  return Guarded([&] {
    // The prefix selects the component, and the rest becomes the text of the first field. It is
    // copied into a string, so the dialog doesn't depend on the caller's buffer for it.
    const std::string_view given = GetQueryText(*dialog);
    return QueryDialog(kQueryDialog, parent, *dialog, ConnectToBinder(ComponentFor(given, *dialog), *dialog),
                       std::string(query::SplitPrefix(given).query))
        .Run();
  });
}

int32_t Query_DialogA(ZWND parent, tagTAVBINDER* binder, tagQUERYHISTORY* history, char* query, uint32_t size,
                      int32_t* checkedBranches, int32_t* applyToAll, ZSIZE* dialogSize) {
  tagQUERYDLGA parameters = MakeDialogParameters(binder, history, query, size, checkedBranches, applyToAll);
  // Without a size from the caller, both values are 0.
  parameters.width = dialogSize ? dialogSize->width : 0;
  parameters.height = dialogSize ? dialogSize->height : 0;
  const int32_t result = Query_DialogExA(parent, &parameters);
  StoreIfNotNull(checkedBranches, parameters.checkedBranches);
  StoreIfNotNull(applyToAll, parameters.applyToAll);
  StoreIfNotNull(dialogSize, {parameters.width, parameters.height});
  return result;
}
