// An open infobase, and everything that the client has opened in it.
#pragma once

#include <array>
#include <string>

#include "manager/event_handler.h"
#include "manager/infobase_word_and_name_iterator.h"
#include "manager/property_cache.h"
#include "manager/session.h"
#include "manager/style_and_field_cache.h"

namespace manager {

constexpr uint32_t kEditRights =
    TAV_RIGHT_WRITE | TAV_RIGHT_HIGHLIGHTERS | TAV_RIGHT_BOOKMARKS | TAV_RIGHT_NOTES;

class CBinder;
class CObject;
class CWriteRecord;

class CInfobase : public tagTAV {
 public:
  explicit CInfobase(CServer& server);
  ~CInfobase();  // doesn't close the infobase on the server; `Close` does

  // Closes the infobase immediately for the client. The server closes it, with everything that is still open
  // in it, as soon as no function of the manager uses it anymore. Records and objects that were being written
  // keep their old content.
  static void Close(CInfobase& infobase);
  void MarkClosed();

  CServer& server;
  const SrvTable& srv;
  tagSRVTAV* handle = nullptr;
  uint32_t rights = 0;  // TAV_RIGHT_ flags
  bool isModified = false;
  // True after the client has closed the infobase. Calls that are still running must not use it anymore.
  bool isClosed = false;

  // The change version that the server returned with its last successful call. This number changes whenever
  // the infobase has changed. Cached data is therefore valid only as long as the number stays the same.
  uint32_t GetVersion() const { return version_; }
  uint32_t savedVersion = 0;  // change version after the client's last save

  // These functions call a server function. They pass the infobase's handle first, then the arguments, and
  // finally a pointer to the change version and an error buffer. If the server reports an error, they throw
  // an exception with its message. `CallServerMarkingErrors` also adds the manager's suffix to the message,
  // such as "(113,1)" (source line and result code).
  template <class Entry, class... Arguments>
  void CallServer(Entry SrvTable::*entry, Arguments... arguments) {
    CallServer(srv.*entry, handle, arguments...);
  }
  template <class Entry, class... Arguments>
  void CallServerMarkingErrors(Entry SrvTable::*entry, Arguments... arguments) {
    CallServerMarkingErrors(srv.*entry, handle, arguments...);
  }
  // These functions do the same without passing the infobase's handle. They are for server functions that
  // expect a different handle, such as that of a page.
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
  // Calls a server function, and returns its result code instead of throwing an exception.
  template <class Entry, class... Arguments>
  int32_t TryCallServer(Entry entry, char* error, Arguments... arguments) {
    uint32_t version = version_;
    const int32_t result = entry(arguments..., &version, error);
    if (result == 0) version_ = version;
    return result;
  }

  // These functions return the caches. Data that was cached for an older change version is removed first.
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
  void SetDefPartition(const tagTAVID* level);  // sets the level by which queries group their results; null
                                                // for none
  void InvalidateInfo() { isInfoKnown_ = false; }

  // Updates the manager's own data after a change, and notifies all handlers that are registered for the
  // event.
  void BroadcastEvent(uint32_t event, uintptr_t first = 0, uintptr_t second = 0);
  void BroadcastPageEvent(uint32_t event, uint32_t first, uint32_t count);
  // Must be called if the text, position or level of a record has changed. Such a change can also affect the
  // headings, counts and hits of other records.
  void OnRecordsChanged();

  std::vector<std::unique_ptr<CWriteRecord>> writers;
  std::vector<std::unique_ptr<CObject>> objects;
  std::vector<std::unique_ptr<CBinder>> binders;
  HandlerList<CEventHandler> handlers;
  bool areEventsSuspended = false;
  bool isReadOnly = false;  // the user wants to open the infobase for reading only
  IteratorStore iterators;
  std::array<std::string, 4> pictures;  // the server's lists of display formats for integers, decimal
                                        // numbers, dates and times (field types 2 to 5); empty until they are
                                        // requested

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
