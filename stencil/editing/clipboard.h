// Copying controls from one template to another with the clipboard
#pragma once

#include "stencil/editing/editor.h"

namespace stencil {

constexpr char kClipboardFormat[] = "Query Template Editor";

// Returns the selected controls in the format of the clipboard. `title` is the title of the template's
// window.
std::string CopyControls(const Editor& editor, std::string_view title);

// Adds the controls and selects them. This can be undone in a single step. If the controls were copied from a
// window with the same title, they are placed below the originals. Returns false if the template couldn't
// accept some of the controls. If the data is damaged, nothing changes.
bool PasteControls(Editor& editor, std::string_view bytes, std::string_view title);

}  // namespace stencil
