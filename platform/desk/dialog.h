// Creates dialogs from resources (resources.h) or from lists of items, and accesses their controls by ID.
// Source files that call these functions don't need to include Qt. For anything else, dialog_widgets.h
// provides the Qt widget of a control.
//
// A function does nothing and returns 0 or an empty value if there is no control with this ID, or if the
// function doesn't support this kind of control. Text is encoded in Windows-1252. Text that is only displayed
// can also contain file names in UTF-8.
//
// Controls send notifications when the *user* does something, but not when the program changes them with
// these functions.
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

// The IDs of the standard buttons. Dialogs and message boxes also return them as results.
enum : int { kIdOk = 1, kIdCancel, kIdAbort, kIdRetry, kIdIgnore, kIdYes, kIdNo, kIdClose, kIdHelp };
// A special value for the parameter `id`. The function then applies to the window that is passed as `dialog`,
// which is usually a single control.
constexpr int kSelf = -2;

// A dialog procedure. It returns 0 unless stated otherwise, and receives:
//
//   WM_INITDIALOG  when the controls exist, but nothing is displayed yet. The first control receives the
//                  focus, unless the procedure calls `Dlg_FocusControl`
//   WM_COMMAND     when the user operates a control; see `CommandId` and `CommandCode`. lparam is the window
//                  of the control. Enter sends the ID of the default button, or kIdOk if there is none.
//                  Escape and the close button send kIdCancel. Only `Dlg_End` closes the dialog
//   WM_HELP        when the user presses F1 or clicks the button kIdHelp. wparam is the ID of the control
//                  that has the focus, or kIdHelp. lparam is the window of the control
//   WM_SIZE, WM_TIMER, WM_ACTIVATE, WM_DESTROY (the controls still exist), and all messages that are sent or
//   posted to the dialog
using DialogProc = std::function<intptr_t(ZWND dialog, uint32_t message, uintptr_t wparam, intptr_t lparam)>;

// The notifications that standard controls send with WM_COMMAND. Each comment lists the controls that send
// the notification, using the names from resources.h.
enum Notification : int {
  kClicked = 0,           // button, check or radio: the user clicked it. Also sent for a radio button that
                          // was already selected
  kSelectionChanged = 1,  // list, choice, combo, columns, tree or tabs: another item is selected
  kDoubleClicked = 2,     // list, columns or tree: the user double-clicked an item
  kDroppingDown = 7,      // choice or combo: the list is about to open
  kGotFocus = 0x100,
  kLostFocus = 0x200,
  kChanged = 0x300,      // number, slider, hotkey or any text field, including that of a combo: the value has
                         // changed
  kItemChecked = 0x500,  // `Dlg_GetNotifiedItem` returns the item. This also applies to the next two
                         // notifications
  kItemRenamed,
  kItemExpanding,
  kDeletePressed,  // list, columns or tree: the user pressed the Delete key
};
constexpr int CommandId(uintptr_t wparam) {
  return static_cast<uint16_t>(wparam);
}
constexpr int CommandCode(uintptr_t wparam) {
  return static_cast<uint16_t>(wparam >> 16);
}
constexpr uintptr_t MakeCommandParam(int id, int code) {
  return static_cast<uint16_t>(id) | uintptr_t{static_cast<uint16_t>(code)} << 16;
}

// --- Creating and running dialogs ---

// `Dlg_Run` and similar functions return this if the dialog can't be displayed, because its resource or the
// class of a control is missing, or because there is no display.
constexpr int kDialogFailed = -1;

// Displays a modal dialog, centered over its owner. Returns the result that was passed to `Dlg_End`.
DESK_EXPORT int Dlg_Run(void* module, uint32_t resourceId, ZWND owner, DialogProc procedure);
// Creates a modeless dialog, which is hidden until `Wnd_Show` is called. `Wnd_Destroy` destroys it. Returns
// null if it can't be created.
DESK_EXPORT ZWND Dlg_Create(void* module, uint32_t resourceId, ZWND owner, DialogProc procedure);
// Creates a dialog as a child window without a frame. It is as large as its controls require.
DESK_EXPORT ZWND Dlg_CreateChild(void* module, uint32_t resourceId, ZWND parent, DialogProc procedure);
// Displays a dialog from `Dlg_Create` or `Dlg_CreateStored` as a modal dialog, and then destroys it.
DESK_EXPORT int Dlg_RunModal(ZWND dialog);
// Ends a modal dialog, even during WM_INITDIALOG. A modeless dialog is destroyed.
DESK_EXPORT void Dlg_End(ZWND dialog, int result);
// `Wnd_GetId` usually returns the number of a dialog's resource. For dialogs without a resource, it returns
// kStoredDialog or kSheetDialog instead.
constexpr int kStoredDialog = -10;
// The name of the window class of all dialogs, property sheets and their pages (see `Wnd_IsClass`).
constexpr char kDialogClass[] = "Dialog";
constexpr int kSheetDialog = -11;

// --- Size and position ---

// Centers any top-level window over another window, but keeps it inside the work area of the same screen. If
// `relativeTo` is null, the window is centered over its owner, or on the screen if it has none.
DESK_EXPORT void Dlg_Center(ZWND window, ZWND relativeTo = nullptr);
DESK_EXPORT bool Dlg_IsResizable(ZWND dialog);
// Changes the size of a dialog. It can't become smaller than its minimum size, or larger than the work area
// of the screen.
DESK_EXPORT void Dlg_Resize(ZWND dialog, ZSIZE size);
// Sets the minimum size of a dialog. If the width or height is 0, the controls determine it.
DESK_EXPORT void Dlg_SetMinimumSize(ZWND dialog, ZSIZE size);
// Arranges the controls for the last time and makes the dialog resizable. From now on, the caller has to
// position the controls.
DESK_EXPORT void Dlg_DisableAutoLayout(ZWND dialog);
// Returns the IDs of all controls in tab order.
DESK_EXPORT std::vector<int> Dlg_ControlIds(ZWND dialog);
// Returns the width of four horizontal dialog units and the height of eight vertical dialog units, in pixels.
DESK_EXPORT ZSIZE Dlg_BaseUnits(ZWND dialog);

// --- Dialogs that are created from a list of items instead of a dialog resource ---

struct StoredItem {
  std::string className;  // "Button", "Static", "Edit", "ListBox", "SysAnimate32" or a registered class
  std::string text;
  int id = 0;
  uint32_t style = 0;
  ZRECT rect;  // in dialog units for the font "Helv" at 8 points
};
struct StoredDialog {
  std::string caption;
  ZSIZE size;
  std::vector<StoredItem> items;  // in tab order
};
// Like `Dlg_Create`, but creates the dialog from a list of items. Items whose class is not registered are
// left out.
DESK_EXPORT ZWND Dlg_CreateStored(const StoredDialog& stored, ZWND owner, DialogProc procedure);
// Creates a single item as a child of any window. Its font and the units of its position are the same as in a
// stored dialog.
DESK_EXPORT ZWND Dlg_CreateStoredItem(const StoredItem& item, ZWND parent);

// --- All controls ---

DESK_EXPORT ZWND Dlg_GetControl(ZWND dialog, int id);
// These two functions also enable, disable, show or hide the label of the control.
DESK_EXPORT void Dlg_Enable(ZWND dialog, int id, bool enabled);
DESK_EXPORT void Dlg_Show(ZWND dialog, int id, bool shown);
DESK_EXPORT bool Dlg_IsEnabled(ZWND dialog, int id);
DESK_EXPORT bool Dlg_IsShown(ZWND dialog, int id);
// Sets the focus to a control. If it is a text field, also selects its text.
DESK_EXPORT void Dlg_FocusControl(ZWND dialog, int id);
// Returns 0 if none of the dialog's controls has the focus.
DESK_EXPORT int Dlg_FocusedControlId(ZWND dialog);
DESK_EXPORT void Dlg_SetDefaultButton(ZWND dialog, int buttonId);
DESK_EXPORT void Dlg_SetTip(ZWND dialog, int id, std::string_view text);
// Sets the picture of a picture control or a button.
DESK_EXPORT void Dlg_SetPicture(ZWND dialog, int id, const Picture& picture);

// These functions return and set the text of a control. Lines end with a line feed, but a carriage return
// before the line feed is accepted too. For a drop-down list, the text is the selected item. If `id` is kSelf
// and `dialog` is really a dialog, the text is its caption.
DESK_EXPORT std::string Dlg_Text(ZWND dialog, int id);
DESK_EXPORT void Dlg_SetText(ZWND dialog, int id, std::string_view text);

// --- Text fields: edit, password, path, memo, combo ---

DESK_EXPORT void Dlg_SetMaxLength(ZWND dialog, int id, int maxLength);
DESK_EXPORT void Dlg_SetReadOnly(ZWND dialog, int id, bool readOnly);
// Reports whether the user has changed the text since the program last set it.
DESK_EXPORT bool Dlg_IsTextModified(ZWND dialog, int id);
struct TextRange {
  int start = 0;
  int end = 0;
};
DESK_EXPORT TextRange Dlg_TextSelection(ZWND dialog, int id);
// Selects part of the text, and moves the caret to `end`. -1 stands for the end of the text.
DESK_EXPORT void Dlg_SelectText(ZWND dialog, int id, int start = 0, int end = -1);
DESK_EXPORT void Dlg_ReplaceSelection(ZWND dialog, int id, std::string_view text);

// --- Numbers: number, slider, progress, or the text of any text field ---

// Returns nothing if the text is not an integer.
DESK_EXPORT std::optional<int> Dlg_GetInt(ZWND dialog, int id);
DESK_EXPORT void Dlg_SetInt(ZWND dialog, int id, int value);
DESK_EXPORT void Dlg_SetNumberRange(ZWND dialog, int id, int min, int max, int step = 1);

// --- Check boxes and radio buttons ---

DESK_EXPORT bool Dlg_IsChecked(ZWND dialog, int id);
DESK_EXPORT void Dlg_SetChecked(ZWND dialog, int id, bool checked);
DESK_EXPORT Check Dlg_CheckState(ZWND dialog, int id);
DESK_EXPORT void Dlg_SetCheckState(ZWND dialog, int id, Check state);
// Determines whether the user can select the third state by clicking.
DESK_EXPORT void Dlg_SetTristate(ZWND dialog, int id, bool tristate);
// These functions return and set the selected radio button between `firstId` and `lastId`. 0 means that none
// of them is selected.
DESK_EXPORT int Dlg_CheckedRadio(ZWND dialog, int firstId, int lastId);
DESK_EXPORT void Dlg_SetCheckedRadio(ZWND dialog, int firstId, int lastId, int checkedId);

// --- Functions for lists, choices, combo boxes and lists with columns. Tabs only support counting, selecting
// and enabling items ---

constexpr int kNoItem = -1;

DESK_EXPORT void List_Clear(ZWND dialog, int id);
// These functions return the index of the new item. `List_Add` adds it at the end, or at the correct position
// if the list is sorted.
DESK_EXPORT int List_Add(ZWND dialog, int id, std::string_view text, intptr_t data = 0);
DESK_EXPORT int List_Insert(ZWND dialog, int id, int index, std::string_view text, intptr_t data = 0);
DESK_EXPORT int List_AddRow(ZWND dialog, int id, const std::vector<std::string>& columns, intptr_t data = 0);
DESK_EXPORT void List_Remove(ZWND dialog, int id, int index);
DESK_EXPORT int List_Count(ZWND dialog, int id);
// Returns the same bytes that the program set, even if they can't be displayed correctly.
DESK_EXPORT std::string List_Text(ZWND dialog, int id, int index, int column = 0);
DESK_EXPORT void List_SetText(ZWND dialog, int id, int index, std::string_view text, int column = 0);
DESK_EXPORT intptr_t List_Data(ZWND dialog, int id, int index);
DESK_EXPORT void List_SetData(ZWND dialog, int id, int index, intptr_t data);
DESK_EXPORT void List_SetPicture(ZWND dialog, int id, int index, const Picture& picture);
DESK_EXPORT void List_Enable(ZWND dialog, int id, int index, bool enabled);
DESK_EXPORT bool List_IsChecked(ZWND dialog, int id, int index);
DESK_EXPORT void List_SetChecked(ZWND dialog, int id, int index, bool checked);
// These functions search for the first item with a certain text, with text that starts with `prefix`, or with
// certain data. They ignore case. If there is no such item, they return kNoItem.
DESK_EXPORT int List_Find(ZWND dialog, int id, std::string_view text);
DESK_EXPORT int List_FindPrefix(ZWND dialog, int id, std::string_view prefix);
DESK_EXPORT int List_FindData(ZWND dialog, int id, intptr_t data);

// In a combo box, an item is only selected as long as the text field contains the text of the item.
DESK_EXPORT int List_SelectedIndex(ZWND dialog, int id);
DESK_EXPORT std::optional<intptr_t> List_SelectedData(ZWND dialog, int id);
// Selects only this item and scrolls to it. kNoItem clears the selection.
DESK_EXPORT void List_Select(ZWND dialog, int id, int index);
// Selects the first item with this data. If there is none, clears the selection and returns false.
DESK_EXPORT bool List_SelectData(ZWND dialog, int id, intptr_t data);
// Returns all selected items in a list with the option "multi".
DESK_EXPORT std::vector<int> List_SelectedIndices(ZWND dialog, int id);

struct ListColumn {
  std::string heading;
  int width = 0;  // in pixels; 0 for the width of the heading
  bool alignRight = false;
};
// Replaces the columns. The user always selects whole rows. Text that doesn't fit into its column is
// displayed in shortened form. The last column fills the remaining width of the list.
DESK_EXPORT void List_SetColumns(ZWND dialog, int id, const std::vector<ListColumn>& columns);
DESK_EXPORT int List_ColumnWidth(ZWND dialog, int id, int column);

// --- Trees ---

// The number of an item. It never changes, and is never used for another item. 0 is the invisible root, or
// means that there is no item.
using TreeItem = int;

DESK_EXPORT void Tree_Clear(ZWND dialog, int id);
// Adds an item before its sibling `before`, or at the end if that is 0.
DESK_EXPORT TreeItem Tree_Add(ZWND dialog, int id, TreeItem parent, std::string_view text, intptr_t data = 0,
                              TreeItem before = 0);
DESK_EXPORT void Tree_Remove(ZWND dialog, int id, TreeItem item);
DESK_EXPORT TreeItem Tree_Parent(ZWND dialog, int id, TreeItem item);
DESK_EXPORT std::vector<TreeItem> Tree_Children(ZWND dialog, int id, TreeItem item);
DESK_EXPORT std::string Tree_Text(ZWND dialog, int id, TreeItem item);
DESK_EXPORT void Tree_SetText(ZWND dialog, int id, TreeItem item, std::string_view text);
DESK_EXPORT intptr_t Tree_Data(ZWND dialog, int id, TreeItem item);
DESK_EXPORT Check Tree_CheckState(ZWND dialog, int id, TreeItem item);
// Selects or clears the check boxes of an item and everything below it. The check boxes of its parent items
// are updated accordingly.
DESK_EXPORT void Tree_SetChecked(ZWND dialog, int id, TreeItem item, bool checked);
DESK_EXPORT TreeItem Tree_SelectedItem(ZWND dialog, int id);
DESK_EXPORT void Tree_Select(ZWND dialog, int id, TreeItem item);
DESK_EXPORT void Tree_Expand(ZWND dialog, int id, TreeItem item, bool expanded = true);
// Lets the user edit the text of the item. If the user changes it, the dialog receives kItemRenamed.
DESK_EXPORT void Tree_BeginRename(ZWND dialog, int id, TreeItem item, int maxLength);

// Returns the tree item, or the index of the list item, to which the current notification refers.
DESK_EXPORT int Dlg_GetNotifiedItem(ZWND dialog, int id);

}  // namespace desk
