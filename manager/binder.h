// A binder is an open query on an infobase. Its pages are different views of the results, such as a hit list.
#pragma once

#include "manager/page.h"

namespace manager {

class CBinder : public tagTAVBINDER {
 public:
  // The client's progress function. After the client has closed the binder or the infobase, the function is
  // no longer called, and the query is canceled.
  struct Progress {
    CBinder* binder = nullptr;
    TavQueryProc proc = nullptr;
    void* user = nullptr;
    bool isCanceled = false;  // the client has canceled the evaluation of the latest query text
    static int32_t OnProgress(void* context, uint32_t code, uintptr_t value);
  };

  CBinder(CInfobase& infobase, const char* query) : infobase(infobase), query_(query ? query : "") {}

  static CBinder& Create(CInfobase& infobase, const char* query, uint32_t pageCount,
                         const char* const* descriptions, tagTAVPAGE** pages);
  // Closes the binder immediately for the client. The server's binder is destroyed later, when no running
  // call uses it anymore.
  static void Destroy(CBinder& binder);
  // Marks the binder and its pages as closed, and notifies the pages' event handlers.
  void MarkClosed();
  void DestroyOnServer();
  void CancelAsyncQuery();

  CPage& AddPage(const char* description);
  CPage& AddPage(tagSRVPAGE* page, const char* description);

  void ChangeQuery(const char* query, uint32_t options, TavQueryProc progress, void* user);
  void BeginAsyncQuery(const char* query, uint32_t options, TavQueryProc progress, void* user);
  void UpdateAsyncQuery(const char* query);
  void EndAsyncQuery(bool cancel);

  const std::string& GetQuery() const { return query_; }
  // Deletes everything that the pages have cached.
  void ClearPageCaches();

  CInfobase& infobase;
  tagSRVBINDER* handle = nullptr;
  std::vector<std::unique_ptr<CPage>> pages;
  bool isClosed = false;

 private:
  std::string query_;
  bool hasQuerySucceeded_ = true;  // whether the last change to the query succeeded
  std::string asyncQuery_;
  Progress asyncProgress_;
  bool isAsync_ = false;
};

inline CBinder& Get(tagTAVBINDER* binder) {
  return GetObjectFromHandle<CBinder>(binder);
}

}  // namespace manager
