#pragma once

#include "filters/kit/session.h"
#include "uikit/base/help_client.h"
#include "uikit/base/locale_resources.h"
#include "uikit/dialog/window_tools.h"

namespace framework {

// Keeps the help client available while any object of this type exists, so that dialogs can show help topics.
struct HelpScope {
  explicit HelpScope(const tagTOOLSESSION* tool) {
    uikit::g_hinstResource = tool->resources;
    uikit::BrixaHelpSetPause(uikit::PaintWhileWaiting);
    uikit::BrixaHelpInit("Software\\Brixa\\4\\BrixaHelp", 0);
  }
  ~HelpScope() { uikit::BrixaHelpExit(); }
  HelpScope(const HelpScope&) = delete;
  HelpScope& operator=(const HelpScope&) = delete;
};

}  // namespace framework
