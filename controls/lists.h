// Lists that are too long to load, such as the words of an index. The list box, class "Brixa VListBox", asks
// an iterator for the entries that it shows; the combo box, class "Brixa VComboBox", has a field above such a
// list. In a dialog's resource:
//
//   custom 186 class="Brixa VListBox" style=0x200000 sunken grow
//   custom 101 class="Brixa VComboBox" grow
//
// Both report to their parent with WM_COMMAND. See controls/zrctrl.h for what all functions have in common.
#pragma once

#include "controls/zrctrl.h"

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

// Stands on one entry of a list. Each procedure moves it, writes that entry into a buffer of TAV_NAME_SIZE
// bytes and answers 0; or it answers TAV_END_OF_DATA and stays where it stood. It is its owner's, who takes
// it out of the list box before it goes.
struct tagVLISTBOXITERATOR {
  using Move = int32_t (*)(tagVLISTBOXITERATOR* iterator, uint32_t count, char* entry);

  int32_t (*Find)(tagVLISTBOXITERATOR* iterator, const char* text,
                  char* entry);  // the first at or after the text
  Move First, Last;              // `count` entries from that end
  Move Next, Prev;               // `count` + 1 entries on
};

// One over an iterator of the manager, which it destroys:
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

  tagTAVITERATOR* handle = nullptr;  // without one the list is empty

 private:
  template <auto move, class Argument>
  static int32_t Forward(tagVLISTBOXITERATOR* self, Argument argument, char* entry) {
    tagTAVITERATOR* handle = static_cast<TavListIterator*>(self)->handle;
    return handle ? move(handle, argument, entry) : TAV_END_OF_DATA;
  }
};

// Reads the list anew and selects its first entry, without telling the parent. Null, or an iterator that has
// no last entry, leaves it empty.
ZRCTRL_EXPORT int32_t VListBox_SetIterator(ZWND list, tagVLISTBOXITERATOR* iterator);
ZRCTRL_EXPORT tagVLISTBOXITERATOR* VListBox_GetIterator(ZWND list);
// Copies what fits of the selected entry and returns that length; 0 for an empty list.
ZRCTRL_EXPORT uint32_t VListBox_GetString(ZWND list, char* buffer, uint32_t size);
// Selects the first entry at or after the text, else the last, and tells the parent. Asking for the same text
// again does nothing until the selection has moved.
ZRCTRL_EXPORT int32_t VListBox_SelectString(ZWND list, const char* text);
// The same in silence: the entry comes to the top and does not look selected until a key confirms it.
ZRCTRL_EXPORT int32_t VListBox_VirtualSelect(ZWND list, const char* text);

// The field gets the selected entry. Its text is the window's: desk::Wnd_GetText, desk::Wnd_SetText.
ZRCTRL_EXPORT int32_t VComboBox_SetIterator(ZWND combo, tagVLISTBOXITERATOR* iterator);
// These three are those of its list.
ZRCTRL_EXPORT tagVLISTBOXITERATOR* VComboBox_GetIterator(ZWND combo);
ZRCTRL_EXPORT uint32_t VComboBox_GetString(ZWND combo, char* buffer, uint32_t size);
ZRCTRL_EXPORT int32_t VComboBox_SelectString(ZWND combo, const char* text);
ZRCTRL_EXPORT int32_t VComboBox_LimitText(ZWND combo, uint32_t length);
