// Small things that windows of all programs need.
#pragma once

#include <initializer_list>
#include <string>
#include <string_view>

#include "common/message.h"
#include "platform/desk/types.h"

namespace uikit {

// A message box (platform/desk/common_dialogs.h). The format is a literal or a resource text, with "%s" and
// "%d"; names, paths and error texts go in as inserts.
int SMessageBox(ZWND owner, std::string_view format, std::string_view caption, uint32_t style,
                std::initializer_list<common::Insert> inserts = {});

// With its digits grouped as the user's locale has it.
std::string GetIntegerFormat(int64_t value);

// Lets time pass under the wait cursor, while windows paint but take no input: for `BrixaHelpSetPause`.
void PaintWhileWaiting(int32_t milliseconds);

// Lets the outline of `rect` follow the mouse, whose button is down at `point`; both are on the screen. Then
// `*point` is where it was let go. False when the point lies outside, or the drag was cancelled.
bool DragRect(ZWND window, ZPOINT* point, const ZRECT& rect, int thickness);

}  // namespace uikit
