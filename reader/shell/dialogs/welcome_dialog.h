// Lets the user choose what to do first, such as opening an infobase.
#pragma once

#include <string>
#include <vector>

#include "uikit/dialog/base_dialog.h"

namespace reader::shell {

class WelcomeDialog : public uikit::CZRDialog {
 public:
  static constexpr uint32_t kDialogId = 142;
  enum Choice { kNothing, kExplore, kOpen, kHowDoI, kOverview, kFind };

  WelcomeDialog(ZWND parent, std::vector<std::string> recentFiles, bool canFind)
      : CZRDialog(kDialogId, parent), recentFiles_(std::move(recentFiles)), canFind_(canFind) {}

  bool showAgain = true;  // whether the dialog is shown at startup
  // What the user wants to do. Remains kNothing unless the user clicks OK.
  Choice choice = kNothing;
  // The infobase to open if `choice` is kOpen. Empty if the user wants to open one that isn't in the list.
  std::string file;

 private:
  bool UpdateData(bool save) override;
  void OnCommand(int id, int code) override;
  void OnCancel() override;

  std::vector<std::string> recentFiles_;
  bool canFind_;
};

}  // namespace reader::shell
