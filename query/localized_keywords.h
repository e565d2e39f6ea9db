// The keywords of the query language and its error messages, in one language such as English.
#pragma once

#include <array>
#include <optional>
#include <string>

#include "query/tokens.h"

namespace uikit {
class ResourceModule;
}

namespace query {

// Cheap to copy. The strings remain valid until the process exits.
class LocalizedKeywords {
 public:
  // Creates a vocabulary that contains the English keywords, but no error messages or other strings.
  LocalizedKeywords();
  explicit LocalizedKeywords(const uikit::ResourceModule& module);
  // Returns the vocabulary for a locale, or for the user's locale if it is 0. If there is no resource module
  // for this locale, uses the closest one. If there is none at all, returns nullopt and stores a message in
  // `error`, which may be null.
  static std::optional<LocalizedKeywords> Load(uint32_t locale, std::string* error = nullptr);

  // Returns an empty string if there is no keyword that users can type for this token.
  std::string_view GetKeyword(QUERYTOKEN token) const;
  // Returns kAnd, kOr, kXor or kNot if the word is such an operator, ignoring case. Otherwise, returns kWord.
  QUERYTOKEN FindOperator(std::string_view word) const;
  bool IsBooleanOperator(std::string_view word) const { return FindOperator(word) != QUERYTOKEN::kWord; }

  std::string_view Message(QUERYERROR error) const;
  // Returns any other string from the resource module, or an empty string if there is no string with this ID.
  std::string_view Text(uint32_t textId) const;

 private:
  const uikit::ResourceModule* module_ = nullptr;
  std::array<std::string_view, static_cast<size_t>(QUERYTOKEN::kHeadings) + 1>
      keywords_{};  // indexed by token
};

const LocalizedKeywords& GetEnglishKeywords();

bool StartsWithIgnoringCase(std::string_view text, std::string_view prefix);

}  // namespace query
