// A typical dialog of a program, used by tests and by the trial program.
#pragma once

#include "uikit/dialog/base_dialog.h"
#include "uikit/dialog/length_field.h"

namespace uikit {

inline const ResourceModule* LoadTestModule() {
  return g_hinstResource = LoadLocaleDLL(nullptr, 0x409, "Trial%s%s");
}

class CMarginsDlg : public CZRDialog {
 public:
  enum : int { kDialogId = 500, kLeft = 100, kWidth, kLines, kRemarks, kMirrored = 197 };
  static constexpr int32_t kPageWidth = 31680, kLineHeight = 256;

  explicit CMarginsDlg(ZWND parent = nullptr) : CZRDialog(kDialogId, parent) {}

  std::optional<int32_t> left = 1001, width, lines = kLineHeight;
  bool mirrored = false;
  std::string remarks;
  int changes = 0;
  TopicViewer* viewer = nullptr;

 protected:
  void OnInitDialog() override {
    InitSpinner(kLeft, 0, 0, kPageWidth, 360, kUnitCentimeter);
    Length_SetupField(
        Window(), kWidth,
        {.zeroIsAuto = true, .negativeIsPercent = true, .stepper = [](int32_t value, int direction) {
           return value + direction * (value > 0 || (value == 0 && direction > 0) ? 360 : 500);
         }});
    Length_SetupField(
        Window(), kLines,
        {.min = kLineHeight, .max = 5 * kLineHeight, .step = kLineHeight / 2, .scale = kLineHeight});
    CZRDialog::OnInitDialog();
  }

  bool UpdateData(bool save) override {
    ShowOrSaveValue(save, kMirrored, &mirrored);
    ShowOrSaveValue(save, kRemarks, &remarks);
    for (const auto& [id, value] :
         {std::pair(kLeft, &left), std::pair(kWidth, &width), std::pair(kLines, &lines)}) {
      if (save) *value = Length_GetValueInRange(Window(), id);
      if (!save) Length_SetValue(Window(), id, *value);
    }
    if (!save || remarks.find('%') == std::string::npos) return true;
    ErrorMessageBox("'%s' is no remark.", desk::kIconStop, {remarks});
    return false;
  }

  void OnCommand(int, int code) override { changes += code == desk::kChanged; }

  std::span<const tagCTXTHELP> GetContextHelp() override {
    static constexpr tagCTXTHELP kTopics[] = {{kLeft, 600}, {kWidth, -1}};
    return kTopics;
  }
  TopicViewer* GetHelpObject() override { return viewer; }
  int GetNoHelpID() override { return 601; }
};

}  // namespace uikit
