// A control that displays a sketch of a paragraph, a table cell or a table with its border. The user can
// select sides of the border there. In a dialog, it is declared like this:
//
//   custom 231 class="Brixa Border" sunken
//
// When the user selects other sides, the parent receives desk::kSelectionChanged.
#pragma once

#include "platform/desk/picture.h"
#include "reader/editing/borders/border_changes.h"

namespace reader {

inline constexpr char kBorderClass[] = "Brixa Border";

// Registers the window class. Can be called more than once.
void BorderCtrl_Initialize();

void BorderCtrl_SetBorder(ZWND window, const tagFULLBORDER& border, BorderKind kind);
uint32_t BorderCtrl_GetSelection(ZWND window);
void BorderCtrl_SetSelection(ZWND window, uint32_t sides);

// Returns a small picture of this border, to be displayed on a button.
desk::Picture MakeBorderPicture(const tagFULLBORDER& border, BorderKind kind);

}  // namespace reader
