// An option page while it is open: moves values between its options and its controls, whatever shows those.
#pragma once

#include "filters/kit/pages.h"

namespace flt {

class OpenPage {
 public:
  // Fills the controls. `flags` are those of tagFLTOPTDATA. The page and the controls must outlive this.
  OpenPage(const OptionPage& page, uint32_t flags, PageControls& controls);

  // The user has clicked or changed a control.
  void OnCommand(int control);
  bool OnLeave();
  // Writes the options: 0 or the writer's failure.
  int32_t Apply();

 private:
  // An option that a row shows.
  struct ShownOption {
    const OptionRow* row;
    std::string option;
    size_t boxIndex;                         // in a tree
    std::optional<std::string> storedValue;  // when the page opened
    std::string initialValue;                // what the control made of it
  };

  std::optional<std::string> ReadStoredValue(const OptionRow& row, const std::string& option) const;
  void ShowRow(const OptionRow& row);
  void ShowTree(const OptionRow& row);
  void SetValue(const OptionRow& row, const std::string& value);
  std::string GetValue(const OptionRow& row, size_t boxIndex);
  void EnableRows();

  const OptionPage& page_;
  PageControls& controls_;
  std::vector<ShownOption> shownOptions_;
};

}  // namespace flt
