// Converts query templates to dialogs, so that they look the same in the reader and in the template editor.
// Pass the results to desk::Dlg_CreateStored and desk::Dlg_CreateStoredItem, which create the windows.
#pragma once

#include "controls/templates/query_template_file.h"
#include "platform/desk/dialog.h"

namespace templates {

enum class Purpose {
  kQueryDialog,  // contains the word list and the query map of the controls library
  kPreview,      // for the template editor; contains an empty list and a frame instead
};

// Returns nullopt if templates can't contain controls of this class.
std::optional<desk::StoredItem> ToStoredItem(const CDlgItem& item, Purpose purpose);
desk::StoredDialog ToStoredDialog(const QueryTemplateFile& file, Purpose purpose);

// Consecutive radio buttons belong to the same group. This function selects the first button of each group.
void CheckFirstRadioButtons(ZWND dialog, const desk::StoredDialog& stored);

}  // namespace templates
