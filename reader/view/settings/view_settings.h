// What every new view starts from: its tabs with their panes, and the preferences that were used last.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "controls/document.h"
#include "uikit/base/key.h"
#include "uikit/panes/panes.h"

namespace reader {

// As the module of a tab, in any case: the reader itself.
inline constexpr char kReaderModule[] = "Brevio.Exe";
constexpr size_t kMaxFaceLength = 31;
constexpr int32_t kPlainContentsImage = 149;  // the style's arrows

// Its switches are 0 or 1.
struct tagINFOBASEPREF {
  int32_t zoom = 100;
  int32_t units = 0;
  int32_t ruler = 0;
  int32_t documentVScroll = 1, documentHScroll = 0;
  int32_t contentsVScroll = 1, contentsHScroll = 0;
  int32_t hitListVScroll = 1;
  int32_t objectVScroll = 0, objectHScroll = 0;
  int32_t syncDocumentToContents = 0, syncContentsToDocument = 1;
  int32_t singleClickLinks = 1;
  int32_t hiddenText = 0, codes = 0;
  int32_t undoLevels = 25;
  int32_t expandableBranches = 1, checkedBranches = 1, headingsWithHits = 0, queryResults = 0;
  int32_t singleClickExpand = 1;
  int32_t contentsKwic = 0;
  int32_t contentsImageID = kPlainContentsImage;
  int32_t hitListHeader = 1, hitListKwic = 5, hitListRankDisplay = 0;
  int32_t objectFitToWindow = 0, objectZoom = 100;
  std::string fontName = "Arial";
  int32_t fontSize = 9;
  int32_t currentQuery = 0;
  int32_t viewAfterQuery = 0;  // VIEW_AFTER_QUERY
  int32_t shadowCaption = 1;
  int32_t autoOpenPopups = 1;
  int32_t hitListApplyPictureString = 0;

  bool operator==(const tagINFOBASEPREF&) const = default;
};

enum VIEW_AFTER_QUERY : int32_t {
  kAfterQueryKeepView,
  kAfterQueryRecordsWithHits,
  kAfterQueryPartitionsWithHits
};

struct tagTABCTL {
  int32_t defaultTab = 0;
  int32_t style = 2;  // at the bottom
  int32_t shown = 1;

  bool operator==(const tagTABCTL&) const = default;
};

// The reader's own tabs. The last four show one control alone.
enum ViewId : int32_t {
  kAllPanesView,
  kResultsView,
  kReadingView,
  kDocumentView,
  kContentsView,
  kHitListView,
  kObjectView
};

// One tab.
struct tagINFOBASEVIEW {
  std::string moduleName, viewName;
  int32_t viewId = 0;
  int32_t imageIndex = 0;
  int32_t defaultPane = 0;
  std::vector<uikit::tagSPLITINFO> splits;  // one less than panes
  std::vector<int32_t> panes;               // KX_CONTROL_DOCUMENT and its kin; others are the module's

  bool operator==(const tagINFOBASEVIEW&) const = default;
};

struct ZRTAVVIEWMGR {
  tagTABCTL tabs;
  tagPAGEMARGINS margins;
  tagDOCUMENTPRINTOPTIONS printOptions;
  tagINFOBASEPREF preferences;
  std::vector<tagINFOBASEVIEW> views;
};

// The defaults, with the reader's seven tabs.
ZRTAVVIEWMGR TavViewMgr_Load();
// What is stored, with that in which `now` differs from `before`: another reader may have changed the rest.
ZRTAVVIEWMGR TavViewMgr_Merge(const ZRTAVVIEWMGR& current, const ZRTAVVIEWMGR& original, ZRTAVVIEWMGR stored);
// None when a value is missing, a layout is impossible or no tab remains. The tabs of other modules are left
// out unless `isLoaded` knows them.
std::optional<ZRTAVVIEWMGR> TavViewMgr_Read(const uikit::Key& key, std::string_view subkey,
                                            const std::function<bool(std::string_view module)>& isLoaded);
bool TavViewMgr_Write(const ZRTAVVIEWMGR& manager, const uikit::Key& key, std::string_view subkey);

// Empty for an id that is not the reader's.
std::string GetDefaultViewName(int32_t viewId);

}  // namespace reader
