// A query on an infobase, and the pages that show what it finds.
#pragma once

#include "manager/page.h"

namespace manager {

class CBinder : public tagTAVBINDER {
 public:
  // The client's procedure, asked only as long as the binder is open.
  struct Progress {
    CBinder* binder = nullptr;
    TavQueryProc proc = nullptr;
    void* user = nullptr;
    bool isCanceled = false;  // the client has given up the query that is evaluated
    static int32_t Report(void* context, uint32_t code, uintptr_t value);
  };

  CBinder(CInfobase& infobase, const char* query) : infobase(infobase), query_(query ? query : "") {}

  static CBinder& Create(CInfobase& infobase, const char* query, uint32_t pageCount,
                         const char* const* descriptions, tagTAVPAGE** pages);
  // Unlinks the binder at once; the server follows when no call uses it any more.
  static void Destroy(CBinder& binder);
  // Tells the pages' handlers that these go.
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
  // Drops everything that the pages remember.
  void ClearPageCaches();

  CInfobase& infobase;
  tagSRVBINDER* handle = nullptr;
  std::vector<std::unique_ptr<CPage>> pages;
  bool isClosed = false;

 private:
  std::string query_;
  bool hasQuerySucceeded_ = true;  // the last change of the query succeeded
  std::string asyncQuery_;
  Progress asyncProgress_;
  bool isAsync_ = false;
};

inline CBinder& Get(tagTAVBINDER* binder) {
  return GetObjectFromHandle<CBinder>(binder);
}

}  // namespace manager
