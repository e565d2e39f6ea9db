#pragma once

#include "filters/kit/session.h"
#include "uikit/base/help_topic_display.h"
#include "uikit/base/locale_resources.h"
#include "uikit/dialog/wait_cursor_and_drag_outline.h"

namespace framework {

// Keeps the help client available while any object of this type exists, so that dialogs can show help topics.
struct DialogHelpInitializer {
  explicit DialogHelpInitializer(const tagTOOLSESSION* tool) {
    uikit::g_hinstResource = tool->resources;
    uikit::BrixaHelpSetPause(uikit::PaintWhileWaiting);
    uikit::BrixaHelpInit("Software\\Brixa\\4\\BrixaHelp", 0);
  }
  ~DialogHelpInitializer() { uikit::BrixaHelpExit(); }
  DialogHelpInitializer(const DialogHelpInitializer&) = delete;
  DialogHelpInitializer& operator=(const DialogHelpInitializer&) = delete;
};

}  // namespace framework
