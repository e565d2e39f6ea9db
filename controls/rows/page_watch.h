// Hears the events of a page, for as long as both are there.
#pragma once

#include <functional>

#include "manager/tav.h"

namespace controls {

class PageWatch {
 public:
  // Gets a TAV_PAGE_ event and its count, from inside the call that causes it. At TAV_PAGE_DESTROYED the page
  // is forgotten already. What it throws becomes the error text.
  using Listener = std::function<void(uint32_t event, uint32_t count)>;
  explicit PageWatch(Listener listener) : listener_(std::move(listener)) {}
  ~PageWatch() { Stop(); }
  PageWatch(const PageWatch&) = delete;
  PageWatch& operator=(const PageWatch&) = delete;

  tagTAVPAGE* Page() const { return page_; }
  tagTAV* Infobase() const { return page_ ? Tav_GetBinderPageTav(page_) : nullptr; }

  // Both throw when they fail, and then watch nothing. A page that is added to a binder goes when the watch
  // stops.
  void Watch(tagTAVPAGE* page);
  void WatchNewPage(tagTAVBINDER* binder, const char* description);
  void Stop();

 private:
  static void OnEvent(void* user, uint32_t event, uint32_t first, uint32_t count);

  Listener listener_;
  tagTAVPAGE* page_ = nullptr;
  tagTAVPAGEEVENT* handler_ = nullptr;
  bool ownsPage_ = false;
};

}  // namespace controls
