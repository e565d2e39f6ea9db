// The small window with the editor's buttons. It floats above the editor without taking the focus. It posts
// WM_COMMAND to the editor when a button is clicked, and WM_CLOSE when the user closes the palette.
#pragma once

#include "handlers/clickable_pictures/editor/editor_commands.h"

namespace handlers::hgx {

constexpr char kPaletteClass[] = "Brixa Tool Palette";

// Creates the palette, which is hidden at first. The middle of its bottom edge is at `anchor` on the screen,
// if there is enough space. The palette is destroyed with the editor.
ZWND ToolPalette_Create(ZPOINT anchor, ZWND editor);
void ToolPalette_Update(ZWND palette, const AreaModel& model);

}  // namespace handlers::hgx
