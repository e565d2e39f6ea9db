// The about box, the pass-phrase dialog and the folder browser, from this library's resource module.
#pragma once

#include <cstddef>
#include <string>

#include "uikit/dialog/zr_dialog.h"

namespace uikit {

constexpr uint32_t kPasswordDialog = 10023;
constexpr uint32_t kBrowseDialog = 173;

// Fills a program's own resource: its title (132) large and bold, the version (133), the copyright (134), its
// trademarks (135) small, the system's name (136) and the picture (137). Any of them may be missing.
class CAboutDlg : public CZRDialog {
 public:
  CAboutDlg(ZWND parent, uint32_t dialogId, uint32_t pictureId, const ResourceModule* module = nullptr)
      : CZRDialog(module, dialogId, parent), pictureId_(pictureId) {}

 protected:
  void OnInitDialog() override;

 private:
  uint32_t pictureId_;
};
void AboutDialog(ZWND parent, uint32_t dialogId, uint32_t pictureId);

// Opens at `*path`, or else at the home folder. False when cancelled. `isDrive` says whether "/" was chosen.
bool BrowseDialog(ZWND parent, uint32_t dialogId, std::string* path, bool* isDrive = nullptr);

// Asks in field 100 for at most `size` - 1 characters, and says so when what `buffer` holds was wrong. False,
// and `buffer` untouched, when cancelled. The caption names the file that asks.
bool PasswordDialog(const ResourceModule* module, uint32_t dialogId, ZWND parent, char* buffer, size_t size,
                    std::string_view file = {});

}  // namespace uikit
