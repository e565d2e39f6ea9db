// The keywords and messages of queries in one language.
#pragma once

#include <array>
#include <optional>
#include <string>

#include "query/tokens.h"

namespace uikit {
class ResourceModule;
}

namespace query {

// Small enough to copy; its texts last as long as the process.
class Vocabulary {
 public:
  // English keywords, and no other texts.
  Vocabulary();
  explicit Vocabulary(const uikit::ResourceModule& module);
  // That of a locale, 0 for the user's, or of the nearest that has a resource module. None, with a text in
  // `error` unless that is null, when there is no module at all.
  static std::optional<Vocabulary> Load(uint32_t locale, std::string* error = nullptr);

  // Empty for a token that users have no keyword for.
  std::string_view GetKeyword(QUERYTOKEN token) const;
  // kAnd, kOr, kXor or kNot for their words in any case; else kWord.
  QUERYTOKEN FindOperator(std::string_view word) const;
  bool IsBooleanOperator(std::string_view word) const { return FindOperator(word) != QUERYTOKEN::kWord; }

  std::string_view Message(QUERYERROR error) const;
  // Another text of the module; empty when it has none.
  std::string_view Text(uint32_t number) const;

 private:
  const uikit::ResourceModule* module_ = nullptr;
  std::array<std::string_view, static_cast<size_t>(QUERYTOKEN::kHeadings) + 1> keywords_{};  // by token
};

const Vocabulary& GetEnglishVocabulary();

// Without regard to case.
bool StartsWithIgnoringCase(std::string_view text, std::string_view prefix);

}  // namespace query
