// The names of fields, resources and levels, and the sort keys that are used to find them.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "engine/storage/database_items/item_types.h"

namespace storage {

constexpr size_t kMaxName = 128;
constexpr size_t kMaxKey = 255;

// The language-dependent functions that items need. `engine/model/` implements them, because it loads the
// languages.
class LanguageInfo {
 public:
  virtual ~LanguageInfo() = default;
  // Returns the same sort key for all names that are considered equal. It contains at most 255 bytes, none of
  // which is 0.
  virtual std::string ConvertStringToSortKey(std::string_view text) const = 0;
  virtual std::string ConvertSortKeyToString(std::string_view key) const = 0;  // returns lowercase letters
  virtual bool IsUpper(uint8_t character) const = 0;
  virtual uint8_t ToUpper(uint8_t character) const = 0;
};

// Stores a name in the item: its sort key, and which of its characters are capital letters. Characters after
// the first 128 are ignored.
void SetName(CBNameID& item, std::string_view name, const LanguageInfo& language);
std::string GetName(const CBNameID& item, const LanguageInfo& language);  // at most 127 characters

std::optional<CBLevel> RetrieveLevel(CTransaction& topLayer, std::string_view name,
                                     const LanguageInfo& language);

}  // namespace storage
