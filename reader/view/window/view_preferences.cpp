// The preferences of a view. When a preference is changed in any view, the new value is also used for views
// that are opened later.
#include <algorithm>
#include <cmath>

#include "controls/contents.h"
#include "controls/hit_list.h"
#include "controls/picture_and_object_pane.h"
#include "controls/reference.h"
#include "controls/ruler.h"
#include "platform/desk/picture.h"
#include "platform/desk/resources.h"
#include "platform/desk/window.h"
#include "reader/view/window/view_window.h"
#include "uikit/base/locale_resources.h"

namespace reader {
namespace {

using namespace desk;
using P = tagINFOBASEPREF;
using V = tagTAVVIEW;

// Keeps the preferences of a view in step in three places: the view's own copy, the controls that
// show their effect, and the defaults that new views start from. The accessors made by the
// PREFERENCE macro go through Get and Set, which look up limits and callbacks in a table. Set
// clamps, stores, applies and then updates the defaults, while Get first picks up a value that has
// changed in the control. Fonts, print options and margins follow paths of their own further down.
// A view must have its window data and its controls before its preferences are applied.
struct Preference {
  int32_t P::*value;
  // Brings the controls in line with the value. If it is null, the value is stored and nothing
  // else happens.
  void (*apply)(V* view, int32_t value) = nullptr;
  // Reads the current value from the control, because the user may have changed it there.
  int32_t (*read)(const V* view) = nullptr;
  // Both limits are inclusive. With the default limits, clamping leaves every number as it is.
  int32_t minValue = INT32_MIN, maxValue = INT32_MAX;
};

// Defines a preference that is stored in a control. The value is set only if it has changed, because setting
// it can collapse the tree or change the scroll position.
template <ZWND V::*control, auto get, auto set>
constexpr Preference StoredInControl(int32_t P::*value, int32_t minValue = 0, int32_t maxValue = 1) {
  // The control and its functions are template arguments, so neither lambda captures anything.
  // Only such lambdas convert to the plain function pointers in Preference.
  const auto apply = [](V* view, int32_t wanted) {
    // If the control reports -1 and 1 is wanted, the absolute value is 1 and set isn't called.
    // Without std::abs, an option that is already on would be set again.
    if (std::abs(static_cast<int32_t>(get(view->*control))) != wanted) set(view->*control, wanted);
  };
  // Some controls return -1 for an option that is on.
  const auto read = [](const V* view) { return std::abs(static_cast<int32_t>(get(view->*control))); };
  return {value, apply, read, minValue, maxValue};
}

// The object pane is left out, because it has a zoom of its own in objectZoom.
void ApplyZoom(V* view, int32_t percent) {
  Document_SetZoom(view->document, percent);
  Contents_SetZoom(view->contents, percent);
  Reference_SetZoom(view->reference, percent);
  HitList_SetZoom(view->hitList, percent);
  Ruler_SetZoom(view->ruler, percent);
}

// If the resources have no picture with this number, neither branch runs and the contents keep the
// image they have.
void ApplyContentsImage(V* view, int32_t number) {
  constexpr ZCOLOR kMagenta = 0xFF00FF;
  if (number == kPlainContentsImage) {
    Contents_SetImage(view->contents, nullptr, kNoColor);
  } else if (const Picture picture = Res_Picture(uikit::g_hinstResource->GetHandle(), number)) {
    Contents_SetImage(view->contents, &picture, kMagenta);
  }
}

// TavView_ApplyPreferences works through the rows from top to bottom, and Find takes the first row
// with a matching member, so a second row for the same member would never be found. Rows made by
// StoredInControl accept 0 to 1 unless they give other limits, so a 5 for hiddenText becomes 1.
constexpr Preference kPreferences[] = {
    {&P::zoom, ApplyZoom, nullptr, kMinZoom, kMaxZoom},
    {&P::units, [](V* view, int32_t units) { Ruler_SetUnits(view->ruler, units); }},
    {&P::contentsImageID, ApplyContentsImage},
    {&P::shadowCaption, [](V* view, int32_t) { TavView_SetWindowCaption(view); }},
    {&P::currentQuery, [](V*, int32_t show) { QueryDlg_SetShowPreviousQuery(show); },
     [](const V*) -> int32_t { return QueryDlg_GetShowPreviousQuery() != 0; }},
    StoredInControl<&V::document, Document_GetShowHidden, Document_SetShowHidden>(&P::hiddenText),
    StoredInControl<&V::document, Document_GetShowCodes, Document_SetShowCodes>(&P::codes),
    StoredInControl<&V::document, Document_GetUndoLevels, Document_SetUndoLevels>(&P::undoLevels, 0,
                                                                                  INT32_MAX),
    StoredInControl<&V::contents, Contents_GetShowPlusMinus, Contents_SetShowPlusMinus>(
        &P::expandableBranches),
    StoredInControl<&V::contents, Contents_GetShowCheckedBranches, Contents_SetShowCheckedBranches>(
        &P::checkedBranches),
    StoredInControl<&V::contents, Contents_GetShowHeadingsWithHits, Contents_SetShowHeadingsWithHits>(
        &P::headingsWithHits),
    StoredInControl<&V::contents, Contents_GetShowQueryResults, Contents_SetShowQueryResults>(
        &P::queryResults),
    StoredInControl<&V::contents, Contents_GetSingleClickExpand, Contents_SetSingleClickExpand>(
        &P::singleClickExpand),
    StoredInControl<&V::contents, Contents_GetKwic, Contents_SetKwic>(&P::contentsKwic, 0, kMaxKwic),
    StoredInControl<&V::hitList, HitList_GetShowHeader, HitList_SetShowHeader>(&P::hitListHeader),
    StoredInControl<&V::hitList, HitList_GetKwic, HitList_SetKwic>(&P::hitListKwic, 0, kMaxKwic),
    StoredInControl<&V::hitList, HitList_GetRankDisplay, HitList_SetRankDisplay>(&P::hitListRankDisplay, 0,
                                                                                 INT32_MAX),
    StoredInControl<&V::hitList, HitList_GetApplyPictureString, HitList_SetApplyPictureString>(
        &P::hitListApplyPictureString),
    // Not read from the control, because links can fit an object to the pane regardless of this preference.
    {&P::objectFitToWindow, [](V* view, int32_t fits) { Object_SetFitWindow(view->object, fits); }},
    StoredInControl<&V::object, Object_GetZoom, Object_SetZoom>(&P::objectZoom, kMinZoom, kMaxObjectZoom),
};

// Preferences that aren't in the table don't affect any control, and are only stored.
Preference Find(int32_t P::*value) {
  // Compares pointers to members, so a preference is identified by its field and needs no separate
  // ID.
  const auto found = std::ranges::find(kPreferences, value, &Preference::value);
  // The fallback has no callbacks and no limits. For viewAfterQuery, for example, Get returns the
  // stored number and Set stores any number unchanged.
  return found == std::end(kPreferences) ? Preference{value} : *found;
}

// Returns 0 if the window isn't a view, which callers can't tell from a stored 0.
int32_t Get(ZWND window, int32_t P::*value) {
  V* view = TavView_GetViewData(window);
  if (!view) return 0;
  const auto read = Find(value).read;
  // Without a read callback, the stored value is compared with itself, so the block is skipped.
  if (const int32_t now = read ? read(view) : view->preferences.*value; now != view->preferences.*value) {
    view->preferences.*value = now;
    // A change that the user made in the control counts like a call of the setter, so later views
    // get it, too. This happens only when somebody asks for the value.
    TavView_SetDefaultPreference(view, value);
  }
  return view->preferences.*value;
}

// Does nothing if the window isn't a view.
void Set(ZWND window, int32_t P::*value, int32_t wanted) {
  V* view = TavView_GetViewData(window);
  if (!view) return;
  const Preference preference = Find(value);
  // The value is stored before apply is called, because the shadowCaption callback ignores its
  // argument and passes on only the view. The callbacks also receive the clamped value, not the
  // wanted one.
  view->preferences.*value = std::clamp(wanted, preference.minValue, preference.maxValue);
  if (preference.apply) preference.apply(view, view->preferences.*value);
  TavView_SetDefaultPreference(view, value);
}

}  // namespace

// Defines a getter and a setter for one int32_t member of the preferences. For bool, true is
// stored as 1, and any stored value other than 0 is returned as true.
#define PREFERENCE(Type, Getter, Setter, member)     \
  Type Getter(ZWND view) {                           \
    return static_cast<Type>(Get(view, &P::member)); \
  }                                                  \
  void Setter(ZWND view, Type value) {               \
    Set(view, &P::member, value);                    \
  }

// A member that is listed here but has no row in kPreferences is still stored and passed on to
// later views. A control follows it only if it has a row with an apply callback.
PREFERENCE(int32_t, TavView_GetZoom, TavView_SetZoom, zoom)
PREFERENCE(int32_t, TavView_GetUnits, TavView_SetUnits, units)
PREFERENCE(bool, TavView_GetShowCurrentQuery, TavView_SetShowCurrentQuery, currentQuery)
PREFERENCE(bool, TavView_GetShadowCaption, TavView_SetShadowCaption, shadowCaption)
PREFERENCE(bool, TavView_GetAutoOpenPopups, TavView_SetAutoOpenPopups, autoOpenPopups)
PREFERENCE(bool, TavView_GetSyncDocumentToContents, TavView_SetSyncDocumentToContents, syncDocumentToContents)
PREFERENCE(bool, TavView_GetSingleClickLinks, TavView_SetSingleClickLinks, singleClickLinks)
PREFERENCE(bool, TavView_IsHiddenTextVisible, TavView_ShowHiddenText, hiddenText)
PREFERENCE(bool, TavView_AreCodesVisible, TavView_ShowCodes, codes)
PREFERENCE(int32_t, TavView_GetUndoLevels, TavView_SetUndoLevels, undoLevels)
PREFERENCE(bool, TavView_GetSyncContentsToDocument, TavView_SetSyncContentsToDocument, syncContentsToDocument)
PREFERENCE(bool, TavView_AreExpandableBranchesVisible, TavView_ShowExpandableBranches, expandableBranches)
PREFERENCE(bool, TavView_AreCheckedBranchesVisible, TavView_ShowCheckedBranches, checkedBranches)
PREFERENCE(bool, TavView_AreHeadingsWithHitsVisible, TavView_ShowHeadingsWithHits, headingsWithHits)
PREFERENCE(bool, TavView_AreQueryResultsVisible, TavView_ShowQueryResults, queryResults)
PREFERENCE(bool, TavView_GetSingleClickExpand, TavView_SetSingleClickExpand, singleClickExpand)
PREFERENCE(int32_t, TavView_GetContentsKwic, TavView_SetContentsKwic, contentsKwic)
PREFERENCE(int32_t, TavView_GetContentsImageID, TavView_SetContentsImageID, contentsImageID)
PREFERENCE(bool, TavView_IsHitListHeaderVisible, TavView_ShowHitListHeader, hitListHeader)
PREFERENCE(int32_t, TavView_GetHitListKwic, TavView_SetHitListKwic, hitListKwic)
PREFERENCE(int32_t, TavView_GetHitListRankDisplay, TavView_SetHitListRankDisplay, hitListRankDisplay)
PREFERENCE(bool, TavView_GetHitlistApplyPictureString, TavView_SetApplyPictureString,
           hitListApplyPictureString)
PREFERENCE(bool, TavView_GetObjectFitToWindow, TavView_SetObjectFitToWindow, objectFitToWindow)
PREFERENCE(int32_t, TavView_GetObjectZoom, TavView_SetObjectZoom, objectZoom)

int32_t TavView_GetViewAfterQuery(ZWND window) {
  return Get(window, &P::viewAfterQuery);
}

void TavView_SetViewAfterQuery(ZWND window, int32_t mode) {
  // The old mode must be read before Set overwrites it. Only a change away from a mode that could
  // hide text needs the step below.
  const bool hidText = TavView_GetViewAfterQuery(window) != kAfterQueryKeepView;
  Set(window, &P::viewAfterQuery, mode);
  // From now on, queries don't change which records are shown. So if text without hits is still hidden, show
  // it again. Otherwise, it would remain hidden after the next queries, too.
  const V* view = TavView_GetViewData(window);
  // The view is checked again here, because the getter and Set accept windows that aren't views
  // without reporting it.
  if (hidText && mode == kAfterQueryKeepView && view && ShowsHitsOnly(view->document))
    TavView_ViewRecords(window, kViewAllRecords);
}

// While a view is being created, isBuilt is false and the defaults stay as they are. So applying
// the preferences to a new view, or abandoning it halfway, doesn't change what later views start
// with.
void TavView_SetDefaultPreference(const tagTAVVIEW* view, int32_t tagINFOBASEPREF::*preference) {
  if (view->isBuilt) GetViewDefaults().preferences.*preference = view->preferences.*preference;
}

// Needs the controls and the window data of the view, because Set finds the view through its
// window. Going through Set also clamps the values that the view has copied from the defaults.
void TavView_ApplyPreferences(tagTAVVIEW* view) {
  for (const Preference& preference : kPreferences)
    Set(view->window, preference.value, view->preferences.*preference.value);
  // Scroll bars and the ruler have no row in the table, so they are shown or hidden separately.
  for (const ScrollBarKind& bar : kScrollBarKinds) {
    TavView_ShowScrollBar(view->window, view->*bar.control, bar.vertical, view->preferences.*bar.shown);
  }
  TavView_ShowRuler(view->window, view->preferences.ruler);
}

// Belongs to this view alone: the popup hit is neither a preference nor copied to the defaults.
int32_t TavView_GetPopupHit(ZWND window) {
  const V* view = TavView_GetViewData(window);
  return view ? view->popupHit : kNoPopupHit;
}

void TavView_SetPopupHit(ZWND window, int32_t hit) {
  if (V* view = TavView_GetViewData(window)) view->popupHit = hit;
}

// --- Fonts ---

void TavView_ApplyFont(tagTAVVIEW* view) {
  // Only the size used for drawing is limited. The stored size remains as it was set, and
  // TavView_GetFont returns it unchanged.
  const int32_t points = std::clamp(view->preferences.fontSize, kMinFontSize, kMaxFontSize);
  // A font that comes with the infobase takes precedence over the one in the preferences.
  const Font font = view->infobaseFont.value_or(Font({view->preferences.fontName, PointsToPixels(points)}));
  for (const ZWND control : {view->contents, view->hitList, view->reference}) Wnd_SetFont(control, font);
}

ViewFont TavView_GetFont(ZWND window) {
  const V* view = TavView_GetViewData(window);
  return view ? ViewFont{view->preferences.fontName, view->preferences.fontSize} : ViewFont{};
}

// While the view has an infobase font, the new font is stored and becomes the default, but the
// panes keep the infobase font.
void TavView_SetFont(ZWND window, const ViewFont& font) {
  V* view = TavView_GetViewData(window);
  if (!view) return;
  // Cuts off longer names at kMaxFaceLength characters. The defaults below are copied from the
  // view, so they get the shortened name, too.
  view->preferences.fontName = font.face.substr(0, kMaxFaceLength);
  view->preferences.fontSize = font.points;
  TavView_ApplyFont(view);
  // Written directly, because TavView_SetDefaultPreference takes only int32_t members. Unlike
  // there, isBuilt isn't checked.
  GetViewDefaults().preferences.fontName = view->preferences.fontName;
  GetViewDefaults().preferences.fontSize = view->preferences.fontSize;
}

// Returns nullopt both for a window that isn't a view and for a view without a font of its own.
std::optional<ViewFont> TavView_GetInfobaseFont(ZWND window) {
  const V* view = TavView_GetViewData(window);
  if (!view || !view->infobaseFont) return std::nullopt;
  const FontSpec font = view->infobaseFont->GetSpec();
  // Reverses the conversion in TavView_ApplyFont by dividing by the pixels in one point. If a
  // point is 1.333 pixels, a size of 16 gives 12. Rounding absorbs the small error of the
  // division.
  return ViewFont{font.face, static_cast<int32_t>(std::lround(font.size / PointsToPixels(1)))};
}

// --- Printing ---

// The print options and the margins are the same in all views, but each control has a copy of them. The copy
// is updated before the view prints.

tagDOCUMENTPRINTOPTIONS TavView_GetPrintOptions(ZWND) {
  return GetViewDefaults().printOptions;
}

// The document serves as the judge of which options are valid, so a view is needed even though the
// result is shared. OnCreate passes the defaults themselves, in which case the options refer to
// the same object that is written here.
void TavView_SetPrintOptions(ZWND window, const tagDOCUMENTPRINTOPTIONS& options) {
  const V* view = TavView_GetViewData(window);
  if (!view) return;
  Document_SetPrintOptionsEx(view->document, &options);
  Document_GetPrintOptionsEx(view->document, &GetViewDefaults().printOptions);  // reads the options back,
                                                                                // because the document has
                                                                                // corrected invalid values
  Contents_SetPrintOptions(view->contents, options.options);
  HitList_SetPrintOptions(view->hitList, options.options);
}

tagPAGEMARGINS TavView_GetPageMargins(ZWND) {
  return GetViewDefaults().margins;
}

// Follows the same path as the print options, but the object pane also gets a copy of the margins.
void TavView_SetPageMargins(ZWND window, const tagPAGEMARGINS& margins) {
  const V* view = TavView_GetViewData(window);
  if (!view) return;
  Document_SetPageMargins(view->document, &margins);
  Document_GetPageMargins(view->document, &GetViewDefaults().margins);  // reads the margins back, because the
                                                                        // document has corrected invalid
                                                                        // values
  Contents_SetPageMargins(view->contents, &margins);
  HitList_SetPageMargins(view->hitList, &margins);
  Object_SetPageMargins(view->object, &margins);
}

}  // namespace reader
