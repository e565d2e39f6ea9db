// The initial settings for new views: the tabs with their panes, and the preferences that were set last.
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

// `moduleName` of the reader's own tabs; other tabs belong to extensions. Case doesn't matter.
inline constexpr char kReaderModule[] = "Brevio.Exe";
constexpr size_t kMaxFaceLength = 31;
constexpr int32_t kPlainContentsImage = 149;  // standard arrows instead of special icons for the branches

// The user's preferences. Options that can be turned on or off are 0 or 1.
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
  int32_t viewAfterQuery = 0;  // a value of VIEW_AFTER_QUERY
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
  int32_t style = 2;  // tabs at the bottom
  int32_t shown = 1;

  bool operator==(const tagTABCTL&) const = default;
};

// The built-in tabs. The last four show a single control each.
enum ViewId : int32_t {
  kAllPanesView,
  kResultsView,
  kReadingView,
  kDocumentView,
  kContentsView,
  kHitListView,
  kObjectView
};

// A tab of the view, with its panes.
struct tagINFOBASEVIEW {
  std::string moduleName, viewName;
  int32_t viewId = 0;
  int32_t imageIndex = 0;
  int32_t defaultPane = 0;
  std::vector<uikit::tagSPLITINFO> splits;  // one fewer than there are panes
  // The control in each pane: a KX_CONTROL_ value, or a number that the extension in `moduleName` has
  // defined.
  std::vector<int32_t> panes;

  bool operator==(const tagINFOBASEVIEW&) const = default;
};

struct ZRTAVVIEWMGR {
  tagTABCTL tabs;
  tagPAGEMARGINS margins;
  tagDOCUMENTPRINTOPTIONS printOptions;
  tagINFOBASEPREF preferences;
  std::vector<tagINFOBASEVIEW> views;
};

// Returns the default settings with the reader's seven tabs.
ZRTAVVIEWMGR TavViewMgr_Load();
// Applies all changes between `original` and `current` to `stored`, and returns the result. Other settings
// keep their stored values, because another instance of the reader may have changed them in the meantime.
ZRTAVVIEWMGR TavViewMgr_MergeSettings(const ZRTAVVIEWMGR& current, const ZRTAVVIEWMGR& original,
                                      ZRTAVVIEWMGR stored);
// Returns nullopt if a value is missing, if a layout is invalid, or if no tabs remain. Skips the tabs of
// extensions for which `isLoaded` returns false.
std::optional<ZRTAVVIEWMGR> TavViewMgr_Read(const uikit::Key& key, std::string_view subkey,
                                            const std::function<bool(std::string_view module)>& isLoaded);
bool TavViewMgr_Write(const ZRTAVVIEWMGR& manager, const uikit::Key& key, std::string_view subkey);

// Returns an empty string if this isn't one of the reader's own tabs.
std::string GetDefaultViewName(int32_t viewId);

}  // namespace reader
