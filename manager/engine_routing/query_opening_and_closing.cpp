// Functions for binders (open queries) and their pages (views of the results). When an engine reports an
// event for a page, the client gets the binding's handle for this page, not the engine's handle.
#include "manager/engine_routing/system.h"

using namespace engine_routing;

namespace {

void SrvPageEvent(void* context, tagSRVPAGE* handle, uint32_t event, uint32_t first, uint32_t count) {
  const CBinderHndl& binder = *static_cast<CBinderHndl*>(context);
  const auto page = std::ranges::find(binder.pages, handle, [](const auto& own) { return own->handle; });
  if (binder.proc && page != binder.pages.end()) binder.proc(binder.user, page->get(), event, first, count);
}

}  // namespace

int32_t Srv_CreateBinder(tagSRVTAV* infobaseHandle, const char* query, uint32_t pageCount,
                         const char* const* descriptions, SrvPageEventProc proc, void* user,
                         tagSRVPAGE** pages, tagSRVBINDER** binder, uint32_t* changeVersion, char* error) {
  return RunApiCall(error, [&] {
    CInfobaseHndl& own = Get(infobaseHandle);
    auto made = std::make_unique<CBinderHndl>(own, proc, user);
    CBinderHndl& context = *made;
    for (uint32_t i = 0; i < pageCount; ++i) context.pages.push_back(std::make_unique<CPageHndl>(context));
    return OpenHandle(std::move(made), own.binders, binder, [&](tagSRVBINDER** handle) {
      const int32_t result =
          own.srv.Srv_CreateBinder(own.handle, query, pageCount, descriptions, SrvPageEvent, &context, pages,
                                   handle, changeVersion, error);
      for (uint32_t i = 0; result == TAV_OK && i < pageCount; ++i) {
        context.pages[i]->handle = pages[i];
        pages[i] = context.pages[i].get();
      }
      return result;
    });
  });
}

void Srv_DestroyBinder(tagSRVBINDER* binder) {
  CBinderHndl& own = Get(binder);
  own.srv.Srv_DestroyBinder(own.handle);
  RemoveHandle(own.infobase.binders, own);
}

int32_t Srv_AddPage(tagSRVBINDER* binder, const char* description, tagSRVPAGE** page, uint32_t* changeVersion,
                    char* error) {
  return RunApiCall(error, [&] {
    CBinderHndl& own = Get(binder);
    return OpenHandle(std::make_unique<CPageHndl>(own), own.pages, page, [&](tagSRVPAGE** handle) {
      return own.srv.Srv_AddPage(own.handle, description, handle, changeVersion, error);
    });
  });
}

int32_t Srv_RemovePage(tagSRVPAGE* page, uint32_t* changeVersion, char* error) {
  CPageHndl& own = Get(page);
  const int32_t result = own.srv.Srv_RemovePage(own.handle, changeVersion, error);
  if (result == TAV_OK) RemoveHandle(own.binder.pages, own);
  return result;
}

// If the engine lacks this newer function, calls Srv_ChangeQuery instead and ignores the flags.
int32_t Srv_ChangeQueryEx(tagSRVBINDER* binder, const char* query, uint32_t flags, TavQueryProc proc,
                          void* user, uint32_t* changeVersion, char* error) {
  if (!Get(binder).srv.Srv_ChangeQueryEx)
    return Srv_ChangeQuery(binder, query, proc, user, changeVersion, error);
  return ForwardToEngine(&SrvTable::Srv_ChangeQueryEx, binder, query, flags, proc, user, changeVersion,
                         error);
}

int32_t Srv_BeginAsyncQueryEx(tagSRVBINDER* binder, const char* query, uint32_t flags, TavQueryProc proc,
                              void* user, uint32_t* changeVersion, char* error) {
  if (!Get(binder).srv.Srv_BeginAsyncQueryEx)
    return Srv_BeginAsyncQuery(binder, query, proc, user, changeVersion, error);
  return ForwardToEngine(&SrvTable::Srv_BeginAsyncQueryEx, binder, query, flags, proc, user, changeVersion,
                         error);
}

int32_t Srv_MapRecord(tagSRVPAGE* page, uint32_t index, tagSRVPAGE* other, uint32_t* otherIndex,
                      int32_t* flag, uint32_t* changeVersion, char* error) {
  return ForwardToEngine(&SrvTable::Srv_MapRecord, page, index, GetEngineHandle(other), otherIndex, flag,
                         changeVersion, error);
}
