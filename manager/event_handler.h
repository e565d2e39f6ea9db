// Procedures that clients register for events, of an infobase or of a page.
#pragma once

#include "manager/system.h"

namespace manager {

// Handlers in the order of registration. A procedure may register and remove handlers, its own too: who is
// removed gets no further call, who is new is called in the same round.
template <class Handler>
class HandlerList {
 public:
  Handler& Add(std::unique_ptr<Handler> handler) { return *handlers_.emplace_back(std::move(handler)); }

  void Remove(Handler& handler) {
    handler.isRemoved = true;
    CSystem::Get().RunLater([this, &handler] { TakeFromList(handlers_, handler); });
  }

  // `call` is a function of a handler that returns false to end the round.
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
