// An option page that is currently open. This class transfers values between the stored options and the
// controls. It works with any implementation of the controls, so that tests need no windows.
#pragma once

#include "filters/kit/option_pages.h"

namespace flt {

class ActiveOptionPage {
 public:
  // Fills the controls. `flags` are the flags in tagFLTOPTDATA. The page and the controls must outlive this
  // object.
  ActiveOptionPage(const OptionPage& page, uint32_t flags, PageControls& controls);

  // Call this when the user has clicked or changed a control.
  void OnCommand(int control);
  bool OnLeave();
  // Writes the options. Returns 0 or the writer's error code.
  int32_t Apply();

 private:
  // An option that is displayed on the page.
  struct ShownOption {
    const OptionRow* row;
    std::string option;
    size_t boxIndex;                         // index of the check box if the row is a tree
    std::optional<std::string> storedValue;  // value when the page was opened
    // Value of the control when the page was opened. It differs from `storedValue` if the control can't show
    // the stored value.
    std::string initialValue;
  };

  std::optional<std::string> ReadStoredValue(const OptionRow& row, const std::string& option) const;
  void ShowOptionRow(const OptionRow& row);
  void ShowOptionTree(const OptionRow& row);
  void SetValue(const OptionRow& row, const std::string& value);
  std::string GetValue(const OptionRow& row, size_t boxIndex);
  void UpdateEnabledRows();

  const OptionPage& page_;
  PageControls& controls_;
  std::vector<ShownOption> shownOptions_;
};

}  // namespace flt
