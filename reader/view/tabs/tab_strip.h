// The strip of tabs at the top or bottom of a view. If there isn't enough space for the names of the tabs,
// the strip shows only their icons.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "platform/desk/picture.h"

namespace reader {

inline constexpr char kTabMgrClass[] = "Brixa TabMgr";
// Window style: the tabs are at the top of the view.
constexpr uint32_t TMS_TOP = 1;

void TabMgr_Register();
int32_t TabMgr_GetHeight();

// Inserts a tab before the one at `index`, or at the end if `index` is -1. Returns its index. The first tab
// that is inserted becomes the current one.
int32_t TabMgr_Insert(ZWND window, int32_t index, std::string text, desk::Picture picture);
int32_t TabMgr_GetCount(ZWND window);
int32_t TabMgr_GetCurTab(ZWND window);  // -1 if there are no tabs
void TabMgr_SetCurTab(ZWND window, int32_t index);
// The handler is called whenever another tab becomes the current one. It is also called immediately for the
// current tab.
void TabMgr_SetEventHandler(ZWND window, std::function<void(int32_t index)> handler);

}  // namespace reader
