// An open infobase, and everything that the client has opened in it.
#pragma once

#include <array>
#include <string>

#include "manager/event_handler.h"
#include "manager/iterator.h"
#include "manager/name_cache.h"
#include "manager/property_cache.h"
#include "manager/session.h"

namespace manager {

constexpr uint32_t kEditRights =
    TAV_RIGHT_WRITE | TAV_RIGHT_HIGHLIGHTERS | TAV_RIGHT_BOOKMARKS | TAV_RIGHT_NOTES;

class CBinder;
class CObject;
class CWriteRecord;

class CInfobase : public tagTAV {
 public:
  explicit CInfobase(CServer& server);
  ~CInfobase();  // doesn't call the server

  // Closes the infobase immediately for the client. The server closes it, with everything that is still open
  // in it, when no function of the manager uses it any more. Records and objects that were being written keep
  // their old content.
  static void Close(CInfobase& infobase);
  void MarkClosed();

  CServer& server;
  const SrvTable& srv;
  tagSRVTAV* handle = nullptr;
  uint32_t rights = 0;  // TAV_RIGHT_ flags
  bool isModified = false;
  // True after the client has closed the infobase. Calls that are still running must not use it any more.
  bool isClosed = false;

  // Each server call for an infobase returns its change version. Cached data is only valid for the latest
  // one.
  uint32_t GetVersion() const { return version_; }
  uint32_t savedVersion = 0;  // change version after the client's last save

  // Both functions call a function of the server. They add the infobase's handle before the arguments, and
  // the change version and the error buffer after them. If the server reports an error, they throw an
  // exception with its message. `CallServerMarkingErrors` also adds the manager's suffix to the message, such
  // as "(113,1)" (source line and result code).
  template <class Entry, class... Arguments>
  void CallServer(Entry SrvTable::*entry, Arguments... arguments) {
    CallServer(srv.*entry, handle, arguments...);
  }
  template <class Entry, class... Arguments>
  void CallServerMarkingErrors(Entry SrvTable::*entry, Arguments... arguments) {
    CallServerMarkingErrors(srv.*entry, handle, arguments...);
  }
  // Calls a server function whose first argument is not the infobase's handle.
  template <class Entry, class... Arguments>
  void CallServer(Entry entry, Arguments... arguments) {
    char error[SRV_ERROR_SIZE] = "";
    if (int32_t result = TryCallServer(entry, error, arguments...)) ThrowServerError(result, error);
  }
  template <class Entry, class... Arguments>
  void CallServerMarkingErrors(Entry entry, Arguments... arguments) {
    char error[SRV_ERROR_SIZE] = "";
    if (int32_t result = TryCallServer(entry, error, arguments...)) ThrowMarkedServerError(result, error);
  }
  // Calls a function of the server, and returns its result code instead of throwing an exception.
  template <class Entry, class... Arguments>
  int32_t TryCallServer(Entry entry, char* error, Arguments... arguments) {
    uint32_t version = version_;
    const int32_t result = entry(arguments..., &version, error);
    if (result == 0) version_ = version;
    return result;
  }

  // These functions return the caches after removing data from an older change version.
  CNameIDCache& GetNameCache() {
    names_.MoveTo(version_);
    return names_;
  }
  CPropertyCache& GetPropertyCache() {
    properties_.MoveTo(version_);
    return properties_;
  }

  // Throws an exception if the user has none of these rights.
  void RequireRight(uint32_t anyOf) const;

  // Returns the server's information about the infobase. Requests it again if the change version has changed.
  const tagBRIXASRVINFO& GetInfo();
  uint32_t GetInfobaseVersion();                // requested only once, because it never changes
  void SetDefPartition(const tagTAVID* level);  // null for no partition
  void InvalidateInfo() { isInfoKnown_ = false; }

  // Updates the manager's own data after a change, and notifies all handlers that are registered for the
  // event.
  void BroadcastEvent(uint32_t event, uintptr_t first = 0, uintptr_t second = 0);
  void BroadcastPageEvent(uint32_t event, uint32_t first, uint32_t count);
  // Must be called if the text, position or level of a record has changed. Other records may be affected,
  // too, because their headings, counts or hits depend on it.
  void OnRecordsChanged();

  std::vector<std::unique_ptr<CWriteRecord>> writers;
  std::vector<std::unique_ptr<CObject>> objects;
  std::vector<std::unique_ptr<CBinder>> binders;
  HandlerList<CEventHandler> handlers;
  bool areEventsSuspended = false;
  bool isReadOnly = false;  // see Tav_SetReadOnly
  IteratorStore iterators;
  std::array<std::string, 4> pictures;  // display formats of the field types 2 to 5, as listed by the server

 private:
  void CloseParts();

  uint32_t version_ = 0;
  CNameIDCache names_;
  CPropertyCache properties_;
  tagBRIXASRVINFO info_ = {};
  uint32_t infoVersion_ = 0;
  bool isInfoKnown_ = false;
};

inline CInfobase& Get(tagTAV* infobase) {
  return GetObjectFromHandle<CInfobase>(infobase);
}

// Implements exported functions that only pass their arguments to the server.
template <class Entry, class... Arguments>
int32_t ForwardToServer(Entry SrvTable::*entry, tagTAV* infobase, Arguments... arguments) {
  return RunApiCall([&] { Get(infobase).CallServer(entry, arguments...); });
}

// Returns an empty ID if the pointer is null.
inline tagTAVID IdOrNone(const tagTAVID* id) {
  return id ? *id : tagTAVID{};
}

}  // namespace manager
