// The dialog that runs a single step
#pragma once

#include "infobase_builder/document/atelier_doc.h"

class QWidget;

namespace infobase_builder {

// Lets the user choose the tool, its options and its output, and runs the step. If the output is a report or
// an intermediate file, its path is then stored in the project.
void RunToolDialog(QWidget* parent, STEPTYPE type, CAtelierDoc& document);

}  // namespace infobase_builder
