// The reference strip: what controls/reference.h says of it.
#pragma once

#include "controls/navigation/page_window.h"
#include "controls/reference.h"
#include "controls/rows/manager_calls.h"
#include "platform/desk/accessible.h"

namespace controls {

class ReferenceWindow final : public PageWindow {
 public:
  static constexpr const char* kClass = kReferenceClass;

  explicit ReferenceWindow(ZWND window);
  intptr_t Handle(uint32_t message, uintptr_t wparam, intptr_t lparam) override;

  // As the exported functions of these names.
  tagTAVPAGE* GetBinderPage() const { return page_; }
  void SetBinderPage(tagTAVPAGE* page);
  void SetRecordID(const tagTAVID& record);
  void Idle();
  int32_t GetMargin() const { return margin_; }
  void SetMargin(int32_t margin);

 private:
  tagTAV* Infobase() const override { return page_ ? Tav_GetBinderPageTav(page_) : nullptr; }
  static void OnPageEvent(void* user, uint32_t event, uint32_t first, uint32_t count);

  // The last line stays in the window when not all do.
  ZRECT RectOfLine(size_t line) const;
  void Paint(ZDC surface, const ZRECT& area) const;
  void OnClick(uint32_t event, ZPOINT point, uintptr_t keys);
  desk::AccessInfo Describe() const;

  tagTAVPAGE* page_ = nullptr;
  tagTAVPAGEEVENT* handler_ = nullptr;
  tagTAVID record_ = {};
  bool isStale_ = false;
  std::vector<Heading> headings_;
  int32_t margin_ = 0;
};

}  // namespace controls
