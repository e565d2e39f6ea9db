#include "engine/retrieval/query_typography_normalization.h"

#include "common/query_grammar.h"

namespace retrieval {
namespace {

class ModuleTexts : private common::CQueryParser {
 public:
  explicit ModuleTexts(const engine::LanguageInfo& language) : CQueryParser(255), language_(language) {}

  // Returns an invalid query unchanged, so that the module reports the error.
  std::string Prepare(std::string_view query) {
    if (Parse(query) != 0) return std::string(query);
    return prepared_.append(query.substr(copied_));
  }

 private:
  void Start() override { Anything(); }
  void Message(int id, bool end, size_t start, size_t length, std::span<const common::PARAMINFO>) override {
    if (id == NextOperatorId()) {
      if (end)
        --depth_;
      else
        ++depth_;
    }
    if (id != common::kQueryText || depth_ == 0) return;
    prepared_.append(GetSource(copied_, start - copied_));
    prepared_ += language_.NormalizeTypography(GetSource(start, length));
    copied_ = start + length;
  }

  const engine::LanguageInfo& language_;
  std::string prepared_;
  size_t copied_ = 0;  // how much of the query is already in `prepared_`
  size_t depth_ = 0;   // number of open module operators
};

}  // namespace

std::string NormalizeLanguageOperands(const engine::LanguageInfo& language, std::string_view query) {
  const engine::NormalizedText plain(query, language.GetWordRule());
  return plain.Get().data() == query.data() ? std::string(query) : ModuleTexts(language).Prepare(query);
}

}  // namespace retrieval
