// The text of a query field, which consists of what the user has typed and what a completion has added.
#pragma once

#include <optional>
#include <utility>

#include "query/query_autocompleter.h"

namespace controls {

using query::TypedQuery;

class QueryInputFieldState {
 public:
  // Users can't type more characters than this. The program may insert longer texts.
  static constexpr size_t kMaxTyped = 2047;

  const TypedQuery& Field() const { return field_; }

  // Called when the program has changed the field.
  void Set(TypedQuery field) {
    field_ = std::move(field);
    uncompleted_.reset();
  }
  void ApplyCompletion(TypedQuery completed) { uncompleted_ = std::exchange(field_, std::move(completed)); }
  // Reports whether the selected text is a completion that the user hasn't accepted or changed yet.
  bool HasCompletion() const { return uncompleted_.has_value(); }

  enum class Change {
    kNothing,
    kCaret,
    kText,
    kLetter,   // a letter or a digit was typed, so a completion may follow
    kTooLong,  // the text is too long, so the change must be undone
  };
  // Called when the user has changed the field. Afterward, `Field` returns what the field should contain. If
  // the user types over a completion, everything that was added is removed, including a quotation mark before
  // the word.
  Change OnEdited(const TypedQuery& newField);

 private:
  TypedQuery field_;
  std::optional<TypedQuery> uncompleted_;
};

// The parts of a query before and after the text of one field. They are empty unless the dialog is a query
// template, which inserts the texts of its fields into a longer query.
struct FieldContext {
  std::string before, after;

  // Reports whether the template encloses the field in single quotation marks, so that its whole text is a
  // single word or name.
  bool IsQuoted() const { return before.ends_with('\'') && after.starts_with('\''); }
  TypedQuery AddContext(const TypedQuery& field) const;
  // Returns the text of the field, or nullopt if anything outside the field has changed.
  std::optional<TypedQuery> RemoveContext(const TypedQuery& query) const;
};

}  // namespace controls
