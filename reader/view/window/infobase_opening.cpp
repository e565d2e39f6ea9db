// Opens and creates infobases, and opens further windows for the same infobase.
#include <sys/stat.h>

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <list>
#include <map>
#include <tuple>
#include <utility>

#include "common/ascii_case.h"
#include "common/infobase_locator.h"
#include "controls/contents.h"
#include "controls/document_editing_api.h"
#include "controls/ole_object_api.h"
#include "dialogs/links/embedded_file_links.h"
#include "platform/desk/common_dialogs.h"
#include "platform/desk/desktop.h"
#include "platform/desk/window.h"
#include "platform/path.h"
#include "reader/shell/extension_notifications.h"
#include "reader/shell/main_window_api.h"
#include "reader/view/cancelable_query.h"
#include "reader/view/link_navigation.h"
#include "reader/view/resources/view.enu.h"
#include "reader/view/window/infobase_error_messages.h"
#include "reader/view/window/view_window.h"
#include "uikit/base/infobase_title_and_path.h"
#include "uikit/dialog/infobase_opening_with_password.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using namespace desk;
using uikit::Brevio_Fail;

// An infobase that has been opened since the program started.
struct Opened {
  uikit::PassPhrases passPhrases;
  bool isFirstTime = true;
};

// The passwords that the user has entered, indexed by the infobase's locator in lowercase. They are never
// written to a file.
std::map<std::string, Opened>& SessionPasswords() {
  static auto* passwords = new std::map<std::string, Opened>;
  return *passwords;
}

uikit::PassPhrases FindRememberedPasswords(const std::string& locator) {
  const auto& all = SessionPasswords();
  const std::string key = common::ToAsciiLower(locator);
  auto known = all.find(key);
  // A shadow often has the same password as its master, which may already be open in the active view. So if
  // the shadow's password is unknown, try the one for the infobase in this view.
  tagTAV* const shown = key.ends_with(".sdw") ? TavView_GetTav(TavView_GetHwnd()) : nullptr;
  if (known == all.end() && shown) known = all.find(common::ToAsciiLower(GetLocator(shown)));
  return known == all.end() ? uikit::PassPhrases() : known->second.passPhrases;
}

// An infobase that is open in a view, and the file from which it was opened. The file is identified by its
// device and inode, because its path may refer to a newer file by now.
struct Shown {
  std::weak_ptr<tagTAV> infobase;
  dev_t device;
  ino_t file;
  ino_t master;  // 0 if the infobase isn't a shadow
  bool isReplacementReported = false;
};

std::list<Shown>& ShownInfobases() {
  static auto* all = new std::list<Shown>;
  return *all;
}

Shown* FindShown(const std::shared_ptr<tagTAV>& infobase) {
  std::list<Shown>& all = ShownInfobases();
  const auto found =
      std::ranges::find_if(all, [&](const Shown& shown) { return shown.infobase.lock() == infobase; });
  return found == all.end() ? nullptr : &*found;
}

// Returns 0 if there is no such file.
ino_t GetInode(const std::string& locator) {
  struct stat status;
  return stat(std::string(common::SplitUIL(locator).path).c_str(), &status) == 0 ? status.st_ino : 0;
}

// Returns the user's rights in this infobase, and whether it was opened as read-only. The rights depend on
// the password.
std::tuple<uint32_t, uint32_t> GetRights(tagTAV* infobase) {
  tagTAVOPENOPTIONSA options;
  TAV_INIT(options);
  Tav_GetOptionsA(infobase, nullptr, &options);
  return {Tav_GetSecurity(infobase), options.fixedAccess};
}

// Returns the handle that a view other than `window` already uses for the same file with the same rights, so
// that changes in one window are visible in the other. With separate handles, the user's own changes would
// look like those of another user. If there is no such view, returns `opened`.
std::shared_ptr<tagTAV> FindSharedInfobase(tagTAV* opened, ZWND window = nullptr) {
  std::list<Shown>& all = ShownInfobases();
  std::shared_ptr<tagTAV> own(opened, [](tagTAV* infobase) {
    dialogs::Data_DeletePrivateCopies(infobase);
    Ole_DeleteTemporaryCopies(infobase);
    Tav_CloseInfobase(infobase);
  });
  std::erase_if(all, [](const Shown& shown) { return shown.infobase.expired(); });
  struct stat status;
  if (stat(std::string(common::SplitUIL(GetLocator(opened)).path).c_str(), &status) != 0) return own;
  for (const ZWND other : ViewSite_GetViews()) {
    const tagTAVVIEW* view = other == window ? nullptr : TavView_GetViewData(other);
    const auto isShownThere = [&](const Shown& shown) {
      return view && view->infobase && shown.infobase.lock() == view->infobase &&
             shown.device == status.st_dev && shown.file == status.st_ino;
    };
    if (std::ranges::any_of(all, isShownThere) && GetRights(opened) == GetRights(view->infobase.get()))
      return view->infobase;
  }
  all.push_back({own, status.st_dev, status.st_ino, GetInode(GetMasterLocator(opened))});
  return own;
}

// Makes the path in a locator absolute. The manager library stores the locator as it is given, and other code
// uses it later, when the current folder may have changed.
std::string MakeAbsolute(const std::string& locator) {
  std::error_code ignored;
  std::string full;
  return std::filesystem::exists(locator, ignored) && platform::GetFullPath(locator, &full) ? full : locator;
}

// Opens an infobase that will be shown in a new view, or in the existing view `window`. Closes all popups
// first.
std::shared_ptr<tagTAV> OpenForView(const std::string& locator, tagTAVOPENOPTIONSA* options, int32_t* result,
                                    ZWND window = nullptr) {
  if (result) *result = TAV_FAILED;
  ExtMgr_FirePreOpen(locator);
  if (!Popup_CloseAll()) return Brevio_Fail(msg::kPopupIsOpen), nullptr;
  tagTAV* infobase = nullptr;
  const int32_t code = TavView_OpenInfobase(locator, options, &infobase);
  if (result) *result = code;
  return code == TAV_OK ? FindSharedInfobase(infobase, window) : nullptr;
}

void ShowTitlePageOnce(tagTAVVIEW* view) {
  const auto opened = SessionPasswords().find(common::ToAsciiLower(GetLocator(view->infobase.get())));
  if (!g_bBrixaHelp && (opened == SessionPasswords().end() || opened->second.isFirstTime))
    TavView_ShowTitlePage(view);
}

void ReportDamage(ZWND window) {
  tagTAVVIEW* const view = TavView_GetViewData(window);
  if (!view || !view->infobase) return;
  view->reportedDamage.clear();
  if (!TavView_CheckForDamage(view)) uikit::Brevio_ErrorMessageBox(window, kIconWarning);
}

// Saves typed text in the other windows to the infobase, so that a new window shows it.
void FlushOthers(const tagTAV* infobase) {
  for (const ZWND window : ViewSite_GetViews())
    if (const tagTAVVIEW* view = TavView_GetViewData(window); view && view->infobase.get() == infobase)
      Document_Flush(view->document);
}

// Opens a window for an infobase. The infobase's default query runs only after the window has been placed,
// because a popup may open next to the first hit.
ZWND CreateViewWindow(std::shared_ptr<tagTAV> infobase) {
  FlushOthers(infobase.get());
  const ZWND window = ViewSite_CreateMDIChild(kViewClass, "", &infobase);
  TavView_ExecuteDefaultQuery(window);
  const tagTAVVIEW* view = TavView_GetViewData(window);
  // A new window starts in the pane that was active in the last one, such as the table of contents. If the
  // infobase is empty, activate the text instead.
  if (view && GetCount(view->documentPage).view == 0) TavView_ActivateCtl(window, view->document);
  TavView_ActivateTextInsteadOfEmptyLists(window);
  return TavView_GetViewData(window) ? window : nullptr;
}

ZWND OpenViewWindow(std::shared_ptr<tagTAV> infobase, const std::string& locator) {
  const ZWND window = CreateViewWindow(std::move(infobase));
  if (!window) return nullptr;
  ShowTitlePageOnce(TavView_GetViewData(window));
  ExtMgr_FirePostOpen(locator, window);
  ReportDamage(window);
  return TavView_GetViewData(window) ? window : nullptr;
}

// The state of a view that is needed to show its previous infobase again if the new one can't be opened.
struct Former {
  std::shared_ptr<tagTAV> infobase;
  tagTAVBINDER* binder;
  std::array<tagTAVPAGE*, 3> pages;
  std::string paneDamage;
  uint32_t mode;
  tagDOCUMENTVIEWPOS position{};
  std::optional<tagTAVVIEW::LabeledQuery> lastQuery;
  std::vector<tagTAVVIEW::QueryTemplate> queryTemplates;
};

Former DetachInfobase(tagTAVVIEW* view) {
  Former former{.infobase = std::move(view->infobase),
                .binder = std::exchange(view->binder, nullptr),
                .pages = {view->documentPage, view->hitListPage, view->contentsPage},
                .paneDamage = std::exchange(view->paneDamage, {}),
                .mode = Document_GetViewRecords(view->document),
                .lastQuery = std::exchange(view->lastQuery, std::nullopt),
                .queryTemplates = std::move(view->queryTemplates)};
  Document_GetViewPos(view->document, &former.position);
  TavView_DestroyBinder(view);
  return former;
}

void ReattachInfobase(tagTAVVIEW* view, Former former) {
  view->infobase = std::move(former.infobase);
  view->binder = former.binder;
  view->documentPage = former.pages[0];
  view->hitListPage = former.pages[1];
  view->contentsPage = former.pages[2];
  view->paneDamage = std::move(former.paneDamage);
  view->lastQuery = std::move(former.lastQuery);
  view->queryTemplates = std::move(former.queryTemplates);
  if (!view->infobase) return;
  TavView_BindControls(view);
  Document_SetViewRecords(view->document, former.mode);
  Document_SetViewPos(view->document, &former.position);
}

bool AddPopupField(tagTAV* infobase, const char* name, bool isFoundOutside) {
  constexpr uint32_t kTextField = 1;
  tagTAVCHARA format;
  TAV_INIT(format);
  const uint32_t index = TAVFIELD_WORDS | (isFoundOutside ? TAVFIELD_OUTSIDE : 0);
  return Tav_AddFieldA(infobase, name, kTextField, index, &format, 0, nullptr, nullptr) == TAV_OK ||
         Brevio_Fail(msg::kCannotAddPopupFields, {Tav_GetErrorA()});
}

bool ManagerSucceeded(int32_t code) {
  return code == TAV_OK || uikit::Brevio_XvtTavError(code) == TAV_OK;
}

// Offers to give a shadow the same password as its master. While the passwords differ, other programs can't
// open the shadow together with its master.
void OfferMastersPassword(tagTAV* shadow, tagTAVOPENOPTIONSA* options, uikit::PassPhrases* phrases) {
  uint32_t isWriteable = 0;
  Tav_IsWriteable(shadow, &isWriteable);
  const std::string name = platform::GetFileName(common::SplitUIL(GetLocator(shadow)).path);
  if (!isWriteable || options->fixedAccess ||
      Dlg_MessageBox(Frame_GetWindow(), uikit::FormatResourceString(msg::kOfferMastersPassword, {name}),
                     uikit::Brevio_GetTitle(), kBoxYesNo | kIconQuestion) != kIdYes)
    return;
  if (Tav_ChangePassPhraseA(shadow, phrases->infobase.c_str(), phrases->master.c_str()) != TAV_OK) {
    Brevio_Fail(msg::kCannotGiveMastersPassword, {name, Tav_GetErrorA()});
    uikit::Brevio_ErrorMessageBox(Frame_GetWindow());
    return;
  }
  Tav_CommitA(shadow, nullptr, nullptr);  // other users can't open the shadow until this change is saved
  std::strcpy(options->passPhrase, phrases->master.c_str());
  *phrases = {phrases->master, ""};
}

}  // namespace

int32_t TavView_OpenInfobase(const std::string& locator, tagTAVOPENOPTIONSA* options, tagTAV** infobase) {
  const WaitCursor wait;
  tagTAVOPENOPTIONSA defaultOptions;
  TAV_INIT(defaultOptions);
  if (!options) options = &defaultOptions;
  const std::string path = MakeAbsolute(locator);
  uikit::PassPhrases phrases = FindRememberedPasswords(path);
  const std::string mastersBefore = phrases.master;

  int32_t result = WaitForSaveAndOpenInfobase(path, infobase, options, &phrases);
  std::string error = Tav_GetErrorA();
  // Try again with only the file name. In this case, the manager library also looks in its search folders and
  // name databases.
  if (result == TAV_NOT_FOUND)
    result =
        WaitForSaveAndOpenInfobase(std::string(uikit::Tav_SplitUIL(path).name), infobase, options, &phrases);
  if (result != TAV_NOT_FOUND) error = Tav_GetErrorA();
  if (result != TAV_OK) return SetOpenError(path, result, error), result;

  if (phrases.master != mastersBefore && !phrases.master.empty())
    OfferMastersPassword(*infobase, options, &phrases);
  const std::string key = common::ToAsciiLower(GetLocator(*infobase));
  const bool isFirstTime = !SessionPasswords().contains(key);
  SessionPasswords()[key] = {phrases, isFirstTime};
  return TAV_OK;
}

void TavView_ForgetPassPhrases() {
  SessionPasswords().clear();
}

std::string FindReplacedFile(const tagTAVVIEW* view) {
  const std::shared_ptr<tagTAV> infobase = view->infobase;
  Shown* const shown = FindShown(infobase);
  if (!shown) return {};
  const std::string file = GetLocator(infobase.get()), master = GetMasterLocator(infobase.get());
  const ino_t currentFile = GetInode(file), currentMaster = GetInode(master);
  const bool isOtherFile = currentFile != 0 && currentFile != shown->file;
  const bool isOtherMaster = currentMaster != 0 && shown->master != 0 && currentMaster != shown->master;
  if (!isOtherFile && !isOtherMaster) return {};
  // In some network folders, the inodes also change when the folder is mounted again, or when the engine
  // opens the file again to edit it. Only the engine can distinguish this from a replacement. It doesn't
  // check the master while the shadow has unsaved changes.
  const bool isRefreshed = RefreshInfobase(infobase.get(), view->window) == TAV_OK;
  if (isRefreshed && isOtherFile) shown->file = currentFile;
  if (isRefreshed && (!isOtherMaster || !Tav_IsModified(infobase.get()))) {
    if (isOtherMaster) shown->master = currentMaster;
    return {};
  }
  return platform::GetFileName(common::SplitUIL(isRefreshed || !isOtherFile ? master : file).path);
}

void ReportReplacedFile(const tagTAVVIEW* view) {
  const std::shared_ptr<tagTAV> infobase = view->infobase;
  const ZWND window = view->window;
  Shown* const shown = FindShown(infobase);
  if (!shown || shown->isReplacementReported) return;
  const std::string name = FindReplacedFile(view);
  if (name.empty()) return;
  shown->isReplacementReported = true;
  Dlg_MessageBox(window, uikit::FormatResourceString(msg::kSearchesReplacedFile, {name}),
                 uikit::Brevio_GetTitle(), kIconWarning);
}

ZWND TavView_Open(const std::string& locator, tagTAVOPENOPTIONSA* options, int32_t* result) {
  std::shared_ptr<tagTAV> infobase = OpenForView(locator, options, result);
  return infobase ? OpenViewWindow(std::move(infobase), locator) : nullptr;
}

bool TavView_Open(ZWND window, const std::string& locator, tagTAVOPENOPTIONSA* options, int32_t* result) {
  std::shared_ptr<tagTAV> infobase = OpenForView(locator, options, result, window);
  tagTAVVIEW* view = TavView_GetViewData(window);
  if (!infobase || !view) return false;
  FlushOthers(infobase.get());
  Former former = DetachInfobase(view);
  view->infobase = infobase;
  if (!TavView_Init(view)) {
    ReattachInfobase(view, std::move(former));
    return false;
  }
  if (former.binder) Tav_DestroyBinder(former.binder);
  view->highlighter.reset();
  view->penFlags = 0;
  view->isSearching = false;
  // The toolbars must stop using the previous infobase before it is closed.
  Wnd_Send(window, FM_ACTIVATEDOC, true);
  former.infobase.reset();
  ShowTitlePageOnce(view);
  ExtMgr_FirePostOpen(locator, window);
  ReportDamage(window);
  return true;
}

ZWND TavView_Create(const std::string& path, const tagTAVCREATEOPTIONSA& options, bool indexPopups,
                    bool indexNotes) {
  ExtMgr_FirePreOpen(path);
  if (!Popup_CloseAll()) return Brevio_Fail(msg::kPopupIsOpen), nullptr;
  std::string full = path;
  if (!common::DoesServerExist(path) && !platform::GetFullPath(path, &full)) full = path;
  tagTAV* made = nullptr;
  if (!ManagerSucceeded(Tav_CreateInfobaseA(g_pSession, full.c_str(), &options, &made))) return nullptr;
  std::shared_ptr<tagTAV> infobase = FindSharedInfobase(made);
  if (!options.master &&
      !(AddPopupField(made, "Popup", indexPopups) && AddPopupField(made, "Note", indexNotes) &&
        ManagerSucceeded(TavView_AddLinkStyles(made)) && ManagerSucceeded(StoreDefaultHitListColumn(made)))) {
    return nullptr;
  }
  if (!ManagerSucceeded(Tav_CommitA(made, nullptr, nullptr))) return nullptr;
  if (options.master)  // if the master is encrypted, its shadow has the same password
    SessionPasswords()[common::ToAsciiLower(GetLocator(made))] = {
        FindRememberedPasswords(GetLocator(options.master))};
  TavView_AssumeSingleEditor(made);
  return OpenViewWindow(std::move(infobase), path);
}

ZWND TavView_Clone(ZWND window) {
  const tagTAVVIEW* source = TavView_GetViewData(window);
  if (!source || !source->infobase) return nullptr;
  const std::string locator = GetLocator(source->infobase.get());
  const int32_t tab = source->activeTab, pane = FindPane(source->tabs[tab], source->tabs[tab].activeControl);
  tagTAVID heading{};
  Tav_GetRecordID(source->contentsPage, Contents_GetCurrentRecord(source->contents), &heading);
  tagDOCUMENTSAVEDVIEW place{};
  Document_SaveView(source->activeDocument, &place);
  ExtMgr_FirePreOpen(locator);
  const ZWND clone = CreateViewWindow(source->infobase);
  if (!clone) return nullptr;
  TavView_SetActiveView(clone, tab);
  if (const tagTAVVIEW* view = TavView_GetViewData(clone)) {
    const ZWND control = GetPaneControl(view->tabs[tab], pane);
    // Select the same heading as in the source window. Otherwise, the first heading would be selected, and
    // the text might scroll to it, depending on the user's preferences.
    if (control == view->contents) TavView_SelectHeadingInContents(clone, heading);
    TavView_SetActiveCtl(clone, tab, control);
  }
  TavView_ActivateTextInsteadOfEmptyLists(clone);
  TavView_ViewRecords(clone, kViewAllRecords);  // the default query may have hidden the current record
  Document_RestoreView(TavView_GetActiveDocumentCtl(clone), &place);
  ExtMgr_FirePostOpen(locator, clone);
  return clone;
}

}  // namespace reader
