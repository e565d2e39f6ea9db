// The drop-down list of the highlighter pen.
#pragma once

#include <functional>
#include <string>

#include "manager/tav.h"
#include "platform/desk/font.h"

namespace reader {

inline constexpr char kHighlighterListClass[] = "Brixa Highlighter List";

bool HighlighterList_Initialize();

// Opens the list next to `pen`. If the user clicks an entry or presses Enter, `onChosen` is called after the
// list has closed.
ZWND HighlighterList_Open(ZWND pen, tagTAV* infobase, const tagTAVID& currentHighlighter,
                          std::function<void(const tagTAVID&)> onChosen);

// Returns the name of a highlighter, or the text for "no highlighter" if the infobase doesn't contain it.
std::string GetHighlighterName(tagTAV* infobase, const tagTAVID& highlighter);
// Draws the name of a highlighter in its own format. The background is white unless the highlighter has a
// background color. The text is as large as `font`.
void DrawHighlighterName(ZDC surface, const ZRECT& box, const desk::Font& font, tagTAV* infobase,
                         const tagTAVID& highlighter);

}  // namespace reader
