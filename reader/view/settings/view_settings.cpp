// These settings are stored under the subkey that is passed to `TavViewMgr_Read`:
//
//   Preferences      one value for each preference
//   Brevio\1, 2 ...  one key for each tab, with the values ViewName (empty for a built-in name),
//                    ModuleName, ViewID, ImageIndex, NumberOfPanes and DefaultPane, and the subkeys
//                    SplitInfo with Split0 ... ("pane,orientation,position") and PaneInfo with Pane0 ...
#include "reader/view/settings/view_settings.h"

#include <algorithm>
#include <cstdio>

#include "common/ascii_case.h"
#include "reader/view/resources/view.enu.h"
#include "uikit/base/locale_resources.h"
#include "uikit/extension/kx.h"

namespace reader {
namespace {

using uikit::Key;

constexpr size_t kMaxName = 63;
constexpr int32_t kMaxPanes = 5;
constexpr uint32_t kFirstViewNameText = msg::kAllPanes;

// Calls `visit(name, &number)` for every number that is stored in the settings. `manager` may be const.
void VisitNumbers(auto& manager, const auto& visit) {
  // The names are those of the stored values, and `TavViewMgr_Read` rejects settings in which one
  // of them is missing. The order must be the same on each call, since `TavViewMgr_MergeSettings`
  // matches numbers by their position.
  visit("DefTab", &manager.tabs.defaultTab);
  visit("TabStyle", &manager.tabs.style);
  visit("Tabs", &manager.tabs.shown);
  visit("TopMargin", &manager.margins.top);
  visit("BottomMargin", &manager.margins.bottom);
  visit("LeftMargin", &manager.margins.left);
  visit("RightMargin", &manager.margins.right);

  auto& print = manager.printOptions;
  visit("HiliteHits", &print.options);
  visit("Headings", &print.path);
  visit("PenAttribute", &print.highlighters);
  visit("LinkAttribute", &print.links);
  visit("FieldAttribute", &print.fields);
  visit("PrintHiddenText", &print.hidden);
  visit("PageBreaks", &print.pageBreaks);
  visit("MarginalNotes", &print.notes);
  visit("PopupLinks", &print.popups);
  visit("HeadingSize", &print.pathFontSize);
  visit("PrintColumns", &print.columns);
  visit("PrintTOCInteract", &print.reserved);

  using P = tagINFOBASEPREF;
  // Pointers to members let one table serve any manager: each visit gets the address of the field
  // inside the preferences of the manager that was passed in.
  static constexpr std::pair<const char*, int32_t P::*> kPreferences[] = {
      {"Zoom", &P::zoom},
      {"Units", &P::units},
      {"Ruler", &P::ruler},
      {"DocumentVScroll", &P::documentVScroll},
      {"DocumentHScroll", &P::documentHScroll},
      {"ContentsVScroll", &P::contentsVScroll},
      {"ContentsHScroll", &P::contentsHScroll},
      {"HitListVScroll", &P::hitListVScroll},
      {"HitListApplyPictureString", &P::hitListApplyPictureString},
      {"ObjectVScroll", &P::objectVScroll},
      {"ObjectHScroll", &P::objectHScroll},
      {"SyncDocumentToContents", &P::syncDocumentToContents},
      {"SyncContentsToDocument", &P::syncContentsToDocument},
      {"SingleClickLinks", &P::singleClickLinks},
      {"HiddenText", &P::hiddenText},
      {"Codes", &P::codes},
      {"UndoLevels", &P::undoLevels},
      {"ExpandableBranches", &P::expandableBranches},
      {"CheckedBranches", &P::checkedBranches},
      {"HeadingsWithHits", &P::headingsWithHits},
      {"QueryResults", &P::queryResults},
      {"SingleClickExpand", &P::singleClickExpand},
      {"ContentsKwic", &P::contentsKwic},
      {"ContentsImageID", &P::contentsImageID},
      {"HitListHeader", &P::hitListHeader},
      {"HitListKwic", &P::hitListKwic},
      {"HitListRankDisplay", &P::hitListRankDisplay},
      {"ObjectFitToWindow", &P::objectFitToWindow},
      {"ObjectZoom", &P::objectZoom},
      {"FontSize", &P::fontSize},
      {"CurrentQuery", &P::currentQuery},
      {"ViewAfterQuery", &P::viewAfterQuery},
      {"ShadowCaption", &P::shadowCaption},
      {"AutoOpenPopups", &P::autoOpenPopups},
  };
  for (const auto& [name, member] : kPreferences) visit(name, &(manager.preferences.*member));
}

// Reads values, and remembers whether any of them was missing or invalid.
class ValueReader {
 public:
  // A missing number is returned as 0, and one outside the 32-bit range is cut by the cast. Both
  // are remembered, so callers can read on and check `IsWhole` once before they use the results.
  int32_t Number(const Key& key, const std::string& name) {
    const std::optional<int64_t> number = key.ReadNumber(name);
    whole_ &= number && *number >= INT32_MIN && *number <= INT32_MAX;
    return static_cast<int32_t>(number.value_or(0));
  }
  // Text that is too long is shortened without counting as invalid. An empty value is valid too;
  // only a missing one is remembered as a failure.
  std::string Text(const Key& key, const std::string& name, size_t longest) {
    const std::optional<std::string> text = key.Read(name);
    whole_ &= text.has_value();
    return text.value_or("").substr(0, longest);
  }
  void Require(bool condition) { whole_ &= condition; }
  bool IsWhole() const { return whole_; }

 private:
  bool whole_ = true;
};

// The view that is returned may be incomplete. The caller has to check `values.IsWhole()` before
// using it.
tagINFOBASEVIEW ReadView(ValueReader& values, const Key& key, std::string module) {
  tagINFOBASEVIEW view{.moduleName = std::move(module),
                       .viewName = values.Text(key, "ViewName", kMaxName),
                       .viewId = values.Number(key, "ViewID"),
                       .imageIndex = values.Number(key, "ImageIndex"),
                       .defaultPane = values.Number(key, "DefaultPane")};
  // An empty name stands for the built-in one, which is looked up at this point, so it follows the
  // language in use now rather than the one in use when the settings were written.
  if (view.viewName.empty()) view.viewName = GetDefaultViewName(view.viewId);
  const int32_t count = values.Number(key, "NumberOfPanes");
  // This also rules out a view without panes: with a count of 0, no default pane can be below the
  // count. With 3 panes, the default may be 0, 1 or 2.
  values.Require(count <= kMaxPanes && view.defaultPane >= 0 && view.defaultPane < count);
  // Stops at the first bad value, so a count that failed the check above is not used to read
  // anything.
  for (int32_t i = 0; i < count && values.IsWhole(); ++i) {
    view.panes.push_back(values.Number(key.GetSubkey("PaneInfo"), "Pane" + std::to_string(i)));
    // There is one split fewer than there are panes: 4 panes come with Split0, Split1 and Split2.
    if (i == count - 1) break;
    const std::string text = values.Text(key.GetSubkey("SplitInfo"), "Split" + std::to_string(i), kMaxName);
    uikit::tagSPLITINFO& split = view.splits.emplace_back();
    // At most nine characters are read for each number, which always fits in an `int`. All three
    // numbers must be present.
    values.Require(
        std::sscanf(text.c_str(), "%9d,%9d,%9d", &split.pane, &split.orientation, &split.position) == 3);
    // Each split adds one pane, so when split i is made, panes 0 to i exist. Split0 can only
    // divide pane 0, while Split2 can divide pane 0, 1 or 2.
    values.Require(split.pane >= 0 && split.pane <= i);
    values.Require(split.orientation == uikit::kSplitHorizontal ||
                   split.orientation == uikit::kSplitVertical);
  }
  return view;
}

bool WriteView(const tagINFOBASEVIEW& view, const Key& key) {
  // A built-in name is stored as empty, which `ReadView` turns back into the name in the current
  // language. Only a name that differs from the built-in one is stored as text.
  const bool hasDefaultName = view.viewName == GetDefaultViewName(view.viewId);
  // The chain stops at the first write that fails, and the loops below are then skipped.
  // "SplitInfo" is created explicitly because a view with one pane has no splits that would be
  // written there.
  bool written = key.Write("ViewName", hasDefaultName ? "" : view.viewName) &&
                 key.Write("ModuleName", view.moduleName) && key.WriteNumber("ViewID", view.viewId) &&
                 key.WriteNumber("ImageIndex", view.imageIndex) &&
                 key.WriteNumber("NumberOfPanes", std::ssize(view.panes)) &&
                 key.WriteNumber("DefaultPane", view.defaultPane) && key.Create("SplitInfo");
  for (size_t i = 0; i < view.splits.size() && written; ++i) {
    const auto [pane, orientation, position] = view.splits[i];
    const std::string text =
        std::to_string(pane) + ',' + std::to_string(orientation) + ',' + std::to_string(position);
    written = key.GetSubkey("SplitInfo").Write("Split" + std::to_string(i), text);
  }
  for (size_t i = 0; i < view.panes.size() && written; ++i) {
    written = key.GetSubkey("PaneInfo").WriteNumber("Pane" + std::to_string(i), view.panes[i]);
  }
  return written;
}

}  // namespace

std::string GetDefaultViewName(int32_t viewId) {
  // The texts must be numbered consecutively in the order of the view ids, starting at
  // `kFirstViewNameText`. An id outside the range has no built-in name and gives an empty string.
  return viewId >= kAllPanesView && viewId <= kObjectView ? uikit::FastString(kFirstViewNameText + viewId)
                                                          : "";
}

ZRTAVVIEWMGR TavViewMgr_Load() {
  ZRTAVVIEWMGR manager{.margins = DEFAULT_PAGE_MARGINS,
                       .printOptions = {.pageBreaks = 1,
                                        .popups = 1,
                                        .pathFontSize = 12,
                                        .pathFontName = "Arial",
                                        .columns = 1,
                                        .unused = sizeof(tagDOCUMENTPRINTOPTIONS),
                                        .reserved = 1}};
  const auto add = [&](ViewId id, std::vector<int32_t> panes, int32_t active,
                       std::vector<uikit::tagSPLITINFO> splits) {
    // The id is passed twice because it also serves as the image index of a built-in view.
    manager.views.push_back(
        {kReaderModule, GetDefaultViewName(id), id, id, active, std::move(splits), std::move(panes)});
  };
  constexpr int32_t kText = KX_CONTROL_DOCUMENT, kContents = KX_CONTROL_CONTENTS,
                    kStrip = KX_CONTROL_REFERENCE, kHits = KX_CONTROL_HITLIST;
  constexpr int32_t kBelow = uikit::kSplitHorizontal, kBeside = uikit::kSplitVertical;
  // The number after the panes is an index into that list, not a control id. Here 3 selects
  // `kText`, and the other views with several panes also start in their text pane. Four panes need
  // three splits, in the order in which they are made.
  add(kAllPanesView, {kContents, kHits, kStrip, kText}, 3,
      {{0, kBelow, 750}, {0, kBeside, 250}, {2, kBelow, 150}});
  add(kResultsView, {kStrip, kText, kHits}, 1, {{0, kBelow, 150}, {1, kBelow, 750}});
  add(kReadingView, {kContents, kStrip, kText}, 2, {{0, kBeside, 250}, {1, kBelow, 150}});
  add(kDocumentView, {kStrip, kText}, 1, {{0, kBelow, 150}});
  add(kContentsView, {kContents}, 0, {});
  add(kHitListView, {kHits}, 0, {});
  add(kObjectView, {KX_CONTROL_OBJECT}, 0, {});
  return manager;
}

std::optional<ZRTAVVIEWMGR> TavViewMgr_Read(const Key& key, std::string_view subkey,
                                            const std::function<bool(std::string_view module)>& isLoaded) {
  // No defaults for margins or printing are set here, because each number is read from the key and
  // a missing one makes the whole result unusable.
  ZRTAVVIEWMGR manager{.printOptions = {.unused = sizeof(tagDOCUMENTPRINTOPTIONS)}};
  ValueReader values;
  const Key preferences = key.GetSubkey(subkey).GetSubkey("Preferences");
  VisitNumbers(manager, [&](const char* name, auto* number) { *number = values.Number(preferences, name); });
  // `copy` adds no terminator, so a name shorter than the array relies on the array having started
  // out as zeros.
  values.Text(preferences, "HeadingFont", kMaxFaceLength)
      .copy(manager.printOptions.pathFontName, kMaxFaceLength);
  manager.preferences.fontName = values.Text(preferences, "FontName", kMaxFaceLength);

  // Tabs are numbered from 1 without gaps. The first number that has no key ends the list, so a
  // tab stored after a gap would not be found.
  for (int number = 1; values.IsWhole(); ++number) {
    const std::optional<Key> view = key.GetSubkey(subkey).GetSubkey("Brevio").Open(std::to_string(number));
    if (!view) break;
    const std::string module = values.Text(*view, "ModuleName", kMaxName);
    // The reader's own module matches in any case and gets the standard spelling. A view of
    // another module is left out if that module isn't loaded; its remaining values aren't read, so
    // they can't make the settings invalid.
    if (common::EqualIgnoringAsciiCase(module, kReaderModule)) {
      manager.views.push_back(ReadView(values, *view, kReaderModule));
    } else if (isLoaded(module)) {
      manager.views.push_back(ReadView(values, *view, module));
    }
  }
  // One bad value discards everything, including the tabs that were read correctly. Settings
  // without a usable tab are rejected as well.
  if (!values.IsWhole() || manager.views.empty()) return std::nullopt;
  return manager;
}

// Merges three versions: a setting that differs between `current` and `original` was changed here
// and wins, and the others keep the value in `stored`. With an original zoom of 100 and a stored
// one of 90, a current zoom of 120 gives 120, while a current zoom of 100 gives 90.
ZRTAVVIEWMGR TavViewMgr_MergeSettings(const ZRTAVVIEWMGR& current, const ZRTAVVIEWMGR& original,
                                      ZRTAVVIEWMGR stored) {
  const auto numbersOf = [](const ZRTAVVIEWMGR& manager) {
    std::vector<int64_t> numbers;
    VisitNumbers(manager, [&](const char*, const auto* number) { numbers.push_back(*number); });
    return numbers;
  };
  const std::vector<int64_t> ours = numbersOf(current), former = numbersOf(original);
  size_t at = 0;
  VisitNumbers(stored, [&](const char*, auto* number) {
    // `at` advances for each number, changed or not, to stay in step with the two lists. The cast
    // returns the value to the type of its field.
    if (ours[at] != former[at]) *number = static_cast<std::remove_pointer_t<decltype(number)>>(ours[at]);
    ++at;
  });
  // Must be a reference: it keeps the array type, so the copy below transfers the whole array.
  auto& font = current.printOptions.pathFontName;
  if (std::string_view(font, kMaxFaceLength) !=
      std::string_view(original.printOptions.pathFontName, kMaxFaceLength))
    std::ranges::copy(font, stored.printOptions.pathFontName);
  if (current.preferences.fontName != original.preferences.fontName)
    stored.preferences.fontName = current.preferences.fontName;
  // Tabs are merged as a whole. A change to one of them replaces the entire stored list.
  if (current.views != original.views) stored.views = current.views;
  return stored;
}

bool TavViewMgr_Write(const ZRTAVVIEWMGR& manager, const Key& key, std::string_view subkey) {
  // Everything is deleted first. If 7 tabs were stored and 3 are written, keys 4 to 7 would
  // otherwise remain, and `TavViewMgr_Read` would read them as tabs.
  key.Delete(subkey);
  const Key preferences = key.GetSubkey(subkey).GetSubkey("Preferences");
  const std::string_view headingFont(manager.printOptions.pathFontName, kMaxFaceLength);
  // The name ends at the first null character. If there is none, `find` returns `npos` and the
  // full length is written.
  bool written = preferences.Write("HeadingFont", headingFont.substr(0, headingFont.find('\0'))) &&
                 preferences.Write("FontName", manager.preferences.fontName);
  VisitNumbers(manager, [&](const char* name, const auto* number) {
    // The visit can't be ended early, so after a failure the remaining numbers are passed over
    // without being written.
    written = written && preferences.WriteNumber(name, static_cast<int32_t>(*number));
  });
  for (size_t i = 0; i < manager.views.size() && written; ++i) {
    // Keys start at 1, where `TavViewMgr_Read` begins to look.
    written = WriteView(manager.views[i],
                        key.GetSubkey(subkey).GetSubkey("Brevio").GetSubkey(std::to_string(i + 1)));
  }
  return written;
}

}  // namespace reader
