#include "uikit/panes/pane_manager.h"

#include <algorithm>

namespace uikit {
namespace {

constexpr int32_t ZRECT::*kEdges[] = {&ZRECT::left, &ZRECT::top, &ZRECT::right, &ZRECT::bottom};

bool IsPane(const CPaneMgr* manager, int32_t pane) {
  return pane >= 0 && pane < PaneMgr_GetCount(manager);
}

bool IsSide(int32_t side) {
  return side >= kPaneLeft && side <= kPaneBottom;
}

// Moves one edge of the rectangle inward by `amount`.
void Shorten(ZRECT* rect, int32_t edge, int32_t amount) {
  rect->*kEdges[edge] += edge < 2 ? amount : -amount;
}

}  // namespace

CPaneMgr* PaneMgr_Create() {
  return new CPaneMgr;
}

void PaneMgr_Destroy(CPaneMgr* manager) {
  delete manager;
}

void PaneMgr_SetPos(CPaneMgr* manager, const ZRECT& area) {
  manager->requestedArea = area;
}

void PaneMgr_SetClientEdge(CPaneMgr* manager, bool on) {
  manager->edge = on ? kClientEdge : 0;
}

int32_t PaneMgr_Split(CPaneMgr* manager, int32_t pane, int32_t orientation, int32_t percent) {
  return PaneMgr_DoSplit(manager, pane, orientation, std::clamp(percent, 0, 100) * 10);
}

int32_t PaneMgr_DoSplit(CPaneMgr* manager, int32_t pane, int32_t orientation, int32_t thousandths) {
  const int32_t added = manager->splits.Split(pane, orientation, thousandths);
  manager->panes.resize(manager->splits.GetPaneCount());
  return added;
}

std::vector<tagSPLITINFO> PaneMgr_GetSplitInfo(const CPaneMgr* manager) {
  return manager->splits.Save();
}

bool PaneMgr_SetSplitInfo(CPaneMgr* manager, std::span<const tagSPLITINFO> splits) {
  return std::ranges::all_of(splits, [&](const tagSPLITINFO& split) {
    return PaneMgr_DoSplit(manager, split.pane, split.orientation, split.position) >= 0;
  });
}

int32_t PaneMgr_GetCount(const CPaneMgr* manager) {
  return manager->splits.GetPaneCount();
}

uintptr_t PaneMgr_GetData(const CPaneMgr* manager, int32_t pane) {
  return IsPane(manager, pane) ? manager->panes[pane].value : 0;
}

void PaneMgr_SetData(CPaneMgr* manager, int32_t pane, uintptr_t value) {
  if (IsPane(manager, pane)) manager->panes[pane].value = value;
}

int32_t PaneMgr_GetPane(const CPaneMgr* manager, uintptr_t value) {
  const auto found = std::ranges::find(manager->panes, value, &CPane::value);
  return found == manager->panes.end() ? -1 : static_cast<int32_t>(found - manager->panes.begin());
}

void PaneMgr_Show(CPaneMgr* manager, int32_t pane, int32_t mode) {
  if (mode == kShowAllPanes) manager->singlePane.reset();
  if (mode == kShowOnePane && IsPane(manager, pane)) manager->singlePane = pane;
}

void PaneMgr_AddAttachment(CPaneMgr* manager, int32_t pane, int32_t side, int32_t thickness) {
  if (IsPane(manager, pane) && IsSide(side)) manager->panes[pane].strips[side - 1] = std::max(thickness, 0);
}

void PaneMgr_DelAttachment(CPaneMgr* manager, int32_t pane, int32_t side) {
  PaneMgr_AddAttachment(manager, pane, side, 0);
}

void PaneMgr_SetAttachmentOrder(CPaneMgr* manager, int32_t pane, int32_t side, int32_t rank) {
  if (!IsPane(manager, pane) || !IsSide(side)) return;
  auto& ranks = manager->panes[pane].ranks;
  std::ranges::replace(ranks, rank, int32_t{ranks[side - 1]});
  ranks[side - 1] = rank;
}

ZRECT PaneMgr_GetTrueRect(const CPaneMgr* manager, int32_t pane) {
  if (!IsPane(manager, pane) || manager->singlePane.value_or(pane) != pane) return {};
  const ZRECT rect = manager->singlePane ? manager->GetLayoutArea().Inflated(-manager->edge, -manager->edge)
                                         : manager->LayOut().panes[pane];
  return rect.Intersected(manager->requestedArea);
}

ZRECT PaneMgr_GetRect(const CPaneMgr* manager, int32_t pane) {
  ZRECT rect = PaneMgr_GetTrueRect(manager, pane);
  if (rect.IsEmpty()) return {};
  for (int32_t edge = 0; edge < 4; ++edge) Shorten(&rect, edge, manager->panes[pane].strips[edge]);
  return rect.IsEmpty() ? ZRECT{} : rect;
}

ZRECT PaneMgr_GetAttachmentRect(const CPaneMgr* manager, int32_t pane, int32_t side) {
  const ZRECT whole = PaneMgr_GetTrueRect(manager, pane);
  if (whole.IsEmpty() || !IsSide(side)) return {};
  const CPane& owner = manager->panes[pane];
  const int32_t own = side - 1;

  ZRECT rest = whole;
  Shorten(&rest, own, owner.strips[own]);
  ZRECT strip = whole;
  strip.*kEdges[(own + 2) % 4] = rest.*kEdges[own];
  // The area that remains after the strips with a lower rank have taken their space. If the pane is too small
  // for two opposite strips, this also prevents them from overlapping.
  ZRECT free = whole;
  for (int32_t edge = 0; edge < 4; ++edge) {
    if (owner.ranks[edge] < owner.ranks[own]) Shorten(&free, edge, owner.strips[edge]);
  }
  return strip.Intersected(free);
}

}  // namespace uikit
