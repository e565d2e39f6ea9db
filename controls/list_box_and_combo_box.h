// Lists that are too long to load completely, such as the words of an index. The list box (class "Brixa
// VListBox") requests only the visible entries from an iterator. The combo box (class "Brixa VComboBox") is a
// text field above such a list. A dialog resource contains them like this:
//
//   custom 186 class="Brixa VListBox" style=0x200000 sunken grow
//   custom 101 class="Brixa VComboBox" grow
//
// Both notify their parent with WM_COMMAND. controls/controls_library_startup.h describes rules that apply to
// all functions.
#pragma once

#include "controls/controls_library_startup.h"

inline constexpr char kVListBoxClass[] = "Brixa VListBox";
inline constexpr char kVComboBoxClass[] = "Brixa VComboBox";

enum : int {
  VLBN_SELCHANGE = 1,
  VLBN_DBLCLK = 2,
  VLBN_SETFOCUS = 4,
  VLBN_KILLFOCUS = 5,

  VCBN_SELCHANGE = 1,
  VCBN_DBLCLK = 2,
  VCBN_SETFOCUS = 3,
  VCBN_EDITCHANGE = 5,
};

// Provides the entries of a list, and has a current position in it. Each function moves to an entry, copies
// it to a buffer of TAV_NAME_SIZE bytes and returns 0. If there is no such entry, the function returns
// TAV_END_OF_DATA and doesn't move. The owner of the iterator must remove it from the list box before
// destroying it.
struct tagVLISTBOXITERATOR {
  using Move = int32_t (*)(tagVLISTBOXITERATOR* iterator, uint32_t count, char* entry);

  // Moves to the first entry at or after the text.
  int32_t (*Find)(tagVLISTBOXITERATOR* iterator, const char* text, char* entry);
  Move First, Last;  // to the entry that is `count` entries from the start or the end
  Move Next, Prev;   // by `count` + 1 entries
};

// Lets a list box show the entries of an iterator from the manager library. That iterator is destroyed
// together with this object:
//
//   Tav_CreateGroupIteratorA(infobase, "*", &groups.handle);
//   VListBox_SetIterator(list, &groups);
struct TavListIterator : tagVLISTBOXITERATOR {
  TavListIterator()
      : tagVLISTBOXITERATOR{Forward<Tav_FindA>, Forward<Tav_FirstA>, Forward<Tav_LastA>, Forward<Tav_NextA>,
                            Forward<Tav_PrevA>} {}
  ~TavListIterator() {
    if (handle) Tav_DestroyIterator(handle);
  }
  TavListIterator(const TavListIterator&) = delete;
  TavListIterator& operator=(const TavListIterator&) = delete;

  tagTAVITERATOR* handle = nullptr;  // if null, the list is empty

 private:
  template <auto move, class Argument>
  static int32_t Forward(tagVLISTBOXITERATOR* self, Argument argument, char* entry) {
    tagTAVITERATOR* handle = static_cast<TavListIterator*>(self)->handle;
    return handle ? move(handle, argument, entry) : TAV_END_OF_DATA;
  }
};

// Reads the list again and selects its first entry, without notifying the parent. If `iterator` is null or
// its function `Last` fails, the list is empty.
ZRCTRL_EXPORT int32_t VListBox_SetIterator(ZWND list, tagVLISTBOXITERATOR* iterator);
ZRCTRL_EXPORT tagVLISTBOXITERATOR* VListBox_GetIterator(ZWND list);
// Copies the selected entry, or as much of it as fits into the buffer. Returns the number of characters
// copied, or 0 if the list is empty.
ZRCTRL_EXPORT uint32_t VListBox_GetString(ZWND list, char* buffer, uint32_t size);
// Selects the first entry at or after the text, or else the last one, and notifies the parent. If the text is
// the same as in the previous call, this does nothing unless the selection has changed since.
ZRCTRL_EXPORT int32_t VListBox_SelectString(ZWND list, const char* text);
// Scrolls the list so that the first entry at or after the text is at the top, without notifying the parent.
// This entry isn't highlighted yet. The next arrow key, Page Up or Page Down selects it instead of moving to
// another entry.
ZRCTRL_EXPORT int32_t VListBox_VirtualSelect(ZWND list, const char* text);

// Works like `VListBox_SetIterator`, and also copies the selected entry to the text field. To get or set the
// text in this field, call desk::Wnd_GetText or desk::Wnd_SetText for the combo box.
ZRCTRL_EXPORT int32_t VComboBox_SetIterator(ZWND combo, tagVLISTBOXITERATOR* iterator);
// `GetIterator`, `GetString` and `SelectString` work like the corresponding functions for the list box.
// `LimitText` limits how many characters the user can type into the text field.
ZRCTRL_EXPORT tagVLISTBOXITERATOR* VComboBox_GetIterator(ZWND combo);
ZRCTRL_EXPORT uint32_t VComboBox_GetString(ZWND combo, char* buffer, uint32_t size);
ZRCTRL_EXPORT int32_t VComboBox_SelectString(ZWND combo, const char* text);
ZRCTRL_EXPORT int32_t VComboBox_LimitText(ZWND combo, uint32_t length);
