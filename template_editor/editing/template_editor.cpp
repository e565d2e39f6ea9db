/*
 * Holds the template being edited and makes each change to its controls reversible. `ProcessToken`
 * applies a token and pushes the opposite token that `Apply` returns; `Undo` pops tokens and
 * applies them without pushing. The order of `controls_` is the tab order, so inserting, removing
 * and swapping change what a position refers to. The selection is a mark on each control and isn't
 * part of the history. The caption, query, help and dialog size are written directly, outside the
 * history.
 */
#include "template_editor/editing/template_editor.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "template_editor/editing/tracker.h"

namespace template_editor {
namespace {

// For a point inside, both differences are 0 or less, so the result is 0. For 23,24 and a
// rectangle from 10,10 to 20,20, across is 3 and down is 4, which gives 5.
int Distance(ZPOINT point, const ZRECT& rect) {
  const double across = std::max({rect.left - point.x, 0, point.x - rect.right});
  const double down = std::max({rect.top - point.y, 0, point.y - rect.bottom});
  return static_cast<int>(std::hypot(across, down));
}

}  // namespace

TemplateEditor::TemplateEditor(const CoordinateConverter& metrics, std::function<void()> onModified)
    : metrics_(metrics), onModified_(std::move(onModified)) {}

size_t TemplateEditor::Load(const templates::QueryTemplateFile& file) {
  header_ = file.header;
  query_ = file.query;
  help_ = file.help;
  for (const CDlgItem& item : file.items) {
    if (const auto kind = FindKind(item)) controls_.push_back({item, *kind});
  }
  // This difference is the number of skipped items only because `controls_` was empty before the
  // loop.
  return file.items.size() - controls_.size();
}

templates::QueryTemplateFile TemplateEditor::ToTemplateFile() const {
  templates::QueryTemplateFile file{.header = header_, .query = query_, .help = help_};
  for (const CControl& control : controls_) file.items.push_back(control.item);
  return file;
}

// --- The dialog ---

void TemplateEditor::SetCaption(std::string caption) {
  header_.caption = std::move(caption);
  onModified_();
}

void TemplateEditor::SetQuery(std::string query) {
  query_ = std::move(query);
  onModified_();
}

void TemplateEditor::SetHelp(std::string help) {
  help_ = std::move(help);
  onModified_();
}

void TemplateEditor::ResizeDocument(ZSIZE pixels) {
  const ZSIZE old = GetDocumentRect().Size();
  // Each direction is converted only if its pixels changed, because converting back and forth
  // could round the stored units to another value.
  if (pixels.width != old.width) header_.width = ClampLength(metrics_.ToUnitsX(pixels.width));
  if (pixels.height != old.height) header_.height = ClampLength(metrics_.ToUnitsY(pixels.height));
  if (pixels != old) onModified_();
}

// --- On the canvas ---

ZRECT TemplateEditor::GetDocumentRect() const {
  return ZRECT::FromPositionAndSize(metrics_.GetOrigin(),
                                    {metrics_.ToPixelsX(header_.width), metrics_.ToPixelsY(header_.height)});
}

ZRECT TemplateEditor::GetCaptionRect() const {
  const ZRECT client = GetDocumentRect();
  // The caption begins `kHandleSize` below the top of the canvas, which leaves room for the
  // handles of the dialog, and ends where the client area starts.
  return {client.left, kHandleSize, client.right, client.top};
}

ZRECT TemplateEditor::GetFrameRect() const {
  const ZRECT client = GetDocumentRect();
  return ZRECT{client.left, kHandleSize, client.right, client.bottom}.Inflated(1, 1);
}

std::optional<size_t> TemplateEditor::ControlFromPoint(ZPOINT point) const {
  const auto isHit = [&](size_t position) {
    return CTracker(GetControlRect(position)).GetTrueRect().Contains(point);
  };
  std::optional<size_t> group;
  if (const auto primary = GetPrimaryControl(); primary && isHit(*primary)) {
    // The primary control wins over those that overlap it, except at a point inside a primary
    // group box. The box is then kept as a fallback, so that the controls in it can still be
    // clicked.
    if (controls_[*primary].kind != Kind::kGroupBox || !GetControlRect(*primary).Contains(point))
      return primary;
    group = primary;
  }
  for (size_t position = 0; position < controls_.size(); ++position) {
    if (!isHit(position)) continue;
    if (controls_[position].kind != Kind::kGroupBox) return position;
    // A group box never ends the search. The first one found is kept, unless the primary one is
    // already the fallback.
    if (!group) group = position;
  }
  return group;
}

// --- Controls ---

size_t TemplateEditor::Count(Kind kind) const {
  return std::ranges::count(controls_, kind, &CControl::kind);
}

bool TemplateEditor::ProcessToken(const CToken& token) {
  const auto* insertion = std::get_if<CInsert>(&token);
  // Both checks come before any change, so a rejected insertion leaves neither a control nor an
  // undo entry. Positions aren't checked here; callers must pass valid ones.
  if (insertion && (!FindKind(insertion->item) || controls_.size() >= templates::kMaxItems)) return false;
  undo_.Push(ApplyToken(token));
  return true;
}

CToken TemplateEditor::ApplyToken(const CToken& token) {
  onModified_();
  return std::visit([this](const auto& change) { return Apply(change); }, token);
}

CToken TemplateEditor::Apply(const CInsert& token) {
  controls_.insert(controls_.begin() + token.position, {token.item, *FindKind(token.item)});
  return CRemove{token.position};
}

CToken TemplateEditor::Apply(const CRemove& token) {
  // The item can be moved out because its control is erased next. The selection mark isn't kept,
  // so a control that comes back through undo is unselected.
  CInsert back{token.position, std::move(controls_[token.position].item)};
  controls_.erase(controls_.begin() + token.position);
  // If the primary control was removed while others are selected, one of those must take over.
  EnsurePrimaryControl();
  return back;
}

CToken TemplateEditor::Apply(const CMove& token) {
  // The old rectangle must be saved before the assignments below overwrite it.
  const CMove back{token.position, controls_[token.position].GetUnitRect()};
  CDlgItem& item = controls_[token.position].item;
  item.x = token.rect.x;
  item.y = token.rect.y;
  item.cx = token.rect.cx;
  item.cy = token.rect.cy;
  return back;
}

CToken TemplateEditor::Apply(const CTab& token) {
  // A swap is its own opposite, so the same token undoes it. Number 1 refers to position 0, hence
  // the subtraction.
  std::swap(controls_[token.position], controls_[token.number - 1]);
  return token;
}

CToken TemplateEditor::Apply(const CProperty& token) {
  CDlgItem& item = controls_[token.position].item;
  return CProperty{token.position, std::exchange(item.style, token.style),
                   std::exchange(item.text, token.text)};
}

void TemplateEditor::Move(size_t position, const ZRECT& newRect) {
  // The old rectangle in units goes into the conversion, so that coordinates whose pixels didn't
  // change keep their exact units.
  ProcessToken(CMove{position, metrics_.ToUnits(controls_[position].GetUnitRect(), newRect)});
}

void TemplateEditor::Delete() {
  const UndoBlock block = StartUndoBlock();
  // Going backwards keeps the remaining positions valid. With 1 and 3 selected, 3 is removed first
  // and 1 still refers to the same control. Undo then inserts 1 before 3, which restores the
  // order.
  for (size_t position = controls_.size(); position-- > 0;) {
    if (controls_[position].IsSelected()) ProcessToken(CRemove{position});
  }
}

void TemplateEditor::Undo() {
  SelectDocument();
  // The count is read only once. After the last token of this step is popped, `BlockCount` would
  // return the size of the step before it, and the loop would go on to undo that too.
  for (size_t left = undo_.BlockCount(); left > 0; --left) ApplyToken(undo_.Pop());
}

// --- Selection ---

std::vector<size_t> TemplateEditor::GetSelectedControls() const {
  std::vector<size_t> positions;
  for (size_t position = 0; position < controls_.size(); ++position) {
    if (controls_[position].IsSelected()) positions.push_back(position);
  }
  return positions;
}

std::optional<size_t> TemplateEditor::GetPrimaryControl() const {
  const auto found = std::ranges::find(controls_, Selection::kPrimary, &CControl::selection);
  if (found == controls_.end()) return {};
  return found - controls_.begin();
}

void TemplateEditor::EnsurePrimaryControl() {
  const auto first = std::ranges::find_if(controls_, &CControl::IsSelected);
  // Promotes the first selected control in tab order, but only if there is no primary one. Without
  // a selection, nothing happens.
  if (first != controls_.end() && !GetPrimaryControl()) first->selection = Selection::kPrimary;
}

void TemplateEditor::SelectDocument() {
  for (CControl& control : controls_) control.selection = Selection::kNone;
}

void TemplateEditor::Select(size_t position) {
  SelectDocument();
  AddToSelection(position);
}

void TemplateEditor::AddToSelection(size_t position) {
  // The old primary control is demoted first. If it is the same control, the next line makes it
  // primary again.
  if (const auto primary = GetPrimaryControl()) controls_[*primary].selection = Selection::kSelected;
  controls_[position].selection = Selection::kPrimary;
}

void TemplateEditor::Toggle(size_t position) {
  if (!controls_[position].IsSelected()) return AddToSelection(position);
  controls_[position].selection = Selection::kNone;
  EnsurePrimaryControl();
}

void TemplateEditor::SelectAll() {
  // `std::max` relies on the order of the enumerators: unselected controls rise to `kSelected`,
  // and the primary one stays primary.
  for (CControl& control : controls_) control.selection = std::max(control.selection, Selection::kSelected);
  EnsurePrimaryControl();
}

void TemplateEditor::RubberBand(const ZRECT& band, ZPOINT start) {
  for (size_t position = 0; position < controls_.size(); ++position)
    controls_[position].selection =
        GetControlRect(position).Intersects(band) ? Selection::kSelected : Selection::kNone;
  // The loop above has also cleared the old primary mark, so one of the caught controls must get
  // it. At equal distances, the first in tab order wins.
  if (const std::vector<size_t> caught = GetSelectedControls(); !caught.empty())
    AddToSelection(std::ranges::min(
        caught, {}, [&](size_t position) { return Distance(start, GetControlRect(position)); }));
}

void TemplateEditor::SelectNextControl(int direction) {
  // The dialog is one more stop after the last control. With 4 controls there are 5 stops: from
  // position 3, a step forward gives (3 + 5 + 1) % 5 = 4, the dialog, and the next gives 0. Adding
  // `stops` keeps a step back from 0 from wrapping around below zero: (0 + 5 - 1) % 5 = 4.
  const size_t stops = controls_.size() + 1;
  const size_t next = (GetPrimaryControl().value_or(controls_.size()) + stops + direction) % stops;
  if (next < controls_.size())
    Select(next);
  else
    SelectDocument();
}

// --- Tab order ---

void TemplateEditor::ToggleTabOrderMode() {
  SelectDocument();
  if (IsSettingTabOrder()) {
    nextTabNumber_.reset();
    undo_.EndBlock();
  } else {
    // This block stays open across calls until the mode is toggled again. `nextTabNumber_` has a
    // value for just as long, and this is how the next call knows that it must close the block.
    undo_.BeginBlock();
    RestartTabOrder();
  }
}

void TemplateEditor::TabOrder(size_t position) {
  // Needs tab order mode, as `nextTabNumber_` is empty otherwise. Once all numbers are used up,
  // further clicks keep assigning the last one.
  const size_t number = std::min(*nextTabNumber_, controls_.size());
  // A control that already has this number needs no token, but the count goes on.
  if (number != position + 1) ProcessToken(CTab{position, number});
  nextTabNumber_ = number + 1;
}

}  // namespace template_editor
