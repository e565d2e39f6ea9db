/*
 * Connects the program to query components in dynamic libraries, which are found through a list in
 * the registry. The constructor of a binding loads the library, looks up its functions and starts
 * a session, which the destructor ends. The other methods pass text to the component and retry
 * with larger buffers until the answer fits. A binding whose component can't be started has no
 * entry points, and its methods then return the text unchanged, fail or do nothing.
 */
#include "query/conversion/query_plugin_loader.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <mutex>

#include "common/ascii_case.h"
#include "common/registry_options.h"
#include "platform/dynamic_library_loading.h"

namespace query {
namespace {

// A component that needs a larger buffer than this must be faulty.
constexpr size_t kMaxBuffer = size_t{1} << 30;

// Returns the file name of a component's library, or an empty string if the settings don't list this
// component. `component` is only compared with the names in the list, and never becomes part of a path.
std::string FindLibraryOf(std::string_view component) {
  std::string name, file;
  for (common::CRegistryIterator i(common::kMachineRoot, kComponentsKey); i.GetName(&name, &file); ++i)
    if (common::EqualIgnoringAsciiCase(name, component)) return file;
  return {};
}

EntryPoints Bind(void* module) {
  EntryPoints entries;
// The member's name is also the name of the exported function, so the two must match exactly.
#define BIND(name) \
  entries.name = reinterpret_cast<decltype(entries.name)>(platform::FindModuleProcedure(module, #name))
  BIND(Query_GetPropertiesA);
  BIND(Query_StartQuery);
  BIND(Query_EndQuery);
  BIND(Query_SetComponentOptionsA);
  BIND(Query_GetIteratorInfoA);
  BIND(Query_CreateListIteratorA);
  BIND(Query_DestroyListIterator);
  BIND(Query_TypeaheadA);
  BIND(Query_DecodeQueryA);
  BIND(Query_EncodeQueryA);
  BIND(Query_ClientToServerA);
  BIND(Query_ServerToClientA);
  BIND(Query_TranslateMapA);
  BIND(Query_FreeMapA);
#undef BIND
  return entries;
}

// Loads each library once and shares its entry points between bindings. The lock is held while
// loading, so two threads can't load the same file twice. Failures aren't remembered, so the next
// binding tries again.
EntryPoints LoadLibrary(const std::string& file) {
  static std::mutex lock;
  // The map is never destroyed, so it can still be used while other static objects are being
  // destroyed.
  static auto& loaded = *new std::map<std::string, EntryPoints>;
  const std::lock_guard held(lock);
  if (const auto found = loaded.find(file); found != loaded.end()) return found->second;
  void* module = file.empty() ? nullptr : platform::LoadModule(file);
  return module ? loaded[file] = Bind(module) : EntryPoints{};
}

// Calls `fill` with increasingly large buffers until one is large enough. Returns the entire buffer,
// including the unused part.
template <typename Fill>
ComponentResult WithGrowingBuffer(size_t inputLength, Fill fill) {
  // An input of 10 characters starts with 168 bytes, followed by 336, 672 and so on. The limit
  // also keeps the size within 32 bits.
  for (size_t size = 4 * inputLength + 128; size <= kMaxBuffer; size *= 2) {
    std::string buffer(size, '\0');
    const int32_t code = fill(buffer.data(), static_cast<uint32_t>(size));
    // The buffer is returned with other errors too, so any text that the component wrote is kept.
    if (code != QUERY_BUFFER_TOO_SMALL) return {code, std::move(buffer)};
  }
  return {QUERY_FAILED};
}

ComponentResult UpToZero(ComponentResult answer) {
  answer.text.resize(strlen(answer.text.c_str()));
  return answer;
}

}  // namespace

QueryComponentBinding::QueryComponentBinding(std::string_view name, uint32_t locale) {
  const EntryPoints entries = LoadLibrary(FindLibraryOf(name));
  tagQUERYCOMPONENT* handle = nullptr;
  // Without a function to end it, a session must not be started. The members are set only after a
  // successful start, so the destructor never ends a session that doesn't exist.
  if (!entries.Query_StartQuery || !entries.Query_EndQuery) return;
  if (entries.Query_StartQuery(locale, &handle, nullptr, 0) != QUERY_OK) return;
  entries_ = entries;
  handle_ = handle;
}

QueryComponentBinding::~QueryComponentBinding() {
  if (entries_.Query_EndQuery) entries_.Query_EndQuery(handle_);
}

void QueryComponentBinding::SetInfobaseVersion(uint32_t version) {
  if (entries_.Query_SetComponentOptionsA)
    entries_.Query_SetComponentOptionsA(handle_, version < kCurrentInfobaseVersion ? "[server,31]" : "");
}

ComponentResult QueryComponentBinding::ClientToServer(std::string_view query,
                                                      const std::string& options) const {
  // The copy adds the terminating zero that a string_view may lack.
  const std::string text(query);
  // Without this function, the query is used as typed. `Encode` and `Decode` fail instead, because
  // their callers would otherwise take unconverted text for the stored form, or the reverse.
  if (!entries_.Query_ClientToServerA) return {QUERY_OK, text};
  return UpToZero(WithGrowingBuffer(text.size(), [&](char* buffer, uint32_t size) {
    return entries_.Query_ClientToServerA(handle_, text.c_str(), options.c_str(), buffer, size);
  }));
}

ComponentResult QueryComponentBinding::ServerToClient(std::string_view serverText) const {
  const std::string text(serverText);
  if (!entries_.Query_ServerToClientA) return {QUERY_OK, text};
  return UpToZero(WithGrowingBuffer(text.size(), [&](char* buffer, uint32_t size) {
    return entries_.Query_ServerToClientA(handle_, text.c_str(), buffer, size);
  }));
}

ComponentResult QueryComponentBinding::Encode(std::string_view query) const {
  if (!entries_.Query_EncodeQueryA) return {QUERY_FAILED};
  const std::string text(query);
  uint32_t length = 0;
  ComponentResult answer = WithGrowingBuffer(text.size(), [&](char* buffer, uint32_t size) {
    return entries_.Query_EncodeQueryA(handle_, text.c_str(), buffer, size, &length);
  });
  // The component reports the length, so zero bytes within the stored query are kept. The length
  // is limited to the size of the buffer, and after an error the text is empty.
  answer.text.resize(answer.code == QUERY_OK ? std::min<size_t>(length, answer.text.size()) : 0);
  return answer;
}

ComponentResult QueryComponentBinding::Decode(std::string_view storedQuery,
                                              const std::string& options) const {
  if (!entries_.Query_DecodeQueryA) return {QUERY_FAILED};
  return UpToZero(WithGrowingBuffer(storedQuery.size(), [&](char* buffer, uint32_t size) {
    // The length is passed along, so the stored query needs no terminating zero and may contain
    // zeros.
    return entries_.Query_DecodeQueryA(handle_, storedQuery.data(), static_cast<uint32_t>(storedQuery.size()),
                                       options.c_str(), buffer, size);
  }));
}

// For example, 50 gives "[maxhits,50]".
std::string MakeMaxHitsOption(uint32_t hits) {
  return "[maxhits," + std::to_string(hits) + ']';
}

}  // namespace query
