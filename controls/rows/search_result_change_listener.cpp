/*
 * Keeps an event handler registered on one page at a time and passes its events to the listener.
 * Both functions that start watching call Stop first, which also removes a page that was added
 * here.
 */
#include "controls/rows/search_result_change_listener.h"

#include <utility>

#include "controls/errors/exceptions_and_error_codes.h"

namespace controls {

void SearchResultChangeListener::WatchPage(tagTAVPAGE* page) {
  Stop();
  Check(Tav_RegPageEventHandler(page, OnEvent, this, &handler_));
  page_ = page;
}

void SearchResultChangeListener::WatchNewPage(tagTAVBINDER* binder, const char* description) {
  Stop();
  Check(Tav_AddPageA(binder, description, &page_));
  ownsPage_ = true;
  const int32_t code = Ctl_SetManagerError(Tav_RegPageEventHandler(page_, OnEvent, this, &handler_));
  if (code != ZRCTRL_OK) Stop();
  CheckLibraryCode(code);
}

void SearchResultChangeListener::Stop() {
  if (handler_) Tav_UnregPageEventHandler(std::exchange(handler_, nullptr));
  tagTAVPAGE* page = std::exchange(page_, nullptr);
  if (std::exchange(ownsPage_, false)) Tav_RemovePage(page);
}

void SearchResultChangeListener::OnEvent(void* user, uint32_t event, uint32_t, uint32_t count) {
  auto& watch = *static_cast<SearchResultChangeListener*>(user);
  if (event == TAV_PAGE_DESTROYED) {
    // The page is already being destroyed, so Stop must not remove it. It only drops the handler
    // and the pointer before the listener runs.
    watch.ownsPage_ = false;
    watch.Stop();
  }
  Guarded([&] { watch.listener_(event, count); });
}

}  // namespace controls
