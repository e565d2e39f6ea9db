// Helps the user type a query: chooses the list of suggestions, and inserts an entry from this list into the
// query.
#pragma once

#include "query/localized_keywords.h"

namespace query {

struct TypedQuery {
  std::string text;
  size_t caret = 0;
  size_t selection = 0;  // length of the selected text, which begins at the caret

  bool operator==(const TypedQuery&) const = default;
};

struct ListRequest {
  int32_t kind;  // one of the QUERYLIST_ constants in component.h
  std::string name, mask, position;
};

class QueryAutocompleter {
 public:
  // `scanFlags` are the ScanFlags from scanner.h.
  QueryAutocompleter(uint32_t scanFlags, const LocalizedKeywords& vocabulary)
      : scanFlags_(scanFlags), vocabulary_(vocabulary) {}

  ListRequest ChooseList(const TypedQuery& query) const;

  // Completes the text before the caret if `entry` begins with it, and adds the character that must follow
  // the entry. Selects the part that the user hasn't typed. In a heading, the typed part keeps its
  // capitalization. If the entry doesn't match, the query remains unchanged.
  TypedQuery BlowInString(const TypedQuery& query, std::string_view entry) const;
  // Replaces the selection and the text that is being typed with `entry`. If the user has finished a word,
  // adds the entry after this word, with an OR between them. Leaves the caret after the entry.
  TypedQuery ForceBlowIn(const TypedQuery& query, std::string_view entry) const;

 private:
  uint32_t scanFlags_;
  const LocalizedKeywords& vocabulary_;
};

}  // namespace query
