// The language module of an open infobase. The storage layer uses it through the interface
// `storage::LanguageInfo`, and the model through `GetModule`.
#pragma once

#include "engine/storage/database_items/field_and_style_names.h"
#include "engine/text/language_specific_parsing_and_sorting.h"

namespace engine {

class InfobaseLanguage final : public storage::LanguageInfo {
 public:
  InfobaseLanguage(const std::string& name, const std::string& file) : module_(name, file) {}

  const engine::LanguageInfo& GetModule() const { return module_; }

  std::string ConvertStringToSortKey(std::string_view text) const override;
  std::string ConvertSortKeyToString(std::string_view key) const override;
  bool IsUpper(uint8_t character) const override;
  uint8_t ToUpper(uint8_t character) const override;

 private:
  engine::LanguageInfo module_;
};

}  // namespace engine
