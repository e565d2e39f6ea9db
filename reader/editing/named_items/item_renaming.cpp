#include "reader/editing/named_items/item_renaming.h"

#include <cstring>
#include <functional>

#include "controls/queries.h"

namespace reader {
namespace {

constexpr uint32_t kOfInfobase = 0;
constexpr char kDefaultQuery[] = "QRY";

std::string ReadDefaultQuery(tagTAV* infobase) {
  uint32_t size = 0;
  if (Tav_GetPropertySizeA(infobase, nullptr, kOfInfobase, kDefaultQuery, &size) != TAV_OK) return {};
  std::string query(size, '\0');
  Tav_ReadPropertyA(infobase, nullptr, kOfInfobase, kDefaultQuery, query.data(), size, nullptr);
  return query.c_str();
}

// Calls a function that converts a query, with a buffer that is large enough for the result. `convert` gets
// the size of the buffer, and changes it to the length of the result. If the query can't be converted,
// returns an empty string.
std::string Convert(const std::function<int32_t(char* buffer, uint32_t* size)>& convert) {
  constexpr uint32_t kSmallest = 4096, kLargest = 1 << 28;
  for (uint32_t size = kSmallest; size <= kLargest; size *= 2) {
    std::string buffer(size, '\0');
    uint32_t length = size;
    const int32_t result = convert(buffer.data(), &length);
    if (result == QUERY_OK) return buffer.substr(0, length);
    if (result != QUERY_BUFFER_TOO_SMALL) break;
  }
  return {};
}

// Converts a query to the form in which links store it, which contains the IDs of items.
std::string AddItemIds(tagTAV* infobase, const std::string& query) {
  return Convert(
      [&](char* buffer, uint32_t* size) { return Query_EncodeA(infobase, query.c_str(), buffer, size); });
}

std::string GetQueryWithCurrentNames(tagTAV* infobase, const std::string& stored) {
  return Convert([&](char* buffer, uint32_t* size) {
    const auto length = static_cast<uint32_t>(stored.size());
    const int32_t result = Query_DecodeA(infobase, stored.data(), length, buffer, *size, 0);
    *size = static_cast<uint32_t>(std::strlen(buffer));
    return result;
  });
}

}  // namespace

int32_t RenameItemAndUpdateDefaultQuery(tagTAV* infobase, const NamedItemKind& kind, const char* oldName,
                                        const char* newName) {
  const std::string query = AddItemIds(infobase, ReadDefaultQuery(infobase));
  const std::string oldQuery = GetQueryWithCurrentNames(infobase, query);
  if (const int32_t code = kind.rename(infobase, oldName, newName); code != TAV_OK) return code;
  const std::string newQuery = GetQueryWithCurrentNames(infobase, query);
  if (newQuery == oldQuery) return TAV_OK;
  const int32_t code = Tav_WritePropertyA(infobase, nullptr, kOfInfobase, kDefaultQuery, newQuery.data(),
                                          static_cast<uint32_t>(newQuery.size()));
  // Another user may be editing the default query. It would no longer find anything.
  if (code != TAV_OK) kind.rename(infobase, newName, oldName);
  return code;
}

}  // namespace reader
