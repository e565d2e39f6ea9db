// Keyboard input of the document window: moving the caret, typing and deleting.
#include "controls/document/clipboard/unicode_conversion.h"
#include "controls/document/editor/formatting_and_link_commands.h"
#include "controls/document/editor/text_insertion_and_deletion.h"
#include "controls/document/window/document_window.h"
#include "platform/code_page.h"
#include "platform/desk/accessibility.h"
#include "platform/desk/desktop.h"
#include "platform/desk/keys.h"

namespace document {

using namespace desk;

namespace {

// Moves the caret or selects all text. Returns false for keys that do neither.
bool Move(DocumentViewModel& view, uint32_t key, uint32_t modifiers, uint32_t count) {
  const bool withCtrl = modifiers & kCtrlModifier, extend = modifiers & kShiftModifier;
  const bool isBack = key == VK_LEFT || key == VK_UP || key == VK_PRIOR || key == VK_HOME;
  const MoveDirection direction = isBack ? MoveDirection::kBack : MoveDirection::kForward;
  switch (key) {
    case VK_LEFT:
    case VK_RIGHT:
      withCtrl ? MoveByWord(view, direction, extend) : void(MoveByCharacters(view, direction, count, extend));
      return true;
    case VK_UP:
    case VK_DOWN:
      MoveByLines(view, direction, 1, extend);
      return true;
    case VK_PRIOR:
    case VK_NEXT:
      MoveByPage(view, direction, extend);
      return true;
    case VK_HOME:
    case VK_END:
      (withCtrl ? MoveToEndOfText : MoveToEndOfLine)(view, direction, extend);
      return true;
    case 'A':  // selects all text, but doesn't scroll to its end
      if (modifiers == kCtrlModifier) view.Select({}, {DOCUMENT_END, DOCUMENT_END});
      return modifiers == kCtrlModifier;
    default:
      return false;
  }
}

}  // namespace

bool DocumentWindow::OnKey(uint32_t message, uint32_t key, intptr_t data) {
  const bool isDown = message == WM_KEYDOWN;
  const uint32_t modifiers = Key_Modifiers();
  // The host receives a pointer to this record and can change it. Setting `key` to 0 makes the
  // window ignore the key, and a changed `repeat` takes effect below. Any other change of `key`
  // has no effect, because the code goes on with the parameter.
  tagDOCUMENTKEY record{key, isDown, static_cast<int16_t>(LowWord(data)), HighWord(data)};
  ApplyPendingChanges();
  Notify(isDown ? DOCUMENT_EVENT_KEYDOWN : DOCUMENT_EVENT_KEYUP, reinterpret_cast<uintptr_t>(&record),
         (modifiers & kShiftModifier) != 0);
  if (!Exists()) return true;
  if (!isDown) return isKeyDown_ = false;
  // If the host has moved the focus to another window, this window doesn't receive the release of the key.
  if (key != VK_SHIFT && key != VK_CONTROL && key != VK_MENU) isKeyDown_ = Wnd_GetFocus() == Window();

  if (record.key == 0) return true;
  // This has to come before `OnEditingKey`, which takes every Tab key.
  if (key == VK_TAB && options_.isReadOnly) return false;
  const auto count = static_cast<uint32_t>(std::max(record.repeat, 1));
  // Editing keys come first. A key they leave alone, such as Insert without Shift, goes on to
  // `Move`.
  if (OnEditingKey(key, modifiers, count)) return true;
  bool isTaken = false;
  UpdateView([&] { isTaken = Move(view_, key, modifiers, count); });
  return isTaken;
}

bool DocumentWindow::OnEditingKey(uint32_t key, uint32_t modifiers, uint32_t count) {
  const bool withCtrl = modifiers & kCtrlModifier, withShift = modifiers & kShiftModifier;
  switch (key) {
    // Tab without Ctrl only counts as taken here; its character arrives in `OnCharacter`, which
    // moves by cell inside a table. Ctrl+Tab inserts a tab even there.
    case VK_TAB:
      if (withCtrl) Insert({kTab});
      return true;
    case VK_RETURN:
      // Return alone and Ctrl+Return insert an end mark, Shift+Return a line break, and
      // Ctrl+Shift+Return a record break. The repeat count is not used.
      Insert({!withShift ? kEndMark : withCtrl ? kRecordBreak : kLineBreak});
      return true;
    case VK_DELETE:
      Delete(count, true);
      return true;
    case VK_INSERT:
      if (withShift) PasteFromClipboard(0, true);
      return withShift;
    default:
      return false;
  }
}

bool DocumentWindow::OnCharacter(uint32_t character, uint32_t count) {
  constexpr char kBackspace = 8;
  constexpr uint32_t kDeleteCharacter = 127;
  ApplyPendingChanges();
  if (character == kTab && view_.GetSelection().isInTable) {
    UpdateView([this] {
      MoveByCell(view_, Key_Modifiers() & kShiftModifier ? MoveDirection::kBack : MoveDirection::kForward,
                 false);
    });
    // The caret move may have led the host to close the window.
    if (Exists()) Access_Announce(Window(), GetCellAtCaret(view_));
    return true;
  }
  // Where the user can't type, the space bar pages forward and Shift+Space pages back.
  if (character == ' ' && !CanType()) {
    UpdateView([this] {
      MoveByPage(view_, Key_Modifiers() & kShiftModifier ? MoveDirection::kBack : MoveDirection::kForward,
                 false);
    });
    return true;
  }
  const bool isControl = character == kTab || character == kBackspace;
  // Return arrives here as character 13 and is rejected, because `OnEditingKey` has already
  // inserted its mark.
  if (!isControl && (character < ' ' || character == kDeleteCharacter)) return false;
  // A tab or backspace is used as it is. For other characters the string starts empty, and it
  // stays empty if `EncodeForCaret` reports a missing character, which leads to the beep below.
  std::string typed(isControl ? 1 : 0, static_cast<char>(character));
  std::optional<tagTAVCHARA> newFormat;
  if (!isControl) {
    std::string utf8;
    platform::AppendUtf8(character, &utf8);
    TextWithFont text = EncodeForCaret(view_, utf8);
    if (text.encoded.missingCount == 0) typed = std::move(text.encoded.text);
    newFormat = text.newFormat;
  }
  if (typed.empty()) return Desk_Beep(), true;

  std::string text;
  for (uint32_t i = 0; i < count; ++i) text += typed;
  // A repeated backspace is announced as one character, whereas 'a' with a count of 3 is announced
  // as "aaa". The host gets a copy, so the replaced hard spaces don't reach the text that is
  // inserted.
  std::string announced = character == kBackspace ? typed : text;
  std::ranges::replace(announced, kHardSpace, '\xA0');
  const int32_t answer =
      Notify(DOCUMENT_EVENT_TYPED, reinterpret_cast<uintptr_t>(announced.data()), announced.size());
  if (Exists() && answer != ZRCTRL_REFUSED) {
    if (character == kBackspace)
      Delete(count, false);
    else
      Edit(Right::kText, [&](Editor& editor) {
        if (newFormat) {
          DeleteSelection(editor, DeletionKind::kReplace);  // otherwise, its format would change instead
          SetCharFormat(editor, *newFormat);
        }
        InsertText(editor, text);
      });
  }
  return true;
}

// Unlike `OnCharacter`, this sends no `DOCUMENT_EVENT_TYPED` of its own.
void DocumentWindow::Insert(const std::string& text) {
  Edit(Right::kText, [&](Editor& editor) { InsertText(editor, text); });
}

void DocumentWindow::Delete(uint32_t characterCount, bool forward) {
  Edit(Right::kText, [&](Editor& editor) {
    std::optional<WaitCursor> wait;
    // Only a selection that spans several records gets the wait cursor. The optional keeps it
    // until the deletion is done.
    if (view_.GetSelection().start.record != view_.GetSelection().end.record) wait.emplace();
    DeleteCharacters(editor, characterCount, forward);
  });
}

}  // namespace document
