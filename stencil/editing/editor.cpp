/*
 * Holds a dialog template while it is edited: header, query, help and the controls, whose order in
 * `controls_` is also their tab order. A change to a control is a token. ProcessToken hands it to
 * Carry, which applies it and returns the token that reverses it, and this one goes onto the undo
 * stack. Tokens refer to controls by position, so they are only valid when undone in reverse
 * order. Caption, query, help and the size of the dialog bypass the undo stack.
 */
#include "stencil/editing/editor.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "stencil/editing/tracker.h"

namespace stencil {
namespace {

// Returns 0 if the point is inside. A point 3 pixels to the left of the rectangle and 4 above it
// has the distance 5.
int Distance(ZPOINT point, const ZRECT& rect) {
  const double across = std::max({rect.left - point.x, 0, point.x - rect.right});
  const double down = std::max({rect.top - point.y, 0, point.y - rect.bottom});
  return static_cast<int>(std::hypot(across, down));
}

}  // namespace

Editor::Editor(const Metrics& metrics, std::function<void()> modified)
    : metrics_(metrics), modified_(std::move(modified)) {}

// Returns how many items were left out because KindOf doesn't know them. The editor must still be
// empty, since items are appended and the result is a difference of sizes.
size_t Editor::Load(const templates::TemplateFile& file) {
  header_ = file.header;
  query_ = file.query;
  help_ = file.help;
  for (const CDlgItem& item : file.items) {
    if (const auto kind = KindOf(item)) controls_.push_back({item, *kind});
  }
  return file.items.size() - controls_.size();
}

templates::TemplateFile Editor::Contents() const {
  templates::TemplateFile file{.header = header_, .query = query_, .help = help_};
  for (const CControl& control : controls_) file.items.push_back(control.item);
  return file;
}

// --- The dialog ---

void Editor::SetCaption(std::string caption) {
  header_.caption = std::move(caption);
  modified_();
}

void Editor::SetQuery(std::string query) {
  query_ = std::move(query);
  modified_();
}

void Editor::SetHelp(std::string help) {
  help_ = std::move(help);
  modified_();
}

void Editor::ResizeDocument(ZSIZE pixels) {
  const ZSIZE old = GetDocumentRect().Size();
  // Converts only a dimension that has changed, so that changing the height doesn't round the
  // width by way of pixels.
  if (pixels.width != old.width) header_.width = ToLength(metrics_.UnitsX(pixels.width));
  if (pixels.height != old.height) header_.height = ToLength(metrics_.UnitsY(pixels.height));
  if (pixels != old) modified_();
}

// --- On the canvas ---

ZRECT Editor::GetDocumentRect() const {
  return ZRECT::At(metrics_.Origin(), {metrics_.PixelsX(header_.width), metrics_.PixelsY(header_.height)});
}

ZRECT Editor::GetCaptionRect() const {
  const ZRECT client = GetDocumentRect();
  return {client.left, kHandleSize, client.right, client.top};
}

ZRECT Editor::GetFrameRect() const {
  const ZRECT client = GetDocumentRect();
  return ZRECT{client.left, kHandleSize, client.right, client.bottom}.Inflated(1, 1);
}

// The primary control wins over others that overlap it. A group box gives way to the controls
// inside it: it is returned only if no other kind of control is hit, or if it is the primary and
// the point is in its tracker's rectangle but outside its own.
std::optional<size_t> Editor::ControlFromPoint(ZPOINT point) const {
  const auto isHit = [&](size_t position) {
    return CTracker(RectOf(position)).GetTrueRect().Contains(point);
  };
  std::optional<size_t> group;
  if (const auto primary = GetPrimary(); primary && isHit(*primary)) {
    if (controls_[*primary].kind != Kind::kGroupBox || !RectOf(*primary).Contains(point)) return primary;
    group = primary;
  }
  for (size_t position = 0; position < controls_.size(); ++position) {
    if (!isHit(position)) continue;
    if (controls_[position].kind != Kind::kGroupBox) return position;
    if (!group) group = position;
  }
  return group;
}

// --- Controls ---

size_t Editor::Count(Kind kind) const {
  return std::ranges::count(controls_, kind, &CControl::kind);
}

bool Editor::ProcessToken(const CToken& token) {
  const auto* insertion = std::get_if<CInsert>(&token);
  // Apply dereferences the result of KindOf, so an unknown kind must be turned away here.
  if (insertion && (!KindOf(insertion->item) || controls_.size() >= templates::kMaxItems)) return false;
  undo_.Push(Carry(token));
  return true;
}

// Doesn't touch the undo stack, which lets Undo use it too.
CToken Editor::Carry(const CToken& token) {
  modified_();
  return std::visit([this](const auto& change) { return Apply(change); }, token);
}

CToken Editor::Apply(const CInsert& token) {
  controls_.insert(controls_.begin() + token.position, {token.item, *KindOf(token.item)});
  return CRemove{token.position};
}

CToken Editor::Apply(const CRemove& token) {
  CInsert back{token.position, std::move(controls_[token.position].item)};
  controls_.erase(controls_.begin() + token.position);
  // The removed control may have been the primary while others are still selected.
  KeepAPrimary();
  return back;
}

CToken Editor::Apply(const CMove& token) {
  const CMove back{token.position, controls_[token.position].Place()};
  CDlgItem& item = controls_[token.position].item;
  item.x = token.place.x;
  item.y = token.place.y;
  item.cx = token.place.cx;
  item.cy = token.place.cy;
  return back;
}

// A swap is its own inverse, so the same token undoes it. `position` counts from 0 and `number`
// from 1: position 4 and number 2 swap the controls at 4 and 1.
CToken Editor::Apply(const CTab& token) {
  std::swap(controls_[token.position], controls_[token.number - 1]);
  return token;
}

CToken Editor::Apply(const CProperty& token) {
  CDlgItem& item = controls_[token.position].item;
  return CProperty{token.position, std::exchange(item.style, token.style),
                   std::exchange(item.text, token.text)};
}

void Editor::Move(size_t position, const ZRECT& wanted) {
  ProcessToken(CMove{position, metrics_.Changed(controls_[position].Place(), wanted)});
}

void Editor::Delete() {
  const UndoBlock block = Block();
  // Goes backwards, because each removal shifts the controls behind it. To delete 1 and 3,
  // removing 3 first leaves 1 in place.
  for (size_t position = controls_.size(); position-- > 0;) {
    if (controls_[position].IsSelected()) ProcessToken(CRemove{position});
  }
}

void Editor::Undo() {
  SelectDocument();
  // Calls Carry instead of ProcessToken, which would push the reversing tokens onto the stack
  // again. The count is taken before the first Pop.
  for (size_t left = undo_.BlockCount(); left > 0; --left) Carry(undo_.Pop());
}

// --- Selection ---

std::vector<size_t> Editor::GetSelected() const {
  std::vector<size_t> positions;
  for (size_t position = 0; position < controls_.size(); ++position) {
    if (controls_[position].IsSelected()) positions.push_back(position);
  }
  return positions;
}

std::optional<size_t> Editor::GetPrimary() const {
  const auto found = std::ranges::find(controls_, Selection::kPrimary, &CControl::selection);
  if (found == controls_.end()) return {};
  return found - controls_.begin();
}

// Restores the rule that a selection has a primary, by promoting the first selected control. Does
// nothing if no control is selected.
void Editor::KeepAPrimary() {
  const auto first = std::ranges::find_if(controls_, &CControl::IsSelected);
  if (first != controls_.end() && !GetPrimary()) first->selection = Selection::kPrimary;
}

void Editor::SelectDocument() {
  for (CControl& control : controls_) control.selection = Selection::kNone;
}

void Editor::Select(size_t position) {
  SelectDocument();
  AddToSelection(position);
}

void Editor::AddToSelection(size_t position) {
  // The former primary stays selected. If it is the same control, the next line promotes it again.
  if (const auto primary = GetPrimary()) controls_[*primary].selection = Selection::kSelected;
  controls_[position].selection = Selection::kPrimary;
}

void Editor::Toggle(size_t position) {
  if (!controls_[position].IsSelected()) return AddToSelection(position);
  controls_[position].selection = Selection::kNone;
  KeepAPrimary();
}

void Editor::SelectAll() {
  // Relies on the order of the Selection values: the maximum raises unselected controls and leaves
  // the primary as it is.
  for (CControl& control : controls_) control.selection = std::max(control.selection, Selection::kSelected);
  KeepAPrimary();
}

// Replaces the previous selection by the controls that the band touches. The one nearest to where
// the drag started becomes the primary.
void Editor::RubberBand(const ZRECT& band, ZPOINT start) {
  for (size_t position = 0; position < controls_.size(); ++position)
    controls_[position].selection =
        RectOf(position).Intersects(band) ? Selection::kSelected : Selection::kNone;
  if (const std::vector<size_t> caught = GetSelected(); !caught.empty())
    AddToSelection(
        std::ranges::min(caught, {}, [&](size_t position) { return Distance(start, RectOf(position)); }));
}

// Steps through the controls in a circle, with the dialog itself as an additional stop after the
// last one. With 3 controls there are 4 stops: from the dialog, +1 gives (3 + 4 + 1) % 4 = 0, the
// first control, and from there -1 gives 3, the dialog again. Adding `stops` keeps the unsigned
// sum from falling below zero.
void Editor::SelectNeighbour(int step) {
  const size_t stops = controls_.size() + 1;
  const size_t next = (GetPrimary().value_or(controls_.size()) + stops + step) % stops;
  next < controls_.size() ? Select(next) : SelectDocument();
}

// --- Tab order ---

void Editor::ToggleOrdering() {
  SelectDocument();
  if (IsOrdering()) {
    nextTab_.reset();
    undo_.EndBlock();
  } else {
    // The block stays open until ordering is switched off, so that all swaps made in between are
    // undone together.
    undo_.BeginBlock();
    RestartOrdering();
  }
}

// Call this only while ordering, when `nextTab_` has a value. If it is 1, choosing position 2
// swaps that control with the one at position 0, and the next number is 2. Once all numbers are
// used up, the last one is given out again.
void Editor::TabOrder(size_t position) {
  const size_t number = std::min(*nextTab_, controls_.size());
  if (number != position + 1) ProcessToken(CTab{position, number});
  nextTab_ = number + 1;
}

}  // namespace stencil
