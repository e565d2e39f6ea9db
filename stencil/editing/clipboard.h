// Controls on their way from one template to another.
#pragma once

#include "stencil/editing/editor.h"

namespace stencil {

constexpr char kClipboardFormat[] = "Query Template Editor";

// The selected controls. `title` is that of the template's window.
std::string CopyControls(const Editor& editor, std::string_view title);

// Appends and selects them in one step, below their originals when they come from a window of this title.
// False when the template could not take some of them. Damaged bytes change nothing.
bool PasteControls(Editor& editor, std::string_view bytes, std::string_view title);

}  // namespace stencil
