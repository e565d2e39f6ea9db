// The strip of tabs along a view's top or bottom. Where their texts do not fit, it shows their pictures
// alone.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "platform/desk/picture.h"

namespace reader {

inline constexpr char kTabMgrClass[] = "Brixa TabMgr";
// Its style bit: the tabs stand above their pages.
constexpr uint32_t TMS_TOP = 1;

void TabMgr_Register();
int32_t TabMgr_GetHeight();

// Before the tab at `index`, or with -1 at the end; answers its index. The first one becomes current.
int32_t TabMgr_Insert(ZWND window, int32_t index, std::string text, desk::Picture picture);
int32_t TabMgr_GetCount(ZWND window);
int32_t TabMgr_GetCurTab(ZWND window);  // -1 without tabs
void TabMgr_SetCurTab(ZWND window, int32_t index);
// It hears of each tab that becomes current, and of the current one at once.
void TabMgr_SetEventHandler(ZWND window, std::function<void(int32_t index)> handler);

}  // namespace reader
