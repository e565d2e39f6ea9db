// Calls a query component, a library that translates queries. Each library is loaded only once for all
// threads, and never unloaded.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "query/component.h"

namespace query {

constexpr std::string_view kComponentsKey = "Software\\Brixa\\4\\Brevio\\QueryComponents";

// The result of a component's function. Buffers grow as needed, so `code` is never QUERY_BUFFER_TOO_SMALL.
struct ComponentResult {
  int32_t code = QUERY_OK;
  std::string text;
};

// Functions that the component doesn't export are null.
struct EntryPoints {
  decltype(&::Query_GetPropertiesA) Query_GetPropertiesA;
  decltype(&::Query_StartQuery) Query_StartQuery;
  decltype(&::Query_EndQuery) Query_EndQuery;
  decltype(&::Query_SetComponentOptionsA) Query_SetComponentOptionsA;
  decltype(&::Query_GetIteratorInfoA) Query_GetIteratorInfoA;
  decltype(&::Query_CreateListIteratorA) Query_CreateListIteratorA;
  decltype(&::Query_DestroyListIterator) Query_DestroyListIterator;
  decltype(&::Query_TypeaheadA) Query_TypeaheadA;
  decltype(&::Query_DecodeQueryA) Query_DecodeQueryA;
  decltype(&::Query_EncodeQueryA) Query_EncodeQueryA;
  decltype(&::Query_ClientToServerA) Query_ClientToServerA;
  decltype(&::Query_ServerToClientA) Query_ServerToClientA;
  decltype(&::Query_TranslateMapA) Query_TranslateMapA;
  decltype(&::Query_FreeMapA) Query_FreeMapA;
};

class QueryComponentBinding {
 public:
  // Starts the component that is registered under this name. The name may come from an untrusted source. If
  // `locale` is 0, the user's locale is used. If the component doesn't exist or can't be started, all entry
  // points are null.
  QueryComponentBinding(std::string_view name, uint32_t locale);
  ~QueryComponentBinding();
  QueryComponentBinding(const QueryComponentBinding&) = delete;
  QueryComponentBinding& operator=(const QueryComponentBinding&) = delete;

  bool IsLoaded() const { return handle_ != nullptr; }
  tagQUERYCOMPONENT* Handle() const { return handle_; }
  const EntryPoints& GetEntryPoints() const { return entries_; }

  // Tells the component which engine will run the queries. `version` is the result of Tav_GetInfobaseVersion.
  void SetInfobaseVersion(uint32_t version);

  // These functions expect the query without its component prefix. If the component isn't loaded,
  // ClientToServer and ServerToClient return the text unchanged, and the other two fail. If the query
  // contains an error, ClientToServer fails, but still returns server text (see query/component.h).
  ComponentResult ClientToServer(std::string_view query, const std::string& options = {}) const;
  ComponentResult ServerToClient(std::string_view serverText) const;
  ComponentResult Encode(std::string_view query) const;
  ComponentResult Decode(std::string_view storedQuery, const std::string& options = {}) const;

 private:
  EntryPoints entries_{};
  tagQUERYCOMPONENT* handle_ = nullptr;
};

// Options for ClientToServer (the first two, which can be combined) and for Decode (the last one).
constexpr char kSelectedOption[] = "[selected]";
std::string MakeMaxHitsOption(uint32_t hits);
constexpr char kOlderStoredOption[] = "[client,31]";

// The current infobase version. Older infobases require a separate engine, which reads queries as the user
// typed them.
constexpr uint32_t kCurrentInfobaseVersion = 1024;

}  // namespace query
