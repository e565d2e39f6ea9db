// What a resource module holds besides texts and tables: dialogs, menus, key tables and pictures, each kind
// with numbers of its own. A `module` is what `platform::LoadModule` gives.
//
// They are written in UTF-8 files *.forms beside the code, once and in English, and named to
// `module_resources` together with their translations (links.forms, links.deu.words).
//
//   dialog 107 "Zoom" {                 # its inside is a column; "page" for a page of a sheet
//     group "Zoom to" {
//       radio 218 "200 %"  radio 219 "100 %"  radio 221 "Other"
//     }
//     form { label "Percent:"  number 100 min=10 max=500
//            label "Folder:"   path 101  button 159 "Browse..." }
//     buttons                           # OK, Cancel and Help
//   }
//   menu 102 { popup "&File" { item 1002 "&Open..."  separator  item 1006 } }
//   keys 101 { key 1002 "Ctrl+O"  key 1540 "Shift+F3"  key 1550 "Alt+Left" }
//   picture 506 "pictures/folder.svg"   # or any picture file; the path starts at this file
//
// A popup that several menus show stands once before them, outside of all menus: popup "&Edit" { ... }. They
// name it with popup "&Edit" alone.
//
// Everything is `kind [number] ["text"] [options] [{ inside }]`. Numbers are needed only where code wants
// them. In place of one may stand the name that a *.enu.txt of the module gives it, as in "item kCmdOpen".
//
// Layout
//   row { }  column { }    side by side; one below the other
//   form { }               two aligned columns. A label, check, radio, space or container begins a line,
//   unless
//                          it follows a label; the rest stands beside it. What is alone takes both columns
//   grid { row { } ... }   aligned cells; span=N takes N cells
//   group "Title" { }      a framed column;  panel 300 { }  a column that is hidden or disabled as one
//   tabs 250 { tab "A" { } tab "B" { } }     its selection is reached like a list's
//   buttons { }            a last row, set to the right
//   stretch  space  line   takes what room is left; a gap or an empty cell; a dividing line
// Controls
//   label                  names the control that follows it, which its mnemonic reaches
//   text                   plain static text: wrap, bold, right, center, sunken, size=PERCENT. With a width
//                          and without wrap, what the program sets is shortened to fit
//   edit  password  memo   one line, dots, several lines: limit=N, readonly. They keep to the code page
//                          With submits, Enter in a memo is the dialog's and begins no line
//   path                   a line that holds a file's name, as the file system's bytes
//   number                 a whole number with arrows: min=, max=, step=, suffix=" %"
//   length                 the length field of uikit/, which can be empty
//   check  radio           tristate. The radios of one group, panel or dialog belong together, until one
//                          says newgroup
//   button  default        ok (1), cancel (2), close (2) and help (9) bring their numbers and texts;
//                          size=PIXELS is that of a picture which the program gives it
//   list  choice  combo    open, dropping down, dropping down with a field: sorted; a list also multi,
//   checks.
//                          Fixed items with their data: { "None" 0  "Single" 1 }
//   columns                a list with headings, widths in characters: { "Name" 24  "Size" 8 right }
//   tree                   checks (parents show a third state), rename
//   slider  progress       min=, max=, step=;  busy  turns while it is shown
//   picture                resource=N or theme="name", size=PIXELS
//   hotkey                 a field that takes one key (keys.h)
//   custom class="Name"    a window of a registered class, with style=BITS; sunken frames it, nofocus
// Options of all
//   width=CHARACTERS height=LINES     the least size
//   grow                   takes the room that is left in both directions. Only then can the dialog be
//   resized wide  fixed            does, or does not, take the room that is left in its row disabled  hidden
//   indent  tip="..."  name="for screen readers, where no label tells"
//
// Mnemonics are best left out: every label, button and menu item without "&" gets a free one, in each
// language.
//
// A *.deu.words file translates the *.forms file of the same name. The build fails with a list of what is
// missing, ready to paste. OK, Cancel, Close and Help are known.
//
//   "Zoom to" = "Zoomen auf"            # the "&" of the English text does not matter
//   "Zoom"                              # the same in both languages
//   dialog 107 { "Other" = "Andere" }   # holds for this dialog only
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "platform/desk/types.h"

namespace desk {

class Picture;

// The bytes live as long as the module.
DESK_EXPORT std::optional<std::string_view> Res_Text(void* module, uint32_t resourceId);
// Empty when there is none.
DESK_EXPORT Picture Res_Picture(void* module, uint32_t resourceId);

struct KeyEntry {
  static constexpr uint8_t kVirtualKey = 1, kShift = 4, kControl = 8, kAlt = 16;

  uint8_t flags = 0;
  uint16_t key = 0;
  uint16_t command = 0;
};
DESK_EXPORT std::optional<std::vector<KeyEntry>> Res_Keys(void* module, uint32_t resourceId);

// The numbers of all that the module has of a kind: "dialog", "menu", "keys" or "picture".
DESK_EXPORT std::vector<uint32_t> Res_ListIds(void* module, std::string_view kind);

// Lets the toolkit's own buttons and dialogs speak the language of this locale identifier; English when it
// does not know that.
DESK_EXPORT void Res_SetToolkitLanguage(uint32_t locale);

}  // namespace desk
