/*
 * Splits a name into a sort key, by which names are compared, and a bit mask of its capitals, and
 * puts the two together again.
 */
#include "engine/storage/items/item_names.h"

#include <algorithm>

#include "engine/storage/items/item_iterator.h"

namespace storage {
namespace {

constexpr size_t kGroup = 7;  // characters whose capitals fit a byte

}  // namespace

void SetName(CBNameID& item, std::string_view name, const LanguageInfo& language) {
  name = name.substr(0, kMaxName);
  item.nameKey = language.ConvertStringToSortKey(name);
  std::vector<uint8_t>& mask = item.capitals.bytes;
  // Bit 7 says that another byte follows, bits 0 to 6 mark capitals. "Invoice No" has them at 0
  // and 8, which gives the bytes 81 02 in hex; "Invoice" gives 01 alone.
  mask.assign(std::max<size_t>(1, (name.size() + kGroup - 1) / kGroup), 0x80);
  for (size_t i = 0; i < name.size(); ++i)
    if (language.IsUpper(static_cast<uint8_t>(name[i])))
      mask[i / kGroup] |= static_cast<uint8_t>(1 << i % kGroup);
  // The last byte with a capital ends the mask.
  while (mask.size() > 1 && mask.back() == 0x80) mask.pop_back();
  mask.back() &= 0x7F;
}

std::string GetName(const CBNameID& item, const LanguageInfo& language) {
  std::string name = language.ConvertSortKeyToString(item.nameKey).substr(0, kMaxName - 1);
  const std::vector<uint8_t>& mask = item.capitals.bytes;
  // The mask may be shorter than the name: characters beyond it stay small.
  for (size_t i = 0; i < name.size() && i / kGroup < mask.size(); ++i)
    if (mask[i / kGroup] >> i % kGroup & 1)
      name[i] = static_cast<char>(language.ToUpper(static_cast<uint8_t>(name[i])));
  return name;
}

std::optional<CBLevel> RetrieveLevel(CTransaction& top, std::string_view name, const LanguageInfo& language) {
  const std::string key = language.ConvertStringToSortKey(name);
  // Levels are compared one by one, and the first with an equal key is returned.
  for (const CBLevel& level : AllItems<CBLevel>(top))
    if (language.ConvertStringToSortKey(level.name) == key) return level;
  return {};
}

}  // namespace storage
