// Ties a dialog's query fields to its word list: the list follows the caret, and completes what is typed.
#pragma once

#include <functional>

#include "controls/queries/dialog_component.h"
#include "controls/queries/query_field_state.h"

namespace controls {

class WordHelper {
 public:
  // `surroundingsOf` tells where in the query a field stands. `changed` hears when this has changed a text.
  WordHelper(ZWND dialog, const DialogComponent& component,
             std::function<FieldContext(int field)> getFieldContext, std::function<void()> onChange);
  ~WordHelper();

  // From now on this field is followed, as it is.
  void SetCurrentField(int field);
  // Takes in what the user has done to it.
  void ProcessUserEdit();

  // Puts the selected entry into the field.
  void InsertSelectedEntry();
  // Puts a text in the place of the selection.
  void Insert(std::string_view text);
  // Leaves the caret behind a selection that may be a completion; false when there is none.
  bool AcceptCompletion();

 private:
  TypedQuery Read() const;
  void Write();
  // Whether it is another list than before.
  bool ChooseList();
  void ShowList();
  std::optional<TypedQuery> CompleteWithSelected(bool force) const;

  ZWND dialog_, list_;
  const DialogComponent& component_;
  std::function<FieldContext(int)> getFieldContext_;
  std::function<void()> onChange_;
  int field_ = 0;
  QueryFieldState fieldState_;
  DialogComponent::WordList wordList_;
};

}  // namespace controls
