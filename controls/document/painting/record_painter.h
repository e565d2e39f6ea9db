// Paints records onto any surface.
#pragma once

#include "controls/document/painting/paint_options.h"

namespace document {

// Paints what lies in the options' area, and breaks no lines beyond it.
void PaintRecord(const PaintOptions& options, RecordLayout& record, const RecordPlacement& placement,
                 const SelectedPart& selected = {});
// The same for one of its slots alone.
void PaintBlock(const PaintOptions& options, RecordLayout& record, const LayoutBlock& block,
                const RecordPlacement& placement);

}  // namespace document
