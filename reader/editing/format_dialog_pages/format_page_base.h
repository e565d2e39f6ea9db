// The base class of all dialog pages on which the user edits a format.
#pragma once

#include <algorithm>
#include <functional>
#include <span>

#include "platform/desk/window.h"
#include "reader/editing/formats/format_change_tracker.h"
#include "uikit/dialog/base_dialog.h"
#include "uikit/dialog/length_field.h"

namespace reader {

// The parameters of a page.
template <class Format>
struct PageBlock {
  Format format;
  int32_t unit = uikit::kUnitInch;
  // Called when the user clicks OK or Apply, but only if something has changed. If the change can't be
  // stored, this function displays an error message in front of `page` and returns false. Then the dialog
  // stays open.
  std::function<bool(const FormatChange<Format>& change, ZWND page)> apply;
  // True for character styles, link styles, highlighters and fields, in which a member can be unspecified.
  bool unspecifiedAllowed = false;
};

// A text field in which the user enters a length. It edits one member of the format.
template <class Format>
struct LengthControl {
  int id;
  uint32_t bit;
  int32_t Format::*member;
  int32_t min, max, step;
  bool zeroIsAuto = false;
};

// A check box that edits one member of the format.
template <class Format>
struct FlagControl {
  int id;
  uint32_t bit;
  uint8_t Format::*member;
};

// Radio buttons that edit one member of the format. Their IDs begin with `firstId`, and `values` contains the
// value for each button.
template <class Format>
struct RadioControls {
  int firstId;
  uint32_t bit;
  uint32_t Format::*member;
  std::span<const uint32_t> values;
};

template <class Format>
class FormatPageBase : public uikit::CZRPage {
 protected:
  FormatPageBase(uint32_t dialogId, const PageBlock<Format>& block)
      : CZRPage(dialogId),
        edit_(block.format, block.unspecifiedAllowed),
        unit_(block.unit),
        apply_(block.apply) {}

  virtual std::span<const LengthControl<Format>> GetLengthControls() const { return {}; }
  virtual std::span<const FlagControl<Format>> GetFlagControls() const { return {}; }
  virtual std::span<const RadioControls<Format>> GetRadioControls() const { return {}; }
  // Prepares and fills the controls that aren't listed in the three tables above.
  virtual void ShowCustomControls() {}
  // Called when the user has changed a control that isn't listed in the tables above. Stores the new value.
  // Returns false if no member of the format has changed.
  virtual bool ReadCustomControl(int /*id*/, int /*code*/) { return false; }
  virtual void ShowSample() {}
  // Called after the user has clicked OK or Apply and the changes have been stored. Replaces invalid input,
  // and input outside the valid range, with the value that the format has now.
  virtual void RefreshAfterApply() {}

  bool OnApply() override {
    if (!edit_.HasChanges()) return true;
    if (!apply_(edit_.GetChange(), Window())) return false;
    edit_.MarkChangesApplied();
    ShowStandardControls();
    RefreshAfterApply();
    return true;
  }

  const Format& Current() const { return edit_.Current(); }
  template <class Value>
  std::optional<Value> GetValue(uint32_t bit, Value Format::*member) const {
    return edit_.HasValues(bit) ? std::optional(Current().*member) : std::nullopt;
  }
  // Stores the value that the user has entered. If `value` is empty, the user has cleared the control.
  template <class Value>
  void SetValue(uint32_t bit, Value Format::*member, std::type_identity_t<std::optional<Value>> value) {
    if (value)
      edit_.ModifyMembers(bit).*member = *value;
    else
      edit_.Clear(bit);
  }

  FormatChangeTracker<Format> edit_;
  const int32_t unit_;

 private:
  // The sample depends on the size of its window, which isn't final until the page is visible. So this
  // message is posted to display the sample.
  static constexpr uint32_t kShowSample = desk::WM_USER;

  void OnInitDialog() final {
    ShowStandardControls();
    ShowCustomControls();
    CZRPage::OnInitDialog();
    desk::Wnd_Post(Window(), kShowSample);
  }

  intptr_t OnMessage(uint32_t message, uintptr_t wparam, intptr_t lparam) final {
    if (message == kShowSample) ShowSample();
    return CZRPage::OnMessage(message, wparam, lparam);
  }

  void OnCommand(int id, int code) final {
    if (!ReadStandardControl(id, code) && !ReadCustomControl(id, code)) return;
    SetChanged(edit_.HasChanges());
    ShowSample();
  }

  void ShowStandardControls() {
    for (const auto& length : GetLengthControls()) {
      uikit::Length_SetupField(Window(), length.id,
                               {unit_, length.min, length.max, length.step, length.zeroIsAuto});
      uikit::Length_SetValue(Window(), length.id, GetValue(length.bit, length.member));
    }
    for (const auto& flag : GetFlagControls()) {
      using enum desk::Check;
      desk::Dlg_SetTristate(Window(), flag.id, edit_.CanBeUnspecified(flag.bit));
      desk::Dlg_SetCheckState(Window(), flag.id,
                              !edit_.HasValues(flag.bit) ? kPartly
                              : Current().*flag.member   ? kOn
                                                         : kOff);
    }
    for (const auto& radios : GetRadioControls()) ShowRadios(radios);
  }

  void ShowRadios(const RadioControls<Format>& radios) {
    const int count = static_cast<int>(radios.values.size());
    const auto index =
        std::ranges::find(radios.values, GetValue(radios.bit, radios.member)) - radios.values.begin();
    desk::Dlg_SetCheckedRadio(Window(), radios.firstId, radios.firstId + count - 1,
                              index < count ? radios.firstId + static_cast<int>(index) : 0);
  }

  bool ReadStandardControl(int id, int code) {
    for (const auto& length : GetLengthControls()) {
      if (id != length.id || code != desk::kChanged) continue;
      SetValue(length.bit, length.member, uikit::Length_GetValueInRange(Window(), id));
      return true;
    }
    if (code != desk::kClicked) return false;
    for (const auto& flag : GetFlagControls()) {
      if (id != flag.id) continue;
      const desk::Check state = desk::Dlg_CheckState(Window(), id);
      SetValue(
          flag.bit, flag.member,
          state == desk::Check::kPartly ? std::nullopt : std::optional<uint8_t>(state == desk::Check::kOn));
      return true;
    }
    for (const auto& radios : GetRadioControls()) {
      if (id < radios.firstId || id >= radios.firstId + std::ssize(radios.values)) continue;
      // A click on the radio button that is already selected clears the selection, provided that the member
      // can be unspecified.
      const uint32_t value = radios.values[id - radios.firstId];
      const bool wasChecked = GetValue(radios.bit, radios.member) == value;
      if (!wasChecked) SetValue(radios.bit, radios.member, value);
      if (wasChecked && edit_.CanBeUnspecified(radios.bit)) edit_.Clear(radios.bit);
      ShowRadios(radios);
      return true;
    }
    return false;
  }

  decltype(PageBlock<Format>::apply) apply_;
};

}  // namespace reader
