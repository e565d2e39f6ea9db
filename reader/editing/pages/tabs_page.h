// The page for the tab stops of paragraphs. They change only by its three buttons, or by a position that the
// user has typed.
#pragma once

#include "reader/editing/formats/tab_stops.h"
#include "reader/editing/pages/format_page.h"

namespace reader {

using tagTABS = PageBlock<tagTAVPARA>;

class TabsPage : public FormatPage<tagTAVPARA> {
 public:
  explicit TabsPage(const tagTABS& block) : FormatPage(10009, block) {}

 private:
  void ShowOthers() override;
  bool TakeOther(int id, int code) override;
  void ShowSample() override;
  bool OnApply() override;

  std::string TextOf(int32_t position) const;
  void ListStops(int selected);
  void ShowSelectedStop();
  void EnableButtons();
  void FollowTyping();
  int32_t WantedPosition() const;
  // False when there is no room for it.
  bool SetWantedStop();
  void Store(const std::vector<tagTAVTAB>& stops, int selected);

  bool isTyped_ = false;  // the field holds a position that the user has typed, and not set yet
};

}  // namespace reader
