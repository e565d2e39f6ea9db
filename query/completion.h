// Help while a query is typed: which list to show, and how its entries get into the text.
#pragma once

#include "query/vocabulary.h"

namespace query {

struct TypedQuery {
  std::string text;
  size_t caret = 0;
  size_t selection = 0;  // its length, from the caret on

  bool operator==(const TypedQuery&) const = default;
};

struct ListRequest {
  int32_t kind;  // QUERYLIST_ of query/component.h
  std::string name, mask, position;
};

class Completer {
 public:
  // `scanFlags` are those of query/scanner.h.
  Completer(uint32_t scanFlags, const Vocabulary& vocabulary)
      : scanFlags_(scanFlags), vocabulary_(vocabulary) {}

  ListRequest ChooseList(const TypedQuery& query) const;

  // When the entry begins with what is typed before the caret, it takes its place, with the sign that must
  // follow it; of a heading only the rest is added. What the user has not typed is selected.
  TypedQuery BlowInString(const TypedQuery& query, std::string_view entry) const;
  // The entry takes the place of the selection and of what is being typed. After a finished word it is joined
  // to that with OR. The caret ends behind it.
  TypedQuery ForceBlowIn(const TypedQuery& query, std::string_view entry) const;

 private:
  uint32_t scanFlags_;
  const Vocabulary& vocabulary_;
};

}  // namespace query
