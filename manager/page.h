// A page is one view of the results of a query, such as a table of contents or a hit list. The query belongs
// to the page's binder, which can have several pages.
#pragma once

#include <optional>
#include <string>

#include "manager/infobase.h"
#include "manager/record_cache.h"

namespace manager {

class CPage : public tagTAVPAGE {
 public:
  CPage(CBinder& binder, tagSRVPAGE* handle, const char* description);
  ~CPage();

  // Calls a server function with the page's handle as its first argument. Throws an exception if the call
  // fails.
  template <class Entry, class... Arguments>
  void CallServer(Entry SrvTable::*entry, Arguments... arguments) {
    infobase.CallServer(infobase.srv.*entry, handle, arguments...);
  }

  static void Remove(CPage& page);
  void ChangeDescription(const char* newDescription, TavQueryProc progress, void* user);

  // Find or add the text of a record in the cache. `Find` returns null if it isn't there.
  RecordText Find(uint32_t index);
  void Add(uint32_t index, RecordText recordText);
  void ClearRecordCache();
  void RemoveCachedRecords(uint32_t first, uint32_t count);
  // Returns a number that changes whenever cached text is removed. A running read operation uses it to detect
  // that its data is outdated.
  uint32_t ChangeCount() const { return changeCount_; }

  // Caches the last result of functions such as Tav_GetCount, until the infobase or the page changes.
  struct CachedResults {
    struct Search {
      tagTAVID id;
      uint32_t index;
      int32_t flag;
    };
    uint32_t version = 0;
    std::optional<tagTAVCOUNT> count;
    std::optional<tagTAVID> partition;
    std::optional<std::pair<uint32_t, tagTAVLOCATION>> location;
    std::optional<std::pair<uint32_t, tagTAVID>> recordId;
    std::optional<Search> search;
  };
  CachedResults& GetCachedResults();
  void ClearCachedResults() { cachedResults_ = {}; }

  // Called for each event on this page. Removes outdated data from the caches, and notifies the clients'
  // handlers.
  void OnEvent(uint32_t event, uint32_t first, uint32_t count);
  void NotifyHandlers(uint32_t event, uint32_t first, uint32_t count);

  CBinder& binder;
  CInfobase& infobase;
  tagSRVPAGE* const handle;
  std::string description;
  HandlerList<CPageEventHandler> handlers;
  bool hasLocks = false;  // true if the client has locked records in this page since the last save
  bool isClosed = false;

 private:
  uint32_t textVersion_ = 0;
  uint32_t changeCount_ = 0;
  CachedResults cachedResults_;
};

// Returns the page for a client's handle. Throws an exception if the page has been closed.
CPage& Get(tagTAVPAGE* page);

}  // namespace manager
