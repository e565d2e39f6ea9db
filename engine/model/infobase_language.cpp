/*
 * Forwards the storage layer's requests about sort keys and letter case to the language module,
 * converting between strings and the module's byte arrays.
 */
#include "engine/model/infobase_language.h"

namespace engine {

std::string InfobaseLanguage::ConvertStringToSortKey(std::string_view text) const {
  const std::vector<uint8_t> key = module_.MakeSortKey(text);
  // Copies by iterators, so zero bytes inside the key are kept.
  return {key.begin(), key.end()};
}

std::string InfobaseLanguage::ConvertSortKeyToString(std::string_view key) const {
  return module_.MakeTextFromKey({reinterpret_cast<const uint8_t*>(key.data()), key.size()});
}

bool InfobaseLanguage::IsUpper(uint8_t character) const {
  return module_.NL_IsUpper(character);
}

uint8_t InfobaseLanguage::ToUpper(uint8_t character) const {
  return static_cast<uint8_t>(module_.NL_ToUpper(character));
}

}  // namespace engine
