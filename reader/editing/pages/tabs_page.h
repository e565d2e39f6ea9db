// The page for the tab stops of paragraphs. They change by its three buttons; what was typed or clicked
// without them is set by OK.
#pragma once

#include "reader/editing/formats/tab_stops.h"
#include "reader/editing/pages/format_page.h"

namespace reader {

using tagTABS = PageBlock<tagTAVPARA>;

class TabsPage : public FormatPage<tagTAVPARA> {
 public:
  explicit TabsPage(const tagTABS& block) : FormatPage(10009, block) {}

 private:
  void ShowCustomControls() override;
  bool ReadCustomControl(int id, int code) override;
  void ShowSample() override;
  bool OnApply() override;

  std::string FormatPosition(int32_t position) const;
  void ListStops(int selected);
  void ShowSelectedStop();
  void EnableButtons();
  void UpdateFromTyping();
  int32_t GetEnteredPosition() const;
  // False when there is no room for it.
  bool SetStop(int32_t position);
  bool SetPendingStop();
  void Store(const std::vector<tagTAVTAB>& stops, int selected);

  int32_t pendingPosition_ = 0;  // the position that OK will set, as the controls show it; 0 for none
};

}  // namespace reader
