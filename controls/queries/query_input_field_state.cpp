#include "controls/queries/query_input_field_state.h"

#include <algorithm>

#include "platform/code_page.h"

namespace controls {
namespace {

// Returns the text between `before` and `after`, or nullopt if the text doesn't begin and end with them.
std::optional<std::string_view> FindBetween(std::string_view text, std::string_view before,
                                            std::string_view after) {
  if (text.size() < before.size() + after.size() || !text.starts_with(before) || !text.ends_with(after))
    return {};
  return text.substr(before.size(), text.size() - before.size() - after.size());
}

}  // namespace

QueryInputFieldState::Change QueryInputFieldState::OnEdited(const TypedQuery& newField) {
  if (newField == field_) return Change::kNothing;
  if (newField.text.size() > std::max(kMaxTyped, field_.text.size())) return Change::kTooLong;
  const std::optional<TypedQuery> uncompleted = std::exchange(uncompleted_, std::nullopt);
  const TypedQuery old = std::exchange(field_, newField);
  const std::string_view text = old.text;
  const auto typed =
      FindBetween(newField.text, text.substr(0, old.caret), text.substr(old.caret + old.selection));
  const bool isTyped = typed && newField.selection == 0 && newField.caret == old.caret + typed->size();
  const bool isLetter = isTyped && typed->size() == 1 && platform::IsAlphanumeric(typed->front());
  if (newField.text == old.text) return Change::kCaret;
  if (isTyped && uncompleted) {
    field_ = {uncompleted->text, uncompleted->caret + typed->size()};
    field_.text.replace(uncompleted->caret, uncompleted->selection, *typed);
  }
  return isLetter ? Change::kLetter : Change::kText;
}

TypedQuery FieldContext::AddContext(const TypedQuery& field) const {
  return {before + field.text + after, before.size() + field.caret, field.selection};
}

std::optional<TypedQuery> FieldContext::RemoveContext(const TypedQuery& query) const {
  std::optional<std::string_view> text = FindBetween(query.text, before, after);
  if (!text || query.caret < before.size()) return {};
  size_t caret = query.caret - before.size();
  // When an entry is inserted after a word, the query component puts a "| " between them. If that word isn't
  // in this field but in the text before it, the "| " is removed.
  constexpr std::string_view kJoint = "| ";
  const size_t joint = text->find_first_not_of(' ');
  if (!before.empty() && joint != text->npos && text->substr(joint).starts_with(kJoint) &&
      caret >= joint + kJoint.size()) {
    text->remove_prefix(joint + kJoint.size());
    caret -= joint + kJoint.size();
  }
  caret = std::min(caret, text->size());
  return TypedQuery{std::string(*text), caret, std::min(query.selection, text->size() - caret)};
}

}  // namespace controls
