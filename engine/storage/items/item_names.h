// Names of fields, resources and levels, and the sort keys under which they are found.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "engine/storage/items/item_kinds.h"

namespace storage {

constexpr size_t kMaxName = 128;
constexpr size_t kMaxKey = 255;

// The language of an infobase, as far as items need it. The room that loads language modules fills it in.
class LanguageInfo {
 public:
  virtual ~LanguageInfo() = default;
  // Equal for names that count as the same. At most 255 bytes, none of them 0.
  virtual std::string ConvertStringToSortKey(std::string_view text) const = 0;
  virtual std::string ConvertSortKeyToString(std::string_view key) const = 0;  // small letters
  virtual bool IsUpper(uint8_t character) const = 0;
  virtual uint8_t ToUpper(uint8_t character) const = 0;
};

// Sets key and capitals. Names are cut to 128 characters.
void SetName(CBNameID& item, std::string_view name, const LanguageInfo& language);
std::string GetName(const CBNameID& item, const LanguageInfo& language);  // at most 127 characters

std::optional<CBLevel> RetrieveLevel(CTransaction& top, std::string_view name, const LanguageInfo& language);

}  // namespace storage
