// Infobase events. After each change, the manager updates its own data and notifies the clients' handlers.
#include "manager/binder.h"
#include "manager/named_item_reading_and_writing.h"

namespace manager {
namespace {

constexpr uint32_t kChange = 3;  // these bits of an event specify what happened to the item, such as
                                 // TAV_EVENT_RENAMED

}  // namespace

void CInfobase::BroadcastEvent(uint32_t event, uintptr_t first, uintptr_t second) {
  if (const ItemFamily* family = FindItemFamily(event & ~kChange)) {
    isModified = true;
    if ((event & kChange) != TAV_EVENT_WRITTEN) iterators.ReloadLists(family->serverKind);
  }
  if (event == TAV_EVENT_TITLE) isModified = true;

  if (areEventsSuspended || isClosed) return;
  handlers.ForEach([&](const CEventHandler& handler) {
    if (handler.mask & event) handler.proc(handler.user, event, first, second);
    return !isClosed;
  });
}

void CInfobase::BroadcastPageEvent(uint32_t event, uint32_t first, uint32_t count) {
  std::vector<CPage*> pages;
  for (const auto& binder : binders) {
    for (const auto& page : binder->pages) pages.push_back(page.get());
  }
  for (CPage* page : pages) {
    if (!page->isClosed) page->NotifyHandlers(event, first, count);
  }
}

namespace {

CEventHandler& Get(tagTAVEVENT* handler) {
  return GetObjectFromHandle<CEventHandler>(handler);
}

}  // namespace
}  // namespace manager

using namespace manager;

int32_t Tav_RegisterEventHandler(tagTAV* infobase, uint32_t mask, TavEventProc proc, void* user,
                                 tagTAVEVENT** handler) {
  return RunApiCall([&] {
    CInfobase& open = Get(infobase);
    *handler = &open.handlers.Add(std::make_unique<CEventHandler>(open, mask, proc, user));
  });
}

void Tav_UnregisterEventHandler(tagTAVEVENT* handler) {
  RunApiCall([&] { Get(handler).infobase.handlers.Remove(Get(handler)); });
}

uint32_t Tav_ChangeEventHandlerFlags(tagTAVEVENT* handler, uint32_t mask) {
  return RunApiCallWithDefault(0u, [&] { return handler ? std::exchange(Get(handler).mask, mask) : 0; });
}

int32_t Tav_GetSuspendEvents(tagTAV* infobase) {
  return RunApiCallWithDefault(
      0, [&] { return static_cast<int32_t>(infobase && Get(infobase).areEventsSuspended); });
}

void Tav_SetSuspendEvents(tagTAV* infobase, int32_t suspend) {
  RunApiCall([&] {
    CInfobase& open = Get(infobase);
    open.areEventsSuspended = suspend != 0;
    if (suspend) return;
    open.BroadcastPageEvent(TAV_PAGE_REBUILT, 0, 0);
    open.BroadcastEvent(TAV_EVENT_REFRESHED);
  });
}
