// Ties a dialog's query fields to its word list: the list follows the caret, and completes what is typed.
#pragma once

#include <functional>

#include "controls/queries/dialog_component.h"
#include "controls/queries/typing.h"

namespace controls {

class WordHelper {
 public:
  // `surroundingsOf` tells where in the query a field stands. `changed` hears when this has changed a text.
  WordHelper(ZWND dialog, const DialogComponent& component,
             std::function<Surroundings(int field)> surroundingsOf, std::function<void()> changed);
  ~WordHelper();

  // From now on this field is followed, as it is.
  void Follow(int field);
  // Takes in what the user has done to it.
  void Settle();

  // Puts the selected entry into the field.
  void ForceSelected();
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
  std::optional<TypedQuery> WithSelected(bool force) const;

  ZWND dialog_, list_;
  const DialogComponent& component_;
  std::function<Surroundings(int)> surroundingsOf_;
  std::function<void()> changed_;
  int field_ = 0;
  Typing typing_;
  DialogComponent::WordList shown_;
};

}  // namespace controls
