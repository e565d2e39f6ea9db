// Copying controls from one template to another with the clipboard
#pragma once

#include "template_editor/editing/template_editor.h"

namespace template_editor {

constexpr char kClipboardFormat[] = "Query Template Editor";

// Returns the selected controls as data for `kClipboardFormat`. `title` is the title of the template's
// window.
std::string CopyControls(const TemplateEditor& editor, std::string_view title);

// Adds the controls and selects them. This can be undone in a single step. If the controls were copied from a
// window with the same title, each copy is moved down so that it doesn't cover its original. Returns false if
// the template couldn't accept some of the controls. If the data is damaged, nothing changes.
bool PasteControls(TemplateEditor& editor, std::string_view bytes, std::string_view title);

}  // namespace template_editor
