// The dialog page for the tab stops of paragraphs. The buttons Set, Clear and Clear All change the tab stops.
// If the user has entered or changed a tab stop but not clicked Set, clicking OK also sets this tab stop.
#pragma once

#include "reader/editing/format_dialog_pages/format_page_base.h"
#include "reader/editing/formats/tab_stops.h"

namespace reader {

using tagTABS = PageBlock<tagTAVPARA>;

class TabStopPage : public FormatPageBase<tagTAVPARA> {
 public:
  explicit TabStopPage(const tagTABS& block) : FormatPageBase(10009, block) {}

 private:
  void ShowCustomControls() override;
  bool ReadCustomControl(int id, int code) override;
  void ShowSample() override;
  bool OnApply() override;

  std::string FormatTabPosition(int32_t position) const;
  void ListTabStops(int selectedIndex);
  void ShowSelectedTabStop();
  void EnableButtons();
  void UpdateFromTyping();
  int32_t GetEnteredTabPosition() const;
  // Returns false if the paragraph can't have any more tab stops.
  bool SetTabStopAt(int32_t position);
  bool SetPendingTabStop();
  void Store(const std::vector<tagTAVTAB>& stops, int selected);

  // The position of the tab stop that the user has entered but not set yet, or 0. It is set when the user
  // clicks OK.
  int32_t pendingPosition_ = 0;
};

}  // namespace reader
