#include "dialogs/objects/object_manager_dialog.h"

#include <algorithm>

#include "controls/picture_and_object_pane.h"
#include "dialogs/links/embedded_file_links.h"
#include "dialogs/links/link_target_list_dialog.h"
#include "dialogs/links/linked_infobase_lookup.h"
#include "dialogs/objects/embedded_object_import_and_export.h"
#include "dialogs/objects/objects.enu.h"
#include "dialogs/objects/tiff_page_count.h"
#include "platform/desk/desktop.h"
#include "platform/desk/window.h"
#include "platform/path.h"
#include "uikit/base/infobase_title_and_path.h"
#include "uikit/error/current_error.h"

namespace dialogs {
namespace {

using namespace desk;

// Settings that the dialog keeps for the next time it is shown.
struct {
  ZSIZE size;
  bool previews = true;
  int loadFilter = 0, storeFilter = 0;
} remembered;

class CObjMgrDlg : public LinkTargetListDialog {
 public:
  enum Reach { kOwnInfobase, kAnyInfobase };

  CObjMgrDlg(ZWND owner, tagTAV* infobase, ObjectTarget* target, Reach reach)
      : LinkTargetListDialog(owner,
                             {10014, kListBox, kRename, kDelete, msg::kRenameObject, msg::kCannotRenameObject,
                              msg::kDeleteObject, msg::kCannotDeleteObject},
                             infobase, kHandlerObjectsClass, nullptr),
        target_(target),
        reach_(reach) {}

  bool Run() {
    SetSize(remembered.size);
    const bool accepted = DoModal() == kIdOk;
    if (!accepted) remembered.size = GetSize();
    return accepted;
  }

 private:
  enum { kPreview = 132, kLoad = 159, kStore, kRename, kDelete, kInfobase, kPreviews = 197 };
  static constexpr uintptr_t kPreviewTimer = 1;
  static constexpr int32_t kPreviewDelay = 700;

  void OnInitDialog() override {
    Dlg_Show(Window(), kInfobase, reach_ == kAnyInfobase);
    Dlg_SetChecked(Window(), kPreviews, remembered.previews);
    Object_SetFitWindow(GetControl(kPreview), true);
    LinkTargetListDialog::OnInitDialog();
    if (reach_ == kAnyInfobase) Dlg_SetText(Window(), kSelf, GetString(msg::kObjectLink));
    const bool isElsewhere = !target_->locator.empty();
    if (isElsewhere && OpenInfobase(target_->locator, target_->name)) return;
    if (!ShowNames(infobase_, isElsewhere ? "" : FindItemName(target_->object))) EndDialog(kDialogFailed);
  }

  void OnDestroy() override {
    EmptyPreview();
    LinkTargetListDialog::OnDestroy();
  }

  void OnCommand(int id, int code) override {
    if (id == kListBox && code == VLBN_DBLCLK && !Dlg_IsEnabled(Window(), kIdOk)) return;
    LinkTargetListDialog::OnCommand(id, code);
    if (code != kClicked) return;
    if (id == kLoad) OnOpen();
    if (id == kStore) OnSave();
    if (id == kInfobase) OnInfobase();
    if (id == kPreviews) OnTimer(kPreviewTimer);
  }

  void OnNameChanged() override {
    UpdateUI();
    EmptyPreview();
    Wnd_SetTimer(Window(), kPreviewTimer, kPreviewDelay);
  }

  void OnTimer(uintptr_t) override {
    Wnd_KillTimer(Window(), kPreviewTimer);
    const std::optional<tagTAVID> object = Selected();
    if (!object || !Dlg_IsChecked(Window(), kPreviews)) return EmptyPreview();
    Object_SetInfobase(GetControl(kPreview), listedInfobase_, &*object);
  }

  void OnOK() override {
    ObjectTarget chosen{.name = GetName()};
    const std::optional<tagTAVID> object = Selected();
    if (!object || (other_ && Tav_GetID(listedInfobase_, &chosen.infobase) != TAV_OK))
      return ShowError(msg::kCannotFindObject);
    if (!SaveOther()) return;
    chosen.object = *object;
    if (other_) chosen.locator = GetLocatorForLink(infobase_, locator_);
    *target_ = chosen;
    remembered.previews = Dlg_IsChecked(Window(), kPreviews);
    EndDialog(kIdOk);
  }

  void OnCancel() override {
    SaveOther();
    EndDialog(kIdCancel);
  }

  std::optional<tagTAVID> Selected() const {
    tagTAVID id{};
    const std::string name = GetName();
    if (name.empty() || Tav_GetObjectIDA(listedInfobase_, kHandlerObjectsClass, name.c_str(), &id) != TAV_OK)
      return std::nullopt;
    return id;
  }

  void EmptyPreview() { Object_SetInfobase(GetControl(kPreview), nullptr, nullptr); }

  void UpdateUI() {
    const uint32_t rights = Tav_GetSecurity(listedInfobase_);
    const int focused = Dlg_FocusedControlId(Window());
    const bool edits = !GetName().empty() && rights & (TAV_RIGHT_WRITE | TAV_RIGHT_NOTES);
    for (const int button : {int{kIdOk}, int{kRename}, int{kDelete}}) Dlg_Enable(Window(), button, edits);
    const std::optional<tagTAVID> object = rights & TAV_RIGHT_EXPORT ? Selected() : std::nullopt;
    const std::optional<std::string> handler =
        object ? GetHandlerClass(listedInfobase_, *object) : std::nullopt;
    Dlg_Enable(Window(), kStore, handler && IsStoreToFileSupported(*handler));
    if (edits) Dlg_SetDefaultButton(Window(), kIdOk);
    if (focused && !Dlg_IsEnabled(Window(), focused)) Dlg_FocusControl(Window(), kLoad);
  }

  void ShowCurrentError() { ErrorMessageBox("%s", kIconStop, {uikit::Brevio_GetError()}); }

  void OnOpen() {
    ImportFilters list;
    if (!GetImportFilterString(&list)) return ShowCurrentError();
    FileDialog request{.title = GetString(msg::kLoadObject), .filters = list.filters};
    if (remembered.loadFilter < std::ssize(list.filters)) request.filter = remembered.loadFilter;
    if (!Dlg_ChooseFileToOpen(Window(), &request)) return;
    remembered.loadFilter = request.filter;
    const std::string name = GetObjectName(request.path);
    if (!CheckNameIsFree(name)) return;
    const std::string handlerClass = GetImportClass(list, request.filter, request.path);
    if (!LoadObject(Window(), listedInfobase_, handlerClass, request.path, name)) return ShowCurrentError();
    ShowChangedNames(name);
    if (const size_t pages = CountTiffPages(request.path); pages > 1)
      ErrorMessageBox(msg::kOnlyFirstPage, kIconInformation,
                      {platform::GetFileName(request.path), std::to_string(pages)});
  }

  void OnSave() {
    const std::optional<tagTAVID> object = Selected();
    if (!object) return void(ErrorMessageBox(msg::kObjectIsGone, kIconStop, {GetName()}));
    const std::optional<std::string> handler = GetHandlerClass(listedInfobase_, *object);
    if (!handler) return ShowError(msg::kObjectWithoutClass);
    FileDialog request{.title = GetString(msg::kStoreObject)};
    if (!GetExportFilterString(*handler, &request.filters)) return ShowCurrentError();
    if (remembered.storeFilter < std::ssize(request.filters)) request.filter = remembered.storeFilter;
    SuggestOriginalFile(listedInfobase_, *handler, *object, GetName(), &request);
    request.defaultExtension = GetStoreFormat(request.filters, request.filter, {});
    const bool isSuggested = !request.path.empty();
    if (!Dlg_ChooseFileToSave(Window(), &request)) return;
    // A filter that was suggested for a photo may lose data if it is used for other objects.
    if (!isSuggested) remembered.storeFilter = request.filter;
    const std::string format = GetStoreFormat(request.filters, request.filter, request.path);
    if (!StoreObject(Window(), listedInfobase_, *handler, format, request.path, *object)) ShowCurrentError();
  }

  void OnInfobase() {
    if (const auto path = ChooseOtherInfobase(Window()); path && SaveOther()) OpenInfobase(*path, {});
  }

  bool OpenInfobase(const std::string& locator, const std::string& selected) {
    const WaitCursor waiting;
    OtherInfobase other;
    if (const int32_t result = OpenOtherInfobase(Window(), infobase_, locator, &other); result != TAV_OK) {
      if (result != TAV_PASS_PHRASE) ShowError(msg::kCannotOpenOtherInfobase);
      return false;
    }
    if (!ShowNames(other ? other.get() : infobase_, selected)) return false;
    other_ = std::move(other);
    locator_ = locator;
    const std::string name(uikit::Tav_SplitUIL(locator).name);
    Dlg_SetText(Window(), kSelf, GetString(msg::kObjectLink) + (other_ ? " [" + name + "]" : ""));
    return true;
  }

  // If the user has selected another infobase in the dialog, saves the changes to that infobase. Nothing else
  // would save them.
  bool SaveOther() {
    if (!other_ || !Tav_IsModified(other_.get())) return true;
    const WaitCursor waiting;
    const bool saved = Tav_CommitA(other_.get(), nullptr, nullptr) == TAV_OK;
    if (!saved) ShowError(msg::kCannotSaveOtherInfobase);
    return saved;
  }

  ObjectTarget* const target_;
  const Reach reach_;
  OtherInfobase other_;
  std::string locator_;
};

}  // namespace

bool ObjectManagerDialog(ZWND owner, tagTAV* infobase, tagTAVID* object) {
  ObjectTarget target{.object = *object};
  const bool accepted = CObjMgrDlg(owner, infobase, &target, CObjMgrDlg::kOwnInfobase).Run();
  *object = target.object;
  return accepted;
}

bool ObjectManagerDialog(ZWND owner, tagTAV* infobase, ObjectTarget* target) {
  return CObjMgrDlg(owner, infobase, target, CObjMgrDlg::kAnyInfobase).Run();
}

}  // namespace dialogs
