// The About box, the password dialog and the folder browser. Their resources are in this library's resource
// module.
#pragma once

#include <cstddef>
#include <string>

#include "uikit/dialog/base_dialog.h"

namespace uikit {

constexpr uint32_t kPasswordDialog = 10023;
constexpr uint32_t kBrowseDialog = 173;

// An About box. The program provides the dialog resource, and this class fills in the controls. Control 132
// shows the title in large bold type, 133 the version, 134 the copyright, 135 trademarks in small type, 136
// the name of the operating system, and 137 the picture. Each of these controls is optional.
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

// Lets the user choose a folder. Starts at `*path`, or at the user's home folder if `*path` isn't a folder.
// Returns false if the user cancels. `isDrive` receives whether "/" was chosen.
bool BrowseDialog(ZWND parent, uint32_t dialogId, std::string* path, bool* isDrive = nullptr);

// Asks for a password of at most `size` - 1 characters. The dialog must contain a text field with the ID 100.
// If `buffer` isn't empty, it contains the previous password, and the dialog says that this password was
// wrong. Returns false and leaves `buffer` unchanged if the user cancels. The caption contains the name of
// `file`.
bool PasswordDialog(const ResourceModule* module, uint32_t dialogId, ZWND parent, char* buffer, size_t size,
                    std::string_view file = {});

}  // namespace uikit
