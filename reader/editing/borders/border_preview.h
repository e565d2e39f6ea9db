// A sketch of a paragraph, a cell or a table with its border, in which the user selects sides:
//
//   custom 231 class="Brixa Border" sunken
//
// It reports a selection by mouse or keys to its parent with desk::kSelectionChanged.
#pragma once

#include "platform/desk/picture.h"
#include "reader/editing/borders/border_edit.h"

namespace reader {

inline constexpr char kBorderClass[] = "Brixa Border";

// Registers the class, any number of times.
void BorderCtrl_Initialize();

void BorderCtrl_SetBorder(ZWND window, const tagFULLBORDER& border, BorderKind kind);
uint32_t BorderCtrl_GetSelection(ZWND window);
void BorderCtrl_SetSelection(ZWND window, uint32_t sides);

// The same sketch as a small picture, for a button.
desk::Picture MakeBorderPicture(const tagFULLBORDER& border, BorderKind kind);

}  // namespace reader
