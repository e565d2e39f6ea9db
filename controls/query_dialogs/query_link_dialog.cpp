// The dialog for a query link, which runs a query in this infobase or in another one.
#include "common/infobase_locator.h"
#include "controls/errors/exceptions_and_error_codes.h"
#include "controls/queries/query_tree_diagram.h"
#include "controls/queries/strings.enu.h"
#include "controls/query_dialogs/query_dialog.h"
#include "controls/templates/control_kinds.h"
#include "platform/desk/window.h"
#include "platform/path.h"
#include "query/conversion/field_references_in_stored_queries.h"
#include "query/conversion/query_plugin_prefix.h"
#include "query/engine_query_error_and_comment_parser.h"
#include "uikit/base/file_filters_and_extensions.h"
#include "uikit/base/locale_resources.h"
#include "uikit/dialog/infobase_opening_with_password.h"

namespace controls {
namespace {

using namespace desk;

constexpr uint32_t kLinkDialog = 102;

// Both separators count, so "C:\\books\\other.tav" gives "other.tav" on each platform. Without a
// separator, find_last_of returns npos, npos + 1 wraps around to 0, and the whole string is
// returned.
std::string GetFileName(const std::string& path) {
  return path.substr(path.find_last_of("/\\") + 1);
}

// The infobase that the link leads to. If it is the one that contains the link, `path` and `opened` are
// empty.
struct Target {
  std::string path;
  // The order of these two members matters. They are destroyed in reverse order, so the binder
  // goes before the infobase that it belongs to is closed.
  std::unique_ptr<tagTAV, decltype(&Tav_CloseInfobase)> opened{nullptr, Tav_CloseInfobase};
  std::unique_ptr<tagTAVBINDER, decltype(&Tav_DestroyBinder)> binder{nullptr, Tav_DestroyBinder};
};

// Reports whether `path` is the file of this infobase. The paths are compared because a copy of the file has
// the same ID.
bool IsFileOfInfobase(tagTAV* infobase, const std::string& path) {
  char locator[TAV_PATH_SIZE] = "";
  // If the locator can't be read, the answer is no, and the path is treated as that of another
  // infobase.
  return Tav_GetUILA(infobase, locator) == TAV_OK &&
         platform::ArePathsEquivalent(std::string(common::SplitUIL(locator).path), path);
}

// Opens the infobase that the link leads to. If no path is given, uses `home`, the infobase that contains the
// link. If the infobase can't be opened, informs the user and returns null.
std::unique_ptr<Target> OpenTarget(ZWND owner, tagTAV* home, const std::string& given) {
  // From here on, an empty path means `home`. A link that names its own infobase is thus turned
  // into one without a path.
  const std::string path = IsFileOfInfobase(home, given) ? "" : given;
  auto target = std::make_unique<Target>(path);
  tagTAV* infobase = home;
  int32_t result = TAV_OK;
  if (!path.empty()) {
    tagTAVSESSION* session = Tav_GetInfobaseSession(home);
    result = uikit::OpenWithPassPhrasePrompt(owner, session, path, &infobase);
    // A stored path may come from another computer. If "C:\\books\\other.tav" isn't found,
    // "other.tav" is tried alone. A path that is already a bare file name isn't tried twice.
    // `target->path` keeps the path as given, whichever attempt succeeds.
    if (result == TAV_NOT_FOUND && GetFileName(path) != path)
      result = uikit::OpenWithPassPhrasePrompt(owner, session, GetFileName(path), &infobase);
    // Only an infobase that was opened here is put into `opened`. `home` belongs to the caller and
    // mustn't be closed with the target.
    if (result == TAV_OK) target->opened.reset(infobase);
  }
  tagTAVBINDER* binder = nullptr;
  if (result == TAV_OK) result = Tav_CreateBinderA(infobase, nullptr, 0, nullptr, nullptr, &binder);
  if (result == TAV_OK) {
    target->binder.reset(binder);
    return target;
  }
  // The error must be set first, because the message box gets its text from Ctl_ErrorText. For
  // TAV_PASS_PHRASE the error is recorded, but no box is shown here.
  Ctl_SetManagerError(result);
  if (result != TAV_PASS_PHRASE)
    Dlg_MessageBox(owner, Ctl_ErrorText(), Ctl_Text(msg::kOpenInfobaseTitle), kIconStop);
  return nullptr;
}

// A query dialog whose infobase can be exchanged while it is open. It also serves callers that
// don't want a link; IsLink tells the two uses apart.
class LinkDialog : public QueryDialog {
 public:
  LinkDialog(ZWND parent, tagQUERYDLGA& parameters, LoadedQueryPlugin component, std::string query,
             tagTAV* home, std::unique_ptr<Target> target)
      : QueryDialog(kLinkDialog, parent, parameters, std::move(component), std::move(query)), home_(home) {
    // The base class already owns the component, so it can be connected to the target before the
    // dialog is shown.
    SetTarget(std::move(target));
  }

 private:
  // The caller's buffer decides, not its content: an empty path is still a link, namely one within
  // the same infobase. Only a null pointer means a plain query.
  bool IsLink() const { return parameters_.infobasePath != nullptr; }
  void OnHelp(int) override { SendHelp(IsLink() ? QUERYDLG_LINK : QUERYDLG_QUERY); }

  void OnInitDialog() override {
    Dlg_Enable(Window(), templates::kInfobaseButton, IsLink());
    ShowCaption();
    QueryDialog::OnInitDialog();
  }

  void OnCommand(int id, int code) override {
    QueryDialog::OnCommand(id, code);
    // Browse replaces the binder on which a search may be running, so it has to wait until that
    // search has stopped.
    if (id == templates::kInfobaseButton && code == kClicked) search_.CallWhenStopped([this] { Browse(); });
  }

  // Finds the errors that prevent the user from accepting the dialog. Missing fields, groups, levels and
  // headings aren't such errors, because the user may add them later.
  void OnSearchFinished(const LiveSearch::SearchResult& found) override {
    QueryDialog::OnSearchFinished(found);
    const std::string_view serverText = Tav_GetBinderQueryA(component_.Binder());
    // This is assigned after each search, so an error disappears as soon as the user has corrected
    // the query.
    lastingError_ = query::FindErrorMessage(serverText);
    if (lastingError_.empty() && !query::NamesLevelOrHeading(serverText))
      lastingError_ = FindQueryError(ReadQueryMap(component_.Binder()));
  }

  std::string GetRejectionReason(const LiveSearch::SearchResult& result) override {
    // A link may have no hits at present. For example, "zebra" is accepted as a link without any
    // hits, while a plain query follows the rules of the base class.
    return IsLink() ? lastingError_ : QueryDialog::GetRejectionReason(result);
  }

  std::optional<std::string> PrepareQueryForCaller(const std::string& query) override {
    if (!IsLink()) return query;
    query::ComponentResult stored = component_.Binding().Encode(query);
    // The path needs room for its terminating zero, so a length equal to the buffer size is
    // already too long. An empty result makes AcceptOrReject show a message and keep the dialog
    // open.
    if (stored.code != QUERY_OK || target_->path.size() >= QUERYDLG_PATH_SIZE) return {};
    // If the link leads to another infobase, the stored query contains no item IDs, because IDs are valid
    // only in their own infobase.
    return query::AddItemIds(target_->opened ? nullptr : home_, stored.text);
  }

  void OnAccepted() override {
    // `copy` returns the number of characters written, at most QUERYDLG_PATH_SIZE - 1, and that is
    // the index of the zero. For a link within the same infobase, only the zero is written.
    if (IsLink())
      parameters_.infobasePath[target_->path.copy(parameters_.infobasePath, QUERYDLG_PATH_SIZE - 1)] = '\0';
  }

  void SetTarget(std::unique_ptr<Target> target) {
    // The caller's own binder is preferred, but it fits only if the target is the infobase that
    // contains the link.
    tagTAVBINDER* binder = parameters_.binder && !target->opened ? parameters_.binder : target->binder.get();
    component_.SetInfobase(Tav_GetBinderTav(binder), binder);
    // This comes last because it destroys the previous target, whose binder the component was
    // using until the line above.
    target_ = std::move(target);
  }

  void ShowCaption() {
    Dlg_SetText(Window(), kSelf,
                target_->opened ? Ctl_Text(msg::kQueryLinkToTitle, {GetFileName(target_->path)})
                                : Ctl_Text(msg::kQueryLinkTitle));
  }

  void Browse() {
    FileDialog request{.title = Ctl_Text(msg::kOpenInfobaseTitle),
                       .filters = uikit::ParseFileFilters(uikit::FastString(msg::kInfobaseFileTypes)),
                       .path = target_->path};
    // Cancelling the file dialog and failing to open the file both give null, and the dialog then
    // keeps its current target.
    std::unique_ptr<Target> target =
        Dlg_ChooseFileToOpen(Window(), &request) ? OpenTarget(Window(), home_, request.path) : nullptr;
    if (!target) return;
    // The word list is stopped while the old binder still exists, and started again when the new
    // one is in place.
    StopWordList();
    SetTarget(std::move(target));
    StartWordList();
    ShowCaption();
    // The text is unchanged, but the same query can have other hits in the new infobase.
    search_.OnQueryChanged();
    Wnd_SetFocus(GetControl(CurrentField()));
  }

  tagTAV* home_;
  std::unique_ptr<Target> target_;
  std::string lastingError_;
};

}  // namespace
}  // namespace controls

using namespace controls;

int32_t Query_LinkDialogExA(ZWND parent, tagTAV* infobase, tagQUERYDLGA* dialog) {
  return Guarded([&] {
    const char* path = dialog->infobasePath;
    // A stored link can contain zero bytes, so its length is taken from `queryLength`, limited to
    // the size of the buffer. A plain query ends at its first zero.
    const std::string_view given =
        path ? std::string_view(dialog->query, std::min(dialog->queryLength, dialog->querySize))
             : GetQueryText(*dialog);
    // The component is chosen by means of the whole text, before the prefix is cut off for
    // editing.
    LoadedQueryPlugin component = ComponentFor(given, *dialog);
    query::ComponentResult typed{QUERY_OK, std::string(query::SplitPrefix(given).query)};
    // Item names are looked up only if the path is empty, because the IDs in the query are valid
    // only in the infobase they come from.
    if (path)
      typed = component.Binding().Decode(query::UpdateItemNames(*path ? nullptr : infobase, typed.text));
    if (typed.code != QUERY_OK) return Ctl_SetError(ZRCTRL_FAILED, msg::kMissingQueryComponent);

    std::unique_ptr<Target> target =
        OpenTarget(parent, infobase, path ? std::string(path, strnlen(path, QUERYDLG_PATH_SIZE)) : "");
    // OpenTarget has dealt with informing the user, so this counts as a cancelled dialog.
    if (!target) return Ctl_SetError(ZRCTRL_CANCELLED, msg::kQueryCanceled);
    return LinkDialog(parent, *dialog, std::move(component), typed.text, infobase, std::move(target)).Run();
  });
}

// Packs the separate arguments into the structure and copies the results back. Null pointers are
// allowed for the ID, the length and `hitsOnly`; without `hitsOnly`, its check box isn't shown.
// The structure starts with the caller's values, so a cancelled dialog returns them as they were.
int32_t Query_LinkDialogA(ZWND parent, tagTAV* infobase, tagQUERYHISTORY* history, tagTAVID* infobaseId,
                          char* infobasePath, char* query, uint32_t* length, uint32_t size,
                          int32_t* hitsOnly) {
  tagQUERYDLGA parameters{.history = history,
                          .flags = hitsOnly ? QUERYDLG_HITS_ONLY : 0u,
                          .query = query,
                          .querySize = size,
                          .queryLength = length ? *length : 0,
                          .hitsOnly = hitsOnly ? *hitsOnly : 0,
                          .infobaseId = infobaseId ? *infobaseId : tagTAVID{},
                          .infobasePath = infobasePath};
  const int32_t result = Query_LinkDialogExA(parent, infobase, &parameters);
  StoreIfNotNull(infobaseId, parameters.infobaseId);
  StoreIfNotNull(length, parameters.queryLength);
  StoreIfNotNull(hitsOnly, parameters.hitsOnly);
  return result;
}
