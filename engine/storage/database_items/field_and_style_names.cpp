#include "engine/storage/database_items/field_and_style_names.h"

#include <algorithm>

#include "engine/storage/database_items/item_iterator.h"

namespace storage {
namespace {

// number of characters per byte of the mask; each character has one bit, which is 1 for a capital letter
constexpr size_t kCharactersPerByte = 7;

// Replaces fractions and superscript digits with ordinary characters, so that "10½" becomes "10 1/2". A sort
// key stores each of these characters as a single digit, which would change the name to "100".
std::string ReplaceSpecialDigits(std::string_view name) {
  constexpr std::pair<char, std::string_view> kPlain[] = {{'\xBC', "1/4"}, {'\xBD', "1/2"}, {'\xBE', "3/4"},
                                                          {'\xB9', "1"},   {'\xB2', "2"},   {'\xB3', "3"}};
  std::string plain;
  for (const char c : name) {
    const auto digits = std::ranges::find(kPlain, c, &std::pair<char, std::string_view>::first);
    if (digits == std::end(kPlain)) {
      plain += c;
      continue;
    }
    if (!plain.empty() && plain.back() >= '0' && plain.back() <= '9') plain += ' ';
    plain += digits->second;
  }
  return plain;
}

}  // namespace

void SetName(CBNameID& item, std::string_view wanted, const LanguageInfo& language) {
  const std::string name = ReplaceSpecialDigits(wanted).substr(0, kMaxName);
  item.nameKey = language.ConvertStringToSortKey(name);
  std::vector<uint8_t>& mask = item.capitals.bytes;
  mask.assign(std::max<size_t>(1, (name.size() + kCharactersPerByte - 1) / kCharactersPerByte), 0x80);
  for (size_t i = 0; i < name.size(); ++i)
    if (language.IsUpper(static_cast<uint8_t>(name[i])))
      mask[i / kCharactersPerByte] |= static_cast<uint8_t>(1 << i % kCharactersPerByte);
  // The mask ends with the last byte that contains a capital letter.
  while (mask.size() > 1 && mask.back() == 0x80) mask.pop_back();
  mask.back() &= 0x7F;
}

std::string GetName(const CBNameID& item, const LanguageInfo& language) {
  std::string name = language.ConvertSortKeyToString(item.nameKey).substr(0, kMaxName - 1);
  const std::vector<uint8_t>& mask = item.capitals.bytes;
  for (size_t i = 0; i < name.size() && i / kCharactersPerByte < mask.size(); ++i)
    if (mask[i / kCharactersPerByte] >> i % kCharactersPerByte & 1)
      name[i] = static_cast<char>(language.ToUpper(static_cast<uint8_t>(name[i])));
  return name;
}

std::optional<CBLevel> RetrieveLevel(CTransaction& topLayer, std::string_view name,
                                     const LanguageInfo& language) {
  const std::string key = language.ConvertStringToSortKey(name);
  for (const CBLevel& level : AllItems<CBLevel>(topLayer))
    if (language.ConvertStringToSortKey(level.name) == key) return level;
  return {};
}

}  // namespace storage
