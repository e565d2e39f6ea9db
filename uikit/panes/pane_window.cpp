// Painting, cursor and mouse handling for a window that is divided into panes.
#include <algorithm>

#include "platform/desk/drawing.h"
#include "platform/desk/style.h"
#include "platform/desk/window.h"
#include "uikit/panes/pane_manager.h"

namespace uikit {
namespace {

// Returns the indexes of all bars at this point.
std::vector<size_t> HitBars(const CPaneMgr& manager, const PaneLayout& layout, ZPOINT point) {
  std::vector<size_t> hit;
  for (size_t i = 0; i < layout.bars.size() && !manager.singlePane; ++i) {
    if (layout.bars[i].rect.Contains(point)) hit.push_back(i);
  }
  return hit;
}

}  // namespace

void PaneMgr_Draw(const CPaneMgr* manager, ZDC surface) {
  const desk::SavedState saved(surface);
  desk::Draw_Clip(surface, manager->requestedArea);
  const PaneLayout layout =
      manager->singlePane ? PaneLayout{{manager->GetLayoutArea().Inflated(-manager->edge, -manager->edge)}}
                          : manager->LayOut();
  // Don't paint the panes. They contain child windows, which paint themselves.
  for (const ZRECT& pane : layout.panes) {
    if (!pane.IsEmpty()) desk::Draw_ExcludeFromClip(surface, pane);
  }
  desk::Draw_Fill(surface, manager->requestedArea, desk::Style_Color(desk::SystemColor::kFace));
  for (const PaneBar& bar : layout.bars) desk::Style_DrawSplitter(surface, bar.rect.Inflated(-1, -1));
  for (const ZRECT& pane : layout.panes) desk::Style_DrawFrame(surface, pane.Inflated(1, 1));
}

bool PaneMgr_SetCursor(const CPaneMgr* manager, ZWND window, ZPOINT point) {
  const PaneLayout layout = manager->LayOut();
  bool rows = false, columns = false;
  for (const size_t bar : HitBars(*manager, layout, point)) {
    (layout.bars[bar].orientation == kSplitHorizontal ? rows : columns) = true;
  }
  using desk::Cursor;
  desk::Wnd_SetCursor(window, rows ? (columns ? Cursor::kMove : Cursor::kSplitRows)
                                   : (columns ? Cursor::kSplitColumns : Cursor::kArrow));
  return rows || columns;
}

bool PaneMgr_Track(CPaneMgr* manager, ZWND window, ZPOINT point) {
  // The window and its manager may be destroyed during the drag, so the drag works with a copy.
  const CPaneMgr before = *manager;
  const std::vector<size_t> hit = HitBars(before, before.LayOut(), point);
  if (hit.empty() || desk::Wnd_GetCapture()) return false;

  CPaneMgr moved = before;
  desk::Overlay outline(window);
  const auto moveTo = [&](ZPOINT to) {
    moved = before;
    moved.splits.DragBar(before.GetLayoutArea(), before.edge, point, to);
    const PaneLayout layout = moved.LayOut();
    std::vector<ZRECT> bars;
    for (const size_t bar : hit) {
      bars.push_back(desk::Wnd_ToScreen(window, layout.bars[bar].rect.Intersected(before.requestedArea)));
    }
    outline.ShowBars(bars);
    return true;
  };
  moveTo(point);
  desk::Wnd_TrackDrag(window, [&](const desk::TrackStep& step) { return moveTo(step.point); },
                      {.escapeCancels = false});

  if (desk::Wnd_Exists(window) && manager->panes.size() == before.panes.size())
    manager->splits = moved.splits;
  desk::Wnd_Invalidate(window);
  return true;
}

}  // namespace uikit
