// Offers the first thing to do.
#pragma once

#include <string>
#include <vector>

#include "uikit/dialog/zr_dialog.h"

namespace reader::shell {

class WelcomeDialog : public uikit::CZRDialog {
 public:
  static constexpr uint32_t kDialogId = 142;
  enum Choice { kNothing, kExplore, kOpen, kHowDoI, kOverview, kFind };

  WelcomeDialog(ZWND parent, std::vector<std::string> recentFiles, bool canFind)
      : CZRDialog(kDialogId, parent), recentFiles_(std::move(recentFiles)), canFind_(canFind) {}

  // These are set by OK.
  Choice choice = kNothing;
  std::string file;  // for kOpen; empty when it is still to be chosen
  bool showAgain = true;

 private:
  bool UpdateData(bool save) override;
  void OnCommand(int id, int code) override;

  std::vector<std::string> recentFiles_;
  bool canFind_;
};

}  // namespace reader::shell
