/*
 * Asks for a zoom percentage in a modal dialog and returns it only if the user confirms with OK.
 * The number field holds the value being edited: a click on a preset writes into the field, and a
 * change in the field selects the matching preset. The chosen zoom is stored only when the input
 * is read back, where it is also forced into the allowed range.
 */
#include <algorithm>

#include "reader/view/file_commands.h"
#include "reader/view/small_dialogs/strings.enu.h"
#include "uikit/dialog/base_dialog.h"
#include "uikit/dialog/length_field.h"

namespace reader {
namespace {

using namespace desk;

constexpr int32_t kMinZoom = 10, kOriginalZoom = 100;

class CZoomDlg : public uikit::CZRDialog {
 public:
  CZoomDlg(ZWND owner, int32_t zoom, int32_t maxZoom)
      : CZRDialog(107, owner), zoom_(zoom), maxZoom_(maxZoom) {}

  int32_t Zoom() const { return zoom_; }

 private:
  enum { kPercent = 100, kFirstPreset = 218, kOther = 221 };
  static constexpr int32_t kPresets[] = {200, 100, 75};

  void OnInitDialog() override {
    InitSpinner(kPercent, zoom_ ? zoom_ : kOriginalZoom, kMinZoom, maxZoom_, 1, uikit::kUnitPlain);
    CheckPreset();
    Dlg_FocusControl(Window(), kPercent);
    CZRDialog::OnInitDialog();
  }

  void OnCommand(int id, int code) override {
    if (id == kPercent && code == kChanged) CheckPreset();
    // The option at `kOther` stands for no number, so a click on it leaves the field alone.
    if (id >= kFirstPreset && id < kOther && code == kClicked)
      uikit::Length_SetValue(Window(), kPercent, kPresets[id - kFirstPreset]);
  }

  bool UpdateData(bool save) override {
    if (!save) return true;
    const int32_t typed = Typed();
    // With a maximum of 400, typing 5 gives 10. That differs from the input, so it is refused and
    // the field shows 10.
    zoom_ = std::max(std::min(typed, maxZoom_), kMinZoom);
    if (zoom_ == typed) return true;
    ErrorMessageBox(msg::kNumberOutOfRange, kIconStop, {kMinZoom, maxZoom_});
    uikit::Length_SetValue(Window(), kPercent, zoom_);
    CheckPreset();
    Dlg_FocusControl(Window(), kPercent);
    return false;
  }

  int32_t Typed() const { return uikit::Length_GetValue(Window(), kPercent).value_or(0); }

  // Selects the preset that matches the typed value. If there is none, `index` refers to the option "Other",
  // which follows the presets.
  void CheckPreset() {
    // 75 is at index 2 and selects 220; 90 gives index 3 and thus 221.
    const auto index = static_cast<int>(std::ranges::find(kPresets, Typed()) - kPresets);
    Dlg_SetCheckedRadio(Window(), kFirstPreset, kOther, kFirstPreset + index);
  }

  int32_t zoom_, maxZoom_;
};

}  // namespace

std::optional<int32_t> ZoomDialog(ZWND owner, int32_t zoom, int32_t max) {
  CZoomDlg dialog(owner, zoom, max);
  if (dialog.DoModal() != kIdOk) return std::nullopt;
  return dialog.Zoom();
}

}  // namespace reader
