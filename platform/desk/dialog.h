// Dialogs from resources (resources.h) and from stored items, and their controls by number. Nothing here
// needs the toolkit; for what is missing, dialog_item.h gives a control as its Qt type.
//
// A function does nothing, and answers zero or empty, when there is no such control or it is of another kind.
// Texts are Windows-1252; in those that are only shown, the UTF-8 of file names is recognised.
// Controls report what the *user* does: what the program sets through these functions reports nothing.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/desk/messages.h"
#include "platform/desk/style.h"
#include "platform/desk/types.h"

namespace desk {

class Picture;

// The numbers of the usual buttons, which are also the results of dialogs and message boxes.
enum : int { kIdOk = 1, kIdCancel, kIdAbort, kIdRetry, kIdIgnore, kIdYes, kIdNo, kIdClose, kIdHelp };
// In place of a control's number: the window that is passed as the dialog is itself the control.
constexpr int kSelf = -2;

// A dialog's procedure hears, and answers 0 unless said otherwise:
//   WM_INITDIALOG  the controls exist, and nothing shows yet. The first control gets the focus unless
//                  `Dlg_Focus` is called.
//   WM_COMMAND     see `CommandId` and `CommandCode`; lparam is the control's window. Enter is the default
//   button
//                  (else kIdOk); Escape and the close box are kIdCancel. Nothing ends the dialog but
//                  `Dlg_End`.
//   WM_HELP        F1, with the focused control's number and window; also a click on button kIdHelp.
//   WM_SIZE, WM_TIMER, WM_ACTIVATE, WM_DESTROY (the controls are still there), and all that is sent or
//   posted.
using DialogProc = std::function<intptr_t(ZWND dialog, uint32_t message, uintptr_t wparam, intptr_t lparam)>;

// What standard controls report with WM_COMMAND.
enum Notification : int {
  kClicked = 0,           // button, check, radio (also one that was checked already)
  kSelectionChanged = 1,  // list, choice, combo, columns, tree, tabs
  kDoubleClicked = 2,     // an item of a list, columns or tree
  kDroppingDown = 7,      // choice, combo: the list is about to show
  kGotFocus = 0x100,
  kLostFocus = 0x200,
  kChanged = 0x300,      // the text of any field, that of a combo too; number, slider, hotkey
  kItemChecked = 0x500,  // these three: see `Dlg_NotifiedItem`
  kItemRenamed,
  kItemExpanding,
  kDeletePressed,  // list, columns, tree
};
constexpr int CommandId(uintptr_t wparam) {
  return static_cast<uint16_t>(wparam);
}
constexpr int CommandCode(uintptr_t wparam) {
  return static_cast<uint16_t>(wparam >> 16);
}
constexpr uintptr_t MakeCommand(int id, int code) {
  return static_cast<uint16_t>(id) | uintptr_t{static_cast<uint16_t>(code)} << 16;
}

// --- Running ---

constexpr int kDialogFailed = -1;  // no such resource or class, or no display

// Runs the dialog, centred over its owner, until `Dlg_End`, and answers what that was given.
DESK_EXPORT int Dlg_Run(void* module, uint32_t resourceId, ZWND owner, DialogProc procedure);
// Makes it modeless and still hidden, for `Wnd_Show` and `Wnd_Destroy`. Null when that fails.
DESK_EXPORT ZWND Dlg_Create(void* module, uint32_t resourceId, ZWND owner, DialogProc procedure);
// The same as a child without a frame, which takes the size that its controls need.
DESK_EXPORT ZWND Dlg_CreateChild(void* module, uint32_t resourceId, ZWND parent, DialogProc procedure);
// Runs what `Dlg_Create` or `Dlg_CreateStored` made modally, and destroys it.
DESK_EXPORT int Dlg_RunModal(ZWND dialog);
// Ends a modal dialog, also from WM_INITDIALOG, and destroys a modeless one.
DESK_EXPORT void Dlg_End(ZWND dialog, int result);
// A dialog's `Wnd_GetId` is the number of its resource, or one of these.
constexpr int kStoredDialog = -10;
// The class of all dialogs, sheets and pages.
constexpr char kDialogClass[] = "Dialog";
constexpr int kSheetDialog = -11;

// --- Size and place ---

// Over the middle of `over` (null: the owner, else the screen), within the work area of that window's screen.
// It serves any top-level window.
DESK_EXPORT void Dlg_Center(ZWND window, ZWND relativeTo = nullptr);
DESK_EXPORT bool Dlg_IsResizable(ZWND dialog);
// The size is kept between the least one and the screen's work area.
DESK_EXPORT void Dlg_Resize(ZWND dialog, ZSIZE size);
// Zero leaves a direction as the controls need it.
DESK_EXPORT void Dlg_SetMinimumSize(ZWND dialog, ZSIZE size);
// Lays the dialog out by its rows a last time and makes it resizable: from now on the caller places the
// controls.
DESK_EXPORT void Dlg_DisableAutoLayout(ZWND dialog);
// The numbers of the controls, in tab order.
DESK_EXPORT std::vector<int> Dlg_ControlIds(ZWND dialog);
// The pixels of four dialog units across and eight down, in this dialog's font.
DESK_EXPORT ZSIZE Dlg_BaseUnits(ZWND dialog);

// --- Dialogs from stored items ---

struct StoredItem {
  std::string className;  // "Button", "Static", "Edit", "ListBox", "SysAnimate32" or a registered class
  std::string text;
  int id = 0;
  uint32_t style = 0;
  ZRECT rect;  // dialog units of "Helv" 8
};
struct StoredDialog {
  std::string caption;
  ZSIZE size;
  std::vector<StoredItem> items;  // in tab order
};
// As `Dlg_Create`. An item of an unknown class is left out.
DESK_EXPORT ZWND Dlg_CreateStored(const StoredDialog& stored, ZWND owner, DialogProc procedure);
// One item as a child of any window, in the font and at the place that it has in such a dialog.
DESK_EXPORT ZWND Dlg_CreateStoredItem(const StoredItem& item, ZWND parent);

// --- All controls ---

DESK_EXPORT ZWND Dlg_GetControl(ZWND dialog, int id);
// Both take the control's label along.
DESK_EXPORT void Dlg_Enable(ZWND dialog, int id, bool enabled);
DESK_EXPORT void Dlg_Show(ZWND dialog, int id, bool shown);
DESK_EXPORT bool Dlg_IsEnabled(ZWND dialog, int id);
DESK_EXPORT bool Dlg_IsShown(ZWND dialog, int id);
// A field's text is selected.
DESK_EXPORT void Dlg_Focus(ZWND dialog, int id);
// 0 when the focus is elsewhere.
DESK_EXPORT int Dlg_FocusedId(ZWND dialog);
DESK_EXPORT void Dlg_SetDefault(ZWND dialog, int id);
DESK_EXPORT void Dlg_SetTip(ZWND dialog, int id, std::string_view text);
// A picture control's, or a button's.
DESK_EXPORT void Dlg_SetPicture(ZWND dialog, int id, const Picture& picture);

// Lines end with "\n"; "\r\n" is taken too. A choice gives its selected item; kSelf is a dialog's caption.
DESK_EXPORT std::string Dlg_Text(ZWND dialog, int id);
DESK_EXPORT void Dlg_SetText(ZWND dialog, int id, std::string_view text);

// --- Fields: edit, password, path, memo, combo ---

DESK_EXPORT void Dlg_SetMaxLength(ZWND dialog, int id, int maxLength);
DESK_EXPORT void Dlg_SetReadOnly(ZWND dialog, int id, bool readOnly);
// Whether the user has changed the text since the program set it.
DESK_EXPORT bool Dlg_IsModified(ZWND dialog, int id);
struct TextRange {
  int start = 0;
  int end = 0;
};
DESK_EXPORT TextRange Dlg_TextSelection(ZWND dialog, int id);
// The caret stands at `end`; -1 is the end of the text.
DESK_EXPORT void Dlg_SelectText(ZWND dialog, int id, int start = 0, int end = -1);
DESK_EXPORT void Dlg_ReplaceSelection(ZWND dialog, int id, std::string_view text);

// --- Numbers: number, slider, progress, or any field's text ---

// Nothing when the text is no whole number.
DESK_EXPORT std::optional<int> Dlg_Int(ZWND dialog, int id);
DESK_EXPORT void Dlg_SetInt(ZWND dialog, int id, int value);
DESK_EXPORT void Dlg_SetRange(ZWND dialog, int id, int min, int max, int step = 1);

// --- Check boxes and radio buttons ---

DESK_EXPORT bool Dlg_IsChecked(ZWND dialog, int id);
DESK_EXPORT void Dlg_SetChecked(ZWND dialog, int id, bool checked);
DESK_EXPORT Check Dlg_CheckState(ZWND dialog, int id);
DESK_EXPORT void Dlg_SetCheckState(ZWND dialog, int id, Check state);
// Whether clicks lead through the third state.
DESK_EXPORT void Dlg_SetTristate(ZWND dialog, int id, bool tristate);
// The checked one of the numbers `first` to `last`, 0 when there is none. Setting 0 clears all.
DESK_EXPORT int Dlg_CheckedRadio(ZWND dialog, int firstId, int lastId);
DESK_EXPORT void Dlg_SetCheckedRadio(ZWND dialog, int firstId, int lastId, int checkedId);

// --- Lists: list, choice, combo, columns; of tabs the count, the selection and enabling ---

constexpr int kNoItem = -1;

DESK_EXPORT void List_Clear(ZWND dialog, int id);
// Both answer the item's index. `List_Add` appends, or keeps a sorted list in order.
DESK_EXPORT int List_Add(ZWND dialog, int id, std::string_view text, intptr_t data = 0);
DESK_EXPORT int List_Insert(ZWND dialog, int id, int index, std::string_view text, intptr_t data = 0);
DESK_EXPORT int List_AddRow(ZWND dialog, int id, const std::vector<std::string>& columns, intptr_t data = 0);
DESK_EXPORT void List_Remove(ZWND dialog, int id, int index);
DESK_EXPORT int List_Count(ZWND dialog, int id);
// Gives the bytes that were put in.
DESK_EXPORT std::string List_Text(ZWND dialog, int id, int index, int column = 0);
DESK_EXPORT void List_SetText(ZWND dialog, int id, int index, std::string_view text, int column = 0);
DESK_EXPORT intptr_t List_Data(ZWND dialog, int id, int index);
DESK_EXPORT void List_SetData(ZWND dialog, int id, int index, intptr_t data);
DESK_EXPORT void List_SetPicture(ZWND dialog, int id, int index, const Picture& picture);
DESK_EXPORT void List_Enable(ZWND dialog, int id, int index, bool enabled);
DESK_EXPORT bool List_IsChecked(ZWND dialog, int id, int index);
DESK_EXPORT void List_SetChecked(ZWND dialog, int id, int index, bool checked);
// The first item with this text, or with this beginning, without regard to case; or with this data.
DESK_EXPORT int List_Find(ZWND dialog, int id, std::string_view text);
DESK_EXPORT int List_FindPrefix(ZWND dialog, int id, std::string_view prefix);
DESK_EXPORT int List_FindData(ZWND dialog, int id, intptr_t data);

// In a combo an item counts as selected only while the field's text equals it.
DESK_EXPORT int List_SelectedIndex(ZWND dialog, int id);
DESK_EXPORT std::optional<intptr_t> List_SelectedData(ZWND dialog, int id);
// Selects it alone and scrolls it into view; kNoItem selects none.
DESK_EXPORT void List_Select(ZWND dialog, int id, int index);
// False, and nothing selected, when no item has this data.
DESK_EXPORT bool List_SelectData(ZWND dialog, int id, intptr_t data);
// For a list with "multi".
DESK_EXPORT std::vector<int> List_SelectedIndices(ZWND dialog, int id);

struct ListColumn {
  std::string heading;
  int width = 0;  // pixels; 0: as the heading needs
  bool alignRight = false;
};
// Replaces the columns. Whole rows are selected, long texts are shortened, and the last column fills the
// list.
DESK_EXPORT void List_SetColumns(ZWND dialog, int id, const std::vector<ListColumn>& columns);
DESK_EXPORT int List_ColumnWidth(ZWND dialog, int id, int column);

// --- Trees ---

// An item keeps its number for life, and no other gets it. 0 is the root, which does not show, and "none".
using TreeItem = int;

DESK_EXPORT void Tree_Clear(ZWND dialog, int id);
// Before the child `before`, or at the end.
DESK_EXPORT TreeItem Tree_Add(ZWND dialog, int id, TreeItem parent, std::string_view text, intptr_t data = 0,
                              TreeItem before = 0);
DESK_EXPORT void Tree_Remove(ZWND dialog, int id, TreeItem item);
DESK_EXPORT TreeItem Tree_Parent(ZWND dialog, int id, TreeItem item);
DESK_EXPORT std::vector<TreeItem> Tree_Children(ZWND dialog, int id, TreeItem item);
DESK_EXPORT std::string Tree_Text(ZWND dialog, int id, TreeItem item);
DESK_EXPORT void Tree_SetText(ZWND dialog, int id, TreeItem item, std::string_view text);
DESK_EXPORT intptr_t Tree_Data(ZWND dialog, int id, TreeItem item);
DESK_EXPORT Check Tree_CheckState(ZWND dialog, int id, TreeItem item);
// Its children follow, and so does the state of its parents.
DESK_EXPORT void Tree_SetChecked(ZWND dialog, int id, TreeItem item, bool checked);
DESK_EXPORT TreeItem Tree_SelectedItem(ZWND dialog, int id);
DESK_EXPORT void Tree_Select(ZWND dialog, int id, TreeItem item);
DESK_EXPORT void Tree_Expand(ZWND dialog, int id, TreeItem item, bool expanded = true);
// Lets the user change the text in place; kItemRenamed follows.
DESK_EXPORT void Tree_BeginRename(ZWND dialog, int id, TreeItem item, int maxLength);

// The tree's item, or the list's index, that the notification being handled is about.
DESK_EXPORT int Dlg_NotifiedItem(ZWND dialog, int id);

}  // namespace desk
