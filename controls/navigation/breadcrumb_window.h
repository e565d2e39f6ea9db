// The implementation of the reference strip, which shows the headings above a record. controls/reference.h
// describes what it does.
#pragma once

#include "controls/navigation/navigation_window_base.h"
#include "controls/reference.h"
#include "controls/rows/record_and_heading_lookup.h"
#include "controls/rows/search_result_change_listener.h"
#include "platform/desk/accessibility.h"

namespace controls {

class BreadcrumbWindow final : public NavigationWindowBase {
 public:
  static constexpr const char* kClass = kReferenceClass;

  explicit BreadcrumbWindow(ZWND window);
  intptr_t HandleMessage(uint32_t message, uintptr_t wparam, intptr_t lparam) override;

  // Called by the exported functions of the same names, such as Reference_SetMargin. See
  // controls/reference.h.
  tagTAVPAGE* GetBinderPage() const { return watch_.Page(); }
  void SetBinderPage(tagTAVPAGE* page);
  void SetRecordID(const tagTAVID& record);
  void Idle();
  int32_t GetMargin() const { return margin_; }
  void SetMargin(int32_t margin);

 private:
  tagTAV* Infobase() const override { return watch_.Infobase(); }
  void OnPageEvent(uint32_t event, uint32_t count);

  // Returns the rectangle of a line. If the window isn't tall enough for all lines, the first ones are cut
  // off and the last one remains visible.
  ZRECT GetLineRect(size_t line) const;
  void Paint(ZDC surface, const ZRECT& area) const;
  void OnClick(uint32_t event, ZPOINT point, uintptr_t keys);
  desk::AccessInfo Describe() const;

  SearchResultChangeListener watch_{std::bind_front(&BreadcrumbWindow::OnPageEvent, this)};
  // Watches an additional page that contains all records. The window's own page doesn't report changes that
  // are made through this page itself, and doesn't report changes to headings that it doesn't contain.
  SearchResultChangeListener allRecordsWatch_{[this](uint32_t, uint32_t) { isStale_ = true; }};
  tagTAVID record_ = {};
  bool isStale_ = false;
  std::vector<Heading> headings_;
  int32_t margin_ = 0;
};

}  // namespace controls
