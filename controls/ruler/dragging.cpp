// Finds the mark that the user has clicked, and limits how far each mark can be dragged.
#include <utility>

#include "controls/ruler/model.h"

namespace controls::ruler {
namespace {

// The strip covers y = 12 to 22. A press in it can create or grab a tab, and a tab released above
// or below it is removed.
constexpr int32_t kTabStripTop = 12, kTabStripBottom = kBaseline + 4;
// In twips, so 22 inches.
constexpr int32_t kMaxTextWidth = 31680;

// The area is 2 * reach + 1 pixels wide with `x` in the middle, so a reach of 4 gives 9 pixels.
bool IsNear(ZPOINT point, int32_t x, int32_t reach, int32_t top, int32_t height) {
  return ZRECT{x - reach, top, x + reach + 1, top + height}.Contains(point);
}

// A left tab's mark starts at `x`, while the others start 2 pixels before it.
ZRECT GetTabRect(const Tab& tab, int32_t x) {
  const int32_t width = tab.Type() == kCenterTab || tab.Type() == kDecimalTab ? 6 : 4;
  return ZRECT::FromPositionAndSize({tab.Type() == kLeftTab ? x : x - 2, kBaseline - 7}, {width, 11});
}

// Inserts a tab into the sorted list. Replaces any existing tab at the same position.
void InsertTab(const Tab& tab, std::vector<Tab>* tabs) {
  std::erase_if(*tabs, [&](const Tab& other) { return other.position == tab.position; });
  // The check comes after the erasure, so a tab can still replace another one in a full list.
  // Otherwise, a full list drops the new tab.
  if (tabs->size() >= TAVPARA_MAX_TABS) return;
  tabs->insert(std::ranges::find_if(*tabs, [&](const Tab& other) { return other.position > tab.position; }),
               tab);
}

// Must match the members that `MoveMark` writes, because `GetParaFormat` passes only flagged
// members to the host.
uint32_t GetChangedMembers(Grip grip) {
  switch (grip) {
    case Grip::kFirstLine:
      return TAVPARA_FIRSTINDENT;
    case Grip::kLeftIndent:
      // The first line is stored relative to the left indent, so it gets a new value when only the
      // left indent moves.
      return TAVPARA_LEFTINDENT | TAVPARA_FIRSTINDENT;
    case Grip::kBothIndents:
      return TAVPARA_LEFTINDENT;
    case Grip::kRightIndent:
      return TAVPARA_RIGHTINDENT;
    case Grip::kEdge:
      return TAVPARA_WIDTH;
    case Grip::kTab:
      return TAVPARA_TABS;
    case Grip::kBoundary:
      break;
  }
  return 0;
}

}  // namespace

// If boundaries are so close that their areas overlap, the leftmost one wins.
std::optional<int32_t> RulerModel::FindBoundaryAt(ZPOINT point) const {
  const TableColumns columns = GetVisibleColumns();
  const int32_t origin = OriginAt(point);
  for (size_t i = 0; i < columns.boundaries.size(); ++i) {
    if (IsNear(point, origin + columns.boundaries[i], 3, kBaseline - 10, 7)) return static_cast<int32_t>(i);
  }
  return std::nullopt;
}

// The order decides between marks at the same position: the left indent wins over the right one,
// and the edge over the first line.
std::optional<Grip> RulerModel::FindMarkerAt(ZPOINT point) const {
  const Marks marks = GetMarks(paragraph_);
  const auto hits = [&](int32_t position, int32_t top, int32_t height) {
    return IsNear(point, OriginAt(point) + settings.scale.ToPixels(position), 4, kBaseline + top, height);
  };
  if (hits(marks.left, -6, 7)) return Grip::kLeftIndent;
  if (hits(marks.left, 1, 14)) return Grip::kBothIndents;
  // In a table, the edge comes from the cell's boundaries and not from the paragraph's width, so
  // it can't be dragged.
  if (!IsInTable() && hits(marks.edge, -16, 8)) return Grip::kEdge;
  if (hits(marks.firstLine, -16, 8)) return Grip::kFirstLine;
  if (hits(marks.right, -6, 8)) return Grip::kRightIndent;
  return std::nullopt;
}

// Only the width button reports an event at once. Changes made by a drag are reported by
// `EndDrag`.
uint32_t RulerModel::Press(ZPOINT point) {
  const int32_t origin = OriginAt(point);
  const Tab next = NewTab();
  // Check for column boundaries before the buttons, because the left edge of a new table covers the buttons.
  if (const std::optional<int32_t> boundary = FindBoundaryAt(point)) {
    StartDrag(Grip::kBoundary, point);
    drag_->boundary = *boundary;
  } else if (TabButton(origin).Contains(point)) {
    // The low four bits hold the type and the high four bits the leader. A decimal tab with leader
    // 1 (0x13) becomes a left tab with the same leader (0x10).
    tabKind_ = static_cast<uint8_t>(next.Leader() << 4 | (next.Type() + 1) % kTabTypeCount);
  } else if (LeaderButton(origin).Contains(point)) {
    // Leaders run from 0 (none) to 4, then start again: 0x41 becomes 0x01.
    tabKind_ =
        static_cast<uint8_t>((next.Leader() < kLeaderCount ? next.Leader() + 1 : 0) << 4 | next.Type());
  } else if (WidthButton().Contains(point)) {
    paragraph_.followsWindow = !paragraph_.followsWindow;
    paragraphChanges_ |= TAVPARA_WIDTH;
    return RULER_EVENT_PARAFORMAT;
  } else if (const std::optional<Grip> grip = FindMarkerAt(point)) {
    StartDrag(*grip, point);
  } else if (ZRECT{origin - 1, kTabStripTop, settings.width - kMargin + 6, kTabStripBottom}.Contains(point)) {
    StartTabDrag(point);
  }
  return 0;
}

// The columns and the origin are determined before `drag_` is set, because `GetVisibleColumns` and
// `TextIndent` use the values stored in the drag once there is one.
void RulerModel::StartDrag(Grip grip, ZPOINT point) {
  const TableColumns columns = GetVisibleColumns();
  drag_ = Drag{.grip = grip,
               .origin = OriginAt(point),
               .columns = columns,
               .originalParagraph = paragraph_,
               .originalTable = table_,
               .originalColumns = columns};
}

void RulerModel::StartTabDrag(ZPOINT point) {
  const Marks marks = GetMarks(paragraph_);
  std::vector<Tab>& tabs = paragraph_.tabs;
  const auto hit = std::ranges::find_if(tabs, [&](const Tab& tab) {
    return GetTabRect(tab, OriginAt(point) + settings.scale.ToPixels(marks.GetTabPosition(tab)))
        .Contains(point);
  });
  if (hit != tabs.end()) {
    // Must come before the tab is erased, so that `Cancel` restores a paragraph that still
    // contains it.
    StartDrag(Grip::kTab, point);
    drag_->originalTab = drag_->tab = *hit;
    // Tabs created later get the kind of the tab clicked last.
    tabKind_ = hit->kind;
    tabs.erase(hit);
  } else if (tabs.size() < TAVPARA_MAX_TABS) {
    StartDrag(Grip::kTab, point);
    drag_->tab = NewTab();
    // Gives the new tab its position. An existing tab keeps its exact position until the mouse
    // moves.
    MoveTo(point);
  }
}

void RulerModel::MoveTo(ZPOINT point) {
  if (!drag_) return;
  // Relative to the origin at the start of the drag, even if the ruler scrolls in the meantime.
  const int32_t position = settings.scale.SnapToStep(point.x - drag_->origin);
  drag_->keepsTab = point.y >= kTabStripTop && point.y <= kTabStripBottom;
  if (drag_->grip != Grip::kBoundary) return MoveMark(position);
  // Each step starts from the original columns, so that rounding errors don't add up.
  drag_->columns = drag_->originalColumns;
  table_ = drag_->originalTable;
  MoveBoundary(drag_->boundary, settings.scale.ToPixels(position), settings.scale, &drag_->columns, &table_);
}

void RulerModel::MoveMark(int32_t position) {
  const Marks marks = GetMarks(paragraph_);
  // `inner` is whichever of the left indent and the first line is further right, `outer` the other
  // one.
  const int32_t inner = std::max(marks.left, marks.firstLine), outer = std::min(marks.left, marks.firstLine);
  switch (drag_->grip) {
    case Grip::kFirstLine:
      // With the left indent at 720, dragging the first line to 0 stores -720, a hanging indent.
      paragraph_.firstLine = ClampToLimits(position, marks.textLeft, marks.right) - marks.left;
      break;
    case Grip::kLeftIndent:
      position = ClampToLimits(position, marks.textLeft, marks.right);
      paragraph_.left = position - marks.textLeft;
      // Keeps the first line in place. If it is at 360 and the left indent moves to 1440, it
      // becomes -1080.
      paragraph_.firstLine = marks.firstLine - position;
      break;
    case Grip::kBothIndents:
      // Limits the distance instead of the position, so that both marks stay between the text's
      // edges and keep their distance. With marks at 360 and 720, a drag to 0 moves them by only
      // -360.
      paragraph_.left += ClampToLimits(position - marks.left, marks.textLeft - outer, marks.right - inner);
      break;
    case Grip::kRightIndent:
      // The edge is applied last, so the indent can't become negative even if `inner` is beyond
      // the edge.
      paragraph_.right = marks.edge - std::min(std::max(position, inner), marks.edge);
      break;
    case Grip::kEdge:
      // The width must be at least 1, because 0 means that the text is as wide as the window.
      paragraph_.width = ClampToLimits(position, std::max(inner + paragraph_.right, 1), kMaxTextWidth);
      // Otherwise, `GetMarks` would still take the edge from the window, and the mark wouldn't
      // move.
      paragraph_.followsWindow = false;
      break;
    case Grip::kTab:
      // The maximum also keeps dragged tabs below 32766 and 32767, which `GetTabPosition` treats
      // as the middle and the right edge.
      drag_->tab.position =
          std::min(ClampToLimits(position, outer, marks.edge) - marks.textLeft, kMaxTextWidth);
      break;
    case Grip::kBoundary:
      break;
  }
}

// Reports an event for every drag, even if the mark hasn't moved.
uint32_t RulerModel::EndDrag() {
  if (!drag_) return 0;
  // Clears the drag first, so that the columns are laid out from `table_` again when the host
  // handles the event.
  const Drag drag = *std::exchange(drag_, std::nullopt);
  if (drag.grip == Grip::kBoundary) {
    tableChanges_ |= TAVTABLE_COLUMNS | TAVTABLE_LEFTINDENT | TAVTABLE_RIGHTINDENT;
    return RULER_EVENT_TABLEFORMAT;
  }
  // A tab released outside the strip isn't put back, which deletes it. The host still learns that
  // the tabs have changed.
  if (drag.grip == Grip::kTab && drag.keepsTab) InsertTab(drag.tab, &paragraph_.tabs);
  paragraphChanges_ |= GetChangedMembers(drag.grip);
  return RULER_EVENT_PARAFORMAT;
}

// The change flags need no reset, because a drag sets them only when it ends.
void RulerModel::Cancel() {
  if (!drag_) return;
  paragraph_ = drag_->originalParagraph;
  table_ = drag_->originalTable;
  drag_.reset();
}

std::optional<int32_t> RulerModel::GuideX() const {
  if (!drag_ || (drag_->grip == Grip::kTab && !drag_->keepsTab)) return std::nullopt;
  const Marks marks = GetMarks(paragraph_);
  const auto at = [&](int32_t position) { return drag_->origin + settings.scale.ToPixels(position); };
  switch (drag_->grip) {
    case Grip::kFirstLine:
      return at(marks.firstLine);
    case Grip::kLeftIndent:
    case Grip::kBothIndents:
      return at(marks.left);
    case Grip::kRightIndent:
      return at(marks.right);
    case Grip::kEdge:
      return at(marks.edge);
    case Grip::kTab:
      return at(marks.GetTabPosition(drag_->tab));
    case Grip::kBoundary:
      break;
  }
  // Boundaries are already in pixels, unlike the other marks.
  return drag_->origin + drag_->columns.boundaries[drag_->boundary];
}

}  // namespace controls::ruler
