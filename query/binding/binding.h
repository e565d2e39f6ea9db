// A started query component. Its library is loaded once and stays, whichever thread asks first.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "query/component.h"

namespace query {

constexpr std::string_view kComponentsKey = "Software\\Brixa\\4\\Brevio\\QueryComponents";

// What a component has answered. Buffers grow as it asks, so the code is never QUERY_BUFFER_TOO_SMALL.
struct ComponentResult {
  int32_t code = QUERY_OK;
  std::string text;
};

// Each is null when the component lacks it.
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
  // Starts the component that is registered under this name, which may come from anybody. Locale 0 is the
  // user's. When there is none, or it does not start, the binding has no entry points.
  QueryComponentBinding(std::string_view name, uint32_t locale);
  ~QueryComponentBinding();
  QueryComponentBinding(const QueryComponentBinding&) = delete;
  QueryComponentBinding& operator=(const QueryComponentBinding&) = delete;

  bool IsLoaded() const { return handle_ != nullptr; }
  tagQUERYCOMPONENT* Handle() const { return handle_; }
  const EntryPoints& GetEntryPoints() const { return entries_; }

  // Tells the component what Tav_GetInfobaseVersion says of the infobase that is asked.
  void SetInfobaseVersion(uint32_t version);

  // These take the query without its prefix. Without a component the first two give it back unchanged and the
  // others fail. A faulty query fails, and has a server text all the same (query/component.h).
  ComponentResult ClientToServer(std::string_view query, const std::string& options = {}) const;
  ComponentResult ServerToClient(std::string_view serverText) const;
  ComponentResult Encode(std::string_view query) const;
  ComponentResult Decode(std::string_view storedQuery, const std::string& options = {}) const;

 private:
  EntryPoints entries_{};
  tagQUERYCOMPONENT* handle_ = nullptr;
};

// Options of ClientToServer, which may follow each other, and of Decode.
constexpr char kSelectedOption[] = "[selected]";
std::string MakeMaxHitsOption(uint32_t hits);
constexpr char kOlderStoredOption[] = "[client,31]";

// Infobases below this version have an engine of their own, which reads the typed text.
constexpr uint32_t kCurrentInfobaseVersion = 1024;

}  // namespace query
