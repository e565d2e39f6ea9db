// Receives the events of a page until the page or this object is destroyed.
#pragma once

#include <functional>

#include "manager/tav.h"

namespace controls {

class SearchResultChangeListener {
 public:
  // Called with a TAV_PAGE_ constant and its value `count`, which is usually the number of changed records,
  // while the function that causes the event is still running. For TAV_PAGE_DESTROYED, `Page` already returns
  // null. If the listener throws, the exception becomes the library's error text.
  using Listener = std::function<void(uint32_t event, uint32_t count)>;
  explicit SearchResultChangeListener(Listener listener) : listener_(std::move(listener)) {}
  ~SearchResultChangeListener() { Stop(); }
  SearchResultChangeListener(const SearchResultChangeListener&) = delete;
  SearchResultChangeListener& operator=(const SearchResultChangeListener&) = delete;

  tagTAVPAGE* Page() const { return page_; }
  tagTAV* Infobase() const { return page_ ? Tav_GetBinderPageTav(page_) : nullptr; }

  // These two functions start watching a page. If they fail, they throw, and no page is watched.
  // `WatchNewPage` adds a new page to the binder, and removes it when watching stops.
  void WatchPage(tagTAVPAGE* page);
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
