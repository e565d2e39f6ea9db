// The list that drops down from the pen.
#pragma once

#include <functional>
#include <string>

#include "manager/tav.h"
#include "platform/desk/font.h"

namespace reader {

inline constexpr char kHighlighterListClass[] = "Brixa Highlighter List";

bool HighlighterList_Initialize();

// Opens it at `pen`. `chosen` is called once it has closed, and only for a click on an entry or for Enter.
ZWND HighlighterList_Open(ZWND pen, tagTAV* infobase, const tagTAVID& current,
                          std::function<void(const tagTAVID&)> onChosen);

// The text for "none" when the infobase does not know it.
std::string GetHighlighterName(tagTAV* infobase, const tagTAVID& highlighter);
// Its name in its look, on white paper, in the size of `font`.
void DrawHighlighterName(ZDC surface, const ZRECT& box, const desk::Font& font, tagTAV* infobase,
                         const tagTAVID& highlighter);

}  // namespace reader
