// The functions that clients register to be notified of events in an infobase or a page.
#pragma once

#include "manager/system.h"

namespace manager {

// Event handlers in the order in which they were registered. Handlers may add and remove handlers during an
// event, including themselves. A removed handler is no longer called. A new one also receives the current
// event.
template <class Handler>
class HandlerList {
 public:
  Handler& Add(std::unique_ptr<Handler> handler) { return *handlers_.emplace_back(std::move(handler)); }

  void Remove(Handler& handler) {
    handler.isRemoved = true;
    CSystem::Get().RunLater([this, &handler] { TakeFromList(handlers_, handler); });
  }

  // Calls `callback` for each handler, until it returns false.
  template <class CallHandler>
  void ForEach(CallHandler callback) {
    for (size_t i = 0; i < handlers_.size(); ++i) {
      if (!handlers_[i]->isRemoved && !callback(*handlers_[i])) return;
    }
  }

 private:
  std::vector<std::unique_ptr<Handler>> handlers_;
};

class CInfobase;
class CPage;

struct CEventHandler : tagTAVEVENT {
  CInfobase& infobase;
  uint32_t mask;
  TavEventProc proc;
  void* user;
  bool isRemoved = false;

  CEventHandler(CInfobase& infobase, uint32_t mask, TavEventProc proc, void* user)
      : infobase(infobase), mask(mask), proc(proc), user(user) {}
};

struct CPageEventHandler : tagTAVPAGEEVENT {
  CPage& page;
  TavPageEventProc proc;
  void* user;
  bool isRemoved = false;

  CPageEventHandler(CPage& page, TavPageEventProc proc, void* user) : page(page), proc(proc), user(user) {}
};

}  // namespace manager
