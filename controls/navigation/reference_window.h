// The reference strip: what controls/reference.h says of it.
#pragma once

#include "controls/navigation/page_window.h"
#include "controls/reference.h"
#include "controls/rows/manager_calls.h"
#include "controls/rows/page_watch.h"
#include "platform/desk/accessible.h"

namespace controls {

class ReferenceWindow final : public PageWindow {
 public:
  static constexpr const char* kClass = kReferenceClass;

  explicit ReferenceWindow(ZWND window);
  intptr_t Handle(uint32_t message, uintptr_t wparam, intptr_t lparam) override;

  // As the exported functions of these names.
  tagTAVPAGE* GetBinderPage() const { return watch_.Page(); }
  void SetBinderPage(tagTAVPAGE* page);
  void SetRecordID(const tagTAVID& record);
  void Idle();
  int32_t GetMargin() const { return margin_; }
  void SetMargin(int32_t margin);

 private:
  tagTAV* Infobase() const override { return watch_.Infobase(); }
  void OnPageEvent(uint32_t event, uint32_t count);

  // The last line stays in the window when not all do.
  ZRECT GetLineRect(size_t line) const;
  void Paint(ZDC surface, const ZRECT& area) const;
  void OnClick(uint32_t event, ZPOINT point, uintptr_t keys);
  desk::AccessInfo Describe() const;

  PageWatch watch_{std::bind_front(&ReferenceWindow::OnPageEvent, this)};
  // A page hears nothing of what is changed through it, nor of headings that it does not show.
  PageWatch allRecordsWatch_{[this](uint32_t, uint32_t) { isStale_ = true; }};
  tagTAVID record_ = {};
  bool isStale_ = false;
  std::vector<Heading> headings_;
  int32_t margin_ = 0;
};

}  // namespace controls
