/*
 * Runs the two modal file choosers and returns the user's choice with its options, or nullopt
 * after a cancel. OpenDialog and NewDialog each build a request, and SetUpFileDialog adds a button
 * to it whose callback writes into the result while the chooser is still open. The button asks for
 * a password when opening and runs CNewOptionsDlg when creating. The path and the remembered
 * folder are stored only once the chooser has been confirmed, so a cancel leaves the folder as it
 * was.
 */
#include "reader/shell/dialogs/open_and_new_dialogs.h"

#include "dialogs/file_types.enu.h"
#include "platform/desk/window.h"
#include "platform/path.h"
#include "reader/shell/dialogs/fixed_size_string_conversion.h"
#include "reader/shell/dialogs/strings.enu.h"
#include "reader/shell/frame/main_window_state.h"
#include "reader/shell/infobase_view_api.h"
#include "uikit/base/file_filters_and_extensions.h"
#include "uikit/base/help_topic_display.h"
#include "uikit/dialog/common_dialogs.h"

namespace reader::shell {
namespace {

using namespace desk;
using uikit::FastString;

constexpr uint32_t kFileDialogExtra = 154, kNewOptionsDialog = 156;
constexpr int kExtraButton = 159;
// Zero-based position of the shadow type in the filter list. NewDialog cuts the list to one entry
// to withhold this type.
constexpr int kShadowType = 1;

// Edits the caller's tagNEWDLG through a reference, so the struct must outlive the dialog, and a
// second visit starts from what the first one stored.
class CNewOptionsDlg : public uikit::CZRDialog {
 public:
  CNewOptionsDlg(ZWND parent, tagNEWDLG* chosen) : CZRDialog(kNewOptionsDialog, parent), chosen_(*chosen) {}

 private:
  enum { kLanguage = 100, kPhrases, kHeadings, kNotes, kPopups, kPassPhrase, kConfirmation };

  void OnInitDialog() override {
    const TavModuleProc add = [](void* dialog, const char* name) {
      List_Add(static_cast<ZWND>(dialog), kLanguage, name);
    };
    if (Tav_EnumLanguageModulesA(g_pSession, "<.//>", add, Window()) != 0)
      ErrorMessageBox(msg::kCannotListLanguages, kIconStop, {Tav_GetErrorA()});
    // UpdateData recognizes the default language by position 0, so this entry goes in front after
    // the enumeration has added the others.
    List_Insert(Window(), kLanguage, 0, GetString(msg::kDefaultLanguage));
    List_Select(Window(), kLanguage, std::max(0, List_Find(Window(), kLanguage, chosen_.options.language)));
    // Filling both fields with the stored phrase lets an untouched dialog pass the comparison in
    // UpdateData.
    for (const int id : {kPassPhrase, kConfirmation}) Dlg_SetText(Window(), id, chosen_.options.passPhrase);
    CZRDialog::OnInitDialog();
  }

  // The phrase and the language are copied from the controls whatever `save` is, so OnInitDialog
  // must fill those controls before this runs; otherwise loading would erase the stored values. A
  // mismatch returns before anything in `chosen_` has changed.
  bool UpdateData(bool save) override {
    tagTAVCREATEOPTIONSA& options = chosen_.options;
    const std::string phrase = Dlg_Text(Window(), kPassPhrase);
    if (phrase != Dlg_Text(Window(), kConfirmation)) {
      ErrorMessageBox(msg::kNewPasswordsDiffer, kIconStop);
      Dlg_FocusControl(Window(), kPassPhrase);
      return false;
    }
    SetFixedText(options.passPhrase, phrase);
    options.encryption = !phrase.empty();
    SetFixedText(options.language,
                 List_SelectedIndex(Window(), kLanguage) > 0 ? Dlg_Text(Window(), kLanguage) : "");
    ShowOrSaveValue(save, kNotes, &chosen_.indexNotes);
    ShowOrSaveValue(save, kPopups, &chosen_.indexPopups);
    ExchangeFlag(save, kPhrases, TAVCREATE_PHRASES);
    ExchangeFlag(save, kHeadings, TAVCREATE_HEADINGS);
    return true;
  }

  // Replaces one bit and leaves the others alone: with flags 5 and flag 4, a cleared box gives 1.
  void ExchangeFlag(bool save, int id, uint32_t flag) {
    bool checked = chosen_.options.flags & flag;
    ShowOrSaveValue(save, id, &checked);
    chosen_.options.flags = (chosen_.options.flags & ~flag) | (checked ? flag : 0);
  }

  tagNEWDLG& chosen_;
};

// Prepares a file dialog that has an additional button at the bottom. `onPressed` is called when the user
// clicks this button. If `forAllTypes` is false, the button is only enabled while the first file type is
// selected.
void SetUpFileDialog(FileDialog* request, uint32_t buttonText, bool forAllTypes,
                     std::function<void(ZWND)> onPressed) {
  request->folder = Frame_GetCurrentDirectory();
  request->defaultExtension = "tav";
  request->typeLabel = FastString(msg::kFileTypeLabel);
  request->onHelp = [](ZWND) { uikit::Help(uikit::kHelpForDialog, kFileDialogExtra); };
  request->module = uikit::g_hinstResource->GetHandle();
  request->extraDialog = kFileDialogExtra;
  // The lambda copies the `request` pointer, not the struct, so it sees the filter as it is when a
  // message arrives. The request must therefore outlive the dialog.
  request->procedure = [=](ZWND dialog, uint32_t message, uintptr_t wparam, intptr_t) {
    if (message == WM_INITDIALOG) Dlg_SetText(dialog, kExtraButton, FastString(buttonText));
    if (message == WM_COMMAND && wparam == MakeCommandParam(kIdFileType, kSelectionChanged))
      Dlg_Enable(dialog, kExtraButton, forAllTypes || request->filter == 0);
    if (message == WM_COMMAND && wparam == MakeCommandParam(kExtraButton, kClicked))
      onPressed(Wnd_GetTopLevel(dialog));
    return intptr_t{0};
  };
}

}  // namespace

std::optional<tagOPENDLG> OpenDialog() {
  tagOPENDLG chosen;
  FileDialog request{.title = FastString(msg::kOpenInfobase),
                     .filters = uikit::ParseFileFilters(FastString(msg::kFilesToOpen)),
                     .okText = FastString(msg::kOpenButton)};
  SetUpFileDialog(&request, msg::kPasswordButton, true, [&](ZWND dialog) {
    // The prompt is given the size of the target field as its limit. Canceling it keeps a password
    // entered earlier.
    char typed[sizeof chosen.options.passPhrase] = "";
    if (uikit::PasswordDialog(uikit::g_hinstResource, uikit::kPasswordDialog, dialog, typed, sizeof typed))
      SetFixedText(chosen.options.passPhrase, typed);
  });
  if (!Dlg_ChooseFileToOpen(Frame_GetWindow(), &request)) return std::nullopt;
  chosen.path = request.path;
  Frame_SetCurrentDirectory(platform::GetDir(request.path));
  return chosen;
}

std::optional<tagNEWDLG> NewDialog() {
  tagNEWDLG chosen;
  FileDialog request{.title = FastString(msg::kNewInfobase),
                     .filters = uikit::ParseFileFilters(FastString(msg::kFilesToCreate)),
                     .okText = FastString(msg::kCreateButton)};
  tagTAV* master = GetActiveInfobaseView() ? TavView_GetTav(GetActiveInfobaseView()) : nullptr;
  // A shadow needs an open master whose rights include TAV_RIGHT_SHADOW; otherwise only the first
  // file type remains.
  if (!master || !(Tav_GetSecurity(master) & TAV_RIGHT_SHADOW)) request.filters.resize(1);
  SetUpFileDialog(&request, msg::kOptionsButton, false,
                  [&](ZWND dialog) { CNewOptionsDlg(dialog, &chosen).DoModal(); });
  if (!Dlg_ChooseFileToSave(Frame_GetWindow(), &request)) return std::nullopt;
  if (uikit::FindFilterForFile(request.path, request.filters, request.filter) == kShadowType) {
    // The options button is enabled only for the first type, but a password may have been set
    // there before the user switched to a shadow.
    if (chosen.options.encryption != 0 &&
        Dlg_MessageBox(Frame_GetWindow(), FastString(msg::kShadowTakesNoPassword),
                       FastString(msg::kNewInfobase), kBoxOkCancel | kIconInformation) != kIdOk)
      return std::nullopt;
    chosen.options.flags |= TAVCREATE_SHADOW;
    chosen.options.master = master;
  }
  chosen.path = request.path;
  Frame_SetCurrentDirectory(platform::GetDir(request.path));
  return chosen;
}

}  // namespace reader::shell
