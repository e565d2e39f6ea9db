/*
 * Completes words while the user types in a field of a query dialog, with the help of a word list.
 * The text, caret and selection that the field should have are kept in fieldState_: Read gets them
 * from the control, and Write puts them back. An edit first updates this state, then selects the
 * matching entry in the list, and then may take the completion from that entry. SetCurrentField
 * has to be called when another field becomes current, because the other methods work on that
 * field.
 */
#include "controls/query_dialogs/word_completer.h"

#include "controls/errors/exceptions_and_error_codes.h"
#include "controls/queries/strings.enu.h"
#include "controls/templates/control_kinds.h"
#include "platform/desk/common_dialogs.h"
#include "platform/desk/dialog.h"
#include "platform/desk/window.h"
#include "query/quoted_literals.h"

namespace controls {

using namespace desk;

WordCompleter::WordCompleter(ZWND dialog, const LoadedQueryPlugin& component,
                             std::function<FieldContext(int)> getFieldContext, std::function<void()> onChange)
    : dialog_(dialog),
      list_(Dlg_GetControl(dialog, templates::kWordList)),
      component_(component),
      getFieldContext_(std::move(getFieldContext)),
      onChange_(std::move(onChange)) {
  // Without a suitable list box, list_ stays null, and the methods that need the list return
  // early.
  if (!Wnd_IsClass(list_, kVListBoxClass)) list_ = nullptr;
  Wnd_Enable(list_, component.HasWordLists());
}

WordCompleter::~WordCompleter() {
  // The list box uses an iterator that wordList_ holds, so it must let go of it before the members
  // are destroyed. The window may already be gone by then.
  if (Wnd_Exists(list_)) VListBox_SetIterator(list_, nullptr);
}

void WordCompleter::SetCurrentField(int field) {
  field_ = field;
  fieldState_.Set(Read());
  ShowWordList();
}

TypedQuery WordCompleter::Read() const {
  const TextRange range = Dlg_TextSelection(dialog_, field_);
  TypedQuery now{Dlg_Text(dialog_, field_)};
  // Both ends are limited to the length of the text: a range of 3 to 9 in 5 characters gives caret
  // 3 and selection 2.
  now.caret = std::min(static_cast<size_t>(range.start), now.text.size());
  now.selection = std::min(static_cast<size_t>(range.end), now.text.size()) - now.caret;
  return now;
}

void WordCompleter::Write() {
  const TypedQuery& wanted = fieldState_.Field();
  if (Dlg_Text(dialog_, field_) != wanted.text) {
    // Replaces the selection, because users can undo this. They couldn't undo a call that sets the whole
    // text.
    Dlg_SelectText(dialog_, field_);
    Dlg_ReplaceSelection(dialog_, field_, wanted.text);
    onChange_();
  }
  // Also runs if just the selection differs. The far end is passed first and the caret last: caret
  // 2 and selection 3 give 5 and 2.
  if (Read() != wanted)
    Dlg_SelectText(dialog_, field_, static_cast<int>(wanted.caret + wanted.selection),
                   static_cast<int>(wanted.caret));
}

void WordCompleter::ProcessUserEdit() {
  const TypedQuery now = Read();
  // A field that loses the focus also loses its selection. This change is ignored, so that an entry that the
  // user now clicks in the list still replaces the completion.
  if (Dlg_FocusedControlId(dialog_) != field_ && now.text == fieldState_.Field().text) return;
  const QueryInputFieldState::Change change = fieldState_.OnEdited(now);
  if (change == QueryInputFieldState::Change::kNothing) return;
  // Has to come before the completion, which uses the entry that is selected here.
  ShowWordList();
  // Numbers and dates aren't completed, because users who type 13 don't mean 13.05.
  if (change == QueryInputFieldState::Change::kLetter && !component_.IsListOfValues(wordList_))
    if (const auto completed = CompleteWithSelected(false); completed && *completed != fieldState_.Field())
      fieldState_.ApplyCompletion(*completed);
  // Needed even without a completion, because the state may differ from what the field shows. It
  // precedes the message, so that the field is already up to date when the user reads it.
  Write();
  if (change == QueryInputFieldState::Change::kTooLong)
    Dlg_MessageBox(dialog_, Ctl_Text(msg::kFieldIsFull), Ctl_Text(msg::kQueryTitle), kIconInformation);
}

bool WordCompleter::ChooseWordList() {
  if (!list_) return false;
  // The component sees the field as part of a whole query, and gets the current list to compare
  // with.
  LoadedQueryPlugin::WordList wanted =
      component_.ChooseWordList(getFieldContext_(field_).AddContext(fieldState_.Field()), wordList_);
  const bool isOtherList = wanted.iterator != wordList_.iterator;
  // The list box must get the new iterator before the assignment below, which gives up the old
  // one.
  if (isOtherList) VListBox_SetIterator(list_, wanted.iterator.get());
  wordList_ = std::move(wanted);
  Dlg_SetText(dialog_, templates::kListTitle, wordList_.label);
  return isOtherList;
}

void WordCompleter::ShowWordList() {
  ChooseWordList();
  if (list_) VListBox_SelectString(list_, wordList_.position.c_str());
}

std::optional<TypedQuery> WordCompleter::CompleteWithSelected(bool force) const {
  char entry[TAV_NAME_SIZE];
  if (!list_ || VListBox_GetString(list_, entry, sizeof entry) == 0) return {};
  const FieldContext context = getFieldContext_(field_);
  // The context already supplies the quotes, so the outer pair is cut off. A quoted entry of 7
  // characters replaces the field with 5, and the caret goes to the end.
  if (force && context.IsQuoted()) {
    const std::string quoted = query::InsertQueryLiterals(entry, query::Literal::kQuoted);
    return TypedQuery{quoted.substr(1, quoted.size() - 2), quoted.size() - 2};
  }
  const std::optional<TypedQuery> whole =
      component_.CompleteQuery(context.AddContext(fieldState_.Field()), entry, force);
  // Takes the context off again, so that just the field's own part is written.
  return whole ? context.RemoveContext(*whole) : std::nullopt;
}

void WordCompleter::InsertSelectedEntry() {
  const std::optional<TypedQuery> forced = CompleteWithSelected(true);
  if (!forced) return;
  fieldState_.Set(*forced);
  Write();
  // If the word list is still the same, it keeps its selection, so that the user can continue from the
  // inserted entry.
  if (ChooseWordList()) ShowWordList();
}

void WordCompleter::Insert(std::string_view text) {
  TypedQuery field = fieldState_.Field();
  // Replaces the selection and puts the caret behind the new text: with caret 3 and selection 2,
  // xyz turns ab cd into ab xyz with caret 6.
  field.text.replace(field.caret, field.selection, text);
  fieldState_.Set({field.text, field.caret + text.size()});
  Write();
  ShowWordList();
}

bool WordCompleter::AcceptCompletion() {
  const TypedQuery field = fieldState_.Field();
  // A completion of one character, or one that starts with a space, isn't accepted. The test of
  // the length comes first, so that the caret is sure to be inside the text.
  if (!fieldState_.HasCompletion() || field.selection <= 1 || field.text[field.caret] == ' ') return false;
  // Keeps the text and moves the caret behind the completion: ash with caret 1 and selection 2
  // gets caret 3 and no selection.
  fieldState_.Set({field.text, field.caret + field.selection});
  Write();
  ShowWordList();
  return true;
}

}  // namespace controls
