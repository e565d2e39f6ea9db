// Shows a query template as it will look in the reader. No infobase is needed.
#pragma once

#include "controls/templates/query_template_file.h"
#include "template_editor/editing/coordinate_converter.h"

class QWidget;

namespace template_editor {

// Returns the size of dialog units in the reader's dialog, and the height of the caption bar that the canvas
// draws.
CoordinateConverter GetCanvasCoordinateConverter();

// Creates a control that is only displayed. It ignores the mouse and the keyboard, and can't get the focus.
QWidget* MakeInertControl(const templates::CDlgItem& item, QWidget* parent);

// Shows the complete form, so that the user can try it out. Returns when the user closes the form.
void RunTestDialog(QWidget* parent, const templates::QueryTemplateFile& file);

}  // namespace template_editor
