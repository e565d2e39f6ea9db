// Paints records on any surface, such as a window or a printer.
#pragma once

#include "controls/document/painting/paint_options.h"

namespace document {

// Paints the part of the record that is in `options.area`. Text below this area isn't laid out.
void PaintRecord(const PaintOptions& options, RecordLayout& record, const RecordPlacement& placement,
                 const SelectedPart& selected = {});
// Like `PaintRecord`, but paints only a single block.
void PaintBlock(const PaintOptions& options, RecordLayout& record, const LayoutBlock& block,
                const RecordPlacement& placement);

}  // namespace document
