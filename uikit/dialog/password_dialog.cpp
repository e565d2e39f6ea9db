#include <algorithm>

#include "common/ascii_case.h"
#include "platform/path.h"
#include "uikit/base/help_topic_display.h"
#include "uikit/dialog/common_dialogs.h"

namespace uikit {
namespace {

constexpr int kPhrase = 100, kWrong = 101, kShadowHint = 102;
constexpr size_t kMaxFieldLength = 32767;

class CPasswordDlg : public CZRDialog {
 public:
  CPasswordDlg(const ResourceModule* module, uint32_t number, ZWND parent, char* buffer, size_t size,
               std::string_view file)
      : CZRDialog(module, number, parent),
        buffer_(buffer),
        maxLength_(std::min(size - 1, kMaxFieldLength)),
        name_(platform::GetFileName(file)) {}

 protected:
  bool UpdateData(bool save) override {
    if (save) {
      buffer_[desk::Dlg_Text(Window(), kPhrase).copy(buffer_, maxLength_)] = '\0';
    } else {
      if (!name_.empty())
        desk::Dlg_SetText(Window(), desk::kSelf, name_ + " - " + desk::Dlg_Text(Window(), desk::kSelf));
      desk::Dlg_SetMaxLength(Window(), kPhrase, static_cast<int>(maxLength_));
      desk::Dlg_Show(Window(), kWrong, *buffer_ != '\0');
      desk::Dlg_Show(Window(), kShadowHint,
                     *buffer_ != '\0' && common::ToAsciiLower(name_).ends_with(".sdw"));
    }
    return true;
  }

  // All programs use the same help topic, even if they have their own dialog resource.
  void OnHelp(int) override { Help(kHelpForDialog, kPasswordDialog); }

 private:
  char* buffer_;
  size_t maxLength_;
  std::string name_;
};

}  // namespace

bool PasswordDialog(const ResourceModule* module, uint32_t dialogId, ZWND parent, char* buffer, size_t size,
                    std::string_view file) {
  return size > 0 && CPasswordDlg(module, dialogId, parent, buffer, size, file).DoModal() == desk::kIdOk;
}

}  // namespace uikit
