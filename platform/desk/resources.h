// The dialogs, menus, key tables and pictures in a resource module. Resources of different kinds can have the
// same number. `module` is the result of `platform::LoadModule`.
//
// Developers define them in English in *.forms files, which are encoded in UTF-8 and are in the same folder
// as the code. Each file and its translation, such as links.forms and links.deu.words, must be added to
// `module_resources` in the CMakeLists.txt of the folder.
//
//   dialog 107 "Zoom" {                 # content in a column; for a property sheet page, write "page"
//     group "Zoom to" {
//       radio 218 "200 %"  radio 219 "100 %"  radio 221 "Other"
//     }
//     form { label "Percent:"  number 100 min=10 max=500
//            label "Folder:"   path 101  button 159 "Browse..." }
//     buttons                           # OK, Cancel and Help
//   }
//   menu 102 { popup "&File" { item 1002 "&Open..."  separator  item 1006 } }
//   keys 101 { key 1002 "Ctrl+O"  key 1540 "Shift+F3"  key 1550 "Alt+Left" }
//   picture 506 "pictures/folder.svg"   # or another picture file; the path is relative to this file
//
// If several menus contain the same popup, define it once before all menus: popup "&Edit" { ... }. The menus
// then only contain popup "&Edit".
//
// Everything has the form `kind [number] ["text"] [options] [{ content }]`. The number is the ID, which is
// only necessary if code refers to it. Instead of a number, you can write a name that is defined in one of
// the module's *.enu.txt files, such as "item kCmdOpen".
//
// Layout
//   row { }  column { }    controls next to each other, or one below the other
//   form { }               two aligned columns. Each label, check, radio, space, line or container starts a
//                          new row, unless it follows a label. Anything else is placed in the second column.
//                          If a row has only one control, the control uses both columns
//   grid { row { } ... }   aligned cells; span=N makes a cell N columns wide
//   group "Title" { }      a column with a frame
//   panel 300 { }          a column that the program can hide or disable as a whole
//   tabs 250 { tab "A" { } tab "B" { } }
//                          pages with tabs. The program selects a tab like an item in a list
//   buttons { }            the last row, which is aligned to the right
//   stretch  space  line   fills the remaining space; a gap or an empty cell; a separator line
// Controls, with the options that each kind supports after the colon
//   label                  names the next control. Its mnemonic sets the focus to that control
//   text                   static text: wrap, bold, right, center, sunken, size=PERCENT. Text that is
//                          too long is shortened if the option width is set, but not wrap
//   edit  password  memo   fields for a line of text, a password, and several lines: limit=N, readonly. They
//                          only accept characters in Windows-1252. With the option submits, pressing Enter in
//                          a memo doesn't start a new line, but presses the default button
//   path                   a field for a path, which consists of the same bytes as in the file system
//   number                 a field for an integer, with arrow buttons: min=, max=, step=, suffix=" %"
//   length                 the field for lengths from uikit/, which can be empty
//   check  radio           a check box: tristate. A radio button: all radio buttons in a group, panel or
//                          dialog belong together, but newgroup starts another set
//   button  default        a button, and the default button: size=PIXELS for a picture that the program sets
//   ok cancel close help   buttons with the IDs 1, 2, 2 and 9, and with a fixed text
//   list  choice  combo    a list, a drop-down list, and a drop-down list with a text field: sorted; for
//                          lists also multi and checks. Fixed items with their data: { "None" 0  "Single" 1 }
//   columns                a list with headings, and widths in characters: { "Name" 24  "Size" 8 right }
//   tree                   a tree: checks (the parents can have a third state), rename
//   slider  progress       a slider, and a progress bar: min=, max=, step=
//   busy                   an animation that is displayed while the program is working
//   picture                a picture: resource=N or theme="name", size=PIXELS
//   hotkey                 a field in which the user presses a key (keys.h)
//   custom class="Name"    a window of a registered class: style=BITS, sunken (adds a frame), nofocus
// Options for all controls
//   width=CHARACTERS  height=LINES        the minimum size
//   grow                   fills the remaining space in both directions. Only dialogs that contain such a
//                          control are resizable
//   wide  fixed            fills the remaining space in its row, or never does
//   disabled  hidden  indent
//   tip="..."              the tool tip
//   name="..."             the name for screen readers, if there is no label
//
// It is best not to specify mnemonics. Every label, button and menu item without "&" automatically receives
// an unused one in each language.
//
// A *.deu.words file translates the *.forms file with the same name. If translations are missing, the build
// fails and prints a list that you can paste into the file. OK, Cancel, Close and Help are translated
// automatically.
//
//   "Zoom to" = "Zoomen auf"            # an "&" in the English text can be left out
//   "Zoom"                              # the same in both languages
//   dialog 107 { "Other" = "Andere" }   # only applies to this dialog
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "platform/desk/types.h"

namespace desk {

class Picture;

// The bytes remain valid until the module is unloaded.
DESK_EXPORT std::optional<std::string_view> Res_Text(void* module, uint32_t resourceId);
// Returns an empty picture if there is none with this number.
DESK_EXPORT Picture Res_Picture(void* module, uint32_t resourceId);

struct KeyEntry {
  static constexpr uint8_t kVirtualKey = 1, kShift = 4, kControl = 8, kAlt = 16;

  uint8_t flags = 0;
  uint16_t key = 0;
  uint16_t command = 0;
};
DESK_EXPORT std::optional<std::vector<KeyEntry>> Res_Keys(void* module, uint32_t resourceId);

// Returns the numbers of all resources of one kind: "dialog", "menu", "keys" or "picture".
DESK_EXPORT std::vector<uint32_t> Res_ListIds(void* module, std::string_view kind);

// Sets the language of Qt's own buttons and dialogs. `locale` is a locale identifier, such as 0x0407. Only
// German is supported; any other value means English.
DESK_EXPORT void Res_SetToolkitLanguage(uint32_t locale);

}  // namespace desk
