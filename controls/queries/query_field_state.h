// What is typed into one query field, and what a completion has added to it.
#pragma once

#include <optional>
#include <utility>

#include "query/completion.h"

namespace controls {

using query::TypedQuery;

class QueryFieldState {
 public:
  static constexpr size_t kMaxTyped = 2047;  // the program may put more in

  const TypedQuery& Field() const { return field_; }

  // By the program.
  void Set(TypedQuery field) {
    field_ = std::move(field);
    uncompleted_.reset();
  }
  void ApplyCompletion(TypedQuery completed) { uncompleted_ = std::exchange(field_, std::move(completed)); }

  enum class Change {
    kNothing,
    kCaret,
    kText,
    kLetter,   // a letter or digit was typed, after which a completion is welcome
    kTooLong,  // and is taken back
  };
  // The user has made this of the field; `Field` is then what it should hold. Typing over a completion takes
  // back all of that, also a quote that it had put before the word.
  Change OnEdited(const TypedQuery& newField);

 private:
  TypedQuery field_;
  std::optional<TypedQuery> uncompleted_;
};

// A field's text as a part of a template's query.
struct FieldContext {
  std::string before, after;

  TypedQuery AddContext(const TypedQuery& field) const;
  // None when more than the field's part has changed.
  std::optional<TypedQuery> RemoveContext(const TypedQuery& query) const;
};

}  // namespace controls
