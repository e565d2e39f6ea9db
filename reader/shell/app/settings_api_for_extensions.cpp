/*
 * Lets extensions read and change the settings of a view and of the frame. A request for a view is
 * looked up in two tables: in one, the argument is the new value itself, in the other it points to
 * a struct that is filled or applied. Structs that consist mainly of numbers are copied word by
 * word along a list of settings, so a list and its struct must change together. The settings of
 * the frame need no view and no table, as two functions copy them from and to the global frame
 * state.
 */
#include "reader/shell/app/settings_api_for_extensions.h"

#include <bit>

#include "reader/shell/dialogs/fixed_size_string_conversion.h"
#include "reader/shell/dialogs/reader_option_accessors.h"

namespace reader::shell {
namespace {

struct SingleValue {
  int32_t request;
  Setting setting;
};
// These requests only set a value. Some settings, such as `kZoom`, are also in the lists below, so
// they can be changed alone or with a whole struct.
constexpr SingleValue kSingleValues[] = {
    {KXM_SET_SYNC_DOCUMENT, kSyncDocument},
    {KXM_SET_SYNC_CONTENTS, kSyncContents},
    {KXM_SET_SINGLE_CLICK_LINKS, kSingleClickLinks},
    {KXM_SET_OBJECT_FIT, kObjectFit},
    {KXM_SET_SINGLE_CLICK_EXPAND, kSingleClickExpand},
    {KXM_SET_CONTENTS_KWIC, kContentsKwic},
    {KXM_SET_HITLIST_KWIC, kHitListKwic},
    {KXM_SET_OBJECT_ZOOM, kObjectZoom},
    {KXM_SET_ZOOM, kZoom},
    {KXM_SHOW_RULER, kRuler},
    {KXM_SHOW_CODES, kCodes},
    {KXM_SHOW_HIDDEN, kHiddenText},
    {KXM_SHOW_HITLIST_HEADER, kHitListHeader},
    {KXM_SHOW_HEADINGS_WITH_HITS, kHeadingsWithHits},
    {KXM_SHOW_EXPANDABLE_BRANCHES, kExpandableBranches},
    {KXM_SHOW_QUERY_RESULTS, kQueryResults},
    {KXM_SET_RANK_DISPLAY, kRankDisplay},
};

// Extensions read and change several settings at once by passing a struct. These lists contain the settings
// in the order of the members in each struct. The first member, which isn't listed, is the size.
constexpr Setting kViewWords[] = {kTabStyle,         kTabs,           kZoom,          kUnits,
                                  kShowCurrentQuery, kViewAfterQuery, kShadowCaption, kAutoOpenPopups};
// The position decides which member a setting belongs to: `kRuler` is the word after the size, at
// byte 4, and `kUndoLevels` is the eighth, at byte 32. Inserting a setting in the middle would
// shift all that follow.
constexpr Setting kDocumentWords[] = {kRuler,
                                      kScrollBarSetting<KX_CONTROL_DOCUMENT, true>,
                                      kScrollBarSetting<KX_CONTROL_DOCUMENT, false>,
                                      kSyncDocument,
                                      kSingleClickLinks,
                                      kHiddenText,
                                      kCodes,
                                      kUndoLevels};
constexpr Setting kContentsWords[] = {kScrollBarSetting<KX_CONTROL_CONTENTS, true>,
                                      kScrollBarSetting<KX_CONTROL_CONTENTS, false>,
                                      kSyncContents,
                                      kExpandableBranches,
                                      kCheckedBranches,
                                      kHeadingsWithHits,
                                      kQueryResults,
                                      kSingleClickExpand,
                                      kContentsKwic,
                                      kContentsImages};
constexpr Setting kHitListWords[] = {kScrollBarSetting<KX_CONTROL_HITLIST, true>, kHitListHeader,
                                     kHitListKwic, kRankDisplay};
constexpr Setting kObjectWords[] = {kScrollBarSetting<KX_CONTROL_OBJECT, true>,
                                    kScrollBarSetting<KX_CONTROL_OBJECT, false>, kObjectFit, kObjectZoom};

// `word` starts at the size and is advanced before each access, so the size is never overwritten.
// The struct must have one word more than the list, such as 5 for `kHitListWords`. As the list is
// a template argument, each instance has the plain signature that `RecordRequest::run` needs.
template <const auto& Settings>
void GetWords(ZWND view, void* record) {
  for (auto* word = static_cast<int32_t*>(record); const Setting& setting : Settings)
    *++word = setting.get(view);
}

template <const auto& Settings>
void SetWords(ZWND view, void* record) {
  for (auto* word = static_cast<int32_t*>(record); const Setting& setting : Settings)
    setting.set(view, *++word);
}

void GetViewSettings(ZWND view, void* record) {
  GetWords<kViewWords>(view, record);
  const ViewFont font = TavView_GetFont(view);
  SetFixedText(static_cast<tagKXVIEWSETTINGS*>(record)->fontFace, font.face);
  static_cast<tagKXVIEWSETTINGS*>(record)->fontSize = font.points;
}

void SetViewSettings(ZWND view, void* record) {
  SetWords<kViewWords>(view, record);
  const auto& newSettings = *static_cast<tagKXVIEWSETTINGS*>(record);
  // A size of 0 or less keeps the current one: with a font of 12 points, a struct with size 0
  // changes only the face.
  TavView_SetFont(view, {GetFixedText(newSettings.fontFace),
                         newSettings.fontSize > 0 ? newSettings.fontSize : TavView_GetFont(view).points});
}

struct RecordRequest {
  int32_t request;
  void (*run)(ZWND view, void* record);
};
constexpr RecordRequest kRecordRequests[] = {
    {KXM_GET_PRINT_OPTIONS,
     [](ZWND view, void* record) {
       *static_cast<tagDOCUMENTPRINTOPTIONS*>(record) = TavView_GetPrintOptions(view);
     }},
    {KXM_SET_PRINT_OPTIONS,
     [](ZWND view, void* record) {
       TavView_SetPrintOptions(view, *static_cast<tagDOCUMENTPRINTOPTIONS*>(record));
     }},
    {KXM_GET_MARGINS,
     [](ZWND view, void* record) {
       *static_cast<tagKXRECT*>(record) = std::bit_cast<tagKXRECT>(TavView_GetPageMargins(view));
     }},
    {KXM_SET_MARGINS,
     [](ZWND view, void* record) {
       // The members are matched by their position, not by name. `std::bit_cast` doesn't compile
       // if the two structs differ in size.
       TavView_SetPageMargins(view, std::bit_cast<tagPAGEMARGINS>(*static_cast<tagKXRECT*>(record)));
     }},
    {KXM_GET_VIEW_SETTINGS, GetViewSettings},
    {KXM_SET_VIEW_SETTINGS, SetViewSettings},
    {KXM_GET_DOCUMENT_SETTINGS, GetWords<kDocumentWords>},
    {KXM_SET_DOCUMENT_SETTINGS, SetWords<kDocumentWords>},
    {KXM_GET_CONTENTS_SETTINGS, GetWords<kContentsWords>},
    {KXM_SET_CONTENTS_SETTINGS, SetWords<kContentsWords>},
    {KXM_GET_HITLIST_SETTINGS, GetWords<kHitListWords>},
    {KXM_SET_HITLIST_SETTINGS, SetWords<kHitListWords>},
    {KXM_GET_OBJECT_SETTINGS, GetWords<kObjectWords>},
    {KXM_SET_OBJECT_SETTINGS, SetWords<kObjectWords>},
};

// Keeps a path that was cut to fit the field when an extension hands it back unchanged. In a field
// of 8 characters, "/usr/bin/web" is read as "/usr/bi"; this equals the first 7 characters of the
// path, so the full path stays.
void UpdatePath(std::span<const char> field, std::string* path) {
  if (GetFixedText(field) != path->substr(0, field.size() - 1)) *path = GetFixedText(field);
}

}  // namespace

void GetFrameSettings(tagKXFRAMESETTINGS& record) {
  const tagFRAMEPREF& preferences = GetFrameState().settings.preferences;
  // The right side is evaluated before the assignment, so the size given by the caller survives.
  // The assignment replaces the whole struct, so the two texts must be filled in after it.
  record = {record.size,
            GetFrameState().settings.recentFiles.GetSize(),
            preferences.queryDialog.height,
            preferences.queryDialog.width,
            preferences.recycleView,
            preferences.showShortCuts,
            preferences.showStatusBar,
            preferences.showToolTips,
            preferences.showWelcomeDialog};
  SetFixedText(record.webBrowser, preferences.webBrowser);
  SetFixedText(record.infobaseDirectory, preferences.infobaseDirectory);
}

void SetFrameSettings(const tagKXFRAMESETTINGS& record) {
  tagFRAMEPREF& preferences = GetFrameState().settings.preferences;
  GetFrameState().settings.recentFiles.SetSize(record.recentFiles);
  preferences.queryDialog = {record.queryDialogWidth, record.queryDialogHeight};
  preferences.recycleView = record.recycleView;
  preferences.showShortCuts = record.shortCuts;
  Frame_ShowStatusBar(record.statusBar);
  preferences.showToolTips = record.toolTips;
  preferences.showWelcomeDialog = record.welcome;
  UpdatePath(record.webBrowser, &preferences.webBrowser);
  UpdatePath(record.infobaseDirectory, &preferences.infobaseDirectory);
}

bool IsViewSettingsRequest(int32_t request) {
  return std::ranges::count(kSingleValues, request, &SingleValue::request) ||
         std::ranges::count(kRecordRequests, request, &RecordRequest::request);
}

bool DoViewSettingsRequest(int32_t request, ZWND view, intptr_t argument) {
  if (const auto single = std::ranges::find(kSingleValues, request, &SingleValue::request);
      single != std::end(kSingleValues)) {
    single->setting.set(view, static_cast<int32_t>(argument));
    return true;
  }
  const auto known = std::ranges::find(kRecordRequests, request, &RecordRequest::request);
  // Only requests with a struct reject 0, which would be a null pointer here. For a single value,
  // handled above, 0 is an ordinary argument.
  if (known == std::end(kRecordRequests) || argument == 0) return false;
  known->run(view, reinterpret_cast<void*>(argument));
  return true;
}

}  // namespace reader::shell
