// Paints records onto any surface.
#pragma once

#include "controls/document/painting/paint_options.h"

namespace document {

// Paints what lies in the options' area, and breaks no lines beyond it.
void PaintRecord(const PaintOptions& options, RecordLayout& record, const RecordPlacement& placement,
                 const SelectedPart& selected = {});

}  // namespace document
