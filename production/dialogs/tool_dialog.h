// Running one step alone.
#pragma once

#include "production/document/atelier_doc.h"

class QWidget;

namespace production {

// The user chooses the tool, its options and its output. A report or an intermediate file becomes the
// project's.
void RunToolDialog(QWidget* parent, STEPTYPE type, CAtelierDoc& document);

}  // namespace production
