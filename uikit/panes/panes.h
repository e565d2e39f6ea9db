// Divides a window's area into panes by successive splits, with bars between them that the user drags, and
// keeps strips along a pane's sides for rulers and scroll bars. The host hands on painting, cursor and button
// messages, and asks where its child windows belong. The layout scales with the area.
//
// A call that names an unknown pane or side changes nothing, and gives 0 or an empty rectangle.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "platform/desk/types.h"

namespace uikit {

struct CPaneMgr;

enum SplitOrientation : int32_t {
  kSplitHorizontal = 1,  // a horizontal bar; the new pane lies below it
  kSplitVertical = 2,    // a vertical bar; the new pane lies to its right
};
enum PaneSide : int32_t { kPaneLeft = 1, kPaneTop = 2, kPaneRight = 3, kPaneBottom = 4 };
enum PaneShow : int32_t { kShowAllPanes = 1, kShowOnePane = 2 };

// One split of a saved layout.
struct tagSPLITINFO {
  int32_t pane;
  int32_t orientation;
  int32_t position;  // thousandths of what the pane covered
  bool operator==(const tagSPLITINFO&) const = default;
};

// With one pane, number 0.
CPaneMgr* PaneMgr_Create();
void PaneMgr_Destroy(CPaneMgr* manager);
// An area too small for the bars is laid out larger, and cut off.
void PaneMgr_SetPos(CPaneMgr* manager, const ZRECT& area);
// Whether 2 pixels stay free around the panes, as they do at first.
void PaneMgr_SetClientEdge(CPaneMgr* manager, bool on);

// The new pane's number, or -1 for an unknown pane or orientation. A place beyond an end counts as that end.
int32_t PaneMgr_Split(CPaneMgr* manager, int32_t pane, int32_t orientation, int32_t percent);
int32_t PaneMgr_DoSplit(CPaneMgr* manager, int32_t pane, int32_t orientation, int32_t thousandths);
// The splits in the order in which they were made. Applied to a new manager they give the same panes.
// Applying stops at the first that fails, and answers false.
std::vector<tagSPLITINFO> PaneMgr_GetSplitInfo(const CPaneMgr* manager);
bool PaneMgr_SetSplitInfo(CPaneMgr* manager, std::span<const tagSPLITINFO> splits);

int32_t PaneMgr_GetCount(const CPaneMgr* manager);
// The host's value for a pane, normally its window; and the first pane with that value, or -1.
uintptr_t PaneMgr_GetData(const CPaneMgr* manager, int32_t pane);
void PaneMgr_SetData(CPaneMgr* manager, int32_t pane, uintptr_t value);
int32_t PaneMgr_GetPane(const CPaneMgr* manager, uintptr_t value);
// All panes, or this one alone over the whole area.
void PaneMgr_Show(CPaneMgr* manager, int32_t pane, int32_t mode);

void PaneMgr_AddAttachment(CPaneMgr* manager, int32_t pane, int32_t side, int32_t thickness);
void PaneMgr_DelAttachment(CPaneMgr* manager, int32_t pane, int32_t side);
// Where two strips meet, that of the lower rank gets the corner. At first left is 1, right 2, top 3 and
// bottom 4; the side that had the rank gets this side's.
void PaneMgr_SetAttachmentOrder(CPaneMgr* manager, int32_t pane, int32_t side, int32_t rank);

// A pane with its strips, without them, and one strip. All zero when nothing of it shows.
ZRECT PaneMgr_GetTrueRect(const CPaneMgr* manager, int32_t pane);
ZRECT PaneMgr_GetRect(const CPaneMgr* manager, int32_t pane);
ZRECT PaneMgr_GetAttachmentRect(const CPaneMgr* manager, int32_t pane, int32_t side);

// Paints the frames around the panes and the bars between them.
void PaneMgr_Draw(const CPaneMgr* manager, ZDC surface);
// For a pointer that moves to this place of the window: sets the cursor, and answers whether it is on a bar.
bool PaneMgr_SetCursor(const CPaneMgr* manager, ZWND window, ZPOINT point);
// For a button that went down there: when it is on a bar, or on several where they meet, lets the user drag
// until it goes up and answers true. The host then places its windows again, unless `window` is gone.
bool PaneMgr_Track(CPaneMgr* manager, ZWND window, ZPOINT point);

}  // namespace uikit
