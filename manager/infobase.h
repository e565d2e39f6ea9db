// An open infobase as one client sees it, with everything that hangs off its handle.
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
  ~CInfobase();  // without calls to the server

  // Unlinks the infobase at once. The server closes it, with whatever is still open in it, when no call of
  // the manager uses it any more. Records and objects that were being written keep their old content.
  static void Close(CInfobase& infobase);
  void MarkClosed();

  CServer& server;
  const SrvTable& srv;
  tagSRVTAV* handle = nullptr;
  uint32_t rights = 0;  // bits TAV_RIGHT_
  bool isModified = false;
  bool isClosed = false;  // by the client; callbacks and loops of outer calls leave it alone

  // Every server call on an infobase reports its change version. What is cached belongs to the last one.
  uint32_t GetVersion() const { return version_; }
  uint32_t savedVersion = 0;  // right after the client's last save

  // Call an entry point, with the infobase's handle in front and the change version and the error text behind
  // the arguments. A failure of Ask has the server's text as it stands, one of Change the manager's mark too.
  template <class Entry, class... Arguments>
  void CallServer(Entry SrvTable::*entry, Arguments... arguments) {
    CallServer(srv.*entry, handle, arguments...);
  }
  template <class Entry, class... Arguments>
  void CallServerMarkingErrors(Entry SrvTable::*entry, Arguments... arguments) {
    CallServerMarkingErrors(srv.*entry, handle, arguments...);
  }
  // The same for an entry point that has something else in front.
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
  // The result code instead of an exception.
  template <class Entry, class... Arguments>
  int32_t TryCallServer(Entry entry, char* error, Arguments... arguments) {
    uint32_t version = version_;
    const int32_t result = entry(arguments..., &version, error);
    if (result == 0) version_ = version;
    return result;
  }

  // What is known of the infobase as it is now.
  CNameIDCache& GetNameCache() {
    names_.MoveTo(version_);
    return names_;
  }
  CPropertyCache& GetPropertyCache() {
    properties_.MoveTo(version_);
    return properties_;
  }

  void RequireRight(uint32_t anyOf) const;  // throws msg::kMissingRights when the user has none of them

  // The server's information as of the change version.
  const tagBRIXASRVINFO& GetInfo();
  uint32_t GetInfobaseVersion();                // never changes: asked for once
  void SetDefPartition(const tagTAVID* level);  // null: none
  void InvalidateInfo() { isInfoKnown_ = false; }

  // Bookkeeping of a change, then the event for every handler that wants it.
  void BroadcastEvent(uint32_t event, uintptr_t first = 0, uintptr_t second = 0);
  void BroadcastPageEvent(uint32_t event, uint32_t first, uint32_t count);
  // A record's text, place or level changed: other records may read differently too, by their headings,
  // counts and hits.
  void OnRecordsChanged();

  std::vector<std::unique_ptr<CWriteRecord>> writers;
  std::vector<std::unique_ptr<CObject>> objects;
  std::vector<std::unique_ptr<CBinder>> binders;
  HandlerList<CEventHandler> handlers;
  bool areEventsSuspended = false;
  bool isReadOnly = false;  // see Tav_SetReadOnly
  IteratorStore iterators;
  std::array<std::string, 4> pictures;  // of field types 2 to 5, as the server lists them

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

// An exported function that hands its arguments on to the server behind the infobase's handle.
template <class Entry, class... Arguments>
int32_t ForwardToServer(Entry SrvTable::*entry, tagTAV* infobase, Arguments... arguments) {
  return RunApiCall([&] { Get(infobase).CallServer(entry, arguments...); });
}

// A null ID reads as none.
inline tagTAVID IdOrNone(const tagTAVID* id) {
  return id ? *id : tagTAVID{};
}

}  // namespace manager
