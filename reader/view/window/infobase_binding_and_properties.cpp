// Connects a view to its infobase, and reads the properties of the infobase: user rights, caption, font,
// title page and hit list columns.
#include <algorithm>
#include <cstring>
#include <utility>

#include "common/byte_reader_and_writer.h"
#include "common/infobase_locator.h"
#include "controls/contents.h"
#include "controls/hit_list.h"
#include "controls/picture_and_object_pane.h"
#include "controls/reference.h"
#include "controls/ruler.h"
#include "platform/desk/common_dialogs.h"
#include "platform/desk/main_window.h"
#include "platform/desk/window.h"
#include "reader/shell/extension_notifications.h"
#include "reader/shell/main_window_api.h"
#include "reader/view/cancelable_query.h"
#include "reader/view/commands/commands.enu.h"
#include "reader/view/resources/view.enu.h"
#include "reader/view/window/infobase_error_messages.h"
#include "reader/view/window/view_window.h"
#include "uikit/base/infobase_title_and_path.h"
#include "uikit/base/locale_resources.h"
#include "uikit/error/current_error.h"
#include "uikit/progress/progress_dialog.enu.h"
#include "uikit/progress/progress_dialog.h"

namespace reader {
namespace {

using namespace desk;
using uikit::FastString;

constexpr uint32_t kOfInfobase = 0;  // the type of properties that belong to the infobase itself
constexpr uintptr_t kTitlePageTimer = 0;

// The property "HIT" stores the columns of the hit list. For each column, it contains the size of this
// column's data, the width, the kind, and the ID of the field.
constexpr char kColumnsProperty[] = "HIT";
constexpr uint32_t kColumnSize = 28;
constexpr size_t kMaxColumnsRead = 50, kMaxColumnsStored = 49;
constexpr tagHITLISTCOLUMN kDefaultColumn{kColumnSize, 400, HITLIST_COLUMN_HEADING};

common::ByteReader ReaderOf(const std::string& bytes) {
  return common::ByteReader({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
}

tagTAVID ReadId(common::ByteReader& bytes) {
  return {bytes.ReadU32(), bytes.ReadU32(), bytes.ReadU32(), bytes.ReadU32()};
}

tagHITLISTCOLUMN LoadHitListColumn(common::ByteReader& bytes) {
  return {bytes.ReadU32(), static_cast<int32_t>(bytes.ReadU32()), bytes.ReadU32(), ReadId(bytes)};
}

int32_t StoreColumns(tagTAV* infobase, std::span<const tagHITLISTCOLUMN> columns) {
  if (columns.empty()) {
    const int32_t result = Tav_DestroyPropertyA(infobase, nullptr, kOfInfobase, kColumnsProperty);
    return result == TAV_NOT_FOUND ? TAV_OK : result;
  }
  common::ByteWriter bytes;
  for (const auto& [size, width, kind, field] : columns) {
    for (const uint32_t word : {kColumnSize, static_cast<uint32_t>(width), kind, field.serial, field.second,
                                field.replicaLow, field.replicaHigh}) {
      bytes.WriteU32(word);
    }
  }
  return Tav_WritePropertyA(infobase, nullptr, kOfInfobase, kColumnsProperty, bytes.Get().data(),
                            static_cast<uint32_t>(bytes.Size()));
}

std::string DescribePage(uint32_t (*describe)(ZWND, uint32_t, char*), ZWND control) {
  std::string description(describe(control, 0, nullptr), '\0');
  describe(control, static_cast<uint32_t>(description.size()), description.data());
  return description;
}

// Adds the pages for the hit list and the table of contents to the binder. If they can't be added because the
// levels or the positions of the headings are damaged, the view can still show the text.
void AddListPages(tagTAVVIEW* view) {
  const std::string hitList = DescribePage(HitList_GetBinderPageDescriptionA, view->hitList);
  const std::string contents = DescribePage(Contents_GetBinderPageDescriptionA, view->contents);
  view->paneDamage.clear();
  if (Tav_AddPageA(view->binder, hitList.c_str(), &view->hitListPage) == TAV_OK &&
      Tav_AddPageA(view->binder, contents.c_str(), &view->contentsPage) == TAV_OK)
    return;
  view->paneDamage = Tav_GetErrorA();
  if (view->hitListPage) Tav_RemovePage(view->hitListPage);
  view->hitListPage = view->contentsPage = nullptr;
}

// If a damaged infobase was replaced with a backup, shows what could not be read before.
void ReloadDamagedParts(tagTAVVIEW* view) {
  if (view->paneDamage.empty() && view->reportedDamage.empty()) return;
  TavView_LoadInfobaseFont(view);
  if (view->paneDamage.empty()) return;
  AddListPages(view);
  if (!view->paneDamage.empty()) return;
  HitList_SetBinderPage(view->hitList, view->hitListPage);
  Contents_SetBinderPage(view->contents, view->contentsPage);
  TavView_LoadHitListColumns(view);
}

bool TavView_CreateBinder(tagTAVVIEW* view) {
  // Reset the columns and the sort order, because they may refer to fields in the previous infobase.
  int32_t kept = 0;
  HitList_GetSorting(view->hitList, &kept, nullptr, nullptr);
  HitList_SetSorting(view->hitList, kept, 0, nullptr);
  HitList_SetColumns(view->hitList, 1, &kDefaultColumn);

  const std::string document = DescribePage(Document_GetBinderPageDescriptionA, view->document);
  const char* description = document.c_str();
  tagTAV* const infobase = view->infobase.get();
  const int32_t result = Tav_CreateBinderA(infobase, "", 1, &description, &view->documentPage, &view->binder);
  if (result != TAV_OK) return uikit::Brevio_XvtTavError(result), false;
  AddListPages(view);
  if (view->paneDamage.empty() || !FindDamagedFile(infobase, view->paneDamage).empty()) return true;
  return uikit::Brevio_SetError(view->paneDamage), false;
}

// The property "FON" contains the font size in twips (16 bits), the character set (8 bits), the font family
// (8 bits) and the name of the font.
std::optional<Font> ReadInfobaseFont(tagTAV* infobase) {
  constexpr size_t kFaceOffset = 4;
  constexpr int32_t kTwipsPerPoint = 20;
  const std::optional<std::string> stored = ReadProperty(infobase, "FON");
  if (!stored || stored->size() <= kFaceOffset) return std::nullopt;
  common::ByteReader bytes = ReaderOf(*stored);
  const int32_t points =
      std::clamp(static_cast<int16_t>(bytes.ReadU16()) / kTwipsPerPoint, kMinFontSize, kMaxFontSize);
  const uint8_t characterSet = bytes.ReadU8(), family = bytes.ReadU8();
  const bool isKnownFamily = family <= static_cast<uint8_t>(FontFamily::kDecorative);
  return Font({.face = stored->substr(kFaceOffset, kMaxFaceLength).c_str(),
               .size = PointsToPixels(points),
               .characterSet = characterSet,
               .family = isKnownFamily ? static_cast<FontFamily>(family) : FontFamily::kAny});
}

void ReadIdentity(tagTAVVIEW* view) {
  tagTAV* infobase = view->infobase.get();
  Tav_GetID(infobase, &view->infobaseId);
  view->version = Tav_GetInfobaseVersion(infobase);
  view->security = Tav_GetSecurity(infobase);
  TavView_UpdateEditingState(view);
}

// A binder page contains the records that a pane displays. This function selects these records again,
// according to the page's unchanged description. Records that don't match the description, but were kept
// because the user had created or edited them, are removed from the page.
bool RebuildPage(tagTAVPAGE* page) {
  std::string description(Tav_GetPageDescriptionA(page, nullptr, 0) + 1, '\0');
  Tav_GetPageDescriptionA(page, description.data(), static_cast<uint32_t>(description.size()));
  return uikit::CheckManagerResult(Tav_ChangePageA(page, description.c_str()));
}

bool IsShownElsewhere(const tagTAVVIEW* view) {
  return std::ranges::any_of(ViewSite_GetViews(), [view](ZWND window) {
    const tagTAVVIEW* other = TavView_GetViewData(window);
    return other && other != view && other->infobase == view->infobase;
  });
}

bool AskAboutMaster(tagTAV* infobase, uint32_t question) {
  return Dlg_MessageBox(Frame_GetWindow(),
                        uikit::FormatResourceString(question, {GetUnambiguousTitle(infobase)}),
                        uikit::Brevio_GetTitle(), kBoxYesNo | kIconInformation) == kIdYes;
}

// Reconciles a shadow whose master has changed, normally after asking the user. The master's property
// "RECONCILE" can specify the kind of reconciliation, where 0 means none, and its options. If this property
// exists, the user is asked only if the master may be an old copy. A shadow that can't be reconciled because
// it is read-only or in use is opened as it is, without asking the user. Does nothing if another window
// already shows the shadow, because the user has answered the question there.
bool ReconcileIfNeeded(tagTAVVIEW* view) {
  tagTAV* infobase = view->infobase.get();
  const int32_t need = Tav_IsReconcileNeeded(infobase);
  if (!need || IsShownElsewhere(view)) return true;
  const bool isOlder = need == TAV_MASTER_IS_OLDER;
  if (const auto stored = ReadProperty(infobase, "RECONCILE");
      stored && stored->size() == 2 * sizeof(uint32_t)) {
    common::ByteReader bytes = ReaderOf(*stored);
    const uint32_t kind = bytes.ReadU32();
    if (kind == 0 || (isOlder && !AskAboutMaster(infobase, msg::kMasterIsOlder))) return true;
    return TavView_Reconcile(view, kind, bytes.ReadU32()) || Tav_IsReconcileNeeded(infobase);
  }
  if (!TavView_IsWriteable(view->window)) return true;
  if (AskAboutMaster(infobase, isOlder ? msg::kMasterIsOlder : msg::kMasterHasChanged))
    Wnd_Post(Frame_GetWindow(), WM_COMMAND, msg::kCmdReconcileShadow);
  return true;
}

}  // namespace

std::string GetLocator(tagTAV* infobase) {
  char locator[TAV_PATH_SIZE];
  return infobase && Tav_GetUILA(infobase, locator) == TAV_OK ? locator : "";
}

std::string GetMasterLocator(tagTAV* infobase) {
  char locator[TAV_PATH_SIZE];
  return infobase && Tav_GetMasterUILA(infobase, locator) == TAV_OK ? locator : "";
}

std::string GetUnambiguousTitle(tagTAV* infobase) {
  const std::string title = uikit::Tav_GetTitleLineA(infobase);
  const auto isNamesake = [&](ZWND view) {
    tagTAV* const other = TavView_GetTav(view);
    return other && other != infobase && uikit::Tav_GetTitleLineA(other) == title;
  };
  if (std::ranges::none_of(ViewSite_GetViews(), isNamesake)) return title;
  return title + " (" + std::string(common::SplitUIL(GetLocator(infobase)).path) + ")";
}

std::optional<std::string> ReadProperty(tagTAV* infobase, const char* name) {
  uint32_t size = 0;
  const int32_t found = Tav_GetPropertySizeA(infobase, nullptr, kOfInfobase, name, &size);
  if (found != TAV_OK && found != TAV_END_OF_DATA) return std::nullopt;
  std::string value(size, '\0');
  if (size > 0 &&
      Tav_ReadPropertyA(infobase, nullptr, kOfInfobase, name, value.data(), size, nullptr) != TAV_OK)
    return std::nullopt;
  return value;
}

tagTAVCOUNT GetCount(tagTAVPAGE* page) {
  tagTAVCOUNT count{sizeof count};
  return page && Tav_GetCount(page, &count) == TAV_OK ? count : tagTAVCOUNT{sizeof count};
}

tagTAV* TavView_GetTav(ZWND window) {
  const tagTAVVIEW* view = TavView_GetViewData(window);
  return view ? view->infobase.get() : nullptr;
}

bool TavView_IsWriteable(ZWND window) {
  return TavView_GetTav(window) && TavView_GetViewData(window)->editing != EditingState::kNever;
}

uint32_t TavView_GetSecurity(ZWND window) {
  return TavView_GetTav(window) ? TavView_GetViewData(window)->security : 0;
}

bool TavView_BindControls(tagTAVVIEW* view) {
  ReadIdentity(view);
  TavView_SetWindowCaption(view);
  TavView_LoadInfobaseFont(view);
  Object_SetInfobase(view->object, view->infobase.get(), nullptr);
  if (!ControlSucceeded(Document_SetBinderPage(view->document, view->documentPage)) ||
      !ControlSucceeded(Reference_SetBinderPage(view->reference, view->documentPage)) ||
      !ControlSucceeded(Contents_SetBinderPage(view->contents, view->contentsPage)) ||
      !ControlSucceeded(HitList_SetBinderPage(view->hitList, view->hitListPage))) {
    return false;
  }
  TavView_LoadHitListColumns(view);
  return true;
}

void TavView_DestroyBinder(tagTAVVIEW* view) {
  TavView_RemoveTitlePage(view);
  Document_SetBinderPage(view->document, nullptr);
  Document_SetInfobase(view->document, nullptr);
  Reference_SetBinderPage(view->reference, nullptr);
  Contents_SetBinderPage(view->contents, nullptr);
  HitList_SetBinderPage(view->hitList, nullptr);
  Object_SetInfobase(view->object, nullptr, nullptr);
  if (view->binder) Tav_DestroyBinder(std::exchange(view->binder, nullptr));
  view->documentPage = view->hitListPage = view->contentsPage = nullptr;
}

bool TavView_Init(tagTAVVIEW* view) {
  if (!TavView_CreateBinder(view) || !TavView_BindControls(view) ||
      !TavView_ViewRecords(view->window, kViewAllRecords) || !ReconcileIfNeeded(view)) {
    TavView_DestroyBinder(view);
    SetDamageError(GetLocator(view->infobase.get()), uikit::Brevio_GetError());
    return false;
  }
  // Ignore errors, because the infobase can be read without its query templates.
  TavView_EnumerateQueryTemplates(view);
  ExtMgr_FireOpen(view->window);
  return true;
}

bool TavView_Reconcile(tagTAVVIEW* view, uint32_t mergeMode, uint32_t options) {
  const uikit::Progress progress =
      uikit::StartProgressDialog(Frame_GetWindow(), Frame_GetStatusBar(), FastString(msg::kReconciling));
  if (!progress) return uikit::Brevio_Fail(msg::kCannotShowProgress);
  if (Tav_ReconcileShadowA(view->infobase.get(), mergeMode, options, uikit::Tav_ProgressStatus,
                           progress.get()) != TAV_OK)
    return uikit::Brevio_Fail(msg::kCannotReconcile, {Tav_GetErrorA()});
  return TavView_Refresh(view);  // reconciling has also changed the definitions of styles, fields and so on
}

bool TavView_CheckForDamage(tagTAVVIEW* view) {
  tagTAV* const infobase = view->infobase.get();
  const std::string reason = FindReadError(view);
  if (reason.empty()) return view->reportedDamage.clear(), true;
  const std::string file = FindDamagedFile(infobase, reason);
  if (file.empty()) return uikit::Brevio_SetError(reason), false;
  TavView_SetReadOnly(view->infobase, true);
  const bool isKnown = std::exchange(view->reportedDamage, reason) == reason;
  return isKnown || uikit::Brevio_Fail(msg::kInfobaseIsDamaged, {file});
}

bool TavView_Refresh(tagTAVVIEW* view, bool dropsChanged) {
  ReadIdentity(view);
  if (dropsChanged && !RebuildPage(view->documentPage)) return false;
  if (!uikit::CheckManagerResult(RefreshInfobase(view->infobase.get(), view->window))) {
    // After a new edition was published, notes can still be saved, and the view continues to use the old
    // edition. Only a user who wants to see the latest version has to open the infobase again now.
    if (dropsChanged || Tav_IsModified(view->infobase.get()) || FindReplacedFile(view).empty()) return false;
    uikit::Brevio_SetError({});
    Frame_PostRequest([window = view->window] {
      const tagTAVVIEW* saved = TavView_GetViewData(window);
      if (saved && saved->infobase) ReportReplacedFile(saved);
    });
  }
  TavView_EnumerateQueryTemplates(view);
  TavView_SetWindowCaption(view);
  Contents_Refresh(view->contents);
  if (dropsChanged) TavView_LoadHitListColumns(view);
  HitList_Refresh(view->hitList);
  for (const ZWND window : ViewSite_GetViews()) {
    tagTAVVIEW* other = TavView_GetViewData(window);
    if (!other || other->infobase != view->infobase) continue;
    ReloadDamagedParts(other);
    if (other != view && other->lastQuery) other->lastQuery->isUnchecked = true;
  }
  if (!TavView_CheckForDamage(view)) return false;
  if (view->reportedDamage.empty()) TavView_SetReadOnly(view->infobase, false);
  return true;
}

void TavView_SetWindowCaption(tagTAVVIEW* view) {
  tagTAV* infobase = view->infobase.get();
  if (!infobase) return;
  std::string caption = uikit::Tav_GetTitleLineA(infobase);
  if (Tav_IsReconcileNeeded(infobase)) {
    (caption += ' ') += FastString(msg::kUnreconciledShadow);
  } else if (view->preferences.shadowCaption && !GetMasterLocator(infobase).empty()) {
    (caption += ' ') += FastString(msg::kShadow);
  }
  if (view->editing == EditingState::kNever) (caption += ' ') += FastString(msg::kReadOnly);
  Wnd_SetText(view->window, caption);
  Mdi_SetFile(view->window, common::SplitUIL(GetLocator(infobase)).path);
}

void TavView_LoadInfobaseFont(tagTAVVIEW* view) {
  view->infobaseFont = ReadInfobaseFont(view->infobase.get());
  TavView_ApplyFont(view);
}

void TavView_ShowTitlePage(tagTAVVIEW* view) {
  constexpr int32_t kShownMilliseconds = 2500;
  TavView_RemoveTitlePage(view);
  const std::optional<std::string> stored = ReadProperty(view->infobase.get(), "TPG");
  if (!stored || stored->size() != sizeof(tagTAVID)) return;
  common::ByteReader bytes = ReaderOf(*stored);
  const tagTAVID object = ReadId(bytes);
  view->titlePage = Wnd_Create(
      {.className = kObjectClass, .style = 0, .parent = view->window, .kind = WindowKind::kFramelessTool});
  if (Object_SetInfobase(view->titlePage, view->infobase.get(), &object) != ZRCTRL_OK)
    return TavView_RemoveTitlePage(view);
  Object_SetObjectID(view->object, &object);

  const ZRECT viewRect = Wnd_GetScreenRect(view->window);
  ZSIZE size;
  Object_GetObjectSize(view->titlePage, &size.width, &size.height);
  if (size.width <= 0 || size.height <= 0) return TavView_RemoveTitlePage(view);
  const double scale =
      std::min({1.0, 1.0 * viewRect.Width() / size.width, 1.0 * viewRect.Height() / size.height});
  size = {static_cast<int32_t>(size.width * scale), static_cast<int32_t>(size.height * scale)};
  Object_SetFitWindow(view->titlePage, true);
  Wnd_Move(view->titlePage,
           ZRECT::FromPositionAndSize(viewRect.Center() - ZPOINT{size.width / 2, size.height / 2}, size));
  Wnd_Show(view->titlePage);
  Wnd_SetTimer(view->window, kTitlePageTimer, kShownMilliseconds);
}

void TavView_RemoveTitlePage(tagTAVVIEW* view) {
  Wnd_KillTimer(view->window, kTitlePageTimer);
  Wnd_Destroy(std::exchange(view->titlePage, nullptr));
}

void TavView_LoadHitListColumns(tagTAVVIEW* view) {
  std::vector<tagHITLISTCOLUMN> columns;
  if (const std::optional<std::string> stored = ReadProperty(view->infobase.get(), kColumnsProperty)) {
    common::ByteReader bytes = ReaderOf(*stored);
    while (bytes.Remaining() >= kColumnSize && columns.size() < kMaxColumnsRead)
      columns.push_back(LoadHitListColumn(bytes));
  } else {
    columns.push_back(kDefaultColumn);
  }
  HitList_SetColumns(view->hitList, static_cast<uint32_t>(columns.size()), columns.data());
}

void TavView_StoreHitListColumns(tagTAVVIEW* view) {
  if (view->editing == EditingState::kNever) return;
  std::vector<tagHITLISTCOLUMN> columns(kMaxColumnsStored);
  columns.resize(std::min<size_t>(HitList_GetColumns(view->hitList, kMaxColumnsStored, columns.data()),
                                  kMaxColumnsStored));
  if (StoreColumns(view->infobase.get(), columns) != TAV_OK) {
    Dlg_MessageBox(view->window, uikit::FormatResourceString(msg::kCannotSaveColumns, {Tav_GetErrorA()}),
                   FastString(msg::kSaveColumnLayout), kIconWarning);
  }
}

int32_t StoreDefaultHitListColumn(tagTAV* infobase) {
  return StoreColumns(infobase, {&kDefaultColumn, 1});
}

}  // namespace reader
