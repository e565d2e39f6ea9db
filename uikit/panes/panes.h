// Divides a window into panes that are separated by movable bars. Each pane can have strips along its sides,
// for rulers and scroll bars. The window forwards its paint, cursor and mouse messages to these functions,
// and asks them for the positions of its child windows. When the window is resized, the panes are resized in
// proportion.
//
// Functions that are called with an unknown pane or side change nothing, and return 0 or an empty rectangle.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "platform/desk/types.h"

namespace uikit {

struct CPaneMgr;

enum SplitOrientation : int32_t {
  kSplitHorizontal = 1,  // a horizontal bar; the new pane is below the bar
  kSplitVertical = 2,    // a vertical bar; the new pane is to the right of the bar
};
enum PaneSide : int32_t { kPaneLeft = 1, kPaneTop = 2, kPaneRight = 3, kPaneBottom = 4 };
enum PaneShow : int32_t { kShowAllPanes = 1, kShowOnePane = 2 };

// One split in a saved layout. It divides a pane into two, with a bar between them.
struct tagSPLITINFO {
  int32_t pane;
  int32_t orientation;
  int32_t position;  // position of the bar in the area that was split, in thousandths
  bool operator==(const tagSPLITINFO&) const = default;
};

// Creates a manager with a single pane, which has the number 0.
CPaneMgr* PaneMgr_Create();
void PaneMgr_Destroy(CPaneMgr* manager);
// Sets the area that the panes fill. If it is too small for all bars, the layout is larger than the area and
// gets clipped.
void PaneMgr_SetPos(CPaneMgr* manager, const ZRECT& area);
// Turns the margin of 2 pixels around the panes on or off. By default, it is on.
void PaneMgr_SetClientEdge(CPaneMgr* manager, bool on);

// Both functions split a pane and return the number of the new pane, or -1 if the pane or the orientation is
// invalid. Positions outside the pane are moved to its nearest edge.
int32_t PaneMgr_Split(CPaneMgr* manager, int32_t pane, int32_t orientation, int32_t percent);
int32_t PaneMgr_DoSplit(CPaneMgr* manager, int32_t pane, int32_t orientation, int32_t thousandths);
// Returns all splits in the order in which they were made. PaneMgr_SetSplitInfo repeats them in a new
// manager, which results in the same panes. It stops at the first split that fails, and returns false.
std::vector<tagSPLITINFO> PaneMgr_GetSplitInfo(const CPaneMgr* manager);
bool PaneMgr_SetSplitInfo(CPaneMgr* manager, std::span<const tagSPLITINFO> splits);

int32_t PaneMgr_GetCount(const CPaneMgr* manager);
// A value that the window can store for each pane, normally the child window in that pane. PaneMgr_GetPane
// returns the first pane with this value, or -1 if there is none.
uintptr_t PaneMgr_GetData(const CPaneMgr* manager, int32_t pane);
void PaneMgr_SetData(CPaneMgr* manager, int32_t pane, uintptr_t value);
int32_t PaneMgr_GetPane(const CPaneMgr* manager, uintptr_t value);
// Shows all panes (kShowAllPanes), or only this pane, which then fills the whole area (kShowOnePane).
void PaneMgr_Show(CPaneMgr* manager, int32_t pane, int32_t mode);

void PaneMgr_AddAttachment(CPaneMgr* manager, int32_t pane, int32_t side, int32_t thickness);
void PaneMgr_DelAttachment(CPaneMgr* manager, int32_t pane, int32_t side);
// Sets the rank of a strip. Where two strips meet, the one with the lower rank gets the corner. By default,
// the ranks are left 1, right 2, top 3 and bottom 4. If another side already has this rank, the two sides
// swap their ranks.
void PaneMgr_SetAttachmentOrder(CPaneMgr* manager, int32_t pane, int32_t side, int32_t rank);

// Return the rectangle of a pane including its strips, of the pane without its strips, and of one strip. The
// rectangle is empty if no part of it is visible.
ZRECT PaneMgr_GetTrueRect(const CPaneMgr* manager, int32_t pane);
ZRECT PaneMgr_GetRect(const CPaneMgr* manager, int32_t pane);
ZRECT PaneMgr_GetAttachmentRect(const CPaneMgr* manager, int32_t pane, int32_t side);

// Paints the frames around the panes, and the bars between the panes.
void PaneMgr_Draw(const CPaneMgr* manager, ZDC surface);
// Sets the cursor for a mouse pointer at this point in the window, and returns whether the pointer is on a
// bar.
bool PaneMgr_SetCursor(const CPaneMgr* manager, ZWND window, ZPOINT point);
// Call this function when the mouse button is pressed at this point. If there is a bar, or several bars that
// meet, lets the user drag them until the button is released, and returns true. Afterwards, the caller must
// move its child windows to their new positions, unless `window` was destroyed in the meantime.
bool PaneMgr_Track(CPaneMgr* manager, ZWND window, ZPOINT point);

}  // namespace uikit
