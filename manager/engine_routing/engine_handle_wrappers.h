// The binding connects the manager to the engines. This file declares the handles that the binding returns to
// the manager. Each of them contains the engine's handle for the same object. A session's handle owns the
// handles of its infobases, and an infobase's handle owns those of its binders, records and objects.
#pragma once

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

#include "engine/engine_interface.h"

struct tagSRVSESSION {};
struct tagSRVTAV {};
struct tagSRVBINDER {};
struct tagSRVPAGE {};
struct tagSRVOBJECT {};
struct tagSRVRECORD {};

namespace engine_routing {

class CEngine;
struct CSessionHndl;

template <class Handle>
struct CHndl : Handle {
  explicit CHndl(const SrvTable& srv) : srv(srv) {}

  const SrvTable& srv;
  Handle* handle = nullptr;  // the engine's handle
};

struct CInfobaseHndl;

struct CObjectHndl : CHndl<tagSRVOBJECT> {
  explicit CObjectHndl(CInfobaseHndl& infobase);
  CInfobaseHndl& infobase;
};

struct CRecordHndl : CHndl<tagSRVRECORD> {
  explicit CRecordHndl(CInfobaseHndl& infobase);
  CInfobaseHndl& infobase;
};

struct CBinderHndl;

struct CPageHndl : CHndl<tagSRVPAGE> {
  explicit CPageHndl(CBinderHndl& binder);
  CBinderHndl& binder;
};

struct CBinderHndl : CHndl<tagSRVBINDER> {
  CBinderHndl(CInfobaseHndl& infobase, SrvPageEventProc proc, void* user);
  CInfobaseHndl& infobase;
  const SrvPageEventProc proc;
  void* const user;
  std::vector<std::unique_ptr<CPageHndl>> pages;
};

struct CInfobaseHndl : CHndl<tagSRVTAV> {
  CInfobaseHndl(CSessionHndl& session, const CEngine& engine);
  CSessionHndl& session;
  const CEngine& engine;
  std::vector<std::unique_ptr<CObjectHndl>> objects;
  std::vector<std::unique_ptr<CRecordHndl>> records;
  std::vector<std::unique_ptr<CBinderHndl>> binders;
};

// A client's session. For each engine that is used, it contains a separate session with that engine.
struct CSessionHndl : tagSRVSESSION {
  CSessionHndl(SrvSessionProc proc, void* user) : proc(proc), user(user) {}
  ~CSessionHndl();

  // Returns the session with this engine, and creates it if necessary. Throws an exception if the engine
  // doesn't create one.
  tagSRVSESSION* GetSession(const CEngine& engine);

  // Adds the folder that contains this file to the folders in which the session searches for infobases.
  void RememberFolderOf(const std::string& file);

  const SrvSessionProc proc;
  void* const user;
  std::vector<std::unique_ptr<CInfobaseHndl>> infobases;
  std::vector<std::string> folders;

 private:
  std::vector<std::pair<const CEngine*, tagSRVSESSION*>> engineSessions_;
};

inline CSessionHndl& Get(tagSRVSESSION* session) {
  return *static_cast<CSessionHndl*>(session);
}
inline CInfobaseHndl& Get(tagSRVTAV* tav) {
  return *static_cast<CInfobaseHndl*>(tav);
}
inline CBinderHndl& Get(tagSRVBINDER* binder) {
  return *static_cast<CBinderHndl*>(binder);
}
inline CPageHndl& Get(tagSRVPAGE* page) {
  return *static_cast<CPageHndl*>(page);
}
inline CObjectHndl& Get(tagSRVOBJECT* object) {
  return *static_cast<CObjectHndl*>(object);
}
inline CRecordHndl& Get(tagSRVRECORD* record) {
  return *static_cast<CRecordHndl*>(record);
}

template <class Handle>
Handle* GetEngineHandle(Handle* handle) {
  return handle ? Get(handle).handle : nullptr;
}

// Calls the engine's function with the same arguments, but with the engine's handle instead of the client's.
template <class Entry, class Handle, class... Arguments>
auto ForwardToEngine(Entry SrvTable::*entry, Handle* handle, Arguments... arguments) {
  return (Get(handle).srv.*entry)(GetEngineHandle(handle), arguments...);
}

// Calls `open`, which opens something in the engine and stores the engine's handle in `opened`. If this
// succeeds, adds `opened` to `list`, and stores its address in `handle` as the client's handle.
template <class Own, class Handle, class Open>
int32_t OpenHandle(std::unique_ptr<Own> opened, std::vector<std::unique_ptr<Own>>& list, Handle** handle,
                   Open&& open) {
  const int32_t result = open(&opened->handle);
  if (result != TAV_OK) return result;
  *handle = opened.get();
  list.push_back(std::move(opened));
  return TAV_OK;
}

template <class Own>
void RemoveHandle(std::vector<std::unique_ptr<Own>>& list, const Own& handle) {
  const auto at = std::ranges::find(list, &handle, [](const auto& own) { return own.get(); });
  if (at == list.end()) return;
  const std::unique_ptr<Own> removed = std::move(*at);  // destroyed after it has been removed from the list
  list.erase(at);
}

}  // namespace engine_routing
