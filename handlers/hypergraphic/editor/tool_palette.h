// The small window with the editor's buttons. It floats above the editor, leaves it the focus, and posts it
// WM_COMMAND for a button and WM_CLOSE for its own close box.
#pragma once

#include "handlers/hypergraphic/editor/commands.h"

namespace handlers::hgx {

constexpr char kPaletteClass[] = "Brixa Tool Palette";

// Hidden, with the middle of its bottom edge at a point of the screen as far as there is room. It ends with
// the editor.
ZWND ToolPalette_Create(ZPOINT anchor, ZWND editor);
void ToolPalette_Update(ZWND palette, const AreaModel& model);

}  // namespace handlers::hgx
