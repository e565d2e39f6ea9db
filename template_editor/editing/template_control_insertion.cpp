/*
 * Creates controls, either one at a time in an open template or as the list for a new one. In the
 * editor, `InsertControl` gets an ID and a place in the tab order, builds the item from the drawn
 * band, and selects it once the editor has accepted it. Without a band, it searches for a free
 * place and passes on an empty band there. New templates need no editor and take their items, with
 * the first ID of each kind, from a table of places.
 */
#include "template_editor/editing/template_control_insertion.h"

#include <algorithm>

#include "template_editor/resources/texts.enu.h"
#include "uikit/base/locale_resources.h"

namespace template_editor {
namespace {

using uikit::FastString;

// The texts must have consecutive IDs in the order of `Kind`, because the kind is added to this
// ID.
constexpr uint32_t kFirstKindText = msg::kOkButton;

CDlgItem DefaultItem(Kind kind, int16_t x, int16_t y) {
  const templates::KindInfo& info = GetKindInfo(kind);
  const char* text = info.text.empty() ? "" : FastString(kFirstKindText + static_cast<uint32_t>(kind));
  return {x, y, info.cx, info.cy, info.firstId, info.style, std::string(info.className), text};
}

CDlgItem BuildDlgItem(const CoordinateConverter& metrics, Kind kind, const ZRECT& band) {
  constexpr int kMinWidth = 10;
  const ZRECT inside = band.Moved(-metrics.GetOrigin().x, -metrics.GetOrigin().y);
  CDlgItem item = DefaultItem(kind, ClampPosition(metrics.ToUnitsX(inside.left)),
                              ClampPosition(metrics.ToUnitsY(inside.top)));
  // Measures from the rounded position, so that the right and bottom edges end up where they were
  // drawn.
  const UnitSize size{metrics.ToUnitsX(inside.right) - item.x, metrics.ToUnitsY(inside.bottom) - item.y};
  // A click or a narrow band keeps the default size. At 2 pixels per unit, a band 12 pixels wide
  // gives 6 units and is ignored, while 40 pixels give 20 units and are used. An animation keeps
  // its default size in any case.
  if (size.cx >= kMinWidth && size.cy > 0 && kind != Kind::kAnimation) {
    item.cx = ClampLength(size.cx);
    item.cy = ClampLength(size.cy);
  }
  return item;
}

std::vector<CDlgItem> AddDefaultControls(const std::set<Kind>& wanted) {
  constexpr uint32_t kWizardEditStyle = 0x50830144;
  constexpr struct {
    Kind kind;
    int16_t x, y;
  } kPlaces[] = {{Kind::kAnimation, 6, 5},   {Kind::kStaticText, 46, 8},
                 {Kind::kEdit, 46, 20},      {Kind::kPrevious, 258, 11},
                 {Kind::kNext, 258, 28},     {Kind::kListTitle, 188, 48},
                 {Kind::kList, 188, 58},     {Kind::kResultsText, 8, 48},
                 {Kind::kResultsMap, 8, 59}, {Kind::kCheckedBranches, 8, 160},
                 {Kind::kHelp, 14, 177},     {Kind::kApply, 84, 177},
                 {Kind::kOk, 156, 177},      {Kind::kCancel, 226, 177}};
  std::vector<CDlgItem> items;
  for (const auto& [kind, x, y] : kPlaces) {
    // OK and Cancel are added even if they weren't asked for.
    if (!wanted.contains(kind) && kind != Kind::kOk && kind != Kind::kCancel) continue;
    CDlgItem& item = items.emplace_back(DefaultItem(kind, x, y));
    if (kind == Kind::kEdit) item.style = kWizardEditStyle;
    if (kind == Kind::kPrevious) item.text = FastString(msg::kPreviousQuery);
    if (kind == Kind::kNext) item.text = FastString(msg::kNextQuery);
  }
  return items;
}

bool EndsDialog(Kind kind) {
  return kind == Kind::kOk || kind == Kind::kCancel || kind == Kind::kApply || kind == Kind::kHelp;
}

}  // namespace

bool IsQueryVariable(Kind controlKind) {
  return controlKind == Kind::kEdit || controlKind == Kind::kCheckButton || controlKind == Kind::kRadioButton;
}

// Kinds that aren't query variables share one fixed ID. The others get the ID after the highest
// one of their kind, and gaps are filled only if that one is beyond the range or taken. With a
// range of 100 to 105 and 100 and 105 in use, 106 is too high, so the result is 101. Returns
// nullopt if the maximum count is reached or no ID is free.
std::optional<uint16_t> GetNextControlID(const TemplateEditor& editor, Kind kind) {
  const templates::KindInfo& info = GetKindInfo(kind);
  if (editor.Count(kind) >= info.maxCount) return {};
  if (!IsQueryVariable(kind)) return info.firstId;
  std::set<int> taken;
  int next = info.firstId;
  for (const CControl& control : editor.GetControls()) {
    // Collects the IDs of all kinds, because a control of another kind may occupy an ID in this
    // range.
    taken.insert(control.item.id);
    if (control.kind == kind) next = std::max(next, control.item.id + 1);
  }
  if (next <= info.lastId && !taken.contains(next)) return next;
  for (int id = info.firstId; id <= info.lastId; ++id) {
    if (!taken.contains(id)) return id;
  }
  return {};
}

// Puts a new control before the closing buttons at the end of the tab order. With an edit field, a
// list, OK and Cancel, a check box gets position 2, while a Help button goes to the end at 4.
size_t GetInsertPosition(const TemplateEditor& editor, Kind kind) {
  const std::vector<CControl>& controls = editor.GetControls();
  size_t position = controls.size();
  while (!EndsDialog(kind) && position > 0 && EndsDialog(controls[position - 1].kind)) --position;
  return position;
}

// Kinds that may occur several times stay enabled at their limit, except for edit fields. The
// attempt then fails in `InsertControl`, which returns false.
bool IsToolEnabled(const TemplateEditor& editor, Kind kind) {
  const size_t most = GetKindInfo(kind).maxCount;
  return (most > 1 && kind != Kind::kEdit) || editor.Count(kind) < most;
}

bool InsertControl(TemplateEditor& editor, Kind kind, const ZRECT& band) {
  const auto id = GetNextControlID(editor, kind);
  if (!id) return false;
  CInsert token{GetInsertPosition(editor, kind), BuildDlgItem(editor.GetCoordinateConverter(), kind, band)};
  // Replaces the first ID of the kind, which `BuildDlgItem` has filled in.
  token.item.id = *id;
  if (!editor.ProcessToken(token)) return false;
  editor.Select(token.position);
  return true;
}

bool InsertControl(TemplateEditor& editor, Kind kind) {
  constexpr int16_t kMargin = 8, kStep = 4;  // dialog units
  const templates::KindInfo& info = GetKindInfo(kind);
  const auto placeAt = [&](int16_t x, int16_t y) {
    return editor.GetCoordinateConverter().ToPixels({x, y, info.cx, info.cy});
  };
  const auto isFree = [&](const ZRECT& place) {
    const auto isCovered = [&](const CControl& control) {
      return editor.GetCoordinateConverter().ToPixels(control.GetUnitRect()).Intersects(place);
    };
    return std::ranges::none_of(editor.GetControls(), isCovered);
  };
  const ZRECT client = editor.GetDocumentRect();
  // Tries places row by row in steps of 4 units, as long as the default size fits into the client
  // area. If a control covers 8 to 58 in the first row, 60 is the first x that clears it.
  for (int16_t y = kMargin; placeAt(0, y).bottom <= client.bottom; y += kStep) {
    for (int16_t x = kMargin; placeAt(x, y).right <= client.right; x += kStep) {
      if (const ZRECT place = placeAt(x, y); isFree(place))
        return InsertControl(editor, kind, ZRECT::FromPositionAndSize(place.TopLeft(), {}));
    }
  }
  // If nothing is free, the control goes to the top left margin and may cover others.
  return InsertControl(editor, kind, ZRECT::FromPositionAndSize(placeAt(kMargin, kMargin).TopLeft(), {}));
}

templates::QueryTemplateFile MakeNewTemplate() {
  return {{.caption = FastString(msg::kUntitled)}, AddDefaultControls({})};
}

templates::QueryTemplateFile MakeNewTemplate(const WizardChoices& choices) {
  std::set<Kind> wanted = choices.controls;
  wanted.insert({Kind::kStaticText, Kind::kEdit});
  // The help text is kept only if there is a Help button to show it.
  return {{.caption = choices.caption},
          AddDefaultControls(wanted),
          choices.query,
          wanted.contains(Kind::kHelp) ? choices.help : ""};
}

}  // namespace template_editor
