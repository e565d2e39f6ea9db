// One view of a binder's records.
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

  // Calls an entry point with the server's page in front; throws its failure.
  template <class Entry, class... Arguments>
  void CallServer(Entry SrvTable::*entry, Arguments... arguments) {
    infobase.CallServer(infobase.srv.*entry, handle, arguments...);
  }

  static void Remove(CPage& page);
  void Change(const char* newDescription, TavQueryProc progress, void* user);

  // Texts of records as the server last gave them.
  RecordText Find(uint32_t index);
  void Add(uint32_t index, RecordText text);
  void ClearRecordCache();
  void RemoveCachedRecords(uint32_t first, uint32_t count);
  // Moves whenever texts are dropped, so that a read under way knows that it is out of date.
  uint32_t ChangeCount() const { return changeCount_; }

  // The last answer to each question, as long as the infobase and the page stay as they are.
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

  // What the server or the manager says about the page: drops what is out of date and tells the handlers.
  void OnEvent(uint32_t event, uint32_t first, uint32_t count);
  void NotifyHandlers(uint32_t event, uint32_t first, uint32_t count);

  CBinder& binder;
  CInfobase& infobase;
  tagSRVPAGE* const handle;
  std::string description;
  HandlerList<CPageEventHandler> handlers;
  bool hasLocks = false;  // since the last save
  bool isClosed = false;

 private:
  uint32_t textVersion_ = 0;
  uint32_t changeCount_ = 0;
  CachedResults cachedResults_;
};

// Throws when the page is on its way out.
CPage& Get(tagTAVPAGE* page);

}  // namespace manager
