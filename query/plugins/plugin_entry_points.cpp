#include "query/plugins/plugin_entry_points.h"

#include "common/registry_options.h"
#include "query/conversion/query_plugin_loader.h"
#include "query/engine_query_error_and_comment_parser.h"
#include "query/stored_query.h"
#include "query/strings.enu.h"

namespace query {
namespace {

constexpr uint32_t kVersion = MAJOR_VERSION << 24 | MINOR_VERSION << 16;
constexpr auto kUnexpected = static_cast<int32_t>(0x8000FFFF);

}  // namespace

int32_t CopyToBuffer(std::string_view text, char* buffer, size_t size, int32_t result) {
  if (!buffer || size == 0) return QUERY_BUFFER_TOO_SMALL;
  buffer[text.copy(buffer, size - 1)] = '\0';
  return text.size() < size ? result : QUERY_BUFFER_TOO_SMALL;
}

std::vector<std::string_view> ParseOptions(const char* options) {
  std::vector<std::string_view> found;
  std::string_view rest = ToStringView(options);
  for (size_t close; rest.starts_with('[') && (close = rest.find(']')) != rest.npos;
       rest.remove_prefix(close + 1))
    found.push_back(rest.substr(1, close - 1));
  return found;
}

}  // namespace query

using namespace query;

extern "C" {

int32_t Query_GetPropertiesA(tagQUERYPROPERTIESA* properties, uint32_t locale) {
  return RunApiCall([&] {
    const std::optional<LocalizedKeywords> texts = LocalizedKeywords::Load(locale);
    if (!texts) return QUERY_FAILED;
    CopyToBuffer(texts->Text(kThisComponent.nameText), properties->name, sizeof properties->name);
    CopyToBuffer(texts->Text(kThisComponent.descriptionText), properties->description,
                 sizeof properties->description);
    CopyToBuffer(texts->Text(msg::kProduct), properties->product, sizeof properties->product);
    properties->version = kVersion;
    return QUERY_OK;
  });
}

int32_t Query_StartQuery(uint32_t locale, tagQUERYCOMPONENT** component, char* error, uint32_t size) {
  return RunApiCall([&] {
    std::string reason;
    const std::optional<LocalizedKeywords> vocabulary = LocalizedKeywords::Load(locale, &reason);
    CopyToBuffer(reason, error, size);
    *component = vocabulary ? new tagQUERYCOMPONENT{*vocabulary} : nullptr;
    return vocabulary ? QUERY_OK : QUERY_FAILED;
  });
}

int32_t Query_EndQuery(tagQUERYCOMPONENT* component) {
  delete component;
  return QUERY_OK;
}

int32_t Query_EncodeQueryA(tagQUERYCOMPONENT* component, const char* query, char* buffer, uint32_t size,
                           uint32_t* length) {
  return RunApiCall([&] {
    const std::string stored = EncodeQuery(ToStringView(query), component->vocabulary);
    const int32_t result = CopyToBuffer(stored, buffer, size);
    if (result == QUERY_OK) *length = static_cast<uint32_t>(stored.size());
    return result;
  });
}

int32_t Query_ServerToClientA(tagQUERYCOMPONENT*, const char* query, char* buffer, uint32_t size) {
  return CopyToBuffer(UnTranslateQuery(ToStringView(query)), buffer, size);
}

QUERY_EXPORT int32_t DllRegisterServer(void) {
  return RunApiCall([] {
    const bool isDone = common::WriteOption(common::kMachineRoot, kComponentsKey,
                                            kThisComponent.registeredName, kThisComponent.file);
    return isDone ? 0 : kUnexpected;
  });
}

QUERY_EXPORT int32_t DllUnregisterServer(void) {
  return RunApiCall([] {
    return common::DeleteOption(common::kMachineRoot, kComponentsKey, kThisComponent.registeredName)
               ? 0
               : kUnexpected;
  });
}
}
