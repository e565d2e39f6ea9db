// Connects the query fields of a dialog to its word list. The list shows what can be inserted at the caret,
// and its entries complete what the user types.
#pragma once

#include <functional>

#include "controls/queries/loaded_query_plugin.h"
#include "controls/queries/query_input_field_state.h"

namespace controls {

class WordCompleter {
 public:
  // `getFieldContext` returns the parts of the query before and after a field. `onChange` is called after
  // this class has changed the text of a field.
  WordCompleter(ZWND dialog, const LoadedQueryPlugin& component,
                std::function<FieldContext(int field)> getFieldContext, std::function<void()> onChange);
  ~WordCompleter();

  // Makes this the field that the word list helps with.
  void SetCurrentField(int field);
  // Called when the user may have changed the field. Updates the list, and completes the word that was typed.
  void ProcessUserEdit();

  // Inserts the selected entry into the field.
  void InsertSelectedEntry();
  // Replaces the selection in the field.
  void Insert(std::string_view text);
  // Accepts a completion by moving the caret to its end. Returns false if the selected text isn't a
  // completion, or if the completion only added a blank.
  bool AcceptCompletion();

 private:
  TypedQuery Read() const;
  void Write();
  // Switches to the list that belongs to the position of the caret. Returns true if this is a different list
  // than before.
  bool ChooseWordList();
  void ShowWordList();
  std::optional<TypedQuery> CompleteWithSelected(bool force) const;

  ZWND dialog_, list_;
  const LoadedQueryPlugin& component_;
  std::function<FieldContext(int)> getFieldContext_;
  std::function<void()> onChange_;
  int field_ = 0;
  QueryInputFieldState fieldState_;
  LoadedQueryPlugin::WordList wordList_;
};

}  // namespace controls
