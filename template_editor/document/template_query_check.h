// Finds errors in the query of a template when the author saves it, and not only when readers use the
// template.
#pragma once

#include <string>

#include "controls/templates/query_template_file.h"

namespace template_editor {

// Checks the query that results if a reader fills in all fields and selects all check boxes. Returns the
// error message, or an empty string if the query is correct. Call ZrCtrl_Initialize first.
std::string FindQueryError(const templates::QueryTemplateFile& file);

}  // namespace template_editor
