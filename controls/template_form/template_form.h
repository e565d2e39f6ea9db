// The windows of a template's items, which look the same in the reader and in the template editor.
// desk::Dlg_CreateStored and desk::Dlg_CreateStoredItem make them of what these functions give.
#pragma once

#include "controls/templates/template_file.h"
#include "platform/desk/dialog.h"

namespace templates {

enum class Purpose {
  kQueryDialog,  // word list and map are those of the controls library
  kPreview,      // an empty list and a frame stand in for them
};

// None for a class that templates do not have.
std::optional<desk::StoredItem> ToStoredItem(const CDlgItem& item, Purpose purpose);
desk::StoredDialog ToStoredDialog(const TemplateFile& file, Purpose purpose);

// Radio buttons that follow each other belong together. This checks the first of each such run.
void CheckFirstRadioButtons(ZWND dialog, const desk::StoredDialog& stored);

}  // namespace templates
