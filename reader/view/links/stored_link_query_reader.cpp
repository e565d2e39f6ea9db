/*
 * Decodes stored queries and translates older query syntax by having library functions fill a
 * buffer, which doubles for as long as they report that it is too small.
 */
#include "reader/view/links/stored_link_query_reader.h"

#include "reader/view/link_navigation.h"

namespace reader {
namespace {

constexpr int32_t kOlderSyntaxBufferTooSmall = 41;

template <class Fill>
std::optional<std::string> WithGrowingBuffer(size_t inputSize, int32_t tooSmall, Fill fill) {
  constexpr size_t kSmallest = 256, kLargest = size_t{1} << 28;
  // An empty query starts with 256 bytes and one of 100 bytes with 456, then 912 and so on. Inputs
  // that need more than 2^28 bytes at once get nullopt without a call.
  for (size_t size = 2 * inputSize + kSmallest; size <= kLargest; size *= 2) {
    std::string buffer(size, '\0');
    const int32_t result = fill(buffer.data(), static_cast<uint32_t>(size));
    // Copies only up to the first null character, not the whole buffer.
    if (result == 0) return buffer.c_str();
    if (result != tooSmall) break;
  }
  return std::nullopt;
}

}  // namespace

std::optional<std::string> DecodeQuery(tagTAV* infobase, const std::string& storedQuery, bool isOlderFormat) {
  return WithGrowingBuffer(storedQuery.size(), QUERY_BUFFER_TOO_SMALL, [&](char* buffer, uint32_t size) {
    return Query_DecodeA(infobase, storedQuery.data(), static_cast<uint32_t>(storedQuery.size()), buffer,
                         size, isOlderFormat);
  });
}

std::string ConvertVersion31Query(tagTAV* infobase, const std::string& query) {
  const auto translate = [&](char* buffer, uint32_t size) {
    return Query_Translate31To4A(infobase, query.c_str(), buffer, size);
  };
  return WithGrowingBuffer(query.size(), kOlderSyntaxBufferTooSmall, translate).value_or(query);
}

}  // namespace reader
