/*
 * Holds the followed field's text and selection in `typing_` and keeps the control, the word list
 * and this copy in step. After an edit, `Settle` reads the control, lets `typing_` classify the
 * change, updates the list and may complete the word from the selected entry. Methods that alter
 * the field first change `typing_` and then call `Write`, which brings the control in line with
 * it. `Follow` has to come first, because the others work on the field it stores.
 */
#include "controls/query_dialogs/word_helper.h"

#include "controls/errors/errors.h"
#include "controls/queries/strings.enu.h"
#include "controls/templates/control_kinds.h"
#include "platform/desk/common_dialogs.h"
#include "platform/desk/dialog.h"
#include "platform/desk/window.h"

namespace controls {

using namespace desk;

WordHelper::WordHelper(ZWND dialog, const DialogComponent& component,
                       std::function<Surroundings(int)> surroundingsOf, std::function<void()> changed)
    : dialog_(dialog),
      list_(Dlg_Window(dialog, templates::kWordList)),
      component_(component),
      surroundingsOf_(std::move(surroundingsOf)),
      changed_(std::move(changed)) {
  // With a null list, `ChooseList` and `WithSelected` return early, while `Insert` still works.
  if (!Wnd_IsClass(list_, kVListBoxClass)) list_ = nullptr;
  Wnd_Enable(list_, component.HasWordLists());
}

WordHelper::~WordHelper() {
  // The list was given a raw pointer to an iterator that `shown_` holds, so it is detached before
  // the members are destroyed.
  if (Wnd_Exists(list_)) VListBox_SetIterator(list_, nullptr);
}

void WordHelper::Follow(int field) {
  field_ = field;
  typing_.Set(Read());
  ShowList();
}

TypedQuery WordHelper::Read() const {
  const TextRange range = Dlg_TextSelection(dialog_, field_);
  TypedQuery now{Dlg_Text(dialog_, field_)};
  // Both ends are limited to the text. With 5 characters and a range from 3 to 9, the caret is 3
  // and the selection 2.
  now.caret = std::min(static_cast<size_t>(range.start), now.text.size());
  now.selection = std::min(static_cast<size_t>(range.end), now.text.size()) - now.caret;
  return now;
}

void WordHelper::Write() {
  const TypedQuery& wanted = typing_.Field();
  if (Dlg_Text(dialog_, field_) != wanted.text) {
    // Unlike setting the text, this can be undone.
    Dlg_SelectText(dialog_, field_);
    Dlg_ReplaceSelection(dialog_, field_, wanted.text);
    changed_();
  }
  // Reads again because replacing the text has moved the selection. The end is passed before the
  // caret: caret 3 with 4 selected characters gives 7 and 3.
  if (Read() != wanted)
    Dlg_SelectText(dialog_, field_, static_cast<int>(wanted.caret + wanted.selection),
                   static_cast<int>(wanted.caret));
}

void WordHelper::Settle() {
  const TypedQuery now = Read();
  // A field drops its selection with the focus; the entry that is then chosen still takes the completion's
  // place.
  if (Dlg_FocusedId(dialog_) != field_ && now.text == typing_.Field().text) return;
  const Typing::Change change = typing_.Edited(now);
  if (change == Typing::Change::kNothing) return;
  ShowList();
  // `ShowList` has to run before this, since the completion is made from the entry it selected.
  if (change == Typing::Change::kLetter)
    if (const auto completed = WithSelected(false); completed && *completed != typing_.Field())
      typing_.Complete(*completed);
  Write();
  if (change == Typing::Change::kTooLong)
    Dlg_MessageBox(dialog_, Ctl_Text(msg::kFieldIsFull), Ctl_Text(msg::kQueryTitle), kIconInformation);
}

bool WordHelper::ChooseList() {
  if (!list_) return false;
  DialogComponent::WordList wanted =
      component_.ChooseList(surroundingsOf_(field_).Around(typing_.Field()), shown_);
  const bool isOther = wanted.iterator != shown_.iterator;
  // The list gets the new iterator before the move below lets go of the old one.
  if (isOther) VListBox_SetIterator(list_, wanted.iterator.get());
  shown_ = std::move(wanted);
  Dlg_SetText(dialog_, templates::kListTitle, shown_.label);
  return isOther;
}

void WordHelper::ShowList() {
  ChooseList();
  if (list_) VListBox_SelectString(list_, shown_.position.c_str());
}

std::optional<TypedQuery> WordHelper::WithSelected(bool force) const {
  char entry[TAV_NAME_SIZE];
  if (!list_ || VListBox_GetString(list_, entry, sizeof entry) == 0) return {};
  const Surroundings surroundings = surroundingsOf_(field_);
  // The entry is completed within the whole query, and `FieldOf` then cuts out this field's part.
  const std::optional<TypedQuery> whole =
      component_.Typeahead(surroundings.Around(typing_.Field()), entry, force);
  return whole ? surroundings.FieldOf(*whole) : std::nullopt;
}

void WordHelper::ForceSelected() {
  const std::optional<TypedQuery> forced = WithSelected(true);
  if (!forced) return;
  typing_.Set(*forced);
  Write();
  // In the same list the user goes on from this entry.
  if (ChooseList()) ShowList();
}

void WordHelper::Insert(std::string_view text) {
  TypedQuery field = typing_.Field();
  field.text.replace(field.caret, field.selection, text);
  // Inserting "xyz" into "ab cd" at caret 3 with 2 characters selected gives "ab xyz" and caret 6.
  typing_.Set({field.text, field.caret + text.size()});
  Write();
  ShowList();
}

bool WordHelper::AcceptCompletion() {
  const TypedQuery field = typing_.Field();
  // The length is tested first, so a caret at the end of the text is never used as an index.
  if (field.selection <= 1 || field.text[field.caret] == ' ') return false;
  typing_.Set({field.text, field.caret + field.selection});
  Write();
  ShowList();
  return true;
}

}  // namespace controls
